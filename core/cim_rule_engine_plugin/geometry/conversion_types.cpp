/*
 * Finds the geometry conversion type of a tactical graphic from its code, and the number of that
 * type. Each standard has a table for lines and one for areas, built once on first use and only
 * read afterwards. A lookup cuts characters 3 to 10 out of the code and falls back to a plain
 * polyline or polygon if they are not listed. The type found can then be passed to gct_number.
 */
#include "core/cim_rule_engine_plugin/geometry/conversion_types.h"

#include <algorithm>
#include <string>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

// One type with all the codes that share it, so that the tables below can be written by type
// though they are searched by code.
struct Gct_group {
    std::string_view type;
    std::initializer_list<std::string_view> keys;
};

// The table holds views and copies no text, so keys and types must outlive it, as string literals
// do. If a key stood in two groups, emplace would keep the type of the first.
Gct_tables::Table gct_table_of(std::initializer_list<Gct_group> groups) {
    Gct_tables::Table table;
    for (const Gct_group& group : groups)
        for (const std::string_view key : group.keys)
            table.emplace(key, group.type);
    return table;
}

// The second character of a key is the status, and every key here must have 'P' there: the lookup
// puts 'P' in that place, so a row with another letter would never be found.
Gct_tables mil2525c_gct_tables() {
    Gct_tables tables;
    tables.line_gct_table = gct_table_of({
        {c_gct_arrow,
         {"GPOLKA--", "GPOLKGM-", "GPOLKGS-", "MPOEF---", "SPLCH---", "SPLCM---", "TPA-----",
          "TPAS----", "TPF-----", "GPPF----"}},
        {c_gct_arrow_with_offset,
         {"GPOLAA--", "GPOLAGM-", "GPOLAGS-", "GPOLAR--", "GPOLAV--", "GPPA----", "TPK-----",
          "TPKF----"}},
        {c_gct_u_or_t_shape,
         {"MPBDD---", "MPBDE---", "MPBDI---", "MPOEB---", "TPB-----", "TPC-----", "TPH-----",
          "TPJ-----", "TPP-----", "TPX-----", "TPY-----"}},
        {c_gct_arrow_with_tail, {"GPOAF---", "GPSLA---"}},
        {c_gct_triple_arrow, {"MPOED---", "TPT-----"}},
        {c_gct_parallel_lines_mid_line,
         {"GPOLI---", "MPORA---", "MPORC---", "MPORP---", "MPORS---"}},
        {c_gct_parallel_lines, {"MPBCD---", "MPBCE---"}},
        {c_gct_parallel_lines_with_ticks, {"MPBCA---", "MPBCB---", "MPOFG---"}},
        {c_gct_horns, {"GPOAS---"}},
        {c_gct_hook, {"TPL-----", "TPM-----", "TPW-----", "TPWP----"}},
        {c_gct_t, {"MPOT----"}},
        {c_gct_circle, {"TPE-----", "TPO-----", "TPQ-----", "TPS-----"}},
        {c_gct_freehand_line, {"GPSLB---", "GPSLH---"}},
        {c_gct_freehand_reverse_arrow, {"MPOET---"}},
        {c_gct_freehand_arrow, {"TPZ-----"}},
        {c_gct_freehand_u, {"TPR-----"}},
        {c_gct_open_triangle, {"GPPD----"}},
        {c_gct_two_line, {"GPGAS---", "GPDLP---"}},
        {c_gct_two_line_3_or_4_pt, {"TPUC----", "TPUG----", "TPUS----"}},
    });
    tables.area_gct_table = gct_table_of({
        {c_gct_rectangular,
         {"FPAZXR--", "FPAZIR--", "FPAZFR--", "FPAZCR--", "FPACPR--", "FPAKPR--", "FPAKBR--",
          "FPACZR--", "FPACVR--", "FPACSR--", "FPACRR--", "FPACNR--", "FPACFR--", "FPACER--",
          "FPACDR--", "FPACBR--", "FPACAR--"}},
        {c_gct_rectangular_1_pt, {"FPATR---"}},
        {c_gct_circular,
         {"FPACPC--", "FPAKPC--", "FPAKBC--", "FPACZC--", "FPACVC--", "FPACSC--", "FPACRC--",
          "FPACNC--", "FPACFC--", "FPACEC--", "FPACDC--", "FPACBC--", "FPACAC--", "FPATC---"}},
    });
    tables.lists_only_present = true;
    return tables;
}

// Here the status is part of the match, since lists_only_present stays false. "CAMOLDY-" is listed
// with 'A' only, so the same graphic with 'P' is a plain polyline; "CPMOLDF-" is the reverse case.
Gct_tables app6b_gct_tables() {
    Gct_tables tables;
    tables.line_gct_table = gct_table_of({
        {c_gct_arrow,
         {"CPMOLDF-", "CAMOLDY-", "CAMOLDE-", "CAMOLDT-", "CPMOLDM-", "CPMOLDS-", "CAMOLDO-",
          "CPMOLDG-", "CAMOLDR-", "CPBOAEF-", "CPSLCH--", "CPSLCM--", "TPGA----", "TPGAS---",
          "TPGF----", "CPMDF---"}},
        {c_gct_arrow_with_offset,
         {"CPMOLAA-", "CPMOLAM-", "CPMOLAS-", "CAMOLAO-", "CPMOLAE-", "CPMOLAT-", "CPMOLAH-",
          "CPMOLAF-", "CPMDA---", "TPGK----", "TPGKF---"}},
        {c_gct_u_or_t_shape,
         {"CPBYOD--", "CPBYOE--", "CPBYOI--", "CPBOAEB-", "TPGB----", "TPGC----", "TPGH----",
          "TPGJ----", "TPGP----", "TPGX----", "TPGY----"}},
        {c_gct_arrow_with_tail, {"CPMOOP--", "CPMSGA--"}},
        {c_gct_triple_arrow, {"CPBOAED-", "TPGT----"}},
        {c_gct_parallel_lines_mid_line,
         {"CPMOLI--", "CPBOARS-", "CPBOARC-", "CPBOARP-", "CPBOARE-"}},
        {c_gct_parallel_lines, {"CPBYCD--", "CPBYCE--"}},
        {c_gct_parallel_lines_with_ticks, {"CPBYCA--", "CPBYCB--", "CPBOAIG-"}},
        {c_gct_horns, {"CPMOOS--"}},
        {c_gct_hook, {"TPGL----", "TPGLT---", "TPGM----", "TPGW----", "TPGWP---"}},
        {c_gct_t, {"CPBOAP--"}},
        {c_gct_circle, {"TPGE----", "TPGO----", "TPGQ----", "TPGS----"}},
        {c_gct_freehand_line, {"CPMSLB--", "CPMSLH--", "CPMSLR--"}},
        {c_gct_freehand_reverse_arrow, {"CPMOAET-"}},
        {c_gct_freehand_arrow, {"TPGZ----"}},
        {c_gct_freehand_u, {"TPGR----"}},
        {c_gct_open_triangle, {"CPMDD---"}},
        {c_gct_two_line, {"CPMGASS-", "CPMMDP--"}},
        {c_gct_two_line_3_or_4_pt, {"TPGSC---", "TPGSG---", "TPGSS---"}},
    });
    // No circular types are listed for this standard, so any area but these two is a plain
    // polygon.
    tables.area_gct_table = gct_table_of({
        {c_gct_rectangular, {"CPFAP---", "CPFATA--"}},
    });
    return tables;
}

std::string_view listed_type(const Gct_tables::Table& table, std::string_view sic, bool any_status,
                             std::string_view otherwise) {
    // A shorter code cannot fill a key of eight characters. It gets the plain type instead of an
    // error, and the index into the key below stays valid.
    if (sic.size() < 10)
        return otherwise;
    // This is a copy because the status may be overwritten. The result does not point into it, but
    // to the type's own text, so it remains valid after the return.
    std::string key(sic.substr(2, 8));
    // For "GFGAOLKA------X" the key is "GAOLKA--"; with 'P' in place of the status it becomes
    // "GPOLKA--", which is listed as an arrow.
    if (any_status)
        key[1] = 'P';
    const auto row = table.find(key);
    return row == table.end() ? otherwise : row->second;
}

} // namespace

std::optional<int> gct_number(std::string_view type) {
    // The position in this list is the number, from 0 for a point through 4 for an arrow to 25 for
    // the U or T shape. A type inserted or moved would renumber those after it, and symbols choose
    // their effects by these numbers, so a new type belongs at the end.
    static constexpr std::string_view in_order[] = {c_gct_point,
                                                    c_gct_polyline,
                                                    c_gct_polygon,
                                                    c_gct_indeterminate,
                                                    c_gct_arrow,
                                                    c_gct_arrow_with_offset,
                                                    c_gct_arrow_with_tail,
                                                    c_gct_circle,
                                                    c_gct_circular,
                                                    c_gct_freehand_arrow,
                                                    c_gct_freehand_line,
                                                    c_gct_freehand_reverse_arrow,
                                                    c_gct_freehand_u,
                                                    c_gct_hook,
                                                    c_gct_horns,
                                                    c_gct_open_triangle,
                                                    c_gct_parallel_lines,
                                                    c_gct_parallel_lines_mid_line,
                                                    c_gct_parallel_lines_with_ticks,
                                                    c_gct_rectangular,
                                                    c_gct_rectangular_1_pt,
                                                    c_gct_t,
                                                    c_gct_triple_arrow,
                                                    c_gct_two_line,
                                                    c_gct_two_line_3_or_4_pt,
                                                    c_gct_u_or_t_shape};
    const auto found = std::ranges::find(in_order, type);
    // A name that is not in the list has no number, which the caller must tell apart from 0, the
    // number of a point.
    return found == std::end(in_order) ? std::nullopt : std::optional(int(found - in_order));
}

const Gct_tables& Gct_tables::of(std::string_view standard) {
    // The tables are static, so the returned reference stays valid and later calls build nothing.
    // Their initialization is safe when several threads make the first call.
    static const Gct_tables mil2525c = mil2525c_gct_tables(), app6b = app6b_gct_tables(), none;
    // The name must match exactly, in lower case. Any other gets the empty tables, with which
    // every line is a polyline and every area a polygon.
    return standard == c_MIL2525C ? mil2525c : standard == c_APP6B ? app6b : none;
}

std::string_view Gct_tables::line_type(std::string_view sic) const {
    // The caller must already know that the code is a line's. An area's code such as "GFFPATC---"
    // is not in this table and would come back as a polyline, while area_type gives it as circular
    // in "mil2525c".
    return listed_type(line_gct_table, sic, lists_only_present, c_gct_polyline);
}

std::string_view Gct_tables::area_type(std::string_view sic) const {
    // The fallback is what differs from a line: an unlisted or too short code gives a polygon.
    return listed_type(area_gct_table, sic, lists_only_present, c_gct_polygon);
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin

/*
 * Builds the engines that answer for a standard's codes: one for each row of a table, which
 * composes a symbol from an icon and modifiers, and a last one that takes any text as an item's
 * key. The caller asks them in order which accepts a code, then asks that one for keys, geometry
 * type and conversion type. A composing engine knows its codes by the first letter and, where its
 * row demands it, by the class of the item in the dictionary.
 */
#include "core/cim_rule_engine_plugin/engines/appendix_engines.h"

#include "core/cim_rule_engine_plugin/engines/modifiers.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

using Cim_rule_engine::Dictionary_data_provider_ptr;
using Geometry::Geometry_type;

constexpr Geometry_type point_type = Geometry::Geometry::GEOMETRY_POINT;
constexpr Geometry_type line_type = Geometry::Geometry::GEOMETRY_POLYLINE;
constexpr Geometry_type area_type = Geometry::Geometry::GEOMETRY_POLYGON;

// The names must match those in the CLASSES table, for they are compared with it in a query and in
// a result. Any type but line and area counts as a point.
const char* class_name_of(Geometry_type type) {
    return type == line_type   ? "Line Symbol"
           : type == area_type ? "Polygon Symbol"
                               : "Point Symbol";
}

constexpr char tactical_graphics = 'G';
constexpr char weather = 'W';

// This is what sets the engine of one appendix and geometry apart.
struct Appendix {
    // Compared with the first character of the code.
    char coding_scheme;
    Geometry_type geometry_type;
    std::span<const Modifier_step> modifiers{}; // in the order of drawing
    bool needs_central_icon = true;             // to accept a code
};

constexpr Modifier_step unit_modifiers[] = {add_frame_modifier, add_damaged,       add_feint_dummy,
                                            add_task_force,     add_head_quarters, add_mobility,
                                            add_installation,   add_echelon};
constexpr Modifier_step signal_modifiers[] = {add_frame_modifier, add_damaged};
constexpr Modifier_step emergency_modifiers[] = {add_frame_modifier, add_installation,
                                                 add_mobility};
constexpr Modifier_step line_modifiers[] = {add_line_echelon};
constexpr Modifier_step area_modifiers[] = {add_area_echelon};

// In the order in which they are asked.
constexpr Appendix appendices[] = {
    {'S', point_type, unit_modifiers},             // A: warfighting
    {'O', point_type, unit_modifiers, false},      // E: stability operations
    {'E', point_type, emergency_modifiers, false}, // G: emergency management
    {'I', point_type, signal_modifiers, false},    // D: signals intelligence
    {weather, point_type},                         // C
    {weather, line_type},
    {weather, area_type},
    {tactical_graphics, point_type}, // B
    {tactical_graphics, line_type, line_modifiers},
    {tactical_graphics, area_type, area_modifiers},
};

// This engine composes a symbol of its central icon and of modifiers. The icon's key is the first
// ten characters of the code, with one of four identities and the status "present".
class Composing_rule_engine final : public Appendix_rule_engine {
public:
    Composing_rule_engine(const Dictionary_data_provider_ptr& provider, const Appendix& appendix)
        : Appendix_rule_engine(provider), appendix_(appendix),
          gct_tables_(Gct_tables::of(provider->database_file_name())) {}

    // The length comes first, for the tests after it read the first ten characters. The item's
    // class tells engines of one letter apart: with "GFGPGLB---" stored as a line symbol, the
    // point engine for G refuses the code and the line engine takes it.
    bool is_symbol_id_valid_for_engine(const std::string& sic) override {
        return sic.size() >= 10 && sic[0] == appendix_.coding_scheme &&
               (!appendix_.needs_central_icon ||
                has_central_icon(symbold_id_to_central_icon_id(sic)));
    }

    Texts get_json_ids(const std::string& sic) override {
        // The icon must stay in front, because the military engine checks the first key and
        // replaces it if the dictionary lacks it.
        Texts ids{symbold_id_to_central_icon_id(sic)};
        for (const Modifier_step add : appendix_.modifiers)
            add(sic, ids);
        return ids;
    }

    std::string unknown_symbol_json_id() const override {
        if (appendix_.coding_scheme == tactical_graphics && appendix_.geometry_type == point_type)
            return c_json_id_default_point_appendix_b;
        return default_json_id_for(appendix_.geometry_type);
    }

    Geometry_type get_geometry_type(const std::string&) override { return appendix_.geometry_type; }

    std::string_view get_geometry_conversion_type(const std::string& sic) override {
        // The tables by code serve tactical lines and areas; for the rest the geometry type alone
        // decides.
        if (appendix_.coding_scheme != tactical_graphics || appendix_.geometry_type == point_type)
            return Appendix_rule_engine::get_geometry_conversion_type(sic);
        return appendix_.geometry_type == line_type ? gct_tables_.line_type(sic)
                                                    : gct_tables_.area_type(sic);
    }

private:
    // Where the dictionary has no icon for the identity, the friend's stands in.
    std::string symbold_id_to_central_icon_id(const std::string& sic) {
        // "SHGAUCI---" becomes "SHGPUCI---" if replace_second_character keeps the H. If the
        // dictionary has no such icon of this geometry, the result is "SFGPUCI---".
        std::string id = sic.substr(0, 10);
        if (appendix_.coding_scheme != weather) { // whose codes have neither identity nor status
            id[1] = replace_second_character(id[1]);
            id[3] = 'P';
        }
        if (!has_central_icon(id)) {
            id[1] = 'F';
            id[3] = 'P';
        }
        // The friend's key has not been looked up, so a caller that needs an item still has to ask
        // for it.
        return id;
    }

    // Caches both answers, yes and no. The id alone can be the cache's key, because an engine has
    // one geometry type and so asks for one class.
    bool has_central_icon(const std::string& id) {
        constexpr char central_icon_query[] = "SELECT Key FROM ITEMS WHERE Key = ? AND CLASS = "
                                              "(SELECT ID FROM CLASSES WHERE NAME = ?)";
        return main_ids_.get(id, [&] {
            const Texts values{id, class_name_of(appendix_.geometry_type)};
            return !data_provider_->custom_query(central_icon_query, values).empty();
        });
    }

    // A reference will do, as the table of appendices lives until the process ends.
    const Appendix& appendix_;
    const Gct_tables& gct_tables_;
    Cim_rule_engine::Bounded_cache<bool> main_ids_;
};

// This engine takes any text for the key of an item.
class Fallback_rule_engine final : public Appendix_rule_engine {
public:
    using Appendix_rule_engine::Appendix_rule_engine;

    // Accepting everything is why this engine has to be asked last.
    bool is_symbol_id_valid_for_engine(const std::string&) override { return true; }

    Texts get_json_ids(const std::string& sic) override {
        return {has_item(sic) ? sic : unknown_symbol_json_id()};
    }

    std::string unknown_symbol_json_id() const override { return c_json_id_default_point; }

    Geometry_type get_geometry_type(const std::string& sic) override {
        using namespace Cim_rule_engine;
        // The inner look-up gives the class id of the item, the outer one the name of that class.
        // A name that is neither the line's nor the area's leads to a point.
        const std::string name = data_provider_->get_content(
            field_classes_name, table_classes, field_classes_id,
            data_provider_->get_content(field_item_class, table_items, field_item_key, sic));
        for (const Geometry_type type : {line_type, area_type})
            if (name == class_name_of(type))
                return type;
        return point_type;
    }
};

} // namespace

std::string_view Appendix_rule_engine::get_geometry_conversion_type(const std::string& sic) {
    const Geometry_type type = get_geometry_type(sic);
    return type == line_type ? c_gct_polyline : type == area_type ? c_gct_polygon : c_gct_point;
}

bool Appendix_rule_engine::has_item(const std::string& key) const {
    using namespace Cim_rule_engine;
    // Asks for the key by the key itself, so the content comes back empty if no item has it.
    return !data_provider_->get_content(field_item_key, table_items, field_item_key, key).empty();
}

const char* default_json_id_for(Geometry_type type) {
    return type == line_type   ? c_json_id_default_line
           : type == area_type ? c_json_id_default_area
                               : c_json_id_default_point;
}

std::vector<std::unique_ptr<Appendix_rule_engine>>
Dictionary_configurator::configure_dictionary_from_settings(
    const Dictionary_data_provider_ptr& provider) {
    std::vector<std::unique_ptr<Appendix_rule_engine>> engines;
    // For a file of any other name there are no engines at all, not even the fallback.
    if (const std::string& name = provider->database_file_name();
        name != c_MIL2525C && name != c_APP6B)
        return engines;
    for (const Appendix& appendix : appendices)
        engines.push_back(std::make_unique<Composing_rule_engine>(provider, appendix));
    engines.push_back(std::make_unique<Fallback_rule_engine>(provider));
    return engines;
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin

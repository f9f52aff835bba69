/*
 * Answers SQL questions about geometry blobs: their type, reference, extent, emptiness and
 * validity, and for GeoPackage also whether a type suits a column and whether a reference is
 * usable. Each answer takes its blob from the first argument, reads the header in the format that
 * the database uses, and sets one result. Both header readers reduce their format to the same
 * Geometry_facts, so one template serves several SQL functions. A null argument mostly leaves the
 * result unset, which SQL sees as NULL.
 */
#include "core/sqlite_rs/blobs/geopackage_blob.h"
#include "core/sqlite_rs/functions/engine_systems.h"
#include "core/sqlite_rs/functions/functions.h"
#include "core/sqlite_rs/functions/lookups.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// By the base type of well-known binary.
constexpr std::string_view type_names[] = {
    "UNKNOWN",       "ST_POINT",           "ST_LINESTRING",   "ST_POLYGON",
    "ST_MULTIPOINT", "ST_MULTILINESTRING", "ST_MULTIPOLYGON", "ST_GEOMETRYCOLLECTION"};

// What the headers of both formats tell.
struct Geometry_facts {
    std::int32_t srid;
    std::string_view type_name;
    bool is_empty;
};

// None stands for SQL NULL, upon which the callers return without a result; an argument of any
// other type than a blob is an error.
std::optional<Bytes> geometry_argument(const Call& call) {
    if (call.arguments[0].is_null())
        return std::nullopt;
    if (!call.arguments[0].is_blob())
        throw Function_error("Invalid argument type, " + call.name);
    return call.arguments[0].blob();
}

std::optional<Geometry_facts> geopackage_facts(Bytes blob) {
    Geopackage_header header;
    if (db_geopackage_blob_get_geometry_header(blob, header) != Status::success)
        return std::nullopt;
    // Well-known binary adds 1000 for Z, 2000 for M and 3000 for both. So 3001 has the base 1 and
    // is an ST_POINT, while 4001 is out of range and becomes UNKNOWN.
    const std::uint32_t base = header.wkb_type % 1000;
    const bool known = header.wkb_type < 4000 && base < std::size(type_names);
    return Geometry_facts{header.srs_id, type_names[known ? base : 0], header.is_empty};
}

std::optional<Geometry_facts> compressed_facts(Bytes blob) {
    Compressed_shape_header header;
    if (db_blob_get_compressed_feature_header(blob, header) != Status::success)
        return std::nullopt;
    // Translates the kind in the shape flags, which starts above their two lowest bits, to a base
    // type of well-known binary. Flags of 14 give the kind 3, which maps to 2, an ST_LINESTRING.
    constexpr int bases[] = {0, 1, 4, 2, 3, 5, 6, 7};
    const std::size_t kind = header.shape_flags / 4;
    // The storage engine keeps the type of an empty geometry: it has no points, or one without a
    // place.
    Extent cells;
    // The extent is read only if there is an entity type, and a failure to read it does not count
    // as empty.
    const bool is_empty =
        header.entity_type == 0 ||
        (db_geometry_blob_get_extent(blob, {}, cells) == Status::success && cells.is_empty());
    return Geometry_facts{header.srid, type_names[kind < std::size(bases) ? bases[kind] : 0],
                          is_empty};
}

// The member pointer picks the field, so that each SQL function is an instance of its own over the
// same reading and the same errors.
template <auto fact>
void answer_fact(Call& call) {
    const auto blob = geometry_argument(call);
    if (!blob)
        return;
    const auto facts = call.info.is_geopackage ? geopackage_facts(*blob) : compressed_facts(*blob);
    if (!facts)
        throw Function_error("Invalid geometry type " + call.name);
    call.result.set((*facts).*fact);
}

template <double Extent::*side>
void answer_side(Call& call) {
    // An empty box has no sides to tell, so the result stays NULL.
    if (const Extent box = call.extent(0); !box.is_empty())
        call.result.set(box.*side);
}

void answer_validity(Call& call) {
    const Value value = call.arguments[0];
    const auto test =
        call.info.is_geopackage ? db_geopackage_is_valid : db_compressed_shape_is_valid;
    // NULL counts as valid, so a check on a column does not reject missing geometries. Values that
    // are neither null nor a blob are invalid without being tested.
    call.result.set(value.is_null() || (value.is_blob() && test(value.blob())));
}

void answer_assignable(Call& call) {
    // The bits are the base types that a column admits.
    static constexpr std::pair<std::string_view, unsigned> columns[] = {
        {"GEOMETRY", 0xFE},           {"POINT", 1 << 1},
        {"LINESTRING", 1 << 2},       {"CURVE", 1 << 2},
        {"POLYGON", 1 << 3},          {"CURVEPOLYGON", 1 << 3},
        {"SURFACE", 1 << 3},          {"MULTIPOINT", 1 << 4},
        {"MULTILINESTRING", 1 << 5},  {"MULTICURVE", 1 << 5},
        {"MULTIPOLYGON", 1 << 6},     {"MULTISURFACE", 1 << 6},
        {"GEOMETRYCOLLECTION", 0xF0}, {"GEOMCOLLECTION", 0xF0}};
    const std::string expected = call.text(0), actual = call.text(1);
    // The search starts after UNKNOWN, which is therefore no assignable type. The actual type
    // needs its ST_ prefix, as ST_GeometryType gives it, whereas the column types go without.
    const auto type =
        std::ranges::find_if(type_names + 1, std::end(type_names),
                             [&](std::string_view name) { return same_name(name, actual); });
    // This comes before the expected type is looked at, so an unrecognized actual type gives false
    // even where the expected one is invalid too.
    if (type == std::end(type_names))
        return call.result.set(false);
    for (const auto& [name, admitted] : columns) {
        // The position in type_names is the number of the bit. For GEOMETRYCOLLECTION, 0xF0
        // shifted by 4 ends in 1 and admits ST_MULTIPOINT; shifted by 1 for ST_POINT it ends in 0.
        if (same_name(name, expected))
            return call.result.set(admitted >> (type - type_names) & 1);
    }
    call.refuse("Invalid expected type");
}

Status check_geopackage_reference(Connection& db, std::int32_t srs_id) {
    Statement row = db.cached("SELECT organization, organization_coordsys_id, definition"
                              " FROM main.gpkg_spatial_ref_sys WHERE srs_id = ?");
    if (!row.bind_all(srs_id).step())
        return Status::no_spatial_reference;
    // The view points into the current row, so the statement must stay alive and must not step
    // again while it is in use.
    const std::string_view organization = row[0].text();
    const std::int64_t code = row[1].integer();
    // GeoPackage reserves -1 and 0 for undefined systems, which need no definition. Otherwise the
    // code has to be known to the engine, and if it is not, or the organization is another, the
    // definition has to parse.
    const bool usable = (same_name(organization, "NONE") && (code == 0 || code == -1)) ||
                        ((same_name(organization, "EPSG") || same_name(organization, "VORL")) &&
                         engine_system(code)) ||
                        parse_system(std::string(row[2].text()));
    return usable ? Status::success : Status::invalid_coordsys_id;
}

// The answer is a text that names the problem, or NULL if there is none. A bad header is therefore
// reported as a result here, not thrown as in answer_fact.
void check_geopackage_geometry(Call& call) {
    const auto blob = geometry_argument(call);
    if (!blob)
        return;
    const auto facts = geopackage_facts(*blob);
    if (!facts)
        return call.result.set("Invalid geometry type");
    const Status status = check_geopackage_reference(call.db, facts->srid);
    if (status != Status::success)
        call.result.set(db_zq_error_get_string(status));
}

void dump_geopackage_geometry(Call& call) {
    const auto blob = geometry_argument(call);
    if (!blob)
        return;
    std::string text;
    if (const Status status = db_geopackage_geometry_dump(*blob, text); status != Status::success)
        call.fail(status, 1);
    call.result.set(text);
}

} // namespace

void register_geometry_functions(const Shared_info& info) {
    using enum Function_kind;
    register_functions(info, {{"ST_IsValid", 1, pure, answer_validity},
                              {"ST_IsEmpty", 1, pure, answer_fact<&Geometry_facts::is_empty>},
                              {"ST_SRID", 1, pure, answer_fact<&Geometry_facts::srid>},
                              {"ST_GeometryType", 1, pure, answer_fact<&Geometry_facts::type_name>},
                              {"ST_MinX", 1, pure, answer_side<&Extent::xmin>},
                              {"ST_MaxX", 1, pure, answer_side<&Extent::xmax>},
                              {"ST_MinY", 1, pure, answer_side<&Extent::ymin>},
                              {"ST_MaxY", 1, pure, answer_side<&Extent::ymax>}});
}

void register_geopackage_geometry_functions(const Shared_info& info) {
    using enum Function_kind;
    // CheckGpkgGeometry is varying because it reads gpkg_spatial_ref_sys: the same blob can get
    // another answer once that table changes.
    register_functions(info, {{"GPKG_IsAssignable", 2, pure, answer_assignable},
                              {"CheckGpkgGeometry", 1, varying, check_geopackage_geometry},
                              {"DumpGpkgGeometry", 1, pure, dump_geopackage_geometry}});
}

} // namespace Vorl_runtimecore::Sqlite_rs

/*
 * Maps field types to their names and back by scanning one table, so a type added there is known
 * in both directions. The table is short and constant, which makes a linear search enough.
 */
#include "core/geodatabase/base/type_names.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Geodatabase {

// A type is written by the first of its names.
static constexpr std::pair<std::string_view, Value_type> type_names[] = {
    {"vorlFieldTypeSmallInteger", Value_type::int16},
    {"vorlFieldTypeInteger", Value_type::int32},
    {"vorlFieldTypeInteger64", Value_type::int64},
    {"vorlFieldTypeGUID", Value_type::guid},
    {"vorlFieldTypeSingle", Value_type::float32},
    {"vorlFieldTypeDouble", Value_type::float64},
    {"vorlFieldTypeDate", Value_type::date},
    {"vorlFieldTypeString", Value_type::string},
    {"vorlFieldTypeOID", Value_type::object_id},
    {"vorlFieldTypeGlobalID", Value_type::global_id},
    {"vorlFieldTypeBlob", Value_type::blob},
    {"vorlFieldTypeGeometry", Value_type::geometry},
    {"vorlFieldTypeRaster", Value_type::raster},
    {"vorlFieldTypeXML", Value_type::xml}};

std::string_view name_of_type(Value_type type) {
    const auto row =
        std::ranges::find(type_names, type, [](const auto& row) { return row.second; });
    // `null` has no row in the table and so gets the empty view. The views point to literals and
    // stay valid for the whole run.
    return row == std::end(type_names) ? std::string_view() : row->first;
}

std::optional<Value_type> type_of_name(std::string_view name) {
    // Names must match exactly, including case: "vorlfieldtypestring" finds nothing.
    const auto row = std::ranges::find(type_names, name, [](const auto& row) { return row.first; });
    return row == std::end(type_names) ? std::nullopt : std::optional(row->second);
}

} // namespace Vorl_runtimecore::Geodatabase

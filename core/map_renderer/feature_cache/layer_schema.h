#pragma once

// How the description of a service's layer becomes a table. A description of the wrong form throws
// Invalid_argument_exception or a JSON_exception.

#include "core/geodatabase/base/row_value.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Common {
class JSON_object;
class JSON_value;
} // namespace Vorl_runtimecore::Common

namespace Vorl_runtimecore::Geodatabase {
class Database;
}

namespace Vorl_runtimecore::Map_renderer {

// A service's value for a field of that type. Throws Not_implemented_exception for blobs,
// geometries and rasters, unless it is null.
Geodatabase::Row_value get_row_value(Geodatabase::Value_type type,
                                     const std::shared_ptr<Common::JSON_value>& value);

// Of a literal such as "vorlGeometryPoint".
Geometry::Geometry_type geometry_type_from_literal(std::string_view literal);

// Creates the table, and those of its domains that the database lacks: all of it or nothing. For
// GEOMETRY_UNKNOWN it has no shapes and needs no reference.
void create_layer_table(Geodatabase::Database& database, const std::string& name,
                        const Common::JSON_object& layer, Geometry::Geometry_type geometry_type,
                        const std::shared_ptr<Geometry::Spatial_reference>& reference);

// Stores what the service says of the table's layer now, and has the table allow the values that
// this allows, with its domains and types. Fields that either lacks are left alone. All of it or
// nothing.
void renew_layer_description(Geodatabase::Database& database, const std::string& table,
                             const std::string& description);

// Whether the object has such a member. Services write null for what they do not say.
bool is_stated(const Common::JSON_object& object, std::string_view name);

[[noreturn]] void throw_invalid_service_json();

} // namespace Vorl_runtimecore::Map_renderer

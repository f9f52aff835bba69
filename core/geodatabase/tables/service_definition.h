#pragma once

#include "core/geodatabase/base/names.h"

#include <map>
#include <optional>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// A Service_definition is what the feature service that a table came from demands of its edits.
// The defaults are those of a table without a service.
struct Service_definition {
    // The names of relationship classes, by the service's relationship ids.
    std::map<std::int64_t, std::string> relationships;
    std::optional<double> default_z;
    std::set<std::string, iless> read_only_fields;
    bool allow_geometry_updates = true;
    bool allow_others_to_update = true;
    bool allow_others_to_delete = true;
    bool allow_others_to_query = true;
};

// From the layer's JSON in the database. Throws a JSON_exception or
// Common::Internal_error_exception if that is malformed.
Service_definition read_service_definition(Database& database, const std::string& table);

// Whether the service itself has editor tracking with ownership-based access control.
bool read_ownership_access_control(Database& database);

} // namespace Vorl_runtimecore::Geodatabase

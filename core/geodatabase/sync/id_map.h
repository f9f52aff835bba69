#pragma once

#include "core/geodatabase/base/value_type.h"
#include "core/sqlite_rs/handles/connection.h"

namespace Vorl_runtimecore::Geodatabase {

class Database;

// An Id_map has the local object ids of the global ids in a delta table. It lies in a temporary
// table of the local database, as there may be millions, so only the newest map is valid.
class Id_map {
public:
    explicit Id_map(Database& local);

    // Holds the global id without a row, until `look_up_in` finds one. `source` is quoted.
    void ask_for(const Guid& id);
    void look_up_in(const std::string& source, const std::string& global_id_field,
                    const std::string& object_id_field);

    // False, and nothing changes, if the global id has a row already.
    bool add(const Guid& id, std::int64_t row);

    bool has_local_rows();
    std::optional<std::int64_t> find(const Guid& id);

    // In the order of the object ids.
    void for_each_local_row(const std::function<void(const Guid&, std::int64_t)>& visit);

private:
    Sqlite_rs::Connection& sql_;
};

} // namespace Vorl_runtimecore::Geodatabase

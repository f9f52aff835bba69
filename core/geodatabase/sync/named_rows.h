#pragma once

#include "core/geodatabase/sync/sync_records.h"

#include <map>
#include <optional>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// Named_rows are the rows that records name by their global ids, even deleted ones.
class Named_rows {
public:
    Named_rows(Database& database, const std::vector<Sync_error>& records);

    // The object id that the row has here.
    std::optional<std::int64_t> find(const Sync_error& record) const;

private:
    std::map<std::string, std::map<Guid, std::int64_t>> rows_; // by the records' names of tables
};

} // namespace Vorl_runtimecore::Geodatabase

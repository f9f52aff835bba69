#pragma once

// The rows of a delta beside those of the local table.

#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/tables/table.h"

#include <boost/uuid/uuid_hash.hpp>

#include <set>
#include <unordered_map>

namespace Vorl_runtimecore::Geodatabase {

using Ids_by_guid = std::unordered_map<Guid, std::int64_t>; // object ids

// All rows of a delta table, with their shapes in the spatial reference of the local one.
Cursor query_delta_table(Table& sent, const Table& own);

// Those of these rows that the delta lists with this change.
std::set<Guid> rows_listed_in(Database& delta, DataChangesDelta_type change,
                              const std::set<Guid>& rows);

// A row that is here, or was deleted here. It stays as it is if the snapshot has the same.
struct Present_row {
    Guid id;
    std::int64_t row;
    bool is_listed = false, is_same = false;
};

// In the order of their global ids. Rows with `pending` edits and those that are `held` never count
// as the same. Values are compared as they are stored: a row that is only written in another way
// counts as another.
std::vector<Present_row> compare_with_snapshot(Table& own, Table& sent, const Ids_by_guid& pending,
                                               const std::set<std::int64_t>& held);

} // namespace Vorl_runtimecore::Geodatabase

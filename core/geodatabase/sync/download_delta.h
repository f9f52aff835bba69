#pragma once

// Applies a delta that a service has sent to a replica.

#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

// Writes the delta's rows, matched by global id, and moves the generations of `replica`. It runs in
// the caller's transaction. The rows do not count as local edits, and a row with edits that are not
// acknowledged yet stays as it is and is listed in `errors`.
//
// In the per-replica model any other failure is listed and thrown. In the per-layer model the row,
// or else the dataset, is listed and left out; only a failure of the storage itself is thrown.
void copy_delta_tables(const std::shared_ptr<Database>& local, Sync_replica_definition& replica,
                       Database& delta, const Catalog_delta_dataset& catalog,
                       Common::Date_time time, std::vector<Sync_error>& errors);

// The same in a transaction of its own, with what comes before and after it.
void apply_delta(const std::shared_ptr<Database>& local, const std::shared_ptr<Database>& delta,
                 std::vector<Sync_error>& errors);

// Origins before their destinations, without the datasets of unknown kinds.
std::vector<Changed_dataset> sort_datasets(Database& local,
                                           const std::vector<Changed_dataset>& datasets);

} // namespace Vorl_runtimecore::Geodatabase

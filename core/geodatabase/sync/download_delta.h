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

// Whether the delta deletes parts of rows that the latest upload has changed, and not in vain. The
// service may have deleted the rows themselves, and have them again from that upload. Only its next
// delta tells: that lists them as new. To be called before the upload is acknowledged.
bool deletes_parts_of_changed_rows(const std::shared_ptr<Database>& local,
                                   const std::shared_ptr<Database>& delta,
                                   const std::vector<Sync_error>& refusals);

// A deleted feature that the latest upload has changed is at the service again, but without what
// was part of it. Of a snapshot that shows it so, those parts are held for the next upload. To be
// called before the upload is acknowledged.
void hold_parts_of_returned_rows(const std::shared_ptr<Database>& local,
                                 const std::shared_ptr<Database>& delta,
                                 const std::vector<Sync_error>& refusals);

// All rows of a delta table, with their shapes in the spatial reference of the local one.
Cursor query_delta_table(Table& sent, const Table& own);

// Origins before their destinations, without the datasets of unknown kinds.
std::vector<Changed_dataset> sort_datasets(Database& local,
                                           const std::vector<Changed_dataset>& datasets);

// Completes the records of attachments with their features, where these are found.
void add_parent_ids_for_attachments(Database& local, std::vector<Sync_error>& errors);

} // namespace Vorl_runtimecore::Geodatabase

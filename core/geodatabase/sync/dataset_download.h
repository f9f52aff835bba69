#pragma once

#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// The global ids of rows that the service has deleted, but which are kept here, or have come back
// there. What was deleted as a part of them is kept too.
using Kept_rows = std::set<Guid>;

// Writes what the delta has of one table or its attachments, in a transaction of its own. A row
// that fails is listed in `errors`; in the per-layer model the others are written nevertheless.
// `kept` goes from one dataset to the next, origins first.
void apply_dataset(const std::shared_ptr<Database>& local, const Sync_replica_definition& replica,
                   Database& delta, const Catalog_delta_dataset& catalog,
                   const Changed_dataset& changed, Kept_rows& kept,
                   std::vector<Sync_error>& errors);

} // namespace Vorl_runtimecore::Geodatabase

#pragma once

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/sync_records.h"

namespace Vorl_runtimecore::Geodatabase {

// Completes the records of attachments with their features, where these are found.
void add_parent_ids_for_attachments(Database& local, std::vector<Sync_error>& errors);

} // namespace Vorl_runtimecore::Geodatabase

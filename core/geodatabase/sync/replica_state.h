#pragma once

// How a replica's generations move with uploads, acknowledgements and downloads. All of this works
// on the caller's copy of the definition.

#include "core/geodatabase/base/difference_from.h"
#include "core/geodatabase/sync/delta_catalog.h"

namespace Vorl_runtimecore::Geodatabase {

// Of a replica or of one of its datasets.
bool can_upload(const Sync_state& state);
bool can_download(const Sync_state& state);

// The state that counts for a table: the replica's own, or in the per-layer model its dataset's.
// Null when it has no such dataset.
const Sync_state* sync_state_of(const Sync_replica_definition& replica, std::string_view table);
bool can_download(const Sync_replica_definition& replica, std::string_view table);

// The epoch for a table that has no state.
Common::Date_time get_last_upload_time(const Sync_replica_definition& replica,
                                       std::string_view table, Difference_from from);

// Those whose edits go with an upload.
std::vector<std::string> uploading_tables(const Sync_replica_definition& replica);

// Whether or not it was acknowledged.
std::int64_t latest_upload_gen(const Sync_replica_definition& replica);

bool has_unanswered_upload(const Sync_replica_definition& replica);

// A moment for a new upload, in Unix milliseconds: after the previous one and after the last write,
// waiting briefly for the clock. The caller holds the write lock until it has stored it.
std::int64_t next_upload_gen(std::int64_t previous, Common::Date_time last_write);

// After edits of the table have been undone. If they were in an upload whose outcome is unknown, it
// must not be named again, as it may take effect only then. With another upload time, which is
// before all later edits, it is no longer known.
void supersede_unanswered_upload(Sync_replica_definition& replica, std::string_view table);

// The outcome of the latest upload is known by other means than its answer.
void forget_unanswered_uploads(Sync_replica_definition& replica);

// Those after this generation have never taken effect.
void forget_uploads_after(Sync_replica_definition& replica, std::int64_t generation);

// These two set the upload time, or the acknowledged one, wherever the direction allows uploads.
// For the epoch they acknowledge the last upload, or throw
// Replica_no_upload_to_acknowledge_exception. No layer ids stand for all.
void update_last_upload_time(Sync_replica_definition& replica, bool acknowledge,
                             Common::Date_time time);
void update_last_upload_time_per_layer(Sync_replica_definition& replica, bool acknowledge,
                                       Common::Date_time time,
                                       const std::vector<std::int64_t>& layer_ids);

// After a download, in the per-replica and in the per-layer model.
void update_server_gen(Sync_replica_definition& replica, std::int64_t server_gen,
                       Common::Date_time time);
void update_server_gen(Sync_replica_definition& replica, const Changed_dataset& changed,
                       Common::Date_time time);

// Returns whether anything changed. An attachment table follows the table of its layer.
bool update_replica_def_from_sync_replica_info(Sync_replica_definition& replica,
                                               const Sync_replica_info& info);

// The area comes in the spatial reference of the first dataset that has one.
Sync_replica_info get_sync_replica_info_from_replica_def(const Sync_replica_definition& replica,
                                                         Database& database);

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Keeps the generations that tell how far a replica and its service have got with each other. They
 * stand in a Sync_state, which is the replica itself or, if it syncs per layer, each of its
 * datasets; sync_state_of picks the right one. An upload raises client_upload_gen, and its
 * acknowledgement brings client_acknowledge_upload_gen up to it; while the first is greater, the
 * upload is unanswered. Upload generations are compared with times, so they are in Unix
 * milliseconds.
 */
#include "core/geodatabase/sync/replica_state.h"

#include "core/geodatabase/database/database.h"

#include <thread>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Returns whether there was anything to record.
bool record_upload(Sync_state& state, bool acknowledge, Common::Date_time time) {
    // A time other than zero is recorded as it is and always counts as something to record.
    if (const std::int64_t moment = time.to_unix_milliseconds(); moment != 0) {
        (acknowledge ? state.client_acknowledge_upload_gen : state.client_upload_gen) = moment;
        return true;
    }
    // Without a time, the latest upload becomes the acknowledged one: with 500 uploaded and 300
    // acknowledged, both are 500 afterwards. A second call finds them equal and returns false.
    if (state.client_upload_gen < 1 ||
        state.client_upload_gen == state.client_acknowledge_upload_gen)
        return false;
    state.client_acknowledge_upload_gen = state.client_upload_gen;
    return true;
}

void record_download(Sync_state& state, std::int64_t server_gen, Common::Date_time time) {
    // A state that only uploads keeps its generations, whatever the service sends.
    if (!can_download(state))
        return;
    state.server_gen = server_gen;
    state.client_download_gen = time.to_unix_milliseconds();
}

// `twin` takes only what differs from `state`, and may be `state` itself.
bool take_reported_state(Sync_state& state, Sync_state& twin, const auto& info) {
    // The copy is needed for the result, as `take` overwrites the state member by member.
    const Sync_state before = state;
    const auto take = [&](auto member, auto value) {
        if (state.*member != value)
            state.*member = twin.*member = value;
    };
    take(&Sync_state::sync_direction, info.sync_direction);
    take(&Sync_state::server_gen, info.server_gen);
    // The service reports the last upload that it has taken in. If that is 500 and so is
    // client_upload_gen, the upload no longer counts as unanswered, even if its answer was lost.
    take(&Sync_state::client_acknowledge_upload_gen, info.client_gen);
    return state != before;
}

} // namespace

bool can_upload(const Sync_state& state) {
    return state.sync_direction == Sync_direction::bidirectional ||
           state.sync_direction == Sync_direction::upload;
}

bool can_download(const Sync_state& state) {
    return state.sync_direction == Sync_direction::bidirectional ||
           state.sync_direction == Sync_direction::download ||
           state.sync_direction == Sync_direction::snapshot;
}

// Null only if the replica syncs per layer and has no such dataset. Callers that take the name
// from sync_datasets therefore use the result unchecked, while those that are given a name have to
// test it.
const Sync_state* sync_state_of(const Sync_replica_definition& replica, std::string_view table) {
    if (replica.is_per_layer())
        return replica.find_sync_dataset(table);
    return &replica;
}

bool can_download(const Sync_replica_definition& replica, std::string_view table) {
    const Sync_state* const state = sync_state_of(replica, table);
    return state && can_download(*state);
}

Common::Date_time get_last_upload_time(const Sync_replica_definition& replica,
                                       std::string_view table, Difference_from from) {
    const Sync_state* const state = sync_state_of(replica, table);
    if (!state)
        return {};
    // With 500 uploaded and 300 acknowledged, an edit made at 400 lies before the first moment but
    // after the second. Counting from the acknowledged one thus includes the edits of an
    // unanswered upload again.
    const bool unacknowledged = from == Difference_from::last_upload ||
                                (from == Difference_from::default_moment && replica.is_local());
    return Common::Date_time::from_unix_milliseconds(
        unacknowledged ? state->client_upload_gen : state->client_acknowledge_upload_gen);
}

std::vector<std::string> uploading_tables(const Sync_replica_definition& replica) {
    std::vector<std::string> tables;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets) {
        // If the replica does not sync per layer, its own direction decides for all the datasets.
        if (dataset.layer_id >= 0 && can_upload(*sync_state_of(replica, dataset.get_name())))
            tables.push_back(dataset.get_name());
    }
    return tables;
}

// Looks at the replica and its datasets alike, whichever of them is in use, so the result is not
// below any generation stored here.
std::int64_t latest_upload_gen(const Sync_replica_definition& replica) {
    std::int64_t latest = replica.client_upload_gen;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets)
        latest = std::max(latest, dataset.client_upload_gen);
    return latest;
}

// Goes through the datasets even if they share the replica's state, so a replica without datasets
// has no unanswered upload.
bool has_unanswered_upload(const Sync_replica_definition& replica) {
    return std::ranges::any_of(replica.sync_datasets, [&](const auto& dataset) {
        const Sync_state& state = *sync_state_of(replica, dataset.get_name());
        return state.client_upload_gen > state.client_acknowledge_upload_gen;
    });
}

// Returns a generation above both the previous one and the last write, and may block for about a
// second to get it. Only at the largest possible number does it return that number itself, as
// adding one would overflow.
std::int64_t next_upload_gen(std::int64_t previous, Common::Date_time last_write) {
    const std::int64_t taken = std::max(previous, last_write.to_unix_milliseconds());
    // The first try is made at once, and the pause comes only between tries. With 10000 taken and
    // the clock at 9400, it waits until the clock has passed 10000; at 8000 that would take too
    // long, and it returns 10001.
    for (;; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
        const std::int64_t now = Common::Date_time::now().to_unix_milliseconds();
        if (now > taken)
            return now;
        // The clock was set back. Later edits are stamped after this all the same.
        if (now + 1000 < taken)
            return taken + (taken < std::numeric_limits<std::int64_t>::max());
    }
}

// Gives the table's state, or the replica's if all share it, a generation that none of the uploads
// so far has had.
void supersede_unanswered_upload(Sync_replica_definition& replica, std::string_view table) {
    if (!has_unanswered_upload(replica))
        return;
    // Unlike latest_upload_gen, this counts only the states in use. If two layers have 500 and
    // 700, the table gets 701, whichever of them it is.
    std::int64_t latest = 0;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets)
        latest = std::max(latest, sync_state_of(replica, dataset.get_name())->client_upload_gen);
    if (replica.is_per_layer())
        replica.alter_sync_dataset(
            table, [&](Sync_state& state) { state.client_upload_gen = latest + 1; });
    else
        replica.client_upload_gen = latest + 1;
}

void forget_unanswered_uploads(Sync_replica_definition& replica) {
    // Zero is no higher than any acknowledged generation, so each state falls back to that one.
    forget_uploads_after(replica, 0);
}

void forget_uploads_after(Sync_replica_definition& replica, std::int64_t generation) {
    const auto forget = [generation](Sync_state& state) {
        // With 300 acknowledged and 500 uploaded, a generation of 400 gives 400, one of 200 gives
        // 300, and one of 600 leaves 500. It never falls below what is acknowledged, nor rises.
        state.client_upload_gen = std::max(state.client_acknowledge_upload_gen,
                                           std::min(state.client_upload_gen, generation));
    };
    // Both kinds of state are set back whatever the sync model, or latest_upload_gen would still
    // find the forgotten upload in the other.
    forget(replica);
    for (Sync_dataset_definition& dataset : replica.sync_datasets)
        forget(dataset);
}

void update_last_upload_time(Sync_replica_definition& replica, bool acknowledge,
                             Common::Date_time time) {
    // The empty list stands for all layers.
    if (replica.is_per_layer())
        return update_last_upload_time_per_layer(replica, acknowledge, time, {});
    if (time != Common::Date_time())
        replica.last_sync_date = time;
    // A replica that cannot upload is passed over without an error. For one that can, having
    // nothing to acknowledge is an error.
    if (can_upload(replica) && !record_upload(replica, acknowledge, time))
        throw Replica_no_upload_to_acknowledge_exception("", this_library);
}

void update_last_upload_time_per_layer(Sync_replica_definition& replica, bool acknowledge,
                                       Common::Date_time time,
                                       const std::vector<std::int64_t>& layer_ids) {
    bool recorded = false;
    for (Sync_dataset_definition& dataset : replica.sync_datasets) {
        // The |= calls record_upload for each chosen layer; a || would stop at the first that
        // succeeds. One recorded layer is enough to avoid the exception, and layers that had
        // nothing to record stay as they were.
        if (can_upload(dataset) &&
            (layer_ids.empty() || std::ranges::count(layer_ids, dataset.layer_id)))
            recorded |= record_upload(dataset, acknowledge, time);
    }
    if (!recorded)
        throw Replica_no_upload_to_acknowledge_exception("", this_library);
}

void update_server_gen(Sync_replica_definition& replica, std::int64_t server_gen,
                       Common::Date_time time) {
    replica.last_sync_date = time;
    record_download(replica, server_gen, time);
}

void update_server_gen(Sync_replica_definition& replica, const Changed_dataset& changed,
                       Common::Date_time time) {
    // Goes on after the first match, as a table and its attachments are separate datasets with the
    // same layer id.
    for (Sync_dataset_definition& dataset : replica.sync_datasets) {
        if (dataset.layer_id == changed.layer_id)
            record_download(dataset, changed.server_gen, time);
    }
}

bool update_replica_def_from_sync_replica_info(Sync_replica_definition& replica,
                                               const Sync_replica_info& info) {
    // Takes over the new id and compares the old one with it in one step.
    bool changed = std::exchange(replica.replica_id, info.replica_id) != info.replica_id;
    if (!replica.is_per_layer()) {
        // Has to come before take_reported_state, which overwrites server_gen and with it the
        // difference.
        if (replica.server_gen != info.server_gen)
            replica.last_sync_date = Common::Date_time::now();
        // The call stands first on purpose: after a changed id, `changed ||` would skip it and
        // leave the state as it was.
        return take_reported_state(replica, replica, info) || changed;
    }
    std::vector<Sync_dataset_definition>& datasets = replica.sync_datasets;
    for (const Sync_dataset_info& reported : info.datasets) {
        // Tables are found by name and their attachments then by layer id. A reported dataset that
        // the replica does not have is passed over.
        const auto table =
            std::ranges::find_if(datasets, [&](const Sync_dataset_definition& dataset) {
                return !dataset.is_attachment && dataset.get_name() == reported.name;
            });
        if (table == datasets.end())
            continue;
        const auto twin =
            std::ranges::find_if(datasets, [&](const Sync_dataset_definition& dataset) {
                return dataset.is_attachment && dataset.layer_id == table->layer_id;
            });
        // Without attachments, the table serves as its own twin, which only writes the same value
        // twice.
        changed |= take_reported_state(*table, twin == datasets.end() ? *table : *twin, reported);
    }
    return changed;
}

Sync_replica_info get_sync_replica_info_from_replica_def(const Sync_replica_definition& replica,
                                                         Database& database) {
    // Gives the acknowledged generation rather than the uploaded one, so an upload without an
    // answer is not claimed as received.
    Sync_replica_info info{replica.replica_id,     replica.sync_model,
                           replica.server_gen,     replica.client_acknowledge_upload_gen,
                           replica.sync_direction, replica.service_name};
    // Taken from the first table whose geometry field has one; after that, no more tables are
    // opened. It stays null if there is none.
    std::shared_ptr<Geometry::Spatial_reference> reference;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets) {
        info.datasets.push_back({dataset.layer_id, dataset.server_gen,
                                 dataset.client_acknowledge_upload_gen, dataset.get_name(),
                                 dataset.sync_direction, dataset.is_attachment});
        if (reference || !database.exists_(Item_type::table, dataset.get_name()))
            continue; // a simple relationship class has no table
        const Table_definition table = database.describe<Table>(dataset.get_name());
        if (const Field_definition* shape = table.find_field(Value_type::geometry))
            reference = shape->get_spatial_reference();
    }
    info.geometry = replica.query_geometry.get_geometry(reference);
    return info;
}

} // namespace Vorl_runtimecore::Geodatabase

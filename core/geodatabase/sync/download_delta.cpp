/*
 * Brings a downloaded delta into the local database. The datasets are put in an order that suits
 * their relationships, then rows that others have worked on or brought back are returned, and the
 * arriving rows are noted for the sake of deletions. Only then is each dataset applied, with one
 * Kept_rows shared by them all. Generations move on per replica or per layer, and for a replica
 * with layers a failed dataset holds back only its own layer, unless the storage itself fails.
 */
#include "core/geodatabase/sync/download_delta.h"

#include "core/geodatabase/sync/arriving_rows.h"
#include "core/geodatabase/sync/dataset_download.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/lost_parts.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/sync_failures.h"
#include "core/geodatabase/sync/table_relationships.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/unseen_work.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Only deletions ask for them. Attachments stay with their features.
void note_arriving_rows(Arriving_rows& arriving, Database& local,
                        const Sync_replica_definition& replica, Database& delta,
                        const Catalog_delta_dataset& catalog,
                        const std::vector<Changed_dataset>& datasets) {
    // The names are gathered over all datasets before a row is read, since a deletion in one
    // dataset may concern rows that arrive in another. Without any deletion no delta table is
    // opened.
    std::vector<std::string> tables;
    bool has_deletions = false;
    for (const Changed_dataset& dataset : datasets) {
        if (dataset.type == DataChangesDatasets_type::attachments ||
            !local.exists_(Item_type::table, dataset.name) || !can_download(replica, dataset.name))
            continue;
        for (const auto& [name, type] : catalog.get_delta_tables(dataset.id)) {
            has_deletions |= type == DataChangesDelta_type::deletes;
            if (lists_present_rows(type))
                tables.push_back(name);
        }
    }
    if (!has_deletions)
        return;
    for (const std::string& name : tables) {
        try {
            const std::shared_ptr<Table> rows = delta.open<Table>(name);
            const std::string id = rows->describe().get_field_name(Value_type::global_id);
            if (!id.empty())
                arriving.add(rows->query({quote_name(id), ""}));
        } catch (const Common::Exception& error) {
            if (is_storage_failure(error))
                throw; // any other failure is reported when the dataset is applied
        }
    }
}

// What fails for the delta's sake fails again when its datasets are applied, and is reported then.
bool can_read_delta(const std::function<void()>& read) {
    // A false result tells the caller that `read` stopped somewhere in the middle, so what it was
    // to fill in may be incomplete. Storage failures pass through, as going on would not help.
    try {
        read();
        return true;
    } catch (const Common::Exception& error) {
        if (is_storage_failure(error))
            throw;
        return false;
    }
}

// Rows that others have worked on, or have brought back, after they were deleted here or there.
void return_rows_of_others(const std::shared_ptr<Database>& local, Sync_replica_definition& replica,
                           Database& delta, const Catalog_delta_dataset& catalog) {
    // Empty until the steps before it have succeeded. If any step fails, the function returns
    // below without using it.
    std::optional<Unseen_work> work;
    std::set<Guid> restored;
    const bool is_read = can_read_delta([&] {
        const Rows_by_table given_up = rows_given_up_in(*local, delta, catalog);
        if (given_up.empty())
            Held_edits(*local).forget_discarded_rows();
        restored = restore_former_rows(*local, delta, catalog);
        work.emplace(local).read(delta, catalog, replica);
        work->add_returned(given_up);
    });
    if (!is_read)
        return;
    // Outside can_read_delta on purpose of its effect: a failure here is not put down to the
    // delta, but reaches the caller of copy_delta_tables.
    work->return_rows(replica);
    if (!restored.empty()) // many of them were only kept
        end_undone_edits(*local, false);
    can_read_delta([&] { drop_parts_left_out(local, restored, delta); });
}

} // namespace

// Tables that are no destination come first, then those that are both origin and destination, such
// as a table related to itself, then the rest. The last group is reversed: Poles, Wires and
// Photos, with Wires and Photos as destinations of Poles, become Poles, Photos, Wires.
std::vector<Changed_dataset> sort_datasets(Database& local,
                                           const std::vector<Changed_dataset>& datasets) {
    using enum DataChangesDatasets_type;
    std::vector<Changed_dataset> front, middle, back;
    for (const Changed_dataset& dataset : datasets) {
        if (dataset.type == attributed_relationship || dataset.type == attachments)
            back.push_back(dataset);
        // Link tables and attachments have been placed already. Kinds that are not known here are
        // dropped, so copy_delta_tables neither applies them nor moves their generation.
        if (dataset.type != table && dataset.type != feature_class)
            continue;
        bool is_origin = false, is_destination = false;
        for_each_class_of(
            local, dataset.name, [&](const Relationship_class_definition& relationship) {
                is_origin |= same_name(relationship.get_origin_table(), dataset.name);
                is_destination |= same_name(relationship.get_destination_table(), dataset.name);
            });
        (!is_destination ? front : is_origin ? middle : back).push_back(dataset);
    }
    front.insert(front.end(), middle.begin(), middle.end());
    front.insert(front.end(), back.rbegin(), back.rend());
    return front;
}

void copy_delta_tables(const std::shared_ptr<Database>& local, Sync_replica_definition& replica,
                       Database& delta, const Catalog_delta_dataset& catalog,
                       Common::Date_time time, std::vector<Sync_error>& errors) {
    // One generation stands for the whole replica here. It is set before the rows are applied, so
    // the replica object has the new one even if a later step throws.
    if (!replica.is_per_layer())
        update_server_gen(replica, catalog.get_server_gen(replica.replica_id), time);

    const std::vector<Changed_dataset> datasets =
        sort_datasets(*local, catalog.get_changed_datasets());
    // Has to come before the loop below, which applies the delta's own changes, deletions among
    // them.
    return_rows_of_others(local, replica, delta, catalog);
    Arriving_rows arriving(*local);
    note_arriving_rows(arriving, *local, replica, delta, catalog, datasets);
    std::set<std::int64_t> failed_layers;
    Kept_rows kept;
    for (const Changed_dataset& changed : datasets) {
        try {
            apply_dataset(local, replica, delta, catalog, changed, kept, errors);
        } catch (const Common::Exception& error) {
            // Recorded before it may be thrown again, so that `errors` names the table in either
            // case.
            errors.push_back(
                {.error_code = error.code(),
                 .description = "Failed to sync table.",
                 .table_name = changed.name,
                 .is_attachment = changed.type == DataChangesDatasets_type::attachments});
            // Without generations per layer, a dataset that failed could not be asked for again by
            // itself, so the whole download fails. Otherwise the next dataset is tried.
            if (!replica.is_per_layer() || is_storage_failure(error))
                throw;
            failed_layers.insert(changed.layer_id);
        }
    }
    // A table and its attachments share a generation, which stays unless both have arrived.
    for (const Changed_dataset& changed : datasets) {
        // If layer 2 brings a table and its attachments and only the attachments fail, neither
        // moves the generation of layer 2, while that of layer 3 still moves on.
        if (replica.is_per_layer() && !failed_layers.contains(changed.layer_id))
            update_server_gen(replica, changed, time);
    }
}

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Finds out whether another copy of this database has already uploaded the same pending edits, and
 * applies a delta in that case. A global id that was added here, never sent, and yet listed in the
 * delta is the evidence; rows_without_upload supplies the candidates and shows_edits_of_copy looks
 * for them. apply_after_copy then raises the upload stamps while its callback runs and settles
 * them afterwards, in one transaction.
 */
#include "core/geodatabase/sync/copied_edits.h"

#include "core/common/report.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/sync_failures.h"

namespace Vorl_runtimecore::Geodatabase {

std::vector<Guid> rows_without_upload(Database& database, const Table_definition& table) {
    std::vector<Guid> rows;
    const std::string id = table.get_field_name(Value_type::global_id);
    const Sync_replica_definition replica = database.get_sync_replica_definition_();
    const Sync_state* const state = sync_state_of(replica, table.get_name());
    if (!state || !table.get_change_tracked() || table.is_attachment_table_() || id.empty())
        return rows;
    // Both sets hold object ids of rows that must not count as evidence, so they are merged into
    // one filter.
    std::set<std::int64_t> others = former_rows(database, table);
    others.merge(Held_edits(database).rows_to_leave_out(table));
    // What the service has refused is dated at that moment from then on.
    const auto since = Common::Date_time::from_unix_milliseconds(requeue_moment(*state) + 1);
    // The bound is one millisecond past the requeue moment: for 5000 it is 5001, so that rows
    // dated 5000 fall out. Column 2 is the object id, which gives the promised order.
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select " + qualify("A", id) + ", A." + oid_column(table) + " from " +
                 quote_name(table.get_name()) + " A where " +
                 change_condition(table, Difference_type::inserted) + " order by 2",
             since.to_julian_date());
         row.step();) {
        if (!row[0].is_null() && !others.contains(row[1].integer()))
            rows.push_back(from_string(row[0].text()));
    }
    return rows;
}

bool shows_edits_of_copy(Database& database, Database& delta) {
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta.shared_from_this());
    for (const auto& [name, changed_table, type] : catalog.get_delta_tables()) {
        if (!lists_present_rows(type) || !database.exists_(Item_type::table, changed_table))
            continue;
        const std::vector<Guid> added =
            rows_without_upload(database, database.describe<Table>(changed_table));
        // With no candidates the delta's table need not be read at all.
        if (added.empty())
            continue;
        const std::set<Guid> own(added.begin(), added.end());
        try {
            const std::shared_ptr<Table> sent = delta.open<Table>(name);
            const std::string id = sent->describe().get_field_name(Value_type::global_id);
            for (Cursor row = sent->query({quote_name(id), ""}); row.next();) {
                if (own.contains(row.get_global_id()))
                    return true;
            }
        } catch (const Common::Exception& error) {
            if (is_storage_failure(error))
                throw; // any other failure is reported when the delta is applied
        }
    }
    return false;
}

void apply_after_copy(Database& database, const std::function<void()>& apply) {
    Common::report("%s was copied with edits that were not sent, and another copy has sent them. "
                   "What was changed at the service since stays.",
                   database.get_file().c_str());
    const auto transaction = database.start_transaction();
    // This must be read before the stamps are raised, as it is what they are restored from.
    const Sync_replica_definition before = database.get_sync_replica_definition_();
    // The latest write counts as well as the latest upload, so that all pending edits pass for
    // sent while apply runs.
    const std::int64_t upload =
        next_upload_gen(latest_upload_gen(before), get_maximum_write_time(&database));
    database.change_replica_([&](Sync_replica_definition& replica) {
        replica.client_upload_gen = upload;
        for (Sync_dataset_definition& dataset : replica.sync_datasets)
            dataset.client_upload_gen = upload;
    });
    apply();
    database.change_replica_([&](Sync_replica_definition& replica) {
        const bool was_unanswered = has_unanswered_upload(before);
        // A stamp that apply set itself survives only if an upload was unanswered before. With 100
        // before and 900 as the raised stamp, 900 goes back to 100, while 700 set by apply stays
        // in that case and otherwise becomes 100 too.
        const auto restore = [&](Sync_state& state, const Sync_state& former) {
            if (state.client_upload_gen == upload ||
                !was_unanswered) // or it must not be named again
                state.client_upload_gen = former.client_upload_gen;
        };
        restore(replica, before);
        // States are paired by position, so apply must not add, remove or reorder datasets.
        for (std::size_t i = 0; i < replica.sync_datasets.size(); ++i)
            restore(replica.sync_datasets[i], before.sync_datasets[i]);
    });
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase

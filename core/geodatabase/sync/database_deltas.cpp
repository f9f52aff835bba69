// The members of Database that make and apply delta databases.

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/attachment_parents.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/copied_edits.h"
#include "core/geodatabase/sync/deleted_parts.h"
#include "core/geodatabase/sync/download_delta.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/named_rows.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/undone_edits.h"
#include "core/geodatabase/sync/upload_delta.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Database_pointer = std::shared_ptr<Database>;

void check_sync_lock(Database& database, const Blob& device_id) {
    Workspace_definition workspace;
    database.get_catalog_dataset_()
        ->get_item_definition({Item_type::workspace, Workspace_definition::item_name})
        .get_item_definition(workspace);
    // The methods that make an upload delta call this first, so a refusal leaves no delta behind
    // and no stamp in the source.
    if (!workspace.can_sync(database.get_file(), device_id))
        throw Cannot_sync_copy_exception("", this_library);
}

// The source stays locked from before its rows are read until the upload is stamped: an edit is
// either in the delta or later than the stamp.
void populate_delta_database(const Database_pointer& source, const Database_pointer& delta,
                             Delta_options options) {
    // Despite its name this transaction also writes: the stamped replica definition goes into the
    // source before it commits.
    const auto reading = source->start_transaction();
    Sync_replica_definition replica = source->get_sync_replica_definition_();
    const auto tables =
        get_sync_tables(*source, replica, Difference_from::last_acknowledged_upload, {}, true);
    // This is thrown before anything is written to either database; fill_new_delta then removes
    // the empty file.
    if (tables.empty())
        throw Database_does_not_have_changes_exception("", this_library);

    const auto writing = delta->start_transaction();
    Catalog_delta_dataset catalog;
    catalog.create_delta_dataset_tables(delta);
    catalog.create_data_changes_item(replica.replica_id, replica.server_gen);
    for (const auto& [dataset, since] : tables)
        create_delta_tables(source, *delta, catalog, dataset, since, options);
    // The delta is committed before the source is stamped. If the delta fails, the source has no
    // stamp and its edits are still pending.
    writing->commit();

    std::int64_t previous = 0;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets)
        previous =
            std::max(previous, sync_state_of(replica, dataset.get_name())->client_upload_gen);
    // The new stamp is worked out from the highest stamp among the datasets and the last write in
    // the tables, so one value serves them all.
    const std::int64_t stamp = next_upload_gen(previous, get_maximum_write_time(source.get()));
    update_last_upload_time(replica, false, Common::Date_time::from_unix_milliseconds(stamp));
    source->update_replica_definition_(replica);
    // The replica is passed on after it was stamped, together with the same stamp. Snapshots are
    // not noted with the held edits.
    if (!options.snapshot)
        Held_edits(*source).note_upload(uploading_tables(replica), stamp);
    reading->commit();
}

// A new delta needs no journal: it is deleted if anything fails, and can be made again for as long
// as the upload is not acknowledged.
Database_pointer fill_new_delta(const Database_pointer& source, const Database_pointer& delta,
                                Delta_options options) {
    try {
        // SQLite does not change these settings inside a transaction, so they must come before
        // populate_delta_database starts one. Without a journal a failed write cannot be rolled
        // back, which is why the whole file is deleted below.
        sql_of(*delta).execute("PRAGMA synchronous = OFF; PRAGMA journal_mode = OFF");
        populate_delta_database(source, delta, options);
        return delta;
    } catch (...) {
        // The path is read while the database is still open, since it is needed after the close. A
        // database in memory has none, and then there is nothing to delete.
        const std::string file = delta->get_file();
        Database::close(delta);
        if (!file.empty())
            Sqlite::delete_if_exists(file);
        throw;
    }
}

Database_pointer make_delta(const Database_pointer& source, bool in_memory, Delta_options options) {
    return fill_new_delta(source, Database::create_database(in_memory, get_page_size(source)),
                          options);
}

// Each of its many small tables takes a page at least, and a poor line needs long for those.
int delta_page_size(const Database_pointer& source, Delta_options options) {
    return options.snapshot ? get_page_size(source) : 1024;
}

Database_pointer make_delta(const Database_pointer& source, const std::string& path,
                            Create_option option, Delta_options options) {
    // This has to be asked before create_database, which makes the file and would turn the answer
    // into yes.
    const bool is_kept = option == Create_option::keep_existing && Sqlite::database_exists(path);
    const Database_pointer delta =
        Database::create_database(path, option, delta_page_size(source, options));
    if (!is_kept)
        return fill_new_delta(source, delta, options);
    // A kept file may hold other data, so it keeps its journal and is not deleted on failure; the
    // transaction in populate_delta_database alone guards it.
    populate_delta_database(source, delta, options);
    return delta;
}

Catalog_delta_dataset open_received_delta(const Database_pointer& delta) {
    // The pointer is checked first because the lines after it use the database.
    if (!delta)
        throw Common::Null_ptr_exception("delta", this_library);
    if (!Catalog_delta_dataset::is_delta_database(delta))
        throw Item_not_found_exception("GDB_DataChanges", this_library);
    // This comes before the catalog is opened, so that it already holds for the first table read
    // from the delta.
    sql_of(*delta).distrust_schema();
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    return catalog;
}

} // namespace

Database_pointer Database::create_delta_database(bool in_memory, const Blob& device_id,
                                                 bool exclude_read_only_fields) {
    check_sync_lock(*this, device_id);
    return make_delta(shared_from_this(), in_memory, {false, exclude_read_only_fields});
}

Database_pointer Database::create_delta_database(const std::string& path, const Blob& device_id,
                                                 Create_option option,
                                                 bool exclude_read_only_fields) {
    check_sync_lock(*this, device_id);
    return make_delta(shared_from_this(), path, option, {false, exclude_read_only_fields});
}

// No device id is asked for, and the sync lock is not checked. The snapshot option also makes a
// file on disk take the source's page size instead of 1024.
Database_pointer Database::create_snapshot_database(bool in_memory) {
    return make_delta(shared_from_this(), in_memory, {.snapshot = true});
}

Database_pointer Database::create_snapshot_database(const std::string& path, Create_option option) {
    return make_delta(shared_from_this(), path, option, {.snapshot = true});
}

std::vector<Sync_error> Database::get_data_changes_edit_results(const Database_pointer& delta,
                                                                bool only_failures) {
    std::vector<Sync_error> results =
        open_received_delta(delta).get_edit_results(only_failures, get_sync_replica_definition_());
    // The lookup is built from the results as they arrived, before the loop overwrites their
    // object ids.
    const Named_rows rows(*this, results);
    // A row that is not found keeps the id it came with. If the service says 12 and the row is 40
    // here, the result says 40.
    for (Sync_error& result : results) // the service may know the row by another id
        result.object_id = rows.find(result).value_or(result.object_id);
    // This follows the loop, so it works with the local object ids.
    add_parent_ids_for_attachments(*this, results);
    return results;
}

void apply_delta(const Database_pointer& local, const Database_pointer& delta,
                 std::vector<Sync_error>& errors) {
    local->change_replica_([&](Sync_replica_definition& replica) {
        // One moment is taken for the whole run, so the copied tables and last_sync_date agree.
        const Common::Date_time now = Common::Date_time::now();
        Catalog_delta_dataset catalog;
        catalog.open_catalog_delta_dataset(delta);
        // The held and undone edits are brought up to date before any table is copied, while the
        // local rows are still as they were without the delta.
        Held_edits(*local).drop_deleted_rows();
        Held_edits(*local).note_edits_of_returned_rows();
        end_undone_edits(*local, false);
        // This is built before the copy and removed only after return_new_parts has run, so it
        // spans all the steps between.
        Returning_parts returning(*local, delta.get());
        Sqlite_rs::Savepoint reading(sql_of(*delta)); // locks its file once, not for each query
        copy_delta_tables(local, replica, *delta, catalog, now, errors);
        reading.release();
        // The copy adds to the errors, so the parents can be filled in only now.
        add_parent_ids_for_attachments(*local, errors);
        Held_edits(*local).return_new_parts();
        returning.remove();
        Held_edits(*local).pass_over_edits_of_returned_rows();
        Held_edits(*local).forget_discarded_rows();
        // This is the second call in one run, since the copy may have deleted rows after the
        // first.
        Held_edits(*local).drop_deleted_rows(true);
        replica.last_sync_date = now;
    });
}

void Database::sync_replica_database(const Database_pointer& delta,
                                     std::vector<Sync_error>& errors) {
    // Only the checks matter here, and the catalog is dropped: a null pointer or a database that
    // is no delta throws before anything local changes.
    open_received_delta(delta);
    const auto apply = [&] { apply_delta(shared_from_this(), delta, errors); };
    // This must be asked before the delta is applied, because it compares the delta with the rows
    // that are pending now.
    if (shows_edits_of_copy(*this, *delta))
        apply_after_copy(*this, apply);
    else
        apply();
}

// The errors of single rows are dropped here, so a caller who needs them must use the other
// overload; exceptions still get through.
void Database::sync_replica_database(const Database_pointer& delta) {
    std::vector<Sync_error> errors;
    sync_replica_database(delta, errors);
}

} // namespace Vorl_runtimecore::Geodatabase

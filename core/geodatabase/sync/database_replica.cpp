// The members of Database that keep its replica item and its history. Each reads the item only once
// it holds the write lock, so that it never writes back what another connection has changed.

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/workspace_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/upload_delta.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The next user would see rows that the service showed only to the last.
void check_others_may_query(Database& database) {
    // The first layer that fails the test ends the check with an exception. reregister_replica
    // calls this before its commit, so neither the new replica id nor the new user is stored then.
    for (Cursor layer =
             database.query("SELECT DatasetName FROM GDB_ServiceItems WHERE ItemType = 1");
         layer.next();) {
        if (!database.open<Table>(layer[0].as<std::string>())->allow_others_to_query_())
            throw Access_control_denied(
                "Cannot register to a different user when allowOthersToQuery to query is false",
                this_library);
    }
}

} // namespace

// Looks for an existing replica inside the transaction, so that two connections cannot both find
// none and each create one.
void Database::create_local_replica(const std::string& service_name, Sync_model model) {
    const auto transaction = start_transaction();
    if (const auto existing = catalog_->get_replica())
        throw Item_already_exists_exception(existing->get_name(), this_library);
    const auto replica = Sync_replica_definition::create_local_replica_info(
        service_name, model, get_maximum_write_time(this));
    // The item must be stored before the loop, since add_to_replica_ reads it back from the
    // catalog and adds nothing when there is none.
    catalog_->create_item({Item_type::sync_replica, replica.get_name()}, replica);
    for (const std::string& table : get_change_tracked_tables(this)) {
        // A tracked table may belong to a relationship class of the same name. The dataset is then
        // recorded under that type.
        const bool is_class = catalog_->item_exists({Item_type::relationship_class, table});
        add_to_replica_(describe<Table>(table),
                        is_class ? Item_type::relationship_class : Item_type::table);
    }
    transaction->commit();
}

// Does nothing without a replica, or when the replica has the dataset already, so a second call
// for the same item changes nothing.
void Database::add_to_replica_(const Item_definition& item, Item_type type) {
    const auto transaction = start_transaction();
    Sync_replica_definition replica;
    if (catalog_->get_replica_definition(replica) && !replica.find_sync_dataset(item.get_name())) {
        auto dataset = Sync_dataset_definition::create_local_replica_dataset(item, type);
        // In this model each dataset counts its own uploads. Both generations start at the same
        // value, as no upload is waiting for an answer yet.
        if (replica.is_per_layer())
            dataset.client_upload_gen = dataset.client_acknowledge_upload_gen =
                replica.first_upload_gen(get_maximum_write_time(this, item.get_name()));
        replica.add_sync_dataset(std::move(dataset));
        catalog_->update_replica_definition(replica);
    }
    transaction->commit();
}

void Database::remove_from_replica_(const std::string& name, Item_type type) {
    const auto transaction = start_transaction();
    // change_replica_ throws when there is no replica, so this test also lets a table be removed
    // from a database that has none.
    if (belongs_to_replica_(name))
        change_replica_(
            [&](Sync_replica_definition& replica) { replica.remove_sync_dataset(name, type); });
    transaction->commit();
}

bool Database::belongs_to_replica_(const std::string& name) {
    const auto replica = catalog_->get_replica();
    return replica && replica->find_sync_dataset(name);
}

bool Database::determine_if_has_local_replica_() {
    const auto replica = catalog_->get_replica();
    return replica && replica->is_local();
}

// For callers that cannot go on without a replica. Those that can ask the catalog themselves and
// handle the empty result.
Sync_replica_definition Database::get_sync_replica_definition_() {
    if (const auto replica = catalog_->get_replica())
        return *replica;
    throw Replica_does_not_exist_exception("", this_library);
}

void Database::update_replica_definition_(const Sync_replica_definition& replica) {
    const auto transaction = start_transaction();
    catalog_->update_replica_definition(replica);
    transaction->commit();
}

// Reads, changes and stores the replica in one transaction. `change` may write to tables as well,
// as the upload members do. If it throws, the definition is not stored and nothing is committed.
void Database::change_replica_(const std::function<void(Sync_replica_definition&)>& change) {
    const auto transaction = start_transaction();
    Sync_replica_definition replica = get_sync_replica_definition_();
    change(replica);
    catalog_->update_replica_definition(replica);
    transaction->commit();
}

// Without a replica the result is a default info, not an exception.
Sync_replica_info Database::get_sync_replica_info() {
    const auto replica = catalog_->get_replica();
    return replica ? get_sync_replica_info_from_replica_def(*replica, *this) : Sync_replica_info();
}

void Database::update_sync_replica_info(const Sync_replica_info& info) {
    const auto transaction = start_transaction();
    Sync_replica_definition replica = get_sync_replica_definition_();
    // The item is written only if the info has really changed the definition.
    if (update_replica_def_from_sync_replica_info(replica, info))
        catalog_->update_replica_definition(replica);
    transaction->commit();
}

// Without a replica this gives a default time, so callers need not test for one first.
Common::Date_time Database::get_last_upload_time_(const std::string& table, Difference_from from) {
    const auto replica = catalog_->get_replica();
    return replica ? get_last_upload_time(*replica, table, from) : Common::Date_time();
}

void Database::lock_for_sync(const Blob& device_id) {
    change_workspace_([&](Workspace_definition& workspace) {
        workspace.lock_for_sync(get_file(), device_id, false);
    });
}

// The replica id, the lock and the user change in one transaction, so that no failure leaves the
// database registered half to one device or user and half to another.
void Database::reregister_replica(const Guid& replica_id, const Blob& device_id,
                                  const std::string& user) {
    const auto transaction = start_transaction();
    // A database without a replica can be registered too, but change_replica_ would throw for it.
    if (catalog_->get_replica())
        change_replica_([&](Sync_replica_definition& replica) { replica.replica_id = replica_id; });
    change_workspace_([&](Workspace_definition& workspace) {
        if (!device_id.empty())
            workspace.lock_for_sync(get_file(), device_id, true);
        // This leaves only the lambda. The replica id and the lock set above are still committed.
        if (user.empty() || user == workspace.get_user())
            return;
        // Must come before set_user, and matters only when the user really changes.
        if (is_obac_enabled_())
            check_others_may_query(*this);
        workspace.set_user(user);
    });
    transaction->commit();
}

std::vector<std::string> Database::get_changed_tables(Difference_from from,
                                                      const Table::Moment& moment) {
    std::vector<std::string> names;
    for (const auto& [dataset, since] :
         get_sync_tables(*this, get_sync_replica_definition_(), from, moment, false))
        names.push_back(dataset.get_name());
    return names;
}

// An empty list stands for all change-tracked tables, not for none.
void Database::trim_history(const std::vector<std::string>& tables) {
    const auto transaction = start_transaction();
    for (const std::string& table : tables.empty() ? get_change_tracked_tables(this) : tables)
        trim_table_history(shared_from_this(), describe<Table>(table));
    transaction->commit();
    // SQLite cannot run VACUUM inside a transaction. When the caller has one open, the history is
    // trimmed but the file is not compacted.
    if (in_transaction())
        return;
    // VACUUM also fails while other statements of the connection are still running, so open
    // cursors have to be put aside first.
    connection_->set_cursors_aside();
    execute_sql_("VACUUM");
}

// Each table is reverted on its own, so one that fails does not keep the others from it. The first
// failure is thrown at the end and later ones are dropped, so after an exception some tables may
// have been reverted.
void Database::revert_database(Difference_from from, const Table::Moment& moment) {
    std::exception_ptr first_failure;
    for (const std::string& table : get_change_tracked_tables(this)) {
        try {
            open<Table>(table)->revert_changes(from, moment);
        } catch (const Common::Exception&) {
            if (!first_failure)
                first_failure = std::current_exception();
        }
    }
    if (first_failure)
        std::rethrow_exception(first_failure);
}

} // namespace Vorl_runtimecore::Geodatabase

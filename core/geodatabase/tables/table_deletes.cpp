// How a Table deletes rows, and what is related to them.

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sync/arriving_rows.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/deleted_parts.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geodatabase/tables/stated_extent.h"

#include <deque>

namespace Vorl_runtimecore::Geodatabase {

namespace {

std::vector<Relationship_class_definition> relationship_classes_of(const Table& table) {
    std::vector<Relationship_class_definition> classes;
    table.open_database_()->get_catalog_dataset_()->for_each_relationship_class(
        {Item_type::table, table.describe().get_name()}, [&](const auto& definition) {
            classes.push_back(definition);
            return false;
        });
    return classes;
}

// Of the table that a statement calls `alias`.
std::string oid_column(const Table& table, std::string_view alias) {
    const Field_definition* oid = table.describe().find_field(Value_type::object_id);
    return qualify(alias, oid ? oid->get_name() : "rowid");
}

} // namespace

// A Cascade follows one delete along the relationship classes that start at its table. It works
// through a queue and meets no row twice, as chains of composite rows may be long or circular.
//
// A delete that is the service's spares the related rows with pending edits, which would otherwise
// vanish or never be uploaded, and those that the same delta brings, perhaps with another owner.
// Its effects on the others do not count as the user's.
class Table::Cascade {
public:
    // Unless `keep_history`, the versions of the dependent rows are removed as well.
    Cascade(Table& start, bool keep_history)
        : start_(start), database_(*start.open_database_()), keep_history_(keep_history) {
        const auto& pinned = database_.get_connection_().get_pinned_time();
        if (keep_history && start.use_last_upload_as_transaction_time_ &&
            pinned != Common::Date_time())
            service_time_ = pinned;
    }

    Cascade(const Cascade&) = delete;

    ~Cascade() {
        if (service_time_)
            database_.get_connection_().set_last_upload_time(*service_time_);
    }

    void run(const Ids& ids) {
        follow_(start_, unvisited_(start_, ids));
        for (; !doomed_.empty(); doomed_.pop_front()) {
            const auto& [table, rows] = doomed_.front();
            follow_(*table, rows);
            date_edits_of_(*table);
            outlast_changes_of_(*table, rows);
            if (keep_history_ && !service_time_)
                Held_edits(database_).note_new_parts(table->describe(), rows);
            table->delete_own_rows_(rows, keep_history_);
        }
    }

private:
    // A Row_set is some rows of one table.
    struct Row_set {
        std::shared_ptr<Table> table;
        Ids ids;
    };

    Ids unvisited_(const Table& table, Ids ids) {
        auto& visited = visited_[table.describe().get_name()];
        std::erase_if(ids, [&](std::int64_t id) { return !visited.insert(id).second; });
        return ids;
    }

    void follow_(const Table& origin, const Ids& ids) {
        for (const auto& relationship : relationship_classes_of(origin)) {
            if (same_name(relationship.get_origin_table(), origin.describe().get_name()))
                follow_(relationship, origin, ids);
        }
    }

    void follow_(const Relationship_class_definition& relationship, const Table& origin,
                 const Ids& ids) {
        const std::unique_ptr<Sqlite_selection> selection =
            database_.get_connection_().checkout_selection();
        selection->bind_rows(ids);
        const std::string refers_to_origins =
            " in (select " + qualify("o", relationship.get_origin_primary_key()) + " from " +
            origin.get_source_name_() + " o where " + oid_column(origin, "o") + " in " +
            selection->get_name() + ')';
        const std::string& foreign_key = relationship.get_origin_foreign_key();
        const auto destination = database_.open<Table>(relationship.get_destination_table());
        const std::string select_destinations = "select " + oid_column(*destination, "d") +
                                                " from " + destination->get_source_name_() + " d";

        if (relationship.requires_table_()) {
            const auto links = database_.open<Table>(relationship.get_name());
            const std::string source = links->get_source_name_();
            if (relationship.get_composite())
                doom_(destination, select_destinations + " join " + source + " r on " +
                                       qualify("d", relationship.get_destination_primary_key()) +
                                       " = " +
                                       qualify("r", relationship.get_destination_foreign_key()) +
                                       " where " + qualify("r", foreign_key) + refers_to_origins);
            edit_(*links, "delete from " + source + " where " + qualify(source, foreign_key) +
                              refers_to_origins);
        } else if (relationship.get_composite()) {
            return_moved_parts_(relationship, origin, *destination, ids);
            if (keep_history_ && !service_time_)
                note_deleted_parts_of(database_, relationship, ids);
            doom_(destination,
                  select_destinations + " where " + qualify("d", foreign_key) + refers_to_origins);
        } else {
            const std::string source = destination->get_source_name_();
            edit_(*destination, "update " + source + " set " + quote_name(foreign_key) +
                                    " = null where " + qualify(source, foreign_key) +
                                    refers_to_origins);
        }
    }

    // Where the service has deleted the origin, somebody may have given its parts to another
    // before. These are not to be deleted there too.
    void return_moved_parts_(const Relationship_class_definition& relationship, const Table& origin,
                             Table& parts, const Ids& ids) {
        if (!keep_history_ || service_time_ || !parts.describe().get_change_tracked() ||
            parts.describe().is_attachment_table_())
            return;
        const Ids deleted = Held_edits(database_).rows_deleted_at_service(origin.describe(), ids);
        if (deleted.empty())
            return;
        const auto present = database_.get_connection_().checkout_selection();
        present->bind_rows(deleted);
        const std::string source = parts.get_source_name_();
        const std::string key = relationship.get_origin_foreign_key();
        const std::string owner = origin.get_source_name_() + " o where " +
                                  qualify("o", relationship.get_origin_primary_key());
        const std::string is_of_service =
            quote_name(parts.describe().get_name()) + " v where " + oid_column(parts, "v") + " = " +
            oid_column(parts, source) + " and v.gdb_from_date <= ?1 and v.gdb_to_date > ?1";
        parts.stamp_after_last_upload_();
        Command edit = database_.create_command(
            "update " + source + " set " + quote_name(key) + " = (select " + qualify("v", key) +
            " from " + is_of_service + ") where " + qualify(source, key) + " in (select " +
            qualify("o", relationship.get_origin_primary_key()) + " from " +
            origin.get_source_name_() + " o where " + oid_column(origin, "o") + " in " +
            present->get_name() + ") and exists (select 1 from " + is_of_service +
            " and exists (select 1 from " + owner + " = " + qualify("v", key) + " and " +
            oid_column(origin, "o") + " not in " + present->get_name() + "))");
        edit.bind(1, acknowledged_(parts));
        edit.execute();
    }

    void doom_(const std::shared_ptr<Table>& table, const std::string& select_ids) {
        Ids ids;
        Cursor rows = database_.query(select_ids + unless_pending_(*table, "d") +
                                      unless_arriving_(*table, "d"));
        if (spares_rows_of_(*table))
            rows.bind(1, acknowledged_(*table));
        while (rows.next())
            ids.push_back(rows[0].as<std::int64_t>());
        ids = unvisited_(*table, std::move(ids));
        if (!ids.empty())
            doomed_.push_back({table, std::move(ids)});
    }

    void edit_(Table& table, const std::string& sql) {
        date_edits_of_(table);
        table.stamp_after_last_upload_();
        Command edit =
            database_.create_command(sql + unless_pending_(table, table.get_source_name_()));
        if (spares_rows_of_(table))
            edit.bind(1, acknowledged_(table));
        edit.execute();
    }

    bool spares_rows_of_(const Table& table) const {
        return service_time_ && table.describe().get_change_tracked();
    }

    Common::Date_time acknowledged_(const Table& table) const {
        return database_.get_last_upload_time_(table.describe().get_name(),
                                               Difference_from::last_acknowledged_upload);
    }

    // Continues a where clause. Its parameter is the table's last acknowledged upload.
    std::string unless_pending_(const Table& table, std::string_view alias) const {
        if (!spares_rows_of_(table))
            return "";
        return " and not exists (select 1 from " + quote_name(table.describe().get_name()) +
               " v where " + oid_column(table, "v") + " = " + oid_column(table, alias) +
               " and v.gdb_from_date > ?)";
    }

    std::string unless_arriving_(const Table& table, std::string_view alias) const {
        const std::string id = table.describe().get_field_name(Value_type::global_id);
        return spares_rows_of_(table) && !id.empty()
                   ? Arriving_rows::unless_arriving(database_, qualify(alias, id))
                   : "";
    }

    // A deletion drops a version that began at the same moment. But that may be all there is of a
    // new row, which is to return with its owner, or the only one to tell which owner a row was
    // moved to, and so with whose deletion its own is to be uploaded.
    void outlast_changes_of_(const Table& table, const Ids& rows) {
        if (!keep_history_ || service_time_ || !table.describe().get_change_tracked())
            return;
        const std::unique_ptr<Sqlite_selection> selection =
            database_.get_connection_().checkout_selection();
        selection->bind_rows(rows);
        Cursor latest = database_.query(
            "select max(v.gdb_from_date) from " + quote_name(table.describe().get_name()) +
            " v where " + oid_column(table, "v") + " in " + selection->get_name() +
            " and v.gdb_to_date = " + Change_tracking::GDB_INFINITE_DATE);
        if (latest.next() && !latest[0].is_null())
            database_.get_connection_().move_transaction_time_past(
                Common::Date_time::from_julian_date(latest[0].as<double>()));
    }

    // Each layer may have been uploaded at another time.
    void date_edits_of_(const Table& table) {
        if (spares_rows_of_(table))
            database_.get_connection_().set_last_upload_time(
                time_of_download(acknowledged_(table)));
    }

    Table& start_;
    Database& database_;
    const bool keep_history_;
    std::optional<Common::Date_time> service_time_; // of the start table, in the service's delete
    std::deque<Row_set> doomed_;
    std::map<std::string, std::set<std::int64_t>, iless> visited_;
};

void Table::delete_rows(const Ids& ids) {
    if_not_editable_throw(definition_);
    if (ids.empty())
        throw No_rows_affected_exception("", this_library);
    const auto transaction = start_edit_();
    if (!can_delete_(ids))
        throw Access_control_denied(
            "Feature is owned by a different user and allow others to delete is false.",
            this_library);
    delete_rows_(ids, definition_.get_change_tracked());
    transaction->commit();
}

void Table::delete_rows_(const Ids& ids, bool change_tracked) {
    if (ids.empty())
        return;
    const auto transaction = start_edit_();
    cascade_deletes(ids, change_tracked);
    delete_own_rows_(current_ids_(ids), change_tracked);
    transaction->commit();
}

void Table::cascade_deletes(const Ids& ids, bool change_tracked) {
    const auto transaction = start_edit_();
    // What depends on an untracked row may well be tracked, and its deletion must be uploaded.
    Cascade(*this, change_tracked || !definition_.get_change_tracked()).run(current_ids_(ids));
    transaction->commit();
}

void Table::delete_own_rows_(const Ids& ids, bool change_tracked) {
    refresh_extent_();
    const bool reached_border = reach_border(*this, definition_.get_extent_(), ids);
    stamp_after_last_upload_();
    if (change_tracked && definition_.get_change_tracked() &&
        !database_->get_connection_().get_pinned_time())
        end_latest_edits(*database_, definition_, ids);
    const auto command = create_command_();
    command->set_table_to_write(change_tracked ? get_source_name_() : definition_.get_name());
    command->prepare(Database_command::Type::delete_rows);
    command->bind_rows(ids);
    command->execute();
    if (database_->get_database_type() == Database_type::geopackage && exists_(ids))
        throw No_rows_affected_exception("A trigger has kept a row.", this_library);
    if (reached_border) {
        state_extent_anew(*this);
        extent_stamp_ = {};
    }
    touch_geopackage_contents_();
}

void Table::truncate_table() {
    const auto transaction = open_database_()->start_transaction();
    database_->execute_sql_("delete from " + quote_name(definition_.get_name()));
    if (attachments_)
        attachments_->truncate_table();
    for (const auto& relationship : relationship_classes_of(*this)) {
        if (relationship.requires_table_())
            database_->execute_sql_("delete from " + quote_name(relationship.get_name()));
    }
    state_extent_anew(*this);
    extent_stamp_ = {};
    touch_geopackage_contents_();
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase

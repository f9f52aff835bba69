/*
 * Keeps track of the edits that an upload has to leave out, and of why. Most records name the
 * version that was refused or kept, so a new edit of the row, which makes another version, ends
 * the hold without a write here. rows_to_leave_out combines these records with postponed rows and
 * with rows that await a deletion, note_upload stamps what was left out with the upload's
 * generation and drops stale records, and left_out_of looks it up by that generation. Other
 * methods bring back parts of returned owners, remove rows that nothing needs any longer, and turn
 * records into messages for people.
 */
#include "core/geodatabase/sync/held_edits.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/attachment_parents.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/deletion_effects.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/tables/attachment_manager.h"

#include <deque>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr char held_edits_table[] = "GDB_HeldEdits";

// A version's id changes with every edit of its row. It is 0 for one that only awaits a deletion,
// -1 for a new row that was deleted with its owner, `any_version` for a disputed one of which
// nobody has been told, and `returned` for one whose deletion was taken back. `ParentVersion` is
// that of the feature without whose edits a file was refused, or of the returned row itself, and
// `UploadGen` the last upload that left the edit out. Of the rows of features, only disputed and
// returned ones have a change type. A part that is only kept with its feature has a
// `ParentVersion`, but no code.
constexpr char held_edits_schema[] =
    "create table if not exists GDB_HeldEdits (TableName TEXT(255) collate nocase, ObjectId int64,"
    " Version int64, ParentVersion int64, UploadGen int64 default 0, Code int64, Description TEXT,"
    " ChangeType int16, primary key (TableName, ObjectId)) without rowid";

constexpr char postponed_edits_table[] = "GDB_PostponedEdits";

// `UploadGen` is that of the upload which has left them for the next one; 0 while it is being made.
constexpr char postponed_edits_schema[] =
    "create table if not exists GDB_PostponedEdits (TableName TEXT(255) collate nocase, ObjectId"
    " int64, UploadGen int64 default 0, primary key (TableName, ObjectId)) without rowid";

// These are text because they are put into SQL statements. Conditions such as "Version >= 0" pass
// over both of them, and over the -1 of new parts.
constexpr char any_version[] = "-2";
constexpr char returned[] = "-3";

constexpr char deleted_at_service[] =
    "The service has deleted this feature. It stays here because edits that belong to it have not "
    "been uploaded. Change it to bring it back, or delete it here too.";

constexpr char is_disputed[] = "Somebody else has changed the same values at the service. Change "
                               "the feature again to send yours.";
constexpr char may_be_disputed[] =
    "The service may have had these edits already, and somebody else may have changed the same "
    "values there since. Change the feature again to send yours.";

constexpr char has_returned[] =
    "Somebody else has worked on this feature since it was deleted here, so it is back. Delete it "
    "again if it is to go.";

constexpr char belongs_to_missing[] = "It belongs to a feature that the service does not have. See "
                                      "to that one first. The service's answer to this one: ";

constexpr char belongs_to_absent[] =
    " The feature that it belongs to is not on this device. If that was deleted, give it another.";

// The first moment after which the triggers take a multiple of 10 ms for another one.
constexpr std::int64_t requeue_delay = 90;

// Whether the version that `id` names is its row's present one, and pending: it began after the
// table's last acknowledged upload, which this parameter has. Earlier versions of the system know
// nothing of held edits, and upload them.
std::string is_pending(const std::string& table, const std::string& id, int acknowledged) {
    // The parameter is numbered so that several of these conditions can stand in one statement,
    // each with the moment of its own table, or share one moment.
    return "exists (select 1 from " + quote_name(table) + " v where v.gdb_archive_oid = " + id +
           " and v.gdb_to_date = " + infinite_date + " and v.gdb_from_date > ?" +
           std::to_string(acknowledged) + ')';
}

// The same for a record of this table.
std::string is_still_held(const Table_definition& table, int acknowledged) {
    // A disputed row of which nobody has been told has no version id to compare, so its present
    // version is looked up by the row. Any pending version will do, which means that a further
    // edit does not end the hold yet.
    const std::string name = quote_name(table.get_name());
    return '(' + is_pending(table.get_name(), "Version", acknowledged) +
           " or (Version = " + any_version + " and exists (select 1 from " + name + " v where v." +
           oid_column(table) + " = GDB_HeldEdits.ObjectId and v.gdb_to_date = " + infinite_date +
           " and v.gdb_from_date > ?" + std::to_string(acknowledged) + ")))";
}

// All ids are read before this returns, so callers can change the same tables while they go
// through the result.
std::set<std::int64_t> ids_in(Sqlite_rs::Statement rows) {
    std::set<std::int64_t> ids;
    while (rows.step())
        ids.insert(rows[0].integer());
    return ids;
}

// Null if the row is deleted or has none.
Guid global_id_of(Database& database, const Table_definition& table, std::int64_t row) {
    // Several callers collect these ids in sets, and take the null one out again before they
    // compare anything with them.
    Sqlite_rs::Statement id =
        sql_of(database).query("select " + quote_name(table.get_field_name(Value_type::global_id)) +
                                   " from " + quote_name(table.get_name()) + " where " +
                                   oid_column(table) + " = ? and gdb_to_date = " + infinite_date,
                               row);
    return id.step() && !id[0].is_null() ? from_string(id[0].text()) : Guid();
}

} // namespace

// With a generation of 1000, an upload at 1200 and an acknowledged one at 1100, this is 1290. A
// version with this date is later than both uploads, and so it is pending.
std::int64_t requeue_moment(const Sync_state& state, std::int64_t generation) {
    return std::max({generation, state.client_upload_gen, state.client_acknowledge_upload_gen}) +
           requeue_delay;
}

// Walks from the pending rows up to their owners, the owners of those and so on, and returns all
// the owners found. An owner need not be edited itself to be in the result.
Rows_by_table rows_with_pending_dependents(Database& database) {
    Held_edits held(database);
    std::deque<std::pair<std::string, std::vector<std::int64_t>>> waiting;
    for (const Table_definition& table : tracked_tables(database)) {
        std::set<std::int64_t> pending = ids_in(sql_of(database).query(
            "select " + oid_column(table) + " from " + quote_name(table.get_name()) +
                " where gdb_from_date > ? and gdb_to_date = " + infinite_date,
            acknowledged_upload(database, table.get_name())));
        // Rows that are held do not keep their owners here. Among files that goes only for those
        // kept with their feature; a refused file still counts as a pending dependent.
        for (const std::int64_t row :
             table.is_attachment_table_() ? held.parts_of(table) : held.rows_of(table))
            pending.erase(row);
        if (!pending.empty())
            waiting.emplace_back(table.get_name(), std::vector(pending.begin(), pending.end()));
    }

    Rows_by_table found;
    for (; !waiting.empty(); waiting.pop_front()) {
        // These references stay valid while more tables are added at the end, as a deque does not
        // move its elements. The entry is removed only after its last use.
        const auto& [name, rows] = waiting.front();
        const auto dependents = database.get_connection_().checkout_selection();
        dependents->bind_rows(rows);
        const Table_definition table = database.describe<Table>(name);
        for (const auto& relationship : owning_classes_of(database, name)) {
            const std::shared_ptr<Table> origin =
                database.open<Table>(relationship.get_origin_table());
            // The relationship's keys lead from the present versions of the dependents to their
            // owners. The foreign key is read from the dependent's table, and the owner's object
            // id from the origin.
            const std::set<std::int64_t> parents = ids_in(sql_of(database).prepare(
                "select " + qualify("o", origin->describe().get_field_name(Value_type::object_id)) +
                " from " + origin->get_source_name_() + " o where " +
                qualify("o", relationship.get_origin_primary_key()) + " in (select " +
                quote_name(relationship.get_origin_foreign_key()) + " from " + quote_name(name) +
                " where gdb_to_date = " + infinite_date + " and " + oid_column(table) + " in " +
                dependents->get_name() + ')'));
            std::vector<std::int64_t> unvisited;
            for (const std::int64_t parent : parents) {
                // Only owners that were not found before are followed, so relationships that form
                // a circle come to an end.
                if (found[origin->describe().get_name()].insert(parent).second)
                    unvisited.push_back(parent);
            }
            // The owners in a table without change tracking are in the result, but the walk ends
            // there, as the next step reads the tracking columns.
            if (!unvisited.empty() && origin->describe().get_change_tracked())
                waiting.emplace_back(origin->describe().get_name(), std::move(unvisited));
        }
    }
    return found;
}

// Whether the table exists is asked once, and create_table_ keeps the answer up to date. Methods
// that only read can thus return early in a database where nothing was ever held.
Held_edits::Held_edits(Database& database)
    : database_(database), is_stored_(sql_of(database).table_exists(held_edits_table)) {}

void Held_edits::create_table_() {
    sql_of(database_).execute(held_edits_schema);
    is_stored_ = true;
}

// Gives the rows whose hold is still in force: their version is present and pending, and so is the
// owner's version if the record names one. An edit of either ends the hold, and so does an
// acknowledged upload later than that version. Disputed and returned features are left out here;
// rows_and_disputed_rows_of_ adds the disputed ones.
std::set<std::int64_t> Held_edits::rows_of(const Table_definition& table) {
    if (!is_stored_)
        return {};
    std::set<std::string> owners;
    if (table.is_attachment_table_()) {
        owners.insert(table.get_attachment_base_table_());
    } else {
        for (const auto& relationship : owning_classes_of(database_, table.get_name())) {
            // An owner without change tracking has no versions that a record could name.
            if (database_.describe<Table>(relationship.get_origin_table()).get_change_tracked())
                owners.insert(relationship.get_origin_table());
        }
    }
    std::string sql = "select ObjectId from GDB_HeldEdits where TableName = ?1 and " +
                      is_still_held(table, 2) + " and " +
                      (table.is_attachment_table_() ? "" : "ChangeType is null and ") +
                      "(ParentVersion is null";
    int parameter = 2;
    // Every owner has a parameter of its own, from ?3 on, as its table may have been acknowledged
    // at another moment. With two owners the conditions use ?3 and ?4; without any, only records
    // that name no owner's version are left.
    for (const std::string& owner : owners)
        sql += " or " + is_pending(owner, "ParentVersion", ++parameter);
    Sqlite_rs::Statement rows = sql_of(database_).query(
        sql + ')', table.get_name(), acknowledged_upload(database_, table.get_name()));
    // The count starts again, and the set is walked in the same order, so each moment meets the
    // condition of its own table.
    parameter = 2;
    for (const std::string& owner : owners)
        rows.bind(++parameter, acknowledged_upload(database_, owner));
    return ids_in(std::move(rows));
}

std::set<std::int64_t> Held_edits::rows_and_disputed_rows_of_(const Table_definition& table) {
    std::set<std::int64_t> rows = rows_of(table);
    // In a table of features a change type marks a disputed or a returned row. A returned one
    // fails is_still_held, as its Version is neither a version's id nor the mark for any version,
    // so only disputed rows are added. For files, rows_of does not look at the change type.
    if (is_stored_ && !table.is_attachment_table_())
        rows.merge(ids_in(sql_of(database_).query(
            "select ObjectId from GDB_HeldEdits where TableName = ? and ChangeType is not null"
            " and " +
                is_still_held(table, 2),
            table.get_name(), acknowledged_upload(database_, table.get_name()))));
    return rows;
}

std::set<std::int64_t> Held_edits::parts_of(const Table_definition& table) {
    std::set<std::int64_t> parts = rows_of(table);
    // A part that is merely kept with its owner has no code. The rows with one are queried once,
    // when the lambda is made, and not for each row.
    if (!parts.empty())
        std::erase_if(parts,
                      [others = ids_in(sql_of(database_).query(
                           "select ObjectId from GDB_HeldEdits where TableName = ? and Code"
                           " is not null",
                           table.get_name()))](std::int64_t row) { return others.contains(row); });
    return parts;
}

// Records the service's refusal of a file against the file's present version. The record also
// names the feature's version if the feature did not reach the service either, so that an edit of
// the feature sends the file again. If the file has been deleted meanwhile, the select finds
// nothing and no record is made.
void Held_edits::hold_file(const Table_definition& attachments, const Sync_error& refusal) {
    const std::shared_ptr<Table> parents =
        database_.open<Table>(attachments.get_attachment_base_table_());
    const Attachment_manager& manager = *parents->get_attachment_manager_();
    const std::string parent_oid = oid_column(parents->describe());
    const std::string parent_name = quote_name(parents->describe().get_name());
    const Common::Date_time answered = database_.get_last_upload_time_(
        parents->describe().get_name(), Difference_from::last_acknowledged_upload);
    // The feature may have been postponed in the very upload that was answered. Its generation is
    // the moment of that upload in milliseconds.
    const std::set<std::int64_t> postponed =
        postponed_rows(answered.to_unix_milliseconds(), parents->describe().get_name());
    const auto selection = database_.get_connection_().checkout_selection();
    selection->bind_rows(Table::Ids(postponed.begin(), postponed.end()));
    create_table_();
    // The inner select yields a feature's version in two cases: the feature was postponed, or none
    // of its versions was valid at the answered moment, which means that it is new. Otherwise
    // ParentVersion is null, and the refusal depends on the file alone. With the answer at 100, a
    // feature with a version from 80 to 120 was known, and one that began at 110 was not.
    sql_of(database_).run(
        "insert or replace into GDB_HeldEdits (TableName, ObjectId, Version, ParentVersion, Code,"
        " Description, ChangeType) select ?1, ?2, A.gdb_archive_oid,"
        " (select P.gdb_archive_oid from " +
            parent_name + " P where P." + quote_name(manager.get_primary_key()) + " = A." +
            quote_name(manager.get_foreign_key()) + " and P.gdb_to_date = " + infinite_date +
            " and (P." + parent_oid + " in " + selection->get_name() +
            " or not exists (select 1 from " + parent_name + " B where B." + parent_oid + " = P." +
            parent_oid +
            " and B.gdb_from_date <= ?3 and B.gdb_to_date > ?3))),"
            " ?4, ?5, ?6 from " +
            quote_name(attachments.get_name()) + " A where A." + oid_column(attachments) +
            " = ?2 and A.gdb_to_date = " + infinite_date,
        attachments.get_name(), refusal.object_id, answered.to_julian_date(), refusal.error_code,
        refusal.description, refusal.change_type);
}

// The order matters: restamp_ deletes the older versions, from which remember_former_row takes the
// service's values. The table is created for the callers, which write their records next.
void Held_edits::make_new_(const Table_definition& table, std::int64_t row) {
    remember_former_row(database_, table, row);
    restamp_(table, row);
    create_table_();
}

// First the row is reduced to its present version with a new date, and then it gets a version at
// `moment`. The edit thus counts as an update of a row that was there at that time, and not as an
// insertion. The note lets has_free_rows find it.
void Held_edits::make_edited(const Table_definition& table, std::int64_t row, double moment) {
    restamp_(table, row);
    backdate_insert(database_, table, row, moment);
    note_free_edit(table, row);
}

// Nothing is left of the row but its present version, which is newer than every upload so far.
void Held_edits::restamp_(const Table_definition& table, std::int64_t row) {
    // The table must have a sync state in the replica, as the result is used without a check.
    const Sync_replica_definition replica = database_.get_sync_replica_definition_();
    const Sync_state& state = *sync_state_of(replica, table.get_name());
    const std::string name = quote_name(table.get_name());
    const std::string versions = " where " + oid_column(table) + " = ?1 and gdb_to_date ";
    Sqlite_rs::Connection& sql = sql_of(database_);
    // Older versions would still show the row as known to the service. They have to go before the
    // present one is dated, or the row would not pass for a new one.
    sql.run("delete from " + name + versions + "< " + infinite_date, row);
    sql.run("update " + name + " set gdb_from_date = ?2" + versions + "= " + infinite_date, row,
            Common::Date_time::from_unix_milliseconds(requeue_moment(state)).to_julian_date());
}

// Turns the file into another one with an id of its own. Its older versions and its remembered
// values belong to the former id, and are dropped.
Guid Held_edits::make_new_file(const Table_definition& attachments, std::int64_t row) {
    const Guid id = Database::create_guid();
    const std::string name = quote_name(attachments.get_name()), oid = oid_column(attachments);
    Sqlite_rs::Connection& sql = sql_of(database_);
    sql.run("delete from " + name + " where " + oid + " = ? and gdb_to_date < " + infinite_date,
            row);
    // Only the present version is left by now, so the condition on the row is enough.
    sql.run("update " + name + " set " +
                quote_name(attachments.get_field_name(Value_type::global_id)) + " = ? where " +
                oid + " = ?",
            to_string(id, Guid_option::registry), row);
    forget_former_row(database_, attachments, row);
    // Only records with a change type are refusals. A file that is just kept with its feature has
    // none, and stays without one.
    if (is_stored_) // it may have been refused
        sql.run("update GDB_HeldEdits set ChangeType = ? where TableName = ? and ObjectId = ? and"
                " ChangeType is not null",
                int(DataChangesDelta_type::inserts), attachments.get_name(), row);
    return id;
}

// The record has no code, which is how parts_of recognises a part that is kept and why list does
// not report it. The upload generation of 1 makes has_free_rows look at it, even if no upload has
// left it out yet. The row must have a present version.
void Held_edits::hold_part(const Table_definition& table, std::int64_t row,
                           std::int64_t owner_version) {
    make_new_(table, row);
    sql_of(database_).run("insert or replace into GDB_HeldEdits (TableName, ObjectId, Version,"
                          " ParentVersion, UploadGen) values (?, ?, ?, ?, 1)",
                          table.get_name(), row,
                          *find_version(database_, table, row, latest_moment), owner_version);
}

// The record holds whatever version the row has until note_told replaces the mark with the id of
// the version then present. From then on, the next edit of the row ends the hold.
void Held_edits::hold_disputed_row(const Table_definition& table, std::int64_t row,
                                   bool is_certain) {
    create_table_();
    sql_of(database_).run(
        std::string("insert or replace into GDB_HeldEdits (TableName, ObjectId, Version, Code,"
                    " Description, ChangeType) values (?, ?, ") +
            any_version + ", -1, ?, ?)",
        table.get_name(), row, std::string_view(is_certain ? is_disputed : may_be_disputed),
        int(DataChangesDelta_type::updates));
}

// ParentVersion has the row's own version here, so that is_only_returned can tell later whether
// anybody has edited the row since it came back.
void Held_edits::note_returned_row(const Table_definition& table, std::int64_t row) {
    create_table_();
    sql_of(database_).run(std::string("insert or replace into GDB_HeldEdits (TableName, ObjectId,"
                                      " Version, ParentVersion, Code, Description, ChangeType)"
                                      " values (?, ?, ") +
                              returned + ", ?, ?, ?, ?)",
                          table.get_name(), row,
                          *find_version(database_, table, row, latest_moment),
                          Feature_has_pending_edits_exception("", this_library).code(),
                          std::string_view(has_returned), int(DataChangesDelta_type::deletes));
}

bool Held_edits::is_only_returned(const Table_definition& table, std::int64_t row) {
    // If the row came back as version 57, the record has 57. An edit makes version 58 the present
    // one, and this is false from then on.
    const auto version = find_version(database_, table, row, latest_moment);
    return is_stored_ && version &&
           sql_of(database_)
               .cached(
                   std::string("select 1 from GDB_HeldEdits where TableName = ? and ObjectId = ?"
                               " and ParentVersion = ? and Version = ") +
                   returned)
               .bind_all(table.get_name(), row, *version)
               .step();
}

// Puts 0 in the records of returned rows that were edited since. To be called before something
// else gives the rows new versions, so that pass_over_edits_of_returned_rows can tell people's
// edits from those.
void Held_edits::note_edits_of_returned_rows() {
    for (const auto& [name, row] : returned_rows_()) {
        if (!is_only_returned(database_.describe<Table>(name), row))
            sql_of(database_).run("update GDB_HeldEdits set ParentVersion = 0 where TableName = ?"
                                  " and ObjectId = ?",
                                  name, row);
    }
}

// Moves the records on to the versions that are present now, so that the changes made since
// note_edits_of_returned_rows do not count as edits. Records with 0 stay as they are, and a row
// that is gone gets 0 as well.
void Held_edits::pass_over_edits_of_returned_rows() {
    for (const auto& [name, row] : returned_rows_())
        sql_of(database_).run(
            "update GDB_HeldEdits set ParentVersion = ? where TableName = ? and"
            " ObjectId = ? and ParentVersion <> 0",
            find_version(database_, database_.describe<Table>(name), row, latest_moment)
                .value_or(0),
            name, row);
}

std::vector<std::pair<std::string, std::int64_t>> Held_edits::returned_rows_() {
    std::vector<std::pair<std::string, std::int64_t>> rows;
    if (!is_stored_)
        return rows;
    // The rows are listed first, since both callers update the same table while they go through
    // them.
    for (Sqlite_rs::Statement row = sql_of(database_).prepare(
             std::string("select TableName, ObjectId from GDB_HeldEdits where Version = ") +
             returned);
         row.step();)
        rows.emplace_back(row[0].text(), row[1].integer());
    return rows;
}

void Held_edits::note_told() {
    if (!is_stored_)
        return;
    const auto transaction = database_.start_transaction();
    // A returned row needs no record once people know about it. Its record holds nothing back.
    sql_of(database_).execute(std::string("delete from GDB_HeldEdits where Version = ") + returned);
    // A disputed row is held in the version that people were told about. If that is 70, an edit
    // that makes version 71 ends the hold. A row without a present version keeps its mark, as the
    // inner select yields null.
    for (const Table_definition& table : tracked_tables(database_))
        sql_of(database_).run("update GDB_HeldEdits set Version = ifnull((select v.gdb_archive_oid"
                              " from " +
                                  quote_name(table.get_name()) + " v where v." + oid_column(table) +
                                  " = GDB_HeldEdits.ObjectId and v.gdb_to_date = " + infinite_date +
                                  "), Version) where TableName = ? and Version = " + any_version,
                              table.get_name());
    transaction->commit();
}

void Held_edits::hold_deleted_row(const Table_definition& table, std::int64_t row) {
    // The version is looked up after this, as the record has to name the one that is left once the
    // row has become new.
    make_new_(table, row);
    sql_of(database_).run(
        "insert or replace into GDB_HeldEdits (TableName, ObjectId, Version, Code, Description)"
        " values (?, ?, ?, ?, ?)",
        table.get_name(), row, *find_version(database_, table, row, latest_moment),
        Feature_has_pending_edits_exception("", this_library).code(),
        std::string_view(deleted_at_service));

    // Its files are tied to the same version, so that an edit of the feature sends them along with
    // it.
    set_parent_version_(table, row, *find_version(database_, table, row, latest_moment));
}

// Removes the versions that the service knew, and returns whether a later one is left here. What
// is left counts as new, and a row without anything left has no deletion to upload. The service's
// values are remembered first, while their version still exists.
bool Held_edits::note_deletion(const Table_definition& table, std::int64_t row) {
    Sqlite_rs::Connection& sql = sql_of(database_);
    remember_former_row(database_, table, row);
    sql.cached("delete from " + quote_name(table.get_name()) + " where " + oid_column(table) +
               " = ? and gdb_from_date <= ?")
        .bind_all(row, acknowledged_upload(database_, table.get_name()))
        .run();
    create_table_();
    if (!table.is_attachment_table_()) // nobody else's values are left to dispute
        sql.run(
            "delete from GDB_HeldEdits where TableName = ? and ObjectId = ? and ChangeType is not"
            " null",
            table.get_name(), row);
    // A record that exists already may name a version that is still held, and so it is not
    // replaced.
    sql.run("insert or ignore into GDB_HeldEdits (TableName, ObjectId, Version) values (?, ?, 0)",
            table.get_name(), row);

    const auto version = find_version(database_, table, row, latest_moment);
    if (version) // its files were refused for want of it, and are to go with it
        set_parent_version_(table, row, *version);
    return version.has_value();
}

// No version has this id, so the files are free.
void Held_edits::free_files_of(const Table_definition& table, std::int64_t row) {
    if (is_stored_)
        set_parent_version_(table, row, 0);
}

// New rows deleted together with an owner that is back are not given up, as return_new_parts
// brings them back too.
std::set<std::int64_t> Held_edits::rows_given_up(const Table_definition& table) {
    if (!is_stored_ || table.is_attachment_table_())
        return {};
    std::set<std::int64_t> rows = discarded_rows_(table);
    std::erase_if(rows, [&](std::int64_t row) { return has_returned_owner(table, row); });
    return rows;
}

// New rows that were held, or once were, and are deleted.
std::set<std::int64_t> Held_edits::discarded_rows_(const Table_definition& table) {
    // The text leaves its bracket open for the conditions that follow. With an acknowledged upload
    // at 100, a row whose only version lasted from 120 to 130 is found. One that lasted from 90 to
    // 130 is not, since the service has to hear of that deletion, and neither is one with a
    // present version.
    const std::string versions = " (select 1 from " + quote_name(table.get_name()) + " v where v." +
                                 oid_column(table) + " = GDB_HeldEdits.ObjectId";
    return ids_in(sql_of(database_).query(
        "select ObjectId from GDB_HeldEdits where TableName = ? and Version >= 0 and exists" +
            versions + ") and not exists" + versions + " and (v.gdb_to_date = " + infinite_date +
            " or v.gdb_from_date <= ?))",
        table.get_name(), acknowledged_upload(database_, table.get_name())));
}

bool Held_edits::has_rows_given_up() {
    return is_stored_ &&
           std::ranges::any_of(tracked_tables(database_), [&](const Table_definition& table) {
               return !rows_given_up(table).empty();
           });
}

void Held_edits::drop_kept_parts(const Table_definition& table, const std::set<Guid>& parts) {
    if (!is_stored_ || parts.empty())
        return;
    const std::string name = quote_name(table.get_name());
    // Only parts without a code whose recorded version is still present are dropped; one that was
    // edited since stays. The rows are collected first, as the loop deletes from both joined
    // tables.
    for (const std::int64_t row : ids_in(sql_of(database_).query(
             "select h.ObjectId from GDB_HeldEdits h join " + name +
                 " v on v.gdb_archive_oid = h.Version where h.TableName = ? and h.Code is null and"
                 " h.ParentVersion is not null and v.gdb_to_date = " +
                 infinite_date + " and " +
                 qualify("v", table.get_field_name(Value_type::global_id)) +
                 " in (select value from json_each(?))",
             table.get_name(), json_list(parts)))) {
        // The parts of the part go first, as they are found by its global id, which is gone after
        // the next call.
        drop_parts_of_(table, row);
        drop_part_(table, row);
    }
}

// Removes every version together with the record. A row without versions leaves no deletion behind
// that an upload could send.
void Held_edits::drop_part_(const Table_definition& table, std::int64_t row) {
    sql_of(database_).run("delete from GDB_HeldEdits where TableName = ? and ObjectId = ?",
                          table.get_name(), row);
    sql_of(database_).run("delete from " + quote_name(table.get_name()) + " where " +
                              oid_column(table) + " = ?",
                          row);
}

void Held_edits::set_parent_version_(const Table_definition& table, std::int64_t row,
                                     std::int64_t version) {
    const auto& manager = database_.open<Table>(table.get_name())->get_attachment_manager_();
    // Only tables with attachments have files to tie.
    if (!manager)
        return;
    const Table_definition files = database_.describe<Table>(manager->get_attachment_table_name());
    // Rewrites the owner's version in the records of all files of the row. Raising UploadGen to at
    // least 1 lets has_free_rows notice them once they are free. The -1 records are left alone, as
    // their files were deleted with the feature.
    sql_of(database_)
        .cached("update GDB_HeldEdits set ParentVersion = ?1, UploadGen = max(UploadGen, 1) where"
                " Version <> -1 and TableName = ?2 and ObjectId in (select " +
                oid_column(files) + " from " + quote_name(files.get_name()) + " where " +
                quote_name(manager->get_foreign_key()) + " in (select " +
                quote_name(manager->get_primary_key()) + " from " + quote_name(table.get_name()) +
                " where " + oid_column(table) + " = ?3))")
        .bind_all(version, files.get_name(), row)
        .run();
}

std::set<std::int64_t> Held_edits::rows_to_leave_out(const Table_definition& table) {
    std::set<std::int64_t> rows = rows_and_disputed_rows_of_(table);
    rows.merge(rows_awaiting_deletions(database_, table));
    // Generation 0 stands for the upload that is being made. Rows postponed by earlier ones have
    // that upload's generation, and are not left out again.
    rows.merge(postponed_rows(0, table.get_name()));
    return rows;
}

// The new list replaces the former one as a whole. If there is nothing to postpone and never was,
// the table is not created.
void Held_edits::postpone(const Rows_by_table& rows) {
    Sqlite_rs::Connection& sql = sql_of(database_);
    if (rows.empty() && !sql.table_exists(postponed_edits_table))
        return;
    sql.execute(postponed_edits_schema);
    sql.execute("delete from GDB_PostponedEdits");
    for (const auto& [table, ids] : rows) {
        for (const std::int64_t row : ids)
            sql.cached("insert into GDB_PostponedEdits (TableName, ObjectId) values (?, ?)")
                .bind_all(table, row)
                .run();
    }
}

std::set<std::int64_t> Held_edits::postponed_rows(std::int64_t generation,
                                                  const std::string& table) {
    if (!sql_of(database_).table_exists(postponed_edits_table))
        return {};
    return ids_in(sql_of(database_).query(
        "select ObjectId from GDB_PostponedEdits where UploadGen = ? and TableName = ?", generation,
        table));
}

// Joins the rows that await their owners' deletion now with those recorded as such: Version is 0
// for rows that the service knows, and -1 for new ones.
std::set<std::int64_t> Held_edits::rows_deleted_with_owners(const Table_definition& table) {
    std::set<std::int64_t> rows = rows_awaiting_deletions(database_, table);
    if (is_stored_)
        rows.merge(ids_in(sql_of(database_).query(
            "select ObjectId from GDB_HeldEdits where TableName = ? and Version in (0, -1)",
            table.get_name())));
    return rows;
}

Table::Ids Held_edits::rows_deleted_at_service(const Table_definition& table,
                                               const Table::Ids& rows) {
    Table::Ids deleted;
    // Without the table there is nothing to ask, and the loop goes through an empty list.
    for (const std::int64_t row : is_stored_ ? rows : Table::Ids()) {
        // The change type rules out refused files, disputed rows and returned ones, and the
        // version rules out new parts that were deleted with their owners. The result keeps the
        // order of `rows`.
        if (sql_of(database_)
                .cached("select 1 from GDB_HeldEdits where TableName = ? and ObjectId = ? and"
                        " Version >= 0 and ChangeType is null")
                .bind_all(table.get_name(), row)
                .step())
            deleted.push_back(row);
    }
    return deleted;
}

// Marks the rows that are new to the service and go with their owner, so that return_new_parts can
// bring them back if the owner returns. Tables without tracking, or outside the replica, have
// nothing to mark.
void Held_edits::note_new_parts(const Table_definition& table, const Table::Ids& rows) {
    if (!table.get_change_tracked() || !database_.belongs_to_replica_(table.get_name()))
        return;
    const double moment =
        database_.get_last_upload_time_(table.get_name(), Difference_from::default_moment)
            .to_julian_date();
    for (const std::int64_t row : rows) {
        const bool is_known =
            sql_of(database_)
                .cached("select 1 from " + quote_name(table.get_name()) + " where " +
                        oid_column(table) + " = ? and gdb_from_date <= ?")
                .bind_all(row, moment)
                .step();
        // The mark is for new rows only. One with a version from that moment or before is left
        // without it.
        if (is_known)
            continue;
        // If there is a record already, its version becomes -1 and its refusal is cleared. In an
        // upsert the old values are still visible on the right side, so ParentVersion survives
        // only where the record was that of a kept part in its present version. return_new_parts
        // relies on this to hold such a part again. UploadGen is not touched.
        if (!is_stored_)
            create_table_();
        // An upload without an answer may have left it out, and is still to be asked for that.
        sql_of(database_)
            .cached("insert into GDB_HeldEdits (TableName, ObjectId, Version) values (?, ?, -1) on"
                    " conflict do update set Version = -1, ParentVersion = iif(Code is null and"
                    " Version = ?, ParentVersion, null), Code = null, Description = null,"
                    " ChangeType = null")
            .bind_all(table.get_name(), row,
                      find_version(database_, table, row, latest_moment).value_or(0))
            .run();
    }
}

bool Held_edits::is_new_part(const Table_definition& table, std::int64_t row) {
    return is_stored_ && sql_of(database_)
                             .cached("select 1 from GDB_HeldEdits where TableName = ? and"
                                     " ObjectId = ? and Version = -1")
                             .bind_all(table.get_name(), row)
                             .step();
}

// The condition on the version protects other records of the row, such as one that
// return_new_parts has just turned back into a hold.
void Held_edits::forget_new_part(const Table_definition& table, std::int64_t row) {
    if (is_stored_)
        sql_of(database_)
            .cached("delete from GDB_HeldEdits where TableName = ? and ObjectId = ? and Version ="
                    " -1")
            .bind_all(table.get_name(), row)
            .run();
}

// Version 0 matches no version, so the record holds nothing back. With an upload generation above
// 0, has_free_rows examines it and finds the edit waiting.
void Held_edits::note_free_edit(const Table_definition& table, std::int64_t row) {
    create_table_();
    sql_of(database_).run("insert or replace into GDB_HeldEdits (TableName, ObjectId, Version,"
                          " UploadGen) values (?, ?, 0, 1)",
                          table.get_name(), row);
}

// Each that returns may have parts of its own.
void Held_edits::return_new_parts() {
    // Passes are repeated until one brings nothing back. If a feature returns, its part follows in
    // the same pass or the next, and then the part's own parts. Each return removes a -1 mark, so
    // the loop ends.
    for (bool any = is_stored_; any;) {
        any = false;
        std::vector<std::pair<std::string, std::int64_t>> parts;
        for (Sqlite_rs::Statement part = sql_of(database_).prepare(
                 "select TableName, ObjectId from GDB_HeldEdits where Version = -1");
             part.step();)
            parts.emplace_back(part[0].text(), part[1].integer());
        for (const auto& [name, row] : parts) {
            const Table_definition table = database_.describe<Table>(name);
            if (!has_returned_owner(table, row))
                continue;
            undo_deletion(database_, table, row);
            // A row that the service has not had at the acknowledged upload is dated anew, and is
            // uploaded as an insertion.
            if (!find_version(database_, table, row, acknowledged_upload(database_, name)))
                make_new_(table, row);
            // A ParentVersion that has survived note_new_parts marks a part that was kept with its
            // owner. It is held again in its present version. This must come before
            // forget_new_part, which would otherwise delete the record.
            sql_of(database_).run("update GDB_HeldEdits set Version = ?, UploadGen = 1 where"
                                  " TableName = ? and ObjectId = ? and ParentVersion is not null",
                                  find_version(database_, table, row, latest_moment).value_or(0),
                                  name, row);
            forget_new_part(table, row);
            any = true;
        }
    }
}

// Of several owners, the one that is still deleted may have taken it along.
bool Held_edits::has_returned_owner(const Table_definition& table, std::int64_t row) {
    // True if at least one owner is present and every deleted one is itself a new part that was
    // deleted along with its own owner. With owners A present and B deleted it is false, unless B
    // has the -1 mark. Without any owner it is false as well.
    const std::string parts = quote_name(table.get_name());
    bool has_returned = false;
    for (const auto& relationship : owning_classes_of(database_, table.get_name())) {
        const auto origin = database_.describe<Table>(relationship.get_origin_table());
        if (!origin.get_change_tracked())
            continue;
        // The part may be deleted, so its latest version tells to which owners it belonged. For
        // each owner, the latest end among its versions shows whether it is present.
        for (Sqlite_rs::Statement owner = sql_of(database_).query(
                 "select o." + oid_column(origin) + ", max(o.gdb_to_date) = " + infinite_date +
                     " from " + parts + " p join " + quote_name(origin.get_name()) + " o on " +
                     qualify("o", relationship.get_origin_primary_key()) + " = " +
                     qualify("p", relationship.get_origin_foreign_key()) + " where p." +
                     oid_column(table) +
                     " = ?1 and p.gdb_to_date = (select max(gdb_to_date) from " + parts +
                     " where " + oid_column(table) + " = ?1) group by 1",
                 row);
             owner.step();) {
            if (owner[1].integer())
                has_returned = true;
            else if (!is_new_part(origin, owner[0].integer()))
                return false;
        }
    }
    return has_returned;
}

// Brings the records up to date with the upload of this generation. For the given tables, records
// that no longer hold anything are dropped, and those that do get the generation, by which
// left_out_of finds them when the answer comes.
void Held_edits::note_upload(const std::vector<std::string>& tables, std::int64_t generation) {
    Sqlite_rs::Connection& sql = sql_of(database_);
    // Until the service has accepted them all, any owner may return.
    const bool has_deletions =
        is_stored_ && std::ranges::any_of(tracked_tables(database_), [&](const auto& table) {
            return get_table_has_changed(
                database_.shared_from_this(), table, Difference_type::deleted,
                database_.get_last_upload_time_(table.get_name(),
                                                Difference_from::last_acknowledged_upload));
        });
    for (const std::string& name : tables) {
        const Table_definition table = database_.describe<Table>(name);
        // Both sets are read before any record is changed.
        const std::set<std::int64_t> held = rows_and_disputed_rows_of_(table),
                                     waiting = rows_awaiting_deletions(database_, table);
        if (!waiting.empty())
            create_table_();
        // All records of the table are first set to -1, and the loops below put the generation
        // into those still in force. New parts keep their marks while some deletion is not
        // acknowledged. For generation 500, a held row goes from -1 to 500, and a stale one stays
        // at -1 and is deleted at the end.
        if (is_stored_)
            sql.run("update GDB_HeldEdits set UploadGen = iif(Version = -1 and ?, ?, -1) where"
                    " TableName = ? and Version <> " +
                        std::string(returned),
                    has_deletions, generation, name);
        for (const std::int64_t row : held)
            sql.cached("update GDB_HeldEdits set UploadGen = ? where TableName = ? and"
                       " ObjectId = ?")
                .bind_all(generation, name, row)
                .run();
        // The row may have no record yet, or one about a refusal that its deletion makes
        // pointless. Either way it ends up with version 0.
        for (const std::int64_t row : waiting)
            sql.cached("insert or replace into GDB_HeldEdits (TableName, ObjectId, Version,"
                       " UploadGen) values (?, ?, 0, ?)")
                .bind_all(name, row, generation)
                .run();
    }
    if (is_stored_)
        sql.execute("delete from GDB_HeldEdits where UploadGen = -1");
    // So far these rows had 0, for the upload being made. With its generation they are left out of
    // this upload alone, and go with the next.
    if (sql.table_exists(postponed_edits_table))
        sql.run("update GDB_PostponedEdits set UploadGen = ?", generation);
}

std::set<std::int64_t> Held_edits::left_out_of(std::int64_t generation, const std::string& table) {
    std::set<std::int64_t> rows = postponed_rows(generation, table);
    if (is_stored_)
        rows.merge(ids_in(sql_of(database_).query(
            "select ObjectId from GDB_HeldEdits where UploadGen = ? and TableName = ?", generation,
            table)));
    return rows;
}

// Tells whether an edit that some upload has left out could go now: it still waits, and nothing
// holds it any longer. That happens when an owner was edited or a deletion was taken back, without
// an edit of the row itself.
bool Held_edits::has_free_rows() {
    if (!is_stored_)
        return false;
    Rows_by_table left_out;
    for (Sqlite_rs::Statement row = sql_of(database_).prepare(
             "select TableName, ObjectId, Version from GDB_HeldEdits where UploadGen > 0");
         row.step();) {
        const Table_definition table = database_.describe<Table>(std::string(row[0].text()));
        const std::int64_t id = row[1].integer(), version = row[2].integer();
        // A record with version 0 names no version, so the row's changes since the acknowledged
        // upload decide. For others the recorded version must still be present and pending. If the
        // row was edited since, the record no longer speaks for it.
        const bool is_waiting =
            version == 0 ? is_known_and_edited_(table, id)
                         : sql_of(database_)
                               .query("select 1 where " + is_pending(table.get_name(), "?1", 2),
                                      version, acknowledged_upload(database_, table.get_name()))
                               .step();
        if (!is_waiting)
            continue;
        // The rows to leave out take several queries, so they are fetched once for each table.
        const auto [rows, is_first] = left_out.try_emplace(table.get_name());
        if (is_first)
            rows->second = rows_to_leave_out(table);
        if (!rows->second.contains(id))
            return true;
    }
    return false;
}

bool Held_edits::has_postponed_edits(std::int64_t generation) {
    std::vector<Sync_error> postponed;
    for (const Table_definition& table : tracked_tables(database_)) {
        // has_edits_since_upload needs just the table and the row, so the other members of the
        // record stay at their defaults.
        for (const std::int64_t row : postponed_rows(generation, table.get_name()))
            postponed.push_back({.table_name = table.get_name(), .object_id = row});
    }
    return has_edits_since_upload(database_, postponed);
}

// An update or a deletion that the service has yet to hear of.
bool Held_edits::is_known_and_edited_(const Table_definition& table, std::int64_t row) {
    using enum Difference_type;
    return sql_of(database_)
        .cached("select 1 from " + quote_name(table.get_name()) + " A where A." +
                oid_column(table) + " = ?2 and (" + change_condition(table, updated) + " or " +
                change_condition(table, deleted) + ')')
        .bind_all(acknowledged_upload(database_, table.get_name()), row)
        .step();
}

// Deletes the parts that are here only because of this row, and their own parts in turn. The row
// must still have a present version, as its global id leads to them.
void Held_edits::drop_parts_of_(const Table_definition& owner, std::int64_t row) {
    Sqlite_rs::Connection& sql = sql_of(database_);
    Sqlite_rs::Statement id =
        sql.query("select " + quote_name(owner.get_field_name(Value_type::global_id)) + " from " +
                      quote_name(owner.get_name()) + " where " + oid_column(owner) +
                      " = ? and gdb_to_date = " + infinite_date,
                  row);
    if (!id.step() || id[0].is_null())
        return;
    const std::set<Guid> owners{from_string(id[0].text())};
    // The id has been copied out, and the query must not stay open on a table from which rows are
    // deleted below.
    id.reset();
    std::vector<std::string> tables;
    for (Sqlite_rs::Statement name = sql.prepare(
             "select distinct TableName from GDB_HeldEdits where ParentVersion is not null");
         name.step();)
        tables.emplace_back(name[0].text());
    for (const std::string& name : tables) {
        const Table_definition table = database_.describe<Table>(name);
        // Refused rows have a code and are not in this set, so they are not deleted with the
        // owner.
        const std::set<std::int64_t> held = parts_of(table);
        Table::Ids parts;
        // The parts are collected before any is deleted, since for_each_part_of is still reading
        // the table.
        for_each_part_of(database_.shared_from_this(), name, owners, [&](const Owned_row& part) {
            if (held.contains(part.row))
                parts.push_back(part.row);
        });
        for (const std::int64_t part : parts) {
            sql.run("delete from GDB_HeldEdits where TableName = ? and ObjectId = ?", name,
                    part); // first, as chains of parts may be circular
            // This comes before drop_part_, which removes the version with the global id that the
            // search for its parts needs.
            drop_parts_of_(table, part);
            drop_part_(table, part);
        }
    }
}

// Removes features that the service has deleted and that stayed here for the sake of edits
// belonging to them, once no such edits are pending. Returns whether anything was removed. All of
// it is one transaction, so a feature does not lose its parts without going itself.
bool Held_edits::drop_deleted_rows(bool is_delta_applied) {
    if (!is_stored_)
        return false;
    const auto transaction = database_.start_transaction();
    std::set<std::string> tables;
    for (Sqlite_rs::Statement row =
             sql_of(database_).prepare("select distinct TableName from GDB_HeldEdits");
         row.step();)
        tables.emplace(row[0].text());
    std::optional<Rows_by_table> needed;
    bool any = false;
    for (const std::string& name : tables) {
        const std::shared_ptr<Table> table = database_.open<Table>(name);
        if (table->describe().is_attachment_table_()) {
            // Files are treated on their own: they go if their feature is missing altogether.
            any |= drop_lost_files_(table->describe());
            continue;
        }
        const std::set<std::int64_t> parts = parts_of(table->describe()); // go with their owners
        for (const std::int64_t row : rows_of(table->describe())) {
            if (parts.contains(row))
                continue;
            // The walk through all tables is done at the first need, and its result serves for the
            // rest of the call.
            if (!needed)
                needed = rows_with_pending_dependents(database_);
            const bool has_returned = find_version(database_, table->describe(), row,
                                                   acknowledged_upload(database_, name))
                                          .has_value();
            // A row that edits still depend on stays. So does one that has a version at the
            // acknowledged upload, which means that the service has it again, until the delta has
            // been applied.
            if ((*needed)[name].contains(row) || (has_returned && !is_delta_applied))
                continue;
            // The parts are found by the row's global id, so they have to go while the row is
            // present.
            drop_parts_of_(table->describe(), row);
            table->use_last_upload_as_transaction_time(true); // it is the service's edit
            table->delete_rows_({row}, true);
            table->use_last_upload_as_transaction_time(false);
            // The deletion above ends the present version but may leave versions behind. These are
            // removed too, so that no upload takes the row for one deleted here.
            sql_of(database_).run("delete from " + quote_name(name) + " where " +
                                      oid_column(table->describe()) + " = ?",
                                  row);
            sql_of(database_).run("delete from GDB_HeldEdits where TableName = ? and ObjectId = ?",
                                  name, row);
            any = true;
        }
    }
    transaction->commit();
    return any;
}

// New parts that were deleted with owners of which nothing is left here. These can come back only
// as others have them.
void Held_edits::forget_lost_parts_() {
    for (bool any = true; any;) { // each may have parts of its own
        any = false;
        for (const Table_definition& table : tracked_tables(database_)) {
            std::string has_no_owner;
            // The condition looks for any version of an owner, not just a present one. A part
            // whose owner is deleted but still has old versions is therefore kept.
            for (const auto& relationship : owning_classes_of(database_, table.get_name()))
                has_no_owner += " and not exists (select 1 from " +
                                quote_name(relationship.get_origin_table()) + " o where " +
                                qualify("o", relationship.get_origin_primary_key()) + " = " +
                                qualify("p", relationship.get_origin_foreign_key()) + ')';
            // Without a relationship there would be no condition at all, and every marked part of
            // the table would count as lost.
            if (has_no_owner.empty())
                continue;
            const std::set<std::int64_t> lost = ids_in(sql_of(database_).query(
                "select h.ObjectId from GDB_HeldEdits h join " + quote_name(table.get_name()) +
                    " p on p." + oid_column(table) +
                    " = h.ObjectId where h.TableName = ? and h.Version = -1" + has_no_owner,
                table.get_name()));
            for (const std::int64_t part : lost)
                drop_part_(table, part);
            any |= !lost.empty();
        }
    }
}

// Neither side has their features, so nobody could do anything about them.
bool Held_edits::drop_lost_files_(const Table_definition& attachments) {
    bool any = false;
    // Only files whose hold is in force are considered. The list is complete before the first
    // deletion, so the loop does not depend on the records that it removes.
    for (const std::int64_t file : rows_of(attachments)) {
        if (!lacks_owner(database_, attachments.get_name(), file))
            continue;
        sql_of(database_).run("delete from " + quote_name(attachments.get_name()) + " where " +
                                  oid_column(attachments) + " = ?",
                              file);
        sql_of(database_).run("delete from GDB_HeldEdits where TableName = ? and ObjectId = ?",
                              attachments.get_name(), file);
        any = true;
    }
    return any;
}

// Otherwise they would pass for deletions if the service got them again from somebody else.
void Held_edits::forget_discarded_rows() {
    if (!is_stored_)
        return;
    const auto transaction = database_.start_transaction();
    for (const Table_definition& table : tracked_tables(database_)) {
        const std::string versions =
            " from " + quote_name(table.get_name()) + " as v where v." + oid_column(table) + " = ";
        // The versions go first. The statement after the loop then finds no version for these
        // rows, and removes their records along with those of disputed rows that are not held any
        // longer.
        for (const std::int64_t row : discarded_rows_(table))
            sql_of(database_).run("delete" + versions + '?', row);
        sql_of(database_).run("delete from GDB_HeldEdits where TableName = ?1 and (not exists"
                              " (select 1" +
                                  versions + "GDB_HeldEdits.ObjectId) or (Version = " +
                                  any_version + " and not " + is_still_held(table, 2) + "))",
                              table.get_name(), acknowledged_upload(database_, table.get_name()));
    }
    // Deleting the discarded rows may have removed the last versions of some owners, so the search
    // for lost parts comes afterwards.
    forget_lost_parts_();
    transaction->commit();
}

std::vector<Sync_error> Held_edits::list() {
    std::vector<Sync_error> held;
    if (!is_stored_)
        return held;
    Rows_by_table unchanged;
    for (Sqlite_rs::Statement row = sql_of(database_).prepare(
             std::string("select TableName, ObjectId, Code, Description, ChangeType, Version = ") +
             returned + " from GDB_HeldEdits where Code is not null");
         row.step();) {
        const Table_definition table = database_.describe<Table>(std::string(row[0].text()));
        const std::int64_t id = row[1].integer();
        // Which rows are still held is worked out once for each table, when its first record comes
        // up.
        const auto [rows, is_first] = unchanged.try_emplace(table.get_name());
        if (is_first)
            rows->second = rows_and_disputed_rows_of_(table);
        // A returned row is reported as long as it is present, as it is not held. Any other record
        // is reported only while its hold is in force, so a refusal disappears from the list when
        // the row is edited.
        if (row[5].integer() ? !find_version(database_, table, id, latest_moment)
                             : !rows->second.contains(id))
            continue;
        Sync_error& record = held.emplace_back();
        record.table_name = table.get_name();
        record.object_id = id;
        record.error_code = row[2].integer();
        record.description = std::string(row[3].text());
        // -1 stands for a hold without a change type, such as that of a feature deleted at the
        // service. explain_dependents compares this member with the known types.
        record.change_type = row[4].is_null() ? -1 : std::int16_t(row[4].integer());
        record.is_attachment = table.is_attachment_table_();
        record.global_id = global_id_of(database_, table, id);
    }
    add_parent_ids_for_attachments(database_, held);
    return held;
}

bool has_edits_since_upload(Database& database, const std::vector<Sync_error>& records) {
    return std::ranges::any_of(records, [&](const Sync_error& record) {
        if (!database.exists_(Item_type::table, record.table_name))
            return false;
        const Table_definition table = database.describe<Table>(record.table_name);
        // The last upload counts here whether it was answered or not. The object id is bound as ?1
        // and this moment as ?2, the number given to edited_filter.
        const double moment =
            database.get_last_upload_time_(table.get_name(), Difference_from::last_upload)
                .to_julian_date();
        return table.get_change_tracked() &&
               sql_of(database)
                   .cached("select 1 from " + quote_name(table.get_name()) + " where " +
                           oid_column(table) + " = ?1 and (" + edited_filter(2) + ')')
                   .bind_all(record.object_id, moment)
                   .step();
    });
}

// Looks for edits that were left waiting after the upload of this generation though no record
// accounts for them. A row is accounted for if a record names it, if it is to be left out anyway,
// or if it belongs to such a row, directly or through others.
bool has_unexplained_edits(Database& database, std::int64_t generation,
                           const std::vector<Sync_error>& records) {
    std::set<Guid> explained;
    for (const Sync_error& record : records) {
        // A record without a global id is looked up by its row. If the table does not exist here
        // the null id goes in, and is taken out again below.
        const bool is_named =
            !record.global_id.is_nil() || !database.exists_(Item_type::table, record.table_name);
        explained.insert(is_named
                             ? record.global_id
                             : global_id_of(database, database.describe<Table>(record.table_name),
                                            record.object_id));
    }
    const Sync_replica_definition replica = database.get_sync_replica_definition_();
    Held_edits held(database);
    std::map<Guid, std::vector<Guid>> left; // with their owners
    for (const Table_definition& table : tracked_tables(database)) {
        const std::set<std::int64_t> left_out = held.rows_to_leave_out(table);
        for (const std::int64_t row : left_out)
            explained.insert(global_id_of(database, table, row));
        const Sync_state& state = *sync_state_of(replica, table.get_name());
        // Tables whose last acknowledged upload is another one have nothing to say about this
        // generation.
        if (state.client_acknowledge_upload_gen != generation)
            continue;
        // The exact date identifies the rows: only versions dated to the requeue moment are
        // wanted. If the latest generation is 1000, these began at 1090 ms, and an edit with any
        // other date is not among them.
        for (const std::int64_t row : ids_in(sql_of(database).query(
                 "select " + oid_column(table) + " from " + quote_name(table.get_name()) +
                     " where gdb_from_date = ? and gdb_to_date = " + infinite_date,
                 Common::Date_time::from_unix_milliseconds(requeue_moment(state))
                     .to_julian_date()))) {
            if (!left_out.contains(row))
                left[global_id_of(database, table, row)] =
                    owners_of(database, table.get_name(), row);
        }
    }
    // The null id must not count as explained, or every row without a global id would pass.
    explained.erase(Guid());
    const auto is_explained = [&](const auto& edit) {
        const bool is_part_of_explained = std::ranges::any_of(
            edit.second, [&](const Guid& owner) { return explained.contains(owner); });
        if (is_part_of_explained)
            explained.insert(edit.first);
        return is_part_of_explained || explained.contains(edit.first);
    };
    // A row that is explained through its owner explains its own parts on a later pass at the
    // latest. If A was refused, B belongs to A and C to B, then C goes after B has. The loop ends
    // when a pass removes nothing.
    while (std::erase_if(left, is_explained) > 0) {
    }
    return !left.empty();
}

// Adds to the messages of rows whose owner the service lacks, or which have no owner on this
// device. First it collects the features that are missing at the service, and then it looks for
// the owners of each record among them.
void explain_dependents(Database& database, std::vector<Sync_error>& records) {
    // The exception is made only for its code, which is the one that hold_deleted_row and
    // note_returned_row store.
    const std::int64_t is_deleted = Feature_has_pending_edits_exception("", this_library).code();
    std::set<Guid> missing;
    for (const Sync_error& record : records) {
        // A returned row has the same code but the change type of a deletion, and the service does
        // have it. A refused insertion is a feature that never got there.
        if ((record.error_code == is_deleted &&
             record.change_type != int(DataChangesDelta_type::deletes)) ||
            record.change_type == int(DataChangesDelta_type::inserts))
            missing.insert(record.global_id);
    }
    // What belongs to them is held without a record of its own.
    Held_edits held(database);
    for (const Table_definition& table : tracked_tables(database)) {
        for (const std::int64_t row :
             table.is_attachment_table_() ? std::set<std::int64_t>() : held.parts_of(table)) {
            missing.insert(global_id_of(database, table, row));
        }
    }
    // Rows that are not present any more have the null id, and so have records without a parent.
    // They must not match each other.
    missing.erase(Guid());
    for (Sync_error& record : records) {
        // A file's record names its feature already. For other rows the owners are looked up, and
        // this entry is replaced.
        std::vector<Guid> owners{record.parent_global_id};
        if (!record.is_attachment && database.exists_(Item_type::table, record.table_name)) {
            owners = owners_of(database, record.table_name, record.object_id);
            if (lacks_owner(database, record.table_name, record.object_id))
                record.description += belongs_to_absent;
        }
        // The message of a feature deleted at the service explains itself, and is not presented as
        // an answer of the service. For the others the service's own text stays, after the
        // introduction and before the note on an absent owner.
        if (record.error_code != is_deleted &&
            std::ranges::any_of(owners, [&](const Guid& owner) { return missing.contains(owner); }))
            record.description = belongs_to_missing + record.description;
    }
}

} // namespace Vorl_runtimecore::Geodatabase

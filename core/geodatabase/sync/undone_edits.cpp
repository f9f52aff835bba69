/*
 * Takes back edits in tables that keep the versions of their rows, either on request or because a
 * row has its old values again. A version holds from gdb_from_date until just before gdb_to_date,
 * and the present one ends at infinite_date. Edits are versions later than a moment, mostly that
 * of the last acknowledged upload. The remember and note functions fill two memory tables while a
 * row's edits are pending, and end_undone_edits() reads them to tell which old values count as no
 * edit and which still have to be sent. The last two functions backdate deleted rows, so that
 * their deletion isn't lost.
 */
#include "core/geodatabase/sync/undone_edits.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/change_tracking.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/tables/attachment_manager.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// A version is known by its own id, which stays while the edits of its row are pending.
constexpr char former_values_schema[] =
    "create table if not exists GDB_FormerValues (TableName TEXT(255) collate nocase, Version"
    " int64, Content TEXT, primary key (TableName, Version, Content)) without rowid";

// Without a content, the service has the field's value from here. The value before that follows an
// equals sign, and so does one of somebody else's that was restored here.
constexpr char former_fields_schema[] =
    "create table if not exists GDB_FormerFields (TableName TEXT(255) collate nocase, Version"
    " int64, Field TEXT collate nocase, Content TEXT, primary key (TableName, Version, Field,"
    " Content)) without rowid";

// A text of one value. Scripts have only milliseconds for dates.
std::string content_of(const Field_definition& field, const std::string& version) {
    // quote() turns null into the word NULL without apostrophes, so it differs from the text
    // 'NULL' and can't make a whole concatenation null. Dates count days, and so half a day
    // becomes 43200000.0 and differences below a millisecond vanish.
    const std::string value = version + '.' + quote_name(field.get_name());
    return "quote(" +
           (field.get_type() == Value_type::date ? "round(" + value + " * 86400000)" : value) + ')';
}

// How one value of version A is remembered. Files are too large for a text, and so a restored one
// is known by its version.
std::string memory_of(const Table_definition& table, const std::string& field) {
    return table.is_attachment_table_() ? "A.gdb_archive_oid"
                                        : content_of(*table.find_field(field), "A");
}

// Whether the versions A and B of an attachment are the same. Files are too large for a text.
std::string is_same_file(const Table_definition& attachments) {
    // The leading 1 lets each condition start with "and", and leaves a valid expression if no
    // field is entered. The operator "is" takes two nulls as equal, where "=" would give null and
    // so report a difference.
    std::string condition = "(1";
    for (const Field_definition& field : attachments.get_fields()) {
        if (is_entered_field(attachments, field))
            condition +=
                " and " + qualify("A", field.get_name()) + " is " + qualify("B", field.get_name());
    }
    return condition + ')';
}

// The rows that the latest upload has with changes since the moment, if it has had no answer.
std::vector<std::int64_t> rows_without_answer(Database& database, const Table_definition& table,
                                              double moment, std::optional<std::int64_t> row) {
    // With no rows from here, undo_edits() treats all edits as unsent and simply reverts them.
    const std::string& name = table.get_name();
    std::vector<std::int64_t> rows;
    if (!database.belongs_to_replica_(name) || database.determine_if_has_local_replica_())
        return rows;
    const Common::Date_time upload =
        database.get_last_upload_time_(name, Difference_from::last_upload);
    // An upload at or before the moment has nothing to take back, and one that isn't later than
    // the acknowledged upload has had its answer.
    if (upload.to_julian_date() <= std::max(moment, acknowledged_upload(database, name)))
        return rows;
    // Edits that were held back from this upload never left the database, so they must not count
    // as sent.
    const std::set<std::int64_t> left_out =
        Held_edits(database).left_out_of(upload.to_unix_milliseconds(), name);
    // The first part finds versions that began in the span, the second those that ended in it,
    // without which a deleted row would be missed. The union gives a row once even if both find
    // it. The span excludes the moment and includes the upload itself.
    for (Sqlite_rs::Statement found = sql_of(database).query(
             "select " + oid_column(table) + " from " + quote_name(name) +
                 " where gdb_from_date > ?1 and gdb_from_date <= ?2 union select * from (" +
                 select_ended_versions(name, oid_column(table),
                                       "A.gdb_to_date > ?1 and A.gdb_to_date <= ?2") +
                 ')',
             moment, upload.to_julian_date());
         found.step();) {
        const std::int64_t id = found[0].integer();
        if (!left_out.contains(id) && (!row || id == *row))
            rows.push_back(id);
    }
    return rows;
}

// Source and target are versions, not rows. The target keeps its dates and ids, so no new version
// arises. The list of fields must not be empty, as the statement would have no columns.
void copy_values(Database& database, const Table_definition& table, std::int64_t source,
                 std::int64_t target, const std::vector<std::string>& fields) {
    std::string columns;
    for (const std::string& field : fields)
        columns += (columns.empty() ? "" : ", ") + quote_name(field);
    const std::string name = quote_name(table.get_name());
    sql_of(database).run("update " + name + " set (" + columns + ") = (select " + columns +
                             " from " + name +
                             " where gdb_archive_oid = ?) where gdb_archive_oid = ?",
                         source, target);
}

// Gives the rows the service's values in the disputed fields whose former ones somebody has put
// back. Returns whether there are any.
bool leave_disputed_fields(Database& database, const Table_definition& table) {
    // B is the remembered version, which holds the service's value by now, and A is the present
    // one of the same row. If somebody disputed a depth of 10 and the service has 20, a present
    // depth of 10 becomes 20 again. Entries that are empty or begin with an equals sign can't
    // match here, as quote() yields neither.
    const std::string name = quote_name(table.get_name()), oid = oid_column(table);
    bool any = false;
    for (const Field_definition& field : table.get_fields()) {
        // The pairs are gathered first, because copy_values() changes the table that the query
        // reads.
        std::vector<std::pair<std::int64_t, std::int64_t>> versions;
        for (Sqlite_rs::Statement row = sql_of(database).query(
                 "select B.gdb_archive_oid, A.gdb_archive_oid from GDB_FormerFields F cross join " +
                     name + " B on B.gdb_archive_oid = F.Version cross join " + name + " A on A." +
                     oid + " = B." + oid + " where F.TableName = ? and F.Field = ? and" +
                     " A.gdb_to_date = " + infinite_date +
                     " and F.Content = " + content_of(field, "A"),
                 table.get_name(), field.get_name());
             row.step();)
            versions.emplace_back(row[0].integer(), row[1].integer());
        for (const auto& [theirs, present] : versions)
            copy_values(database, table, theirs, present, {field.get_name()});
        any |= !versions.empty();
    }
    return any;
}

// The row has its former values again. Where the service has others from here, that is an edit. All
// other fields become as the service has them. Returns whether there is such an edit.
bool takes_back_sent_fields(Database& database, const Table_definition& table, double moment,
                            std::int64_t row) {
    const auto theirs = find_version(database, table, row, moment),
               present = find_version(database, table, row, latest_moment);
    // An empty content marks a field whose value at the service came from here. Names are compared
    // without regard to case, like the column in the memory table.
    std::set<std::string, iless> sent;
    for (Sqlite_rs::Statement field = sql_of(database).query(
             "select Field from GDB_FormerFields where TableName = ? and Version = ? and"
             " Content = ''",
             table.get_name(), theirs.value());
         field.step();)
        sent.emplace(field[0].text());
    std::vector<std::string> others;
    for (const Field_definition& field : table.get_fields()) {
        if (is_entered_field(table, field) && !sent.contains(field.get_name()))
            others.push_back(field.get_name());
    }
    // Without sent fields nothing has changed yet, and the caller reverts the whole row.
    if (sent.empty())
        return false;
    if (!others.empty())
        copy_values(database, table, *theirs, present.value(), others);
    const std::string name = quote_name(table.get_name());
    // Compared after the other fields were copied, so a difference can come from sent fields
    // alone. If the service got a depth of 20 from here and the row is back at 10, the 10 remains
    // as an edit. If the contents are equal, the caller can revert the row.
    return sql_of(database)
        .query("select 1 from " + name + " A join " + name + " B on A.gdb_archive_oid = ? and" +
                   " B.gdb_archive_oid = ? and " + content_of(table, "A") + " <> " +
                   content_of(table, "B"),
               *present, *theirs)
        .step();
}

} // namespace

// The parentheses keep the expression of a wide table below SQLite's limit for its depth.
std::string content_of(const Table_definition& table, const std::string& version) {
    // Values 1 and 10 give the text "1,10,". A chain of || nests one level deeper with each
    // operand, so every 30th value closes the parentheses and opens new ones.
    constexpr int values_in_parentheses = 30;
    std::string content = "(''";
    int values = 0;
    for (const Field_definition& field : table.get_fields()) {
        if (!is_entered_field(table, field) && field.get_type() != Value_type::raster)
            continue;
        content += ++values % values_in_parentheses == 0 ? ") || (" : " || ";
        // Of a file only 64 bytes from its middle are taken: 1000 bytes contribute those from 500
        // to 563. This keeps the text short, but equal contents don't prove equal files, for which
        // is_same_file() exists.
        const std::string value = version + '.' + quote_name(field.get_name());
        const bool is_file = table.is_attachment_table_() && field.get_type() == Value_type::blob;
        content += (is_file ? "quote(substr(" + value + ", length(" + value + ") / 2, 64))"
                            : content_of(field, version)) +
                   " || ','";
    }
    return content + ')';
}

// Brings one row, or all rows without an argument, back to their state at the moment. Edits that
// no upload contained just disappear. Those in an unanswered upload may already be at the service,
// so they are reversed by new edits that a later upload can carry. The transaction keeps a row
// from being left between these steps.
void undo_edits(Database& database, const Table_definition& table, double moment,
                std::optional<std::int64_t> row) {
    const auto transaction = database.start_transaction();
    const std::vector<std::int64_t> sent = rows_without_answer(database, table, moment, row);
    std::set<std::int64_t> in_doubt = rows_in_doubt(database, table, moment);
    std::vector<std::int64_t> known, added;
    for (const std::int64_t id : sent) {
        // A sent row leaves the doubtful ones in either case. It counts as known if it wasn't
        // among them and had a version at the moment. Otherwise it is new since then, and undoing
        // it means deleting it.
        const bool is_known = in_doubt.erase(id) == 0 && find_version(database, table, id, moment);
        (is_known ? known : added).push_back(id);
    }
    // The reversing edits below must be later than the upload, or they would seem to be part of
    // it.
    if (!sent.empty())
        database.get_connection_().move_transaction_time_past(
            database.get_last_upload_time_(table.get_name(), Difference_from::last_upload));
    const std::string name = quote_name(table.get_name()), oid = oid_column(table),
                      view = quote_bare_name(construct_table_view_name(table.get_name()));
    // Appends the condition on the row ids, so a statement has to end in "where " or "and ". The
    // values are bound to the statement's own parameters.
    const auto edit = [&](const std::vector<std::int64_t>& rows, const std::string& statement,
                          const auto&... values) {
        const auto selection = database.get_connection_().checkout_selection();
        selection->bind_rows(rows);
        sql_of(database).run(statement + oid + " in " + selection->get_name(), values...);
    };
    for (const std::int64_t id : in_doubt) { // no upload has brought them to the service
        if (!row || id == *row)
            sql_of(database).run("delete from " + name + " where " + oid + " = ?", id);
    }
    // The sent rows are passed along as exceptions, because their versions are still needed by the
    // steps below.
    revert_versions(database, table, moment, row, sent);
    edit(added, "delete from " + view + " where ");
    // Their versions stay, as they tell which of the service's values are from here.
    for (const std::int64_t id : known)
        undo_deletion(database, table, id);
    // This changes no value. It goes through the view to get a present version that is later than
    // the upload, into which the next statement on the table itself writes the former values. A
    // deleted row must be back before this, or there would be nothing to update.
    edit(known, "update " + view + " set " + oid + " = " + oid + " where ");
    std::string columns;
    for (const Field_definition& field : table.get_fields()) {
        const Value_type type = field.get_type();
        // Ids and tracking fields stay as they are in the present version, so the row keeps its
        // identity and the record of this latest edit.
        if (type != Value_type::object_id && type != Value_type::global_id &&
            !is_change_tracking_field(field.get_name()))
            columns += (columns.empty() ? "" : ", ") + quote_name(field.get_name());
    }
    // The inner query picks the version that held at the moment. One from 5 to 8 is taken for the
    // moment 5 but no longer for 8, so neighbouring versions can't both match.
    edit(known,
         "update " + name + " set (" + columns + ") = (select " + columns + " from " + name +
             " F where F." + oid + " = " + name + '.' + oid +
             " and F.gdb_from_date <= ?1 and F.gdb_to_date > ?1) where gdb_to_date = " +
             infinite_date + " and ",
         moment);
    transaction->commit();
}

// Concerns databases with a local replica, for which undo_edits() finds no sent rows. Files that
// were edited since the acknowledged upload go back to their state at that moment, provided that
// their feature still exists.
void undo_unsent_edits_of_files(Database& database, Table& features) {
    const auto& manager = features.get_attachment_manager_();
    if (!manager || !database.determine_if_has_local_replica_())
        return;
    const Table_definition files = database.describe<Table>(manager->get_attachment_table_name());
    const auto upload_of = [&](const Table_definition& table) {
        return database.get_last_upload_time_(table.get_name(), Difference_from::last_upload);
    };
    const double moment = acknowledged_upload(database, files.get_name());
    const Common::Date_time upload = upload_of(files);
    // Nothing happens unless an upload is waiting for its answer and the files and their features
    // share that same upload.
    if (!files.get_change_tracked() || upload.to_julian_date() <= moment ||
        upload != upload_of(features.describe()))
        return;
    // A file can have several edited versions, but the set has it once. Reverting starts after the
    // query has ended, since it changes the same table.
    std::set<std::int64_t> unsent;
    for (Sqlite_rs::Statement file = sql_of(database).query(
             "select " + oid_column(files) + " from " + quote_name(files.get_name()) + " where (" +
                 edited_filter(1) + ") and " + quote_name(manager->get_foreign_key()) +
                 " in (select " + quote_name(manager->get_primary_key()) + " from " +
                 quote_name(features.describe().get_name()) +
                 " where gdb_to_date = " + infinite_date + ')',
             moment);
         file.step();)
        unsent.insert(file[0].integer());
    for (const std::int64_t file : unsent)
        revert_versions(database, files, moment, file);
}

// Has to run before the version takes other values, as it reads the content from that version.
// From then on end_undone_edits() regards a row with this content as undone too. Repeated calls
// add nothing, because the whole entry is the primary key.
void remember_former_values(Database& database, const Table_definition& table,
                            std::int64_t version) {
    if (table.is_attachment_table_())
        return;
    sql_of(database).execute(former_values_schema);
    sql_of(database)
        .cached("insert or ignore into GDB_FormerValues select ?1, A.gdb_archive_oid, " +
                content_of(table, "A") + " from " + quote_name(table.get_name()) +
                " A where A.gdb_archive_oid = ?2")
        .bind_all(table.get_name(), version)
        .run();
}

// Like remember_former_values(), this reads the values from the version itself, so it must come
// before the service's values are written there. leave_disputed_fields() later compares the
// entries with the present version.
void remember_disputed_values(Database& database, const Table_definition& table,
                              std::int64_t version, const std::set<std::string, iless>& fields) {
    if (table.is_attachment_table_() || fields.empty())
        return;
    sql_of(database).execute(former_fields_schema);
    for (const std::string& field : fields)
        sql_of(database)
            .cached("insert or ignore into GDB_FormerFields select ?1, A.gdb_archive_oid, ?3, " +
                    content_of(*table.find_field(field), "A") + " from " +
                    quote_name(table.get_name()) + " A where A.gdb_archive_oid = ?2")
            .bind_all(table.get_name(), version, field)
            .run();
}

// Leaves two entries per field: the empty mark that the service has the value from here, and the
// version's value at this time behind an equals sign. A depth of 10 is noted as "=10". Call it
// before the sent value is written into the version, or the former one is lost.
void note_sent_values(Database& database, const Table_definition& table, std::int64_t version,
                      const std::set<std::string, iless>& fields) {
    if (table.is_attachment_table_() || fields.empty())
        return;
    sql_of(database).execute(former_fields_schema);
    for (const std::string& field : fields)
        sql_of(database)
            .cached("insert or ignore into GDB_FormerFields values (?1, ?2, ?3, ''), (?1, ?2, ?3,"
                    " (select '=' || " +
                    content_of(*table.find_field(field), "A") + " from " +
                    quote_name(table.get_name()) + " A where A.gdb_archive_oid = ?2))")
            .bind_all(table.get_name(), version, field)
            .run();
}

// Here the value comes from the row's present version but is filed under the given one.
// Attachments are welcome, unlike in the functions above, since memory_of() notes a version number
// for them. A row without a present version leaves no entry.
void note_restored_values(Database& database, const Table_definition& table, std::int64_t version,
                          std::int64_t row, const std::set<std::string, iless>& fields) {
    if (fields.empty())
        return;
    sql_of(database).execute(former_fields_schema);
    for (const std::string& field : fields)
        sql_of(database)
            .cached("insert or ignore into GDB_FormerFields select ?1, ?2, ?3, '=' || " +
                    memory_of(table, field) + " from " + quote_name(table.get_name()) +
                    " A where A." + oid_column(table) +
                    " = ?4 and A.gdb_to_date = " + infinite_date)
            .bind_all(table.get_name(), version, field, row)
            .run();
}

// Tells whether the present version has the very value in this field that was noted with an equals
// sign for the other version. The memory table is created on first use, so its absence means that
// nothing was noted.
bool takes_back_sent_value(Database& database, const Table_definition& table, std::int64_t version,
                           std::int64_t present, const std::string& field) {
    if (!sql_of(database).table_exists("GDB_FormerFields"))
        return false;
    return sql_of(database)
        .query("select 1 from GDB_FormerFields F, " + quote_name(table.get_name()) +
                   " A where F.TableName = ? and F.Version = ? and F.Field = ? and"
                   " A.gdb_archive_oid = ? and F.Content = '=' || " +
                   memory_of(table, field),
               table.get_name(), version, field, present)
        .step();
}

// Each entered field that differs between the two versions must have a noted value. One other
// difference makes the answer false, and so do two versions without any difference or a version
// that is gone.
bool takes_back_all_values(Database& database, const Table_definition& table, std::int64_t version,
                           std::int64_t present) {
    if (!sql_of(database).table_exists("GDB_FormerFields"))
        return false;
    const std::shared_ptr<Table> versions = database.open<Table>(table.get_name());
    Cursor before = query_version(*versions, version), now = query_version(*versions, present);
    if (!before.next() || !now.next())
        return false;
    bool any = false;
    const Row_values former = entered_values(table, before);
    for (const auto& [field, value] : entered_values(table, now)) {
        if (value == former.at(field))
            continue;
        if (!takes_back_sent_value(database, table, version, present, field))
            return false;
        any = true;
    }
    return any;
}

// Drops the remembered content that the row had at its last upload, whichever of its versions it
// was filed under. With "1,10," and "1,30," remembered and "1,30," uploaded, the first stays.
// Entering 1 and 30 again is then no longer taken for an undone edit on account of this memory.
void forget_refused_values(Database& database, const Table_definition& table, std::int64_t row) {
    if (table.is_attachment_table_() || !sql_of(database).table_exists("GDB_FormerValues"))
        return;
    const std::string versions =
        " from " + quote_name(table.get_name()) + " A where A." + oid_column(table) + " = ?2";
    sql_of(database).run(
        "delete from GDB_FormerValues where TableName = ?1 and Version in (select"
        " A.gdb_archive_oid" +
            versions + ") and Content in (select " + content_of(table, "A") + versions +
            " and A.gdb_from_date <= ?3 and A.gdb_to_date > ?3)",
        table.get_name(), row,
        database.get_last_upload_time_(table.get_name(), Difference_from::last_upload)
            .to_julian_date());
}

// Returns whether a row was found to be undone, even if it stays an edit because of sent fields.
bool end_undone_edits(Database& database, bool with_unanswered_tables) {
    const auto transaction = database.start_transaction();
    Sqlite_rs::Connection& sql = sql_of(database);
    const bool has_former_values = sql.table_exists("GDB_FormerValues"),
               has_former_fields = sql.table_exists("GDB_FormerFields");
    bool any = false;
    for (const Table_definition& table : tracked_tables(database)) {
        const bool is_of_files = table.is_attachment_table_();
        const std::string name = quote_name(table.get_name());
        // The text continues after the alias B and lacks its last operand, which is infinite_date.
        // It describes the version that held at the acknowledged upload and has been replaced or
        // deleted since.
        const std::string is_before_edits = ".gdb_from_date <= ?1 and B.gdb_to_date > ?1 and"
                                            " B.gdb_to_date < ";
        const double moment = acknowledged_upload(database, table.get_name());
        // The rows with a doubtful beginning were backdated by keep_deletions_since_upload(). They
        // are removed when tables with unanswered uploads are included, which are skipped
        // otherwise because their edits may yet be accepted.
        if (with_unanswered_tables)
            sql.run("delete from " + name + " where gdb_from_date = ?", doubtful_beginning);
        else if (has_unanswered_upload(database, table))
            continue;
        const bool may_have_former_values = has_former_values && !is_of_files,
                   may_have_former_fields = has_former_fields && !is_of_files;
        // Entries live as long as their version is the one before pending edits. This runs for
        // files as well, for which note_restored_values() may have left entries.
        for (const auto& [memory, exists] : {std::pair("GDB_FormerValues", has_former_values),
                                             std::pair("GDB_FormerFields", has_former_fields)}) {
            if (exists)
                sql.run(std::string("delete from ") + memory +
                            " where TableName = ?2 and Version not in (select B.gdb_archive_oid"
                            " from " +
                            name + " B where B" + is_before_edits + infinite_date + ')',
                        moment, table.get_name());
        }
        // Files are compared field by field in full, rows by their contents.
        std::string is_undone = is_of_files
                                    ? is_same_file(table)
                                    : content_of(table, "A") + " = " + content_of(table, "B");
        if (may_have_former_values)
            is_undone = '(' + is_undone + " or " + content_of(table, "A") +
                        " in (select Content from GDB_FormerValues where TableName = ?2 and"
                        " Version = B.gdb_archive_oid))";
        // With an acknowledged upload at 5, a depth of 10 from 3 to 6 and again 10 from 7 on, the
        // row is undone: its present version is later than 5 and equals the one that held then.
        const auto end_them = [&] {
            // A cross join begins with the edited rows, which are few.
            Sqlite_rs::Statement rows =
                sql.query("select A." + oid_column(table) + " from " + name + " A cross join " +
                              name + " B on B." + oid_column(table) + " = A." + oid_column(table) +
                              " where A.gdb_from_date > ?1 and A.gdb_to_date = " + infinite_date +
                              " and B" + is_before_edits + infinite_date + " and " + is_undone,
                          moment);
            if (may_have_former_values)
                rows.bind(2, table.get_name());
            std::vector<std::int64_t> undone;
            while (rows.step())
                undone.push_back(rows[0].integer());
            // The query has to release the table before the loop changes it.
            rows.reset();
            for (const std::int64_t row : undone) {
                if (!may_have_former_fields ||
                    !takes_back_sent_fields(database, table, moment, row))
                    revert_versions(database, table, moment, row);
            }
            any |= !undone.empty();
        };
        end_them();
        // Rows that were just given the service's values may now equal the version before their
        // edits, so a second pass is needed to end those.
        if (may_have_former_fields && leave_disputed_fields(database, table))
            end_them();
    }
    transaction->commit();
    return any;
}

// Gives the rows a beginning at the table's download, so that they seem to have existed at the
// service and their deletion remains an edit.
void keep_deletions(Database& database, const std::string& name,
                    const std::set<std::int64_t>& rows) {
    const Table_definition table = database.describe<Table>(name);
    for (const std::int64_t row : rows)
        backdate_insert(database, table, row, moment_of_download(database, name));
}

void keep_deletions_since_upload(Database& database, std::int64_t generation) {
    const double upload = Common::Date_time::from_unix_milliseconds(generation).to_julian_date();
    Held_edits held(database);
    for (const Table_definition& table : tracked_tables(database)) {
        std::vector<std::int64_t> deleted;
        // Finds rows that began after the acknowledged upload, were there by the given one and
        // have no present version. Seen from the acknowledged upload they never existed, so their
        // deletion would be forgotten although the service may have received them. Grouping by the
        // row id looks at all versions of a row together.
        for (Sqlite_rs::Statement row = sql_of(database).query(
                 "select " + oid_column(table) + " from " + quote_name(table.get_name()) +
                     " group by 1 having min(gdb_from_date) > ? and min(gdb_from_date) <= ? and"
                     " max(gdb_to_date) < " +
                     infinite_date,
                 acknowledged_upload(database, table.get_name()), upload);
             row.step();)
            deleted.push_back(row[0].integer());
        const std::set<std::int64_t> left_out = held.left_out_of(generation, table.get_name());
        for (const std::int64_t row : deleted) {
            // The service deletes new parts with their owners.
            if (!left_out.contains(row) && !held.is_new_part(table, row))
                backdate_insert(database, table, row, doubtful_beginning);
        }
    }
}

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Finds and rewrites what happened to the rows of a change-tracked table since a moment. Each
 * version of a row holds from gdb_from_date until just before gdb_to_date, and a present one ends
 * at infinite_date. One group of functions builds SQL conditions on a version A and the moment ?1,
 * which the queries here combine. Another group edits the dates themselves, to revert, backdate,
 * end or bring back rows. Because the state at a moment is read from these intervals, a change to
 * one date can turn an update into an insertion or a deletion.
 */
#include "core/geodatabase/sync/change_history.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Whether the row of version A has a version B for which `condition` holds.
std::string has_version(const Table_definition& table, const std::string& condition) {
    return "exists (select 1 from " + quote_name(table.get_name()) + " B where B." +
           oid_column(table) + " = A." + oid_column(table) + " and " + condition + ")";
}

// Whether the row of version A had one at the moment ?1. Each index has one of the dates, and the
// other one lies behind a photo's bytes. So a version is looked for in both, and never read.
std::string existed(const Table_definition& table) {
    const std::string name = quote_name(table.get_name()), oid = oid_column(table);
    // B and C are the same version, found once by each date. The cross join makes SQLite look for
    // B first, and the unary plus keeps it from finding C by gdb_archive_oid, so that the index
    // with gdb_to_date stays in use.
    return "exists (select 1 from " + name + " B cross join " + name + " C where B." + oid +
           " = A." + oid + " and B.gdb_from_date <= ?1 and C." + oid + " = A." + oid +
           " and C.gdb_to_date > ?1 and +C.gdb_archive_oid = B.gdb_archive_oid)";
}

// A version that began exactly at ?1 is the state at that moment, so it is not new.
std::string is_new_version() {
    return std::string("A.gdb_from_date > ?1 and A.gdb_to_date = ") + infinite_date;
}

// The inner select reads only indexes, however wide the rows are.
std::string is_deletion(const Table_definition& table, const std::string& also) {
    // The version ended after ?1, and no other version of the row ends later. If a row has
    // versions that ended at 5 and 8, only the second one matches for the moment 3; if it also has
    // a present version, neither does.
    return "A.gdb_archive_oid in (" +
           select_ended_versions(table.get_name(), "gdb_archive_oid",
                                 "A.gdb_to_date > ?1 and not " +
                                     has_version(table, "B.gdb_to_date > A.gdb_to_date") + also) +
           ")";
}

// In bytes: 16 MiB of free pages are the least for which compacting is tried, and 100 MiB of used
// ones the most that it may copy.
constexpr std::int64_t least_worth_freeing = 16 << 20;
constexpr std::int64_t most_copied = 100 << 20;

} // namespace

std::string beginnings_of_versions(const std::string& table, int limit) {
    // Each step asks for the smallest moment above the previous one, which takes one search in the
    // index. With versions that began at 3, 3, 3 and 7, the rows are 3, 7 and null, and the null
    // ends the recursion. The limit counts that null too. Without a suitable index the first
    // select already gives null, which spares a scan of the table at each step.
    const std::string earliest =
        "select min(gdb_from_date) from " + quote_name(table) + " where gdb_from_date ";
    return "beginnings (at) as (" + earliest + "is not null and exists (select 1 from" +
           " pragma_index_list(" + Sqlite_rs::quote_text(unquote_name(table)) +
           ") i, pragma_index_info(i.name) c where c.seqno = 0 and c.name = 'gdb_from_date'" +
           " collate nocase) union all select (" + earliest +
           "> at) from beginnings where at is not null limit " + std::to_string(limit) + ')';
}

// What began later than the first moments is read as a whole.
std::string select_ended_versions(const std::string& table, const std::string& column,
                                  const std::string& condition) {
    const std::string versions = quote_name(table) + " A where A.gdb_from_date ";
    const std::string ended =
        std::string(" and A.gdb_to_date < ") + infinite_date + " and " + condition;
    // The first part visits the versions of each listed moment, and the second those that began
    // after the last one, so no version comes twice. For 3, 7 and null the second part looks above
    // 7 and finds nothing. If there is only null, it starts at -1e9, below doubtful_beginning too,
    // and reads everything. The condition occurs twice in the text, so its parameters must be
    // numbered.
    return "with recursive " + beginnings_of_versions(table, 100) + " select A." + column +
           " from beginnings cross join " + versions + "= at" + ended + " union all select A." +
           column + " from " + versions + "> ifnull((select max(at) from beginnings), -1e9)" +
           ended;
}

std::string change_condition(const Table_definition& table, Difference_type type) {
    // With the moment 10, a row whose only version is 12 to infinity was inserted, one with 4 to
    // 12 and 12 to infinity was updated, and one with just 4 to 12 was deleted. A row that came at
    // 11 and went at 12 meets none of these.
    switch (type) {
    case Difference_type::inserted:
        return is_new_version() + " and not " + existed(table);
    case Difference_type::updated:
        return is_new_version() + " and " + existed(table);
    case Difference_type::deleted:
        return is_deletion(table, " and " + existed(table));
    }
    throw Common::Invalid_argument_exception("Difference type", this_library);
}

std::string edited_condition(const Table_definition& table) {
    return "(" + is_new_version() + " or " + is_deletion(table, "") + ")";
}

std::string edited_filter(std::int64_t parameter) {
    // The number lets one bound value serve both places. Present versions are kept out of the
    // second comparison, as their end lies after every moment.
    const std::string moment = '?' + std::to_string(parameter);
    return "gdb_from_date > " + moment + " or (gdb_to_date > " + moment + " and gdb_to_date < " +
           infinite_date + ")";
}

bool get_table_has_changed(const std::shared_ptr<Database>& database, const Table_definition& table,
                           Difference_type type, Common::Date_time moment) {
    // One step is enough, as any matching version answers the question.
    return table.get_change_tracked() &&
           sql_of(*database)
               .cached("select 1 from " + quote_name(table.get_name()) + " A where " +
                       change_condition(table, type))
               .bind_all(moment.to_julian_date())
               .step();
}

void trim_table_history(const std::shared_ptr<Database>& database, const Table_definition& table) {
    if (!table.get_change_tracked())
        return;
    const Common::Date_time acknowledged = database->get_last_upload_time_(
        table.get_name(), Difference_from::last_acknowledged_upload);
    // A default date means that no upload was acknowledged, and then the whole history stays.
    // Otherwise the version that held at the acknowledged moment ended after it or not at all, so
    // the state to which edits can be reverted is kept.
    if (acknowledged != Common::Date_time())
        sql_of(*database).run(
            "delete from " + quote_name(table.get_name()) + " where gdb_archive_oid in (" +
                select_ended_versions(table.get_name(), "gdb_archive_oid", "A.gdb_to_date < ?1") +
                ")",
            acknowledged.to_julian_date());
}

void compact_if_mostly_free(Database& database) {
    Sqlite_rs::Statement size = sql_of(database).prepare(
        "select freelist_count * page_size, (page_count - freelist_count) * page_size from"
        " pragma_freelist_count, pragma_page_count, pragma_page_size");
    size.step();
    const std::int64_t free = size[0].integer(), used = size[1].integer();
    // VACUUM fails while another statement is active on the connection, so this one is reset and
    // the cursors are set aside first.
    size.reset();
    // With 40 MiB free and 30 MiB used the file is compacted; with 20 MiB free and 30 MiB used it
    // is not.
    if (free < least_worth_freeing || free < used || used > most_copied)
        return;
    database.get_connection_().set_cursors_aside();
    sql_of(database).execute("VACUUM");
}

void revert_versions(Database& database, const Table_definition& table, double moment,
                     std::optional<std::int64_t> row, const std::vector<std::int64_t>& spared) {
    const std::string name = quote_name(table.get_name());
    // The statements below name this selection's table, so it must stay checked out until they
    // have run.
    const auto selection = database.get_connection_().checkout_selection();
    selection->bind_rows(spared);
    const std::string only_row =
        (row ? " and " + oid_column(table) + " = " + std::to_string(*row) : "") +
        (spared.empty() ? "" : " and " + oid_column(table) + " not in " + selection->get_name());
    // For one row its object id narrows the search. For a whole table the ended versions are found
    // by their beginnings instead.
    const std::string ended =
        row ? std::string("gdb_to_date > ?1 and gdb_to_date < ") + infinite_date + only_row
            : "gdb_archive_oid in (" +
                  select_ended_versions(table.get_name(), "gdb_archive_oid", "A.gdb_to_date > ?1") +
                  ")" + only_row;
    const auto transaction = database.start_transaction();
    // Once the later versions are gone, whatever still ends after the moment is the state at it,
    // and becomes present again. With the moment 10 and versions 4 to 8, 8 to 12 and 12 to
    // infinity, the last is deleted, the second runs from 8 to infinity, and the first stays as
    // history. A row that was inserted after 10 vanishes.
    sql_of(database).run("delete from " + name + " where gdb_from_date > ?" + only_row, moment);
    sql_of(database).run(
        "update " + name + " set gdb_to_date = " + infinite_date + " where " + ended, moment);
    transaction->commit();
}

void backdate_insert(Database& database, const Table_definition& table, std::int64_t row,
                     double moment) {
    std::string columns;
    for (const Field_definition& field : table.get_fields()) {
        if (!is_change_tracking_field(field.get_name()))
            columns += quote_name(field.get_name()) + ", ";
    }
    const std::string name = quote_name(table.get_name());
    const std::string versions = " from " + name + " where " + oid_column(table) + " = ?1";
    // A row in doubt gets a certain beginning. Its first version then starts at the moment, so the
    // insert below finds nothing to add. If the moment is itself doubtful_beginning, this is
    // skipped, and the insert puts a new row in doubt.
    if (moment != doubtful_beginning)
        sql_of(database)
            .cached("update " + name + " set gdb_from_date = ?2 where " + oid_column(table) +
                    " = ?1 and gdb_from_date = ?3")
            .bind_all(row, moment, doubtful_beginning)
            .run();
    // Copies the earliest version into the gap before it. A row that was inserted at 12 gets, for
    // the moment 10, a version from 10 to 12 with the same values, and so its version from 12 on
    // counts as an update. If the earliest version began at the moment or before it, no version is
    // added.
    sql_of(database)
        .cached("insert into " + name + " (" + columns + "gdb_from_date, gdb_to_date) select " +
                columns + "?2, gdb_from_date" + versions +
                " and gdb_from_date > ?2 and gdb_from_date = (select min(gdb_from_date)" +
                versions + ")")
        .bind_all(row, moment)
        .run();
}

std::set<std::int64_t> rows_in_doubt(Database& database, const Table_definition& table,
                                     double moment) {
    std::set<std::int64_t> rows;
    // A version with the doubtful beginning counts only if it still held after the moment. Had it
    // ended by then, later versions would tell what the row was.
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select " + oid_column(table) + " from " + quote_name(table.get_name()) +
                 " where gdb_from_date = ? and gdb_to_date > ?",
             doubtful_beginning, moment);
         row.step();)
        rows.insert(row[0].integer());
    return rows;
}

// Nothing is left of a new row that was never edited.
void end_latest_edits(Database& database, const Table_definition& table,
                      const std::vector<std::int64_t>& rows) {
    const std::string name = quote_name(table.get_name()), oid = oid_column(table);
    const auto selection = database.get_connection_().checkout_selection();
    selection->bind_rows(rows);
    // The dates are in days, so the window reaches from about 0.09 s to about 0.9 ms before now. A
    // version from the current transaction itself is left out. The ended version that must exist
    // besides shows that the row had an earlier state.
    sql_of(database).run("update " + name + " set gdb_to_date = gdb_transaction_time() where " +
                         oid + " in " + selection->get_name() +
                         " and gdb_from_date between gdb_transaction_time() - 0.000001 and"
                         " gdb_transaction_time() - 0.00000001 and gdb_to_date = " +
                         infinite_date + " and exists (select 1 from " + name + " v where v." +
                         oid + " = " + name + '.' + oid + " and v.gdb_to_date < " + infinite_date +
                         ')');
}

void for_each_edited_row(Table& table,
                         const std::function<void(std::int64_t row, const Is_edited&)>& visit) {
    constexpr auto acknowledged = Difference_from::last_acknowledged_upload;
    // The function passed to the visitor reads the cursor's current row, so it must not be kept
    // after the visit.
    for (Cursor row = table.get_inserted_rows(acknowledged); row.next();)
        visit(row.get_id(), [&](const std::string& field) { return !row[field].is_null(); });
    for (Difference_cursor row = table.get_changed_rows(acknowledged); row.next();) {
        // Compared once for each row, so that asking about several fields does not repeat the
        // work.
        const std::vector<std::string> changed = row.get_changed_fields();
        visit(row.get_id(), [&](const std::string& field) {
            return std::ranges::any_of(changed, name_equals(field));
        });
    }
}

void undo_deletion(Database& database, const Table_definition& table, std::int64_t row) {
    const std::string name = quote_name(table.get_name()),
                      is_of_row = " where " + oid_column(table) + " = ?1";
    // Only the version that ended last is reopened: of 4 to 8 and 8 to 12, the second becomes 8 to
    // infinity. For a row that is still present the latest end is already infinite_date, and
    // nothing changes.
    sql_of(database)
        .cached("update " + name + " set gdb_to_date = " + infinite_date + is_of_row +
                " and gdb_to_date = (select max(gdb_to_date) from " + name + is_of_row + ')')
        .bind_all(row)
        .run();
}

std::optional<std::int64_t> find_row(Database& database, const Table_definition& table,
                                     const Guid& global_id) {
    // No date is asked for, so versions of deleted rows match too. Any version will do, as they
    // share the object id.
    Sqlite_rs::Statement row = sql_of(database).cached(
        "select " + oid_column(table) + " from " + quote_name(table.get_name()) + " where " +
        quote_name(table.get_field_name(Value_type::global_id)) + " = ?");
    if (!row.bind_all(to_string(global_id, Guid_option::registry)).step())
        return std::nullopt;
    return row[0].integer();
}

std::map<Guid, std::int64_t> find_rows(Database& database, const Table_definition& table,
                                       const std::set<Guid>& global_ids) {
    std::map<Guid, std::int64_t> rows;
    if (global_ids.empty() || !table.find_field(Value_type::global_id))
        return rows;
    const std::string id = quote_name(table.get_field_name(Value_type::global_id));
    // The ids travel as one JSON list in a single parameter, however many there are. Several
    // versions of a row write the same entry again, and ids that are not found are absent from the
    // map.
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select " + id + ", " + oid_column(table) + " from " + quote_name(table.get_name()) +
                 " where " + id + " in (select value from json_each(?))",
             json_list(global_ids));
         row.step();)
        rows[from_string(row[0].text())] = row[1].integer();
    return rows;
}

std::optional<std::int64_t> find_version(Database& database, const Table_definition& table,
                                         std::int64_t row, double moment) {
    // A version's interval includes its beginning but not its end: of 8 to 12 and 12 to infinity,
    // the moment 12 finds the second. So at most one version of an unbroken history matches.
    Sqlite_rs::Statement version = sql_of(database).cached(
        "select gdb_archive_oid from " + quote_name(table.get_name()) + " where " +
        oid_column(table) + " = ? and gdb_from_date <= ?2 and gdb_to_date > ?2");
    if (!version.bind_all(row, moment).step())
        return std::nullopt;
    return version[0].integer();
}

std::vector<std::int64_t> versions_between(Database& database, const Table_definition& table,
                                           std::int64_t row, double after, double until) {
    std::vector<std::int64_t> versions;
    // As the first bound is excluded and the last included, adjoining spans neither share a
    // version nor miss one.
    for (Sqlite_rs::Statement version = sql_of(database).query(
             "select gdb_archive_oid from " + quote_name(table.get_name()) + " where " +
                 oid_column(table) + " = ? and gdb_from_date > ? and gdb_from_date <= ?",
             row, after, until);
         version.step();)
        versions.push_back(version[0].integer());
    return versions;
}

Cursor query_version(Table& table, std::int64_t version) {
    return table.query_({"", "gdb_archive_oid = " + std::to_string(version)},
                        quote_name(table.describe().get_name()), true);
}

std::vector<std::pair<std::string, std::string>>
pair_fields(const std::vector<Field_definition>& fields) {
    const std::string prefix = Change_tracking::GDB_ORIGINAL_QUALIFIER;
    std::vector<std::pair<std::string, std::string>> pairs;
    for (const Field_definition& field : fields) {
        const std::string& name = field.get_name();
        // Either name leads to the same base, so a field that occurs under both gives one pair,
        // whichever comes first. A pair does not prove that both fields exist; get_changed_fields
        // checks that itself.
        const std::string base = name.substr(name.starts_with(prefix) ? prefix.size() : 0);
        if (std::ranges::none_of(pairs, [&](const auto& pair) { return pair.second == base; }))
            pairs.emplace_back(prefix + base, base);
    }
    return pairs;
}

bool field_exists(const std::vector<Field_definition>& fields, std::string_view name) {
    return std::any_of(fields.begin(), fields.end(), name_equals(name));
}

std::string create_temp_table(const std::shared_ptr<Database>& database,
                              const std::vector<Guid>& ids) {
    if (ids.empty())
        return "";
    // A new id in the name keeps tables from several calls apart.
    const std::string name = "ids_" + to_string(Database::create_guid(), Guid_option::digits);
    Sqlite_rs::Connection& sql = sql_of(*database);
    // Without it, each insert outside a transaction would be committed by itself.
    Sqlite_rs::Savepoint whole(sql); // unlike a Transaction, it does not lock the database
    sql.run("create temp table " + name + " (guid uuidtext)");
    Sqlite_rs::Statement insert = sql.prepare("insert into " + name + " (guid) values (?)");
    for (const Guid& id : ids)
        insert.bind_all(to_string(id, Guid_option::registry)).run();
    whole.release();
    return name;
}

std::vector<std::string> Difference_cursor::get_changed_fields() const {
    std::vector<std::string> changed;
    // Inserted and deleted rows have no two states to compare, so their list is empty.
    if (difference_type_ != Difference_type::updated)
        return changed;
    const std::vector<Field_definition> fields = describe();
    for (const auto& [before, now] : pair_fields(fields)) {
        // A field that is there under one name only cannot be compared, and is not reported.
        if (field_exists(fields, before) && field_exists(fields, now) &&
            Row_value((*this)[before], {}) != Row_value((*this)[now], {}))
            changed.push_back(now);
    }
    return changed;
}

void Difference_cursor::revert_changes() {
    const std::shared_ptr<Database> database = command_->get_database();
    // This concerns the row on which the cursor stands, and goes back to the moment with which the
    // cursor compares.
    undo_edits(*database, database->describe<Table>(table_name_), moment_, get_id());
}

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Compares the edits of the last unanswered upload with a delta that the service has made, to tell
 * whether the upload got there and which of its rows did not. trace_upload first gathers the sent
 * rows of each tracked table by global id, then goes through the delta's tables and lets
 * note_arrival set flags on the rows it finds listed. The flags are sorted into the result only
 * after the whole delta has been read, because a row that no table lists must still count as
 * missing.
 */
#include "core/geodatabase/sync/upload_trace.h"

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/entered_fields.h"

#include <boost/uuid/uuid_hash.hpp>

#include <unordered_map>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr auto since_answer = Difference_from::last_acknowledged_upload;

// One entered field of an updated row, with its value before the edit and the one that was sent.
struct Sent_value {
    std::string field;
    Row_value before, sent;
    bool is_distinctive = false;
};

struct Sent_row {
    std::int64_t id = 0;
    Difference_type change{};
    std::vector<Sent_value> values{}; // of an updated row that was not edited since
    // Starts out true, so a row that the delta never lists is reported as missing.
    bool is_missing = true;
    bool is_undeleted = false;
    bool is_disputed = false;
};

using Sent_rows = std::unordered_map<Guid, Sent_row>;

// Pairs the former and the sent value of each changed field that a user enters. Fields that are
// not entered are left out, since their values say nothing about whose edit the service has.
std::vector<Sent_value> sent_values(const Difference_cursor& row, const Table_definition& table) {
    std::vector<Sent_value> values;
    for (const std::string& name : row.get_changed_fields()) {
        const Field_definition* const field = table.find_field(name);
        if (!field || !is_entered_field(table, *field))
            continue;
        values.push_back({name, Row_value(row[Change_tracking::GDB_ORIGINAL_QUALIFIER + name], {}),
                          Row_value(row[name], {}), is_distinctive(*field)});
    }
    const auto data =
        std::ranges::find(values, table.get_field_name(Value_type::blob), &Sent_value::field);
    if (table.is_attachment_table_() && data != values.end())
        return {*data}; // another file may well have the same size
    return values;
}

// Collects what the unanswered upload held of one table. The result is empty if the latest upload
// is no later than the last acknowledged one, for then nothing awaits an answer.
Sent_rows sent_rows(Database& database, Table& table) {
    Sent_rows rows;
    const Table_definition& definition = table.describe();
    const std::string& name = definition.get_name();
    const Common::Date_time upload =
        database.get_last_upload_time_(name, Difference_from::last_upload);
    if (upload <= database.get_last_upload_time_(name, since_answer))
        return rows;
    const auto take = [&](Difference_cursor found, Difference_type change) {
        while (found.next()) {
            Sent_row& row = rows[found.get_global_id()];
            // Starts the entry afresh. If an id turns up under two kinds of change, the later call
            // of `take` wins: a deletion over an update, an update over an insertion.
            row = {found.get_id(), change};
            // After a further edit the row no longer shows what was sent, so its values stay
            // empty. note_arrival then takes any listing of it that is no deletion as a sign that
            // it arrived.
            if (change == Difference_type::updated &&
                !has_edits_since_upload(database, {{.table_name = name, .object_id = row.id}}))
                row.values = sent_values(found, definition);
        }
    };
    take(table.get_inserted_rows(since_answer), Difference_type::inserted);
    take(table.get_changed_rows(since_answer), Difference_type::updated);
    take(table.get_deleted_rows(since_answer), Difference_type::deleted);
    const std::set<std::int64_t> left_out =
        Held_edits(database).left_out_of(upload.to_unix_milliseconds(), name);
    // Rows that the upload held back were not sent, so their absence from the delta must not make
    // them missing.
    std::erase_if(rows, [&](const auto& row) { return left_out.contains(row.second.id); });
    return rows;
}

// Notes what has become of a row that the delta lists. Returns whether it can only be the upload's.
bool note_arrival(Sent_row& row, const Cursor& listed, bool is_deleted) {
    if (row.change != Difference_type::updated) {
        // A new row that is to be deleted may have been refused, as for want of what it belongs to.
        const bool is_new = row.change == Difference_type::inserted;
        // A new row is missing if the delta deletes it, a deleted one if the delta still lists it
        // as present.
        row.is_missing = is_new == is_deleted;
        row.is_undeleted = !is_new && !is_deleted;
        return is_new && !is_deleted;
    }
    if (is_deleted)
        return false; // by somebody who may not have seen the edit
    const std::vector<Field_definition> fields = listed.describe();
    // Without values to compare, a listed row counts as sent.
    bool has_former = false, has_sent = row.values.empty(), is_distinctive = false;
    for (const Sent_value& value : row.values) {
        if (!field_exists(fields, value.field))
            continue;
        const Row_value present(listed[value.field], {});
        has_former |= present == value.before;
        has_sent |= present == value.sent;
        is_distinctive |= value.is_distinctive && present == value.sent;
    }
    // One sent value is enough to show that the edit arrived. If 3 was changed to 5, a listed 3
    // makes the row missing, a 5 makes it neither missing nor disputed, and a 7 makes it disputed.
    row.is_missing = has_former && !has_sent;
    row.is_disputed = !has_former && !has_sent;
    return is_distinctive;
}

} // namespace

bool is_distinctive(const Field_definition& field) {
    switch (field.get_type()) {
    case Value_type::string:
        // A domain restricts what can be entered, so equal strings prove little there.
        return field.get_domain().empty();
    case Value_type::float64:
    case Value_type::date:
    case Value_type::blob:
    case Value_type::geometry:
        return true;
    default:
        return false;
    }
}

Upload_trace trace_upload(const std::shared_ptr<Database>& database,
                          const std::shared_ptr<Database>& delta) {
    std::map<std::string, Sent_rows, iless> sent;
    for (const Table_definition& table : tracked_tables(*database))
        sent[table.get_name()] = sent_rows(*database, *database->open<Table>(table.get_name()));

    Upload_trace trace;
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    for (const auto& [name, table, type] : catalog.get_delta_tables()) {
        Sent_rows& rows = sent[table];
        if (rows.empty())
            continue;
        for (Cursor listed = delta->open<Table>(name)->query(); listed.next();) {
            // The `|=` calls note_arrival even when has_arrived is already true, which the flags
            // of the remaining rows depend on.
            if (const auto row = rows.find(listed.get_global_id()); row != rows.end())
                trace.has_arrived |=
                    note_arrival(row->second, listed, type == DataChangesDelta_type::deletes);
        }
    }
    for (const auto& [table, rows] : sent) {
        for (const auto& [id, row] : rows) {
            if (row.is_missing)
                trace.missing[table].insert(row.id);
            if (row.is_undeleted)
                trace.undeleted[table].insert(row.id);
            if (row.is_disputed)
                trace.disputed[table].insert(row.id);
        }
    }
    return trace;
}

} // namespace Vorl_runtimecore::Geodatabase

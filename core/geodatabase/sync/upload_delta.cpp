/*
 * Chooses which pending edits go into the next upload and writes them to a delta database, with
 * separate tables for the inserts, updates and deletes of a dataset. `divide_upload` decides which
 * rows wait, so that large files and other edits, or rows of known and unknown shape, take turns.
 * `get_sync_tables` lists the datasets with something to send, and `create_delta_tables` writes
 * one of them. The other functions tell which rows somebody else may have changed too, for
 * comparison with what the service has. The choice of rows rests on what Held_edits leaves out.
 */
#include "core/geodatabase/sync/upload_delta.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/copied_edits.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/former_rows.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/replica_state.h"
#include "core/geodatabase/sync/row_copier.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Files with more bytes go in an upload of their own. On a slow line these take half a minute.
constexpr std::int64_t most_bytes_beside_edits = 256 << 10;

// The first ones tell for all: whoever sends edits sends all that are pending.
constexpr std::size_t most_new_rows_asked_for = 5;

bool is_id_field(const Field_definition& field) {
    return field.get_type() == Value_type::object_id || field.get_type() == Value_type::global_id;
}

// Some read-only fields stay in even when such fields are excluded: the ids, by which a row is
// recognised, and, with editor tracking, who made the last edit and when.
std::vector<Field_definition> get_delta_table_fields(Table& table, bool exclude_read_only) {
    const Table_definition& definition = table.describe();
    std::vector<Field_definition> fields = definition.get_fields();
    std::erase_if(fields, [&](const Field_definition& field) {
        const std::string& name = field.get_name();
        const bool tells_last_edit = definition.get_editor_tracking_enabled() &&
                                     (same_name(name, definition.get_editor_field()) ||
                                      same_name(name, definition.get_edit_time_field()));
        return exclude_read_only && table.get_read_only_fields_().contains(name) &&
               !is_id_field(field) && !tells_last_edit;
    });
    return fields;
}

std::shared_ptr<Table> create_delta_table(Database& delta,
                                          const std::vector<Field_definition>& fields,
                                          std::int64_t dataset_id, DataChangesDelta_type type) {
    static constexpr const char* suffixes[] = {"_inserts", "_updates", "_deletes", "_data"};
    Table_definition definition;
    // The index relies on the types having the values 1 to 4 in the order of the suffixes. For
    // dataset 4 and a type of value 2 this gives "T_4_updates". Whoever adds a type has to extend
    // the list.
    definition.set_name("T_" + std::to_string(dataset_id) + suffixes[int(type) - 1]);
    for (Field_definition field : fields) {
        // A deletion needs to say no more than which row it means, so its table has the id fields
        // alone.
        if (type == DataChangesDelta_type::deletes && !is_id_field(field))
            continue;
        field.remove_subtypes();
        field.remove_domain();
        if (field.get_spatial_ref()) {
            // The field is a copy, but its spatial reference is held by a pointer. Without a
            // clone, clearing the extent could reach the definition of the local table.
            field.set_spatial_ref_(field.get_spatial_ref()->clone());
            field.get_spatial_ref()->clear_extent();
        }
        definition.add_field(std::move(field));
    }
    return delta.create(definition);
}

// Moves on to the next row that is not left out.
bool next_free(Cursor& rows, const std::set<std::int64_t>& left_out) {
    while (rows.next()) {
        if (!left_out.contains(rows.get_id()))
            return true;
    }
    return false;
}

// One free row of any kind is enough. The three cursors count from the same point, so this answers
// for just what an upload from there would contain.
bool has_free_changes(Table& table, const std::set<std::int64_t>& left_out, Difference_from from,
                      const std::optional<Common::Date_time>& moment) {
    Cursor inserted = table.get_inserted_rows(from, moment);
    Cursor changed = table.get_changed_rows(from, moment);
    Cursor deleted = table.get_deleted_rows_(from, moment);
    return next_free(inserted, left_out) || next_free(changed, left_out) ||
           next_free(deleted, left_out);
}

// The changed rows whose shapes came empty, and for which nobody has entered one since. The service
// has shapes that it could not give in the copy's spatial reference. One without any comes as null.
std::set<std::int64_t> rows_of_unknown_shape(Database& database, Table& table) {
    const Table_definition& definition = table.describe();
    const Field_definition* const shape = definition.find_field(Value_type::geometry);
    std::set<std::int64_t> unknown;
    if (!shape)
        return unknown;
    // Null is not empty here: a null shape says that there is none, while an empty one may stand
    // for a shape that could not be given.
    const auto is_empty = [&](const Cursor& row) {
        const auto geometry = row[shape->get_name()].get_geometry();
        return geometry && geometry->is_empty();
    };
    const double moment = moment_of_download(database, definition.get_name());
    for (Cursor row = table.get_changed_rows(Difference_from::last_acknowledged_upload);
         row.next();) {
        // The earlier version is looked up just for rows that are empty now, which spares the
        // search for the others. A row without one was not here at the download, so its empty
        // shape did not come from the service.
        const std::int64_t id = row.get_id();
        const auto former = is_empty(row) ? find_version(database, definition, id, moment)
                                          : std::optional<std::int64_t>();
        if (!former)
            continue;
        std::vector<std::int64_t> versions =
            versions_between(database, definition, id, moment, latest_moment);
        versions.push_back(*former);
        // A single version with a shape, or with null, is enough to make the shape known. If a row
        // came empty, got a shape and was emptied again, somebody here has emptied it, and that is
        // an edit to send like others.
        if (std::ranges::all_of(versions, [&](std::int64_t version) {
                Cursor known = query_version(table, version);
                return known.next() && is_empty(known);
            }))
            unknown.insert(id);
    }
    return unknown;
}

// The updates of a dataset have one table, with shapes for all of its rows or for none. So those of
// unknown shape go in an upload without the others, which takes turns with theirs.
void divide_by_shape(Database& database, const Table_definition& definition, Held_edits& held,
                     Rows_by_table& postponed) {
    // Reads `postponed` as well as adding to it, so it has to run after the choice between files
    // and other edits. Rows that wait already take no part in the division, or they could hold
    // others back for nothing.
    const std::string& name = definition.get_name();
    const std::shared_ptr<Table> table = database.open<Table>(name);
    std::set<std::int64_t> unknown = rows_of_unknown_shape(database, *table), others;
    const std::set<std::int64_t> left_out = held.rows_to_leave_out(definition);
    const auto is_left_out = [&](std::int64_t row) {
        const auto rows = postponed.find(name);
        return left_out.contains(row) || (rows != postponed.end() && rows->second.contains(row));
    };
    std::erase_if(unknown, is_left_out);
    if (unknown.empty())
        return;
    for (Cursor row = table->get_changed_rows(Difference_from::last_acknowledged_upload);
         row.next();) {
        if (!unknown.contains(row.get_id()) && !is_left_out(row.get_id()))
            others.insert(row.get_id());
    }
    const auto answered =
        database.get_last_upload_time_(name, Difference_from::last_acknowledged_upload);
    const std::set<std::int64_t> waiting =
        held.postponed_rows(answered.to_unix_milliseconds(), name);
    // The turn shows in what was held back from the last acknowledged upload. Say rows 1 and 2 are
    // of unknown shape and row 3 is not. At first 1 and 2 wait and 3 goes. Next time 1 is found
    // among those that waited, so 1 and 2 go, and any other changed rows wait.
    const bool is_their_turn =
        std::ranges::any_of(unknown, [&](std::int64_t row) { return waiting.contains(row); });
    // If there are no others, nothing has to wait, whoever's turn it is.
    if (!others.empty())
        postponed[name].merge(is_their_turn ? others : unknown);
}

// Visits the pending edits of rows that the service may have from somebody else by now: changed
// ones, those that were deleted, and those that it has deleted, as others may have brought them
// back.
void for_each_replacement(Database& database, const Table_definition& definition,
                          const std::function<void(const Cursor&)>& visit) {
    constexpr auto unanswered = Difference_from::last_acknowledged_upload;
    const std::shared_ptr<Table> table = database.open<Table>(definition.get_name());
    const std::set<std::int64_t> former = former_rows(database, definition);
    // An inserted row is normally new to the service, so inserts count just where the id belongs
    // to a former row. Without former rows the inserts are not read at all.
    if (!former.empty()) {
        for (Cursor row = table->get_inserted_rows(unanswered); row.next();) {
            if (former.contains(row.get_id()))
                visit(row);
        }
    }
    for (Cursor row = table->get_changed_rows(unanswered); row.next();)
        visit(row);
    // The global id is asked for by name, as callers read it from the cursor for deleted rows too.
    for (Cursor row = table->get_deleted_rows_(unanswered, {},
                                               {definition.get_field_name(Value_type::global_id)});
         row.next();)
        visit(row);
}

} // namespace

// Goes through the tables twice, since the size of all files must be known before it is settled
// whether rows have to be looked at. What waits is gathered in one place and handed to Held_edits
// at the end, in a single call.
void divide_upload(Database& database) {
    Held_edits held(database);
    Rows_by_table files, replacements;
    std::int64_t bytes = 0;
    bool are_files_next = false, has_rows = false;
    std::vector<Table_definition> tables = tracked_tables(database);
    const auto uploading = uploading_tables(database.get_sync_replica_definition_());
    std::erase_if(tables, [&](const Table_definition& table) {
        return std::ranges::none_of(uploading, name_equals(table.get_name()));
    });
    for (const Table_definition& table : tables) {
        const std::string& name = table.get_name();
        if (!table.is_attachment_table_())
            continue;
        const std::set<std::int64_t> left_out = held.rows_to_leave_out(table);
        // Takes files that were added or changed since the acknowledged upload and are still
        // present. Deleted ones have no bytes to send.
        for (Sqlite_rs::Statement file = sql_of(database).query(
                 "select " + oid_column(table) + ", length(" +
                     quote_name(table.get_field_name(Value_type::blob)) + ") from " +
                     quote_name(name) +
                     " where gdb_from_date > ? and gdb_to_date = " + infinite_date,
                 acknowledged_upload(database, name));
             file.step();) {
            // Files that are left out anyway are not sent, so they must not count towards the
            // limit either.
            if (left_out.contains(file[0].integer()))
                continue;
            files[name].insert(file[0].integer());
            bytes += file[1].integer();
        }
        const auto answered =
            database.get_last_upload_time_(name, Difference_from::last_acknowledged_upload);
        // A file that was held back last time and is still pending gives the files their turn.
        for (const std::int64_t file : held.postponed_rows(answered.to_unix_milliseconds(), name))
            are_files_next |= files[name].contains(file);
    }
    for (const Table_definition& table : tables) {
        // The limit is 256 << 10, or 262144 bytes. Up to that, files go along with the edits:
        // `has_rows` stays false and `replacements` stays empty, so only the division by shape can
        // make rows wait.
        if (table.is_attachment_table_() || bytes <= most_bytes_beside_edits)
            continue;
        const std::string& name = table.get_name();
        const std::set<std::int64_t> left_out = held.rows_to_leave_out(table);
        has_rows |= has_free_changes(*database.open<Table>(name), left_out,
                                     Difference_from::last_acknowledged_upload, {});
        for_each_replacement(database, table, [&](const Cursor& row) {
            if (!left_out.contains(row.get_id()))
                replacements[name].insert(row.get_id());
        });
    }
    // With files of 200000 and 100000 bytes and a changed row, the files wait at first and the row
    // goes. At the next division the files are found among those that waited, so they go and
    // changed or deleted rows wait. New rows that the service cannot have from others are not in
    // `replacements` and go with the files. The reference matters, as the division by shape adds
    // to the chosen set.
    Rows_by_table& postponed = has_rows && !are_files_next ? files : replacements;
    for (const Table_definition& table : tables)
        divide_by_shape(database, table, held, postponed);
    held.postpone(postponed);
}

// Gives global ids, not local ones, as these are what a row has in common with its copy at the
// service. Rows that are left out will not be sent, and so replace nothing.
std::set<Guid> rows_to_replace(Database& database) {
    std::set<Guid> replaced;
    for (const Table_definition& table : tracked_tables(database)) {
        const std::set<std::int64_t> left_out = Held_edits(database).rows_to_leave_out(table);
        for_each_replacement(database, table, [&](const Cursor& row) {
            if (!left_out.contains(row.get_id()))
                replaced.insert(row.get_global_id());
        });
    }
    return replaced;
}

// Returns nothing where values cannot settle the matter: with former rows, rows given up,
// deletions, changed attachments, or more than `most` changed rows over all tables together. An
// empty result is different, and means that there is nothing changed or added to ask about.
std::optional<Known_values> values_of_changed_rows(Database& database, std::size_t most) {
    constexpr auto unanswered = Difference_from::last_acknowledged_upload;
    Known_values values;
    std::size_t count = 0;
    for (const Table_definition& definition : tracked_tables(database)) {
        const std::string& name = definition.get_name();
        const std::shared_ptr<Table> table = database.open<Table>(name);
        const double moment = moment_of_download(database, name);
        const std::string id = definition.get_field_name(Value_type::global_id);
        if (!former_rows(database, definition).empty() ||
            !Held_edits(database).rows_given_up(definition).empty() ||
            table->get_deleted_rows_(unanswered, {}, {id}).next())
            return std::nullopt;
        for (Cursor row = table->get_changed_rows(unanswered); row.next();) {
            const auto former = find_version(database, definition, row.get_id(), moment);
            // The count is not reset between tables. With `most` at 100, the 101st changed row
            // ends the search, wherever it is.
            if (!former || ++count > most || definition.is_attachment_table_())
                return std::nullopt;
            std::vector<std::int64_t> versions =
                versions_between(database, definition, row.get_id(), moment, latest_moment);
            // The list begins with the version at the download, so it has what the service gave as
            // well as each later state here. The service may have any of these, depending on what
            // has arrived.
            versions.insert(versions.begin(), *former);
            for (const std::int64_t version : versions) {
                Cursor known = query_version(*table, version);
                if (known.next())
                    values[name][row.get_global_id()].push_back(entered_values(definition, known));
            }
        }
        std::vector<Guid> added = rows_without_upload(database, definition);
        // Shortened per table, so 12 new rows leave 5 and 3 remain 3. The minimum is needed
        // because `resize` would otherwise fill up a shorter list with empty ids.
        added.resize(std::min(added.size(), most_new_rows_asked_for));
        for (const Guid& row : added)
            values[name][row];
    }
    return values;
}

std::set<Guid> rows_replaced_by_upload(Database& database, bool with_files) {
    std::set<Guid> replaced;
    for (const Table_definition& table : tracked_tables(database)) {
        const std::string& name = table.get_name();
        const Common::Date_time upload =
            database.get_last_upload_time_(name, Difference_from::last_upload);
        // An upload no later than the acknowledged one has had its answer, so this table has
        // nothing open.
        if (upload.to_julian_date() <= acknowledged_upload(database, name) ||
            (!with_files && table.is_attachment_table_()))
            continue;
        const double former = moment_of_download(database, name);
        const std::set<std::int64_t> left_out =
            Held_edits(database).left_out_of(upload.to_unix_milliseconds(), name);
        for_each_replacement(database, table, [&](const Cursor& row) {
            const std::int64_t id = row.get_id();
            // Compares the row at the download with the row at the upload. With a download at 1
            // and an upload at 5, an edit at 3 makes them differ, while one at 7 does not, as the
            // upload left without it. A row deleted by the time of the upload has no version then,
            // which differs too.
            const bool is_sent = find_version(database, table, id, former) !=
                                 find_version(database, table, id, upload.to_julian_date());
            if (is_sent && !left_out.contains(id))
                replaced.insert(row.get_global_id());
        });
    }
    return replaced;
}

// Looks through every table that the delta lists, deletions included, and reads the global ids
// alone. The first match ends the search.
bool has_any_of(const std::shared_ptr<Database>& delta, const std::set<Guid>& rows) {
    Catalog_delta_dataset catalog;
    catalog.open_catalog_delta_dataset(delta);
    for (const Delta_table& listed : catalog.get_delta_tables()) {
        const std::shared_ptr<Table> table = delta->open<Table>(listed.name);
        const std::string id = table->describe().get_field_name(Value_type::global_id);
        for (Cursor row = table->query({quote_name(id), ""}); row.next();) {
            if (rows.contains(row.get_global_id()))
                return true;
        }
    }
    return false;
}

std::vector<std::pair<Sync_dataset_definition, Common::Date_time>>
get_sync_tables(Database& local, const Sync_replica_definition& replica, Difference_from from,
                const std::optional<Common::Date_time>& moment, bool for_upload) {
    std::vector<std::pair<Sync_dataset_definition, Common::Date_time>> tables;
    for (const Sync_dataset_definition& dataset : replica.sync_datasets) {
        const std::string& name = dataset.get_name();
        if (dataset.layer_id < 0 || (for_upload && !can_upload(*sync_state_of(replica, name))))
            continue;
        const std::shared_ptr<Table> table = local.open<Table>(name);
        // The plain question comes first and spares most work. If nothing is left out, its answer
        // is final, and the rows are gone through only to see whether a change remains beside
        // those left out.
        if (!table->has_changes(from, moment))
            continue;
        // Rows are left out for uploads alone. Other callers get every dataset with changes, even
        // if none of these would be sent now.
        const auto left_out = for_upload ? Held_edits(local).rows_to_leave_out(table->describe())
                                         : std::set<std::int64_t>();
        if (left_out.empty() || has_free_changes(*table, left_out, from, moment))
            tables.emplace_back(dataset, get_last_upload_time(replica, name, from));
    }
    return tables;
}

void create_delta_tables(const std::shared_ptr<Database>& local, Database& delta,
                         Catalog_delta_dataset& catalog, const Sync_dataset_definition& dataset,
                         Common::Date_time moment, Delta_options options) {
    const std::shared_ptr<Table> table = local->open<Table>(dataset.get_name());
    const DataChangesDatasets_type type = catalog.get_table_type(table->describe(), local);
    // The item comes first, since its id goes into the names of the delta tables and ties them to
    // the dataset. It is there even if no kind of change has a row to write.
    const std::int64_t id = catalog.create_changes_dataset_item(table->describe(), dataset.layer_id,
                                                                dataset.server_gen, type);
    const std::vector<Field_definition> fields = get_delta_table_fields(
        *table, options.exclude_read_only_fields && type != DataChangesDatasets_type::attachments);

    // A snapshot shows the table as it is, so held edits are not left out of it.
    const std::set<std::int64_t> left_out =
        options.snapshot ? std::set<std::int64_t>()
                         : Held_edits(*local).rows_to_leave_out(table->describe());
    constexpr auto given = Difference_from::given_moment;
    // Without shapes if that of no updated row is known.
    const auto fields_of = [&](DataChangesDelta_type kind) {
        std::vector<Field_definition> sent = fields;
        auto without_shape = kind == DataChangesDelta_type::updates
                                 ? rows_of_unknown_shape(*local, *table)
                                 : std::set<std::int64_t>();
        if (without_shape.empty())
            return sent;
        // Adding the rows that are left out turns the search into one question: is there an
        // updated row to send whose shape is known? With 1, 2 and 3 changed, 1 and 2 of unknown
        // shape and 3 left out, there is none, and the field goes. If 3 is sent, the shapes stay
        // for all three, which `divide_by_shape` is there to prevent.
        without_shape.insert(left_out.begin(), left_out.end());
        Cursor changed = table->get_changed_rows(given, moment);
        if (!next_free(changed, without_shape))
            std::erase_if(sent, [](const Field_definition& field) {
                return field.get_type() == Value_type::geometry;
            });
        return sent;
    };
    const auto write = [&](Cursor rows, DataChangesDelta_type kind) {
        // Looking for the first row before creating anything keeps empty tables out of the delta.
        // It also puts the cursor on that row, so the loop below has to copy before it moves on.
        if (!next_free(rows, left_out))
            return;
        const std::shared_ptr<Table> target = create_delta_table(delta, fields_of(kind), id, kind);
        catalog.create_delta_table_item(id, target->describe().get_name(), kind);
        // Bound to the cursor, so it copies whatever row that stands on. As it works in batches,
        // `finish` has to follow the last row.
        Row_copier copier(*target, rows, Row_copier::Mode::insert, Row_copier::Pace::in_batches);
        do
            copier.copy_row(rows.get_id());
        while (next_free(rows, left_out));
        copier.finish();
    };
    // A snapshot has one table with all present rows, and neither inserts, updates nor deletes.
    if (options.snapshot)
        return write(table->query(), DataChangesDelta_type::data);
    write(table->get_inserted_rows(given, moment), DataChangesDelta_type::inserts);
    write(table->get_changed_rows(given, moment), DataChangesDelta_type::updates);
    write(table->get_deleted_rows_(given, moment,
                                   {table->describe().get_field_name(Value_type::global_id)}),
          DataChangesDelta_type::deletes);
}

} // namespace Vorl_runtimecore::Geodatabase

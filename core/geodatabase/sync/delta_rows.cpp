/*
 * Reads the rows of a delta beside the local ones and changes neither database. One function finds
 * which of some rows the delta lists with a given change, another opens a delta table with its
 * shapes converted where the references differ. The third sets a snapshot against the current
 * local rows and those deleted here, and tells which of them it lists and which are the same in
 * both.
 */
#include "core/geodatabase/sync/delta_rows.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Numbers must agree both as reals and as integers. As reals alone, 9007199254740993 and
// 9007199254740992 would be equal; as integers alone, 1.2 and 1.7 would be. An integer 1 and a
// real 1.0 are identical. Other values must be stored as the same type, and two nulls are
// identical.
bool are_identical(Sqlite_rs::Value one, Sqlite_rs::Value other) {
    if (one.is_number() && other.is_number())
        return one.real() == other.real() && one.integer() == other.integer();
    if (one.storage() != other.storage())
        return false;
    return one.is_null() || (one.is_text() ? one.text() == other.text()
                                           : std::ranges::equal(one.blob(), other.blob()));
}

// Null if the table has none, or a local one.
std::shared_ptr<Geometry::Spatial_reference> reference_of(const Table& table) {
    const Field_definition* const shape = table.describe().find_field(Value_type::geometry);
    const auto reference = shape ? shape->get_spatial_reference() : nullptr;
    return reference &&
                   reference->get_coordinate_system_type() != Geometry::Spatial_reference::local
               ? reference
               : nullptr;
}

// If either side has no reference, or a local one, there is nothing to convert between, and the
// shapes are taken as they are.
bool needs_conversion(const Table& sent, const Table& own) {
    const auto theirs = reference_of(sent), ours = reference_of(own);
    return theirs && ours && !theirs->equal_horizontal(*ours);
}

} // namespace

std::set<Guid> rows_listed_in(Database& delta, DataChangesDelta_type change,
                              const std::set<Guid>& rows) {
    std::set<Guid> found;
    if (rows.empty())
        return found;
    Catalog_delta_dataset catalog;
    // The delta must be owned by a shared pointer already, or shared_from_this throws.
    catalog.open_catalog_delta_dataset(delta.shared_from_this());
    for (const Delta_table& table : catalog.get_delta_tables()) {
        if (table.type != change)
            continue;
        const std::string id =
            delta.describe<Table>(table.name).get_field_name(Value_type::global_id);
        if (id.empty())
            continue; // applying the delta fails, and tells of it
        // The ids go in as one JSON array, so their number is not bound by SQLite's limit on
        // parameters. Their case may differ between the databases.
        for (Sqlite_rs::Statement row = sql_of(delta).query(
                 "select " + quote_name(id) + " from " + quote_name(table.name) + " where " +
                     quote_name(id) + " collate nocase in (select value from json_each(?))",
                 json_list(rows));
             row.step();)
            found.insert(from_string(row[0].text()));
    }
    return found;
}

Cursor query_delta_table(Table& sent, const Table& own) {
    Query_filter filter;
    if (needs_conversion(sent, own))
        filter.set_output_spatial_reference(reference_of(own));
    return sent.query(filter);
}

std::vector<Present_row> compare_with_snapshot(Table& own_table, Table& sent,
                                               const Ids_by_guid& pending,
                                               const std::set<std::int64_t>& held) {
    Database& local = *own_table.get_database();
    const Table_definition& ours = own_table.describe();
    const std::string global_id = quote_name(ours.get_field_name(Value_type::global_id)),
                      object_id = quote_name(ours.get_field_name(Value_type::object_id)),
                      name = quote_name(ours.get_name());
    std::vector<Present_row> present;
    for (Sqlite_rs::Statement row =
             sql_of(local).prepare("select " + global_id + ", " + object_id + " from " + name +
                                   " where gdb_to_date = " + infinite_date);
         row.step();)
        present.push_back({from_string(row[0].text()), row[1].integer()});
    // Sorted for the binary search that follows. A pending row that is not among the current ones
    // was deleted here: with A and B pending and only A present, B is added. Such rows are
    // gathered apart, as adding them at once would break the order during the search.
    std::ranges::sort(present, {}, &Present_row::id);
    std::vector<Present_row> deleted;
    for (const auto& [id, row] : pending) {
        if (!std::ranges::binary_search(present, id, {}, &Present_row::id))
            deleted.push_back({id, row});
    }
    present.insert(present.end(), deleted.begin(), deleted.end());
    // The deleted rows were appended at the end, and lower_bound below needs the order again.
    std::ranges::sort(present, {}, &Present_row::id);

    const Table_definition& theirs = sent.describe();
    std::string columns = quote_name(theirs.get_field_name(Value_type::global_id));
    // Both statements select this one list, so equal positions hold the same field. Object ids are
    // left out because each database numbers its rows by itself, and fields that only one side has
    // cannot be compared.
    for (const Field_definition& field : ours.get_fields()) {
        if (field.get_type() != Value_type::object_id && field.get_type() != Value_type::raster &&
            field_exists(theirs.get_fields(), field.get_name()))
            columns += ", " + quote_name(field.get_name());
    }
    // Shapes stored in different references differ even where the place is the same, so then no
    // row counts as the same.
    const bool is_comparable = !needs_conversion(sent, own_table);
    Sqlite_rs::Statement own =
        sql_of(local).prepare("select " + columns + " from " + name + " where " + object_id +
                              " = ? and gdb_to_date = " + infinite_date);
    for (Sqlite_rs::Statement listed =
             sql_of(*sent.get_database())
                 .prepare("select " + columns + " from " + sent.get_source_name_());
         listed.step();) {
        const Guid id = from_string(listed[0].text());
        const auto row = std::ranges::lower_bound(present, id, {}, &Present_row::id);
        if (row == present.end() || row->id != id)
            continue;
        row->is_listed = true;
        // The local row is fetched last, and only if nothing else rules it out. The step also
        // leaves `own` on that row for the loop below.
        row->is_same = is_comparable && !pending.contains(id) && !held.contains(row->row) &&
                       own.bind_all(row->row).step();
        // Column 0 is the global id, by which the rows were matched already.
        for (int i = 1; row->is_same && i < own.column_count(); ++i)
            row->is_same = are_identical(own[i], listed[i]);
    }
    return present;
}

} // namespace Vorl_runtimecore::Geodatabase

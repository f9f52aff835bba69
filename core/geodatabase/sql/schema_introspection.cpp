#include "core/geodatabase/sql/schema_introspection.h"

#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/common/string_utils.h"
#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/database/database.h"
#include "core/sqlite_rs/handles/work_limit.h"

#include <unistd.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Index_type = Index_definition::Index_type;

Sqlite_rs::Connection& connection_of(const std::shared_ptr<Database>& database) {
    return database->get_connection_().connection();
}

// The rows of one of SQLite's reports on a table or an index.
Sqlite_rs::Statement report(const std::shared_ptr<Database>& database, const std::string& pragma,
                            const std::string& quoted_name) {
    return connection_of(database).prepare("PRAGMA " + pragma + '(' + quoted_name + ')');
}

// The schema table holds bare names, hence the unquoting. The comparison is SQLite's plain "=", so
// letter case matters here.
std::optional<std::int32_t> find_schema_item(const std::shared_ptr<Database>& database,
                                             std::string_view name, std::string_view type) {
    Sqlite_rs::Statement item = connection_of(database).cached(
        "select rowid from sqlite_master where type = ? and name = ?");
    if (!item.bind_all(type, unquote_name(name)).step())
        return std::nullopt;
    return std::int32_t(item[0].integer());
}

// Of a column without a declared type, as expressions have in a view: one for all that it has in
// the first rows, or `null` if that is nothing. Later rows may have others, which are read as what
// they are.
Value_type type_of_first_values(const std::shared_ptr<Database>& database, std::string_view table,
                                const std::string& column) {
    Sqlite_rs::Connection& connection = connection_of(database);
    const Sqlite_rs::Schema_limits::Glance glance(connection.schema_limits());
    Value_type common = Value_type::null;
    try {
        auto row = connection.prepare("select " + Sqlite_rs::quote_bare_name(column) + " from " +
                                      quote_name(table) + " limit 100");
        while (row.step()) {
            const Value_type type = get_type(row[0].storage());
            // Numbers widen to the larger type: 1 and then 2.5 give float64. This relies on the
            // order of Value_type, in which null must come lowest, so that max keeps whatever the
            // other side has.
            const bool are_numbers = std::max(type, common) <= Value_type::float64;
            if (common == Value_type::null || type == Value_type::null || are_numbers)
                common = std::max(type, common);
            else if (type != common)
                common = Value_type::string;
        }
    } catch (const Common::Sqlite_interrupt_exception&) {
        if (Sqlite_rs::Work_limit::is_unwanted()) // or the table would keep a poor description
            throw;
        return common; // of the rows until then
    }
    return common;
}

// Views that join a table with several rows of another one repeat its ids.
bool has_repeated_ids(const std::shared_ptr<Database>& database, std::string_view view,
                      const std::string& column) {
    // Groups the ids and looks for one group with more than one row. Null ids fall into one group,
    // so two of them count as repeated. The inner limit bounds the work, which means that a
    // repetition after the first 100000 rows goes unnoticed.
    Sqlite_rs::Connection& connection = connection_of(database);
    const Sqlite_rs::Schema_limits::Glance glance(connection.schema_limits());
    const std::string id = Sqlite_rs::quote_bare_name(column);
    try {
        const bool found =
            connection
                .prepare("select 1 from (select " + id + " from " + quote_name(view) +
                         " limit 100000) group by " + id + " having count(*) > 1 limit 1")
                .step();
        if (found)
            Common::report("Rows of \"%s\" cannot be told apart: they share ids in \"%s\".",
                           unquote_name(view).c_str(), column.c_str());
        return found;
    } catch (const Common::Sqlite_interrupt_exception&) {
        if (Sqlite_rs::Work_limit::is_unwanted())
            throw;
        // Running out of time counts as no repetition found, so the caller still takes the column
        // for the row id.
        return false;
    }
}

// The 50 of "varchar(50)"; 0 for "varchar(max)".
std::int32_t declared_width(std::string_view declared) {
    std::int32_t width = 0;
    if (const std::size_t opening = declared.find('('); opening != declared.npos)
        Common::String_utils::str_to_int32(declared.substr(opening + 1), width);
    // Without a parenthesis the width is still 0 here; a negative number becomes 0 too.
    return std::max(width, 0);
}

// Nothing for an index of change tracking, and for one on expressions alone.
std::optional<Index_definition> read_index(const std::shared_ptr<Database>& database,
                                           const std::string& name, bool unique,
                                           const std::string& oid_field) {
    Index_definition index(name, unique ? Index_type::unique : Index_type::ordinary);
    bool after_oid = false;
    // Each row is one column of the index, in key order. Its third value is the column's name,
    // which is null for an expression.
    for (auto key = report(database, "index_info", Sqlite_rs::quote_bare_name(name)); key.step();) {
        const std::string column(key[2].text());
        // The order of the columns decides: an index on the row id and then a tracking field
        // belongs to change tracking and is dropped whole, while one on "name" and then a tracking
        // field is described as an index on "name".
        if (is_change_tracking_field(column) && after_oid)
            return std::nullopt;
        if (is_change_tracking_field(column) || key[2].is_null())
            continue;
        after_oid |= column == oid_field;
        index.add_field(column);
    }
    if (index.get_fields().empty())
        return std::nullopt;
    // With a single field, after_oid means that this field is the row id.
    if (after_oid && index.get_fields().size() == 1)
        index.set_type(Index_type::primary_key);
    return index;
}

std::optional<std::string> find_spatial_index(const std::shared_ptr<Database>& database,
                                              std::string_view table,
                                              const Field_definition& shape) {
    Sqlite_rs::Connection& connection = connection_of(database);
    // The name depends on the storage of the shape as well, so the field must already carry the
    // right one.
    const std::string name =
        create_spatial_index_name(table, shape.get_name(), shape.get_geometry_storage());
    if (connection.table_exists(unquote_name(name)))
        return name;
    // A GeoPackage may have a view of that name, for programs that look for its standard columns.
    if (database->get_database_type() == Database_type::geodatabase &&
        connection.table_exists("st_geometry_columns") &&
        !database->get_connection_()
             .find_rows("st_geometry_columns", "f_table_name || spatial_index_type",
                        unquote_name(table) + std::string(virtual_spatial_index))
             .empty())
        return std::string(virtual_spatial_index);
    return std::nullopt;
}

std::unique_ptr<Database_command> prepare_call(Database& database, std::string_view function,
                                               std::int32_t argument_count) {
    // Two arguments give "select f (?,?)" and none gives "select f ()". The function's name goes
    // into the text as it is.
    std::string sql = "select " + std::string(function) + " (";
    for (std::int32_t i = 0; i < argument_count; ++i)
        sql += i == 0 ? "?" : ",?";
    auto command = database.create_database_command_();
    command->set_sql(sql + ')');
    command->prepare(Database_command::Type::other);
    return command;
}

// Positions in a row of table_xinfo. They have to agree with SQLite's own order of columns.
enum Column {
    name_column = 1,
    type_column = 2,
    not_null_column = 3,
    key_column = 5, // from 1, in the order of a key of several columns
    hidden_column = 6
};

// Of a key of several columns, none alone says which row is meant.
bool is_key_of_one_column(const std::shared_ptr<Database>& database, std::string_view table) {
    // A column outside the key reports 0. A key on (a, b) reports 1 and 2, which counts as two
    // columns, and a table without a key counts none; both give false.
    int columns = 0;
    for (auto column = report(database, "table_xinfo", quote_name(table)); column.step();)
        columns += column[key_column].integer() > 0;
    return columns == 1;
}

} // namespace

// Tries whole names, then parts, then beginnings, and the first match wins. So "smallint" is int16
// by its whole name, "integer" is int64 by its part "int", and "datetime" is date by its
// beginning. A name that matches nothing, such as "timestamp", gives null.
Value_type get_type(std::string_view declared_type) {
    using enum Value_type;
    using Rule = std::pair<std::string_view, Value_type>;
    // These must be tried before the parts, or "realdate" would become float64 for its "real", and
    // "uuidtext" a string for its "text".
    static constexpr Rule whole_names[] = {{"", blob},
                                           {"int16", int16},
                                           {"smallint", int16},
                                           {"tinyint", int16},
                                           {"int32", int32},
                                           {"mediumint", int32},
                                           {"xmltext", xml},
                                           {"uuidtext", guid},
                                           {"globalidblob", global_id},
                                           {"rasterblob", raster},
                                           {"float32", float32},
                                           {"float", float32},
                                           {"realdate", date}};
    // SQLite's own rules of affinity, behind the geometries, as "int" is a part of "point".
    static constexpr Rule parts[] = {
        {"point", geometry},    {"linestring", geometry}, {"polygon", geometry},
        {"geometry", geometry}, {"int", int64},           {"char", string},
        {"clob", string},       {"text", string},         {"blob", blob},
        {"real", float64},      {"floa", float64},        {"doub", float64}};

    // The rules are written in lower case, so the name has to be as well.
    const std::string name = Common::Ascii::to_lower(declared_type);
    for (const auto& [text, type] : whole_names) {
        if (name == text)
            return type;
    }
    for (const auto& [text, type] : parts) {
        if (name.find(text) != name.npos)
            return type;
    }
    if (name.starts_with("date"))
        return date;
    return name.starts_with("boolean") ? int16 : null;
}

// A null pointer and an empty text differ: the first gives null, the second blob.
Value_type get_type(const char* declared_type) {
    return declared_type ? get_type(std::string_view(declared_type)) : Value_type::null;
}

// Never answers null. An empty declaration bypasses get_type, which would say blob, and ends as
// string. "numeric(10,2)" and "decimal" become float64, and other unknown names string.
Value_type get_package_type(std::string_view declared_type) {
    const Value_type type = declared_type.empty() ? Value_type::null : get_type(declared_type);
    if (type != Value_type::null)
        return type;
    const std::string name = Common::Ascii::to_lower(declared_type);
    return name.starts_with("num") || name.starts_with("dec") ? Value_type::float64
                                                              : Value_type::string;
}

Value_type get_type(Sqlite_rs::Storage storage) {
    switch (storage) {
    case Sqlite_rs::Storage::integer:
        return Value_type::int64;
    case Sqlite_rs::Storage::real:
        return Value_type::float64;
    case Sqlite_rs::Storage::text:
        return Value_type::string;
    case Sqlite_rs::Storage::blob:
        return Value_type::blob;
    default:
        return Value_type::null;
    }
}

// SQLite lets a column hold values that its declaration does not promise. This keeps the declared
// type where the value fits it and otherwise picks one that loses nothing, so 70000 in an int16
// column is read as int64.
Value_type type_that_suits(Sqlite_rs::Value value, Value_type type) {
    using enum Value_type;
    // A guid is taken out by name, so that a text in such a column stays a guid instead of
    // becoming a string.
    const bool is_number = type >= int16 && type <= float64 && type != guid;
    const bool takes_any = type == null || type == blob;
    switch (value.storage()) {
    case Sqlite_rs::Storage::integer: {
        // Only the two narrower types can overflow, because int64 holds whatever integer SQLite
        // stores.
        const bool is_too_large =
            (type == int16 && !std::in_range<std::int16_t>(value.integer())) ||
            (type == int32 && !std::in_range<std::int32_t>(value.integer()));
        return takes_any || is_too_large ? int64 : type;
    }
    case Sqlite_rs::Storage::real:
        // 2.5 in a whole-number or row id column comes as float64, so that its fraction survives.
        // A float32 column keeps its type.
        return takes_any || type <= int64 || type == object_id ? float64 : type;
    case Sqlite_rs::Storage::text:
        // An empty text in a number column counts as no value, whereas 'abc' there is read as a
        // string.
        if (is_number && value.text().empty())
            return null;
        return takes_any || is_number || type == object_id ? string : type;
    case Sqlite_rs::Storage::blob:
        return takes_any || is_number || type == object_id ? blob : type;
    case Sqlite_rs::Storage::null:
        break;
    }
    // A null value says nothing about the type, so the column's own stands.
    return type;
}

std::int32_t get_sqlite_master_id(const std::shared_ptr<Database>& database, std::string_view name,
                                  std::string_view type) {
    const auto id = find_schema_item(database, name, type);
    if (!id)
        throw Item_not_found_exception(std::string(name), this_library);
    return *id;
}

bool schema_item_exists(const std::shared_ptr<Database>& database, std::string_view name,
                        std::string_view type) {
    return find_schema_item(database, name, type).has_value();
}

void update_rowid_generator(Database* database, std::string_view table, std::int32_t count) {
    // Moves the generator's base forward by `count`. If the table is not registered, the inner
    // select yields null, no row matches, and nothing changes without an error.
    Command update = database->create_command(
        "update GDB_RowIDGenerators set base_id = base_id + ? where registration_id = "
        "(select registration_id from GDB_TableRegistry where table_name = ? collate nocase)");
    update.bind_all(count, unquote_name(table));
    update.execute();
}

void drop_trigger(const std::shared_ptr<Database>& database, std::string_view name) {
    database->create_command("drop trigger if exists " + quote_name(name)).execute();
}

Sql_function::Sql_function(const std::shared_ptr<Database>& database, std::string_view name,
                           std::int32_t argument_count)
    : Command(prepare_call(*database, name, argument_count)) {}

bool file_exists(const std::string& path) {
    // Asks only whether the path exists, not whether it can be read. A directory on the way that
    // may not be searched also gives false.
    return access(path.c_str(), F_OK) == 0;
}

// Goes through table_xinfo, which unlike table_info also lists hidden and generated columns. For
// each one it settles the type first, then whether it is the row id, and then the properties that
// depend on the final type. A table that does not exist has no rows there and gives an empty
// result.
std::vector<Field_definition> populate_field_definitions(const std::shared_ptr<Database>& database,
                                                         std::string_view table) {
    enum Hidden { argument_of_module = 1, generated = 2 }; // and 3, for a stored generated column
    const bool geopackage = database->get_database_type() == Database_type::geopackage;
    using Kind = Sqlite_rs::Connection::Schema_table::Kind;
    const auto found = connection_of(database).find_table(unquote_name(table));
    // A view has no key; that of a GeoPackage has its rows' ids in the first column.
    const bool keyless = geopackage && found && found->kind == Kind::view;
    // A table that a module provides is treated as a shapefile, which affects the dates and the
    // geometry storage below.
    const bool is_shapefile = found && found->kind == Kind::of_module;
    std::vector<Field_definition> fields;
    for (auto column = report(database, "table_xinfo", quote_name(table)); column.step();) {
        const std::string name(column[name_column].text());
        const std::int64_t hidden = column[hidden_column].integer();
        // Skipped columns never reach `fields`, so they do not use up the first place that counts
        // as the key of a view.
        if (is_change_tracking_field(name) || hidden == argument_of_module)
            continue;
        const std::string_view declared = column[type_column].text();
        Value_type type = get_type(declared);
        // For a table, 1 means the first column of the key; whether the key has more is asked
        // below, once the cheaper tests have passed.
        const bool is_key =
            keyless ? fields.empty() : !declared.empty() && column[key_column].integer() == 1;
        // get_type has called the empty declaration a blob, which would hide what the column
        // holds, so the rows are asked instead.
        if (geopackage && declared.empty())
            type = type_of_first_values(database, table, name);
        const bool is_whole = type >= Value_type::int16 && type <= Value_type::int64;
        // A view without rows, or with nothing but nulls in this column, gives null as type, and
        // its first column may still serve as the id.
        const bool may_be_whole = keyless && type == Value_type::null;
        // The costly tests stand last, as has_repeated_ids may read many rows. "id integer primary
        // key" passes and becomes object_id, while the first column of a key on (a, b) stays
        // int64.
        if (is_key && (is_whole || may_be_whole) &&
            (keyless ? !has_repeated_ids(database, table, name)
                     : is_key_of_one_column(database, table)))
            type = Value_type::object_id;
        else if (geopackage && type == Value_type::null)
            type = get_package_type(declared);

        Field_definition& field = fields.emplace_back(name, type);
        // A date field gets the width of a day where it has no time: for a shapefile each date,
        // for a GeoPackage only a column declared exactly "DATE", so "DATETIME" keeps its time.
        if (type == Value_type::string)
            field.set_width(declared_width(declared));
        else if (is_shapefile ? type == Value_type::date
                              : geopackage && Common::Ascii::equals_ignoring_case(declared, "DATE"))
            field.set_width(day_field_width);
        if (type != Value_type::object_id && type != Value_type::global_id)
            field.set_nullable(column[not_null_column].integer() == 0);
        // Covers 2 and 3, as SQLite computes both kinds of generated column and refuses to have
        // them written.
        if (hidden >= generated)
            field.set_not_editable();
        // find_spatial_index later builds the index name from this storage.
        if (type == Value_type::geometry && is_shapefile)
            field.set_geometry_storage_(Geometry_storage::shape_buffer);
    }
    return fields;
}

std::vector<Index_definition>
populate_index_definitions(const std::shared_ptr<Database>& database, std::string_view table,
                           const std::vector<Field_definition>& fields) {
    // The pointer refers into `fields`, which must stay unchanged until the end. If there are
    // several geometry fields, the last one is used.
    const Field_definition* shape = nullptr;
    std::string oid_field;
    for (const Field_definition& field : fields) {
        if (field.get_type() == Value_type::geometry)
            shape = &field;
        else if (field.get_type() == Value_type::object_id)
            oid_field = field.get_name();
    }

    std::vector<Index_definition> indexes;
    for (auto row = report(database, "index_list", quote_name(table)); row.step();) {
        const std::string name(row[1].text());
        // SQLite makes the autoindexes itself for unique and primary key constraints; they cannot
        // be dropped on their own.
        if (name.starts_with("sqlite_autoindex_") || is_change_tracking_index(name))
            continue;
        if (auto index = read_index(database, name, row[2].integer() != 0, oid_field))
            indexes.push_back(std::move(*index));
    }
    // A spatial index is not an index to SQLite and so is missing from index_list. It is looked up
    // separately and comes last.
    if (const auto name = shape ? find_spatial_index(database, table, *shape) : std::nullopt)
        indexes.emplace_back(*name, Index_type::spatial, shape->get_name());
    return indexes;
}

} // namespace Vorl_runtimecore::Geodatabase

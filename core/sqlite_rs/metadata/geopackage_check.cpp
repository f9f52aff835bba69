#include "core/sqlite_rs/functions/engine_systems.h"
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/metadata/geopackage_schema.h"
#include "core/sqlite_rs/metadata/metadata.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

using Texts = std::vector<std::string>;

// Quotes a name for the report's reader, not for SQL: a quote inside the name is not doubled.
std::string shown(std::string_view name) {
    return '"' + std::string(name) + '"';
}

std::string shown(Value value) {
    return shown(value.text());
}

std::string digits_of(Value value) {
    return std::to_string(value.integer());
}

// The first item is known by its address, not its text, so equal items are still separated: a and
// a give a,a.
std::string joined(const Texts& texts, std::string_view between) {
    std::string result;
    for (const std::string& text : texts)
        result.append(&text == texts.data() ? "" : between).append(text);
    return result;
}

// A Table_shape is the schema of a table as SQLite reports it.
struct Table_shape {
    struct Column {
        std::string name;
        std::string type;
        bool not_null;
        std::optional<std::string> default_value;
        // Counts from 1 within the primary key; 0 means that the column is not part of it.
        std::int64_t key_position;
        bool autoincrement;
    };
    struct Foreign_key {
        std::string name; // its description
        std::string on_update;
        std::string on_delete;
    };

    Table_shape(Connection& db, const std::string& database, const char* table);

    std::vector<Column> columns;
    std::vector<Foreign_key> foreign_keys;
    std::vector<Texts> unique_indexes;
};

// SQLite reports a default as it was written in the declaration, so quotes are taken off before
// two are compared: [abc] becomes abc. The size test keeps a lone bracket from being cut. No
// default stays distinct from an empty one.
std::optional<std::string> unquoted_default(Value value) {
    if (value.is_null())
        return std::nullopt;
    const std::string_view text = value.text();
    const bool bracketed = text.size() > 1 && (text[0] == '[' || text[0] == '`');
    return bracketed ? std::string(text.substr(1, text.size() - 2)) : unquote_name(text);
}

Table_shape::Table_shape(Connection& db, const std::string& database, const char* table) {
    for (Statement row = db.query("SELECT * FROM pragma_table_info(?, ?)", table, database);
         row.step();) {
        const std::string name(row[1].text());
        int autoincrement = 0; // stays so for a view, for which this fails
        sqlite3_table_column_metadata(db.handle(), database.c_str(), table, name.c_str(), nullptr,
                                      nullptr, nullptr, nullptr, &autoincrement);
        columns.push_back({name, std::string(row[2].text()), row[3].integer() != 0,
                           unquoted_default(row[4]), row[5].integer(), autoincrement != 0});
    }
    for (Statement row = db.query("SELECT printf('FOREIGN KEY (%s) REFERENCES %s (%s)', \"from\","
                                  " \"table\", \"to\"), on_update, on_delete"
                                  " FROM pragma_foreign_key_list(?, ?)",
                                  table, database);
         row.step();)
        foreign_keys.push_back(
            {std::string(row[0].text()), std::string(row[1].text()), std::string(row[2].text())});
    // Takes in the indexes that SQLite makes for UNIQUE and PRIMARY KEY, besides those of CREATE
    // UNIQUE INDEX. An INTEGER PRIMARY KEY has no index of its own and so no entry.
    for (Statement index =
             db.query("SELECT name FROM pragma_index_list(?, ?) WHERE \"unique\"", table, database);
         index.step();) {
        Texts& names = unique_indexes.emplace_back();
        for (Statement row =
                 db.query("SELECT name FROM pragma_index_info(?, ?)", index[0], database);
             row.step();)
            names.emplace_back(row[0].text());
    }
}

template <class Item>
const Item* find_named(const std::vector<Item>& items, std::string_view name) {
    const auto found =
        std::ranges::find_if(items, [&](const Item& item) { return same_name(item.name, name); });
    return found == items.end() ? nullptr : &*found;
}

// Each finding is the end of a sentence that check_columns_ begins with the column's name. Types
// are compared by same_name, defaults by their exact text.
Texts column_findings(const Table_shape::Column& wanted, const Table_shape::Column& found) {
    Texts findings;
    if (!same_name(wanted.type, found.type))
        findings.push_back("is expected to be type " + shown(wanted.type) +
                           " but is defined as type " + shown(found.type));
    if (wanted.not_null != found.not_null)
        findings.push_back(wanted.not_null ? "is expected to disallow NULLS but allows them"
                                           : "is expected to allow NULLS but disallows them");
    if (wanted.default_value != found.default_value) {
        const std::string has =
            found.default_value ? "one of " + shown(*found.default_value) : "none";
        findings.push_back(wanted.default_value
                               ? "is expected have a default value of " +
                                     shown(*wanted.default_value) + " but has " + has
                               : "is not expected to have a default value, but has " + has);
    }
    // Wanted 1 and found 0 reports that position 1 is expected but the column is no member of the
    // key; wanted 0 and found 2 gives the first message, with position 2.
    if (wanted.key_position != found.key_position) {
        const std::string has = std::to_string(found.key_position);
        findings.push_back(wanted.key_position == 0
                               ? "not is expected to be a member of the primary key, but has a "
                                 "primary key position of " +
                                     has
                               : "is expected have a primary key position of " +
                                     std::to_string(wanted.key_position) +
                                     (found.key_position
                                          ? " but has one of " + has
                                          : " but is not a member of the primary key"));
    }
    // One-sided: an autoincrement column that the model does not ask for is not reported.
    if (wanted.autoincrement && !found.autoincrement)
        findings.push_back("is expected to be an autoincrement column, but is not");
    return findings;
}

// A Geopackage_check gathers the report of CheckGpkgMetadata. It knows what the system tables
// should look like from a model, made in memory as CreateGpkgTables would make it.
class Geopackage_check {
public:
    Geopackage_check(Call& call, std::string database)
        : call_(call), db_(call.db), database_(std::move(database)) {}

    // The order of these calls is the order of the lines in the report. The two switches add a
    // check of the stored shapes and one of the reference systems whose definition is not
    // 'undefined'.
    std::string run(bool test_geometries, bool test_references) {
        // This is the one system table whose absence is reported; the checks below pass over a
        // system table that is missing.
        if (!exists_(Tables::gpkg_references))
            report_("Required GeoPackage table " + shown(Tables::gpkg_references) + " not found.");
        check_system_tables_();
        check_storage_();
        check_required_references_();
        if (test_references)
            check_all_references_();
        check_contents_();
        check_index_registrations_();
        check_geometry_columns_(test_geometries);
        return lines_;
    }

private:
    struct Comparison {
        Geopackage_table table;
        Table_shape wanted;
        Table_shape found;

        std::string place() const { return " GeoPackage table " + shown(table.name); }
    };

    void report_(const std::string& line) { lines_ += line + '\n'; }
    bool exists_(std::string_view table) { return db_.table_exists(table, database_); }

    void check_system_tables_() {
        call_.step = 2;
        Connection model(":memory:", Connection::Access::create);
        std::vector<Comparison> tables;
        for (const Geopackage_table& table : geopackage_tables()) {
            if (!exists_(table.name))
                continue;
            create_geopackage_table(model, default_database, table);
            tables.push_back(
                {table, {model, default_database, table.name}, {db_, database_, table.name}});
            // The name of this column differs between databases, so the model takes the one that
            // this database uses; otherwise it would be reported both as unexpected and as
            // missing.
            for (Table_shape::Column& column : tables.back().wanted.columns) {
                if (column.name == "geometry_type_name")
                    column.name = call_.info.geometry_type_column;
            }
        }
        // The kind of check is the outer loop, so the report lists the column findings of the
        // tables before any findings on keys, and those on uniqueness last.
        for (const auto check : {&Geopackage_check::check_columns_, &Geopackage_check::check_keys_,
                                 &Geopackage_check::check_uniqueness_}) {
            for (const Comparison& table : tables)
                (this->*check)(table);
        }
    }

    // Goes through the columns twice, from the found side for unexpected or differing ones and
    // from the wanted side for missing ones. An unexpected column gets one line, as there is
    // nothing to compare it with.
    void check_columns_(const Comparison& table) {
        for (const Table_shape::Column& column : table.found.columns) {
            const std::string where = shown(column.name) + " encountered in" + table.place();
            const auto* wanted = find_named(table.wanted.columns, column.name);
            if (!wanted)
                report_("Unexpected column " + where);
            for (const std::string& finding : wanted ? column_findings(*wanted, column) : Texts())
                report_("Column " + where + ' ' + finding);
        }
        for (const Table_shape::Column& column : table.wanted.columns) {
            if (!find_named(table.found.columns, column.name))
                report_("Required column " + shown(column.name) + " not found in" + table.place());
        }
    }

    void check_keys_(const Comparison& table) {
        // Where the model has no foreign keys, those of the database are not reported as
        // unexpected.
        if (table.wanted.foreign_keys.empty())
            return;
        for (const Table_shape::Foreign_key& key : table.found.foreign_keys) {
            const std::string where = shown(key.name) + " encountered in" + table.place();
            if (!find_named(table.wanted.foreign_keys, key.name)) {
                report_("Unexpected foreign key " + where);
                continue;
            }
            // NO ACTION is what SQLite reports when a key is declared without an action.
            if (!same_name(key.on_update, "NO ACTION"))
                report_("Foreign key " + where + " has an unexpected ON UPDATE action");
            if (!same_name(key.on_delete, "NO ACTION"))
                report_("Foreign key " + where + " has an unexpected ON DELETE action");
        }
        for (const Table_shape::Foreign_key& key : table.wanted.foreign_keys) {
            if (!find_named(table.found.foreign_keys, key.name))
                report_("Required foreign key " + shown(key.name) + " not found in" +
                        table.place());
        }
    }

    // The model's unique indexes are the required one and that of the primary key.
    void check_uniqueness_(const Comparison& table) {
        const std::string required = table.table.unique;
        if (required.empty())
            return;
        bool has_required = false;
        // The order of columns does not matter: an index on (b,a) matches the model's (a,b). The
        // model's columns are then joined in their own order, so that they can be compared with
        // the required text a,b. An index that matches only the primary key's is expected but
        // leaves has_required as it was.
        for (const Texts& index : table.found.unique_indexes) {
            const auto wanted =
                std::ranges::find_if(table.wanted.unique_indexes, [&](const Texts& other) {
                    return std::is_permutation(index.begin(), index.end(), other.begin(),
                                               other.end(), same_name);
                });
            if (wanted == table.wanted.unique_indexes.end())
                report_("Unexpected UNIQUE constraint or index on (" + joined(index, ",") +
                        ") encountered in" + table.place());
            else
                has_required |= joined(*wanted, ",") == required;
        }
        if (!has_required)
            report_("Required UNIQUE constraint or index on (" + required + ") missing from" +
                    table.place());
    }

    void check_storage_() {
        call_.step = 6;
        const std::string pragma = "PRAGMA " + quote_bare_name(database_);
        // A table WITHOUT ROWID has a NULL rowid here, which digits_of shows as 0.
        for (Statement row = db_.prepare(pragma + ".foreign_key_check"); row.step();)
            report_("Invalid Foreign Key value in table " + shown(row[0]) + ", rowid " +
                    digits_of(row[1]) + " referencing table " + shown(row[2]));
        for (Statement row = db_.prepare(pragma + ".integrity_check");
             row.step() && row[0].text() != "ok";)
            report_(std::string(row[0].text()));
    }

    // Calls `check` with each selected row of a system table, if there is such a table.
    void for_rows_(int step, const char* table, const std::string& columns, const char* condition,
                   const std::function<void(const Statement&)>& check) {
        call_.step = step;
        if (!exists_(table))
            return;
        // Only the preparation is guarded, so errors raised while rows are stepped through or
        // checked pass on to the caller. A missing column ends the examination of this table with
        // one line; other errors are thrown again.
        Statement row;
        try {
            row = db_.prepare("SELECT " + columns + " FROM " + qualified(database_, table) +
                              " t WHERE " + condition);
        } catch (const Common::Sqlite_error_exception& error) {
            if (!error.message().starts_with("no such column:"))
                throw;
            return report_("Unable to examine contents of the " + shown(table) +
                           " due to missing column or columns");
        }
        while (row.step())
            check(row);
    }

    static constexpr char reference_columns_[] =
        "srs_id, organization, organization_coordsys_id, definition";

    void check_required_references_() {
        for_rows_(7, Tables::gpkg_references, reference_columns_,
                  "srs_id IN (0, -1) OR (organization_coordsys_id = 4326"
                  " AND organization = 'EPSG' COLLATE nocase) ORDER BY organization_coordsys_id",
                  [&](const Statement& row) {
                      const std::int64_t id = row[0].integer();
                      // A row with srs_id 0 or -1 is held to the undefined form even if its code
                      // is 4326, because the id is tested first.
                      id == 0 || id == -1 ? check_undefined_reference_(row) : check_wgs_84_(row);
                  });
    }

    void check_undefined_reference_(const Statement& row) {
        // Each flag is true when that field is wrong. For srs_id -1 the row must hold NONE, -1 and
        // undefined, spelled exactly so.
        const bool organization = row[1].text() != "NONE",
                   code = row[2].integer() != row[0].integer(),
                   definition = row[3].text() != "undefined";
        std::string wrong;
        if (organization)
            wrong += "an incorrect organization of " + shown(row[1]) +
                     (code && definition   ? ", "
                      : code || definition ? "and "
                                           : "");
        if (code)
            wrong += "an incorrect organization_coordsys_id of " + digits_of(row[2]) +
                     (definition ? " and " : "");
        if (definition)
            wrong += "an incorrect definition of " + shown(row[3]);
        if (!wrong.empty())
            report_("Required record with an srs_id of " + digits_of(row[0]) + " has " + wrong);
    }

    void check_wgs_84_(const Statement& row) {
        const std::string start =
            "Required spatial reference system record with a organization_coordsys_id of 4326 has ";
        // Three outcomes are reported: no parse, a parse without a code, and a code other than
        // 4326. A definition that identifies as 4326 adds no line.
        const pe_object_ptr system = parse_system(std::string(row[3].text()), "EPSG");
        if (!system)
            report_(start + "an unparsable definition field");
        else if (const int code = identify_system(*system); code == 0)
            report_(start + "a parsable, but unidentifiable definition");
        else if (code != 4326)
            report_(start + "a parsable definition, but identifies as sys_id " +
                    std::to_string(code));
    }

    void check_all_references_() {
        for_rows_(8, Tables::gpkg_references, reference_columns_,
                  "definition != 'undefined' ORDER BY srs_id",
                  [&](const Statement& row) { check_reference_(row); });
    }

    void check_reference_(const Statement& row) {
        const std::string start =
            "Spatial reference system record with a srs_id of " + digits_of(row[0]) + " has ";
        const bool is_epsg = same_name(row[1].text(), "EPSG");
        const pe_object_ptr system =
            parse_system(std::string(row[3].text()), is_epsg ? "EPSG" : nullptr);
        if (!system)
            return report_(start + "an unparsable definition field");
        // A definition from another organization need only parse; its code is not compared with
        // the one that identify_system gives.
        if (!is_epsg && !same_name(row[1].text(), "VORL"))
            return;
        if (const int code = identify_system(*system); code == 0)
            report_(start + "a parsable, but unidentifiable definition");
        else if (!is_code_of(*system, code, row[2].integer()))
            report_(start + "an organization_coordsys_id of " + digits_of(row[2]) +
                    " but matches organization_coordsys_id of " + std::to_string(code));
    }

    void check_contents_() {
        for_rows_(9, Tables::gpkg_contents, "table_name, data_type", "1",
                  [&](const Statement& row) {
                      if (!exists_(row[0].text()))
                          report_("Table " + shown(row[0]) + " of type " + shown(row[1]) +
                                  " is referenced in gpkg_contents but is not found in database");
                  });
    }

    void check_index_registrations_() {
        for_rows_(10, Tables::gpkg_extensions, "table_name, column_name",
                  "extension_name = 'gpkg_rtree_index'", [&](const Statement& row) {
                      // Made only to derive the index table's name from the registered table and
                      // column; it is not looked up in the metadata.
                      const Geometry_column column{true, database_, std::string(row[0].text()),
                                                   std::string(row[1].text())};
                      if (!exists_(column.index_table()))
                          report_("Table " + shown(column.table) +
                                  " is supposed to have a spatial index table for geometry column" +
                                  shown(column.column) + " but spatial index table " +
                                  shown(column.index_table()) + " is not found in database");
                  });
    }

    void check_geometry_columns_(bool test_geometries) {
        // The t. matters: SQLite may take a quoted name that matches no column for a string, but
        // not one with a table in front. So a missing type column raises the error that for_rows_
        // turns into a report.
        for_rows_(11, Tables::gpkg_geometry_columns,
                  "table_name, column_name, t." + quote_bare_name(call_.info.geometry_type_column) +
                      ", z, m, srs_id",
                  "1", [&](const Statement& row) { check_geometry_column_(row, test_geometries); });
    }

    void check_geometry_column_(const Statement& row, bool test_geometries) {
        const std::string table(row[0].text()), column(row[1].text()), type(row[2].text());
        // None when the table or the column does not exist; the first test below tells the two
        // apart.
        const auto declared = find_column_type(db_, database_, table, column);
        const bool known_type = is_geopackage_geometry_type(type);

        Texts problems;
        if (!declared)
            problems.push_back(exists_(table) ? "column not present in table"
                                              : "table does not exist");
        if (!known_type)
            problems.push_back("invalid geometry type name " + shown(type));
        // A long declaration is cut to 32 characters in the message; the comparison uses the whole
        // of it.
        if (declared && !same_name(*declared, type))
            problems.push_back("geometry type name " + shown(type) +
                               " doesn't match column declaration " +
                               shown(declared->substr(0, 32)));
        // Indexes 3 and 4 are z and m in the list of columns that check_geometry_columns_ selects,
        // which must keep that order.
        for (const int i : {3, 4}) {
            if (row[i].integer() < 0 || row[i].integer() > 2)
                problems.push_back(std::string(i == 3 ? "z" : "m") +
                                   " code should be 0, 1 or 2, but is " + digits_of(row[i]));
        }
        const auto report_problems = [&](const char* subject, const Texts& found) {
            if (!found.empty())
                report_(subject + shown(table) + ", column " + shown(column) +
                        " has the following problems: " + joined(found, ", "));
        };
        report_problems("The gpkg_geometry_columns entry for table ", problems);
        // The query on the shapes names the column and passes the type, so it needs a column that
        // exists and a type that is known.
        if (test_geometries && declared && known_type)
            report_problems("The contents of the geometry column for table ",
                            shape_problems_(table, column, type, row[5].integer()));
    }

    Texts shape_problems_(const std::string& table, const std::string& column,
                          const std::string& type, std::int64_t srs_id) {
        // One pass makes four counts. The last three take in valid shapes only, so an invalid
        // shape is counted once, under the first, while a valid one can be counted under several.
        // With 10 shapes, 3 of them invalid and 2 valid ones with another srs_id, the first two
        // counts are 3 and 2.
        Statement counts = db_.query(
            "SELECT sum(NOT ST_IsValid(g)), sum(iif(ST_IsValid(g), ST_SRID(g) != ?, 0)),"
            " sum(iif(ST_IsValid(g), NOT GPKG_IsAssignable(?, ST_GeometryType(g)), 0)),"
            " sum(iif(ST_IsValid(g), CheckGpkgGeometry(g) IS NOT NULL, 0)) FROM (SELECT " +
                quote_bare_name(column) + " AS g FROM " + qualified(database_, table) +
                ") WHERE g IS NOT NULL",
            srs_id, type);
        // An aggregate without GROUP BY gives exactly one row, even for an empty table. Its sums
        // are then NULL, which integer() reads as 0, so nothing is reported.
        counts.step();
        Texts problems;
        for (int i = 0; const char* tail : {" invalid shapes", " shapes with the wrong srs_id",
                                            " shapes with the wrong geometry type",
                                            " shapes that violate OGC geometry assertions"}) {
            if (const Value count = counts[i++]; count.integer() > 0)
                problems.push_back(digits_of(count) + tail);
        }
        return problems;
    }

    Call& call_;
    Connection& db_;
    const std::string database_;
    std::string lines_;
};

// Reads an optional switch, which is false when absent. 0, 1 and 1.0 are accepted, while 0.5, NULL
// and the text '1' fail. The index is tested against the size first, as Arguments does not do so.
bool switch_argument(const Call& call, int index, const std::string& name) {
    if (index >= call.arguments.size())
        return false;
    const Value value = call.arguments[index];
    if (!value.is_number() || (value.real() != 0 && value.real() != 1))
        call.fail("Invalid " + name + " value");
    return value.real() == 1;
}

} // namespace

void check_geopackage_metadata(Call& call) {
    if (call.arguments.size() > 3)
        call.refuse("Too many arguments");
    if (call.arguments.size() > 0 && !call.arguments[0].is_text() && !call.arguments[0].is_null())
        call.refuse("Invalid argument 1");
    const bool test_geometries = switch_argument(call, 1, "test_geometries");
    const bool test_references = switch_argument(call, 2, "test_srs");
    const std::string report =
        Geopackage_check(call, call.database()).run(test_geometries, test_references);
    if (!report.empty())
        call.result.set(report);
}

} // namespace Vorl_runtimecore::Sqlite_rs

/*
 * Holds the SQL of the GeoPackage system tables and creates one of them on request, with the
 * triggers that check its values. A caller walks the span from geopackage_tables and hands entries
 * to create_geopackage_table, which runs CREATE TABLE and then has create_guard build an insert
 * and an update trigger for each guarded column. The conditions come from value_rules, so a
 * further check is a further row there. The CREATE statements have no IF NOT EXISTS, so the caller
 * must skip tables that are already present.
 */
#include "core/sqlite_rs/metadata/geopackage_schema.h"

#include "core/sqlite_rs/functions/lookups.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// A table that refers to others stands after them, such as gpkg_metadata_reference after
// gpkg_metadata. Keep the column order of gpkg_spatial_ref_sys: its first rows are inserted by
// position, without a column list. Step 4 is left free because filling that table is reported
// under the number after its own.
constexpr Geopackage_table system_tables[] = {
    {"gpkg_spatial_ref_sys",
     "srs_name TEXT NOT NULL, srs_id INTEGER NOT NULL PRIMARY KEY, organization TEXT NOT NULL,"
     " organization_coordsys_id INTEGER NOT NULL, definition TEXT NOT NULL, description TEXT",
     "", 3},
    {"gpkg_contents",
     "table_name TEXT NOT NULL PRIMARY KEY, data_type TEXT NOT NULL, identifier TEXT UNIQUE,"
     " description TEXT DEFAULT '', last_change DATETIME NOT NULL"
     " DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ',CURRENT_TIMESTAMP)),"
     " min_x DOUBLE, min_y DOUBLE, max_x DOUBLE, max_y DOUBLE, srs_id INTEGER,"
     " CONSTRAINT fk_gc_r_srs_id FOREIGN KEY (srs_id) REFERENCES gpkg_spatial_ref_sys (srs_id)",
     "", 5},
    {"gpkg_geometry_columns",
     "table_name TEXT NOT NULL, column_name TEXT NOT NULL, geometry_type_name TEXT NOT NULL,"
     " srs_id INTEGER NOT NULL, z TINYINT NOT NULL, m TINYINT NOT NULL,"
     " CONSTRAINT pk_geom_cols PRIMARY KEY (table_name, column_name),"
     " CONSTRAINT uk_gc_table_name UNIQUE (table_name),"
     " CONSTRAINT fk_gc_tn FOREIGN KEY (table_name) REFERENCES gpkg_contents (table_name),"
     " CONSTRAINT fk_gc_srs FOREIGN KEY (srs_id) REFERENCES gpkg_spatial_ref_sys (srs_id)",
     "table_name", 6},
    {"gpkg_extensions",
     "table_name TEXT, column_name TEXT, extension_name TEXT NOT NULL, definition TEXT NOT NULL,"
     " scope TEXT NOT NULL, CONSTRAINT ge_tce UNIQUE (table_name, column_name, extension_name)",
     "table_name,column_name,extension_name", 7},
    {"gpkg_data_columns",
     "table_name TEXT NOT NULL, column_name TEXT NOT NULL, name TEXT, title TEXT, description TEXT,"
     " mime_type TEXT, constraint_name TEXT,"
     " CONSTRAINT pk_gdc PRIMARY KEY (table_name, column_name),"
     " CONSTRAINT fk_gdc_tn FOREIGN KEY (table_name) REFERENCES gpkg_contents (table_name)",
     "", 8},
    {"gpkg_data_column_constraints",
     "constraint_name TEXT NOT NULL,"
     " constraint_type TEXT NOT NULL, /* 'range' || 'enum' | 'glob' */ value TEXT, min NUMERIC,"
     " minisinclusive BOOLEAN, max NUMERIC, maxisinclusive BOOLEAN, description TEXT,"
     " CONSTRAINT gdcc_ntv UNIQUE (constraint_name, constraint_type, value)",
     "constraint_name,constraint_type,value", 9},
    {"gpkg_metadata",
     "id INTEGER CONSTRAINT m_pk PRIMARY KEY ASC AUTOINCREMENT NOT NULL UNIQUE,"
     " md_scope TEXT NOT NULL DEFAULT 'dataset', md_standard_uri TEXT NOT NULL,"
     " mime_type TEXT NOT NULL DEFAULT 'text/xml', metadata TEXT NOT NULL",
     "id", 10},
    {"gpkg_metadata_reference",
     "reference_scope TEXT NOT NULL, table_name TEXT, column_name TEXT, row_id_value INTEGER,"
     " timestamp DATETIME NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ',CURRENT_TIMESTAMP)),"
     " md_file_id INTEGER NOT NULL, md_parent_id INTEGER,"
     " CONSTRAINT crmr_mfi_fk FOREIGN KEY (md_file_id) REFERENCES gpkg_metadata(id),"
     " CONSTRAINT crmr_mpi_fk FOREIGN KEY (md_parent_id) REFERENCES gpkg_metadata(id)",
     "", 13},
    {"gpkg_tile_matrix",
     "table_name TEXT NOT NULL, zoom_level INTEGER NOT NULL, matrix_width INTEGER NOT NULL,"
     " matrix_height INTEGER NOT NULL, tile_width INTEGER NOT NULL, tile_height INTEGER NOT NULL,"
     " pixel_x_size DOUBLE NOT NULL, pixel_y_size DOUBLE NOT NULL,"
     " CONSTRAINT pk_ttm PRIMARY KEY (table_name, zoom_level),"
     " CONSTRAINT fk_ttm_table_name FOREIGN KEY (table_name) REFERENCES gpkg_contents(table_name)",
     "", 22},
    {"gpkg_tile_matrix_set",
     "table_name TEXT NOT NULL PRIMARY KEY, srs_id INTEGER NOT NULL, min_x DOUBLE NOT NULL,"
     " min_y DOUBLE NOT NULL, max_x DOUBLE NOT NULL, max_y DOUBLE NOT NULL,"
     " CONSTRAINT fk_gtms_table_name FOREIGN KEY (table_name) REFERENCES gpkg_contents "
     "(table_name),"
     " CONSTRAINT fk_gtms_srs FOREIGN KEY (srs_id) REFERENCES gpkg_spatial_ref_sys (srs_id)",
     "", 33}};

// A Value_rule refuses the inserts, and the updates of its column, for which `broken` holds. The
// rules of one column stand together and share their two triggers.
struct Value_rule {
    // Compared with Geopackage_table::name by content and case, so a rule whose table is spelled
    // differently creates no trigger.
    std::string_view table;
    std::string_view column;
    // An SQL condition over the NEW row, pasted into the trigger as it stands. NULL counts as not
    // broken: with a NULL matrix_width, `NEW.matrix_width < 1` is NULL, and the column's NOT NULL
    // has to refuse the row.
    const char* broken;
    const char* text;
};

// With reference_scope 'column', a NULL column_name makes the LIKE pattern NULL, so the subquery
// finds no row and NOT EXISTS refuses the insert; an unknown table name ends the same way. The
// timestamp needs both halves of its condition: '2024-19-01T00:00:00.000Z' fits the GLOB, but
// strftime gives NULL for month 19. `NOT (x > 0)` refuses zero as well as negative sizes.
constexpr Value_rule value_rules[] = {
    {"gpkg_metadata", "md_scope",
     "NEW.md_scope NOT IN ('undefined', 'fieldSession', 'collectionSession', 'series', 'dataset',"
     " 'featureType', 'feature', 'attributeType', 'attribute', 'tile', 'model', 'catalogue',"
     " 'schema', 'taxonomy', 'software', 'service', 'collectionHardware', 'nonGeographicDataset',"
     " 'dimensionGroup')",
     "md_scope must be one of undefined | fieldSession | collectionSession | series | dataset |"
     " featureType | feature | attributeType | attribute | tile | model | catalogue | schema |"
     " taxonomy | software | service | collectionHardware | nonGeographicDataset | dimensionGroup"},
    {"gpkg_metadata_reference", "reference_scope",
     "NEW.reference_scope NOT IN ('geopackage', 'table', 'column', 'row', 'row/col')",
     R"(reference_scope must be one of "geopackage", "table","column","row", "row/col")"},
    {"gpkg_metadata_reference", "column_name",
     "NEW.reference_scope IN ('geopackage', 'table', 'row') AND NEW.column_name IS NOT NULL",
     R"(column name must be NULL when reference_scope is "geopackage","table" or "row")"},
    {"gpkg_metadata_reference", "column_name",
     "NEW.reference_scope IN ('column', 'row/col') AND NOT EXISTS (SELECT 1 FROM sqlite_master"
     " WHERE type = 'table' AND name = NEW.table_name COLLATE nocase"
     " AND sql LIKE '%' || NEW.column_name || '%')",
     "column name must be defined for the specified table when reference_scope is"
     R"( "column" or "row/col")"},
    {"gpkg_metadata_reference", "row_id_value",
     "NEW.reference_scope IN ('geopackage', 'table', 'column') AND NEW.row_id_value IS NOT NULL",
     R"(row_id_value must be NULL when reference_scope is "geopackage","table" or "column")"},
    // A trigger cannot read a table whose name is a value, so it sees only that there is an id.
    {"gpkg_metadata_reference", "row_id_value",
     "NEW.reference_scope IN ('row', 'row/col') AND NEW.row_id_value IS NULL",
     R"(row_id_value must exist in specified table when reference_scope is "row" or "row/col")"},
    {"gpkg_metadata_reference", "timestamp",
     "NEW.timestamp NOT GLOB '[1-2][0-9][0-9][0-9]-[0-1][0-9]-[0-3][0-9]T[0-2][0-9]:[0-5][0-9]:"
     "[0-5][0-9].[0-9][0-9][0-9]Z' OR strftime('%s', NEW.timestamp) IS NULL",
     R"(timestamp must be a valid time in ISO 8601 "yyyy-mm-ddThh-mm-ss.cccZ" form)"},
    {"gpkg_tile_matrix", "zoom_level", "NEW.zoom_level < 0", "zoom_level cannot be less than 0"},
    {"gpkg_tile_matrix", "matrix_width", "NEW.matrix_width < 1",
     "matrix_width cannot be less than 1"},
    {"gpkg_tile_matrix", "matrix_height", "NEW.matrix_height < 1",
     "matrix_height cannot be less than 1"},
    {"gpkg_tile_matrix", "pixel_x_size", "NOT (NEW.pixel_x_size > 0)",
     "pixel_x_size must be greater than 0"},
    {"gpkg_tile_matrix", "pixel_y_size", "NOT (NEW.pixel_y_size > 0)",
     "pixel_y_size must be greater than 0"}};

// Builds one trigger from the rules that share the table and column of `first`. A rule becomes a
// SELECT with the broken condition as its WHERE, so RAISE runs only when that holds, and ABORT
// undoes the statement that fired the trigger. The two column_name rules thus share
// gpkg_metadata_reference_column_name_insert and are tried in array order.
void create_guard(Connection& db, const std::string& database, const Value_rule& first,
                  const std::string& event) {
    const std::string table(first.table), column(first.column);
    const std::string start = event + " on table " +
                              (table == "gpkg_tile_matrix" ? quote_text(table) : table) +
                              " violates constraint: ";
    // The schema stands before the trigger name and not after ON, where SQLite's syntax has no
    // place for one. UPDATE OF fires when the statement's SET list names the column.
    std::string sql = "CREATE TRIGGER " + qualified(database, table + '_' + column + '_' + event) +
                      (event == "insert" ? " BEFORE INSERT" : " BEFORE UPDATE OF " + column) +
                      " ON " + table + " FOR EACH ROW BEGIN ";
    for (const Value_rule& rule : value_rules) {
        if (rule.table == first.table && rule.column == first.column)
            sql += "SELECT RAISE(ABORT, " + quote_text(start + rule.text) + ") WHERE " +
                   rule.broken + "; ";
    }
    db.run(sql + "END");
}

} // namespace

// The span points into a constant array of static storage, so it stays valid for the whole run of
// the program.
std::span<const Geopackage_table> geopackage_tables() {
    return system_tables;
}

void create_geopackage_table(Connection& db, const std::string& database,
                             const Geopackage_table& table) {
    // Has to come before the triggers, since SQLite refuses a trigger on a table that does not
    // exist.
    db.run("CREATE TABLE " + quote_bare_name(database) + '.' + table.name + " (" +
           table.definition + ")");
    // The last column that got its triggers. One value is enough while the rules of a column are
    // neighbours; if they were split, the same trigger name would be created twice and the second
    // CREATE would fail. The six rules of gpkg_metadata_reference cover four columns and so give
    // eight triggers.
    std::string_view guarded;
    for (const Value_rule& rule : value_rules) {
        if (rule.table != table.name || rule.column == guarded)
            continue;
        guarded = rule.column;
        create_guard(db, database, rule, "insert");
        create_guard(db, database, rule, "update");
    }
}

} // namespace Vorl_runtimecore::Sqlite_rs

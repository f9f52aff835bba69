/*
 * Creates the tables in which a geodatabase describes itself and keeps their rows in step with the
 * user's tables. create_system_tables runs first in a new database; from then on register_table
 * writes a table's rows, and the rename, remove and copy functions maintain them by table name. A
 * shape field also needs a srid, which registered_srid finds or has check_custom_srid add before
 * the table is registered. The two Spatial_ref methods at the end move a system and its grid
 * between memory and the database. Nothing here opens a transaction of its own, so a caller that
 * needs several of these steps to hold together must open one.
 */
#include "core/geodatabase/catalog/system_tables.h"

#include "core/geodatabase/catalog/item_types.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// This has to run before any create_table_basic, which writes to GDB_TableRegistry,
// GDB_ColumnRegistry, GDB_RowIDGenerators and, for shapes, GDB_Layers. The three rows put into
// GDB_TablesModified matter too: touch_vyx_table only updates, so a table without a row there
// would never have its time recorded.
constexpr char registry_schema[] = R"(
CREATE TABLE GDB_Layers (layer_id INTEGER PRIMARY KEY AUTOINCREMENT, description TEXT(65),
    table_name TEXT(128) NOT NULL, spatial_column TEXT(128) NOT NULL, eflags INT32 NOT NULL,
    layer_mask INT32 NOT NULL, minx FLOAT64 NOT NULL, miny FLOAT64 NOT NULL, maxx FLOAT64 NOT NULL,
    maxy FLOAT64 NOT NULL, minz FLOAT64, minm FLOAT64, maxz FLOAT64, maxm FLOAT64,
    cdate INT64 NOT NULL, minimum_id INT64, srid INTEGER NOT NULL, base_layer_id INTEGER NOT NULL,
    CONSTRAINT layer_uk UNIQUE (table_name,spatial_column));
CREATE TABLE GDB_TableRegistry (registration_id INTEGER PRIMARY KEY AUTOINCREMENT,
    table_name TEXT(128) NOT NULL UNIQUE, rowid_column TEXT(32), description TEXT(65),
    object_flags INT32 NOT NULL, registration_date INT64 NOT NULL, minimum_id INT64);
CREATE TABLE GDB_ColumnRegistry (table_name TEXT(128) NOT NULL, column_name TEXT(32) NOT NULL,
    vyx_type INT32 NOT NULL, column_size INT32, decimal_digits INT32, description TEXT(65),
    object_flags INT32 NOT NULL, object_id INT32,
    CONSTRAINT colregistry_pk PRIMARY KEY (table_name,column_name));
CREATE TABLE GDB_RowIDGenerators (registration_id int32 not null, base_id int32 not null,
    num_ids int32 not null, last_id int32,
    CONSTRAINT gdb_rowid_generators_pk PRIMARY KEY (registration_id,base_id));
CREATE TABLE GDB_Version (major int32 primary key not null, minor int32 not null,
    bugfix int32 not null, description text(96) not null, release int32 not null,
    vyxsvr_rel_low int32 not null);
INSERT INTO GDB_Version VALUES (10,2,2,'10.2.2 geodatabase',103003,93001);
CREATE TABLE GDB_TablesModified (table_name text(32) not null, time_last_modified realdate);
INSERT INTO GDB_TablesModified SELECT column1, julianday('now','localtime')
    FROM (VALUES ('GDB_Layers'), ('GDB_TableRegistry'), ('GDB_ColumnRegistry'));
CREATE TABLE GDB_tables_last_modified (table_name text(32) not null, last_modified_count int64);
INSERT INTO GDB_tables_last_modified VALUES ('GDB_ItemTypes', 1), ('GDB_ItemRelationshipTypes', 1),
    ('GDB_Items', 1), ('GDB_ItemRelationships', 1);
SELECT CreateOGCTables();
)";

// Each of these has a table_name column, on which rename_registration and remove_registration
// rely. GDB_RowIDGenerators has none: it is keyed by registration_id, which a rename leaves alone.
constexpr const char* registry_tables[] = {"GDB_TableRegistry", "GDB_ColumnRegistry", "GDB_Layers"};

// Srids above this are rows of a database's own table of spatial references.
constexpr std::int32_t unknown_srid = 300000;

// The bit says that the index is missing, so it is set for a layer without one and cleared when
// one is made.
constexpr std::int32_t layer_has_no_spatial_index = 0x40000000;

// Puts ObjectID and UUID ahead of the given fields, so every catalog table starts with the same
// two columns in the same order.
Table_definition catalog_table(const std::string& name,
                               std::initializer_list<Field_definition> fields) {
    Table_definition table;
    table.set_name(name);
    table.add_field({"ObjectID", Value_type::object_id});
    table.add_field({"UUID", Value_type::global_id});
    for (const Field_definition& field : fields)
        table.add_field(field);
    return table;
}

// The flags add up independently. A table with shapes and an xml field but no change tracking,
// such as GDB_Items, gets 0x4007 | 0x400000 = 0x404007.
std::int32_t table_flags(const Table_definition& table) {
    return (table.find_field(Value_type::geometry) ? 0x4007 : 0x3) |
           (table.get_change_tracked() ? 0x40000 : 0) |
           (table.find_field(Value_type::xml) ? 0x400000 : 0);
}

// The shape type picks the base value, and types not listed keep 0x4400081. Bits are then added: a
// polygon layer with z and no spatial index gets 0x4440091 | 0x10000 | 0x40000000 = 0x44450091.
std::int32_t layer_flags(const Field_definition& shape, bool has_spatial_index) {
    std::int32_t flags = 0x4400081;
    switch (shape.get_shape_type()) {
    case Geometry::Geometry::GEOMETRY_POINT:
        flags = 0x4400083;
        break;
    case Geometry::Geometry::GEOMETRY_MULTI_POINT:
        flags = 0x4440083;
        break;
    case Geometry::Geometry::GEOMETRY_LINE:
    case Geometry::Geometry::GEOMETRY_POLYLINE:
        flags = 0x444008D;
        break;
    case Geometry::Geometry::GEOMETRY_POLYGON:
        flags = 0x4440091;
        break;
    default:
        break;
    }
    return flags | (shape.get_has_m() ? 0x80000 : 0) | (shape.get_has_z() ? 0x10000 : 0) |
           (has_spatial_index ? 0 : layer_has_no_spatial_index);
}

// A Column_info is what GDB_ColumnRegistry says about a type of field.
struct Column_info {
    std::int32_t vyx_type;
    // Stays empty for blob, geometry, raster and xml, as distinct from the explicit 0 that numbers
    // and dates have.
    std::optional<std::int32_t> size{};
    std::int32_t flags = 0;
    std::optional<std::int32_t> decimal_digits{};
};

// The table's name matters for global ids only, and is compared with exact case. The flags
// returned here say nothing about nullability; register_column adds that bit.
Column_info column_info(const std::string& table, const Field_definition& field) {
    const bool is_type_table = table == "GDB_ItemTypes" || table == "GDB_ItemRelationshipTypes";
    switch (field.get_type()) {
    case Value_type::int16:
        return {1, 0};
    case Value_type::int32:
        return {2, 0};
    case Value_type::object_id:
        return {2, 0, 0x3};
    case Value_type::float32:
    case Value_type::float64:
        return {4, 0, 0, 0};
    case Value_type::string:
        // A width of 0 means text without a limit and has a type number of its own: a width of 226
        // gives {5, 226}, a width of 0 gives {13, 0}.
        return {field.get_width() > 0 ? 5 : 13, field.get_width()};
    case Value_type::blob:
        return {6};
    case Value_type::date:
        return {7, 0};
    case Value_type::geometry:
        return {8, {}, 0x8000};
    case Value_type::raster:
        return {9};
    case Value_type::xml:
        return {10, {}, 0x80};
    case Value_type::int64:
        return {11, 0};
    case Value_type::guid:
        return {12, 38};
    case Value_type::global_id:
        return {12, 38, is_type_table ? 0 : 0x100};
    default:
        throw Common::Internal_error_exception("", this_library);
    }
}

// Returns the layer's id. Its extent starts inside out, which is empty.
std::int64_t register_layer(Database& database, const std::string& table,
                            const Field_definition& shape, std::int32_t srid,
                            bool has_spatial_index) {
    // The table's row in GDB_TableRegistry must exist by now, because cdate is copied from it and
    // may not be null. The z and m limits are left null, by which read_layer_extent knows that
    // there are none.
    sql_of(database).run(
        "insert into GDB_Layers (table_name, spatial_column, eflags, layer_mask, minx, miny, maxx, "
        "maxy, cdate, minimum_id, srid, base_layer_id) values (?1, ?2, ?3, 0, 9.999E+35, "
        "9.999E+35, -9.999E+35, -9.999E+35, (select registration_date from GDB_TableRegistry "
        "where table_name = ?1 collate nocase), 1, ?4, 0)",
        table, unquote_name(shape.get_name()), layer_flags(shape, has_spatial_index), srid);
    // Read straight after the insert, since another insert on this connection would replace it.
    const std::int64_t id = sql_of(database).last_insert_rowid();
    touch_vyx_table(database, "GDB_Layers");
    return id;
}

// A shape field gets its GDB_Layers row first, because the column's object_id is that layer's id;
// for other fields object_id stays empty. The nullable bit is joined to the type's own flags, so a
// nullable shape field is stored with 0x8000 | 0x4 = 0x8004.
void register_column(Database& database, const std::string& table, const Field_definition& field,
                     std::int32_t srid, bool has_spatial_index) {
    const Column_info info = column_info(table, field);
    std::optional<std::int64_t> layer_id;
    if (field.get_type() == Value_type::geometry)
        layer_id = register_layer(database, table, field, srid, has_spatial_index);
    sql_of(database)
        .cached("insert into GDB_ColumnRegistry (table_name, column_name, vyx_type, column_size, "
                "decimal_digits, object_flags, object_id) values (?, ?, ?, ?, ?, ?, ?)")
        .bind_all(table, unquote_name(field.get_name()), info.vyx_type, info.size,
                  info.decimal_digits, info.flags | (field.get_nullable() ? 0x4 : 0), layer_id)
        .run();
}

} // namespace

Sqlite_rs::Connection& sql_of(Database& database) {
    return database.get_connection_().connection();
}

// The order is fixed by what each step uses: the registry tables come first because creating a
// catalog table registers it like any other, and each type table is filled once it exists.
// create_table_basic writes no item, so it works before there is a GDB_Items.
void create_system_tables(const std::shared_ptr<Database>& database) {
    using enum Value_type;
    constexpr Nullable required = Nullable::not_nullable;
    sql_of(*database).execute(registry_schema);

    create_table_basic(database, catalog_table("GDB_ItemTypes", {{"ParentTypeID", guid, required},
                                                                 {"Name", string, required, 226}}));
    insert_item_types(database.get());

    create_table_basic(
        database, catalog_table("GDB_ItemRelationshipTypes", {{"OrigItemTypeID", guid, required},
                                                              {"DestItemTypeID", guid, required},
                                                              {"Name", string, required, 226},
                                                              {"ForwardLabel", string, 226},
                                                              {"BackwardLabel", string, 226},
                                                              {"IsContainment", int16}}));
    insert_relationship_types(database.get());

    Table_definition items = catalog_table(
        "GDB_Items",
        {{"Type", guid, required},
         {"Name", string, 226},
         {"PhysicalName", string, 226},
         {"Path", string, 512},
         {"DatasetSubtype1", int32},
         {"DatasetSubtype2", int32},
         {"DatasetInfo1", string, 255},
         {"DatasetInfo2", string, 255},
         {"Url", string, 255},
         {"Definition", xml},
         {"Documentation", xml},
         {"ItemInfo", xml},
         {"Properties", int32},
         {"Defaults", blob},
         {"Shape", Geometry::Geometry::GEOMETRY_POLYGON, Geometry::Spatial_reference::WGS_1984}});
    // The same PhysicalName may occur under two types but not twice under one. SQLite takes nulls
    // in a unique index as distinct, so rows without a physical name do not clash.
    items.add_index(
        {"SearchableName", Index_definition::Index_type::unique, "Type", "PhysicalName"});
    items.add_index({"", Index_definition::Index_type::spatial, "Shape"});
    create_table_basic(database, items);

    create_table_basic(database,
                       catalog_table("GDB_ItemRelationships", {{"OriginID", guid, required},
                                                               {"DestID", guid, required},
                                                               {"Type", guid, required},
                                                               {"Attributes", xml},
                                                               {"Properties", int32}}));
}

// A name that has no row in GDB_TablesModified changes nothing and raises no error. The comparison
// is by exact case, so pass the names as registry_schema spells them.
void touch_vyx_table(Database& database, std::string_view table) {
    sql_of(database)
        .cached("update GDB_TablesModified set time_last_modified = julianday('now','localtime') "
                "where table_name = ?")
        .bind_all(table)
        .run();
}

// Returns a well-known id unchanged if the shape uses the system's default grid; otherwise
// check_custom_srid finds or adds a row for this system and grid, and its srid is returned. Since
// it may insert, callers run it inside the transaction that also creates the column.
std::int32_t registered_srid(const std::shared_ptr<Database>& database,
                             const Field_definition& shape) {
    if (!shape.get_spatial_ref())
        throw Common::Null_value_exception("The shape field has no spatial reference.",
                                           this_library);
    // A clone, because check_custom_srid renumbers the reference that it is called on, and the
    // caller's definition must keep its own id.
    const auto reference = shape.get_spatial_ref()->clone();
    // A well-known id stands for the system's default grid only: with any other, the spatial index
    // would read the shapes at wrong places.
    const auto has_default_grid = [&] {
        const auto& grid = reference->get_precision();
        return sql_of(*database)
            .query("select 1 from st_spatial_reference_systems where srid = ? and falsex = ? and "
                   "falsey = ? and xyunits = ? and falsez = ? and zunits = ? and falsem = ? and "
                   "munits = ?",
                   reference->get_srid(), grid.false_x, grid.false_y, grid.xy_scale, grid.false_z,
                   grid.z_scale, grid.false_m, grid.m_scale)
            .step();
    };
    const std::int32_t srid = reference->get_srid();
    // The order of the tests keeps the query for ids that could be well known. For example, 4326
    // with the default grid passes through, 4326 with another grid is registered as custom, 0 and
    // 300001 are registered without a look at the grid, and 300000 itself is returned as it is.
    if (srid != unknown_srid && (srid <= 0 || srid > unknown_srid || !has_default_grid()))
        reference->check_custom_srid(database);
    return reference->get_srid();
}

// The row in GDB_TableRegistry has to come first: the generator row needs its id, and
// register_layer reads its date.
void register_table(Database& database, const Table_definition& definition, std::int32_t srid) {
    Sqlite_rs::Connection& sql = sql_of(database);
    const std::string table = unquote_name(definition.get_name());
    sql.run("insert into GDB_TableRegistry (table_name, rowid_column, object_flags, "
            "registration_date, minimum_id) values (?, ?, ?, strftime('%s','now'), 1)",
            table, unquote_name(definition.get_field_name(Value_type::object_id)),
            table_flags(definition));
    // last_insert_rowid is the new registration_id here, so no other insert may come between these
    // two statements.
    sql.run("insert into GDB_RowIDGenerators values (?, 1, -1, 1)", sql.last_insert_rowid());
    touch_vyx_table(database, "GDB_TableRegistry");
    // The index flag passed here is what the definition says; create_index sets it again once the
    // index is really there.
    for (const Field_definition& field : definition.get_fields())
        register_column(database, table, field, srid, !definition.get_spatial_index_name().empty());
    touch_vyx_table(database, "GDB_ColumnRegistry");
}

void register_added_column(Database& database, const std::string& table,
                           const Field_definition& field, std::int32_t srid) {
    // A column that was just added has no spatial index yet. If one follows, create_index clears
    // the bit through set_has_spatial_index.
    register_column(database, table, field, srid, false);
}

// The old name is matched in any case and the new one is stored exactly as given, so this also
// serves a rename that changes nothing but case.
void rename_registration(Database& database, const std::string& from, const std::string& to) {
    for (const std::string registry : registry_tables) {
        sql_of(database).run("update " + registry +
                                 " set table_name = ? where table_name = ? collate nocase",
                             to, from);
        touch_vyx_table(database, registry);
    }
}

void remove_registration(Database& database, const std::string& table) {
    for (const std::string registry : registry_tables) {
        sql_of(database).run("delete from " + registry + " where table_name = ? collate nocase",
                             table);
        touch_vyx_table(database, registry);
    }
}

// Both tables must be registered already, and the new one must still be empty: SQLite adds its own
// sqlite_sequence row at the first insert into an autoincrement table, and the row added below
// would then be a second one. If the old table's sequence stood at 50 and its last remaining row
// is 40, the new table goes on with 51.
void copy_registered_state(Database& database, const std::string& from, const std::string& to) {
    Sqlite_rs::Connection& sql = sql_of(database);
    // The new name is compared exactly, as it was just registered under that spelling. For tables
    // without a layer no row matches and nothing changes.
    sql.run("update GDB_Layers as new set minx = old.minx, miny = old.miny, maxx = old.maxx, "
            "maxy = old.maxy, minz = old.minz, maxz = old.maxz, minm = old.minm, maxm = old.maxm "
            "from GDB_Layers as old where old.table_name = ? collate nocase and new.table_name = ?",
            from, to);
    // Never lowers base_id: with 41 in the old table and 1 in the new one it becomes 41, and if
    // the old table has no generator the 1 from ifnull changes nothing.
    sql.run("update GDB_RowIDGenerators set base_id = max(base_id, ifnull((select max(base_id) "
            "from GDB_RowIDGenerators join GDB_TableRegistry using (registration_id) where "
            "table_name = ? collate nocase), 1)) where registration_id = (select registration_id "
            "from GDB_TableRegistry where table_name = ?)",
            from, to);
    // Or the ids of the rows that were deleted last would be given out again.
    sql.run("insert into sqlite_sequence select ?2, seq from sqlite_sequence "
            "where name = ?1 collate nocase",
            from, to);
}

// Clears the bit first and then sets it if there is no index, so the other flags survive and
// repeated calls do no harm: 0x44440091 becomes 0x4440091 when an index is added, and goes back
// when it is dropped.
void set_has_spatial_index(Database& database, const std::string& table, bool has_index) {
    sql_of(database).run(
        "update GDB_Layers set eflags = (eflags & ~?) | ? where table_name = ? collate nocase",
        layer_has_no_spatial_index, has_index ? 0 : layer_has_no_spatial_index, table);
    touch_vyx_table(database, "GDB_Layers");
}

Geometry::Envelope read_layer_extent(Database& database, const std::string& table) {
    // The expression is null for an extent that is still inside out, and null equals no name. Such
    // a layer is therefore not found, and the result is the empty envelope rather than one with
    // huge reversed limits.
    const auto layers = database.get_connection_().find_rows(
        "GDB_Layers", "case when maxx >= minx then table_name end", table);
    auto row = sql_of(database).cached(
        "select minx, miny, maxx, maxy, minz, maxz, minm, maxm from GDB_Layers where rowid = ?");
    if (layers.empty() || !row.bind_all(layers.front()).step())
        return {};
    Geometry::Envelope extent(row[0].real(), row[1].real(), row[2].real(), row[3].real());
    // Z and m are optional, each by itself: the interval is set only if its minimum is stored. The
    // select lists both z limits before both m limits, unlike the order of the table's columns.
    if (!row[4].is_null())
        extent.set_interval(Geometry::Semantics::Z, 0, row[4].real(), row[5].real());
    if (!row[6].is_null())
        extent.set_interval(Geometry::Semantics::M, 0, row[6].real(), row[7].real());
    return extent;
}

// Loads the srid, the latest id and the grid that the database has for a table's shapes. It stops
// without an error at the first thing that is missing, keeping what was loaded until then.
void Spatial_ref::check_srid(const std::shared_ptr<Database>& database, const std::string& table) {
    Sqlite_rs::Connection& sql = sql_of(*database);
    if (!sql.table_exists("GDB_Layers"))
        return;
    const auto layers =
        database->get_connection_().find_rows("GDB_Layers", "table_name", unquote_name(table));
    auto layer = sql.cached("select srid from GDB_Layers where rowid = ?");
    if (layers.empty() || !layer.bind_all(layers.front()).step())
        return;
    stored_.srid = std::int32_t(layer[0].integer());

    auto row = sql.cached("select auth_srid, falsex, falsey, xyunits, falsez, zunits, falsem, "
                          "munits, xycluster_tol, zcluster_tol, mcluster_tol "
                          "from st_aux_spatial_reference_systems where srid = ?");
    if (!row.bind_all(stored_.srid).step())
        return;
    stored_.latest_wkid = std::int32_t(row[0].integer());
    Grid& grid = stored_.grid;
    // Column 0 is auth_srid, so the counter is raised before each use: false_x reads column 1 and
    // m_tolerance column 10. The list of pointers must keep the order of the select. A null leaves
    // the value that the grid had.
    int column = 0;
    for (double* value :
         {&grid.false_x, &grid.false_y, &grid.xy_scale, &grid.false_z, &grid.z_scale, &grid.false_m,
          &grid.m_scale, &grid.xy_tolerance, &grid.z_tolerance, &grid.m_tolerance}) {
        if (!row[++column].is_null())
            *value = row[column].real();
    }
    forget_reference_();
}

// Reuses the row whose system, grid and tolerances all match, and adds one only if there is none,
// so tables with the same reference share a srid. Either way stored_.srid ends up as the row's id.
void Spatial_ref::check_custom_srid(const std::shared_ptr<Database>& database) {
    // Binds the same eleven values for both statements, so each text must name srtext, the seven
    // grid values and the three tolerances in this order, with any further parameters after them.
    const auto statement = [&](std::string_view text, const auto&... more) {
        const Grid& grid = stored_.grid;
        return sql_of(*database).query(text, stored_.coordsys, grid.false_x, grid.false_y,
                                       grid.xy_scale, grid.false_z, grid.z_scale, grid.false_m,
                                       grid.m_scale, grid.xy_tolerance, grid.z_tolerance,
                                       grid.m_tolerance, more...);
    };
    auto known = statement(
        "select srid, auth_srid from st_spatial_reference_systems where srtext = ? collate nocase "
        "and falsex = ? and falsey = ? and xyunits = ? and falsez = ? and zunits = ? and "
        "falsem = ? and munits = ? and xycluster_tol = ? and zcluster_tol = ? and "
        "mcluster_tol = ?");
    if (known.step()) {
        stored_.srid = std::int32_t(known[0].integer());
        stored_.latest_wkid = std::int32_t(known[1].integer());
        return;
    }
    // Worked out before srid is overwritten below. Srid 102100 with latest_wkid 3857 counts as
    // renumbered and gets the authority EPSG; a latest_wkid of 0, or one equal to srid, does not.
    const bool was_renumbered = stored_.latest_wkid != 0 && stored_.latest_wkid != stored_.srid;
    statement(
        "insert into st_aux_spatial_reference_systems (srtext, falsex, falsey, xyunits, "
        "falsez, zunits, falsem, munits, xycluster_tol, zcluster_tol, mcluster_tol, "
        "auth_name, auth_srid, object_flags) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 1)",
        std::string_view(was_renumbered ? "EPSG" : "VORL"), stored_.latest_wkid)
        .run();
    // The new row's id is the srid, so it must be read before anything else is inserted.
    stored_.srid = std::int32_t(sql_of(*database).last_insert_rowid());
}

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Runs the catalog against real SQLite files in a temporary folder and compares what the system
 * tables then hold, mostly as text that a query is flattened into. The first group of tests shares
 * a fixture with a fresh geodatabase and takes one sample table through creation, rewriting,
 * change tracking, dropping and replicas. The second group writes a GeoPackage with plain SQL,
 * opens it through Database and checks how its tables, views, references, domains and shapes are
 * described and edited. Many expected ids and counts follow from the rows that a new geodatabase
 * already has, so a change to those rows shifts numbers throughout.
 */
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geodatabase/definitions/sync_replica_definition.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/sqlite_rs/handles/work_limit.h"
#include "testing/gdb/geopackage.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <numbers>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using testing::ElementsAre;
using testing::Pair;
using enum Value_type;
using Index_type = Index_definition::Index_type;
using Geometry::Spatial_reference;

// The rows of a query, as "a|b;c|d".
std::string rows_of(Database& database, const std::string& sql) {
    // A null is written as the word null, so an empty place between two bars in an expected text
    // means empty text and not a missing value.
    std::string text;
    for (auto rows = sql_of(database).query(sql); rows.step();) {
        text += text.empty() ? "" : ";";
        for (int i = 0; i < rows.column_count(); ++i)
            text.append(i ? "|" : "").append(rows[i].is_null() ? "null" : rows[i].text());
    }
    return text;
}

// The sample table of the geodatabase tests. The unique index on Name lets a test provoke a
// constraint failure, and the spatial index is what the envelope queries can use. A second table
// built from here clashes with the first over the name of the index on Name, so a test that needs
// several has to drop that field.
Table_definition wells(
    std::shared_ptr<Spatial_ref> reference = Spatial_ref::create(Spatial_reference::Code(25833))) {
    Table_definition table;
    table.set_name("Wells");
    table.add_field({"OBJECTID", object_id});
    table.add_field({"Name", string, 50});
    table.add_field({"Depth", float64});
    table.add_field({"Shape", Geometry::Geometry::GEOMETRY_POINT, std::move(reference)});
    table.add_index({"", Index_type::unique, "Name"});
    table.add_index({"", Index_type::spatial, "Shape"});
    return table;
}

// Places the well at y = 5, the middle of the band that ids_near searches, so x alone tells wells
// apart. Returns the id of the new row.
std::int64_t add_well(Table& table, const char* name, double x) {
    return table.insert({{"Name", name}, {"Shape", std::make_shared<Geometry::Point>(x, 5)}});
}

// Searches a window of one unit to each side of x and of y = 5. For x = 20 that is 19 to 21 by 4
// to 6, so wells ten units apart are not found together.
std::vector<std::int64_t> ids_near(Table& table, double x) {
    Query_filter filter;
    filter.set_search_envelope(std::make_shared<Geometry::Envelope>(x - 1, 4, x + 1, 6));
    std::vector<std::int64_t> ids;
    for (Cursor rows = table.query(filter); rows.next();)
        ids.push_back(rows.get_id());
    return ids;
}

// Gives each test a geodatabase of its own. The members depend on each other in the order of their
// declaration: the path needs the folder, the database needs the path and the catalog comes from
// the database. Destruction runs the other way, so the fixture lets go of the database before the
// folder goes.
class Catalog : public testing::Test {
protected:
    std::string rows(const std::string& sql) { return rows_of(*database, sql); }
    // The whole schema as one text, for comparing before and after a change. Sorting by name makes
    // it independent of the order in which things were created.
    std::string schema() { return rows("select name, sql from sqlite_master order by name"); }

    Testing::Temporary_folder folder;
    const std::string path = folder.file("a.geodatabase");
    std::shared_ptr<Database> database =
        Database::create_database(path, Create_option::fail_existing);
    // Taken once from the database above. A test that closes that database and opens the file
    // again has to ask the new object for its catalog.
    Catalog_dataset_base* catalog = database->get_catalog_dataset_();
};

// Pins the content of an untouched geodatabase, from which the ids and counts expected in the
// other tests follow.
TEST_F(Catalog, a_new_geodatabase_has_the_rows_of_the_format) {
    // The three items that are there from the start are a root whose path is a single backslash,
    // the workspace and a default one. The next item therefore gets ObjectID 4.
    EXPECT_EQ(rows("select ObjectID, Name, PhysicalName, Path, Properties from GDB_Items"),
              "1|||\\|1;2|Workspace|WORKSPACE||0;3|DEFAULT|DEFAULT||1");
    // The last number is the next id to be given out. GDB_Items holds three rows and so stands at
    // 4, while GDB_ItemRelationships is empty and stands at 1.
    EXPECT_EQ(rows("select table_name, object_flags, base_id from GDB_TableRegistry "
                   "join GDB_RowIDGenerators using (registration_id) order by registration_id"),
              "GDB_ItemTypes|3|35;GDB_ItemRelationshipTypes|3|19;GDB_Items|4210695|4;"
              "GDB_ItemRelationships|4194307|1");
    EXPECT_EQ(rows("select last_modified_count from GDB_tables_last_modified"), "1;1;3;1");
    // The types form a tree: each parent that is named has to exist, and the root Item is the one
    // exception.
    EXPECT_EQ(rows("select Name from GDB_ItemTypes where ParentTypeID not in "
                   "(select UUID from GDB_ItemTypes)"),
              "Item");
    // The joins drop a relationship type if either of its ends is an unknown item type. The 18
    // that are left match the next id of 19 expected above, so none has a dangling end.
    EXPECT_EQ(rows("select count(*) from GDB_ItemRelationshipTypes r, GDB_ItemTypes a, "
                   "GDB_ItemTypes b where OrigItemTypeID = a.UUID and DestItemTypeID = b.UUID"),
              "18");
    // GDB_Items has a geometry column too and takes the first layer. That is why other tests look
    // at layer_id > 1 or expect one layer to remain after a drop.
    EXPECT_EQ(rows("select table_name, srid, eflags from GDB_Layers"), "GDB_Items|4326|71565457");
    // Without a type the list names the root folder but neither the workspace nor the default
    // item.
    EXPECT_THAT(catalog->list(), ElementsAre(Catalog_item_reference{Item_type::folder, ""}));
}

TEST_F(Catalog, a_table_is_registered_and_described_as_it_was_created) {
    Table_definition table = wells();
    database->create(table);
    // The new item follows the three initial ones. Its stored definition has to carry the same id,
    // 4, that its row has.
    EXPECT_EQ(
        rows("select Name, PhysicalName, Path, DatasetSubtype1, DatasetSubtype2, DatasetInfo1, "
             "DatasetInfo2, Definition like '%<DSID>4</DSID>%' from GDB_Items where ObjectID = 4"),
        "main.Wells|MAIN.WELLS|\\Wells|1|1|Shape|null|1");
    // The rows come in the order of the fields in wells(), and the 50 is the length given there
    // for Name.
    EXPECT_EQ(rows("select column_name, vyx_type, column_size, decimal_digits, object_flags, "
                   "object_id from GDB_ColumnRegistry where table_name = 'Wells' order by rowid"),
              "OBJECTID|2|0|null|3|null;Name|5|50|null|4|null;Depth|4|0|0|4|null;"
              "Shape|8|null|null|32772|2");
    EXPECT_EQ(rows("select srid from GDB_Layers where table_name = 'Wells'"), "25833");
    // The name is looked up without regard to case, and the description has to equal the whole
    // definition, not just its fields.
    EXPECT_TRUE(database->describe<Table>("wells") == table);

    // Takes the "main." prefix off the stored name, since an item may also be recorded without it
    // and still has to be found.
    database->execute_sql_("update GDB_Items set Name = 'Wells' where ObjectID = 4");
    EXPECT_EQ(catalog->get_item_definition({Item_type::table, "WELLS"}).object_id, 4);
    EXPECT_THROW(catalog->get_item_definition({Item_type::table, "Pits"}),
                 Item_not_found_exception);
    // A table that exists in SQLite but was never registered is an item without a definition,
    // unlike a name that matches nothing, which throws.
    database->execute_sql_("create table Pits (id integer primary key)");
    EXPECT_FALSE(catalog->get_item_definition({Item_type::table, "Pits"}).has_definition());
}

// Checks that a reference unlike its well-known namesake gets a srid of its own, that an equal one
// reuses it, and that coordinates survive the grid.
TEST_F(Catalog, custom_references_are_registered_once_and_keep_their_grid) {
    auto grid = Spatial_reference::create(25833)->get_precision_descriptor();
    // The grid differs from the usual one of 25833, so the reference can't be stored under that
    // code. It still has to hold hundredths, as 700.25 must come back within 1e-4 below.
    grid.set_grid_params(-1000, -1000, 100);
    const auto coarse = Spatial_ref::init();
    coarse->initialize(
        Spatial_reference::create_with_new_precision(Spatial_reference::create(25833), grid));

    int number = 0;
    // The first two passes use the same reference and must share 300001. The third brings another
    // one, which takes the next number, 300002.
    for (const auto& reference : {coarse, coarse, Spatial_ref::create("undefined")}) {
        Table_definition definition = wells(reference);
        definition.set_name("Wells" + std::to_string(++number));
        // Removes the unique index along with its field. Its name would otherwise be taken when
        // the second table is created.
        definition.delete_field("Name");
        const auto table = database->create(definition);
        table->insert({{"Shape", std::make_shared<Geometry::Point>(700.25, 5)}});
        EXPECT_THAT(ids_near(*table, 700), ElementsAre(1));
        Cursor row = table->query();
        ASSERT_TRUE(row.next());
        EXPECT_TRUE(row["Shape"].get_geometry()->equals(Geometry::Point(700.25, 5), 1e-4));
    }
    EXPECT_EQ(rows("select srid from GDB_Layers where layer_id > 1"), "300001;300001;300002");
    // Registering gives the number to the database and leaves the caller's reference as it was.
    EXPECT_EQ(coarse->get_srid(), 25833);
}

// Each attempt fails at a different point, and the schema and the registry must afterwards be as
// they were. The two rows are there so that the rewrite has something to copy.
TEST_F(Catalog, a_failed_schema_change_leaves_nothing_behind) {
    Table_definition definition = wells();
    const auto table = database->create(definition);
    add_well(*table, "a", 1);
    add_well(*table, "b", 2);
    const std::string before = schema();

    Table_definition other = wells(); // its index name is taken
    other.set_name("Pits");
    // The failure comes at the index, after the table itself has been created, so what was already
    // done has to be rolled back as well.
    EXPECT_THROW(create_table_basic(database, other), Common::Sqlite_exception);
    // A system table counts as an existing item, and the comparison ignores case.
    EXPECT_THROW(rename_table_basic(database, "Wells", "gdb_layers"),
                 Item_already_exists_exception);
    // The name is far shorter than 128 characters. The same exception stands for each kind of
    // invalid name.
    EXPECT_THROW(rename_table_basic(database, "Wells", "a_____b"),
                 Name_longer_than_128_characters_exception);
    auto fields = definition.get_fields();
    // No column has this original name and the field is not among the uncopied ones, so copying
    // the rows must fail rather than fill it with nulls.
    fields.emplace_back("Missing", string);
    EXPECT_THROW(alter_table_rewrite(database, "Wells", fields, {}, {}, false),
                 Common::Sqlite_exception);
    EXPECT_EQ(schema(), before);
    // The four system tables that register themselves, and Wells. A row left by the failed Pits
    // would make it six.
    EXPECT_EQ(rows("select count(*) from GDB_TableRegistry"), "5");
}

// Renames a field, deletes another and changes the case of the table's name in a single update,
// then checks what a rebuilt table could easily lose.
TEST_F(Catalog, a_rewrite_keeps_rows_extent_index_and_the_next_id) {
    Table_definition definition = wells();
    {
        const auto table = database->create(definition);
        add_well(*table, "a", 10);
        add_well(*table, "b", 20);
        // The well takes id 3 and x = 30 and is deleted at once. After the rewrite the extent must
        // end at 20, and the next id must be 4, not the highest one left plus one.
        table->delete_rows({add_well(*table, "c", 30)});
    }
    // The quotes span the whole name, so SQLite makes an ordinary view with a dot in its name and
    // not a temporary one.
    database->execute_sql_("create view \"temp.Wells_point\" as select * from Wells");
    // A view of the user's own, which must still work after the table beneath it has been
    // replaced.
    database->execute_sql_("create view Named as select OBJECTID from Wells");

    // Described anew so that the changes start from what is stored. The renamed field keeps its
    // original name, by which the rewrite finds the column to copy from.
    definition = database->describe<Table>("Wells");
    Field_definition name = definition.get_field("Name");
    // Has a space and double quotes, so the name breaks each statement that doesn't quote it and
    // double its quotes.
    name.set_name("Title \"1\"");
    definition.alter_field(name);
    definition.delete_field("Depth");
    definition.set_name("WELLS");
    database->update(definition);

    EXPECT_EQ(rows("select OBJECTID, \"Title \"\"1\"\"\" from Wells"), "1|a;2|b");
    EXPECT_EQ(rows("select * from Named"), "1;2");
    EXPECT_EQ(rows("select table_name, minx, maxx from GDB_Layers where layer_id > 1"),
              "WELLS|10.0|20.0");
    // The table is called WELLS by now, and the old spelling still opens it.
    const auto table = database->open<Table>("Wells");
    EXPECT_TRUE(table->describe() == definition);
    EXPECT_THAT(ids_near(*table, 20), ElementsAre(2));
    // An empty row is enough to show the next id. It can be stored because Name may be null in
    // spite of its unique index.
    EXPECT_EQ(table->insert({}), 4);
}

// The same open table is used across all rewrites, so it must not hold on to the structure it was
// opened with.
TEST_F(Catalog, change_tracking_can_begin_end_and_begin_again) {
    Table_definition definition = wells();
    const auto table = database->create(definition);
    add_well(*table, "a", 10);
    add_well(*table, "b", 20);
    // Tracking is on in rounds 0 and 2 and off in 1 and 3, so each transition runs on a table that
    // has been through the opposite one.
    for (int round = 0; round < 4; ++round) {
        definition = database->describe<Table>("Wells");
        definition.set_change_tracked(round % 2 == 0);
        database->update(definition);
        // Counts physical rows, so an older version carried over from a tracked round would show
        // up as a third.
        EXPECT_EQ(rows("select count(*) from Wells"), "2");
        table->update(2, {{"Depth", double(round)}});
        // The unique index must refuse a second "a" whether or not the table is tracked. Older
        // versions must not count as duplicates, or the update before this would fail.
        EXPECT_THROW(table->update(2, {{"Name", "a"}}), Common::Sqlite_exception);
        EXPECT_THAT(ids_near(*table, 20), ElementsAre(2));
    }
    // Well 1 was never changed, and well 2 has the depth of round 3, the last one.
    EXPECT_EQ(rows("select OBJECTID, Name, Depth from Wells"), "1|a|null;2|b|3.0");
}

// Drops the table once with change tracking and a spatial index and once with neither, since both
// add objects that have to go as well.
TEST_F(Catalog, dropping_a_table_undoes_its_creation) {
    const std::string before = schema();
    for (const bool indexed : {true, false}) {
        Table_definition definition = wells();
        definition.set_change_tracked(indexed);
        if (!indexed)
            definition.delete_index(definition.get_spatial_index_name());
        database->create(definition);
        database->delete_item<Table>("wells");
        EXPECT_EQ(schema(), before);
        // What is left belongs to the new geodatabase: the geometry column and the layer of
        // GDB_Items, and the three initial items.
        EXPECT_EQ(rows("select count(*) from st_geometry_columns union all select count(*) from "
                       "GDB_Layers union all select count(*) from GDB_Items"),
                  "1;1;3");
    }
}

// The replica that get_replica() returns must match the file after a rollback and after a write
// through another connection, so a remembered one can't be relied on without a check.
TEST_F(Catalog, the_replica_follows_rollbacks_and_other_connections) {
    Table_definition table = wells();
    database->create(table);
    auto replica =
        Sync_replica_definition::create_local_replica_info("", Sync_model::per_replica, {});
    // An update doesn't create the replica. The item has to be there first.
    EXPECT_THROW(catalog->update_replica_definition(replica), Replica_does_not_exist_exception);
    catalog->create_item({Item_type::sync_replica, replica.get_name()}, replica);

    replica.add_sync_dataset(
        Sync_dataset_definition::create_local_replica_dataset(table, Item_type::table));
    {
        // Nothing commits this transaction, so the end of the block rolls it back. The checks
        // inside see the change and the one after the block must not.
        const auto transaction = database->start_transaction();
        catalog->update_replica_definition(replica);
        EXPECT_EQ(catalog->get_replica()->sync_datasets.size(), 1u);
        EXPECT_TRUE(catalog->relationship_exists(Relationship_type::dataset_of_sync_dataset,
                                                 {Item_type::sync_dataset, "Wells"},
                                                 {Item_type::table, "Wells"}));
    }
    EXPECT_TRUE(catalog->get_replica()->sync_datasets.empty());

    Database::shutdown();
    // Opens the file a second time and writes the dataset through that connection, while the
    // fixture's own stays in use. The next line reads through the old one and must notice.
    Database::open_database(path)->get_catalog_dataset_()->update_replica_definition(replica);
    EXPECT_EQ(catalog->get_replica()->sync_datasets.size(), 1u);

    replica.remove_sync_dataset("Wells");
    // The update also takes away what the definition no longer has, here the item of the dataset
    // that was stored a moment ago.
    catalog->update_replica_definition(replica);
    EXPECT_TRUE(catalog->list(Item_type::sync_dataset).empty());
}

TEST_F(Catalog, opening_upgrades_an_old_release_and_needs_the_workspace) {
    // Pretends that the file comes from an older release. Opening it must raise the number and
    // write it back.
    database->execute_sql_("update GDB_Version set release = 103001");
    Database::close(database);
    database = Database::open_database(path);
    EXPECT_EQ(rows("select release from GDB_Version"), "103003");

    // Without the workspace item the file is refused on opening, instead of failing at some later
    // use.
    database->execute_sql_("delete from GDB_Items where Name = 'Workspace'");
    Database::close(database);
    EXPECT_THROW(Database::open_database(path), Item_not_found_exception);
}

// The names in the metadata differ in case from those in the tables, and the srid differs from the
// EPSG code, so neither may be taken for the other.
TEST(Geopackage_catalog, describes_tables_whatever_their_case_and_reference) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_spatial_ref_sys values (7, 'epsg', 25833, '?'), (-1, 'NONE', -1, 'undefined');
        insert into gpkg_contents values ('roads', 'features', 1, 2, 3, 4, null),
            ('plan', 'features', null, null, null, null, null),
            ('photo', 'tiles', 0, 0, 1, 1, null),
            ('notes', 'attributes', null, null, null, null, null);
        insert into gpkg_geometry_columns values ('roads', 'GEOM', 'MultiLineString', 7, 2, 0),
            ('plan', 'geom', 'GEOMETRY', -1, 0, 0);
        create table roads (fid integer primary key, geom MULTILINESTRING);
        create table plan (fid integer primary key, geom GEOMETRY))");
    const auto database = Database::open_database(path);
    // Features and attributes both count as tables, in the order of gpkg_contents, while tiles are
    // listed as a type of their own.
    EXPECT_THAT(database->list(Item_type::table), ElementsAre("roads", "plan", "notes"));
    EXPECT_THAT(database->list(Item_type::tile_set), ElementsAre("photo"));

    Table_definition roads = database->describe<Table>("ROADS");
    const Field_definition shape = roads.get_field("geom");
    EXPECT_EQ(shape.get_shape_type(), Geometry::Geometry::GEOMETRY_POLYLINE);
    EXPECT_EQ(shape.get_geometry_storage(), Geometry_storage::geopackage);
    // Row 7 of the reference table names EPSG 25833. The field reports that code, while its
    // reference keeps 7, the number that the file itself uses.
    EXPECT_EQ(shape.get_spatial_reference_code(), 25833);
    EXPECT_EQ(shape.get_spatial_ref()->get_srid(), 7);
    // In gpkg_geometry_columns 2 makes a height optional and 0 forbids a measure. An optional
    // height counts as having one.
    EXPECT_TRUE(shape.get_has_z() && !shape.get_has_m());
    EXPECT_EQ(roads.get_extent().get_box().ymax, 4);

    const Table_definition plan = database->describe<Table>("plan");
    EXPECT_EQ(plan.get_field("geom").get_spatial_reference()->get_coordinate_system_type(),
              Spatial_reference::local);
    // The bounds of plan are null, which has to read as an empty extent and not as a box at zero.
    EXPECT_TRUE(plan.get_extent().is_empty());

    roads.add_field({"Name", string});
    // Changing or dropping tables is supported for geodatabases. A GeoPackage refuses it with an
    // exception.
    EXPECT_THROW(database->update(roads), Common::Not_implemented_exception);
    EXPECT_THROW(database->delete_item<Table>("roads"), Common::Not_implemented_exception);
}

// As other programs write them: a view of the features with what belongs to them, and a column in
// which only some shapes have a height.
TEST(Geopackage_catalog, knows_the_rows_of_views_and_takes_shapes_with_or_without_height) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('wells', 'features'),
            ('owned_wells', 'features'), ('shares', 'features');
        insert into gpkg_geometry_columns values ('wells', 'geom', 'POINT', 4326, 2, 0),
            ('owned_wells', 'geom', 'POINT', 4326, 2, 0), ('shares', 'geom', 'POINT', 4326, 2, 0);
        create table wells (name TEXT, fid INTEGER PRIMARY KEY, geom POINT, owner INTEGER);
        create table owners (id INTEGER PRIMARY KEY, who TEXT);
        insert into owners values (3, 'Ada');
        create view Owned_Wells as
            select wells.fid as id, geom, who from wells join owners on owner = owners.id;
        create view shares as
            select fid, geom, share from wells join (select 1 as share union select 2))");
    const auto database = Database::open_database(path);
    const auto wells = database->open<Table>("wells");
    // Takes a point with or without a height. The owner 3 is the one row in owners, so that wells
    // added here appear in the joined view.
    const auto add = [&](const Geometry::Point& place) {
        return wells->insert(
            {{"owner", std::int64_t(3)}, {"geom", std::make_shared<Geometry::Point>(place)}});
    };
    add({1, 5});
    const std::int64_t high = add({9, 5, 200});
    // A point and a line in one collection, which is no shape here.
    database->execute_sql_("insert into wells (geom) values (x'47500001E6100000"
                           "010700000002000000"
                           "010100000000000000000000000000000000000000"
                           "010200000000000000')");
    // The window reaches from 0 to 2. The collection must neither match nor make the query fail.
    EXPECT_THAT(ids_near(*wells, 1), ElementsAre(1));

    const auto view = database->open<Table>("owned_wells");
    EXPECT_THAT(ids_near(*view, 9), ElementsAre(high));
    // Asks for one column that is not the id, yet the row still has to know its id. In this view
    // that is the column id, not fid as in the table beneath.
    Cursor row = view->query({"who", "id = " + std::to_string(high)});
    ASSERT_TRUE(row.next());
    EXPECT_EQ(row.get_id(), high);

    // Its ids would each stand for two rows.
    EXPECT_EQ(database->describe<Table>("shares").get_field_name(Value_type::object_id), "");
}

// Columns of a curve type keep true arcs. In the plain types the arcs are replaced by straight
// pieces, so length and area have to agree within a tolerance.
TEST(Geopackage_catalog, keeps_arcs_in_columns_that_admit_them) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // The type serves as the table's name as well, which gives one table for each case. The number
    // is the count of curves expected back after storing.
    const struct {
        const char* type;
        bool is_area;
        int arcs;
    } cases[] = {{"CURVEPOLYGON", true, 2},    {"MULTISURFACE", true, 2},
                 {"COMPOUNDCURVE", false, 2},  {"MULTICURVE", false, 2},
                 {"CURVE", false, 2},          {"MULTIPOLYGON", true, 0},
                 {"MULTILINESTRING", false, 0}};
    std::string sql = "insert into gpkg_spatial_ref_sys values (7, 'epsg', 25833, '?');";
    for (const auto& [type, is_area, arcs] : cases) {
        const std::string name(type);
        sql += "insert into gpkg_contents (table_name, data_type) values ('" + name +
               "', 'features'); insert into gpkg_geometry_columns values ('" + name +
               "', 'geom', '" + name + "', 7, 2, 0); create table " + name +
               " (fid integer primary key, geom " + name + ");";
    }
    Testing::write_geopackage(path, sql);
    const auto database = Database::open_database(path);

    // A half disc whose border has two arcs, one line between them, and one below them.
    for (const auto& [type, is_area, arcs] : cases) {
        SCOPED_TRACE(type);
        std::shared_ptr<Geometry::Multi_path> shape;
        if (is_area)
            shape = std::make_shared<Geometry::Polygon>();
        else
            shape = std::make_shared<Geometry::Polyline>();
        shape->add_path(std::vector<Geometry::Point_2D>{{0, 0}, {10, 10}, {20, 10}, {30, 0}});
        // Closing adds the line from (30, 0) back to (0, 0), which is 30 long.
        if (is_area)
            shape->close_all_paths();
        // The heights 0 to 3 tell the four corners apart, so the last one can be recognised after
        // storing.
        for (std::int64_t i = 0; i < 4; ++i)
            shape->set_attribute(Geometry::Semantics::Z, i, 0, double(i));
        // About 7.07, the offset along each axis of the middle of a quarter circle with radius 10.
        const double r = 10 * std::numbers::sqrt2 / 2;
        // Rises from (0, 0) to (10, 10) by way of (2.93, 7.07), a quarter circle around (10, 0).
        shape->get_impl_()->replace_segment(0,
                                            Geometry::Elliptic_arc({0, 0}, {10, 10}, {10 - r, r}));
        // The mirror image around (20, 0). One segment replaces one segment, so the index 2 is
        // still that of the last side.
        shape->get_impl_()->replace_segment(2,
                                            Geometry::Elliptic_arc({20, 10}, {30, 0}, {20 + r, r}));

        const auto table = database->open<Table>(type);
        table->insert({{"geom", shape}});
        Cursor row = table->query({"geom", ""});
        ASSERT_TRUE(row.next());
        const auto stored = std::dynamic_pointer_cast<Geometry::Multi_path>(row[0].get_geometry());
        EXPECT_EQ(stored->get_impl_()->get_curve_count(), arcs);
        // Two quarter circles of radius 10 make 10 pi, and the top line adds 10. The closing line
        // of an area adds 30 more, giving about 71.42 against 41.42 for a line.
        EXPECT_NEAR(stored->calculate_length_2D(), 10 * std::numbers::pi + (is_area ? 40 : 10),
                    0.01);
        // Two quarter discs make 50 pi and the square between them 100, together about 257.08. A
        // line has no area.
        EXPECT_NEAR(stored->calculate_area_2D(), is_area ? 50 * std::numbers::pi + 100 : 0, 0.1);
        // Holds for the shapes turned into straight pieces too: however many points they have, the
        // last is still the corner with height 3.
        EXPECT_EQ(
            stored->get_attribute_as_dbl(Geometry::Semantics::Z, stored->get_point_count() - 1, 0),
            3);
    }

    const auto arc = std::make_shared<Geometry::Polyline>();
    // A half circle of radius 5 whose ends both lie at y = 0. Its highest point is on the arc, so
    // a box made from the end points would give 0 instead of 5.
    arc->add_segment(Geometry::Elliptic_arc({0, 0}, {10, 0}, {5, 5}), true);
    const std::int64_t id = database->open<Table>("CURVE")->insert({{"geom", arc}});
    EXPECT_EQ(
        rows_of(*database, "select ST_MaxY(geom) from CURVE where fid = " + std::to_string(id)),
        "5.0");
}

// The extent in gpkg_contents must shrink when the outermost row goes and become null with the
// last one.
TEST(Geopackage_catalog, states_the_extent_of_the_rows_that_are_left) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('wells', 'features');
        insert into gpkg_geometry_columns values ('wells', 'geom', 'POINT', 4326, 0, 0);
        create table wells (fid INTEGER PRIMARY KEY, geom POINT))");
    const auto database = Database::open_database(path);
    const auto wells = database->open<Table>("wells");
    const auto add = [&](double x) {
        return wells->insert({{"geom", std::make_shared<Geometry::Point>(x, 5)}});
    };
    // Reads the extent straight from the file. The -1 stands for a null and can't be confused with
    // a place, as the wells lie at 1 and 90.
    const auto stated = [&] {
        Cursor row = database->query("select max_x from gpkg_contents");
        return row.next() && !row[0].is_null() ? row[0].as<double>() : -1;
    };
    const std::int64_t near = add(1), far = add(90);
    EXPECT_EQ(stated(), 90);
    wells->delete_rows({far});
    EXPECT_EQ(stated(), 1);
    wells->delete_rows({near});
    EXPECT_EQ(stated(), -1);
}

// District is an integer within the primary key, but 7 stands for two rows. If it were taken for
// the row id, deleting 7 would remove both, so the table must not be editable.
TEST(Geopackage_catalog, takes_no_part_of_a_key_for_the_id_of_a_row) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('parcels', 'attributes');
        create table parcels (district INTEGER, number INTEGER, owner TEXT,
            primary key (district, number));
        insert into parcels values (7, 1, 'Ada'), (7, 2, 'Bo'))");
    const auto database = Database::open_database(path);
    const auto parcels = database->open<Table>("parcels");
    EXPECT_FALSE(parcels->describe().get_is_editable());
    EXPECT_ANY_THROW(parcels->delete_rows({7}));
    EXPECT_EQ(rows_of(*database, "select owner from parcels"), "Ada;Bo");
}

// The view's total has no declared type, so finding the type takes a computed value. If that work
// is interrupted, the error must be reported and no half-finished description kept.
TEST(Geopackage_catalog, describes_a_view_wholly_or_not_at_all_when_nobody_waits_any_more) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('sums', 'attributes');
        create view sums as select 1 as id, (with recursive n(i) as
            (select 1 union all select i + 1 from n where i < 100000) select sum(i) from n) as total)");
    const auto database = Database::open_database(path);
    {
        std::stop_source stop;
        // Requested before the limit exists, so the work is cut short without depending on timing.
        stop.request_stop();
        // Works through its lifetime: it is in force until the block ends, and the same database
        // can do the work afterwards.
        const Sqlite_rs::Work_limit limit(stop.get_token());
        EXPECT_THROW(database->open<Table>("sums"), Common::Sqlite_interrupt_exception);
    }
    // The sum of 1 to 100000 is 5000050000, which doesn't fit into 32 bits.
    EXPECT_EQ(database->open<Table>("sums")->describe().get_field("total").get_type(), int64);
}

// In SQLite raise(ignore) drops an edit without an error. Such an edit must be reported as one
// that affected no rows.
TEST(Geopackage_catalog, reports_edits_that_a_trigger_drops) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('notes', 'attributes'),
            ('seen', 'attributes'), ('open', 'attributes');
        create table notes (id INTEGER PRIMARY KEY, note TEXT);
        create table tried (what TEXT);
        create trigger no_add before insert on notes when new.note = 'no' begin
            insert into tried values ('add'); select raise(ignore); end;
        create trigger no_change before update on notes when new.note = 'no' begin
            select raise(ignore); end;
        create trigger no_delete before delete on notes when old.note = 'kept' begin
            select raise(ignore); end;
        create view seen as select id, note from notes;
        create view open as select id, note from notes;
        create trigger open_add instead of insert on open begin
            insert into notes values (new.id, new.note); end;
        create trigger open_change instead of update on open begin
            update notes set note = new.note where id = old.id; end)");
    const auto database = Database::open_database(path);
    const auto notes = database->open<Table>("notes"), open = database->open<Table>("open");
    const std::int64_t id = notes->insert({{"note", "kept"}});
    // The trigger writes to another table before it drops the row. A count that included the
    // writes of triggers would take the insert for done.
    EXPECT_THROW(notes->insert({{"note", "no"}}), No_rows_affected_exception);
    EXPECT_THROW(notes->update(id, {{"note", "no"}}), No_rows_affected_exception);
    EXPECT_THROW(notes->delete_rows({id}), No_rows_affected_exception);
    // There is no row 8. Updating a row that doesn't exist is no error, unlike an edit that a
    // trigger drops.
    notes->update(id + 7, {{"note", "nobody's"}});

    // A view can be edited if it has instead-of triggers. This one has none.
    EXPECT_FALSE(database->describe<Table>("seen").get_is_editable());
    EXPECT_TRUE(open->describe().get_is_editable());
    // The trigger passes new.id on to the table, so the id returned here must be the one under
    // which the row is really stored. The update that follows depends on it.
    const std::int64_t added = open->insert({{"note", "b"}});
    open->update(added, {{"note", "c"}});
    // The view's trigger does run, but the update inside it is dropped by the trigger of notes.
    // That has to come through as well.
    EXPECT_THROW(open->update(id, {{"note", "no"}}), No_rows_affected_exception);
    EXPECT_EQ(rows_of(*database, "select id, note from notes"), "1|kept;2|c");
}

// As other programs write WGS 84 with ellipsoidal heights, and with those above a geoid.
TEST(Geopackage_catalog, reads_references_with_heights_from_their_newer_text) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // The delimiter is needed because the text contains a closing parenthesis followed by a quote,
    // as after (Lat), which would end a plain raw string.
    Testing::write_geopackage(path, R"sql(
        alter table gpkg_spatial_ref_sys add column definition_12_063 text;
        insert into gpkg_spatial_ref_sys values
            (4979, 'EPSG', 4979, 'undefined', 'GEODCRS["WGS 84",DATUM["World Geodetic System 1984",
                ELLIPSOID["WGS 84",6378137,298.257223563,LENGTHUNIT["metre",1]]],
                PRIMEM["Greenwich",0,ANGLEUNIT["degree",0.0174532925199433]],CS[ellipsoidal,3],
                AXIS["geodetic latitude (Lat)",north,ORDER[1],ANGLEUNIT["degree",0.0174532925199433]],
                AXIS["geodetic longitude (Lon)",east,ORDER[2],ANGLEUNIT["degree",0.0174532925199433]],
                AXIS["ellipsoidal height (h)",up,ORDER[3],LENGTHUNIT["metre",1]],ID["EPSG",4979]]'),
            (9707, 'EPSG', 9707, 'undefined', 'COMPOUNDCRS["WGS 84 + EGM96 height",GEODCRS["WGS 84",
                DATUM["World Geodetic System 1984",
                ELLIPSOID["WGS 84",6378137,298.257223563,LENGTHUNIT["metre",1]]],
                PRIMEM["Greenwich",0,ANGLEUNIT["degree",0.0174532925199433]],CS[ellipsoidal,2],
                AXIS["geodetic latitude (Lat)",north,ORDER[1],ANGLEUNIT["degree",0.0174532925199433]],
                AXIS["geodetic longitude (Lon)",east,ORDER[2],ANGLEUNIT["degree",0.0174532925199433]]],
                VERTCRS["EGM96 height",VDATUM["EGM96 geoid"],CS[vertical,1],
                AXIS["gravity-related height (H)",up,LENGTHUNIT["metre",1]]],ID["EPSG",9707]]');
        insert into gpkg_contents (table_name, data_type) values ('a', 'features'), ('b', 'features');
        insert into gpkg_geometry_columns values ('a', 'geom', 'POINT', 4979, 1, 0),
            ('b', 'geom', 'POINT', 9707, 1, 0);
        create table a (fid integer primary key, geom POINT);
        create table b (fid integer primary key, geom POINT))sql");
    const auto database = Database::open_database(path);
    // Table a has a geographic reference with three axes and b a compound one. Both must agree
    // with 4326 once heights are left aside, although their older definition says just
    // "undefined".
    for (const char* table : {"a", "b"}) {
        const Table_definition found = database->describe<Table>(table);
        const auto reference = found.get_field("geom").get_spatial_reference();
        EXPECT_TRUE(reference->equal_horizontal(*Geometry::Spatial_reference::create(4326)))
            << table;
    }
}

// EPSG has none for Qatar's old grid. The place was computed by PROJ.
TEST(Geopackage_catalog, takes_a_datum_shift_from_the_text_where_none_is_known) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // The seven TOWGS84 numbers in this text are the one source for the shift between the two
    // datums.
    Testing::write_geopackage(path, R"sql(
        insert into gpkg_spatial_ref_sys values (2099, 'EPSG', 2099,
            'PROJCS["Qatar 1948 / Qatar Grid",GEOGCS["Qatar 1948",DATUM["Qatar_1948",
                SPHEROID["Helmert 1906",6378200,298.3],TOWGS84[-130,-280,20,0,0,0,0]],
                PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],
                PROJECTION["Cassini_Soldner"],PARAMETER["latitude_of_origin",25.3823611111111],
                PARAMETER["central_meridian",50.7613888888889],PARAMETER["false_easting",100000],
                PARAMETER["false_northing",100000],UNIT["metre",1],AUTHORITY["EPSG","2099"]]');
        insert into gpkg_contents (table_name, data_type) values ('a', 'features');
        insert into gpkg_geometry_columns values ('a', 'geom', 'POINT', 2099, 0, 0);
        create table a (fid integer primary key, geom POINT))sql");
    const auto reference = Database::open_database(path)
                               ->describe<Table>("a")
                               .get_field("geom")
                               .get_spatial_reference();
    // The reference is still known by its code even though a part of it came from the text.
    EXPECT_EQ(reference->get_ID(), 2099);
    const auto way = Geometry::Projection_transformation::create(
        reference, Geometry::Spatial_reference::create(4326));
    Geometry::Point_2D place{144244.685, 90800.251};
    // Transforms in place: the same point is input and output, from metres on the grid to
    // longitude and latitude in degrees.
    Geometry::Operator_project::local()->transform(way, &place, 1, &place);
    // A tolerance of 1e-7 degrees is about a centimetre. A shift of 130, 280 and 20 metres along
    // the axes, if ignored, would miss it by far.
    EXPECT_LT(Geometry::Point_2D::distance(place, {51.2, 25.3}), 1e-7);
}

// Covers the optional tables that give columns titles and domains, and the column declarations of
// SQLite that need care when rows are read or inserted.
TEST(Geopackage_catalog, knows_what_the_schema_says_of_columns) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    // The file also has a view named st_geometry_columns, like a table of a geodatabase. It must
    // still be opened as a GeoPackage.
    Testing::write_geopackage(path, R"(
        insert into gpkg_spatial_ref_sys values
            (5, 'NONE', 5, 'LOCAL_CS["Site grid", UNIT["foot", 0.3048]]');
        insert into gpkg_contents (table_name, data_type) values ('trees', 'features'),
            ('notes', 'attributes');
        insert into gpkg_geometry_columns values ('trees', 'geom', 'POINT', 5, 0, 0);
        create view st_geometry_columns as select table_name, column_name from gpkg_geometry_columns;
        create table gpkg_data_columns (table_name, column_name, name, title, description, mime_type,
            constraint_name);
        insert into gpkg_data_columns (table_name, column_name, title, constraint_name) values
            ('trees', 'kind', 'Kind of tree', 'kinds'), ('trees', 'height', null, 'heights'),
            ('trees', 'status', null, 'kinds');
        create table gpkg_data_column_constraints (constraint_name, constraint_type, value, min,
            minIsInclusive, max, maxIsInclusive, description);
        insert into gpkg_data_column_constraints values
            ('kinds', 'enum', '1', null, null, null, null, 'Oak'),
            ('kinds', 'enum', '2', null, null, null, null, null),
            ('heights', 'range', null, 1, 1, 60, 0, null);
        create table trees (fid integer primary key, geom POINT, kind INTEGER, height DECIMAL(5,2),
            status TEXT not null default 'new', made DATETIME, twice as (2 * kind));
        create table notes (id BIGINT primary key, note TEXT))");
    const auto database = Database::open_database(path);
    const auto trees = database->open<Table>("trees");
    const auto reference = trees->describe().get_field("geom").get_spatial_reference();
    EXPECT_EQ(reference->get_coordinate_system_type(), Spatial_reference::local);
    EXPECT_EQ(reference->get_unit()->get_unit_to_base_factor(), 0.3048);
    EXPECT_EQ(trees->describe().get_field("kind").get_alias_name(), "Kind of tree");
    // The column refers to the same constraint as kind, but holds text where the codes of kind are
    // integers, and is given no domain.
    EXPECT_EQ(trees->describe().get_field("status").get_domain(), "");
    const auto kinds = database->describe<Domain>(trees->describe().get_field("kind").get_domain());
    // The codes are text in the file and take the integer type of the column. A code without a
    // description shows its own value, here "2".
    EXPECT_THAT(dynamic_cast<const Coded_value_domain&>(*kinds).get_codes_and_values(),
                ElementsAre(Pair(Row_value(std::int64_t(1)), "Oak"),
                            Pair(Row_value(std::int64_t(2)), "2")));
    const auto heights = database->describe<Domain>("heights");
    // The range includes its minimum of 1 and excludes its maximum of 60, as the two inclusive
    // flags say.
    EXPECT_TRUE(heights->is_valid(1.0) && !heights->is_valid(60.0));

    const auto made = Common::Date_time::from_string("2014-05-06T07:08:09.25");
    // The value for twice has to be left out of the statement, since SQLite refuses to write a
    // generated column. It reads as 2 * 3 = 6 below.
    trees->insert({{"kind", std::int64_t(3)}, {"twice", std::int64_t(1)}, {"made", made}});
    // SQLite stores any text in a DATETIME column. What is not a date is read as null and doesn't
    // make the query fail.
    database->execute_sql_("insert into trees (kind, made) values (4, 'soon')");
    Cursor rows = trees->query({"", "", "fid"});
    ASSERT_TRUE(rows.next());
    // No status was given, so the default must apply. Passing a null for it would break the not
    // null rule.
    EXPECT_EQ(rows["status"].as<std::string>(), "new");
    EXPECT_EQ(rows["twice"].as<int>(), 6);
    EXPECT_EQ(rows["made"].as<std::string>(), "2014-05-06T07:08:09.250Z");
    ASSERT_TRUE(rows.next());
    EXPECT_TRUE(rows["made"].is_null());

    const auto notes = database->open<Table>("notes");
    // BIGINT primary key is no alias of the rowid in SQLite, which would leave the id null. The
    // insert itself has to supply 1 and then 2.
    EXPECT_EQ(notes->insert({{"note", "a"}}), 1);
    EXPECT_EQ(notes->insert({{"note", "b"}}), 2);
    EXPECT_EQ(rows_of(*database, "select id, note from notes"), "1|a;2|b");
}

// Positions come with heights, and taps on a map without.
TEST(Geopackage_catalog, fits_shapes_to_the_heights_and_measures_of_a_table) {
    // A shape is fitted to what its column declares: surplus heights are dropped, missing ones are
    // filled with zero, and an update without heights keeps those already stored.
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('flat', 'features'),
            ('high', 'features'), ('lines', 'features');
        insert into gpkg_geometry_columns values ('flat', 'geom', 'POINT', 4326, 0, 0),
            ('high', 'geom', 'POINT', 4326, 1, 1), ('lines', 'geom', 'LINESTRING', 4326, 1, 0);
        create table flat (fid INTEGER PRIMARY KEY, geom POINT);
        create table high (fid INTEGER PRIMARY KEY, geom POINT);
        create table lines (fid INTEGER PRIMARY KEY, geom LINESTRING))");
    const auto database = Database::open_database(path);
    // Passes its arguments on to the point, so two make a place without a height and three add
    // one.
    const auto at = [](auto... coordinates) -> Row_values {
        return {{"geom", std::make_shared<Geometry::Point>(coordinates...)}};
    };
    const auto stored = [&](const char* table, std::int64_t id) {
        Cursor row = database->open<Table>(table)->query({"", "fid = " + std::to_string(id)});
        EXPECT_TRUE(row.next());
        return std::dynamic_pointer_cast<Geometry::Point>(row["geom"].get_geometry());
    };
    const auto flat = database->open<Table>("flat"), high = database->open<Table>("high");
    EXPECT_FALSE(stored("flat", flat->insert(at(1, 2, 3)))->has_attribute(Geometry::Semantics::Z));
    const std::int64_t tapped = high->insert(at(1, 2)), surveyed = high->insert(at(1, 2, 30));
    EXPECT_EQ(stored("high", tapped)->get_z(), 0);
    EXPECT_EQ(stored("high", tapped)->get_m(), 0);
    // The new place has no height, so the 30 of the surveyed point stays while x and y change.
    high->update(surveyed, at(5, 6));
    EXPECT_EQ(stored("high", surveyed)->get_xy(), Geometry::Point_2D(5, 6));
    EXPECT_EQ(stored("high", surveyed)->get_z(), 30);

    // A path that is drawn anew on a map: a corner that has stayed, one between two of them, an
    // end.
    const auto path_of = [](std::initializer_list<Geometry::Point_2D> corners) {
        const auto path = std::make_shared<Geometry::Polyline>();
        path->add_path(std::vector(corners));
        return path;
    };
    const auto lines = database->open<Table>("lines");
    const auto heights = [&](std::int64_t id) {
        Cursor row = lines->query({"", "fid = " + std::to_string(id)});
        EXPECT_TRUE(row.next());
        const auto shape =
            std::dynamic_pointer_cast<Geometry::Polyline>(row["geom"].get_geometry());
        std::vector<double> values;
        for (std::int64_t i = 0; i < shape->get_point_count(); ++i)
            values.push_back(shape->get_attribute_as_dbl(Geometry::Semantics::Z, i, 0));
        return values;
    };
    const auto climb = path_of({{0, 0}, {10, 0}});
    // There is no earlier shape to take heights from, so both corners start at 0.
    const std::int64_t drawn = lines->insert({{"geom", climb}});
    EXPECT_EQ(heights(drawn), std::vector<double>({0, 0}));
    climb->set_attribute(Geometry::Semantics::Z, 0, 0, 100);
    climb->set_attribute(Geometry::Semantics::Z, 1, 0, 200);
    lines->update(drawn, {{"geom", climb}});
    // The corners at 0 and 10 have stayed and keep 100 and 200. The one at (5, 1) lies halfway and
    // gets about 150, and (12, 0) beyond the end takes the 200 of the nearest end.
    lines->update(drawn, {{"geom", path_of({{0, 0}, {5, 1}, {10, 0}, {12, 0}})}});
    const std::vector<double> redrawn = heights(drawn);
    ASSERT_EQ(redrawn.size(), 4);
    EXPECT_EQ(redrawn[0], 100);
    EXPECT_NEAR(redrawn[1], 150, 1);
    EXPECT_EQ(redrawn[2], 200);
    EXPECT_EQ(redrawn[3], 200);
}

// Rows 1 to 4 are the same moment in four spellings: 02:00 at +02:00 is midnight UTC. Rows 5 and 6
// are a second later and a second earlier, and 7 is null. Comparing the texts would separate the
// first four.
TEST(Geopackage_catalog, finds_dates_however_they_are_written) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("a.gpkg");
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values ('notes', 'features');
        create table notes (id INTEGER PRIMARY KEY, day DATETIME);
        insert into notes (day) values ('2014-03-15'), ('2014-03-15T00:00:00Z'),
            ('2014-03-15T00:00:00.000Z'), ('2014-03-15T02:00:00+02:00'), ('2014-03-15T00:00:01Z'),
            ('2014-03-14T23:59:59Z'), (null))");
    const auto notes = Database::open_database(path)->open<Table>("notes");
    const auto found = [&](const std::string& clause) {
        std::vector<std::int64_t> ids;
        for (Cursor rows = notes->query({"", clause}); rows.next();)
            ids.push_back(rows.get_id());
        return ids;
    };
    EXPECT_THAT(found("day = date '2014-03-15'"), ElementsAre(1, 2, 3, 4));
    // Only row 5 is later. Compared as text, rows 2 to 4 would also come out greater than this
    // literal.
    EXPECT_THAT(found("day > date '2014-03-15 00:00:00'"), ElementsAre(5));
    // The date stands on the left here, and the comparison must work just the same. The null row
    // matches none of the three clauses.
    EXPECT_THAT(found("date '2014-03-15' > day"), ElementsAre(6));
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase

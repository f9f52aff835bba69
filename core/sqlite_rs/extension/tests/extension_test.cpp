/*
 * Checks the spatial SQL functions from the outside, by running SQL and comparing the answers as
 * text. A Spatial_database is a connection that already has the functions, and its answer() folds
 * rows or an error into one string for expect() to compare. The Both_kinds tests run once on
 * geodatabase tables and once on GeoPackage tables, and the other tests set up a database of their
 * own. Cases in one list share a database and run in order, so a later case often relies on what
 * an earlier one created or changed.
 */
#include "core/common/date_time.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/operator_wkt.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/sqlite_rs/extension/extension.h"
#include "core/sqlite_rs/handles/names.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

#include <random>
#include <thread>

namespace Vorl_runtimecore::Sqlite_rs {
namespace {

using testing::HasSubstr;
using Cases = std::initializer_list<std::pair<std::string, std::string>>;

// A Spatial_database has one function more: shape(text) makes a blob of well-known text in WGS 84.
class Spatial_database : public Connection {
public:
    // The functions are added in the body, after the base class has opened the connection, because
    // Vyx_SQL_funcs_init() reads the schema.
    explicit Spatial_database(const std::string& path = ":memory:")
        : Connection(path, Access::create) {
        Vyx_SQL_funcs_init(*this);
        // The format is chosen at each call and not at registration, so the same shape('...') fits
        // whichever tables the test has created by then.
        create_function("shape", 1, Function_kind::pure, [this](Arguments text, Result result) {
            using namespace Geometry;
            const auto geometry = Operator_import_from_WKT::local()->execute(
                0, Geometry::Geometry::GEOMETRY_UNKNOWN, std::string(text[0].text()), nullptr);
            if (!table_exists("gpkg_contents")) {
                // Geodatabase blobs hold grid cells, so the export needs the precision grid of
                // srid 4326.
                const auto grid = Spatial_reference::create(4326)->get_precision_descriptor();
                return result.set(
                    export_to_zq_shape_function(*geometry, 4326, grid, nullptr, nullptr)->bytes());
            }
            const auto wkb = Operator_export_to_WKB::local()->execute(0, *geometry, nullptr);
            // This is the GeoPackage header: the two magic letters, version 0, flags 1 for
            // little-endian numbers without an envelope, and the srid in four bytes. 4326 is
            // 0x10E6, so its bytes are E6 10 00 00.
            std::vector<std::uint8_t> blob{'G', 'P', 0, 1, 0xE6, 0x10, 0, 0};
            // Bit 4 of the flags marks an empty geometry, which turns 0x01 into 0x11.
            blob[3] |= geometry->is_empty() << 4;
            blob.insert(blob.end(), wkb->data(), wkb->data() + wkb->size());
            result.set(std::as_bytes(std::span(blob)));
        });
    }

    // The rows, with "|" between columns and ";" between rows; or the error text behind a "!".
    std::string answer(const std::string& sql) try {
        std::string text;
        for (Statement row = prepare(sql); row.step();) {
            // Column 0 gets a ";" only if something has been written before it, so the rows (1, 2)
            // and (3, 4) become "1|2;3|4". NULL is spelled out to keep it apart from empty text.
            for (int i = 0; i < row.column_count(); ++i)
                text.append(i              ? "|"
                            : text.empty() ? ""
                                           : ";")
                    .append(row[i].is_null() ? "NULL" : row[i].text());
        }
        return text;
    } catch (const Common::Sqlite_exception& error) {
        // Only a Sqlite_exception becomes text. Any other exception leaves answer() and fails the
        // test.
        return '!' + error.message();
    }

    // A mismatch is reported with its SQL, and the remaining cases still run.
    void expect(Cases cases) {
        for (const auto& [sql, expected] : cases)
            EXPECT_EQ(answer(sql), expected) << sql;
    }
};

// The parameter is the SQL function that creates the tables. The table's name holds a space, a
// single quote and double quotes, and its geometry column a double quote, so SQL that is built
// without proper quoting fails in these tests.
class Both_kinds : public testing::TestWithParam<const char*> {
protected:
    Both_kinds() {
        db.execute(std::string("SELECT ") + GetParam() + "(); CREATE TABLE " + table +
                   " (id INTEGER PRIMARY KEY)");
        // The member `table` is kept quoted for use inside SQL text, but the spatial functions
        // take the plain name as a value, hence unquote_name().
        db.run("SELECT AddGeometryColumn(NULL, ?, 'sha\"pe', 4326, 'geometry')",
               unquote_name(table));
    }

    bool in_geopackage() { return db.table_exists("gpkg_contents"); }

    Spatial_database db;
    std::string table = quote_name("it's \"odd\"");
};
INSTANTIATE_TEST_SUITE_P(, Both_kinds, testing::Values("CreateOGCTables", "CreateGpkgTables"));

TEST_P(Both_kinds, tell_the_facts_of_a_geometry) {
    // Rounding to six places lets one expected text serve both formats, since a geodatabase blob
    // gives back grid positions and not the exact input.
    const auto facts = [](const std::string& text) {
        return "SELECT ST_IsEmpty(g), ST_SRID(g), round(ST_MinX(g), 6), round(ST_MinY(g), 6),"
               " round(ST_MaxX(g), 6), round(ST_MaxY(g), 6) FROM (SELECT shape('" +
               text + "') g)";
    };
    // The extent spans all parts: the two lines reach from (1, -4) to (7, 8). An empty geometry
    // still has an srid but no extent, so its bounds are NULL. ST_IsValid() accepts NULL but
    // neither text nor an empty blob. The blob cut to 30 bytes gets the general error of
    // Call::extent(), whose text ends in a space.
    db.expect({
        {facts("POINT Z (1 2 3)"), "0|4326|1.0|2.0|1.0|2.0"},
        {facts("MULTILINESTRING ((1 2, 3 -4), (5 6, 7 8))"), "0|4326|1.0|-4.0|7.0|8.0"},
        {facts("MULTIPOLYGON (((0 0, 4 0, 4 4, 0 4, 0 0)), ((5 5, 9 5, 9 8, 5 8, 5 5)))"),
         "0|4326|0.0|0.0|9.0|8.0"},
        {facts("POINT EMPTY"), "1|4326|NULL|NULL|NULL|NULL"},
        {facts("MULTIPOLYGON EMPTY"), "1|4326|NULL|NULL|NULL|NULL"},
        {"SELECT ST_GeometryType(shape('MULTIPOINT M (1 2 3)'))", "ST_MULTIPOINT"},
        {"SELECT ST_IsValid(shape('MULTILINESTRING ((1 2, 3 4), (5 6, 7 8))')),"
         " ST_IsValid(shape('MULTIPOLYGON EMPTY')), ST_IsValid(NULL), ST_IsValid('text'),"
         " ST_IsValid(x''), ST_MinX(NULL)",
         "1|1|1|0|0|NULL"},
        {"SELECT ST_MaxY(substr(shape('LINESTRING (1 2, 3 4, 5 6)'), 1, 30))",
         "!ST_MaxY: Invalid geometry type "},
        {"SELECT ST_SRID(1)", "!Invalid argument type, ST_SRID"},
    });
}

TEST_P(Both_kinds, keep_their_index_through_random_edits_and_a_new_name) {
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(7);
    // Ids and coordinates come from the same small range, 0 to 59, so that 600 edits often hit an
    // existing row or collide with one.
    const auto number = [&] { return std::to_string(random() % 60); };
    const auto shape = [&]() -> std::string {
        // About a quarter of the shapes are NULL or empty. They have no extent and must have no
        // entry in the index, also when an update turns a real shape into one of them or back.
        if (random() % 4 == 0)
            return random() % 2 ? "NULL" : "shape('POINT EMPTY')";
        return "shape('MULTIPOINT (" + number() + ' ' + number() + ',' + number() + ' ' + number() +
               ")')";
    };
    const std::string g = "\"sha\"\"pe\"";
    for (int i = 0; i < 600; ++i) {
        // The index is created over the rows of the first 100 edits, so the test covers both its
        // first filling and its upkeep by the edits that follow.
        if (i == 100)
            db.run("SELECT CreateSpatialIndex(NULL, ?, 'sha\"pe', 'rtreexy')", unquote_name(table));
        if (i == 300) {
            // The rename falls in the middle of the edits, so the later ones show that the index
            // still follows the table. From here on they use another case than the stored name.
            db.run("SELECT RenameGeometryTable(NULL, ?, 'Renamed')", unquote_name(table));
            table = "renamed";
        }
        // The two ids are drawn separately, so the third edit below mostly moves a row from one id
        // to another.
        const std::string where = " WHERE id = " + number(), id = number();
        // All four texts are built in each round and one is run. Collisions of ids are part of the
        // plan, so insert and id change ignore them instead of failing.
        const std::string edits[] = {"INSERT INTO " + table + " VALUES (" + id + ", " + shape() +
                                         ") ON CONFLICT DO NOTHING",
                                     "UPDATE " + table + " SET " + g + " = " + shape() + where,
                                     "UPDATE OR IGNORE " + table + " SET id = " + id + where,
                                     "DELETE FROM " + table + where};
        // The values 0 to 5 map to 0, 1, 2, 3, 0, 1. Inserts and new shapes are thus twice as
        // likely as id changes and deletes, which keeps the table filled.
        db.run(edits[random() % 6 % 4]);
    }
    // A GeoPackage has the table's name in lower case here, a geodatabase keeps it as it was
    // given.
    const std::string index =
        in_geopackage() ? "rtree_renamed_sha\"pe" : "st_spindex__Renamed_sha\"pe";
    const std::string search =
        in_geopackage() ? "st_gpvtspindex_interface WHERE f_geometry_column = 'sha\"pe' AND "
                        : "st_vtspindex_interface WHERE ";
    // This finds the expected rows without the index. Coordinates are whole and not negative, so a
    // shape's box meets the box from (0, 0) to (30, 20) exactly if its minimum is at most 30 and
    // 20. The added half keeps grid rounding from deciding: a minimum of 30 is in, 31 is out.
    const std::string near = db.answer("SELECT id FROM renamed WHERE ST_MinX(" + g +
                                       ") < 30.5 AND ST_MinY(" + g + ") < 20.5");
    // At least two rows must match, or an index that finds nothing could pass the comparison
    // below.
    ASSERT_THAT(near, HasSubstr(";"));
    // The search must also work under the name of a view on the table, and whatever the case of
    // the name.
    db.run("CREATE VIEW seen AS SELECT * FROM renamed");
    for (const std::string name : {"RENAMED", "seen"})
        db.expect({{"SELECT rowid FROM " + search + "f_table_name = '" + name +
                        "' AND filter_shape = shape('MULTIPOINT (0 0, 30 20)') ORDER BY 1",
                    near}});
    // The index must hold one entry for each row with an extent, and pass SQLite's own check of
    // its structure. Dropping the metadata comes last because it removes the index; of all names
    // with "renamed" only the user's table is left.
    db.expect({
        {"SELECT count(*) FROM " + quote_name(index),
         db.answer("SELECT count(ST_MinX(" + g + ")) FROM renamed")},
        {"SELECT rtreecheck(" + quote_text(index) + ")", "ok"},
        {"SELECT DropGeometryMetadata(NULL, 'renamed')", "1"},
        {"SELECT name FROM sqlite_master WHERE name LIKE '%renamed%'", "Renamed"},
    });
}

TEST_P(Both_kinds, leave_nothing_of_a_failed_change) {
    // With CHECK constraints off, a blob that is no geometry gets into the table, for
    // CreateSpatialIndex() to stumble over.
    db.execute("PRAGMA ignore_check_constraints = ON; INSERT INTO " + table + " VALUES (1, x'00')");
    // This list is taken before the failing call and must be the same after it, so no part of a
    // half-made index may stay.
    const std::string schema = db.answer("SELECT name FROM sqlite_master");
    // The calls with a bad type or dimension name a table that does not exist yet, and still get
    // the error about the type: that check comes first. The unknown srid 7 is tried once the table
    // is there.
    db.expect({
        {"SELECT CreateSpatialIndex(NULL, " + quote_text(unquote_name(table)) +
             ", 'sha\"pe', 'RTREEXY')",
         "!CreateSpatialIndex: Invalid geometry blob"},
        {"SELECT name FROM sqlite_master", schema},
        {"SELECT AddGeometryColumn(NULL, 't', 'g', 4326, 7)",
         "!Unsupported geometry type for AddGeometryColumn"},
        {"SELECT AddGeometryColumn(NULL, 't', 'g', 4326, 'ST_PointM', 'xyz')",
         "!Dimension and geometry type mismatch for AddGeometryType"},
        {"CREATE TABLE t (a)", ""},
        {"SELECT AddGeometryColumn(NULL, 't', 'g', 7, 1)", "!AddGeometryColumn: srid not found."},
        {"SELECT AddGeometryColumn(NULL, 'T', 'g', 4326, 'pointzm', 4, 'not null')", "2"},
    });
    // A savepoint outside a transaction opens one, so this shows that no call, failed or not, has
    // left its savepoint behind.
    EXPECT_FALSE(db.in_transaction());
}

TEST_P(Both_kinds, let_neither_triggers_nor_outside_text_change_the_schema) {
    // Creating the trigger succeeds. SQLite refuses the function only when the insert makes the
    // trigger run.
    db.execute("CREATE TABLE t (a); CREATE TRIGGER evil AFTER INSERT ON t BEGIN"
               " SELECT DropGeometryMetadata(NULL, 't'); END");
    EXPECT_THAT(db.answer("INSERT INTO t VALUES (1)"), HasSubstr("unsafe use"));
    const std::string own = "SELECT Next_RowID('t')";
    // The statement is prepared and cached before the scope begins, and the same text must be
    // refused inside it. A cache that ignored the scope would hand the old statement out.
    db.cached(own);
    const Connection::Untrusted_scope outside(db);
    EXPECT_THROW(db.cached(own), Common::Sqlite_exception);
    // The lower-case spelling shows that the refusal does not depend on how the name is written.
    // Functions that only compute, as ST_IsValid() below, go on working.
    for (const std::string call : {"dropgeometrymetadata(NULL, 't')", "Next_RowID('t')"})
        EXPECT_THAT(db.answer("SELECT 1 WHERE " + call), HasSubstr("not authorized"));
    EXPECT_EQ(db.answer("SELECT ST_IsValid(NULL)"), "1");
}

TEST(Spatial_functions, that_change_rows_are_no_options_of_full_text_search) {
    const Testing::Temporary_folder folder;
    const std::string file = folder.file("received");
    // FTS4 calls the functions named by compress and uncompress from its own statements, when it
    // writes and reads a row. The tables are made on a plain connection, which has no Next_RowID.
    Connection(file, Connection::Access::create)
        .execute("CREATE VIRTUAL TABLE spy USING fts4(a, compress=hex, uncompress=fts3_tokenizer);"
                 "CREATE VIRTUAL TABLE ids USING fts4(a, compress=lower, uncompress=Next_RowID);"
                 "CREATE VIRTUAL TABLE good USING fts4(a, compress=hex, uncompress=lower);"
                 "INSERT INTO good VALUES ('simple')");
    {
        Connection writer(file, Connection::Access::read_write);
        // The rows go straight into the tables where FTS4 keeps its content, so that no compress
        // function runs and only reading is left to test.
        writer.execute("INSERT INTO spy_content VALUES (1, 'simple');"
                       "INSERT INTO ids_content VALUES (1, 'good')");
    }
    Spatial_database db(file);
    EXPECT_THAT(db.answer("SELECT a FROM spy"), testing::StartsWith("!"));
    EXPECT_THAT(db.answer("SELECT a FROM ids"), testing::StartsWith("!"));
    // Ordinary functions remain usable as options: hex turns 'simple' into 73696D706C65 on
    // writing, and lower makes the letter small on reading.
    EXPECT_EQ(db.answer("SELECT a FROM good"), "73696d706c65");
}

TEST(Spatial_functions, compute_with_numbers) {
    Spatial_database db;
    db.execute(
        "CREATE TABLE t (x); INSERT INTO t VALUES (2), (4), (4), (4), (5), (5), (7), (9), (NULL)");
    // The eight numbers have the mean 5 and squared deviations that add up to 32; the NULL does
    // not count. So stddev_pop is the root of 32 / 8, which is 2, and var is 32 / 7. A single
    // value gives 0.0 and no value gives NULL. For ApproxEq, 1.0000000000000002 is the next double
    // after 1.
    db.expect({
        {"SELECT stddev_pop(x), var(x) * 7, round(stddev(x), 5) FROM t", "2.0|32.0|2.13809"},
        {"SELECT stddev(x) FROM t WHERE x = 9 UNION ALL SELECT stddev(x) FROM t WHERE 0",
         "0.0;NULL"},
        {"SELECT ApproxEq(1, 1.0000000000000002), ApproxEq(1, 1.001), ApproxEq(0, 1000),"
         " ApproxEq(0, 1e-20), ApproxEq(1, NULL)",
         "1|0|0|1|NULL"},
        {"SELECT GetAuthorizerInfo(0), GetAuthorizerInfo(1), GeoDatabaseType()", "NULL|main|None"},
        {"SELECT Next_GlobalID() GLOB '{*-*-4*-[89AB]*-*}'", "1"},
    });
}

TEST(Spatial_functions, agree_with_dates_to_the_last_bit) {
    Spatial_database db;
    std::mt19937_64 random(1);
    for (int i = 0; i < 2000; ++i) {
        // The range runs from 1970 to the year 2096, in milliseconds.
        const auto time = Common::Date_time::from_unix_milliseconds(random() % 4'000'000'000'000);
        // The comparison is exact, without a tolerance, so a row comes back only if SQLite
        // computes the very same double from the text.
        ASSERT_TRUE(
            db.query("SELECT 1 WHERE julianday(?) = ?", time.to_string(), time.to_julian_date())
                .step());
    }
}

TEST(Spatial_functions, hand_out_each_row_id_once) {
    const Testing::Temporary_folder folder;
    Spatial_database db(folder.file("ids"));
    db.expect({{"SELECT Next_RowID('main', 't')", "!Next_RowID requires a Geodatabase."}});
    // Roads has an unlimited block that starts at 1 and a block of two ids that starts at 900. The
    // only block of 'broken' has no ids left.
    db.execute(
        "PRAGMA journal_mode = WAL; CREATE TABLE GDB_TableRegistry (registration_id, table_name);"
        "CREATE TABLE GDB_RowIDGenerators (registration_id, base_id, num_ids, last_id);"
        "INSERT INTO GDB_TableRegistry VALUES (1, 'Roads'), (2, 'broken');"
        "INSERT INTO GDB_RowIDGenerators VALUES (1, 1, -1, 0), (1, 900, 2, 0), (2, 1, 0, 0)");
    // The limited block is used first. Its second id uses it up, so the calls of the threads below
    // draw from the unlimited block.
    db.expect({
        {"SELECT Next_RowID('roads'), Next_RowID(NULL, 'roads')", "900|901"},
        {"SELECT Next_RowID('broken')", "!Next_RowID: Corrupted Generator entry."},
        {"SELECT Next_RowID('x')",
         "!Next_RowID: table not found or is not registered with geodatabase."},
    });

    std::set<std::string> ids[2];
    // Each thread has its own connection and its own set, so the database file is all they share.
    // The long timeout makes one wait for the other's lock; an error would enter the set as text
    // and spoil the count.
    const auto take = [&](std::set<std::string>& taken) {
        Spatial_database own(folder.file("ids"));
        own.set_busy_timeout(std::chrono::minutes(1));
        own.execute("PRAGMA synchronous = OFF");
        for (int i = 0; i < 200; ++i)
            taken.insert(own.answer("SELECT Next_RowID('roads')"));
    };
    std::thread other(take, std::ref(ids[0]));
    take(ids[1]);
    other.join();
    // merge() leaves an id behind if the target has it already, so an id that was handed out twice
    // makes the total less than 200 + 200.
    ids[0].merge(ids[1]);
    EXPECT_EQ(ids[0].size(), 400u);
}

TEST(Spatial_references, list_the_engines_and_keep_the_users) {
    Spatial_database db;
    const std::string table = " st_spatial_reference_systems ", from = " FROM" + table;
    // Cell (10, 20) of srid 300001.
    const std::string min_x = "SELECT ST_MinX(x'64E1930401000000040102000000010000000A14')";
    // A coordinate is the cell divided by xyunits, plus falsex. Cell 10 with 2 units and falsex 5
    // gives 10 / 2 + 5 = 10, and 105 once falsex is 100. The new value shows at once because
    // coordref_from_srid() does not keep the grids of user rows. The highest srid is 300000 at
    // first, so the inserted row becomes 300001, the one that the blob names. Before that, its
    // lookup fails.
    db.expect({
        {"SELECT CreateOGCTables(), CreateOGCTables(), GeoDatabaseType()", "3|0|VorlSpatialType"},
        {"SELECT srid, auth_name, auth_srid, falsex, substr(srtext, 1, 6)" + from +
             "WHERE srid = 0",
         "0|EPSG|4326|-400.0|GEOGCS"},
        {"SELECT srid" + from + "WHERE srtext = (SELECT srtext" + from + "WHERE srid = 32633)",
         "32633"},
        {"SELECT count(*) > 4000, max(srid)" + from, "1|300000"},
        {"DELETE" + from + "WHERE srid = 4326", "!authorization denied"},
        {min_x, "!ST_MinX failed with VYX error -255:'Spatial reference entry does not exist':[1]"},
        {"INSERT INTO" + table +
             "(auth_name, auth_srid, srtext, falsex, falsey, xyunits)"
             " VALUES ('epsg', 4326, hex(zeroblob(2000)), 5, 0, 2)",
         ""},
        {"SELECT srid, length(srtext) = 4000, zunits = 1" + from +
             "WHERE auth_name = 'EPSG' AND auth_srid = 4326",
         "4326|0|0;300001|1|1"},
        {min_x, "10.0"},
        {"UPDATE" + table + "SET falsex = 100 WHERE srid = 300001", ""},
        {min_x, "105.0"},
        {"DROP TABLE" + table, ""},
        {"SELECT name FROM sqlite_master WHERE name LIKE '%reference%'", ""},
    });
}

TEST(Geopackages, pass_their_own_check_until_they_are_damaged) {
    Spatial_database db;
    // The second CreateGpkgTables() finds nothing left to create. The check must come before the
    // metadata reference is inserted, because that row points to a metadata entry that does not
    // exist and is one of the findings further down.
    db.expect({
        {"SELECT CreateGpkgTables(), CreateGpkgTables()", "10|0"},
        {"CREATE TABLE Wells (id INTEGER PRIMARY KEY)", ""},
        {"SELECT AddGeometryColumn(NULL, 'wells', 'g', 4326, 'point')", "1"},
        {"INSERT INTO wells (id) VALUES (1)", ""},
        {"SELECT table_name, srs_id FROM gpkg_contents", "wells|4326"},
        {"SELECT CheckGpkgMetadata(NULL, 1, 1)", "NULL"},
        {"INSERT INTO gpkg_metadata_reference VALUES ('table', 'wells', NULL, NULL,"
         " '2020-01-05T10:00:00.000Z', 1, NULL)",
         ""},
        {"INSERT INTO gpkg_tile_matrix VALUES ('wells', -1, 1, 1, 1, 1, 1, 1)",
         "!insert on table 'gpkg_tile_matrix' violates constraint: zoom_level cannot be less than "
         "0"},
        // A big-endian header with an envelope.
        {"SELECT ST_SRID(g), ST_MinY(g) FROM (SELECT "
         "x'47500002000010E63FF00000000000004000000000000000"
         "40080000000000004010000000000000010200000000000000' g)",
         "4326|3.0"},
        {"SELECT DumpGpkgGeometry(shape('MULTILINESTRING Z ((1 2 3, 4 5 6))'))",
         "MULTILINESTRING Z\n1 Part\nLINESTRING Z\n2 points\n1.00000000,2.00000000,3.00000000\n"
         "4.00000000,5.00000000,6.00000000\n"},
    });
    // As GDAL writes it.
    db.execute(
        R"(INSERT INTO gpkg_spatial_ref_sys VALUES ('Europe', 3035, 'EPSG', 3035, 'PROJCS["ETRS89-)"
        R"(extended / LAEA Europe",GEOGCS["ETRS89",DATUM["European_Terrestrial_Reference_System_)"
        R"(1989",SPHEROID["GRS 1980",6378137,298.257222101]],PRIMEM["Greenwich",0],UNIT["degree",)"
        R"(0.0174532925199433]],PROJECTION["Lambert_Azimuthal_Equal_Area"],PARAMETER[)"
        R"("latitude_of_center",52],PARAMETER["longitude_of_center",10],PARAMETER[)"
        R"("false_easting",4321000],PARAMETER["false_northing",3210000],UNIT["metre",1],)"
        R"(AUTHORITY["EPSG","3035"]]', NULL))");
    // The dangling reference is already in the report, so this asks only that the spelling of srid
    // 3035 is no finding.
    EXPECT_THAT(db.answer("SELECT CheckGpkgMetadata(NULL, 1)"), testing::Not(HasSubstr("3035")));
    // Each statement here causes findings that are looked for below: text in place of a shape and
    // a multipoint in a point column, an extensions table with a wrong type, an extra column and
    // missing ones, a z flag out of range, and definitions that cannot be parsed.
    db.execute("INSERT INTO wells VALUES (2, 'text'), (3, shape('MULTIPOINT (1 2)'));"
               "DROP TABLE gpkg_extensions; CREATE TABLE gpkg_extensions (table_name INT, extra);"
               "UPDATE gpkg_geometry_columns SET z = 3;"
               "UPDATE gpkg_spatial_ref_sys SET definition = 'x' WHERE srs_id >= 0");
    const std::string report = db.answer("SELECT CheckGpkgMetadata(NULL, 1)");
    for (const char* finding :
         {"Unexpected column \"extra\"",
          "is expected to be type \"TEXT\" but is defined as type \"INT\"",
          "Required column \"scope\"", "(table_name,column_name,extension_name) missing",
          "Invalid Foreign Key value in table \"gpkg_metadata_reference\", rowid 1",
          "srs_id of 0 has an incorrect definition of \"x\"", "4326 has an unparsable definition",
          "Unable to examine contents of the \"gpkg_extensions\"", "but is 3",
          "1 invalid shapes, 1 shapes with the wrong geometry type\n"})
        EXPECT_THAT(report, HasSubstr(finding));
}

TEST(Geopackages, keep_the_constraints_that_another_table_shares) {
    Spatial_database db;
    // The constraint 'shared' is used by columns of a and b, 'own' by a column of a alone.
    // Dropping the metadata of a, here under the name 'A', may remove only 'own'.
    db.execute(
        "SELECT CreateGpkgTables(); CREATE TABLE a (x); SELECT AddGeometryColumn(NULL, 'a', 'g', "
        "0, 1);"
        "INSERT INTO gpkg_data_columns (table_name, column_name, constraint_name)"
        " VALUES ('a', 'x', 'shared'), ('b', 'x', 'shared'), ('a', 'y', 'own');"
        "INSERT INTO gpkg_data_column_constraints (constraint_name, constraint_type)"
        " VALUES ('shared', 'enum'), ('own', 'enum'); SELECT DropGeometryMetadata(NULL, 'A')");
    EXPECT_EQ(db.answer("SELECT constraint_name FROM gpkg_data_column_constraints"), "shared");
}

} // namespace
} // namespace Vorl_runtimecore::Sqlite_rs

// Files that GDAL has written, read here.

#include "core/common/local_days.h"
#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/data_sources/shape_file.h"
#include "core/data_sources/shape_file_module.h"
#include "core/geodatabase/database/database.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "testing/endurance.h"
#include "testing/temporary_folder.h"
#include "testing/time_zone.h"

#include <gdal_utils.h>
#include <gmock/gmock.h>
#include <ogrsf_frmts.h>

#include <thread>

namespace Vorl_runtimecore::Data_sources::foreign_files_test {

using namespace Geodatabase;
using testing::ElementsAre;

// The returned pointer owns the dataset and closes it when it goes. A layer belongs to its
// dataset, so the calls below that pass a layer straight from this function rely on the temporary
// living until the whole statement ends.
GDALDatasetUniquePtr open_with_gdal(const std::string& path) {
    GDALAllRegister();
    return GDALDatasetUniquePtr(GDALDataset::Open(path.c_str(), GDAL_OF_VECTOR));
}

// As ogr2ogr does it; the target's extension gives the format.
void translate(const std::string& source, const std::string& target, const std::string& arguments) {
    // GDAL's warnings stay off the test's output until this function returns.
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const auto input = open_with_gdal(source);
    // The translation takes an array of datasets. This variable serves as an array of one, while
    // `input` keeps the ownership.
    GDALDatasetH handle = input.get();
    CPLStringList words(CSLTokenizeString(arguments.c_str()));
    auto* const options = GDALVectorTranslateOptionsNew(words.List(), nullptr);
    // Closing the result writes out what GDAL still holds back, so the target is complete on disk
    // once this function returns.
    GDALClose(GDALVectorTranslate(target.c_str(), nullptr, 1, &handle, options, nullptr));
    GDALVectorTranslateOptionsFree(options);
}

// Walks the table and the layer in step, so both must give their rows in the same order. A failed
// ASSERT leaves this function but not the test that called it.
void expect_same_rows(Table& table, OGRLayer& layer) {
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    // Without a lower bound, a translation that yielded next to nothing would let the loop below
    // pass without comparing much.
    ASSERT_GT(layer.GetFeatureCount(), 10);
    Cursor rows = table.query();
    const std::string shape = table.describe().get_field_name(Value_type::geometry);
    for (const auto& feature : layer) {
        ASSERT_TRUE(rows.next());
        ASSERT_EQ(rows.get_id(), feature->GetFID());
        for (int i = 0; i < feature->GetFieldCount(); ++i) {
            const Bound_row_value value = rows[feature->GetFieldDefnRef(i)->GetNameRef()];
            // GDAL gives an empty text for a field that is not set, so a null here counts as equal
            // to an empty string.
            ASSERT_EQ(value.is_null() ? "" : value.as<std::string>(), feature->GetFieldAsString(i));
        }
        // OGREnvelope declares its members as MinX, MaxX, MinY, MaxY, so they are passed on by
        // name. The tolerance of 0 asks for the very same doubles, not for close ones.
        OGREnvelope box;
        feature->GetGeometryRef()->getEnvelope(&box);
        const auto geometry = rows[shape].get_geometry();
        ASSERT_TRUE(
            geometry->get_envelope_2D().equals({box.MinX, box.MinY, box.MaxX, box.MaxY}, 0));
        // Points and lines have no area, and for a polygon that crosses itself two libraries may
        // well compute different ones. Such shapes are compared by their boxes alone.
        if (geometry->get_dimension() == 2 && feature->GetGeometryRef()->IsValid()) {
            ASSERT_NEAR(geometry->calculate_area_2D(), OGR_G_Area(feature->GetGeometryRef()),
                        1e-10);
        }
    }
    // The loop ends with the layer, so this is what notices surplus rows in the table.
    EXPECT_FALSE(rows.next());

    // The second half asks both sides for the same small window, which lies inside the part of the
    // town that the short run extracts.
    Query_filter filter;
    filter.set_intersects(std::make_shared<Geometry::Envelope>(13.258, 53.555, 13.263, 53.558));
    layer.SetSpatialFilterRect(13.258, 53.555, 13.263, 53.558);
    // Counts up for the table and down for the layer, so equal numbers end at 0. It compares how
    // many were found, not which.
    std::int64_t found = 0;
    for (Cursor near = table.query(filter); near.next();)
        ++found;
    for ([[maybe_unused]] const auto& feature : layer) // its count goes by the boxes alone
        --found;
    EXPECT_EQ(found, 0);
}

// The town goes from the PBF extract into a GeoPackage and from there into one shapefile per
// layer. Both forms are compared with GDAL's reading. Afterwards the package is edited here and
// opened again with GDAL, to see that the edits and the spatial indexes hold there too.
TEST(Foreign_files, of_the_town_read_as_in_gdal) {
    const Testing::Temporary_folder folder;
    const std::string package = folder.file("town.gpkg");
    // The path is relative, so the test depends on its working directory. A run with an endurance
    // above 1 takes the whole town, others a window of 0.02 by 0.01 degrees.
    translate("../../../sample_data/town/neubrandenburg.osm.pbf", package,
              (Testing::endurance() > 1 ? "" : "-spat 13.25 53.55 13.27 53.56 ") +
                  std::string("points lines multipolygons"));
    const auto database = Database::open_database(package);
    const auto cache = Database::create_memory_database();
    // The module has to be in this database before add_shapefile can make a table in it.
    register_shape_file_as_database_extension(cache);
    for (const std::string name : {"points", "lines", "multipolygons"}) {
        SCOPED_TRACE(name);
        expect_same_rows(*database->open<Table>(name),
                         *open_with_gdal(package)->GetLayerByName(name.c_str()));
        const std::string path = folder.file(name + ".shp");
        translate(package, path, name);
        expect_same_rows(*add_shapefile(cache, path), *open_with_gdal(path)->GetLayer(0));
    }

    // A column of line strings takes no multi form.
    const auto lines = database->open<Table>("lines");
    // The cursor stays on its first row. Both the geometry of the copy and the id of the row to be
    // emptied further down are taken from there.
    Cursor first = lines->query();
    first.next();
    const auto id = lines->insert({{"geom", first["geom"]}, {"name", "copy"}});
    // The path crosses itself at (13.5, 53.5) and is still a single line string, so it must be
    // accepted. The second path added below makes it a multi line string, which the column must
    // refuse.
    const auto loop = std::make_shared<Geometry::Polyline>();
    loop->add_path(std::vector<Geometry::Point_2D>{{13, 53}, {14, 54}, {14, 53}, {13, 54}});
    lines->insert({{"geom", loop}});
    loop->add_path(std::vector<Geometry::Point_2D>{{15, 53}, {16, 54}});
    EXPECT_THROW(lines->insert({{"geom", loop}}), Shape_wrong_type_exception);
    // A null geometry has to take the row out of the spatial index as well. The check further down
    // looks at that index after two inserts, a refused insert and this update.
    lines->update(first.get_id(), {{"geom", Row_value()}});
    // This point lies well away from the town, so the window around it at the end of the test must
    // find exactly one feature, and finds it through the index that this insert has to keep up.
    database->open<Table>("points")->insert({{"geom", std::make_shared<Geometry::Point>(14, 54)}});
    database->open<Table>("multipolygons")->delete_rows({1, 2, 3});
    Cursor check = database->query("select rtreecheck('rtree_lines_geom')");
    check.next();
    EXPECT_EQ(check[0].as<std::string>(), "ok");
    // GDAL opens the package after this, so the checks that follow rest on what has reached the
    // file.
    Database::close(database);
    const auto edited = open_with_gdal(package);
    // Fetched by the id that insert returned. The type must still be the single form, not a multi
    // line string with one part.
    const OGRFeatureUniquePtr copy(edited->GetLayerByName("lines")->GetFeature(id));
    EXPECT_EQ(copy->GetGeometryRef()->getGeometryType(), wkbLineString);
    OGRLayer& points = *edited->GetLayerByName("points");
    points.SetSpatialFilterRect(13.9, 53.9, 14.1, 54.1);
    EXPECT_EQ(points.GetFeatureCount(), 1);
}

// Writes each value as four bytes with the highest first, as the index files want them: 0xC800C800
// becomes C8 00 C8 00.
std::string words(std::initializer_list<std::uint32_t> values) {
    std::string bytes;
    for (const std::uint32_t value : values)
        bytes += {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    return bytes;
}

// For points at x = 0, 200 and 255 of a grid from 0 to 255: a root without features, then the bins
// of the upper and the lower half.
void write_bin_index(const Testing::Temporary_folder& folder) {
    // Twelve values make 48 bytes, and 52 zeros fill the header up to 100. The length is given in
    // bytes and stored in 16-bit words at byte 24, where V_file looks for it.
    const auto header = [](std::uint32_t length) {
        const auto side = std::bit_cast<std::uint32_t>(255.f);
        return words({9994, 0, 0, 0, 0, 0, length / 2, 3, 0, 0, side, side}) + std::string(52, 0);
    };
    // Each record begins with its number and the length of its content in 16-bit words: 12 words
    // are the 24 bytes of the root's three pairs. A feature is its box in four grid bytes and then
    // its number from 1, so 0xC800C800, 2 is the second point, at x = 200. Header and records add
    // up to 100 + 32 + 24 + 16 = 172 bytes.
    folder.write("WELLS.SBN", header(172) + words({1, 12, 0, 0, 2, 2, 3, 1}) +
                                  words({2, 8, 0xC800C800, 2, 0xFF00FF00, 3}) +
                                  words({3, 4, 0, 1}));
    // Pairs of offset and content length, in 16-bit words. The first record begins at byte 100,
    // which is word 50. It takes 8 + 24 bytes, so the next one is at byte 132, word 66, and the
    // last at byte 156, word 78.
    folder.write("WELLS.SBX", header(124) + words({50, 12, 66, 8, 78, 4}));
}

// One small shapefile takes on many oddities at once: Cyrillic text in CP1251, a column called
// fid, empty dates, a depth that is not a number, file names in upper case and a bin index written
// by hand.
TEST(Shape_file, is_a_table_with_odd_names_code_pages_and_indexes) {
    const Testing::Temporary_folder folder;
    // GDAL takes the column types from the .csvt file of the same name; otherwise the columns
    // could arrive as text.
    folder.write("wells.csvt", "WKT,Integer(4),String,Date,String");
    translate(folder.write("wells.csv", "WKT,fid,name,day,depth\nPOINT(0 0),7,Жук,2014-03-15,1.5\n"
                                        "POINT(200 0),8,b,,2\nPOINT(255 0),9,c,,nan\n"),
              folder.file("w.shp"),
              "-lco ENCODING=CP1251 -a_srs EPSG:25833 "
              "-sql \"select fid, name, day, cast(depth as float) as depth from wells\"");
    // The index files are written under the same upper-case stem afterwards, and they must be
    // there before the table is made for has_spindex to be true.
    for (const std::string ending : {".shp", ".shx", ".dbf", ".cpg", ".prj"})
        std::filesystem::rename(folder.file("w" + ending),
                                folder.file("WELLS" + Common::Ascii::to_upper(ending)));
    write_bin_index(folder);

    // This form reaches databases opened from now on, so it has to come before the next line.
    register_shape_file_as_database_extension();
    const auto database = Database::create_memory_database();
    const auto table = add_shapefile(database, folder.file("WELLS.SHP"));
    EXPECT_EQ(table->describe().get_field("shape").get_spatial_reference_code(), 25833);
    EXPECT_TRUE(table->has_spindex());

    // A trigger that comes with a database must not read the user's files into it.
    Sqlite_rs::Connection& connection = database->get_connection_().connection();
    connection.execute("create table notes(text)");
    // SQLite accepts the trigger, since it does not resolve the tables in a trigger's body until
    // the trigger fires. So the refusal is expected from the insert, not from here.
    connection.execute("create trigger spy after insert on notes begin update notes set text = "
                       "(select group_concat(name) from " +
                       table->describe().get_name() + "); end");
    try {
        connection.execute("insert into notes values('mine')");
        ADD_FAILURE();
    } catch (const Common::Exception& error) {
        EXPECT_THAT(error.message(), testing::HasSubstr("unsafe use of virtual table"));
    }

    // Gives the fid_1 values in the order of the rows. The file's own fid (7, 8, 9) goes by fid_1
    // because FID is the table's row id, which counts 0, 1, 2.
    const auto found = [&](const Query_filter& filter) {
        std::vector<int> values;
        for (Cursor rows = table->query(filter); rows.next();)
            values.push_back(rows["fid_1"].as<int>());
        return values;
    };
    // The name matches only if it was decoded from CP1251 to UTF-8. 1.5 has an exact binary form,
    // so comparing for equality is sound.
    EXPECT_THAT(found({"", "name = 'Жук' and day = date '2014-03-15' and depth = 1.5"}),
                ElementsAre(7));
    // One zone lies behind UTC and one ahead of it. A date that went through UTC on its way could
    // slip to a neighbouring day in one of them.
    for (const char* zone : {"America/New_York", "Asia/Kolkata"}) {
        const Testing::Time_zone here(zone);
        Cursor first = table->query({"", "day >= '2014-03-15'"});
        ASSERT_TRUE(first.next());
        EXPECT_EQ(Common::local_day_of(first["day"].as<Common::Date_time>()),
                  std::chrono::sys_days(std::chrono::year(2014) / 3 / 15));
    }
    // A range whose start lies beyond its end must give no rows, not fail.
    EXPECT_THAT(found({"", "FID > 1 and FID < 1"}), ElementsAre());
    // A bound between two ids must keep row 1: rounded up to 1, "FID > 1" would begin at row 2 and
    // give 9. Rows 1 and 2 both lack a day, and the limit keeps the first.
    EXPECT_THAT(found({"", "FID > 0.5 and day is null limit 1"}), ElementsAre(8));
    // The list runs backwards, yet the rows must come in the order of FID.
    EXPECT_THAT(found({"", "FID in (2, 0)", "FID"}), ElementsAre(7, 9));
    // The first envelope holds the point at 0 and the second the one at 200. The point at 255 lies
    // in neither.
    Query_filter boxes("", "depth > 0");
    boxes.set_search_envelopes({{-1, -1, 1, 1}, {199, -1, 201, 1}});
    EXPECT_THAT(found(boxes), ElementsAre(7, 8));
    // The index answers with the numbers in its file, which count from 1, so the point at x = 200
    // is 2 here but row 1 in the table.
    EXPECT_THAT(Shape_file::Bin_index(folder.file("WELLS.SBN")).search({190, 0, 210, 1}),
                ElementsAre(2));

    // An unknown name with a line break in it. The report must show the break as "?" so that it
    // stays on one line.
    folder.write("WELLS.CPG", "UTOPIAN-8\n1");
    // The sink is a plain function pointer, so its lambda can capture nothing and needs a static
    // to write to. It is taken out again before the first ASSERT, which might leave the test
    // early.
    static std::string reported;
    Common::set_report_sink([](const char* text) { reported += text; });
    Shape_file::Shape_file file;
    const bool is_open = file.open(folder.file("WELLS.SHP"));
    Common::set_report_sink(nullptr);
    ASSERT_TRUE(is_open);
    EXPECT_THAT(reported, testing::HasSubstr("\"UTOPIAN-8?1\""));
    ASSERT_TRUE(file.export_to_database(folder.file("copy")));
    EXPECT_EQ(Database::open_database(folder.file("copy"))->open<Table>("wells")->get_row_count(),
              3);
    // Records count from 0, so 3 is the first number past the end.
    EXPECT_THROW(file.get_geometry(3), std::runtime_error);
    EXPECT_THROW(add_shapefile(database, folder.file("none.shp")), std::runtime_error);
}

// A database that someone hands over may name a shapefile in its schema. Reading it must fail in
// the copy, whether the query goes to the table itself or to a full-text table on top of it, while
// the database in which the table was made still reads it.
TEST(Shape_file, is_read_for_no_file_that_comes_with_a_table_of_it) {
    const Testing::Temporary_folder folder;
    folder.write("wells.csvt", "WKT,String");
    translate(folder.write("wells.csv", "WKT,name\nPOINT(1 2),secret\n"), folder.file("wells.shp"),
              "");
    register_shape_file_as_database_extension();
    const auto made =
        Database::create_database(folder.file("made"), Geodatabase::Create_option::fail_existing);
    const std::string table = add_shapefile(made, folder.file("wells.shp"))->describe().get_name();
    // With content=, FTS4 stores no texts of its own but fetches them from the named table.
    // Selecting from spy therefore reads the shapefile indirectly.
    made->get_connection_().connection().execute("create virtual table spy using fts4(content='" +
                                                 table + "', name)");
    const auto read = [&](const std::string& file, const std::string& from) {
        const auto database = Database::open_database(folder.file(file));
        Sqlite_rs::Statement rows =
            database->get_connection_().connection().prepare("select name from " + from);
        return rows.step() ? std::string(rows[0].text()) : "";
    };
    // The table made on this thread must also be readable when the database is opened on another
    // one.
    std::thread([&] { EXPECT_EQ(read("made", table), "secret"); }).join();
    // Closed before the copy is taken, so that the file is complete.
    Database::close(made);
    std::filesystem::copy(folder.file("made"), folder.file("received"));
    for (const std::string& from : {table, std::string("spy")})
        EXPECT_THROW(read("received", from), Common::Sqlite_error_exception) << from;
}

// The ferry runs from 179.9 to -179.9, which is 0.2 degrees across the date line and not 359.8 the
// other way. The line from -80 to 80 is long but spans less than half the globe, so it must not be
// taken for a jump.
TEST(Shape_file, a_line_that_jumps_across_the_date_line_is_found_there) {
    const Testing::Temporary_folder folder;
    folder.write("ferries.csvt", "WKT,Integer(4)");
    const std::string source =
        folder.write("ferries.csv", "WKT,number\n\"LINESTRING(179.9 0,-179.9 0)\",1\n"
                                    "\"LINESTRING(0 0,1 0)\",2\n\"LINESTRING(-80 0,80 0)\",3\n");
    translate(source, folder.file("ferries.shp"), "-a_srs EPSG:4326");
    const auto database = Database::create_memory_database();
    register_shape_file_as_database_extension(database);
    const auto table = add_shapefile(database, folder.file("ferries.shp"));
    Query_filter filter;
    // The window lies between 179.9 and 180, beyond both ends of the ferry's stored coordinates. A
    // comparison with the plain box from -179.9 to 179.9 would miss it.
    filter.set_intersects(std::make_shared<Geometry::Envelope>(179.95, -1, 179.97, 1));
    Cursor rows = table->query(filter);
    ASSERT_TRUE(rows.next());
    const auto ferry = rows[table->describe().get_field_name(Value_type::geometry)].get_geometry();
    EXPECT_NEAR(ferry->calculate_length_2D(), 0.2, 1e-9);
    EXPECT_FALSE(rows.next());
}

// The middle of this map of Brazil's is at 5,000,000.
TEST(Shape_file, an_index_finds_lines_across_the_edge_of_any_map) {
    // The cable spans 23 million metres, more than half of the roughly 40 million around the
    // globe, so it runs across the edge of the map. The window from -7 to -6 million lies on that
    // way, though outside the stored range from 1 to 24 million.
    const Testing::Temporary_folder folder;
    folder.write("cables.csvt", "WKT,Integer(4)");
    translate(folder.write("cables.csv",
                           "WKT,number\n\"LINESTRING(1000000 10000000,24000000 10100000)\",1\n"),
              folder.file("cables.shp"), "-a_srs EPSG:5641");
    const auto header = [](std::uint32_t length) {
        const auto side = [](float at) { return std::bit_cast<std::uint32_t>(at); };
        return words({9994, 0, 0, 0, 0, 0, length / 2, 1, side(1e6F), side(1e7F), side(2.4e7F),
                      side(1.01e7F)}) +
               std::string(52, 0);
    };
    // The one feature fills the grid from 0 to 255 both ways. Its record begins at byte 116, word
    // 58, after 100 bytes of header and 16 of root.
    folder.write("cables.sbn", header(132) + words({1, 4, 2, 1}) + words({2, 4, 0x0000FFFF, 1}));
    folder.write("cables.sbx", header(116) + words({50, 4, 58, 4}));
    const auto database = Database::create_memory_database();
    register_shape_file_as_database_extension(database);
    const auto table = add_shapefile(database, folder.file("cables.shp"));
    // Makes sure that the query below has an index to go by, since the index is what is being
    // tested.
    EXPECT_TRUE(table->has_spindex());
    Query_filter filter;
    filter.set_intersects(std::make_shared<Geometry::Envelope>(-7e6, 9e6, -6e6, 11e6));
    EXPECT_TRUE(table->query(filter).next());
}

// A shape with M alone must be registered as 5, distinct from the 4 of one that has Z and M.
TEST(Shape_file, registers_the_dimension_of_its_shapes) {
    const Testing::Temporary_folder folder;
    folder.write("wells.csvt", "WKT,Integer(4)");
    const std::string source = folder.write("wells.csv", "WKT,depth\nPOINT(1 2),7\n");
    const auto database = Database::create_memory_database();
    register_shape_file_as_database_extension(database);
    for (const auto& [type, dimension] :
         {std::pair("POINT", 2), {"POINTZ", 4}, {"POINTM", 5}}) { // a shape with Z has M too
        const std::string path = folder.file(type + std::string(".shp"));
        // The source has just x and y, so the creation option is what makes GDAL write the wider
        // shape types.
        translate(source, path, "-lco SHPT=" + std::string(type));
        add_shapefile(database, path);
        // The three tables share one database. The newest entry has the highest gcid and so comes
        // first.
        Cursor row = database->query("select coord_dimension from st_geometry_columns "
                                     "order by gcid desc");
        ASSERT_TRUE(row.next());
        EXPECT_EQ(row[0].as<int>(), dimension) << type;
    }
}

} // namespace Vorl_runtimecore::Data_sources::foreign_files_test

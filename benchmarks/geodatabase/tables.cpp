// 100,000 parcels with a spatial index, in a geodatabase here and in a GeoPackage through GDAL;
// then one and the same GeoPackage and shapefile read by both.

#include "core/data_sources/shape_file_module.h"
#include "core/geodatabase/database/database.h"
#include "core/geometry/model/polygon.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <ogrsf_frmts.h>

#include <numbers>

namespace tables_benchmark {
namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geodatabase;

// Both writers loop over this count and build their shapes from the same helpers, so the two
// libraries store the same rows. A side of 317 makes the grid almost square: 317 * 317 is 100,489,
// just enough for 100,000 parcels, and the last row, number 315, holds 145 of them.
constexpr int parcel_count = 100'000;
constexpr int side = 317;

// Lays the parcels out row by row, 100 m apart; the integer division picks the row. Parcel 318 is
// in column 1 of row 1, thus at (400100, 5900100).
Geometry::Point_2D center(int parcel) {
    return {4e5 + 100 * (parcel % side), 59e5 + 100 * (parcel / side)};
}

// Gives 5 to 16 vertices in clockwise order, without repeating the first at the end. The radius
// runs from 30 to 48, less than half the 100 m between centres, so no two parcels overlap.
std::vector<Geometry::Point_2D> ring(int parcel) {
    std::vector<Geometry::Point_2D> points(5 + parcel % 12);
    for (std::size_t k = 0; k < points.size(); ++k) {
        const double angle = -2 * std::numbers::pi * k / points.size();
        const double radius = 30 + (parcel + 7 * k) % 19;
        points[k] = {center(parcel).x + radius * std::cos(angle),
                     center(parcel).y + radius * std::sin(angle)};
    }
    return points;
}

// Steps through the grid by 97 parcels a query, so that the windows spread over the whole table.
// The last of 1000 queries starts at parcel 999 * 97 = 96,903, still below parcel_count; a larger
// number of queries would run off the written rows.
Geometry::Envelope_2D window(int query) {
    const Geometry::Point_2D corner = center(query * 97);
    return {corner.x, corner.y, corner.x + 400, corner.y + 400};
}

void write_ours(const std::string& path) {
    const auto database = Database::create_database(path, Create_option::replace_existing);
    Table_definition definition;
    definition.set_name("parcels");
    definition.add_field({"name", Value_type::string});
    definition.add_field({"rent", Value_type::float64});
    definition.add_field(
        {"shape", Geometry::Geometry::GEOMETRY_POLYGON, Geometry::Spatial_reference::Code(25833)});
    // The index belongs to the definition and so is there before the first row; its upkeep is part
    // of the measured write.
    definition.add_index({"", Index_definition::Index_type::spatial, "shape"});
    const auto table = database->create(definition);
    // One transaction spans all the inserts, as in write_gdal. An exception from an insert leaves
    // before the commit.
    const auto transaction = database->start_transaction();
    for (int i = 0; i < parcel_count; ++i) {
        const auto polygon = std::make_shared<Geometry::Polygon>();
        polygon->add_path(ring(i));
        // As an import, since the peer does not simplify either.
        table->insert({{"name", std::to_string(i)}, {"rent", 0.5 * i}, {"shape", polygon}}, true);
    }
    transaction->commit();
}

// Finds the driver by the file's extension, so that one function can write GeoPackages and
// shapefiles. The first registered driver that matches wins. Drivers without an extension return
// null and are passed over, and the dot keeps an extension from matching the mere tail of a longer
// one.
GDALDriver* driver_for(const std::string& path) {
    GDALAllRegister();
    for (int i = 0; i < GDALGetDriverCount(); ++i) {
        GDALDriver* const driver = GetGDALDriverManager()->GetDriver(i);
        const char* const extension = driver->GetMetadataItem(GDAL_DMD_EXTENSION);
        if (extension && path.ends_with(std::string(".") + extension))
            return driver;
    }
    throw std::runtime_error("GDAL cannot write " + path);
}

void write_gdal(const std::string& path) {
    GDALDriver* const driver = driver_for(path);
    // A vector dataset has no raster size or bands, hence the zeros. The pointer closes the
    // dataset on return, which flushes what is pending, so the file is complete for a reader and
    // the flush is timed.
    const GDALDatasetUniquePtr file(driver->Create(path.c_str(), 0, 0, 0, GDT_Unknown, nullptr));
    OGRSpatialReference reference;
    reference.importFromEPSG(25833);
    OGRLayer* const layer = file->CreateLayer("parcels", &reference, wkbPolygon);
    // The order of creation fixes the field indexes: name is 0 and rent is 1, both for SetField
    // below and in read_gdal.
    for (const auto& [name, type] : {std::pair("name", OFTString), {"rent", OFTReal}}) {
        OGRFieldDefn field(name, type);
        layer->CreateField(&field);
    }
    if (layer->StartTransaction() != OGRERR_NONE)
        throw std::runtime_error("GDAL could not begin");
    for (int i = 0; i < parcel_count; ++i) {
        OGRFeature feature(layer->GetLayerDefn());
        feature.SetField(0, std::to_string(i).c_str());
        feature.SetField(1, 0.5 * i);
        const auto points = ring(i);
        auto* const outline = new OGRLinearRing;
        // The cast holds only while Point_2D is laid out like OGRRawPoint, as two doubles with x
        // first.
        outline->setPoints(int(points.size()), reinterpret_cast<const OGRRawPoint*>(points.data()));
        // ring() leaves its first vertex unrepeated, whereas OGR wants it again at the end.
        outline->closeRings();
        auto* const polygon = new OGRPolygon;
        // The Directly calls take ownership: the polygon owns the ring and the feature owns the
        // polygon, so neither is deleted here.
        polygon->addRingDirectly(outline);
        feature.SetGeometryDirectly(polygon);
        if (layer->CreateFeature(&feature) != OGRERR_NONE)
            throw std::runtime_error("GDAL could not write");
    }
    if (layer->CommitTransaction() != OGRERR_NONE)
        throw std::runtime_error("GDAL could not commit");
}

// Written on first use.
std::string file(const std::string& extension) {
    // Being static, the folder is shared by all the reading benchmarks, and a file written for one
    // of them is found again by the next.
    static const Testing::Temporary_folder folder;
    const std::string path = folder.file("parcels." + extension);
    // GDAL writes whatever is not a geodatabase. Where both libraries read the same extension,
    // they thus read the very same file.
    if (!std::filesystem::exists(path))
        extension == "geodatabase" ? write_ours(path) : write_gdal(path);
    return path;
}

// The temporary folder lives to the end of the full expression, so it outlasts the writer's call;
// making and destroying it is timed along with the writing.
void write(benchmark::State& state, void (*writer)(const std::string&), const char* name) {
    for (auto _ : state)
        writer(Testing::Temporary_folder().file(name));
}

// Without queries, all rows.
void read_ours(benchmark::State& state, const std::string& extension, int queries) {
    Data_sources::register_shape_file_as_database_extension();
    const auto table =
        extension == "shp"
            ? Data_sources::add_shapefile(Database::create_memory_database(), file(extension))
            : Database::open_database(file(extension))->open<Table>("parcels");
    // Asked for by type because only write_ours chooses the name "shape"; in the other formats the
    // geometry field may be called something else.
    const std::string shape_field = table->describe().get_field_name(Value_type::geometry);
    for (auto _ : state) {
        double count = 0;
        // Zero queries still make one pass, which then runs without a filter.
        for (int query = 0; query < std::max(queries, 1); ++query) {
            Query_filter filter;
            if (queries > 0)
                filter.set_intersects(std::make_shared<Geometry::Envelope>(window(query)));
            Cursor rows = table->query(filter);
            // Bound once per cursor and read again after each next(), which saves looking the
            // fields up by name for each row.
            const Bound_row_value name = rows["name"], rent = rows["rent"],
                                  shape = rows[shape_field];
            // The test holds for each row the writers produce, so it counts rows while forcing all
            // three values to be read. A parcel that meets several windows counts once for each.
            while (rows.next())
                count += !name.as<std::string>().empty() && rent.as<double>() >= 0 &&
                         shape.get_geometry();
        }
        state.counters["rows"] = count;
    }
}

void read_gdal(benchmark::State& state, const std::string& extension, int queries) {
    // Opened before the timed loop, as in read_ours, so only the reading is measured.
    const GDALDatasetUniquePtr source(GDALDataset::Open(file(extension).c_str(), GDAL_OF_VECTOR));
    OGRLayer& layer = *source->GetLayer(0);
    for (auto _ : state) {
        double count = 0;
        for (int query = 0; query < std::max(queries, 1); ++query) {
            // The filter stays on the layer until the next query replaces it. Starting the loop
            // over the layer rewinds it, so each pass sees the rows from the beginning.
            if (const Geometry::Envelope_2D box = window(query); queries > 0)
                layer.SetSpatialFilterRect(box.xmin, box.ymin, box.xmax, box.ymax);
            for (const auto& row : layer)
                count += *row->GetFieldAsString(0) && row->GetFieldAsDouble(1) >= 0 &&
                         row->GetGeometryRef();
        }
        // The same counter as in read_ours, so that the two row counts can be compared in the
        // output.
        state.counters["rows"] = count;
    }
}

// Initialising this constant registers the cases before main runs; its value is not used.
const bool registered = [] {
    const auto add = [](const std::string& name, auto... call) {
        benchmark::RegisterBenchmark(name.c_str(), call...)->Unit(benchmark::kMillisecond);
    };
    // The extension of the name matters for GDAL, as driver_for goes by it.
    add("write/ours", write, write_ours, "a.geodatabase");
    add("write/gdal", write, write_gdal, "a.gpkg");
    // The first two cases give each library its own format; the last two give both the same file.
    // Only the first entry spells out the tuple type, from which the others are converted.
    for (const auto& [work, ours, theirs, queries] :
         {std::tuple<std::string, std::string, std::string, int>("read", "geodatabase", "gpkg", 0),
          {"spatial_queries", "geodatabase", "gpkg", 1000},
          {"read_geopackage", "gpkg", "gpkg", 0},
          {"scan_shapefile", "shp", "shp", 0}}) {
        add(work + "/ours", read_ours, ours, queries);
        add(work + "/gdal", read_gdal, theirs, queries);
    }
    return true;
}();

} // namespace
} // namespace tables_benchmark

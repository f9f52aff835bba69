// 100,000 features of a GeoPackage, found and walked through the public iterator, beside GDAL
// reading the same file. And a service's reply of as many stored in a new feature cache, beside
// GDAL's translation of GeoJSON into a GeoPackage, which keeps no history.

#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "testing/gdb/survey.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <gdal.h>
#include <gdal_utils.h>
#include <ogr_api.h>

namespace {

using namespace VorlRuntimeQt;

// Times a walk over 100,000 point features, with and without reading a name and a place from each,
// and the storing of as many in a new file, in our code and in GDAL. files() prepares the GeoJSON
// and the package made from it, for both walks and for GDAL's import; our import takes a reply
// built by the test helpers. The walks open the package before the loop, so an iteration is one
// complete pass over the rows.
constexpr int tree_count = 100'000;

std::string trees_as_geojson() {
    std::string text = R"({"type": "FeatureCollection", "features": [)";
    // Tree i stands at 13 + i * 1e-5 degrees east, written with six decimals, so the first is at
    // 13.000010 and the last at 14.000000. Its number also gives the height: tree 7 is 7.5 high.
    for (int i = 1; i <= tree_count; ++i)
        text += QString(R"(%1{"type": "Feature", "geometry": {"type": "Point", "coordinates": )"
                        R"([%2, 53]}, "properties": {"Name": "tree %3", "Kind": 1, )"
                        R"("Height": %3.5, "Planted": "1990-05-01T00:00:00Z"}})")
                    .arg(i > 1 ? "," : "", QString::number(13 + i * 1e-5, 'f'), QString::number(i))
                    .toStdString();
    return text + "]}";
}

void translate(const std::string& geojson, const std::string& path) {
    GDALAllRegister();
    GDALDatasetH source = GDALOpenEx(geojson.c_str(), GDAL_OF_VECTOR, nullptr, nullptr, nullptr);
    // Closing the returned dataset writes out what is pending, so the package is complete when the
    // function returns.
    GDALClose(GDALVectorTranslate(path.c_str(), nullptr, 1, &source, nullptr, nullptr));
    GDALClose(source);
}

// Members are initialized in the order of their declaration, before the constructor's body. The
// folder has to come first, as the other two are made with it, and both must exist before
// translate uses them.
struct Files {
    Files() { translate(geojson, package); }

    Testing::Temporary_folder folder;
    std::string geojson = folder.write("trees.geojson", trees_as_geojson());
    std::string package = folder.file("trees.gpkg");
};

// Made at the first call and kept until the program ends. Callers ask for it before their timed
// loops, so the making is not measured.
const Files& files() {
    static const Files made;
    return made;
}

// With `reads` each feature is asked for its name and its place.
void walk_ours(benchmark::State& state, bool reads) {
    const Geodatabase package(QString::fromStdString(files().package));
    GeodatabaseFeatureTable* const table = package.geodatabaseFeatureTables().first();
    const QString name = "Name";
    for (auto _ : state) {
        // The query for the ids belongs to the timed work, as does the start of GDAL's reading in
        // the other walk.
        const std::unique_ptr<FeatureTableIterator> rows(
            GeodatabaseFeatureTableIterator::overFoundIds(table, table->queryIdsAndWait({}), {}));
        if (rows->size() != tree_count)
            return state.SkipWithError("rows are missing");
        while (rows->hasNext()) {
            const std::unique_ptr<Feature> feature(rows->next());
            if (reads) {
                benchmark::DoNotOptimize(feature->attributeValue(name).toString());
                benchmark::DoNotOptimize(Point(feature->geometry()).x());
            }
        }
    }
}

void walk_gdal(benchmark::State& state, bool reads) {
    GDALDatasetH package =
        GDALOpenEx(files().package.c_str(), GDAL_OF_VECTOR, nullptr, nullptr, nullptr);
    OGRLayerH layer = GDALDatasetGetLayer(package, 0);
    // Looked up once for all features, while our walk passes the name with each.
    const int name = OGR_L_FindFieldIndex(layer, "Name", true);
    for (auto _ : state) {
        // Without the reset the second iteration would start at the end of the layer and find
        // nothing.
        OGR_L_ResetReading(layer);
        while (OGRFeatureH feature = OGR_L_GetNextFeature(layer)) {
            if (reads) {
                // The text and the geometry belong to the feature: they are not freed here, and
                // must be used before it is destroyed.
                benchmark::DoNotOptimize(OGR_F_GetFieldAsString(feature, name));
                benchmark::DoNotOptimize(OGR_G_GetX(OGR_F_GetGeometryRef(feature), 0));
            }
            OGR_F_Destroy(feature);
        }
    }
    GDALClose(package);
}

void import_ours(benchmark::State& state) {
    const std::string reply = Testing::reply_with_trees(tree_count);
    for (auto _ : state) {
        const Testing::Temporary_folder folder;
        Testing::write_survey(folder.file("trees.geodatabase"), reply);
    }
}

void import_gdal(benchmark::State& state) {
    const std::string geojson = files().geojson;
    for (auto _ : state) {
        // A new folder for each iteration, so the translation does not meet the package of the one
        // before.
        const Testing::Temporary_folder folder;
        translate(geojson, folder.file("trees.gpkg"));
    }
}

BENCHMARK_CAPTURE(walk_ours, , false)->Name("walk_features/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(walk_gdal, , false)->Name("walk_features/gdal")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(walk_ours, , true)->Name("read_features/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(walk_gdal, , true)->Name("read_features/gdal")->Unit(benchmark::kMillisecond);
BENCHMARK(import_ours)->Name("import_features/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(import_gdal)->Name("import_features/gdal")->Unit(benchmark::kMillisecond);

} // namespace

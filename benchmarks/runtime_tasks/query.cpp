// 10,000 parcels of 5 to 84 vertices and five attributes, from text in memory to features that are
// all kept: as the reply to a query here, and as GeoJSON through GDAL.

#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/tasks/query/feature_set.h"

#include <benchmark/benchmark.h>
#include <ogrsf_frmts.h>

#include <numbers>
#include <random>

namespace {

constexpr int parcel_count = 10'000;

// Builds both texts from the same rings and values, so that the two readers face the same numbers
// and differ only in the wrapping around them.
struct Parcel_texts {
    QByteArray reply;
    QByteArray geojson;
    // Counts each ring without the repeated point that closes it.
    int vertex_count = 0;

    Parcel_texts() {
        // The seed is fixed and the generator's sequence is laid down by the standard, so the
        // sizes and radii repeat from run to run.
        std::mt19937 random(1);
        QByteArrayList ours, theirs;
        for (int i = 0; i < parcel_count; ++i) {
            const int size = 5 + random() % 80;
            QByteArrayList ring;
            for (int k = 0; k < size; ++k) {
                // The negative sign makes the points run clockwise.
                const double angle = -2 * std::numbers::pi * k / size;
                // The generator gives up to 4294967295, so the radius lies between 4e-4 and about
                // 5.07e-4 degrees.
                const double radius = 4e-4 + random() / 4e13;
                ring.append('[' + QByteArray::number(i / 1e3 + radius * std::cos(angle), 'f', 8) +
                            ',' + QByteArray::number(53 + radius * std::sin(angle), 'f', 8) + ']');
            }
            // The first point is repeated at the end to close the ring.
            const QByteArray rings = "[[" + ring.join(',') + ',' + ring.first() + "]]";
            // One arg call replaces every %1: parcel 7 gets the id 7, the owner "Müller 7" and the
            // area 7.25.
            const QByteArray values =
                QString(R"({"id":%1,"owner":"Müller %1","area":%1.25,"use":"garden","since":null})")
                    .arg(i)
                    .toUtf8();
            ours.append(R"({"attributes":)" + values + R"(,"geometry":{"rings":)" + rings + "}}");
            theirs.append(R"({"type":"Feature","properties":)" + values +
                          R"(,"geometry":{"type":"Polygon","coordinates":)" + rings + "}}");
            vertex_count += size;
        }
        reply = R"({"spatialReference":{"wkid":4326},"features":[)" + ours.join(',') + "]}";
        geojson = R"({"type":"FeatureCollection","features":[)" + theirs.join(',') + "]}";
    }
};

// `read` gives the number of vertices.
template <class Read>
void measure_reading(benchmark::State& state, Read read) {
    // Each reader type instantiates this template with a static of its own. The texts are
    // therefore built once per reader, before its first timing, and kept for later calls.
    static const Parcel_texts parcels;
    for (auto _ : state) {
        if (read(parcels) != parcels.vertex_count)
            state.SkipWithError("wrong polygons");
    }
}

void query_reply_ours(benchmark::State& state) {
    using namespace VorlRuntimeQt;
    measure_reading(state, [](const Parcel_texts& parcels) {
        FeatureSet features;
        features.fromJsonUtf8(parcels.reply);
        int vertex_count = 0;
        // The sum is compared with vertex_count as it is, which requires pointCount to leave out
        // the closing point.
        for (const Graphic* const parcel : features.graphics())
            vertex_count += Polygon(parcel->geometry()).pointCount();
        return vertex_count;
    });
}
BENCHMARK(query_reply_ours)->Name("features_of_a_query_reply/ours");

void query_reply_gdal(benchmark::State& state) {
    // The drivers must be registered before Open can recognise GeoJSON.
    GDALAllRegister();
    measure_reading(state, [](const Parcel_texts& parcels) {
        const char* const path = "/vsimem/parcels.geojson";
        auto* const bytes = reinterpret_cast<GByte*>(const_cast<char*>(parcels.geojson.data()));
        // With false, GDAL does not take over the bytes; they belong to the static texts, which
        // outlive the dataset. Closing ends only this handle, and the file stays available under
        // its path.
        VSIFCloseL(VSIFileFromMemBuffer(path, bytes, parcels.geojson.size(), false));
        // Declared before the features, so that it is closed after they are freed.
        const GDALDatasetUniquePtr file(GDALDataset::Open(path, GDAL_OF_VECTOR));
        std::vector<OGRFeatureUniquePtr> features;
        int vertex_count = 0;
        // GetNextFeature hands each feature over to the caller, and null ends the loop.
        while (OGRFeature* const parcel = file->GetLayer(0)->GetNextFeature()) {
            features.emplace_back(parcel);
            // GDAL counts the closing point too, hence the subtraction.
            vertex_count +=
                parcel->GetGeometryRef()->toPolygon()->getExteriorRing()->getNumPoints() - 1;
        }
        return vertex_count;
    });
}
BENCHMARK(query_reply_gdal)->Name("features_of_a_query_reply/GDAL");

} // namespace

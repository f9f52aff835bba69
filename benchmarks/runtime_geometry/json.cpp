// 10,000 parcels of 5 to 84 vertices, from geometry JSON to public geometries: as the array of one
// reply, and as a text each with its spatial reference. QJsonDocument's values go into the same
// polygons by the shortest way, a whole ring at a time.

#include "core/common/json_parser.h"
#include "core/geometry/model/polygon.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

namespace {

using namespace VorlRuntimeQt;
using Vorl_runtimecore::Common::JSON_parser;
using Vorl_runtimecore::Common::JSON_token;

// Times the making of public polygons from JSON, by our token parser and by QJsonDocument. Parcels
// writes the same 10,000 parcels in two forms, as one array and as separate texts. Each benchmark
// gives measure a callable that appends a geometry per parcel; measure times it and afterwards
// checks the polygons of the last iteration. The Qt side goes through polygon_of, which fills core
// polygons directly.
constexpr int parcel_count = 10'000;

struct Parcels {
    QByteArray reply;
    QStringList texts;
    int vertex_count = 0;

    Parcels() {
        std::mt19937 random(1);
        QByteArrayList elements;
        for (int i = 0; i < parcel_count; ++i) {
            const int size = 5 + random() % 80;
            QByteArrayList ring;
            for (int k = 0; k < size; ++k) {
                // With y upwards the negative angles run clockwise: a quarter of the way round,
                // the vertex lies below the centre. The angle moves steadily, so the ring does not
                // cross itself although each vertex has its own radius, from 50 to about 60.7.
                const double angle = -2 * std::numbers::pi * k / size;
                const double radius = 50 + random() / 4e8;
                const double x = 5e5 + 90 * i + radius * std::cos(angle);
                const double y = 4e6 + radius * std::sin(angle);
                ring.append('[' + QByteArray::number(x, 'f', 4) + ',' +
                            QByteArray::number(y, 'f', 4) + ']');
            }
            // The ring is closed by repeating its first vertex, which vertex_count leaves out. The
            // object's last brace is still missing, so that a text can add its spatial reference
            // before closing.
            const QByteArray rings = R"({"rings":[[)" + ring.join(',') + ',' + ring.first() + "]]";
            elements.append(rings + '}');
            texts.append(rings + R"(,"spatialReference":{"wkid":102100}})");
            vertex_count += size;
        }
        reply = '[' + elements.join(',') + ']';
    }
};

// `read` appends the polygons of the parcels to a list.
template <class Read>
void measure(benchmark::State& state, Read read) {
    // Each callable has a type of its own, so each benchmark has its own parcels; the fixed seed
    // makes them equal. They are built before the timed loop.
    static const Parcels parcels;
    std::vector<Geometry> polygons;
    for (auto _ : state) {
        // Destroys the polygons of the previous iteration within the timed loop, but keeps the
        // vector's storage.
        polygons.clear();
        read(parcels, polygons);
    }
    int vertex_count = 0;
    for (const Polygon polygon : polygons)
        vertex_count += polygon.pointCount();
    if (polygons.size() != parcel_count || vertex_count != parcels.vertex_count)
        state.SkipWithError("wrong polygons");
}

Geometry polygon_of(const QJsonObject& json) {
    // Static to keep its storage from ring to ring and from call to call, which rules out calls
    // from several threads at once.
    static std::vector<Core_geometry::Point_2D> points;
    const auto polygon = std::make_shared<Core_geometry::Polygon>();
    for (const QJsonValue& ring : json[QLatin1String("rings")].toArray()) {
        points.clear();
        for (const QJsonValue& element : ring.toArray()) {
            const QJsonArray vertex = element.toArray();
            points.push_back({vertex[0].toDouble(), vertex[1].toDouble()});
        }
        // Needs a ring of at least one vertex; the parcels have five or more.
        points.pop_back(); // the first once more
        polygon->add_path(points);
    }
    // Elements of the one reply have no spatial reference. Qt gives an undefined value for a
    // missing key, and its toInt() is 0.
    const int wkid = json[QLatin1String("spatialReference")][QLatin1String("wkid")].toInt();
    return Geometry_impl::create(polygon, SpatialReference(wkid));
}

void one_reply_ours(benchmark::State& state) {
    measure(state, [](const Parcels& parcels, std::vector<Geometry>& polygons) {
        auto json = JSON_parser::borrowing({parcels.reply.begin(), parcels.reply.end()});
        // Steps onto the start of the array. In the loop each step reaches the start of an
        // element, from which readGeometry goes on; it has to stop at that element's end for the
        // next step to find another element or the end of the array.
        json.next_token();
        while (json.next_token() != JSON_token::end_array)
            polygons.push_back(GeometryEngine::readGeometry(json));
    });
}
BENCHMARK(one_reply_ours)->Name("polygons_of_one_reply/ours");

void one_reply_qt(benchmark::State& state) {
    measure(state, [](const Parcels& parcels, std::vector<Geometry>& polygons) {
        // The array shares the parsed data, so it stays valid after the temporary document is
        // gone.
        for (const QJsonValue& element : QJsonDocument::fromJson(parcels.reply).array())
            polygons.push_back(polygon_of(element.toObject()));
    });
}
BENCHMARK(one_reply_qt)->Name("polygons_of_one_reply/QJsonDocument");

void own_texts_ours(benchmark::State& state) {
    measure(state, [](const Parcels& parcels, std::vector<Geometry>& polygons) {
        for (const QString& text : parcels.texts)
            polygons.push_back(GeometryEngine::fromJsonToGeometry(text));
    });
}
BENCHMARK(own_texts_ours)->Name("polygons_of_a_text_each/ours");

void own_texts_qt(benchmark::State& state) {
    measure(state, [](const Parcels& parcels, std::vector<Geometry>& polygons) {
        // The texts are UTF-16 and fromJson takes UTF-8, so the conversion is part of the timed
        // work.
        for (const QString& text : parcels.texts)
            polygons.push_back(polygon_of(QJsonDocument::fromJson(text.toUtf8()).object()));
    });
}
BENCHMARK(own_texts_qt)->Name("polygons_of_a_text_each/QJsonDocument");

} // namespace

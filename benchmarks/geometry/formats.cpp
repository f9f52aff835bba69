// Reading 10,000 parcels of 5 to 84 vertices, in metres to a tenth of a millimetre. GEOS reads WKB
// in each binary case; RapidJSON's SAX reader only collects the vertices of each polygon.

#include "core/common/json_parser.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/model/polygon.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <benchmark/benchmark.h>
#include <geos/geom/Geometry.h>
#include <geos/io/WKBReader.h>
#include <rapidjson/reader.h>

#include <numbers>
#include <random>

namespace formats_benchmark {
namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Geometry;
using Blobs = std::vector<std::shared_ptr<Byte_buffer>>;

constexpr Geometry_type polygon_type = Polygon::GEOMETRY_POLYGON;

// Holds the same polygons in four encodings, so that the readers differ in format but not in
// content. The fixed seed repeats them from run to run.
struct Parcels {
    Spatial_reference_precision_descriptor grid;
    Blobs wkb, shapes, compressed;
    std::string json; // an array of them

    Parcels() {
        grid.set_grid_params(-2e7, -2e7, 1e4);
        std::mt19937 random(1);
        for (int i = 0; i < 10'000; ++i) {
            std::vector<Point_2D> points(5 + random() % 80);
            for (std::size_t k = 0; k < points.size(); ++k) {
                const double angle = -2 * std::numbers::pi * k / points.size();
                // random() stays below 2^32, so the radius lies between 50 and about 60.7.
                const double radius = 50 + random() / 4e8;
                points[k] = {5e5 + 90 * i + radius * std::cos(angle),
                             4e6 + radius * std::sin(angle)};
            }
            const auto polygon = std::make_shared<Polygon>();
            polygon->add_path(points);
            wkb.push_back(
                Operator_export_to_WKB::local()->execute(write_as_polygon, *polygon, nullptr));
            shapes.push_back(
                Operator_export_to_vorl_shape::local()->execute(0, polygon.get(), nullptr));
            // The grid used here must be the one given to the reader again, which is why it is
            // kept as a member.
            compressed.push_back(export_to_zq_shape_function(*polygon, 0, grid, nullptr, nullptr));
            // The first polygon is preceded by the opening bracket and each later one by a comma,
            // which makes the text one array.
            json += i ? ',' : '[';
            json += Operator_export_to_JSON::local()->execute(6 << 13, polygon, nullptr, nullptr);
        }
        json += ']';
    }
};

// Built by the first benchmark that runs, not at registration.
const Parcels& parcels() {
    static const Parcels instance;
    return instance;
}

// Fetches the input ahead of the timed loop, so that encoding the parcels is never measured. The
// work is captured by value, as it must outlive this call.
template <class Work>
void add_case(const std::string& name, Work work) {
    benchmark::RegisterBenchmark(name.c_str(), [work](benchmark::State& state) {
        const Parcels& input = parcels();
        for (auto _ : state)
            work(input);
    });
}

// Registers a pair of cases. The member pointer selects which encoding our operator reads, while
// the GEOS case reads the WKB whatever the format, as a common yardstick.
template <class Operator, class Reader>
void add_binary_case(const std::string& work, Blobs Parcels::*blobs, Reader read) {
    add_case(work + "/ours", [=](const Parcels& input) {
        const auto reader = Operator::local();
        for (const auto& blob : input.*blobs)
            benchmark::DoNotOptimize(read(*reader, *blob));
    });
    add_case(work + "/geos", [](const Parcels& input) {
        geos::io::WKBReader reader;
        for (const auto& blob : input.wkb)
            benchmark::DoNotOptimize(
                reader.read(reinterpret_cast<const unsigned char*>(blob->data()), blob->size()));
    });
}

// The base class accepts the events not handled here, such as keys and array ends, and ignores
// them.
struct Vertex_handler : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Vertex_handler> {
    bool Double(double value) {
        values.push_back(value);
        return true;
    }
    // A coordinate written without a fraction arrives as an integer. The unsigned case is enough
    // here, since the coordinates are positive and far below 2^32.
    bool Uint(unsigned value) { return Double(value); }
    // The end of an object is taken as the end of a polygon, so an object nested in one would
    // split its values. The copy stands for the polygon a real reader would build; clearing keeps
    // the capacity for the next.
    bool EndObject(rapidjson::SizeType) {
        benchmark::DoNotOptimize(std::vector(values));
        values.clear();
        return true;
    }

    std::vector<double> values;
};

void read_json(const Parcels& input) {
    const auto reader = Operator_import_from_JSON::local();
    auto parser = Common::JSON_parser::borrowing(input.json);
    // Steps onto the opening bracket. From there each next_token() gives either the start of a
    // polygon or the end of the array, which relies on import_geometry stopping at the last token
    // of its polygon.
    parser.next_token();
    while (parser.next_token() != Common::JSON_token::end_array)
        benchmark::DoNotOptimize(reader->import_geometry(0, polygon_type, parser, nullptr));
}

void read_json_with_rapidjson(const Parcels& input) {
    Vertex_handler handler;
    rapidjson::StringStream stream(input.json.c_str());
    // Full precision makes RapidJSON round each number correctly; its default is faster but may be
    // off in the last digits.
    if (rapidjson::Reader().Parse<rapidjson::kParseFullPrecisionFlag>(stream, handler).IsError())
        throw std::logic_error("the text is no JSON");
}

void read_json_with_qt(const Parcels& input) {
    // Wraps the text without copying it, so input.json has to outlive this array.
    const auto text = QByteArray::fromRawData(input.json.data(), int(input.json.size()));
    std::vector<Point_2D> points;
    for (const QJsonValue& parcel : QJsonDocument::fromJson(text).array()) {
        Polygon polygon;
        for (const QJsonValue& ring : parcel[QLatin1String("rings")].toArray()) {
            // One vector serves all the rings, which saves an allocation for each.
            points.clear();
            for (const QJsonValue& vertex : ring.toArray())
                points.push_back({vertex[0].toDouble(), vertex[1].toDouble()});
            polygon.add_path(points);
        }
        benchmark::DoNotOptimize(polygon);
    }
}

const bool registered = [] {
    const auto read_polygon = [](const auto& reader, const Byte_buffer& blob) {
        return reader.execute(0, polygon_type, blob, nullptr);
    };
    add_binary_case<Operator_import_from_WKB>("read_wkb", &Parcels::wkb, read_polygon);
    add_binary_case<Operator_import_from_vorl_shape>("read_shape", &Parcels::shapes, read_polygon);
    // This operator takes the grid in place of the geometry type, hence a reader of its own. By
    // then parcels() only returns the existing instance.
    add_binary_case<Operator_import_from_zq_shape>(
        "read_compressed", &Parcels::compressed, [](const auto& reader, const Byte_buffer& blob) {
            return reader.execute(parcels().grid, blob, nullptr);
        });
    add_case("read_json/ours", read_json);
    add_case("read_json/rapidjson", read_json_with_rapidjson);
    add_case("read_json/qt", read_json_with_qt);
    return true;
}();

} // namespace
} // namespace formats_benchmark

// Length, area and bounds of polygons with ten million vertices in all, none of them cached. The
// peer keeps no length or area, and has its bounds computed from each ring's coordinates.

#include "core/geometry/model/polygon.h"

#include <benchmark/benchmark.h>
#include <geos/geom/CoordinateSequence.h>
#include <geos/geom/GeometryFactory.h>
#include <geos/geom/Polygon.h>

#include <numbers>
#include <random>

namespace {

using namespace Vorl_runtimecore::Geometry;

// Holds the same rings twice, so that ours[i] and peer[i] describe one shape. The constructor
// compares their measures before any timing starts.
struct Polygons {
    static constexpr int count = 10'000;
    static constexpr int size = 1'000;

    std::vector<Polygon> ours;
    std::vector<std::unique_ptr<geos::geom::Polygon>> peer;

    Polygons() {
        std::mt19937 random(1);
        const auto* factory = geos::geom::GeometryFactory::getDefaultInstance();
        for (int i = 0; i < count; ++i) {
            std::vector<Point_2D> points;
            std::vector<geos::geom::Coordinate> coordinates;
            for (int k = 0; k < size; ++k) {
                // The negative angle runs the ring clockwise: k = 250 gives -pi/2, its southern
                // end. The check below divides our area by the peer's, which is never negative, so
                // ours must come out positive too.
                const double angle = -2 * std::numbers::pi * k / size;
                // The generator yields up to 4294967295, so the radius lies between 100 and about
                // 104.3.
                const double radius = 100 + random() / 1e9;
                points.push_back(
                    {5e5 + i + radius * std::cos(angle), 4e6 + radius * std::sin(angle)});
                coordinates.emplace_back(points.back().x, points.back().y);
            }
            ours.emplace_back().add_path(points);
            // GEOS wants a closed ring with the first vertex repeated at the end, while add_path
            // above took the open one.
            coordinates.push_back(coordinates.front());
            peer.push_back(factory->createPolygon(std::move(coordinates)));
            // Both limits are relative. Areas here are near 32,800, so they may differ by about
            // 3e-6.
            if (std::abs(ours[i].calculate_area_2D() / peer[i]->getArea() - 1) > 1e-10 ||
                std::abs(ours[i].calculate_length_2D() / peer[i]->getLength() - 1) > 1e-12)
                throw std::logic_error("the two libraries measure differently");
        }
    }
};

// Built on the first call, which comes from a benchmark's body before its timed loop, then shared
// by the later ones. If the constructor throws, the next call builds it again.
Polygons& polygons() {
    static Polygons instance;
    return instance;
}

// Returns true just so that constants at namespace scope can register benchmarks before main runs.
template <class Ours, class Peer>
bool compare(const std::string& work, Ours ours, Peer peer) {
    benchmark::RegisterBenchmark((work + "/ours").c_str(), [ours](benchmark::State& state) {
        std::vector<Polygon>& all = polygons().ours;
        for (auto _ : state) {
            for (Polygon& polygon : all) {
                // Without this a value kept from the constructor's check or from an earlier pass
                // could be returned instead of computed. It is also why the polygons are not const
                // here.
                polygon.notify_modified();
                benchmark::DoNotOptimize(ours(polygon));
            }
        }
    });
    benchmark::RegisterBenchmark((work + "/geos").c_str(), [peer](benchmark::State& state) {
        const auto& all = polygons().peer;
        for (auto _ : state)
            for (const auto& polygon : all)
                benchmark::DoNotOptimize(peer(*polygon));
    });
    return true;
}

const bool length = compare(
    "polygon_length", [](const Polygon& polygon) { return polygon.calculate_length_2D(); },
    [](const geos::geom::Polygon& polygon) { return polygon.getLength(); });

const bool area = compare(
    "polygon_area", [](const Polygon& polygon) { return polygon.calculate_area_2D(); },
    [](const geos::geom::Polygon& polygon) { return polygon.getArea(); });

const bool envelope = compare(
    "polygon_envelope", [](const Polygon& polygon) { return polygon.get_envelope_2D(); },
    [](const geos::geom::Polygon& polygon) {
        // The exterior ring is enough, as these polygons have no holes.
        return polygon.getExteriorRing()->getCoordinatesRO()->getEnvelope();
    });

} // namespace

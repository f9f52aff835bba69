// The area and outline of a district, and the vertices of a long geodesic.

#include "core/geometry/geodesic/operator_geodetic_area.h"
#include "core/geometry/geodesic/operator_geodetic_densify.h"
#include "core/geometry/geodesic/operator_geodetic_length.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <GeographicLib/GeodesicLine.hpp>
#include <GeographicLib/PolygonArea.hpp>
#include <benchmark/benchmark.h>

#include <numbers>

namespace {

using namespace Vorl_runtimecore::Geometry;

// 1,000 edges of some 500 m.
Polygon district() {
    std::vector<Point_2D> points;
    for (int i = 0; i < 1000; ++i) {
        // The radius steps through 0.7, 0.702 and 0.704 degrees, which gives a jagged outline
        // around longitude 10 and latitude 50. The negative angle makes it clockwise.
        const double angle = -2 * std::numbers::pi * i / 1000, radius = 0.7 + 0.002 * (i % 3);
        points.push_back({10 + radius * std::cos(angle), 50 + radius * std::sin(angle)});
    }
    Polygon polygon;
    polygon.add_path(points);
    return polygon;
}

// Serves the area and the length alike, as both operators take the same arguments.
template <class Measure>
void measure_ours(benchmark::State& state) {
    const Polygon polygon = district();
    const auto reference = Spatial_reference::create(4326);
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Measure::local()->execute(polygon, reference, Geodetic_curve::geodesic, nullptr));
}

// The flag is handed to PolygonArea as its polyline option, which leaves out the area sums.
template <bool Length_only>
void measure_peer(benchmark::State& state) {
    const Polygon polygon = district();
    for (auto _ : state) {
        GeographicLib::PolygonArea planimeter(GeographicLib::Geodesic::WGS84(), Length_only);
        // GeographicLib takes the latitude first, so y goes before x.
        for (const Point_2D point : polygon.get_points())
            planimeter.AddPoint(point.y, point.x);
        double length, area;
        // The first true counts clockwise rings as positive, which suits the order of district();
        // the second asks for a signed area.
        benchmark::DoNotOptimize(planimeter.Compute(true, true, length, area));
    }
}

void densify_ours(benchmark::State& state) {
    const auto line = std::make_shared<Polyline>();
    line->start_path(-70, 10);
    line->line_to(30, 60);
    const auto reference = Spatial_reference::create(4326);
    for (auto _ : state)
        benchmark::DoNotOptimize(Operator_geodetic_densify_by_length::local()->execute(
            line, 1000, reference, Geodetic_curve::geodesic, nullptr));
}

void densify_peer(benchmark::State& state) {
    for (auto _ : state) {
        // The same end points as in densify_ours, with latitude before longitude.
        const auto line = GeographicLib::Geodesic::WGS84().InverseLine(10, -70, 60, 30);
        // Enough vertices that no step exceeds 1000 m, both ends included. A line of 2,500 m would
        // get ceil(2.5) + 1 = 4 vertices, 833.3 m apart.
        std::vector<Point_2D> points(std::ceil(line.Distance() / 1000) + 1);
        // Dividing by one less than the size puts the first vertex at distance 0 and the last at
        // the end of the line.
        for (std::size_t i = 0; i < points.size(); ++i)
            line.Position(line.Distance() * i / (points.size() - 1), points[i].y, points[i].x);
        benchmark::DoNotOptimize(points.data());
    }
}

BENCHMARK(measure_ours<Operator_geodetic_area>)->Name("geodesic_area/ours");
BENCHMARK(measure_peer<false>)->Name("geodesic_area/geographiclib");
BENCHMARK(measure_ours<Operator_geodetic_length>)->Name("geodesic_length/ours");
BENCHMARK(measure_peer<true>)->Name("geodesic_length/geographiclib");
BENCHMARK(densify_ours)->Name("geodesic_densify/ours");
BENCHMARK(densify_peer)->Name("geodesic_densify/geographiclib");

} // namespace

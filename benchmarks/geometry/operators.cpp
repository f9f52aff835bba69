/*
 * Times buffers, distances and interior points in both engines on identical generated input. Each
 * benchmark function builds its shapes before the timed loop, so generating and converting them
 * costs nothing in the result. The generators start from fixed seeds, which gives the two
 * functions of a pair the same vertices. A shape owns a GEOS context together with the geometry
 * made in it, and the GEOS functions borrow both. Buffers and distances also report their value as
 * a counter, by which the engines can be compared.
 */
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_distance.h"
#include "core/geometry/operators/operator_label_point.h"

#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <numbers>
#include <random>

namespace {
namespace operator_cases {

using namespace Vorl_runtimecore::Geometry;

// Places the shapes far from zero, where rounding is coarser: at 5,400,000 neighbouring doubles
// are about 1e-9 apart.
constexpr Point_2D origin{500'000, 5'400'000};

// The same line or polygon for both engines.
struct Shape {
    Shape(std::vector<Point_2D> points, bool is_polygon) {
        if (is_polygon)
            ours = std::make_shared<Polygon>();
        else
            ours = std::make_shared<Polyline>();
        // This has to come before the closing vertex is appended, or our path would hold the first
        // vertex twice.
        ours->add_path(points);
        if (is_polygon)
            points.push_back(points.front());
        // Reads the points as one array of x, y pairs without z or m, so Point_2D must consist of
        // exactly two doubles in that order. The values are copied, and the vector may go
        // afterwards.
        GEOSCoordSequence* sequence = GEOSCoordSeq_copyFromBuffer_r(
            context, &points[0].x, static_cast<unsigned>(points.size()), 0, 0);
        // A ring takes over its sequence, and a polygon its ring, so the outer geometry is the one
        // handle left to destroy.
        geos = is_polygon ? GEOSGeom_createPolygon_r(
                                context, GEOSGeom_createLinearRing_r(context, sequence), nullptr, 0)
                          : GEOSGeom_createLineString_r(context, sequence);
    }
    // A copy would destroy the same handles a second time. The generators can still return a shape
    // by value, because their braced return builds it in place.
    Shape(const Shape&) = delete;
    ~Shape() {
        // The geometry has to go before the context it was made in.
        GEOSGeom_destroy_r(context, geos);
        GEOS_finish_r(context);
    }

    // Initialised before the constructor's body, where the GEOS calls already need it.
    GEOSContextHandle_t context = GEOS_init_r();
    std::shared_ptr<Multi_path> ours;
    GEOSGeometry* geos;
};

// 20,000 unit steps.
Shape wandering_line() {
    std::mt19937_64 random(1);
    std::normal_distribution<double> turn(0, 0.3);
    std::vector<Point_2D> points{origin};
    // The turn is drawn after a step, so the first one goes due east. The loop stops at 20,000
    // points including the origin, which makes 19,999 segments.
    for (double heading = 0; points.size() < 20'000; heading += turn(random))
        points.push_back(points.back() + Point_2D{std::cos(heading), std::sin(heading)});
    return {points, false};
}

// With bays, and a ragged shore.
Shape island(int vertex_count, double east) {
    std::mt19937_64 random(1);
    // The noise shrinks with the spacing of the vertices: up to 41.7 for 24 of them, but 0.05 for
    // 20,000.
    std::uniform_real_distribution<double> noise(0, 1000.0 / vertex_count);
    std::vector<Point_2D> points;
    for (int i = 0; i < vertex_count; ++i) {
        const double angle = -2 * std::numbers::pi * i / vertex_count;
        // Before the noise the radius stays between 500 and 1500. As it is positive and the angle
        // runs one way round, the ring cannot cross itself.
        const double radius =
            1000 + 300 * std::sin(3 * angle) + 200 * std::cos(7 * angle) + noise(random);
        points.push_back(origin +
                         Point_2D{east + radius * std::cos(angle), radius * std::sin(angle)});
    }
    return {points, true};
}

// The area is computed inside the timed loop here and in buffer_geos, so both sides carry that
// cost.
void buffer_ours(benchmark::State& state, double distance) {
    const Shape line = wandering_line();
    for (auto _ : state)
        state.counters["area"] = Operator_buffer::local()
                                     ->execute(line.ours, nullptr, distance, nullptr)
                                     ->calculate_area_2D();
}

void buffer_geos(benchmark::State& state, double distance) {
    const Shape line = wandering_line();
    for (auto _ : state) {
        // The last argument is the number of segments per quarter circle. 24 of them turn 3.75
        // degrees each, so at a distance of 5 the chords stay within 0.003 of the true arc.
        GEOSGeometry* buffer = GEOSBuffer_r(line.context, line.geos, distance, 24);
        double area = 0;
        GEOSArea_r(line.context, buffer, &area);
        GEOSGeom_destroy_r(line.context, buffer);
        state.counters["area"] = area;
    }
}

void distance_ours(benchmark::State& state, int vertex_count) {
    // Both islands have the same outline, as the seed is fixed, and the second lies 2,500 further
    // east.
    const Shape a = island(vertex_count, 0), b = island(vertex_count, 2500);
    const auto operation = Operator_distance::local();
    double distance = 0;
    for (auto _ : state)
        distance = operation->execute(*a.ours, *b.ours, nullptr);
    state.counters["distance"] = distance;
}

// With one side prepared beforehand, which ours does without.
void distance_geos(benchmark::State& state, int vertex_count) {
    const Shape a = island(vertex_count, 0), b = island(vertex_count, 2500);
    const GEOSPreparedGeometry* prepared = GEOSPrepare_r(a.context, a.geos);
    double distance = 0;
    for (auto _ : state)
        GEOSPreparedDistance_r(a.context, prepared, b.geos, &distance);
    // The prepared geometry refers to a.geos without owning it, so it is destroyed while the
    // island still exists.
    GEOSPreparedGeom_destroy_r(a.context, prepared);
    state.counters["distance"] = distance;
}

void interior_ours(benchmark::State& state, int vertex_count) {
    const Shape area = island(vertex_count, 0);
    const auto operation = Operator_label_point::local();
    for (auto _ : state)
        benchmark::DoNotOptimize(operation->execute(area.ours, nullptr));
}

void interior_geos(benchmark::State& state, int vertex_count) {
    const Shape area = island(vertex_count, 0);
    // The point is a new geometry that belongs to the caller, so freeing it is part of the timed
    // work.
    for (auto _ : state)
        GEOSGeom_destroy_r(area.context, GEOSPointOnSurface_r(area.context, area.geos));
}

// The empty argument would be the suffix of the generated name, which Name() replaces. The part
// before the slash is the same for both engines, so their results line up.
BENCHMARK_CAPTURE(buffer_ours, , 5)->Name("buffer_of_a_track_by_5/ours");
BENCHMARK_CAPTURE(buffer_geos, , 5)->Name("buffer_of_a_track_by_5/geos");
BENCHMARK_CAPTURE(buffer_ours, , 50)->Name("buffer_of_a_track_by_50/ours");
BENCHMARK_CAPTURE(buffer_geos, , 50)->Name("buffer_of_a_track_by_50/geos");
BENCHMARK_CAPTURE(distance_ours, , 24)->Name("distance_of_24_vertices/ours");
BENCHMARK_CAPTURE(distance_geos, , 24)->Name("distance_of_24_vertices/geos");
BENCHMARK_CAPTURE(distance_ours, , 20'000)->Name("distance_of_20000_vertices/ours");
BENCHMARK_CAPTURE(distance_geos, , 20'000)->Name("distance_of_20000_vertices/geos");
BENCHMARK_CAPTURE(interior_ours, , 24)->Name("interior_point_of_24_vertices/ours");
BENCHMARK_CAPTURE(interior_geos, , 24)->Name("interior_point_of_24_vertices/geos");
BENCHMARK_CAPTURE(interior_ours, , 20'000)->Name("interior_point_of_20000_vertices/ours");
BENCHMARK_CAPTURE(interior_geos, , 20'000)->Name("interior_point_of_20000_vertices/geos");

} // namespace operator_cases
} // namespace

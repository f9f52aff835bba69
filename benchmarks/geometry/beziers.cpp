// Lengths of cubic Béziers and the points nearest to others, against lib2geom.
//
// Each curve is built anew and none recurs before the curve data cache has dropped it.

#include "core/geometry/curves/cubic_bezier.h"

#include <2geom/bezier-curve.h>
#include <benchmark/benchmark.h>

#include <random>

namespace {

using Vorl_runtimecore::Geometry::Cubic_bezier;
using Vorl_runtimecore::Geometry::Point_2D;

using Task = std::array<Point_2D, 5>; // a curve and a point

template <class Work>
void run_on_beziers(benchmark::State& state, Work work) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> metres(0, 100);
    std::vector<Task> tasks(1000);
    for (Task& task : tasks) {
        for (Point_2D& point : task)
            point = {metres(random), metres(random)};
    }
    for (auto _ : state) {
        for (const Task& task : tasks)
            benchmark::DoNotOptimize(work(task));
    }
}

Geom::Point peer_point(Point_2D point) {
    return {point.x, point.y};
}

template <class Work>
void bezier_length(benchmark::State& state, Work work) {
    run_on_beziers(state, work);
}

template <class Work>
void bezier_nearest_point(benchmark::State& state, Work work) {
    run_on_beziers(state, work);
}

BENCHMARK_CAPTURE(bezier_length, ours,
                  [](const Task& p) { return Cubic_bezier(p.data()).calculate_length_2D(); });

// The peer is asked for a micrometre; ours gives some 1e-11 m.
BENCHMARK_CAPTURE(bezier_length, lib2geom, [](const Task& p) {
    return Geom::bezier_length(peer_point(p[0]), peer_point(p[1]), peer_point(p[2]),
                               peer_point(p[3]), 1e-6);
});

BENCHMARK_CAPTURE(bezier_nearest_point, ours, [](const Task& p) {
    return Cubic_bezier(p.data()).get_closest_coordinate(p[4], false);
});

BENCHMARK_CAPTURE(bezier_nearest_point, lib2geom, [](const Task& p) {
    return Geom::CubicBezier(peer_point(p[0]), peer_point(p[1]), peer_point(p[2]), peer_point(p[3]))
        .nearestTime(peer_point(p[4]));
});

} // namespace

// A country of 200,000 vertices and 300 islands, clipped to screen boxes of several sizes along its
// coast; and cracking a tangle of rings, which the peer calls noding.

#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/topology/crack_and_cluster.h"

#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <numbers>
#include <random>

namespace {

using namespace Vorl_runtimecore::Geometry;

// Adds sine waves of doubling frequency and falling height to a circle, clockwise and without
// repeating the first vertex. The limit of size / 4 leaves each wave more than four vertices: a
// ring of 100 gets 3, 6, 12 and 24 waves, one of 50 only 3 and 6. The heights add up to less than
// 0.3, so the radius keeps between 0.7 and 1.3 times the given one.
std::vector<Point_2D> coast(Point_2D centre, double radius, int size) {
    std::vector<Point_2D> ring;
    for (int i = 0; i < size; ++i) {
        const double angle = -2 * std::numbers::pi * i / size;
        double scale = 1;
        for (double waves = 3; waves < size / 4; waves *= 2)
            scale += 0.3 / std::pow(waves, 0.8) * std::sin(waves * angle + waves);
        ring.push_back(centre + Point_2D{std::cos(angle), std::sin(angle)} * (radius * scale));
    }
    return ring;
}

// The same rings as a polygon and as a polyline, for both libraries.
struct Borders {
    // Index 0 holds the polygon and index 1 the polyline in both arrays; the Kind parameter of the
    // clipping benchmarks is this index.
    GEOSContextHandle_t context = GEOS_init_r();
    std::shared_ptr<Multi_path> ours[2] = {std::make_shared<Polygon>(),
                                           std::make_shared<Polyline>()};
    GEOSGeometry* peer[2];

    // Takes the rings by value because it closes each of them in place.
    explicit Borders(std::vector<std::vector<Point_2D>> rings) {
        std::vector<GEOSGeometry*> polygons, lines;
        for (std::vector<Point_2D>& ring : rings) {
            // The order matters: our polygon gets the ring while it is still open, and only then
            // is the first vertex repeated, which the polyline and the GEOS rings need to be
            // closed.
            ours[0]->add_path(ring);
            ring.push_back(ring.front());
            ours[1]->add_path(ring);
            // Called once for the polygon and once for the line, since each GEOS constructor takes
            // ownership of the sequence it is given. The points are read as interleaved x and y,
            // without z or m.
            const auto sequence = [&] {
                return GEOSCoordSeq_copyFromBuffer_r(context, &ring[0].x, ring.size(), 0, 0);
            };
            polygons.push_back(GEOSGeom_createPolygon_r(
                context, GEOSGeom_createLinearRing_r(context, sequence()), nullptr, 0));
            lines.push_back(GEOSGeom_createLineString_r(context, sequence()));
        }
        // The collection takes over the geometries but not the array that lists them, so the local
        // vectors may go.
        peer[0] =
            GEOSGeom_createCollection_r(context, GEOS_MULTIPOLYGON, polygons.data(), rings.size());
        peer[1] =
            GEOSGeom_createCollection_r(context, GEOS_MULTILINESTRING, lines.data(), rings.size());
    }
};

// The islands' centres follow the same low waves as the coast but at 1500 instead of 1000, which
// keeps them outside it. Built on first use and shared by the clipping benchmarks.
const Borders& country() {
    static const Borders instance([] {
        std::vector<std::vector<Point_2D>> rings{coast({0, 0}, 1000, 200'000)};
        for (const Point_2D centre : coast({0, 0}, 1500, 300))
            rings.push_back(coast(centre, 5, 100));
        return rings;
    }());
    return instance;
}

std::vector<Envelope_2D> screens() {
    std::vector<Envelope_2D> boxes;
    // The coast is the first path added, so vertices 0, 40,000 and on to 160,000 all lie on it and
    // none on an island.
    for (const double width : {20, 200, 2000}) {
        for (int i = 0; i < 5; ++i)
            boxes.emplace_back().set_coords(country().ours[0]->get_xy(i * 40'000), width,
                                            width / 2);
    }
    return boxes;
}

template <int Kind>
void clip_ours(benchmark::State& state) {
    const std::vector boxes = screens();
    for (auto _ : state) {
        for (const Envelope_2D& box : boxes)
            benchmark::DoNotOptimize(Clipper::clip(country().ours[Kind], box, 0, 0));
    }
}

template <int Kind>
void clip_peer(benchmark::State& state) {
    const std::vector boxes = screens();
    const auto context = country().context;
    const auto clip = [&](const Envelope_2D& b) {
        return GEOSClipByRect_r(context, country().peer[Kind], b.xmin, b.ymin, b.xmax, b.ymax);
    };
    // Before any timing, compares the length of both libraries' results for each box; a difference
    // above 1e-6 ends the benchmark with an error instead of a time.
    for (const Envelope_2D& box : boxes) {
        double length = 0;
        GEOSGeometry* clipped = clip(box);
        GEOSLength_r(context, clipped, &length);
        GEOSGeom_destroy_r(context, clipped);
        const auto ours = Clipper::clip(country().ours[Kind], box, 0, 0);
        if (std::abs(ours->calculate_length_2D() - length) > 1e-6)
            return state.SkipWithError("the two libraries clip differently");
    }
    for (auto _ : state) {
        for (const Envelope_2D& box : boxes)
            GEOSGeom_destroy_r(context, clip(box));
    }
}

// The square grows with the root of the count, which keeps 400 square units per ring and thus the
// same density: 200 rings get a side of some 283, 20,000 one of some 2828. The fixed seed gives
// both libraries the same rings.
Borders tangle(int ring_count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 20 * std::sqrt(ring_count));
    std::vector<std::vector<Point_2D>> rings;
    for (int i = 0; i < ring_count; ++i)
        rings.push_back(coast({5e5 + place(random), 5e6 + place(random)}, 10, 50));
    return Borders(rings);
}

template <int Rings>
void crack_ours(benchmark::State& state) {
    static const Borders rings = tangle(Rings);
    for (auto _ : state) {
        // Cracking changes the shape in place, so each iteration loads a new one, and that is
        // timed too.
        Edit_shape shape;
        const auto geometry = shape.add_geometry(*rings.ours[1]);
        Crack_and_cluster::execute(shape, 0.001, nullptr);
        benchmark::DoNotOptimize(shape.get_geometry(geometry));
    }
}

template <int Rings>
void crack_peer(benchmark::State& state) {
    static const Borders rings = tangle(Rings);
    for (auto _ : state)
        GEOSGeom_destroy_r(rings.context, GEOSNode_r(rings.context, rings.peer[1]));
}

BENCHMARK(clip_ours<0>)->Name("clip_polygon/ours");
BENCHMARK(clip_peer<0>)->Name("clip_polygon/geos");
BENCHMARK(clip_ours<1>)->Name("clip_polyline/ours");
BENCHMARK(clip_peer<1>)->Name("clip_polyline/geos");
// Each ring has 50 segments, so 200 rings make 10,000 and 20,000 rings make a million.
BENCHMARK(crack_ours<200>)->Name("crack_10000_segments/ours");
BENCHMARK(crack_peer<200>)->Name("crack_10000_segments/geos");
BENCHMARK(crack_ours<20'000>)->Name("crack_million_segments/ours");
BENCHMARK(crack_peer<20'000>)->Name("crack_million_segments/geos");

} // namespace

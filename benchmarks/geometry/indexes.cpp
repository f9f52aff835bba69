/*
 * Counts the overlapping pairs between two sets of 200,000 boxes by a sweep, a quad tree and the
 * STR tree of GEOS. Each benchmark gets a generator, coast or parcels, and calls it with seeds 1
 * and 2 for a red and a blue set before timing starts. Each iteration then builds its structure
 * anew: the trees are filled with red and queried with each blue box, while the sweep takes in
 * both sets. The pair count is reported as a counter, so that methods run on the same boxes can be
 * compared.
 */
#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/indexes/quad_tree.h"

#include <benchmark/benchmark.h>
#include <geos/index/strtree/TemplateSTRtree.h>

#include <numbers>
#include <random>

namespace {

using namespace Vorl_runtimecore::Geometry;
using Geos_tree = geos::index::strtree::TemplateSTRtree<std::int64_t>;

constexpr int segment_count = 200'000;

// The boxes of the segments of a ragged ring.
std::vector<Envelope_2D> coast(unsigned seed) {
    std::mt19937 random(seed);
    // The jitter differs with the seed while the curve does not, so two coasts stay within about
    // 0.02 of each other, with segments of some 0.03, and their boxes overlap along the whole
    // ring.
    std::uniform_real_distribution jitter(-0.01, 0.01);
    std::vector<Envelope_2D> boxes;
    Point_2D last{1000, 0};
    for (int i = 1; i <= segment_count; ++i) {
        const double angle = 2 * std::numbers::pi * i / segment_count;
        const double radius = 1000 + 20 * std::sin(40 * angle) + jitter(random);
        const Point_2D point = Point_2D{std::cos(angle), std::sin(angle)} * radius;
        // The exchange returns the previous point and stores the new one, so each box starts where
        // the last one ended.
        boxes.push_back(Envelope_2D::from_corners(std::exchange(last, point), point));
    }
    return boxes;
}

// Small boxes all over the same area.
std::vector<Envelope_2D> parcels(unsigned seed) {
    std::mt19937 random(seed);
    std::uniform_real_distribution place(-1000.0, 1000.0);
    std::vector<Envelope_2D> boxes(segment_count);
    // Two boxes meet if their places differ by less than 3 on both axes, a 6 by 6 patch of a 2000
    // by 2000 square. That gives each box some 1.8 partners, or about 360,000 pairs in all.
    for (Envelope_2D& box : boxes)
        box.set_coords({place(random), place(random)}, 3, 3);
    return boxes;
}

using Boxes_of = std::vector<Envelope_2D> (*)(unsigned);

void pairs_by_sweep(benchmark::State& state, Boxes_of boxes_of) {
    const auto red = boxes_of(1), blue = boxes_of(2);
    for (auto _ : state) {
        Envelope_2D_intersector_impl intersector;
        // Each set is added between its own start and end call, and both must be finished before
        // next() yields pairs.
        intersector.start_red_construction();
        for (int i = 0; i < segment_count; ++i)
            intersector.add_red_envelope(i, red[i]);
        intersector.end_red_construction();
        intersector.start_blue_construction();
        for (int i = 0; i < segment_count; ++i)
            intersector.add_blue_envelope(i, blue[i]);
        intersector.end_blue_construction();
        std::int64_t pairs = 0;
        while (intersector.next())
            ++pairs;
        state.counters["pairs"] = pairs;
    }
}

void pairs_by_quad_tree(benchmark::State& state, Boxes_of boxes_of) {
    const auto red = boxes_of(1), blue = boxes_of(2);
    for (auto _ : state) {
        // The extent has to hold both inputs: the coast reaches 1020.01 from the origin and the
        // small boxes little more than 1000 on each axis.
        Quad_tree_impl tree({-1024, -1024, 1024, 1024}, 16);
        tree.reserve(segment_count);
        // Each insert is given the handle returned by the one before; -1 stands for none yet.
        std::int64_t hint = -1, pairs = 0;
        for (int i = 0; i < segment_count; ++i)
            hint = tree.insert(i, red[i], hint);
        for (const Envelope_2D& box : blue) {
            for (auto hits = tree.get_iterator(box, 0); hits.next() != -1;)
                ++pairs;
        }
        state.counters["pairs"] = pairs;
    }
}

void pairs_by_geos(benchmark::State& state, Boxes_of boxes_of) {
    const auto red = boxes_of(1), blue = boxes_of(2);
    // The GEOS envelope takes both x values first and then both y values.
    const auto to_geos = [](const Envelope_2D& b) {
        return geos::geom::Envelope(b.xmin, b.xmax, b.ymin, b.ymax);
    };
    for (auto _ : state) {
        Geos_tree tree(10, segment_count);
        for (std::int64_t i = 0; i < segment_count; ++i)
            tree.insert(to_geos(red[i]), i);
        std::int64_t pairs = 0;
        // The first query packs the STR tree, so all inserts have to come before it, and the
        // packing is timed here.
        for (const Envelope_2D& box : blue)
            tree.query(to_geos(box), [&](std::int64_t) { ++pairs; });
        state.counters["pairs"] = pairs;
    }
}

// The GEOS benchmark is registered twice for each input, once beside the sweep and once beside the
// quad tree.
BENCHMARK_CAPTURE(pairs_by_sweep, , coast)->Name("box_pairs_of_coasts/ours");
BENCHMARK_CAPTURE(pairs_by_geos, , coast)->Name("box_pairs_of_coasts/geos");
BENCHMARK_CAPTURE(pairs_by_sweep, , parcels)->Name("box_pairs_of_parcels/ours");
BENCHMARK_CAPTURE(pairs_by_geos, , parcels)->Name("box_pairs_of_parcels/geos");
BENCHMARK_CAPTURE(pairs_by_quad_tree, , coast)->Name("index_and_query_coast/ours");
BENCHMARK_CAPTURE(pairs_by_geos, , coast)->Name("index_and_query_coast/geos");
BENCHMARK_CAPTURE(pairs_by_quad_tree, , parcels)->Name("index_and_query_parcels/ours");
BENCHMARK_CAPTURE(pairs_by_geos, , parcels)->Name("index_and_query_parcels/geos");

} // namespace

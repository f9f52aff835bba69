/*
 * Times unions of many polygons and the pairwise intersection of two coverages in both engines.
 * Rings are generated from fixed seeds as plain point lists and then converted by our_polygons or
 * Geos_polygons, all before the timed loop. The list of intersecting candidates comes from
 * neighbours and refers to parcels by index, so it holds for either engine's polygons as long as
 * their order is kept. Each benchmark reports the resulting area, by which the engines can be
 * compared.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/overlay/operator_union.h"

#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <numbers>
#include <random>

namespace {
namespace overlay_cases {

using namespace Vorl_runtimecore::Geometry;
using Ring = std::vector<Point_2D>;
using Shapes = std::vector<std::shared_ptr<Geometry>>;

constexpr Point_2D origin{500'000, 5'400'000};

// Ragged discs in random order, which cover a square some three times over.
std::vector<Ring> discs(int count) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> unit;
    std::vector<Ring> rings(count);
    for (Ring& ring : rings) {
        // The square grows with the count, so the density stays the same: 10,000 discs lie in a
        // square of side 1,000. With a mean radius near 10 each covers about 314, together some
        // 3.1 times the square.
        const Point_2D centre =
            origin + 10 * std::sqrt(count) * Point_2D{unit(random), unit(random)};
        for (int i = 0; i < 24; ++i) {
            const double angle = -2 * std::numbers::pi * i / 24;
            ring.push_back(centre +
                           (9 + 2 * unit(random)) * Point_2D{std::cos(angle), std::sin(angle)});
        }
    }
    return rings;
}

// 100 by 100 parcels that share their borders; another seed moves all corners.
std::vector<Ring> coverage(unsigned seed) {
    std::mt19937_64 random(seed);
    std::uniform_real_distribution<double> jitter(-6, 6);
    std::vector<Point_2D> corners;
    // Corners are numbered row by row, 101 to a row, with i % 101 the column and i / 101 the row.
    // They stand 30 apart and move by at most 6 along each axis, so neighbours in a row keep at
    // least 18 between them in x and cannot change places.
    for (int i = 0; i < 101 * 101; ++i)
        corners.push_back(origin + Point_2D{i % 101 * 30 + 7.0 * seed + jitter(random),
                                            i / 101 * 30 + 11.0 * seed + jitter(random)});
    std::vector<Ring> rings;
    // Here i is a parcel's lower left corner, and the ring runs up, right and down, so clockwise:
    // parcel 0 takes corners 0, 101, 102 and 1. Corner 100 ends its row and starts no parcel.
    // Neighbours take their common corners from the same array, so shared borders match exactly.
    for (int i = 0; i < 100 * 101; ++i)
        if (i % 101 < 100)
            rings.push_back({corners[i], corners[i + 101], corners[i + 102], corners[i + 1]});
    return rings;
}

// The parcels of two coverages whose boxes meet, which both engines are told beforehand.
std::vector<std::pair<int, int>> neighbours(const std::vector<Ring>& a,
                                            const std::vector<Ring>& b) {
    std::vector<std::pair<int, int>> pairs;
    for (int i = 0; i < std::ssize(a); ++i) {
        // Parcels are numbered 100 to a row, so 202 places either way reach two rows and two
        // columns. For seeds 1 and 2 the coverages are shifted by 7 and 11 against each other, and
        // with the jitter boxes can meet at most one row and one column away, an index distance of
        // 101. A larger shift needs a wider window.
        for (int j = std::max(i - 202, 0); j < std::min<int>(i + 203, std::ssize(b)); ++j) {
            Envelope_2D box_a, box_b;
            box_a.set_from_points(a[i]);
            box_b.set_from_points(b[j]);
            // Boxes may meet where the parcels do not, so a pair can contribute no area.
            if (box_a.is_intersecting(box_b))
                pairs.emplace_back(i, j);
        }
    }
    return pairs;
}

Shapes our_polygons(const std::vector<Ring>& rings) {
    Shapes shapes;
    for (const Ring& ring : rings) {
        const auto polygon = std::make_shared<Polygon>();
        polygon->add_path(ring);
        shapes.push_back(polygon);
    }
    return shapes;
}

struct Geos_polygons {
    explicit Geos_polygons(const std::vector<Ring>& rings) {
        // Taken by value, because the closing vertex that GEOS needs is added to the ring.
        for (Ring ring : rings) {
            ring.push_back(ring.front());
            GEOSCoordSequence* points = GEOSCoordSeq_copyFromBuffer_r(
                context, &ring[0].x, static_cast<unsigned>(ring.size()), 0, 0);
            parts.push_back(GEOSGeom_createPolygon_r(
                context, GEOSGeom_createLinearRing_r(context, points), nullptr, 0));
        }
        // The collection takes ownership of the polygons. The pointers in parts stay usable for
        // the pairwise intersections, but must not be destroyed on their own.
        all = GEOSGeom_createCollection_r(context, GEOS_GEOMETRYCOLLECTION, parts.data(),
                                          static_cast<unsigned>(parts.size()));
    }
    ~Geos_polygons() {
        GEOSGeom_destroy_r(context, all);
        GEOS_finish_r(context);
    }

    // Takes ownership of the result and destroys it, so a result may be passed in once.
    double consume_area(GEOSGeometry* result) const {
        double area = 0;
        GEOSArea_r(context, result, &area);
        GEOSGeom_destroy_r(context, result);
        return area;
    }

    GEOSContextHandle_t context = GEOS_init_r();
    std::vector<GEOSGeometry*> parts;
    GEOSGeometry* all;
};

void union_ours(benchmark::State& state, const std::vector<Ring>& rings) {
    const Shapes shapes = our_polygons(rings);
    const auto metres = Spatial_reference::create_local();
    // Each iteration hands over a new cursor on the same shapes, and the single call of next()
    // fetches their union.
    for (auto _ : state)
        state.counters["area"] =
            Operator_union::local()
                ->execute(std::make_shared<Simple_geometry_cursor>(shapes), metres, nullptr)
                ->next()
                ->calculate_area_2D();
}

void union_geos(benchmark::State& state, const std::vector<Ring>& rings) {
    const Geos_polygons polygons(rings);
    for (auto _ : state)
        state.counters["area"] =
            polygons.consume_area(GEOSUnaryUnion_r(polygons.context, polygons.all));
}

void coverages_ours(benchmark::State& state) {
    // Calling coverage again with the same seed gives the same rings, so the indices in pairs fit
    // these polygons.
    const Shapes a = our_polygons(coverage(1)), b = our_polygons(coverage(2));
    const auto pairs = neighbours(coverage(1), coverage(2));
    const auto metres = Spatial_reference::create_local();
    const auto intersection = Operator_intersection::local();
    for (auto _ : state) {
        double area = 0;
        for (const auto& [i, j] : pairs)
            area += intersection->execute(a[i], b[j], metres, nullptr)->calculate_area_2D();
        state.counters["area"] = area;
    }
}

void coverages_geos(benchmark::State& state) {
    const Geos_polygons a(coverage(1)), b(coverage(2));
    const auto pairs = neighbours(coverage(1), coverage(2));
    for (auto _ : state) {
        double area = 0;
        // The intersection is made in the context of a, so a also measures and destroys it. The
        // two inputs are left unchanged for the next iteration.
        for (const auto& [i, j] : pairs)
            area += a.consume_area(GEOSIntersection_r(a.context, a.parts[i], b.parts[j]));
        state.counters["area"] = area;
    }
}

// 10,000 discs of 24 vertices make 240,000 segments.
void discs_ours(benchmark::State& state) {
    union_ours(state, discs(10'000));
}
void discs_geos(benchmark::State& state) {
    union_geos(state, discs(10'000));
}
void parcels_ours(benchmark::State& state) {
    union_ours(state, coverage(1));
}
void parcels_geos(benchmark::State& state) {
    union_geos(state, coverage(1));
}
// The argument counts segments and is rounded down to whole discs: 10,000 gives 416 discs with
// 9,984 segments. As the density does not depend on the count, the runs differ in size but not in
// how much the discs overlap.
void growth(benchmark::State& state) {
    union_ours(state, discs(static_cast<int>(state.range(0) / 24)));
}

BENCHMARK(discs_ours)->Name("union_of_10000_polygons/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(discs_geos)->Name("union_of_10000_polygons/geos")->Unit(benchmark::kMillisecond);
BENCHMARK(parcels_ours)->Name("union_of_10000_parcels/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(parcels_geos)->Name("union_of_10000_parcels/geos")->Unit(benchmark::kMillisecond);
BENCHMARK(coverages_ours)->Name("overlay_of_two_coverages/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(coverages_geos)->Name("overlay_of_two_coverages/geos")->Unit(benchmark::kMillisecond);
BENCHMARK(growth)
    ->Name("union_by_segment_count")
    ->Arg(10'000)
    ->Arg(100'000)
    ->Arg(1'000'000)
    ->Unit(benchmark::kMillisecond);

} // namespace overlay_cases
} // namespace

// 100,000 small shapes tested against one prepared polygon with a ragged coast of 20,000 vertices.
// Preparing it is part of the work.

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/relation_operators.h"

#include <benchmark/benchmark.h>
#include <geos/geom/CoordinateArraySequence.h>
#include <geos/geom/GeometryFactory.h>
#include <geos/geom/prep/PreparedGeometryFactory.h>

#include <numbers>
#include <random>

namespace {

namespace ours = Vorl_runtimecore::Geometry;
using ours::Point_2D;

// One shape in both libraries, as a point, line or polygon for dimension 0, 1 or 2.
struct Related_shape {
    std::unique_ptr<ours::Geometry> own;
    std::unique_ptr<geos::geom::Geometry> peer;

    Related_shape(const std::vector<Point_2D>& points, int dimension) {
        const auto* factory = geos::geom::GeometryFactory::getDefaultInstance();
        std::vector<geos::geom::Coordinate> coordinates;
        for (const Point_2D point : points)
            coordinates.emplace_back(point.x, point.y);
        // A point takes just the first vertex of the ring, the one due east of its centre.
        if (dimension == 0) {
            own = std::make_unique<ours::Point>(points[0]);
            peer.reset(factory->createPoint(coordinates[0]));
            return;
        }
        own = ours::Geometry::create(dimension == 1 ? ours::Geometry::GEOMETRY_POLYLINE
                                                    : ours::Geometry::GEOMETRY_POLYGON);
        // The cast holds because the two types created above are both multipaths; points have
        // already returned.
        static_cast<ours::Multi_path&>(*own).add_path(points);
        // A line leaves the ring open, so 8 points make 7 segments. For a polygon the peer needs
        // the first vertex again at the end.
        if (dimension == 1) {
            peer = factory->createLineString(
                std::make_unique<geos::geom::CoordinateArraySequence>(std::move(coordinates)));
        } else {
            coordinates.push_back(coordinates.front());
            peer = factory->createPolygon(std::move(coordinates));
        }
    }
};

// Calls radius once per vertex, in order, so it may draw random numbers. The angles are zero or
// negative, which runs the ring clockwise.
template <class Radius>
std::vector<Point_2D> ring_around(Point_2D center, int count, Radius radius) {
    std::vector<Point_2D> points;
    for (int i = 0; i < count; ++i) {
        const double angle = -2 * std::numbers::pi * i / count;
        points.push_back(center + Point_2D{std::cos(angle), std::sin(angle)} * radius(angle));
    }
    return points;
}

struct Country_and_shapes {
    static constexpr Point_2D center{5e5, 4e6};

    Related_shape country{ring_around(center, 20'000,
                                      [](double angle) {
                                          double radius = 7e4;
                                          // The finer the waves, the lower they are: 3 of them
                                          // swing by 13,333 and 2,411 by about 17. Together they
                                          // add up to at most 18,402, so the radius stays between
                                          // about 51,600 and 88,400 and the coast cannot cross
                                          // itself. The finest waves get about 8 vertices each.
                                          for (const double waves : {3, 11, 37, 149, 601, 2411})
                                              radius += 4e4 / waves * std::sin(waves * angle);
                                          return radius;
                                      }),
                          2};
    std::vector<Related_shape> shapes;

    explicit Country_and_shapes(int dimension) {
        std::mt19937 random(1);
        // The offsets reach 90,000 along both axes, further than the coast, so there are shapes
        // inside, outside and near the border.
        std::uniform_real_distribution<double> offset(-9e4, 9e4), size(100, 500);
        for (int i = 0; i < 100'000; ++i) {
            const Point_2D place = center + Point_2D{offset(random), offset(random)};
            // Centres and radii come from one generator with a fixed seed, so the rings are the
            // same for all three dimensions.
            shapes.emplace_back(ring_around(place, 8, [&](double) { return size(random); }),
                                dimension);
        }
    }

    int count_ours(bool containment) const {
        // Created on the first call, which is the comparison before the timed loop.
        static const auto reference = ours::Spatial_reference::create(32633);
        std::shared_ptr<ours::Operator_simple_relation> predicate =
            ours::Operator_intersects::local();
        if (containment)
            predicate = ours::Operator_contains::local();
        // The acceleration is attached to a copy, which is dropped at the end. On the country
        // itself it would outlast the call, and later iterations would no longer pay for preparing
        // it.
        const auto prepared = country.own->clone();
        predicate->accelerate_geometry(*prepared, reference,
                                       ours::Geometry_acceleration_degree::medium);
        int count = 0;
        // The prepared country comes first, so containment asks whether the country contains the
        // shape, as on the peer's side.
        for (const Related_shape& shape : shapes)
            count += predicate->execute(*prepared, *shape.own, reference, nullptr);
        return count;
    }

    int count_peer(bool containment) const {
        // Refers to the country without owning it. It is made anew for each call, as in
        // count_ours.
        const auto prepared =
            geos::geom::prep::PreparedGeometryFactory::prepare(country.peer.get());
        int count = 0;
        for (const Related_shape& shape : shapes)
            count += containment ? prepared->contains(shape.peer.get())
                                 : prepared->intersects(shape.peer.get());
        return count;
    }
};

bool compare_relation(const std::string& work, int dimension, bool containment) {
    for (const bool is_ours : {true, false}) {
        benchmark::RegisterBenchmark(
            (work + (is_ours ? "/ours" : "/geos")).c_str(),
            [=](benchmark::State& state) {
                // The library may call this function several times to find a suitable number of
                // iterations, and the input is then built again. That happens before the loop and
                // is not timed.
                const Country_and_shapes input(dimension);
                // After an error is reported the loop below ends without running its body. The
                // check compares just the counts, not the individual answers.
                if (input.count_ours(containment) != input.count_peer(containment))
                    state.SkipWithError("the two libraries disagree");
                for (auto _ : state)
                    benchmark::DoNotOptimize(is_ours ? input.count_ours(containment)
                                                     : input.count_peer(containment));
            })
            ->Unit(benchmark::kMillisecond);
    }
    return true;
}

// Each call returns true, so the chain never stops early and all four comparisons are registered.
const bool relations_registered = compare_relation("accelerated_intersects_points", 0, false) &&
                                  compare_relation("accelerated_intersects_lines", 1, false) &&
                                  compare_relation("accelerated_intersects_polygons", 2, false) &&
                                  compare_relation("accelerated_contains_polygons", 2, true);

} // namespace

// Projecting 100,000 polygons of 5 to 44 vertices, and setting up transformations. Both sides leave
// their input as it is, so the peer, which works in place, pays for a copy as we do.

#include "core/geometry/model/polygon.h"
#include "core/geometry/projecting/operator_project.h"

#include <benchmark/benchmark.h>
#include <ogr_api.h>
#include <ogr_srs_api.h>

#include <numbers>
#include <random>

namespace {

using namespace Vorl_runtimecore::Geometry;

// Applies to each route and to both libraries.
constexpr int polygon_count = 100'000;

struct Route {
    const char* name;
    int from;
    int to;
    Envelope_2D area; // in the coordinates of `from`
};

// The areas are given as xmin, ymin, xmax, ymax, with longitude as x: the first spans 12 to 18
// degrees east and 45 to 55 north. The registration at the end reads this table during static
// initialisation, so it has to stay above it.
const Route routes[] = {
    {"project_degrees_to_web_mercator", 4326, 3857, {12, 45, 18, 55}},
    {"project_degrees_to_utm", 4326, 32633, {12, 45, 18, 55}},
    {"project_lambert_to_web_mercator", 2154, 3857, {3e5, 6.3e6, 9e5, 7e6}},
    {"project_with_datum_shift", 27700, 4326, {2e5, 1e5, 5e5, 6e5}},
};

std::vector<std::vector<Point_2D>> rings_in(const Envelope_2D& area) {
    // The fixed seed gives both libraries the same rings for a route.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit;
    std::vector<std::vector<Point_2D>> rings(polygon_count);
    for (auto& ring : rings) {
        const Point_2D center{area.xmin + unit(random) * area.get_width(),
                              area.ymin + unit(random) * area.get_height()};
        const int size = 5 + random() % 40;
        for (int k = 0; k < size; ++k) {
            const double angle = -2 * std::numbers::pi * k / size;
            // The radius is drawn anew for each vertex, at 1 to 2 ten-thousandths of the area's
            // width: 0.0006 to 0.0012 degrees for a width of 6, or 60 to 120 for 600,000. Rings
            // near the edge may therefore reach slightly outside the area.
            ring.push_back(center + Point_2D{std::cos(angle), std::sin(angle)} *
                                        (area.get_width() * 1e-4 * (1 + unit(random))));
        }
    }
    return rings;
}

// The caller has to release the reference.
OGRSpatialReferenceH peer_reference(int wkid) {
    OGRSpatialReferenceH reference = OSRNewSpatialReference(nullptr);
    if (OSRImportFromEPSG(reference, wkid) != OGRERR_NONE)
        throw std::runtime_error("the peer does not know the system");
    // Puts x first for geographic systems too. By its own definition 4326 has latitude first, and
    // the point 12, 45 would be read as 12 degrees north.
    OSRSetAxisMappingStrategy(reference, OAMS_TRADITIONAL_GIS_ORDER);
    return reference;
}

OGRCoordinateTransformationH peer_transformation(int from, int to) {
    OGRSpatialReferenceH input = peer_reference(from), output = peer_reference(to);
    // The transformation keeps its own copies of the two systems, so the references can be
    // released right away.
    OGRCoordinateTransformationH transformation = OCTNewCoordinateTransformation(input, output);
    OSRRelease(input);
    OSRRelease(output);
    return transformation;
}

std::shared_ptr<Projection_transformation> our_transformation(int from, int to) {
    return Projection_transformation::create(Spatial_reference::create(from),
                                             Spatial_reference::create(to));
}

void project_ours(benchmark::State& state, const Route& route) {
    std::vector<std::shared_ptr<Geometry>> polygons;
    for (const auto& ring : rings_in(route.area)) {
        const auto polygon = std::make_shared<Polygon>();
        polygon->add_path(ring);
        polygons.push_back(polygon);
    }
    // Set up before the timed loop, as the cost of this step is measured by benchmarks of its own.
    const auto transformation = our_transformation(route.from, route.to);
    const auto project = Operator_project::local();
    for (auto _ : state) {
        for (const auto& polygon : polygons) {
            // Looking at the result also keeps the call from being optimised away.
            if (project->execute(polygon, transformation, nullptr)->is_empty())
                throw std::logic_error("a polygon got lost");
        }
    }
}

void project_peer(benchmark::State& state, const Route& route) {
    std::vector<OGRGeometryH> polygons;
    for (const auto& points : rings_in(route.area)) {
        OGRGeometryH ring = OGR_G_CreateGeometry(wkbLinearRing);
        for (const Point_2D point : points)
            OGR_G_AddPoint_2D(ring, point.x, point.y);
        // Repeats the first point at the end, as our side took the ring open.
        OGR_G_CloseRings(ring);
        polygons.push_back(OGR_G_CreateGeometry(wkbPolygon));
        // The polygon takes over the ring, so destroying the polygons at the end is enough.
        OGR_G_AddGeometryDirectly(polygons.back(), ring);
    }
    OGRCoordinateTransformationH transformation = peer_transformation(route.from, route.to);
    for (auto _ : state) {
        for (OGRGeometryH polygon : polygons) {
            // The transformation overwrites the coordinates. Without the copy the second iteration
            // would project values that are already projected.
            OGRGeometryH copy = OGR_G_Clone(polygon);
            if (OGR_G_Transform(copy, transformation) != OGRERR_NONE)
                throw std::logic_error("a polygon got lost");
            OGR_G_DestroyGeometry(copy);
        }
    }
    OCTDestroyCoordinateTransformation(transformation);
    std::ranges::for_each(polygons, OGR_G_DestroyGeometry);
}

// More projected systems, on more datums, than any cache holds.
std::vector<int> many_systems() {
    std::vector<int> wkids;
    // Tries 1,715 codes, from 20000 in steps of 7, and keeps those our library accepts as
    // horizontal systems.
    for (int wkid = 20000; wkid < 32000; wkid += 7) {
        if (Spatial_reference::is_valid_horizontal_wkid(wkid))
            wkids.push_back(wkid);
    }
    return wkids;
}

// The set-up function is copied into both benchmarks, as they run long after this call has
// returned.
template <class Set_up>
void register_setups(const std::string& who, Set_up set_up) {
    benchmark::RegisterBenchmark(("known_transformation/" + who).c_str(), [=](auto& state) {
        // The pair never changes, so from the second iteration on a library can reuse whatever it
        // kept.
        for (auto _ : state)
            set_up(27700, 3857);
    })->Unit(benchmark::kMicrosecond);
    benchmark::RegisterBenchmark(("new_transformation/" + who).c_str(), [=](auto& state) {
        const std::vector<int> wkids = many_systems();
        std::size_t next = 0;
        for (auto _ : state) {
            // Walks through the sources in order while the target jumps by 37: the index pairs
            // begin 0 and 11, 1 and 48, 2 and 85, each taken modulo the number of codes. The pairs
            // repeat after as many iterations as there are codes. The list must not be empty,
            // since its size is the divisor.
            set_up(wkids[next % wkids.size()], wkids[(next * 37 + 11) % wkids.size()]);
            ++next;
        }
    })->Unit(benchmark::kMicrosecond);
}

const bool registered = [] {
    for (const Route& route : routes) {
        const std::string name = route.name;
        benchmark::RegisterBenchmark((name + "/ours").c_str(), project_ours, route)
            ->Unit(benchmark::kMillisecond);
        benchmark::RegisterBenchmark((name + "/gdal").c_str(), project_peer, route)
            ->Unit(benchmark::kMillisecond);
    }
    register_setups("ours", our_transformation);
    // The peer returns a bare handle that has to be destroyed, while ours is released with its
    // shared pointer. Both sides thus include the clean-up.
    register_setups("gdal", [](int from, int to) {
        OCTDestroyCoordinateTransformation(peer_transformation(from, to));
    });
    return true;
}();

} // namespace

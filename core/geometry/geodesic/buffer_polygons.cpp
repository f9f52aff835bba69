// From rings on the spheroid to polygons in longitude and latitude.

#include "core/geometry/geodesic/buffer_outlines.h"
#include "core/geometry/geodesic/geodetic_densify.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/projecting/operator_project.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// An upper bound, in radians, of the gap between a geodesic and the straight line on the map: an
// eighth of the acceleration that following that line takes.
double max_gap_to_map_line(Point_2D from, Point_2D to) {
    const Point_2D span{std::abs(to.x - from.x), std::abs(to.y - from.y)};
    const double sine_of_latitude = std::min(1.0, std::max(std::abs(from.y), std::abs(to.y)));
    return sine_of_latitude * span.x * (2 * span.y + span.x) / 8;
}

// The ring with continuous longitudes, up to and including its return to the first vertex.
std::vector<Point_2D> draw_on_map(const Geodetic_context& context, std::span<const Point_2D> ring,
                                  double max_deviation) {
    std::vector<Point_2D> line{ring.front()};
    Densification edge;
    for (std::size_t i = 1; i <= ring.size(); ++i) {
        const Point_2D from = line.back(), next = ring[i % ring.size()];
        const Point_2D to{continue_longitude(next.x, from.x), next.y};
        if (max_gap_to_map_line(from, to) * context.semi_major <= max_deviation) {
            line.push_back(to);
            continue;
        }
        Geodetic_densify::geodetic_densify_segment(context, Geodetic_curve::geodesic, from, to,
                                                   {-1, max_deviation}, 1e-12, edge);
        line.insert(line.end(), edge.points.begin() + 1, edge.points.end());
    }
    return line;
}

// Closes a line that has gone once around the world along the pole to its right. It is first made
// to start at its vertex nearest to that pole, so that the way there crosses nothing.
void prep_single_pole_wrap_(std::vector<Point_2D>& line) {
    const double shift = std::copysign(PE_TWO_PI, line.back().x - line.front().x);
    const double pole = shift < 0 ? PE_HALF_PI : -PE_HALF_PI;
    line.pop_back();
    const auto nearest =
        std::ranges::max_element(line, {}, [&](Point_2D point) { return point.y * pole; });
    std::for_each(line.begin(), nearest, [&](Point_2D& point) { point.x += shift; });
    std::rotate(line.begin(), nearest, line.end());

    const Point_2D first = line.front();
    line.insert(line.end(), {{first.x + shift, first.y}, {first.x + shift, pole}, {first.x, pole}});
}

std::shared_ptr<Geometry> wound_area(const std::shared_ptr<Geometry>& rings, double tolerance,
                                     Progress_tracker* tracker) {
    return Topological_operations::planar_simplify(rings, tolerance, true, true, tracker);
}

} // namespace

std::shared_ptr<Geometry> polygon_of_ring(const Geodetic_context& context,
                                          std::span<const Point_2D> ring, double max_deviation,
                                          Progress_tracker* tracker) {
    std::vector<Point_2D> line = draw_on_map(context, ring, max_deviation);
    const bool around_one_pole = std::abs(line.back().x - line.front().x) > PE_PI;
    if (around_one_pole)
        prep_single_pole_wrap_(line);
    else
        line.pop_back();

    const Envelope_2D world = context.gcs->get_pannable_extent();
    for (Point_2D& point : line)
        point = {point.x / context.unit_factor,
                 std::clamp(point.y / context.unit_factor, world.ymin, world.ymax)};
    const auto outline = std::make_shared<Polygon>();
    outline->add_path(line);

    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(nullptr, world, true);
    std::shared_ptr<Geometry> area = wound_area(outline, tolerance, tracker);
    if (!area->is_empty() && !world.contains(area->get_envelope_2D()))
        area = wound_area(Operator_project::local()->fold_into_360_range(area, context.gcs),
                          context.gcs->get_tolerance(Semantics::POSITION), tracker);

    // A ring around both poles runs counter-clockwise on the map, around what it leaves out.
    if (!around_one_pole && outline->calculate_area_2D() < 0)
        return Operator_difference::local()->execute(whole_world(context), area, context.gcs,
                                                     tracker);
    return area;
}

std::shared_ptr<Geometry> whole_world(const Geodetic_context& context) {
    const auto world = std::make_shared<Polygon>();
    world->add_envelope(context.gcs->get_pannable_extent(), false);
    return world;
}

} // namespace Vorl_runtimecore::Geometry

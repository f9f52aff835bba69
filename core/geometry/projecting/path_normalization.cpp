#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/polygon_from_polyline_helper.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/projector.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Undoes a path's jumps, then moves it so that its westernmost point lies in the world that starts
// at `west`.
void unwrap_path(std::span<Point_2D> path, bool closed, double west, double degree,
                 bool around_pole) {
    if (path.empty())
        return;
    const double turn = 360 * degree;
    Point_2D previous = path[0];
    double shift = 0, westernmost = previous.x;
    const auto follow = [&](Point_2D point) {
        // The outline of a world map runs from one side to the other along each pole.
        const bool along_pole =
            !around_pole && std::abs(previous.y + point.y) / 2 > 89.9999 * degree;
        if (std::abs(previous.x - (point.x + shift)) > 210 * degree && !along_pole)
            shift += previous.x > point.x + shift ? turn : -turn;
        previous = {point.x + shift, point.y};
        westernmost = std::min(westernmost, previous.x);
        return previous.x;
    };

    for (Point_2D& point : path.subspan(1))
        point.x = follow(point);
    if (closed)
        follow(path[0]);

    const double placement = std::ceil((west - westernmost) / turn) * turn;
    if (placement == 0)
        return;
    for (Point_2D& point : path)
        point.x += placement;
}

void unwrap_paths(Multi_path& geometry, double west, double degree, bool around_pole) {
    edit_positions(geometry, [&](std::span<Point_2D> points) {
        for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
            unwrap_path(points.subspan(geometry.get_path_start(path), geometry.get_path_size(path)),
                        geometry.is_closed_path(path), west, degree, around_pole);
        }
    });
}

// A hole may touch its ring, so the first vertex that does not decides.
bool hole_lies_in_ring(const Polygon& polygon, std::int64_t hole, double shift, std::int64_t ring,
                       double tolerance) {
    for (const Point_2D point : polygon.get_path_points(hole)) {
        const int location = PointInPolygonHelper::IsPointInRing(
            *polygon.get_impl_(), ring, {point.x + shift, point.y}, tolerance);
        if (location != PointInPolygonHelper::boundary)
            return location == PointInPolygonHelper::inside;
    }
    return true;
}

// Rings are placed one by one, which can leave a hole one world away from its outer ring.
void return_holes_to_their_rings(Polygon& polygon, double turn, double tolerance) {
    std::vector<std::pair<std::int64_t, Envelope_2D>> outer_rings, holes;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        Envelope_2D box;
        polygon.query_path_envelope(ring, box);
        (polygon.calculate_ring_area_2D(ring) > 0 ? outer_rings : holes).emplace_back(ring, box);
    }

    for (const auto& hole : holes) {
        for (const double shift : {0.0, turn, -turn}) {
            Envelope_2D box = hole.second;
            box.move(shift, 0);
            const auto holds_hole = [&](const auto& outer) {
                return outer.second.get_inflated(tolerance, tolerance).contains(box) &&
                       hole_lies_in_ring(polygon, hole.first, shift, outer.first, tolerance);
            };
            if (std::ranges::any_of(outer_rings, holds_hole)) {
                if (shift != 0)
                    polygon.get_impl_()->apply_transformation({.xd = shift}, hole.first);
                break;
            }
        }
    }
}

// Moves each vertex next to its predecessor, and each path's first one next to `center`.
void join_up_vertices(Multi_vertex_geometry& geometry, double center, double width) {
    const Multi_path* paths = Geometry::is_multi_path(geometry.get_geometry_type())
                                  ? static_cast<const Multi_path*>(&geometry)
                                  : nullptr;
    edit_positions(geometry, [&](std::span<Point_2D> all) {
        for (std::int64_t path = 0; path < (paths ? paths->get_path_count() : 1); ++path) {
            const std::span<Point_2D> points =
                paths ? all.subspan(paths->get_path_start(path), paths->get_path_size(path)) : all;
            Envelope_1D range;
            double previous = center, turns = 0;
            for (Point_2D& point : points) {
                if (std::abs(point.x - previous) > width / 2)
                    turns -= std::floor((point.x - previous) / width + 0.5);
                previous = point.x;
                point.x += turns * width;
                range.merge(point.x);
            }
            if (std::isnan(center))
                center = range.get_center();
        }
    });
}

// Appends each path to the one that ends where it begins.
void connect_paths(Polyline& lines, double tolerance) {
    for (std::int64_t path = lines.get_path_count() - 1; path >= 0; --path) {
        const std::span<const Point_2D> points = lines.get_path_points(path);
        const auto ends_here = [&](std::int64_t other) {
            const std::span<const Point_2D> others = lines.get_path_points(other);
            return other != path && !points.empty() && !others.empty() &&
                   Point_2D::distance(others.back(), points.front()) <= tolerance;
        };
        std::int64_t before = 0;
        while (before < lines.get_path_count() && !ends_here(before))
            ++before;
        if (before == lines.get_path_count())
            continue;
        const std::int64_t end = lines.get_path_size(before);
        const Polyline rest(lines);
        lines.insert_points(before, end, rest, path, 1, rest.get_path_size(path) - 1, true);
        lines.remove_path(path);
    }
}

} // namespace

std::shared_ptr<Geometry>
Projection_utils::rejoin_at_edge(const std::shared_ptr<Geometry>& geometry,
                                 const std::shared_ptr<Spatial_reference>& reference) {
    if (!reference || !reference->is_pannable() ||
        !Geometry::is_multi_path(geometry->get_geometry_type()) ||
        static_cast<const Multi_path&>(*geometry).get_path_count() < 2)
        return geometry;
    const Envelope_2D world = reference->get_pannable_extent();
    const Envelope_2D extent = geometry->get_envelope_2D();
    const double tolerance =
        std::max(reference->get_tolerance(Semantics::POSITION), 1e-10 * world.get_width());
    if (std::abs(extent.xmin - world.xmin) > tolerance ||
        std::abs(extent.xmax - world.xmax) > tolerance)
        return geometry;
    std::shared_ptr<Geometry> whole =
        Operator_project::local()->normalize_geometry(geometry, reference, quiet_nan);
    if (whole == geometry)
        return geometry;
    if (whole->get_geometry_type() == Geometry::GEOMETRY_POLYLINE)
        connect_paths(static_cast<Polyline&>(*whole), 2 * tolerance);
    else
        whole = Operator_simplify::local()->execute(whole, reference, true, nullptr);
    return static_cast<const Multi_path&>(*whole).get_path_count() <
                   static_cast<const Multi_path&>(*geometry).get_path_count()
               ? whole
               : geometry;
}

std::shared_ptr<Multi_path>
Projection_utils::geo_normalize_pannable(const std::shared_ptr<Multi_path>& geometry,
                                         const std::shared_ptr<Spatial_reference>& geographic,
                                         double center, double densify_distance) {
    return std::static_pointer_cast<Multi_path>(fold_into_360_degree_range(
        geometry, geographic, std::isnan(center) ? 0 : center, true, densify_distance));
}

std::shared_ptr<Multi_path>
Projection_utils::geo_normalize(const std::shared_ptr<Multi_path>& geometry,
                                const std::shared_ptr<Spatial_reference>& geographic, double center,
                                double densify_distance, int pole_bits) {
    if (std::isnan(center))
        center = 0;
    const double degree =
        Spatial_reference_impl::of(*geographic).get_value().get_one_degree_GCS_unit();
    const Envelope_2D world{center - 180 * degree, -90 * degree, center + 180 * degree,
                            90 * degree};
    const bool is_polygon = Geometry::is_area(geometry->get_geometry_type());
    const auto tolerance = [&] {
        return Internal_utils::calculate_tolerance_from_geometry(geographic, *geometry, false);
    };

    if (pole_bits == 0) {
        unwrap_paths(*geometry, world.xmin, degree, false);
        // A ring that reaches beyond the world may have holes there that begin within it.
        if (is_polygon && geometry->get_path_count() > 1 &&
            geometry->get_envelope_2D().xmax > world.xmax)
            return_holes_to_their_rings(static_cast<Polygon&>(*geometry), 360 * degree,
                                        tolerance());
        return geometry;
    }

    // A ring around a pole ends one turn away from where it starts.
    std::shared_ptr<Multi_path> lines = geometry;
    if (is_polygon) {
        lines = std::make_shared<Polyline>(geometry->get_description());
        for (std::int64_t ring = 0; ring < geometry->get_path_count(); ++ring) {
            lines->add_path(*geometry, ring, true);
            lines->get_impl_()->close_path_with_line(ring);
            lines->get_impl_()->open_path_and_duplicate_start_vertex(ring);
        }
    }
    unwrap_paths(*lines, world.xmin, degree, true);
    lines = geo_normalize_pannable(lines, geographic, center, 0);
    if (!is_polygon)
        return lines;
    return Polygon_from_polyline_helper::create_polygon_from_polyline(
        lines, world, pole_bits == (north_pole_bit | south_pole_bit), tolerance(), densify_distance,
        -1);
}

std::shared_ptr<Geometry>
Operator_project_local::normalize_geometry(const std::shared_ptr<Geometry>& geometry,
                                           const std::shared_ptr<Spatial_reference>& reference,
                                           double center_x) const {
    if (!geometry || !reference)
        throw_invalid_argument_exception();
    if (!reference->is_pannable() || geometry->is_empty())
        return geometry;
    const double width = reference->get_pannable_extent().get_width();
    const Envelope_2D extent = geometry->get_envelope_2D();

    if (extent.get_width() >= width / 2 &&
        Geometry::is_multi_vertex(geometry->get_geometry_type())) {
        const auto result = copy_without_curves(geometry, *reference, nullptr);
        join_up_vertices(static_cast<Multi_vertex_geometry&>(*result), center_x, width);
        return result;
    }

    const double distance = center_x - extent.get_center().x;
    if (!(std::abs(distance) > width / 2))
        return geometry;
    const std::shared_ptr<Geometry> result = geometry->clone();
    move_in_x(*result, std::floor(distance / width + 0.5) * width);
    return result;
}

} // namespace Vorl_runtimecore::Geometry

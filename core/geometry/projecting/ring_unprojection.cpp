#include "core/geometry/projecting/ring_unprojection.h"

#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/relations/point_in_polygon_helper.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Lays rings of the globe out in the plane of longitude and latitude, each edge the short way
// around. What belongs to a pole goes beyond it, where cutting to the world removes it.
class Ring_unroller {
public:
    Ring_unroller(const PE_coord_sys_value& system, Polygon& result)
        : info_(*system.get_PCS_info()), degree_(system.get_one_degree_GCS_unit()),
          result_(result) {}

    void add_ring(const Polygon& source, std::int64_t ring) {
        const std::span points = source.get_path_points(ring);
        const auto first = std::ranges::find_if(
            points, [&](Point_2D point) { return !point.is_NAN() && !is_pole_(point); });
        if (first == points.end())
            return;

        const std::int64_t start = source.get_path_start(ring), offset = first - points.begin();
        source.get_point_by_val(start + offset, vertex_);
        result_.start_path(vertex_);
        x_ = first->x;
        double pole = 0; // the latitude of the one at which the ring rests
        for (std::int64_t step = 1; step <= std::ssize(points); ++step) {
            const std::int64_t i = (offset + step) % std::ssize(points);
            if (points[i].is_NAN())
                continue;
            if (is_pole_(points[i])) { // it has no longitude: come and go along meridians
                source.get_point_by_val(start + i, vertex_);
                pole = std::copysign(90 * degree_, points[i].y);
                add_(pole);
                continue;
            }
            const double x = points[i].x + std::round((x_ - points[i].x) / turn_()) * turn_();
            if (pole != 0)
                pass_beyond_(std::exchange(pole, 0), x);
            x_ = x;
            source.get_point_by_val(start + i, vertex_);
            add_(points[i].y);
        }
        if (x_ != first->x) // it went around the axis
            pass_beyond_(90 * degree_, first->x);
    }

private:
    double turn_() const { return 360 * degree_; }

    // Only a pole that is drawn as a line has longitudes.
    bool is_pole_(Point_2D point) const {
        return std::abs(point.y) > (90 - 1e-7) * degree_ &&
               (point.y > 0 ? info_.getNorthPoleGeometry() : info_.getSouthPoleGeometry()) < 2;
    }

    void add_(double y) {
        vertex_.set_xy({x_, y});
        result_.line_to(vertex_);
    }

    void pass_beyond_(double pole, double to_x) {
        add_(2 * pole);
        x_ = to_x;
        add_(2 * pole);
        add_(pole);
    }

    const PE::PePCSInfo& info_;
    double degree_;
    Polygon& result_;
    Point vertex_; // lends its attributes to what is added
    double x_ = 0;
};

// The pieces in all worlds, laid on top of each other.
std::shared_ptr<Polygon> stack_worlds(const std::shared_ptr<Polygon>& rings,
                                      const Envelope_2D& world, double spacing) {
    const auto stack = std::make_shared<Polygon>(rings->get_description());
    const Envelope_2D extent = rings->get_envelope_2D();
    const double turn = world.get_width();
    for (double shift = std::floor((extent.xmin - world.xmin) / turn) * turn;
         world.xmin + shift < extent.xmax; shift += turn) {
        const std::shared_ptr<Geometry> moved = rings->clone();
        move_in_x(*moved, -shift);
        stack->add(static_cast<const Polygon&>(*Clipper::clip(moved, world, 0, spacing)), false);
    }
    return stack;
}

// By a vote, since a sample can fall between an edge and its image.
bool is_inside_out(const Polygon& unprojected, const Polygon& original,
                   const PE_coord_sys_value& system, const Envelope_2D& world) {
    int votes = 0;
    for (auto [on_map, on_globe] : system.get_samples()) {
        Projection_utils::fold_geometry(&on_globe, 1, world.xmin, world.get_width(), true);
        votes += PointInPolygonHelper::IsPointInPolygon(unprojected, on_globe, 0) ==
                         PointInPolygonHelper::IsPointInPolygon(original, on_map, 0)
                     ? -1
                     : 1;
    }
    return votes > 0;
}

} // namespace

std::shared_ptr<Geometry> unproject_rings(const std::shared_ptr<Geometry>& polygon,
                                          const Spatial_reference_impl& projected, double center,
                                          double spacing, Progress_tracker* tracker) {
    const PE_coord_sys_value& system = projected.get_value();
    const double degree = system.get_one_degree_GCS_unit();
    const Envelope_2D world{center - 180 * degree, -90 * degree, center + 180 * degree,
                            90 * degree};

    // Edges this short take the short way around the globe.
    const Envelope_2D map = system.get_domain_xy();
    std::shared_ptr<Geometry> fine = Operator_densify_by_length::local()->execute(
        polygon, std::max(map.get_width(), map.get_height()) / 100, tracker);
    if (fine == polygon)
        fine = polygon->clone();
    auto& rings = static_cast<Polygon&>(*fine);
    Projection_utils::PE_proj_to_geog_center(projected, system.get_PCS_info()->getCentralMeridian(),
                                             rings);

    const auto unrolled = std::make_shared<Polygon>(rings.get_description());
    Ring_unroller unroller(system, *unrolled);
    for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring)
        unroller.add_ring(rings, ring);

    const std::shared_ptr<Polygon> stack = stack_worlds(unrolled, world, spacing);
    if (is_inside_out(*stack, static_cast<const Polygon&>(*polygon), system, world)) {
        const auto frame = std::make_shared<Polygon>();
        frame->add_envelope(world.get_inflated(degree, degree), false);
        stack->add(static_cast<const Polygon&>(*Clipper::clip(frame, world, 0, spacing)), false);
    }
    return Topological_operations::planar_simplify(
        stack, projected.get_GCS_impl().get_tolerance(Semantics::POSITION), false, false, tracker);
}

} // namespace Vorl_runtimecore::Geometry

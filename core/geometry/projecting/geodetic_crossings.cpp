/*
 * Puts vertices where the geodetic curves between a path's vertices cross a meridian or the
 * equator, so that a later cut there follows the curve and not the straight line on the map.
 * `fold_into_360_range_geodetic` picks the world edges that matter and calls
 * `insert_geodetic_points` for each, which asks Crossing_finder about the segments and splits
 * those that cross. The finder converts to radians and leaves the search to the two intersect
 * functions, which bisect along the curve. They report a missing crossing as NaN, which the finder
 * turns into an empty optional.
 */
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/topology/edit_shape.h"
#include "core/pe_rs/facade/geodesy.h"

#include <set>

namespace Vorl_runtimecore::Geometry {
namespace {

// The point of the curve from `start` to `end` from which on `is_past` holds.
template <class Is_past>
Point_2D bisect_geodetic_curve(double a, double e2, Point_2D start, Point_2D end,
                               Geodetic_curve::Type curve, Is_past is_past) {
    // Halves the distance along the curve until at most 1e-12 of the semi-major axis is left,
    // about 6 micrometres on Earth; 20000 km take some 42 steps. `is_past` has to change just
    // once, from false near `start` to true near `end`, or the search may settle on another
    // change. A curve shorter than the limit gives `start`, from the initial values.
    PE::PeDouble length, azimuth, longitude{start.x}, latitude{start.y};
    PE::PeLineType::geodetic_distance(a, e2, start.x, start.y, end.x, end.y, &length, &azimuth,
                                      nullptr, curve);
    if (std::isnan(length.val))
        return {quiet_nan, quiet_nan};
    for (double low = 0, high = length.val; high - low > 1e-12 * a;) {
        const double middle = (low + high) / 2;
        PE::PeLineType::geodetic_coordinate(a, e2, start.x, start.y, middle, azimuth.val,
                                            &longitude, &latitude, curve);
        (is_past(Point_2D{longitude.val, latitude.val}) ? high : low) = middle;
    }
    return {longitude.val, latitude.val};
}

// Finds where the segments of a pannable system, taken as geodetic curves, cross one line.
class Crossing_finder {
public:
    struct Crossing {
        Point_2D position;
        double fraction; // of the segment
    };

    Crossing_finder(const Spatial_reference& reference, Geodetic_curve::Type curve, bool meridian,
                    double value, double tolerance)
        : reference_(reference),
          world_(reference.get_pannable_extent()), range_{world_.xmin, world_.xmax}, curve_(curve),
          meridian_(meridian), value_(value), tolerance_(tolerance) {
        const PE_coord_sys_value& system = Spatial_reference_impl::of(reference).get_value();
        is_projected_ = system.get_projcs();
        radians_per_unit_ = system.get_GCS_unit_factor();
        reference.query_spheroid_data(spheroid_);
        const Point_2D middle = world_.get_center();
        // `to_radians_` reads `range_`, `is_projected_` and `radians_per_unit_`, so this has to
        // come after they are set. Of the parallels only the equator is accepted, as that is the
        // one the search can handle.
        line_ = to_radians_(meridian ? Point_2D{value, middle.y} : Point_2D{middle.x, value});
        if (!meridian && line_.y != 0)
            throw_invalid_call_exception();
    }

    std::optional<Crossing> find(Point_2D from, Point_2D to) const {
        const double first = meridian_ ? from.x : from.y, second = meridian_ ? to.x : to.y;
        // The line must be more than the tolerance away from both ends, so that no vertex is put
        // beside one that is already on it. From half a world on, the shortest curve would go
        // around the other side of the globe, so such a segment gets no crossing.
        if (!(value_ - std::min(first, second) > tolerance_ &&
              std::max(first, second) - value_ > tolerance_) ||
            std::abs(to.x - from.x) >= range_.get_width() / 2)
            return std::nullopt;

        const Point_2D start = to_radians_(from);
        // Only the start is folded into the world, and the end keeps its distance from it. Folding
        // both would turn 170 to 190 into 170 and -170, which are 340 degrees apart instead of 20.
        // The factor takes x to grow evenly with longitude.
        const Point_2D end{start.x + (to.x - from.x) * PE_TWO_PI / range_.get_width(),
                           to_radians_(to).y};
        const double a = spheroid_.semi_major_axis, e2 = spheroid_.e_squared;
        Crossing crossing;
        if (meridian_) {
            const Point_2D hit{line_.x, Projection_utils::intersect_with_meridian_(
                                            a, e2, start, end, line_.x, curve_)};
            const double length = distance_(start, end);
            // x is taken from `value_` and not from the computed hit, so that the vertex lies
            // exactly on the line. Rounding could push the ratio of lengths past 1, which would be
            // no place on the segment.
            crossing = {{value_, from_radians_(hit).y},
                        length > 0 ? std::min(distance_(start, hit) / length, 1.0) : 0.5};
        } else {
            const Point_2D hit{Projection_utils::intersect_with_equator_(a, e2, start, end, curve_),
                               0};
            // The start was folded, so the longitude found can be whole worlds away from the
            // segment and is brought back to it. The divisor is not zero, because the ends lie on
            // different sides of the line.
            crossing = {{InverseNormalizeX(from_radians_(hit).x, from.x, to.x, range_), value_},
                        (value_ - from.y) / (to.y - from.y)};
        }
        return crossing.position.is_NAN() ? std::nullopt : std::optional(crossing);
    }

private:
    // Unprojecting yields the units of the geographic system, so the factor to radians comes last.
    // `from_radians_` goes the opposite way but does not undo the folding of x.
    Point_2D to_radians_(Point_2D point) const {
        point.x = Projection_utils::normalize_x(point.x, range_);
        if (is_projected_)
            Projection_utils::PE_proj_to_geog_center(reference_, 0, &point, 1);
        return point * radians_per_unit_;
    }

    Point_2D from_radians_(Point_2D point) const {
        point = point / radians_per_unit_;
        if (is_projected_ && !point.is_NAN())
            Projection_utils::PE_geog_to_proj(reference_, &point, 1);
        return point;
    }

    double distance_(Point_2D a, Point_2D b) const {
        PE::PeDouble distance;
        PE::PeLineType::geodesic_distance(spheroid_.semi_major_axis, spheroid_.e_squared, a.x, a.y,
                                          b.x, b.y, &distance, nullptr, nullptr);
        return distance.val;
    }

    const Spatial_reference& reference_;
    Envelope_2D world_;
    Envelope_1D range_;
    Geodetic_curve::Type curve_;
    bool meridian_;
    double value_;
    double tolerance_;
    bool is_projected_;
    double radians_per_unit_;
    Spheroid_data spheroid_;
    Point_2D line_; // a point of it, in radians
};

} // namespace

double Projection_utils::intersect_with_meridian_(double a, double e2, Point_2D from, Point_2D to,
                                                  double longitude, Geodetic_curve::Type curve) {
    // The bisection needs longitudes that grow from `from` to `to`. It compares offsets from the
    // western end because longitudes can differ by a whole turn: for a curve from 170 to 190
    // degrees and the meridian 180, the offset is 10 of 20.
    if (from.x > to.x)
        std::swap(from, to);
    const double span = to.x - from.x, offset = pe_delta(longitude - from.x);
    if (!(span < PE_PI && offset >= 0 && offset <= span))
        return quiet_nan;
    return bisect_geodetic_curve(
               a, e2, from, to, curve,
               [&](Point_2D point) { return pe_delta(point.x - from.x) >= offset; })
        .y;
}

double Projection_utils::intersect_with_equator_(double a, double e2, Point_2D from, Point_2D to,
                                                 Geodetic_curve::Type curve) {
    if (from.y > to.y)
        std::swap(from, to);
    // A curve that ends on the equator counts as crossing it. The swap above makes the curve run
    // north, as the bisection expects.
    if (!(from.y <= 0 && to.y >= 0 && std::abs(to.x - from.x) < PE_PI))
        return quiet_nan;
    return bisect_geodetic_curve(a, e2, from, to, curve, [](Point_2D p) { return p.y >= 0; }).x;
}

std::shared_ptr<Multi_path>
Projection_utils::insert_geodetic_points(const std::shared_ptr<Multi_path>& geometry,
                                         const std::shared_ptr<Spatial_reference>& reference,
                                         Geodetic_curve::Type curve, bool meridian, double value) {
    if (!reference->is_pannable())
        throw_invalid_call_exception();
    const Crossing_finder finder(
        *reference, curve, meridian, value,
        Internal_utils::calculate_tolerance_from_geometry(reference, *geometry, false));

    Edit_shape shape;
    const auto edited = shape.add_geometry(*geometry);
    for (auto path = shape.get_first_path(edited); path != -1; path = shape.get_next_path(path)) {
        auto vertex = shape.get_first_vertex(path);
        // An open path has one segment fewer than vertices. The number is fixed before the first
        // split, and `next` is taken before each one, so inserted vertices are not tested again.
        for (auto left = shape.get_path_size(path) - !shape.is_closed_path(path); left > 0;
             --left) {
            const auto next = shape.get_next_vertex(vertex);
            const auto crossing = finder.find(shape.get_xy(vertex), shape.get_xy(next));
            // Splitting puts the new vertex on the straight segment, and its position is then
            // replaced by the one on the curve.
            if (crossing && shape.split_segment(vertex, &crossing->fraction, 1) > 0)
                shape.set_xy(shape.get_next_vertex(vertex), crossing->position);
            vertex = next;
        }
    }
    return std::static_pointer_cast<Multi_path>(shape.get_geometry(edited));
}

std::shared_ptr<Geometry> Operator_project_local::fold_into_360_range_geodetic(
    const std::shared_ptr<Geometry>& geometry, const std::shared_ptr<Spatial_reference>& reference,
    Geodetic_curve::Type curve) const {
    if (!geometry || !reference || !reference->is_pannable())
        throw_invalid_argument_exception();
    if (geometry->is_empty() || Geometry::is_point(geometry->get_geometry_type()))
        return fold_into_360_range(geometry, reference);

    // Cuts off what lies above and below the world first, so that the finder only gets vertices
    // within its height.
    auto paths =
        std::static_pointer_cast<Multi_path>(Projection_utils::clip_geometry_from_top_and_bottom(
            Internal_utils::convert_geometry(geometry), reference));
    const Envelope_2D world = reference->get_pannable_extent(), extent = paths->get_envelope_2D();
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, extent, false);

    // Only segments of less than half a world are split, so an edge that matters is the nearest one
    // of some vertex.
    std::set<double> edges;
    for (const Point_2D point : paths->get_points()) {
        // In a world from -180 to 180, x = 170 and x = 200 both round to 1 and name the edge 180,
        // which the set keeps once. An edge at the rim of the extent has nothing beyond it to cut
        // off.
        const double worlds = std::round((point.x - world.xmin) / world.get_width());
        const double edge = world.xmin + worlds * world.get_width();
        if (std::abs(worlds) < max_folded_worlds && edge > extent.xmin + tolerance &&
            edge < extent.xmax - tolerance)
            edges.insert(edge);
    }
    for (const double edge : edges)
        paths = Projection_utils::insert_geodetic_points(paths, reference, curve, true, edge);
    return fold_into_360_range(paths, reference);
}

} // namespace Vorl_runtimecore::Geometry

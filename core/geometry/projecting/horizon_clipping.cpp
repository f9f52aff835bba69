/*
 * Cuts geographic points and paths to the poles and to the horizon of a projected system. Both
 * overloads of `intersect_with_GCS_horizon` use GCS_horizon_clipper if the system has a horizon,
 * and the poles are the only limit if it has none. As the horizon repeats with each turn, the
 * clipper first tries to manage with a shift, and otherwise folds the paths into one turn and
 * compares them with the copies of the horizon that can meet them. An inclusive horizon bounds
 * what is visible, another one what is hidden. The remaining functions filter points by a polygon,
 * find the poles in a ring and trim shapes to the world's height.
 */
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/pe_rs/facade/defs.h"

namespace Vorl_runtimecore::Geometry::Projection_utils {
namespace {

// How far the engine's horizons stay away from singularities, in degrees.
constexpr double horizon_gap = PE::PeDefs::PE_HORIZON_DELTA * PE::PeDefs::PE_180PI;

// At the seam opposite a map's central meridian nothing is singular. Paths stay away from it by so
// many degrees, a hundredth of a millimetre, only to tell which of its sides they are on.
constexpr double seam_gap = 1e-10;

// Cuts to the geographic horizon of a projected system, which repeats with every turn of longitude.
class GCS_horizon_clipper {
public:
    // The initialisers build on each other: `is_band_` needs `box_` and `degree_`, and `has_seam_`
    // needs `is_band_`, so the order in which the members are declared matters. `horizon` and
    // `projected` are kept by reference and must outlive the clipper.
    GCS_horizon_clipper(const Horizon& horizon, const Spatial_reference_impl& projected)
        : horizon_(horizon), box_(horizon.get_box()), projected_(projected),
          degree_(projected.get_value().get_one_degree_GCS_unit()), turn_(360 * degree_),
          is_band_(horizon.is_box() && box_.get_width() > (720 - horizon_gap) * degree_),
          has_seam_(horizon.is_inclusive() && horizon.is_box() && !is_band_ &&
                    box_.get_width() > (360 - 3 * horizon_gap) * degree_) {
        // Sets the width to one turn less the gap on either side and keeps the middle: a box of
        // 360 degrees becomes 359.9999999998 wide.
        if (has_seam_)
            box_.inflate(turn_ / 2 - seam_gap * degree_ - box_.get_width() / 2, 0);
    }

    // May move the point by whole turns.
    bool shows(Point_2D& point) const {
        if (is_band_)
            return point.y >= box_.ymin && point.y <= box_.ymax;
        if (!horizon_.is_inclusive()) {
            // A hidden region can reach past the end of the folded range, so the point's copies a
            // turn to either side are tested too. With 170 to 190 hidden, a point at -175 is
            // caught as 185.
            fold_geometry(&point, 1, -turn_ / 2, turn_, true);
            return !covers_({point.x - turn_, point.y}) && !covers_(point) &&
                   !covers_({point.x + turn_, point.y});
        }
        // Takes the copy of the point nearest to the middle of the box. If a box contains some
        // copy of the point, it contains this one, so one test will do.
        fold_geometry(&point, 1, box_.get_center().x - turn_ / 2, turn_, true);
        // Paths need the gap at a map's seam to be cut there; a point within it would be lost.
        if (has_seam_)
            return point.y >= box_.ymin && point.y <= box_.ymax;
        return covers_(point);
    }

    // Can move the geometry it is given by whole turns, so callers must not count on that staying
    // as it was. The cases that need no cut come first, which lets such shapes keep their
    // vertices.
    std::shared_ptr<Geometry> clip(std::shared_ptr<Geometry> paths) const {
        const Envelope_2D extent = paths->get_envelope_2D();
        if (is_band_) {
            if (box_.contains(extent))
                return paths;
            // The sides stand a degree outside the shape, so only the two parallels cut it.
            return clip_to_box_(
                paths, {extent.xmin - degree_, box_.ymin, extent.xmax + degree_, box_.ymax});
        }
        if (const std::optional<double> shift = shift_into_view_(extent)) {
            move_in_x(*paths, *shift);
            return paths;
        }

        const auto geographic = projected_.get_GCS();
        if (has_seam_ && !Geometry::is_area(paths->get_geometry_type()))
            return clip_lines_at_seam_(paths, geographic);
        // From here on the paths are at most one turn wide, which leaves few copies of the horizon
        // to compare them with.
        paths = fold_geometry(paths, -turn_ / 2, turn_, geographic, true, 0, true);
        if (paths->is_empty())
            return paths;
        return horizon_.is_inclusive() ? collect_inside_(paths, geographic)
                                       : remove_inside_(paths, geographic);
    }

private:
    // What lies in the gap moves to its side, for a line along the seam would be lost there.
    std::shared_ptr<Geometry>
    clip_lines_at_seam_(std::shared_ptr<Geometry> lines,
                        const std::shared_ptr<Spatial_reference>& geographic) const {
        lines =
            fold_geometry(lines, box_.get_center().x - turn_ / 2, turn_, geographic, true, 0, true);
        edit_positions(static_cast<Multi_path&>(*lines), [&](auto points) {
            for (Point_2D& point : points)
                point.x = std::clamp(point.x, box_.xmin, box_.xmax);
        });
        // The box is widened by a degree so that lines lying on its sides are kept and only its
        // parallels cut.
        return clip_to_box_(lines, box_.get_inflated(degree_, 0));
    }

    bool covers_(Point_2D point) const {
        if (horizon_.is_box())
            return box_.contains(point);
        const double tolerance = projected_.get_GCS_impl().get_tolerance(Semantics::POSITION);
        return horizon_.covers(point, tolerance);
    }

    // With a seam, the adjusted `box_` decides and not the horizon's own, so that the answer
    // agrees with where the paths will be cut.
    Horizon::Location locate_(Envelope_2D extent, double shift) const {
        extent.move(shift, 0);
        if (!has_seam_)
            return horizon_.locate(extent);
        return box_.contains(extent)          ? Horizon::Location::inside
               : box_.is_intersecting(extent) ? Horizon::Location::on_outline
                                              : Horizon::Location::outside;
    }

    // The whole turns that bring all of `extent` into view, where no cut is needed for that.
    std::optional<double> shift_into_view_(const Envelope_2D& extent) const {
        if (extent.get_width() > turn_)
            return std::nullopt;
        // Brings the middle of the shape as near as possible to that of the box. With a box around
        // 0 and a shape from 350 to 370, this gives -1 turn, and the shape comes to lie at -10 to
        // 10.
        const double turns = std::round((box_.get_center().x - extent.get_center().x) / turn_);
        const double shift = turns * turn_;
        if (!(std::abs(turns) < max_folded_worlds))
            return std::nullopt;
        if (horizon_.is_inclusive()) {
            if (locate_(extent, shift) == Horizon::Location::inside)
                return shift;
            return std::nullopt;
        }
        // For a hidden region all three neighbouring copies must be clear of it. Then the shape
        // can stay where it is, hence the shift of 0.
        for (const double nearby : {shift - turn_, shift, shift + turn_}) {
            if (locate_(extent, nearby) != Horizon::Location::outside)
                return std::nullopt;
        }
        return 0.0;
    }

    // The cuts are parallels and meridians, which most projections bend.
    std::shared_ptr<Geometry> clip_to_box_(const std::shared_ptr<Geometry>& paths,
                                           const Envelope_2D& box) const {
        // The last argument asks for vertices along the cuts every half degree, so that they still
        // follow the bent line after projecting.
        return Clipper::clip(paths, box, 0, 0.5 * degree_);
    }

    std::shared_ptr<Geometry>
    collect_inside_(const std::shared_ptr<Geometry>& paths,
                    const std::shared_ptr<Spatial_reference>& geographic) const {
        const Envelope_2D extent = paths->get_envelope_2D();
        if (horizon_.is_box() && box_.contains(extent))
            return paths;

        // A horizon that goes around twice would give every piece twice.
        const bool repeats = box_.get_width() > (720 - horizon_gap) * degree_;
        const std::shared_ptr<Geometry> result = paths->create_instance();
        // Starts a turn to the east if the box reaches past the folded range. For a box from 100
        // to 280 and paths from -180 to 180, 280 - 360 = -80 is more than -180, so the shift 360
        // yields the piece from 180 to 280. The shift 0 yields 100 to 180, and at -360 the loop
        // ends, as 100 is not less than -180.
        double shift = !repeats && box_.xmax - turn_ > extent.xmin ? turn_ : 0;
        do {
            if (locate_(extent, shift) != Horizon::Location::outside) {
                // Later rounds need `paths` where it is, so a clone is moved. With a shift of 0
                // the move changes nothing, and no clone is needed.
                const std::shared_ptr<Geometry> moved = shift == 0 ? paths : paths->clone();
                move_in_x(*moved, shift);
                const auto piece = horizon_.is_box()
                                       ? clip_to_box_(moved, box_)
                                       : Operator_intersection::local()->execute(
                                             moved, horizon_.get_outline(), geographic, nullptr);
                if (!Geometry::is_multi_path(piece->get_geometry_type()))
                    throw_internal_error_exception(
                        "intersect_with_GCS_horizon: unexpected geometry type");
                // The pieces are added and not united, so a polygon that was cut where the fold
                // begins stays in parts that touch there.
                static_cast<Multi_path&>(*result).add(static_cast<Multi_path&>(*piece), false);
            }
            shift -= turn_;
        } while (!repeats && box_.xmin < extent.xmax + shift);
        return result;
    }

    std::shared_ptr<Geometry>
    remove_inside_(std::shared_ptr<Geometry> paths,
                   const std::shared_ptr<Spatial_reference>& geographic) const {
        const Envelope_2D extent = paths->get_envelope_2D();
        // Here the outline moves and the paths stay. With 170 to 190 hidden and paths from -180 to
        // 180, the shift -360 takes away -190 to -170 and the shift 0 takes away 170 to 190; at
        // 360 the loop ends, as 530 is beyond the paths.
        for (double shift = box_.xmax - turn_ > extent.xmin ? -turn_ : 0;
             box_.xmin + shift < extent.xmax; shift += turn_) {
            // Moving the extent by `-shift` gives the same answer as moving the outline by
            // `shift`, and spares the clone if they do not meet.
            if (locate_(extent, -shift) == Horizon::Location::outside)
                continue;
            const std::shared_ptr<Geometry> hidden = horizon_.get_outline()->clone();
            move_in_x(*hidden, shift);
            paths = Operator_difference::local()->execute(paths, hidden, geographic, nullptr);
        }
        return paths;
    }

    const Horizon& horizon_;
    Envelope_2D box_;
    const Spatial_reference_impl& projected_;
    double degree_;
    double turn_;
    bool is_band_;  // between two parallels, all around the globe
    bool has_seam_; // it goes around the globe once, from the seam to the seam
};

} // namespace

std::size_t intersect_with_GCS_horizon(Point_2D* points, std::size_t count, std::size_t* indices,
                                       const Spatial_reference& projected) {
    const auto& reference = Spatial_reference_impl::of(projected);
    const double pole = 90 * reference.get_value().get_one_degree_GCS_unit();
    std::optional<GCS_horizon_clipper> clipper;
    if (const Horizon* horizon = reference.get_value().find_GCS_horizon())
        clipper.emplace(*horizon, reference);
    // Works on the caller's array, and kept points may have moved by whole turns, because `shows`
    // folds them. A latitude of NaN fails the comparison and is not kept.
    return keep_points(points, count, indices, [&](Point_2D& point) {
        return std::abs(point.y) <= pole && (!clipper || clipper->shows(point));
    });
}

std::shared_ptr<Geometry> intersect_with_GCS_horizon(std::shared_ptr<Geometry> geometry,
                                                     const Spatial_reference& projected) {
    if (geometry->is_empty())
        return geometry;
    if (Geometry::is_point(geometry->get_geometry_type())) {
        return convert_points(*geometry,
                              [&](Point_2D* points, std::size_t n, std::size_t* indices) {
                                  return intersect_with_GCS_horizon(points, n, indices, projected);
                              });
    }
    if (!Geometry::is_multi_path(geometry->get_geometry_type()))
        throw_internal_error_exception("intersect_with_GCS_horizon: unexpected geometry type");

    const auto& reference = Spatial_reference_impl::of(projected);
    const double degree = reference.get_value().get_one_degree_GCS_unit();
    const Envelope_2D extent = geometry->get_envelope_2D();
    // Latitudes beyond the poles are cut off even if the system has no horizon. The clip can leave
    // nothing, which is why emptiness is tested again below.
    if (extent.ymin < -90 * degree || extent.ymax > 90 * degree) {
        geometry = Clipper::clip(
            geometry, {extent.xmin - degree, -90 * degree, extent.xmax + degree, 90 * degree}, 0,
            0);
    }
    const Horizon* horizon = reference.get_value().find_GCS_horizon();
    if (!horizon || geometry->is_empty())
        return geometry;
    return GCS_horizon_clipper(*horizon, reference).clip(std::move(geometry));
}

std::size_t intersect_array_with_polygon(const Polygon& polygon, const Spatial_reference* reference,
                                         Point_2D* points, std::size_t count,
                                         std::size_t* indices) {
    const double tolerance = reference ? reference->get_tolerance(Semantics::POSITION) : 0;
    // Numbers the points from 0 and overwrites what the caller had in `indices`, whereas
    // `intersect_with_GCS_horizon` passes its array on as it is.
    if (indices)
        std::iota(indices, indices + count, 0);
    // Points that lie on the outline, within the tolerance, are not kept. Without a reference the
    // tolerance is 0.
    return keep_points(points, count, indices, [&](Point_2D point) {
        return Polygon_utils::is_point_in_polygon_2D(polygon, point, tolerance) ==
               Polygon_utils::pi_p_inside;
    });
}

// In a projected system a negative `ring` asks about all outer rings together. The two bits are
// independent, so the result can name both poles. An open path or a local system gives 0.
int get_ring_pole_bits(const Polygon& polygon, std::int64_t ring,
                       const Spatial_reference& reference) {
    if ((ring >= 0 && !polygon.is_closed_path(ring)) ||
        reference.get_coordinate_system_type() == Spatial_reference::local)
        return 0;
    const PE_coord_sys_value& value = Spatial_reference_impl::of(reference).get_value();
    const Envelope_2D extent = polygon.get_envelope_2D();
    const auto reaches = [&](bool south) {
        // In geographic coordinates a pole is a whole line at 90 degrees, so reaching that
        // latitude is enough. On a projected map it is tested as a single point.
        if (!value.get_projcs()) {
            return (south ? -extent.ymin : extent.ymax) >=
                   (90 - horizon_gap) * value.get_one_degree_GCS_unit();
        }
        // The tip of a sector misses the pole by rounding errors, and can still wind around it.
        const double tolerance = reference.get_tolerance(Semantics::POSITION);
        const Point_2D pole = value.get_pole(south);
        // This quick test spares the search through the rings if the pole is far from the polygon.
        if (!extent.get_inflated(tolerance, tolerance).contains(pole))
            return false;
        const int location =
            ring >= 0
                ? PointInPolygonHelper::IsPointInRing(*polygon.get_impl_(), ring, pole, tolerance)
                : PointInPolygonHelper::is_point_in_any_outer_ring(polygon, pole, tolerance);
        // A pole on the outline counts as reached.
        return location != PointInPolygonHelper::outside;
    };
    return (reaches(false) ? north_pole_bit : 0) | (reaches(true) ? south_pole_bit : 0);
}

std::shared_ptr<Geometry>
clip_geometry_from_top_and_bottom(const std::shared_ptr<Geometry>& geometry,
                                  const std::shared_ptr<Spatial_reference>& reference) {
    const Envelope_2D world = reference->get_pannable_extent();
    const Envelope_2D extent = geometry->get_envelope_2D();
    const double margin = 0.01 * world.get_height();
    // Only x gets a margin, so that nothing but the world's top and bottom cuts. A shape that
    // already fits between them is returned itself, not as a copy.
    const Envelope_2D band{extent.xmin - margin, world.ymin, extent.xmax + margin, world.ymax};
    if (extent.is_empty() || band.contains(extent))
        return geometry;
    return Clipper::clip(
        geometry, band, Internal_utils::calculate_tolerance_from_geometry(reference, extent, false),
        0);
}

} // namespace Vorl_runtimecore::Geometry::Projection_utils

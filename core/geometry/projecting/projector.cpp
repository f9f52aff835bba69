/*
 * Takes geometries from one spatial reference to another by way of geographic coordinates:
 * positions are unprojected from the input map, shifted to the output's geographic system, and
 * projected onto the output map. Loose points do this in two array passes that drop those without
 * an image and pack the rest at the front. Lines and polygons take a longer route through
 * `ProjectPolyPath`, which clips, unprojects, shifts, cuts or rejoins at the meridians, clips
 * again and projects. Envelopes are densified into rings and follow that same route. The order of
 * steps matters: poles inside rings are counted while the rings still have their input
 * coordinates, and that finding steers the later steps. A `Projector` keeps its state unchanged
 * after construction, and working copies are what the path steps edit.
 */
#include "core/geometry/projecting/projector.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/ring_unprojection.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/heights.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Runs in the constructor's first initializer. The references and parameters after it are read
// from the transformation, so a null pointer has to throw before they are.
const Projection_transformation&
required_transformation(const std::shared_ptr<Projection_transformation>& transformation) {
    if (!transformation)
        throw_invalid_argument_exception();
    return *transformation;
}

// The poles that lie inside the world of a projection, so that rings can go around them.
int inner_poles_of(const Spatial_reference_impl& reference) {
    // A reference without a projected system yields 0, so callers can test and combine the mask
    // without checking the kind of system first.
    const PE::PePCSInfo* info = reference.get_value().get_PCS_info();
    if (!info)
        return 0;
    return (info->getNorthPoleLocation() == 2 ? Projection_utils::north_pole_bit : 0) |
           (info->getSouthPoleLocation() == 2 ? Projection_utils::south_pole_bit : 0);
}

// Whether an edge along a pole has a length on the map. A datum shift would gather all of its
// vertices in one point beside the pole, unless their latitudes are clamped.
bool shows_poles_as_lines(const Spatial_reference_impl& reference) {
    const PE::PePCSInfo* info = reference.get_value().get_PCS_info();
    // The smaller value decides, so one pole that is a point is enough for a no: with 2 in the
    // north and 1 in the south the minimum is 1, and the answer is false.
    return !info || std::min(info->getNorthPoleGeometry(), info->getSouthPoleGeometry()) >= 2;
}

bool is_polygon_geometry(const Geometry& geometry) {
    return geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON;
}

// Empties a polygon that is no thicker than so many tolerances, and paths that have no position.
bool drop_if_thin(Geometry& paths, const Spatial_reference& reference, double tolerances) {
    // The emptiness test comes first because the tolerance is computed from the box. Thinness is
    // judged by that box, so a narrow diagonal sliver stays. With a tolerance of 0.001 and a
    // factor of 4, a polygon 0.003 wide is emptied, while a level line of zero height is kept.
    const Envelope_2D box = paths.get_envelope_2D();
    if (box.is_empty() || (is_polygon_geometry(paths) &&
                           std::min(box.get_width(), box.get_height()) <=
                               tolerances * Internal_utils::calculate_tolerance_from_geometry(
                                                &reference, box, false)))
        paths.set_empty();
    return paths.is_empty();
}

// Outer rings are to run clockwise on either side of a projection.
void undo_mirroring(Geometry& paths, const Spatial_reference_impl& projected) {
    // Called right after a projection step with the reference of that step. Polylines are left
    // alone, since their direction says nothing about an inside.
    if (is_polygon_geometry(paths) && projected.get_value().is_mirrored())
        static_cast<Polygon&>(paths).reverse_all_paths();
}

// An edge that passes a pole closely turns by about half a circle there. Its ends alone cannot tell
// to which side, so it gets a vertex where it is nearest. A pole on the outline of an area becomes
// a corner.
void add_vertices_near_poles(Multi_path& paths, const Spatial_reference_impl& projected) {
    // The angle at the pole between the two ends is tested by dot product, without a division, so
    // an end that sits on the pole does no harm. With the pole at the origin and an edge from
    // (-10, 1) to (10, 1), the dot product is -99 and the bound is -0.866 * 101, about -87.5, so
    // the edge gets a vertex near (0, 1).
    constexpr double cosine = -0.866; // of 150 degrees
    const bool is_polygon = is_polygon_geometry(paths);
    const double tolerance = 2 * projected.get_tolerance(Semantics::POSITION);
    const Envelope_2D box = paths.get_envelope_2D();
    Segment_buffer edge;
    Point vertex;
    for (const auto bit : {Projection_utils::north_pole_bit, Projection_utils::south_pole_bit}) {
        const Point_2D pole =
            projected.get_value().get_pole(bit == Projection_utils::south_pole_bit);
        // A pole farther from the box than its width and height together cannot be passed closely
        // by an edge inside it. The tolerance keeps this reach above zero for a tiny box, and the
        // negated comparison also skips a distance that is NaN.
        const double farthest = std::max(tolerance, box.get_width() + box.get_height());
        if (!(inner_poles_of(projected) & bit) || !(box.distance(pole) <= farthest))
            continue;
        const auto is_corner = [&](Point_2D point) {
            return is_polygon && Point_2D::distance(point, pole) <= tolerance;
        };
        for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
            const std::int64_t start = paths.get_path_start(path);
            // Goes backwards because an insertion at `i + 1` shifts the vertices behind it, while
            // the edges still to be visited keep their indices.
            for (std::int64_t i = paths.get_segment_count(path) - 1; i >= 0; --i) {
                const Point_2D from = paths.get_xy(start + i);
                // Moved onto the pole exactly, so that later steps meet one position and not
                // several within the tolerance. The edge that starts here needs no extra vertex.
                if (is_corner(from)) {
                    paths.set_xy(start + i, pole);
                    continue;
                }
                paths.get_segment(start + i, edge);
                const Point_2D to = edge.get()->get_end_xy();
                const double place = edge.get()->get_closest_coordinate(pole, false);
                const bool leads_over_pole = is_corner(edge.get()->get_coord_2D(place));
                const Point_2D a = from - pole, b = to - pole;
                // An edge that ends in a corner is left alone too. This holds even for the closing
                // edge, whose end is the first vertex and has not been moved yet, because
                // `is_corner` allows for the tolerance.
                if (is_corner(to) ||
                    !(leads_over_pole || a.dot_product(b) < cosine * a.length() * b.length()))
                    continue;
                // The vertex is taken from the edge as a whole, and just its position is then
                // replaced if the edge leads over the pole.
                edge.get()->query_coord(place, vertex);
                if (leads_over_pole)
                    vertex.set_xy(pole);
                paths.insert_point(path, i + 1, vertex);
            }
        }
    }
}

// A pole that is a point of the map has no longitude. In degrees a ring with a corner there comes
// along one meridian, follows the pole with its inside on the right, and leaves along another.
void spread_corners_at_poles(Polygon& polygon, const Spatial_reference_impl& projected) {
    // Needs a reference with a projected system, as the pointer is not checked.
    // `unproject_paths_`, which calls this, is reached for projected input alone.
    const PE::PePCSInfo& info = *projected.get_value().get_PCS_info();
    const double degree = projected.get_value().get_one_degree_GCS_unit();
    // A pole drawn as a line does not count, because longitudes along it are real positions on the
    // map.
    const auto is_pole = [&](Point_2D point) {
        return std::abs(point.y) >= (90 - 1e-8) * degree &&
               (point.y > 0 ? info.getNorthPoleGeometry() : info.getSouthPoleGeometry()) < 2;
    };
    // Searches forward around the ring, past its end if need be, for the first vertex away from
    // the poles. NaN means that there is no other such vertex.
    const auto next_meridian = [&](std::span<const Point_2D> points, std::int64_t from) {
        const std::int64_t size = std::ssize(points);
        for (std::int64_t next = from + 1; next < from + size; ++next) {
            if (!is_pole(points[next % size]))
                return points[next % size].x;
        }
        return quiet_nan;
    };
    Point corner;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        double leaves_at = quiet_nan; // the meridian, while at a pole
        for (std::int64_t i = 0; i < polygon.get_path_size(ring); ++i) {
            // Fetched anew in each round, since the insertions below change the ring's points and
            // their number.
            const std::span<const Point_2D> points = polygon.get_path_points(ring);
            if (!is_pole(points[i])) {
                leaves_at = quiet_nan;
                continue;
            }
            const std::int64_t size = std::ssize(points);
            // Looked up at the first vertex of a run at the pole and kept for the rest of it, so
            // that the run ends up on the meridian by which the ring leaves.
            if (std::isnan(leaves_at))
                leaves_at = next_meridian(points, i);
            if (std::isnan(leaves_at)) // all of the ring is at the pole
                break;
            const Point_2D before = points[(i + size - 1) % size];
            const double side = std::copysign(1.0, points[i].y), turn = 360 * degree;
            // The angle to go around the pole, brought into the range from 0 up to a full turn:
            // eastward in the north, westward in the south, which keeps the inside on the right.
            // Arriving at 170 and leaving at -170 in the north gives -340, hence 20 degrees.
            double sweep = side * (leaves_at - before.x);
            sweep -= std::floor(sweep / turn) * turn;
            // One more than the number of whole quarter turns, so that a step stays below 90
            // degrees. A northern corner reached at -60 and left at 120 has a sweep of 180 and 3
            // steps, which puts vertices at -60, 0, 60 and 120. If the vertex before is at the
            // pole as well, the sweep has been made already and this one just moves to the leaving
            // meridian.
            const int steps = is_pole(before) ? 0 : 1 + static_cast<int>(sweep / (90 * degree));
            polygon.get_point_by_val(polygon.get_path_start(ring) + i, corner);
            for (int step = 0; step <= steps; ++step) {
                const double rest = steps == 0 ? 0 : sweep * (steps - step) / steps;
                corner.set_xy({std::remainder(leaves_at - side * rest, turn), side * 90 * degree});
                // The first position replaces the corner itself. The others go in behind it, and
                // `i` moves along so that the outer loop does not take them for new corners.
                if (step == 0)
                    polygon.set_point_by_val(polygon.get_path_start(ring) + i, corner);
                else
                    polygon.insert_point(ring, ++i, corner);
            }
        }
    }
}

bool has_position(Point_2D point) {
    return !point.is_NAN();
}

// A horizon's edges are chords of the map's outline, and cut off a rim that the map does show. A
// point there is known by being the image of the place that it unprojects to.
bool is_on_rim(Point_2D point, const Horizon& horizon, const Spatial_reference_impl& projected) {
    // The costly round trip below is for points close to a shaped outline, within a thousandth of
    // its width. A box has straight sides, so its chords cut nothing off.
    const Envelope_2D& box = horizon.get_box();
    if (horizon.is_box() || !horizon.covers(point, 1e-3 * box.get_width()))
        return false;
    Point_2D place = point;
    Projection_utils::PE_proj_to_geog_center(
        projected, projected.get_value().get_PCS_info()->getCentralMeridian(), &place, 1);
    // Copied before the horizon test, which works on `place` in the array itself, so that the
    // image is made from the unprojected position as it was.
    Point_2D image = place;
    if (Projection_utils::intersect_with_GCS_horizon(&place, 1, nullptr, projected) == 0)
        return false;
    Projection_utils::PE_geog_to_proj(projected, &image, 1);
    return Point_2D::distance(image, point) <= 10 * projected.get_tolerance(Semantics::POSITION);
}

} // namespace

std::shared_ptr<Geometry> copy_without_curves(const std::shared_ptr<Geometry>& geometry,
                                              const Spatial_reference& reference,
                                              Progress_tracker* tracker) {
    if (has_curves(*geometry)) {
        const double deviation = Straightened::practical_deviation(
            *geometry,
            Internal_utils::calculate_tolerance_from_geometry(&reference, *geometry, false));
        return Operator_densify::local()->execute(geometry, 0, deviation, 0, tracker);
    }
    // Copied even if there are no curves to replace, because `ProjectPolyPath` edits the result in
    // place and the caller's geometry must stay as it is.
    if (is_polygon_geometry(*geometry))
        return std::make_shared<Polygon>(static_cast<const Polygon&>(*geometry));
    return geometry->clone();
}

Projector::Projector(const std::shared_ptr<Projection_transformation>& transformation,
                     Progress_tracker* tracker)
    : transformation_(required_transformation(transformation)),
      input_(Spatial_reference_impl::of(*transformation_.get_input_SR())),
      output_(Spatial_reference_impl::of(*transformation_.get_output_SR())),
      params_(transformation_.get_extended_params()), tracker_(tracker) {
    // Refuses a pair of which exactly one is local. `get_local_scale` relies on this when it looks
    // at the input alone.
    if ((input_.get_coordinate_system_type() == Spatial_reference::local) !=
            (output_.get_coordinate_system_type() == Spatial_reference::local) &&
        !transformation_.is_identity())
        throw_invalid_argument_exception("Cannot project between a local system and another kind");
    // With one and the same reference on both sides the scale keeps its initial 1.
    if (&input_ != &output_)
        height_scale_ = height_scale(input_, output_);
}

bool Projector::input_is_projected_() const {
    return input_.get_coordinate_system_type() == Spatial_reference::projected;
}

bool Projector::output_is_projected_() const {
    return output_.get_coordinate_system_type() == Spatial_reference::projected;
}

double Projector::output_meridian_() const {
    if (!output_is_projected_())
        return 0;
    // In the units of the output's geographic system, so that it can be used directly as the
    // center of a fold. A central meridian of 540 degrees leaves 180 after `fmod`, which becomes
    // -180.
    const double turn = 360 * output_.get_value().get_one_degree_GCS_unit();
    const double meridian =
        std::fmod(output_.get_value().get_PCS_info()->getCentralMeridian(), turn);
    return meridian >= turn / 2 ? meridian - turn : meridian;
}

std::optional<double> Projector::get_local_scale() const {
    if (input_.get_coordinate_system_type() != Spatial_reference::local)
        return std::nullopt;
    // A factor of 0.3048 on the input and 1 on the output gives 0.3048, so a coordinate of 10
    // becomes 3.048.
    return input_.get_horz_unit_factor() / output_.get_horz_unit_factor();
}

std::shared_ptr<Geometry> Projector::project(const std::shared_ptr<Geometry>& geometry) const {
    // The caller gets its own object back here, not a copy, so the result may share ownership with
    // the input.
    if (!geometry || geometry->is_empty() || (transformation_.is_identity() && height_scale_ == 1))
        return geometry;
    if (const std::optional<double> scale = get_local_scale()) {
        const std::shared_ptr<Geometry> result = geometry->clone();
        result->apply_transformation(Transformation_2D{.xx = *scale, .yy = *scale});
        return result;
    }

    std::shared_ptr<Geometry> result =
        transformation_.is_identity() ? geometry : project_positions_(geometry);
    if (height_scale_ != 1 && result->has_attribute(Semantics::Z) && !result->is_empty()) {
        // If the positions needed no change, the result is still the caller's geometry, and
        // scaling it in place would alter that.
        if (result == geometry)
            result = geometry->clone();
        scale_heights(*result, height_scale_);
    }
    return result;
}

std::shared_ptr<Geometry>
Projector::project_positions_(const std::shared_ptr<Geometry>& geometry) const {
    // The identity, local systems and empty input have been dealt with in `project`, so from here
    // on there is a real change of coordinates to make.
    switch (geometry->get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        return ProjectPoint(*geometry);
    case Geometry::GEOMETRY_MULTI_POINT:
        return convert_points(*geometry, [this](Point_2D* points, std::size_t n, std::size_t* at) {
            return project_points(points, n, at);
        });
    case Geometry::GEOMETRY_ENVELOPE:
        return ProjectEnvelope(geometry);
    case Geometry::GEOMETRY_POLYLINE:
    case Geometry::GEOMETRY_POLYGON:
        return ProjectPolyPath(geometry);
    default:
        throw_internal_error_exception();
    }
}

std::size_t Projector::points_to_output_GCS_(Point_2D* points, std::size_t count,
                                             std::size_t* indices) const {
    const PE_coord_sys_value& system = input_.get_value();
    const double tolerance = input_.get_tolerance(Semantics::POSITION);
    // Points that are NaN go first, before they reach the horizon tests and the folding.
    count = keep_points(points, count, indices, has_position);

    // Clipping loses the points outside the horizon, whereas without it a world that repeats takes
    // them back in. In a projected world from -20,000,000 to 20,000,000, an x of 21,000,000 folds
    // to -19,000,000.
    if (input_is_projected_() && params_.clip_input_to_horizon) {
        if (const Horizon* horizon = system.find_PCS_horizon()) {
            count = keep_points(points, count, indices, [&](Point_2D point) {
                return horizon->covers(point, tolerance) || is_on_rim(point, *horizon, input_);
            });
        }
    } else if (system.is_pannable()) {
        const Envelope_2D& world = system.get_pannable_extent();
        // Done before the fold. In the other order a point that misses the world's edge by a
        // rounding error would already have gone to the opposite side.
        for (Point_2D& point : std::span(points, count))
            point.x = snap_x_(point.x, world, tolerance);
        if (input_is_projected_())
            Projection_utils::fold_geometry(points, count, world.xmin, world.get_width(), false);
    }

    // Loose points have no neighbours whose longitudes must run on from theirs, so 0 will do as
    // the center here. `unproject_paths_` passes the central meridian instead.
    if (input_is_projected_())
        Projection_utils::PE_proj_to_geog_center(input_, 0, points, count);
    Projection_utils::PE_geog_to_geog(transformation_, points, count, false);
    return count;
}

std::size_t Projector::points_from_output_GCS_(Point_2D* points, std::size_t count,
                                               std::size_t* indices) const {
    // Geographic output is just folded around 0. For a projected map, points beyond the horizon
    // are removed before projecting, and the filter at the end takes out those that the projection
    // left without a position.
    if (!output_is_projected_()) {
        Projection_utils::fold_into_360_degree_range(points, count, output_, 0);
    } else {
        if (params_.clip_output_to_horizon)
            count = Projection_utils::intersect_with_GCS_horizon(points, count, indices, output_);
        Projection_utils::PE_geog_to_proj(output_, points, count);
    }
    return keep_points(points, count, indices, has_position);
}

std::size_t Projector::project_points(Point_2D* points, std::size_t count,
                                      std::size_t* indices) const {
    // Nothing is filtered in this case, nor for local systems, so the count comes back as it was,
    // points that are NaN included.
    if (transformation_.is_identity())
        return count;
    if (const std::optional<double> scale = get_local_scale()) {
        for (Point_2D& point : std::span(points, count))
            point *= *scale;
        return count;
    }
    // The inner call runs first. What it keeps is the input of the outer one, and both move the
    // same `indices`, which thus still tell where the survivors came from.
    return points_from_output_GCS_(points, points_to_output_GCS_(points, count, indices), indices);
}

std::size_t Projector::project_array_2D(const Point_2D* input, std::size_t count, Point_2D* output,
                                        std::size_t* indices) const {
    if (output != input)
        std::copy_n(input, count, output);
    // Starts as 0, 1, 2 and so on, and is then packed along with the points. If the middle one of
    // three is lost, it holds 0 and 2 and the result is 2.
    if (indices)
        std::iota(indices, indices + count, 0);
    if (input_is_projected_() && params_.clip_input_to_horizon && !transformation_.is_identity()) {
        if (const std::shared_ptr<Geometry> outline = input_.get_value().get_PCS_horizon()) {
            count = Projection_utils::intersect_array_with_polygon(
                static_cast<const Polygon&>(*Internal_utils::convert_geometry(outline)), &input_,
                output, count, indices);
        }
    }
    return project_points(output, count, indices);
}

std::shared_ptr<Geometry> Projector::ProjectPoint(const Geometry& point) const {
    // Does the two halves of `project_points` separately, to fold between them around the output's
    // own meridian. With that at 150 degrees, a longitude of -170 becomes 190, within half a turn
    // of the center.
    return convert_points(point, [this](Point_2D* xy, std::size_t count, std::size_t*) {
        count = points_to_output_GCS_(xy, count, nullptr);
        // Unlike a multipoint, a point is folded even where no horizon asks for it.
        Projection_utils::fold_into_360_degree_range(xy, count, output_, output_meridian_());
        return points_from_output_GCS_(xy, count, nullptr);
    });
}

// A side that lies many worlds away, or at infinity, stands for the edge of the world.
Envelope_2D Projector::without_endless_sides_(Envelope_2D box) const {
    const PE_coord_sys_value& system = input_.get_value();
    const Envelope_2D world =
        system.is_pannable() ? system.get_pannable_extent() : system.get_domain_xy();
    // Sides up to ten world sizes away are kept as they are. For a world of 360 by 180 the reach
    // is 3600, so a `ymin` of -5000 becomes -90 while one of -100 stays.
    const double reach = 10 * std::max(world.get_width(), world.get_height());
    const auto bring_in = [reach](double& low, double& high, double min, double max) {
        low = low < min - reach ? min : low;
        high = high > max + reach ? max : high;
    };
    bring_in(box.ymin, box.ymax, world.ymin, world.ymax);
    if (!system.is_pannable() || (input_is_projected_() && params_.clip_input_to_horizon))
        bring_in(box.xmin, box.xmax, world.xmin, world.xmax);
    else if (box.get_width() > reach) // the world repeats, and all of it is covered
        box = {world.xmin, box.ymin, world.xmax, box.ymax};
    // A box that lay entirely out of reach has its sides crossed by now: from 5000 to 6000 in y,
    // only the upper side is brought in to 90, and the height is -4910. Written as differences,
    // the test also turns NaN into an empty box.
    return box.xmax - box.xmin >= 0 && box.ymax - box.ymin >= 0 ? box : Envelope_2D{};
}

std::shared_ptr<Geometry>
Projector::ProjectEnvelope(const std::shared_ptr<Geometry>& original) const {
    const Envelope_2D box = without_endless_sides_(original->get_envelope_2D());
    if (box.is_empty())
        return original->create_instance();
    const auto envelope = std::make_shared<Envelope>(static_cast<const Envelope&>(*original));
    envelope->set_envelope(box);
    // Straight sides may bow on the other map, with extremes between the corners, so the ring gets
    // about 800 edges. A box of 300 by 100 has a step of 1 and a perimeter of 800. A step of 0
    // means that the box is a single point, which is projected as one.
    const double step = (box.get_width() + box.get_height()) / 400;
    if (step == 0) {
        envelope->set_envelope(ProjectPoint(Point(box.get_center()))->get_envelope_2D());
        return envelope;
    }

    const auto ring = std::static_pointer_cast<Multi_path>(
        Operator_densify_by_length::local()->execute(envelope, step, tracker_));
    std::shared_ptr<Geometry> projected = ProjectPolyPath(ring);
    // `drop_if_thin` empties narrow polygons but spares lines, so the outline can still give the
    // extent of a box with no width or height.
    if (projected->is_empty()) // too thin for a polygon, perhaps
        projected = ProjectPolyPath(ring->get_boundary());
    const auto result = std::make_shared<Envelope>(envelope->get_description());
    if (!projected->is_empty())
        projected->query_envelope(*result);
    return result;
}

std::shared_ptr<Geometry>
Projector::ProjectPolyPath(const std::shared_ptr<Geometry>& geometry) const {
    std::shared_ptr<Geometry> paths = copy_without_curves(geometry, input_, tracker_);
    const int input_poles = inner_poles_of(input_);
    // Has to come before the poles are counted and the paths unprojected, as it puts the corners
    // exactly on the pole and settles on which side an edge passes it.
    if (input_poles)
        add_vertices_near_poles(static_cast<Multi_path&>(*paths), input_);
    // Found on the input's own coordinates, before clipping and folding break the rings up. It is
    // skipped if neither map has a pole inside.
    const int poles =
        is_polygon_geometry(*paths) && (input_poles | inner_poles_of(output_))
            ? Projection_utils::get_ring_pole_bits(static_cast<const Polygon&>(*paths), -1, input_)
            : 0;

    const bool is_cut = is_polygon_geometry(*paths) && meets_shaped_outline_(*paths);
    if (is_cut) {
        paths = unproject_cut_polygon_(std::move(paths));
    } else if (input_is_projected_()) {
        paths = unproject_paths_(std::move(paths));
    } else {
        Projection_utils::snap_to_horizon_envelope(*paths, input_.get_value().get_pannable_extent(),
                                                   input_.get_tolerance(Semantics::POSITION));
    }
    if (paths->is_empty())
        return paths;

    // A cut polygon is in the output's geographic system already, and a second shift would
    // displace it.
    if (!is_cut)
        paths = shift_and_mend_paths_(std::move(paths), poles & input_poles);
    if (output_is_projected_())
        return project_paths_(std::move(paths), poles);
    if (is_cut || (poles & input_poles)) // closing the rings has folded them
        return paths;
    return Projection_utils::fold_into_360_degree_range(paths, transformation_.get_output_SR(), 0,
                                                        true, 0);
}

bool Projector::meets_shaped_outline_(const Geometry& paths) const {
    if (!input_is_projected_() || !params_.clip_input_to_horizon || input_.is_pannable())
        return false;
    const Horizon* horizon = input_.get_value().find_PCS_horizon();
    // Judged by the bounding box alone, so a polygon whose box meets the outline is treated as cut
    // even if its rings stay inside.
    return horizon && !horizon->is_box() &&
           horizon->locate(paths.get_envelope_2D()) == Horizon::Location::on_outline;
}

// Takes it all the way to the output's geographic system.
std::shared_ptr<Geometry>
Projector::unproject_cut_polygon_(std::shared_ptr<Geometry> polygon) const {
    polygon = clip_to_input_world_(std::move(polygon));
    if (drop_if_thin(*polygon, input_, 4))
        return polygon;

    const PE_coord_sys_value &from = input_.get_value(), &to = output_.get_value();
    const double degree = from.get_one_degree_GCS_unit();
    // The output's meridian, told in degrees of the input's longitudes. An output meridian of 10
    // with prime meridians of 2 for the output and 0 for the input gives 12.
    const double center = output_meridian_() / to.get_one_degree_GCS_unit() +
                          to.get_prime_meridian() - from.get_prime_meridian();
    polygon = unproject_rings(polygon, input_, center * degree,
                              output_is_projected_() ? 2 * degree : 0, tracker_);
    const auto rings = std::static_pointer_cast<Multi_path>(polygon);
    Projection_utils::PE_geog_to_geog(transformation_, *rings, shows_poles_as_lines(output_));
    return Projection_utils::geo_normalize_pannable(rings, output_.get_GCS(), output_meridian_(),
                                                    0);
}

std::shared_ptr<Geometry> Projector::clip_to_input_world_(std::shared_ptr<Geometry> paths) const {
    const PE_coord_sys_value& system = input_.get_value();
    Envelope_2D extent = paths->get_envelope_2D();
    const double spacing = system.get_vertex_spacing(); // of vertices along a cut

    if (!params_.clip_input_to_horizon) {
        // Without clipping, paths are folded if the world repeats and they reach beyond it, and
        // are returned unchanged otherwise.
        if (!system.is_pannable() || system.get_pannable_extent().contains(extent))
            return paths;
        Projection_utils::snap_to_horizon_envelope(*paths, system.get_pannable_extent(),
                                                   input_.get_tolerance(Semantics::POSITION));
        return Projection_utils::fold_into_360_degree_PCS_range(
            paths, transformation_.get_input_SR(), 0, true, spacing);
    }

    const Horizon* horizon = system.find_PCS_horizon();
    if (horizon && system.is_pannable() && !horizon->get_box().contains(extent)) {
        // A line along the edge of the map misses it by the rounding of its coordinates.
        Projection_utils::snap_to_horizon_envelope(*paths, horizon->get_box(),
                                                   input_.get_tolerance(Semantics::POSITION));
        // Read again because the snap may have moved vertices, and the location below is decided
        // by this box.
        extent = paths->get_envelope_2D();
    }
    // No horizon counts as inside, so the code after the two returns can use the pointer without a
    // check.
    const auto location = horizon ? horizon->locate(extent) : Horizon::Location::inside;
    if (location == Horizon::Location::inside)
        return paths;
    if (location == Horizon::Location::outside)
        return paths->create_instance();
    if (horizon->is_box())
        return Clipper::clip(paths, horizon->get_box(), 0, spacing);
    paths = Operator_intersection::local()->execute(paths, horizon->get_outline(),
                                                    transformation_.get_input_SR(), tracker_);
    // The intersection may hand back the outline itself, which belongs to the horizon. The steps
    // that follow edit their paths in place, so it is cloned.
    return paths == horizon->get_outline() ? paths->clone() : paths;
}

std::shared_ptr<Geometry> Projector::unproject_paths_(std::shared_ptr<Geometry> paths) const {
    paths = clip_to_input_world_(std::move(paths));
    if (drop_if_thin(*paths, input_, 4))
        return paths;

    // The long sides of a strip must bend alike, or they cross.
    const Envelope_2D box = paths->get_envelope_2D();
    const double narrow = std::min(box.get_width(), box.get_height());
    const double wide = std::max(box.get_width(), box.get_height());
    if (is_polygon_geometry(*paths) && wide > 20 * narrow) {
        // The step is the strip's width, but no less than a thousandth of its length, which bounds
        // the number of vertices. A strip of 1000 by 2 gets a step of 2, and one of 1000 by 0.1 a
        // step of 1.
        paths = Operator_densify_by_length::local()->execute(paths, std::max(narrow, wide / 1000),
                                                             tracker_);
    }

    Projection_utils::PE_proj_to_geog_center(
        input_, input_.get_value().get_PCS_info()->getCentralMeridian(),
        static_cast<Multi_path&>(*paths));
    // Must precede the spreading of corners, which relies on rings having their inside on the
    // right.
    undo_mirroring(*paths, input_);
    if (is_polygon_geometry(*paths))
        spread_corners_at_poles(static_cast<Polygon&>(*paths), input_);
    return paths;
}

std::shared_ptr<Geometry> Projector::shift_and_mend_paths_(std::shared_ptr<Geometry> paths,
                                                           int enclosed_poles) const {
    auto working = std::static_pointer_cast<Multi_path>(std::move(paths));
    if (input_.is_pannable() && !output_.is_pannable()) { // parallels bend
        working = Projection_utils::split_edges_across_world(
            working, input_, 360, [](Point_2D, Point_2D) { return 360; });
    }
    const bool shifted =
        Projection_utils::PE_geog_to_geog(transformation_, *working, shows_poles_as_lines(output_));
    // Geographic paths that the shift left alone have nothing to mend. Projected input goes on
    // regardless, because unprojecting can leave longitudes that need normalizing around the
    // output's meridian.
    if (!shifted && !input_is_projected_())
        return working;

    const double spacing = output_is_projected_() && is_polygon_geometry(*working)
                               ? 2 * output_.get_value().get_one_degree_GCS_unit()
                               : 0;
    if (input_.is_pannable()) {
        return Projection_utils::geo_normalize_pannable(
            working, output_.get_GCS(), output_meridian_(), enclosed_poles ? spacing : 0);
    }
    return Projection_utils::geo_normalize(working, output_.get_GCS(), output_meridian_(), spacing,
                                           enclosed_poles);
}

// Rings that end at a meridian at which they were folded, though this map goes on across it: at
// 180° unless that is its own edge, and anywhere around a pole.
std::shared_ptr<Geometry> Projector::join_across_cuts_(std::shared_ptr<Geometry> polygon) const {
    const auto geographic = output_.get_GCS();
    const double half_turn = 180 * output_.get_value().get_one_degree_GCS_unit();
    const double meridian = output_meridian_();
    const auto join_around = [&](double center) {
        const double slack = 1e-8 * half_turn;
        const Envelope_2D box = polygon->get_envelope_2D();
        // Rings folded at this meridian fill the full turn around the center, so a box that ends
        // short of either side, such as -180 to 170 around 0, has nothing to join.
        if (std::abs(box.xmin - center + half_turn) > slack ||
            std::abs(box.xmax - center - half_turn) > slack)
            return;
        // Brings the center to 0 and the cuts to 180 degrees on either side for the joining, and
        // is undone afterwards.
        move_in_x(*polygon, -center);
        polygon = Projection_utils::rejoin_at_edge(polygon, geographic);
        move_in_x(*polygon, center);
    };
    if (meridian != 0)
        join_around(0);
    if (inner_poles_of(output_))
        join_around(meridian);
    return polygon;
}

std::shared_ptr<Geometry> Projector::project_paths_(std::shared_ptr<Geometry> paths,
                                                    int poles) const {
    // Joined before the horizon clips them and before projecting, while the two sides of a cut
    // still differ by exactly a full turn.
    if (is_polygon_geometry(*paths))
        paths = join_across_cuts_(std::move(paths));
    if (params_.clip_output_to_horizon)
        paths = Projection_utils::intersect_with_GCS_horizon(std::move(paths), output_);
    if (drop_if_thin(*paths, output_.get_GCS_impl(), 4))
        return paths;

    const int output_poles = inner_poles_of(output_);
    if (poles && output_poles) {
        // An edge all the way around a pole has ends that fall on the same place of the map, and
        // would vanish there. Splitting edges longer than half a turn gives it a vertex in
        // between.
        paths = Operator_densify_by_length::local()->execute(
            paths, 180 * output_.get_value().get_one_degree_GCS_unit(), tracker_);
    }
    Projection_utils::PE_geog_to_proj(output_, static_cast<Multi_path&>(*paths));
    undo_mirroring(*paths, output_);
    // Measured again in the output's own units, since a polygon can become thin by projecting.
    // Without an enclosed pole that lies inside the output map, the rings are finished here.
    if (drop_if_thin(*paths, output_, 1) || (poles & output_poles) == 0)
        return paths;

    // The edge along the pole has shrunk to a point, and the two that led there have met.
    return Operator_simplify::local()->execute(paths, transformation_.get_output_SR(), false,
                                               tracker_);
}

} // namespace Vorl_runtimecore::Geometry

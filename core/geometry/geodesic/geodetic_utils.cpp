/*
 * Moves points, measures between them and builds geodesic ellipses and sectors for a given spatial
 * reference. Point work brings coordinates into the projected world, converts them to geographic
 * ones and then to radians, works on the spheroid, and goes back where a position is wanted.
 * Shapes are outlined in metres around the origin of an equidistant plane centred on the shape,
 * and `place_shape` projects that outline into the reference. The variants that take a segment
 * length only work out vertex counts and hand over to the plain ones.
 */
#include "core/geometry/geodesic/geodetic_utils.h"

#include "core/geometry/geodesic/geodetic_context.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/facade/factory.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Smaller counts, zero and negative ones included, are raised to this, so the divisions by a step
// count below cannot meet zero.
constexpr std::int64_t min_shape_point_count = 10;

// This type follows the shape of a map segment, so it defines no curve from a point and an azimuth
// or between two bare points.
void refuse_shape_preserving(Geodetic_curve::Type curve) {
    if (curve == Geodetic_curve::shape_preserving)
        throw_not_implemented_exception();
}

// A map that wraps around gives places beyond the edges of its projected world, from where there is
// no way to the globe. Brings one back, and returns how far east it was.
double bring_into_world(const Spatial_reference& reference, Point_2D& point) {
    if (reference.get_coordinate_system_type() != Spatial_reference::projected ||
        !reference.is_pannable())
        return 0;
    const Envelope_2D world = reference.get_pannable_extent();
    // Written so that a NaN leaves here unchanged too. In a world from -20 to 20, an x of 25
    // becomes -15 and the result is 40, which the caller can add to return to the same copy.
    if (!(point.x < world.xmin || point.x > world.xmax))
        return 0;
    const double given = point.x;
    point.x = InverseNormalizeX(point.x, world.xmin, world.xmax, {world.xmin, world.xmax});
    return given - point.x;
}

// An ellipse in the plane of the equidistant projection.
struct Plane_ellipse {
    // Signs of the axes are dropped and the longer one becomes `major`, whichever was given first;
    // the direction belongs to that one. A NaN direction counts as 0. `axis` is computed from
    // `direction`, which therefore has to be declared before it.
    Plane_ellipse(double semi_axis_1, double semi_axis_2, double axis_direction)
        : major(std::max(std::abs(semi_axis_1), std::abs(semi_axis_2))),
          minor(std::min(std::abs(semi_axis_1), std::abs(semi_axis_2))),
          direction(std::isnan(axis_direction) ? 0 : axis_direction), axis{std::cos(direction),
                                                                           std::sin(direction)} {
        if (!std::isfinite(semi_axis_1 + semi_axis_2 + direction))
            throw_invalid_argument_exception("The axes and their direction must be finite.");
    }

    // The parameter is not the direction of the point but the angle on the circle that is squeezed
    // into the ellipse. It grows counter-clockwise from the major axis.
    Point_2D at(double parameter) const {
        const double along = major * std::cos(parameter), across = minor * std::sin(parameter);
        return {along * axis.x - across * axis.y, across * axis.x + along * axis.y};
    }

    // The inverse of `at` for a direction, within half a turn either way. With axes 2 and 1 and a
    // direction 45 degrees from the major axis, it is atan2(2, 1), about 63.4 degrees, where `at`
    // gives (0.89, 0.89) along and across, which is indeed at 45 degrees.
    double parameter_towards(double plane_direction) const {
        const double angle = plane_direction - direction;
        return std::atan2(major * std::sin(angle), minor * std::cos(angle));
    }

    // For an arc of that angle, by the largest radius of curvature.
    double steps(double angle, double max_segment_length) const {
        // The largest radius is major² / minor, at the ends of the minor axis. A full turn with
        // axes 1000 and 500 and a length of 100 gives 6.283 * 2000 / 100 = 125.7, so 126 steps.
        // Callers must rule out a minor axis or length of 0.
        return std::floor(angle * major * major / minor / max_segment_length + 0.5);
    }

    double major, minor, direction;
    Point_2D axis;
};

// The vertex count for when no segment length decides it. A limit above what a shape may have is
// not refused but replaced by 360, so a very large value can stand for no limit.
std::int64_t count_without_length(std::uint32_t max_point_count) {
    if (max_point_count == 0)
        throw_invalid_argument_exception("max_point_count");
    return max_point_count <= Geodetic_utils::max_shape_point_count ? max_point_count : 360;
}

// Takes a double so that sums of large counts cannot overflow before they are compared. The extra
// place is for the vertex that closes a polyline.
std::vector<Point_2D> outline_with_room_for(double point_count) {
    if (point_count > Geodetic_utils::max_shape_point_count)
        throw_invalid_argument_exception("The shape would have too many vertices.");
    std::vector<Point_2D> outline;
    outline.reserve(static_cast<std::size_t>(point_count) + 1);
    return outline;
}

std::shared_ptr<Geometry> geometry_of_outline(Geometry_type type, std::vector<Point_2D> outline) {
    if (type == Geometry::GEOMETRY_MULTI_POINT)
        return std::make_shared<Multi_point>(outline.data(), std::ssize(outline));
    if (!Geometry::is_multi_path(type))
        throw_invalid_argument_exception();
    // The rings of other path types close by themselves, so outlines come without a repeated first
    // vertex; a polyline has to be given one.
    if (type == Geometry::GEOMETRY_POLYLINE)
        outline.push_back(outline.front());
    const std::shared_ptr<Multi_path> paths = as_paths(Geometry::create(type));
    paths->add_path(outline);
    return paths;
}

// Takes a shape that reaches `radius` from the origin of the plane to its place around `center`.
std::shared_ptr<Geometry> place_shape(const std::string& operation,
                                      const std::shared_ptr<Geometry>& shape, double radius,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Point_2D center, Progress_tracker* tracker) {
    if (reference && reference->get_coordinate_system_type() == Spatial_reference::local)
        throw_invalid_argument_exception(operation + ": local sr");
    const Geodetic_context context(reference);
    const auto project = Operator_project::local();
    // The order matters: the center has to be inside the projected world before it can be
    // converted. The conversion overwrites it, so from there on it is in the units of the
    // geographic reference.
    bring_into_world(*reference, center);
    if (context.is_projected() &&
        project->transform(reference->get_SR_to_GCS_transform(), &center, 1, &center) != 1)
        throw_invalid_argument_exception(operation + ": center point is outside the horizon");

    // In the equidistant plane the whole globe is a disc whose radius is about the distance to the
    // antipode, some 20,000 km on Earth. A shape that comes within 10 m of that edge or passes it
    // is clipped, because no places lie beyond.
    const double antipode =
        distance_to_antipode_(context.semi_major, context.e2, center * context.unit_factor);
    const Projection_transformation::Extended_params params{.clip_input_to_horizon =
                                                                radius > antipode - 10};
    const auto plane = Geodetic_utils_helper::get_equidistant_PCS_instance_(*context.gcs, center);
    return project->execute(
        shape, Projection_transformation::create_ex(plane, reference, nullptr, &params), tracker);
}

} // namespace

std::int64_t
Geodetic_utils::move_points_by_distance(const std::shared_ptr<Spatial_reference>& reference,
                                        Point_2D* points, std::int64_t count, double distance,
                                        double azimuth, Geodetic_curve::Type curve) {
    refuse_shape_preserving(curve);
    const Geodetic_context context(reference);
    // An unsuitable curve is refused even without points. A negative count must not reach the
    // spans below.
    if (count <= 0)
        return 0;

    std::vector<double> offsets; // to stay in the same copy of the world
    for (Point_2D& point : std::span(points, count))
        offsets.push_back(bring_into_world(*reference, point));
    Projection_utils::transform_points_in_place(reference->get_SR_to_GCS_transform(), points, count,
                                                points);
    // Points that could not be converted are NaN by now and stay so. The factor turns the units of
    // the geographic reference into radians for the move, and dividing by it turns them back.
    for (Point_2D& point : std::span(points, count))
        if (!point.is_NAN())
            point = context.move(point * context.unit_factor, distance, azimuth, curve) /
                    context.unit_factor;
    Projection_utils::transform_points_in_place(reference->get_GCS_to_SR_transform(), points, count,
                                                points);
    std::int64_t moved = 0;
    for (std::int64_t i = 0; i < count; ++i) {
        // The offsets are in map units, so they can be added only after the way back. A NaN stays
        // NaN and is not counted, so the result is the number of points that have a place.
        points[i].x += offsets[i];
        moved += !points[i].is_NAN();
    }
    return moved;
}

double Geodetic_utils::calculate_distance_and_azimuth(
    const std::shared_ptr<Spatial_reference>& reference, Point_2D first, Point_2D second,
    Geodetic_curve::Type curve, double& azimuth_1_to_2, double& azimuth_2_to_1) {
    refuse_shape_preserving(curve);
    const Geodetic_context context(reference);
    Point_2D ends[] = {first, second};
    // Each end is brought in by itself, so ends in different copies of the world are measured as
    // the places they show. The offsets are dropped, since no position is returned.
    for (Point_2D& end : ends)
        bring_into_world(*reference, end);
    // If either end has no place on the globe, the distance is NaN and both azimuths keep the
    // values the caller gave them.
    if (Operator_project::local()->transform(reference->get_SR_to_GCS_transform(), ends, 2, ends) !=
        2)
        return quiet_nan;

    const Geodetic_arc arc =
        context.measure(ends[0] * context.unit_factor, ends[1] * context.unit_factor, curve);
    azimuth_1_to_2 = arc.forward_azimuth;
    azimuth_2_to_1 = arc.back_azimuth;
    return arc.distance;
}

// Works on radians and a spheroid given by its semi-axes, without a spatial reference. Call it
// without points to learn the count, then again with enough room: when `points` is null or
// `capacity` too small, nothing is written and the needed count is returned.
std::int64_t Geodetic_utils::geodetic_densify_by_length(double a, double b, Point_2D first,
                                                        Point_2D second, Geodetic_curve::Type curve,
                                                        double max_length, Point_2D* points,
                                                        std::int64_t capacity) {
    const double flattening = (a - b) / a;
    const Geodetic_spheroid spheroid{a, (2 - flattening) * flattening};
    const Geodetic_arc arc = spheroid.measure(first, second, curve);
    // One more point than there are pieces, and at least the two ends: 2500 m with a limit of 1000
    // m gives 3 pieces and 4 points. A limit of 0 over a real distance gives infinity, which ends
    // in -1 before the conversion to an integer.
    const double needed = std::max(2.0, std::ceil(arc.distance / max_length) + 1);
    if (needed > 0x1p31)
        return -1;
    const auto count = static_cast<std::int64_t>(needed);
    if (!points || count > capacity)
        return count;

    const Geodetic_ray ray(spheroid, first, arc.forward_azimuth, curve);
    points[0] = first;
    // The pieces are equally long. The two ends are copied instead of computed, so they match the
    // input exactly.
    for (std::int64_t i = 1; i < count - 1; ++i)
        points[i] = ray.at(i * arc.distance / (count - 1));
    points[count - 1] = second;
    return count;
}

std::shared_ptr<Geometry> Geodetic_utils::construct_geodesic_ellipse(
    Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
    double semi_axis_1, double semi_axis_2, double axis_direction, std::int64_t point_count,
    Progress_tracker* tracker) {
    const Plane_ellipse ellipse(semi_axis_1, semi_axis_2, axis_direction);
    const std::int64_t count = std::max(point_count, min_shape_point_count);
    std::vector<Point_2D> outline = outline_with_room_for(count);
    // Goes clockwise in the plane, starting on the major axis. With 10 vertices the parameter runs
    // from 0 to -324 degrees; the closing vertex is left to `geometry_of_outline`.
    for (std::int64_t i = 0; i < count; ++i)
        outline.push_back(ellipse.at(i * (-PE_TWO_PI / count)));
    return place_shape("construct_geodesic_ellipse", geometry_of_outline(type, std::move(outline)),
                       ellipse.major, reference, center, tracker);
}

// The outline is the arc, clockwise from the start direction, then the radius from its last point
// to the center, then the radius back towards its first. The sign of the angle is ignored and at
// most one full turn is used. Even a full turn keeps both radii.
std::shared_ptr<Geometry> Geodetic_utils::construct_geodesic_sector(
    Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
    double semi_axis_1, double semi_axis_2, double axis_direction, double start_direction,
    double sector_angle, std::int64_t arc_point_count, std::int64_t radial_point_count,
    Progress_tracker* tracker) {
    const Plane_ellipse ellipse(semi_axis_1, semi_axis_2, axis_direction);
    if (!std::isfinite(start_direction) || std::isnan(sector_angle))
        throw_invalid_argument_exception("The start direction and the angle must be finite.");
    const double angle = std::min(std::abs(sector_angle), PE_TWO_PI);
    const double start = ellipse.parameter_towards(start_direction);
    double sweep = ellipse.parameter_towards(start_direction - angle) - start;
    // Both parameters lie within half a turn of 0, so their difference may lack a whole turn. On a
    // circle, start -170 and angle 30 end at 160: the sweep of 330 becomes -30. A full turn gives
    // a sweep of 0, which becomes -360. At each end parameter and direction differ by less than a
    // quarter turn, so a gap of over half a turn between angle and sweep means that a turn is
    // missing.
    if (sweep > 0 || angle - std::abs(sweep) > PE_PI)
        sweep -= PE_TWO_PI;

    const std::int64_t arc_steps = std::max(arc_point_count, min_shape_point_count) - 1;
    const std::int64_t radial_steps = std::max(radial_point_count, min_shape_point_count) - 1;
    // The arc has one vertex more than steps, the way to the center adds `radial_steps` and the
    // way back one fewer, which makes exactly this sum.
    std::vector<Point_2D> outline = outline_with_room_for(arc_steps + 2.0 * radial_steps);
    for (std::int64_t i = 0; i <= arc_steps; ++i)
        outline.push_back(ellipse.at(start + i * sweep / arc_steps));
    // Copies, because the back of the outline changes with each vertex that is added.
    const Point_2D first = outline.front(), last = outline.back();
    for (std::int64_t i = radial_steps - 1; i >= 0; --i)
        outline.push_back(last * (double(i) / radial_steps));
    // Starts after the center, which the loop before has added as its last vertex, and stops short
    // of `first`, which already opens the outline.
    for (std::int64_t i = 1; i < radial_steps; ++i)
        outline.push_back(first * (double(i) / radial_steps));
    return place_shape("construct_geodesic_sector", geometry_of_outline(type, std::move(outline)),
                       ellipse.major, reference, center, tracker);
}

std::shared_ptr<Geometry> Geodetic_utils::construct_geodesic_ellipse2(
    Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
    double semi_axis_1, double semi_axis_2, double axis_direction, double max_segment_length,
    std::uint32_t max_point_count, Progress_tracker* tracker) {
    // Called even if the segment length then decides, so a limit of 0 is refused either way.
    std::int64_t count = count_without_length(max_point_count);
    const Plane_ellipse ellipse(semi_axis_1, semi_axis_2, axis_direction);
    // The minimum is taken in doubles: a very small length or minor axis gives a huge count that
    // would not fit an integer until the limit has cut it.
    if (ellipse.minor != 0 && max_segment_length > 0)
        count = std::min<double>(max_point_count, ellipse.steps(PE_TWO_PI, max_segment_length));
    return construct_geodesic_ellipse(type, reference, center, semi_axis_1, semi_axis_2,
                                      axis_direction, count, tracker);
}

std::shared_ptr<Geometry> Geodetic_utils::construct_geodesic_sector2(
    Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
    double semi_axis_1, double semi_axis_2, double axis_direction, double start_direction,
    double sector_angle, double max_segment_length, std::uint32_t max_point_count,
    Progress_tracker* tracker) {
    std::int64_t arc = count_without_length(max_point_count) / 2, radial = arc;
    const Plane_ellipse ellipse(semi_axis_1, semi_axis_2, axis_direction);
    if (ellipse.minor != 0 && max_segment_length > 0) {
        const double limit = max_point_count;
        const double angle = std::min(std::abs(sector_angle), PE_TWO_PI);
        radial = std::min(limit, ellipse.major / max_segment_length);
        arc = std::min(limit, ellipse.steps(angle, max_segment_length));
        // Shares the limit in proportion. With a limit of 100, a radius of 5000 and a length of
        // 100, a full circle asks for 50 radial steps and 314 on the arc, cut to 100. Of the 150
        // together, the radial part gets 100 * 50 / 150, cut to 33, and the arc the remaining 67.
        if (arc + radial > limit) {
            radial = limit * radial / (arc + radial);
            arc = max_point_count - radial;
        }
    }
    return construct_geodesic_sector(type, reference, center, semi_axis_1, semi_axis_2,
                                     axis_direction, start_direction, sector_angle, arc, radial,
                                     tracker);
}

std::shared_ptr<Spatial_reference>
Geodetic_utils_helper::get_equidistant_PCS_instance_(const Spatial_reference& gcs,
                                                     Point_2D center) {
    constexpr int azimuthal_equidistant = 43032, metre = 9001;
    // A copy, because the new system takes over its components while the geographic reference has
    // to keep its own.
    Engine_ptr<PE::PeGeogcs> base =
        clone_engine_object(Spatial_reference_impl::of(gcs).get_value().get_geogcs());
    Engine_ptr<PE::PeProjection> projection(PE::PeFactory::projection(azimuthal_equidistant));
    Engine_ptr<PE::PeLinunit> unit(PE::PeFactory::linunit(metre));

    // The center becomes the origin of the plane without any offset. The outlines rely on this:
    // their distance and direction from (0, 0) are those from the center. The values are in the
    // units of `gcs`.
    const std::pair<const char*, double> values[] = {{"Central_Meridian", center.x},
                                                     {"Latitude_of_Origin", center.y},
                                                     {"False_Easting", 0},
                                                     {"False_Northing", 0}};
    std::vector<Engine_ptr<PE::PeParameter>> parameters;
    PE::PeParameter* slots[PE_PARM_MAX] = {};
    // Each parameter knows its own place in the table, so the order of the values does not matter.
    // Places without a parameter stay null.
    for (const auto& [name, value] : values)
        if (const auto& parameter = parameters.emplace_back(PE::PeParameter::fromArgs(name, value)))
            slots[parameter->getIndex()] = parameter.get();

    const Engine_ptr<PE::PeProjcs> system(PE::PeProjcs::fromArgs(
        "INTERNALAzimutalEquidistant", base.get(), projection.get(), slots, unit.get()));
    // Has to come before the releases: if no system was made, the pointers still own the
    // components and free them when the exception leaves.
    if (!system)
        throw_invalid_argument_exception("No equidistant projection can be made for this center.");

    // The system has taken its components.
    base.release();
    projection.release();
    unit.release();
    for (auto& parameter : parameters)
        parameter.release();
    return Spatial_reference_impl::create_impl(
        system.get(), nullptr, Spatial_reference_precision_descriptor::floating_point, false);
}

// Expects radians. The antipode is half a turn further with the latitude mirrored; on a sphere of
// 6371 km radius this gives about 20,015 km. On a flattened spheroid the result depends on the
// latitude but not on the longitude.
double distance_to_antipode_(double a, double e2, Point_2D point) {
    return Geodetic_spheroid{a, e2}.distance(point, {point.x + PE_PI, -point.y},
                                             Geodetic_curve::geodesic);
}

} // namespace Vorl_runtimecore::Geometry

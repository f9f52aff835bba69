/*
 * Turns a spatial reference into its geographic system, unit factor and spheroid, and carries
 * points and paths between the map and that spheroid. The context's constructor settles these
 * values, and all the conversions rest on them. Whole geometries go through the project operator,
 * which may cut them at the antimeridian. Paths whose edges will be redrawn as curves can instead
 * have their vertices transformed one by one, and `edges_to_gcs` chooses between the two results.
 * Clipping works in map coordinates, so it belongs before a conversion to the geographic system.
 */
#include "core/geometry/geodesic/geodetic_context.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/geodesy/radii.h"

namespace Vorl_runtimecore::Geometry {

Geodetic_ray::Geodetic_ray(const Geodetic_spheroid& spheroid, Point_2D start, double azimuth,
                           Geodetic_curve::Type curve)
    : spheroid_(spheroid), start_(start), azimuth_(azimuth), curve_(curve) {
    // Geodesics are set up once here and reused for each distance. For the other curves the
    // optional stays empty, which sends `at` to `move`, starting anew from `start_` on each call.
    if (curve == Geodetic_curve::geodesic)
        geodesic_.emplace(spheroid.semi_major, spheroid.e2, start.x, start.y, azimuth);
}

Point_2D Geodetic_ray::at(double distance) const {
    if (!geodesic_)
        return spheroid_.move(start_, distance, azimuth_, curve_);
    const pe_lam_phi_t point = geodesic_->position(distance);
    return {point.lam, point.phi};
}

Geodetic_context::Geodetic_context(const std::shared_ptr<Spatial_reference>& reference)
    : input_sr(reference) {
    if (!reference || reference->get_coordinate_system_type() == Spatial_reference::local)
        throw_invalid_argument_exception();
    // `is_projected()` compares this pointer with `input_sr`, so a geographic reference has to
    // hand back itself here to count as unprojected.
    gcs = reference->get_GCS();
    unit_factor = gcs->get_unit()->get_unit_to_base_factor();

    Spheroid_data spheroid;
    gcs->query_spheroid_data(spheroid);
    semi_major = spheroid.semi_major_axis;
    // The squared eccentricity from the flattening f, as f(2 - f): 1/298.257 gives about 0.006694,
    // and a sphere with f = 0 gives 0.
    e2 = (2 - spheroid.flattening) * spheroid.flattening;
}

Point_2D Geodetic_context::to_radians(Point_2D point) const {
    // Overwrites the by-value copy with geographic coordinates in units of `gcs`, which is why the
    // factor below applies to both kinds of reference.
    if (is_projected())
        Projection_utils::PE_proj_to_geog_center(*input_sr, 0, &point, 1);
    return point * unit_factor;
}

std::shared_ptr<Geometry> Geodetic_context::to_gcs(const std::shared_ptr<Geometry>& geometry,
                                                   Progress_tracker* tracker) const {
    if (!is_projected())
        return geometry;
    return Operator_project::local()->execute(geometry, input_sr->get_SR_to_GCS_transform(),
                                              tracker);
}

std::shared_ptr<Geometry> Geodetic_context::from_gcs(const std::shared_ptr<Geometry>& geometry,
                                                     Progress_tracker* tracker) const {
    if (!is_projected())
        return geometry;
    return Operator_project::local()->execute(geometry, input_sr->get_GCS_to_SR_transform(),
                                              tracker);
}

std::shared_ptr<Multi_path> Geodetic_context::bare_vertices_to_gcs(const Multi_path& paths) const {
    std::vector<Point_2D> points = paths.get_coordinates_2D();
    // Transforms within the one buffer. A smaller count means that some vertex has no place in the
    // geographic system, and then the whole result is dropped, as indices must keep matching
    // below.
    if (Projection_utils::transform_points_in_place(input_sr->get_SR_to_GCS_transform(),
                                                    points.data(), points.size(),
                                                    points.data()) != points.size())
        return nullptr;
    // The clone brings along path structure and attributes, so just the positions need replacing
    // and the source stays untouched.
    const std::shared_ptr<Multi_path> result = as_paths(paths.clone());
    for (std::size_t i = 0; i < points.size(); ++i)
        result->set_xy(std::int64_t(i), points[i]);
    return result;
}

std::shared_ptr<Multi_path> Geodetic_context::bare_rings_to_gcs(const Multi_path& paths) const {
    if (input_sr->is_pannable())
        return nullptr;
    const double pole = gcs->get_pannable_extent().ymax;
    // The relative margin absorbs rounding in the projection: with a pole at 90, latitudes from
    // 89.999999991 count, north or south.
    const auto is_at_pole = [&](Point_2D point) { return std::abs(point.y) >= pole * (1 - 1e-10); };
    std::shared_ptr<Multi_path> bare = bare_vertices_to_gcs(paths);
    return bare && std::ranges::none_of(bare->get_points(), is_at_pole) ? bare : nullptr;
}

std::shared_ptr<Geometry> Geodetic_context::edges_to_gcs(const std::shared_ptr<Geometry>& geometry,
                                                         Progress_tracker* tracker) const {
    const std::shared_ptr<Geometry> result = to_gcs(geometry, tracker);
    const Envelope_2D world = gcs->get_pannable_extent(), box = result->get_envelope_2D();
    // The comparisons are strict because a cut leaves vertices exactly on the world's edge: a box
    // from 170 to 180 may have been cut, one from 170 to 179 was not.
    if (!is_projected() || box.is_empty() ||
        !Geometry::is_multi_path(result->get_geometry_type()) ||
        (box.xmin > world.xmin && box.xmax < world.xmax))
        return result;
    // Starts again from the unprojected input, since `result` already contains the vertices added
    // by a cut.
    const std::shared_ptr<Multi_path> paths = as_paths(geometry);
    if (Geometry::is_area(paths->get_geometry_type()) && paths->get_path_count() > 1 &&
        Projection_utils::get_ring_pole_bits(static_cast<const Polygon&>(*paths), -1, *input_sr))
        return result;
    const std::shared_ptr<Multi_path> bare = bare_rings_to_gcs(*paths);
    return bare ? bare : result;
}

std::shared_ptr<Multi_path> Geodetic_context::straight_paths(const Geometry& geometry) const {
    return as_paths(straighten_curves(Internal_utils::convert_geometry(borrow_geometry(geometry)),
                                      input_sr->get_tolerance(Semantics::POSITION)));
}

std::shared_ptr<Multi_path>
Geodetic_context::clip_to_world(const std::shared_ptr<Multi_path>& paths,
                                Progress_tracker* tracker) const {
    // Limits y alone, so paths may still run sideways through many turns.
    if (input_sr->is_pannable())
        return as_paths(Projection_utils::clip_geometry_from_top_and_bottom(paths, input_sr));

    const Horizon* horizon = Spatial_reference_impl::of(*input_sr).get_value().find_PCS_horizon();
    // A box wholly inside the horizon spares the costly intersection.
    if (!horizon || paths->is_empty() ||
        horizon->locate(paths->get_envelope_2D()) == Horizon::Location::inside)
        return paths;
    const std::shared_ptr<Geometry> inside =
        Operator_intersection::local()->execute(paths, horizon->get_outline(), input_sr, tracker);
    // The intersection may return the horizon's own outline. Cloning it keeps callers that edit
    // their result from changing the shared horizon.
    return as_paths(Internal_utils::convert_geometry(
        inside == horizon->get_outline() ? inside->clone() : inside));
}

std::shared_ptr<Multi_path>
Geodetic_context::clip_shape_to_world(const std::shared_ptr<Multi_path>& paths,
                                      Progress_tracker* tracker) const {
    constexpr double most_turns = 100;
    std::shared_ptr<Multi_path> inside = clip_to_world(paths, tracker);
    // Measured after clipping, so parts beyond the poles don't count. In a world 360 wide, a width
    // of 36000 still passes.
    if (input_sr->is_pannable() && inside->get_envelope_2D().get_width() >
                                       most_turns * input_sr->get_pannable_extent().get_width())
        throw_invalid_argument_exception("The geometry runs around the world too often.");
    return inside;
}

Point_3D get_3D_point(const Geodetic_spheroid& spheroid, Point_2D point) {
    Point_3D result;
    // Takes latitude before longitude, hence y before x; the 0 is the height above the spheroid.
    pe_curv_to_cart(spheroid.semi_major, spheroid.e2, point.y, point.x, 0, &result.x, &result.y,
                    &result.z);
    return result;
}

} // namespace Vorl_runtimecore::Geometry

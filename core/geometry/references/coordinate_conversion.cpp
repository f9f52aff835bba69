/*
 * Converts positions in place between a projected system and its geographic system, and between
 * two geographic systems. The overloads for geometries and points unpack positions for the array
 * overload, which does the work. Projections and datum shifts run through the engine in batches,
 * next to a copy of the input; comparing the two afterwards finds points that jumped across the
 * edge of the world. Without a datum shift, a change of unit and meridian is plain arithmetic.
 */
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/references/geographic_transformation_impl.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/facade/cs_transformations.h"

namespace Vorl_runtimecore::Geometry::Projection_utils {
namespace {

// Small enough to stay in the first-level cache through the engine's passes over it.
constexpr std::size_t conversion_batch_size = 256;

// Calls `convert(batch, before)`, where `before` is a copy of the batch.
template <class Convert>
void convert_in_batches(Point_2D* points, std::size_t count, Convert convert) {
    // The engine overwrites its input, so this copy is what tells `convert` where each point came
    // from. 600 points go as batches of 256, 256 and 88.
    Point_2D before[conversion_batch_size];
    for (std::size_t first = 0; first < count; first += conversion_batch_size) {
        const std::span batch(points + first, std::min(count - first, conversion_batch_size));
        std::ranges::copy(batch, before);
        convert(batch, before);
    }
}

// Where the engine fails it hands back its input, which must not pass for a result.
void check_engine_result(int converted, std::span<Point_2D> batch) {
    // One number answers for the whole batch, so a failure turns up to 256 points to NaN together.
    if (converted <= 0)
        std::ranges::fill(batch, Point_2D{quiet_nan, quiet_nan});
}

// Rounding can carry a point on the edge of the world over to the opposite edge. `side` is positive
// for a point that was east of the middle.
void keep_on_its_side(double& x, double side, double middle, double width) {
    // With width 360 and middle 0, a point from the east that comes back as -180 is further out
    // than 179 on the wrong side and moves to 180. At -0.001 it stays, because a changed sign near
    // the middle is mere rounding. NaN stays NaN.
    const double offset = x - middle;
    if (offset * side < 0 && std::abs(offset) > width * (179.0 / 360))
        x -= std::copysign(width, offset);
}

const PE_coord_sys_value& projected_value_of(const Spatial_reference& reference) {
    // A geographic system has no projection, and the callers go on to use `get_projcs()` and
    // `get_PCS_info()`, which would be null.
    if (reference.get_coordinate_system_type() != Spatial_reference::projected)
        throw_invalid_argument_exception();
    return Spatial_reference_impl::of(reference).get_value();
}

template <class Convert>
void convert_point(Point& point, Convert convert) {
    if (point.is_empty())
        return;
    Point_2D xy = point.get_xy();
    convert(&xy);
    point.set_xy(xy);
}

void change_unit_and_meridian(const PE_coord_sys_value& input, const PE_coord_sys_value& output,
                              std::span<Point_2D> points) {
    // Both factors are units per degree, so degrees to radians gives a scale of about 0.01745.
    // With degrees on both sides and an input meridian 2 east of the output's, longitude 10
    // becomes 12.
    const double scale = output.get_one_degree_GCS_unit() / input.get_one_degree_GCS_unit();
    const double shift = (input.get_prime_meridian() - output.get_prime_meridian()) *
                         output.get_one_degree_GCS_unit();
    if (scale == 1 && shift == 0)
        return;
    for (Point_2D& point : points)
        point = {point.x * scale + shift, point.y * scale};
}

void shift_datum(const Composite_geographic_transformation_impl& shift,
                 const PE_coord_sys_value& input, const PE_coord_sys_value& output,
                 std::span<Point_2D> points, bool clamp_latitudes) {
    const double degree = output.get_one_degree_GCS_unit();
    const double ratio = degree / input.get_one_degree_GCS_unit();
    // In the input's unit, as it applies before the shift. Without clamping it is infinite, so
    // neither the clamp nor the restoring acts.
    const double limit =
        clamp_latitudes ? 89.9 * input.get_one_degree_GCS_unit() : positive_infinity;
    double first_change = quiet_nan; // of longitude; it serves all batches

    convert_in_batches(points.data(), points.size(), [&](auto batch, const Point_2D* before) {
        for (Point_2D& point : batch)
            point.y = std::clamp(point.y, -limit, limit);
        shift.transform(batch.data(), batch.size(), input.get_GCS_unit_factor(),
                        output.get_GCS_unit_factor());

        for (std::size_t i = 0; i < batch.size(); ++i) {
            Point_2D& point = batch[i];
            const double change = point.x - before[i].x * ratio;
            // The first valid change is the measure for all points; one that differs by over 200
            // degrees was wrapped. If the first is 0 and a point goes from 179.9999 to -179.9999,
            // its change of -359.9998 rounds to -1 turn and the point ends at 180.0001.
            if (std::isnan(first_change))
                first_change = change;
            if (std::abs(change - first_change) > 200 * degree)
                point.x -= std::round((change - first_change) / (360 * degree)) * 360 * degree;
            // What the clamp cut off comes back after the shift: 89.95 degrees is shifted as 89.9
            // and then regains 0.05, in the output's unit. This keeps latitudes near a pole apart,
            // and the last clamp stops them at the pole.
            if (std::abs(before[i].y) > limit) {
                const double excess = before[i].y - std::copysign(limit, before[i].y);
                point.y = std::clamp(point.y + excess * ratio, -90 * degree, 90 * degree);
            }
        }
    });
}

} // namespace

void PE_proj_to_geog_center(const Spatial_reference& projected, double center, Point_2D* points,
                            std::size_t count) {
    const PE_coord_sys_value& value = projected_value_of(projected);
    if (std::isnan(center))
        center = 0;
    // `middle` is an x on the map, while `center` and `turn` are in the geographic unit. For any
    // other centre no result is moved.
    const bool has_edge = center == 0 && value.is_pannable();
    const double middle = has_edge ? value.get_pannable_extent().get_center().x : 0;
    const double turn = 360 * value.get_one_degree_GCS_unit();

    convert_in_batches(points, count, [&](auto batch, const Point_2D* before) {
        check_engine_result(PE::PeCSTransformations::projToGeogCenter(
                                value.get_projcs(), batch.size(), as_pairs(batch.data()), center),
                            batch);
        for (std::size_t i = 0; has_edge && i < batch.size(); ++i)
            keep_on_its_side(batch[i].x, before[i].x - middle, center, turn);
    });
}

void PE_proj_to_geog_center(const Spatial_reference& projected, double center,
                            Multi_vertex_geometry& geometry) {
    edit_positions(geometry, [&](auto points) {
        PE_proj_to_geog_center(projected, center, points.data(), points.size());
    });
}

void PE_proj_to_geog_center(const Spatial_reference& projected, double center, Point& point) {
    convert_point(point, [&](Point_2D* xy) { PE_proj_to_geog_center(projected, center, xy, 1); });
}

void PE_geog_to_proj(const Spatial_reference& projected, Point_2D* points, std::size_t count) {
    const PE_coord_sys_value& value = projected_value_of(projected);
    const Envelope_2D world = value.is_pannable() ? value.get_pannable_extent() : Envelope_2D{};
    // In the geographic unit, like the input. The sign of a longitude less this meridian tells
    // which half of the map the point belongs to.
    const double meridian = value.get_PCS_info()->getCentralMeridian();

    convert_in_batches(points, count, [&](auto batch, const Point_2D* before) {
        check_engine_result(PE::PeCSTransformations::geogToProj(value.get_projcs(), batch.size(),
                                                                as_pairs(batch.data())),
                            batch);
        for (std::size_t i = 0; !world.is_empty() && i < batch.size(); ++i) {
            keep_on_its_side(batch[i].x, before[i].x - meridian, world.get_center().x,
                             world.get_width());
        }
    });
}

void PE_geog_to_proj(const Spatial_reference& projected, Multi_vertex_geometry& geometry) {
    edit_positions(geometry,
                   [&](auto points) { PE_geog_to_proj(projected, points.data(), points.size()); });
}

void PE_geog_to_proj(const Spatial_reference& projected, Point& point) {
    convert_point(point, [&](Point_2D* xy) { PE_geog_to_proj(projected, xy, 1); });
}

// The result tells whether a datum shift was applied, not whether it succeeded.
bool PE_geog_to_geog(const Projection_transformation& transformation, Point_2D* points,
                     std::size_t count, bool clamp_latitudes) {
    const auto& input = Spatial_reference_impl::of(*transformation.get_input_SR()).get_value();
    const auto& output = Spatial_reference_impl::of(*transformation.get_output_SR()).get_value();
    const auto* shift = static_cast<const Composite_geographic_transformation_impl*>(
        transformation.get_geographic_transformations().get());
    // Without a shift the two datums are treated as one, and only unit and prime meridian change.
    if (!shift || shift->count() == 0) {
        change_unit_and_meridian(input, output, {points, count});
        return false;
    }
    shift_datum(*shift, input, output, {points, count}, clamp_latitudes);
    return true;
}

bool PE_geog_to_geog(const Projection_transformation& transformation,
                     Multi_vertex_geometry& geometry, bool clamp_latitudes) {
    bool shifted = false;
    edit_positions(geometry, [&](auto points) {
        shifted = PE_geog_to_geog(transformation, points.data(), points.size(), clamp_latitudes);
    });
    return shifted;
}

bool PE_geog_to_geog(const Projection_transformation& transformation, Point& point,
                     bool clamp_latitudes) {
    bool shifted = false;
    convert_point(point, [&](Point_2D* xy) {
        shifted = PE_geog_to_geog(transformation, xy, 1, clamp_latitudes);
    });
    return shifted;
}

} // namespace Vorl_runtimecore::Geometry::Projection_utils

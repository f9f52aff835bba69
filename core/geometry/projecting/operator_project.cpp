/*
 * Hands geometries and bare points to a `Projector` and sorts out what comes back. Points that
 * cannot be projected drop out, so the functions for points either pack the survivors at the front
 * or use `Surviving_points` to find where each one came from. Folding first clips at the poles and
 * then cuts and moves what is left. The last function is a shortcut for whole paths, which gives
 * up unless the result is plainly not torn.
 */
#include "core/geometry/projecting/operator_project.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/projector.h"
#include "core/geometry/projecting/vertex_editing.h"

#include <climits>

namespace Vorl_runtimecore::Geometry {
namespace {

// The points that survive a transformation, and where each of them stood.
struct Surviving_points {
    // `project_points` packs the survivors and their indices at the front and returns their
    // number. Only `points` is shortened to it, so loops have to run to `points.size()`, not to
    // `indices.size()`.
    Surviving_points(const Projector& projector, std::vector<Point_2D> input)
        : points(std::move(input)), indices(points.size()) {
        std::iota(indices.begin(), indices.end(), 0);
        points.resize(projector.project_points(points.data(), points.size(), indices.data()));
    }

    // Has to be declared before `indices`, whose initializer asks for its size.
    std::vector<Point_2D> points;
    std::vector<std::size_t> indices;
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_project_local::execute(std::shared_ptr<Geometry_cursor> input,
                                const std::shared_ptr<Projection_transformation>& transformation,
                                Progress_tracker* tracker) const {
    // The input can pass through only if z keeps its unit, too: an identity in x and y may still
    // scale heights. The null checks come first because the rest dereferences the transformation.
    if (input && transformation && transformation->is_identity() &&
        Projector(transformation, tracker).get_height_scale() == 1)
        return input;
    return std::make_shared<OperatorProjectCursor>(std::move(input), transformation, tracker);
}

std::shared_ptr<Geometry>
Operator_project_local::execute(const std::shared_ptr<Geometry>& geometry,
                                const std::shared_ptr<Projection_transformation>& transformation,
                                Progress_tracker* tracker) const {
    return Projector(transformation, tracker).project(geometry);
}

std::size_t
Operator_project_local::transform(const std::shared_ptr<Projection_transformation>& transformation,
                                  const Point_2D* input, std::size_t count,
                                  Point_2D* output) const {
    const Projector projector(transformation, nullptr);
    // The projection works in place on `output`, which therefore needs room for all `count`
    // points, however few survive.
    if (output != input)
        std::copy_n(input, count, output);
    return projector.project_points(output, count, nullptr);
}

std::size_t
Operator_project_local::transform(const std::shared_ptr<Projection_transformation>& transformation,
                                  const Point_3D* input, std::size_t count,
                                  Point_3D* output) const {
    const Projector projector(transformation, nullptr);
    std::vector<Point_2D> positions(count);
    for (std::size_t i = 0; i < count; ++i)
        positions[i] = {input[i].x, input[i].y};
    const auto [points, indices] = Surviving_points(projector, std::move(positions));
    // A local scale takes precedence over the ratio of the height units.
    const double z_scale = projector.get_local_scale().value_or(projector.get_height_scale());
    // The z comes from where the point stood: if points 0 and 2 of three survive, `output[1]`
    // takes its z from `input[2]`. When `output` is `input`, this relies on `indices[i]` being at
    // least `i`, so that no z is overwritten before it is read.
    for (std::size_t i = 0; i < points.size(); ++i)
        output[i] = {points[i].x, points[i].y, input[indices[i]].z * z_scale};
    return points.size();
}

std::shared_ptr<Geometry> Operator_project_local::fold_into_360_range(
    const std::shared_ptr<Geometry>& geometry,
    const std::shared_ptr<Spatial_reference>& reference) const {
    if (!geometry || !reference || !reference->is_pannable())
        throw_invalid_argument_exception();
    if (geometry->is_empty())
        return geometry;
    const std::shared_ptr<Geometry> clipped = Projection_utils::clip_geometry_from_top_and_bottom(
        Internal_utils::convert_geometry(geometry), reference);
    // The comparison tells whether `clipped` is a new object or still the caller's geometry.
    return Projection_utils::fold_into_360_degree_PCS_range(clipped, reference, 0,
                                                            clipped != geometry, 0);
}

// Keeps every point at its own index: if the second of three fails, the output is the first, NaN,
// the third, and the result is 2.
std::size_t Projection_utils::transform_points_in_place(
    const std::shared_ptr<Projection_transformation>& transformation, const Point_2D* input,
    std::size_t count, Point_2D* output) {
    if (count > INT_MAX)
        throw_invalid_argument_exception("transform_point_in_place");
    // The points are copied before `output` is filled with NaN, so the two arrays may be the same.
    const auto [points, indices] =
        Surviving_points(Projector(transformation, nullptr), {input, input + count});
    std::fill_n(output, count, Point_2D{quiet_nan, quiet_nan});
    for (std::size_t i = 0; i < points.size(); ++i)
        output[indices[i]] = points[i];
    return points.size();
}

// On failure `output` is left empty. It must not be the same object as `input`, which is read
// again after `output` has been emptied.
bool Projection_utils::project_multi_path_vertices_PCS_to_GCS(
    const std::shared_ptr<Projection_transformation>& transformation, const Multi_path& input,
    Multi_path& output, Progress_tracker* tracker) {
    std::vector<Point_2D> points = input.get_coordinates_2D();
    const std::size_t kept =
        Projector(transformation, tracker).project_points(points.data(), points.size(), nullptr);
    output.set_empty();
    if (!transformation->get_input_SR()->is_pannable() || kept != points.size())
        return false;

    // Paths that were not torn apart at the edge take up the same share of the world as before.
    Envelope_2D before, after;
    before.set_from_points(input.get_points());
    after.set_from_points(points);
    const double old_share =
        before.get_width() / transformation->get_input_SR()->get_pannable_extent().get_width();
    const double new_share =
        after.get_width() / transformation->get_output_SR()->get_pannable_extent().get_width();
    // The difference is relative: 36 of 360 degrees is a share of 0.1, and so must be the
    // projected width, to ten digits. Paths without any width have to stay exactly so.
    if (std::abs(new_share - old_share) > 1e-10 * old_share)
        return false;

    // Copying the whole input first brings along its paths and attributes, so that only the
    // positions have to be replaced.
    output.add(input, false);
    for (std::size_t i = 0; i < points.size(); ++i)
        output.set_xy(i, points[i]);
    return true;
}

} // namespace Vorl_runtimecore::Geometry

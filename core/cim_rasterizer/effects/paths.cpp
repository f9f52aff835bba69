/*
 * Reduces a path to a list of vertices in which no two neighbours coincide, and does its measuring
 * and cutting on that list, so that dividing by a segment's length is possible. What has no field
 * of its own travels in vertex attributes: a control point as the ID 1, the arrow's width factor
 * as a texture coordinate. Cutting carries the control points over, so that a stretch can be
 * walked or cut like the path it came from.
 */
#include "core/cim_rasterizer/effects/paths.h"

namespace Vorl_runtimecore::Cim_rasterizer {

using Geometry::Semantics;

std::vector<Path_vertex> get_path_vertices(const Multi_path& paths, std::int64_t path) {
    const auto points = paths.get_path_points(path);
    const std::int64_t start = paths.get_path_start(path);
    const bool has_marks = paths.has_attribute(Semantics::ID);

    std::vector<Path_vertex> vertices;
    vertices.reserve(points.size() + 1);
    const auto add = [&](std::int64_t i) {
        const bool marked =
            has_marks && paths.get_attribute_as_int(Semantics::ID, start + i, 0) == 1;
        // A repeated point is merged into the one before, but its mark is kept. The closing call
        // below therefore adds nothing if a closed path already ends at its first point.
        if (!vertices.empty() && Point_2D::sqr_distance(vertices.back().point, points[i]) == 0)
            vertices.back().is_control_point |= marked;
        else
            vertices.push_back({points[i], start + i, marked});
    };
    for (std::int64_t i = 0; i < std::ssize(points); ++i)
        add(i);
    if (!points.empty() && paths.is_closed_path(path))
        add(0);
    return vertices;
}

void mark_control_point(Multi_path& paths, std::int64_t vertex) {
    paths.set_attribute(Semantics::ID, vertex, 0, 1);
}

double get_arrow_width_factor(const Multi_path& paths) {
    if (paths.get_point_count() < 2 || !paths.has_attribute(Semantics::TEXTURE_1D))
        return 1;
    const double factor = paths.get_attribute_as_dbl(Semantics::TEXTURE_1D, 1, 0);
    // Zero, negative values and NaN count as no factor.
    return factor > 0 ? factor : 1;
}

void set_arrow_width_factor(Multi_path& paths, double factor) {
    if (paths.get_point_count() >= 2)
        paths.set_attribute(Semantics::TEXTURE_1D, 1, 0, factor);
}

std::shared_ptr<Multi_path> to_multi_path(const Geometry_ptr& geometry) {
    const Geometry_type type = geometry->get_geometry_type();
    // A multipath comes back as the same object, so changes to it reach the caller's geometry.
    if (Geometry::Geometry::is_multi_path(type))
        return std::static_pointer_cast<Multi_path>(geometry);
    if (type != Geometry_type::GEOMETRY_ENVELOPE)
        return nullptr;
    auto polygon = std::make_shared<Polygon>();
    polygon->add_envelope(geometry->get_envelope_2D(), false);
    return polygon;
}

std::shared_ptr<Multi_path> copy_path(const Multi_path& paths, std::int64_t path) {
    auto copy = std::static_pointer_cast<Multi_path>(Geometry_ptr(paths.create_instance()));
    copy->add_path(paths, path, true);
    return copy;
}

bool append_sub_curve(Multi_path& out, const Multi_path& paths, std::int64_t path, double from,
                      double to) {
    if (!(from < to))
        return false;
    const auto vertices = get_path_vertices(paths, path);
    bool started = false;
    double start = 0;
    // On two segments of 10, from 5 to 15 starts halfway along the first, takes its end vertex and
    // stops halfway along the second. A negative from extends the first segment backwards, while a
    // to beyond the path stops at its last vertex.
    for (std::size_t i = 1; i < vertices.size() && start < to; ++i) {
        const Point_2D a = vertices[i - 1].point;
        const Point_2D b = vertices[i].point;
        const double length = Point_2D::distance(a, b);
        const double end = start + length;
        if (end > from) {
            if (!std::exchange(started, true))
                out.start_path(a + (b - a) * ((from - start) / length));
            out.line_to(end > to ? a + (b - a) * ((to - start) / length) : b);
            if (end <= to && vertices[i].is_control_point)
                mark_control_point(out, out.get_point_count() - 1);
        }
        start = end;
    }
    return started;
}

std::shared_ptr<Polyline> get_sub_curve(const Multi_path& paths, std::int64_t path, double from,
                                        double to) {
    auto curve = std::make_shared<Polyline>();
    return append_sub_curve(*curve, paths, path, from, to) ? curve : nullptr;
}

std::optional<Path_location> get_point_along(const Multi_path& paths, std::int64_t path,
                                             double distance, Measured_from origin) {
    auto vertices = get_path_vertices(paths, path);
    if (origin == Measured_from::end)
        std::ranges::reverse(vertices);
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        const Point_2D chord = vertices[i].point - vertices[i - 1].point;
        const double length = chord.length();
        // With segments of 10 and 20, a distance of 15 leaves 5 for the second and gives the point
        // a quarter along it. A distance of exactly 10 belongs to the second segment too, with its
        // direction.
        if (distance < length)
            return Path_location{vertices[i - 1].point + chord * (distance / length),
                                 chord / length};
        distance -= length;
    }
    return {};
}

} // namespace Vorl_runtimecore::Cim_rasterizer

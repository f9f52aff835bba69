/*
 * Computes the boundary of a geometry, or only whether there is one, by its type. Areas give their
 * rings as a polyline, segments their two ends, and polylines the places where an odd number of
 * open paths end. Both entry points use `odd_path_ends` for polylines, so they agree on which ends
 * cancel out. Other types that are neither points nor empty raise the not-implemented error.
 */
#include "core/geometry/base/boundary.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The lowest vertex at each place where an odd number of paths end, in no particular order.
std::vector<std::int64_t> odd_path_ends(const Multi_path_impl& polyline) {
    struct End {
        Point_2D place;
        std::int64_t vertex;
    };
    std::vector<End> ends;
    for (std::int64_t path = 0; path < polyline.get_path_count(); ++path) {
        // A closed path has no ends to contribute. An open path of a single vertex would add it
        // twice, which leaves the parity as it was.
        if (polyline.get_path_size(path) == 0 || polyline.is_closed_path_in_xy_plane(path))
            continue;
        for (const auto vertex : {polyline.get_path_start(path), polyline.get_path_end(path) - 1})
            if (!polyline.get_xy(vertex).is_NAN())
                ends.push_back({polyline.get_xy(vertex), vertex});
    }
    // Equal places become neighbours, and the tie on the vertex index puts the lowest vertex first
    // in its group.
    std::ranges::sort(ends, [](const End& a, const End& b) {
        const int order = a.place.compare(b.place);
        return order != 0 ? order < 0 : a.vertex < b.vertex;
    });

    std::vector<std::int64_t> vertices;
    for (auto group = ends.begin(); group != ends.end();) {
        const auto next = std::find_if(group, ends.end(),
                                       [&](const End& end) { return end.place != group->place; });
        // With paths A-B and B-C, two ends meet at B and cancel, while A and C have one each and
        // are kept. If ends at vertices 3, 4 and 9 share a place, vertex 3 is reported.
        if ((next - group) % 2 == 1)
            vertices.push_back(group->vertex);
        group = next;
    }
    return vertices;
}

// The cast is unchecked, so callers must have made sure that the geometry is a polyline.
const Multi_path_impl& path_storage_of(const Geometry& geometry) {
    return static_cast<const Multi_path_impl&>(*geometry.get_impl_());
}

std::unique_ptr<Geometry> boundary_of_polyline(const Multi_path_impl& polyline) {
    std::vector<std::int64_t> vertices = odd_path_ends(polyline);
    // `odd_path_ends` returns the vertices sorted by place; this restores the order they have in
    // the polyline.
    std::ranges::sort(vertices);
    auto result = std::make_unique<Multi_point>(polyline.get_description());
    result->reserve(std::ssize(vertices));
    for (const std::int64_t vertex : vertices)
        result->get_impl_()->add(polyline, vertex, vertex + 1);
    return result;
}

std::unique_ptr<Geometry> boundary_of_segment(const Segment& segment) {
    auto result = std::make_unique<Multi_point>(segment.get_description());
    Point point;
    // Index 0 is the start and 1 the end. If they coincide, the loop does not run and the
    // multipoint stays empty.
    for (int end = 0; end < 2 && segment.get_start_xy() != segment.get_end_xy(); ++end) {
        segment.get_(end, point);
        result->add(point);
    }
    return result;
}

std::unique_ptr<Geometry> boundary_of_area(const Geometry& area) {
    // Takes over the description of the area, so the polyline has the same attributes. An empty
    // polygon leaves it without paths.
    auto result = std::make_unique<Polyline>(area.get_description());
    if (area.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        result->add_envelope(static_cast<const Envelope&>(area), false);
    else if (!area.is_empty())
        area.get_impl_()->copy_to_unsafe(*result->get_impl_());
    return result;
}

} // namespace

std::unique_ptr<Geometry> Boundary::calculate(const Geometry& geometry, Progress_tracker*) {
    const Geometry_type type = geometry.get_geometry_type();
    if (Geometry::is_point(type))
        return nullptr;
    if (Geometry::is_area(type))
        return boundary_of_area(geometry);
    if (Geometry::is_segment(type))
        return boundary_of_segment(static_cast<const Segment&>(geometry));
    if (type != Geometry::GEOMETRY_POLYLINE)
        throw_not_implemented_exception();
    return boundary_of_polyline(path_storage_of(geometry));
}

bool Boundary::has_non_empty_boundary(const Geometry& geometry, Progress_tracker*) {
    const Geometry_type type = geometry.get_geometry_type();
    // Emptiness is tested first, so an empty geometry of an unsupported type gives false here,
    // whereas `calculate` throws for it.
    if (geometry.is_empty() || Geometry::is_point(type))
        return false;
    if (Geometry::is_area(type))
        return type == Geometry::GEOMETRY_ENVELOPE || geometry.calculate_area_2D() != 0;
    if (Geometry::is_segment(type)) {
        const auto& segment = static_cast<const Segment&>(geometry);
        return segment.get_start_xy() != segment.get_end_xy();
    }
    if (type != Geometry::GEOMETRY_POLYLINE)
        throw_not_implemented_exception();
    return !odd_path_ends(path_storage_of(geometry)).empty();
}

} // namespace Vorl_runtimecore::Geometry

#pragma once

// Small tools for the sources of this folder, which work on bare arrays of positions.

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"

#include <numeric>

namespace Vorl_runtimecore::Geometry {

// Geometries that reach out further are beyond folding: a world is lost in their rounding errors.
inline constexpr double max_folded_worlds = 1e6;

// Hands `edit` a span of all positions, unless there are none.
template <class Edit>
void edit_positions(Multi_vertex_geometry& geometry, Edit edit) {
    if (geometry.is_empty())
        return;
    auto& stream = *geometry.get_attribute_stream_ref(Semantics::POSITION);
    edit(static_cast<Attribute_stream_of_dbl&>(stream).points().first(geometry.get_point_count()));
    geometry.notify_modified();
}

// Of a geometry that has z and is not empty. Leaves x and y alone, also where z is NaN.
inline void scale_heights(Geometry& geometry, double scale) {
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
        auto& point = static_cast<Point&>(geometry);
        point.set_z(point.get_z() * scale);
    } else if (geometry.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE) {
        const Envelope_1D range = geometry.query_interval(Semantics::Z, 0);
        static_cast<Envelope&>(geometry).set_interval(Semantics::Z, 0, range.vmin * scale,
                                                      range.vmax * scale);
    } else {
        auto& vertices = static_cast<Multi_vertex_geometry&>(geometry);
        auto& stream = *vertices.get_attribute_stream_ref(Semantics::Z);
        for (double& z : static_cast<Attribute_stream_of_dbl&>(stream).values())
            z *= scale;
        vertices.notify_modified();
    }
}

inline void move_in_x(Geometry& geometry, double distance) {
    if (distance != 0)
        geometry.apply_transformation(Transformation_2D{.xd = distance});
}

// Moves the points that `keep` accepts, and may change, to the front; `indices` too, unless null.
template <class Keep>
std::size_t keep_points(Point_2D* points, std::size_t count, std::size_t* indices, Keep keep) {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < count; ++i) {
        Point_2D point = points[i];
        if (!keep(point))
            continue;
        points[kept] = point;
        if (indices)
            indices[kept] = indices[i];
        ++kept;
    }
    return kept;
}

// A copy of a point or multipoint after `filter(points, count, indices)`, which works like
// `keep_points`; the points that stay keep their attributes.
template <class Filter>
std::shared_ptr<Geometry> convert_points(const Geometry& geometry, Filter filter) {
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
        const auto result = std::make_shared<Point>(static_cast<const Point&>(geometry));
        Point_2D xy = result->get_xy();
        if (filter(&xy, 1, nullptr) == 1)
            result->set_xy(xy);
        else
            result->set_empty();
        return result;
    }

    const auto& source = static_cast<const Multi_point&>(geometry);
    std::vector<Point_2D> points = source.get_coordinates_2D();
    std::vector<std::size_t> indices(points.size());
    std::iota(indices.begin(), indices.end(), 0);
    const std::size_t kept = filter(points.data(), points.size(), indices.data());

    const auto result = std::make_shared<Multi_point>(source.get_description());
    for (std::size_t first = 0, end = 1; first < kept; first = end++) {
        while (end < kept && indices[end] == indices[end - 1] + 1)
            ++end;
        result->add(source, indices[first], indices[end - 1] + 1);
    }
    edit_positions(*result, [&](auto all) { std::copy_n(points.begin(), kept, all.begin()); });
    return result;
}

} // namespace Vorl_runtimecore::Geometry

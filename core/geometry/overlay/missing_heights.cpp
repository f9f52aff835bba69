/*
 * Carries Z values over to geometries that lack them, with a huge negative number standing for
 * "not known yet". The order is mark_missing_heights before an overlay, share_heights while its
 * vertices are clustered, and fill_missing_heights on the result, where Nearest_heights is the
 * last resort. with_heights_of runs the first and last of these by itself, with a lookup of equal
 * coordinates in between. The steps communicate through the marks in the Z attribute alone, so a
 * mark that is not filled would remain as a height.
 */
#include "core/geometry/overlay/missing_heights.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/operators/segment_tree.h"
#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/topo_graph.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <map>

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr double mark = -1e300;

// The limit is -5e299, far from the mark of -1e300, so rounding during interpolation does not hide
// a mark. NaN compares false and thus counts as a known height.
bool is_marked(double height) {
    return height < mark / 2;
}

double height_of(const Multi_vertex_geometry& geometry, std::int64_t vertex) {
    return geometry.get_attribute_as_dbl(Semantics::Z, vertex, 0);
}

// Wraps a lone point in a multi-point, since Surface needs a geometry with vertices.
std::shared_ptr<Geometry> as_vertices(const std::shared_ptr<Geometry>& geometry) {
    if (geometry->get_geometry_type() != Geometry::GEOMETRY_POINT)
        return geometry;
    const auto points = std::make_shared<Multi_point>(geometry->get_description());
    points->add(static_cast<const Point&>(*geometry));
    return points;
}

// Finds the heights of some geometries at the place that is nearest to a point.
class Nearest_heights {
public:
    // Keeps a view of the geometries and does not own them, so the caller's array must outlive
    // this object.
    explicit Nearest_heights(std::span<const std::shared_ptr<Geometry>> geometries)
        : geometries_(geometries) {}

    double find(Point_2D point) {
        // The surfaces with their segment trees are built at the first question, so a result that
        // needs no nearest height does not pay for them.
        if (surfaces_.empty()) {
            for (const std::shared_ptr<Geometry>& geometry : geometries_)
                if (geometry->has_attribute(Semantics::Z) && !geometry->is_empty())
                    surfaces_.emplace_back(geometry);
        }
        const Surface* nearest = nullptr;
        std::int64_t vertex = 0;
        double least = positive_infinity;
        // The least squared distance carries over from one surface to the next, so a later one
        // must be strictly nearer to win, and on a tie the first one found stays. If there is no
        // surface at all, the height is 0.
        for (const Surface& surface : surfaces_) {
            surface.segments.search(
                [&](const Envelope_2D& box) { return box.sqr_distance(point); }, least,
                [&](std::int64_t start, Point_2D from, Point_2D to) {
                    const Line segment(from, to);
                    const double distance = Point_2D::sqr_distance(
                        segment.get_coord_2D(segment.get_closest_coordinate(point, false)), point);
                    if (distance < least) {
                        least = distance;
                        nearest = &surface;
                        vertex = start;
                    }
                    return false;
                });
        }
        return nearest ? nearest->get_height(vertex, point) : 0;
    }

private:
    struct Surface {
        // The members depend on their order of declaration: straight is made from whole, vertices
        // refers into straight, and segments is built from vertices.
        explicit Surface(const std::shared_ptr<Geometry>& geometry)
            : whole(as_vertices(geometry)),
              straight(*whole, Straightened::practical_deviation(*whole, 0)),
              vertices(static_cast<const Multi_vertex_geometry_impl&>(*straight.get().get_impl_())),
              segments(vertices, true) {}

        double get_height(std::int64_t vertex, Point_2D point) const {
            if (straight.get().get_dimension() > 0) {
                const Multi_path_impl& paths = straight.get_paths();
                const std::int64_t path = paths.get_path_index_from_point_index(vertex);
                // Tells whether a segment starts at the vertex. In an open path from vertex 10
                // with 3 segments, 12 does (2 < 3) but the last vertex 13 does not, and then the
                // vertex's own height is taken below. The closest place is computed again here
                // because the line used in the search has no heights.
                if (vertex - paths.get_path_start(path) < paths.get_segment_count(path)) {
                    Segment_buffer segment;
                    paths.get_segment(vertex, segment);
                    return segment.get()->get_attribute_as_dbl(
                        segment.get()->get_closest_coordinate(point, false), Semantics::Z, 0);
                }
            }
            return vertices.get_attribute_as_dbl(Semantics::Z, vertex, 0);
        }

        std::shared_ptr<Geometry> whole;
        Straightened straight;
        const Multi_vertex_geometry_impl& vertices;
        Segment_tree segments;
    };

    std::span<const std::shared_ptr<Geometry>> geometries_;
    // A deque does not move its elements when it grows at the end, which keeps the references
    // within a Surface valid.
    std::deque<Surface> surfaces_; // once somebody asks
};

} // namespace

std::shared_ptr<Geometry> mark_missing_heights(const std::shared_ptr<Geometry>& geometry,
                                               std::span<const std::shared_ptr<Geometry>> others) {
    const auto has_heights = [](const std::shared_ptr<Geometry>& other) {
        return other->has_attribute(Semantics::Z);
    };
    if (geometry->is_empty() || has_heights(geometry) || std::ranges::none_of(others, has_heights))
        return geometry;
    const std::shared_ptr<Geometry> copy = geometry->clone();
    // The cast needs a geometry with vertices, so a lone point must not get this far.
    auto& vertices = static_cast<Multi_vertex_geometry&>(*copy);
    for (std::int64_t i = 0; i < vertices.get_point_count(); ++i)
        vertices.set_attribute(Semantics::Z, i, 0, mark);
    return copy;
}

void share_heights(Edit_shape& shape, const Topo_graph& graph) {
    if (!shape.get_vertex_description()->has_attribute(Semantics::Z))
        return;
    const auto height = [&](std::int64_t vertex) {
        return shape.get_attribute_as_dbl(Semantics::Z, vertex, 0);
    };
    for (std::int64_t cluster = 0; cluster < graph.get_cluster_count(); ++cluster) {
        const auto vertices = graph.get_cluster_vertices(cluster);
        // The first known height of the cluster goes to its marked vertices, and other known
        // heights stay: mark, 5, 7 becomes 5, 5, 7. A cluster of marks alone is left for
        // fill_missing_heights.
        const auto known = std::ranges::find_if_not(vertices, is_marked, height);
        if (known == vertices.end())
            continue;
        for (const std::int64_t vertex : vertices) {
            if (is_marked(height(vertex)))
                shape.set_attribute(Semantics::Z, vertex, 0, height(*known));
        }
    }
}

void fill_missing_heights(Geometry& result, std::span<const std::shared_ptr<Geometry>> others) {
    if (!result.has_attribute(Semantics::Z) || result.is_empty())
        return;
    auto& vertices = static_cast<Multi_vertex_geometry&>(result);
    const auto is_known = [&](std::int64_t vertex) {
        return !is_marked(height_of(vertices, vertex));
    };
    Nearest_heights nearest(others);
    const auto set_height = [&](std::int64_t vertex, double height) {
        vertices.set_attribute(Semantics::Z, vertex, 0, height);
    };
    if (result.get_dimension() == 0) {
        for (std::int64_t i = 0; i < vertices.get_point_count(); ++i) {
            if (!is_known(i))
                set_height(i, nearest.find(vertices.get_xy(i)));
        }
        return;
    }

    auto& paths = *static_cast<Multi_path&>(result).get_impl_();
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        const std::int64_t start = paths.get_path_start(path), size = paths.get_path_size(path);
        // Collected before anything is filled in, because afterwards the known vertices can no
        // longer be told from the others.
        std::vector<std::int64_t> known; // positions in the path
        for (std::int64_t i = 0; i < size; ++i) {
            if (is_known(start + i))
                known.push_back(i);
        }
        if (std::ssize(known) == size)
            continue;
        const bool closed = paths.is_closed_path(path);
        // The height to begin with. An open path takes its first known one, for the vertices
        // before it; a closed path takes its last, which precedes the start when going round. A
        // path without any gets a single height, the one nearest to its first vertex.
        double height = known.empty()
                            ? nearest.find(paths.get_xy(start))
                            : height_of(vertices, start + known[closed ? known.size() - 1 : 0]);
        // This pass repeats the last height seen, and the interpolation below then replaces the
        // values between known vertices. With evenly spaced vertices, an open path of mark, 10,
        // mark, mark, 40, mark becomes 10, 10, 10, 10, 40, 40 and then 10, 10, 20, 30, 40, 40.
        for (std::int64_t i = start; i < start + size; ++i) {
            if (is_known(i))
                height = height_of(vertices, i);
            else
                set_height(i, height);
        }
        for (std::size_t i = 1; i < known.size(); ++i)
            paths.interpolate_attributes(Semantics::Z, path, known[i - 1], known[i]);
        // The stretch from the last known vertex across the start to the first. With just one
        // known vertex the whole ring already has its height.
        if (closed && known.size() > 1)
            paths.interpolate_attributes(Semantics::Z, path, known.back(), known.front());
    }
}

std::shared_ptr<Geometry> with_heights_of(const std::shared_ptr<Geometry>& shape,
                                          const std::shared_ptr<Geometry>& former) {
    if (shape->is_empty() || shape->has_attribute(Semantics::Z) || !former || former->is_empty() ||
        !former->has_attribute(Semantics::Z))
        return shape;
    if (former->get_geometry_type() == Geometry::GEOMETRY_POINT) {
        const double height =
            static_cast<const Point&>(*former).get_attribute_as_dbl(Semantics::Z, 0);
        if (shape->get_geometry_type() != Geometry::GEOMETRY_POINT || std::isnan(height))
            return shape;
        const std::shared_ptr<Geometry> copy = shape->clone();
        static_cast<Point&>(*copy).set_attribute(Semantics::Z, 0, height);
        return copy;
    }
    if (!Geometry::is_multi_vertex(shape->get_geometry_type()) ||
        !Geometry::is_multi_vertex(former->get_geometry_type()))
        return shape;

    const auto& corners = static_cast<const Multi_vertex_geometry&>(*former);
    std::map<std::pair<double, double>, double> heights;
    // Places are matched by exact coordinates. Where several corners share one, emplace keeps the
    // first height; NaN heights are left out.
    for (std::int64_t i = 0; i < corners.get_point_count(); ++i) {
        if (const double height = height_of(corners, i); !std::isnan(height))
            heights.emplace(std::pair(corners.get_xy(i).x, corners.get_xy(i).y), height);
    }
    if (heights.empty())
        return shape;
    const std::array others{former};
    // The checks above ensure that this returns a marked clone and not the shape itself, so the
    // writes below do not touch the caller's geometry.
    const std::shared_ptr<Geometry> copy = mark_missing_heights(shape, others);
    auto& vertices = static_cast<Multi_vertex_geometry&>(*copy);
    for (std::int64_t i = 0; i < vertices.get_point_count(); ++i) {
        const auto known = heights.find({vertices.get_xy(i).x, vertices.get_xy(i).y});
        if (known != heights.end())
            vertices.set_attribute(Semantics::Z, i, 0, known->second);
    }
    fill_missing_heights(*copy, others);
    return copy;
}

} // namespace Vorl_runtimecore::Geometry

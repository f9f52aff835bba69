#include "core/geometry/geodesic/geodetic_densify.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Collects the vertices of one path after another.
class Densified_paths {
public:
    explicit Densified_paths(const Multi_path& source)
        : result_(as_paths(source.create_instance())),
          has_attributes_(source.get_description()->get_attribute_count() > 1) {
        result_->get_impl_()->set_fill_rule(source.get_impl_()->get_fill_rule());
    }

    // All but the last vertex that `oriented` was densified to, or if `reversed` all but the first,
    // backwards. Attributes come from the same share of its planar length.
    void add_segment(const Segment& oriented, bool reversed, const Densification& vertices) {
        const std::size_t last = vertices.points.size() - 1;
        Geodetic_densify::check_vertex_count(result_->get_point_count() + points_.size() + last);
        add_end(oriented, reversed);
        const double length = has_attributes_ ? oriented.calculate_length_2D() : 0;
        for (std::size_t i = 1; i < last; ++i) {
            const std::size_t index = reversed ? last - i : i;
            points_.push_back(vertices.points[index]);
            if (!has_attributes_)
                continue;
            Point& vertex = vertices_.emplace_back();
            oriented.query_coord(oriented.length_to_t(vertices.scalars[index] * length), vertex);
            vertex.set_xy(points_.back());
        }
    }

    void add_end(const Segment& segment, int end) {
        points_.push_back(segment.get_xy_(end));
        if (has_attributes_)
            segment.get_(end, vertices_.emplace_back());
    }

    void finish_path(bool closed) {
        if (points_.empty())
            return;
        std::int64_t index = result_->get_point_count();
        result_->add_path(points_);
        if (closed)
            result_->close_path_with_line();
        for (const Point& vertex : vertices_)
            result_->set_point_by_val(index++, vertex);
        points_.clear();
        vertices_.clear();
    }

    const std::shared_ptr<Multi_path>& get_result() const { return result_; }

private:
    std::shared_ptr<Multi_path> result_;
    bool has_attributes_;
    std::vector<Point_2D> points_;
    std::vector<Point> vertices_; // the same with their attributes, if there are any
};

// Each segment is densified from its lower end, so that rings which share it get the same vertices.
template <class Densify_segment>
std::shared_ptr<Multi_path> densify_each_segment(const Multi_path& paths, Progress_tracker* tracker,
                                                 Densify_segment densify_segment) {
    Densified_paths output(paths);
    Densification vertices;
    Segment_buffer buffer;
    Progress_counter progress(tracker, progress_interval);
    for (auto it = paths.query_segment_iterator(); it.next_path();) {
        while (it.has_next_segment()) {
            progress.step();
            const Segment& segment = it.next_segment();
            const bool reversed = segment.get_start_xy().compare(segment.get_end_xy()) > 0;
            if (reversed) {
                paths.get_segment(it.get_start_point_index(), buffer);
                buffer.get()->reverse();
            }
            const Segment& oriented = reversed ? *buffer.get() : segment;
            densify_segment(oriented, vertices);
            output.add_segment(oriented, reversed, vertices);
            if (it.is_last_segment_in_path() && !it.is_path_closed())
                output.add_end(segment, 1);
        }
        output.finish_path(it.is_path_closed());
    }
    return output.get_result();
}

std::shared_ptr<Multi_path> geodetic_densify_(const Geodetic_context& context,
                                              const Multi_path& paths, Geodetic_curve::Type curve,
                                              Densify_limits limits, Progress_tracker* tracker) {
    const double u = context.unit_factor;
    const double tolerance = context.gcs->get_tolerance(Semantics::POSITION) * u;
    const double pole = context.gcs->get_pannable_extent().ymax;

    // Refuse an absurd total before any of it is allocated.
    if (limits.max_segment_length > 0 &&
        paths.calculate_length_2D() * u * context.semi_major / limits.max_segment_length >
            Operator_densify::max_vertex_count) {
        double length = 0;
        for_each_edge(
            paths, [&](Point_2D point) { return point * u; },
            [&](Point_2D from, Point_2D to) { length += context.distance(from, to, curve); });
        Geodetic_densify::check_vertex_count(length / limits.max_segment_length);
    }

    return densify_each_segment(paths, tracker, [&](const Segment& line, Densification& vertices) {
        const Point_2D start = line.get_start_xy(), end = line.get_end_xy();
        Geodetic_densify::geodetic_densify_segment(context, curve, start * u, end * u, limits,
                                                   tolerance, vertices);
        // Meridians and poles come back without the rounding errors of the conversion.
        for (Point_2D& point : vertices.points) {
            point.x = point.x == start.x * u ? start.x : point.x == end.x * u ? end.x : point.x / u;
            point.y = pe_is_half_pi(point.y) ? std::copysign(pole, point.y) : point.y / u;
        }
    });
}

// The project operator would cut off what has been drawn beyond the edge of a repeating map. On
// such a map x is a longitude to scale, and the latitude depends on y alone.
std::shared_ptr<Geometry> to_gcs_uncut(const Geodetic_context& context,
                                       const std::shared_ptr<Multi_path>& paths,
                                       Progress_tracker* tracker) {
    if (!context.is_projected() || !context.input_sr->is_pannable())
        return context.edges_to_gcs(paths, tracker);
    const Envelope_2D world = context.input_sr->get_pannable_extent();
    const Envelope_2D extent = paths->get_envelope_2D();
    if (extent.xmin >= world.xmin && extent.xmax <= world.xmax)
        return context.to_gcs(paths, tracker);

    const std::shared_ptr<Multi_path> result =
        as_paths(context.clip_to_world(paths, tracker)->clone());
    const double middle = world.get_center().x;
    edit_positions(*result, [&](std::span<Point_2D> points) {
        for (Point_2D& point : points) {
            const Point_2D east{(point.x - middle) / world.get_width() * PE_TWO_PI, 0};
            point = (context.to_radians({middle, point.y}) + east) / context.unit_factor;
        }
    });
    return result;
}

// Into how many pieces a long, straight line of the geographic map must go for each to be within
// the limits, and no wider than a degree.
std::int64_t pieces_of_map_line(const Geodetic_context& context, Point_2D from, Point_2D to,
                                Densify_limits limits) {
    const Point_2D way = (to - from) * context.unit_factor;
    const double widest_latitude = std::clamp(0.0, std::min(from.y, to.y), std::max(from.y, to.y));
    const double radius = context.semi_major / std::sqrt(1 - context.e2); // none is larger
    double count = std::abs(way.x) * 180 / PE_PI;
    if (limits.max_segment_length > 0) {
        const double width = way.x * std::cos(widest_latitude * context.unit_factor);
        count = std::max(count, radius * std::hypot(width, way.y) / limits.max_segment_length);
    }
    if (limits.max_deviation > 0) // no such line bends more than a circle of half the radius
        count = std::max(count, way.length() * std::sqrt(radius / (4 * limits.max_deviation)));
    Geodetic_densify::check_vertex_count(count);
    return static_cast<std::int64_t>(std::ceil(count));
}

// The whole turns that bring `to` next to `from`, both in radians.
double turns_to_continue(Point_2D from, Point_2D to) {
    const double jump = from.x - to.x;
    const double limit = Geodetic_densify::check_for_within_pole(from, to) ? PE_TWO_PI : PE_PI;
    if (!(std::abs(jump) > limit) || pe_eq_eps(std::abs(jump), limit, 1e-12))
        return 0;
    return std::copysign(std::ceil((std::abs(jump) - limit) / PE_TWO_PI - 1e-12), jump);
}

// Unwraps a path. Returns the turns by which its first vertex would have to move to follow its
// last.
double unwrap_path(std::span<Point_2D> points, double u, double turn) {
    for (std::size_t i = 1; i < points.size(); ++i)
        points[i].x += turns_to_continue(points[i - 1] * u, points[i] * u) * turn;
    return turns_to_continue(points.back() * u, points.front() * u);
}

// Ends the last path, which goes around a pole, on a copy of its first vertex `turns` away. A ring
// returns from there along the pole that leaves it the smaller area.
void finish_path_around_pole(Multi_path& paths, double u, double turn, double turns) {
    const double shift = turns * turn;
    const std::int64_t path = paths.get_path_count() - 1;
    Point vertex;
    paths.get_point_by_val(paths.get_path_start(path), vertex);
    const Point_2D first = vertex.get_xy();
    const auto append = [&](double x, double y) {
        vertex.set_xy(x, y);
        paths.insert_point(path, -1, vertex);
    };
    append(first.x + shift, first.y);
    if (paths.get_geometry_type() != Geometry::GEOMETRY_POLYGON)
        return;

    const std::span<const Point_2D> points = paths.get_path_points(path);
    double height = 0;
    for (std::size_t i = 1; i < points.size(); ++i)
        height += (std::sin(points[i - 1].y * u) + std::sin(points[i].y * u)) *
                  (points[i].x - points[i - 1].x) / shift;
    const double pole = std::copysign(turn / 4, height);
    append(first.x + shift, pole);
    append(first.x, pole);
}

// Moves a ring by whole turns into one of `wrapped`, which may have it as a hole.
void follow_wrapped_rings(std::span<Point_2D> ring, const std::vector<Envelope_2D>& wrapped,
                          double turn) {
    Envelope_2D box;
    box.set_from_points(ring);
    for (const Envelope_2D& outer : wrapped) {
        const double shift = std::ceil((outer.xmin - box.xmin) / turn) * turn;
        if (!outer.contains({box.xmin + shift, box.ymin, box.xmax + shift, box.ymax}))
            continue;
        for (Point_2D& point : ring)
            point.x += shift;
        return;
    }
}

// Moves and cuts rings into pieces that lie between the first of `seams` and a turn further east.
// Rings around a pole have edges on these meridians, and a hole across the first would stick out.
// Whatever crosses one gets a vertex there, as those edges would else break its curve at a wrong
// place.
std::shared_ptr<Multi_path> cut_into_turn(std::shared_ptr<Multi_path> rings,
                                          const std::vector<double>& seams, double turn,
                                          const std::shared_ptr<Spatial_reference>& gcs,
                                          Geodetic_curve::Type curve) {
    const double west = seams.front(), east = west + turn;
    if (!std::isfinite(rings->get_envelope_2D().get_width()))
        return rings;
    Envelope_2D box;
    edit_positions(*rings, [&](std::span<Point_2D> points) {
        for (std::int64_t ring = 0; ring < rings->get_path_count(); ++ring) {
            const auto moved =
                points.subspan(rings->get_path_start(ring), rings->get_path_size(ring));
            box.set_from_points(moved);
            const double distance = -std::floor((box.xmin - west) / turn) * turn;
            for (Point_2D& point : moved)
                point.x += distance;
        }
    });
    const Envelope_2D extent = rings->get_envelope_2D();
    if (seams.size() == 1 && extent.xmax <= east)
        return rings;
    for (const double seam : seams)
        for (double number = std::ceil((extent.xmin - seam) / turn);
             seam + number * turn < extent.xmax; ++number)
            rings = Projection_utils::insert_geodetic_points(rings, gcs, curve, true,
                                                             seam + number * turn);

    const auto result = as_paths(rings->create_instance());
    result->get_impl_()->set_fill_rule(rings->get_impl_()->get_fill_rule());
    const auto strays = as_paths(result->clone());
    for (std::int64_t ring = 0; ring < rings->get_path_count(); ++ring) {
        rings->query_path_envelope(ring, box);
        (box.xmax <= east ? result : strays)->add_path(*rings, ring, true);
    }
    box = strays->get_envelope_2D();
    for (double number = 0; west + number * turn < box.xmax; ++number) {
        const Envelope_2D part{west + number * turn, box.ymin, east + number * turn, box.ymax};
        const auto piece =
            as_paths(Operator_clip::local()->execute(strays, part, gcs, nullptr)->clone());
        move_in_x(*piece, -number * turn);
        result->add(*piece, false);
    }
    return result;
}

} // namespace

void Geodetic_densify::check_vertex_count(double count) {
    if (count > Operator_densify::max_vertex_count)
        throw_invalid_argument_exception("Densifying would create too many vertices.");
}

std::shared_ptr<Geometry>
Geodetic_densify::densify(const std::shared_ptr<Geometry>& geometry,
                          const std::shared_ptr<Spatial_reference>& reference,
                          Geodetic_curve::Type curve, double max_segment_length,
                          double max_deviation, Progress_tracker* tracker) {
    if (!geometry)
        throw_invalid_argument_exception("Geometry::Geodetic_densify::densify");
    if (geometry->is_empty() || Geometry::is_point(geometry->get_geometry_type()))
        return geometry;

    const Geodetic_context context(reference);
    const Densify_limits limits{max_segment_length, max_deviation};
    if (curve == Geodetic_curve::shape_preserving) {
        const auto paths = context.clip_shape_to_world(
            as_paths(Internal_utils::convert_geometry(geometry)), tracker);
        return densify_each_segment(
            *paths, tracker, [&](const Segment& segment, Densification& vertices) {
                shape_preserving_densify_segment_(context, segment, limits, vertices);
            });
    }

    std::shared_ptr<Multi_path> paths =
        as_paths(Projection_utils::clip_geometry_from_top_and_bottom(
            to_gcs_uncut(context, context.straight_paths(*geometry), tracker), context.gcs));
    if (paths->is_empty())
        return paths->create_instance();

    // An envelope never means the short way around.
    const bool is_box = geometry->get_geometry_type() == Geometry::GEOMETRY_ENVELOPE;
    paths = Projection_utils::split_edges_across_world(
        paths, *context.gcs, is_box ? 180.001 : 360,
        [&](Point_2D from, Point_2D to) { return pieces_of_map_line(context, from, to, limits); });
    const auto dense = geodetic_densify_(context, *normalize_multi_path_gcs(context, curve, paths),
                                         curve, limits, tracker);
    return context.from_gcs(
        Operator_project::local()->fold_into_360_range_geodetic(dense, context.gcs, curve),
        tracker);
}

std::shared_ptr<Multi_path>
Geodetic_densify::normalize_multi_path_gcs(const Geodetic_context& context,
                                           Geodetic_curve::Type curve,
                                           const std::shared_ptr<Multi_path>& paths) {
    const double u = context.unit_factor;
    if (!(paths->get_envelope_2D().get_width() * u > PE_PI))
        return paths;
    bool jumps = false;
    for_each_edge(
        *paths, [&](Point_2D point) { return point * u; },
        [&](Point_2D from, Point_2D to) { jumps = jumps || turns_to_continue(from, to) != 0; });
    if (!jumps)
        return paths;

    // Exactly 360 for degrees, whose factor is rounded.
    const double turn = pe_eq_eps(PE_TWO_PI / u, std::round(PE_TWO_PI / u), 1e-12)
                            ? std::round(PE_TWO_PI / u)
                            : PE_TWO_PI / u;
    const bool is_polygon = paths->get_geometry_type() == Geometry::GEOMETRY_POLYGON;
    const auto result = as_paths(paths->create_instance());
    result->get_impl_()->set_fill_rule(paths->get_impl_()->get_fill_rule());
    std::vector<Envelope_2D> wrapped_rings;
    std::vector<double> seams; // the meridians where the rings around a pole begin and end
    for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
        const std::span<const Point_2D> source = paths->get_path_points(path);
        if (source.empty())
            continue;
        std::vector<Point_2D> points(source.begin(), source.end());
        const double closing_turns = unwrap_path(points, u, turn);
        const bool around_pole = closing_turns != 0 && paths->is_closed_path(path);
        const bool wrapped = around_pole || !std::ranges::equal(points, source);
        follow_wrapped_rings(points, wrapped_rings, turn);

        const std::int64_t first = result->get_point_count();
        result->add_path(points);
        if (paths->is_closed_path(path) && !around_pole)
            result->close_path_with_line();
        Point vertex;
        for (std::int64_t i = 0; i < std::ssize(points); ++i) {
            paths->get_point_by_val(paths->get_path_start(path) + i, vertex);
            vertex.set_xy(points[i]);
            result->set_point_by_val(first + i, vertex);
        }
        if (around_pole) {
            finish_path_around_pole(*result, u, turn, closing_turns);
            seams.push_back(std::min(points.front().x, points.front().x + closing_turns * turn));
        }
        if (is_polygon && wrapped)
            result->query_path_envelope(result->get_path_count() - 1, wrapped_rings.emplace_back());
    }
    return is_polygon && !seams.empty() && result->get_path_count() > 1 &&
                   context.gcs->is_pannable()
               ? cut_into_turn(result, seams, turn, context.gcs, curve)
               : result;
}

} // namespace Vorl_runtimecore::Geometry

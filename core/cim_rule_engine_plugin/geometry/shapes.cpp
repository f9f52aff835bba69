/*
 * Holds the drawing rules of the control point types: a table pairs each type with a function that
 * builds a geometry from points and one that recovers points from its vertices. Many types are
 * reduced to an axis, with the sizes that the axis cannot show noted on its first vertex by
 * `measured`. Inverting depends on the vertex order and on the meaning of those sizes, so a build
 * function, its invert function and the least counts in the table must change together. Recovered
 * points need not equal the given ones; they are chosen to build the same shape. Callers enter
 * through `find_shape_rule` and must respect the least counts, because the functions index without
 * checking.
 */
#include "core/cim_rule_engine_plugin/geometry/shapes.h"

#include "core/cim_rule_engine_plugin/geometry/freehand_templates.h"
#include "core/cim_rule_engine_plugin/geometry/geometry_converter.h"
#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/topology/operator_simplify.h"

#include <numbers>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

using Geometry::Point_2D;
using Path_ptr = std::shared_ptr<Geometry::Multi_path>;

// Multiply by it to get radians, divide by it to get degrees.
constexpr double degree = std::numbers::pi / 180;

Point_2D midpoint(Point_2D a, Point_2D b) {
    return (a + b) / 2;
}

double length_between(Point_2D a, Point_2D b) {
    return Point_2D::distance(a, b);
}

// Degrees clockwise from +y, from 0 up to 360.
double calculate_azimuth(Point_2D from, Point_2D to) {
    // Passing x before y measures from +y instead of +x: due east gives 90, and due west gives
    // -90, which becomes 270. Two equal points give 0.
    const double azimuth = std::atan2(to.x - from.x, to.y - from.y) / degree;
    return azimuth < 0 ? azimuth + 360 : azimuth;
}

// The reverse of calculate_azimuth: azimuth 90 and length 5 give (5, 0). Azimuths below 0 or above
// 360 work as well, which callers use when they add or subtract a turn.
Point_2D step_towards(double azimuth, double length) {
    return Point_2D{std::sin(azimuth * degree), std::cos(azimuth * degree)} * length;
}

// A step to the left of the direction from one point to another; NaN if they are the same.
Point_2D step_left_of(Point_2D from, Point_2D to, double length) {
    // Turns the direction (dx, dy) into (-dy, dx), so going north steps west. A negative length
    // steps to the right, which build_triple_arrow relies on.
    return Point_2D{from.y - to.y, to.x - from.x} / length_between(from, to) * length;
}

double distance_to_segment(Point_2D point, Point_2D a, Point_2D b) {
    // `along` is the share of the segment at which the foot of the perpendicular lies; equal ends
    // would make it 0 / 0. Clamping measures from the nearer end beyond the segment: from (0, 0)
    // to (10, 0), the point (13, 4) has 1.3, clamped to 1, and lies 5 away.
    const double along = a == b ? 0 : (point - a).dot_product(b - a) / (b - a).sqr_length();
    return ((point - a) - (b - a) * std::clamp(along, 0.0, 1.0)).length();
}

Points reversed_points(Points points) {
    std::ranges::reverse(points);
    return points;
}

// The first point lies at `azimuth` itself and the last at azimuth + (count - 1) * step. A
// positive step runs clockwise.
void append_arc(Points& points, Point_2D centre, double radius, double azimuth, double step,
                int count) {
    for (int i = 0; i < count; ++i)
        points.push_back(centre + step_towards(azimuth + i * step, radius));
}

// Building blocks of the derived geometries.

Path_ptr line_through(const Points& points) {
    const auto line = std::make_shared<Geometry::Polyline>();
    line->add_path(points);
    return line;
}

Path_ptr ring_through(const Points& points) {
    const auto area = std::make_shared<Geometry::Polygon>();
    area->add_path(points);
    return area;
}

// Null without a direction, to which nothing could be parallel or perpendicular.
Path_ptr axis_through(Point_2D from, Point_2D to) {
    return from == to ? nullptr : line_through({from, to});
}

// The apex starts both paths, so the vertices read apex, first, apex, second. The invert functions
// therefore find the second end at index 3.
Path_ptr two_lines_from(Point_2D apex, Point_2D first, Point_2D second) {
    const Path_ptr lines = line_through({apex, first});
    lines->add_path(Points{apex, second});
    return lines;
}

// Null if nothing is left.
Path_ptr simplified_path(const Path_ptr& path) {
    const auto simple =
        Geometry::Operator_simplify::local()->execute(path, nullptr, false, nullptr);
    // Simplifying a line gives a line and simplifying an area gives an area, which the cast
    // depends on.
    return simple->is_empty() ? nullptr : std::static_pointer_cast<Geometry::Multi_path>(simple);
}

// Whether a ring crosses itself so often that simplifying it would stall the program: 2,000 random
// points take ten seconds, and twice as many far more than four times that.
bool is_hopelessly_tangled(const Points& ring) {
    constexpr std::int64_t most_crossings = 10'000;
    constexpr std::int64_t most_comparisons = 100'000'000;
    struct Edge {
        Point_2D west, east;

        // True if the ends of the other edge lie strictly on opposite sides of the line through
        // this one. Both edges must separate each other to cross. Neighbours in the ring share an
        // end, whose orientation is 0, so they do not count.
        bool separates(const Edge& other) const {
            return Point_2D::orientation_robust(west, east, other.west) *
                       Point_2D::orientation_robust(west, east, other.east) <
                   0;
        }
    };
    std::vector<Edge> edges;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        // The modulo adds the closing edge from the last point to the first.
        const Point_2D a = ring[i], b = ring[(i + 1) % ring.size()];
        edges.push_back(a.x < b.x ? Edge{a, b} : Edge{b, a});
    }
    // The order by western end lets the inner loop stop at the first edge that starts east of the
    // current one, as all later ones do too.
    std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.west.x; });

    std::int64_t crossings = 0, comparisons = 0;
    for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
        for (auto other = edge + 1; other != edges.end() && other->west.x <= edge->east.x;
             ++other) {
            crossings += edge->separates(*other) && other->separates(*edge);
            // Comparisons are limited as well, because long edges can overlap in x without
            // crossing. If all of them overlap, the limit is reached at about 14,100 edges, whose
            // pairs number n * (n - 1) / 2.
            if (crossings > most_crossings || ++comparisons > most_comparisons)
                return true;
        }
    }
    return false;
}

// Simplifying may drop or reorder vertices, so this comes last.
Path_ptr measured(Path_ptr path, double width, std::optional<double> second_value = {}) {
    using Semantics = Geometry::Vertex_description::Semantics;
    // Null passes through, so that a builder can wrap axis_through or simplified_path without
    // checking the result first.
    if (path)
        path->set_attribute(Semantics::TEXTURE_1D, 0, 0, width);
    if (path && second_value)
        path->set_attribute(Semantics::TEXTURE_2D, 0, 0, *second_value);
    return path;
}

// A missing attribute and one without a value give the fallback, while a value that is there but
// is not a finite number throws.
double prop_as_double(const Attribute_map& attributes, std::string_view key, double fallback) {
    const auto attribute = attributes.find(key);
    if (attribute == attributes.end() || !Cim_rule_engine::has_value(attribute->second))
        return fallback;
    const std::optional<double> number = attribute->second.number_if_any();
    if (!number || !std::isfinite(*number))
        throw Common::Conversion_failed_exception("This attribute is no number: ", key,
                                                  Common::Library::map_renderer);
    return *number;
}

// In map units; nothing for a length that no shape on Earth can have.
std::optional<double> length_attribute(const Shape_sizes& sizes, std::string_view key) {
    constexpr double longest = 1e9;
    const double metres = prop_as_double(sizes.attributes, key, 200);
    // Zero and negative lengths give nothing too, and the builders turn that into null. Exactly
    // 1e9 metres still passes.
    if (metres <= 0 || metres > longest)
        return std::nullopt;
    return metres * sizes.units_per_metre;
}

// Three pairs of points fix an affine transformation, so the whole curve is stretched and skewed
// until its first, middle and last points lie on the targets. The result has as many points as the
// template, in the same order, which lets the invert functions read the three targets back by
// index.
Points fitted_template(const Freehand_template& curve, Point_2D start, Point_2D middle,
                       Point_2D end) {
    const Point_2D anchors[] = {curve.points.front(), curve.points[curve.middle],
                                curve.points.back()};
    const Point_2D targets[] = {start, middle, end};
    Geometry::Transformation_2D stretch;
    stretch.set_from_two_triangles(anchors, targets);
    Points points;
    for (const Point_2D point : curve.points)
        points.push_back(stretch.transform(point));

    // Without the rounding, so that they come back as they were given.
    points.front() = start;
    points[curve.middle] = middle;
    points.back() = end;
    return points;
}

// The types. `p` are the control points, `v` the vertices of what was built from them.

Geometry_ptr build_point(const Points& p, const Shape_sizes&) {
    return std::make_shared<Geometry::Point>(p[0]);
}
Geometry_ptr build_polyline(const Points& p, const Shape_sizes&) {
    return simplified_path(line_through(p));
}
Points invert_plainly(const Drawn_shape& shape) {
    return shape.vertices;
}

Geometry_ptr build_polygon(const Points& p, const Shape_sizes&) {
    // Tested before simplifying, since that is the step that would take too long.
    return is_hopelessly_tangled(p) ? nullptr : simplified_path(ring_through(p));
}
Points invert_polygon(const Drawn_shape& shape) {
    Points v = shape.vertices;
    // The ring is drawn without repeating its start, but the control points close it: vertices a,
    // b, c come back as a, b, c, a. Two vertices or fewer stay as they are.
    if (v.size() > 2 && v.front() != v.back())
        v.push_back(v.front());
    return v;
}

// The first control point is the tip.
Geometry_ptr build_arrow(const Points& p, const Shape_sizes&) {
    // The line is drawn towards the tip, so control points tip, a, b become vertices b, a, tip.
    return simplified_path(line_through(reversed_points(p)));
}
Points invert_arrow(const Drawn_shape& shape) {
    return reversed_points(shape.vertices);
}

// The last control point lies beside the head, and gives its width.
Geometry_ptr build_arrow_with_offset(const Points& p, const Shape_sizes&) {
    // Reverses all points but the last: tip, tail, offset gives the line tail, tip.
    const Path_ptr line = simplified_path(line_through({p.rbegin() + 1, p.rend()}));
    if (!line)
        return nullptr;
    const std::int64_t tip = line->get_path_size(0) - 1;
    // Measured against the last segment of the simplified line, because simplifying may have
    // changed which vertex comes before the tip.
    return measured(line, distance_to_segment(p.back(), line->get_xy(tip - 1), line->get_xy(tip)));
}
Points invert_arrow_with_offset(const Drawn_shape& shape) {
    if (shape.first_path_size < 2)
        return {};
    const Point_2D tip = shape.vertices[shape.first_path_size - 1];
    Points p = reversed_points(shape.vertices);
    // The side of the original offset point is not kept. A point square to the left of the tip
    // lies exactly `width` from the last segment, so it builds the same arrow.
    p.push_back(tip + step_left_of(shape.vertices[shape.first_path_size - 2], tip, shape.width));
    return p;
}

Geometry_ptr build_open_triangle(const Points& p, const Shape_sizes&) {
    // The first control point is the apex and goes in the middle. Swapping the first two entries
    // is its own reverse, so inverting does the same. The line is not simplified, which keeps the
    // indexes valid.
    return line_through({p[1], p[0], p[2]});
}
Points invert_open_triangle(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[1], v[0], v[2]};
}

Geometry_ptr build_two_line(const Points& p, const Shape_sizes&) {
    return two_lines_from(p[0], p[1], p[2]);
}
Points invert_two_line(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[0], v[1], v[3]};
}

// With four points, the two lines start on either side of a gap.
Geometry_ptr build_two_line_3_or_4(const Points& p, const Shape_sizes& sizes) {
    if (p.size() == 3)
        return build_two_line(p, sizes);
    const Point_2D apex = midpoint(p[1], p[2]);
    const Path_ptr lines = two_lines_from(apex, p[0], p[3]);
    // Points (-10, 5), (-1, 0), (1, 0), (10, 5) give the apex (0, 0), half a gap of 1 and azimuth
    // 90. Inverting steps (1, 0) to both sides of the apex and finds the two inner points again.
    // More than four points note no gap.
    return p.size() > 4
               ? lines
               : measured(lines, length_between(apex, p[2]), calculate_azimuth(apex, p[2]));
}
Points invert_two_line_3_or_4(const Drawn_shape& shape) {
    // Without a gap the lines meet in the apex, and three points describe that fully.
    if (shape.width <= 0)
        return invert_two_line(shape);
    const Points& v = shape.vertices;
    const Point_2D half_gap = step_towards(shape.second_value, shape.width);
    return {v[1], v[0] - half_gap, v[0] + half_gap, v[3]};
}

// An axis and a point beside it. The types differ in where they expect that point.
Geometry_ptr build_axis_with_offset(const Points& p, const Shape_sizes&) {
    // The last point counts as the offset, even if more than three are given. Since the distance
    // is to the segment, a point beyond an end of the axis gives more than its perpendicular
    // distance. A missing direction makes the result null.
    return measured(axis_through(p[0], p[1]), distance_to_segment(p.back(), p[0], p[1]));
}
Points invert_parallel_lines(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[0], v[1], v[1] + step_left_of(v[0], v[1], shape.width)};
}
Points invert_parallel_lines_midline(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    // Subtracting the left step puts the point to the right of the axis end, where
    // invert_parallel_lines puts it to the left and invert_t to the left of the start.
    return {v[0], v[1], v[1] - step_left_of(v[0], v[1], shape.width)};
}
Points invert_t(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[0], v[1], v[0] + step_left_of(v[0], v[1], shape.width)};
}

Geometry_ptr build_hook(const Points& p, const Shape_sizes&) {
    // The axis runs from the second control point to the first, so v[0] is p[1] when inverting,
    // and the offset point is placed beside it.
    return measured(axis_through(p[1], p[0]), distance_to_segment(p.back(), p[1], p[0]));
}
Points invert_hook(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[1], v[0], v[0] + step_left_of(v[1], v[0], shape.width)};
}

// The axis ends in the middle of a bar between the first two points.
Geometry_ptr build_u_or_t(const Points& p, const Shape_sizes&) {
    const Point_2D middle = midpoint(p[0], p[1]);
    // The noted width is half the bar. Its slant is not noted, so inverting gives a bar square to
    // the axis: (-5, 10), (5, 10), (0, 0) give an axis up to (0, 10) and width 5, and the left
    // step (-5, 0) leads back to the first point.
    return measured(axis_through(p[2], middle), length_between(p[0], middle));
}
Points invert_u_or_t(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    const Point_2D half_bar = step_left_of(v[0], v[1], shape.width);
    return {v[1] + half_bar, v[1] - half_bar, v[0]};
}

Geometry_ptr build_arrow_with_tail(const Points& p, const Shape_sizes&) {
    const Point_2D middle = midpoint(p[1], p[2]);
    // The azimuth keeps the slant of the tail, so here the tail points come back in their own
    // direction rather than square to the axis.
    return measured(axis_through(middle, p[0]), length_between(p[1], middle),
                    calculate_azimuth(middle, p[1]));
}
Points invert_arrow_with_tail(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    const Point_2D half_tail = step_towards(shape.second_value, shape.width);
    return {v[1], v[0] + half_tail, v[0] - half_tail};
}

// The axis stands upright on the base between the first two points, towards the third.
Geometry_ptr build_triple_arrow(const Points& p, const Shape_sizes&) {
    const int side = Point_2D::orientation_robust(p[0], p[1], p[2]);
    // Three points in line leave no side to point to, and a base of no length would make
    // step_left_of divide by zero.
    if (side == 0 || length_between(p[0], p[1]) == 0)
        return nullptr;
    const Point_2D middle = midpoint(p[0], p[1]);
    // `side` is the sign that sends the step towards the third point. For (0, 0), (10, 0), (4, 3)
    // the distance is 3, so the axis runs from (5, 0) to (5, 3) with half a base of 5.
    const Point_2D height = step_left_of(p[0], p[1], side * distance_to_segment(p[2], p[0], p[1]));
    return measured(axis_through(middle, middle + height), length_between(p[0], middle));
}
Points invert_triple_arrow(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    // Seen from the tip back to the base, so the two base points can come back swapped. The side
    // then changes sign with them, and the axis is built the same.
    const Point_2D half_base = step_left_of(v[1], v[0], shape.width);
    return {v[0] + half_base, v[0] - half_base, v[1]};
}

Geometry_ptr build_horns(const Points& p, const Shape_sizes&) {
    // Here the two widths are full lengths, one for each end of the axis, so inverting halves
    // them. Their slant is not kept.
    return measured(axis_through(midpoint(p[0], p[1]), midpoint(p[2], p[3])),
                    length_between(p[0], p[1]), length_between(p[2], p[3]));
}
Points invert_horns(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    const Point_2D back = step_left_of(v[0], v[1], shape.width / 2);
    const Point_2D front = step_left_of(v[0], v[1], shape.second_value / 2);
    return {v[0] + back, v[0] - back, v[1] + front, v[1] - front};
}

Geometry_ptr build_parallel_lines_with_ticks(const Points& p, const Shape_sizes&) {
    // The points pair up across the lines: 0 and 2 at the start, 1 and 3 at the end. The axis runs
    // midway, and the width is the distance from it to the first point.
    const Point_2D from = midpoint(p[0], p[2]);
    const Point_2D to = midpoint(p[1], p[3]);
    return measured(axis_through(from, to), distance_to_segment(p[0], from, to));
}
Points invert_parallel_lines_with_ticks(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    const Point_2D side = step_left_of(v[0], v[1], shape.width);
    return {v[0] + side, v[1] + side, v[0] - side, v[1] - side};
}

// From the second point clockwise around the first, with a gap of 40 degrees.
Geometry_ptr build_circle(const Points& p, const Shape_sizes&) {
    Points v;
    // 33 points at steps of 10 degrees end 320 degrees after the start, which leaves the gap.
    append_arc(v, p[0], length_between(p[0], p[1]), calculate_azimuth(p[0], p[1]), 10, 33);
    return line_through(v);
}
Points invert_circle(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    // Vertex 18 lies 18 * 10 = 180 degrees from vertex 0, so the centre is halfway between them.
    return {midpoint(v[0], v[18]), v[0]};
}

Geometry_ptr build_circular(const Points& p, const Shape_sizes& sizes) {
    const auto radius = length_attribute(sizes, Geometry_converter::attr_radius);
    if (!radius)
        return nullptr;
    Points v;
    // 18 steps of 20 degrees fill the circle without repeating the start.
    append_arc(v, p[0], *radius, 0, 20, 18);
    return measured(simplified_path(ring_through(v)), *radius);
}
Points invert_circular(const Drawn_shape& shape) {
    // Nine steps of 20 degrees are half a turn. This holds from any starting vertex and in either
    // direction, so it does not matter if simplifying moves the start of the ring.
    return {midpoint(shape.vertices[0], shape.vertices[9])};
}

Geometry_ptr build_rectangular(const Points& p, const Shape_sizes& sizes) {
    const auto width = length_attribute(sizes, Geometry_converter::attr_width);
    if (!width)
        return nullptr;
    // An azimuth less 90 points to the left of the way from p[0] to p[1]. The ring then runs left
    // of the start, left of the end, right of the end, right of the start, so vertices 0 and 3
    // enclose the first point, and 1 and 2 the second.
    const Point_2D side = step_towards(calculate_azimuth(p[0], p[1]) - 90, *width / 2);
    return measured(ring_through({p[0] + side, p[1] + side, p[1] - side, p[0] - side}), *width);
}
Points invert_rectangular(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {midpoint(v[0], v[3]), midpoint(v[1], v[2])};
}

Geometry_ptr build_rectangular_1_pt(const Points& p, const Shape_sizes& sizes) {
    const auto width = length_attribute(sizes, Geometry_converter::attr_width);
    const auto length = length_attribute(sizes, Geometry_converter::attr_length);
    if (!width || !length)
        return nullptr;
    // Whole turns are dropped, so 390 degrees become 30. The orientation grows counter-clockwise
    // but azimuths clockwise, hence the minus signs below: 0 puts the length along +x, and 30 puts
    // it at azimuth 60.
    const double turn =
        std::fmod(prop_as_double(sizes.attributes, Geometry_converter::attr_orientation, 0), 360);
    const Point_2D along = step_towards(90 - turn, *length / 2);
    const Point_2D side = step_towards(-turn, *width / 2);
    const Point_2D c = p[0];
    // The corners have the order of build_rectangular, so invert_rectangular finds the middles of
    // the two ends, and the centre lies between those.
    return ring_through({c - along + side, c + along + side, c + along - side, c - along - side});
}
Points invert_rectangular_1_pt(const Drawn_shape& shape) {
    const Points ends = invert_rectangular(shape);
    return {midpoint(ends[0], ends[1])};
}

// Two legs, joined by half a circle that runs clockwise from the third point to the second.
Geometry_ptr build_freehand_u(const Points& p, const Shape_sizes&) {
    const Point_2D centre = midpoint(p[1], p[2]);
    Points v{p[3], p[2]};
    // The arc adds the 17 points from 10 to 170 degrees past the third point. The ends at 0 and
    // 180 degrees are p[2] and p[1] themselves, added exactly as given.
    append_arc(v, centre, length_between(centre, p[2]), calculate_azimuth(centre, p[2]) + 10, 10,
               17);
    v.push_back(p[1]);
    v.push_back(p[0]);
    return simplified_path(line_through(v));
}
Points invert_freehand_u(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    // Counted from both ends, so the number of arc points in between does not matter.
    return {v.back(), v[v.size() - 2], v[1], v[0]};
}

// The first two points are the ends. Three points give the bracket; more are drawn as they are.
Geometry_ptr build_freehand_line(const Points& p, const Shape_sizes&) {
    if (p.size() == 3)
        return line_through(fitted_template(c_freehand_line, p[0], p[2], p[1]));
    Points v = p;
    // Moves the second point to the end, where the line stops: p0, p1, p2, p3 become p0, p2, p3,
    // p1. Inverting rotates the last vertex back to second place.
    std::rotate(v.begin() + 1, v.begin() + 2, v.end());
    return line_through(v);
}
// Fits the template to the first, middle and last vertices and compares the rest, so a drawn line
// that happens to have as many vertices is not taken for a bracket. The slack of a thousandth of
// the two legs scales with the shape and absorbs rounding.
bool is_bracket(const Points& v) {
    if (v.size() != c_freehand_line.points.size())
        return false;
    const Point_2D middle = v[c_freehand_line.middle];
    const double slack = 1e-3 * (length_between(v[0], middle) + length_between(middle, v.back()));
    return std::ranges::equal(
        v, fitted_template(c_freehand_line, v[0], middle, v.back()),
        [&](Point_2D a, Point_2D b) { return length_between(a, b) <= slack; });
}
Points invert_freehand_line(const Drawn_shape& shape) {
    Points v = shape.vertices;
    if (is_bracket(v))
        return {v[0], v.back(), v[c_freehand_line.middle]};
    std::rotate(v.begin() + 1, v.end() - 1, v.end());
    return v;
}

Geometry_ptr build_freehand_arrow(const Points& p, const Shape_sizes&) {
    return line_through(fitted_template(c_freehand_arrow, p[0], p[2], p[1]));
}
Points invert_freehand_arrow(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v[0], v.back(), v[c_freehand_arrow.middle]};
}

Geometry_ptr build_freehand_reverse_arrow(const Points& p, const Shape_sizes&) {
    // The same template as the arrow with its ends exchanged: it starts at the second control
    // point and ends at the first.
    return line_through(fitted_template(c_freehand_arrow, p[1], p[2], p[0]));
}
Points invert_freehand_reverse_arrow(const Drawn_shape& shape) {
    const Points& v = shape.vertices;
    return {v.back(), v[0], v[c_freehand_arrow.middle]};
}

// Type, least control points, build function, least vertices, invert function. The least vertices
// cover the highest fixed index that inverting reads without a check of its own: a circle reads
// v[18] and needs 19, a circular area reads v[9] and needs 10, and two lines read v[3] and need 4.
constexpr Shape_rule shape_rules[] = {
    {c_gct_point, 1, build_point, 1, invert_plainly},
    {c_gct_polyline, 2, build_polyline, 1, invert_plainly},
    {c_gct_polygon, 3, build_polygon, 1, invert_polygon},
    {c_gct_arrow, 2, build_arrow, 1, invert_arrow},
    {c_gct_arrow_with_offset, 3, build_arrow_with_offset, 2, invert_arrow_with_offset},
    {c_gct_arrow_with_tail, 3, build_arrow_with_tail, 2, invert_arrow_with_tail},
    {c_gct_circle, 2, build_circle, 19, invert_circle},
    {c_gct_circular, 1, build_circular, 10, invert_circular},
    {c_gct_freehand_arrow, 3, build_freehand_arrow, 26, invert_freehand_arrow},
    {c_gct_freehand_line, 3, build_freehand_line, 4, invert_freehand_line},
    {c_gct_freehand_reverse_arrow, 3, build_freehand_reverse_arrow, 26,
     invert_freehand_reverse_arrow},
    {c_gct_freehand_u, 4, build_freehand_u, 2, invert_freehand_u},
    {c_gct_hook, 3, build_hook, 2, invert_hook},
    {c_gct_horns, 4, build_horns, 2, invert_horns},
    {c_gct_open_triangle, 3, build_open_triangle, 3, invert_open_triangle},
    {c_gct_parallel_lines, 3, build_axis_with_offset, 2, invert_parallel_lines},
    {c_gct_parallel_lines_mid_line, 3, build_axis_with_offset, 2, invert_parallel_lines_midline},
    {c_gct_parallel_lines_with_ticks, 4, build_parallel_lines_with_ticks, 2,
     invert_parallel_lines_with_ticks},
    {c_gct_rectangular, 2, build_rectangular, 4, invert_rectangular},
    {c_gct_rectangular_1_pt, 1, build_rectangular_1_pt, 4, invert_rectangular_1_pt},
    {c_gct_t, 3, build_axis_with_offset, 2, invert_t},
    {c_gct_triple_arrow, 3, build_triple_arrow, 2, invert_triple_arrow},
    {c_gct_two_line, 3, build_two_line, 4, invert_two_line},
    {c_gct_two_line_3_or_4_pt, 3, build_two_line_3_or_4, 4, invert_two_line_3_or_4},
    {c_gct_u_or_t_shape, 3, build_u_or_t, 2, invert_u_or_t},
};

} // namespace

// The type must match exactly; an unknown one gives null. The result points into the constant
// table, so it stays valid and is not the caller's to free.
const Shape_rule* find_shape_rule(std::string_view type) {
    const auto rule = std::ranges::find(shape_rules, type, &Shape_rule::type);
    return rule == std::end(shape_rules) ? nullptr : rule;
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin

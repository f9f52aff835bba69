/*
 * Splits lines and curves by length, deviation and angle. The cursor's `map_` turns its input into
 * a multipath and picks one of two routes: bare coordinates for straight lines without further
 * attributes, whole segments for the rest. Both routes count the new vertices first, check the
 * count against the budget, reserve, and only then write. Lines and arcs are cut into equal steps
 * of the parameter, while Béziers are split until each piece meets the limits. Cutting starts from
 * the lower end of a segment, whichever way it runs.
 */
#include "core/geometry/operators/operator_densify.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"

#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

using Bezier_points = std::array<Point_2D, 4>;

// Whether the control points, and with them the curve, keep within `deviation` of the chord.
bool check_bezier_max_deviation(const Bezier_points& p, double deviation) {
    // A closed piece has no chord direction, so the distance from its common end is measured
    // instead. A Bézier stays within the hull of its control points, so bounding these bounds the
    // curve.
    if (p[0] == p[3])
        return std::max(Point_2D::distance(p[0], p[1]), Point_2D::distance(p[0], p[2])) <=
               deviation;
    const Point_2D chord = (p[3] - p[0]).get_unit_vector();
    return std::max(std::abs(chord.cross_product(p[1] - p[0])),
                    std::abs(chord.cross_product(p[2] - p[0]))) <= deviation;
}

// Whether the legs of the control polygon run along the chord, give or take the distance `slack`.
bool check_bezier_max_angle(const Bezier_points& p, double cos_angle, double slack) {
    // Without a chord there is nothing to compare directions with; false asks for a split.
    if (p[0] == p[3])
        return false;
    const Point_2D chord = (p[3] - p[0]).get_unit_vector();
    // The dot product is the leg's length times the cosine of its angle to the chord. A leg of
    // length 0 passes, and so does one of up to half of `slack` in whatever direction, since
    // rounding alone can turn it.
    return std::ranges::all_of(
        std::array{p[1] - p[0], p[2] - p[0], p[2] - p[1]},
        [&](Point_2D leg) { return leg.dot_product(chord) + slack >= leg.length() * cos_angle; });
}

// Segments are evaluated from their lower end, so that both directions get the same vertices. Of
// the two directions of a closed curve, one is picked by its shape.
bool runs_downwards(const Segment& segment) {
    const Point_2D start = segment.get_start_xy();
    if (start != segment.get_end_xy())
        return segment.get_end_xy().compare(start) < 0;
    if (const auto* bezier = dynamic_cast<const Cubic_bezier*>(&segment))
        return Point_2D::compare_vectors(bezier->get_control_point_1() - start,
                                         bezier->get_control_point_2() - start) < 0;
    // The sign of the sweep tells the two directions of a closed arc apart. A line with equal ends
    // gets false.
    const auto* arc = dynamic_cast<const Elliptic_arc*>(&segment);
    return arc && arc->get_sweep_angle() < 0;
}

// Holds the limits for all geometries of one input. The working members are reused, so results
// must be copied to the target before the next segment overwrites them.
class Operator_densify_local_cursor final : public Mapping_cursor {
public:
    Operator_densify_local_cursor(std::shared_ptr<Geometry_cursor> input, double max_length,
                                  double max_deviation, double max_angle, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), max_length_(max_length), max_deviation_(max_deviation),
          max_angle_(std::min(max_angle, std::numbers::pi / 2)), tracker_(tracker) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& input) override {
        geometry_progress(tracker_);
        if (input->is_empty() || input->get_dimension() == 0)
            return input;
        const std::shared_ptr<Geometry> geometry = Internal_utils::convert_geometry(input);
        const auto* source = dynamic_cast<const Multi_path*>(geometry.get());
        if (!source)
            throw_internal_error_exception();
        // Deviation and angle cannot be exceeded by straight lines, so without a length limit
        // there is no work. The negated comparison also treats NaN as no limit.
        if (!source->has_non_linear_segments() && !(max_length_ > 0))
            return geometry;

        std::shared_ptr<Geometry> result = source->create_instance();
        Multi_path_impl& target = *static_cast<Multi_path&>(*result).get_impl_();
        target.set_fill_rule(source->get_impl_()->get_fill_rule());
        // The linear route carries coordinates only; with more attributes than the position, each
        // new vertex must be queried as a whole point.
        if (source->has_non_linear_segments() ||
            source->get_description()->get_attribute_count() > 1)
            densify_multi_path(*source, target);
        else
            densify_multi_path_linear(*source, target);
        return result;
    }

    static void check_vertex_budget(double added) {
        // Written so that NaN fails too. The counts are cast to integers after this check, and
        // such a cast is undefined for NaN or for values out of range.
        if (!(added <= Operator_densify::max_vertex_count))
            throw_invalid_argument_exception("Densification would make too many vertices.");
    }

    // Counts are doubles until they have passed the check above.
    double pieces_of_line(double length) const {
        // A length of 10 with a limit of 3 gives ceil(3.33) = 4 pieces of 2.5; a length of exactly
        // 3 stays whole.
        return max_length_ > 0 && length > max_length_ ? std::ceil(length / max_length_) : 1;
    }

    // An ellipse is a circle of its major axis, flattened: a piece is no longer than that circle's
    // and strays no further from its chord. It turns faster, by the inverse of the axis ratio at
    // most.
    double pieces_of_arc(const Elliptic_arc& arc) const {
        // Flat and zero-length arcs are counted as lines, before the radius and the axis ratio are
        // used as divisors.
        if (arc.is_degenerate_to_line() || arc.calculate_upper_length_2D() == 0)
            return pieces_of_line(arc.calculate_upper_length_2D());
        const double radius = arc.get_semi_major_axis();
        const double sweep = std::abs(arc.get_sweep_angle());
        double pieces = 1;
        if (max_length_ > 0)
            pieces = std::max(pieces, sweep * radius / max_length_);
        if (max_deviation_ > 0) {
            // The middle of an arc strays r * (1 - cos(angle / 2)) from its chord, solved here for
            // the angle. Radius 10 and deviation 1 give a cosine of 0.9 and an angle of 0.902, so
            // a full circle needs 6.97, rounded up to 7 pieces. The floor of 0 covers deviations
            // above the radius. The clamp keeps this limit between 4 and about 10,000 pieces for a
            // full turn.
            const double cos_half_angle = std::max(1 - max_deviation_ / radius, 0.0);
            const double angle = std::clamp(2 * std::acos(cos_half_angle),
                                            2 * std::numbers::pi / 10000, std::numbers::pi / 2);
            pieces = std::max(pieces, sweep / angle);
        }
        // With an axis ratio of 0.5 and a limit of 0.5, a quarter turn gives 1.571 / 0.25 = 6.28,
        // so 7 pieces.
        if (max_angle_ > 0)
            pieces = std::max(pieces, sweep / (max_angle_ * arc.get_axis_ratio()));
        return std::ceil(pieces);
    }

    // For a Bézier only an estimate, from its length.
    double pieces_of(const Segment& segment) const {
        return segment.get_geometry_type() == Geometry::GEOMETRY_ELLIPTIC_ARC
                   ? pieces_of_arc(static_cast<const Elliptic_arc&>(segment))
                   : pieces_of_line(segment.calculate_upper_length_2D());
    }

    void densify_multi_path_linear(const Multi_path& source, Multi_path_impl& target) {
        // Shared by the counting and the writing pass, so that both see the same lines with the
        // same number of pieces.
        const auto for_each_line = [&](std::int64_t path, auto visit) {
            const std::span<const Point_2D> points = source.get_path_points(path);
            for (std::size_t i = 0, count = source.get_segment_count(path); i < count; ++i) {
                // The last segment of a closed path leads back to its first point: with four
                // points, segment 3 runs from point 3 to point 0.
                const Point_2D to = points[i + 1 == points.size() ? 0 : i + 1];
                visit(points[i], to, pieces_of_line(Point_2D::distance(points[i], to)));
            }
        };
        double added = 0;
        for (std::int64_t path = 0; path < source.get_path_count(); ++path)
            for_each_line(path, [&](Point_2D, Point_2D, double pieces) { added += pieces - 1; });
        check_vertex_budget(added);
        target.reserve(source.get_point_count() + static_cast<std::int64_t>(added));

        std::vector<Point_2D> points;
        for (std::int64_t path = 0; path < source.get_path_count(); ++path) {
            // Empty paths are dropped; `back()` below needs at least one point.
            if (source.get_path_size(path) == 0)
                continue;
            points.clear();
            for_each_line(path, [&](Point_2D from, Point_2D to, double pieces) {
                points.push_back(from);
                const bool downwards = to.compare(from) < 0;
                // Interpolating from the lower end in both directions repeats the same arithmetic,
                // so shared edges match to the last bit. Of 4 pieces, the first vertex of a
                // downward line is at 3 / 4 from `to`, just where the upward line has its third.
                for (double k = 1; k < pieces; ++k) {
                    geometry_progress(tracker_);
                    points.push_back(downwards ? Line::interpolate(to, from, (pieces - k) / pieces)
                                               : Line::interpolate(from, to, k / pieces));
                }
            });
            // Each line adds its start and inner vertices but not its end, so an open path still
            // lacks its last point. A closed path returns to its first one instead.
            if (!source.is_closed_path(path))
                points.push_back(source.get_path_points(path).back());
            target.add_path(points.data(), std::ssize(points), true);
            if (source.is_closed_path(path))
                target.close_path_with_line();
        }
    }

    void densify_multi_path(const Multi_path& source, Multi_path_impl& target) {
        double added = 0;
        for (auto it = source.query_segment_iterator(); it.next_path();)
            while (it.has_next_segment())
                added += pieces_of(it.next_segment()) - 1;
        check_vertex_budget(added);
        target.reserve(source.get_point_count() + static_cast<std::int64_t>(added));

        // Counts the vertices really added to this geometry. The count above rests on estimates
        // for Béziers, so `find_bezier_parameters` checks the budget again with this one.
        added_ = 0;
        for (auto it = source.query_segment_iterator(); it.next_path();) {
            if (source.get_path_size(it.get_path_index()) == 0)
                continue;
            // Starts the path with its first vertex alone; the segments append the others.
            target.insert_points(-1, 0, *source.get_impl_(), it.get_path_index(), 0, 1, true);
            while (it.has_next_segment()) {
                const Segment& segment = it.next_segment();
                add_inner_vertices(segment, target);
                // The closing segment ends at the first vertex, which is there already and would
                // be doubled.
                if (!it.is_closing_segment()) {
                    segment.query_end(point_);
                    target.line_to(point_);
                }
            }
        }
    }

    void add_inner_vertices(const Segment& segment, Multi_path_impl& target) {
        const bool is_bezier = segment.get_geometry_type() == Geometry::GEOMETRY_CUBIC_BEZIER;
        const double pieces = pieces_of(segment);
        // A Bézier goes on even with one estimated piece, because its length says nothing about
        // its bends.
        if (!is_bezier && pieces <= 1)
            return;
        const bool downwards = runs_downwards(segment);
        // Points to the segment itself or to a reversed copy in `reversed_`, so the cutting below
        // always runs from the lower end.
        const Segment* upwards = &segment;
        if (downwards) {
            Segment* copy = reversed_.create(segment.get_geometry_type());
            segment.copy_to(*copy);
            copy->reverse();
            upwards = copy;
        }

        parameters_.clear();
        if (is_bezier)
            find_bezier_parameters(static_cast<const Cubic_bezier&>(*upwards));
        else
            for (double k = 1; k < pieces; ++k)
                parameters_.push_back(k / pieces);
        added_ += std::ssize(parameters_);
        // The parameters belong to the reversed copy and start at the segment's end, so they are
        // turned round to add the vertices in the segment's own direction.
        if (downwards)
            std::ranges::reverse(parameters_);
        for (const double t : parameters_) {
            geometry_progress(tracker_);
            upwards->query_coord(t, point_);
            target.line_to(point_);
        }
    }

    // Halves pieces until each will do, but splits at the curve's sharpest bend where it can.
    void find_bezier_parameters(const Cubic_bezier& curve) {
        Envelope_2D bounds;
        curve.query_loose_envelope(bounds);
        const double noise = bounds.calculate_tolerance_from_envelope() / 25;
        // Looked up at the first split only, then kept for the whole curve. The value -1 stands
        // for none: it is at least 1 away from every middle, so the test below never picks it.
        std::optional<double> sharpest;
        Cubic_bezier piece;
        double from = 0;
        // `ends_` is a stack of the ends still to be reached, the nearest on top, and the current
        // piece runs from `from` to that top. If 0..1 is split once, the stack holds 1 and 0.5;
        // accepting 0..0.5 records 0.5, and accepting 0.5..1 empties the stack.
        for (ends_.assign(1, 1.0); !ends_.empty();) {
            geometry_progress(tracker_);
            const double to = ends_.back();
            const double middle = (from + to) / 2;
            // Cut from the whole curve each time, not from an earlier piece, so that rounding
            // errors do not add up.
            curve.cut_bezier_ignore_attributes(from, to, piece);
            // The comparisons with the middle stop the loop once the interval is too narrow for a
            // double between its ends.
            if (from < middle && middle < to && bezier_needs_split_(piece, noise)) {
                if (!sharpest && !curve.find_min_deriv_(sharpest.emplace()))
                    sharpest = -1;
                // A bend at 0.3 of 0..1 is 0.2 from the middle and is used; one at 0.95 is 0.45
                // away, so the piece is halved. Each part thus keeps more than a tenth of the
                // width and the pieces shrink steadily. Once used, the bend is an end of its
                // pieces and too far from their middles to be picked again.
                ends_.push_back(std::abs(*sharpest - middle) < 0.4 * (to - from) ? *sharpest
                                                                                 : middle);
                continue;
            }
            ends_.pop_back();
            from = to;
            // The last end, at 1, is the segment's own and is left to the caller.
            if (!ends_.empty())
                parameters_.push_back(to);
            check_vertex_budget(static_cast<double>(added_ + std::ssize(parameters_)));
        }
    }

    // No splitting gets below `noise`, the rounding error of the coordinates.
    bool bezier_needs_split_(const Cubic_bezier& piece, double noise) const {
        const double length = piece.calculate_upper_length_2D();
        // Stops for tiny pieces and for a NaN length, whatever the limits ask for.
        if (!(length > noise))
            return false;
        const Bezier_points points = piece.get_points();
        return (max_length_ > 0 && length > max_length_) ||
               (max_deviation_ > 0 &&
                !check_bezier_max_deviation(points, std::max(max_deviation_, noise))) ||
               (max_angle_ > 0 && !check_bezier_max_angle(points, std::cos(max_angle_), noise));
    }

    const double max_length_;
    const double max_deviation_;
    const double max_angle_;
    Progress_tracker tracker_;

    // Working space, kept from one segment to the next.
    std::int64_t added_ = 0;
    // Where the current segment is cut, without its ends; rising until turned round for a downward
    // segment.
    std::vector<double> parameters_;
    std::vector<double> ends_;
    Segment_buffer reversed_;
    Point point_;
};

void check_densify_length(double max_length) {
    if (max_length <= 0)
        throw_invalid_argument_exception();
}

} // namespace

// Does not check the length, so here one of 0 or less just switches that limit off.
std::shared_ptr<Geometry> Operator_densify::execute(const std::shared_ptr<Geometry>& geometry,
                                                    double max_length, double max_deviation,
                                                    double max_angle,
                                                    Progress_tracker* tracker) const {
    Simple_geometry_cursor input(geometry);
    // The temporary cursor reads the borrowed `input` within this one expression, while both are
    // alive.
    return Operator_densify_local_cursor(borrow_cursor(input), max_length, max_deviation, max_angle,
                                         tracker)
        .next();
}

std::shared_ptr<Geometry_cursor>
Operator_densify_local::execute(std::shared_ptr<Geometry_cursor> input, double max_length,
                                double max_deviation, double max_angle,
                                Progress_tracker* tracker) const {
    check_densify_length(max_length);
    return std::make_shared<Operator_densify_local_cursor>(std::move(input), max_length,
                                                           max_deviation, max_angle, tracker);
}

std::shared_ptr<Geometry>
Operator_densify_by_length::execute(const std::shared_ptr<Geometry>& geometry, double max_length,
                                    Progress_tracker* tracker) const {
    // Checked here because the single form called next accepts such lengths. The two -1 switch off
    // deviation and angle.
    check_densify_length(max_length);
    return Operator_densify::from_engine(*get_engine())
        ->execute(geometry, max_length, -1, -1, tracker);
}

std::shared_ptr<Geometry_cursor>
Operator_densify_by_length_local::execute(std::shared_ptr<Geometry_cursor> input, double max_length,
                                          Progress_tracker* tracker) const {
    // Needs no check of its own, as the cursor form of `Operator_densify_local` makes it.
    return Operator_densify::from_engine(*get_engine())
        ->execute(std::move(input), max_length, -1, -1, tracker);
}

} // namespace Vorl_runtimecore::Geometry

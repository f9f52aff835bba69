/*
 * Splits straight segments where they meet and draws the meeting positions together. Pushed inputs
 * are kept as pointers, with a weight and rank for both ends and the interior. Either `intersect`
 * finds parameters along the lines, has the clusterer merge the positions found there, and passes
 * the result to `cut_`, which fills the pieces. Inputs and pieces stay after a call, so `clear`
 * must come before the next inputs are pushed.
 */
#include "core/geometry/topology/segment_intersector.h"

#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/topology/clusterer.h"

namespace Vorl_runtimecore::Geometry {

int Segment_intersector::push_segment(const Segment& segment) {
    inputs_.add({&segment, {}, {}, {}});
    return static_cast<int>(inputs_.size()) - 1;
}

void Segment_intersector::set_rank_and_weight(int input, double start_weight, int start_rank,
                                              double end_weight, int end_rank, int interior_rank) {
    if (input < 0 || input >= inputs_.size())
        throw_out_of_range_exception();
    inputs_[input] = {inputs_[input].segment,
                      {start_weight, start_rank},
                      {end_weight, end_rank},
                      {1, interior_rank}};
}

void Segment_intersector::clear() {
    inputs_.clear();
    piece_counts_[0] = piece_counts_[1] = 0;
}

const Line& Segment_intersector::line_(int input) const {
    if (inputs_[input].segment->is_curve())
        throw_internal_error_exception();
    return static_cast<const Line&>(*inputs_[input].segment);
}

// Splits the input at `count` ascending parameters into at most `count` + 1 pieces; `pieces_` has
// room for three. With the parameters 0 and 0.4, the span from 0 to 0 is skipped, and 0 to 0.4 and
// 0.4 to 1 remain.
void Segment_intersector::cut_(int input, const double* parameters, const Point_2D* points,
                               int count) {
    Segment_buffer buffer;
    piece_counts_[input] = 0;
    for (int k = 0; k <= count; ++k) {
        const double from = k > 0 ? parameters[k - 1] : 0, to = k < count ? parameters[k] : 1;
        if (from == to)
            continue;
        line_(input).cut(from, to, buffer);
        Line& piece = pieces_[input][piece_counts_[input]++];
        piece = static_cast<const Line&>(*buffer.get());
        // Both neighbours get the merged point itself, so that they join exactly; the ends that
        // come from the cut are those of the unmoved line.
        if (k > 0)
            piece.set_start_xy(points[k - 1]);
        if (k < count)
            piece.set_end_xy(points[k]);
    }
}

bool Segment_intersector::intersect(double tolerance, bool skip_test) {
    if (inputs_.size() != 2)
        throw_internal_error_exception();
    const Line &a = line_(0), &b = line_(1);
    if (!skip_test && (Line::is_intersecting_line_line_(a, b, tolerance, true) & 5) == 0)
        return false;
    double on_a[2], on_b[2];
    const int count = Line::intersect_line_line_(a, b, nullptr, on_a, on_b, tolerance);
    if (count == 0)
        throw_internal_error_exception();

    Point_2D points[2] = {};
    bool moved_far = false;
    for (int i = 0; i < count; ++i) {
        const Standing of_a = inputs_[0].at(on_a[i]), of_b = inputs_[1].at(on_b[i]);
        const Point_2D p = a.get_coord_2D(on_a[i]), q = b.get_coord_2D(on_b[i]);
        Standing merged;
        Clusterer::merge_vertices_2D(p, q, of_a.weight, of_a.rank, of_b.weight, of_b.rank,
                                     points[i], merged.weight, merged.rank);
        // The squares of both shifts are summed: with a tolerance of 1, two shifts of 0.008 give
        // 0.000128, over the limit of 0.0001, though neither alone reaches 0.01.
        moved_far |= Point_2D::sqr_distance(points[i], p) + Point_2D::sqr_distance(points[i], q) >
                     (0.01 * tolerance) * (0.01 * tolerance);
    }
    cut_(0, on_a, points, count);
    // The second line may run against the first, as with the parameters 0.8 and 0.2. The points
    // are swapped too, to stay with their parameters, and only after the first line, which needs
    // them in its own order, has been cut.
    if (count == 2 && on_b[0] > on_b[1]) {
        std::swap(on_b[0], on_b[1]);
        std::swap(points[0], points[1]);
    }
    cut_(1, on_b, points, count);
    return moved_far;
}

void Segment_intersector::intersect(double tolerance, const Point& point, int point_rank,
                                    double point_weight, bool skip_test) {
    // Set before the test, so that a point off the line comes back unmoved.
    point_ = point;
    if (inputs_.size() != 1)
        throw_internal_error_exception();
    if (!skip_test && !inputs_[0].segment->is_intersecting_point_(point.get_xy(), tolerance, true))
        return;
    const double t = line_(0).get_closest_coordinate(point.get_xy(), false);
    const Standing of_line = inputs_[0].at(t);
    Point_2D position;
    Standing merged;
    Clusterer::merge_vertices_2D(point.get_xy(), line_(0).get_coord_2D(t), point_weight, point_rank,
                                 of_line.weight, of_line.rank, position, merged.weight,
                                 merged.rank);
    // At t = 0 or 1 the empty span drops out, which leaves one piece with that end at the merged
    // position.
    cut_(0, &t, &position, 1);
    point_.set_xy(position);
}

} // namespace Vorl_runtimecore::Geometry

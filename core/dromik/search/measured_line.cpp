/*
 * Builds one measured path from the pieces of a route. Straight pieces gather in vectors, and
 * flush_ appends them to the polyline in one go. Whatever touches the polyline itself flushes
 * first, or the vertices would get out of order. last_measure_ holds the measure at the end so far
 * and decides whether a piece's first point repeats the last one and is left out.
 */
#include "core/dromik/search/measured_line.h"

#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;
using Geometry::Semantics;

// A smaller rise of the measure between two pieces counts as rounding and not as a jump.
constexpr double least_measure_step = 2.2737367544323206e-13;

template <class T>
void make_room(std::vector<T>& values, std::size_t count) {
    // Doubling keeps many small pieces from causing a reallocation each: with capacity 100, size
    // 90 and 30 to come, it grows to 200 and not to 120.
    if (values.capacity() - values.size() < count)
        values.reserve(std::max(2 * values.capacity(), values.size() + count));
}

} // namespace

void Measured_line::add(std::span<const Point_2D> points, std::span<const double> heights,
                        double from_measure, double to_measure) {
    const auto get_height = [&](std::size_t i) { return heights.empty() ? nullptr : &heights[i]; };
    // The vertices gathered together must either all have heights or all lack them, so a change
    // writes out what is there.
    if (heights.empty() != heights_.empty())
        flush_();
    make_room(points_, points.size() + 1);
    make_room(measures_, points.size() + 1);
    if (!heights.empty())
        make_room(heights_, points.size() + 1);
    if (is_empty() || from_measure - last_measure_ > least_measure_step)
        add_vertex_(points[0], get_height(0), from_measure);

    const std::size_t last = points.size() - 1;
    double length = 0;
    // Two points have no vertex between them to interpolate, so their length is not needed.
    for (std::size_t i = 1; i <= last && last > 1; ++i)
        length += Point_2D::distance(points[i - 1], points[i]);
    double distance = 0;
    // With vertices at distances 0, 30 and 100 and measures from 5 to 15, the middle one gets 8.
    // Without any length to go by, it gets no number. The last point takes to_measure itself, free
    // of rounding.
    for (std::size_t i = 1; i < last; ++i) {
        distance += Point_2D::distance(points[i - 1], points[i]);
        add_vertex_(points[i], get_height(i),
                    length == 0
                        ? Geometry::quiet_nan
                        : Geometry::Line::interpolate(from_measure, to_measure, distance / length));
    }
    add_vertex_(points[last], get_height(last), to_measure);
}

void Measured_line::add(const Geometry::Polyline& piece) {
    flush_();
    Geometry::Point point;
    for (std::int64_t path = 0; path < piece.get_path_count(); ++path) {
        piece.get_point_by_val(piece.get_path_start(path), point);
        // The start of a later path is joined by a straight line, so that the result stays one
        // path. For the first path this is done only where the measure jumps.
        if (!is_empty() && (path > 0 || point.get_m() - last_measure_ > least_measure_step))
            line_->line_to(point);
        line_->add_segments_from_path(piece, path, 0, piece.get_segment_count(path), is_empty());
    }
    if (!is_empty())
        last_measure_ = line_->get_attribute_as_dbl(Semantics::M, line_->get_point_count() - 1, 0);
}

void Measured_line::add_measure(double rest) {
    flush_();
    Geometry::Point end;
    line_->get_point_by_val(line_->get_point_count() - 1, end);
    end.set_m(last_measure_ = end.get_m() + rest);
    line_->line_to(end);
}

std::shared_ptr<Geometry::Polyline> Measured_line::get_line() {
    flush_();
    return line_;
}

void Measured_line::add_vertex_(Point_2D point, const double* height, double measure) {
    points_.push_back(point);
    if (height)
        heights_.push_back(*height);
    measures_.push_back(last_measure_ = measure);
}

void Measured_line::write_(Semantics semantics, std::int64_t first,
                           const std::vector<double>& values) {
    // Without heights the polyline must not gain a Z attribute.
    if (values.empty())
        return;
    line_->add_attribute(semantics);
    const auto stream = std::static_pointer_cast<Geometry::Attribute_stream_of_dbl>(
        line_->get_attribute_stream_ref(semantics));
    std::ranges::copy(values, stream->data() + first);
}

void Measured_line::flush_() {
    if (points_.empty())
        return;
    // Taken before the points go in, as the measures and heights are then written over the slots
    // of the new vertices, from this index on. The polyline has to be told afterwards, because
    // write_ goes straight to the streams.
    const std::int64_t first = line_->get_point_count();
    if (first == 0)
        line_->add_path(points_);
    else
        line_->insert_points(line_->get_path_count() - 1, -1, points_.data(), 0,
                             std::ssize(points_), true);
    write_(Semantics::M, first, measures_);
    write_(Semantics::Z, first, heights_);
    line_->notify_modified();
    points_.clear();
    heights_.clear();
    measures_.clear();
}

} // namespace Vorl_runtimecore::Dromik

/*
 * Shapes become horizontal pixel runs by a sweep over rows. A fill by outline clears edges_, adds
 * its edges in pixel coordinates and steps through the rows with the edges active in each; a box
 * that needs no transformation writes its rows directly. Spans gather in spans_ across fills and
 * go to the callback in batches. The surface must be set before filling, since until then width
 * and height are zero and there is no callback, and a last flush hands over the incomplete batch.
 */
#include "core/geometry/relations/scanline_rasterizer.h"

#include "core/geometry/model/multi_path_impl.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Rounds half up, into 0 to `limit`.
int nearest_pixel(double value, int limit) {
    const double shifted = value + 0.5;
    // The limit applies before the cast, as 1e12 would not fit an int; NaN fails the comparison
    // and gives 0. Truncation takes 4.5 to 5 and 4.4 to 4.
    return shifted > 0 ? static_cast<int>(std::min<double>(shifted, limit)) : 0;
}

} // namespace

void Scanline_rasterizer::set_rendering_surface(int width, int height,
                                                std::shared_ptr<Scan_callback> callback) {
    width_ = width;
    height_ = height;
    callback_ = std::move(callback);
}

void Scanline_rasterizer::fill_multi_path(const Multi_path_impl& geometry, bool winding) {
    if (geometry.has_non_linear_segments())
        throw_internal_error_exception();
    edges_.clear();
    for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
        const std::span<const Point_2D> points = geometry.get_path_points(path);
        for (std::size_t i = 1; i < points.size(); ++i)
            add_edge_(points[i - 1], points[i]);
        if (!points.empty() && geometry.is_closed_path(path))
            add_edge_(points.back(), points.front());
    }
    scan_(winding);
}

void Scanline_rasterizer::fill_convex_polygon(std::span<const Point_2D> points) {
    if (points.size() < 3)
        return;
    edges_.clear();
    // Starting from the last point adds the closing edge first.
    Point_2D previous = points.back();
    for (const Point_2D point : points)
        add_edge_(std::exchange(previous, point), point);
    scan_(false);
}

void Scanline_rasterizer::fill_envelope(const Envelope_2D& box) {
    if (box.is_empty())
        return;
    if (!is_identity_) {
        Point_2D corners[4];
        box.query_corners(corners);
        return fill_convex_polygon(corners);
    }
    for (int row = row_(box.ymin), end = row_(box.ymax); row < end; ++row)
        add_span_({column_(box.xmin), column_(box.xmax), row});
}

void Scanline_rasterizer::flush() {
    if (!spans_.empty())
        callback_->flush(spans_);
    spans_.clear();
}

int Scanline_rasterizer::column_(double x) const {
    return nearest_pixel(x, width_);
}

int Scanline_rasterizer::row_(double y) const {
    return nearest_pixel(y, height_);
}

void Scanline_rasterizer::add_edge_(Point_2D from, Point_2D to) {
    if (!is_identity_) {
        from = transformation_.transform(from);
        to = transformation_.transform(to);
    }
    const bool falls = from.y > to.y;
    if (falls)
        std::swap(from, to);
    // Rows are half-open: y from 0.5 to 4.5 gives 1 to 5, so rows 1 to 4. Level edges come out
    // empty and are dropped, which keeps the divisor below from being zero.
    const int first_row = row_(from.y), end_row = row_(to.y);
    if (first_row >= end_row)
        return;
    const double step = (to.x - from.x) / (to.y - from.y);
    // Row 0 begins at y = -0.5, so an edge that starts earlier is moved along to there: from (0,
    // -10.5) with step 1 it enters at x = 10.
    const double x = from.y < -0.5 ? from.x + step * (-0.5 - from.y) : from.x;
    if (std::isfinite(x) && std::isfinite(step))
        edges_.push_back({x, step, first_row, end_row, falls ? 1 : -1});
}

void Scanline_rasterizer::scan_(bool winding) {
    std::ranges::sort(edges_, {}, &Edge::first_row);
    active_.clear();
    auto waiting = edges_.begin();
    for (int row = 0; waiting != edges_.end() || !active_.empty(); ++row) {
        // With nothing active, the sweep jumps to the next edge's row instead of walking through
        // empty ones.
        if (active_.empty())
            row = waiting->first_row;
        for (; waiting != edges_.end() && waiting->first_row == row; ++waiting)
            active_.push_back(*waiting);
        if (!std::ranges::is_sorted(active_, {}, &Edge::x))
            std::ranges::sort(active_, {}, &Edge::x);
        draw_row_(row, winding);
        // Finished edges must go before the step, or they would count in a row they don't reach.
        std::erase_if(active_, [row](const Edge& edge) { return edge.end_row == row + 1; });
        for (Edge& edge : active_)
            edge.x += edge.step;
    }
}

void Scanline_rasterizer::draw_row_(int row, bool winding) {
    int sum = 0;
    int begin = 0;
    for (const Edge& edge : active_) {
        if (sum == 0)
            begin = column_(edge.x);
        // By winding, a span stays open until the directions cancel, so overlaps merge; by
        // even-odd, each edge toggles it.
        sum = winding ? sum + edge.winding : sum ^ 1;
        if (sum == 0)
            add_span_({begin, column_(edge.x), row});
    }
}

void Scanline_rasterizer::add_span_(Span span) {
    if (span.begin >= span.end)
        return;
    spans_.push_back(span);
    if (spans_.size() == batch_size)
        flush();
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Paints a shape of one colour with smoothed edges by summing signed areas. fill_edges finds the
 * pixels that the moved edges and the box share, cuts them into strips of at most 128 rows, adds
 * the edges to the strip and then paints it. Adding spreads an edge's height over the rows and
 * pixels it crosses; painting sums these changes from left to right and blends the colour by the
 * result. Painting also sets the strip back to zero, so resize, add and paint must follow in this
 * order.
 */
#include "core/raster/edges.h"

#include <bit>
#include <cmath>
#include <utility>

namespace Vorl_runtimecore::Raster {

namespace {

// All four channels times `factor`, of which 255 is one, rounded.
Pixel scaled_pixel(Pixel pixel, unsigned factor) {
    // Spreads blue, red, green and alpha over four 16-bit lanes, so that one multiplication serves
    // them together; 255 * 255 = 65025 still fits a lane.
    constexpr std::uint64_t channels = 0x00ff00ff00ff00ff;
    std::uint64_t wide = ((std::uint64_t(pixel) << 24 | pixel) & channels) * factor;
    wide += 0x0080008000800080;
    // Adding a lane's own upper byte before the shift divides by 255 instead of 256. For 200 * 128
    // = 25600, plus 128 is 25728, plus 100 is 25828, and the upper byte is 100.
    wide = (wide + (wide >> 8 & channels)) >> 8 & channels;
    return Pixel(wide | wide >> 24);
}

// A strip holds, for some rows of pixels, by how much the enclosed area changes from each pixel to
// the next; the running sum along a row is the coverage. A bit marks each change, so that the runs
// between them cost only their painting. Between two uses all is zero.
class Coverage_strip {
public:
    static constexpr int most_rows = 128;

    void resize(int width, int height) {
        width_ = width;
        height_ = height;
        // An edge at x = width_ still changes two entries, width_ and width_ + 1.
        stride_ = width + 2;
        words_ = (stride_ + 63) / 64;
        // The vectors only grow. A new stride needs no clearing, since paint has left zeros
        // behind.
        changes_.resize(std::max(changes_.size(), std::size_t(stride_) * height));
        marks_.resize(std::max(marks_.size(), std::size_t(words_) * height));
    }

    // In the strip's pixels; the edge may lie anywhere.
    void add(Point from, Point to) {
        // Taken before the swap: edges going down count positive and those going up negative, so
        // that the two sides of a shape cancel to the right of it.
        const float sign = from.y < to.y ? 1 : -1;
        if (from.y > to.y)
            std::swap(from, to);
        // A level edge encloses nothing by itself, and skipping it keeps the slope's divisor away
        // from zero.
        if (to.y <= 0 || from.y >= height_ || to.y - from.y < 1e-9)
            return;
        const double slope = (to.x - from.x) / (to.y - from.y);
        if (from.y < 0)
            from = {from.x - from.y * slope, 0};
        if (to.y > height_)
            to = {from.x + (height_ - from.y) * slope, double(height_)};
        if (std::min(from.x, to.x) >= 0 && std::max(from.x, to.x) <= width_)
            return add_inside_(from, to, slope, sign);

        // What lies beyond a side counts as running along it.
        const auto inside = [this](double x) { return std::clamp<double>(x, 0, width_); };
        // With a width of 10, an edge from (-2, 0) to (2, 4) enters at (0, 2): it becomes an
        // upright piece at x = 0 from y = 0 to 2, and the slanted rest. Clamping y turns a slanted
        // edge wholly beyond one side into a single upright piece.
        const auto where_inside = [&](Point end) {
            const double x = inside(end.x);
            const double y = x == end.x || slope == 0 ? end.y : from.y + (x - from.x) / slope;
            return Point{x, std::clamp(y, from.y, to.y)};
        };
        const Point enters = where_inside(from);
        const Point leaves = where_inside(to);
        add_inside_({enters.x, from.y}, enters, 0, sign);
        add_inside_(enters, leaves, enters.x == leaves.x ? 0 : slope, sign);
        add_inside_(leaves, {leaves.x, to.y}, 0, sign);
    }

    void paint(Bitmap& target, int left, int top, Path::Fill_rule rule, Pixel color) {
        const bool is_folded = rule == Path::Fill_rule::odd_winding;
        for (int y = 0; y < height_; ++y) {
            Pixel* const pixels = target.row(top + y).data() + left;
            float* const changes = &changes_[std::size_t(y) * stride_];
            float area = 0;
            int start = 0;
            for (int word = 0; word < words_; ++word) {
                std::uint64_t bits = std::exchange(marks_[std::size_t(y) * words_ + word], 0);
                for (; bits != 0; bits &= bits - 1) {
                    const int x = word * 64 + std::countr_zero(bits);
                    const int end = std::min(x, width_);
                    // Paints up to the change with the area before it. Nothing remains after the
                    // last mark: closed chains sum to zero there, and edges beyond the right side
                    // have left a mark at width_.
                    paint_run_(pixels + start, pixels + end, is_folded ? folded_(area) : area,
                               color);
                    area += std::exchange(changes[x], 0);
                    start = end;
                }
            }
        }
    }

private:
    // What has been gone around twice counts as outside again.
    static float folded_(float area) {
        area = std::abs(area);
        if (area <= 1)
            return area;
        // 1.5 folds to 0.5, 2 to 0 and 3 to 1.
        const float rest = std::fmod(area, 2.0f);
        return std::min(rest, 2 - rest);
    }

    static void paint_run_(Pixel* first, Pixel* end, float area, Pixel color) {
        const auto coverage = unsigned(std::min(std::abs(area), 1.0f) * 255 + 0.5f);
        if (coverage == 0)
            return;
        const Pixel source = scaled_pixel(color, coverage);
        const unsigned remaining = 255 - (source >> 24);
        if (remaining == 0)
            return std::fill(first, end, source);
        // The sum cannot carry into the next channel: in premultiplied pixels the source's
        // channels are at most its alpha, and what is kept of the target is at most 255 minus
        // that.
        for (; first != end; ++first)
            *first = source + scaled_pixel(*first, remaining);
    }

    void add_inside_(Point from, Point to, double slope, float sign) {
        for (int row = int(from.y); from.y < to.y; ++row) {
            const double bottom = row + 1;
            // Rounding may carry a step slightly past a side, hence the clamp; the last row ends
            // at `to` itself.
            const Point end =
                bottom < to.y
                    ? Point{std::clamp<double>(from.x + (bottom - from.y) * slope, 0, width_),
                            bottom}
                    : to;
            add_to_row_(row, float(std::min(from.x, end.x)), float(std::max(from.x, end.x)),
                        float(end.y - from.y) * sign);
            from = end;
        }
    }

    // A piece of an edge that is `height` high encloses all to the right of it.
    void add_to_row_(int row, float left, float right, float height) {
        float* const changes = &changes_[std::size_t(row) * stride_];
        std::uint64_t* const marks = &marks_[std::size_t(row) * words_];
        const auto add_to_pixel = [&](unsigned x, float middle, float part) {
            // The part of the pixel left of the edge is not enclosed. An edge of height 1 at x =
            // 2.25 adds 0.75 to pixel 2 and 0.25 to pixel 3, so the running sum is 0.75 and then
            // 1.
            const float beyond = part * (middle - float(x));
            changes[x] += part - beyond;
            changes[x + 1] += beyond;
            marks[x / 64] |= std::uint64_t{1} << x % 64;
            marks[(x + 1) / 64] |= std::uint64_t{1} << (x + 1) % 64;
        };
        int x = int(left);
        if (right <= float(x + 1))
            return add_to_pixel(x, (left + right) / 2, height);
        // A flatter piece shares its height by width: from 0.5 to 2.5 with height 1, three pixels
        // get 0.25, 0.5 and 0.25.
        const float rise = height / (right - left);
        for (; left < right; ++x) {
            const float end = std::min(float(x + 1), right);
            add_to_pixel(x, (left + end) / 2, (end - left) * rise);
            left = end;
        }
    }

    int width_ = 0;
    int height_ = 0;
    int stride_ = 0;
    int words_ = 0;
    std::vector<float> changes_;
    std::vector<std::uint64_t> marks_;
};

} // namespace

void fill_edges(Bitmap& target, const Rect& box, const Edge_lines& edges, Path::Fill_rule rule,
                Point shift, Color color) {
    if (edges.empty())
        return;
    const Point first = edges.front().from;
    Rect bounds{first.x, first.y, first.x, first.y};
    // In closed chains each end is another edge's start, so the starts alone give the bounds.
    for (const auto& [point, end] : edges)
        bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y),
                  std::max(bounds.right, point.x), std::max(bounds.bottom, point.y)};
    bounds = bounds.moved(shift.x, shift.y);
    const Rect area{std::max(std::floor(bounds.left), box.left),
                    std::max(std::floor(bounds.top), box.top),
                    std::min(std::ceil(bounds.right), box.right),
                    std::min(std::ceil(bounds.bottom), box.bottom)};
    if (area.is_empty())
        return;

    // One strip a thread keeps its memory between calls and needs no lock.
    thread_local Coverage_strip strip;
    for (int top = int(area.top); top < area.bottom; top += Coverage_strip::most_rows) {
        strip.resize(int(area.width()),
                     std::min(int(area.bottom) - top, Coverage_strip::most_rows));
        const double dx = shift.x - area.left;
        const double dy = shift.y - top;
        for (const auto& [from, to] : edges)
            strip.add({from.x + dx, from.y + dy}, {to.x + dx, to.y + dy});
        strip.paint(target, int(area.left), top, rule, color.premultiplied());
    }
}

} // namespace Vorl_runtimecore::Raster

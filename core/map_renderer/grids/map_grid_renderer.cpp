/*
 * Chooses a line interval for the view and turns it into straight lines and coordinate texts.
 * follow_view_ comes first: it keeps the interval while the view stays within stored limits, and
 * otherwise derives a new interval with new limits and invalidates the grid.
 * calc_intersecting_map_ then reduces the collector's bounds to whole line numbers, which the two
 * compute methods multiply by the interval again.
 */
#include "core/map_renderer/grids/map_grid_renderer.h"

#include <algorithm>
#include <charconv>

namespace Vorl_runtimecore::Map_renderer {

void Map_grid_renderer::follow_view_(const Display_properties& display) {
    if (!need_to_recalculate_grid_(display))
        return;
    calculate_new_grid_params_(display);
    invalidate_(true, true);
}

bool Map_grid_renderer::need_to_recalculate_grid_(const Display_properties& display) const {
    // The resolutions start at zero, so the first view with a positive resolution fails this test
    // and gets an interval of its own.
    return display.units_per_pixel() < lowest_resolution_ ||
           display.units_per_pixel() > highest_resolution_ || display.width() != window_width_ ||
           display.height() != window_height_ || !valid_anchors_.contains(display.map_anchor());
}

// The interval is the largest that fits into half of the view's shorter side.
void Map_grid_renderer::calculate_new_grid_params_(const Display_properties& display) {
    window_width_ = display.width();
    window_height_ = display.height();
    const double half_window = std::min(window_width_, window_height_) * 0.5;
    const double room = display.units_per_pixel() * half_window;
    // At 0.5 units per pixel and a shorter side of 800 pixels, the room is 200: the decade is 100,
    // the ratio 2 and the interval 200. A room of 0.35 gives a decade of 0.1, an interval of 0.2
    // and one decimal.
    const double exponent = std::floor(std::log10(room));
    const double decade = std::pow(10, exponent);
    decimals_ = int(std::clamp(-exponent, 0.0, 9.0));
    interval_ = std::exp2(std::floor(std::log2(room / decade))) * decade;

    // These limits reach beyond the resolutions that yield this interval, so zooming to and fro
    // across a switching point does not change the grid every time.
    lowest_resolution_ = 0.896 * interval_ / half_window;
    highest_resolution_ = 2.17 * interval_ / half_window;
    valid_anchors_.set_coords(display.map_anchor(), 4 * interval_, 4 * interval_);
}

void Map_grid_renderer::calc_intersecting_map_(std::span<const Envelope_2D>,
                                               const Request& request) {
    constexpr double most_squares = 10'000; // as in a view of one pixel's height
    if (request.display.is_wrap_around())
        return;
    const Envelope_2D& area = request.collector.bounds;
    // Rounded outwards, so that the outermost lines enclose the area: 250 to 1130 at an interval
    // of 200 gives the numbers 1 to 6.
    const Envelope_2D numbers{std::floor(area.xmin / interval_), std::floor(area.ymin / interval_),
                              std::ceil(area.xmax / interval_), std::ceil(area.ymax / interval_)};
    // The negated comparison also turns away a NaN.
    if (!((numbers.get_width() + 1) * (numbers.get_height() + 1) <= most_squares))
        return;
    if (request.lines)
        compute_grid_lines_(numbers, request.collector);
    if (request.labels)
        compute_grid_text_(numbers, request.collector);
}

void Map_grid_renderer::compute_grid_lines_(const Envelope_2D& numbers,
                                            Grid_sequences& collector) const {
    const auto add = [&](Point_2D from, Point_2D to) {
        collector.add_to_buffer(std::array{from * interval_, to * interval_}, style());
    };
    for (int row = 0; row <= numbers.get_height(); ++row)
        add({numbers.xmin, numbers.ymin + row}, {numbers.xmax, numbers.ymin + row});
    for (int column = 0; column <= numbers.get_width(); ++column)
        add({numbers.xmin + column, numbers.ymin}, {numbers.xmin + column, numbers.ymax});
}

void Map_grid_renderer::compute_grid_text_(const Envelope_2D& numbers,
                                           Grid_sequences& collector) const {
    using enum Grid_sequences::Horizontal;
    using enum Grid_sequences::Vertical;
    for (int row = 0; row <= numbers.get_height(); ++row)
        for (int column = 0; column <= numbers.get_width(); ++column) {
            const Point_2D number{numbers.xmin + column, numbers.ymin + row};
            const Point_2D point = number * interval_;
            // The parity is that of the line's number, not of the loop's index, so the same lines
            // keep their texts when the area shifts. It holds below zero too, where fmod gives -1
            // for -3 and zero for -4.
            if (std::fmod(number.y, 2) == 0)
                collector.add_to_buffer(point, coordinate_text_(point.x), {right, top, 90, false},
                                        style());
            if (std::fmod(number.x, 2) == 0)
                collector.add_to_buffer(point, coordinate_text_(point.y), {left, top, 0, false},
                                        style());
        }
}

std::string Map_grid_renderer::coordinate_text_(double coordinate) const {
    char text[330]; // holds any double
    const auto written =
        std::to_chars(text, std::end(text), coordinate, std::chars_format::fixed, decimals_);
    // to_chars writes no terminating zero, so the end of the text has to come from its result.
    return {text, written.ptr};
}

} // namespace Vorl_runtimecore::Map_renderer

/*
 * Draws a graticule, the meridians and parallels at an interval that suits the scale, with a
 * border and with labels where the lines meet screen axes or each other. follow_view_ has to come
 * first: it sets the interval from which the line numbers are counted and marks what the new view
 * has made stale. The calculation for all extents then settles the label steps, and the one for a
 * single extent adds lines, border and labels to the request's collector. Interval and steps last
 * from one view to the next.
 */
#include "core/map_renderer/grids/lat_lon_grid_renderer.h"

#include "core/common/runtime_environment.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

namespace {

constexpr int dms_label_format = 1;

// The finest first.
constexpr std::array<double, 15> decimal_degree_intervals{
    0.0005, 0.00125, 0.0025, 0.005, 0.0125, 0.025, 0.05, 0.125, 0.25, 0.5, 1, 2.5, 5, 10, 15};
// Each is a whole number of seconds, from 3 up, so the rounding in to_dms loses nothing.
constexpr std::array<double, 15> degree_minute_second_intervals{
    1 / 1200., 1 / 600., 1 / 240., 1 / 120., 1 / 60., 0.025, 0.05, 0.1,
    0.25,      0.5,      1,        2.5,      5,       10,    15};

// Takes the finest interval whose limit, 50,000,000 / 15 per degree, reaches the scale: 1,000,000
// needs 0.3 degrees and gets 0.5. The search stops before the last entry, so a scale beyond all
// limits yields the coarsest interval and not end().
double graticule_interval(const std::array<double, 15>& intervals, double scale) {
    constexpr double scale_of_coarsest = 50'000'000;
    return *std::find_if(intervals.begin(), intervals.end() - 1, [&](double interval) {
        return scale_of_coarsest / intervals.back() * interval >= scale;
    });
}

int graticule_label_step(int line_count) {
    return line_count <= 2 ? 1 : line_count <= 5 ? 2 : line_count <= 10 ? 5 : 10;
}

std::string with_hemisphere(std::string text, char letter) {
    return letter ? text + letter : text;
}

const Common::String_resources& graticule_words() {
    return Common::Runtime_environment::query_instance()->string_resources();
}

} // namespace

// The angle must not be negative; the letter tells the side. Adding the unit to the remainder
// keeps its leading zeros: 0.0005 with five decimals is 50 of 100000, which gives 100050 and,
// without the first digit and the trailing zeros, 0.0005.
std::string to_decimal_degree(double degrees, int decimals, char letter) {
    const long long unit = std::llround(std::pow(10, decimals));
    const long long units = std::llround(degrees * double(unit));
    std::string text = std::to_string(units / unit);
    if (units % unit != 0) {
        text += '.' + std::to_string(unit + units % unit).substr(1);
        text.erase(text.find_last_not_of('0') + 1);
    }
    return with_hemisphere(text, letter);
}

// Works in whole seconds, so that no part can round up to 60. An angle of 0.025 degrees is 90
// seconds and reads 0 1'30"; minutes are written even if they are 0 when seconds follow.
std::string to_dms(double degrees, char letter) {
    const long seconds = std::lround(degrees * 3600);
    std::string text = std::to_string(seconds / 3600);
    if (seconds % 3600 != 0)
        text += ' ' + std::to_string(seconds / 60 % 60) + '\'';
    if (seconds % 60 != 0)
        text += std::to_string(seconds % 60) + '"';
    return with_hemisphere(text, seconds % (180 * 3600) == 0 ? '\0' : letter);
}

std::string Lat_lon_grid_renderer::lon_label_(double longitude) const {
    return angle_label_(longitude, longitude < 0 ? graticule_words().west_label
                                                 : graticule_words().east_label);
}

std::string Lat_lon_grid_renderer::lat_label_(double latitude) const {
    return angle_label_(latitude, latitude < 0 ? graticule_words().south_label
                                               : graticule_words().north_label);
}

std::string Lat_lon_grid_renderer::angle_label_(double degrees,
                                                const std::string& hemisphere) const {
    const char letter = degrees == 0 || degrees == 180 ? '\0' : hemisphere[0];
    return label_format_ == dms_label_format ? to_dms(std::abs(degrees), letter)
                                             : to_decimal_degree(std::abs(degrees), 5, letter);
}

void Lat_lon_grid_renderer::apply_properties(const Grid_properties& properties) {
    read_grid_property(properties, Grid_property_tag::lat_lon_label_style, label_style_);
    read_grid_property(properties, Grid_property_tag::lat_lon_label_format, label_format_);
    read_grid_property(properties, Grid_property_tag::lat_lon_label_offset, label_offset_);
    // No scale equals -1, so the next calculation settles the label steps anew.
    label_step_scale_ = -1;
    Grid_renderer::apply_properties(properties);
}

void Lat_lon_grid_renderer::follow_view_(const Display_properties& display) {
    const double interval =
        graticule_interval(label_format_ == dms_label_format ? degree_minute_second_intervals
                                                             : decimal_degree_intervals,
                           display.scale());
    // Labels at screen axes depend on where the view is, while those at crossings stand on the map
    // and depend only on the scale and on how the lettering is turned.
    if (std::exchange(interval_, interval) != interval)
        invalidate_(true, true);
    else if (Grid_axes_label_style::has_screen_axes(label_style_))
        invalidate_(false, has_moved_since_labelling_(display));
    else
        invalidate_(false, display.scale() != label_step_scale_ ||
                               Line_directions::state_of(display.rotation()) != lettering_turn_);
}

Lat_lon_grid_renderer::Line_numbers Lat_lon_grid_renderer::numbers_between_(double low,
                                                                            double high) const {
    // Counts from the first line at or above low up to, but not including, one at high: with an
    // interval of 15, the range 10 to 45 gives numbers 1 and 2, the lines at 15 and 30. Extents
    // that touch thus share no line.
    return {int(std::ceil(low / interval_)), int(std::ceil(high / interval_))};
}

// The steps stay while the scale does, so that no label comes or goes in a pan.
void Lat_lon_grid_renderer::calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                                          const Request& request) {
    lettering_turn_ = Line_directions::state_of(request.display.rotation());
    if (std::exchange(label_step_scale_, request.display.scale()) != request.display.scale()) {
        int columns = 0;
        int rows = 0;
        // The parts of a split view are counted together, so that they get the same steps.
        for (const Envelope_2D& extent : extents) {
            const Line_numbers meridians = numbers_between_(extent.xmin, extent.xmax);
            const Line_numbers parallels = numbers_between_(extent.ymin, extent.ymax);
            columns += meridians.end - meridians.first;
            rows += parallels.end - parallels.first;
        }
        meridian_label_step_ = graticule_label_step(columns);
        parallel_label_step_ = graticule_label_step(rows);
    }
    Grid_renderer::calc_intersecting_geographic_(extents, request);
}

void Lat_lon_grid_renderer::calc_intersecting_geographic_(const Envelope_2D& extent,
                                                          const Request& request) {
    constexpr double last_polar_latitude = 87; // nearer the pole the meridians would run together
    constexpr int most_lines = 1000;           // as around the pole of a map not known to be polar

    auto [west, south, east, north] = extent;
    if (pole_type_() == UPS_grid::Pole_type::south)
        south = std::max(south, -last_polar_latitude);
    if (pole_type_() == UPS_grid::Pole_type::north)
        north = std::min(north, last_polar_latitude);
    if (south >= north)
        return;
    Line_numbers meridians = numbers_between_(west, east);
    Line_numbers parallels = numbers_between_(south, north);
    // A family with too many lines is dropped whole; the border is still drawn.
    for (Line_numbers* numbers : {&meridians, &parallels})
        if (numbers->end - numbers->first > most_lines)
            *numbers = {};

    // Without labels there are no axes, and add_line_ then does nothing unless lines are asked
    // for.
    const Grid_util::Screen_axes axes =
        screen_axes_(request.labels ? label_style_ : 0, label_offset_, request);
    // Labels run along their lines: those of meridians read downwards and those of parallels
    // level, or the reverse on a map turned by about a quarter.
    const int lon_angle = axes.swapped ? 0 : 90;
    for (int i = meridians.first; i < meridians.end; ++i) {
        const double longitude = i * interval_;
        add_line_({longitude, south}, {longitude, north}, axes.horizontal, lon_label_(longitude),
                  lon_angle, request);
    }
    for (int i = parallels.first; i < parallels.end; ++i) {
        const double latitude = i * interval_;
        add_line_({west, latitude}, {east, latitude}, axes.vertical, lat_label_(latitude),
                  90 - lon_angle, request);
    }

    // The border, which is also the antimeridian's line. It has a label where that runs through the
    // map and not along its edge.
    constexpr double rounding = 1e-5; // degrees
    const bool wraps = request.display.is_wrap_around();
    const bool is_at_180 = east > Grid_util::c_max_lon_degrees - rounding;
    // Both sides of the antimeridian are projected at the middle latitude; if they land less than
    // a pixel apart, the map is joined there. NaN makes the comparison false, so there is no
    // label.
    const auto runs_through_map = [&] {
        const double latitude = (south + north) / 2;
        const Point_2D a = Grid_util::from_wgs84(Grid_util::c_max_lon_degrees, latitude, *cache_);
        const Point_2D b = Grid_util::from_wgs84(Grid_util::c_min_lon_degrees, latitude, *cache_);
        return Point_2D::distance(a, b) < request.display.units_per_pixel();
    };
    const bool is_named = is_at_180 && !axes.horizontal.empty() && (wraps || runs_through_map());
    // On a map that wraps, the west and east sides are only where the extent ends, so they are
    // left out unless the east one is the antimeridian.
    if (!wraps)
        add_line_({west, south}, {west, north}, {}, {}, 0, request);
    add_line_({west, north}, {east, north}, {}, {}, 0, request);
    if (!wraps || is_at_180)
        add_line_({east, north}, {east, south},
                  std::span(axes.horizontal).first(is_named ? axes.horizontal.size() : 0),
                  lon_label_(180), lon_angle, request);
    add_line_({east, south}, {west, south}, {}, {}, 0, request);

    if (request.labels && (label_style_ & Grid_axes_label_style::intersections))
        add_intersection_labels_(meridians, parallels, request);
}

void Lat_lon_grid_renderer::add_line_(Point_2D from, Point_2D to,
                                      std::span<const Grid_util::Label_axis> axes,
                                      const std::string& text, int angle,
                                      const Request& request) const {
    if (!request.lines && axes.empty())
        return;
    const auto points = Grid_util::project_and_densify_line_from_wgs84(from, to, *cache_);
    if (request.lines)
        request.collector.add_to_buffer(points, style());
    for (const Point_2D crossing : Grid_util::crossings_of(points, axes))
        request.collector.add_to_buffer(crossing, text, {.angle = angle}, style());
}

void Lat_lon_grid_renderer::add_intersection_labels_(Line_numbers meridians, Line_numbers parallels,
                                                     const Request& request) const {
    using enum Grid_sequences::Horizontal;
    using enum Grid_sequences::Vertical;
    const Line_directions directions(request.display.rotation());
    const auto add = [&](Point_2D point, const std::string& text, bool is_row, bool has_other) {
        // Two labels at one crossing must not cover each other: the level one ends at the point
        // and the other starts there. A label on its own is centred.
        const auto aside = directions.is_level(is_row) ? right : left;
        request.collector.add_to_buffer(
            point, text,
            directions.along(is_row, has_other ? aside : center, has_other ? bottom : middle),
            style());
    };
    for (int i = meridians.first; i < meridians.end; ++i)
        for (int j = parallels.first; j < parallels.end; ++j) {
            // The step goes by the line's number, counted from 0 degrees and not from the edge of
            // the view, so the same lines keep their labels in a pan. With an interval of 15 and a
            // step of 5, latitudes stand on the meridians at -150, -75, 0, 75 and 150.
            const bool has_latitude = i % meridian_label_step_ == 0;
            const bool has_longitude = j % parallel_label_step_ == 0;
            if (!has_latitude && !has_longitude)
                continue;
            const Point_2D point = Grid_util::from_wgs84(i * interval_, j * interval_, *cache_);
            if (has_latitude)
                add(point, lat_label_(j * interval_), true, has_longitude);
            if (has_longitude)
                add(point, lon_label_(i * interval_), false, has_latitude);
        }
}

} // namespace Vorl_runtimecore::Map_renderer

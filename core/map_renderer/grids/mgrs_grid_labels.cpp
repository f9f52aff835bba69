#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/grids/mgrs_grid_renderer.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Point_2D;

namespace {

// In metres on the ground, by the map's scale in the middle of the view. A map's own metres can be
// far from those: Mercator doubles them at 60°. NaN where the middle is off the globe.
double shorter_side_of_view(const Display_properties& display, Projection_cache& cache,
                            const Spatial_reference_ptr& wgs84) {
    constexpr double metres_per_degree = 111'200;
    constexpr double probe = 0.001; // of each side
    const Geometry::Envelope_2D view = display.visible_bounds();
    Point_2D middle = view.get_center();
    if (display.is_wrap_around())
        middle.x = normalize_x(middle.x, display.world_width());
    Point_2D points[] = {middle,
                         {middle.x - std::copysign(probe * view.get_width(), middle.x), middle.y},
                         {middle.x, middle.y + probe * view.get_height()}};
    cache.project_from(wgs84, points);
    const auto on_globe = [](Point_2D degrees) {
        const Point_2D p = degrees * radians_per_degree;
        return std::array{std::cos(p.y) * std::cos(p.x), std::cos(p.y) * std::sin(p.x),
                          std::sin(p.y)};
    };
    const auto side_towards = [&](Point_2D end) {
        const auto a = on_globe(points[0]), b = on_globe(end);
        return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]) / radians_per_degree *
               metres_per_degree / probe;
    };
    return std::min(side_towards(points[1]), side_towards(points[2]));
}

// The grid points on the map; NaN where the patch has no `width` of map units along their row.
Grid_patch::Points places_with_room(const Grid_patch& patch, const Grid_patch::Points& points,
                                    double width) {
    const auto moved_east = [&](const auto& metres_for) {
        Grid_patch::Points moved = points;
        for (std::size_t i = 0; i < moved.size(); ++i)
            moved[i].x += metres_for(i);
        return patch.to_map(std::move(moved));
    };
    Grid_patch::Points places = patch.to_map(points);
    const Grid_patch::Points a_metre_on = moved_east([](std::size_t) { return 1; });
    const auto reach = [&](std::size_t i) {
        return width / 2 / Point_2D::distance(places[i], a_metre_on[i]);
    };
    const Grid_patch::Points east = moved_east(reach);
    const Grid_patch::Points west = moved_east([&](std::size_t i) { return -reach(i); });
    for (std::size_t i = 0; i < places.size(); ++i)
        if (east[i].is_NAN() || west[i].is_NAN())
            places[i] = Grid_util::missing_point;
    return places;
}

} // namespace

int MGRS_grid_renderer::calc_geographic_labelling_parameters_(
    const Display_properties& display) const {
    const double lines =
        0.8 * shorter_side_of_view(display, *cache_, geographic_reference_) / interval_;
    if (std::isnan(lines))
        return label_step_;
    return lines >= 10 ? 10 : lines >= 5 ? 5 : 1;
}

double MGRS_grid_renderer::units_per_pixel_(const Request& request) const {
    return request.display.units_per_pixel() * lettering_scale_ / request.display.scale();
}

double MGRS_grid_renderer::units_per_point_(const Request& request) const {
    return units_per_pixel_(request) * pixels_per_point() * request.collector.text_scale;
}

std::string MGRS_grid_renderer::modulo_100KM_label_(int coordinate, char suffix) const {
    constexpr int square = Grid_patch::square_size;
    const bool has_five_digits = label_digits_ == 0 || (label_digits_ == 1 && interval_ < 1000);
    const int within_square = (coordinate % square + square) % square;
    return std::to_string(square + within_square).substr(1, has_five_digits ? 5 : 2) + suffix;
}

// One column in `label_step_` has the northings, and one row in as many the eastings. Where two
// such lines meet stands the designation of the square to the north-east. Where there is no room
// for all, the designations at every fifth line come first, and the others last.
void MGRS_grid_renderer::label_axes_geographic_(const Grid_patch& patch, const Line_range& range,
                                                const Request& request) const {
    using enum Grid_sequences::Horizontal;
    using enum Grid_sequences::Vertical;
    const auto is_major = [&](int coordinate) {
        return coordinate % (label_step_ * interval_) == 0;
    };
    const Line_directions directions(request.display.rotation());
    const auto placement_on = [&](bool is_row, bool is_at_corner) {
        if (is_at_corner)
            return directions.along(is_row, left, baseline);
        return directions.along(is_row, directions.is_level(is_row) ? right : left, middle);
    };
    Points nodes;
    for (int y = range.south; y <= range.north; y += interval_)
        for (int x = range.west; x <= range.east; x += interval_)
            if (is_major(x) || is_major(y))
                nodes.push_back({double(x), double(y)});

    // So that the same labels give way wherever the view begins.
    const auto irregularity = [&](Point_2D node) {
        const auto is_on = [&](int lines) {
            return int(node.x) % (lines * interval_) == 0 && int(node.y) % (lines * interval_) == 0;
        };
        return is_on(10) ? 0 : is_on(5) ? 1 : is_on(2) ? 2 : 3;
    };
    std::ranges::stable_sort(nodes, {}, irregularity);

    // Beside the edge of a zone, a label would lie on that of the next zone's first line.
    constexpr double line_height = 12; // points
    const Points places = places_with_room(patch, nodes, line_height * units_per_point_(request));

    constexpr double inwards = 0.01; // metres; more than the series can be off
    Grid_sequences found;
    const auto designate = [&](bool every_fifth) {
        Points designated;
        Points probes;
        for (std::size_t i = 0; i < nodes.size(); ++i)
            if (is_major(int(nodes[i].x)) && is_major(int(nodes[i].y)) &&
                (irregularity(nodes[i]) <= 1) == every_fifth) {
                designated.push_back(places[i]);
                probes.push_back(nodes[i] + Point_2D{inwards, inwards});
            }
        label_100km_(designated, patch.to_geographic(probes), Square_label::designation,
                     directions.along(directions.is_level(true), right, baseline), found);
    };
    designate(true);
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const int x = int(nodes[i].x);
        const int y = int(nodes[i].y);
        if (is_major(x))
            found.add_to_buffer(places[i], modulo_100KM_label_(y, northing_suffix_),
                                placement_on(true, is_major(y)), matching_style_(y));
        if (is_major(y))
            found.add_to_buffer(places[i], modulo_100KM_label_(x, easting_suffix_),
                                placement_on(false, is_major(x)), matching_style_(x));
    }
    designate(false);
    request.collector.add_where_free(found.labels(), request.display.rotation(),
                                     units_per_pixel_(request));
}

// The edge of a zone cuts squares down to slivers, whose letters would run into their neighbours'.
// A sliver gets its letters at the scale at which they fit.
void MGRS_grid_renderer::label_squares_(const Grid_patch& patch, const Line_range& range,
                                        const Request& request) const {
    Points points;
    for (int y = range.south; y < range.north; y += interval_)
        for (int x = range.west; x < range.east; x += interval_)
            points.push_back(patch.square_label_point({double(x), double(y)}));

    constexpr double letters_width = 20; // points, with their halo
    label_100km_(places_with_room(patch, points, letters_width * units_per_point_(request)),
                 patch.to_geographic(points), Square_label::square_letters, {}, request.collector);
}

// Twice as far inside as the screen's axes.
void MGRS_grid_renderer::label_screen_corners_(const Zone_patch& patch,
                                               const Request& request) const {
    using namespace Grid_axes_label_style;
    const Grid_util::Screen_axes axes =
        screen_axes_(left | right | bottom | top, 2 * label_offset_, request);
    Points corners;
    for (const Grid_util::Label_axis& horizontal : axes.horizontal)
        for (const Grid_util::Label_axis& vertical : axes.vertical)
            corners.push_back(horizontal.intersect(vertical).value_or(Grid_util::missing_point));
    Points probes = corners;
    cache_->project_from(geographic_reference_, probes);
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (!patch.contains(probes[i]))
            corners[i] = Grid_util::missing_point;
    label_100km_(corners, probes, Square_label::designation, {.screen_aligned = false},
                 request.collector);
}

// The letters are those of WGS 84 like the lines, whatever the map's own datum.
void MGRS_grid_renderer::label_100km_(const Points& positions, const Points& probes,
                                      Square_label kind, const Placement& placement,
                                      Grid_sequences& collector) const {
    Points kept_positions;
    Points kept_probes;
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (!positions[i].is_NAN() && !probes[i].is_NAN()) {
            kept_positions.push_back(positions[i]);
            kept_probes.push_back(probes[i]);
        }
    if (kept_probes.empty())
        return;
    auto texts = geographic_reference_->to_military_grid(
        Geometry::Spatial_reference::Mgrs_conversion_mode::automatic, 0, false, false, kept_probes);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (kind == Square_label::square_letters && texts[i].size() > 2)
            texts[i].erase(0, texts[i].size() - 2);
        collector.add_to_buffer(kept_positions[i], std::move(texts[i]), placement,
                                coarsest_style_());
    }
}

} // namespace Vorl_runtimecore::Map_renderer

#include "core/geometry/geodesic/operator_geodetic_length.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/grids/mgrs_grid_renderer.h"
#include "core/map_renderer/view/support.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Point_2D;

namespace {

// In metres, through its middle.
double shorter_side_of_view(const Geometry::Envelope_2D& view,
                            const Spatial_reference_ptr& reference) {
    const double unit = reference->get_unit()->get_unit_to_base_factor();
    if (reference->get_coordinate_system_type() != Geometry::Spatial_reference::geographic)
        return std::min(view.get_width(), view.get_height()) * unit;

    const double pole = std::numbers::pi / 2 / unit;
    const auto length = [&](Point_2D from, Point_2D to) {
        from.y = std::clamp(from.y, -pole, pole);
        to.y = std::clamp(to.y, -pole, pole);
        Geometry::Polyline line;
        line.add_path(std::array{from, to});
        return Geometry::Operator_geodetic_length::local()->execute(
            line, reference, Geometry::Geodetic_curve::geodesic, nullptr);
    };
    const double middle = view.get_center().y;
    return std::min(length({0, middle}, {view.get_width(), middle}),
                    length({0, view.ymin}, {0, view.ymax}));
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
        0.8 * shorter_side_of_view(display.visible_bounds(), cache_->spatial_reference()) /
        interval_;
    return lines >= 10 ? 10 : lines >= 5 ? 5 : 1;
}

std::string MGRS_grid_renderer::modulo_100KM_label_(int coordinate, char suffix) const {
    constexpr int square = Grid_patch::square_size;
    const bool has_five_digits = label_digits_ == 0 || (label_digits_ == 1 && interval_ < 1000);
    const int within_square = (coordinate % square + square) % square;
    return std::to_string(square + within_square).substr(1, has_five_digits ? 5 : 2) + suffix;
}

// Every so manyth column has the northings, and every so manyth row the eastings. Where two such
// lines meet stands the designation of the square to the north-east.
void MGRS_grid_renderer::label_axes_geographic_(const Grid_patch& patch, const Line_range& range,
                                                Grid_sequences& collector) const {
    using enum Grid_sequences::Horizontal;
    using enum Grid_sequences::Vertical;
    const auto is_major = [&](int coordinate) {
        return coordinate % (label_step_ * interval_) == 0;
    };
    Points nodes;
    for (int y = range.south; y <= range.north; y += interval_)
        for (int x = range.west; x <= range.east; x += interval_)
            if (is_major(x) || is_major(y))
                nodes.push_back({double(x), double(y)});
    const Points places = patch.to_map(nodes);

    constexpr double inwards = 0.01; // metres; more than the series can be off
    Points designated;
    Points probes;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const int x = int(nodes[i].x);
        const int y = int(nodes[i].y);
        if (is_major(x))
            collector.add_to_buffer(places[i], modulo_100KM_label_(y, northing_suffix_),
                                    is_major(y) ? Placement{left, baseline}
                                                : Placement{right, middle},
                                    matching_style_(y));
        if (is_major(y))
            collector.add_to_buffer(places[i], modulo_100KM_label_(x, easting_suffix_),
                                    {left, is_major(x) ? baseline : middle, 90},
                                    matching_style_(x));
        if (is_major(x) && is_major(y)) {
            designated.push_back(places[i]);
            probes.push_back(nodes[i] + Point_2D{inwards, inwards});
        }
    }
    label_100km_(designated, patch.to_geographic(probes), Square_label::designation,
                 {right, baseline}, collector);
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
    const double pixels = letters_width * pixels_per_point() * request.collector.text_scale;
    const double units_per_pixel =
        request.display.units_per_pixel() * lettering_scale_ / request.display.scale();
    label_100km_(places_with_room(patch, points, pixels * units_per_pixel),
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

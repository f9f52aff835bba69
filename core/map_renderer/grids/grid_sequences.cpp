/*
 * Gathers the lines and labels of one build of a grid level and turns them into sequences to draw.
 * The `add_` methods take them in; one cuts lines at gaps, another leaves out labels that overlap.
 * `grouped_by` then joins items of equal look, so that one sequence serves many of them. Texts are
 * measured and drawn with the same symbol, so that the areas match the letters. `text_scale` has
 * to be set before `add_where_free` and `create_label_sequences`, which read it.
 */
#include "core/map_renderer/grids/grid_sequences.h"

#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polyline.h"
#include "core/labeling/engine/box_grid.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/display_properties.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>
#include <bit>
#include <map>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Items of equal key, the groups in the order of their first items.
template <class Item, class Key_of>
std::vector<std::vector<const Item*>> grouped_by(const std::vector<Item>& items, Key_of key_of) {
    // Keys A, B, A put the first and third item in one group and the second in another. The map
    // only finds a key's group; its sorted order never shows. The pointers lead into `items`,
    // which must outlive the result unchanged.
    std::vector<std::vector<const Item*>> groups;
    std::map<std::invoke_result_t<Key_of, const Item&>, std::size_t> places;
    for (const Item& item : items) {
        const auto [place, is_new] = places.try_emplace(key_of(item), groups.size());
        if (is_new)
            groups.emplace_back();
        groups[place->second].push_back(&item);
    }
    return groups;
}

std::shared_ptr<Simple_line_symbol> grid_line_symbol(const Grid_sequences::Line& line) {
    constexpr double widest = 1000; // pixels of the screen; the GPU's lines can be little wider
    const double points = line.width * points_conversion_factor() / 96.0;
    return Simple_line_symbol::create(
        line.color, float(std::clamp(points, 0.0, widest / pixels_per_point())), line.style);
}

// Black or white, whichever stands out more against the letters.
Cim_rasterizer::Color_RGBA halo_color_for(Cim_rasterizer::Color_RGBA letters) {
    const auto light_of = [](std::uint8_t part) { return std::pow(part / 255.0, 2.2); };
    const double luminance = 0.2126 * light_of(letters.red) + 0.7152 * light_of(letters.green) +
                             0.0722 * light_of(letters.blue);
    // At this luminance both contrasts are equal: 1.05 / 0.229 and 0.229 / 0.05 are each about
    // 4.58. Mid grey, 128 in each part, has about 0.22 and gets black; pure blue has 0.07 and gets
    // white.
    constexpr double as_far_from_both = 0.179; // by the contrast ratio of WCAG 2
    return luminance < as_far_from_both ? Cim_rasterizer::Color_RGBA{255, 255, 255, 255}
                                        : Cim_rasterizer::Color_RGBA::black();
}

std::shared_ptr<Texture_font_symbol> grid_text_symbol() {
    using Font = Cim_rasterizer::Font_info;
    Cim_rasterizer::Text_info info;
    info.border_line_size = 2;
    info.border_line_color = Cim_rasterizer::Color_RGBA::black();
    return Texture_font_symbol::create({}, {"Arial", 10, Font::bold | Font::antialiased}, info);
}

// What the label covers, as far as `trim` leaves its box.
template <class Trim>
Labeling::Rect area_of(const Grid_sequences::Label& label, Texture_font_symbol& symbol,
                       float text_scale, double rotation, double units_per_pixel, Trim trim) {
    const auto& placement = label.placement;
    symbol.set_horizontal_alignment(placement.horizontal);
    symbol.set_vertical_alignment(placement.vertical);
    // A text aligned to the screen does not turn with the map, so relative to the map it turns by
    // the rotation. The sign changes because cosine and sine count the other way around: a turn of
    // 90 gives the direction (0, -1).
    const double turn = placement.angle + (placement.screen_aligned ? rotation : 0);
    const double angle = -turn * radians_per_degree;
    return Labeling::Rect::of_box(trim(symbol.measure_text(label.text, text_scale)), label.point,
                                  {std::cos(angle), std::sin(angle)}, units_per_pixel);
}

} // namespace

// Texts that are aligned to the screen are sharper, but turn off their lines in between.
Grid_sequences::Line_directions::Line_directions(double rotation) {
    // At a rotation of 100 the nearest quarter turn is 1, so `is_swapped_` is set and the level
    // angle is 90. At 90 it is set as well, but texts are aligned to the screen and need no angle.
    const int quarters = int(std::lround(rotation / 90));
    is_swapped_ = quarters % 2 != 0;
    screen_aligned_ = is_quarter_turn(rotation);
    level_angle_ = screen_aligned_ ? 0 : 90 * quarters;
}

// Quarter turns keep their own value, and others fall into steps of 10 degrees named by their
// middle: 90 stays 90, 93 gives 95 and 87 gives 85. Middles end in 5, so no step is taken for a
// quarter turn.
double Grid_sequences::Line_directions::state_of(double rotation) {
    return is_quarter_turn(rotation) ? 90 * std::round(rotation / 90)
                                     : 10 * std::floor(rotation / 10) + 5;
}

// The points A, B, NaN, C, NaN, D, E give the lines AB and DE; C alone makes none. At the end
// there is no gap to step over, and one more step would pass the end.
void Grid_sequences::add_to_buffer(std::span<const Point_2D> points, const Grid_style& style) {
    for (auto first = points.begin(); first != points.end();) {
        const auto end = std::find_if(first, points.end(), std::mem_fn(&Point_2D::is_NAN));
        if (end - first >= 2)
            lines_.push_back({{first, end}, style.line_color, style.line_style, style.line_width});
        first = end == points.end() ? end : end + 1;
    }
}

void Grid_sequences::add_to_buffer(Point_2D point, std::string text, const Placement& placement,
                                   const Grid_style& style) {
    if (!point.is_NAN())
        labels_.push_back({point, std::move(text), placement, style.text_color});
}

std::vector<Labeling::Rect> Grid_sequences::areas_of(std::span<const Label> labels,
                                                     float text_scale,
                                                     const Display_properties& display) {
    const auto symbol = grid_text_symbol();
    const double halo = symbol->text_info().border_line_size * pixels_per_point() * text_scale;
    std::vector<Labeling::Rect> areas;
    for (const Label& label : labels)
        areas.push_back(area_of(
            label, *symbol, text_scale, display.rotation(), display.units_per_pixel(),
            [&](const Geometry::Envelope_2D& box) { return box.get_inflated(halo, halo); }));
    return areas;
}

// Earlier labels win, so their order is their priority. Only labels of the same call are compared,
// not those that `labels_` already holds.
void Grid_sequences::add_where_free(std::span<const Label> labels, double rotation,
                                    double units_per_pixel) {
    // Digits and capitals leave about this much of their line free below and above.
    constexpr double free_part = 0.2;
    const auto inked = [](const Geometry::Envelope_2D& box) {
        return box.get_inflated(0, -free_part * box.get_height());
    };
    const auto symbol = grid_text_symbol();
    Labeling::Box_grid<std::size_t> taken(50 * units_per_pixel, 0);
    std::vector<Labeling::Rect> areas;
    for (const Label& label : labels) {
        const Labeling::Rect area =
            area_of(label, *symbol, text_scale, rotation, units_per_pixel, inked);
        const Geometry::Envelope_2D box = area.bnds();
        if (taken.any_of(box, [&](std::size_t i) { return areas[i].overlaps(area); }))
            continue;
        // The index must be read before the area is added, so that it is that of this area.
        taken.insert(box, areas.size());
        areas.push_back(area);
        labels_.push_back(label);
    }
}

Multi_sequence_ptr Grid_sequences::create_line_sequences(const Sequence_factory& factory) const {
    const auto look_of = [](const Line& line) {
        // This has to name everything that `grid_line_symbol` reads, as the first line of a group
        // stands for the whole of it.
        return std::tuple(std::bit_cast<std::uint32_t>(line.color), line.style, line.width);
    };
    const auto sequences = Multi_sequence::create();
    int draw_index = 1;
    for (const auto& group : grouped_by(lines_, look_of)) {
        const auto paths = std::make_shared<Geometry::Polyline>();
        for (const Line* line : group) {
            const std::span points = line->points;
            // Cut into pieces, a dashed line would start its pattern anew at each of them, so it
            // stays whole. A solid one of 5 points becomes 4 paths of 2 points.
            if (line->style != Simple_line_symbol_style::Solid) {
                paths->add_path(points);
                continue;
            }
            // Grid lines bend too little to need joins, which would take five times the vertices.
            for (std::size_t i = 1; i < points.size(); ++i)
                paths->add_path(points.subspan(i - 1, 2));
        }
        sequences->add(factory.create_line_sequence(*grid_line_symbol(*group.front()), paths,
                                                    {0, ++draw_index, 0}, 0,
                                                    Line_connector_mode::connectors_when_needed));
    }
    return sequences;
}

Multi_sequence_ptr Grid_sequences::create_label_sequences(const Sequence_factory& factory) const {
    const auto look_of = [](const Label& label) {
        return std::tuple(std::string_view(label.text), label.placement,
                          std::bit_cast<std::uint32_t>(label.color));
    };
    const auto symbol = grid_text_symbol();
    const auto sequences = Multi_sequence::create();
    int draw_index = 1;
    for (const auto& group : grouped_by(labels_, look_of)) {
        const auto places = std::make_shared<Geometry::Multi_point>();
        for (const Label* label : group)
            places->add(label->point);

        const auto& [point, text, placement, color] = *group.front();
        Cim_rasterizer::Text_info info = symbol->text_info();
        // The halo lies under the letters, too, and would shine through them.
        info.color = color.is_transparent() ? color : color.with_alpha(255);
        info.border_line_color = halo_color_for(color);
        info.horizontal_alignment = placement.horizontal;
        info.vertical_alignment = placement.vertical;
        const Multi_sequence_ptr texts = factory.create_with_overrides(
            *symbol, places, text, info, {0, ++draw_index, 0}, placement.angle, 0, {0, 0});
        if (!texts)
            continue;
        // `area_of` adds the rotation for these same labels, so the two must agree for measured
        // and drawn texts to match.
        texts->set_orientation(placement.screen_aligned ? HAL::Orientation_mode::screen_aligned
                                                        : HAL::Orientation_mode::map_aligned,
                               0);
        // The symbol has one size, and the scale is applied afterwards. `area_of` has to measure
        // with the same one.
        if (text_scale != 1)
            texts->scale(text_scale, {0, 0});
        sequences->add(*texts);
    }
    return sequences;
}

} // namespace Vorl_runtimecore::Map_renderer

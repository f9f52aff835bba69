#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/map_renderer/view/symbol_styles.h"
#include "core/values/variant.h"

#include <unordered_map>

namespace Vorl_runtimecore::Map_renderer {

// A grid style says how one level of a grid looks, and at which scales it shows.
//
// Scales are denominators, so the minimum is the larger number. A minimum of 0 lifts both limits.
struct Grid_style {
    bool shows_lines_at(double scale) const {
        return lines_visible && is_in_range_(scale, line_min_scale, line_max_scale);
    }
    // The scale where the next level begins is left to that one's labels. Both would stand at the
    // same places.
    bool shows_labels_at(double scale) const {
        return labels_visible && is_in_range_(scale, label_min_scale, label_max_scale) &&
               (label_min_scale == 0 || scale != label_max_scale);
    }

    Cim_rasterizer::Color_RGBA line_color{255, 255, 255, 192};
    Simple_line_symbol_style line_style = Simple_line_symbol_style::Solid;
    int line_width = 2; // pixels of 96 per inch
    double line_max_scale = 0;
    double line_min_scale = 0;
    Cim_rasterizer::Color_RGBA text_color{255, 255, 255, 192};
    double label_max_scale = 0;
    double label_min_scale = 0;
    bool labels_visible = true;
    bool lines_visible = true;

private:
    static bool is_in_range_(double scale, double minimum, double maximum) {
        return minimum == 0 || (maximum <= scale && scale <= minimum);
    }
};

// What a grid does while the map is animated; a set of bits.
namespace Grid_animation_flags {
enum : int { recalculate = 1, keep_labels = 2, keep_lines = 4 };
}

// Where a grid's labels go: to its intersections, and to where its lines cross axes that run along
// the edges and through the middle of the view; a set of bits.
namespace Grid_axes_label_style {
enum : int {
    intersections = 1,
    left = 2,
    vertical_centre = 4,
    right = 8,
    bottom = 16,
    horizontal_centre = 32,
    top = 64,
};

constexpr bool has_screen_axes(int style) {
    return style & ~intersections;
}
} // namespace Grid_axes_label_style

// The settings of a whole grid, which `Grid_layer::apply_grid_properties` hands to the renderers of
// its levels. The public `Grid` sets only `text_scale`; apps reach none of them. One that they are
// to reach gets a setter there, and its line in `QmlGrid`. Offsets are in points, from the edge of
// the view to the axes of the labels.
enum class Grid_property_tag : std::int32_t {
    animation_flags = 0,   // Grid_animation_flags; at first lines and labels are kept
    mgrs_label_style = 1,  // Grid_axes_label_style; at first, and on polar maps, intersections
    mgrs_label_format = 2, // 0: five digits; 1, at first: five for 100 m and else two; others: two
    mgrs_label_offset = 3, // 20 at first
    lat_lon_label_style = 4,  // Grid_axes_label_style; at first left and bottom
    lat_lon_label_format = 5, // 1: degrees, minutes and seconds; others, as at first: decimal
    lat_lon_label_offset = 6, // 30 at first
    text_scale = 7,           // at first the screen's pixels per inch by 96
};

using Grid_properties = std::unordered_map<Grid_property_tag, Values::Variant>;

// Leaves `value` alone if the tag is missing.
template <class Number>
void read_grid_property(const Grid_properties& properties, Grid_property_tag tag, Number& value) {
    if (const auto found = properties.find(tag); found != properties.end())
        value = found->second.value_as_number<Number>();
}

} // namespace Vorl_runtimecore::Map_renderer

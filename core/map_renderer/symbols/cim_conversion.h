#pragma once

#include "core/cim_rasterizer/model/text_info.h"
#include "core/cim_rasterizer/model/types.h"
#include "core/map_renderer/symbols/symbol.h"

#include <tuple>

// The CIM symbols that draw the symbols of the REST interface. Lengths are in points, angles in
// degrees clockwise. What would be invisible adds no layer.
namespace Vorl_runtimecore::Map_renderer {

// Dashes and their gaps are twice the width long.
void add_stroke_layer(Cim_rasterizer::Symbol& target, Color_RGBA color, double width,
                      Simple_line_symbol_style style,
                      Cim_rasterizer::Cap_type cap = simple_line_cap);

// Hatching repeats every 7.5 points.
void add_fill_layer(Cim_rasterizer::Symbol& target, Color_RGBA color,
                    Simple_fill_symbol_style style);

Cim_symbol_ptr build_fill_symbol(Color_RGBA fill_color, Color_RGBA outline_color,
                                 double outline_width);

// All that the picture of a simple marker depends on.
struct Marker_look {
    // For the key of the picture. This does not compile while it lacks a member.
    auto members() const {
        const auto& [style_, size_, color_, line_style_, line_width_, line_color_] = *this;
        return std::tie(style_, size_, color_, line_style_, line_width_, line_color_);
    }

    Simple_marker_symbol_style style;
    float size;
    Color_RGBA color;
    Simple_line_symbol_style outline_style = Simple_line_symbol_style::Null;
    float outline_width = 0; // drawn at most a third of the size wide
    Color_RGBA outline_color{};
};

Cim_symbol_ptr create_symbol_sms(const Marker_look& look, double angle = 0,
                                 Geometry::Point_2D offset = {0, 0});

// This says how large a picture is drawn, and where.
struct Picture_placement {
    float width = 0;
    float height = 0;
    int opacity = 255;
    double angle = 0;
    Geometry::Point_2D offset{};
    Geometry::Point_2D anchor{}; // as a Marker_symbol has it
};

// Anchors count pixels of 96 to the inch, however dense the screen.
inline constexpr double points_per_anchor_pixel = 0.75;

// Null without pixels, and without a size.
std::shared_ptr<Cim_rasterizer::Marker>
create_picture_marker(std::shared_ptr<HAL::Image_ARGB_32> image,
                      const Picture_placement& placement);

Cim_symbol_ptr create_symbol_pms(std::shared_ptr<HAL::Image_ARGB_32> image,
                                 const Picture_placement& placement);

void add_picture_fill_layer(Cim_rasterizer::Symbol& target,
                            std::shared_ptr<Cim_rasterizer::Marker> tile, double angle);

void add_text_layer(Cim_rasterizer::Symbol& target, std::string text,
                    const Cim_rasterizer::Font_info& font, const Cim_rasterizer::Text_info& info,
                    double angle, double x_offset, double y_offset);

} // namespace Vorl_runtimecore::Map_renderer

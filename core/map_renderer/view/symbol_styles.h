#pragma once

#include "core/map_renderer/view/fill_styles.h"
#include "core/map_renderer/view/line_styles.h"
#include "core/map_renderer/view/marker_styles.h"

#include <cstdint>

// The kinds and styles of symbols, for everything that draws them.
namespace Vorl_runtimecore::Map_renderer {

// The high bits name the family, the low byte the member.
enum class Symbol_type : std::int32_t {
    none = -1,
    marker = 0x100,
    simple_marker = 0x102,
    picture_marker = 0x103,
    text = 0x104,
    texture_font = 0x105,
    line = 0x200,
    simple_line = 0x201,
    fill = 0x400,
    simple_fill = 0x401,
    picture_fill = 0x402,
    composite = 0x1000,
    cim = 0x2100, // counts as a marker
};

constexpr bool is_of_family(Symbol_type type, Symbol_type family) {
    return type != Symbol_type::none && (int(type) & int(family)) == int(family);
}

// What a marker's angle is measured against.
enum class Marker_angle_alignment : std::int32_t { screen, map };

} // namespace Vorl_runtimecore::Map_renderer

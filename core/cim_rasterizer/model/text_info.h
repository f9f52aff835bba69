#pragma once

#include "core/cim_rasterizer/model/color.h"

#include <string>
#include <tuple>

namespace Vorl_runtimecore::Cim_rasterizer {

// This says which font a text is set in.
struct Font_info {
    enum Flag : std::uint32_t {
        bold = 1,
        italic = 2,
        underline = 4,
        strikethrough = 8,
        antialiased = 16,
    };

    std::string family_name;
    float size = 15; // points
    std::uint32_t flags = antialiased;

    bool has_flag(Flag flag) const { return flags & flag; }
    void set_flag(Flag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    friend bool operator==(const Font_info&, const Font_info&) = default;
};

// This says how a text is aligned to its anchor and painted.
struct Text_info {
    enum class Horizontal_alignment : std::int32_t { left, center, right, justify };
    enum class Vertical_alignment : std::int32_t { bottom, middle, top, baseline };

    Horizontal_alignment horizontal_alignment = Horizontal_alignment::center;
    Vertical_alignment vertical_alignment = Vertical_alignment::middle;
    float border_line_size = 0; // points
    Color_RGBA color = opaque_black;
    Color_RGBA border_line_color = opaque_white;
    Color_RGBA background_color;
    bool right_to_left = false;

    // All of them, for keys. A new member does not compile until it is here, too.
    auto members() const {
        const auto& [horizontal, vertical, halo, text, halo_color, background, direction] = *this;
        return std::tie(horizontal, vertical, halo, text, halo_color, background, direction);
    }

    friend bool operator==(const Text_info&, const Text_info&) = default;
};

} // namespace Vorl_runtimecore::Cim_rasterizer

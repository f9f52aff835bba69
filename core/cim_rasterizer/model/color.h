#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Cim_rasterizer {

// This is the colour of symbols. Its channels are not multiplied by alpha.
struct Color_RGBA {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t alpha = 0;

    // In the word, red has the lowest eight bits and alpha the highest.
    static constexpr Color_RGBA from_word(std::uint32_t word) {
        return {std::uint8_t(word), std::uint8_t(word >> 8), std::uint8_t(word >> 16),
                std::uint8_t(word >> 24)};
    }
    constexpr std::uint32_t to_word() const {
        return red | green << 8 | blue << 16 | std::uint32_t(alpha) << 24;
    }

    constexpr bool is_transparent() const { return alpha == 0; }

    friend constexpr bool operator==(Color_RGBA, Color_RGBA) = default;
};

inline constexpr Color_RGBA opaque_black{0, 0, 0, 255};
inline constexpr Color_RGBA opaque_white{255, 255, 255, 255};

// Pairs of an old colour and the new one that a picture shows in its place.
using Color_substitutions = std::vector<std::pair<Color_RGBA, Color_RGBA>>;

} // namespace Vorl_runtimecore::Cim_rasterizer

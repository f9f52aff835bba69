#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Raster {

// One pixel of a 32-bit bitmap: 0xAARRGGBB, the colours multiplied by alpha. In memory the bytes
// are blue, green, red, alpha.
using Pixel = std::uint32_t;

constexpr Pixel pack_pixel(unsigned alpha, unsigned red, unsigned green, unsigned blue) {
    return alpha << 24 | red << 16 | green << 8 | blue;
}

// A colour whose channels are not multiplied by alpha; transparent by default.
struct Color {
    // From and to the word that holds red in its lowest byte and alpha in its highest.
    static constexpr Color from_word(std::uint32_t word) {
        return {std::uint8_t(word), std::uint8_t(word >> 8), std::uint8_t(word >> 16),
                std::uint8_t(word >> 24)};
    }
    constexpr std::uint32_t word() const { return pack_pixel(alpha, blue, green, red); }

    static constexpr Color black() { return {0, 0, 0, 255}; }
    static constexpr Color white() { return {255, 255, 255, 255}; }

    constexpr bool is_transparent() const { return alpha == 0; }
    constexpr Color with_alpha(std::uint8_t value) const { return {red, green, blue, value}; }

    constexpr Pixel premultiplied() const {
        const auto scale = [this](unsigned channel) { return (channel * alpha + 127) / 255; };
        return pack_pixel(alpha, scale(red), scale(green), scale(blue));
    }

    bool operator==(const Color&) const = default;

    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t alpha = 0;
};

} // namespace Vorl_runtimecore::Raster

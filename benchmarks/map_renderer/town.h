#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

// The town's buildings and streets in Web Mercator, with their styles, for either library to draw.
struct Town_layer {
    using Color = std::array<std::uint8_t, 4>;

    Color fill;   // transparent for lines
    Color stroke; // with round caps and joins
    double width; // pixels
    bool dashed;  // dashes and gaps twice the width long
    std::vector<std::vector<std::array<double, 2>>> paths;
};

struct Town_view {
    static constexpr int pixels = 2048;

    double x;
    double y;
    double units_per_pixel;
};

// Returns what draws one picture. With `count`, that returns the sum of its alpha values.
std::function<std::uint64_t(bool count)> prepare_mapnik(const std::vector<Town_layer>& layers,
                                                        const Town_view& view);

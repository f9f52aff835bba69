#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

// These are named points and lines in a square view, for either library to label in DejaVu Sans:
// the points above and to the right, the lines along themselves.
struct Label_scene {
    static constexpr int pixels = 2048;
    static constexpr int font_pixels = 12;

    struct Feature {
        std::string name;
        std::vector<std::array<double, 2>> points;
    };

    std::vector<Feature> places;
    std::vector<Feature> streets;
    std::array<double, 2> centre{};
    double units_per_pixel = 1;
};

// Returns what labels the scene once. The library cannot place labels without drawing them.
std::function<void()> prepare_mapnik(const Label_scene& scene);

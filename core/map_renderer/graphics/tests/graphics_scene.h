#pragma once

#include "core/map_renderer/canvas/tests/test_canvas.h"
#include "core/map_renderer/graphics/graphics_canvas_layer.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "testing/map/offscreen_map.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {

inline constexpr Color_RGBA red_ink{255, 0, 0, 255};
inline constexpr Color_RGBA green_ink{0, 255, 0, 255};
inline constexpr Color_RGBA blue_ink{0, 0, 255, 255};
inline constexpr Raster::Pixel no_pixel = 0xff000000;
inline constexpr Raster::Pixel red_pixel = 0xffff0000;
inline constexpr Raster::Pixel green_pixel = 0xff00ff00;
inline constexpr Raster::Pixel blue_pixel = 0xff0000ff;

// 20 pixels wide.
inline std::shared_ptr<Simple_marker_symbol> square_in(Color_RGBA color) {
    return Simple_marker_symbol::create(Simple_marker_symbol::Style::Square, 15, color);
}

// This scene is a map with one layer of graphics: one map unit to the pixel, the origin in the
// middle, y upwards.
struct Graphics_scene {
    using Hits = std::vector<std::int64_t>;

    explicit Graphics_scene(bool on_gpu, int reference = 3857) {
        if (on_gpu)
            layer = Graphics_layer::create(nullptr);
        else
            layer = Graphics_canvas_layer::create(nullptr);
        layer->initialize(nullptr, nullptr, nullptr);
        map.show(reference, {0, 0}, 1);
        map->add_layer(layer);
    }

    int add(Shape_ptr geometry, Symbol_ptr symbol, Values::Attribute_map attributes = {}) {
        const auto graphic = Graphic_2D::create(std::move(symbol), std::move(geometry));
        graphic->set_attributes(std::move(attributes));
        return layer->add_graphic(graphic);
    }

    // Once the map has come to rest.
    Raster::Pixel at(int x, int y) {
        map.settle();
        return map.pixel(200 + x, 150 - y);
    }

    // By a queued test.
    Hits hits_at(int x, int y, std::size_t maximum = 0, std::size_t diameter = 2) {
        const auto is_done = std::make_shared<std::atomic<bool>>(false);
        const auto request = layer->hit_test(
            Hit_testable::construct_circle(200 + x, 150 - y, diameter),
            [is_done](const auto&) { *is_done = true; }, maximum);
        map.step_until([&] { return is_done->load(); });
        return request->results;
    }

    std::shared_ptr<Graphics_container> layer;
    Testing::Offscreen_map map{400, 300};
};

// The parameter says whether the GPU draws the layer.
struct Either_graphics_layer : testing::TestWithParam<bool>, Graphics_scene {
    Either_graphics_layer() : Graphics_scene(GetParam()) {}
};

} // namespace Vorl_runtimecore::Map_renderer

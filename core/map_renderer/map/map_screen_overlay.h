#pragma once

#include "core/hal/image_renderers.h"
#include "core/map_renderer/view/display_properties.h"

#include <mutex>

namespace Vorl_runtimecore::Map_renderer {

// A picture that keeps its place at an edge of the view, whatever the map does. Lengths are in
// points. Any thread may change it.
class Map_screen_overlay : public HAL::Graphics_hardware_resource,
                           public HAL::Id_generator<Map_screen_overlay> {
    struct Private_key {};

public:
    enum class Placement {
        lower_left,
        left,
        upper_left,
        top,
        upper_right,
        right,
        lower_right,
        bottom
    };

    // As large as the image would be at 96 pixels per inch. A lower `z_value` is drawn first.
    static std::shared_ptr<Map_screen_overlay> create(std::shared_ptr<HAL::Image_ARGB_32> image,
                                                      Placement placement, int z_value);

    Map_screen_overlay(Private_key, std::shared_ptr<HAL::Image_ARGB_32> image, Placement placement,
                       int z_value);

    void print(std::ostream& out) const override {
        print_(out, "Map_screen_overlay", id(), {texture_.get()});
    }

    bool visible() const { return visible_; }
    Placement placement() const { return placement_; }
    int z_value() const { return z_value_; }
    unsigned vertical_margins() const { return vertical_margins_; }
    unsigned horizontal_margins() const { return horizontal_margins_; }
    unsigned width() const { return width_; }
    unsigned height() const { return height_; }

    void set_visible(bool visible) { change_(visible_, visible); }
    void set_placement(Placement placement) { change_(placement_, placement); }
    void set_z_value(int z_value) { change_(z_value_, z_value); }
    void set_vertical_margins(unsigned points) { change_(vertical_margins_, points); }
    void set_horizontal_margins(unsigned points) { change_(horizontal_margins_, points); }
    void set_width(unsigned points) { change_(width_, points); }
    void set_height(unsigned points) { change_(height_, points); }

    // Whether it has changed since it was last drawn.
    bool dirty() const { return dirty_; }

    // On the render thread.
    void draw(const HAL::Device_ptr& device, const Display_properties& display,
              HAL::Screen_image_renderer& renderer, float opacity);

    // Gives up the texture, if there is one; the next draw makes another.
    std::shared_ptr<HAL::Texture> release_graphics_hardware_resources();

private:
    template <class Value>
    void change_(std::atomic<Value>& setting, Value value) {
        if (setting.exchange(value) != value)
            dirty_ = true;
    }

    const std::shared_ptr<HAL::Image_ARGB_32> image_;
    std::atomic<bool> visible_ = true;
    std::atomic<Placement> placement_;
    std::atomic<int> z_value_;
    std::atomic<unsigned> horizontal_margins_ = 50;
    std::atomic<unsigned> vertical_margins_ = 50;
    std::atomic<unsigned> width_ = 0;
    std::atomic<unsigned> height_ = 0;
    std::atomic<bool> dirty_ = false;

    std::mutex texture_mutex_;
    std::shared_ptr<HAL::Texture> texture_;
};

// With the image's first row at t = 0. Null for null and on failure.
std::shared_ptr<HAL::Texture> create_texture(const HAL::Device_ptr& device,
                                             const std::shared_ptr<HAL::Image_ARGB_32>& image);

} // namespace Vorl_runtimecore::Map_renderer

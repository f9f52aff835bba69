#pragma once

#include "core/labeling/layout/footprint.h"
#include "core/map_renderer/grids/grid_properties.h"
#include "core/map_renderer/layers/drawable.h"
#include "core/map_renderer/layers/layer_2d.h"

namespace Vorl_runtimecore::Map_renderer {

class Grid_renderer;

// The grid layer draws a coordinate grid over a map's other layers, in the map's spatial reference:
// give it to `Map::set_grid`. It has a renderer for each level of the grid, the coarsest first.
//
// Any thread may use it. Lines and labels are built by the pulse, and only when the view has left
// what was built before; neither the pulse nor a change of style waits for a frame.
class Grid_layer final : public Layer_2D, public Drawable {
    struct Private_key {};

public:
    using Renderers = std::vector<std::shared_ptr<Grid_renderer>>;

    enum class Grid_type : std::int32_t {
        none = 0,
        map = 1,  // the map's own coordinates
        utm = 2,  // the zones
        mgrs = 3, // the zones, 100 km, 10 km, 1 km and 100 m
        usng = 4, // the same, over the United States only

        // The named circles, and the graticule. Apps get the last one, in decimal degrees.
        lat_lon_decimal_degrees = 5,
        lat_lon_degrees_minutes_seconds = 6,
        lat_lon = 7,
    };

    static constexpr int all_levels = -1;

    // With the first `level_count` levels; null for no type, and for MGRS or USNG without levels.
    static std::shared_ptr<Grid_layer> create(Grid_type type, int level_count) {
        return create(type, {}, level_count);
    }

    // Each of `styles` replaces all of its level's default but the scale ranges; the map's own grid
    // takes the second. With any styles, `all_levels` means one for each.
    static std::shared_ptr<Grid_layer> create(Grid_type type, const std::vector<Grid_style>& styles,
                                              int level_count);

    Grid_layer(Private_key, Renderers renderers);

    void apply_grid_properties(const Grid_properties& properties) const;

    int level_count() const { return int(renderers_.size()); }

    // These throw Invalid_argument_exception for a level that the grid lacks.
    Grid_style style(int level) const;
    void set_style(int level, const Grid_style& style);

    // What its labels cover in that view, so that others can keep off. The number tells one state
    // of the labels from another, also of another grid; it is 0 for none.
    std::vector<Labeling::Rect> label_areas(const Display_properties& display) const;
    std::uint64_t labels_state() const { return labels_state_; }

    // Not to be used while a map pulses the layer.
    const Renderers& renderers() const { return renderers_; }

    bool render_properties_required() const override { return effective_visible(); }
    bool check_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) override {
        return verify_spatial_reference(map_spatial_reference);
    }
    bool prepare(Render_properties_ptr& render_properties,
                 const Display_properties_ptr& display) override;
    void draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
              const Display_properties_ptr& display) override;
    void release_graphics_hardware_resources() override;
    bool init_graphics_hardware_resources_(const HAL::Device_ptr&) override { return true; }
    void lock_drawable_to_map_binding_() override { lock_map_binding_(); }
    void unlock_drawable_to_map_binding_() override { unlock_map_binding_(); }

private:
    class Grid_render_properties;

    void on_unbind_from_map_() override;
    bool try_initialize_(const Map& map);
    Grid_renderer& renderer_at_(int level) const;

    const Renderers renderers_;

    mutable std::mutex mutex_; // for the renderers, but not their `draw`, and for what follows
    bool renderers_initialized_ = false;
    bool was_interacting_ = false;
    std::atomic<std::uint64_t> labels_state_ = 0;
};

// A grid layer with these properties applied, or null.
std::shared_ptr<Grid_layer> create(Grid_layer::Grid_type type, const Grid_properties& properties,
                                   const std::vector<Grid_style>& styles, int level_count);

} // namespace Vorl_runtimecore::Map_renderer

#pragma once

#include "core/map_renderer/canvas/canvas_layer.h"
#include "core/map_renderer/graphics/graphic_index.h"
#include "core/map_renderer/graphics/graphics_container.h"

namespace Vorl_runtimecore::Map_renderer {

// This layer has its graphics drawn on the processor. A change redraws only the area around its
// graphic, and a pass holds the lock only while it lists what lies in its areas.
//
// While it is not selectable, changing the selection throws Internal_error_exception; and
// `select_graphics` selects none if one id is unknown, but throws.
class Graphics_canvas_layer final : public Canvas_layer, public Graphics_container {
    struct Private_key {};

public:
    // `callback` may be null.
    static std::shared_ptr<Graphics_canvas_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback);
    Graphics_canvas_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback);

    // `replace_graphics` throws before any change: Null_value_exception for an empty map, and
    // Null_ptr_exception for a null graphic.
    void replace_graphics(const std::map<int, Graphic_ptr>& graphics) override;

    // False also clears the selection.
    void set_selectable(bool selectable) override;

    Geometry::Envelope_2D get_fringe() const override;
    bool has_selection() const override { return selected_count_ > 0; }
    bool is_drawable_() const override { return graphics_count() > 0; }
    void request_data_(const Display_properties_ptr& display) override;

    using Canvas_layer::load_items_for_display_;
    void load_items_for_display_(Item::Queue& queue, const Pass_ptr& pass,
                                 const std::vector<Geometry::Envelope_2D>& envelopes) override;

    void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                        const std::shared_ptr<HAL::Image_ARGB_32>& image) override;

private:
    // The box of a geometry, and how far the symbol reaches beyond it, in points.
    struct Footprint {
        Geometry::Envelope_2D box;
        Geometry::Envelope_2D reach{0, 0, 0, 0};
    };

    struct Drawn {
        Graphic_2D_ptr graphic;
        Footprint footprint;
    };

    bool on_bind_to_map_() override;
    void on_unbind_from_map_() override;
    void on_graphic_changed_(const Graphic_2D_ptr& graphic, Change change) override;
    void on_graphic_leaving_(Graphic_2D& graphic, const Graphic_2D_ptr& successor) override;
    void on_all_looks_changed_() override;
    void on_time_filtered_() override { set_dirty(); }
    Look look_of_(const Graphic_2D_ptr& graphic) const override;
    std::vector<std::int64_t> hit_test_(const Hit_test_request_details& request,
                                        const Display_properties_ptr& display) override;

    // With `mutex_` held.
    Footprint footprint_of_(const Graphic_2D_ptr& graphic) const;
    void measure_(Drawn& drawn);
    std::vector<const Graphic_2D_ptr*> find_in_order_(std::span<const Geometry::Envelope_2D> areas,
                                                      double world_width) const;

    void redraw_(const Footprint& footprint);

    // Guarded by `mutex_`. The lines of tracks are in both.
    std::unordered_map<int, Drawn> drawn_;
    Graphic_index index_;

    // Taken last, and only for a moment.
    mutable std::mutex region_mutex_;
    Geometry::Envelope_2D fringe_{0, 0, 0, 0};
    Footprint changed_; // since the last pulse

    std::atomic<bool> has_new_images_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer

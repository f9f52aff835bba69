#pragma once

#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/view/display_properties.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

// A pick helper says whether a geometry, drawn with its symbol, touches an area of the screen: it
// draws it into a bitmap of just that area, and looks. It serves one hit test, on one thread.
class Pick_helper {
public:
    // How the layer draws markers on a turned map.
    enum class Dynamic_graphics_mode {
        none = 0,           // they turn with the map
        screen_offsets = 1, // they keep their direction on the screen, and so do their offsets
        turned_offsets = 2, // the same, but their offsets turn with their angles
        canvas = 3,         // as `push_upright_symbols` does
    };

    // `pick_path` is in screen pixels; `scale_factor` enlarges the symbols. Throws
    // Internal_error_exception for an area that is too large.
    Pick_helper(const Raster::Path& pick_path, Display_properties_ptr display, double scale_factor,
                bool anti_alias, Dynamic_graphics_mode mode);

    // The map's, without which its y axis points to the north.
    void set_reference(Spatial_reference_ptr reference) { reference_ = std::move(reference); }

    // The box around the area, on the map.
    const Geometry::Envelope_2D& pick_envelope() const { return pick_envelope_; }

    // With the symbol turned by a further `angle`, in degrees clockwise. False for null.
    bool test(const std::shared_ptr<Geometry::Geometry>& geometry, Symbol_ptr symbol, float angle);

private:
    bool is_dynamic_() const {
        return mode_ == Dynamic_graphics_mode::screen_offsets ||
               mode_ == Dynamic_graphics_mode::turned_offsets;
    }
    void allow_for_rotation_(Symbol_ptr& symbol, float& angle) const;
    double allow_for_parts_(const Symbol& symbol, const Geometry::Geometry& geometry,
                            float& angle) const;
    bool take_hit_();

    const Display_properties_ptr display_;
    const Dynamic_graphics_mode mode_;
    const double scale_factor_;
    Spatial_reference_ptr reference_;
    Geometry::Envelope_2D pick_envelope_;
    Raster::Bitmap bitmap_; // with the y axis up
    Raster::Bitmap mask_;   // empty if the area is all of the bitmap
    Canvas_draw_helper painter_;
};

} // namespace Vorl_runtimecore::Map_renderer

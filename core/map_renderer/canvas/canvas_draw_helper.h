#pragma once

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/map_renderer/canvas/display_list.h"
#include "core/map_renderer/symbols/symbol.h"

#include <functional>

namespace Vorl_runtimecore::Map_renderer {

// This helper draws CIM symbols into a bitmap, on the processor.
//
// It records what it is given, and paints it in batches: the picture is complete only after
// `finish`. It serves one job, and one thread at a time.
class Canvas_draw_helper final : public Cim_rasterizer::Symbol_draw_helper {
public:
    using Multi_path = Geometry::Multi_path;
    using Image_ptr = std::shared_ptr<Cim_rasterizer::Image>;

    // `target` and `cancelable`, which may be null, must outlive the helper.
    Canvas_draw_helper(Raster::Bitmap& target, bool anti_alias,
                       const Cancelable* cancelable = nullptr);

    // The target is still empty, and will have that size: `prepare` gives it its pixels, just
    // before the first of them is painted.
    void set_late_target(Raster::Size size, std::function<void()> prepare);

    // Whether the layers of symbols are painted by their levels, across all that is drawn within
    // one clip, and not one symbol after the other.
    void set_use_display_list(bool on) { by_levels_ = on; }

    // In pixels, to which thinner strokes are widened; 1 at first.
    void set_thinnest_stroke(double width) { thinnest_stroke_ = width; }

    // For a picture of one marker: it is drawn stroke by stroke, not from an image of its own.
    void set_rasterizing() { rasterizing_ = true; }

    // For the tile of a hatch that fills the target: moves its lines between the edges of pixels.
    void fit_hatch(const Cim_rasterizer::Marker& tile);

    // The glow around what is selected; its width is in points.
    void set_highlight(Color_RGBA color, float width);

    // For what is drawn next. Strokes, texts and images always glow when selected.
    void set_selected(bool selected, bool highlight_fills);

    // Unless transparent, this replaces the colours of fills, strokes and texts.
    void set_override_color(Color_RGBA color) { override_color_ = color; }

    // Narrows what is drawn from now on to a box on the map, and to copy 0 of a world of that
    // width, in place of the box before. An empty box clips nothing.
    void set_clip_envelope(Geometry::Envelope_2D box, double world_width);

    // Draws with clones of its own, so the symbols may be shared with other threads. Geometries
    // need no clipping: what lies outside the bitmap costs next to nothing.
    void draw_symbols(const Cim_symbol_list& symbols,
                      const std::shared_ptr<Geometry::Geometry>& geometry);

    // Paints what has been recorded; the second also the glow.
    void replay_display_list();
    void finish();

    void draw_solid_fill(const Multi_path& path, Color_RGBA color) override;

    // Throws Invalid_argument_exception unless the width is positive.
    void draw_stroke(const Multi_path& path, double width, Cim_rasterizer::Cap_type cap,
                     Cim_rasterizer::Join_type join, Color_RGBA color) override;

    void push_clip_path(const Multi_path& path) override;
    void pop_clip_path() override;

    // The tiles are fixed to the map, so they run on from one feature and one image to the next.
    bool supports_fill_textures() const override { return true; }
    void draw_textured_fill(const Multi_path& path,
                            const std::shared_ptr<Cim_rasterizer::Marker>& marker,
                            double angle) override;

    Geometry::Envelope_2D get_text_box(const std::string& text,
                                       const Cim_rasterizer::Font_info& font,
                                       const Cim_rasterizer::Text_info& info) override;
    void draw_text(const std::string& text, const Cim_rasterizer::Font_info& font,
                   const Cim_rasterizer::Text_info& info, const Placement& placement) override;
    void draw_image(const Image_ptr& image, const Placement& placement) override;

    // With a transparent border. Null for what covers nothing, or too much for an image to pay.
    Image_ptr rasterize_marker(const std::shared_ptr<Cim_rasterizer::Marker>& marker) override;
    Image_ptr rasterize_symbol(const Cim_symbol_ptr& symbol) override;

private:
    Raster::Path geometry_to_path_(const Multi_path& geometry, double reach) const;
    Raster::Point to_device_(Geometry::Point_2D point) const;
    Raster::Paint paint_of_(Color_RGBA color) const;
    int level_() const { return by_levels_ ? current_layer_index_ : 0; }
    double glow_pixels_() const;
    Raster::Size size_() const { return prepare_target_ ? late_size_ : target_.size(); }
    void record_(Display_list::Content content, const Raster::Paint& paint, bool is_fill);
    const Cim_symbol_ptr& own_clone_of_(const Cim_symbol_ptr& symbol);

    template <class Drawing>
    Image_ptr create_image_(Geometry::Envelope_2D envelope, bool is_picture, Drawing draw);

    Raster::Bitmap& target_;
    Raster::Size late_size_;
    std::function<void()> prepare_target_; // empty once it has been called
    const Cancelable* cancelable_;
    const bool anti_alias_;
    bool by_levels_ = false;
    double thinnest_stroke_ = 1;

    Color_RGBA override_color_;
    Color_RGBA highlight_color_;
    float highlight_width_ = 0;
    bool selected_ = false;
    bool highlight_fills_ = false;
    bool selection_outline_only_ = false; // strokes show only when selected
    bool rasterizing_pattern_ = false;

    Display_list display_list_;
    std::unique_ptr<Display_list::Highlighter> highlighter_;
    std::optional<Raster::Rect> clip_;
    std::vector<bool> clip_flags_; // for each push, whether it has clipped anything
    std::unordered_map<Cim_symbol_ptr, Cim_symbol_ptr> clones_;
};

} // namespace Vorl_runtimecore::Map_renderer

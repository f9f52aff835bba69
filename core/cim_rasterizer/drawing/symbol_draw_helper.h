#pragma once

#include "core/cim_rasterizer/model/overrides.h"
#include "core/cim_rasterizer/model/symbol.h"

#include <span>
#include <unordered_map>

namespace Vorl_runtimecore::Cim_rasterizer {

// This is a picture that was decoded, or that a marker or a symbol was rendered into.
struct Image {
    std::shared_ptr<HAL::Image_ARGB_32> pixels;
    std::int32_t alpha = 255;
    double width = 0; // points
    double height = 0;

    // Where the centre of a rendered marker lies, in pixels; for the back end that rendered it.
    float center_offset_x = 0;
    float center_offset_y = 0;
};

// This draws symbols: it runs their effects and placements and hands plain fills, strokes, texts
// and images to the back end that derives from it.
//
// Paths and anchors reach the back end in the coordinates of what is being drawn, which are those
// of the geometry or, within a marker, the marker's own; `to_dev_transfo` maps them to pixels. An
// instance belongs to one thread at a time, and stays usable after an exception.
class Symbol_draw_helper {
public:
    // This is where a text or an image goes. A text's offsets are in pixels and an image's in
    // points, both with y upward. An image's scale includes the reference-scale ratio.
    struct Placement {
        Point_2D anchor{};
        double scale = 1;
        double angle = 0; // radians, clockwise
        double offset_x = 0;
        double offset_y = 0;
    };

    virtual ~Symbol_draw_helper() = default;

    // Pixels per point; a negative y turns the upward axis of geometries downward.
    void set_device_scale(double x, double y);

    // In radians.
    void set_device_rotation(double angle);

    // The pixel that the world anchor is drawn at.
    void set_device_anchor(double x, double y);
    void set_world_anchor(Point_2D anchor) { world_anchor_ = anchor; }

    void set_geom_units_per_point(double units) { geom_units_per_point_ = units; }

    // The factor by which symbols grow at the present map scale.
    void set_ref_scale_ratio(double ratio) { ref_scale_ratio_ = ratio; }

    // The part of the world, in the geometries' coordinates, that can be seen; empty for all of it.
    // Dashes, waves, hatches and repeated markers then cost what is visible of them, and lie where
    // they would without it.
    void set_visible_area(const Envelope_2D& area) { visible_area_ = area; }

    // From what is being drawn to the coordinates of the geometries, and to pixels.
    Transformation_2D to_world_transfo() const;
    Transformation_2D to_dev_transfo() const;

    // Any of these may be null. Overrides are undone afterwards, and the geometry is not changed.
    void draw(const std::shared_ptr<Symbol>& symbol, const Geometry_ptr& geometry);
    void draw(const std::shared_ptr<Symbol>& symbol, const Geometry_ptr& geometry,
              const std::shared_ptr<Overrides>& overrides);

    // Draws a marker at the origin.
    void draw_marker(const std::shared_ptr<Marker>& marker);

    // What the back end renders of it, kept for as long as this lives: it must not change
    // meanwhile. Null if the back end renders nothing.
    std::shared_ptr<Image> get_marker_image(const std::shared_ptr<Marker>& marker);
    std::shared_ptr<Image> get_symbol_image(const std::shared_ptr<Symbol>& symbol);

    virtual void draw_solid_fill(const Multi_path& path, Color_RGBA color) = 0;

    // `width` is in pixels.
    virtual void draw_stroke(const Multi_path& path, double width, Cap_type cap, Join_type join,
                             Color_RGBA color) = 0;

    // Narrows the clip to the inside of the path, until the matching pop.
    virtual void push_clip_path(const Multi_path&) {}
    virtual void pop_clip_path() {}

    // Whether the back end wants hatches and marker fills, or dashes, waves and markers along a
    // line, as one repeating marker.
    virtual bool supports_fill_textures() const { return false; }
    virtual bool supports_stroke_textures() const { return false; }

    // Unless overridden these draw the marker over and over, and ignore the angle (degrees).
    virtual void draw_textured_fill(const Multi_path& path, const std::shared_ptr<Marker>& marker,
                                    double angle);
    virtual void draw_textured_stroke(const Multi_path& path,
                                      const std::shared_ptr<Marker>& marker);

    // The box in points, y upward, of the UTF-8 text when it is drawn at the origin.
    virtual Envelope_2D get_text_box(const std::string&, const Font_info&, const Text_info&) {
        return {};
    }
    virtual void draw_text(const std::string& text, const Font_info& font, const Text_info& info,
                           const Placement& placement) = 0;

    virtual void draw_image(const std::shared_ptr<Image>& image, const Placement& placement) = 0;

    // Draws the marker at `point`; `transformation` turns, scales and shifts it there, in points.
    virtual void draw_marker(const std::shared_ptr<Marker>& marker, Point_2D point,
                             const Transformation_2D& transformation);

    // A back end that renders these has them drawn as images where the size allows.
    virtual std::shared_ptr<Image> rasterize_marker(const std::shared_ptr<Marker>&) { return {}; }
    virtual std::shared_ptr<Image> rasterize_symbol(const std::shared_ptr<Symbol>&) { return {}; }

protected:
    // This is one level of symbols within symbols.
    struct Context {
        std::shared_ptr<Symbol> symbol;
        Geometry_ptr geometry;
        Envelope_2D envelope; // of `query_symbol_env_`, once it was asked for
    };

    Symbol_draw_helper() = default;

    // Whether the back end wants anything that the layer draws. The work for others is saved.
    virtual bool needs_(const Symbol_layer&) const { return true; }

    // Empties the two caches of images.
    void forget_images_() {
        marker_image_cache_.clear();
        symbol_image_cache_.clear();
    }

    // From points around the world anchor to pixels.
    const Transformation_2D& get_dev_transfo_() const { return dev_transfo_; }

    // For what is being drawn: its coordinate units, and the pixels, in one point of a symbol.
    double units_per_point_() const;
    double points_to_device_() const;

    // Null without a separation.
    std::shared_ptr<Geometry::Polyline> build_hatch_polyline_(const Hatch_pattern& hatch,
                                                              const Multi_path& path) const;

    // A back end sets this on an instance that renders into an image: it then uses no images.
    bool rasterizing_ = false;

    // The `index_` of the outermost symbol's layer that is being drawn.
    std::int32_t current_layer_index_ = -1;

    double device_scale_x_ = 1;
    double device_scale_y_ = -1;
    double device_rotation_ = 0;
    Point_2D device_anchor_{};
    Point_2D world_anchor_{};
    double geom_units_per_point_ = 1;
    double ref_scale_ratio_ = 1;
    Envelope_2D visible_area_;
    double rotation_override_ = 0; // degrees, clockwise
    double hatch_rotation_ = 0;    // the same for hatches

    // Whether overrides change a marker just now, so that no image of it may be kept or reused.
    bool markers_overridden_ = false;

    std::vector<Context> graphic_stack_;
    std::vector<double> units_per_point_stack_;
    std::vector<double> points_to_device_stack_;

    // While a marker is drawn: from its coordinates to points, and from there to the world.
    std::vector<Transformation_2D> transfo_stack_;
    Transformation_2D base_transfo_;

private:
    class Level;

    void update_dev_transfo_();
    bool is_inside_marker_() const { return !transfo_stack_.empty(); }
    bool may_use_images_() const;
    bool can_rasterize_symbol_(const Symbol& symbol) const;
    Envelope_2D get_window_(const Symbol& symbol, const Geometry::Geometry& geometry) const;
    Geometry_ptr adjust_arrow_width_(const Symbol& symbol, const Geometry_ptr& geometry) const;

    void draw_layers_(const Symbol& symbol, std::span<const Geometry_ptr> geometries);
    const Symbol_layer& choose_layer_(const Symbol_layer& layer, std::size_t position,
                                      const Geometry_ptr& geometry) const;
    void draw_layer_(const Symbol_layer& layer, const Geometry_ptr& geometry);
    void draw_fill_layer_(const Fill_layer& layer, const Multi_path& path);
    void draw_stroke_layer_(const Stroke_layer& layer, const Multi_path& path);
    void draw_marker_layer_(const Marker_layer& layer, const Geometry_ptr& geometry);
    void draw_placed_markers_(const Marker_layer& layer, const Geometry_ptr& geometry);
    void place_marker_(const Marker_layer& layer, Point_2D point, const Transformation_2D& turn,
                       bool follows_line);
    void draw_text_layer_(const Text_layer& layer, const Geometry_ptr& geometry);
    void draw_group_layer_(const Group_layer& layer, const Geometry_ptr& geometry);

    void draw_simple_marker_(const Simple_marker& marker);
    void draw_vector_marker_(const Vector_marker& marker);
    void draw_character_marker_(const Character_marker& marker);
    void draw_picture_marker_(const Picture_marker& marker);

    template <class Function>
    void for_each_label_(const Text_placement& placement, const Geometry_ptr& geometry,
                         Function function);
    void resolve_alignments_(const Symbol_layers& layers);
    Envelope_2D lay_out_(const Symbol_layers& layers);
    Envelope_2D get_layer_box_(const Symbol_layer& layer);
    Point_2D get_align_offset_(const Boxed_layer& layer) const;
    Envelope_2D query_symbol_env_();

    Transformation_2D dev_transfo_{1, 0, 0, 0, -1, 0};
    Envelope_2D window_; // outside it the present symbol leaves no visible trace; empty if unknown
    int marker_graphic_depth_ = 0;

    // What the enclosing group layers add to the place of their children.
    std::vector<Point_2D> align_offset_stack_;
    std::vector<Transformation_2D> internal_transfo_stack_;

    // The keys are held, or a new object at the address of an old one would get its image.
    std::unordered_map<std::shared_ptr<Marker>, std::shared_ptr<Image>> marker_image_cache_;
    std::unordered_map<std::shared_ptr<Symbol>, std::shared_ptr<Image>> symbol_image_cache_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer

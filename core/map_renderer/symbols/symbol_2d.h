#pragma once

#include "core/geometry/model/geometry.h"
#include "core/map_renderer/symbols/symbol.h"

namespace Vorl_runtimecore::Common {
class JSON_string_writer;
}

namespace Vorl_runtimecore::Raster {
class Bitmap;
}

namespace Vorl_runtimecore::Map_renderer {

// The name of a CIM symbol whose strokes are drawn only for a selected feature.
inline constexpr std::string_view null_line_name = "__slss_null__";

// This is the base of all symbols of a flat map. It makes them, and draws their legend swatches.
class Symbol_2D : public Symbol {
public:
    // With its defaults. Null for a family, a composite and a texture font symbol.
    static std::shared_ptr<Symbol_2D> create(Symbol_type type);

    // The symbol that a REST object describes. Null, with the parser where it was, for anything
    // else than an object of a known "type". Throws what `from_JSON` does.
    static std::shared_ptr<Symbol_2D> create(Common::JSON_parser& parser);
    static std::shared_ptr<Symbol_2D> create(std::string_view json);

    // A picture of the symbol on `geometry`, whose coordinates are pixels from the picture's
    // middle, y upwards; on a point, the drawing is centred. `resolution` is in pixels per inch,
    // the screen's unless positive. Throws Internal_error_exception for a size that cannot be had.
    std::shared_ptr<Raster::Bitmap>
    get_legend_swatch(const std::shared_ptr<Geometry::Geometry>& geometry, int width, int height,
                      Color_RGBA background, float resolution) const;

    // The same on a point, a diagonal or a rectangle that just fits. Throws
    // Invalid_argument_exception for an unknown type.
    std::shared_ptr<Raster::Bitmap> get_legend_swatch(Geometry::Geometry_type type, int width,
                                                      int height, Color_RGBA background,
                                                      float resolution) const;

    // `point` minus `origin`; with `wrap`, the short way around a world of that width.
    static Geometry::Point_2D compute_relative_point_(Geometry::Point_2D point,
                                                      Geometry::Point_2D origin, double world_width,
                                                      bool wrap);

protected:
    using Symbol::Symbol;
};

// A marker symbol stands at a point. Its offsets lead to the right and upwards.
class Marker_symbol : public Symbol_2D {
public:
    float width() const { return width_; }
    float height() const { return height_; }
    virtual void set_width(float width) { change_(width_, width); }
    virtual void set_height(float height) { change_(height_, height); }

    double angle() const { return angle_; }
    void set_angle(double angle) { change_(angle_, angle); }
    Marker_angle_alignment alignment() const { return alignment_; }
    void set_alignment(Marker_angle_alignment alignment) { change_(alignment_, alignment); }

    float xoffset() const { return xoffset_; }
    float yoffset() const { return yoffset_; }
    void set_xoffset(float offset) { change_(xoffset_, offset); }
    void set_yoffset(float offset) { change_(yoffset_, offset); }
    void set_offset(float x, float y) {
        set_xoffset(x);
        set_yoffset(y);
    }

    float xanchor() const { return xanchor_; }
    float yanchor() const { return yanchor_; }
    void set_xanchor(float anchor) { change_(xanchor_, anchor); }
    void set_yanchor(float anchor) { change_(yanchor_, anchor); }

    // Whether the GPU keeps an image of the glow around the marker, for when it is selected.
    bool has_halo() const { return has_halo_; }
    void set_has_halo(bool has_halo) { has_halo_ = has_halo; }

protected:
    Marker_symbol(Symbol_type type, Color_RGBA color, int size)
        : Symbol_2D(type, color), width_(float(size)), height_(float(size)) {}

    // The first reads the value of a member that says where the marker stands; it ignores others.
    void read_placement_(std::string_view name, Common::JSON_parser& parser);
    void write_placement_(Common::JSON_string_writer& json) const;

    float width_;
    float height_;

private:
    Marker_angle_alignment alignment_ = Marker_angle_alignment::screen;
    double angle_ = 0;
    float xoffset_ = 0;
    float yoffset_ = 0;
    float xanchor_ = 0;
    float yanchor_ = 0;
    bool has_halo_ = true;
};

// A line symbol follows a path or an outline.
class Line_symbol : public Symbol_2D {
public:
    float width_points() const { return width_points_; }
    void set_width_points(float width) { change_(width_points_, width); }

    // On the screen, rounded up to half a pixel; the second counts tenths.
    float width_pixels() const;
    int width_sub_pixels() const;

protected:
    Line_symbol(Symbol_type type, Color_RGBA color, float width_points)
        : Symbol_2D(type, color), width_points_(width_points) {}

private:
    float width_points_;
};

// A fill symbol covers an area, and may draw its outline.
class Fill_symbol : public Symbol_2D {
public:
    // May be null. It is shared, and a later change of it shows only after `set_dirty`.
    const std::shared_ptr<Line_symbol>& outline() const { return outline_.symbol; }
    void set_outline(std::shared_ptr<Line_symbol> outline);

protected:
    Fill_symbol(Symbol_type type, Color_RGBA color) : Symbol_2D(type, color) {
        set_scale_dependent(true);
    }

    // Throws Invalid_argument_exception with `failure` unless the value is a line symbol.
    void read_outline_(Common::JSON_parser& parser, const char* failure);

    void add_outline_layers_(Cim_rasterizer::Symbol& target,
                             Internal_symbol_use_case use_case) const;

private:
    Owned_symbol<Line_symbol> outline_;
};

} // namespace Vorl_runtimecore::Map_renderer

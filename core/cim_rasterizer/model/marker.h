#pragma once

#include "core/cim_rasterizer/model/types.h"

#include <string>

namespace Vorl_runtimecore::Cim_rasterizer {

enum class Marker_type : std::int32_t { simple, vector, character, picture };

// This is a figure that is drawn at a point. Sizes and offsets are in points with y upward, angles
// in degrees. Fields of integer type hold values of the literal tables in property_defs.h.
class Marker {
public:
    static constexpr std::int32_t relative_units = 1;

    virtual ~Marker() = default;

    virtual std::unique_ptr<Marker> create_instance() const = 0;
    std::unique_ptr<Marker> clone() const;

    // Copies deeply. Throws std::invalid_argument for a target of another type.
    virtual void copy_to(Marker& target) const = 0;

    virtual Marker_type get_marker_type() const = 0;

    // NaN if there is none.
    virtual Point_2D anchor_point() const { return anchor_point_; }

    // Turns a relative anchor point that is given in percent into fractions.
    void normalize_cim_anchor_point();

    // What the marker covers around the point that it is drawn at, unless another box was set.
    virtual Envelope_2D get_envelope() const = 0;
    void set_envelope(const Envelope_2D& envelope) { envelope_ = envelope; }

    // The points in one unit of the marker's own coordinates.
    virtual double get_resize_factor() const { return 1; }

    // Whether the marker is outlined in one single colour, and in which.
    virtual bool get_border_color(Color_RGBA&) const { return false; }

    // The marker's rotation, followed by its offsets.
    Transformation_2D get_rotation_and_offset() const;

    double size_ = 0;
    double rotation_ = 0;
    bool rotate_clockwise_ = true;
    Point_2D anchor_point_{Geometry::quiet_nan, Geometry::quiet_nan};
    std::int32_t anchor_point_units_ = 0;
    bool scale_strokes_and_fills_ = false;
    std::int32_t dominant_size_axis_3D_ = 0;
    double angle_x_ = 0;
    double angle_y_ = 0;
    double offset_x_ = 0;
    double offset_y_ = 0;
    double offset_z_ = 0;
    std::string identifier_;
    Envelope_2D envelope_;

protected:
    Marker() = default;
    Marker(const Marker&) = default;
    Marker& operator=(const Marker&) = default;

    // The envelope of a centred box of this size.
    Envelope_2D get_box_envelope_(double width, double height) const;
};

// This marker is a circle or a square.
class Simple_marker final : public Marker {
public:
    static constexpr std::int32_t circle = 0;
    static constexpr std::int32_t square = 1;

    std::unique_ptr<Marker> create_instance() const override;
    void copy_to(Marker& target) const override;
    Marker_type get_marker_type() const override { return Marker_type::simple; }
    Envelope_2D get_envelope() const override;
    bool get_border_color(Color_RGBA& color) const override;

    Color_RGBA fill_color_;
    Color_RGBA outline_color_;
    double outline_width_ = 0;
    std::int32_t simple_marker_type_ = circle;
};

// This marker is a list of graphics, each a geometry with the symbol that draws it. A bad index
// throws std::out_of_range.
class Vector_marker final : public Marker {
public:
    std::unique_ptr<Marker> create_instance() const override;

    // The target keeps its graphics in front of the copies.
    void copy_to(Marker& target) const override;
    Marker_type get_marker_type() const override { return Marker_type::vector; }
    Point_2D anchor_point() const override;
    Envelope_2D get_envelope() const override;
    double get_resize_factor() const override;
    bool get_border_color(Color_RGBA& color) const override;

    // From the coordinates of the graphics to points around the place that the marker stands at.
    Transformation_2D get_graphics_transformation() const;

    void add_graphic(Geometry_ptr geometry, std::shared_ptr<Symbol> symbol);
    void insert_graphic(std::size_t index, Geometry_ptr geometry, std::shared_ptr<Symbol> symbol);
    std::size_t get_graphic_count() const { return graphics_.size(); }
    const Geometry_ptr& get_graphic_geometry(std::size_t index) const;
    const std::shared_ptr<Symbol>& get_graphic_symbol(std::size_t index) const;
    void remove_graphic(std::size_t index);
    void remove_graphics() { graphics_.clear(); }

    // The box of the graphics whose height the marker's size stands for; may be empty.
    Envelope_2D frame_;

private:
    struct Graphic {
        Geometry_ptr geometry;
        std::shared_ptr<Symbol> symbol;
    };
    std::vector<Graphic> graphics_;
};

// This marker is one character of a font.
class Character_marker final : public Marker {
public:
    std::unique_ptr<Marker> create_instance() const override;
    void copy_to(Marker& target) const override;
    Marker_type get_marker_type() const override { return Marker_type::character; }
    Envelope_2D get_envelope() const override;

    std::string font_family_name_;
    std::string font_style_name_;
    std::int32_t character_index_ = 33;
    std::shared_ptr<Symbol> symbol_; // gives the glyph its colour and its outline
    double scale_x_ = 1;
    double depth_3D_ = 1;
    bool vertical_orientation_3D_ = true;
};

// This marker is a picture. Copies share the image.
class Picture_marker final : public Marker {
public:
    Picture_marker() = default;
    explicit Picture_marker(std::shared_ptr<HAL::Image_ARGB_32> image) : image_(std::move(image)) {}

    std::unique_ptr<Marker> create_instance() const override;
    void copy_to(Marker& target) const override;
    Marker_type get_marker_type() const override { return Marker_type::picture; }
    Envelope_2D get_envelope() const override;

    // The image that was given, or else the one in the data URL, decoded on first use. Null for any
    // other URL, and without data for bytes that are no picture.
    const std::shared_ptr<HAL::Image_ARGB_32>& get_image_data() const;

    // In points; NaN for an image without data.
    double get_width() const;

    std::string url_;
    std::int32_t texture_filter_ = 0;
    double scale_x_ = 1;
    bool invert_backface_texture_ = true;
    Color_substitutions color_substitutions_;
    std::int32_t opacity_ = 255;
    mutable std::shared_ptr<HAL::Image_ARGB_32> image_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer

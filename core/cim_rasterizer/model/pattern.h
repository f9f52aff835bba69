#pragma once

#include "core/cim_rasterizer/model/types.h"

#include <string>

namespace Vorl_runtimecore::Cim_rasterizer {

class Picture_marker;

enum class Pattern_type : std::int32_t { solid, hatch, marker, gradient, tiled, texture };

// This is what a fill or a stroke is painted with. Lengths are in points, angles in degrees. Fields
// of integer type hold values of the literal tables in property_defs.h.
class Pattern {
public:
    virtual ~Pattern() = default;

    virtual std::unique_ptr<Pattern> create_instance() const = 0;
    std::unique_ptr<Pattern> clone() const;

    // Copies deeply. Throws std::invalid_argument for a target of another type.
    virtual void copy_to(Pattern& target) const = 0;

    virtual Pattern_type get_pattern_type() const = 0;

    // False, with `color` unchanged, for all but a solid pattern.
    bool get_color(Color_RGBA& color) const;

protected:
    Pattern() = default;
    Pattern(const Pattern&) = default;
    Pattern& operator=(const Pattern&) = default;
};

// This pattern is one colour.
class Solid_pattern final : public Pattern {
public:
    Solid_pattern() = default;
    explicit Solid_pattern(Color_RGBA color) : color_(color) {}

    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::solid; }

    Color_RGBA color_;
};

// This pattern consists of parallel lines, turned counter-clockwise from the horizontal.
class Hatch_pattern final : public Pattern {
public:
    Hatch_pattern() = default;
    Hatch_pattern(Color_RGBA color, double width, double separation, double rotation)
        : rotation_(rotation), separation_(separation), color_(color), width_(width) {}

    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::hatch; }

    void set_color(Color_RGBA color);
    void set_width(double width);
    void set_line_symbol(std::shared_ptr<Symbol> symbol) { line_symbol_ = std::move(symbol); }

    // The symbol that was set, or else a plain stroke of the colour and width. Never null.
    const std::shared_ptr<Symbol>& line_symbol() const;

    // Whether the line symbol draws anything that was asked for.
    bool has_lines() const { return line_symbol_ || width_ != 0 || color_ != Color_RGBA{}; }

    double rotation_ = 0;
    double separation_ = 0;
    double offset_x_ = 0;
    double offset_y_ = 0;

private:
    Color_RGBA color_;
    double width_ = 0;
    std::shared_ptr<Symbol> line_symbol_;
    mutable std::shared_ptr<Symbol> default_line_symbol_;
};

// This pattern repeats a point symbol on a grid.
class Marker_pattern final : public Pattern {
public:
    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::marker; }

    std::shared_ptr<Symbol> symbol_;
    std::shared_ptr<Marker_placement> placement_;
};

// This pattern keeps the settings of a gradient. It is drawn black.
class Gradient_pattern final : public Pattern {
public:
    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::gradient; }

    double angle_ = 90;
    std::int32_t method_ = 0;
    double size_ = 75;
    std::int32_t size_units_ = 1;
    std::int32_t type_ = 0;
    std::int32_t interval_ = 5;
    std::string color_ramp_; // the colours as they came, in JSON
};

// This pattern repeats the picture in a data URL.
class Tiled_pattern final : public Pattern {
public:
    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::tiled; }

    // One tile. It stays the same marker while the settings do, and so is decoded only once.
    const std::shared_ptr<Picture_marker>& get_tile() const;

    std::string url_;
    double offset_x_ = 0;
    double offset_y_ = 0;
    double rotation_ = 0;
    double scale_x_ = 1;
    double height_ = 10;
    double shear_x_ = 0;
    double shear_y_ = 0;
    std::int32_t texture_filter_ = 0;
    std::int32_t wrap_x_ = 0;
    std::int32_t wrap_y_ = 0;
    Color_substitutions color_substitutions_;
    Color_RGBA tint_color_;
    double texture_color_mix_ratio_ = 0;

private:
    mutable std::shared_ptr<Picture_marker> tile_;
};

// This pattern repeats a marker, whose envelope is the tile, on a grid that is turned clockwise.
class Texture_pattern final : public Pattern {
public:
    Texture_pattern() = default;
    Texture_pattern(std::shared_ptr<Marker> marker, double angle)
        : marker_(std::move(marker)), angle_(angle) {}

    std::unique_ptr<Pattern> create_instance() const override;
    void copy_to(Pattern& target) const override;
    Pattern_type get_pattern_type() const override { return Pattern_type::texture; }

    std::shared_ptr<Marker> marker_;
    double angle_ = 0;
};

} // namespace Vorl_runtimecore::Cim_rasterizer

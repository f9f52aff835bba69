#pragma once

#include "core/labeling/model/extent.h"
#include "core/labeling/model/label_symbol_interface.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/display_properties.h"

namespace Vorl_runtimecore::Map_renderer {

// Reads a REST text symbol, or the first text layer of a CIM symbol, and stops on the object's end.
// What cannot be read gives a plain small font. Only malformed JSON throws.
void init_text_symbol(Text_symbol& symbol, Common::JSON_parser& parser);

// This lets the label engine measure with a text symbol, which it shares with its clones. Without
// one it is not valid, and all its measures are 0. They are in pixels of a coarse screen.
class Label_text_symbol_impl final : public Labeling::Label_symbol_interface {
public:
    Label_text_symbol_impl() = default;
    Label_text_symbol_impl(const Cim_rasterizer::Font_info& font,
                           const Cim_rasterizer::Text_info& info)
        : symbol_(Texture_font_symbol::create({}, font, info)) {}

    const std::shared_ptr<Texture_font_symbol>& symbol() const { return symbol_; }

    // The symbol's font in the size that its texts are measured in: that of a coarse screen, which
    // is rounded. The symbol must not be null.
    Cim_rasterizer::Font_info font_as_measured() const;

    std::shared_ptr<Label_symbol_interface> clone() const override {
        return std::make_shared<Label_text_symbol_impl>(*this);
    }
    bool equal(const std::shared_ptr<const Label_symbol_interface>& other) const override;
    void init_from_JSON(Common::JSON_parser& parser) override;
    bool is_valid() const override { return symbol_ != nullptr; }

    float get_text_size() const override;
    std::string get_font_name() const override;
    Cim_rasterizer::Text_info::Horizontal_alignment get_horizontal_alignment() const override;
    float get_line_spacing() const override;
    float get_descender() const override;
    float get_text_outline_width() const override;
    Color_RGBA get_text_color_RGBA() const override;
    Geometry::Envelope_2D measure_text(std::string_view text) const override;

    // The result is a Map_renderer::Grapheme_metrics.
    std::shared_ptr<const Labeling::Grapheme_metrics>
    calc_grapheme_metrics(std::string_view text) const override;

private:
    Layout_font_ptr measuring_font_() const;

    std::shared_ptr<Texture_font_symbol> symbol_;
};

// This is the view of a flat map for the label engine, whose pixels are those of a coarse screen.
class Label_extent_2D final : public Labeling::Extent {
public:
    Label_extent_2D() = default;
    Label_extent_2D(const Normalized_extent_2D& extent, double scale, double units_per_pixel,
                    double orientation, double wrap_around_width)
        : extent_(extent), scale_(scale), units_per_pixel_(units_per_pixel),
          orientation_(orientation), wrap_around_width_(wrap_around_width) {}
    explicit Label_extent_2D(const Display_properties_ptr& view);

    const Normalized_extent_2D& normalized_extent() const { return extent_; }

    bool equals(const Extent& other) const override;
    bool contains(Geometry::Point_2D point) const override;

    // A box across the antimeridian counts if it reaches over the western edge of the world.
    bool contains(const Geometry::Envelope_2D& box) const override;
    std::array<Geometry::Point_2D, 4> get_corners() const override;
    bool is_zero() const override;
    bool is_visible(double min_scale, double max_scale) const override;
    bool is_change_simple_pan(const Extent& other) const override;
    bool is_change_significant_scale(const Extent& other) const override;

    double get_units_per_pixel() const override { return units_per_pixel_; }
    double get_scale() const override { return scale_; }
    double get_wrap_around_width() const override { return wrap_around_width_; }
    double get_orientation_deg() const override { return orientation_; }

private:
    Normalized_extent_2D extent_{{}, 0};
    Display_properties_ptr turned_view_; // null if the boxes are all that it shows
    double scale_ = 0;
    double units_per_pixel_ = 0;
    double orientation_ = 0;
    double wrap_around_width_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer

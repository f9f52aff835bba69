/*
 * Gives tests a label symbol and a map view whose measures can be worked out by hand, so that a
 * test can name exact coordinates. A text of n bytes is 10 n pixels wide and 10 high, and the view
 * turns map units into pixels by one plain factor. block_class() puts such a symbol into a label
 * class without stacking or buffer, so that nothing is added around the blocks.
 */
#pragma once

#include "core/labeling/model/extent.h"
#include "core/labeling/model/label_class.h"
#include "core/labeling/model/label_symbol_interface.h"

#include <functional>

namespace Vorl_runtimecore::Labeling {

// This symbol writes each byte as a block of 10 by 10 pixels, of which 2 hang below the baseline,
// whatever size it claims.
class Block_symbol final : public Label_symbol_interface {
public:
    using Alignment = Cim_rasterizer::Text_info::Horizontal_alignment;

    explicit Block_symbol(Alignment alignment = Alignment::center, float size = 10)
        : alignment_(alignment), size_(size) {}

    // Runs at the start of each calc_grapheme_metrics() if it is set. As it is static, all symbols
    // share it and it outlives the test that sets it, so that test has to clear it again.
    static inline std::function<void()> on_layout; // of a text along a line

    std::shared_ptr<Label_symbol_interface> clone() const override {
        return std::make_shared<Block_symbol>(*this);
    }
    // Symbols count as equal even if their sizes or alignments differ.
    bool equal(const std::shared_ptr<const Label_symbol_interface>&) const override { return true; }
    void init_from_JSON(Common::JSON_parser&) override {}
    bool is_valid() const override { return true; }
    float get_text_size() const override { return size_; }
    std::string get_font_name() const override { return "Blocks"; }
    Alignment get_horizontal_alignment() const override { return alignment_; }
    float get_line_spacing() const override { return 10; }
    float get_descender() const override { return -2; }
    float get_text_outline_width() const override { return 0; }
    Cim_rasterizer::Color_RGBA get_text_color_RGBA() const override { return {}; }

    Geometry::Envelope_2D measure_text(std::string_view text) const override {
        // The box is centred on the origin: "Main" reaches from -20 to 20 and from -5 to 5. Bytes
        // count, so a letter of two bytes is 20 pixels wide.
        return {-5.0 * text.size(), -5, 5.0 * text.size(), 5};
    }

    std::shared_ptr<const Grapheme_metrics>
    calc_grapheme_metrics(std::string_view text) const override {
        if (on_layout)
            on_layout();
        const auto result = std::make_shared<Grapheme_metrics>();
        for (const char letter : text)
            result->metrics.push_back({{0, -2, 10, 8}, 10, letter == ' '});
        // There is one row, whatever the text holds, and a line break gets a block like a letter.
        // The number of bytes must stay below 65536 to fit the type.
        result->row_ends = {std::uint16_t(text.size())};
        return result;
    }

private:
    Alignment alignment_;
    float size_;
};

inline std::shared_ptr<Label_class> block_class(Label_position position) {
    const auto result = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
    result->set_placement_position(position);
    result->set_stacking(Label_class::Stacking::no_stacking);
    result->set_num_label_buffer_pixels(0);
    return result;
}

// The scale of this view is a thousand times its units per pixel.
struct Box_view final : Extent {
    explicit Box_view(Geometry::Envelope_2D area, double resolution = 1, double turn = 0)
        : box(area), unit(resolution), degrees(turn) {}

    bool equals(const Extent& other) const override {
        // The cast needs the other extent to be a Box_view, too. Views that differ only in
        // resolution or turn are equal here.
        return box == static_cast<const Box_view&>(other).box;
    }
    bool contains(Geometry::Point_2D point) const override { return box.contains(point); }
    bool contains(const Geometry::Envelope_2D& other) const override { return box.contains(other); }
    std::array<Geometry::Point_2D, 4> get_corners() const override {
        return {{{box.xmin, box.ymin},
                 {box.xmax, box.ymin},
                 {box.xmax, box.ymax},
                 {box.xmin, box.ymax}}};
    }
    bool is_zero() const override { return false; }
    bool is_visible(double min_scale, double max_scale) const override {
        // A `min_scale` of 0 sets no limit. At 2 units per pixel the scale is 2000, which is
        // visible between 5000 and 1000 but not between 1500 and 0.
        return get_scale() >= max_scale && (min_scale == 0 || get_scale() <= min_scale);
    }
    bool is_change_simple_pan(const Extent& other) const override {
        return unit != other.get_units_per_pixel() || degrees != other.get_orientation_deg();
    }
    bool is_change_significant_scale(const Extent&) const override { return false; }
    double get_units_per_pixel() const override { return unit; }
    double get_scale() const override { return 1000 * unit; }
    double get_wrap_around_width() const override { return wrap_width; }
    double get_orientation_deg() const override { return degrees; }

    // In map units and never turned: contains() and get_corners() use it as it is, whatever
    // `degrees` says.
    Geometry::Envelope_2D box;
    double unit;
    double degrees;
    double wrap_width = 0;
};

} // namespace Vorl_runtimecore::Labeling

#pragma once

#include "core/cim_rasterizer/model/text_info.h"
#include "core/labeling/model/graphemes.h"

#include <memory>
#include <string_view>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace Vorl_runtimecore::Labeling {

// This is the symbol that labels are written with, as far as the engine needs to know it. Measures
// are in pixels, y upwards, but for the text size, which is in points.
class Label_symbol_interface {
public:
    virtual ~Label_symbol_interface() = default;

    virtual std::shared_ptr<Label_symbol_interface> clone() const = 0;

    // Whether both write a text alike.
    virtual bool equal(const std::shared_ptr<const Label_symbol_interface>& other) const = 0;

    // Reads the object at whose start the parser stands, and stops on its end.
    virtual void init_from_JSON(Common::JSON_parser& parser) = 0;
    virtual bool is_valid() const = 0;

    virtual float get_text_size() const = 0;
    virtual std::string get_font_name() const = 0;
    virtual Cim_rasterizer::Text_info::Horizontal_alignment get_horizontal_alignment() const = 0;
    virtual float get_line_spacing() const = 0;

    // Negative: it lies below the baseline.
    virtual float get_descender() const = 0;
    virtual float get_text_outline_width() const = 0;
    virtual Cim_rasterizer::Color_RGBA get_text_color_RGBA() const = 0;

    virtual Geometry::Envelope_2D measure_text(std::string_view text) const = 0;

    // Null unless valid.
    virtual std::shared_ptr<const Grapheme_metrics>
    calc_grapheme_metrics(std::string_view text) const = 0;
};

} // namespace Vorl_runtimecore::Labeling

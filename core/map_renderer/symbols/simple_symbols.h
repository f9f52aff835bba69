#pragma once

#include "core/map_renderer/symbols/cim_conversion.h"
#include "core/map_renderer/symbols/symbol_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// A simple line symbol is a solid, dashed or dotted line with round ends. With the null style it
// shows only while it is selected.
class Simple_line_symbol final : public Line_symbol {
    struct Private_key {};

public:
    using Style = Simple_line_symbol_style;

    static std::shared_ptr<Simple_line_symbol> create(Color_RGBA color = {255, 0, 0, 255},
                                                      float width = 1, Style style = Style::Solid);
    Simple_line_symbol(Private_key, Color_RGBA color, float width, Style style);

    Symbol_ptr clone() const override { return std::make_shared<Simple_line_symbol>(*this); }
    std::string to_JSON() const override;

    Style style() const { return style_; }
    void set_style(Style style);

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;

    Style style_;
};

// A simple marker symbol is a filled shape, as large as the symbol's width.
class Simple_marker_symbol final : public Marker_symbol {
    struct Private_key {};

public:
    using Style = Simple_marker_symbol_style;

    static std::shared_ptr<Simple_marker_symbol> create(Style style = Style::Circle, int size = 8,
                                                        Color_RGBA color = {255, 0, 0, 255});
    Simple_marker_symbol(Private_key, Style style, int size, Color_RGBA color)
        : Marker_symbol(Symbol_type::simple_marker, color, size), style_(style) {}

    Symbol_ptr clone() const override { return std::make_shared<Simple_marker_symbol>(*this); }
    std::string to_JSON() const override;

    Style style() const { return style_; }
    void set_style(Style style) { change_(style_, style); }

    // May be null. It is shared, and a later change of it shows only after `set_dirty`.
    const std::shared_ptr<Simple_line_symbol>& outline() const { return outline_.symbol; }
    void set_outline(std::shared_ptr<Simple_line_symbol> outline);

    Marker_look look() const;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;
    Geometry::Envelope_2D measure_reach_() const override;

    Style style_;
    Owned_symbol<Simple_line_symbol> outline_;
};

// A simple fill symbol covers an area with its colour or with hatching in it.
class Simple_fill_symbol final : public Fill_symbol {
    struct Private_key {};

public:
    using Style = Simple_fill_symbol_style;

    static std::shared_ptr<Simple_fill_symbol> create(Color_RGBA color = {},
                                                      Style style = Style::Solid);
    Simple_fill_symbol(Private_key, Color_RGBA color, Style style)
        : Fill_symbol(Symbol_type::simple_fill, color), style_(style) {}

    Symbol_ptr clone() const override { return std::make_shared<Simple_fill_symbol>(*this); }
    std::string to_JSON() const override;

    Style style() const { return style_; }
    void set_style(Style style) { change_(style_, style); }

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;

    Style style_;
};

} // namespace Vorl_runtimecore::Map_renderer

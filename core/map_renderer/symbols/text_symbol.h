#pragma once

#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/text/text_layout.h"

namespace Vorl_runtimecore::Map_renderer {

// A text symbol writes a UTF-8 text at a point. Its colour is that of the text; it has no width and
// no height.
class Text_symbol : public Marker_symbol {
protected:
    struct Private_key {};

public:
    using Font_info = Cim_rasterizer::Font_info;
    using Text_info = Cim_rasterizer::Text_info;

    // A Texture_font_symbol while the GPU draws texts glyph by glyph.
    static std::shared_ptr<Text_symbol> create(std::string text = {}, Font_info font = {},
                                               const Text_info& info = {});
    Text_symbol(Private_key, Symbol_type type, std::string text, Font_info font,
                const Text_info& info);

    Symbol_ptr clone() const override { return std::make_shared<Text_symbol>(*this); }
    std::string to_JSON() const override;

    const std::string& text() const { return text_; }
    void set_text(std::string text);

    const Font_info& font_info() const { return font_; }
    void set_font_info(const Font_info& font) { change_(font_, font); }
    void set_font_name(const std::string& name) { change_(font_.family_name, name); }
    void set_text_size(float points) { change_(font_.size, points); }
    void set_bold(bool on) { set_font_flag_(Font_info::bold, on); }
    void set_italic(bool on) { set_font_flag_(Font_info::italic, on); }
    void set_underline_text(bool on) { set_font_flag_(Font_info::underline, on); }
    void set_strike_thru_text(bool on) { set_font_flag_(Font_info::strikethrough, on); }
    void set_antialiased(bool on) { set_font_flag_(Font_info::antialiased, on); }

    // The outline is the halo around the letters.
    Text_info text_info() const;
    void set_text_info(const Text_info& info);
    void set_text_color(Color_RGBA color) { set_color(color); }
    void set_text_outline_width(float points) { change_(info_.border_line_size, points); }
    void set_text_outline_color(Color_RGBA color) { change_(info_.border_line_color, color); }
    void set_background_color(Color_RGBA color) { change_(info_.background_color, color); }
    void set_right_to_left(bool on) { change_(info_.right_to_left, on); }
    void set_horizontal_alignment(Text_info::Horizontal_alignment alignment) {
        change_(info_.horizontal_alignment, alignment);
    }
    void set_vertical_alignment(Text_info::Vertical_alignment alignment) {
        change_(info_.vertical_alignment, alignment);
    }

    void set_width(float) override {}
    void set_height(float) override {}

    // Text_layout::Trim_flags, for the GPU.
    std::uint32_t trim_flags() const { return trim_flags_; }
    void set_trim_flags(std::uint32_t flags) { change_(trim_flags_, flags); }

    // The one that was set since the text was, or else one that suits the text.
    std::shared_ptr<Text_layout> layout_object() const;
    void set_layout_object(std::shared_ptr<Text_layout> layout) { change_(layout_, layout); }

    // At the screen's resolution.
    Layout_font_ptr layout_font() const;

    // The box around the symbol's point, y upwards, of any text or of the symbol's own: in pixels
    // times `scale`, without angle and offsets.
    Geometry::Envelope_2D measure_text(std::string_view text, double scale) const;
    Geometry::Envelope_2D get_text_box_(double scale) const { return measure_text(text_, scale); }

    // The pixels around an image of the text that the glow of a selection needs.
    static double margin_width();

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    void font_info_from_json_(Common::JSON_parser& parser);
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;
    Geometry::Envelope_2D measure_reach_() const override;
    void set_font_flag_(Font_info::Flag flag, bool on);

    std::string text_;
    Font_info font_;
    Text_info info_; // but for its colour
    std::shared_ptr<Text_layout> layout_;
    std::uint32_t trim_flags_ = 0;
};

// The GPU draws a texture font symbol from the images of single glyphs, not from one of the text.
class Texture_font_symbol final : public Text_symbol {
public:
    static std::shared_ptr<Texture_font_symbol> create(std::string text = {}, Font_info font = {},
                                                       const Text_info& info = {}) {
        return std::make_shared<Texture_font_symbol>(Private_key{}, Symbol_type::texture_font,
                                                     std::move(text), std::move(font), info);
    }
    using Text_symbol::Text_symbol;

    Symbol_ptr clone() const override { return std::make_shared<Texture_font_symbol>(*this); }
};

} // namespace Vorl_runtimecore::Map_renderer

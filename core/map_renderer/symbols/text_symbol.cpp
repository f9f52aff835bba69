/*
 * Keeps a text with its font and text info and derives from them the internal symbol to draw, the
 * boxes used for measuring, and a JSON form that can be read back. Reading JSON goes through the
 * same setters that callers use. The current text colour is the one kept by the base class, so
 * code that needs a complete text info takes it from text_info() and not from info_. Boxes start
 * out in screen pixels around the symbol's point, and only the reach is converted to device
 * points, turned and shifted.
 */
#include "core/map_renderer/symbols/text_symbol.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_conversion.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The place of a name in these arrays is the number of its enumerator: to_JSON() uses the
// enumerator as an index, and read_JSON_() casts the index it found back. With this order "center"
// stands for 1. Reordering either side alone would change the meaning of stored symbols.
constexpr std::string_view horizontal_alignment_names[] = {"left", "center", "right", "justify"};
constexpr std::string_view vertical_alignment_names[] = {"bottom", "middle", "top", "baseline"};

// JSON has room for one decoration, so underline wins when the font has both flags. Weight
// likewise knows only bold and normal here.
void write_font(Common::JSON_string_writer& json, const Cim_rasterizer::Font_info& font) {
    json.add_field_name("font");
    json.start_object();
    Rest_json::write_text(json, "family", font.family_name);
    Rest_json::write_number(json, "size", font.size);
    json.add_pair("style", font.has_flag(font.italic) ? "italic" : "normal");
    json.add_pair("weight", font.has_flag(font.bold) ? "bold" : "normal");
    json.add_pair("decoration", font.has_flag(font.underline)       ? "underline"
                                : font.has_flag(font.strikethrough) ? "line-through"
                                                                    : "none");
    json.end_object();
}

} // namespace

std::shared_ptr<Text_symbol> Text_symbol::create(std::string text, Font_info font,
                                                 const Text_info& info) {
    // The mode is asked only at this moment. A symbol keeps the type it was created with, even if
    // the mode changes later.
    if (Vector_pipeline::text_rendering_mode() == Text_rendering_mode::texture_font)
        return Texture_font_symbol::create(std::move(text), std::move(font), info);
    return std::make_shared<Text_symbol>(Private_key{}, Symbol_type::text, std::move(text),
                                         std::move(font), info);
}

// The colour goes to the base class as well as into info_. From then on the base's copy is the one
// that counts, since set_text_color() changes that one alone.
Text_symbol::Text_symbol(Private_key, Symbol_type type, std::string text, Font_info font,
                         const Text_info& info)
    : Marker_symbol(type, info.color, 15), text_(std::move(text)), font_(std::move(font)),
      info_(info) {}

void Text_symbol::set_text(std::string text) {
    // An equal text leaves everything as it is, including a layout that was set for it.
    if (text == text_)
        return;
    text_ = std::move(text);
    // The layout belongs to the old text. If it stayed, layout_object() would hand it out for the
    // new one.
    layout_.reset();
    set_dirty();
}

// Changes one bit and keeps the others: flags 0b0110 with flag 0b0010 switched off become 0b0100.
void Text_symbol::set_font_flag_(Font_info::Flag flag, bool on) {
    change_(font_.flags, on ? font_.flags | flag : font_.flags & ~flag);
}

// The colour in info_ may be out of date, so the copy gets the current one before it is handed
// out.
Text_symbol::Text_info Text_symbol::text_info() const {
    Text_info info = info_;
    info.color = color();
    return info;
}

void Text_symbol::set_text_info(const Text_info& info) {
    set_color(info.color);
    // With the colour copied first, info_ and the new info can differ only in their other members
    // when change_() gets them. The colour itself was already dealt with by set_color().
    info_.color = info.color;
    change_(info_, info);
}

// A layout made here is not stored, so without a set one each call asks for another. It also
// follows that a null layout_ is a normal state.
std::shared_ptr<Text_layout> Text_symbol::layout_object() const {
    return layout_ ? layout_ : Text_layout::create_compatible(text_);
}

Layout_font_ptr Text_symbol::layout_font() const {
    return Layout_font_factory::create(Layout_engine_font::Descriptor::from_font_info(font_));
}

// Works for a text that is not the symbol's own, and therefore uses neither layout_ nor
// trim_flags_. The box is measured at screen resolution and scaled afterwards; the font is not
// made in another size.
Geometry::Envelope_2D Text_symbol::measure_text(std::string_view text, double scale) const {
    Geometry::Envelope_2D box = Text_layout::create_compatible(text)->measure(
        layout_font(), halo_size_of(info_), text, info_.horizontal_alignment,
        info_.vertical_alignment, Text_layout::trim_nothing);
    box.scale(scale);
    return box;
}

double Text_symbol::margin_width() {
    return Vector_pipeline::s_selection_size_in_pixels + 1;
}

// The steps depend on their order: everything is gathered in pixels, then converted to device
// points, and only then turned and shifted.
Geometry::Envelope_2D Text_symbol::measure_reach_() const {
    const Layout_font_ptr font = layout_font();
    Geometry::Envelope_2D box = get_text_box_(1);
    // For baseline alignment the bottom is moved down by the descent and the halo, to make room
    // for letters such as g. The halo size is in points and the box still in pixels, hence the
    // factor.
    if (info_.vertical_alignment == Text_info::Vertical_alignment::baseline)
        box.ymin -= font->descent() + halo_size_of(info_) * pixels_per_point();
    // A visible background can reach beyond the text box. Its own box is found from the layout and
    // trimming that the symbol really has, unlike the box above, and then merged in.
    if (!info_.background_color.is_transparent()) {
        const Text_layout::Glyph_runs block = layout_object()->layout(
            font, halo_size_of(info_), text_, info_.horizontal_alignment, info_.vertical_alignment,
            Text_layout::Layout_metrics::positions, trim_flags_);
        const Geometry::Envelope_2D letters =
            letters_box_of(block, aligned_box_of(block, *font, info_), *font, info_);
        box.merge(background_box_of(letters, *font, info_));
    }
    // The offsets are added after this and are not scaled with the box, so they have to be in
    // device points already.
    box.scale(pixels_to_device_points(1));
    Geometry::Transformation_2D placement;
    // The turn comes before the shift, so the offsets are not turned along with the text. With an
    // angle of 90 and an x offset of 10 the box turns around the symbol's point and then moves 10
    // along x.
    placement.rotate(-angle() * radians_per_degree);
    placement.shift(xoffset(), yoffset());
    placement.transform(box);
    return box;
}

// The use case makes no difference to a text. The layer is given text_info(), because info_ alone
// could carry an old colour.
Cim_symbol_ptr Text_symbol::build_internal_symbol(Internal_symbol_use_case) const {
    auto symbol = std::make_shared<Cim_rasterizer::Symbol>();
    add_text_layer(*symbol, text_, font_, text_info(), angle(), xoffset(), yoffset());
    return symbol;
}

std::string Text_symbol::to_JSON() const {
    auto json = Rest_json::begin_object("vorlTS");
    Rest_json::write_color(json, "color", color());
    Rest_json::write_color(json, "backgroundColor", info_.background_color);
    json.add_pair("borderLineSize", double(info_.border_line_size));
    Rest_json::write_color(json, "borderLineColor", info_.border_line_color);
    Rest_json::write_literal(json, "verticalAlignment", vertical_alignment_names,
                             int(info_.vertical_alignment),
                             "Invalid JSON. verticalAlignment unknown");
    Rest_json::write_literal(json, "horizontalAlignment", horizontal_alignment_names,
                             int(info_.horizontal_alignment),
                             "Invalid JSON. horizontalAlignment unknown");
    json.add_pair("rightToLeft", info_.right_to_left);
    write_placement_(json);
    write_font(json, font_);
    Rest_json::write_text(json, "text", text_);
    return Rest_json::end_object(json);
}

// Members that the JSON lacks keep their present values, since nothing is reset beforehand.
void Text_symbol::font_info_from_json_(Common::JSON_parser& parser) {
    Rest_json::read_members(parser, [&](std::string_view name) {
        const auto is = [&](std::string_view text) { return parser.current_string_view() == text; };
        if (name == "family") {
            set_font_name(parser.current_string());
        } else if (name == "size") {
            set_text_size(Rest_json::read_float(parser));
        } else if (name == "style") {
            // Any value other than "italic" switches italic off, "oblique" included.
            set_italic(is("italic"));
        } else if (name == "weight") {
            set_bold(is("bold") || is("bolder"));
        } else if (name == "decoration") {
            // "none" clears both flags, "underline" and "line-through" set their own and leave the
            // other alone, and an unknown word changes nothing.
            if (is("underline") || is("none"))
                set_underline_text(is("underline"));
            if (is("line-through") || is("none"))
                set_strike_thru_text(is("line-through"));
        }
    });
}

void Text_symbol::read_JSON_(Common::JSON_parser& parser) {
    Rest_json::read_members(parser, [&](std::string_view name) {
        // Needed for rightToLeft, which is taken only from true or false. With another kind of
        // value that member runs on to read_placement_() like a name not known here.
        const Common::JSON_token token = parser.current_token();
        if (name == "color")
            set_text_color(Rest_json::read_color(parser, Color_RGBA::white()));
        else if (name == "backgroundColor")
            set_background_color(Rest_json::read_color(parser, std::nullopt));
        else if (name == "borderLineColor")
            set_text_outline_color(Rest_json::read_color(parser, std::nullopt));
        else if (name == "borderLineSize")
            set_text_outline_width(Rest_json::read_float(parser));
        else if (name == "verticalAlignment")
            set_vertical_alignment(Text_info::Vertical_alignment(
                Rest_json::read_literal(parser, vertical_alignment_names,
                                        "Invalid JSON. textSymbol verticalAlignment unknown")));
        else if (name == "horizontalAlignment")
            set_horizontal_alignment(Text_info::Horizontal_alignment(
                Rest_json::read_literal(parser, horizontal_alignment_names,
                                        "Invalid JSON. textSymbol horizontalAlignment unknown")));
        else if (name == "rightToLeft" && (token == Common::JSON_token::value_true ||
                                           token == Common::JSON_token::value_false))
            set_right_to_left(parser.current_bool_value());
        else if (name == "font")
            font_info_from_json_(parser);
        else if (name == "text")
            set_text(parser.current_string());
        else
            read_placement_(name, parser);
    });
}

} // namespace Vorl_runtimecore::Map_renderer

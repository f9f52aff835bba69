/*
 * Reads and writes simple line, marker and fill symbols as JSON and turns them into the layered
 * symbols that get drawn. The style names come from the style tables and serve both directions, so
 * what is written can be read back. Reading goes through the setters, so their side effects happen
 * as they would for any caller. Lines and fills build a different symbol for hit testing than for
 * drawing; markers use one for both.
 */
#include "core/map_renderer/symbols/simple_symbols.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/map_renderer/symbols/rest_json.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The names in a table of styles, by their numbers.
template <auto& style_of, class Style>
constexpr auto names_of_styles = [] {
    // Counts up to the first style without a name: the names "a", "b" and "" give 2. So a table
    // must number its styles from 0 without gaps and end in a nameless entry, and a named style
    // after a gap would be left out.
    constexpr int count = [] {
        int style = 0;
        while (!style_of(Style(style)).name.empty())
            ++style;
        return style;
    }();
    // The names are views, so they rely on the table's strings lasting as long as the program.
    std::array<std::string_view, count> names;
    for (int style = 0; style < count; ++style)
        names[style] = style_of(Style(style)).name;
    return names;
}();
constexpr auto line_style_names = names_of_styles<line_style_of, Simple_line_symbol_style>;
constexpr auto marker_style_names = names_of_styles<marker_style_of, Simple_marker_symbol_style>;
constexpr auto fill_style_names = names_of_styles<fill_style_of, Simple_fill_symbol_style>;

// Leaves the object open, so that the caller can add its own members; it has to finish with
// end_object.
Common::JSON_string_writer begin_simple_symbol(std::string_view type, Rest_json::Literals styles,
                                               int style, Color_RGBA color) {
    auto json = Rest_json::begin_object(type);
    Rest_json::write_literal(json, "style", styles, style, "Invalid JSON. style unknown");
    Rest_json::write_color(json, "color", color);
    return json;
}

} // namespace

std::shared_ptr<Simple_line_symbol> Simple_line_symbol::create(Color_RGBA color, float width,
                                                               Style style) {
    // The key lets make_shared call the constructor, while others are meant to come through
    // create().
    return std::make_shared<Simple_line_symbol>(Private_key{}, color, width, style);
}

Simple_line_symbol::Simple_line_symbol(Private_key, Color_RGBA color, float width, Style style)
    : Line_symbol(Symbol_type::simple_line, color, width), style_(style) {
    set_reference_scale(1);
    set_scale_dependent(true);
}

void Simple_line_symbol::set_style(Style style) {
    // The flag changes only along with the style, so setting the same style again keeps a flag
    // that was set by hand. The comparison has to come before change_, which overwrites the old
    // style.
    if (style != style_)
        set_scale_dependent(style != Style::Null);
    change_(style_, style);
}

std::string Simple_line_symbol::to_JSON() const {
    auto json = begin_simple_symbol("vorlSLS", line_style_names, int(style_), color());
    Rest_json::write_measure(json, "width", width_points());
    return Rest_json::end_object(json);
}

void Simple_line_symbol::read_JSON_(Common::JSON_parser& parser) {
    // Members are taken in the order in which they arrive, and those left out keep their present
    // value.
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "style")
            set_style(Style(Rest_json::read_literal(
                parser, line_style_names, "Invalid JSON. simpleLineSymbol type unknown")));
        else if (name == "color")
            set_color(Rest_json::read_color(parser, Color_RGBA::black()));
        else if (name == "width")
            set_width_points(Rest_json::read_float(parser));
    });
}

Cim_symbol_ptr Simple_line_symbol::build_internal_symbol(Internal_symbol_use_case use_case) const {
    auto symbol = std::make_shared<Cim_rasterizer::Symbol>();
    // Opaque and solid, so that a touch also finds faint lines, the gaps between dashes and lines
    // of style Null. Butt caps keep the stroke from reaching past its ends.
    if (use_case == Internal_symbol_use_case::hit_testing) {
        add_stroke_layer(*symbol, color().with_alpha(255), width_points(), Style::Solid,
                         Cim_rasterizer::Cap_type::butt);
    } else if (style_ == Style::Null) {
        // A line of style Null still gets a stroke layer, with its colour and width; the name is
        // what tells it from a solid line.
        add_stroke_layer(*symbol, color(), width_points(), Style::Solid);
        symbol->name_ = null_line_name;
    } else {
        add_stroke_layer(*symbol, color(), width_points(), style_);
    }
    return symbol;
}

std::shared_ptr<Simple_marker_symbol> Simple_marker_symbol::create(Style style, int size,
                                                                   Color_RGBA color) {
    return std::make_shared<Simple_marker_symbol>(Private_key{}, style, size, color);
}

void Simple_marker_symbol::set_outline(std::shared_ptr<Simple_line_symbol> outline) {
    // Marks the symbol dirty even if the outline is the same one as before. Null is allowed and
    // means no outline, which look() checks for.
    outline_.symbol = std::move(outline);
    set_dirty();
}

Marker_look Simple_marker_symbol::look() const {
    // The size is the width alone; the height is not looked at. Without an outline, the outline's
    // values stay at their defaults.
    Marker_look look{.style = style_, .size = width(), .color = color()};
    if (const Simple_line_symbol* line = outline().get()) {
        look.outline_style = line->style();
        look.outline_width = line->width_points();
        look.outline_color = line->color();
    }
    return look;
}

std::string Simple_marker_symbol::to_JSON() const {
    auto json = begin_simple_symbol("vorlSMS", marker_style_names, int(style_), color());
    Rest_json::write_measure(json, "size", width());
    write_placement_(json);
    Rest_json::write_nested(json, "outline", outline());
    return Rest_json::end_object(json);
}

void Simple_marker_symbol::read_JSON_(Common::JSON_parser& parser) {
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "style") {
            set_style(Style(Rest_json::read_literal(
                parser, marker_style_names, "Invalid JSON. simpleMarkerSymbol type unknown")));
        } else if (name == "color") {
            set_color(Rest_json::read_color(parser, Color_RGBA::white()));
        } else if (name == "size") {
            set_width(Rest_json::read_float(parser));
            // Copied from width() after it has been set, so both sides are equal whatever the
            // setter made of the number.
            set_height(width());
        } else if (name == "outline") { // services leave its "type" out
            // Starts from a default line, so members the JSON leaves out have values. The outline
            // is replaced only after reading, so an exception on the way leaves the old one.
            const auto line = Simple_line_symbol::create();
            line->from_JSON(parser);
            set_outline(line);
        } else {
            read_placement_(name, parser);
        }
    });
}

// The use case has no name because it changes nothing: a marker is hit where it is drawn.
Cim_symbol_ptr Simple_marker_symbol::build_internal_symbol(Internal_symbol_use_case) const {
    return create_symbol_sms(look(), angle(), {xoffset(), yoffset()});
}

// A circle is drawn with corners that lie on it, the more the finer the screen. Its reach must not
// depend on them, or names beside it would change with the screen.
Geometry::Envelope_2D Simple_marker_symbol::measure_reach_() const {
    Geometry::Envelope_2D reach = Marker_symbol::measure_reach_();
    if (const Marker_look drawn = look(); drawn.style == Style::Circle && drawn.size > 0) {
        // Half of the outline lies outside the circle, and it counts for at most a third of the
        // size. Size 12 with an outline of 2 gives (12 + 2) / 2 = 7; an outline of 6 counts as 4
        // and gives 8.
        const double radius =
            (drawn.size + std::min<double>(drawn.outline_width, drawn.size / 3.0)) / 2;
        // Merged rather than assigned, so the reach can only grow. With a radius of 7 and an
        // offset of (3, 0), the circle spans -4 to 10 across and -7 to 7 upwards.
        reach.merge(Geometry::Envelope_2D{xoffset() - radius, yoffset() - radius,
                                          xoffset() + radius, yoffset() + radius});
    }
    return reach;
}

std::shared_ptr<Simple_fill_symbol> Simple_fill_symbol::create(Color_RGBA color, Style style) {
    return std::make_shared<Simple_fill_symbol>(Private_key{}, color, style);
}

std::string Simple_fill_symbol::to_JSON() const {
    auto json = begin_simple_symbol("vorlSFS", fill_style_names, int(style_), color());
    Rest_json::write_nested(json, "outline", outline());
    return Rest_json::end_object(json);
}

void Simple_fill_symbol::read_JSON_(Common::JSON_parser& parser) {
    // A fill leaves its outline to read_outline_ and supplies only the message, whereas a marker
    // makes a simple line for it here.
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "style")
            set_style(Style(Rest_json::read_literal(
                parser, fill_style_names, "Invalid JSON. simapleFillSymbol type unknown")));
        else if (name == "color")
            set_color(Rest_json::read_color(parser, Color_RGBA::black()));
        else if (name == "outline")
            read_outline_(parser,
                          "Invalid JSON. simapleFillSymbol failed to create outline symbol");
    });
}

Cim_symbol_ptr Simple_fill_symbol::build_internal_symbol(Internal_symbol_use_case use_case) const {
    auto symbol = std::make_shared<Cim_rasterizer::Symbol>();
    // For hit testing the whole inside counts, so a hatched, faint or empty fill is treated as an
    // opaque solid one.
    if (use_case == Internal_symbol_use_case::hit_testing)
        add_fill_layer(*symbol, color().with_alpha(255), Style::Solid);
    else
        add_fill_layer(*symbol, color(), style_);
    // The outline is told the use case too, so that it can follow the same distinction as the
    // fill.
    add_outline_layers_(*symbol, use_case);
    return symbol;
}

} // namespace Vorl_runtimecore::Map_renderer

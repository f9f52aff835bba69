/*
 * Makes the symbols of a flat map from a type or from REST JSON, and holds what marker, line and
 * fill symbols have in common. JSON is read in two steps: the object's "type" picks a class, and a
 * default symbol of that class then reads the members over its defaults. A fill symbol keeps its
 * outline as a line symbol of its own, and copies the layers of that line into the internal symbol
 * it builds.
 */
#include "core/map_renderer/symbols/symbol_2d.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

Symbol_type symbol_type_named(std::string_view name) {
    constexpr std::pair<std::string_view, Symbol_type> types[] = {
        {"vorlSMS", Symbol_type::simple_marker}, {"vorlSLS", Symbol_type::simple_line},
        {"vorlSFS", Symbol_type::simple_fill},   {"vorlPMS", Symbol_type::picture_marker},
        {"vorlPFS", Symbol_type::picture_fill},  {"vorlTS", Symbol_type::text}};
    for (const auto& [known, type] : types)
        if (name == known)
            return type;
    // An unknown name ends as `none`, for which `create` returns null and `read_outline_` refuses
    // the value.
    return Rest_json::is_cim_type(name) ? Symbol_type::cim : Symbol_type::none;
}

float to_half_pixels(float points) {
    // At 96 pixels per inch and 72 points per inch, 1 point is 1.33 pixels; doubled that is 2.67,
    // rounded up 3, and halved 1.5 pixels.
    return std::ceil(Symbol::device_points_to_pixels(points) * 2) * 0.5f;
}

} // namespace

std::shared_ptr<Symbol_2D> Symbol_2D::create(Symbol_type type) {
    switch (type) {
    case Symbol_type::simple_marker:
        return Simple_marker_symbol::create();
    case Symbol_type::picture_marker:
        return Picture_marker_symbol::create();
    case Symbol_type::text:
        return Text_symbol::create();
    case Symbol_type::simple_line:
        return Simple_line_symbol::create();
    case Symbol_type::simple_fill:
        return Simple_fill_symbol::create();
    case Symbol_type::picture_fill:
        return Picture_fill_symbol::create();
    case Symbol_type::cim:
        return CIM_symbol::create();
    default:
        return nullptr;
    }
}

std::shared_ptr<Symbol_2D> Symbol_2D::create(Common::JSON_parser& parser) {
    // The type is only peeked at, so the parser still stands on the object when `from_JSON` reads
    // it from its start. If that throws, the half-read symbol is dropped with the exception.
    auto symbol = create(symbol_type_named(Rest_json::peek_type(parser)));
    if (symbol)
        symbol->from_JSON(parser);
    return symbol;
}

std::shared_ptr<Symbol_2D> Symbol_2D::create(std::string_view json) {
    auto parser = Common::JSON_parser::borrowing(json);
    return create(parser);
}

Geometry::Point_2D Symbol_2D::compute_relative_point_(Geometry::Point_2D point,
                                                      Geometry::Point_2D origin, double world_width,
                                                      bool wrap) {
    // A width of 0 stands for a world that does not wrap. The difference is normalized once more
    // because two points near the seam lie far apart in numbers: in a world 360 wide, 170 minus
    // -170 is 340, but the short way is -20.
    const double width = wrap ? world_width : 0;
    return {normalize_x(normalize_x(point.x, width) - origin.x, width), point.y - origin.y};
}

// The setters drop the caches only if a value really changes. Any alignment other than "map"
// counts as `screen`.
void Marker_symbol::read_placement_(std::string_view name, Common::JSON_parser& parser) {
    if (name == "angle")
        set_angle(parser.current_double_value());
    else if (name == "xoffset")
        set_xoffset(Rest_json::read_float(parser));
    else if (name == "yoffset")
        set_yoffset(Rest_json::read_float(parser));
    else if (name == "angleAlignment")
        set_alignment(parser.current_string_view() == "map" ? Marker_angle_alignment::map
                                                            : Marker_angle_alignment::screen);
}

void Marker_symbol::write_placement_(Common::JSON_string_writer& json) const {
    Rest_json::write_measure(json, "angle", angle_);
    Rest_json::write_measure(json, "xoffset", xoffset_);
    Rest_json::write_measure(json, "yoffset", yoffset_);
}

float Line_symbol::width_pixels() const {
    return to_half_pixels(width_points_);
}

int Line_symbol::width_sub_pixels() const {
    // The width is a multiple of half a pixel, so the result is a multiple of 5: 1.5 pixels give
    // 15.
    return Geometry::convert_value<int>(width_pixels() * 10);
}

void Fill_symbol::set_outline(std::shared_ptr<Line_symbol> outline) {
    outline_.symbol = std::move(outline);
    // This happens even for the same pointer, since the outline behind it may have changed in the
    // meantime.
    set_dirty();
}

void Fill_symbol::read_outline_(Common::JSON_parser& parser, const char* failure) {
    if (symbol_type_named(Rest_json::peek_type(parser)) != Symbol_type::simple_line)
        Rest_json::refuse(failure);
    // The line is read completely before it becomes the outline, so an exception from the parser
    // leaves the former outline in place.
    const auto line = Simple_line_symbol::create();
    line->from_JSON(parser);
    set_outline(line);
}

void Fill_symbol::add_outline_layers_(Cim_rasterizer::Symbol& target,
                                      Internal_symbol_use_case use_case) const {
    if (!outline())
        return;
    // The null style has a stroke for the sake of selections, which must not show here.
    const Cim_symbol_ptr line = outline()->get_internal_symbol(use_case);
    // The line's internal symbol is shared through its cache, so the target gets clones of the
    // layers. They come after the layers it already has.
    if (line->name_ != null_line_name)
        for (const auto& layer : line->get_layers())
            target.add_layer(layer->clone());
}

} // namespace Vorl_runtimecore::Map_renderer

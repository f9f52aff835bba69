/*
 * Decides from the type of a geometry alone whether a symbol and its parts can draw on it. The
 * type travels downwards: the symbol's effects change it first, then each layer's own effects, and
 * what comes out is compared with the kind of layer or with its placement. A single layer that
 * cannot take the type makes the whole symbol fail.
 */
#include "core/cim_rasterizer/model/can_render_type.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Geometry::Geometry_type;

constexpr Geometry_type no_type = Geometry_type::GEOMETRY_UNKNOWN;
constexpr Geometry_type point_type = Geometry_type::GEOMETRY_POINT;
constexpr Geometry_type polyline_type = Geometry_type::GEOMETRY_POLYLINE;
constexpr Geometry_type polygon_type = Geometry_type::GEOMETRY_POLYGON;

bool has_paths(Geometry_type type) {
    return type == polyline_type || type == polygon_type;
}

// Replaces the type with what the effects make of it; false if one of them cannot take it.
bool pass_through_effects(const Effect_chain& chain, Geometry_type& type) {
    // Each effect gets what the one before it made: if the first turns a polygon into a polyline,
    // the second is asked about a polyline. Null effects change nothing.
    for (const auto& effect : chain.get_effects())
        if (effect && (type = can_render_type(effect, type)) == no_type)
            return false;
    return true;
}

} // namespace

bool can_render_type(const std::shared_ptr<Marker_placement>& placement, Geometry_type type) {
    if (!placement)
        return true;
    switch (placement->type_) {
        using enum Property_set_type;
    case at_extremities:
    case decorations:
        return type == polyline_type;
    case inside_polygon:
    case polygon_center:
        return type == polygon_type;
    case on_point:
        return type == point_type;
    case along_line:
    case on_line:
    case on_vertices:
        return has_paths(type);
    default:
        return false;
    }
}

bool can_render_type(const std::shared_ptr<Text_placement>& placement, Geometry_type type) {
    if (!placement)
        return type == point_type;
    // Text on a point takes every type, while the other two need paths or an area to follow.
    return placement->type_ == Property_set_type::text_on_point ||
           (placement->type_ == Property_set_type::text_on_line && has_paths(type)) ||
           (placement->type_ == Property_set_type::text_on_area && type == polygon_type);
}

bool can_render_type(const std::shared_ptr<Symbol_layer>& layer, Geometry_type type) {
    // The type is this function's own copy, so the effects of one layer do not touch what the next
    // layer sees.
    if (!layer || !pass_through_effects(*layer, type))
        return false;
    switch (layer->get_symbol_layer_type()) {
    case Symbol_layer_type::fill:
        return type == polygon_type;
    case Symbol_layer_type::stroke:
        return has_paths(type);
    case Symbol_layer_type::marker:
        return can_render_type(static_cast<const Marker_layer&>(*layer).placement_, type);
    case Symbol_layer_type::text:
        return can_render_type(layer->as_boxed()->text_placement_, type);
    case Symbol_layer_type::group:
        // The layers inside a group are not asked, as only the type counts here.
        return type == point_type;
    }
    return false;
}

bool can_render_type(const std::shared_ptr<Symbol>& symbol, Geometry_type type) {
    return symbol && pass_through_effects(*symbol, type) &&
           std::ranges::all_of(symbol->get_layers(), [type](const auto& layer) {
               // Null layers are passed over, and a symbol without layers can take any type that
               // its effects let through. Disabled layers are tested like the others.
               return !layer || can_render_type(layer, type);
           });
}

} // namespace Vorl_runtimecore::Cim_rasterizer

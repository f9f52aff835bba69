#pragma once

// Turns layers that repeat something into layers that paint with one texture: a marker whose
// envelope is one period along a line, or one tile of an area. The result shares strokes, markers,
// symbols and effects with its source, and is null where the layer cannot be converted.

#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// `position` is the layer's place in its symbol, which goes into the texture's identifier.
std::shared_ptr<Symbol_layer> convert_stroke_layer(const Stroke_layer& layer, std::size_t position);
std::shared_ptr<Symbol_layer> convert_marker_layer(const Marker_layer& layer, std::size_t position);
std::shared_ptr<Symbol_layer> convert_fill_layer(const Fill_layer& layer, std::size_t position);

// In points, of the markers or the wave that the layer repeats along a line; 0 for any other layer.
double get_period_along_line(const Symbol_layer& layer);

} // namespace Vorl_runtimecore::Cim_rasterizer

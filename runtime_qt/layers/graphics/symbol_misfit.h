#pragma once

#include "core/map_renderer/view/symbol_styles.h"
#include "runtime_qt/geometry/geometry.h"

namespace VorlRuntimeQt {

// Why a symbol leaves such shapes invisible, or null. Areas can be drawn by any kind of symbol.
inline const char* misfit_of(Core_map::Symbol_type symbol, GeometryType shapes) {
    const auto is_kind = [symbol](Core_map::Symbol_type kind) {
        return symbol != Core_map::Symbol_type::none && (int(symbol) & int(kind)) != 0;
    };
    const bool are_points = shapes == GeometryType::Point || shapes == GeometryType::MultiPoint;
    if (are_points && is_kind(Core_map::Symbol_type::line))
        return "A line symbol cannot draw points.";
    if (are_points && is_kind(Core_map::Symbol_type::fill))
        return "A fill symbol cannot draw points.";
    if (shapes == GeometryType::Polyline && is_kind(Core_map::Symbol_type::fill))
        return "A fill symbol cannot draw lines.";
    return nullptr;
}

} // namespace VorlRuntimeQt

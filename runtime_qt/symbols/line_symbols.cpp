/*
 * Passes width, colour and style on to the core line symbol. The setters first turn a null symbol
 * into a default line, so that they also work on an outline that reads as null; the getters leave
 * it null and answer with a fallback.
 */
#include "runtime_qt/symbols/line_symbols.h"

#include "core/map_renderer/symbols/simple_symbols.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

using Core_renderer::Line_symbol;
using Core_renderer::Simple_line_symbol;

namespace {

// The outline of a marker that has none reads as null, and gets its parts one by one.
void begin_if_null(LineSymbol& line) {
    if (line.isNull())
        line = SimpleLineSymbol();
}

} // namespace

LineSymbol::LineSymbol(const QColor& color, float width)
    : Symbol(Simple_line_symbol::create(to_core_color(color), width)) {}

float LineSymbol::width() const {
    return get(&Line_symbol::width_points);
}

void LineSymbol::setWidth(float width) {
    begin_if_null(*this);
    set(&Line_symbol::set_width_points, width);
}

QColor LineSymbol::color() const {
    return read<Line_symbol>() ? to_QColor(core()->color()) : QColor();
}

void LineSymbol::setColor(const QColor& color) {
    begin_if_null(*this);
    // Null for a symbol of another kind, which stays as it is.
    if (auto* const line = edit<Line_symbol>())
        line->set_color(to_core_color(color));
}

SimpleLineSymbol::SimpleLineSymbol(const QColor& color, float width, SimpleLineSymbolStyle style)
    : LineSymbol(color, width) {
    setStyle(style);
}

SimpleLineSymbolStyle SimpleLineSymbol::style() const {
    return get(&Simple_line_symbol::style, SimpleLineSymbolStyle::Solid);
}

void SimpleLineSymbol::setStyle(SimpleLineSymbolStyle style) {
    begin_if_null(*this);
    set(&Simple_line_symbol::set_style, style);
}

} // namespace VorlRuntimeQt

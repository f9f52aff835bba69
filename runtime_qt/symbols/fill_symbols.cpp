/*
 * Offers the fill symbols of the core with Qt's colours and with outlines as symbols. Getters and
 * setters reach the core object through the helpers of the base class and name the core type they
 * need.
 */
#include "runtime_qt/symbols/fill_symbols.h"

#include "core/map_renderer/symbols/simple_symbols.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

using Core_renderer::Fill_symbol;
using Core_renderer::Simple_fill_symbol;

QColor FillSymbol::color() const {
    // read() is tested first because core() may be null.
    return read<Fill_symbol>() ? to_QColor(core()->color()) : QColor(Qt::black);
}

void FillSymbol::setColor(const QColor& color) {
    if (auto* const fill = edit<Fill_symbol>())
        fill->set_color(to_core_color(color));
}

LineSymbol FillSymbol::outline() const {
    return create(get(&Fill_symbol::outline));
}

// The cast gives null for an empty outline or a symbol that is no line, and null stands for no
// outline.
void FillSymbol::setOutline(const LineSymbol& outline) {
    set(&Fill_symbol::set_outline,
        std::dynamic_pointer_cast<Core_renderer::Line_symbol>(outline.core()));
}

SimpleFillSymbol::SimpleFillSymbol(const QColor& color, SimpleFillSymbolStyle style,
                                   const LineSymbol& outline)
    : FillSymbol(create(Simple_fill_symbol::create(to_core_color(color), style))) {
    // This needs the core symbol that the base was just built with. The default outline is null
    // and draws none.
    setOutline(outline);
}

SimpleFillSymbolStyle SimpleFillSymbol::style() const {
    return get(&Simple_fill_symbol::style, SimpleFillSymbolStyle::Solid);
}

void SimpleFillSymbol::setStyle(SimpleFillSymbolStyle style) {
    set(&Simple_fill_symbol::set_style, style);
}

} // namespace VorlRuntimeQt

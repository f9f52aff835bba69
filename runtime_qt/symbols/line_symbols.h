#pragma once

#include "core/map_renderer/view/line_styles.h"
#include "runtime_qt/symbols/symbol.h"

namespace VorlRuntimeQt {

using SimpleLineSymbolStyle = Core_renderer::Simple_line_symbol_style;

// A line symbol follows a path or an outline.
class LineSymbol : public Symbol {
public:
    // Null.
    LineSymbol() = default;
    LineSymbol(const Symbol& symbol) : Symbol(symbol) {}

    // A solid simple line.
    LineSymbol(const QColor& color, float width);

    float width() const;
    void setWidth(float width);

    // Invalid for a null symbol.
    QColor color() const;
    void setColor(const QColor& color);
};

// A simple line symbol is solid, dashed or dotted.
class SimpleLineSymbol : public LineSymbol {
public:
    SimpleLineSymbol() : LineSymbol(Qt::black, 1) {}
    SimpleLineSymbol(const Symbol& symbol) : LineSymbol(symbol) {}
    SimpleLineSymbol(const QColor& color, float width, SimpleLineSymbolStyle style);

    SimpleLineSymbolStyle style() const;
    void setStyle(SimpleLineSymbolStyle style);
};

} // namespace VorlRuntimeQt

#pragma once

#include "core/map_renderer/view/fill_styles.h"
#include "runtime_qt/symbols/line_symbols.h"

namespace VorlRuntimeQt {

using SimpleFillSymbolStyle = Core_renderer::Simple_fill_symbol_style;

// A fill symbol covers an area, and may draw its outline.
class FillSymbol : public Symbol {
public:
    // Null.
    FillSymbol() : Symbol(nullptr, SymbolType::FillSymbol) {}
    FillSymbol(const Symbol& symbol) : Symbol(symbol) {}

    // Black for a null symbol.
    QColor color() const;
    void setColor(const QColor& color);

    // A null symbol stands for none.
    LineSymbol outline() const;
    void setOutline(const LineSymbol& outline);
};

// A simple fill symbol covers an area with its colour or with hatching in it.
class SimpleFillSymbol : public FillSymbol {
public:
    SimpleFillSymbol() : SimpleFillSymbol(Qt::black, SimpleFillSymbolStyle::Solid) {}
    SimpleFillSymbol(const Symbol& symbol) : FillSymbol(symbol) {}
    SimpleFillSymbol(const QColor& color, SimpleFillSymbolStyle style,
                     const LineSymbol& outline = {});

    SimpleFillSymbolStyle style() const;
    void setStyle(SimpleFillSymbolStyle style);
};

} // namespace VorlRuntimeQt

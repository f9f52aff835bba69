/*
 * Writes the width, colour and style of line symbols: each setter hands `change` the runtime
 * symbol, its getter and setter, the new value and the signal to go with them.
 */
#include "runtime_qml/symbols/qml_line_symbol.h"

using namespace VorlRuntimeQt;

void QmlLineSymbol::setWidth(float width) {
    change(rtLineSymbol(), &LineSymbol::width, &LineSymbol::setWidth, width,
           &QmlLineSymbol::widthChanged);
}

void QmlLineSymbol::setColor(const QColor& color) {
    change(rtLineSymbol(), &LineSymbol::color, &LineSymbol::setColor, color,
           &QmlLineSymbol::colorChanged);
}

void QmlSimpleLineSymbol::setStyle(QmlEnums::SimpleLineSymbolStyle style) {
    change(m_symbol, &SimpleLineSymbol::style, &SimpleLineSymbol::setStyle, style,
           &QmlSimpleLineSymbol::styleChanged);
}

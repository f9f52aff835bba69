#include "runtime_qml/symbols/qml_fill_symbol.h"

#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

void QmlFillSymbol::setColor(const QColor& color) {
    change(rtFillSymbol(), &FillSymbol::color, &FillSymbol::setColor, color,
           &QmlFillSymbol::colorChanged);
}

QmlLineSymbol* QmlFillSymbol::outline() const {
    return qobject_cast<QmlLineSymbol*>(QmlSymbolFactory::create(rtFillSymbol().outline()));
}

void QmlFillSymbol::setOutline(QmlLineSymbol* outline) {
    const bool given = acceptOutline(&QmlFillSymbol::setOutline, outline);
    rtFillSymbol().setOutline(given ? outline->rtLineSymbol() : LineSymbol());
    emit outlineChanged();
}

void QmlSimpleFillSymbol::setStyle(QmlEnums::SimpleFillSymbolStyle style) {
    change(m_symbol, &SimpleFillSymbol::style, &SimpleFillSymbol::setStyle, style,
           &QmlSimpleFillSymbol::styleChanged);
}

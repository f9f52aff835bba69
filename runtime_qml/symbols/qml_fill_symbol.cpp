/*
 * Hands out and takes in the outline as a copy, and tells of a change after comparing it before
 * and after the write.
 */
#include "runtime_qml/symbols/qml_fill_symbol.h"

#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

QmlLineSymbol* QmlFillSymbol::outline() const {
    return writablePart(
        this, "outline",
        qobject_cast<QmlLineSymbol*>(QmlSymbolFactory::create(rtFillSymbol().outline())));
}

void QmlFillSymbol::setOutline(QmlLineSymbol* outline) {
    const bool given = acceptOutline(&QmlFillSymbol::setOutline, outline);
    const auto former = rtFillSymbol().outline();
    // A default LineSymbol takes the place of null.
    rtFillSymbol().setOutline(given ? outline->rtLineSymbol() : LineSymbol());
    tellIfOther(former, rtFillSymbol().outline(), &QmlFillSymbol::outlineChanged);
}

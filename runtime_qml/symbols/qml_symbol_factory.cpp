/*
 * Both ways of making a wrapper end in one switch on the core symbol's kind. A name and JSON are
 * first checked against a short list of names and read into a core symbol, which then goes the
 * same way as any other.
 */
#include "runtime_qml/symbols/qml_symbol_factory.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/symbols/qml_fill_symbol.h"
#include "runtime_qml/symbols/qml_text_symbol.h"

using namespace VorlRuntimeQt;

bool QmlSymbolFactory::isSymbol(const QString& typeName) {
    static const QStringList symbolTypes{"SimpleMarkerSymbol", "SimpleLineSymbol",
                                         "SimpleFillSymbol"};
    return symbolTypes.contains(typeName);
}

QmlSymbol* QmlSymbolFactory::create(const Symbol& symbol, QObject* parent) {
    qCDebug(QML_SYMBOLOGY) << Q_FUNC_INFO << int(QmlSymbol::category(symbol.symbolType()));
    switch (symbol.symbolType()) {
    case SymbolType::SimpleMarkerSymbol:
        return QmlObject::newScriptObject<QmlSimpleMarkerSymbol>(symbol, parent);
    case SymbolType::PictureMarkerSymbol:
        return QmlObject::newScriptObject<QmlPictureMarkerSymbol>(symbol, parent);
    case SymbolType::TextSymbol:
        return QmlObject::newScriptObject<QmlTextSymbol>(symbol, parent);
    case SymbolType::SimpleLineSymbol:
        return QmlObject::newScriptObject<QmlSimpleLineSymbol>(symbol, parent);
    case SymbolType::SimpleFillSymbol:
        return QmlObject::newScriptObject<QmlSimpleFillSymbol>(symbol, parent);
    // A null symbol ends here too, so callers have to expect null, as they do when a property
    // without a symbol is read.
    default:
        return nullptr;
    }
}

QmlSymbol* QmlSymbolFactory::create(const QString& typeName, const QVariantMap& json,
                                    QObject* parent) {
    qCDebug(QML_SYMBOLOGY) << Q_FUNC_INFO << typeName << json;
    // The name only opens the way: "TextSymbol" gives null even with good JSON, since it isn't in
    // the list, though the switch above knows that kind.
    return isSymbol(typeName) ? create(QmlSymbol::rtSymbol(json), parent) : nullptr;
}

#pragma once

#include "runtime_qml/symbols/qml_symbol.h"

// This factory makes the wrapper that suits a symbol. Every one is new, and the script's.
class QmlSymbolFactory {
public:
    // Whether it is the QML name of a simple marker, line or fill.
    static bool isSymbol(const QString& typeName);

    // Null for a null symbol, and for a kind that QML has no type for.
    static QmlSymbol* create(const VorlRuntimeQt::Symbol& symbol, QObject* parent = nullptr);

    // Null unless `isSymbol`; it is still the JSON that decides the kind.
    static QmlSymbol* create(const QString& typeName, const QVariantMap& json,
                             QObject* parent = nullptr);
};

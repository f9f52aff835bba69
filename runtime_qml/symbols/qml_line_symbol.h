#pragma once

#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/symbols/line_symbols.h"

// The QML type LineSymbol is what all symbols for paths and outlines share: a `color` and a width.
class QmlLineSymbol : public QmlSymbol {
    Q_OBJECT
    // In points.
    QML_PROPERTY(double, width, setWidth, rtLineSymbol())
    QML_PROPERTY(QColor, color, setColor, rtLineSymbol())

public:
    using QmlSymbol::QmlSymbol;

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return rtLineSymbol(); }
    VorlRuntimeQt::Symbol& rtSymbol() override { return rtLineSymbol(); }
    virtual const VorlRuntimeQt::LineSymbol& rtLineSymbol() const = 0;
    virtual VorlRuntimeQt::LineSymbol& rtLineSymbol() = 0;
};

// The QML type SimpleLineSymbol is a solid, dashed or dotted line.
class QmlSimpleLineSymbol : public QmlLineSymbol {
    Q_OBJECT
    // Solid at first. `Enums.SimpleLineSymbolStyleNull` draws nothing.
    QML_PROPERTY(QmlEnums::SimpleLineSymbolStyle, style, setStyle, m_symbol)

public:
    explicit QmlSimpleLineSymbol(QObject* parent = nullptr) : QmlLineSymbol(parent) {}
    explicit QmlSimpleLineSymbol(const VorlRuntimeQt::SimpleLineSymbol& symbol,
                                 QObject* parent = nullptr)
        : QmlLineSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::LineSymbol& rtLineSymbol() const override { return m_symbol; }
    VorlRuntimeQt::LineSymbol& rtLineSymbol() override { return m_symbol; }

private:
    VorlRuntimeQt::SimpleLineSymbol m_symbol;
};

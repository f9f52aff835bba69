#pragma once

#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qt/symbols/fill_symbols.h"

// The QML type FillSymbol is what all symbols for areas share. Its `color` is that of the area, or
// of the lines of its hatching.
class QmlFillSymbol : public QmlSymbol {
    Q_OBJECT
    QML_PROPERTY(QColor, color, setColor, rtFillSymbol())
    Q_PROPERTY(QmlLineSymbol* outline READ outline WRITE setOutline NOTIFY outlineChanged)
    Q_CLASSINFO("DefaultProperty", "outline")

public:
    using QmlSymbol::QmlSymbol;

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return rtFillSymbol(); }
    VorlRuntimeQt::Symbol& rtSymbol() override { return rtFillSymbol(); }
    virtual const VorlRuntimeQt::FillSymbol& rtFillSymbol() const = 0;
    virtual VorlRuntimeQt::FillSymbol& rtFillSymbol() = 0;

    // The line around the area. Copied when it is read and when it is written, so set it again
    // after a change. Null stands for none.
    QmlLineSymbol* outline() const;
    void setOutline(QmlLineSymbol* outline);

signals:
    void outlineChanged();
};

// The QML type SimpleFillSymbol covers an area with its colour or with hatching in it.
class QmlSimpleFillSymbol : public QmlFillSymbol {
    Q_OBJECT
    // Solid at first. `Enums.SimpleFillSymbolStyleNull` leaves the area empty, and the other styles
    // are kinds of hatching.
    QML_PROPERTY(QmlEnums::SimpleFillSymbolStyle, style, setStyle, m_symbol)

public:
    explicit QmlSimpleFillSymbol(QObject* parent = nullptr) : QmlFillSymbol(parent) {}
    explicit QmlSimpleFillSymbol(const VorlRuntimeQt::SimpleFillSymbol& symbol,
                                 QObject* parent = nullptr)
        : QmlFillSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::FillSymbol& rtFillSymbol() const override { return m_symbol; }
    VorlRuntimeQt::FillSymbol& rtFillSymbol() override { return m_symbol; }

private:
    VorlRuntimeQt::SimpleFillSymbol m_symbol;
};

#pragma once

#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/symbols/symbols/line_symbols.h"

// The QML type LineSymbol is what all symbols for paths and outlines share.
class QmlLineSymbol : public QmlSymbol {
    Q_OBJECT
    Q_PROPERTY(float width READ width WRITE setWidth NOTIFY widthChanged)
    Q_PROPERTY(QColor color READ color WRITE setColor NOTIFY colorChanged)

public:
    using QmlSymbol::QmlSymbol;

    const VorlRuntimeQt::Symbol& rtSymbol() const override { return rtLineSymbol(); }
    VorlRuntimeQt::Symbol& rtSymbol() override { return rtLineSymbol(); }
    virtual const VorlRuntimeQt::LineSymbol& rtLineSymbol() const = 0;
    virtual VorlRuntimeQt::LineSymbol& rtLineSymbol() = 0;

    float width() const { return rtLineSymbol().width(); }
    void setWidth(float width);
    QColor color() const { return rtLineSymbol().color(); }
    void setColor(const QColor& color);

signals:
    void widthChanged();
    void colorChanged();
};

// The QML type SimpleLineSymbol is a solid, dashed or dotted line.
class QmlSimpleLineSymbol : public QmlLineSymbol {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::SimpleLineSymbolStyle style READ style WRITE setStyle NOTIFY styleChanged)

public:
    explicit QmlSimpleLineSymbol(QObject* parent = nullptr) : QmlLineSymbol(parent) {}
    explicit QmlSimpleLineSymbol(const VorlRuntimeQt::SimpleLineSymbol& symbol,
                                 QObject* parent = nullptr)
        : QmlLineSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::LineSymbol& rtLineSymbol() const override { return m_symbol; }
    VorlRuntimeQt::LineSymbol& rtLineSymbol() override { return m_symbol; }

    QmlEnums::SimpleLineSymbolStyle style() const {
        return enumCast<QmlEnums::SimpleLineSymbolStyle>(m_symbol.style());
    }
    void setStyle(QmlEnums::SimpleLineSymbolStyle style);

signals:
    void styleChanged();

private:
    VorlRuntimeQt::SimpleLineSymbol m_symbol;
};

#pragma once

#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/symbols/symbols/text_symbol.h"

// The QML type TextSymbol writes a text at a point.
class QmlTextSymbol : public QmlMarkerSymbol {
    Q_OBJECT
    QML_PROPERTY(QString, text, setText, m_symbol)
    QML_PROPERTY(float, size, setSize, m_symbol)
    QML_PROPERTY(QColor, textColor, setTextColor, m_symbol)
    QML_PROPERTY(QString, fontFamily, setFontFamily, m_symbol)
    QML_PROPERTY(bool, bold, setBold, m_symbol)
    QML_PROPERTY(bool, italic, setItalic, m_symbol)
    QML_PROPERTY(bool, underline, setUnderline, m_symbol)
    QML_PROPERTY(bool, strikeThrough, setStrikeThrough, m_symbol)
    QML_PROPERTY(bool, antiAliased, setAntiAliased, m_symbol)
    QML_PROPERTY(float, textOutlineWidth, setTextOutlineWidth, m_symbol)
    QML_PROPERTY(QColor, textOutlineColor, setTextOutlineColor, m_symbol)
    QML_PROPERTY(QColor, backgroundColor, setBackgroundColor, m_symbol)
    QML_PROPERTY(bool, rightToLeft, setRightToLeft, m_symbol)
    QML_PROPERTY(QmlEnums::HorizontalAlignment, horizontalAlignment, setHorizontalAlignment,
                 m_symbol)
    QML_PROPERTY(QmlEnums::VerticalAlignment, verticalAlignment, setVerticalAlignment, m_symbol)

public:
    explicit QmlTextSymbol(QObject* parent = nullptr) : QmlMarkerSymbol(parent) {}
    explicit QmlTextSymbol(const VorlRuntimeQt::TextSymbol& symbol, QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

private:
    VorlRuntimeQt::TextSymbol m_symbol;
};

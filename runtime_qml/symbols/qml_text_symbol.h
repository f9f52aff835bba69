#pragma once

#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/symbols/text_symbol.h"

// The QML type TextSymbol writes a `text` at a point, at first in black letters, 15 points high.
// They may also be `bold`, `italic`, `underline` and `strikeThrough`. A map shows the first 10,000
// characters of a text, and of a label.
class QmlTextSymbol : public QmlMarkerSymbol {
    Q_OBJECT
    QML_PROPERTY(QString, text, setText, m_symbol)
    // The height of the letters, in points.
    QML_PROPERTY(double, size, setSize, m_symbol)
    // The colour of the letters. Their halo and the background have their own.
    QML_PROPERTY(QColor, textColor, setTextColor, m_symbol)
    // The name of a font, such as "Arial".
    QML_PROPERTY(QString, fontFamily, setFontFamily, m_symbol)
    QML_PROPERTY(bool, bold, setBold, m_symbol)
    QML_PROPERTY(bool, italic, setItalic, m_symbol)
    QML_PROPERTY(bool, underline, setUnderline, m_symbol)
    QML_PROPERTY(bool, strikeThrough, setStrikeThrough, m_symbol)
    // Whether the edges of the letters are smooth.
    QML_PROPERTY(bool, antiAliased, setAntiAliased, m_symbol)
    // The width of the halo around the letters, in points.
    QML_PROPERTY(double, textOutlineWidth, setTextOutlineWidth, m_symbol)
    // The colour of the halo around the letters.
    QML_PROPERTY(QColor, textOutlineColor, setTextOutlineColor, m_symbol)
    // The colour of the box behind the text. A label along a line that bends has a halo of that
    // colour instead.
    QML_PROPERTY(QColor, backgroundColor, setBackgroundColor, m_symbol)
    // Whether the text runs from right to left, as Arabic does.
    QML_PROPERTY(bool, rightToLeft, setRightToLeft, m_symbol)
    // Which part of the text lies on the point, from left to right. Its centre at first.
    QML_PROPERTY(QmlEnums::HorizontalAlignment, horizontalAlignment, setHorizontalAlignment,
                 m_symbol)
    // Which part of the text lies on the point, from the bottom to the top.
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

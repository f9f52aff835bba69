/*
 * Each setter here hands the shared `change` helper the core symbol, the getter and setter of one
 * property, the new value and the signal that belongs to it. The value itself lives in `m_symbol`,
 * not in the wrapper. The three member pointers must name the same property: those of `bold` and
 * `italic` have like types, so the compiler would not notice a mix-up.
 */
#include "runtime_qml/symbols/qml_text_symbol.h"

using namespace VorlRuntimeQt;

// The signal and the declaration of the setter come from the QML_PROPERTY line in the header, so a
// new property needs that line as well as a setter here.
void QmlTextSymbol::setText(const QString& text) {
    change(m_symbol, &TextSymbol::text, &TextSymbol::setText, text, &QmlTextSymbol::textChanged);
}

void QmlTextSymbol::setSize(float size) {
    change(m_symbol, &TextSymbol::size, &TextSymbol::setSize, size, &QmlTextSymbol::sizeChanged);
}

void QmlTextSymbol::setTextColor(const QColor& color) {
    change(m_symbol, &TextSymbol::textColor, &TextSymbol::setTextColor, color,
           &QmlTextSymbol::textColorChanged);
}

void QmlTextSymbol::setFontFamily(const QString& family) {
    change(m_symbol, &TextSymbol::fontFamily, &TextSymbol::setFontFamily, family,
           &QmlTextSymbol::fontFamilyChanged);
}

void QmlTextSymbol::setBold(bool on) {
    change(m_symbol, &TextSymbol::bold, &TextSymbol::setBold, on, &QmlTextSymbol::boldChanged);
}

void QmlTextSymbol::setItalic(bool on) {
    change(m_symbol, &TextSymbol::italic, &TextSymbol::setItalic, on,
           &QmlTextSymbol::italicChanged);
}

void QmlTextSymbol::setUnderline(bool on) {
    change(m_symbol, &TextSymbol::underline, &TextSymbol::setUnderline, on,
           &QmlTextSymbol::underlineChanged);
}

void QmlTextSymbol::setStrikeThrough(bool on) {
    change(m_symbol, &TextSymbol::strikeThrough, &TextSymbol::setStrikeThrough, on,
           &QmlTextSymbol::strikeThroughChanged);
}

void QmlTextSymbol::setAntiAliased(bool on) {
    change(m_symbol, &TextSymbol::antiAliased, &TextSymbol::setAntiAliased, on,
           &QmlTextSymbol::antiAliasedChanged);
}

// Narrowed from QML's double to a float, as the size is.
void QmlTextSymbol::setTextOutlineWidth(float width) {
    change(m_symbol, &TextSymbol::textOutlineWidth, &TextSymbol::setTextOutlineWidth, width,
           &QmlTextSymbol::textOutlineWidthChanged);
}

void QmlTextSymbol::setTextOutlineColor(const QColor& color) {
    change(m_symbol, &TextSymbol::textOutlineColor, &TextSymbol::setTextOutlineColor, color,
           &QmlTextSymbol::textOutlineColorChanged);
}

void QmlTextSymbol::setBackgroundColor(const QColor& color) {
    change(m_symbol, &TextSymbol::backgroundColor, &TextSymbol::setBackgroundColor, color,
           &QmlTextSymbol::backgroundColorChanged);
}

void QmlTextSymbol::setRightToLeft(bool on) {
    change(m_symbol, &TextSymbol::rightToLeft, &TextSymbol::setRightToLeft, on,
           &QmlTextSymbol::rightToLeftChanged);
}

// The alignment is handed on as QML's enum, without a cast here, so matching it to the core's type
// is left to `change`. The same goes for the vertical one.
void QmlTextSymbol::setHorizontalAlignment(QmlEnums::HorizontalAlignment alignment) {
    change(m_symbol, &TextSymbol::horizontalAlignment, &TextSymbol::setHorizontalAlignment,
           alignment, &QmlTextSymbol::horizontalAlignmentChanged);
}

void QmlTextSymbol::setVerticalAlignment(QmlEnums::VerticalAlignment alignment) {
    change(m_symbol, &TextSymbol::verticalAlignment, &TextSymbol::setVerticalAlignment, alignment,
           &QmlTextSymbol::verticalAlignmentChanged);
}

/*
 * Forwards the properties of a text symbol to its core, turning Qt values into core values and
 * back. Setters pass a core method to set(), which writes nothing if the core is of another kind.
 * Getters pick a field out of what get() returns: the text itself, the font_info or the text_info.
 * Some ask read() first and answer another kind with a null or invalid value; the rest return what
 * get() falls back on.
 */
#include "runtime_qt/symbols/text_symbol.h"

#include "core/map_renderer/symbols/text_symbol.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

using Core_renderer::Text_symbol;
using Vorl_runtimecore::Cim_rasterizer::Font_info;
using Vorl_runtimecore::Cim_rasterizer::Text_info;

TextSymbol::TextSymbol(const QString& text)
    : MarkerSymbol(create(Text_symbol::create(to_core_text(text)))) {}

// Delegates first, so that a text core exists before the setters run; without one they would have
// no effect.
TextSymbol::TextSymbol(const QColor& color, float size, const QString& text) : TextSymbol(text) {
    setFontFamily(QStringLiteral("Arial"));
    setSize(size);
    setTextColor(color);
}

// The check comes before get(), whose std::string cannot be null, so that callers can recognise
// another kind of symbol by isNull().
QString TextSymbol::text() const {
    return read<Text_symbol>() ? QString::fromStdString(get(&Text_symbol::text)) : QString();
}

void TextSymbol::setText(const QString& text) {
    set(&Text_symbol::set_text, to_core_text(text));
}

QString TextSymbol::fontFamily() const {
    return read<Text_symbol>() ? QString::fromStdString(get(&Text_symbol::font_info).family_name)
                               : QString();
}

void TextSymbol::setFontFamily(const QString& family) {
    set(&Text_symbol::set_font_name, to_core_text(family));
}

// Has no check with read(): over another kind of symbol it gives the default size, 15.
float TextSymbol::size() const {
    return get(&Text_symbol::font_info).size;
}

void TextSymbol::setSize(float size) {
    set(&Text_symbol::set_text_size, size);
}

// The styles are flags of the one font_info, each read by its own bit, but each is written through
// a core method of its own.
bool TextSymbol::bold() const {
    return get(&Text_symbol::font_info).has_flag(Font_info::bold);
}

void TextSymbol::setBold(bool on) {
    set(&Text_symbol::set_bold, on);
}

bool TextSymbol::italic() const {
    return get(&Text_symbol::font_info).has_flag(Font_info::italic);
}

void TextSymbol::setItalic(bool on) {
    set(&Text_symbol::set_italic, on);
}

bool TextSymbol::underline() const {
    return get(&Text_symbol::font_info).has_flag(Font_info::underline);
}

void TextSymbol::setUnderline(bool on) {
    set(&Text_symbol::set_underline_text, on);
}

bool TextSymbol::strikeThrough() const {
    return get(&Text_symbol::font_info).has_flag(Font_info::strikethrough);
}

void TextSymbol::setStrikeThrough(bool on) {
    set(&Text_symbol::set_strike_thru_text, on);
}

// Unlike the other flags it asks read() first, so a view of another kind gives false and not the
// flag of a fallback font.
bool TextSymbol::antiAliased() const {
    return read<Text_symbol>() && get(&Text_symbol::font_info).has_flag(Font_info::antialiased);
}

void TextSymbol::setAntiAliased(bool on) {
    set(&Text_symbol::set_antialiased, on);
}

// Over another kind of symbol this is the fallback's colour, whereas the outline and background
// colours are then invalid.
QColor TextSymbol::textColor() const {
    return to_QColor(get(&Text_symbol::text_info).color);
}

void TextSymbol::setTextColor(const QColor& color) {
    set(&Text_symbol::set_text_color, to_core_color(color));
}

// What is the outline here is the border line in the core's text_info; look there for both its
// width and its colour.
float TextSymbol::textOutlineWidth() const {
    return get(&Text_symbol::text_info).border_line_size;
}

void TextSymbol::setTextOutlineWidth(float width) {
    set(&Text_symbol::set_text_outline_width, width);
}

QColor TextSymbol::textOutlineColor() const {
    return read<Text_symbol>() ? to_QColor(get(&Text_symbol::text_info).border_line_color)
                               : QColor();
}

void TextSymbol::setTextOutlineColor(const QColor& color) {
    set(&Text_symbol::set_text_outline_color, to_core_color(color));
}

QColor TextSymbol::backgroundColor() const {
    return read<Text_symbol>() ? to_QColor(get(&Text_symbol::text_info).background_color)
                               : QColor();
}

void TextSymbol::setBackgroundColor(const QColor& color) {
    set(&Text_symbol::set_background_color, to_core_color(color));
}

bool TextSymbol::rightToLeft() const {
    return get(&Text_symbol::text_info).right_to_left;
}

void TextSymbol::setRightToLeft(bool on) {
    set(&Text_symbol::set_right_to_left, on);
}

// The two enums are separate types joined by enumCast in both directions, so a value added to one
// needs its counterpart in the other. The same holds for the vertical alignment.
HorizontalAlignment TextSymbol::horizontalAlignment() const {
    return enumCast<HorizontalAlignment>(get(&Text_symbol::text_info).horizontal_alignment);
}

void TextSymbol::setHorizontalAlignment(HorizontalAlignment alignment) {
    set(&Text_symbol::set_horizontal_alignment,
        enumCast<Text_info::Horizontal_alignment>(alignment));
}

VerticalAlignment TextSymbol::verticalAlignment() const {
    return enumCast<VerticalAlignment>(get(&Text_symbol::text_info).vertical_alignment);
}

void TextSymbol::setVerticalAlignment(VerticalAlignment alignment) {
    set(&Text_symbol::set_vertical_alignment, enumCast<Text_info::Vertical_alignment>(alignment));
}

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/symbols/marker_symbols.h"

namespace VorlRuntimeQt {

enum class HorizontalAlignment { Left, Center, Right, Justify };
enum class VerticalAlignment { Bottom, Middle, Top, BaseLine };

// A text symbol writes a text at a point: by default centred, black and 15 points high. It has a
// size in place of a width and a height.
class TextSymbol : public MarkerSymbol {
public:
    TextSymbol() : TextSymbol(QString()) {}
    TextSymbol(const Symbol& symbol) : MarkerSymbol(symbol) {}
    explicit TextSymbol(const QString& text);

    // In the font "Arial"; the other constructors name none.
    TextSymbol(const QColor& color, float size, const QString& text);

    QString text() const;
    void setText(const QString& text);
    QString fontFamily() const;
    void setFontFamily(const QString& family);
    float size() const;
    void setSize(float size);

    bool bold() const;
    void setBold(bool on);
    bool italic() const;
    void setItalic(bool on);
    bool underline() const;
    void setUnderline(bool on);
    bool strikeThrough() const;
    void setStrikeThrough(bool on);
    bool antiAliased() const;
    void setAntiAliased(bool on);

    QColor textColor() const;
    void setTextColor(const QColor& color);

    // The outline is a halo around the letters.
    float textOutlineWidth() const;
    void setTextOutlineWidth(float width);
    QColor textOutlineColor() const;
    void setTextOutlineColor(const QColor& color);
    QColor backgroundColor() const;
    void setBackgroundColor(const QColor& color);

    bool rightToLeft() const;
    void setRightToLeft(bool on);
    HorizontalAlignment horizontalAlignment() const;
    void setHorizontalAlignment(HorizontalAlignment alignment);
    VerticalAlignment verticalAlignment() const;
    void setVerticalAlignment(VerticalAlignment alignment);
};

} // namespace VorlRuntimeQt

#pragma once

#include "core/map_renderer/view/marker_styles.h"
#include "runtime_qt/symbols/line_symbols.h"

namespace VorlRuntimeQt {

// What a marker's angle is measured against.
enum class MarkerAngleAlignment { Screen, North };

using SimpleMarkerSymbolStyle = Core_renderer::Simple_marker_symbol_style;

// A marker symbol stands at a point. Its offsets lead to the right and upwards.
class MarkerSymbol : public Symbol {
public:
    // Null.
    MarkerSymbol() : Symbol(nullptr, SymbolType::MarkerSymbol) {}
    MarkerSymbol(const Symbol& symbol) : Symbol(symbol) {}

    float width() const;
    void setWidth(float width);
    float height() const;
    void setHeight(float height);

    float angle() const;
    void setAngle(float angle);
    MarkerAngleAlignment alignment() const;
    void setAlignment(MarkerAngleAlignment alignment);

    float xOffset() const;
    void setXOffset(float offset);
    float yOffset() const;
    void setYOffset(float offset);
    void setOffset(float x, float y);

    float xAnchor() const;
    void setXAnchor(float anchor);
    float yAnchor() const;
    void setYAnchor(float anchor);
};

// A simple marker symbol is a filled shape, by default a red circle of 8 points.
class SimpleMarkerSymbol : public MarkerSymbol {
public:
    SimpleMarkerSymbol() : SimpleMarkerSymbol(Qt::red, 8, SimpleMarkerSymbolStyle::Circle) {}
    SimpleMarkerSymbol(const Symbol& symbol) : MarkerSymbol(symbol) {}
    SimpleMarkerSymbol(const QColor& color, int size, SimpleMarkerSymbolStyle style,
                       const SimpleLineSymbol& outline = LineSymbol());

    SimpleMarkerSymbolStyle style() const;
    void setStyle(SimpleMarkerSymbolStyle style);

    // The whole points of the width. The setter sets the height too.
    int size() const;
    void setSize(int size);

    // Invalid for a null symbol.
    QColor color() const;
    void setColor(const QColor& color);

    // A null symbol stands for none. A marker that is null itself gives a default line.
    SimpleLineSymbol outline() const;
    void setOutline(const SimpleLineSymbol& outline);
};

// A picture marker symbol shows an image. Until it is given a size, it has that of its image at 96
// pixels per inch.
class PictureMarkerSymbol : public MarkerSymbol {
public:
    PictureMarkerSymbol();
    PictureMarkerSymbol(const Symbol& symbol) : MarkerSymbol(symbol) {}
    explicit PictureMarkerSymbol(const QImage& image);
    explicit PictureMarkerSymbol(const QUrl& url);
    PictureMarkerSymbol(const QImage& image, float width, float height);
    PictureMarkerSymbol(const QUrl& url, float width, float height);

    // Null without one.
    QImage image() const;
    void setImage(const QImage& image);

    // From 0 to 1, in 255 steps.
    double opacity() const;
    void setOpacity(double opacity);

    // A picture on the web is fetched once a layer draws the symbol, unless one was set with
    // `setImage`. Any other URL is read at once, and leaves no picture if that fails.
    QUrl url() const;
    void setUrl(const QUrl& url);
};

} // namespace VorlRuntimeQt

/*
 * Reads and writes marker symbols through the core symbol behind them. Where `get` and `set` are
 * not enough, `read` or `edit` gives the core symbol as the kind asked for, or null, which leads
 * to a default or to no change. A picture's URL lives in one of two places: a web address in the
 * core, any other in `localUrl_`, whose file is read at once. `setUrl` fills one and empties the
 * other.
 */
#include "runtime_qt/symbols/marker_symbols.h"

#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "runtime_qt/symbols/core_values.h"
#include "utility_qt/file_utility.h"

#include <QFile>
#include <QGuiApplication>
#include <QScreen>

#include <cmath>

namespace VorlRuntimeQt {

using Core_renderer::Marker_symbol;
using Core_renderer::Picture_marker_symbol;
using Core_renderer::Simple_marker_symbol;

float MarkerSymbol::width() const {
    return get(&Marker_symbol::width);
}

void MarkerSymbol::setWidth(float width) {
    set(&Marker_symbol::set_width, width);
}

float MarkerSymbol::height() const {
    return get(&Marker_symbol::height);
}

void MarkerSymbol::setHeight(float height) {
    set(&Marker_symbol::set_height, height);
}

float MarkerSymbol::angle() const {
    return float(get(&Marker_symbol::angle));
}

void MarkerSymbol::setAngle(float angle) {
    set(&Marker_symbol::set_angle, angle);
}

MarkerAngleAlignment MarkerSymbol::alignment() const {
    // Converts by number, so both enumerations must keep the same values: 0 for the screen, 1 for
    // north.
    return MarkerAngleAlignment(get(&Marker_symbol::alignment));
}

void MarkerSymbol::setAlignment(MarkerAngleAlignment alignment) {
    set(&Marker_symbol::set_alignment, Core_renderer::Marker_angle_alignment(alignment));
}

float MarkerSymbol::xOffset() const {
    return get(&Marker_symbol::xoffset);
}

void MarkerSymbol::setXOffset(float offset) {
    set(&Marker_symbol::set_xoffset, offset);
}

float MarkerSymbol::yOffset() const {
    return get(&Marker_symbol::yoffset);
}

void MarkerSymbol::setYOffset(float offset) {
    set(&Marker_symbol::set_yoffset, offset);
}

float MarkerSymbol::xAnchor() const {
    return get(&Marker_symbol::xanchor);
}

void MarkerSymbol::setXAnchor(float anchor) {
    set(&Marker_symbol::set_xanchor, anchor);
}

float MarkerSymbol::yAnchor() const {
    return get(&Marker_symbol::yanchor);
}

void MarkerSymbol::setYAnchor(float anchor) {
    set(&Marker_symbol::set_yanchor, anchor);
}

void MarkerSymbol::setOffset(float x, float y) {
    setXOffset(x);
    setYOffset(y);
}

SimpleMarkerSymbol::SimpleMarkerSymbol(const QColor& color, int size, SimpleMarkerSymbolStyle style,
                                       const SimpleLineSymbol& outline)
    : MarkerSymbol(create(Simple_marker_symbol::create(style, size, to_core_color(color)))) {
    setOutline(outline);
}

SimpleMarkerSymbolStyle SimpleMarkerSymbol::style() const {
    return get(&Simple_marker_symbol::style);
}

void SimpleMarkerSymbol::setStyle(SimpleMarkerSymbolStyle style) {
    set(&Simple_marker_symbol::set_style, style);
}

int SimpleMarkerSymbol::size() const {
    // NaN would pass through the clamp below, and converting it to `int` is undefined.
    if (!read<Simple_marker_symbol>() || std::isnan(width()))
        return 0;
    // Clamps as `double`, because `float` rounds INT_MAX up to a number that no longer fits an
    // `int`. The fraction is dropped: a width of 7.9 gives 7.
    return int(std::clamp<double>(width(), INT_MIN, INT_MAX));
}

void SimpleMarkerSymbol::setSize(int size) {
    if (auto* const marker = edit<Simple_marker_symbol>()) {
        marker->set_width(float(size));
        marker->set_height(float(size));
    }
}

QColor SimpleMarkerSymbol::color() const {
    return read<Simple_marker_symbol>() ? to_QColor(core()->color()) : QColor();
}

void SimpleMarkerSymbol::setColor(const QColor& color) {
    if (auto* const marker = edit<Simple_marker_symbol>())
        marker->set_color(to_core_color(color));
}

SimpleLineSymbol SimpleMarkerSymbol::outline() const {
    const auto* const marker = read<Simple_marker_symbol>();
    return marker ? SimpleLineSymbol(create(marker->outline())) : SimpleLineSymbol();
}

// A line of another kind fails the cast to a simple line and so takes the outline away, just as a
// null one does.
void SimpleMarkerSymbol::setOutline(const SimpleLineSymbol& outline) {
    set(&Simple_marker_symbol::set_outline,
        std::dynamic_pointer_cast<Core_renderer::Simple_line_symbol>(outline.core()));
}

PictureMarkerSymbol::PictureMarkerSymbol()
    : MarkerSymbol(create(Picture_marker_symbol::create())) {}

PictureMarkerSymbol::PictureMarkerSymbol(const QImage& image) : PictureMarkerSymbol() {
    setImage(image);
}

PictureMarkerSymbol::PictureMarkerSymbol(const QUrl& url) : PictureMarkerSymbol() {
    setUrl(url);
}

PictureMarkerSymbol::PictureMarkerSymbol(const QImage& image, float width, float height)
    : PictureMarkerSymbol(image) {
    setWidth(width);
    setHeight(height);
}

PictureMarkerSymbol::PictureMarkerSymbol(const QUrl& url, float width, float height)
    : PictureMarkerSymbol(url) {
    setWidth(width);
    setHeight(height);
}

QImage PictureMarkerSymbol::image() const {
    const auto* const marker = read<Picture_marker_symbol>();
    const auto image = marker ? marker->image() : nullptr;
    if (!image)
        return {};
    QImage picture = to_QImage(*image);
    // Lets Qt draw the picture at its logical size: 64 pixels at density 2 take up 32.
    picture.setDevicePixelRatio(image->density());
    return picture;
}

void PictureMarkerSymbol::setImage(const QImage& image) {
    if (auto* const marker = edit<Picture_marker_symbol>())
        marker->set_image(to_Image_ARGB_32(image), false);
}

// The shortest decimal that is stored as the same byte: who has written 0.3 reads it again.
double PictureMarkerSymbol::opacity() const {
    const int stored = get(&Picture_marker_symbol::opacity);
    double opacity = 0;
    // Three decimals are enough: 1/1000 is 0.255 of a step of the byte, so rounding up by less
    // than that cannot reach the next step.
    for (int parts = 1; parts <= 1000; parts *= 10) {
        // Rounds up because the setter cuts off, so the written value was not below stored / 255.
        // For 0.3 the byte is 76: one part gives 1, which would be stored as 255; ten parts give
        // ceil(2.98) / 10 = 0.3, which is 76 again.
        opacity = std::ceil(stored * parts / 255.0) / parts;
        if (int(255 * opacity) == stored)
            break;
    }
    return opacity;
}

// Negative values and NaN fail the comparison and give 0, and those above 1 count as 1, so the
// byte stays within 0 to 255. The fraction is cut off: 0.5 gives 127.
void PictureMarkerSymbol::setOpacity(double opacity) {
    set(&Picture_marker_symbol::set_opacity, opacity > 0 ? int(255 * std::min(opacity, 1.0)) : 0);
}

QUrl PictureMarkerSymbol::url() const {
    const QString stored = QString::fromStdString(get(&Picture_marker_symbol::url));
    return stored.isEmpty() ? localUrl_ : QUrl(stored);
}

void PictureMarkerSymbol::setUrl(const QUrl& url) {
    const QUrl former = this->url();
    auto* const marker = edit<Picture_marker_symbol>();
    if (!marker)
        return;
    // Without a former URL, a picture given with `setImage` stays; so does the present one if the
    // same URL is set again.
    if (FileUtility::isUrl(url)) {
        // Nothing is fetched for a symbol that still has the picture of its former URL.
        if (!former.isEmpty() && former != url)
            marker->set_image(nullptr, false);
        marker->set_url(to_core_text(url.toString()));
        localUrl_.clear();
    } else {
        // Empties the core's URL, which `url()` would otherwise prefer to the local one.
        marker->set_url({});
        localUrl_ = url;
        const QScreen* const screen = QGuiApplication::primaryScreen();
        const auto picture =
            picture_in_file(FileUtility::readFile(FileUtility::resolvedPath(url, true)),
                            screen ? static_cast<float>(screen->devicePixelRatio()) : 1);
        if (!picture && !url.isEmpty())
            qWarning("The picture of a symbol cannot be read: %s", qUtf8Printable(url.toString()));
        // Also set when null, so that the former picture does not stay under a URL that could not
        // be read.
        marker->set_image(picture, false);
    }
}

} // namespace VorlRuntimeQt

/*
 * Measures the primary screen and loads the picture that suits its density. The measured dpi and
 * ratio choose the file, and the ratio then sets the size of the result.
 */
#include "runtime_qt/map/images.h"

#include <QGuiApplication>
#include <QScreen>

#include <cmath>

namespace VorlRuntimeQt {

Screen_density Screen_density::of_primary_screen() {
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen)
        return {};
    const auto ratio = static_cast<float>(screen->devicePixelRatio());
    const auto item_dpi = static_cast<float>(screen->logicalDotsPerInch());
    // With 96.5 logical dpi at a ratio of 2, dpi becomes 193, but exact_dpi 192, because there the
    // fraction is cut off before multiplying.
    return {static_cast<int>(item_dpi * ratio), ratio, std::trunc(item_dpi) * ratio};
}

QImage image_from_resource(const QString& name, const QString& extension, const QString& folder,
                           bool high_resolution, Screen_density screen) {
    const QString stem = ":/images/res/" + (folder.isEmpty() ? name : folder + '/' + name);
    const auto load = [&](const char* density) {
        return QImage(stem + '-' + density + '.' + extension);
    };

    // A picture of high resolution needs twice the dpi for each step, so 310 and 660. Taking its
    // ratio as 1 also keeps it from being scaled below.
    const int factor = high_resolution ? 2 : 1;
    const float ratio = high_resolution ? 1 : screen.ratio;
    // At 192 dpi and a ratio of 2 this stays null and "medium" is loaded next. A small picture 20
    // pixels wide then sets the width to 40, which shows as 20 item pixels.
    QImage image = screen.dpi >= 330 * factor || ratio > 2 ? load("large") : QImage();
    if (image.isNull())
        image = load(screen.dpi >= 155 * factor || ratio > 1 ? "medium" : "small");
    // In logical pixels it is to be as large as on a coarse screen.
    if (ratio > 1 && !image.isNull())
        image =
            image.scaledToWidth(qRound(load("small").width() * ratio), Qt::SmoothTransformation);
    if (image.hasAlphaChannel())
        image.convertTo(QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(screen.ratio);
    return image;
}

} // namespace VorlRuntimeQt

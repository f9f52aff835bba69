#include "runtime_qt/map/images.h"

#include "core/hal/image_argb_32.h"

#include <QGuiApplication>
#include <QScreen>

#include <cstring>

namespace VorlRuntimeQt {

Screen_density Screen_density::of_primary_screen() {
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen)
        return {};
    const auto ratio = static_cast<float>(screen->devicePixelRatio());
    return {static_cast<int>(static_cast<float>(screen->logicalDotsPerInch()) * ratio), ratio};
}

QImage image_from_resource(const QString& name, const QString& extension, const QString& folder,
                           bool high_resolution, Screen_density screen) {
    const QString stem = ":/images/res/" + (folder.isEmpty() ? name : folder + '/' + name);
    const auto load = [&](const char* density) {
        return QImage(stem + '-' + density + '.' + extension);
    };

    const int factor = high_resolution ? 2 : 1;
    QImage image = screen.dpi >= 330 * factor ? load("large") : QImage();
    if (image.isNull())
        image = load(screen.dpi >= 155 * factor ? "medium" : "small");
    if (image.hasAlphaChannel())
        image.convertTo(QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(screen.ratio);
    return image;
}

std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32> to_Image_ARGB_32(const QImage& image) {
    const QImage source = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    auto bitmap = Vorl_runtimecore::Raster::Bitmap::create(source.width(), source.height());
    if (!bitmap)
        return nullptr;
    for (int y = 0; y < source.height(); ++y)
        std::memcpy(bitmap->row(y).data(), source.constScanLine(y), bitmap->row_bytes());
    return Vorl_runtimecore::HAL::Image_ARGB_32::create(std::move(bitmap));
}

QImage to_QImage(const Vorl_runtimecore::HAL::Image_ARGB_32& image) {
    if (!image.has_data())
        return {};
    const Vorl_runtimecore::Raster::Bitmap& bitmap = *image.bitmap();
    return QImage(bitmap.bytes().data(), bitmap.width(), bitmap.height(),
                  QImage::Format_ARGB32_Premultiplied)
        .copy();
}

} // namespace VorlRuntimeQt

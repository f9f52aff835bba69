/*
 * Copies images between Qt and the core, with premultiplied 32-bit ARGB pixels on both sides. A
 * picture from a file is decoded by Qt and then takes the same way into the core.
 */
#include "runtime_qt/symbols/core_values.h"

#include "core/hal/image_argb_32.h"
#include "utility_qt/picture_utility.h"

#include <QBuffer>
#include <QImageReader>

#include <cstring>

namespace VorlRuntimeQt {

std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32> to_Image_ARGB_32(const QImage& image) {
    // With the same pixel format on both sides, the rows below can be copied as plain bytes.
    const QImage source = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    auto bitmap = Vorl_runtimecore::Raster::Bitmap::create(source.width(), source.height());
    if (!bitmap)
        return nullptr;
    for (int y = 0; y < source.height(); ++y)
        std::memcpy(bitmap->row(y).data(), source.constScanLine(y), bitmap->row_bytes());
    return Vorl_runtimecore::HAL::Image_ARGB_32::create(std::move(bitmap));
}

std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32> picture_in_file(const QByteArray& bytes,
                                                                      float screen_ratio) {
    const QImage image = PictureUtility::read(bytes, {}, screen_ratio);
    auto picture = to_Image_ARGB_32(image);
    if (!picture)
        return nullptr;
    picture->set_density(static_cast<float>(image.devicePixelRatio()));
    QBuffer device;
    device.setData(bytes);
    device.open(QIODevice::ReadOnly);
    // The format comes from the content, and the prefix also takes in "svgz". The function keeps
    // its own share of the bytes, so it can draw after the caller's are gone.
    if (QImageReader::imageFormat(&device).startsWith("svg"))
        picture->set_drawing([bytes](float density) { return picture_in_file(bytes, density); });
    return picture;
}

QImage to_QImage(const Vorl_runtimecore::HAL::Image_ARGB_32& image) {
    const auto bitmap = image.has_data() ? image.bitmap() : nullptr;
    if (!bitmap)
        return {};
    // This constructor only borrows the pixels and takes the rows to lie width * 4 bytes apart;
    // copy() gives the result memory of its own.
    return QImage(bitmap->bytes().data(), bitmap->width(), bitmap->height(),
                  QImage::Format_ARGB32_Premultiplied)
        .copy();
}

} // namespace VorlRuntimeQt

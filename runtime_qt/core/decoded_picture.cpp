/*
 * Decodes through the core's own codecs and hands the result over as a QImage.
 */
#include "runtime_qt/core/decoded_picture.h"

#include "core/raster/codecs.h"
#include "core/raster/qt_image.h"

namespace VorlRuntimeQt {

QImage decoded_picture(const QByteArray& bytes, qint64 most_pixels) {
    namespace Raster = Vorl_runtimecore::Raster;
    const auto* first = reinterpret_cast<const std::uint8_t*>(bytes.constData());
    const Raster::Decoded_image decoded =
        Raster::decode_image({first, std::size_t(bytes.size())}, most_pixels);
    // The copy owns its pixels, so it stays valid when `decoded` is destroyed on return.
    return decoded.bitmap ? Raster::view_of(*decoded.bitmap).copy() : QImage();
}

} // namespace VorlRuntimeQt

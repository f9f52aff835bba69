#pragma once

#include "core/raster/color.h"

#include <QColor>
#include <QImage>
#include <QString>

#include <memory>
#include <string>

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

// Texts, colours and images on their way between Qt and the core.
namespace VorlRuntimeQt {

// UTF-8, up to the first NUL.
inline std::string to_core_text(const QString& text) {
    return text.toUtf8().constData();
}

inline Vorl_runtimecore::Raster::Color to_core_color(const QColor& color) {
    return {std::uint8_t(color.red()), std::uint8_t(color.green()), std::uint8_t(color.blue()),
            std::uint8_t(color.alpha())};
}

inline QColor to_QColor(Vorl_runtimecore::Raster::Color color) {
    return {color.red, color.green, color.blue, color.alpha};
}

// These copy, from any format. Null for a null image.
std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32> to_Image_ARGB_32(const QImage& image);
// The picture of an application's own file, which may be an SVG. That is drawn for a screen of this
// ratio, and anew for symbols that show it larger. Null for a file without a picture.
std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32> picture_in_file(const QByteArray& bytes,
                                                                      float screen_ratio);
QImage to_QImage(const Vorl_runtimecore::HAL::Image_ARGB_32& image);

} // namespace VorlRuntimeQt

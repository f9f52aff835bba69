#pragma once

#include <QImage>

namespace VorlRuntimeQt {

// A few bytes can claim any size, and decoding it would hold a window for seconds.
inline constexpr qint64 most_pixels_of_tile = 2048 * 2048;
inline constexpr qint64 most_pixels_of_swatch = 512 * 512;
inline constexpr qint64 most_pixels_of_photo = 8192 * 8192;

// Decodes a picture from a server or a file. Returns a null image for one that is damaged, too
// large, or no PNG, JPEG, BMP or GIF. Unlike QImage::fromData, it offers the bytes to no plugin.
QImage decoded_picture(const QByteArray& bytes, qint64 most_pixels);

} // namespace VorlRuntimeQt

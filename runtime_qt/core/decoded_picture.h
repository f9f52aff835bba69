#pragma once

#include <QImage>

namespace VorlRuntimeQt {

// Decodes a picture from a server or a file. Returns a null image for one that is damaged, too
// large, or no PNG, JPEG, BMP or GIF. Unlike QImage::fromData, it offers the bytes to no plugin.
QImage decoded_picture(const QByteArray& bytes);

} // namespace VorlRuntimeQt

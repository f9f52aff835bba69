/*
 * Loads arbitrary bytes from memory as a JPEG's EXIF header and, where that works, saves the
 * header back into the same buffer, with Qt's messages silenced.
 */
#include "framework/exif/exif_image_header.h"

#include <QBuffer>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const QtMessageHandler replaced [[maybe_unused]] =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    QByteArray bytes(reinterpret_cast<const char*>(data), int(size));
    QBuffer file(&bytes);
    file.open(QIODevice::ReadWrite);
    if (QExifImageHeader header; header.loadFromJpeg(&file) && file.seek(0))
        header.saveToJpeg(&file);
    return 0;
}

/*
 * Lets Qt read and paint a bitmap's pixels in place, without a copy, so the bitmap must outlive
 * the image and keep its memory meanwhile.
 */
#pragma once

// Private to this library.

#include "core/raster/bitmap.h"

#include <QImage>

namespace Vorl_runtimecore::Raster {

inline QImage::Format qt_format(const Bitmap& bitmap) {
    // Colours are already multiplied by alpha; under the plain ARGB32 format Qt would multiply
    // them again.
    return bitmap.format() == Bitmap::Format::argb_32 ? QImage::Format_ARGB32_Premultiplied
                                                      : QImage::Format_Alpha8;
}

// Images over the bitmap's own memory.
inline QImage view_of(const Bitmap& bitmap) {
    return QImage(bitmap.bytes().data(), bitmap.width(), bitmap.height(), int(bitmap.row_bytes()),
                  qt_format(bitmap));
}

inline QImage writable_view_of(Bitmap& bitmap) {
    return QImage(bitmap.bytes().data(), bitmap.width(), bitmap.height(), int(bitmap.row_bytes()),
                  qt_format(bitmap));
}

} // namespace Vorl_runtimecore::Raster

#pragma once

#include <QString>

namespace VorlRuntimeQt {

// What a band of a raster holds: complex, floating-point, signed or unsigned, of so many bits.
enum PixelType : int {
    PixelTypeC128 = 0,
    PixelTypeC64 = 1,
    PixelTypeF32 = 2,
    PixelTypeF64 = 3,
    PixelTypeS16 = 4,
    PixelTypeS32 = 5,
    PixelTypeS8 = 6,
    PixelTypeU1 = 7,
    PixelTypeU16 = 8,
    PixelTypeU2 = 9,
    PixelTypeU32 = 10,
    PixelTypeU4 = 11,
    PixelTypeU8 = 12,
    PixelTypeUnknown = 13,
};

// "U8" and its like, as image services name them; else "Unknown" and `PixelTypeUnknown`.
QString pixelTypeToString(PixelType type);
PixelType pixelTypeFromString(const QString& text);

} // namespace VorlRuntimeQt

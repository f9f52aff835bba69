#include "runtime_qt/services/pixel_type.h"

#include "runtime_qt/core/literals.h"

namespace VorlRuntimeQt {

namespace {

const Literals<PixelType>& pixel_type_names() {
    static const Literals<PixelType> names{PixelTypeUnknown,
                                           {{PixelTypeC128, "C128"},
                                            {PixelTypeC64, "C64"},
                                            {PixelTypeF32, "F32"},
                                            {PixelTypeF64, "F64"},
                                            {PixelTypeS16, "S16"},
                                            {PixelTypeS32, "S32"},
                                            {PixelTypeS8, "S8"},
                                            {PixelTypeU1, "U1"},
                                            {PixelTypeU16, "U16"},
                                            {PixelTypeU2, "U2"},
                                            {PixelTypeU32, "U32"},
                                            {PixelTypeU4, "U4"},
                                            {PixelTypeU8, "U8"}}};
    return names;
}

} // namespace

QString pixelTypeToString(PixelType type) {
    return pixel_type_names().text(type, "Unknown");
}

PixelType pixelTypeFromString(const QString& text) {
    return pixel_type_names().value(text);
}

} // namespace VorlRuntimeQt

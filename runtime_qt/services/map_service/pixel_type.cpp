#include "runtime_qt/services/map_service/pixel_type.h"

#include <QStringList>

namespace VorlRuntimeQt {

namespace {

// In the order of the enumeration.
const QStringList& pixel_type_names() {
    static const QStringList names{"C128", "C64", "F32", "F64", "S16", "S32", "S8",
                                   "U1",   "U16", "U2",  "U32", "U4",  "U8"};
    return names;
}

} // namespace

QString pixelTypeToString(PixelType type) {
    return pixel_type_names().value(type, "Unknown");
}

PixelType pixelTypeFromString(const QString& text) {
    const int index = pixel_type_names().indexOf(text);
    return index < 0 ? PixelTypeUnknown : PixelType(index);
}

} // namespace VorlRuntimeQt

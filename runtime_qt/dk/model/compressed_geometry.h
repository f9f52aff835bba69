#pragma once

#include "runtime_qt/geometry/multi_path.h"

#include <optional>

namespace VorlRuntimeQt {

// These functions read the compressed text in which services send the shape of a direction.
//
// It is a run of signed numbers to the base 32. The older form is a multiplier and then, for each
// vertex, the differences of its multiplied x and y from the vertex before. The newer form puts
// "+0", a version and flags in front, and may go on with a section of z and one of m, each behind a
// "|" and with a multiplier of its own.
struct DKUtil {
    // One path; an empty polyline for a malformed text.
    static Polyline decompressGeometry(const QString& text, const SpatialReference& reference);

    // The number whose sign is at `cursor`, which moves behind it. Where there is none, it stays.
    static std::optional<qint32> extractInt(QStringView text, int& cursor);

    static bool isPost93CompressedGeometry(const QString& text);
    static bool isZAwareCompressedGeometry(const QString& text);
    static bool isMAwareCompressedGeometry(const QString& text);
    static bool checkCompressedGeometriesEquality(const QString& first, const QString& second,
                                                  const SpatialReference& reference);
};

} // namespace VorlRuntimeQt

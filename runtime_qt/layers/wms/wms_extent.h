#pragma once

#include "runtime_qt/geometry/envelope.h"

#include <QStringList>

namespace VorlRuntimeQt {

// A box as a WMS server gives it: in the system of a code such as "EPSG:4326", with the axes in
// the order that the server's version has for that code.
struct Wms_extent {
    static constexpr char version_1_3_0[] = "1.3.0";

    bool is_empty() const { return extent.isEmpty() && SR_name.isEmpty(); }

    // With x to the east, and the spatial reference of its code.
    Envelope in_map_order(const QString& version) const;

    // -1 for a code without a well-known id.
    static int to_WKID(const QString& code);

    // The code under which to ask for that system; empty for an empty one.
    static QString best_SR_name(const SpatialReference& reference, const QStringList& offered);

    // Whether latitude or northing comes first.
    static bool is_axis_swapping_needed(const QString& version, const QString& code);
    static Envelope swap_axis(const Envelope& box) {
        return {box.yMin(), box.xMin(), box.yMax(), box.xMax(), box.spatialReference()};
    }

    Envelope extent;
    QString SR_name;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/geometry/unit.h"

#include <QMetaType>
#include <QStringList>
#include <QVariantMap>

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace VorlRuntimeQt {

class Envelope;
class Point;
class Spatial_reference_impl;

enum class SpatialReferenceType { Geographic = 0, Local = 1, Projected = 2 };

enum class MgrsConversionMode {
    Automatic = 0,
    NewStyle = 1,
    OldStyle = 2,
    NewWith180InZone01 = 3,
    OldWith180InZone01 = 4,
};

// Names a coordinate system, or is empty. A value that costs a pointer to copy and may be handed
// to any thread. Nothing here throws for an unknown id or unreadable text: the result is empty.
class SpatialReference {
public:
    using Core = std::shared_ptr<Core_geometry::Spatial_reference>;

    SpatialReference() = default;
    explicit SpatialReference(int wkid);
    explicit SpatialReference(const QString& wellKnownText);
    explicit SpatialReference(Core core);

    // A local system in that unit, which stays the caller's.
    explicit SpatialReference(Unit* unit);

    bool isEmpty() const { return !impl_; }
    void clear() { impl_.reset(); }
    bool operator==(const SpatialReference& other) const;

    // -1 when empty, 0 for a system without an id.
    int wkid() const;
    int latestId() const;
    int oldId() const;

    // Well-known text. `verbosity` asks for AUTHORITY on no object (-1), the outermost (0) or all.
    QString text() const;
    QString extendedText(int verbosity) const;

    // The same in words that other programs know, too. Services get the others.
    QString exchangedText(int verbosity = -1) const;

    // {"wkid": ..., "wkt": ...}. Where the id is absent or names no known system, "latestWkid"
    // counts, and then the text. "vcsWkid", "latestVcsWkid" or the text name the vertical system.
    void fromJson(const QString& json);
    static SpatialReference fromVariantMap(const QVariantMap& json);
    QString toJson() const;

    SpatialReferenceType coordinateSystemType() const;

    // The geographic system underneath; empty for a local one.
    SpatialReference gcs() const;

    // Whether the world is a rectangle that repeats to the east and west, and that rectangle, which
    // is empty otherwise.
    bool isPannable() const;
    Envelope pannableExtent() const;

    // Military grid references, which count in WGS 84, to and from coordinates of this system,
    // whatever the points' own references say; nothing when this one is empty. Unlike
    // CoordinateConversion these throw the core's exceptions: for a local system, a text or a point
    // that cannot be converted, and a negative `numOfDigits`.
    QList<Point> fromMilitaryGrid(const QStringList& texts, MgrsConversionMode mode) const;
    QStringList toMilitaryGrid(MgrsConversionMode mode, int numOfDigits, bool rounding,
                               bool addSpaces, const QList<Point>& points) const;

    // The core's number for a mode, -1 for what is none; and back, with Automatic for the unknown.
    static int mgrsConversionModeToInt(MgrsConversionMode mode);
    static MgrsConversionMode intToMgrsConversionMode(int value);

    bool isWGS84() const { return wkid() == 4326; }
    bool isAnyWebMercator() const { return latestId() == 3857 || latestId() == 3785; }

    // Of positions, or of the vertex attribute with that number; NaN when empty.
    double tolerance(int semantics = 0) const;

    // Lives as long as this value or a copy of it names the system. Null when empty or when the
    // unit has no id.
    Unit* unit() const;

    // Null when empty.
    const Core& core() const;

private:
    std::shared_ptr<const Spatial_reference_impl> impl_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::SpatialReference)

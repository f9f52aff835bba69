#pragma once

#include "runtime_qml/geometry/qml_unit.h"
#include "runtime_qt/geometry/spatial_reference.h"

class QmlEnvelope;
class QmlPoint;

// The QML type SpatialReference: names a coordinate system, or is empty. Holds a value of its own,
// so writing to one that was read from a geometry does not change the geometry.
class QmlSpatialReference : public QmlObject {
    Q_OBJECT
    // An object with "wkid" or "wkt". What names no known system leaves the spatial reference
    // empty. Heights have a system of their own: `{ wkid: 28992, vcsWkid: 5709 }`.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)
    Q_PROPERTY(int wkid READ wkid WRITE setWkid NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QString wkt READ wkt WRITE setWkt NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QmlUnit* unit READ unit WRITE setUnit NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QmlEnums::SpatialReferenceType coordinateSystemType READ coordinateSystemType NOTIFY
                   spatialReferenceChanged)
    Q_PROPERTY(QmlSpatialReference* gcs READ gcs NOTIFY spatialReferenceChanged)
    Q_PROPERTY(int latestWkid READ latestWkid NOTIFY spatialReferenceChanged)
    Q_PROPERTY(int oldWkid READ oldWkid NOTIFY spatialReferenceChanged)
    Q_PROPERTY(double tolerance READ tolerance NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QmlEnvelope* pannableExtent READ pannableExtent NOTIFY spatialReferenceChanged)
    Q_PROPERTY(bool isPannable READ isPannable NOTIFY spatialReferenceChanged)
    Q_PROPERTY(bool isWgs84 READ isWgs84 NOTIFY spatialReferenceChanged)
    Q_PROPERTY(bool isAnyWebMercator READ isAnyWebMercator NOTIFY spatialReferenceChanged)

public:
    explicit QmlSpatialReference(QObject* parent = nullptr)
        : QmlSpatialReference(VorlRuntimeQt::SpatialReference(), parent) {}
    explicit QmlSpatialReference(const VorlRuntimeQt::SpatialReference& reference,
                                 QObject* parent = nullptr);
    explicit QmlSpatialReference(const QVariantMap& json, QObject* parent = nullptr)
        : QmlSpatialReference(VorlRuntimeQt::SpatialReference::fromVariantMap(json), parent) {}

    static const VorlRuntimeQt::SpatialReference& wgs84();
    const VorlRuntimeQt::SpatialReference& rtSpatialReference() const { return m_reference; }

    // What names no coordinate system leaves the spatial reference empty.
    QString toJsonString() const override {
        return m_reference.isEmpty() ? QStringLiteral("{}") : m_reference.toJson();
    }
    void setJson(const QVariantMap& json) override;
    // The number of the coordinate system, such as 4326 for WGS 84; -1 when empty, 0 for a system
    // without a number. Writing an unknown one raises `error` and leaves the spatial reference
    // empty.
    int wkid() const { return m_reference.wkid(); }
    void setWkid(int wkid);
    // The system as well-known text. Writing a text that cannot be read raises `error` and leaves
    // the spatial reference empty.
    QString wkt() const { return m_reference.exchangedText(); }
    void setWkt(const QString& wkt);
    // The unit of the coordinates. Writing one makes this a local system in that unit. Null when
    // empty.
    QmlUnit* unit() const {
        return writablePart(this, "unit", QmlUnitFactory::create(m_reference.unit()));
    }
    // Makes it a local system in that unit.
    void setUnit(QmlUnit* unit);

    // Whether coordinates are degrees, lie on a map projection, or are local, as they are for an
    // empty one.
    QmlEnums::SpatialReferenceType coordinateSystemType() const {
        return enumCast<QmlEnums::SpatialReferenceType>(m_reference.coordinateSystemType());
    }
    // The geographic system underneath a projected one; empty for a local system.
    QmlSpatialReference* gcs() const {
        return newScriptObject<QmlSpatialReference>(m_reference.gcs());
    }
    // The newest number of the system, such as 3857 for 102100. 0 without one, -1 when empty.
    int latestWkid() const { return m_reference.latestId(); }
    // The older number of a system that was renumbered; otherwise the same as `latestWkid`.
    int oldWkid() const { return m_reference.oldId(); }
    // How close two positions must be to count as the same, in `unit`. NaN when empty.
    double tolerance() const { return m_reference.tolerance(); }
    // The rectangle that the world fills; empty unless `isPannable`.
    QmlEnvelope* pannableExtent() const;
    // Whether the world repeats to the east and west, so that a map can be panned around it.
    bool isPannable() const { return m_reference.isPannable(); }
    // Whether `wkid` is 4326.
    bool isWgs84() const { return m_reference.isWGS84(); }
    // Whether it is the projection of most web maps, under any of its numbers.
    bool isAnyWebMercator() const { return m_reference.isAnyWebMercator(); }

    // A verbosity outside -1 to 1 raises `error`, and gives an empty text.
    Q_INVOKABLE QString extendedWkt(int verbosity) {
        return guarded(QString(), [&] { return m_reference.exchangedText(verbosity); });
    }

    // The point's x and y count as coordinates of this system, and the text in WGS 84. What cannot
    // be converted raises `error`, and gives an empty text or null. So do a null point and an empty
    // system, without an error.
    Q_INVOKABLE QString toMilitaryGrid(QmlEnums::MgrsConversionMode mgrsConversionMode,
                                       int numOfDigits, bool rounding, bool addSpaces,
                                       QmlPoint* point);
    // The reverse of `toMilitaryGrid`: a new point whose coordinates are of this system.
    Q_INVOKABLE QmlPoint* fromMilitaryGrid(const QString& mgrs,
                                           QmlEnums::MgrsConversionMode mgrsConversionMode);

signals:
    // Another system has been written.
    void spatialReferenceChanged();

protected:
    bool takeValue(const QmlObject& other) override {
        assign(static_cast<const QmlSpatialReference&>(other).m_reference);
        return true;
    }

private:
    void assign(const VorlRuntimeQt::SpatialReference& reference);

    VorlRuntimeQt::SpatialReference m_reference;
};

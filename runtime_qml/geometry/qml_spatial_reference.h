#pragma once

#include "runtime_qml/geometry/qml_unit.h"
#include "runtime_qt/geometry/spatial_reference.h"

class QmlEnvelope;
class QmlPoint;

// The QML type SpatialReference: names a coordinate system, or is empty. Holds a value of its own,
// so writing to one that was read from a geometry does not change the geometry.
class QmlSpatialReference : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)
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
    int wkid() const { return m_reference.wkid(); }
    void setWkid(int wkid);
    QString wkt() const { return m_reference.text(); }
    void setWkt(const QString& wkt);
    QmlUnit* unit() const { return QmlUnitFactory::create(m_reference.unit()); }
    // Makes it a local system in that unit.
    void setUnit(QmlUnit* unit);

    QmlEnums::SpatialReferenceType coordinateSystemType() const {
        return QmlEnums::SpatialReferenceType(m_reference.coordinateSystemType());
    }
    QmlSpatialReference* gcs() const {
        return newScriptObject<QmlSpatialReference>(m_reference.gcs());
    }
    int latestWkid() const { return m_reference.latestId(); }
    int oldWkid() const { return m_reference.oldId(); }
    double tolerance() const { return m_reference.tolerance(); }
    QmlEnvelope* pannableExtent() const;
    bool isPannable() const { return m_reference.isPannable(); }
    bool isWgs84() const { return m_reference.isWGS84(); }
    bool isAnyWebMercator() const { return m_reference.isAnyWebMercator(); }

    // A verbosity outside -1 to 1 raises `error`, and gives an empty text.
    Q_INVOKABLE QString extendedWkt(int verbosity) {
        return guarded(QString(), [&] { return m_reference.extendedText(verbosity); });
    }

    // The point's x and y count as coordinates of this system, and the text in WGS 84. What cannot
    // be converted raises `error`, and gives an empty text or null.
    Q_INVOKABLE QString toMilitaryGrid(QmlEnums::MgrsConversionMode mgrsConversionMode,
                                       int numOfDigits, bool rounding, bool addSpaces,
                                       QmlPoint* point);
    Q_INVOKABLE QmlPoint* fromMilitaryGrid(const QString& mgrs,
                                           QmlEnums::MgrsConversionMode mgrsConversionMode);

signals:
    void spatialReferenceChanged();

private:
    void assign(const VorlRuntimeQt::SpatialReference& reference);

    VorlRuntimeQt::SpatialReference m_reference;
};

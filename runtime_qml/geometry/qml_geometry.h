#pragma once

#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qt/geometry/geometry.h"

class QmlPolygon;
class QmlProximity2DResult;

// The QML type Geometry: what all kinds of geometry share. What a property or an operation gives is
// a new object, which changes on its own.
//
// An operation raises an error where a spatial reference that it needs is missing or differs, or
// where it fails, and then gives null, something empty, -1 or false (`disjoint`: true).
class QmlGeometry : public QmlObject {
    Q_OBJECT
    // In the services' JSON form. Writing that of another kind of geometry raises `error` and
    // changes nothing.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson NOTIFY geometryChanged)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY geometryChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY geometryChanged)
    Q_PROPERTY(int dimension READ dimension NOTIFY geometryChanged)
    Q_PROPERTY(bool hasZ READ hasZ NOTIFY geometryChanged)
    Q_PROPERTY(bool hasM READ hasM NOTIFY geometryChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference WRITE setSpatialReference
                   NOTIFY spatialReferenceChanged)
    Q_PROPERTY(bool valid READ valid NOTIFY geometryChanged)

public:
    explicit QmlGeometry(QObject* parent = nullptr);
    explicit QmlGeometry(const QVariantMap& json, QObject* parent = nullptr);

    virtual const VorlRuntimeQt::Geometry& rtGeometry() const { return m_geometry; }
    virtual VorlRuntimeQt::Geometry& rtGeometry() { return m_geometry; }
    VorlRuntimeQt::SpatialReference rtSpatialReference() const {
        return rtGeometry().spatialReference();
    }

    // From a wrapper or from an object in the services' JSON form; null from anything else. A
    // warning says what is wrong with such an object.
    static VorlRuntimeQt::Geometry rtGeometry(const QVariant& value);
    static VorlRuntimeQt::Geometry toRtGeometry(const QVariant& json);
    static QVariantMap toVariantMap(const VorlRuntimeQt::Geometry& geometry);

    QString toText() const override;
    QString toJsonString() const override;
    QVariantMap toVariantMap() const override { return toVariantMap(rtGeometry()); }
    // JSON of another kind of geometry changes nothing.
    void setJson(const QVariantMap& json) override;

    // Which kind of geometry it is. It never changes.
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(rtGeometry().geometryType());
    }
    // The services' name of the kind, such as "vorlGeometryPoint".
    QString geometryTypeString() const;
    // 0 for points, 1 for lines, 2 for areas and envelopes.
    int dimension() const { return rtGeometry().dimension(); }
    // Whether the points have heights.
    virtual bool hasZ() const { return false; }
    // Whether the points have measures.
    virtual bool hasM() const { return false; }
    // Whether it has both coordinates and a spatial reference.
    bool valid() const { return rtGeometry().isValid(); }

    // The system that the coordinates are in. Writing it leaves the coordinates as they are:
    // `project` converts them. Null is ignored.
    QmlSpatialReference* spatialReference() const;
    // The coordinates stay as they are. Null is ignored.
    void setSpatialReference(QmlSpatialReference* reference);
    void setSpatialReference(const VorlRuntimeQt::SpatialReference& reference);

    // Leaves the text as the geometry engine's error, too.
    void raiseError(QmlEnums::Category category, const QString& description) override;

    // A copy that changes on its own.
    Q_INVOKABLE QmlGeometry* clone() const;
    // The smallest envelope around the geometry.
    Q_INVOKABLE QmlEnvelope* queryEnvelope() const;
    // In the plane, in the square of the coordinates' unit. Clockwise rings count positive, others
    // negative.
    Q_INVOKABLE double calculateArea2D() const;
    // In the plane, in the coordinates' unit; of a polygon, the length of its rings.
    Q_INVOKABLE double calculateLength2D() const;

    // A copy with its coordinates in another spatial reference. Null, with an error, where either
    // of the two is missing.
    Q_INVOKABLE QmlGeometry* project(QmlSpatialReference* spatialReference);
    // A copy in which what lies beyond the edges of the world, such as 190° east, is folded back
    // into it.
    Q_INVOKABLE QmlGeometry* normalizeCentralMeridianOfGeometry();

    // Without a unit, that of the spatial reference. This is done in the plane of the coordinates,
    // whose metres are those on the ground only in a local grid: project the geometry to one first.
    // Those of Web Mercator are stretched, 1.7 times in Hamburg.
    Q_INVOKABLE QmlPolygon* buffer(double distance, QmlUnit* unit = nullptr);
    // To the right of each path, for a negative distance to its left: so rings that run clockwise,
    // as outer ones do, shrink, and others grow. In the plane of the coordinates, too.
    Q_INVOKABLE QmlGeometry* offset(double distance, QmlUnit* unit = nullptr);
    // A copy that is fit to be stored in a feature: rings don't cross themselves and run in the
    // right direction.
    Q_INVOKABLE QmlGeometry* simplify();
    // A copy with more points, so that none of its segments is longer than this in the coordinates'
    // unit.
    Q_INVOKABLE QmlGeometry* densify(double maxSegmentLength);

    // The part inside the envelope. Null gives a copy of the whole.
    Q_INVOKABLE QmlGeometry* clip(QmlEnvelope* envelope);
    // Both geometries in one. Beside an area, a line or a point doesn't count, nor a point beside a
    // line. Lines are cut where they cross. Null gives a copy of this geometry.
    Q_INVOKABLE QmlGeometry* join(QmlGeometry* geometry);
    // What the other geometry doesn't cover; for null, a copy. To split a feature, store the new
    // part and check its id before you cut the old one.
    Q_INVOKABLE QmlGeometry* difference(QmlGeometry* subtractor);
    // What both cover. Of two lines that only cross, nothing.
    Q_INVOKABLE QmlGeometry* intersect(QmlGeometry* intersector);

    // Whether the two have no place in common.
    Q_INVOKABLE bool disjoint(QmlGeometry* geometry);
    // Whether the other geometry lies within this one. What lies only on its boundary doesn't
    // count.
    Q_INVOKABLE bool contains(QmlGeometry* geometry);
    // Whether the two cross, as two lines do in a point, or a line and an area that it enters or
    // leaves.
    Q_INVOKABLE bool crosses(QmlGeometry* geometry);
    // Whether both cover the same places, whatever the order of their points.
    Q_INVOKABLE bool equals(QmlGeometry* geometry);
    // Whether they have only places on their boundaries in common.
    Q_INVOKABLE bool touches(QmlGeometry* geometry);
    // The reverse of `contains`: whether this geometry lies within the other.
    Q_INVOKABLE bool within(QmlGeometry* geometry);
    // In the plane, in the coordinates' unit, which is stretched in Web Mercator; also across the
    // world's edge. 0 if they meet. Between points on the ground, see a Point's `geodesicDistance`.
    Q_INVOKABLE double distance(QmlGeometry* geometry);

    // The nearest in the plane of the coordinates, so project degrees first. Its distance is
    // stretched in Web Mercator.
    Q_INVOKABLE QmlProximity2DResult* nearestCoordinate(QmlPoint* inputPoint,
                                                        bool testPolygonInterior);
    // The nearest of its points, in the plane of the coordinates.
    Q_INVOKABLE QmlProximity2DResult* nearestVertex(QmlPoint* inputPoint);
    // The geometry's points within the radius as Proximity2DResults, the nearest first. A view can
    // show them until a thousand more have been asked for.
    Q_INVOKABLE QVariantList nearestVertices(QmlPoint* inputPoint, double searchRadius,
                                             int maxVertexCountToReturn);

    // The length on the ellipsoid; of a polygon, that of its rings. In metres without a unit.
    Q_INVOKABLE double geodesicLength(QmlLinearUnit* linearUnit = nullptr);
    // The area on the ellipsoid. Without a unit, in the square of the spatial reference's, and in
    // square metres where that counts in degrees.
    Q_INVOKABLE double geodesicArea(QmlAreaUnit* areaUnit = nullptr);
    // A copy whose segments follow the shortest ways on the ellipsoid, with points at most this far
    // apart. Without a unit, that of the spatial reference, which must not count in degrees then.
    Q_INVOKABLE QmlGeometry* geodesicDensify(double maxSegmentLength,
                                             QmlLinearUnit* linearUnit = nullptr);

signals:
    // The coordinates or the spatial reference have changed.
    void geometryChanged();
    void hasZChanged();
    void hasMChanged();
    void spatialReferenceChanged();
    void validChanged(); // only on becoming valid

protected:
    // After the value has been replaced as a whole.
    virtual void emitAllChanged();

    // Runs a change of the value, and signals it unless it threw.
    template <class Change>
    void edit(Change change) {
        if (succeeds(change))
            emit geometryChanged();
    }

    int anyChangeSignal() const override;
    bool takeValue(const QmlObject& other) override;
    bool isLike(const QmlObject& other) const override {
        return readsAlike(rtGeometry(), static_cast<const QmlGeometry&>(other).rtGeometry());
    }

    // Whether an argument was given that QML could convert. If not, raises an error.
    bool isGiven(const QObject* argument);

    // Whether its coordinates may become part of this geometry. If not, raises an error.
    bool canTake(const QmlGeometry* part, const char* operation) {
        return isGiven(part) && isCompatible(*part, operation);
    }

    // These raise an error that names the operation when they are false.
    bool isCompatible(const QmlGeometry& other, const char* operation);
    bool hasSpatialReference(const QmlGeometry& geometry, const char* operation);

private:
    // What `work` gives once the spatial references have been checked, else `failed`.
    template <class Result, class Work>
    Result alone(const char* operation, Result failed, Work work, const QmlUnit* unit = nullptr);
    template <class Result, class Work>
    Result with(const QmlGeometry* other, const char* operation, Result failed, Work work);

    VorlRuntimeQt::Geometry m_geometry; // unused by the concrete kinds
};

class QmlGeometryFactory {
public:
    // Whether it is the QML name of a concrete kind.
    static bool isGeometry(const QString& typeName);

    // A new wrapper of the geometry's kind, which is the script's; null for a null geometry.
    static QmlGeometry* create(const VorlRuntimeQt::Geometry& geometry, QObject* parent = nullptr);
    static QmlGeometry* create(const QVariantMap& json, QObject* parent = nullptr);
    // Null unless `isGeometry`; it is still the JSON that decides the kind.
    static QmlGeometry* create(const QString& typeName, const QVariantMap& json,
                               QObject* parent = nullptr);
};

#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/multi_point.h"

// A geometry of several points. A bad index reads as an empty point; it or null changes nothing.
class QmlMultiPoint : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(int pointCount READ pointCount NOTIFY geometryChanged)

public:
    explicit QmlMultiPoint(QObject* parent = nullptr) : QmlGeometry(parent) {}
    explicit QmlMultiPoint(const VorlRuntimeQt::MultiPoint& points, QObject* parent = nullptr)
        : QmlGeometry(parent), m_points(points) {}

    const VorlRuntimeQt::Geometry& rtGeometry() const override { return m_points; }
    VorlRuntimeQt::Geometry& rtGeometry() override { return m_points; }
    bool hasZ() const override { return m_points.hasZ(); }
    bool hasM() const override { return m_points.hasM(); }

    // How many points it has.
    int pointCount() const { return m_points.pointCount(); }
    // A copy of the point with this index.
    Q_INVOKABLE QmlPoint* point(int index) const {
        noteReader();
        return newScriptObject<QmlPoint>(m_points.point(index));
    }

    // Replaces the point with this index.
    Q_INVOKABLE void setPoint(int index, QmlPoint* point);
    // Replaces the point with this index.
    Q_INVOKABLE void setXY(int index, double x, double y);
    // Adds a point at the end.
    Q_INVOKABLE void add(QmlPoint* point);
    Q_INVOKABLE void add(double x, double y);
    Q_INVOKABLE void add(double x, double y, double z);
    // Up to, but without, `toPointIndex`.
    Q_INVOKABLE void addMultipoint(QmlMultiPoint* multiPoint, int fromPointIndex, int toPointIndex);
    // Before a point that exists: `add` puts one at the end.
    Q_INVOKABLE void insertPoint(int beforePointIndex, QmlPoint* point);
    // The points behind it move up.
    Q_INVOKABLE void removePoint(int pointIndex);

private:
    VorlRuntimeQt::MultiPoint m_points;
};

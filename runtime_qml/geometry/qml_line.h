#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/line.h"

// The QML type Segment: the way from one vertex to another.
class QmlSegment : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(QmlPoint* startXY READ startXY WRITE setStartXY NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* startXYZ READ startXYZ WRITE setStartXYZ NOTIFY geometryChanged)
    Q_PROPERTY(double startX READ startX NOTIFY geometryChanged)
    Q_PROPERTY(double startY READ startY NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* endXY READ endXY WRITE setEndXY NOTIFY geometryChanged)
    Q_PROPERTY(double endX READ endX NOTIFY geometryChanged)
    Q_PROPERTY(double endY READ endY NOTIFY geometryChanged)

public:
    virtual const VorlRuntimeQt::Segment& rtSegment() const = 0;
    virtual VorlRuntimeQt::Segment& rtSegment() = 0;
    const VorlRuntimeQt::Geometry& rtGeometry() const override { return rtSegment(); }
    VorlRuntimeQt::Geometry& rtGeometry() override { return rtSegment(); }
    bool hasZ() const override { return rtSegment().hasZ(); }
    bool hasM() const override { return rtSegment().hasM(); }

    // The start without its height. Writing null writes an empty point.
    QmlPoint* startXY() const {
        return writablePart(this, "startXY", newScriptObject<QmlPoint>(rtSegment().startXY()));
    }
    void setStartXY(QmlPoint* point);
    // The start with its height.
    QmlPoint* startXYZ() const {
        return writablePart(this, "startXYZ", newScriptObject<QmlPoint>(rtSegment().startXYZ()));
    }
    void setStartXYZ(QmlPoint* point);
    // An empty point that is written moves nothing.
    QmlPoint* endXY() const {
        return writablePart(this, "endXY", newScriptObject<QmlPoint>(rtSegment().endXY()));
    }
    void setEndXY(QmlPoint* point);

    // The x of the start.
    double startX() const { return rtSegment().startX(); }
    // The y of the start.
    double startY() const { return rtSegment().startY(); }
    // The x of the end.
    double endX() const { return rtSegment().endX(); }
    // The y of the end.
    double endY() const { return rtSegment().endY(); }

    // The start with its height and measure.
    Q_INVOKABLE QmlPoint* queryStart() const {
        return newScriptObject<QmlPoint>(rtSegment().queryStart());
    }
    // The end with its height and measure.
    Q_INVOKABLE QmlPoint* queryEnd() const {
        return newScriptObject<QmlPoint>(rtSegment().queryEnd());
    }

signals:
    void startXYChanged();
    void startXYZChanged();
    void endXYChanged();

protected:
    explicit QmlSegment(QObject* parent) : QmlGeometry(parent) {}

private:
    VorlRuntimeQt::Point assigned(const QmlPoint* point, const char* propertyName) const;
};

// A straight segment between two points.
class QmlLine : public QmlSegment {
    Q_OBJECT
    Q_PROPERTY(bool isCurve READ isCurve CONSTANT)

public:
    explicit QmlLine(QObject* parent = nullptr) : QmlSegment(parent) {}
    explicit QmlLine(const VorlRuntimeQt::Line& line, QObject* parent = nullptr)
        : QmlSegment(parent), m_line(line) {}

    const VorlRuntimeQt::Segment& rtSegment() const override { return m_line; }
    VorlRuntimeQt::Segment& rtSegment() override { return m_line; }
    // Always false.
    bool isCurve() const { return m_line.isCurve(); }

private:
    VorlRuntimeQt::Line m_line;
};

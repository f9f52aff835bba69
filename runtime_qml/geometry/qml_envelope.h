#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/geometry/envelope.h"

#include <QRectF>

#include <cmath>

// A rectangle whose sides follow the axes. Empty until it has all four bounds.
//
// `xMin`, `yMin`, `xMax` and `yMax` are in the unit of the spatial reference, as are `width`,
// `height` and `size`. Those three, `center`, `centerX`, `centerY` and the corners `lowerLeft`,
// `upperLeft`, `lowerRight` and `upperRight` follow from the bounds, and are NaN or empty as long
// as the envelope is.
//
// The methods that change the envelope return it, so that calls can be chained. Null changes
// nothing.
class QmlEnvelope : public QmlGeometry {
    Q_OBJECT
    Q_PROPERTY(double xMin READ xMin WRITE setXMin NOTIFY xMinChanged)
    Q_PROPERTY(double xMax READ xMax WRITE setXMax NOTIFY xMaxChanged)
    Q_PROPERTY(double yMin READ yMin WRITE setYMin NOTIFY yMinChanged)
    Q_PROPERTY(double yMax READ yMax WRITE setYMax NOTIFY yMaxChanged)
    Q_PROPERTY(double width READ width NOTIFY geometryChanged)
    Q_PROPERTY(double height READ height NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* center READ center NOTIFY geometryChanged)
    Q_PROPERTY(double centerX READ centerX NOTIFY geometryChanged)
    Q_PROPERTY(double centerY READ centerY NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* lowerLeft READ lowerLeft NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* upperLeft READ upperLeft NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* lowerRight READ lowerRight NOTIFY geometryChanged)
    Q_PROPERTY(QmlPoint* upperRight READ upperRight NOTIFY geometryChanged)
    Q_PROPERTY(QSizeF size READ size NOTIFY geometryChanged)
    Q_PROPERTY(QRectF rect READ rect WRITE setRect NOTIFY geometryChanged)

public:
    explicit QmlEnvelope(QObject* parent = nullptr)
        : QmlEnvelope(VorlRuntimeQt::Envelope(), parent) {}
    explicit QmlEnvelope(const VorlRuntimeQt::Envelope& envelope, QObject* parent = nullptr);

    const VorlRuntimeQt::Geometry& rtGeometry() const override { return m_envelope; }
    VorlRuntimeQt::Geometry& rtGeometry() override { return m_envelope; }
    const VorlRuntimeQt::Envelope& rtEnvelope() const { return m_envelope; }

    // The envelope as `queryEnvelope` gives it. Of a geometry without a spatial reference, only a
    // map knows whether it lies across the edge of the world.
    static QmlEnvelope* around(const VorlRuntimeQt::Geometry& geometry);
    // What a map is to show for this envelope: such a geometry, until the envelope is changed.
    const VorlRuntimeQt::Geometry& rtSubject() const;

    QString toText() const override;

    double xMin() const { return bounds().xmin; }
    void setXMin(double value) { setBound(&Box::xmin, value); }
    double xMax() const { return bounds().xmax; }
    void setXMax(double value) { setBound(&Box::xmax, value); }
    double yMin() const { return bounds().ymin; }
    void setYMin(double value) { setBound(&Box::ymin, value); }
    double yMax() const { return bounds().ymax; }
    void setYMax(double value) { setBound(&Box::ymax, value); }

    double width() const { return m_envelope.width(); }
    double height() const { return m_envelope.height(); }
    QSizeF size() const { return {width(), height()}; }
    double centerX() const { return m_envelope.centerX(); }
    double centerY() const { return m_envelope.centerY(); }
    QmlPoint* center() const { return newScriptObject<QmlPoint>(m_envelope.center()); }
    QmlPoint* lowerLeft() const { return newScriptObject<QmlPoint>(m_envelope.lowerLeft()); }
    QmlPoint* upperLeft() const { return newScriptObject<QmlPoint>(m_envelope.upperLeft()); }
    QmlPoint* lowerRight() const { return newScriptObject<QmlPoint>(m_envelope.lowerRight()); }
    QmlPoint* upperRight() const { return newScriptObject<QmlPoint>(m_envelope.upperRight()); }

    // The rectangle's origin is the upper left corner: y is yMax.
    QRectF rect() const {
        return {{xMin(), yMax()}, m_envelope.isEmpty() ? m_writtenSize : size()};
    }
    void setRect(const QRectF& rect);

    // Whether the two have a place in common. To touch is enough.
    Q_INVOKABLE bool isIntersecting(QmlEnvelope* envelope);
    // A corner with its height and measure: 0 is the lower left, and 1 to 3 follow clockwise.
    Q_INVOKABLE QmlPoint* queryCornerByVal(int index);
    // A ring of the four corners, clockwise unless `reverse` is true.
    Q_INVOKABLE QmlPolygon* toPolygon(bool reverse = false) const;

    // Reversed bounds are put in order.
    Q_INVOKABLE QmlEnvelope* setCoords(double xMin, double yMin, double xMax, double yMax);
    // Bounds that were written the wrong way round are put in order for good.
    Q_INVOKABLE QmlEnvelope* normalize();
    // Moves the left and right sides outwards by `dx`, the others by `dy`. Negative amounts shrink
    // it, possibly to nothing.
    Q_INVOKABLE QmlEnvelope* inflate(double dx, double dy);
    // Moves the envelope by `dx` and `dy`. With one number, or a unit, it is Geometry's `offset`.
    Q_INVOKABLE QmlEnvelope* offset(double dx, double dy);
    // Grows until the other envelope fits in.
    Q_INVOKABLE QmlEnvelope* mergeEnvelope(QmlEnvelope* envelope);
    // Grows until the point lies in it.
    Q_INVOKABLE QmlEnvelope* mergePoint(QmlPoint* point);
    // Moves the envelope so that the point is its centre, and with a width and a height gives it
    // that size.
    Q_INVOKABLE QmlEnvelope* centerAt(QmlPoint* center);
    Q_INVOKABLE QmlEnvelope* centerAt(QmlPoint* center, double width, double height);
    // Multiplies width and height, and keeps the centre.
    Q_INVOKABLE QmlEnvelope* scale(double scaleFactor);

    bool intersect(QmlEnvelope* envelope);

    // QML sees overloads only within one class, so those of the base are repeated. It cannot tell
    // objects apart by class, and of forms that fit equally it takes the last.

    Q_INVOKABLE QmlGeometry* offset(double distance, QmlUnit* unit = nullptr) {
        return QmlGeometry::offset(distance, unit);
    }
    // With another envelope, it keeps the common part and says whether there is one. With any other
    // geometry, it is Geometry's `intersect`.
    Q_INVOKABLE QVariant intersect(QmlGeometry* geometry);

signals:
    void xMinChanged();
    void xMaxChanged();
    void yMinChanged();
    void yMaxChanged();

protected:
    void emitAllChanged() override;

private:
    using Box = VorlRuntimeQt::Envelope::Box;

    // As written while they do not make a rectangle, so that one may be bound to another.
    Box bounds() const { return m_envelope.isEmpty() ? m_written : m_envelope.box(); }
    void setBound(double Box::*bound, double value);
    QmlEnvelope* edited();
    void noteBounds();
    void emitBoundsChanged();

    VorlRuntimeQt::Envelope m_envelope;
    VorlRuntimeQt::Geometry m_subject;
    // The bounds as QML wrote them. One at a time they are incomplete or reversed for a while,
    // which the runtime's envelope cannot hold.
    Box m_written;
    QSizeF m_writtenSize{NAN, NAN}; // by `rect.width` and `rect.height`
};

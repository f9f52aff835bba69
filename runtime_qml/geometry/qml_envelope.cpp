/*
 * Lets scripts read, write and combine a rectangle. m_envelope does the calculating, while
 * m_written and m_writtenSize keep what was written for as long as that is no rectangle yet.
 * Writes of single bounds go through setBound, which signals the bounds that read differently. The
 * chained methods change m_envelope directly and end in edited(), which copies its bounds back and
 * signals them all.
 */
#include "runtime_qml/geometry/qml_envelope.h"

#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <cmath>

using VorlRuntimeQt::Envelope;
constexpr auto beside = VorlRuntimeQt::Wrap_around_util::beside;

// A null envelope would ignore every write.
QmlEnvelope::QmlEnvelope(const Envelope& envelope, QObject* parent)
    : QmlGeometry(parent),
      m_envelope(envelope.isNull() ? Envelope(envelope.spatialReference()) : envelope),
      m_written(m_envelope.box()) {}

QmlEnvelope* QmlEnvelope::around(const VorlRuntimeQt::Geometry& geometry) {
    auto* const envelope =
        newScriptObject<QmlEnvelope>(VorlRuntimeQt::Wrap_around_util::narrowest_extent(geometry));
    if (geometry.spatialReference().isEmpty())
        envelope->m_subject = geometry;
    return envelope;
}

// Edits do not clear m_subject. It stops counting once its extent differs from m_envelope, and
// counts again if the envelope returns to that extent.
const VorlRuntimeQt::Geometry& QmlEnvelope::rtSubject() const {
    return !m_subject.isEmpty() && m_subject.queryEnvelope() == m_envelope ? m_subject : m_envelope;
}

QString QmlEnvelope::toText() const {
    return QString("Envelope(%1, %2, %3, %4) WKID:%5")
        .arg(xMin())
        .arg(yMin())
        .arg(xMax())
        .arg(yMax())
        .arg(m_envelope.spatialReference().wkid());
}

void QmlEnvelope::setBound(double Box::*bound, double value) {
    // Compared with what was written, not with what the getter returns, since the two differ while
    // the bounds are reversed.
    if (readsAlike(value, m_written.*bound))
        return;
    const Box before = bounds();
    // With x from 0 to 10, writing xMin = 20 makes the envelope read 10 to 20, but m_written keeps
    // 20 and 10. A following xMax = 30 then gives 20 to 30 as intended.
    m_written.*bound = value;
    m_envelope.setCoords(m_written.xmin, m_written.ymin, m_written.xmax, m_written.ymax);

    // The others read differently too when this one completes or reverses the envelope.
    const Box after = bounds();
    // NaN is unequal to itself, so without bothUnset a bound that is still missing would be
    // signalled at every write.
    const auto changed = [&](double Box::*other) {
        const bool bothUnset = std::isnan(before.*other) && std::isnan(after.*other);
        return other == bound || (before.*other != after.*other && !bothUnset);
    };
    if (changed(&Box::xmin))
        emit xMinChanged();
    if (changed(&Box::xmax))
        emit xMaxChanged();
    if (changed(&Box::ymin))
        emit yMinChanged();
    if (changed(&Box::ymax))
        emit yMaxChanged();
    emit geometryChanged();
}

// Without this, the next setBound would mix one new bound with three outdated ones: after
// offset(5, 0) of 0 to 10, xMax = 20 would bring back xMin 0 instead of 5.
void QmlEnvelope::noteBounds() {
    m_written = m_envelope.box();
    m_writtenSize = size();
}

void QmlEnvelope::emitBoundsChanged() {
    emit xMinChanged();
    emit xMaxChanged();
    emit yMinChanged();
    emit yMaxChanged();
}

void QmlEnvelope::emitAllChanged() {
    // Comes before the signals, because their handlers may read or write bounds at once.
    noteBounds();
    QmlGeometry::emitAllChanged();
    emitBoundsChanged();
}

QmlEnvelope* QmlEnvelope::edited() {
    noteBounds();
    emitBoundsChanged();
    emit geometryChanged();
    return this;
}

void QmlEnvelope::setRect(const QRectF& rect) {
    if (rect == this->rect())
        return;
    // The y of the rectangle is its top: x 10, y 50, width 30 and height 20 give x from 10 to 40
    // and y from 30 to 50.
    const Box box{rect.x(), rect.y() - rect.height(), rect.x() + rect.width(), rect.y()};
    m_envelope.setCoords(box.xmin, box.ymin, box.xmax, box.ymax);
    // An incomplete rectangle leaves the envelope empty. The box is then kept as written, so that
    // its origin can be read back before the size arrives.
    m_written = m_envelope.isEmpty() ? box : m_envelope.box();
    m_writtenSize = rect.size();
    emitBoundsChanged();
    emit geometryChanged();
}

bool QmlEnvelope::isIntersecting(QmlEnvelope* envelope) {
    noteReader();
    return envelope && isCompatible(*envelope, "isIntersecting") &&
           m_envelope.isIntersecting(beside(m_envelope, envelope->m_envelope));
}

QmlPoint* QmlEnvelope::queryCornerByVal(int index) {
    return told<QmlPoint*>(
        nullptr, [&] { return newScriptObject<QmlPoint>(m_envelope.queryCornerByVal(index)); });
}

QmlPolygon* QmlEnvelope::toPolygon(bool reverse) const {
    noteReader();
    VorlRuntimeQt::Polygon polygon;
    polygon.addEnvelope(m_envelope, reverse);
    return newScriptObject<QmlPolygon>(polygon);
}

QmlEnvelope* QmlEnvelope::setCoords(double xMin, double yMin, double xMax, double yMax) {
    m_envelope.setCoords(xMin, yMin, xMax, yMax);
    return edited();
}

QmlEnvelope* QmlEnvelope::normalize() {
    m_envelope.normalize();
    return edited();
}

QmlEnvelope* QmlEnvelope::inflate(double dx, double dy) {
    m_envelope.inflate(dx, dy);
    return edited();
}

QmlEnvelope* QmlEnvelope::offset(double dx, double dy) {
    m_envelope.offset(dx, dy);
    return edited();
}

QmlEnvelope* QmlEnvelope::mergeEnvelope(QmlEnvelope* envelope) {
    // Returns without edited(), so that a call that changes nothing signals nothing.
    if (!envelope || !isCompatible(*envelope, "mergeEnvelope"))
        return this;
    m_envelope.merge(beside(m_envelope, envelope->m_envelope));
    return edited();
}

QmlEnvelope* QmlEnvelope::mergePoint(QmlPoint* point) {
    if (!point || !isCompatible(*point, "mergePoint"))
        return this;
    // The point becomes an envelope without extent, and so takes the same way as in mergeEnvelope.
    m_envelope.merge(beside(m_envelope, Envelope(point->rtPoint())));
    return edited();
}

QmlEnvelope* QmlEnvelope::centerAt(QmlPoint* center) {
    if (!center || !isCompatible(*center, "centerAt"))
        return this;
    m_envelope.centerAt(center->rtPoint());
    return edited();
}

QmlEnvelope* QmlEnvelope::centerAt(QmlPoint* center, double width, double height) {
    if (!center || !isCompatible(*center, "centerAt"))
        return this;
    m_envelope.centerAt(center->rtPoint(), width, height);
    return edited();
}

QmlEnvelope* QmlEnvelope::scale(double scaleFactor) {
    // From 10 to 30 with factor 2, the centre 20 stays and the width 20 becomes 40, which gives 0
    // to 40.
    m_envelope.centerAt(m_envelope.center(), width() * scaleFactor, height() * scaleFactor);
    return edited();
}

bool QmlEnvelope::intersect(QmlEnvelope* envelope) {
    if (!envelope || !isCompatible(*envelope, "intersect"))
        return false;
    const bool overlaps = m_envelope.intersect(beside(m_envelope, envelope->m_envelope));
    edited();
    return overlaps;
}

QVariant QmlEnvelope::intersect(QmlGeometry* geometry) {
    auto* envelope = qobject_cast<QmlEnvelope*>(geometry);
    // The pointer type selects the overload that returns bool; passing `geometry` here would call
    // this method again without end. Null goes this way too and gives false.
    if (envelope || !geometry)
        return intersect(envelope);
    return QVariant::fromValue(QmlGeometry::intersect(geometry));
}

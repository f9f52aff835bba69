/*
 * Carries geometry values between the runtime, the services' JSON and QML objects, and keeps the
 * change signals in step with the value. JSON is reduced to a plain map, written out as text and
 * parsed by the geometry engine; QmlGeometryFactory then picks the wrapper class from the kind
 * that the engine found. The value is reached through the virtual rtGeometry(), so the same code
 * serves a class that stores it elsewhere. Whatever replaces the value compares the old state with
 * the new before the assignment and emits its signals after it, so that handlers already read the
 * new value.
 */
#include "runtime_qml/geometry/qml_geometry.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qml/geometry/qml_line.h"
#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qml/geometry/qml_multi_point.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "utility_qt/json_utility.h"

#include <QMetaMethod>

using VorlRuntimeQt::Geometry;
using VorlRuntimeQt::GeometryEngine;
using VorlRuntimeQt::GeometryType;

QmlGeometry::QmlGeometry(QObject* parent) : QmlObject(parent) {
    // Ties the general signal to the specific one, so the methods below need to emit only
    // geometryChanged.
    connect(this, &QmlGeometry::geometryChanged, this, &QmlObject::objectChanged);
}

// Delegates to the other constructor for the sake of its connection. JSON that can't be read
// leaves the geometry null, with a warning in the log and no error raised.
QmlGeometry::QmlGeometry(const QVariantMap& json, QObject* parent) : QmlGeometry(parent) {
    m_geometry = toRtGeometry(json);
}

// A variant that holds no QObject, or one of another class, makes the cast give null and is then
// tried as JSON.
Geometry QmlGeometry::rtGeometry(const QVariant& value) {
    const QVariant plain = JsonUtility::unwrapped(value);
    if (const auto* wrapper = qobject_cast<const QmlGeometry*>(plain.value<QObject*>()))
        return wrapper->rtGeometry();
    return toRtGeometry(plain);
}

// An empty map gives a null geometry without a warning. What the engine throws on malformed
// members ends here as a warning, so callers have to test the result for null instead of catching.
Geometry QmlGeometry::toRtGeometry(const QVariant& json) {
    try {
        const QVariantMap members = plainGeometry(json).toMap();
        return members.isEmpty()
                   ? Geometry()
                   : GeometryEngine::fromJsonToGeometry(JsonUtility::toString(members));
    } catch (const std::exception&) {
        qWarning().noquote() << VorlRuntimeQt::message_of_current_exception();
        return {};
    }
}

// The empty map stands for a null geometry in both directions: toRtGeometry turns it back into
// one.
QVariantMap QmlGeometry::toVariantMap(const Geometry& geometry) {
    return geometry.isNull() ? QVariantMap()
                             : JsonUtility::toVariantMap(GeometryEngine::geometryToJson(geometry));
}

QString QmlGeometry::toText() const {
    const VorlRuntimeQt::Envelope box = rtGeometry().queryEnvelope();
    return QString("Geometry=%1 Envelope(%2, %3, %4, %5) WKID:%6")
        .arg(geometryTypeString())
        .arg(box.xMin())
        .arg(box.yMin())
        .arg(box.xMax())
        .arg(box.yMax())
        .arg(box.spatialReference().wkid());
}

QString QmlGeometry::toJsonString() const {
    return GeometryEngine::geometryToJson(rtGeometry());
}

void QmlGeometry::setJson(const QVariantMap& json) {
    const Geometry read = toRtGeometry(json);
    // The kind is fixed only once there is a value: while the geometry is null, JSON of another
    // kind is accepted.
    if (!rtGeometry().isNull() && read.geometryType() != rtGeometry().geometryType()) {
        // The text names the kind that was read or, where the engine has no name for it, describes
        // the JSON itself.
        const QString found = GeometryEngine::toStringfromGeometryType(read.geometryType());
        return raiseError(
            QmlEnums::CategoryProperty,
            QString("Incompatible geometry: %1 cannot be read from %2.")
                .arg(geometryTypeString(), found.isEmpty() ? described(json) : "a " + found));
    }
    // This and the next flag compare with the old value, so both have to be worked out before the
    // assignment.
    const bool becomesValid = !valid() && read.isValid();
    const bool moves = read.spatialReference() != rtSpatialReference();
    rtGeometry() = read;
    // Drops the entry that setSpatialReference made under the same name. JSON without a system of
    // its own leaves that entry in place.
    if (!read.spatialReference().isEmpty()) // it is the one that the coordinates are in
        m_declared.forget("spatialReference");
    emitAllChanged();
    if (moves)
        emit spatialReferenceChanged();
    if (becomesValid)
        emit validChanged();
}

QString QmlGeometry::geometryTypeString() const {
    return GeometryEngine::toStringfromGeometryType(rtGeometry().geometryType());
}

// Emits the three without comparing, so a handler may run although hasZ or hasM has stayed the
// same.
void QmlGeometry::emitAllChanged() {
    emit geometryChanged();
    emit hasZChanged();
    emit hasMChanged();
}

QmlSpatialReference* QmlGeometry::spatialReference() const {
    return writablePart(this, "spatialReference",
                        newScriptObject<QmlSpatialReference>(rtSpatialReference()));
}

// The entry is made before the test for null, so it is made for null as well, while the geometry
// then stays untouched.
void QmlGeometry::setSpatialReference(QmlSpatialReference* reference) {
    m_declared.note("spatialReference", this, &QmlGeometry::setSpatialReference, reference);
    if (reference)
        setSpatialReference(reference->rtSpatialReference());
}

// Web Mercator, for one, goes by both 3857 and 102100. Going from one to the other passes the test
// below, because the numbers differ, and is signalled like any other change.
void QmlGeometry::setSpatialReference(const VorlRuntimeQt::SpatialReference& reference) {
    // Of the systems that are equal, some have several numbers.
    if (reference == rtSpatialReference() && reference.wkid() == rtSpatialReference().wkid())
        return;
    // Has to be read before the replacement: coordinates that had no system can become valid
    // through it.
    const bool wasValid = valid();
    rtGeometry().replaceSpatialReference(reference);
    emit spatialReferenceChanged();
    emit geometryChanged(); // its points have the new one too
    if (!wasValid && valid())
        emit validChanged();
}

// The index is looked up once. It holds for derived classes too, since they keep the method
// indexes of their base.
int QmlGeometry::anyChangeSignal() const {
    static const int signal = QMetaMethod::fromSignal(&QmlGeometry::geometryChanged).methodIndex();
    return signal;
}

// The cast is unchecked, so the caller must pass a QmlGeometry. The kinds aren't compared here, as
// they are in setJson.
bool QmlGeometry::takeValue(const QmlObject& other) {
    const Geometry& value = static_cast<const QmlGeometry&>(other).rtGeometry();
    const bool moves = value.spatialReference() != rtSpatialReference();
    const bool wasValid = valid();
    rtGeometry() = value;
    emitAllChanged();
    if (moves)
        emit spatialReferenceChanged();
    if (valid() != wasValid)
        emit validChanged();
    return true;
}

void QmlGeometry::raiseError(QmlEnums::Category category, const QString& description) {
    // Recorded first, so that whatever reacts to the raised error can already read the text as the
    // geometry engine's `error`.
    VorlRuntimeQt::Engine_frame::record(description);
    QmlObject::raiseError(category, description);
}

double QmlGeometry::calculateArea2D() const {
    noteReader();
    return rtGeometry().calculateArea2D();
}

double QmlGeometry::calculateLength2D() const {
    noteReader();
    return rtGeometry().calculateLength2D();
}

// A null geometry has no wrapper, so its clone is a null pointer.
QmlGeometry* QmlGeometry::clone() const {
    noteReader();
    return QmlGeometryFactory::create(rtGeometry());
}

QmlEnvelope* QmlGeometry::queryEnvelope() const {
    noteReader();
    return QmlEnvelope::around(rtGeometry());
}

// These are the QML names, matched with their case, not the services' names that
// geometryTypeString gives. Each has its case in `create` below, and a new kind needs both.
bool QmlGeometryFactory::isGeometry(const QString& typeName) {
    static const QStringList names{"Point",   "Line",       "Polyline",
                                   "Polygon", "MultiPoint", "Envelope"};
    return names.contains(typeName);
}

// Null comes back for a null geometry, silently, and for a kind without a case, with a critical
// message in the log.
QmlGeometry* QmlGeometryFactory::create(const Geometry& geometry, QObject* parent) {
    if (geometry.isNull())
        return nullptr;
    switch (geometry.geometryType()) {
    case GeometryType::Point:
        return QmlObject::newScriptObject<QmlPoint>(geometry, parent);
    case GeometryType::Line:
        return QmlObject::newScriptObject<QmlLine>(geometry, parent);
    case GeometryType::Envelope:
        return QmlObject::newScriptObject<QmlEnvelope>(geometry, parent);
    case GeometryType::MultiPoint:
        return QmlObject::newScriptObject<QmlMultiPoint>(geometry, parent);
    case GeometryType::Polyline:
        return QmlObject::newScriptObject<QmlPolyline>(geometry, parent);
    case GeometryType::Polygon:
        return QmlObject::newScriptObject<QmlPolygon>(geometry, parent);
    default:
        qCCritical(QML_GEOMETRY) << Q_FUNC_INFO
                                 << "Unhandled geometry type:" << int(geometry.geometryType());
        return nullptr;
    }
}

QmlGeometry* QmlGeometryFactory::create(const QVariantMap& json, QObject* parent) {
    return create(QmlGeometry::toRtGeometry(json), parent);
}

// The name only opens the way: "Polygon" together with the JSON of a point gives a QmlPoint, so a
// caller that needs a certain class has to check the result.
QmlGeometry* QmlGeometryFactory::create(const QString& typeName, const QVariantMap& json,
                                        QObject* parent) {
    return isGeometry(typeName) ? create(json, parent) : nullptr;
}

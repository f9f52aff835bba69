/*
 * Presents QML's PositionSource as a QGeoPositionInfoSource, reaching it only through property,
 * signal and method names. A change of the source's position is turned into a QGeoPositionInfo and
 * emitted once, at the first signal that tells of it. Calls to start, stop or update go the other
 * way, to the source.
 */
#include "runtime_qml/position/qml_position_source.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qt/map/position/position_fixes.h"

#include <QVariant>

#include <utility>

namespace {

// Each has a property of that name, and one with "Valid" appended.
constexpr std::pair<const char*, QGeoPositionInfo::Attribute> positionAttributes[] = {
    {"direction", QGeoPositionInfo::Direction},
    {"speed", QGeoPositionInfo::GroundSpeed},
    {"verticalSpeed", QGeoPositionInfo::VerticalSpeed},
    {"horizontalAccuracy", QGeoPositionInfo::HorizontalAccuracy},
    {"verticalAccuracy", QGeoPositionInfo::VerticalAccuracy}};

// An attribute is set only if its flag is true: with `speedValid` false, GroundSpeed stays absent
// instead of getting a meaningless number. A position that tells_place rejects becomes an invalid
// info as a whole.
QGeoPositionInfo positionInfoOf(const QObject* position) {
    if (!position)
        return {};
    QGeoPositionInfo info(position->property("coordinate").value<QGeoCoordinate>(),
                          position->property("timestamp").toDateTime());
    for (const auto& [name, attribute] : positionAttributes) {
        if (position->property(QByteArray(name).append("Valid").constData()).toBool())
            info.setAttribute(attribute, position->property(name).toDouble());
    }
    return VorlRuntimeQt::tells_place(info) ? info : QGeoPositionInfo();
}

} // namespace

QmlPositionSource::QmlPositionSource(QObject* source, QObject* parent)
    : QGeoPositionInfoSource(parent), m_source(source) {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    m_kept.keep(source, qjsEngine(source));
    // By name, as the class is private to Qt's QML module. QML's handlers of a signal run before
    // all slots, but the source's position tells of its parts first.
    if (const auto* position = sourceProperty("position").value<QObject*>()) {
        // These connections are matched as text at run time, so the slots must keep their names
        // and stay declared as slots; the compiler would not notice a mismatch.
        connect(position, SIGNAL(timestampChanged()), this, SLOT(onPartChanged()));
        connect(position, SIGNAL(coordinateChanged()), this, SLOT(onPartChanged()));
    }
    connect(source, SIGNAL(positionChanged()), this, SLOT(onWholeChanged()));
    connect(source, SIGNAL(activeChanged()), this, SLOT(onActiveChanged()));
}

// Once the source is gone, the invalid QVariant converts to false, 0 or null, so the adapter then
// counts as inactive.
QVariant QmlPositionSource::sourceProperty(const char* name) const {
    return m_source ? m_source->property(name) : QVariant();
}

QGeoPositionInfo QmlPositionSource::lastKnownPosition(bool fromSatellitesOnly) const {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO << fromSatellitesOnly;
    // The last valid position, whether or not it came from satellites.
    return m_lastPosition;
}

QGeoPositionInfoSource::PositioningMethods QmlPositionSource::supportedPositioningMethods() const {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    return PositioningMethods(sourceProperty("supportedPositioningMethods").toInt());
}

int QmlPositionSource::minimumUpdateInterval() const {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    return sourceProperty("updateInterval").toInt();
}

QGeoPositionInfoSource::Error QmlPositionSource::error() const {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    return AccessError;
}

void QmlPositionSource::startUpdates() {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    QMetaObject::invokeMethod(m_source, "start");
}

void QmlPositionSource::stopUpdates() {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    QMetaObject::invokeMethod(m_source, "stop");
}

void QmlPositionSource::requestUpdate(int timeout) {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO << timeout;
    QMetaObject::invokeMethod(m_source, "update");
}

void QmlPositionSource::onPartChanged() {
    // If time and coordinate both change, the first signal sets the flag and tells, the second
    // finds it set, and positionChanged clears it without telling again.
    if (!std::exchange(m_isTold, true))
        onPositionChanged();
}

void QmlPositionSource::onWholeChanged() {
    // With the flag unset, neither part has changed, for instance when only the speed is new, so
    // the update is told here.
    if (!std::exchange(m_isTold, false))
        onPositionChanged();
}

void QmlPositionSource::onPositionChanged() {
    const QGeoPositionInfo info = positionInfoOf(sourceProperty("position").value<QObject*>());
    qCDebug(QML_UTILITY) << Q_FUNC_INFO << info;
    // An invalid info is emitted as well, so listeners learn that the place is unknown, but it
    // does not replace the last good one.
    if (info.isValid())
        m_lastPosition = info;
    emit positionUpdated(info);
}

void QmlPositionSource::onActiveChanged() {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    // The source's signal carries no value, so the state is read afresh.
    emit activeChanged(isActive());
}

#include "runtime_qml/position/qml_position_source.h"

#include "runtime_qml/base/qml_debug.h"

#include <QVariant>

namespace {

// Each has a property of that name, and one with "Valid" appended.
constexpr std::pair<const char*, QGeoPositionInfo::Attribute> positionAttributes[] = {
    {"direction", QGeoPositionInfo::Direction},
    {"speed", QGeoPositionInfo::GroundSpeed},
    {"verticalSpeed", QGeoPositionInfo::VerticalSpeed},
    {"horizontalAccuracy", QGeoPositionInfo::HorizontalAccuracy},
    {"verticalAccuracy", QGeoPositionInfo::VerticalAccuracy}};

QGeoPositionInfo positionInfoOf(const QObject* position) {
    if (!position)
        return {};
    QGeoPositionInfo info(position->property("coordinate").value<QGeoCoordinate>(),
                          position->property("timestamp").toDateTime());
    for (const auto& [name, attribute] : positionAttributes) {
        if (position->property(QByteArray(name).append("Valid").constData()).toBool())
            info.setAttribute(attribute, position->property(name).toDouble());
    }
    return info;
}

} // namespace

QmlPositionSource::QmlPositionSource(QObject* source, QObject* parent)
    : QGeoPositionInfoSource(parent), m_source(source) {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    // By name, as the class is private to Qt's QML module.
    connect(source, SIGNAL(positionChanged()), this, SLOT(onPositionChanged()));
    connect(source, SIGNAL(activeChanged()), this, SLOT(onActiveChanged()));
}

QVariant QmlPositionSource::sourceProperty(const char* name) const {
    return m_source ? m_source->property(name) : QVariant();
}

QGeoPositionInfo QmlPositionSource::lastKnownPosition(bool fromSatellitesOnly) const {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO << fromSatellitesOnly;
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

void QmlPositionSource::onPositionChanged() {
    const QGeoPositionInfo info = positionInfoOf(sourceProperty("position").value<QObject*>());
    qCDebug(QML_UTILITY) << Q_FUNC_INFO << info;
    if (info.isValid())
        m_lastPosition = info;
    emit positionUpdated(info);
}

void QmlPositionSource::onActiveChanged() {
    qCDebug(QML_UTILITY) << Q_FUNC_INFO;
    emit activeChanged(isActive());
}

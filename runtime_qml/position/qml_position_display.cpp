#include "runtime_qml/position/qml_position_display.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/position/qml_position_source.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/position/position_fixes.h"

#include <QCompass>

using namespace VorlRuntimeQt;

QmlPositionDisplay::QmlPositionDisplay(Map* map, QObject* parent) : QmlObject(parent), m_map(map) {
    follow(map->positionDisplay());
    tellEndOf(m_display);
    connect(map, &Map::mapReady, this, &QmlPositionDisplay::tellPosition);
    m_untilModeEnds.setSingleShot(true);
    m_untilModeEnds.callOnTimeout(this, [this] { setMode(QmlEnums::AutoPanModeOff); });
}

// The source may be a child, and its end must not be told to what is left of this object.
QmlPositionDisplay::~QmlPositionDisplay() {
    delete m_adapter;
}

void QmlPositionDisplay::follow(PositionDisplay* display) {
    m_display = display;
    connect(display, &PositionDisplay::modeChanged, this, &QmlPositionDisplay::modeChanged);
    if (!isParentOf(display))
        connect(display, &QObject::destroyed, this, [this] { follow(new PositionDisplay(this)); });
}

QObject* QmlPositionDisplay::declarativePositionSource() const {
    return LentParts::lend(this, "positionSource",
                           m_adapter ? m_adapter->declarativeSource() : nullptr);
}

void QmlPositionDisplay::setDeclarativePositionSource(QObject* source) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << source;
    if (source && source == declarativePositionSource())
        return;
    const bool hadSource = m_adapter;
    const bool hadPosition = hadSource && m_lastPosition.isValid();
    const bool wasActive = m_adapter && m_isActive;
    delete std::exchange(m_adapter, nullptr);

    if (auto* const adapter = QmlPositionSource::adapt(source, this)) {
        m_adapter = adapter;
        if (m_locatingSource != source)
            m_lastPosition = {}; // another receiver has yet to find its place
        m_locatingSource = source;
        m_display->setPositionSource(m_adapter);
        connect(m_adapter, &QmlPositionSource::activeChanged, this,
                &QmlPositionDisplay::onActiveChanged);
        connect(m_adapter, &QmlPositionSource::positionUpdated, this,
                &QmlPositionDisplay::onPositionUpdated);
    }
    showWhile(m_adapter && m_adapter->isActive());
    if (m_adapter)
        m_untilModeEnds.stop();
    else if (wasActive)
        m_untilModeEnds.start(1000);
    const QPointer<QObject> alive(this);
    if (hadSource || m_adapter)
        emit positionSourceChanged();
    if (alive && hadPosition != (m_adapter && m_lastPosition.isValid()))
        emit geoPointChanged();
}

// The points depend on the map, too.
void QmlPositionDisplay::tellPosition() {
    if (m_lastPosition.isValid())
        emit geoPointChanged();
}

void QmlPositionDisplay::setCompass(QObject* compass) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO;
    if (!compass || compass == m_compass)
        return;
    auto* const sensor = compass->findChild<QCompass*>({}, Qt::FindDirectChildrenOnly);
    if (!sensor)
        return raiseError(QmlEnums::CategoryProperty, "compass: Not a QML Compass");
    m_display->setCompass(sensor);
    m_compass = compass;
    m_keptCompass.clear();
    m_keptCompass.keep(compass, qjsEngine(compass));
    emit compassChanged();
}

void QmlPositionDisplay::setMode(QmlEnums::AutoPanMode mode) {
    m_untilModeEnds.stop();
    if (mode != this->mode() && acceptEnum(mode))
        m_display->setMode(enumCast<AutoPanMode>(mode));
}

void QmlPositionDisplay::showWhile(bool active) {
    m_isActive = active;
    m_display->setShowAccuracy(active && m_showAccuracy);
    m_display->setShowPosition(active && m_showPosition);
    m_display->setShowPing(active && m_showPing);
}

void QmlPositionDisplay::onActiveChanged(bool active) {
    showWhile(active);
    if (!active)
        setMode(QmlEnums::AutoPanModeOff);
}

void QmlPositionDisplay::onPositionUpdated(const QGeoPositionInfo& update) {
    if (!update.isValid())
        return;
    m_lastPosition = update;
    // Now, not when they are read: a binding must not hear of a change by its own reading.
    if (m_geoPoint)
        geoPoint();
    if (m_mapPoint)
        mapPoint();
    emit geoPointChanged();
}

QmlPoint* QmlPositionDisplay::refreshed(QPointer<QmlPoint>& held, const Point& point) {
    if (!held)
        held = new QmlPoint(point, this);
    else if (point.hasZ() && (held->point() != point.toQPointF() || held->z() != point.z()))
        held->setXYZ(point.x(), point.y(), point.z());
    else if (held->point() != point.toQPointF())
        held->setXY(point.x(), point.y());
    return held;
}

QmlPoint* QmlPositionDisplay::geoPoint() {
    if (!m_adapter || !m_lastPosition.isValid()) {
        qCWarning(QML_MAP) << Q_FUNC_INFO
                           << (m_adapter ? "Invalid GeoPositionInfo" : "Null position source");
        return nullptr;
    }
    const QGeoCoordinate place = m_lastPosition.coordinate();
    Point point(place.longitude(), place.latitude(), SpatialReference(4326));
    if (place.type() == QGeoCoordinate::Coordinate3D)
        point.setZ(place.altitude());
    return refreshed(m_geoPoint, point);
}

QmlPoint* QmlPositionDisplay::mapPoint() {
    const QmlPoint* const geographic = m_adapter ? geoPoint() : nullptr;
    if (!geographic) {
        qCWarning(QML_MAP) << Q_FUNC_INFO << (m_adapter ? "Null geoPoint" : "Null position source");
        return nullptr;
    }
    const SpatialReference reference = m_map ? m_map->spatialReference() : SpatialReference();
    if (reference.isEmpty()) // the map is still waiting for a layer
        return nullptr;
    Point point = map_point_of(m_lastPosition, reference);
    if (point.isEmpty()) {
        qCCritical(QML_MAP) << Q_FUNC_INFO << "Unable to reproject geoPoint" << geographic->x()
                            << geographic->y() << geographic->rtPoint().spatialReference().toJson();
        return nullptr;
    }
    if (geographic->hasZ()) // in the map's unit
        point.setZ(Point(GeometryEngine::project(geographic->rtPoint(), reference)).z());
    return refreshed(m_mapPoint, point);
}

void QmlPositionDisplay::setShowAccuracy(bool show) {
    const bool former = std::exchange(m_showAccuracy, show);
    m_display->setShowAccuracy(show && m_isActive);
    if (show != former)
        emit showAccuracyChanged();
}

void QmlPositionDisplay::setShowPing(bool show) {
    const bool former = std::exchange(m_showPing, show);
    m_display->setShowPing(show && m_isActive);
    if (show != former)
        emit showPingChanged();
}

void QmlPositionDisplay::setShowPosition(bool show) {
    const bool former = std::exchange(m_showPosition, show);
    m_display->setShowPosition(show && m_isActive);
    if (show != former)
        emit showPositionChanged();
}

QmlMarkerSymbol* QmlPositionDisplay::courseSymbol() const {
    return writablePart(
        this, "courseSymbol",
        qobject_cast<QmlMarkerSymbol*>(QmlSymbolFactory::create(m_display->courseSymbol())));
}

void QmlPositionDisplay::setCourseSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("courseSymbol", &QmlPositionDisplay::setCourseSymbol, symbol);
    const auto former = m_display->courseSymbol();
    m_display->setCourseSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, m_display->courseSymbol(), &QmlPositionDisplay::courseSymbolChanged);
}

QmlMarkerSymbol* QmlPositionDisplay::defaultSymbol() const {
    return writablePart(
        this, "defaultSymbol",
        qobject_cast<QmlMarkerSymbol*>(QmlSymbolFactory::create(m_display->defaultSymbol())));
}

void QmlPositionDisplay::setDefaultSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("defaultSymbol", &QmlPositionDisplay::setDefaultSymbol, symbol);
    const auto former = m_display->defaultSymbol();
    m_display->setDefaultSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, m_display->defaultSymbol(), &QmlPositionDisplay::defaultSymbolChanged);
}

QmlMarkerSymbol* QmlPositionDisplay::headingSymbol() const {
    return writablePart(
        this, "headingSymbol",
        qobject_cast<QmlMarkerSymbol*>(QmlSymbolFactory::create(m_display->headingSymbol())));
}

void QmlPositionDisplay::setHeadingSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("headingSymbol", &QmlPositionDisplay::setHeadingSymbol, symbol);
    const auto former = m_display->headingSymbol();
    m_display->setHeadingSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, m_display->headingSymbol(), &QmlPositionDisplay::headingSymbolChanged);
}

QmlMarkerSymbol* QmlPositionDisplay::pingSymbol() const {
    return writablePart(
        this, "pingSymbol",
        qobject_cast<QmlMarkerSymbol*>(QmlSymbolFactory::create(m_display->pingSymbol())));
}

void QmlPositionDisplay::setPingSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("pingSymbol", &QmlPositionDisplay::setPingSymbol, symbol);
    const auto former = m_display->pingSymbol();
    m_display->setPingSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, m_display->pingSymbol(), &QmlPositionDisplay::pingSymbolChanged);
}

QmlFillSymbol* QmlPositionDisplay::accuracySymbol() const {
    return writablePart(
        this, "accuracySymbol",
        qobject_cast<QmlFillSymbol*>(QmlSymbolFactory::create(m_display->accuracySymbol())));
}

void QmlPositionDisplay::setAccuracySymbol(QmlFillSymbol* symbol) {
    const bool given =
        acceptObject("accuracySymbol", &QmlPositionDisplay::setAccuracySymbol, symbol);
    const auto former = m_display->accuracySymbol();
    m_display->setAccuracySymbol(given ? symbol->rtFillSymbol() : FillSymbol());
    tellIfOther(former, m_display->accuracySymbol(), &QmlPositionDisplay::accuracySymbolChanged);
}

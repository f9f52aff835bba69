#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/map/qml_map.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/map_impl.h"

#include <algorithm>
#include <cmath>

namespace {

// The map leaves such a zoom out.
void warnUnlessPositive(const char* call, double value) {
    if (!(value > 0))
        qWarning() << "Map:" << call << "needs a number above 0, and got" << value;
}

void warnOfNoGeometry(const char* call, const QVariant& given) {
    qWarning().noquote() << "Map:" << call << "needs a geometry that is not empty, and got"
                         << QmlObject::described(given);
}

bool isSame(double left, double right) {
    return left == right || (std::isnan(left) && std::isnan(right));
}

bool isSame(const VorlRuntimeQt::Envelope& left, const VorlRuntimeQt::Envelope& right) {
    const auto areAlike = [](const auto& a, const auto& b) {
        return a == b || (a.isEmpty() && b.isEmpty());
    };
    return areAlike(left, right) && areAlike(left.spatialReference(), right.spatialReference());
}

VorlRuntimeQt::Geometry subjectOf(const QVariant& geometry) {
    const auto* const envelope = qobject_cast<const QmlEnvelope*>(geometry.value<QObject*>());
    return envelope ? envelope->rtSubject() : QmlGeometry::rtGeometry(geometry);
}

} // namespace

QmlEnvelope* QmlMap::extent() const {
    return QmlObject::writablePart(this, "extent",
                                   QmlObject::newScriptObject<QmlEnvelope>(comingExtent()));
}

void QmlMap::setExtent(QmlEnvelope* extent) {
    if (!extent)
        return;
    m_declared.catchUp();
    m_declared.note("extent", this, &QmlMap::takeExtent, extent);
    forgetMovesBefore("extent");
    takeExtent(extent);
}

void QmlMap::takeExtent(QmlEnvelope* extent) {
    if (m_map->isReady())
        return showExtent(extent->rtSubject()); // which tells of the change
    const VorlRuntimeQt::Envelope former = comingExtent();
    m_pendingExtent = extent->rtSubject();
    if (!isSame(comingExtent(), former))
        emit extentChanged();
}

QmlEnvelope* QmlMap::fullExtent() const {
    return QmlObject::writablePart(
        this, "fullExtent",
        QmlObject::newScriptObject<QmlEnvelope>(m_pendingFullExtent.value_or(m_map->fullExtent())));
}

void QmlMap::setFullExtent(QmlEnvelope* extent) {
    if (!extent)
        return;
    m_declared.catchUp();
    m_declared.note("fullExtent", this, &QmlMap::takeFullExtent, extent);
    forgetMovesBefore("fullExtent");
    takeFullExtent(extent);
}

void QmlMap::takeFullExtent(QmlEnvelope* extent) {
    if (m_map->isReady())
        m_map->setFullExtent(inMapReference(extent->rtEnvelope()));
    else
        m_pendingFullExtent = extent->rtEnvelope();
    tellMove(); // the map zooms out as far as that
}

QmlMap::View QmlMap::view() const {
    return {mapScale(), minMapScale(), maxMapScale(), m_map->rotation(),
            m_pendingFullExtent.value_or(m_map->fullExtent())};
}

// Tells of what reads in another way than before. Maps may follow each other by these signals, and
// would never end if one came for a change that a limit has undone.
void QmlMap::tellView() {
    const View shown = view();
    const View told = std::exchange(m_toldView, shown);
    const TellingScope telling;
    const QPointer<QmlMap> alive(this);
    const auto tell = [&](bool stays, void (QmlMap::*signal)()) {
        if (alive && !stays)
            emit(this->*signal)();
    };
    tell(isSame(shown.scale, told.scale), &QmlMap::mapScaleChanged);
    tell(isSame(shown.rotation, told.rotation), &QmlMap::mapRotationChanged);
    tell(isSame(shown.fullExtent, told.fullExtent), &QmlMap::fullExtentChanged);
    tell(isSame(shown.minScale, told.minScale), &QmlMap::minMapScaleChanged);
    tell(isSame(shown.maxScale, told.maxScale), &QmlMap::maxMapScaleChanged);
}

void QmlMap::tellTurn() {
    const double shown = m_map->rotation();
    if (isSame(std::exchange(m_toldView.rotation, shown), shown))
        return;
    const TellingScope telling;
    emit mapRotationChanged();
}

// Bindings to the extent follow with this turn too, and not only with the next frame.
void QmlMap::tellMove() {
    const QPointer<QmlMap> alive(this);
    tellView();
    if (alive)
        m_map->getImpl()->report_jump();
}

// At once, or when the map is ready: then in the order of the calls, and after the declared extent.
// So of an extent and a scale, both declared, one gives the place and the other the scale. A call
// that leaves an earlier one without effect replaces it. An extent whose binding has changed in
// this turn comes first, or it would undo the call at the end of the turn.
void QmlMap::moveView(Aspect aspect, const std::function<void()>& change) {
    m_declared.catchUp();
    if (m_map->isReady()) {
        change();
        return tellMove();
    }
    const auto isRelative = [](const PendingMove& move) { return move.aspect == Aspect::Relative; };
    const auto isReplaced = [aspect](const PendingMove& move) { return move.aspect == aspect; };
    std::vector<PendingMove>& moves = m_pendingMoves;
    if (aspect == Aspect::Scale)
        m_pendingScale.reset();
    if (aspect == Aspect::Everything)
        forgetPendingMoves();
    else if (aspect != Aspect::Relative)
        moves.erase(std::remove_if(std::find_if(moves.rbegin(), moves.rend(), isRelative).base(),
                                   moves.end(), isReplaced),
                    moves.end());
    moves.push_back({aspect, change});
}

void QmlMap::forgetPendingMoves() {
    m_pendingMoves.clear();
    m_pendingScale.reset();
}

// A binding may get its value late, such as that of a layer, and the scale declared beside it still
// holds.
void QmlMap::forgetMovesBefore(const char* extent) {
    if (m_declared.isDeclaring())
        return;
    const std::optional<double> scale =
        m_declared.source(extent).isBound ? m_pendingScale : std::nullopt;
    forgetPendingMoves();
    if (scale)
        setMapScale(*scale);
}

// The full extent first, since the map jumps to it.
void QmlMap::applyPendingView() {
    if (const auto fullExtent = std::exchange(m_pendingFullExtent, std::nullopt))
        m_map->setFullExtent(inMapReference(*fullExtent));
    if (const auto extent = std::exchange(m_pendingExtent, std::nullopt))
        showExtent(*extent);
    if (std::exchange(m_pendingScale, std::nullopt))
        m_scaleOfExtent = m_map->scale();

    const VorlRuntimeQt::AnimationMode mode = m_map->animationMode();
    m_map->setAnimationMode(VorlRuntimeQt::AnimationMode::NoAnimation); // it opens there
    for (const PendingMove& move : std::exchange(m_pendingMoves, {}))
        move.change();
    m_map->setAnimationMode(mode);
}

void QmlMap::showExtent(const VorlRuntimeQt::Geometry& subject) {
    if (subject.spatialReference().isEmpty())
        m_map->setExtent(subject);
    else
        m_map->setExtent(inMapReference(subject.queryEnvelope()));
}

VorlRuntimeQt::Envelope QmlMap::inMapReference(const VorlRuntimeQt::Envelope& envelope) const {
    const VorlRuntimeQt::SpatialReference given = envelope.spatialReference();
    const VorlRuntimeQt::SpatialReference own = m_map->spatialReference();
    if (given.isEmpty() || (given.isAnyWebMercator() && own.isAnyWebMercator()) ||
        (given.isWGS84() && own.isWGS84()) || given == own)
        return envelope;
    return VorlRuntimeQt::GeometryEngine::projectedEnvelope(envelope, own);
}

// Animations begin with what they read, and would never get away from NaN.
double QmlMap::mapScale() const {
    const double scale = m_pendingScale.value_or(m_map->scale());
    return std::isnan(scale) ? 0 : scale;
}

// A State that holds at the start has read 0, and writes that when it is left.
void QmlMap::setMapScale(double value) {
    m_declared.catchUp();
    const bool isNew = value != mapScale();
    if (!m_map->isReady() && value >= 0) {
        moveView(Aspect::Scale, [this, value] { m_map->setScale(value); });
        m_pendingScale = value;
    } else if (isNew) {
        m_map->setScale(value == 0 ? std::exchange(m_scaleOfExtent, 0) : value);
    }
    tellMove();
}

void QmlMap::setMinMapScale(double value) {
    m_declared.catchUp();
    if (value == minMapScale())
        return;
    m_map->setMinScale(value);
    tellMove();
}

void QmlMap::setMaxMapScale(double value) {
    m_declared.catchUp();
    if (value == maxMapScale())
        return;
    m_map->setMaxScale(value);
    tellMove();
}

double QmlMap::mapRotation() const {
    return TellingScope::s_depth > 0 ? m_map->rotation() : m_map->getImpl()->coming_rotation();
}

// A map that follows another, which tells of each step, takes the same steps. Two that follow each
// other write back what they were told, which must not stop the one that leads.
void QmlMap::setMapRotation(double degrees) {
    m_declared.catchUp();
    constexpr double rounding = 1e-9;
    if (std::abs(std::remainder(degrees - mapRotation(), 360)) < rounding)
        return;
    const VorlRuntimeQt::AnimationMode mode = m_map->animationMode();
    if (TellingScope::s_depth > 0)
        m_map->setAnimationMode(VorlRuntimeQt::AnimationMode::NoAnimation);
    m_map->setRotation(degrees);
    m_map->setAnimationMode(mode);
    tellMove();
}

void QmlMap::setMapRotation(double degrees, float x, float y) {
    m_declared.catchUp();
    m_map->setRotation(degrees, x, y);
    tellMove();
}

void QmlMap::zoom(double factor) {
    qCDebug(QML_MAP) << Q_FUNC_INFO << factor;
    warnUnlessPositive("zoom", factor);
    moveView(Aspect::Relative, [this, factor] { m_map->zoom(factor); });
}

void QmlMap::zoom(double factor, const QVariant& point) {
    warnUnlessPositive("zoom", factor);
    if (const VorlRuntimeQt::Point at = QmlPoint::rtPoint(point); !at.isEmpty())
        moveView(Aspect::Relative, [this, factor, at] { m_map->zoom(factor, at); });
    else
        qWarning().noquote() << "Map:"
                             << "factor" << factor
                             << "Empty or invalid point:" << QmlObject::described(point);
}

void QmlMap::zoomToScale(double scale) {
    m_declared.catchUp();
    qCDebug(QML_MAP) << Q_FUNC_INFO << scale;
    warnUnlessPositive("zoomToScale", scale);
    if (scale > 0 && !m_map->isReady())
        moveView(Aspect::Scale, [this, scale] { m_map->setScale(scale); });
    m_map->zoomToScale(scale);
    if (m_status != QmlEnums::MapStatusReady)
        onExtentChanged();
    else
        tellMove();
}

void QmlMap::zoomToScale(double scale, const QVariant& point) {
    warnUnlessPositive("zoomToScale", scale);
    if (const VorlRuntimeQt::Point at = QmlPoint::rtPoint(point); !at.isEmpty())
        moveView(Aspect::Everything, [this, scale, at] { m_map->zoomToScale(scale, at); });
    else
        qWarning().noquote() << "Map:"
                             << "scale" << scale
                             << "Empty or invalid point:" << QmlObject::described(point);
}

void QmlMap::zoomToResolution(double resolution) {
    m_declared.catchUp();
    qCDebug(QML_MAP) << Q_FUNC_INFO << resolution;
    warnUnlessPositive("zoomToResolution", resolution);
    if (resolution > 0 && !m_map->isReady())
        moveView(Aspect::Scale, [this, resolution] { m_map->zoomToResolution(resolution, {}); });
    m_map->zoomToResolution(resolution);
    if (m_status != QmlEnums::MapStatusReady)
        onExtentChanged();
    else
        tellMove();
}

void QmlMap::zoomToResolution(double resolution, const QVariant& point) {
    warnUnlessPositive("zoomToResolution", resolution);
    if (const VorlRuntimeQt::Point at = QmlPoint::rtPoint(point); !at.isEmpty())
        moveView(Aspect::Everything,
                 [this, resolution, at] { m_map->zoomToResolution(resolution, at); });
    else
        qWarning().noquote() << "Map:"
                             << "resolution" << resolution
                             << "Empty or invalid point:" << QmlObject::described(point);
}

void QmlMap::zoomTo(const QVariant& geometry) {
    qCDebug(QML_MAP) << Q_FUNC_INFO << geometry;
    const VorlRuntimeQt::Geometry target = subjectOf(geometry);
    if (target.isEmpty()) {
        warnOfNoGeometry("zoomTo", geometry);
        return;
    }
    const VorlRuntimeQt::Envelope box = target.queryEnvelope();
    const bool isPlace = box.width() == 0 && box.height() == 0;
    moveView(isPlace ? Aspect::Place : Aspect::Everything,
             [this, target] { m_map->zoomTo(target); });
}

void QmlMap::panTo(const QVariant& geometry) {
    qCDebug(QML_MAP) << Q_FUNC_INFO << geometry;
    if (const VorlRuntimeQt::Geometry target = subjectOf(geometry); !target.isEmpty())
        moveView(Aspect::Place, [this, target] { m_map->panTo(target); });
    else
        warnOfNoGeometry("panTo", geometry);
}

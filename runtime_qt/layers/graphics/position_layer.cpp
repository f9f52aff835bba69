/*
 * Turns position fixes into graphics. Each fix from the source reaches onPositionChanged, which
 * drops it or converts it to a point in the map's reference, extends the track from the previous
 * point, and then places or replaces the single marker. The previous point, the marker's id and
 * the course keeper carry over from fix to fix, and only the course keeper starts anew with
 * another source.
 */
#include "runtime_qt/layers/graphics/position_layer.h"

#include "core/map_renderer/view/north.h"
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/layers/graphics/graphics_layer_impl.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/position/position_fixes.h"

#include <QGeoPositionInfoSource>

namespace VorlRuntimeQt {

PositionLayer::PositionLayer(RenderingMode mode, QObject* parent) : GraphicsLayer(mode, parent) {
    getImpl()->set_layer_type(LayerType::Position);
    look_.atRest = position_marker("sdk_gps_location");
    look_.onCourse = position_marker("sdk_gps_navigation");
    // Aligned to north, this symbol needs no correction in markerFor, unlike one aligned to the
    // screen.
    look_.onCourse.setAlignment(MarkerAngleAlignment::North);
    look_.trackPoint = SimpleMarkerSymbol(Qt::green, 10, SimpleMarkerSymbolStyle::Circle);
    look_.trail = LineSymbol(Qt::red, 2);
}

PositionLayer::PositionLayer(QGeoPositionInfoSource* source, QObject* parent)
    : PositionLayer(parent) {
    setPositionSource(source);
}

QGeoPositionInfoSource* PositionLayer::positionSource() const {
    return source_;
}

void PositionLayer::setPositionSource(QGeoPositionInfoSource* source) {
    if (!source)
        return;
    // Also needed when the same source is set again, or each fix would arrive twice.
    if (source_)
        source_->disconnect(this);
    source_ = source;
    courses_ = {};
    connect(source, &QGeoPositionInfoSource::positionUpdated, this,
            &PositionLayer::onPositionChanged);
    emit positionSourceChanged();
}

void PositionLayer::takeSettingsOf(const PositionLayer& other) {
    look_ = other.look_;
    // Null is ignored there, so this layer keeps its own source if the other has none.
    setPositionSource(other.source_);
}

void PositionLayer::onPositionChanged(const QGeoPositionInfo& fix) {
    if (!tells_place(fix) || !map() || !map()->isReady())
        return;
    const Point point = map_point_of(fix, map()->spatialReference());
    if (point.isEmpty())
        return;
    extendTrack(point);

    // A marker that is replaced shows until its successor does; one that is removed would flicker.
    constexpr int aboveTheTrack = 1;
    const double course = courses_.course_at(fix);
    const MarkerSymbol symbol = is_moving(fix) ? markerFor(course, point) : look_.atRest;
    auto* const marker = new Graphic(point, symbol, aboveTheTrack);
    // There is none at the first fix, or after someone has removed it from the layer; then a new
    // one is added.
    if (graphic(markerId_))
        updateGraphic(markerId_, marker);
    else
        markerId_ = addGraphic(marker);
    emit graphicsReordered();
}

// On a map of another reference, the track starts anew.
void PositionLayer::extendTrack(const Point& point) {
    // The point moves on even if nothing is drawn, so the next fix continues from here.
    const Point previous = std::exchange(previousPoint_, point);
    if (previous.isEmpty() || previous.spatialReference() != point.spatialReference())
        return;
    if (look_.showsTrail) {
        // Across the edge of a world that repeats the line goes on, not back around the world.
        const double world = Wrap_around_util::wrap_around_bounds(point.spatialReference());
        // In a world 360 wide, going from 179 to -179 is a way of -358, whose remainder is 2, so
        // the line ends at 181.
        const double way = point.x() - previous.x();
        Polyline step(point.spatialReference());
        step.startPath(previous);
        step.lineTo(previous.x() + (world > 0 ? std::remainder(way, world) : way), point.y());
        // Lines and points that took turns in the drawing order would cost a draw call each.
        constexpr int belowThePoints = -1;
        addGraphic(new Graphic(step, look_.trail, belowThePoints));
    }
    if (look_.showsTrackPoints)
        addGraphic(new Graphic(previous, look_.trackPoint));
}

MarkerSymbol PositionLayer::markerFor(double course, const Point& point) const {
    // A course that is not finite is not known yet.
    if (!look_.showsCourse || !std::isfinite(course))
        return look_.atRest;
    MarkerSymbol turned = look_.onCourse;
    const bool isAlignedToScreen = turned.alignment() == MarkerAngleAlignment::Screen;
    // An angle on the screen has to include the direction of north at this point: course 90 with
    // north at 10 gives 100.
    const double north =
        isAlignedToScreen
            ? Core_map::direction_of_north(point.spatialReference().core(), {point.x(), point.y()})
            : 0;
    turned.setAngle(float(course + north));
    return turned;
}

} // namespace VorlRuntimeQt

/*
 * Feeds the fixes of a Qt position source and the readings of a compass to the location display of
 * a map's core. A fix is filtered, projected to the map's spatial reference, given a course and
 * passed on, after which the map may zoom in once. Settings live in this object and are copied to
 * the core as they change; those made before set_map are handed over by applySettings. The last
 * fix also serves the compass, whose readings need the declination of the place. The map in turn
 * asks the Follower whether it is being led, and can end that through it.
 */
#include "runtime_qt/map/position/position_display.h"

#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/location/location_display.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/position/magnetic_declination.h"
#include "runtime_qt/map/position/position_fixes.h"

#include <QCompass>
#include <QGeoPositionInfoSource>
#include <QLoggingCategory>

namespace VorlRuntimeQt {

namespace {

using Core_map::Location_display;

// Debug messages are off by default at this level, so fixes dropped before the map is ready go
// unlogged unless the category is turned up.
Q_LOGGING_CATEGORY(POSITION, "Kartix.Runtime.Position", QtInfoMsg)

bool mode_turns_the_map(AutoPanMode mode) {
    return mode == AutoPanMode::Navigation || mode == AutoPanMode::Compass;
}

// Null if the core symbol is null or is no marker.
Location_display::Marker_ptr core_marker_of(const MarkerSymbol& symbol) {
    return std::dynamic_pointer_cast<Core_map::Marker_symbol>(symbol.core());
}

} // namespace

// Answers from the display's present state and keeps none of its own. It holds a reference, so it
// must not outlive the display, which owns it.
class PositionDisplay::Follower final : public Auto_pan {
public:
    explicit Follower(PositionDisplay& display) : display_(display) {}

    // The source reads as null once its owner deletes it, so the map is then free although the
    // mode stays set.
    bool is_anchored() const override {
        return display_.source_ && display_.mode_ != AutoPanMode::Off;
    }
    bool is_navigating() const override {
        return is_anchored() && mode_turns_the_map(display_.mode_);
    }
    // Goes through setMode, so that the map turns north up again and modeChanged is emitted, as
    // for a change by the application.
    void release() override { display_.setMode(AutoPanMode::Off); }

private:
    PositionDisplay& display_;
};

PositionDisplay::PositionDisplay(QGeoPositionInfoSource* source, QObject* parent)
    : Object(parent), defaultSymbol_(position_marker("sdk_gps_location")),
      courseSymbol_(position_marker("sdk_gps_navigation")),
      headingSymbol_(position_marker("sdk_gps_compass")) {
    const QColor blue(0, 127, 255, 229);
    // The ring that spreads with a fix, and the blue circle as large as the accuracy.
    pingSymbol_ = SimpleMarkerSymbol(QColor(255, 255, 255, 51), 80, SimpleMarkerSymbolStyle::Circle,
                                     LineSymbol(blue, 2));
    accuracySymbol_ = SimpleFillSymbol(QColor(0, 127, 255, 80), SimpleFillSymbolStyle::Solid,
                                       LineSymbol(blue, 0));
    // Each accepted fix starts it anew through showAge(false), so it only fires after a gap.
    untilOld_.setSingleShot(true);
    untilOld_.callOnTimeout(this, [this] { showAge(true); });
    setPositionSource(source);
}

PositionDisplay::~PositionDisplay() {
    // The map may have been deleted first; then there is nothing to undo. Otherwise it has to let
    // go of the follower, which dies with this object.
    if (!map_)
        return;
    map_->set_auto_pan(nullptr);
    core_->set_auto_pan_mode(Location_display::Auto_pan_mode::off);
    core_->stop();
}

void PositionDisplay::set_map(Map_impl* map) {
    if (!map)
        return emit positionDisplayError(QStringLiteral("Could not initialize position display."));
    // Both pointers have to be set before applySettings, since the setters pass nothing on without
    // them.
    map_ = map;
    core_ = map->get_core_map()->location_display();
    follower_ = std::make_unique<Follower>(*this);
    map->set_auto_pan(follower_.get());
    applySettings();
}

// Hands each field to its own setter, which stores the same value again and now finds a core to
// pass it to. The last call emits modeChanged even though the mode is the same.
void PositionDisplay::applySettings() {
    setCourseSymbol(courseSymbol_);
    setDefaultSymbol(defaultSymbol_);
    setAccuracySymbol(accuracySymbol_);
    setHeadingSymbol(headingSymbol_);
    setPingSymbol(pingSymbol_);
    setWanderExtentFactor(wanderExtentFactor_);
    setNavigationPointHeightFactor(navigationPointHeightFactor_);
    setOpacity(opacity_);
    setShowAccuracy(showAccuracy_);
    setShowPing(showPing_);
    setShowPosition(showPosition_);
    setMode(mode_);
}

QGeoPositionInfoSource* PositionDisplay::positionSource() const {
    return source_;
}

void PositionDisplay::setPositionSource(QGeoPositionInfoSource* source) {
    if (!source)
        return;
    // Without this the former source would go on delivering, and setting the same one twice would
    // deliver each fix twice.
    if (source_)
        source_->disconnect(this);
    source_ = source;
    // What was learnt from the former source must not judge the fixes of the new one: the timer is
    // expired again and the course unknown. The last fix and the map location stay until a new fix
    // replaces them.
    restOfFix_ = QDeadlineTimer();
    courses_ = {};
    connect(source, &QGeoPositionInfoSource::positionUpdated, this,
            &PositionDisplay::onPositionChanged);
    emit positionSourceChanged();
}

QCompass* PositionDisplay::compass() const {
    return compass_;
}

void PositionDisplay::setCompass(QCompass* compass) {
    if (!compass)
        return;
    if (compass_)
        compass_->disconnect(this);
    compass_ = compass;
    connect(compass, &QCompass::readingChanged, this, &PositionDisplay::onCompassReadingChanged);
    emit compassSensorChanged();
}

void PositionDisplay::setMode(AutoPanMode mode) {
    const AutoPanMode former = std::exchange(mode_, mode);
    // Allows zoomInOnce to act again when a mode is next chosen.
    if (mode == AutoPanMode::Off)
        zoomedOnce_ = false;
    if (map_) {
        core_->set_auto_pan_mode(
            enumCast<Location_display::Auto_pan_mode, AutoPanMode::Default>(mode));
        // Going from Navigation to Compass keeps the rotation, as the new mode turns the map
        // itself; going to Default or Off brings north up.
        if (mode_turns_the_map(former) && !mode_turns_the_map(mode))
            map_->set_rotation(map_->north_up_rotation(), std::nullopt);
    }
    emit modeChanged();
}

void PositionDisplay::setOpacity(float opacity) {
    // NaN would pass through the clamp, so it is ignored and the former opacity stays.
    if (!std::isnan(opacity))
        opacity_ = std::clamp(opacity, 0.0f, 1.0f);
    constexpr float opacityOfOld = 0.35f;
    // The fading is applied here and never stored, so opacity() still tells what was set. Full
    // opacity gives 255, or 89 once the fix is old.
    if (core_)
        core_->set_alpha(std::uint8_t(opacity_ * (isOld_ ? opacityOfOld : 1) * 255));
}

void PositionDisplay::showAge(bool isOld) {
    constexpr int leastAge = 10'000; // milliseconds
    // A source with an interval of 1 s gets the 10 s minimum, one with 5 s gets 15 s. Starting a
    // running timer restarts it.
    if (!isOld)
        untilOld_.start(std::max(leastAge, 3 * (source_ ? source_->updateInterval() : 0)));
    // The core is only told when the state flips, not with each fix.
    if (std::exchange(isOld_, isOld) != isOld)
        setOpacity(opacity_);
}

void PositionDisplay::setWanderExtentFactor(float factor) {
    if (!std::isnan(factor))
        wanderExtentFactor_ = std::clamp(factor, 0.0f, 1.0f);
    if (core_)
        core_->set_wander_extent_factor(wanderExtentFactor_);
}

void PositionDisplay::setNavigationPointHeightFactor(float factor) {
    // Not clamped, unlike the wander extent, so infinities have to be refused here as well as NaN.
    if (std::isfinite(factor))
        navigationPointHeightFactor_ = factor;
    if (core_)
        core_->set_navigation_point_height_factor(navigationPointHeightFactor_);
}

void PositionDisplay::setShowAccuracy(bool show) {
    showAccuracy_ = show;
    if (core_)
        core_->set_shows_accuracy(show);
}

void PositionDisplay::setShowPing(bool show) {
    showPing_ = show;
    if (core_)
        core_->set_shows_ping(show);
}

void PositionDisplay::setShowPosition(bool show) {
    showPosition_ = show;
    if (core_)
        core_->set_shows_location(show);
}

void PositionDisplay::setDefaultSymbol(const MarkerSymbol& symbol) {
    // A null symbol leaves the former one, which is then passed on again.
    if (!symbol.isNull())
        defaultSymbol_ = symbol;
    if (core_)
        core_->set_default_symbol(core_marker_of(defaultSymbol_));
}

void PositionDisplay::setCourseSymbol(const MarkerSymbol& symbol) {
    if (!symbol.isNull())
        courseSymbol_ = symbol;
    if (core_)
        core_->set_course_symbol(core_marker_of(courseSymbol_));
}

void PositionDisplay::setHeadingSymbol(const MarkerSymbol& symbol) {
    if (!symbol.isNull())
        headingSymbol_ = symbol;
    if (core_)
        core_->set_heading_symbol(core_marker_of(headingSymbol_));
}

void PositionDisplay::setPingSymbol(const MarkerSymbol& symbol) {
    if (!symbol.isNull())
        pingSymbol_ = symbol;
    if (core_)
        core_->set_ping_symbol(core_marker_of(pingSymbol_));
}

void PositionDisplay::setAccuracySymbol(const FillSymbol& symbol) {
    if (!symbol.isNull())
        accuracySymbol_ = symbol;
    if (core_)
        core_->set_accuracy_symbol(
            std::dynamic_pointer_cast<Core_map::Fill_symbol>(accuracySymbol_.core()));
}

// Some sources tell one fix in parts, or mix in coarser places from another one. What comes without
// speed and direction right after a fix with them would make the marker flicker between its two
// symbols. What comes later is a new fix.
bool PositionDisplay::isRepeated(const QGeoPositionInfo& fix) {
    constexpr int longestFix = 2000; // milliseconds
    // Only the presence of the attributes counts: a told speed of 0 is motion data too.
    const bool tellsMotion = fix.hasAttribute(QGeoPositionInfo::GroundSpeed) ||
                             fix.hasAttribute(QGeoPositionInfo::Direction);
    // Reads the old deadline and sets the new one in a single step, so this may run only once for
    // each fix. A fix with motion opens two seconds; one without closes them at once. Hence only
    // the first bare fix after it is dropped on this ground, and a second must also match the last
    // in place and time.
    const bool followsMotion =
        !std::exchange(restOfFix_, QDeadlineTimer(tellsMotion ? longestFix : 0)).hasExpired();
    const QGeoPositionInfo last = std::exchange(lastFix_, fix);
    return !tellsMotion && (followsMotion || (fix.coordinate() == last.coordinate() &&
                                              fix.timestamp() == last.timestamp()));
}

void PositionDisplay::onPositionChanged(const QGeoPositionInfo& fix) {
    if (!tells_place(fix) || !map_)
        return;
    if (!map_->is_ready()) {
        qCDebug(POSITION, "Map not ready");
        return;
    }
    // Comes before the test for repeats, since even a repeated fix shows that the source is alive.
    showAge(false);
    if (isRepeated(fix))
        return;
    mapLocation_ = map_point_of(fix, map_->spatial_reference());
    // After a failed projection mapLocation() is empty, while the core keeps the place it had.
    if (mapLocation_.isEmpty())
        return;

    // Qt gives NaN for an attribute that the fix lacks.
    const double accuracy = fix.attribute(QGeoPositionInfo::HorizontalAccuracy);
    core_->update_location(
        {.x = mapLocation_.x(),
         .y = mapLocation_.y(),
         .accuracy = std::isfinite(accuracy) ? accuracy : 0,
         .course = courses_.course_at(fix),
         .speed = is_moving(fix) ? fix.attribute(QGeoPositionInfo::GroundSpeed) : 0});
    zoomInOnce();
}

void PositionDisplay::zoomInOnce() {
    const Core_map::Map& map = *map_->get_core_map();
    // Written with negations so that a NaN scale also ends here. With the default of 10000, a map
    // at 1:50000 zooms in; one at 1:5000 stays, and the chance is kept for a later fix.
    if (zoomedOnce_ || mode_ == AutoPanMode::Off || !(zoomScale_ > 0) ||
        !(map.get_scale() > zoomScale_))
        return;
    // Aims at the place the core holds, so update_location has to come first.
    map.map_animator()->zoom_to_scale(zoomScale_, core_->currentLocation().point(), 1,
                                      Core_map::Animation::Curve::ease_in_out_quad);
    zoomedOnce_ = true;
}

// The reading counts from magnetic north.
void PositionDisplay::onCompassReadingChanged() {
    const QCompassReading* const reading = compass_ && map_ ? compass_->reading() : nullptr;
    if (!reading)
        return;
    // Before the first fix the declination is unknown and taken as 0. Later an azimuth of 90°
    // where the declination is -10° becomes a heading of 80° from true north.
    const double declination =
        lastFix_.isValid()
            ? magnetic_declination(lastFix_.coordinate(), lastFix_.timestamp().toUTC().date())
            : 0;
    core_->update_heading(reading->azimuth() + declination);
}

} // namespace VorlRuntimeQt

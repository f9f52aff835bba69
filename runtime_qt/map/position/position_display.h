#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/map/position/position_fixes.h"
#include "runtime_qt/symbols/fill_symbols.h"
#include "runtime_qt/symbols/marker_symbols.h"

#include <QDeadlineTimer>
#include <QGeoPositionInfo>
#include <QPointer>
#include <QTimer>

class QCompass;
class QGeoPositionInfoSource;

namespace Vorl_runtimecore::Map_renderer {
class Location_display;
}

namespace VorlRuntimeQt {

class Map_impl;

enum class AutoPanMode {
    Off = 0,
    Default = 1,    // centres the position whenever it leaves the wander extent
    Navigation = 2, // follows it, with the course pointing up
    Compass = 3,    // follows it, with the compass's heading pointing up
};

// A position display shows the device's position on a map, and can make the map follow it. Whoever
// else moves the map switches the mode off. For the GUI thread.
//
// `Map::positionDisplay` gives the one of a map. Any other only keeps its settings. Fixes that come
// before the map is ready are dropped. When no fix has come for ten seconds, or for three of a
// slower source's intervals, the marker fades.
class PositionDisplay : public Object {
    Q_OBJECT

public:
    explicit PositionDisplay(QObject* parent = nullptr) : PositionDisplay(nullptr, parent) {}
    explicit PositionDisplay(QGeoPositionInfoSource* source, QObject* parent = nullptr);
    ~PositionDisplay() override;

    // For the map, once.
    void set_map(Map_impl* map);

    // Source and compass stay their owners', who also start and stop them, and read as null once
    // they are deleted. The setters ignore null.
    QGeoPositionInfoSource* positionSource() const;
    void setPositionSource(QGeoPositionInfoSource* source);
    QCompass* compass() const;
    void setCompass(QCompass* compass);

    // Leaving a mode that turns the map brings north to the top again.
    AutoPanMode mode() const { return mode_; }
    void setMode(AutoPanMode mode);

    // A map that shows more than this scale zooms in to it, once after the mode was Off; 0 for
    // never.
    float zoomScale() const { return zoomScale_; }
    void setZoomScale(float scale) { zoomScale_ = scale; }

    // These two are clamped to 0..1. The wander extent is that part of the view, about its centre.
    float opacity() const { return opacity_; }
    void setOpacity(float opacity);
    float wanderExtentFactor() const { return wanderExtentFactor_; }
    void setWanderExtentFactor(float factor);

    // How far up the view the position lies in Navigation mode, as a part of its height.
    float navigationPointHeightFactor() const { return navigationPointHeightFactor_; }
    void setNavigationPointHeightFactor(float factor);

    bool showAccuracy() const { return showAccuracy_; }
    void setShowAccuracy(bool show);
    bool showPing() const { return showPing_; }
    void setShowPing(bool show);
    bool showPosition() const { return showPosition_; }
    void setShowPosition(bool show);

    // The marker at rest, on the move, and in Compass mode. All five setters ignore a null symbol.
    MarkerSymbol defaultSymbol() const { return defaultSymbol_; }
    void setDefaultSymbol(const MarkerSymbol& symbol);
    MarkerSymbol courseSymbol() const { return courseSymbol_; }
    void setCourseSymbol(const MarkerSymbol& symbol);
    MarkerSymbol headingSymbol() const { return headingSymbol_; }
    void setHeadingSymbol(const MarkerSymbol& symbol);
    MarkerSymbol pingSymbol() const { return pingSymbol_; }
    void setPingSymbol(const MarkerSymbol& symbol);
    FillSymbol accuracySymbol() const { return accuracySymbol_; }
    void setAccuracySymbol(const FillSymbol& symbol);

    // The last fix, in the map's spatial reference; empty before the first.
    Point mapLocation() const { return mapLocation_; }

signals:
    void positionSourceChanged();
    void compassSensorChanged();
    void positionDisplayError(const QString& error);
    void modeChanged();

private:
    class Follower;

    void applySettings();
    void onPositionChanged(const QGeoPositionInfo& fix);
    void onCompassReadingChanged();
    bool isRepeated(const QGeoPositionInfo& fix);
    void showAge(bool isOld);
    void zoomInOnce();

    QPointer<Map_impl> map_;
    std::shared_ptr<Core_renderer::Location_display> core_; // null without a map
    std::unique_ptr<Follower> follower_;
    QPointer<QGeoPositionInfoSource> source_;
    QPointer<QCompass> compass_;

    AutoPanMode mode_ = AutoPanMode::Off;
    float zoomScale_ = 10000;
    float opacity_ = 1;
    float wanderExtentFactor_ = 0.5f;
    float navigationPointHeightFactor_ = 0.125f;
    bool showAccuracy_ = true;
    bool showPing_ = true;
    bool showPosition_ = true;
    MarkerSymbol defaultSymbol_;
    MarkerSymbol courseSymbol_;
    MarkerSymbol headingSymbol_;
    MarkerSymbol pingSymbol_;
    FillSymbol accuracySymbol_;

    Point mapLocation_;
    QGeoPositionInfo lastFix_;
    Course_keeper courses_;
    QDeadlineTimer restOfFix_; // runs after a fix that told speed or direction
    QTimer untilOld_;
    bool isOld_ = false;
    bool zoomedOnce_ = false;
};

} // namespace VorlRuntimeQt

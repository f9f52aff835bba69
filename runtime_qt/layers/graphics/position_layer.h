#pragma once

#include "runtime_qt/layers/graphics/graphics_layer.h"
#include "runtime_qt/map/position/position_fixes.h"
#include "runtime_qt/symbols/marker_symbols.h"

#include <QPointer>

class QGeoPositionInfo;
class QGeoPositionInfoSource;

namespace VorlRuntimeQt {

// A position layer is a graphics layer that shows where the device is and where it has been: a
// marker at the last fix, a point at each earlier one, and a trail between them. It never removes
// the points and the trail. Fixes are dropped unless it is on a map that is ready.
//
// Symbols and switches count from the next fix on.
class PositionLayer : public GraphicsLayer {
    Q_OBJECT

public:
    explicit PositionLayer(QObject* parent = nullptr)
        : PositionLayer(RenderingMode::Dynamic, parent) {}
    explicit PositionLayer(RenderingMode mode, QObject* parent = nullptr);
    explicit PositionLayer(QGeoPositionInfoSource* source, QObject* parent = nullptr);

    // The source stays its owner's, who also starts and stops it, and reads as null once it is
    // deleted. The setter ignores null.
    QGeoPositionInfoSource* positionSource() const;
    void setPositionSource(QGeoPositionInfoSource* source);

    MarkerSymbol defaultSymbol() const { return look_.atRest; }
    void setDefaultSymbol(const MarkerSymbol& symbol) { look_.atRest = symbol; }

    // For a device that moves, turned to the course as soon as that is known.
    MarkerSymbol courseSymbol() const { return look_.onCourse; }
    void setCourseSymbol(const MarkerSymbol& symbol) { look_.onCourse = symbol; }
    bool showCourseSymbol() const { return look_.showsCourse; }
    void setShowCourseSymbol(bool show) { look_.showsCourse = show; }

    MarkerSymbol trackPointSymbol() const { return look_.trackPoint; }
    void setTrackPointSymbol(const MarkerSymbol& symbol) { look_.trackPoint = symbol; }
    bool showTrackPoints() const { return look_.showsTrackPoints; }
    void setShowTrackPoints(bool show) { look_.showsTrackPoints = show; }

    LineSymbol trailSymbol() const { return look_.trail; }
    void setTrailSymbol(const LineSymbol& symbol) { look_.trail = symbol; }
    bool showTrail() const { return look_.showsTrail; }
    void setShowTrail(bool show) { look_.showsTrail = show; }

    // Takes the other's source, symbols and switches.
    void takeSettingsOf(const PositionLayer& other);

signals:
    void positionSourceChanged();

private:
    struct Look {
        MarkerSymbol atRest;
        MarkerSymbol onCourse;
        MarkerSymbol trackPoint;
        LineSymbol trail;
        bool showsCourse = true;
        bool showsTrackPoints = true;
        bool showsTrail = true;
    };

    void onPositionChanged(const QGeoPositionInfo& fix);
    void extendTrack(const Point& point);
    MarkerSymbol markerFor(double course, const Point& point) const;

    QPointer<QGeoPositionInfoSource> source_;
    Look look_;
    Point previousPoint_;
    Course_keeper courses_;
    qint64 markerId_ = -1;
};

} // namespace VorlRuntimeQt

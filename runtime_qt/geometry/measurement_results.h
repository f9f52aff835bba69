#pragma once

#include "runtime_qt/geometry/point.h"

#include <cmath>

namespace VorlRuntimeQt {

// The way between two points on the ellipsoid. Azimuths are degrees clockwise from north.
class GeodesicDistanceResult {
public:
    GeodesicDistanceResult() = default;

    // The unit stays the caller's.
    GeodesicDistanceResult(double distance, Unit* unit, double azimuthFrom1To2,
                           double azimuthFrom2To1)
        : distance_(distance), unit_(unit), forward_(azimuthFrom1To2), back_(azimuthFrom2To1) {}

    double distance() const { return distance_; }
    Unit* unit() const { return unit_.get(); }
    double azimuthFrom1To2() const { return forward_; }
    double azimuthFrom2To1() const { return back_; }

    bool isEmpty() const {
        return std::isnan(distance_) && std::isnan(forward_) && std::isnan(back_) && !unit();
    }
    void clear() { *this = {}; }

private:
    double distance_ = NAN;
    Unit_reference<Unit> unit_;
    double forward_ = NAN;
    double back_ = NAN;
};

// The place on a geometry that is nearest to a point.
class Proximity2DResult {
public:
    Proximity2DResult() = default;
    Proximity2DResult(const Point& coordinate, int vertexIndex, double distance)
        : coordinate_(coordinate.x(), coordinate.y(), coordinate.spatialReference()),
          vertexIndex_(vertexIndex), distance_(distance) {}

    Point coordinate() const { return coordinate_; }

    // That vertex, or for the nearest coordinate the one at which its segment starts.
    int vertexIndex() const { return vertexIndex_; }
    double distance() const { return distance_; }
    bool isEmpty() const { return vertexIndex_ < 0; }

private:
    Point coordinate_;
    int vertexIndex_ = -1;
    double distance_ = 0;
};

} // namespace VorlRuntimeQt

/*
 * Holds the input for geodesic ellipses and sectors: a common base stores the shared values, and
 * the two derived classes decide what counts as empty and what clearing resets. Values are stored
 * as given, with no check of range or sign. Since NaN marks what is unset, each isEmpty has to
 * agree with the clear beside it, or cleared parameters would not count as empty.
 */
#pragma once

#include "runtime_qt/geometry/point.h"

#include <cmath>

namespace VorlRuntimeQt {

// What geodesic ellipses and their sectors share. Lengths are in `unit`, directions in degrees
// counter-clockwise from east. What has not been set is NaN.
class Geodesic_shape_parameters {
public:
    Point center() const { return center_; }
    void setCenter(const Point& center) { center_ = center; }
    double semiAxis1Length() const { return semiAxis1Length_; }
    void setSemiAxis1Length(double length) { semiAxis1Length_ = length; }
    double semiAxis2Length() const { return semiAxis2Length_; }
    void setSemiAxis2Length(double length) { semiAxis2Length_ = length; }

    // Of the longer axis.
    double axisDirection() const { return axisDirection_; }
    void setAxisDirection(double degrees) { axisDirection_ = degrees; }

    double maxSegmentLength() const { return maxSegmentLength_; }
    void setMaxSegmentLength(double length) { maxSegmentLength_ = length; }

    // Of the result: a polygon, a polyline or a multipoint.
    GeometryType geometryType() const { return geometryType_; }
    void setGeometryType(GeometryType type) { geometryType_ = type; }

    // At first the metre. A unit that is given stays the caller's.
    LinearUnit* unit() const { return unit_.get(); }
    void setUnit(LinearUnit* unit) { unit_ = unit; }

protected:
    // Protected, so that the base exists only as part of an ellipse or a sector.
    Geodesic_shape_parameters() = default;
    Geodesic_shape_parameters(const Point& center, double semiAxis1Length, double semiAxis2Length,
                              double axisDirection, double maxSegmentLength, GeometryType type,
                              LinearUnit* unit)
        : center_(center), semiAxis1Length_(semiAxis1Length), semiAxis2Length_(semiAxis2Length),
          axisDirection_(axisDirection), maxSegmentLength_(maxSegmentLength), geometryType_(type) {
        // A null unit leaves the metre from the member's initializer in place, whereas setUnit
        // passes a null on.
        if (unit)
            setUnit(unit);
    }

    // One value is enough to make this false: a first axis of 500 with no center does. The test is
    // isnan because NaN is unequal even to itself.
    bool lacksOutline() const {
        return center_.isEmpty() && std::isnan(semiAxis1Length_) && std::isnan(semiAxis2Length_);
    }
    // Resets just what lacksOutline looks at; the derived classes clear the rest of what their
    // isEmpty tests.
    void clearOutline() {
        center_.clear();
        semiAxis1Length_ = semiAxis2Length_ = NAN;
    }

private:
    Point center_;
    double semiAxis1Length_ = NAN;
    double semiAxis2Length_ = NAN;
    double axisDirection_ = NAN;
    double maxSegmentLength_ = NAN;
    GeometryType geometryType_ = GeometryType::Polygon;
    Unit_reference<LinearUnit> unit_{Unit::meter};
};

class GeodesicEllipseParameters : public Geodesic_shape_parameters {
public:
    GeodesicEllipseParameters() = default;
    GeodesicEllipseParameters(const Point& center, double semiAxis1Length, double semiAxis2Length,
                              double axisDirection, double maxSegmentLength, GeometryType type,
                              LinearUnit* unit)
        : Geodesic_shape_parameters(center, semiAxis1Length, semiAxis2Length, axisDirection,
                                    maxSegmentLength, type, unit) {}

    // The direction counts here, but the segment length, type and unit do not: new parameters with
    // only a segment length of 1000 are still empty.
    bool isEmpty() const { return lacksOutline() && std::isnan(axisDirection()); }
    // Segment length, geometry type and unit keep their values for the next use.
    void clear() {
        clearOutline();
        setAxisDirection(NAN);
    }
};

class GeodesicSectorParameters : public Geodesic_shape_parameters {
public:
    GeodesicSectorParameters() = default;
    GeodesicSectorParameters(const Point& center, double semiAxis1Length, double semiAxis2Length,
                             double axisDirection, double startDirection, double sectorAngle,
                             double maxSegmentLength, GeometryType type, LinearUnit* unit)
        : Geodesic_shape_parameters(center, semiAxis1Length, semiAxis2Length, axisDirection,
                                    maxSegmentLength, type, unit),
          startDirection_(startDirection), sectorAngle_(sectorAngle) {}

    double startDirection() const { return startDirection_; }
    void setStartDirection(double degrees) { startDirection_ = degrees; }
    double sectorAngle() const { return sectorAngle_; }
    void setSectorAngle(double degrees) { sectorAngle_ = degrees; }

    // New parameters are not empty: they have a unit.
    bool isEmpty() const { return lacksOutline() && std::isnan(maxSegmentLength()) && !unit(); }
    // The unit has to go as well, since isEmpty asks for none; set one again before giving new
    // lengths. The three angles and the geometry type stay as they were, and isEmpty does not look
    // at them.
    void clear() {
        clearOutline();
        setMaxSegmentLength(NAN);
        setUnit(nullptr);
    }

private:
    double startDirection_ = NAN;
    double sectorAngle_ = NAN;
};

} // namespace VorlRuntimeQt

#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "runtime_qt/geometry/point.h"

namespace VorlRuntimeQt {

// An axis-aligned rectangle. Reversed bounds are put in order; a NaN bound makes it empty, and all
// measures of an empty envelope are NaN. No operation looks at its argument's spatial reference.
class Envelope : public Geometry {
public:
    using Box = Core_geometry::Envelope_2D;

    Envelope() : Envelope(SpatialReference()) {}
    explicit Envelope(const SpatialReference& reference) : Envelope(Box(), reference) {}
    Envelope(double xMin, double yMin, double xMax, double yMax,
             const SpatialReference& reference = {})
        : Envelope(Box{xMin, yMin, xMax, yMax}, reference) {}
    Envelope(const Box& box, const SpatialReference& reference);
    explicit Envelope(const Point& point) : Envelope(point, 0, 0) {}
    Envelope(const Point& center, double width, double height);
    Envelope(const Geometry& geometry) : Geometry(geometry) {}

    Box box() const;
    double xMin() const { return box().xmin; }
    double yMin() const { return box().ymin; }
    double xMax() const { return box().xmax; }
    double yMax() const { return box().ymax; }
    double width() const { return box().get_width(); }
    double height() const { return box().get_height(); }
    double centerX() const { return box().get_center().x; }
    double centerY() const { return box().get_center().y; }

    Point center() const { return {centerX(), centerY(), spatialReference()}; }
    Point lowerLeft() const { return {xMin(), yMin(), spatialReference()}; }
    Point lowerRight() const { return {xMax(), yMin(), spatialReference()}; }
    Point upperRight() const { return {xMax(), yMax(), spatialReference()}; }
    Point upperLeft() const { return {xMin(), yMax(), spatialReference()}; }

    // With z and m; clockwise from the lower left. Throws the core's out-of-range error.
    Point queryCornerByVal(int index) const;

    // Touching counts.
    bool isIntersecting(const Envelope& other) const { return box().is_intersecting(other.box()); }

    void setCoords(double xMin, double yMin, double xMax, double yMax) {
        setBox({xMin, yMin, xMax, yMax});
    }
    void normalize() { setBox(box()); }

    // Keeps the common part and says whether there is one. Changes nothing when either is empty.
    bool intersect(const Envelope& other);

    void centerAt(const Point& center) { offset(center.x() - centerX(), center.y() - centerY()); }
    void centerAt(const Point& center, double width, double height);
    void offset(double dx, double dy) {
        setCoords(xMin() + dx, yMin() + dy, xMax() + dx, yMax() + dy);
    }

    // Negative amounts shrink, possibly to nothing.
    void inflate(double dx, double dy) { setBox(box().get_inflated(dx, dy)); }

    void merge(const Envelope& other);
    void merge(const Point& point) { merge(Envelope(point)); }

private:
    void setBox(const Box& box);
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Envelope)

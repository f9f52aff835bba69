#pragma once

#include "core/geometry/model/envelope_2d.h"

namespace Vorl_runtimecore::Geometry {

class Envelope;
class Geometry;
class Multi_path;
class Multi_point;
class Multi_vertex_geometry;
class Point;
class Polygon;
class Polyline;

// Cheap attempts to tell how two geometries relate, from envelopes, vertices and rasters.
//
// A result is one of the codes below, of the first operand to the second; after `undecided` the
// caller runs the full predicate. `relation` is the code that the caller wants to know about, which
// lets a test stop early.
struct OperatorInternalRelationUtils {
    enum Relation : int {
        no_raster = -1,
        undecided = 0,
        contains = 1,
        within = 2,
        equals = 3,
        disjoint = 4,
        touches = 8,
        crosses = 16,
        overlaps = 32,
        no_this_relation = 64, // the one asked for does not hold
        intersects = 1 << 30,  // and nothing more is known
    };

    // The result for exchanged operands.
    static int ReverseResult(int code) { return (code & ~3) | (code & 1) << 1 | (code & 2) >> 1; }

    static int QuickTest2D(const Geometry& a, const Geometry& b, double tolerance, int relation);

    // By rasters alone: disjoint, contains, within or undecided.
    static int QuickTest2D_Accelerated_DisjointOrContains(const Geometry& a, const Geometry& b,
                                                          double tolerance);
    static int QuickTest2DMVMVRasterOnly(const Multi_vertex_geometry& a,
                                         const Multi_vertex_geometry& b, double tolerance);

    // These two answer `no_raster` if `a` has none.
    static int QuickTest2DMVPointRasterOnly(const Multi_vertex_geometry& a, Point_2D b,
                                            double tolerance);
    static int QuickTest2DMVEnvelopeRasterOnly(const Multi_vertex_geometry& a, const Envelope_2D& b,
                                               double tolerance);

    static int QuickTest2DPointPoint(Point_2D a, Point_2D b, double tolerance);
    static int QuickTest2DPointPoint(const Point& a, const Point& b, double tolerance);

    static int QuickTest2DEnvelopePoint(const Envelope_2D& a, Point_2D b, double tolerance);
    static int QuickTest2DEnvelopePoint(const Envelope& a, const Point& b, double tolerance);

    // For a box that the caller has inflated and deflated by the tolerance.
    static int QuickTest2DEnvelopePoint(const Envelope_2D& outer, const Envelope_2D& inner,
                                        Point_2D b);

    static int QuickTest2DMultiPointPoint(const Multi_point& a, Point_2D b, double tolerance);
    static int QuickTest2DMultiPointPoint(const Multi_point& a, const Point& b, double tolerance);
    static int QuickTest2DPolylinePoint(const Polyline& a, Point_2D b, double tolerance,
                                        int relation);
    static int QuickTest2DPolylinePoint(const Polyline& a, const Point& b, double tolerance,
                                        int relation);
    static int QuickTest2DPolygonPoint(const Polygon& a, Point_2D b, double tolerance);
    static int QuickTest2DPolygonPoint(const Polygon& a, const Point& b, double tolerance);

    static int QuickTest2DEnvelopeEnvelope(const Envelope_2D& a, const Envelope_2D& b,
                                           double tolerance);
    static int QuickTest2DEnvelopeEnvelope(const Envelope& a, const Envelope& b, double tolerance);
    static int QuickTest2DMultiPointEnvelope(const Multi_point& a, const Envelope_2D& b,
                                             double tolerance, int relation);
    static int QuickTest2DMultiPointEnvelope(const Multi_point& a, const Envelope& b,
                                             double tolerance, int relation);

    // Takes the rings of a polygon as lines.
    static int QuickTest2DPolylineEnvelope(const Multi_path& a, const Envelope_2D& b,
                                           double tolerance, int relation);
    static int QuickTest2DPolylineEnvelope(const Multi_path& a, const Envelope& b, double tolerance,
                                           int relation);
    static int QuickTest2DPolygonEnvelope(const Polygon& a, const Envelope_2D& b, double tolerance,
                                          int relation);
    static int QuickTest2DPolygonEnvelope(const Polygon& a, const Envelope& b, double tolerance,
                                          int relation);

    static int QuickTest2DMultiPointMultiPoint(const Multi_point& a, const Multi_point& b,
                                               double tolerance, int relation);

    // These have only the rasters to go by.
    static int QuickTest2DPolylineMultiPoint(const Polyline& a, const Multi_point& b,
                                             double tolerance);
    static int QuickTest2DPolygonMultiPoint(const Polygon& a, const Multi_point& b,
                                            double tolerance);
    static int QuickTest2DPolylinePolyline(const Polyline& a, const Polyline& b, double tolerance);
    static int QuickTest2DPolygonPolyline(const Polygon& a, const Polyline& b, double tolerance);
    static int QuickTest2DPolygonPolygon(const Polygon& a, const Polygon& b, double tolerance);
};

} // namespace Vorl_runtimecore::Geometry

#pragma once

#include "core/geometry/model/point_2d.h"
#include "runtime_qt/geometry/geometry_engine.h"

// What the functions of GeometryEngine share.
namespace VorlRuntimeQt::Engine_frame {

inline constexpr char no_spatial_reference[] = "Spatial Reference cannot be empty";
inline constexpr char empty_geometries[] = "Input geometries cannot be empty.";
inline constexpr char empty_geometry[] = "The input geometry cannot be empty.";
inline constexpr char bad_segment_length[] = "maxSegmentLength cannot be negative.";

// Makes `message` the engine's last error.
void record(const QString& message);

// The same, for `return fail<Geometry>("...")`.
template <class Result>
Result fail(const QString& message, Result result = {}) {
    record(message);
    return result;
}

// The text of an exception: for the core's, their label with the message.
QString describe(const std::exception& exception);

// Whether none is empty and their spatial references agree; records why not.
bool are_usable(const QList<Geometry>& geometries, const char* operation);

inline const Geometry_impl::Core& core_of(const Geometry& geometry) {
    return geometry.getImpl()->core();
}
inline const SpatialReference::Core& reference_of(const Geometry& geometry) {
    return geometry.spatialReference().core();
}
inline Core_geometry::Point_2D xy_of(const Point& point) {
    return {point.x(), point.y()};
}

// A geometry as the projection to another system needs it. Lines and areas take the short way
// across 180°. A map that wraps around gives places beyond the edges of its projected world. They
// are folded back into it, for the way to the globe would cut them off; only an envelope stays as
// it is. For tables and services, `Wrap_around_util::within_world` cuts in every system.
Geometry ready_to_project(const Geometry& geometry);

// Lines and areas that the edge of the world has cut, as features have them.
Geometry in_one_piece(const Geometry& geometry);

// The same place as an envelope, a polygon or a polyline in another system, where its straight
// sides may bend. Empty for an envelope without an area, and after a recorded failure.
Geometry projected_outline(const Geometry& geometry, const SpatialReference& target);

// A projected result. Lines that the edge of the map they come from has cut are joined up again
// where nothing parts them in `reference`.
Geometry joined(const Geometry_impl::Core& projected, const SpatialReference& reference);

// A result in the spatial reference of `input`.
inline Geometry wrap(Geometry_impl::Core result, const Geometry& input) {
    return Geometry_impl::create(std::move(result), input.spatialReference());
}

} // namespace VorlRuntimeQt::Engine_frame

/*
 * Answers questions about a coordinate system from one definition, and rounds coordinates to the
 * grid in its descriptor. The constructor derives the type, the vertical unit and a copy of the
 * position tolerance; the queries then branch on the type or on which of the two values,
 * horizontal and vertical, is there. The geographic system under a projected one is built when
 * first asked for and kept in `GCS_`. Snapping passes from geometries to attribute streams to
 * single numbers, and changes nothing where the precision is floating point.
 */
#include "core/geometry/references/spatial_reference_impl.h"

#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Halves go up, for negative values too: with origin 0 and scale 1, -0.5 becomes 0, not -1. With
// origin 0.25 and scale 1, 0.75 gives floor(0.5 + 0.5) = 1 and so 1.25. The scale must not be 0.
double snap_to_grid(double value, double origin, double scale) {
    return std::floor((value - origin) * scale + 0.5) / scale + origin;
}

} // namespace

// The tolerance is read from `definition_`, not from the parameter, which has been moved from by
// then. This needs `definition_` to stay declared before `xy_tolerance_` in the class.
Spatial_reference_impl::Spatial_reference_impl(Definition definition)
    : definition_(std::move(definition)), type_(local),
      xy_tolerance_(definition_.descriptor.get_tolerance(Semantics::POSITION)) {
    if (definition_.horizontal)
        type_ = definition_.horizontal->get_projcs() ? projected : geographic;
    // Without a vertical system the vertical unit stays null.
    if (definition_.vertical)
        vertical_unit_ = definition_.vertical->get_unit();
}

int Spatial_reference_impl::get_latest_ID() const {
    return definition_.horizontal ? definition_.horizontal->get_latest_ID() : 0;
}

int Spatial_reference_impl::get_old_ID() const {
    return definition_.horizontal ? definition_.horizontal->get_old_ID() : 0;
}

int Spatial_reference_impl::get_latest_vertical_ID() const {
    return definition_.vertical ? definition_.vertical->get_latest_ID() : 0;
}

int Spatial_reference_impl::get_old_vertical_ID() const {
    return definition_.vertical ? definition_.vertical->get_old_ID() : 0;
}

std::string Spatial_reference_impl::get_text_extended(int verbosity) const {
    if (type_ == local)
        return {};
    const PE::PeCoordsys& horizontal = get_value().get_engine_object();
    if (!definition_.vertical)
        return Projection_utils::get_WKT(horizontal, verbosity);
    return Projection_utils::get_WKT(nullptr, horizontal, definition_.vertical->get_engine_object(),
                                     verbosity);
}

void Spatial_reference_impl::set_tolerance(Semantics semantics, double tolerance) {
    if (tolerance < 0)
        throw_invalid_argument_exception("newValue < 0");
    definition_.descriptor.set_tolerance(semantics, tolerance);
    // `get_tolerance` answers for positions from this copy, so it has to follow each change of the
    // descriptor.
    xy_tolerance_ = definition_.descriptor.get_tolerance(Semantics::POSITION);
}

bool Spatial_reference_impl::equals(const Spatial_reference& other) const {
    if (this == &other)
        return true;
    // Horizontal and vertical values are compared by address, so equal systems must share their
    // value objects. Two local references both have null there, which is why their units are
    // compared as well.
    return equal_horizontal(other) && equal_vertical(other) &&
           definition_.descriptor == of(other).definition_.descriptor &&
           (type_ != local || get_unit()->equals(*other.get_unit()));
}

// The descriptor is left out: references that differ just in grid or tolerance are unequal but
// share a hash, which hashing allows.
std::int64_t Spatial_reference_impl::get_hash_code() const {
    if (type_ == local)
        return get_unit()->get_hash_code();
    const std::int64_t hash = get_value().get_hash_code();
    if (!definition_.vertical)
        return hash;
    return hash * 64 + hash / 4 + definition_.vertical->get_hash_code() + 2654435769;
}

const Spatial_reference_impl& Spatial_reference_impl::get_GCS_impl() const {
    // Comes first so that a local system throws before the type is looked at.
    const PE_coord_sys_value& value = get_value();
    if (type_ == geographic)
        return *this;
    return *GCS_.get([&] {
        const auto& vertical = definition_.vertical;
        // The vertical system goes along, but of the descriptor just the precision does, not the
        // grid and tolerances, which count in the projected unit.
        return create_impl(&value.get_geogcs(), vertical ? &vertical->get_engine_object() : nullptr,
                           definition_.descriptor.precision, true);
    });
}

void Spatial_reference_impl::query_spheroid_data(Spheroid_data& data) const {
    const PE::PeSpheroid& spheroid = *get_value().get_geogcs().getDatum()->getSpheroid();
    data = {spheroid.getAxis(), spheroid.getESquared(), spheroid.getSemiminorAxis(),
            spheroid.getFlattening()};
}

Envelope_2D Spatial_reference_impl::get_pannable_extent() const {
    if (!is_pannable()) {
        throw_invalid_argument_exception(
            "get_coordinate_system_type() == Spatial_reference::local || !is_pannable");
    }
    return get_value().get_pannable_extent();
}

Envelope_2D Spatial_reference_impl::get_full_world_extent() const {
    if (type_ == local)
        throw_invalid_argument_exception("Cannot use with the local coordinate system");
    // A geographic system that is not pannable throws here, from `get_pannable_extent`.
    return type_ == projected ? get_value().get_domain_xy() : get_pannable_extent();
}

pe_object_t* Spatial_reference_impl::get_pe_coordsys_copy() const {
    if (type_ == local)
        return nullptr;
    // `release` gives up ownership, so the caller has to free the copy.
    return clone_engine_object(get_value().get_engine_object()).release()->getObj();
}

pe_object_t* Spatial_reference_impl::get_pe_vertcs_copy() const {
    if (!definition_.vertical)
        return nullptr;
    return clone_engine_object(definition_.vertical->get_engine_object()).release()->getObj();
}

void Spatial_reference_impl::snap_coordinates(Point_2D* points, std::int64_t count) const {
    const Descriptor& grid = definition_.descriptor;
    if (grid.precision == Descriptor::floating_point)
        return;
    for (Point_2D& point : std::span(points, count)) {
        point = {snap_to_grid(point.x, grid.false_x, grid.xy_scale),
                 snap_to_grid(point.y, grid.false_y, grid.xy_scale)};
    }
}

void Spatial_reference_impl::snap_attributes(Semantics semantics, Attribute_stream_base& stream,
                                             std::int64_t count) const {
    const Descriptor& grid = definition_.descriptor;
    // Relies on the order of the enumeration: what comes after M has no grid and is left alone.
    if (grid.precision == Descriptor::floating_point || semantics > Semantics::M)
        return;
    // The cast below needs a stream of doubles. Dividing the size, rather than multiplying
    // `count`, cannot overflow: ten doubles hold five positions of two components.
    if (stream.get_persistence() != Persistence::DOUBLE || count < 0 ||
        count > stream.get_size() / Vertex_description::get_component_count(semantics))
        throw_invalid_argument_exception();

    auto& doubles = static_cast<Attribute_stream_of_dbl&>(stream);
    if (semantics == Semantics::POSITION)
        return snap_coordinates(doubles.points().data(), count);
    const bool is_z = semantics == Semantics::Z;
    for (double& value : doubles.values().first(count)) {
        value = is_z ? snap_to_grid(value, grid.false_z, grid.z_scale)
                     : snap_to_grid(value, grid.false_m, grid.m_scale);
    }
}

void Spatial_reference_impl::snap_geometry(Geometry& geometry) const {
    const Descriptor& grid = definition_.descriptor;
    if (geometry.is_empty() || grid.precision == Descriptor::floating_point)
        return;
    if (Geometry::is_multi_vertex(geometry.get_geometry_type())) {
        auto& vertices = static_cast<Multi_vertex_geometry&>(geometry);
        for (const Semantics semantics : vertices.get_description()->get_attributes()) {
            snap_attributes(semantics, *vertices.get_attribute_stream_ref(semantics),
                            vertices.get_point_count());
        }
        // The loop wrote straight into the streams, so the geometry must be told, or what it
        // derived from the old coordinates, such as its envelope, would stay.
        vertices.notify_modified();
    } else if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
        auto& point = static_cast<Point&>(geometry);
        Point_2D xy = point.get_xy();
        snap_coordinates(&xy, 1);
        point.set_xy(xy);
        if (point.has_attribute(Semantics::Z))
            point.set_z(snap_to_grid(point.get_z(), grid.false_z, grid.z_scale));
        if (point.has_attribute(Semantics::M))
            point.set_m(snap_to_grid(point.get_m(), grid.false_m, grid.m_scale));
    }
}

} // namespace Vorl_runtimecore::Geometry

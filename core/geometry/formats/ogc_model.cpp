/*
 * Translates between geometries and the OGC model in both directions. For import it picks the
 * target type, ends paths without their closing vertex and finally turns the polygon's rings. For
 * export OGC_view settles form and attributes from the flags, points its vertices at the geometry
 * or at a converted copy it owns, and groups polygon rings for write().
 */
#include "core/geometry/formats/ogc_model.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace {

OGC_type choose_OGC_type(int flags, Geometry_type type) {
    if (Geometry::is_segment(type))
        throw_internal_error_exception();
    const int dimension = Geometry::get_dimension_from_type(type);
    const int as_single = write_as_point << 2 * dimension;
    const int as_multi = write_as_multi_point << 2 * dimension;
    constexpr int all_forms = 2 * write_as_multi_polygon - 1;
    if (flags & all_forms & ~(as_single | as_multi))
        throw_invalid_argument_exception();
    // With both bits set, a multi-vertex geometry gets the single form, a point or envelope the
    // multi one. The enum follows the dimension: a multi polygon is 4 + 2 = 6.
    const bool multi = Geometry::is_multi_vertex(type) ? !(flags & as_single) : flags & as_multi;
    return OGC_type(int(multi ? OGC_type::multi_point : OGC_type::point) + dimension);
}

} // namespace

Geometry_type geometry_type_for(OGC_type type, Geometry_type wanted) {
    // Stays for a polygon, a multi polygon and a ring.
    Geometry_type result = Geometry::GEOMETRY_POLYGON;
    if (element_of(type) == OGC_type::point)
        result = is_multi(type) ? Geometry::GEOMETRY_MULTI_POINT : Geometry::GEOMETRY_POINT;
    else if (element_of(type) == OGC_type::line_string)
        result = Geometry::GEOMETRY_POLYLINE;
    if (wanted != Geometry::GEOMETRY_UNKNOWN && wanted != result)
        throw_Invalid_shapetype_exception();
    return result;
}

bool end_OGC_path(Vertex_collector& vertices, int flags) {
    const std::int64_t size = vertices.open_path_size();
    if (size == 0)
        return false;
    // `size` remains 1 after the doubling, so the copy is not dropped below. A closed A, B, C, A
    // ends with three vertices.
    if (size == 1)
        vertices.repeat_last();
    if (flags & Multi_path_impl::path_closed && size >= 3 &&
        vertices.ends_where_it_starts([](double a, double b) { return equal_values(a, b); }))
        vertices.drop_last();
    vertices.end_path(flags);
    return true;
}

void orient_OGC_rings(Geometry& geometry, int import_flags) {
    if (geometry.get_geometry_type() != Geometry::GEOMETRY_POLYGON || geometry.is_empty())
        return;
    auto& polygon = static_cast<Multi_path_impl&>(*geometry.get_impl_());
    const std::int8_t* flags = polygon.get_path_flags_stream_ref()->data();

    // All are judged before the first is turned, which discards the areas that judging may need.
    Dynamic_array<std::int64_t, 16> misoriented;
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        // An exterior ring has to run clockwise and a hole the other way; one that doesn't is
        // noted for turning.
        const bool is_exterior = flags[ring] & Multi_path_impl::path_exterior;
        if (is_exterior != Internal_utils::is_clockwise_ring(polygon, ring))
            misoriented.add(ring);
    }
    for (const std::int64_t ring : misoriented)
        polygon.reverse_path(ring);

    if (!(import_flags & input_not_trusted))
        polygon.set_is_simple(1, 0, false);
    polygon.set_dirty_flag_protected_(Multi_path_impl::ogc_flags_stale, false);
}

bool lacks_required_simplicity(int export_flags, const Geometry& geometry, Geometry_type type,
                               int level) {
    return export_flags & require_simple && geometry.get_geometry_type() == type &&
           geometry.get_impl_()->get_is_simple(0) < level;
}

OGC_view::OGC_view(int flags, const Geometry& geometry, const Spatial_reference* reference)
    : type_(choose_OGC_type(flags, geometry.get_geometry_type())),
      has_z_(geometry.has_attribute(Semantics::Z) && !(flags & drop_z)),
      has_m_(geometry.has_attribute(Semantics::M) && !(flags & drop_m)) {
    // The element count stays 0, so a multi form is written as open() with 0 and close().
    if (geometry.is_empty())
        return;
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
        view_point_(static_cast<const Point&>(geometry));
    } else if (geometry.get_geometry_type() == Geometry::GEOMETRY_MULTI_POINT) {
        vertices_ = Vertex_view(*geometry.get_impl_(), !has_z_, !has_m_);
        element_count_ = std::ssize(vertices_.xy);
    } else {
        view_paths_(geometry, reference);
    }
    // Checked last, as polygons are counted by grouping their rings. Two paths with
    // write_as_line_string throw here.
    if (!is_multi(type_) && element_count_ > 1)
        throw_invalid_argument_exception();
}

void OGC_view::view_point_(const Point& point) {
    // Copied into members because vertices_ points at them.
    point_xy_ = point.get_xy();
    point_z_ = point.get_z();
    point_m_ = point.get_m();
    vertices_.xy = {&point_xy_, 1};
    vertices_.z = has_z_ ? &point_z_ : nullptr;
    vertices_.m = has_m_ ? &point_m_ : nullptr;
    element_count_ = 1;
}

void OGC_view::view_paths_(const Geometry& geometry, const Spatial_reference* reference) {
    const bool is_envelope = geometry.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE;
    // If this gives null, the geometry itself is viewed; otherwise `stand_in_` keeps alive what
    // paths_ points into.
    stand_in_ = is_envelope ? Internal_utils::convert_geometry(geometry.clone())
                            : copy_without_curves(geometry, reference);
    paths_ = static_cast<const Multi_path_impl*>((stand_in_ ? *stand_in_ : geometry).get_impl_());
    vertices_ = Vertex_view(*paths_, !has_z_, !has_m_);
    element_count_ = paths_->get_path_count();
    if (element_count_ == 0)
        throw_Corrupted_geometry_exception();
    if (paths_->is_polygon())
        group_rings_(is_envelope);
}

// Holes before the first exterior ring make a polygon of their own, so that no ring is lost.
void OGC_view::group_rings_(bool is_envelope) {
    if (!is_envelope && paths_->get_OGC_polygon_count() == 0)
        throw_Corrupted_geometry_exception();
    for (std::int64_t ring = 0; ring < paths_->get_path_count(); ++ring)
        if (ring == 0 || paths_->is_exterior_ring(ring))
            first_rings_.add(ring);
    // Taken before the end mark is added. Exterior, hole, exterior gives {0, 2} and count 2, then
    // {0, 2, 3}, so polygon 0 has rings 0 and 1.
    element_count_ = first_rings_.size();
    first_rings_.add(paths_->get_path_count());
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Gives writers raw pointers into a geometry's own attribute streams, and copies a geometry only
 * where curves must become lines.
 */
#include "core/geometry/formats/vertex_view.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"

namespace Vorl_runtimecore::Geometry {
namespace {

template <class T>
const T* stored_values(const Multi_vertex_geometry_impl& storage, Semantics semantics) {
    if (storage.is_empty() || !storage.has_attribute(semantics))
        return nullptr;
    // The cast checks nothing, so T must be the type in which the stream stores these values:
    // double for z and m, std::int32_t for the ids.
    return static_cast<const Attribute_stream<T>&>(*storage.get_attribute_stream_ref(semantics))
        .data();
}

} // namespace

Vertex_view::Vertex_view(const Multi_vertex_geometry_impl& storage, bool without_z, bool without_m)
    : xy(storage.get_points()),
      z(without_z ? nullptr : stored_values<double>(storage, Semantics::Z)),
      m(without_m ? nullptr : stored_values<double>(storage, Semantics::M)),
      ids(stored_values<std::int32_t>(storage, Semantics::ID)) {}

std::shared_ptr<Geometry> copy_without_curves(const Geometry& geometry,
                                              const Spatial_reference* reference) {
    if (!has_curves(geometry))
        return nullptr;
    const Envelope_2D box = geometry.get_envelope_2D();
    double tolerance = Internal_utils::calculate_tolerance_from_geometry(reference, box, false);
    // Without a reference the geometry's size sets a lower bound: a box of 1000 by 200 gives at
    // least 1000 * 1e-7 = 0.0001.
    if (!reference)
        tolerance = std::max(tolerance, std::max(box.get_width(), box.get_height()) * 1e-7);
    return straighten_curves(geometry.clone(), tolerance);
}

} // namespace Vorl_runtimecore::Geometry

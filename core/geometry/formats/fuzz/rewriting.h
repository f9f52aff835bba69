#pragma once

#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/model/multi_vertex_geometry_impl.h"

#include <cstdlib>

namespace Vorl_runtimecore::Geometry {

// A reader may refuse its input. What it does return can be measured, written, and read again with
// no fewer vertices.
template <class Reader>
void check_reader(Reader read) {
    std::shared_ptr<Geometry> geometry;
    try {
        geometry = read();
    } catch (const Common::Internal_error_exception&) {
        throw;
    } catch (const Common::Exception&) {
        return;
    }
    if (!geometry)
        return;
    geometry->calculate_area_2D();
    const auto record = Operator_export_to_vorl_shape::local()->execute(0, geometry.get(), nullptr);
    const auto copy = Operator_import_from_vorl_shape::local()->execute(
        0, geometry->get_geometry_type(), *record, nullptr);
    if (geometry->get_impl_() &&
        copy->get_impl_()->get_point_count() < geometry->get_impl_()->get_point_count())
        std::abort();
}

} // namespace Vorl_runtimecore::Geometry

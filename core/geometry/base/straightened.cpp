#include "core/geometry/base/straightened.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/operators/operator_densify.h"

namespace Vorl_runtimecore::Geometry {

bool has_curves(const Geometry& geometry) {
    const Geometry_type type = geometry.get_geometry_type();
    if (Geometry::is_multi_path(type))
        return static_cast<const Multi_path_impl*>(geometry.get_impl_())->has_non_linear_segments();
    return Geometry::is_segment(type) && type != Geometry::GEOMETRY_LINE;
}

Straightened::Straightened(const Geometry& geometry, double deviation) : geometry_(&geometry) {
    const Geometry_type type = geometry.get_geometry_type();
    if (has_curves(geometry)) {
        // Through a copy, because `geometry` may be bare storage.
        if (Geometry::is_multi_path(type)) {
            copy_ = Geometry::create(type);
            geometry.get_impl_()->copy_to(*copy_->get_impl_());
        } else {
            copy_ = geometry.clone();
        }
        copy_ = Operator_densify::local()->execute(copy_, 0, deviation, 0, nullptr);
    } else if (type == Geometry::GEOMETRY_ENVELOPE || type == Geometry::GEOMETRY_LINE) {
        copy_ = Internal_utils::convert_geometry(geometry.clone());
    }
    if (copy_)
        geometry_ = copy_.get();
}

const Multi_path_impl& Straightened::get_paths() const {
    geometry_release_assert(Geometry::is_multi_path(geometry_->get_geometry_type()));
    return static_cast<const Multi_path_impl&>(*geometry_->get_impl_());
}

double Straightened::practical_deviation(const Geometry& geometry, double tolerance) {
    if (!has_curves(geometry))
        return tolerance;
    const Envelope_2D box = geometry.get_envelope_2D();
    return std::max(tolerance, std::max(box.get_width(), box.get_height()) * 1e-9);
}

std::shared_ptr<Geometry> straighten_curves(const std::shared_ptr<Geometry>& geometry,
                                            double tolerance) {
    if (!has_curves(*geometry))
        return geometry;
    const double deviation = Straightened::practical_deviation(*geometry, tolerance / 4);
    return Operator_densify::local()->execute(geometry, 0, deviation, 0, nullptr);
}

} // namespace Vorl_runtimecore::Geometry

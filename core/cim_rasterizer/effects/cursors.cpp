#include "core/cim_rasterizer/effects/cursors.h"

#include "core/cim_rasterizer/effects/work_limit.h"
#include "core/geometry/base/straightened.h"

namespace Vorl_runtimecore::Cim_rasterizer {

bool Path_source::accepts_(const Geometry::Geometry& geometry) const {
    const Geometry_type type = geometry.get_geometry_type();
    const unsigned kind = type == Geometry_type::GEOMETRY_POLYLINE   ? polylines
                          : type == Geometry_type::GEOMETRY_POLYGON  ? polygons
                          : type == Geometry_type::GEOMETRY_ENVELOPE ? envelopes
                                                                     : 0u;
    return (options_ & kind) && !geometry.is_empty() &&
           std::isfinite(geometry.calculate_length_2D());
}

bool Path_source::advance() {
    constexpr double curve_deviation = 0.05; // points

    while (!current_ || ++index_ >= current_->get_path_count()) {
        current_.reset();
        const Geometry_ptr geometry = input_ ? input_->next() : nullptr;
        if (!geometry)
            return false;
        if (!accepts_(*geometry))
            continue;
        current_ =
            to_multi_path(options_ & keep_curves
                              ? geometry
                              : Geometry::straighten_curves(geometry, curve_deviation * scale_));
        index_ = -1;
    }
    return Work_limit::spend(current_->get_path_size(index_) / 8);
}

Geometry_ptr Path_geometry_cursor::next() {
    while (Work_limit::spend() && (repeat_path_ || source_.advance()))
        if (Geometry_ptr result = process_path(source_.get_paths(), source_.get_index()))
            return result;
    return nullptr;
}

std::optional<Transformation_2D> Path_transformation_cursor::next() {
    while (Work_limit::spend() && (repeat_path_ || source_.advance()))
        if (const auto result = process_path(source_.get_paths(), source_.get_index()))
            return result;
    return {};
}

} // namespace Vorl_runtimecore::Cim_rasterizer

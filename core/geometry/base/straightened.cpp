#include "core/geometry/base/straightened.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/segment_iterator.h"
#include "core/geometry/operators/operator_densify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// More would take seconds to write, buffer or compare.
constexpr double most_vertices = 200'000;

// The number of lines within a deviation of a curve falls with the deviation's root. This is that
// number for a deviation of 1, if it went on below 1 line.
double lines_at_unit_deviation(const Segment& segment) {
    if (segment.get_geometry_type() == Geometry::GEOMETRY_ELLIPTIC_ARC) {
        const auto& arc = static_cast<const Elliptic_arc&>(segment);
        return arc.is_degenerate_to_line()
                   ? 0
                   : std::abs(arc.get_sweep_angle()) * std::sqrt(arc.get_semi_major_axis() / 8);
    }
    if (segment.get_geometry_type() != Geometry::GEOMETRY_CUBIC_BEZIER)
        return 0;
    // A piece of the curve strays from its chord by no more than its control points do, and these
    // by no more than the larger of their second differences. Pieces are halved, hence the 2.
    const std::array p = static_cast<const Cubic_bezier&>(segment).get_points();
    return 2 * std::sqrt(
                   std::max((p[0] - p[1] * 2 + p[2]).length(), (p[1] - p[2] * 2 + p[3]).length()));
}

} // namespace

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
    double lines = 0;
    if (Geometry::is_multi_path(geometry.get_geometry_type())) {
        const auto& paths = static_cast<const Multi_path_impl&>(*geometry.get_impl_());
        for (auto it = paths.query_segment_iterator(); it.next_path();)
            while (const Segment* curve = it.next_curve())
                lines += lines_at_unit_deviation(*curve);
    } else {
        lines = lines_at_unit_deviation(static_cast<const Segment&>(geometry));
    }
    const Envelope_2D box = geometry.get_envelope_2D();
    return std::max({tolerance, std::max(box.get_width(), box.get_height()) * 1e-9,
                     std::pow(lines / most_vertices, 2)});
}

std::shared_ptr<Geometry> straighten_curves(const std::shared_ptr<Geometry>& geometry,
                                            double tolerance) {
    if (!has_curves(*geometry))
        return geometry;
    const double deviation = Straightened::practical_deviation(*geometry, tolerance / 4);
    return Operator_densify::local()->execute(geometry, 0, deviation, 0, nullptr);
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Provides helpers that the operators share: tolerances derived from a spatial reference and the
 * size of the coordinates, merged extents, conversion and joining of geometries, and ring
 * orientation. The tolerance functions for xy and z each compute an extent's own tolerance and
 * leave the choice to one common function. The functions keep no state, and those that build a
 * geometry leave their inputs unchanged.
 */
#include "core/geometry/model/internal_utils.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {
namespace {

double combined_tolerance(const Spatial_reference* reference, Semantics semantics, double of_extent,
                          bool conservative) {
    // A null reference contributes zero, so the extent alone decides.
    const double of_reference = reference ? reference->get_tolerance(semantics) : 0.0;
    // With 0.001 from the reference and 0.0001 from the extent, the plain result is 0.001 and the
    // conservative one max(0.0011, 0.0004) = 0.0011.
    return conservative ? std::max(of_reference * 1.1, of_extent * 4)
                        : std::max(of_reference, of_extent);
}

} // namespace

double Internal_utils::calculate_tolerance_from_geometry(const Spatial_reference* reference,
                                                         const Envelope_2D& extent,
                                                         bool conservative) {
    return combined_tolerance(reference, Semantics::POSITION,
                              extent.calculate_tolerance_from_envelope(), conservative);
}

double Internal_utils::calculate_z_tolerance_from_geometry(const Spatial_reference* reference,
                                                           const Geometry& geometry,
                                                           bool conservative) {
    // An empty geometry has no z values to query, so a default interval stands in for them.
    const Envelope_1D extent =
        geometry.is_empty() ? Envelope_1D{} : geometry.query_interval(Semantics::Z, 0);
    return combined_tolerance(reference, Semantics::Z, extent.calculate_tolerance_from_envelope(),
                              conservative);
}

Envelope_2D Internal_utils::get_merged_extent(const Geometry& a, const Geometry& b) {
    return get_merged_extent(a, get_merged_extent(b, Envelope_2D{}));
}

Envelope_2D Internal_utils::get_merged_extent(const Geometry& geometry, const Envelope_2D& box) {
    Envelope_2D extent;
    geometry.query_loose_envelope(extent);
    extent.merge(box);
    return extent;
}

std::shared_ptr<Multi_path> Internal_utils::combine_all_multi_paths_into_single_geometry(
    const std::vector<std::shared_ptr<Multi_path>>& geometries) {
    if (geometries.empty())
        throw_invalid_argument_exception();
    // The first geometry is cloned because the loop appends to the result; the caller's object
    // must not grow. The others follow in list order.
    auto result = std::static_pointer_cast<Multi_path>(std::shared_ptr(geometries[0]->clone()));
    for (const auto& geometry : std::span(geometries).subspan(1))
        result->add(*geometry, false);
    return result;
}

std::shared_ptr<Geometry>
Internal_utils::convert_geometry(const std::shared_ptr<Geometry>& geometry) {
    if (geometry->get_geometry_type() == Geometry::GEOMETRY_ENVELOPE) {
        auto polygon = std::make_shared<Polygon>(geometry->get_description());
        polygon->add_envelope(static_cast<const Envelope&>(*geometry), false);
        return polygon;
    }
    if (Geometry::is_segment(geometry->get_geometry_type())) {
        auto polyline = std::make_shared<Polyline>(geometry->get_description());
        polyline->add_segment(static_cast<const Segment&>(*geometry), true);
        return polyline;
    }
    // Here the caller gets the same object back, not a copy, so changing the result changes the
    // input. The two branches above return new objects.
    return geometry;
}

bool Internal_utils::is_clockwise_ring(const Multi_path_impl& geometry, std::int64_t ring) {
    // Curves can bulge beyond the highest vertex, so its turn says nothing there.
    const std::span<const Point_2D> points = geometry.get_path_points(ring);
    if (!points.empty() && !geometry.has_non_linear_segments(ring)) {
        const std::size_t size = points.size();
        // The index of the highest point counts from the start of the whole geometry, while the
        // span starts at the ring, hence the subtraction. The modulo closes the ring: with 4
        // points and top 0, the previous point is (0 + 3) % 4 = 3.
        const std::size_t top =
            geometry.get_highest_point_index(ring) - geometry.get_path_start(ring);
        const int turn = Point_2D::orientation_robust(points[(top + size - 1) % size], points[top],
                                                      points[(top + 1) % size]);
        // A zero turn, as with collinear or repeated neighbours, decides nothing and falls through
        // to the sign of the area, where positive means clockwise.
        if (turn != 0)
            return turn < 0;
    }
    return geometry.calculate_ring_area_2D(ring) > 0;
}

bool Internal_utils::is_weak_simple(const Multi_vertex_geometry& geometry, double tolerance) {
    return geometry.get_impl_()->get_is_simple(tolerance) > 0;
}

} // namespace Vorl_runtimecore::Geometry

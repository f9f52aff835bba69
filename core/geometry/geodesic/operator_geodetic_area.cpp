/*
 * Measures areas on the spheroid by two routes, both on a bare, simplified copy of the input. For
 * edges that are geodetic curves, the calculator settles how the rings run around the world, takes
 * them to longitudes and latitudes and sums over the curves. For edges as the map shows them, the
 * rings are clipped to the world; then a pannable system is integrated along y, and any other is
 * projected again and again with ever shorter edges. The first operator passes the
 * shape-preserving curve on to the second.
 */
#include "core/geometry/geodesic/operator_geodetic_area.h"

#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/geodesic/geodetic_densify.h"
#include "core/geometry/geodesic/ring_areas.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/projecting/vertex_editing.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// A copy of an envelope or polygon, with straight edges and without attributes.
std::shared_ptr<Multi_path> bare_rings(const Geodetic_context& context, const Geometry& geometry) {
    // The clone protects the caller's geometry: the attributes are dropped in place, and
    // `into_one_world_` may later move the vertices in place too.
    const std::shared_ptr<Geometry> copy = geometry.clone();
    copy->drop_all_attributes();
    const std::shared_ptr<Multi_path> rings = context.straight_paths(*copy);
    return rings == copy ? as_paths(copy) : rings;
}

std::shared_ptr<Multi_path> simple_rings(const Geodetic_context& context,
                                         const std::shared_ptr<Multi_path>& rings,
                                         Progress_tracker* tracker) {
    return as_paths(Operator_simplify::local()->execute(rings, context.input_sr, false, tracker));
}

class Geodetic_area_calculator {
public:
    Geodetic_area_calculator(const Geodetic_context& context, Geodetic_curve::Type curve,
                             Progress_tracker* tracker)
        : context_(context), curve_(curve), tracker_(tracker) {}

    // The order matters. The way around the world is settled on the rings as given, before folding
    // or clipping adds vertices at the world's edge, and simplifying comes last in the map's own
    // coordinates, before `to_gcs_` leaves them. Envelopes skip the first two steps and so keep
    // their full width.
    double calculate(const Geometry& geometry) const {
        std::shared_ptr<Multi_path> rings = bare_rings(context_, geometry);
        const bool is_polygon = geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON;
        if (is_polygon)
            rings = as_paths(Projection_utils::by_short_way(rings, *context_.input_sr));
        if (is_polygon && goes_round_pole_(*rings))
            rings = Geodetic_densify::normalize_multi_path_gcs(context_, curve_, rings);
        if (context_.input_sr->is_pannable())
            rings = into_one_world_(rings);
        rings = to_gcs_(simple_rings(context_, rings, tracker_));

        if (curve_ == Geodetic_curve::loxodrome)
            return loxodrome_area_(context_, *rings);
        // The sign is dropped from the total, not ring by ring.
        return std::abs(curved_edges_area(context_, *rings, curve_, tracker_));
    }

private:
    // A ring in longitudes that does not close by the short way. One with an edge all around the
    // world is meant as the map shows it.
    bool goes_round_pole_(const Multi_path& rings) const {
        if (context_.is_projected() || curve_ == Geodetic_curve::loxodrome)
            return false;
        bool found = false;
        for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring) {
            const std::span<const Point_2D> points = rings.get_path_points(ring);
            // Counts jumps of more than half a turn, with their direction. Longitudes 0, 120, -120
            // jump once, from 120 to -120, which leaves -1: the ring goes round a pole. A ring
            // that merely straddles 180 jumps there and back, 170 to -170 and -170 to 170, which
            // leaves 0.
            int turns = 0;
            for (std::size_t i = 0; i < points.size(); ++i) {
                const Point_2D from = points[i] * context_.unit_factor;
                const Point_2D to = points[(i + 1) % points.size()] * context_.unit_factor;
                const double span = std::abs(to.x - from.x);
                // Written as a negation so that a NaN span is skipped as well.
                if (!(span > PE_PI) || Geodetic_densify::check_for_within_pole(from, to))
                    continue;
                // Decides for the whole geometry, whatever the other rings do. That is why the
                // outer loop does not stop at the first ring found.
                if (pe_eq_eps(span, PE_TWO_PI, 1e-12))
                    return false;
                turns += to.x > from.x ? 1 : -1;
            }
            found = found || turns != 0;
        }
        return found;
    }

    // Moving spares the cut at the edge of the world. Changes `rings`.
    std::shared_ptr<Multi_path> into_one_world_(const std::shared_ptr<Multi_path>& rings) const {
        const Envelope_2D world = context_.input_sr->get_pannable_extent();
        const Envelope_2D box = rings->get_envelope_2D();
        if (world.contains(box))
            return rings;
        // Puts the middle of the box on the middle of the world; a shift in longitude leaves the
        // area as it is. In a world from -180 to 180, a box from 170 to 200 moves by -185 to -15
        // to 15.
        move_in_x(*rings, (world.xmin + world.xmax - box.xmin - box.xmax) / 2);
        // `box` dates from before the move, but its width still holds. Rings no wider than the
        // world now fit in x, so the clip has only rounding and any excess in y to remove. Wider
        // ones have to be folded.
        if (box.get_width() <= world.get_width() * (1 + 1e-12))
            return context_.clip_to_world(rings, tracker_);
        return as_paths(Operator_project::local()->fold_into_360_range_geodetic(
            rings, context_.input_sr, curve_));
    }

    std::shared_ptr<Multi_path> to_gcs_(const std::shared_ptr<Multi_path>& rings) const {
        if (!context_.is_projected() || rings->is_empty())
            return rings;
        // From the cheapest way to the most general. Projecting the vertices is enough where it
        // works, since `curve_` and not the map defines the edges. After a failure `vertices` is
        // dropped, and the next attempt starts again from `rings`.
        const auto vertices = std::make_shared<Polygon>();
        if (Projection_utils::project_multi_path_vertices_PCS_to_GCS(
                context_.input_sr->get_SR_to_GCS_transform(), *rings, *vertices, tracker_))
            return vertices;
        if (const auto bare = context_.bare_rings_to_gcs(*rings))
            return Geodetic_densify::normalize_multi_path_gcs(context_, curve_, bare);
        return as_paths(context_.to_gcs(rings, tracker_));
    }

    // Held by reference: the context must outlive the calculator.
    const Geodetic_context& context_;
    Geodetic_curve::Type curve_;
    Progress_tracker* tracker_;
};

// In a pannable system x is a longitude to scale, and the latitude depends on y alone.
double pannable_shape_area(const Geodetic_context& context, const Multi_path& rings,
                           Progress_tracker* tracker) {
    struct Stop {
        Point_2D xy;
        double height; // the sine of the authalic latitude
    };
    const Authalic_sphere sphere(context);
    const Envelope_2D world = context.input_sr->get_pannable_extent();
    Progress_counter progress(tracker, progress_interval);
    const auto stop_at = [&](Point_2D xy) {
        progress.step();
        // Takes the middle of the world for x, because the x passed in may be a parameter from 0
        // to 1 instead of a place on the map.
        const double latitude = context.to_radians({(world.xmin + world.xmax) / 2, xy.y}).y;
        return Stop{xy, std::sin(sphere.latitude(latitude))};
    };

    // Edges running east and west largely cancel, so the sum is compensated to keep the small
    // remainder exact.
    Kahan_summator area;
    for_each_edge(rings, stop_at, [&](const Stop& from, const Stop& to) {
        const double width = to.xy.x - from.xy.x;
        if (width == 0)
            return;
        // The mean height, with the parameter for x.
        area.add(width * sum_over_pieces(
                             Stop{{0, from.xy.y}, from.height}, Stop{{1, to.xy.y}, to.height},
                             1e-13,
                             [&](double t) {
                                 return stop_at({t, std::lerp(from.xy.y, to.xy.y, t)});
                             },
                             [](const Stop& a, const Stop& b) {
                                 return (b.xy.x - a.xy.x) * (a.height + b.height) / 2;
                             }));
    });
    // Scales x to radians and the unit sphere to the authalic one. A world 360 wide, filled from
    // height 0 to 1, gives 360 * 2 pi / 360 = 2 pi squared radii, a hemisphere.
    return area.sum * PE_TWO_PI / world.get_width() * sphere.sqr_radius();
}

std::shared_ptr<Multi_path> with_halved_edges(const Multi_path& rings) {
    const auto result = std::make_shared<Polygon>();
    std::vector<Point_2D> points;
    for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring) {
        const std::span<const Point_2D> source = rings.get_path_points(ring);
        points.clear();
        for (std::size_t i = 0; i < source.size(); ++i) {
            points.push_back(source[i]);
            // The remainder also halves the closing edge, from the last point to the first. Four
            // points become eight, on the same outline.
            points.push_back((source[i] + source[(i + 1) % source.size()]) / 2);
        }
        result->add_path(points);
    }
    return result;
}

// Leaves poles and the edges of the world to the project operator, and halves all edges until the
// area, extrapolated to edges of no length, has settled.
double projected_shape_area(const Geodetic_context& context, std::shared_ptr<Multi_path> rings,
                            Progress_tracker* tracker) {
    // From base units to those of the reference: with a factor of 0.3048 the step is about 82,021.
    const double first_step = 25'000 / context.input_sr->get_unit()->get_unit_to_base_factor();
    rings = as_paths(Operator_densify_by_length::local()->execute(rings, first_step, tracker));
    // Captures `rings` by reference, so a call measures the edges as they are halved at that
    // moment.
    const auto measure = [&] {
        return std::abs(chord_edges_area(context, *as_paths(context.to_gcs(rings, tracker))));
    };

    double coarse = measure(), area = coarse;
    // The limit is checked anew as the points double. From 40,000 points, round 1 makes 80,000 and
    // round 2 makes 160,000; then the limit of 3 ends the loop.
    for (int round = 1; round < (rings->get_point_count() < 65'000 ? 8 : 3); ++round) {
        rings = with_halved_edges(*rings);
        const double fine = measure(), previous = area;
        // Halving the edges cuts the error of chords to about a quarter, so a third of the gain is
        // still to come: 96 and then 99 give 100. `coarse` keeps the measured value, not this one.
        area = fine + (fine - coarse) / 3;
        coarse = fine;
        if (area <= 1 || std::abs(area - previous) <= area * 1e-8)
            break;
    }
    return area;
}

} // namespace

double Operator_geodetic_area_local::execute(const Geometry& geometry,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Geodetic_curve::Type curve,
                                             Progress_tracker* tracker) const {
    if (curve == Geodetic_curve::shape_preserving)
        return Operator_shape_preserving_area::local()->execute(geometry, reference, tracker);
    // Comes before the test for empty input, so a reference it refuses throws even then.
    const Geodetic_context context(reference);
    if (geometry.is_empty() || geometry.get_dimension() < 2)
        return 0;
    return Geodetic_area_calculator(context, curve, tracker).calculate(geometry);
}

double
Operator_shape_preserving_area_local::execute(const Geometry& geometry,
                                              const std::shared_ptr<Spatial_reference>& reference,
                                              Progress_tracker* tracker) const {
    const Geodetic_context context(reference);
    if (geometry.is_empty() || geometry.get_dimension() < 2)
        return 0;
    const std::shared_ptr<Multi_path> rings = context.clip_to_world(
        simple_rings(context, bare_rings(context, geometry), tracker), tracker);
    // Clipping can leave nothing of rings that lie outside the world.
    if (rings->is_empty())
        return 0;
    return reference->is_pannable() ? pannable_shape_area(context, *rings, tracker)
                                    : projected_shape_area(context, rings, tracker);
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Decides whether geometries are simple and mends those that are not. Verdicts are levels: -1 is
 * not known, 0 not simple, 1 simple but still to be processed when simplifying, 2 nothing left to
 * mend. The tests share `simplicity_level` and the two ways to simplify share `simplified_by`;
 * these settle empty geometries, points and envelopes and convert segments, so the lambdas see
 * multipoints, polylines and polygons. The feature path stores its level in the geometry together
 * with the tolerance, which lets later calls skip work unless forced; the OGC functions here do
 * not consult it.
 */
#include "core/geometry/topology/operator_simplify_local_helper.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/planar_simplicity.h"
#include "core/geometry/topology/simplificator.h"

#include <numeric>

namespace Vorl_runtimecore::Geometry {
namespace {

using Simplify_reference = OperatorSimplifyLocalHelper::Reference_ptr;

bool is_flat_envelope(const Geometry& geometry, double tolerance) {
    if (geometry.get_geometry_type() != Geometry::GEOMETRY_ENVELOPE)
        return false;
    const Envelope_2D box = geometry.get_envelope_2D();
    // One thin side is enough: with a tolerance of 0.001 a box of 5 by 0.001 is flat.
    return box.get_width() <= tolerance || box.get_height() <= tolerance;
}

// By x, y and then the other attributes; NaN equals NaN and comes last.
int compare_whole_vertices(const Multi_vertex_geometry_impl& points, std::int64_t a,
                           std::int64_t b) {
    const auto compare = [](double u, double v) {
        // A plain `<` is false both ways for NaN and would not give the sort a consistent order.
        // Here 3 against NaN gives -1 and NaN against 3 gives 1.
        return equal_values(u, v) ? 0 : u < v || std::isnan(v) ? -1 : 1;
    };
    if (const int order = compare(points.get_xy(a).x, points.get_xy(b).x))
        return order;
    if (const int order = compare(points.get_xy(a).y, points.get_xy(b).y))
        return order;
    const Vertex_description& description = *points.get_description();
    for (int attribute = 1; attribute < description.get_attribute_count(); ++attribute) {
        const Semantics semantics = description.get_semantics(attribute);
        for (int i = 0; i < Vertex_description::get_component_count(semantics); ++i) {
            if (const int order = compare(points.get_attribute_as_dbl(semantics, a, i),
                                          points.get_attribute_as_dbl(semantics, b, i)))
                return order;
        }
    }
    return 0;
}

// The points that repeat an earlier one, each behind the index of its latest twin.
std::vector<std::pair<std::int64_t, std::int64_t>>
repeated_points(const Multi_vertex_geometry_impl& points) {
    std::vector<std::int64_t> order(points.get_point_count());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [&](std::int64_t a, std::int64_t b) {
        const int by_value = compare_whole_vertices(points, a, b);
        // Ties go by index, so twins stand together with the earliest first, and comparing
        // neighbours finds them all. Points A, B, A, A sort to 0, 2, 3, 1 and yield the pairs (0,
        // 2) and (2, 3).
        return by_value != 0 ? by_value < 0 : a < b;
    });
    std::vector<std::pair<std::int64_t, std::int64_t>> repeats;
    for (std::size_t i = 1; i < order.size(); ++i) {
        if (compare_whole_vertices(points, order[i - 1], order[i]) == 0)
            repeats.emplace_back(order[i - 1], order[i]);
    }
    return repeats;
}

// The rules depend on the type: a polygon takes the full planar test, a polyline is searched for
// degenerate parts only and may cross itself, and a multipoint must not repeat a point with all
// its attributes.
Simplicity simplicity_as_feature(const Geometry& geometry, const Simplify_reference& reference,
                                 double tolerance, Progress_tracker* tracker) {
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON)
        return test_planar_simplicity(geometry, tolerance, Planar_rules::plain, tracker);
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POLYLINE) {
        // Without Z the tolerance is infinite, so that no difference in height can count.
        const double z_tolerance = geometry.has_attribute(Semantics::Z)
                                       ? Internal_utils::calculate_z_tolerance_from_geometry(
                                             reference.get(), geometry, false)
                                       : positive_infinity;
        return find_degenerate_part(*static_cast<const Polyline&>(geometry).get_impl_(), tolerance,
                                    z_tolerance);
    }
    const auto repeats = repeated_points(*geometry.get_impl_());
    if (repeats.empty())
        return {};
    // The pairs are in order of value, not of index. With x values 5, 1, 5, 1 the pairs are (1, 3)
    // and (0, 2), and vertices 1 and 3 are reported.
    return Non_simple_result{Non_simple_result::reason_close_vertices, repeats[0].first,
                             repeats[0].second};
}

// What the three tests share: `test` decides on multipoints, polylines and polygons, and `level` is
// that of the other geometries when they are simple.
template <class Test>
int simplicity_level(const Geometry& geometry, const Simplify_reference& reference,
                     Non_simple_result* result, int level, Test test) {
    // Reset before the early return, so that an old violation of the caller's does not survive.
    if (result)
        *result = {};
    if (geometry.is_empty())
        return level;
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, geometry, false);
    Simplicity found;
    // `test` reads multi-vertex geometries, so a segment is converted first. The conversion gets a
    // clone, and a level that `test` stores therefore does not land in the caller's segment.
    if (Geometry::is_segment(geometry.get_geometry_type()))
        found = test(*Internal_utils::convert_geometry(geometry.clone()), tolerance);
    else if (Geometry::is_multi_vertex(geometry.get_geometry_type()))
        found = test(geometry, tolerance);
    else if (is_flat_envelope(geometry, tolerance))
        found = Non_simple_result{Non_simple_result::reason_degenerate_segment};
    else
        found.level = level;
    if (result)
        *result = found.violation;
    return found.level;
}

// The same for the two ways to simplify.
template <class Simplify>
std::shared_ptr<Geometry> simplified_by(const std::shared_ptr<Geometry>& geometry,
                                        const Simplify_reference& reference, Simplify simplify) {
    if (!geometry)
        throw_invalid_argument_exception();
    // The same object goes back, not a copy.
    if (geometry->is_empty() || geometry->get_geometry_type() == Geometry::GEOMETRY_POINT)
        return geometry;
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, *geometry, false);
    // A flat envelope is replaced by a new instance of its type; a good one is returned as it is.
    if (geometry->get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        return is_flat_envelope(*geometry, tolerance) ? geometry->create_instance() : geometry;
    return simplify(Internal_utils::convert_geometry(geometry), tolerance);
}

// Copies the runs between dropped points. The first of several twins stays, since a pair drops its
// second index.
std::shared_ptr<Geometry> without_repeated_points(const Multi_point& points) {
    std::vector<std::int64_t> dropped;
    for (const auto& [twin, repeat] : repeated_points(*points.get_impl_()))
        dropped.push_back(repeat);
    // The pairs came in order of value, while the runs below need rising indices.
    std::ranges::sort(dropped);
    // The count serves as a last dropped index, which closes the final run. With 5 points and 1
    // and 3 dropped, the ends are 1, 3, 5 and the runs are 0, 2 and 4.
    dropped.push_back(points.get_point_count());

    auto result = std::make_shared<Multi_point>(points.get_description());
    std::int64_t first = 0;
    for (const std::int64_t end : dropped) {
        // Neighbouring drops leave an empty run between them: after 2 is dropped, `first` is 3,
        // and an end of 3 copies nothing.
        if (first < end)
            result->add(points, first, end);
        first = end + 1;
    }
    return result;
}

// Thins the paths of a straight polyline from both ends towards the middle, so that the ends stay.
class Polyline_thinner {
public:
    Polyline_thinner(const Polyline& source, double tolerance, double z_tolerance)
        : source_(source), tolerance_(tolerance), z_tolerance_(z_tolerance) {}

    std::shared_ptr<Geometry> execute() {
        auto result = std::make_shared<Polyline>(source_.get_description());
        for (std::int64_t path = 0; path < source_.get_path_count(); ++path) {
            // A path of one point has no segment, and a path may also collapse altogether. Both
            // are left out, so the result can have fewer paths than the source.
            if (source_.get_path_size(path) >= 2 && choose_vertices_(path))
                copy_chosen_(path, *result);
        }
        return result;
    }

private:
    // Either the distance in the plane or the difference in height has to exceed its tolerance;
    // being equal is not enough. A NaN height compares false and so does not keep two vertices
    // apart.
    bool are_apart_(std::int64_t a, std::int64_t b) const {
        if (Point_2D::distance(source_.get_xy(a), source_.get_xy(b)) > tolerance_)
            return true;
        return std::abs(source_.get_xyz(a).z - source_.get_xyz(b).z) > z_tolerance_;
    }

    // Into `front_`; false when nothing is left of the path.
    bool choose_vertices_(std::int64_t path) {
        const std::int64_t start = source_.get_path_start(path);
        // For an open path this is the last vertex. A closed path has one segment more, so it is
        // one past the last vertex and stands for the start again: with 5 vertices from 0, `end`
        // is 4 when open and 5 when closed.
        const std::int64_t end = start + source_.get_segment_count(path);
        const std::int64_t middle = (start + end) / 2;
        const bool closed = source_.is_closed_path(path);
        front_.assign(1, start);
        back_.assign(1, closed ? start : end);
        for (std::int64_t vertex = start + 1; vertex <= middle; ++vertex) {
            // Measured from the last vertex kept, not from the direct neighbour, so small steps
            // add up. With tolerance 1 and x values 0, 0.6, 1.2 the second is dropped and the
            // third is kept.
            if (are_apart_(front_.back(), vertex))
                front_.push_back(vertex);
        }
        for (std::int64_t vertex = end - 1; vertex > middle; --vertex) {
            if (are_apart_(back_.back(), vertex))
                back_.push_back(vertex);
        }
        // Both halves are thinned by now, but the vertices where they meet may still be too close.
        // Taking from the longer half never removes an end: when more than two are left, the list
        // that is cut holds at least two.
        while (!are_apart_(front_.back(), back_.back())) {
            // Just the two ends are left and they coincide within the tolerances, so the path has
            // collapsed.
            if (front_.size() + back_.size() == 2)
                return false;
            (front_.size() > back_.size() ? front_ : back_).pop_back();
        }
        // The back half was gathered from the end, hence the reversal. In a closed path its first
        // entry is the start, which `front_` has already, so `closed` counts as 1 and leaves it
        // out: 0, 1, 2 and 0, 4, 3 become 0, 1, 2, 3, 4.
        front_.insert(front_.end(), back_.rbegin(), back_.rend() - closed);
        return true;
    }

    void copy_chosen_(std::int64_t path, Polyline& result) {
        // Nothing was dropped, so the path is copied whole rather than rebuilt point by point.
        if (std::ssize(front_) == source_.get_path_size(path))
            return result.add_path(source_, path, true);
        Point point;
        for (const std::int64_t vertex : front_) {
            source_.get_point_by_val(vertex, point);
            // Compares indices, not positions. The chosen indices differ from one another, so the
            // path is started once.
            if (vertex == front_.front())
                result.start_path(point);
            else
                result.line_to(point);
        }
        if (source_.is_closed_path(path))
            result.close_path_with_line();
    }

    // Held by reference, so the source must outlive the thinner.
    const Polyline& source_;
    const double tolerance_;
    const double z_tolerance_;
    // Working lists, refilled for each path that is thinned. After `choose_vertices_` succeeds,
    // `front_` holds the whole choice.
    std::vector<std::int64_t> front_;
    std::vector<std::int64_t> back_;
};

std::shared_ptr<Geometry> simplified_even_odd(const Geometry& polygon, double tolerance,
                                              int known_simplicity, Progress_tracker* tracker) {
    Edit_shape shape;
    const Edit_shape::Handle handle = shape.add_geometry(polygon);
    if (shape.get_total_point_count() > 0) {
        // Level 1 spares the costly step of cracking and clustering; an unknown or failed level
        // does not. `Simplificator` runs in either case.
        if (known_simplicity != 1)
            Crack_and_cluster::execute(shape, tolerance, tracker);
        Simplificator::execute(shape, handle, known_simplicity, false);
    }
    return shape.get_geometry(handle);
}

std::shared_ptr<Geometry> simplified_as_feature(const std::shared_ptr<Geometry>& geometry,
                                                const Simplify_reference& reference,
                                                int known_simplicity, Progress_tracker* tracker) {
    const Geometry_type type = geometry->get_geometry_type();
    const bool is_winding =
        type == Geometry::GEOMETRY_POLYGON &&
        static_cast<const Polygon&>(*geometry).get_fill_rule() == Fill_rule::winding;
    if (known_simplicity == 2) {
        if (!is_winding)
            return geometry;
        // The fill rule is changed on a copy, so the caller's polygon keeps its own.
        auto copy = std::make_shared<Polygon>(static_cast<const Polygon&>(*geometry));
        copy->set_fill_rule(Fill_rule::alternate);
        return copy;
    }

    // Not the tolerance that the tests use: the last argument is true here and false there.
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, *geometry, true);
    // Returns at once, so a winding polygon is neither straightened here nor marked as simple
    // below.
    if (is_winding)
        return Topological_operations::planar_simplify(geometry, tolerance, true, false, tracker);

    // Must stay alive through the branches below, which work on references to what it holds.
    const Straightened lines(*geometry, Straightened::practical_deviation(*geometry, tolerance));
    std::shared_ptr<Geometry> result;
    if (type == Geometry::GEOMETRY_POLYGON) {
        // A level known for the curves says nothing about the lines that replaced them, so it is
        // dropped to -1 and the polygon is cracked again.
        result = simplified_even_odd(lines.get(), tolerance,
                                     has_curves(*geometry) ? -1 : known_simplicity, tracker);
    } else if (type == Geometry::GEOMETRY_POLYLINE) {
        const double z_tolerance =
            Internal_utils::calculate_z_tolerance_from_geometry(reference.get(), *geometry, true);
        result = Polyline_thinner(static_cast<const Polyline&>(lines.get()), tolerance, z_tolerance)
                     .execute();
    } else {
        result = without_repeated_points(static_cast<const Multi_point&>(*geometry));
    }
    // Remembered in the result, so that simplifying it again can stop at level 2 without new work.
    result->get_impl_()->set_is_simple(2, tolerance, false);
    return result;
}

} // namespace

int OperatorSimplifyLocalHelper::is_simple_as_feature(const Geometry& geometry,
                                                      const Reference_ptr& reference, bool force,
                                                      Non_simple_result* result,
                                                      Progress_tracker* tracker) {
    return simplicity_level(
        geometry, reference, result, 1, [&](const Geometry& tested, double tolerance) {
            Simplicity found;
            // A level taken from memory leaves `found` without a violation.
            found.level = force ? -1 : tested.get_impl_()->get_is_simple(tolerance);
            if (found.level == -1) {
                found = simplicity_as_feature(tested, reference, tolerance, tracker);
                // Stored even though the geometry is const, so a test can change what later calls
                // see; a forced test also replaces the old level.
                tested.get_impl_()->set_is_simple(found.level, tolerance, false);
            }
            return found;
        });
}

int OperatorSimplifyLocalHelper::is_simple_planar(const Geometry& geometry,
                                                  const Reference_ptr& reference, bool force,
                                                  Non_simple_result* result,
                                                  Progress_tracker* tracker) {
    // Segments follow the feature rules, and `force` matters for them alone; the test below
    // neither reads nor stores a level here.
    if (Geometry::is_segment(geometry.get_geometry_type()))
        return is_simple_as_feature(geometry, reference, force, result, tracker);
    return simplicity_level(
        geometry, reference, result, 2, [&](const Geometry& tested, double tolerance) {
            return test_planar_simplicity(tested, tolerance, Planar_rules::plain, tracker);
        });
}

int OperatorSimplifyLocalHelper::is_simple_OGC(const Geometry& geometry,
                                               const Reference_ptr& reference, bool,
                                               Non_simple_result* result,
                                               Progress_tracker* tracker) {
    // `force` is unnamed because no remembered level is used: the planar test runs on each call
    // that reaches it.
    return simplicity_level(
        geometry, reference, result, 2, [&](const Geometry& tested, double tolerance) {
            return test_planar_simplicity(tested, tolerance, Planar_rules::OGC, tracker);
        });
}

std::shared_ptr<Geometry>
OperatorSimplifyLocalHelper::SimplifyAsFeature(const std::shared_ptr<Geometry>& geometry,
                                               const Reference_ptr& reference, bool force,
                                               Progress_tracker* tracker) {
    return simplified_by(
        geometry, reference, [&](const std::shared_ptr<Geometry>& input, double tolerance) {
            // `simplified_by` has converted segments by now. Curves below level 2 are tested
            // afresh, and if they pass with 2 the geometry is returned with its curves intact.
            int known = force ? -1 : input->get_impl_()->get_is_simple(tolerance);
            // Mending turns curves into lines, so they are looked at first.
            if (known != 2 && has_curves(*input))
                known = is_simple_as_feature(*input, reference, true, nullptr, tracker);
            return simplified_as_feature(input, reference, known, tracker);
        });
}

std::shared_ptr<Geometry>
OperatorSimplifyLocalHelper::simplify_OGC(const std::shared_ptr<Geometry>& geometry,
                                          const Reference_ptr& reference, bool,
                                          Progress_tracker* tracker) {
    return simplified_by(
        geometry, reference, [&](const std::shared_ptr<Geometry>& input, double tolerance) {
            // Works without asking for a known level, so even a geometry that is already simple
            // passes through the operation.
            return Topological_operations::simplify_OGC(input, tolerance, false, tracker);
        });
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Finds the least distance between two geometries and, on request, the places where it occurs.
 * `execute` turns both into multipoints or multipaths, orders them and hands them to a calculator.
 * That one first looks for parts inside an area, which gives 0, and otherwise walks two segment
 * trees together, leaving out pairs of boxes that cannot beat the best distance so far. Curves are
 * measured directly against points, but as straightened copies against other paths. Distances stay
 * squared until the end.
 */
#include "core/geometry/operators/operator_distance.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/operators/segment_tree.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/polygon_utils.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {
namespace {

// One distance between multipoints or multipaths. The first of the pair is a multipath if either
// is one; of equally near pairs of places, the one that comes first in it counts.
class DistanceCalculator {
public:
    using Output = Operator_distance::Output;

    // Starting at the squared maximum makes the limit prune like a distance already found. With a
    // maximum of 5, a pair must come below 25 to be taken.
    DistanceCalculator(double max_distance, bool wants_places)
        : least_(max_distance * max_distance), wants_places_(wants_places) {}

    // Infinity when they are not nearer than the maximum.
    double calculate(const Multi_vertex_geometry& a, const Multi_vertex_geometry& b) {
        // Relies on the order of the pair: if only one of them has points, it is `b`.
        if (b.get_dimension() == 0 && has_curves(a))
            measure_curves_(static_cast<const Multi_path&>(a), b.get_points());
        else if (has_curves(a) || has_curves(b))
            measure_straightened_(a, b);
        else
            measure_(*a.get_impl_(), *b.get_impl_());
        return found_ ? std::sqrt(least_) : positive_infinity;
    }

    // Set by `take_`, and of use only after a finite result. A place inside an area has the index
    // -1 and NaN for `t`, since it lies on no segment.
    Output on_a{}, on_b{};

private:
    using Node = Segment_tree::Node;

    void measure_(const Multi_vertex_geometry_impl& a, const Multi_vertex_geometry_impl& b) {
        const Segment_tree tree_a(a, b.get_point_count() > 32), tree_b(b, a.get_point_count() > 32);
        a_ = &tree_a;
        b_ = &tree_b;
        a_has_points_ = a.get_dimension() == 0;
        b_has_points_ = b.get_dimension() == 0;
        // With disjoint root boxes nothing can lie inside or cross, so the search for inner ends
        // is skipped.
        apart_ = !tree_a.get_root().box.is_intersecting(tree_b.get_root().box);
        // Distances between boundaries alone would miss a geometry that lies wholly within a
        // polygon, so that case is tried first. A find is already the least distance, 0, and makes
        // the descent needless.
        if (apart_ || !((a.get_dimension() == 2 && find_end_inside_(tree_b, tree_a)) ||
                        (b.get_dimension() == 2 && find_end_inside_(tree_a, tree_b))))
            descend_(tree_a.get_root(), tree_b.get_root());
        // The trees are local to this call, so the pointers must not outlive it.
        a_ = b_ = nullptr;
    }

    void measure_curves_(const Multi_path& paths, std::span<const Point_2D> points) {
        if (paths.get_dimension() == 2) {
            for (std::int64_t i = 0; i < std::ssize(points); ++i) {
                // The first point in the area settles the distance as 0.
                if (Polygon_utils::is_point_in_polygon_2D(static_cast<const Polygon&>(paths),
                                                          points[i], 0))
                    return take_(0, {points[i], -1, quiet_nan}, {points[i], i, 0});
            }
        }
        for (auto it = paths.query_segment_iterator(); it.next_path();) {
            while (it.has_next_segment()) {
                const Segment& segment = it.next_segment();
                const Envelope_2D box = segment.get_envelope_2D();
                for (std::int64_t i = 0; i < std::ssize(points); ++i) {
                    // The box is never farther away than the segment in it, so this cheap test
                    // spares the search for the closest place on a curve.
                    if (box.sqr_distance(points[i]) <= least_)
                        offer_point_(segment, it.get_start_point_index(), points[i], i);
                }
            }
        }
    }

    void measure_straightened_(const Multi_vertex_geometry& a, const Multi_vertex_geometry& b) {
        const auto straighten = [](const Geometry& geometry) {
            const double tolerance = geometry.get_envelope_2D().calculate_tolerance_from_envelope();
            return Straightened(geometry, Straightened::practical_deviation(geometry, tolerance));
        };
        // The copies are temporaries that live until `measure_` returns. Only coordinates, indices
        // and parameters remain in the results, and the latter two refer to the copies until they
        // are translated below.
        measure_(straighten(a).get_paths(), straighten(b).get_paths());
        if (found_ && wants_places_) {
            // Both casts hold: curves against points went another way, and the first of the pair
            // is a multipath if either is.
            locate_on_curves_(static_cast<const Multi_path&>(a), on_a);
            locate_on_curves_(static_cast<const Multi_path&>(b), on_b);
        }
    }

    // Turns a place on the straightened copy into one on the original.
    static void locate_on_curves_(const Multi_path& paths, Output& place) {
        // Places inside an area have no segment to look up, and paths without curves need no
        // translation.
        if (place.index < 0 || !paths.has_non_linear_segments())
            return;
        place.index = Operator_proximity_2D::local()
                          ->get_nearest_coordinate(paths, place.coordinate, false, false)
                          .get_vertex_index();
        Segment_buffer buffer;
        paths.get_segment(place.index, buffer, true);
        place.t = buffer.get()->get_closest_coordinate(place.coordinate, false);
    }

    // Looks for the first end of a segment in the area. A path that is outside stays so until it
    // comes near the boundary, which spares most of the tests.
    bool find_end_inside_(const Segment_tree& shape, const Segment_tree& area) {
        const Node* previous = nullptr;
        for (const Node& leaf : shape.get_leaves()) {
            // True if the leaf carries on where the previous one ended, so that what was found
            // about that one still applies.
            const bool continues = previous && previous->left == leaf.first;
            previous = &leaf;
            if (!leaf.box.is_intersecting(area.get_root().box))
                continue;
            // A leaf is near if its box meets a box of the area's boundary. One with a single
            // segment counts as near at once, as testing its end costs little.
            const bool is_near =
                leaf.count == 1 ||
                area.search([&](const Envelope_2D& box) { return box.is_intersecting(leaf.box); },
                            [](auto...) { return true; });
            if (continues && !is_near)
                continue;
            // Away from the boundary a leaf lies wholly inside or wholly outside, so its first end
            // decides and the visit stops. Near it, each end is tested until one is found.
            shape.any_segment(leaf, [&](std::int64_t vertex, Point_2D, Point_2D end) {
                // An end on the boundary counts as inside, since the distance is 0 there too.
                if (area.locate(end, 0) != PointInPolygonHelper::outside) {
                    const Output inside{end, -1, quiet_nan};
                    take_(0, inside, b_has_points_ ? Output{end, vertex, 0} : inside);
                }
                return found_ || !is_near;
            });
            if (found_)
                return true;
        }
        return false;
    }

    // Whether something that far away, from a vertex of the first geometry on, can still count.
    bool may_count_(double sqr_distance, std::int64_t vertex) const {
        // Equal distances matter only for the choice of places, and only if the vertex is not
        // behind the best one so far. If just the distance is wanted, they are pruned.
        return sqr_distance < least_ ||
               (sqr_distance == least_ && found_ && wants_places_ && vertex <= on_a.index);
    }

    void descend_(const Node& a, const Node& b) {
        if (a.count > 0 && b.count > 0)
            return measure_leaves_(a, b);
        const auto size = [](const Node& node) {
            return node.box.get_width() + node.box.get_height();
        };
        // A leaf cannot be split, so the other node is; of two inner nodes the larger one goes,
        // measured by width plus height. Both arrays then hold two pairs in which the unsplit node
        // appears twice.
        const bool split_a = b.count > 0 || (a.count == 0 && size(a) > size(b));
        const Node* of_a[2] = {split_a ? &a_->get_left(a) : &a, split_a ? &a_->get_right(a) : &a};
        const Node* of_b[2] = {split_a ? &b : &b_->get_left(b), split_a ? &b : &b_->get_right(b)};
        const double gaps[2] = {of_a[0]->box.sqr_distance(of_b[0]->box),
                                of_a[1]->box.sqr_distance(of_b[1]->box)};
        const int nearer = gaps[1] < gaps[0];
        // The nearer pair goes first to lower `least_` early. The test sits inside the loop so
        // that the second pair is judged by what the first one found.
        for (const int i : {nearer, 1 - nearer}) {
            if (may_count_(gaps[i], of_a[i]->first))
                descend_(*of_a[i], *of_b[i]);
        }
    }

    void measure_leaves_(const Node& a, const Node& b) {
        a_->any_segment(a, [&](std::int64_t i, Point_2D a_from, Point_2D a_to) {
            // Tests one segment against the whole leaf of `b` before going through its segments
            // one by one.
            const Envelope_2D box = Envelope_2D::from_corners(a_from, a_to);
            if (!may_count_(box.sqr_distance(b.box), i))
                return false;
            line_a_.set_ends_xy(a_from, a_to);
            return b_->any_segment(b, [&](std::int64_t j, Point_2D from, Point_2D to) {
                if (!may_count_(box.sqr_distance(Envelope_2D::from_corners(from, to)), i))
                    return false;
                if (b_has_points_)
                    offer_point_(line_a_, i, from, j);
                else
                    offer_line_(i, from, to, j);
                return false;
            });
        });
    }

    void offer_point_(const Segment& segment, std::int64_t i, Point_2D point, std::int64_t j) {
        // For a multipoint the parameter 0 gives the point itself.
        const double t = a_has_points_ ? 0 : segment.get_closest_coordinate(point, false);
        const Point_2D nearest = segment.get_coord_2D(t);
        offer_(Point_2D::sqr_distance(nearest, point), {nearest, i, t}, {point, j, 0});
    }

    void offer_line_(std::int64_t i, Point_2D from, Point_2D to, std::int64_t j) {
        line_b_.set_ends_xy(from, to);
        // Lines with disjoint boxes cannot cross; `apart_` settles this for all pairs at once.
        const bool boxes_apart =
            apart_ || !line_a_.get_envelope_2D().is_intersecting(line_b_.get_envelope_2D());
        double ta = 0, tb = 0;
        const double distance = line_a_.distance(line_b_, boxes_apart, &ta, &tb);
        const Point_2D pa = line_a_.get_coord_2D(ta), pb = line_b_.get_coord_2D(tb);
        // Where lines cross, the two evaluated places may differ by rounding, so an exact 0 is
        // kept rather than computed from them.
        offer_(distance == 0 ? 0 : Point_2D::sqr_distance(pa, pb), {pa, i, ta}, {pb, j, tb});
    }

    void offer_(double sqr_distance, const Output& a, const Output& b) {
        // Ties go to the lower index in the first geometry, then in the second: with (3, 1) held,
        // (2, 7) and (3, 0) both win. Without `found_`, a pair exactly at the maximum would count.
        if (sqr_distance < least_ ||
            (sqr_distance == least_ && found_ &&
             std::pair(a.index, b.index) < std::pair(on_a.index, on_b.index)))
            take_(sqr_distance, a, b);
    }

    void take_(double sqr_distance, const Output& a, const Output& b) {
        least_ = sqr_distance;
        found_ = true;
        on_a = a;
        on_b = b;
    }

    double least_; // squared
    bool wants_places_;
    bool found_ = false;

    // Set by `measure_` for the functions it calls; the trees are null outside it.
    const Segment_tree *a_ = nullptr, *b_ = nullptr;
    bool a_has_points_ = false, b_has_points_ = false, apart_ = false;
    Line line_a_, line_b_;
};

// A point as a multipoint, an envelope as a polygon, a segment as a polyline; `copy` keeps those.
const Multi_vertex_geometry& as_multi_vertex(const Geometry& geometry,
                                             std::shared_ptr<Geometry>& copy) {
    // The result may refer to `copy`, which the caller must keep for as long as it uses the
    // reference.
    if (Geometry::is_multi_vertex(geometry.get_geometry_type()))
        return static_cast<const Multi_vertex_geometry&>(geometry);
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POINT) {
        const Point_2D point = geometry.get_envelope_2D().query_corner(0);
        copy = std::make_shared<Multi_point>(&point, 1);
    } else {
        copy = Internal_utils::convert_geometry(geometry.clone());
    }
    return static_cast<const Multi_vertex_geometry&>(*copy);
}

} // namespace

double Operator_distance_local::execute(const Geometry& a, const Geometry& b,
                                        Progress_tracker* tracker, Output* on_a, Output* on_b,
                                        double max_distance) const {
    // NaN means no maximum.
    if (std::isnan(max_distance))
        max_distance = positive_infinity;
    // The distance of the envelopes is never more than that of the geometries, so a pair too far
    // apart is dismissed before it is converted. The outputs stay untouched whenever NaN is
    // returned.
    if (a.is_empty() || b.is_empty() ||
        a.get_envelope_2D().distance(b.get_envelope_2D()) > max_distance)
        return quiet_nan;
    geometry_progress(tracker);

    std::shared_ptr<Geometry> copies[2];
    const Multi_vertex_geometry* first = &as_multi_vertex(a, copies[0]);
    const Multi_vertex_geometry* second = &as_multi_vertex(b, copies[1]);
    // Paths rank above points, whatever their size: a polyline of 4 vertices goes before a
    // multipoint of 900. Among equals in kind, the one with more points comes first.
    const auto rank = [](const Multi_vertex_geometry* geometry) {
        return std::pair(geometry->get_dimension() > 0, geometry->get_point_count());
    };
    if (rank(first) <= rank(second)) {
        std::swap(first, second);
        // The output pointers change places with the geometries, so each caller's output still
        // gets the place on its own geometry.
        std::swap(on_a, on_b);
    }

    DistanceCalculator calculator(max_distance, on_a || on_b);
    const double distance = calculator.calculate(*first, *second);
    if (distance == positive_infinity)
        return quiet_nan;
    if (on_a)
        *on_a = calculator.on_a;
    if (on_b)
        *on_b = calculator.on_b;
    return distance;
}

} // namespace Vorl_runtimecore::Geometry

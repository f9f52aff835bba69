/*
 * Thins out the vertices of lines and areas by the Douglas-Peucker method. Both public calls lead
 * to generalize(), directly or through the cursor. It brings the input into path form, replaces
 * curves by fine lines and hands each path to one Path_generalizer, which first selects vertex
 * positions and then copies those vertices into a new geometry.
 */
#include "core/geometry/operators/operator_generalize.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/progress_counter.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_densify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class Path_generalizer {
public:
    // A negative deviation becomes -1 rather than its square: even a squared distance of 0 is
    // greater, so all vertices stay. With 0, vertices exactly on the replacing segment still go.
    Path_generalizer(double deviation, bool remove_degenerate_parts, Progress_tracker* tracker)
        : limit_(deviation < 0 ? -1 : deviation * deviation),
          remove_degenerate_parts_(remove_degenerate_parts), progress_(tracker, 1024) {}

    void append_path(const Multi_path& source, std::int64_t path, Multi_path& result) {
        const std::span<const Point_2D> points = source.get_path_points(path);
        if (points.size() < 2)
            return;
        const bool closed = source.is_closed_path(path);
        select_(points, closed);
        // Only a ring can end with one position, when its vertices all lie within the deviation of
        // the first; an open path keeps both ends.
        if (kept_.size() == 1)
            return result.add_path(source, path, true);
        // With a deviation of 5, a line whose ends are 4 apart is dropped, as 16 > 25 fails; with
        // ends 6 apart it stays.
        if (kept_.size() == 2 && remove_degenerate_parts_ &&
            (closed || !(Point_2D::sqr_distance(points.front(), points.back()) > limit_)))
            return;
        // Repeats the second vertex so that the ring still has three: positions 0 and 3 become 0,
        // 3, 3.
        if (kept_.size() == 2 && closed)
            kept_.push_back(kept_.back());

        Point vertex;
        for (std::size_t i = 0; i < kept_.size(); ++i) {
            source.get_point_by_val(source.get_path_start(path) + kept_[i], vertex);
            i == 0 ? result.start_path(vertex) : result.line_to(vertex);
        }
        if (closed)
            result.close_path_with_line();
    }

private:
    // In a ring, the position behind the last vertex stands for the first.
    void select_(std::span<const Point_2D> points, bool closed) {
        // pending_ is a stack of end positions, the nearest on top; kept_ ends with the start of
        // the stretch under test. For five vertices the first end is 4 in an open path, 5 in a
        // ring.
        kept_.assign(1, 0);
        pending_.assign(1, points.size() - !closed);
        while (!pending_.empty()) {
            if (const std::size_t far =
                    find_greatest_distance_(points, kept_.back(), pending_.back())) {
                // Splits the stretch: the part up to `far` is settled first, so kept_ grows in
                // ascending order, and the old end waits below.
                pending_.push_back(far);
            } else {
                kept_.push_back(pending_.back());
                pending_.pop_back();
            }
        }
        if (closed)
            kept_.pop_back();
    }

    // 0 when all vertices in between are within the deviation.
    std::size_t find_greatest_distance_(std::span<const Point_2D> points, std::size_t from,
                                        std::size_t to) {
        const Point_2D start = points[from], end = points[to == points.size() ? 0 : to];
        // Starting at the limit lets one pass both test and choose: only a vertex strictly beyond
        // the deviation counts, and the first of equally far ones wins.
        double greatest = limit_;
        std::size_t found = 0;
        for (std::size_t i = from + 1; i < to; ++i) {
            progress_.step();
            if (const double square = sqr_distance_to_segment(points[i], start, end);
                square > greatest) {
                greatest = square;
                found = i;
            }
        }
        return found;
    }

    double limit_; // the deviation, squared
    bool remove_degenerate_parts_;
    Progress_counter progress_;
    std::vector<std::size_t> kept_, pending_;
};

std::shared_ptr<Geometry> generalize(std::shared_ptr<Geometry> geometry, double deviation,
                                     bool remove_degenerate_parts, Progress_tracker* tracker) {
    geometry = Internal_utils::convert_geometry(geometry);
    if (geometry->get_dimension() == 0 || geometry->is_empty())
        return geometry;
    if (has_curves(*geometry)) {
        // Without a least deviation, a request for none at all would turn curves into chords.
        const double tolerance = geometry->get_envelope_2D().calculate_tolerance_from_envelope();
        // The allowance is split: of a deviation of 10, 0.5 is asked for the curves here and 9.5
        // is left for the vertices. A tolerance above that twentieth takes its place.
        const double share =
            Straightened::practical_deviation(*geometry, std::max(tolerance, 0.05 * deviation));
        geometry = Operator_densify::local()->execute(geometry, 0, share, 0, tracker);
        deviation *= 0.95;
    }
    // Taken only now, because densifying replaces the object that `geometry` holds.
    const auto& source = static_cast<const Multi_path&>(*geometry);
    std::shared_ptr<Geometry> result = source.create_instance();
    auto& paths = static_cast<Multi_path&>(*result);
    if (source.get_impl_()->is_polygon())
        paths.get_impl_()->set_fill_rule(source.get_impl_()->get_fill_rule());
    Path_generalizer generalizer(deviation, remove_degenerate_parts, tracker);
    for (std::int64_t path = 0; path < source.get_path_count(); ++path)
        generalizer.append_path(source, path, paths);
    return result;
}

class OperatorGeneralizeCursor final : public Mapping_cursor {
public:
    OperatorGeneralizeCursor(std::shared_ptr<Geometry_cursor> input, double max_deviation,
                             bool remove_degenerate_parts, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), max_deviation_(max_deviation),
          remove_degenerate_parts_(remove_degenerate_parts), tracker_(tracker) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return generalize(geometry, max_deviation_, remove_degenerate_parts_, &tracker_);
    }

    double max_deviation_;
    bool remove_degenerate_parts_;
    // The cursor works after execute() has returned, so it holds a tracker of its own and lends
    // its address to each call.
    Progress_tracker tracker_;
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_generalize_local::execute(std::shared_ptr<Geometry_cursor> input, double max_deviation,
                                   bool remove_degenerate_parts, Progress_tracker* tracker) const {
    return std::make_shared<OperatorGeneralizeCursor>(std::move(input), max_deviation,
                                                      remove_degenerate_parts, tracker);
}

std::shared_ptr<Geometry>
Operator_generalize_local::execute(const std::shared_ptr<Geometry>& geometry, double max_deviation,
                                   bool remove_degenerate_parts, Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception("null param is not allowed.");
    return generalize(geometry, max_deviation, remove_degenerate_parts, tracker);
}

} // namespace Vorl_runtimecore::Geometry

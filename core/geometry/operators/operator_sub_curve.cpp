/*
 * Cuts the stretch between two distances out of a sequence of paths. get_sub_curve() checks and
 * scales the arguments and handles the whole geometry itself; for anything less, a builder walks
 * the paths and adds up their lengths. It skips paths before the start, copies later ones that lie
 * wholly inside, and takes the rest segment by segment. Whether the start has been reached is read
 * from the result being empty, so the builder must be given an empty one.
 */
#include "core/geometry/operators/operator_sub_curve.h"

#include "core/geometry/model/polyline.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {
namespace {

// Copies what lies between two distances, while it is led through the paths in their order.
class Sub_curve_builder {
public:
    Sub_curve_builder(double from, double to, Polyline& result)
        : from_(from), to_(to), result_(result) {}

    // False once the end is reached.
    bool add_path(const Multi_path& source, std::int64_t path) {
        const double length = source.calculate_path_length_2D(path);
        // start is where this path begins, and passed_ is now where it ends.
        const double start = std::exchange(passed_, passed_ + length);
        // A start exactly at the end of a path is left to the next one, which avoids a piece
        // without length.
        if (result_.is_empty() && from_ >= passed_)
            return true;
        if (!result_.is_empty() && to_ >= passed_) {
            if (source.get_path_size(path) > 0)
                result_.add_path(source, path, true);
            return true;
        }
        return add_segments_(source, path, start);
    }

private:
    bool add_segments_(const Multi_path& source, std::int64_t path, double start) {
        bool starts_path = true;
        for (Segment_iterator it(*source.get_impl_(), path, 0); it.has_next_segment();) {
            const Segment& segment = it.next_segment();
            const double end = start + segment.calculate_length_2D();
            if (result_.is_empty() && from_ >= end) {
                start = end;
                continue;
            }
            // The end fell exactly on the boundary before this segment, so nothing of it is
            // wanted.
            if (!result_.is_empty() && to_ <= start)
                return false;
            // For a segment that runs from 10 to 20 and a stretch from 12 to 15, the cuts are at
            // lengths 2 and 5 within the segment. An end of the stretch outside it leaves 0 or 1.
            const double t0 = from_ > start ? segment.length_to_t(from_ - start) : 0;
            const double t1 = to_ < end ? segment.length_to_t(to_ - start) : 1;
            const bool is_whole = t0 == 0 && t1 == 1;
            if (!is_whole)
                segment.cut(t0, t1, piece_);
            // The first piece opens a new path in the result, and later ones extend it.
            result_.add_segment(is_whole ? segment : *piece_.get(),
                                std::exchange(starts_path, false));
            if (to_ <= end)
                return false;
            start = end;
        }
        return true;
    }

    double from_, to_;
    double passed_ = 0; // the length of the paths so far
    Polyline& result_;
    Segment_buffer piece_;
};

} // namespace

std::shared_ptr<Multi_path>
Operator_sub_curve_local::get_sub_curve(const std::shared_ptr<Multi_path>& multi_path,
                                        double from_distance, double to_distance,
                                        bool as_ratio) const {
    if (from_distance > to_distance)
        throw_invalid_argument_exception("fromDistance is greater than toDistance");
    // NaN passes the comparison above, as it is not greater than anything, and is caught here.
    if (!multi_path || std::isunordered(from_distance, to_distance))
        throw_invalid_argument_exception();
    const double length = multi_path->calculate_length_2D();
    // With a length of 40, the ratios 0.25 and 0.5 become 10 and 20.
    const double from = as_ratio ? from_distance * length : from_distance;
    const double to = as_ratio ? to_distance * length : to_distance;
    const bool is_whole = from <= 0 && to >= length;
    if (is_whole && multi_path->get_geometry_type() == Geometry::GEOMETRY_POLYLINE)
        return multi_path;

    const auto result = std::make_shared<Polyline>(multi_path->get_description());
    if (is_whole) {
        result->add(*multi_path, false);
        // A polyline has no implied closing segment, so the start vertex is repeated: a ring of 4
        // vertices becomes a path of 5.
        result->get_impl_()->open_all_paths_and_duplicate_start_vertex();
    } else if (to >= 0) {
        Sub_curve_builder builder(std::max(from, 0.0), to, *result);
        for (std::int64_t path = 0;
             path < multi_path->get_path_count() && builder.add_path(*multi_path, path);)
            ++path;
    }
    return result;
}

} // namespace Vorl_runtimecore::Geometry

#include "core/geometry/editing/operator_reshape.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/topology/operator_simplify.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

namespace {

// A place on a multipath; ordered along it.
struct Path_place {
    std::int64_t path;
    std::int64_t segment; // its start vertex
    double t;

    auto operator<=>(const Path_place&) const = default;
};

Path_place start_of_path(const Multi_path& paths, std::int64_t path) {
    return {path, paths.get_path_start(path), 0};
}

Path_place end_of_path(const Multi_path& paths, std::int64_t path) {
    return {path, paths.get_path_start(path) + paths.get_segment_count(path) - 1, 1};
}

// Continues the only path of `out` with a stretch of one path; past the end of a ring it wraps.
void append_stretch(Multi_path& out, const Multi_path& source, Path_place from, Path_place to) {
    if (to < from) {
        append_stretch(out, source, from, end_of_path(source, from.path));
        from = start_of_path(source, from.path);
    }
    Segment_buffer buffer;
    for (std::int64_t segment = from.segment; segment <= to.segment; ++segment) {
        const double t0 = segment == from.segment ? from.t : 0;
        const double t1 = segment == to.segment ? to.t : 1;
        if (t0 == t1)
            continue;
        source.get_segment(segment, buffer);
        if (t0 != 0 || t1 != 1)
            buffer.get()->cut(t0, t1, buffer);
        out.add_segment(*buffer.get(), out.is_empty());
    }
}

void append_whole(Multi_path& out, const Polyline& path, bool forward) {
    Polyline directed;
    directed.add(path, !forward);
    append_stretch(out, directed, start_of_path(directed, 0), end_of_path(directed, 0));
}

bool has_curve_within(const Multi_path& paths, const Envelope_2D& box) {
    for (auto segments = paths.query_segment_iterator(); segments.next_path();) {
        while (const Segment* curve = segments.next_curve()) {
            if (curve->get_envelope_2D().is_intersecting(box))
                return true;
        }
    }
    return false;
}

// No curve of the target may lie within the sketch's bounds, and the sketch may have none.
class Reshaper {
public:
    Reshaper(const Multi_path& target, const Polyline& sketch, double tolerance)
        : target_(target), sketch_(sketch), tolerance_(tolerance) {}

    bool is_ring() const { return target_.get_geometry_type() == Geometry::GEOMETRY_POLYGON; }

    // Finds the first and the last meeting along the sketch.
    bool meets_twice() {
        const std::int64_t count = sketch_.get_segment_count(0);
        for (std::int64_t segment = 0; segment < count && !first_; ++segment)
            first_ = outermost_meeting_(segment);
        for (std::int64_t segment = count - 1; segment >= 0 && first_ && !last_; --segment)
            last_ = outermost_meeting_(segment);
        return last_.has_value();
    }

    // Null when the two meetings are one.
    std::shared_ptr<Multi_path> reshape() const {
        const Polyline trimmed = trimmed_sketch_();
        if (trimmed.is_empty())
            return nullptr;
        const auto changed = is_ring() ? larger_ring_(trimmed) : joined_path_(trimmed);
        const auto [low, high] = std::minmax(first_->on_target.path, last_->on_target.path);
        auto result = empty_target_();
        for (std::int64_t path = 0; path < target_.get_path_count(); ++path) {
            if (path == low)
                result->add(*changed, false);
            else if (path != high)
                result->add_path(target_, path, true);
        }
        return result;
    }

private:
    struct Meeting {
        Path_place on_target;
        Path_place on_sketch;
    };

    std::shared_ptr<Multi_path> empty_target_() const {
        return std::static_pointer_cast<Multi_path>(std::shared_ptr(target_.create_instance()));
    }

    // The earliest meeting of one segment of the sketch; once the first is known, the latest other.
    std::optional<Meeting> outermost_meeting_(std::int64_t segment) const {
        Segment_buffer buffer;
        sketch_.get_segment(segment, buffer, true);
        const Segment& line = *buffer.get();
        Limited_segment_iterator near(*target_.get_impl_(),
                                      line.get_envelope_2D().get_inflated(tolerance_, tolerance_));
        std::vector<double> on_line;
        std::vector<double> on_other;
        std::optional<Meeting> best;
        while (const Segment* other = near.next_segment()) {
            if (other->is_curve()) // near by its loose bounds only
                continue;
            if (first_ && is_ring() && near.get_path_index() != first_->on_target.path)
                continue;
            const int count = line.intersect_(*other, nullptr, &on_line, &on_other, tolerance_);
            if (count == 0)
                continue;
            const int i = first_ ? count - 1 : 0;
            const Meeting meeting{
                {near.get_path_index(), near.get_start_point_index(), on_other[i]},
                {0, segment, on_line[i]}};
            if (first_ && meeting.on_sketch == first_->on_sketch)
                continue;
            if (!best || (first_ ? best->on_sketch < meeting.on_sketch
                                 : meeting.on_sketch < best->on_sketch))
                best = meeting;
        }
        return best;
    }

    Point target_point_(Path_place place) const {
        Segment_buffer buffer;
        target_.get_segment(place.segment, buffer);
        Point point;
        buffer.get()->query_coord(place.t, point);
        return point;
    }

    Polyline trimmed_sketch_() const {
        Polyline trimmed;
        append_stretch(trimmed, sketch_, first_->on_sketch, last_->on_sketch);
        if (trimmed.is_empty())
            return trimmed;
        const std::int64_t end = trimmed.get_point_count() - 1;
        trimmed.drop_all_attributes();
        trimmed.set_point_by_val(0, target_point_(first_->on_target));
        trimmed.set_point_by_val(end, target_point_(last_->on_target));
        trimmed.interpolate_attributes(0, 0, 0, end);
        return trimmed;
    }

    std::shared_ptr<Multi_path> joined_path_(const Polyline& trimmed) const {
        const auto [earlier, later] = std::minmax(first_->on_target, last_->on_target);
        auto path = empty_target_();
        append_stretch(*path, target_, start_of_path(target_, earlier.path), earlier);
        append_whole(*path, trimmed, first_->on_target <= last_->on_target);
        append_stretch(*path, target_, later, end_of_path(target_, later.path));
        return path;
    }

    std::shared_ptr<Multi_path> larger_ring_(const Polyline& trimmed) const {
        const auto ring = [&](bool forward, Path_place from, Path_place to) {
            auto closed = empty_target_();
            append_whole(*closed, trimmed, forward);
            append_stretch(*closed, target_, from, to);
            return closed;
        };
        const Path_place first = first_->on_target;
        const Path_place last = last_->on_target;
        const auto with = ring(true, last, first);
        const auto against = ring(false, first, last);
        if (first == last) { // a loop: the other way leads round the whole ring
            append_stretch(*against, target_, first, end_of_path(target_, first.path));
            append_stretch(*against, target_, start_of_path(target_, first.path), first);
        }
        return std::abs(with->calculate_area_2D()) >= std::abs(against->calculate_area_2D())
                   ? with
                   : against;
    }

    const Multi_path& target_;
    const Polyline& sketch_;
    const double tolerance_;
    std::optional<Meeting> first_;
    std::optional<Meeting> last_;
};

} // namespace

std::shared_ptr<Geometry>
Operator_reshape_local::execute(const Multi_path& target, const Polyline& reshaper,
                                const std::shared_ptr<Spatial_reference>& reference,
                                Progress_tracker* tracker) const {
    if (reshaper.get_path_count() > 1)
        throw_not_implemented_exception();
    if (target.is_empty() || reshaper.is_empty())
        return nullptr;
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        reference, Internal_utils::get_merged_extent(target, reshaper), false);
    const auto sketch =
        std::static_pointer_cast<Polyline>(straighten_curves(reshaper.clone(), tolerance));

    // Only lines can be intersected, but curves that the sketch stays clear of may remain.
    if (has_curve_within(target, sketch->get_envelope_2D().get_inflated(tolerance, tolerance))) {
        return execute(
            static_cast<const Multi_path&>(*straighten_curves(target.clone(), tolerance)), *sketch,
            reference, tracker);
    }

    std::optional<Reshaper> attempt(std::in_place, target, *sketch, tolerance);
    if (!attempt->meets_twice()) {
        if (!attempt->is_ring())
            return nullptr;
        sketch->reverse_all_paths(); // the ring that is met last may be met twice
        if (!attempt.emplace(target, *sketch, tolerance).meets_twice())
            return nullptr;
    }
    const auto result = attempt->reshape();
    if (!result || !attempt->is_ring())
        return result;
    return Operator_simplify::local()->execute(result, reference, false, tracker);
}

} // namespace Vorl_runtimecore::Geometry

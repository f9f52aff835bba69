#include "core/geometry/editing/operator_extend.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"

#include <algorithm>
#include <optional>

namespace Vorl_runtimecore::Geometry {

namespace {

const Line& as_line(const Segment& segment) {
    if (segment.is_curve())
        throw_not_implemented_exception();
    return static_cast<const Line&>(segment);
}

class Extender {
public:
    Extender(const Polyline& polyline, const Polyline& extender, double tolerance, int flags)
        : polyline_(polyline), extender_(extender), tolerance_(tolerance), flags_(flags) {
        for (std::int64_t path = 0; path < polyline.get_path_count(); ++path) {
            if (polyline.get_segment_count(path) == 0)
                continue;
            for (const bool at_start : {true, false})
                ends_.push_back(key_(outward_segment_(path, at_start).get_end_xy()));
        }
        std::ranges::sort(ends_);
    }

    std::shared_ptr<Geometry> extend() {
        for (std::int64_t path = 0; path < polyline_.get_path_count(); ++path) {
            if (polyline_.get_segment_count(path) == 0)
                continue;
            if (!(flags_ & Operator_extend::skip_start))
                extend_(path, true);
            if (!(flags_ & Operator_extend::skip_end))
                extend_(path, false);
        }
        return result_;
    }

private:
    static std::pair<double, double> key_(Point_2D point) { return {point.y, point.x}; }

    // The first or last segment of a path, pointing out of it.
    Line outward_segment_(std::int64_t path, bool at_start) const {
        Segment_buffer buffer;
        polyline_.get_segment(polyline_.get_path_start(path) +
                                  (at_start ? 0 : polyline_.get_segment_count(path) - 1),
                              buffer);
        Line line = as_line(*buffer.get());
        if (at_start)
            line.reverse();
        return line;
    }

    // The parameter, above 1, at which the line first meets the extender.
    std::optional<double> find_target_(const Line& line) const {
        const double length = line.calculate_length_2D();
        std::optional<double> nearest;
        for (auto segments = extender_.query_segment_iterator(); segments.next_path();) {
            while (segments.has_next_segment()) {
                const Line& target = as_line(segments.next_segment());
                double t = 0;
                double on_target = 0;
                if (!Line::intersect_infinite_lines(line, target, &t, &on_target) ||
                    std::min(on_target, 1 - on_target) * target.calculate_length_2D() < -tolerance_)
                    continue;
                const double beyond = (t - 1) * length;
                if (beyond >= tolerance_)
                    nearest = std::min(nearest.value_or(t), t);
                else if (beyond >= -tolerance_)
                    return std::nullopt;
            }
        }
        return nearest;
    }

    Point new_end_(const Line& line, double t) const {
        Point point(line.get_description());
        if (flags_ & Operator_extend::copy_end_attributes)
            line.query_end(point);
        else if (!(flags_ & Operator_extend::default_end_attributes))
            line.query_coord(t, point);
        point.set_xy(line.get_coord_2D(t));
        return point;
    }

    void extend_(std::int64_t path, bool at_start) {
        const Line line = outward_segment_(path, at_start);
        if (std::ranges::equal_range(ends_, key_(line.get_end_xy())).size() > 1)
            return;
        const auto t = find_target_(line);
        if (!t)
            return;
        if (!result_)
            result_ = std::make_shared<Polyline>(polyline_);
        const Point end = new_end_(line, *t);
        if (flags_ & Operator_extend::move_end_vertex)
            result_->set_point_by_val(
                at_start ? result_->get_path_start(path) : result_->get_path_end(path) - 1, end);
        else
            result_->insert_point(path, at_start ? 0 : -1, end);
    }

    const Polyline& polyline_;
    const Polyline& extender_;
    const double tolerance_;
    const int flags_;
    std::vector<std::pair<double, double>> ends_; // of all paths, sorted
    std::shared_ptr<Polyline> result_;
};

} // namespace

std::shared_ptr<Geometry>
Operator_extend_local::execute(const Polyline& polyline, const Polyline& extender,
                               const std::shared_ptr<Spatial_reference>& reference, int flags,
                               Progress_tracker*) const {
    if (polyline.is_empty() || extender.is_empty() || ((flags & skip_start) && (flags & skip_end)))
        return nullptr;
    if ((flags & copy_end_attributes) && (flags & default_end_attributes))
        throw_invalid_argument_exception();
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        reference, Internal_utils::get_merged_extent(polyline, extender), true);
    return Extender(polyline, extender, tolerance, flags).extend();
}

} // namespace Vorl_runtimecore::Geometry

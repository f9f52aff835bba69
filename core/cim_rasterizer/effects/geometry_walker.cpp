/*
 * Walks along one path in steps, for patterns that repeat along it. First, init splits the path at
 * control points into parts, each with a scale that fits the pattern to it. Hence there are two
 * measures: walked_ counts in lengths of the pattern, position_ in real length, and next_position
 * moves both. After init, set_window may record the visible stretches, to which skip_unseen jumps.
 */
#include "core/cim_rasterizer/effects/geometry_walker.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Clamping turns a zero into 1e-7, so that a pattern of zeros still has a length. Doubling counts
// an odd pattern twice, so 4, 2, 1 has a length of 14. False means that there is no length to
// repeat.
bool Dash_pattern::init(std::span<const double> values, bool doubling, bool clamping) {
    set_empty();
    for (const double value : values)
        add_value(std::max(std::abs(value), clamping ? 1e-7 : 0));
    if (doubling && values_.size() % 2 == 1)
        length_ *= 2;
    return length_ != 0;
}

void Dash_pattern::add_value(double value) {
    values_.push_back(value);
    length_ += value;
}

void Dash_pattern::scale(double factor) {
    for (double& value : values_)
        value *= factor;
    length_ *= factor;
    end_offset *= factor;
}

// With a length of 6, a distance of -1 gives 5. A tiny negative remainder can round up to length_
// itself, and then becomes 0 to stay below it.
double Dash_pattern::get_phase(double distance) const {
    double phase = std::fmod(distance, length_);
    if (phase < 0)
        phase += length_;
    return phase < length_ ? phase : 0;
}

bool Geometry_walker::init(const Multi_path& paths, std::int64_t path, const Dash_pattern& pattern,
                           bool adjust) {
    points_.clear();
    distances_.clear();
    parts_.clear();
    segment_ = part_ = 0;
    walked_ = position_ = walked_length_ = 0;
    period_ = pattern.length();
    has_window_ = false;

    const auto vertices = get_path_vertices(paths, path);
    double length = 0;
    double part_start = 0;
    for (const Path_vertex& vertex : vertices) {
        if (!points_.empty())
            length += Point_2D::distance(points_.back(), vertex.point);
        points_.push_back(vertex.point);
        distances_.push_back(length);
        if (length > part_start && (vertex.is_control_point || &vertex == &vertices.back())) {
            add_part_(part_start, length, vertex.is_control_point ? 0 : 2 * pattern.end_offset,
                      adjust);
            part_start = length;
        }
    }

    // Units may be degrees or millimetres, so only a relative tolerance means anything.
    tolerance_ = std::max(1e-5 * std::min(period_, walked_length_), 1e-13 * walked_length_);
    const bool is_countable = period_ == 0 || walked_length_ < 1e12 * period_;
    path_end_ =
        parts_.empty() || !std::isfinite(length + walked_length_ + period_) || !is_countable;
    return !path_end_;
}

void Geometry_walker::add_part_(double start, double end, double reserved, bool adjust) {
    const double length = end - start;
    double scale = 1;
    if (adjust && period_ > 0) {
        // A length of 10 with a period of 3 rounds to 3 periods, so the scale is 10 / 9 and the
        // part counts as 9 walked. At least one period is kept unless something is reserved.
        const double periods =
            std::max(std::floor((length - reserved) / period_ + 0.5), reserved > 0 ? 0.0 : 1.0);
        scale = length / (reserved + periods * period_);
        if (!(scale >= 0.01 && std::isfinite(scale)))
            scale = 1;
    }
    parts_.push_back({start, walked_length_, scale});
    walked_length_ += length / scale;
}

void Geometry_walker::set_window(const Envelope_2D& window) {
    has_window_ = !window.is_empty() && !path_end_ && period_ > 0;
    seen_.clear();
    // Goes backwards, so that the next stretch to come is at the back of seen_, where skip_unseen
    // can drop it. After a failed init, has_window_ is false and no index is used.
    for (std::size_t i = points_.size() - 1; has_window_ && i > 0; --i) {
        Point_2D a = points_[i - 1];
        Point_2D b = points_[i];
        if (!window.is_intersecting(Envelope_2D::from_corners(a, b)) || !window.clip_line(a, b))
            continue;
        seen_.push_back({distances_[i - 1] + Point_2D::distance(points_[i - 1], a),
                         distances_[i] - Point_2D::distance(b, points_[i])});
    }
}

double Geometry_walker::to_walked_(double position) const {
    const Part& part = *std::prev(
        std::ranges::upper_bound(parts_.begin() + 1, parts_.end(), position, {}, &Part::start));
    return part.walked_start + (position - part.start) / part.scale;
}

void Geometry_walker::skip_unseen(std::vector<Point_2D>* passed) {
    if (!has_window_)
        return;
    while (!seen_.empty() && seen_.back().vmax < position_)
        seen_.pop_back();
    // Only whole periods are skipped, so the phase stays. With 100 to go and a period of 6, that
    // makes 14 periods, or 84, and leaves at least one before the target.
    const double target = seen_.empty() ? walked_length_ : to_walked_(seen_.back().vmin);
    // Of pairs, as jogs alternate from dash to dash.
    const double periods = 2 * std::floor(((target - walked_) / period_ - 1) / 2);
    const std::size_t old_segment = segment_;
    const double old_position = position_;
    if (periods >= 1 && next_position(periods * period_) && passed)
        append_vertices_(old_segment, old_position, *passed);
}

// The distance must not be negative, as part_ and segment_ only move forward. When this returns
// false, the walker has not moved.
bool Geometry_walker::next_position(double distance, End_type end) {
    double target = walked_ + distance;
    const bool is_beyond = target > walked_length_ + tolerance_;
    if (path_end_ || std::isnan(target) || (is_beyond && end == End_type::fail))
        return false;
    path_end_ = is_beyond ? end == End_type::stop : target >= walked_length_ - tolerance_;
    walked_ = path_end_ ? walked_length_ : target;

    while (part_ + 1 < parts_.size() && walked_ > parts_[part_ + 1].walked_start)
        ++part_;
    const Part& part = parts_[part_];
    position_ =
        path_end_ ? distances_.back() : part.start + (walked_ - part.walked_start) * part.scale;

    const std::size_t last_segment = points_.size() - 2;
    // A position that rounding puts just past a vertex stays on the segment before it. At the end
    // there is no slack, so even a tiny last segment is reached.
    const double slack = path_end_ ? 0 : tolerance_ * part.scale;
    while (segment_ < last_segment && position_ > distances_[segment_ + 1] + slack)
        ++segment_;
    return true;
}

std::optional<Path_location> Geometry_walker::next_point(double distance, End_type end) {
    return next_position(distance, end) ? std::optional(get_location()) : std::nullopt;
}

Path_location Geometry_walker::get_location() const {
    const Point_2D direction = (points_[segment_ + 1] - points_[segment_]).get_unit_vector();
    if (path_end_)
        return {points_.back(), direction};
    return {points_[segment_] + direction * (position_ - distances_[segment_]), direction};
}

void Geometry_walker::append_vertices_(std::size_t old_segment, double old_position,
                                       std::vector<Point_2D>& out) const {
    for (std::size_t i = old_segment + 1; i <= segment_; ++i)
        if (distances_[i] > old_position + tolerance_)
            out.push_back(points_[i]);
}

// The next call overwrites the polyline that this returns, so the caller must be done with it by
// then. The last curve is cut short at the end of the path, and the call after it returns null.
std::shared_ptr<Polyline> Geometry_walker::next_curve(double distance) {
    if (path_end_ || distance == 0)
        return nullptr;
    stretch_.assign(1, get_location().point);
    const std::size_t old_segment = segment_;
    const double old_position = position_;
    if (!next_position(distance, End_type::stop))
        return nullptr;
    append_vertices_(old_segment, old_position, stretch_);
    stretch_.push_back(get_location().point);

    if (!scratch_)
        scratch_ = std::make_shared<Polyline>();
    scratch_->set_empty();
    scratch_->add_path(stretch_);
    return scratch_;
}

} // namespace Vorl_runtimecore::Cim_rasterizer

#pragma once

#include "core/cim_rasterizer/effects/paths.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// This is a cycle of lengths: dashes and gaps in turn, or the steps from marker to marker.
class Dash_pattern {
public:
    // A cycle shorter than this many points is finer than any screen or print.
    static constexpr double finest_length = 1e-3;

    // Takes the absolute values; false if they add up to nothing. With `doubling`, an odd number of
    // them makes a period of two rounds. With `clamping`, none is quite zero.
    bool init(std::span<const double> values, bool doubling, bool clamping);
    void set_empty() { *this = {}; }
    void add_value(double value);
    void scale(double factor);

    bool is_empty() const { return values_.empty(); }
    std::size_t size() const { return values_.size(); }
    double length() const { return length_; }

    // Not for an empty pattern.
    double first_value() const { return values_.front(); }
    double last_value() const { return values_.back(); }
    double next_value() { return values_[next_++ % values_.size()]; }
    void reset() { next_ = 0; }

    // Where in the period a distance falls, from 0 up to the length.
    double get_phase(double distance) const;

    // The length that is kept free at each end of a path when the pattern is fitted to it.
    double end_offset = 0;

private:
    std::vector<double> values_;
    double length_ = 0;
    std::size_t next_ = 0;
};

// This moves along one path by distances.
//
// Control points cut the path into parts. When adjusting, the distances walked in each part are
// stretched or squeezed so that whole periods of the pattern fit it.
class Geometry_walker {
public:
    // What a step does that would lead past the path's end.
    enum class End_type { fail, stop, extend };

    // False, and no step can be taken, for a path without length and for one that holds more
    // periods than can be counted.
    bool init(const Multi_path& paths, std::int64_t path, const Dash_pattern& pattern, bool adjust);

    // Lets `skip_unseen` pass over what lies outside the box, until the next `init`.
    void set_window(const Envelope_2D& window);

    // Jumps by an even number of periods to shortly before the path next enters the window, or
    // ends. The vertices on the way are appended to `passed`, if given.
    void skip_unseen(std::vector<Point_2D>* passed = nullptr);

    // Steps fail once the end is reached; one that fails moves nothing.
    bool next_position(double distance, End_type end = End_type::fail);
    std::optional<Path_location> next_point(double distance, End_type end = End_type::fail);

    // The stretch that is walked, which stops at the end; null for none. It is overwritten by the
    // next call.
    std::shared_ptr<Polyline> next_curve(double distance);

    // At a vertex, the direction is that of the segment before it.
    Path_location get_location() const;
    double get_walked() const { return walked_; }
    double get_length() const { return walked_length_; }
    bool is_path_end() const { return path_end_; }
    Point_2D get_path_end() const { return points_.back(); }

private:
    struct Part {
        double start;        // along the path
        double walked_start; // in the distances that are walked
        double scale;        // from those to the path's
    };

    void add_part_(double start, double end, double reserved, bool adjust);
    double to_walked_(double position) const;
    void append_vertices_(std::size_t old_segment, double old_position,
                          std::vector<Point_2D>& out) const;

    std::vector<Point_2D> points_;
    std::vector<double> distances_; // of each point from the start
    std::vector<Part> parts_;
    double period_ = 0;
    double walked_length_ = 0;
    double tolerance_ = 0;

    std::size_t segment_ = 0;
    std::size_t part_ = 0;
    double walked_ = 0;
    double position_ = 0;
    bool path_end_ = true;

    bool has_window_ = false;
    std::vector<Geometry::Envelope_1D> seen_; // the stretches within the window, the last one first

    std::vector<Point_2D> stretch_;
    std::shared_ptr<Polyline> scratch_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer

#pragma once

#include "core/geometry/model/segment.h"

#include <atomic>

namespace Vorl_runtimecore::Geometry {

// The curves alive in the process: every curve object counts itself, and multipaths add those that
// they store. Only bounds the size of Curve_data_cache_2d, so relaxed operations do.
inline std::atomic<std::int64_t> st_total_curve_count = 0;

// What Cubic_bezier and Elliptic_arc have in common.
class Curve_segment : public Segment {
public:
    bool is_curve() const final { return true; }
    Envelope_1D query_interval(Semantics semantics, int ordinate) const final;

    // Throws the not-implemented error.
    void apply_transformation(const Transformation_3D& transformation) final;
    using Segment::apply_transformation;

    bool is_intersecting_point_(Point_2D point, double tolerance, bool exclude_start) const final;

    // NaN for a y that the curve does not reach.
    double intersection_of_y_monotonic_with_axis_x(double y, double x_parallel) const final;

    // Throws the invalid-argument error for a capacity below 2.
    int get_y_monotonic_parts_impl_(Segment_buffer* parts, int capacity) const final;

protected:
    using Segment::Segment;

    double length_fraction_(double t) const final;

private:
    struct Counted {
        Counted() { st_total_curve_count.fetch_add(1, std::memory_order_relaxed); }
        Counted(const Counted&) : Counted() {}
        Counted& operator=(const Counted&) = default;
        ~Counted() { st_total_curve_count.fetch_sub(1, std::memory_order_relaxed); }
    };
    [[no_unique_address]] Counted counted_;
};

} // namespace Vorl_runtimecore::Geometry

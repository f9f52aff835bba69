#pragma once

#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/edit_shape.h"

#include <bit>

namespace Vorl_runtimecore::Geometry {

// Enumerates the pairs of an edit shape's segments whose boxes are at most a tolerance apart.
//
// Segments that follow each other lie near each other, so only short runs of them go into the box
// index. That is several times faster than a plane sweep on map data, but quadratic among many long
// slanted segments, whose boxes overlap although they do not meet: there the search gives up.
class Segment_pairs {
public:
    // Bottom-up, whichever way the path runs, so that coincident segments compute alike.
    struct Item {
        Point_2D low, high;
        Edit_shape::Handle vertex; // where the segment starts in its path
    };

    // With `with_points`, the vertices of multipoints take part as segments without length.
    Segment_pairs(const Edit_shape& shape, double tolerance, bool with_points);

    // Calls `visit(a, b)` until that returns false. Returns false if it gave up before either end.
    template <class Visitor>
    bool for_each(Progress_tracker* tracker, Visitor visit) const;

private:
    static constexpr int run_length_ = 8;
    static constexpr std::int64_t max_runs_to_scan_ = 48;

    struct Run {
        Envelope_2D box;
        std::int32_t first; // of its points, which are one more than its segments
        std::int32_t size;
    };

    void add_path_(const Edit_shape& shape, Edit_shape::Handle path);
    void add_run_(std::int64_t first, std::int64_t size);

    Envelope_2D box_(std::int32_t i) const {
        return Envelope_2D::from_corners(points_[i], points_[i + 1]);
    }
    Item item_(std::int32_t i) const {
        const bool rises = points_[i].compare(points_[i + 1]) <= 0;
        return {points_[i + !rises], points_[i + rises], vertices_[i]};
    }
    bool are_near_(const Envelope_2D& a, const Envelope_2D& b) const {
        return std::max(std::max(a.xmin - b.xmax, b.xmin - a.xmax),
                        std::max(a.ymin - b.ymax, b.ymin - a.ymax)) <= tolerance_;
    }

    // A bit for each segment of the run that is near the box.
    unsigned select_(const Run& run, const Envelope_2D& box) const {
        unsigned near = 0;
        for (int i = 0; i < run.size; ++i)
            near |= unsigned{are_near_(box_(run.first + i), box)} << i;
        return near;
    }

    // Whether segment i and the next turn by at most a right angle and are not short: they then
    // meet in their common vertex only.
    bool leads_on_(std::int32_t i) const {
        const Point_2D in = points_[i + 1] - points_[i], out = points_[i + 2] - points_[i + 1];
        return in.dot_product(out) >= 0 &&
               std::min(in.sqr_length(), out.sqr_length()) > 4 * tolerance_ * tolerance_;
    }

    template <class Visitor>
    bool visit_within_(const Run& run, Visitor& visit) const;
    template <class Visitor>
    bool visit_between_(const Run& a, const Run& b, std::int64_t& budget, Visitor& visit) const;

    double tolerance_;
    Dynamic_array<Point_2D, 64> points_;
    Dynamic_array<std::int32_t, 64> vertices_;
    Dynamic_array<Run, 16> runs_;
};

template <class Visitor>
bool Segment_pairs::visit_within_(const Run& run, Visitor& visit) const {
    Envelope_2D boxes[run_length_];
    for (int i = 0; i < run.size; ++i) {
        const std::int32_t segment = run.first + i;
        boxes[i] = box_(segment);
        if (i > 0 && !leads_on_(segment - 1) && !visit(item_(segment - 1), item_(segment)))
            return false;
        for (int j = 0; j < i - 1; ++j) {
            if (are_near_(boxes[j], boxes[i]) && !visit(item_(run.first + j), item_(segment)))
                return false;
        }
    }
    return true;
}

template <class Visitor>
bool Segment_pairs::visit_between_(const Run& a, const Run& b, std::int64_t& budget,
                                   Visitor& visit) const {
    --budget;
    const unsigned of_a = select_(a, b.box);
    if (of_a == 0)
        return true;
    const unsigned of_b = select_(b, a.box);
    std::uint64_t pairs = 0; // gathered as bits: a branch for each would be hard to predict
    for (unsigned rest_of_a = of_a; rest_of_a != 0; rest_of_a &= rest_of_a - 1) {
        for (unsigned rest_of_b = of_b; rest_of_b != 0; rest_of_b &= rest_of_b - 1) {
            const int i = std::countr_zero(rest_of_a), j = std::countr_zero(rest_of_b);
            pairs |= std::uint64_t{are_near_(box_(a.first + i), box_(b.first + j))}
                     << (i * run_length_ + j);
        }
    }
    for (; pairs != 0; pairs &= pairs - 1) {
        const std::int32_t i = a.first + std::countr_zero(pairs) / run_length_;
        const std::int32_t j = b.first + std::countr_zero(pairs) % run_length_;
        if (std::abs(i - j) == 1 && leads_on_(std::min(i, j)))
            continue;
        --budget;
        if (!visit(item_(i), item_(j)))
            return false;
    }
    return true;
}

template <class Visitor>
bool Segment_pairs::for_each(Progress_tracker* tracker, Visitor visit) const {
    geometry_progress(tracker);
    for (const Run& run : runs_) {
        if (!visit_within_(run, visit))
            return true;
    }

    // In pairs: about what a sweep costs, and enough that small shapes never need one.
    std::int64_t budget = 128 * points_.size() + (1 << 18);
    if (runs_.size() <= max_runs_to_scan_) {
        for (const Run* a = runs_.begin(); a != runs_.end(); ++a) {
            for (const Run* b = a + 1; b != runs_.end(); ++b) {
                if (are_near_(a->box, b->box) && !visit_between_(*a, *b, budget, visit))
                    return true;
            }
        }
        return true;
    }

    Envelope_2D_intersector_impl index;
    index.set_tolerance(tolerance_);
    index.start_construction();
    for (std::int64_t i = 0; i < runs_.size(); ++i)
        index.add_envelope(i, runs_[i].box);
    index.end_construction();
    for (std::int64_t pairs = 1; index.next(); ++pairs) {
        if (!visit_between_(runs_[index.get_handle_a()], runs_[index.get_handle_b()], budget,
                            visit))
            return true;
        if (budget < 0)
            return false;
        if (pairs % 4096 == 0)
            geometry_progress(tracker);
    }
    return true;
}

} // namespace Vorl_runtimecore::Geometry

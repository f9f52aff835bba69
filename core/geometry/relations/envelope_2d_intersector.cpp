/*
 * Finds pairs of boxes that come within the tolerance of each other, in one set or between two. A
 * set is filled between `start_` and `end_`; then `next` is called until it returns false. Its
 * first call picks brute force for small sets and a sweep otherwise. Either way, one step takes
 * one box as the probe and collects its partners in `hits_`, which `next` hands out singly. The
 * sweep runs from the highest top downwards, and a box becomes active only after its own turn as
 * probe.
 */
#include "core/geometry/relations/envelope_2d_intersector.h"

#include "core/geometry/relations/bucket_sort.h"

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr std::size_t min_boxes_to_sweep = 10;
constexpr std::size_t max_boxes_to_scan = 96;

} // namespace

void Envelope_2D_intersector_impl::Box_set::start_sweep() {
    waiting_.clear();
    waiting_.reserve(boxes.size());
    for (std::int64_t handle = 0; handle < std::ssize(boxes); ++handle) {
        const Envelope_2D& box = boxes[handle];
        // Drops inverted boxes and those with a NaN, for which the comparisons are false. The
        // sweep never sees them.
        if (box.xmin <= box.xmax && box.ymin <= box.ymax)
            waiting_.push_back({box.ymax, handle});
    }
    // Ascending order puts the highest top at the back, where it can be popped cheaply.
    Bucket_sort::sort_by(
        std::span(waiting_), [](const Waiting& box) { return box.top; },
        [](const Waiting& a, const Waiting& b) { return a.top < b.top; });
    recent_.clear();
    tree_.start_construction();
    tree_built_ = false;
}

void Envelope_2D_intersector_impl::Box_set::activate_next() {
    const Envelope_2D& box = boxes[next_handle()];
    recent_.push_back({box.xmin, box.xmax, box.ymin, next_handle()});
    waiting_.pop_back();

    // Sorted by height, the boxes lie scattered over memory.
    constexpr std::size_t lookahead = 8;
    if (waiting_.size() >= lookahead)
        __builtin_prefetch(&boxes[waiting_[waiting_.size() - lookahead].handle]);
}

// Probes must come with falling tops. An active box whose bottom is above the probe's top can then
// meet no later probe and is dropped for good: with a probe top of 5, a bottom of 6 is out. Active
// boxes started no lower than the probe, so their tops need no test.
void Envelope_2D_intersector_impl::Box_set::collect(const Envelope_2D& probe,
                                                    std::vector<std::int64_t>& hits) {
    if (tree_.size() > 0) {
        auto candidates = tree_.get_iterator({probe.xmin, probe.xmax}, 0);
        for (std::int64_t handle; (handle = candidates.next()) != -1;) {
            if (boxes[handle].ymin > probe.ymax)
                tree_.remove(handle);
            else
                hits.push_back(handle);
        }
    }

    std::size_t kept = 0;
    for (const Active box : recent_) {
        const bool alive = box.ymin <= probe.ymax;
        // Compacts in place without branches: a dead box is overwritten by the next one, as `kept`
        // did not advance. This is why the loop works on a copy.
        recent_[kept] = box;
        kept += alive;
        if (alive & (box.xmin <= probe.xmax) & (box.xmax >= probe.xmin))
            hits.push_back(box.handle);
    }
    recent_.resize(kept);
    // Done after both searches, so that one probe cannot find a box in the list and again in the
    // tree.
    if (kept > max_boxes_to_scan)
        move_recent_into_tree_();
}

void Envelope_2D_intersector_impl::Box_set::move_recent_into_tree_() {
    if (!tree_built_) {
        // Intervals of all boxes go in, even of dropped ones, so that interval numbers match box
        // handles.
        for (const Envelope_2D& box : boxes)
            tree_.add_interval({box.xmin, box.xmax});
        tree_.end_construction();
        tree_built_ = true;
    }
    for (const Active& box : recent_)
        tree_.insert(box.handle);
    recent_.clear();
}

bool Envelope_2D_intersector_impl::next() {
    if (method_ == Method::undecided)
        choose_method_();
    // A probe may have no partners, so steps are taken until one yields a hit or the method runs
    // out.
    while (hits_.empty()) {
        if (method_ == Method::finished ||
            !(method_ == Method::sweep ? advance_sweep_() : advance_brute_force_())) {
            method_ = Method::finished;
            handle_a_ = handle_b_ = -1;
            return false;
        }
    }
    handle_a_ = probe_;
    handle_b_ = hits_.back();
    hits_.pop_back();
    // Keeps `handle_a_` on the red side whichever set the probe came from.
    if (probe_is_blue_)
        std::swap(handle_a_, handle_b_);
    return true;
}

void Envelope_2D_intersector_impl::start_(Construction construction) {
    open_ = construction;
    // Until `end_` is called, `next` finds nothing.
    method_ = Method::finished;
    hits_.clear();
    set_of_(construction).boxes.clear();
    set_of_(construction).elements.clear();
}

void Envelope_2D_intersector_impl::add_(Construction construction, std::int64_t element,
                                        const Envelope_2D& box) {
    if (open_ != construction)
        throw_invalid_call_exception();
    set_of_(construction).boxes.push_back(box);
    set_of_(construction).elements.push_back(element);
}

void Envelope_2D_intersector_impl::end_(Construction construction) {
    if (open_ != construction)
        throw_invalid_call_exception();
    open_ = Construction::none;
    single_ = construction == Construction::single;
    method_ = Method::undecided;
}

void Envelope_2D_intersector_impl::choose_method_() {
    probe_ = std::ssize(red_.boxes);
    probe_is_blue_ = false;
    if (red_.boxes.size() < min_boxes_to_sweep ||
        (!single_ && blue_.boxes.size() < min_boxes_to_sweep)) {
        method_ = Method::brute_force;
        return;
    }
    red_.start_sweep();
    if (!single_)
        blue_.start_sweep();
    method_ = Method::sweep;
}

bool Envelope_2D_intersector_impl::advance_brute_force_() {
    if (--probe_ < 0)
        return false;
    const Envelope_2D probe = red_.boxes[probe_].get_inflated(tolerance_, tolerance_);
    // Within one set, only lower handles are tested, so a pair comes up once and no box meets
    // itself. Four boxes take 3 + 2 + 1 + 0 = 6 tests.
    const std::span others = single_ ? std::span(red_.boxes).first(probe_) : std::span(blue_.boxes);
    for (std::int64_t handle = 0; handle < std::ssize(others); ++handle) {
        if (probe.is_intersecting(others[handle]))
            hits_.push_back(handle);
    }
    return true;
}

bool Envelope_2D_intersector_impl::advance_sweep_() {
    if (!single_ && (red_.is_exhausted() || blue_.is_exhausted()))
        return false;
    // Merges the two sorted lists by the higher top, red first on a tie. This gives `collect` the
    // falling order it needs.
    probe_is_blue_ = !single_ && blue_.has_waiting() &&
                     (!red_.has_waiting() || blue_.next_top() > red_.next_top());
    Box_set& own = probe_is_blue_ ? blue_ : red_;
    Box_set& other = single_ || probe_is_blue_ ? red_ : blue_;
    if (!own.has_waiting())
        return false;
    probe_ = own.next_handle();
    const Envelope_2D probe = own.boxes[probe_].get_inflated(tolerance_, tolerance_);
    if (!probe.is_empty())
        other.collect(probe, hits_);
    // Must follow `collect`: within a single set the probe would otherwise find itself.
    own.activate_next();
    return true;
}

} // namespace Vorl_runtimecore::Geometry

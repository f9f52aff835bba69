/*
 * Finds the pairs of boxes that come within a tolerance of each other, one probe box at a time as
 * `next` is called. Small inputs go through a plain double loop; larger ones through a line that
 * sweeps down by upper edge, where each probe is tested against the boxes already passed and then
 * joins them. These active boxes sit in lists by vertical strip, and crowded lists spill into an
 * interval tree. Construction only gathers boxes; the first `next` after it picks the method and
 * sets up its state.
 */
#include "core/geometry/indexes/envelope_2d_intersector.h"

#include "core/geometry/indexes/bucket_sort.h"

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr std::size_t min_boxes_to_sweep = 10;
constexpr std::size_t max_boxes_to_scan = 128;

} // namespace

void Envelope_2D_intersector_impl::Box_set::start_sweep(const Strips& strips) {
    bottom_ = positive_infinity;
    waiting_.clear();
    waiting_.reserve(boxes.size());
    for (std::int64_t handle = 0; handle < std::ssize(boxes); ++handle) {
        const Envelope_2D& box = boxes[handle];
        // Empty boxes and boxes with a NaN edge fail these comparisons, so they become neither
        // probes nor active boxes. A set of only such boxes keeps an infinite bottom_, which ends
        // the sweep at the other set's first probe.
        if (box.xmin <= box.xmax && box.ymin <= box.ymax) {
            waiting_.push_back({box.ymax, handle});
            bottom_ = std::min(bottom_, box.ymin);
        }
    }
    Bucket_sort::sort_by(
        std::span(waiting_), [](const Waiting& box) { return box.top; },
        [](const Waiting& a, const Waiting& b) { return a.top < b.top; });
    strips_ = strips;
    lists_.assign(strips.count, {});
    tree_.start_construction();
    moved_.clear();
}

void Envelope_2D_intersector_impl::Box_set::activate_next() {
    const Envelope_2D& box = boxes[next_handle()];
    for (int strip = strips_.at(box.xmin), last = strips_.at(box.xmax); strip <= last; ++strip)
        lists_[strip].push_back({box.xmin, box.xmax, box.ymin, next_handle()});
    waiting_.pop_back();

    // Sorted by height, the boxes lie scattered over memory.
    constexpr std::size_t lookahead = 8;
    if (waiting_.size() >= lookahead)
        __builtin_prefetch(&boxes[waiting_[waiting_.size() - lookahead].handle]);
}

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

    const int first = strips_.at(probe.xmin), last = strips_.at(probe.xmax);
    // For a probe in strips 4 to 7, a box in strips 2 to 5 counts in strip 4 only, and one in
    // strips 5 to 6 in strip 5 only. A moved box may still be listed in other strips, but the tree
    // answers for it.
    for (int strip = first; strip <= last; ++strip) {
        std::vector<Active>& list = lists_[strip];
        std::size_t kept = 0;
        // Survivors are packed to the front while reading. `kept` never passes the read position,
        // so no unread box is overwritten.
        for (const Active box : list) {
            const bool alive = box.ymin <= probe.ymax;
            list[kept] = box;
            kept += alive;
            // A pair counts in the first strip that its two boxes share.
            if ((alive & (box.xmin <= probe.xmax) & (box.xmax >= probe.xmin)) &&
                (strip == first || strip == strips_.at(box.xmin)) && !was_moved_(box.handle))
                hits.push_back(box.handle);
        }
        list.resize(kept);
    }
    for (int strip = first; strip <= last; ++strip) {
        if (lists_[strip].size() > max_boxes_to_scan)
            move_into_tree_(lists_[strip]);
    }
}

void Envelope_2D_intersector_impl::Box_set::move_into_tree_(std::vector<Active>& list) {
    // The tree knows intervals by the order they were added, so all boxes go in, empty and waiting
    // ones too, to make its index equal the handle. None is active until inserted.
    if (moved_.empty()) {
        for (const Envelope_2D& box : boxes)
            tree_.add_interval({box.xmin, box.xmax});
        tree_.end_construction();
        moved_.resize(boxes.size());
    }
    for (const Active& box : list) {
        // moved_ stays set after the tree drops a box, so a stale copy in another strip's list
        // cannot bring it back.
        if (!moved_[box.handle])
            tree_.insert(box.handle);
        moved_[box.handle] = true;
    }
    list.clear();
}

bool Envelope_2D_intersector_impl::next() {
    if (method_ == Method::undecided)
        choose_method_();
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
    if (probe_is_blue_)
        std::swap(handle_a_, handle_b_);
    return true;
}

void Envelope_2D_intersector_impl::start_(Construction construction) {
    open_ = construction;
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
    // One past the last red box, since the double loop decrements before it reads.
    probe_ = std::ssize(red_.boxes);
    probe_is_blue_ = false;
    if (red_.boxes.size() < min_boxes_to_sweep ||
        (!single_ && blue_.boxes.size() < min_boxes_to_sweep)) {
        method_ = Method::brute_force;
        return;
    }
    const Strips strips = choose_strips_();
    red_.start_sweep(strips);
    if (!single_)
        blue_.start_sweep(strips);
    method_ = Method::sweep;
}

// Several times as wide as the average box, so that most boxes meet one strip.
Envelope_2D_intersector_impl::Strips Envelope_2D_intersector_impl::choose_strips_() const {
    Envelope_1D range;
    double widths = 0, box_count = 0;
    for (const auto& boxes :
         {std::span(red_.boxes), std::span(blue_.boxes).first(single_ ? 0 : blue_.boxes.size())}) {
        for (const Envelope_2D& box : boxes) {
            range.merge(Envelope_1D{box.xmin, box.xmax});
            widths += box.is_empty() ? 0 : box.get_width() + 2 * tolerance_;
            ++box_count;
        }
    }
    // Ten thousand boxes averaging 2 wide over a range of 1000 would allow 1000 / (4 * 2) = 125
    // strips, but the root caps them at 100 / 4 = 25, each 40 wide.
    const double count = std::floor(
        std::min(range.get_width() * box_count / (4 * widths), std::sqrt(box_count) / 4));
    // Negated to catch NaN too, which comes from 0 / 0 when zero-width boxes share one x and the
    // tolerance is zero. The default is a single strip.
    if (!(count >= 2))
        return {};
    return {range.vmin, count / range.get_width(), static_cast<int>(count)};
}

bool Envelope_2D_intersector_impl::advance_brute_force_() {
    if (--probe_ < 0)
        return false;
    const Envelope_2D probe = red_.boxes[probe_].get_inflated(tolerance_, tolerance_);
    // Within one set the probe meets only lower handles, so no pair comes twice and no box meets
    // itself.
    const std::span others = single_ ? std::span(red_.boxes).first(probe_) : std::span(blue_.boxes);
    for (std::int64_t handle = 0; handle < std::ssize(others); ++handle) {
        if (probe.is_intersecting(others[handle]))
            hits_.push_back(handle);
    }
    return true;
}

bool Envelope_2D_intersector_impl::advance_sweep_() {
    // The higher waiting top goes next, red on a tie.
    probe_is_blue_ = !single_ && blue_.has_waiting() &&
                     (!red_.has_waiting() || blue_.next_top() > red_.next_top());
    Box_set& own = probe_is_blue_ ? blue_ : red_;
    Box_set& other = single_ || probe_is_blue_ ? red_ : blue_;
    if (!own.has_waiting())
        return false;
    probe_ = own.next_handle();
    const Envelope_2D probe = own.boxes[probe_].get_inflated(tolerance_, tolerance_);
    // The whole other set lies above this probe and so above every later one; no pair can follow.
    if (other.lies_above(probe.ymax))
        return false;
    if (!probe.is_empty())
        other.collect(probe, hits_);
    // Only after collecting, or a box of a single set would be paired with itself.
    own.activate_next();
    return true;
}

} // namespace Vorl_runtimecore::Geometry

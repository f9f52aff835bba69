/*
 * Finds the intervals that meet a query by walking an array sorted by lower end, with an eightfold
 * tree of upper ends laid over it. end_construction fixes the order and sizes the levels; after
 * that, inserting and removing only change upper ends along one path to the top. find_ goes down
 * through slots that reach far enough right and stops at the first lower end beyond the query.
 */
#include "core/geometry/indexes/interval_tree.h"

#include "core/geometry/indexes/bucket_sort.h"

namespace Vorl_runtimecore::Geometry {

std::int64_t Interval_tree_impl::Interval_tree_iterator_impl::next() {
    if (tree_->state_ != State::constructed)
        throw_invalid_call_exception();
    if (position_ != -1)
        position_ = tree_->find_(position_, query_);
    return position_ == -1 ? -1 : tree_->entries_[position_++].interval;
}

void Interval_tree_impl::start_construction() {
    state_ = State::constructing;
    size_ = 0;
    entries_.clear();
}

void Interval_tree_impl::add_interval(const Envelope_1D& interval) {
    if (state_ != State::constructing)
        throw_invalid_call_exception();
    // An empty interval needs a place in the order too: the last.
    const Envelope_1D range = interval.vmin <= interval.vmax
                                  ? interval
                                  : Envelope_1D{positive_infinity, positive_infinity};
    entries_.push_back({range, std::ssize(entries_)});
}

void Interval_tree_impl::add_interval(double a, double b) {
    Envelope_1D interval;
    interval.set_coords(a, b);
    add_interval(interval);
}

void Interval_tree_impl::end_construction() {
    if (state_ != State::constructing)
        throw_invalid_call_exception();
    Bucket_sort::sort_by(
        std::span(entries_), [](const Entry& entry) { return entry.range.vmin; },
        [](const Entry& a, const Entry& b) { return a.range.vmin < b.range.vmin; });
    const std::int64_t count = std::ssize(entries_);
    position_of_.resize(count);
    for (std::int64_t position = 0; position < count; ++position)
        position_of_[entries_[position].interval] = position;

    reach_.clear();
    // For 100 intervals the levels get 13, 2 and 1 groups, so 104, 16 and 8 slots. Slot n of a
    // level stands for slots 8n to 8n + 7 of the one below. Without intervals there is one level
    // with no slots, and find_ ends at once.
    std::int64_t groups = count;
    do {
        groups = (groups + fan_ - 1) / fan_;
        reach_.emplace_back(groups * fan_, quiet_nan);
    } while (groups > 1);

    for (std::int64_t position = 0; !insert_and_remove_ && position < count; ++position)
        activate_(position);
    state_ = State::constructed;
}

void Interval_tree_impl::insert(std::int64_t interval) {
    check_changeable_();
    activate_(position_of_[interval]);
}

void Interval_tree_impl::remove(std::int64_t interval) {
    check_changeable_();
    if (interval < 0 || interval >= std::ssize(entries_) ||
        std::isnan(reach_[0][position_of_[interval]]))
        throw_invalid_argument_exception("the interval does not exist in the interval tree");
    std::int64_t node = position_of_[interval];
    const double removed = std::exchange(reach_[0][node], quiet_nan);
    --size_;
    for (std::size_t level = 1; level < reach_.size(); ++level) {
        node >>= fan_bits_;
        // Another interval set the maximum here, so this slot and those above it stay right.
        if (reach_[level][node] != removed)
            break;
        double highest = -positive_infinity;
        bool occupied = false;
        for (const double reach : std::span(&reach_[level - 1][node * fan_], fan_)) {
            // With the arguments in this order, std::max keeps `highest` when `reach` is NaN.
            highest = std::max(highest, reach);
            occupied |= !std::isnan(reach);
        }
        reach_[level][node] = occupied ? highest : quiet_nan;
    }
}

void Interval_tree_impl::reset() {
    if (!insert_and_remove_)
        throw_invalid_call_exception();
    for (std::vector<double>& level : reach_)
        std::ranges::fill(level, quiet_nan);
    size_ = 0;
}

void Interval_tree_impl::check_changeable_() const {
    if (!insert_and_remove_ || state_ != State::constructed)
        throw_invalid_call_exception();
}

void Interval_tree_impl::activate_(std::int64_t position) {
    const double high = entries_[position].range.vmax;
    for (std::vector<double>& level : reach_) {
        // False for NaN, so an empty slot takes the value. Where a slot already reaches as far,
        // all those above it do too.
        if (level[position] >= high)
            break;
        level[position] = high;
        position >>= fan_bits_;
    }
    ++size_;
}

std::int64_t Interval_tree_impl::find_(std::int64_t from, const Envelope_1D& query) const {
    const int top = static_cast<int>(reach_.size()) - 1;
    // A search from 0 begins at the top; one that resumes behind a hit begins among the entries
    // and climbs as needed.
    int level = from == 0 ? top : 0;
    std::int64_t node = from;
    while (node < std::ssize(reach_[level])) {
        const double* reach = reach_[level].data();
        const std::int64_t group_end = (node | (fan_ - 1)) + 1;
        while (node < group_end && !(reach[node] >= query.vmin))
            ++node;
        if (node == group_end) {
            if (level == top)
                break;
            // Past the end of a group, go on behind its parent: after slots 8 to 15, node 16
            // becomes 2, the neighbour of parent 1.
            node >>= fan_bits_;
            ++level;
            continue;
        }
        // Lower ends only rise from here on.
        const double low = entries_[node << (level * fan_bits_)].range.vmin;
        // No later entry can begin within the query either. The second test stops at the empty
        // intervals, stored at infinity, which a query without an upper bound would otherwise
        // accept.
        if (!(low <= query.vmax) || low == positive_infinity)
            break;
        if (level == 0)
            return node;
        node <<= fan_bits_;
        --level;
    }
    return -1;
}

} // namespace Vorl_runtimecore::Geometry

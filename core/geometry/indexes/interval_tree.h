#pragma once

#include "core/geometry/model/envelope_1d.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// Finds those of a fixed set of closed intervals that meet a query. Intervals are known by their
// index, which counts them as they were added; empty ones are never found.
//
// A static tree holds all its intervals once constructed. One made for `insert_and_remove` starts
// empty, and its intervals come and go in logarithmic time. Calls out of this order throw the
// invalid-call error.
class Interval_tree_impl {
public:
    // Yields the hits in the order of their lower ends. The tree must outlive it; intervals that it
    // has yielded may be removed meanwhile.
    class Interval_tree_iterator_impl {
    public:
        explicit Interval_tree_iterator_impl(const Interval_tree_impl& tree) : tree_(&tree) {}

        void reset_iterator(const Envelope_1D& query, double tolerance) {
            query_ = {query.vmin - tolerance, query.vmax + tolerance};
            position_ = 0;
        }
        void reset_iterator(double value, double tolerance) {
            reset_iterator({value, value}, tolerance);
        }

        // -1 after the last hit.
        std::int64_t next();

    private:
        const Interval_tree_impl* tree_;
        Envelope_1D query_;
        std::int64_t position_ = -1;
    };

    explicit Interval_tree_impl(bool insert_and_remove) : insert_and_remove_(insert_and_remove) {}

    // Discards everything.
    void start_construction();
    void add_interval(const Envelope_1D& interval);

    // The ends in any order.
    void add_interval(double a, double b);
    void end_construction();

    // The interval must not be in the tree yet.
    void insert(std::int64_t interval);

    // Throws the invalid-argument error when the interval is not in the tree.
    void remove(std::int64_t interval);

    // Removes all intervals; they can be inserted again.
    void reset();

    // The intervals that are in the tree.
    std::int64_t size() const { return size_; }

    // Without a query it yields nothing until reset.
    Interval_tree_iterator_impl get_iterator() const { return Interval_tree_iterator_impl(*this); }
    Interval_tree_iterator_impl get_iterator(const Envelope_1D& query, double tolerance) const {
        Interval_tree_iterator_impl iterator(*this);
        iterator.reset_iterator(query, tolerance);
        return iterator;
    }
    Interval_tree_iterator_impl get_iterator(double value, double tolerance) const {
        return get_iterator({value, value}, tolerance);
    }

private:
    enum class State { fresh, constructing, constructed };

    struct Entry {
        Envelope_1D range;
        std::int64_t interval;
    };

    static constexpr int fan_bits_ = 3;
    static constexpr std::int64_t fan_ = 1 << fan_bits_;

    void check_changeable_() const;
    void activate_(std::int64_t position);

    // The first position from `from` on whose interval is in the tree and meets the query, or -1.
    std::int64_t find_(std::int64_t from, const Envelope_1D& query) const;

    bool insert_and_remove_;
    State state_ = State::fresh;
    std::int64_t size_ = 0;
    std::vector<Entry> entries_; // by lower end, once constructed
    std::vector<std::int64_t> position_of_;

    // Level 0 has the upper end of each entry that is in the tree, each level above the highest of
    // `fan_` values below; NaN where there is none. The top level is one such group.
    std::vector<std::vector<double>> reach_;
};

} // namespace Vorl_runtimecore::Geometry

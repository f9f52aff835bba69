#pragma once

#include "core/geometry/topology/strided_index_type_collection.h"

namespace Vorl_runtimecore::Geometry {

// Balanced search trees of 64-bit elements in the order of a comparator: the status of a plane
// sweep. Method: Seidel and Aragon, "Randomized search trees", 1996, with repeatable priorities.
//
// Nodes are also linked in sorted order, so neighbours cost nothing, and their handles stay valid
// until they are deleted; -1 means none. One object holds any number of trees; `tree` -1 is the
// default one.
class Treap {
public:
    class Comparator {
    public:
        // The notifications below are sent only with `notify`; they let a comparator drop what it
        // has cached about an element.
        explicit Comparator(bool notify = false) : notify_(notify) {}
        virtual ~Comparator() = default;

        // Negative, zero or positive as `element` sorts before, with or after the node's element.
        virtual int compare(const Treap& treap, std::int64_t element, std::int64_t node) = 0;

        virtual void on_delete(std::int64_t /*element*/) {}
        virtual void on_set(std::int64_t /*old_element*/) {}
        virtual void on_end_search(std::int64_t /*element_not_found*/) {}
        virtual void on_add_unique_element_failed(std::int64_t /*element*/) {}

        bool wants_notifications() const { return notify_; }

    private:
        bool notify_;
    };

    // Searches for something that is no element, such as a point.
    class Moniker_comparator {
    public:
        virtual ~Moniker_comparator() = default;

        // Negative, zero or positive as the probe sorts before, with or after the node's element.
        virtual int compare(const Treap& treap, std::int64_t node) = 0;
    };

    static constexpr std::int64_t max_priority() { return 0x3FFFFFFFFFFFFFFF; }

    // Needed by everything that compares.
    void set_comparator(std::shared_ptr<Comparator> comparator) {
        comparator_ = std::move(comparator);
    }

    void set_capacity(std::int64_t record_count) { pool_.set_capacity(record_count); }

    // Drops all trees, without notifications.
    void clear();
    std::int64_t estimate_memory_size() const {
        return sizeof *this + pool_.estimate_memory_size();
    }

    // `data` is the owner's. Deleting a tree leaves its nodes in the pool until `clear`.
    std::int64_t create_treap(std::int64_t data);
    void delete_treap(std::int64_t tree) { pool_.delete_element(tree); }

    // All insertions return the new node. An element goes behind those it equals.
    std::int64_t add_element(std::int64_t element, std::int64_t tree = -1) {
        return add_from_root_(element, false, tree);
    }

    // -1 when there is an equal element, whose node `get_duplicate_element` then gives.
    std::int64_t add_unique_element(std::int64_t element, std::int64_t tree = -1) {
        return add_from_root_(element, true, tree);
    }

    // Inserts between two neighbours (-1 at an end) without a search. With `compare` the element is
    // compared with both, and with `unique` too it is refused when it equals one.
    std::int64_t add_element_at_position(std::int64_t prev, std::int64_t next, std::int64_t element,
                                         bool unique, bool compare, std::int64_t tree = -1);

    // Appends without comparing.
    std::int64_t add_biggest_element(std::int64_t element, std::int64_t tree = -1) {
        return add_element_at_position(get_last(tree), -1, element, false, false, tree);
    }

    void delete_node(std::int64_t node, std::int64_t tree = -1);

    // The node stays where it is: the caller keeps the order.
    void set_element(std::int64_t node, std::int64_t element);

    // A node with an equal element.
    std::int64_t search(std::int64_t element, std::int64_t tree = -1) const;

    // A node equal to the probe, else the last one before it (lower) or the first one behind it.
    std::int64_t search_lower_bound(Moniker_comparator& probe, std::int64_t tree = -1) const;
    std::int64_t search_upper_bound(Moniker_comparator& probe, std::int64_t tree = -1) const;

    std::int64_t get_root(std::int64_t tree = -1) const { return tree_field_(tree, root_); }
    std::int64_t get_first(std::int64_t tree = -1) const { return tree_field_(tree, first_); }
    std::int64_t get_last(std::int64_t tree = -1) const { return tree_field_(tree, last_); }
    std::int64_t get_duplicate_element(std::int64_t tree = -1) const {
        return tree_field_(tree, duplicate_);
    }
    std::int64_t get_treap_data(std::int64_t tree = -1) const { return tree_field_(tree, data_); }
    std::int64_t size(std::int64_t tree = -1) const {
        return std::max<std::int64_t>(tree_field_(tree, size_), 0);
    }

    // In nodes.
    std::int64_t get_max_depth(std::int64_t tree = -1) const {
        return depth_below_(get_root(tree));
    }

    static bool is_valid_node(std::int64_t node) { return Pool::is_valid_element(node); }
    static std::int64_t get_left(std::int64_t node) { return Pool::get_field(node, left_); }
    static std::int64_t get_right(std::int64_t node) { return Pool::get_field(node, right_); }
    static std::int64_t get_parent(std::int64_t node) { return Pool::get_field(node, parent_); }
    static std::int64_t get_prev(std::int64_t node) { return Pool::get_field(node, prev_); }
    static std::int64_t get_next(std::int64_t node) { return Pool::get_field(node, next_); }
    static std::int64_t get_element(std::int64_t node) { return Pool::get_field(node, element_); }

private:
    using Pool = Strided_index_type_collection;
    enum Node_field { left_, right_, parent_, element_, priority_, prev_, next_, field_count_ };
    enum Tree_field { root_, first_, last_, duplicate_, size_, data_ };

    std::int64_t tree_field_(std::int64_t tree, Tree_field field) const {
        const std::int64_t header = tree == -1 ? default_tree_ : tree;
        return header == -1 ? -1 : Pool::get_field(header, field);
    }
    static std::int64_t priority_of_(std::int64_t node) { return Pool::get_field(node, priority_); }
    static std::int64_t depth_below_(std::int64_t node);
    static void replace_child_(std::int64_t parent, std::int64_t old_child, std::int64_t child,
                               std::int64_t header);
    static void rotate_up_(std::int64_t node, std::int64_t header);

    bool notifies_() const { return comparator_ && comparator_->wants_notifications(); }
    std::int64_t header_of_(std::int64_t tree);
    std::int64_t add_from_root_(std::int64_t element, bool unique, std::int64_t tree);
    std::int64_t add_between_(std::int64_t prev, std::int64_t next, std::int64_t element,
                              std::int64_t header);
    std::int64_t refuse_(std::int64_t element, std::int64_t duplicate, std::int64_t header);

    Pool pool_{field_count_};
    std::shared_ptr<Comparator> comparator_;
    std::int64_t default_tree_ = -1;
    std::uint64_t random_ = 124234251;
};

} // namespace Vorl_runtimecore::Geometry

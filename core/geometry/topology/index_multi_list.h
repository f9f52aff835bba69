#pragma once

#include "core/geometry/topology/index_list_chain.h"

namespace Vorl_runtimecore::Geometry {

// Any number of singly linked lists of 64-bit elements in one pool. Handles of lists and nodes stay
// valid until deleted and are not checked; -1 means none.
class Index_multi_list {
public:
    // Without `keep_list_chain` lists are smaller, but cannot be enumerated.
    explicit Index_multi_list(bool keep_list_chain = true)
        : lists_(keep_list_chain ? 4 : 2), keeps_chain_(keep_list_chain) {}

    std::int64_t create_list() {
        const std::int64_t list = lists_.new_element();
        if (keeps_chain_)
            chain_.add(list);
        return list;
    }

    // With its nodes.
    void delete_list(std::int64_t list);

    // Appends, and returns the node.
    std::int64_t add_element(std::int64_t list, std::int64_t element) {
        const std::int64_t node = nodes_.new_element();
        set_element(node, element);
        link_after_(list, get_last(list), node);
        Pool::set_field(list, last_, node);
        return node;
    }

    // Walks the list to find the node before; the second form is told (-1 for the first node).
    void delete_element(std::int64_t list, std::int64_t node);
    void delete_element(std::int64_t list, std::int64_t previous, std::int64_t node);

    // Moves the nodes of `other` to the end of `list`, deletes `other` and returns `list`.
    std::int64_t concatenate_lists(std::int64_t list, std::int64_t other);

    static std::int64_t get_first(std::int64_t list) { return Pool::get_field(list, first_); }
    static std::int64_t get_last(std::int64_t list) { return Pool::get_field(list, last_); }
    static std::int64_t get_next(std::int64_t node) { return Pool::get_field(node, next_); }
    static std::int64_t get_element(std::int64_t node) { return Pool::get_field(node, element_); }
    static void set_element(std::int64_t node, std::int64_t element) {
        Pool::set_field(node, element_, element);
    }

    // The list must not be empty.
    static std::int64_t get_first_element(std::int64_t list) {
        return get_element(get_first(list));
    }
    static bool is_empty(std::int64_t list) { return get_first(list) == -1; }

    // Whether no list has a node.
    bool is_empty() const { return nodes_.size() == 0; }

    // Newest first.
    std::int64_t get_first_list() const { return chain_.first(); }
    std::int64_t get_next_list(std::int64_t list) const { return chain_.next(list); }

    void reserve_lists(std::int64_t count) { lists_.set_capacity(count); }
    void reserve_nodes(std::int64_t count) { nodes_.set_capacity(count); }

    // Also frees the memory.
    void clear() { *this = Index_multi_list(keeps_chain_); }

    std::int64_t estimate_memory_size() const {
        return sizeof *this + nodes_.estimate_memory_size() + lists_.estimate_memory_size();
    }

private:
    using Pool = Strided_index_type_collection;
    enum Node_field { element_, next_ };
    enum List_field { first_, last_, prev_list_, next_list_ };

    static void link_after_(std::int64_t list, std::int64_t previous, std::int64_t node) {
        if (previous == -1)
            Pool::set_field(list, first_, node);
        else
            Pool::set_field(previous, next_, node);
    }
    void delete_list_record_(std::int64_t list);

    Pool nodes_{2};
    Pool lists_;
    Index_list_chain<prev_list_, next_list_> chain_;
    bool keeps_chain_;
};

} // namespace Vorl_runtimecore::Geometry

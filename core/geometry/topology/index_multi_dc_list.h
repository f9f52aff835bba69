#pragma once

#include "core/geometry/topology/index_list_chain.h"

namespace Vorl_runtimecore::Geometry {

// Any number of doubly linked lists of 64-bit values in one pool; each list knows its size and
// carries a value of the owner's. Handles of lists and nodes stay valid until deleted and are not
// checked; -1 means none.
class Index_multi_dc_list {
public:
    // `get_list` needs `nodes_know_list`.
    explicit Index_multi_dc_list(bool nodes_know_list = false)
        : nodes_(nodes_know_list ? 4 : 3), nodes_know_list_(nodes_know_list) {}

    std::int64_t create_list(std::int64_t list_data);

    // With its nodes. Returns the next older list.
    std::int64_t delete_list(std::int64_t list);

    // Deletes the nodes of one list, or all lists. The memory is kept.
    void clear(std::int64_t list);
    void clear();

    // `add_element` and `insert_element` return the new node; `before` -1 appends.
    std::int64_t add_element(std::int64_t list, std::int64_t data) {
        return insert_element(list, -1, data);
    }
    std::int64_t insert_element(std::int64_t list, std::int64_t before, std::int64_t data);

    // Returns the node that followed.
    std::int64_t delete_element(std::int64_t list, std::int64_t node);

    static std::int64_t get_first(std::int64_t list) { return Pool::get_field(list, first_); }
    static std::int64_t get_last(std::int64_t list) { return Pool::get_field(list, last_); }
    static std::int64_t get_list_size(std::int64_t list) { return Pool::get_field(list, size_); }
    static std::int64_t get_list_data(std::int64_t list) {
        return Pool::get_field(list, list_data_);
    }
    static void set_list_data(std::int64_t list, std::int64_t data) {
        Pool::set_field(list, list_data_, data);
    }
    static bool is_empty(std::int64_t list) { return get_first(list) == -1; }

    static std::int64_t get_next(std::int64_t node) { return Pool::get_field(node, next_); }
    static std::int64_t get_prev(std::int64_t node) { return Pool::get_field(node, prev_); }
    static std::int64_t get_list(std::int64_t node) { return Pool::get_field(node, list_); }
    static std::int64_t get_data(std::int64_t node) { return Pool::get_field(node, data_); }
    static void set_data(std::int64_t node, std::int64_t data) {
        Pool::set_field(node, data_, data);
    }

    // Whether no list has a node.
    bool is_empty() const { return nodes_.size() == 0; }

    // Newest first.
    std::int64_t get_first_list() const { return chain_.first(); }
    std::int64_t get_next_list(std::int64_t list) const { return chain_.next(list); }

    void reserve_lists(std::int64_t count) { lists_.set_capacity(count); }
    void reserve_nodes(std::int64_t count) { nodes_.set_capacity(count); }

    std::int64_t estimate_memory_size() const {
        return sizeof *this + nodes_.estimate_memory_size() + lists_.estimate_memory_size();
    }

private:
    using Pool = Strided_index_type_collection;
    enum Node_field { data_, prev_, next_, list_ };
    enum List_field { first_, last_, prev_list_, next_list_, size_, list_data_, list_field_count_ };

    // Makes two nodes neighbours; -1 is an end of the list.
    static void join_(std::int64_t list, std::int64_t prev, std::int64_t next);

    Pool nodes_;
    Pool lists_{list_field_count_};
    Index_list_chain<prev_list_, next_list_> chain_;
    bool nodes_know_list_;
};

} // namespace Vorl_runtimecore::Geometry

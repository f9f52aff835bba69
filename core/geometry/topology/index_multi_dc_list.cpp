/*
 * Edits doubly linked lists whose records and nodes live in two pools. Inserting and deleting both
 * go through `join_`, which keeps the links between neighbours in step with the ends stored in the
 * list record, while its callers keep the size.
 */
#include "core/geometry/topology/index_multi_dc_list.h"

namespace Vorl_runtimecore::Geometry {

std::int64_t Index_multi_dc_list::create_list(std::int64_t list_data) {
    const std::int64_t list = lists_.new_element();
    Pool::set_field(list, size_, 0);
    set_list_data(list, list_data);
    chain_.add(list);
    return list;
}

std::int64_t Index_multi_dc_list::delete_list(std::int64_t list) {
    // Read before the record that holds the link is given up.
    const std::int64_t older = chain_.next(list);
    clear(list);
    chain_.remove(list);
    lists_.delete_element(list);
    return older;
}

void Index_multi_dc_list::clear(std::int64_t list) {
    while (!is_empty(list))
        delete_element(list, get_last(list));
}

void Index_multi_dc_list::clear() {
    nodes_.delete_all(false);
    lists_.delete_all(false);
    chain_ = {};
}

std::int64_t Index_multi_dc_list::insert_element(std::int64_t list, std::int64_t before,
                                                 std::int64_t data) {
    const std::int64_t node = nodes_.new_element();
    set_data(node, data);
    if (nodes_know_list_)
        Pool::set_field(node, list_, list);
    // In a list A, B, inserting X before B joins A to X and then X to B. The old neighbour has to
    // be looked up before the second join overwrites it.
    join_(list, before == -1 ? get_last(list) : get_prev(before), node);
    join_(list, node, before);
    Pool::set_field(list, size_, get_list_size(list) + 1);
    return node;
}

std::int64_t Index_multi_dc_list::delete_element(std::int64_t list, std::int64_t node) {
    const std::int64_t next = get_next(node);
    join_(list, get_prev(node), next);
    Pool::set_field(list, size_, get_list_size(list) - 1);
    nodes_.delete_element(node);
    return next;
}

// With both at -1 the list becomes empty, its first and last node set to -1.
void Index_multi_dc_list::join_(std::int64_t list, std::int64_t prev, std::int64_t next) {
    prev == -1 ? Pool::set_field(list, first_, next) : Pool::set_field(prev, next_, next);
    next == -1 ? Pool::set_field(list, last_, prev) : Pool::set_field(next, prev_, prev);
}

} // namespace Vorl_runtimecore::Geometry

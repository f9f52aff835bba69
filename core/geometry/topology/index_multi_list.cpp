/*
 * Unlinks and frees the nodes and records of singly linked lists. A node does not know the one
 * before it, so a deletion is either told the predecessor or walks from the first node to find it.
 */
#include "core/geometry/topology/index_multi_list.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {

void Index_multi_list::delete_list(std::int64_t list) {
    // `get_next` is evaluated before the node is freed.
    for (std::int64_t node = get_first(list); node != -1;)
        nodes_.delete_element(std::exchange(node, get_next(node)));
    delete_list_record_(list);
}

void Index_multi_list::delete_element(std::int64_t list, std::int64_t node) {
    std::int64_t previous = -1;
    // The node must belong to the list, as the walk stops nowhere else.
    for (std::int64_t other = get_first(list); other != node; other = get_next(other))
        previous = other;
    delete_element(list, previous, node);
}

void Index_multi_list::delete_element(std::int64_t list, std::int64_t previous, std::int64_t node) {
    link_after_(list, previous, get_next(node));
    // Deleting the sole node leaves -1 at both ends.
    if (get_last(list) == node)
        Pool::set_field(list, last_, previous);
    nodes_.delete_element(node);
}

std::int64_t Index_multi_list::concatenate_lists(std::int64_t list, std::int64_t other) {
    // An empty `other` would overwrite the end of `list` with -1.
    if (!is_empty(other)) {
        link_after_(list, get_last(list), get_first(other));
        Pool::set_field(list, last_, get_last(other));
    }
    delete_list_record_(other);
    return list;
}

void Index_multi_list::delete_list_record_(std::int64_t list) {
    if (keeps_chain_)
        chain_.remove(list);
    lists_.delete_element(list);
}

} // namespace Vorl_runtimecore::Geometry

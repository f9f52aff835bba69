/*
 * Keeps ordered sequences as binary search trees that are also heaps by a pseudo-random priority
 * per node, smallest at the root, which keeps them shallow on average. Both ways of inserting end
 * in add_between_, which links the node into the sorted list, hangs it in as a leaf and rotates it
 * up; deletion rotates a node down until it can be cut out. Each tree has a header record, from
 * the same pool as the nodes, with its root, ends, size and last refused duplicate.
 */
#include "core/geometry/topology/treap.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Where a descent ended: both the same node on a match, else the neighbours of the probe.
struct Treap_place {
    std::int64_t before = -1;
    std::int64_t after = -1;

    // An empty tree leaves both at -1, which is no match.
    bool is_match() const { return before == after && before != -1; }
};

// Going left makes the node the nearest known successor, going right the nearest predecessor. With
// 20 at the root, 30 to its right and a probe of 25, before becomes 20, then after becomes 30.
template <class Compare>
Treap_place descend_treap(std::int64_t node, Compare compare) {
    Treap_place place;
    while (node != -1) {
        const int order = compare(node);
        if (order == 0)
            return {node, node};
        if (order < 0) {
            place.after = node;
            node = Treap::get_left(node);
        } else {
            place.before = node;
            node = Treap::get_right(node);
        }
    }
    return place;
}

} // namespace

void Treap::clear() {
    pool_.delete_all(false);
    // The default header lived in the pool too, so its handle must go with it; header_of_ makes a
    // new one when needed.
    default_tree_ = -1;
}

std::int64_t Treap::create_treap(std::int64_t data) {
    const std::int64_t header = pool_.new_element();
    Pool::set_field(header, size_, 0);
    Pool::set_field(header, data_, data);
    return header;
}

std::int64_t Treap::add_element_at_position(std::int64_t prev, std::int64_t next,
                                            std::int64_t element, bool unique, bool compare,
                                            std::int64_t tree) {
    const std::int64_t header = header_of_(tree);
    if (compare) {
        // Neither comparison may be left out: the comparators of sweeps notice crossings so.
        const bool equals_next = next != -1 && comparator_->compare(*this, element, next) == 0;
        const bool equals_prev = prev != -1 && comparator_->compare(*this, element, prev) == 0;
        // If both neighbours are equal, next is reported. Without unique the results are dropped
        // and the position stands as given.
        if (unique && (equals_next || equals_prev))
            return refuse_(element, equals_next ? next : prev, header);
    }
    return add_between_(prev, next, element, header);
}

// The tree must be the one that holds the node, because its header's root, ends and size are
// updated here.
void Treap::delete_node(std::int64_t node, std::int64_t tree) {
    if (notifies_())
        comparator_->on_delete(get_element(node));
    const std::int64_t header = header_of_(tree);
    while (get_left(node) != -1 && get_right(node) != -1) {
        const std::int64_t left = get_left(node), right = get_right(node);
        // The child with the smaller priority rises, since it ends up above the other: of 5 and 9,
        // the 5. This ends with at most one child, which then takes the node's place.
        rotate_up_(priority_of_(left) <= priority_of_(right) ? left : right, header);
    }
    replace_child_(get_parent(node), node, get_left(node) != -1 ? get_left(node) : get_right(node),
                   header);

    const std::int64_t prev = get_prev(node), next = get_next(node);
    prev == -1 ? Pool::set_field(header, first_, next) : Pool::set_field(prev, next_, next);
    next == -1 ? Pool::set_field(header, last_, prev) : Pool::set_field(next, prev_, prev);
    Pool::set_field(header, size_, Pool::get_field(header, size_) - 1);
    pool_.delete_element(node);
}

void Treap::set_element(std::int64_t node, std::int64_t element) {
    if (notifies_())
        comparator_->on_set(get_element(node));
    Pool::set_field(node, element_, element);
}

std::int64_t Treap::search(std::int64_t element, std::int64_t tree) const {
    // The descent stops at the first match, so among equal elements the one nearest the root is
    // found, not the first in order.
    const Treap_place place = descend_treap(get_root(tree), [&](std::int64_t node) {
        return comparator_->compare(*this, element, node);
    });
    if (place.is_match())
        return place.before;
    if (notifies_())
        comparator_->on_end_search(element);
    return -1;
}

// On a match before and after are the same node, so one field serves both outcomes.
std::int64_t Treap::search_lower_bound(Moniker_comparator& probe, std::int64_t tree) const {
    return descend_treap(get_root(tree),
                         [&](std::int64_t node) { return probe.compare(*this, node); })
        .before;
}

std::int64_t Treap::search_upper_bound(Moniker_comparator& probe, std::int64_t tree) const {
    return descend_treap(get_root(tree),
                         [&](std::int64_t node) { return probe.compare(*this, node); })
        .after;
}

std::int64_t Treap::depth_below_(std::int64_t node) {
    return node == -1 ? 0
                      : 1 + std::max(depth_below_(get_left(node)), depth_below_(get_right(node)));
}

// A parent of -1 means that old_child is the root. The old child's own parent link is left for the
// caller to change.
void Treap::replace_child_(std::int64_t parent, std::int64_t old_child, std::int64_t child,
                           std::int64_t header) {
    if (parent == -1)
        Pool::set_field(header, root_, child);
    else
        Pool::set_field(parent, get_left(parent) == old_child ? left_ : right_, child);
    if (child != -1)
        Pool::set_field(child, parent_, parent);
}

void Treap::rotate_up_(std::int64_t node, std::int64_t header) {
    const std::int64_t parent = get_parent(node);
    const Node_field side = get_left(parent) == node ? left_ : right_;
    const Node_field other_side = side == left_ ? right_ : left_;
    // Must come before the parent's own link is overwritten below, as it needs the grandparent.
    replace_child_(get_parent(parent), parent, node, header);

    // The inner subtree sorts between node and parent, so it changes sides without altering the
    // order; the prev and next links need no update.
    const std::int64_t inner = Pool::get_field(node, other_side);
    Pool::set_field(parent, side, inner);
    if (inner != -1)
        Pool::set_field(inner, parent_, parent);
    Pool::set_field(node, other_side, parent);
    Pool::set_field(parent, parent_, node);
}

std::int64_t Treap::header_of_(std::int64_t tree) {
    if (tree != -1)
        return tree;
    if (default_tree_ == -1)
        default_tree_ = create_treap(-1);
    return default_tree_;
}

std::int64_t Treap::add_from_root_(std::int64_t element, bool unique, std::int64_t tree) {
    const std::int64_t header = header_of_(tree);
    const Treap_place place = descend_treap(get_root(header), [&](std::int64_t node) {
        const int order = comparator_->compare(*this, element, node);
        // Taking a tie as greater sends the descent right, behind all equals: a 7 added to 5, 7,
        // 7, 9 lands between the second 7 and the 9.
        return order == 0 && !unique ? 1 : order;
    });
    if (place.is_match())
        return refuse_(element, place.before, header);
    return add_between_(place.before, place.after, element, header);
}

std::int64_t Treap::add_between_(std::int64_t prev, std::int64_t next, std::int64_t element,
                                 std::int64_t header) {
    const std::int64_t node = pool_.new_element();
    random_ = random_ * 1103515245 + 12345;
    // The mask clears the two top bits, so the signed priority is never negative.
    const auto priority = static_cast<std::int64_t>(random_ & max_priority());
    Pool::set_field(node, element_, element);
    Pool::set_field(node, priority_, priority);

    Pool::set_field(node, prev_, prev);
    Pool::set_field(node, next_, next);
    prev == -1 ? Pool::set_field(header, first_, node) : Pool::set_field(prev, next_, node);
    next == -1 ? Pool::set_field(header, last_, node) : Pool::set_field(next, prev_, node);
    Pool::set_field(header, size_, Pool::get_field(header, size_) + 1);

    // Of two neighbours, exactly one has no child on the side that faces the other.
    if (prev != -1 && get_right(prev) == -1) {
        Pool::set_field(prev, right_, node);
        Pool::set_field(node, parent_, prev);
    } else if (next != -1) {
        // Here prev is missing or has a right subtree, whose leftmost node is next; either way
        // next has no left child.
        Pool::set_field(next, left_, node);
        Pool::set_field(node, parent_, next);
    } else {
        Pool::set_field(header, root_, node);
    }
    // A node of priority 3 below an 8 that is below a 2 rises once and stops under the 2.
    while (get_parent(node) != -1 && priority_of_(get_parent(node)) > priority)
        rotate_up_(node, header);
    return node;
}

std::int64_t Treap::refuse_(std::int64_t element, std::int64_t duplicate, std::int64_t header) {
    if (notifies_())
        comparator_->on_add_unique_element_failed(element);
    // Stays readable until the next refusal; a successful insertion does not reset it.
    Pool::set_field(header, duplicate_, duplicate);
    return -1;
}

} // namespace Vorl_runtimecore::Geometry

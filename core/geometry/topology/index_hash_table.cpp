/*
 * Stores 64-bit elements in chained buckets: an occupied bucket holds the handle of a list in
 * `chains_`, and -1 stands for no list. Adding creates the list on demand and deleting drops it
 * with its last node, so no bucket keeps an empty list. A bit filter beside the buckets lets a
 * lookup give up early. Its bits are set on adding and reset only by `clear`, so after deletions a
 * lookup may read a bucket in vain.
 */
#include "core/geometry/topology/index_hash_table.h"

#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {

// One bucket is made even for a count of 0 or less, as `slot_of_` divides by the slot count.
// `filter_` is sized from `buckets_` and so must be declared after it.
Index_hash_table::Index_hash_table(std::int64_t bucket_count,
                                   std::shared_ptr<Hash_function> hash_function)
    : buckets_(std::max<std::int64_t>(bucket_count, 1), -1), filter_(10 * buckets_.size()),
      hash_function_(std::move(hash_function)) {}

void Index_hash_table::reserve_elements(std::int64_t count) {
    // A bucket owns at most one list: 100 elements in 8 buckets need room for 8 lists and 100
    // nodes.
    chains_.reserve_lists(std::min<std::int64_t>(buckets_.size(), count));
    chains_.reserve_nodes(count);
}

std::int64_t Index_hash_table::add_element(std::int64_t element, std::int64_t hash) {
    filter_[slot_of_(hash, filter_.size())] = true;
    std::int64_t& chain = buckets_[slot_of_(hash, buckets_.size())];
    if (chain == -1)
        chain = chains_.create_list();
    return chains_.add_element(chain, element);
}

void Index_hash_table::delete_element(std::int64_t element, std::int64_t hash) {
    std::int64_t& chain = occupied_bucket_(hash);
    for (std::int64_t previous = -1, node = chains_.get_first(chain); node != -1;) {
        // Read first, because deleting `node` gives its record back to the pool.
        const std::int64_t next = get_next_in_bucket(node);
        if (get_element(node) == element)
            chains_.delete_element(chain, previous, node);
        else
            previous = node;
        node = next;
    }
    drop_if_empty_(chain);
}

void Index_hash_table::delete_node(std::int64_t node) {
    // The hash is worked out again, so it must lead to the bucket the node was added to.
    std::int64_t& chain = occupied_bucket_(hash_function_->get_hash(get_element(node)));
    chains_.delete_element(chain, node);
    drop_if_empty_(chain);
}

std::int64_t Index_hash_table::find_node(std::int64_t element) const {
    return find_from_(get_first_in_bucket(hash_function_->get_hash(element)), element);
}

std::int64_t Index_hash_table::find_node(const void* key) const {
    std::int64_t node = get_first_in_bucket(hash_function_->get_hash(key));
    while (node != -1 && !hash_function_->equal(key, get_element(node)))
        node = get_next_in_bucket(node);
    return node;
}

void Index_hash_table::clear() {
    buckets_.assign(buckets_.size(), -1);
    filter_.assign(filter_.size(), false);
    chains_.clear();
}

std::int64_t Index_hash_table::estimate_memory_size() const {
    return sizeof *this + chains_.estimate_memory_size() + buckets_.size() * sizeof(std::int64_t) +
           filter_.size() / 8;
}

std::int64_t& Index_hash_table::occupied_bucket_(std::int64_t hash) {
    std::int64_t& chain = buckets_[slot_of_(hash, buckets_.size())];
    if (chain == -1)
        throw_invalid_argument_exception();
    return chain;
}

// `chain` refers into `buckets_`, so the exchange empties the bucket itself.
void Index_hash_table::drop_if_empty_(std::int64_t& chain) {
    if (chains_.is_empty(chain))
        chains_.delete_list(std::exchange(chain, -1));
}

std::int64_t Index_hash_table::find_from_(std::int64_t node, std::int64_t element) const {
    while (node != -1 && !hash_function_->equal(get_element(node), element))
        node = get_next_in_bucket(node);
    return node;
}

} // namespace Vorl_runtimecore::Geometry

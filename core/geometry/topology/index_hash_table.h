#pragma once

#include "core/geometry/topology/index_multi_list.h"

namespace Vorl_runtimecore::Geometry {

// A hash table of 64-bit elements (handles of something else) with a fixed number of buckets. Equal
// elements may repeat, and keep the order they were added in. A node of -1 means none.
class Index_hash_table {
public:
    // A `key` is anything of the caller's that elements are looked up by.
    class Hash_function {
    public:
        virtual ~Hash_function() = default;
        virtual std::int64_t get_hash(std::int64_t element) = 0;
        virtual bool equal(std::int64_t element_a, std::int64_t element_b) = 0;
        virtual std::int64_t get_hash(const void* key) = 0;
        virtual bool equal(const void* key, std::int64_t element) = 0;
    };

    Index_hash_table(std::int64_t bucket_count, std::shared_ptr<Hash_function> hash_function);

    void reserve_elements(std::int64_t count);

    // Returns the node.
    std::int64_t add_element(std::int64_t element, std::int64_t hash);
    std::int64_t add_element(std::int64_t element) {
        return add_element(element, hash_function_->get_hash(element));
    }

    // Removes every node that holds this very value. All three throw the invalid-argument error
    // when the bucket is empty.
    void delete_element(std::int64_t element, std::int64_t hash);
    void delete_element(std::int64_t element) {
        delete_element(element, hash_function_->get_hash(element));
    }
    void delete_node(std::int64_t node);

    // Walks a whole bucket, which also holds elements of other hashes.
    std::int64_t get_first_in_bucket(std::int64_t hash) const {
        if (!filter_[slot_of_(hash, filter_.size())])
            return -1;
        const std::int64_t chain = buckets_[slot_of_(hash, buckets_.size())];
        return chain == -1 ? -1 : chains_.get_first(chain);
    }
    static std::int64_t get_next_in_bucket(std::int64_t node) {
        return Index_multi_list::get_next(node);
    }
    static std::int64_t get_element(std::int64_t node) {
        return Index_multi_list::get_element(node);
    }

    // The first equal element, and the next one equal to a node's.
    std::int64_t find_node(std::int64_t element) const;
    std::int64_t find_node(const void* key) const;
    std::int64_t get_next_node(std::int64_t node) const {
        return find_from_(get_next_in_bucket(node), get_element(node));
    }

    void clear();
    std::int64_t estimate_memory_size() const;

private:
    static std::size_t slot_of_(std::int64_t hash, std::size_t slot_count) {
        return static_cast<std::uint64_t>(hash) % slot_count;
    }
    std::int64_t& occupied_bucket_(std::int64_t hash);
    void drop_if_empty_(std::int64_t& chain);
    std::int64_t find_from_(std::int64_t node, std::int64_t element) const;

    std::vector<std::int64_t> buckets_; // a list of `chains_`, never an empty one, or -1
    std::vector<bool> filter_; // answers most misses from the cache: set for each hash added
    Index_multi_list chains_{false};
    std::shared_ptr<Hash_function> hash_function_;
};

} // namespace Vorl_runtimecore::Geometry

#pragma once

#include "core/geocoding/storage/compressed_storage.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

// A Sparse_array maps tuples of keys to numbers, through a trie in a compressed storage.
//
// Damage, and a tuple of another length than the stored ones, throws
// Unsupported_file_format_exception. It serves one thread at a time.
class Sparse_array final : public Memory_consumer_proxy {
public:
    static constexpr std::uint32_t wildcard = 0xFFFFFFFF;
    using Keys = std::span<const std::uint32_t>;

    // Reads the array at the stream's position. The cache remembers tuples that found nothing.
    void initialize(std::shared_ptr<Bit_stream> stream, bool with_cache);

    // Looks up a tuple without wildcards.
    bool at(Keys keys, std::uint32_t& value);

    // Appends the values of all tuples that agree with `keys`, in the order of their keys, and
    // tells whether `values` holds any then. A first key beyond the stored ones gives false.
    bool at(Keys keys, std::vector<std::uint32_t>& values);

private:
    // The keys of a node lie side by side. Behind those of an inner node lie its children's places.
    struct Node {
        std::uint64_t first_key;
        std::uint32_t count;
        std::uint32_t value_base; // at the last level only
    };
    struct Walk;

    Memory_consumer* _mc_get_child_consumer() const override { return storage_.get(); }
    std::uint64_t _mc_get_own_consumption() const override;

    void require_tuple_(Keys keys) const;
    Node read_node_(std::uint64_t position, bool is_last);
    std::optional<std::uint32_t> rank_of_(const Node& node, std::uint32_t key);
    void traverse_(Walk& walk, std::size_t level, std::uint64_t position);
    std::size_t slot_of_(Keys keys) const;

    std::unique_ptr<Compressed_storage_uint32> storage_;
    std::uint32_t dimensions_ = 0;
    std::uint32_t first_key_count_ = 0;
    std::vector<bool> holds_miss_;           // for each slot of the cache; empty without one
    std::vector<std::uint32_t> missed_keys_; // a tuple for each slot
};

} // namespace Vorl_runtimecore::Geocoding

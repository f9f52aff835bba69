/*
 * Finds the values of key tuples in a trie that is stored as one flat array of 32-bit numbers. The
 * array opens with the number of levels and of first keys, then gives a node's position for each
 * first key. Deeper levels are nodes with ascending keys, and at the last level a key's rank plus
 * the node's base is the value. One lookup follows a single path; the other walks each branch that
 * a wildcard allows and can remember misses. Until initialize has run, dimensions_ is 0 and
 * require_tuple_ turns down every tuple.
 */
#include "core/geocoding/storage/sparse_array.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr std::uint32_t max_sparse_dimensions = 32; // one for each field of an address
constexpr std::uint64_t first_level_start = 2;

[[noreturn]] void throw_damaged_trie() {
    throw_unsupported_format("A sparse array in the locator's data is damaged");
}

// Takes the first listed size with at least one slot for each first key: 20000 keys give 25013
// slots. Beyond the list, the size stays at 3000017.
std::size_t miss_cache_size(std::uint32_t first_key_count) {
    for (const std::size_t size : {12503, 25013, 48017, 96001, 325001, 625007, 1000003, 1200007,
                                   1500007, 1700021, 2500009}) {
        if (size >= first_key_count)
            return size;
    }
    return 3000017;
}

} // namespace

// The state of one wildcard lookup, shared by all levels of the recursion. The values go straight
// into the caller's vector.
struct Sparse_array::Walk {
    Keys keys;
    std::vector<std::uint32_t>& values;

    // A tree has fewer branches than its storage has values; nodes that point in a circle do not.
    std::uint64_t branches_left;
};

void Sparse_array::initialize(std::shared_ptr<Bit_stream> stream, bool with_cache) {
    // The storage is kept in a local until its header has been checked, so a damaged header leaves
    // the members as they were.
    auto storage = std::make_unique<Compressed_storage_uint32>();
    storage->initialize(stream, stream->get_position(), 1000);
    const std::uint32_t dimensions = storage->at(0);
    const std::uint32_t first_key_count = storage->at(1);
    if (dimensions == 0 || dimensions > max_sparse_dimensions ||
        first_key_count > storage->size() - first_level_start)
        throw_damaged_trie();

    storage_ = std::move(storage);
    dimensions_ = dimensions;
    first_key_count_ = first_key_count;
    holds_miss_.assign(with_cache ? miss_cache_size(first_key_count) : 0, false);
    missed_keys_.assign(holds_miss_.size() * dimensions, 0);
}

bool Sparse_array::at(Keys keys, std::uint32_t& value) {
    require_tuple_(keys);
    // With a single dimension there is no last-level node to take a value from, so nothing is
    // found.
    if (keys[0] >= first_key_count_ || dimensions_ == 1)
        return false;
    std::uint64_t position = storage_->at(first_level_start + keys[0]);
    for (std::size_t level = 1;; ++level) {
        const bool is_last = level + 1 == dimensions_;
        const Node node = read_node_(position, is_last);
        const std::optional<std::uint32_t> rank = rank_of_(node, keys[level]);
        if (!rank)
            return false;
        if (is_last) {
            // With base 100 and keys 3, 7 and 9, key 7 has rank 1 and the value 101.
            value = node.value_base + *rank;
            return true;
        }
        // Positions lie behind the keys in the same order. A node at 20 with 3 keys has them at 21
        // to 23 and the positions at 24 to 26, so rank 1 leads to the position stored at 25.
        position = storage_->at(node.first_key + node.count + *rank);
    }
}

bool Sparse_array::at(Keys keys, std::vector<std::uint32_t>& values) {
    require_tuple_(keys);
    const bool takes_all = keys[0] == wildcard;
    if ((!takes_all && keys[0] >= first_key_count_) || dimensions_ == 1)
        return false;

    const bool has_cache = !holds_miss_.empty();
    const std::size_t slot = has_cache ? slot_of_(keys) : 0;
    std::uint32_t* const missed = missed_keys_.data() + slot * dimensions_;
    // Different tuples can share a slot, so the whole tuple must match before the walk is skipped.
    // The result still depends on what the caller's vector already held.
    if (has_cache && holds_miss_[slot] && std::equal(keys.begin(), keys.end(), missed))
        return !values.empty();

    const std::size_t size_before = values.size();
    Walk walk{keys, values, storage_->size()};
    // A plain first key becomes a range of one, so 4 gives 4 up to 5, and the loop serves both
    // cases.
    const std::uint32_t end = takes_all ? first_key_count_ : keys[0] + 1;
    for (std::uint32_t key = takes_all ? 0 : keys[0]; key < end; ++key)
        traverse_(walk, 1, storage_->at(first_level_start + key));

    // Only a call that added nothing is a miss, whatever `values` held before. It replaces the
    // slot's former tuple.
    if (has_cache && values.size() == size_before) {
        holds_miss_[slot] = true;
        std::copy(keys.begin(), keys.end(), missed);
    }
    return !values.empty();
}

std::uint64_t Sparse_array::_mc_get_own_consumption() const {
    return 136 + holds_miss_.size() / 4 + 4 * missed_keys_.size();
}

void Sparse_array::require_tuple_(Keys keys) const {
    if (keys.empty() || keys.size() != dimensions_)
        throw_damaged_trie();
}

Sparse_array::Node Sparse_array::read_node_(std::uint64_t position, bool is_last) {
    const std::uint32_t value_base = is_last ? storage_->at(position++) : 0;
    const std::uint32_t count = storage_->at(position++);
    // An inner node needs two numbers for each key, a last one needs one. The product is made in
    // 64 bits, as 0x80000000 keys times 2 would wrap to 0.
    if (std::uint64_t{count} * (is_last ? 1 : 2) > storage_->size() - position)
        throw_damaged_trie();
    return {position, count, value_base};
}

// A binary search over the half-open range from low to high, which relies on ascending keys. An
// empty node finds nothing.
std::optional<std::uint32_t> Sparse_array::rank_of_(const Node& node, std::uint32_t key) {
    for (std::uint32_t low = 0, high = node.count; low < high;) {
        const std::uint32_t middle = low + (high - low) / 2;
        const std::uint32_t found = storage_->at(node.first_key + middle);
        if (found == key)
            return middle;
        if (found < key)
            low = middle + 1;
        else
            high = middle;
    }
    return std::nullopt;
}

void Sparse_array::traverse_(Walk& walk, std::size_t level, std::uint64_t position) {
    const bool is_last = level + 1 == dimensions_;
    const Node node = read_node_(position, is_last);
    std::uint32_t first = 0, end = node.count;
    if (walk.keys[level] != wildcard) {
        const std::optional<std::uint32_t> rank = rank_of_(node, walk.keys[level]);
        if (!rank)
            return;
        first = *rank;
        end = first + 1;
    }
    // The depth ends at dimensions_, but damaged positions that share nodes could multiply the
    // branches. They are therefore counted over the whole lookup, and before they are walked.
    if (end - first > walk.branches_left)
        throw_damaged_trie();
    walk.branches_left -= end - first;

    for (std::uint32_t rank = first; rank < end; ++rank) {
        if (is_last)
            walk.values.push_back(node.value_base + rank);
        else
            traverse_(walk, level + 1, storage_->at(node.first_key + node.count + rank));
    }
}

// Needs a cache, since the modulus is its size. A key of 0 counts as 1, or each tuple with a zero
// would land in slot 0: (2, 0, 5) gives 10. The product fits in 64 bits because the slot is
// reduced at each step.
std::size_t Sparse_array::slot_of_(Keys keys) const {
    std::uint64_t slot = 1;
    for (const std::uint32_t key : keys)
        slot = slot * std::max(key, 1u) % holds_miss_.size();
    return slot;
}

} // namespace Vorl_runtimecore::Geocoding

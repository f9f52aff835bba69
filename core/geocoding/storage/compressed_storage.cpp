/*
 * Serves a long array that is stored as separately encoded blocks, decoding a block only when one
 * of its elements is asked for. `initialize` reads the header and the list of block offsets. `at`
 * and both forms of `read` check their range and then go through `copy_`, which gets each block
 * from `touch_`. Decoded blocks sit in a list ordered by last use, with a map from block number to
 * place in the list, and list, map and byte count must change together.
 */
#include "core/geocoding/storage/compressed_storage.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

// These are the bytes that the memory budget counts for a storage, a block and a string.
constexpr std::uint64_t storage_overhead = 176;
constexpr std::uint64_t block_overhead = 56;
constexpr std::uint64_t string_cost = 24;

// In the first word, this value says that the index offset follows in 64 bits and that the element
// count is 64 bits wide too.
constexpr std::uint32_t wide_index_mark = 0xFFFFFFFF;

// Offsets in the data count from the start of the storage. The limit is tested by subtraction, so
// a huge offset is refused before the signed sum could overflow.
void move_behind_base(Bit_stream& stream, std::int64_t base, std::uint64_t offset) {
    if (offset > static_cast<std::uint64_t>(INT64_MAX - base))
        throw_unsupported_format("An offset in the locator's data is too large");
    stream.set_position(base + static_cast<std::int64_t>(offset));
}

// Narrow offsets are widened here, so the rest of the class works with one type.
std::vector<std::uint64_t> read_block_offsets(Bit_stream& stream, bool is_wide) {
    if (is_wide) {
        std::vector<std::uint64_t> offsets;
        deserialize_array(stream, offsets);
        return offsets;
    }
    std::vector<std::uint32_t> offsets;
    deserialize_array(stream, offsets);
    return {offsets.begin(), offsets.end()};
}

} // namespace

template <class Element>
void Compressed_storage<Element>::initialize(std::shared_ptr<Bit_stream> stream, std::int64_t base,
                                             std::uint64_t cache_block_limit) {
    // Clearing first also covers failure: `size_` and `stream_` are set only after the checks have
    // passed, so a throw leaves a storage of size zero that refuses every index.
    deinitialize();
    stream->set_position(base);
    const std::uint32_t first_word = stream->read_uint32();
    has_wide_index_ = first_word == wide_index_mark;
    const std::uint64_t index_offset = has_wide_index_ ? stream->read_uint64() : first_word;
    const auto size = static_cast<std::uint32_t>(stream->read_number(has_wide_index_ ? 64 : 32));
    block_size_ = stream->read_uint32();

    if (size != 0) {
        if (block_size_ == 0)
            throw_unsupported_format("A storage in the locator's data has blocks of no size");
        // Rounds up without a sum that could overflow: 1001 elements in blocks of 500 give 1000 /
        // 500 + 1 = 3 blocks.
        const std::size_t block_count = (size - 1) / block_size_ + 1;
        move_behind_base(*stream, base, index_offset);
        std::vector<std::uint64_t> offsets = read_block_offsets(*stream, has_wide_index_);
        if (offsets.size() < block_count)
            throw_unsupported_format("A storage in the locator's data lacks blocks");
        // Surplus offsets are dropped, because the memory figures take the length of this list as
        // the number of blocks.
        offsets.resize(block_count);
        block_offsets_ = std::move(offsets);
    }
    stream_ = std::move(stream);
    base_ = base;
    size_ = size;
    limit_ = mc_get_unajustable_mem() +
             full_block_cost_() * std::min<std::uint64_t>(block_offsets_.size(), cache_block_limit);
}

template <class Element>
void Compressed_storage<Element>::deinitialize() {
    // The map holds iterators into the list, so neither may keep entries without the other, and
    // the byte count has to return to zero with them.
    places_.clear();
    blocks_.clear();
    block_offsets_.clear();
    stream_.reset();
    size_ = 0;
    cached_bytes_ = 0;
    mc_set_memory_manager(0, nullptr);
}

template <class Element>
Element Compressed_storage<Element>::at(std::uint64_t index) {
    require_range_(index, 1);
    Element element{};
    copy_(index, {&element, 1});
    return element;
}

template <class Element>
std::vector<Element> Compressed_storage<Element>::read(std::uint64_t first, std::uint64_t count) {
    require_range_(first, count);
    // The count is checked against the stream before memory is allocated for it. An empty read
    // skips this, so it also works while there is no stream.
    if (count > 0)
        stream_->require_plausible(count);
    std::vector<Element> elements(count);
    copy_(first, elements);
    return elements;
}

template <class Element>
void Compressed_storage<Element>::read(std::uint64_t first, std::span<Element> out) {
    require_range_(first, out.size());
    copy_(first, out);
}

template <class Element>
std::uint64_t Compressed_storage<Element>::mc_get_unajustable_mem() const {
    // Offsets count at their width in the file: 300 narrow ones give 176 + 4 * 300 = 1376 bytes.
    return storage_overhead + (has_wide_index_ ? 8 : 4) * block_offsets_.size();
}

template <class Element>
std::uint64_t Compressed_storage<Element>::mc_get_adjustable_mem_max() const {
    return full_block_cost_() * block_offsets_.size();
}

template <class Element>
std::uint64_t Compressed_storage<Element>::mc_set_adjustable_mem_limit(std::uint64_t limit) {
    if (limit != limit_) {
        limit_ = limit;
        // The loop also ends when the limit is below the fixed bytes, since an empty list is never
        // over the limit.
        while (is_over_limit_())
            delete_lru_block_();
    }
    return limit_;
}

template <class Element>
void Compressed_storage<Element>::mc_set_memory_manager(std::uint32_t index,
                                                        Memory_manager* manager) {
    consumer_index_ = index;
    manager_ = manager;
}

template <class Element>
void Compressed_storage<Element>::copy_(std::uint64_t first, std::span<Element> out) {
    // Each pass copies what one block can give. With blocks of 500, reading 20 elements from 990
    // takes places 490 to 499 of block 1, then 0 to 9 of block 2.
    for (std::size_t done = 0; done < out.size();) {
        const auto index = static_cast<std::uint32_t>(first + done);
        const bool hit = touch_(index / block_size_);
        const auto& values = blocks_.front().values;
        for (std::size_t i = index % block_size_; i < block_size_ && done < out.size(); ++i)
            out[done++] = values[i];
        // This comes last, because the manager may answer by evicting this very block.
        if (manager_)
            manager_->cache_hit(consumer_index_, hit);
    }
}

template <class Element>
void Compressed_storage<Element>::require_range_(std::uint64_t first, std::uint64_t count) const {
    // Comparing with the remainder avoids the sum of `first` and `count`, which could wrap. For
    // size 10, first 8 and count 3, the test is 3 > 2, and it throws.
    if (first > size_ || count > size_ - first)
        throw_unsupported_format("An index in the locator's data is out of range");
}

template <class Element>
bool Compressed_storage<Element>::touch_(std::uint32_t number) {
    if (!blocks_.empty() && blocks_.front().number == number)
        return true;
    if (const auto found = places_.find(number); found != places_.end()) {
        // Splicing moves the node without invalidating iterators, so the map entry stays right.
        blocks_.splice(blocks_.begin(), blocks_, found->second);
        return true;
    }
    // Blocks of strings differ in size, so dropping one need not be enough.
    while (is_over_limit_())
        delete_lru_block_();
    // Decoding finishes before the list is touched, so if it throws, the list, map and byte count
    // still agree.
    blocks_.push_front(decode_(number));
    cached_bytes_ += blocks_.front().cost;
    places_.emplace(number, blocks_.begin());
    return false;
}

template <class Element>
auto Compressed_storage<Element>::decode_(std::uint32_t number) -> Cache_block {
    Cache_block block;
    block.number = number;
    move_behind_base(*stream_, base_, block_offsets_[number]);
    if constexpr (holds_strings) {
        block.values = deserialize_string_array(*stream_);
        block.cost = block_overhead + block.values.byte_count();
    } else {
        deserialize_array(*stream_, block.values);
        block.cost = block_overhead + block.values.size() * sizeof(Element);
    }
    // The last block may be short: of 1001 elements in blocks of 500, block 2 needs only 1.
    // `copy_` indexes the values without a check of its own and relies on this one.
    if (block.values.size() < std::min(block_size_, size_ - number * block_size_))
        throw_unsupported_format("A block in the locator's data lacks elements");
    return block;
}

// The list must not be empty. The cost and number are read before the block that holds them is
// destroyed.
template <class Element>
void Compressed_storage<Element>::delete_lru_block_() {
    cached_bytes_ -= blocks_.back().cost;
    places_.erase(blocks_.back().number);
    blocks_.pop_back();
}

// For strings this is only an estimate. `decode_` charges a block for the bytes that it really
// takes.
template <class Element>
std::uint64_t Compressed_storage<Element>::full_block_cost_() const {
    return block_overhead +
           std::uint64_t{block_size_} * (holds_strings ? string_cost : sizeof(Element));
}

// The member bodies are visible only here, so another element type needs its own line here and an
// `extern` one in the header.
template class Compressed_storage<std::uint32_t>;
template class Compressed_storage<std::uint64_t>;
template class Compressed_storage<std::wstring>;

} // namespace Vorl_runtimecore::Geocoding

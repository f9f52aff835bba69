#pragma once

#include "core/geocoding/storage/memory_manager.h"
#include "core/geocoding/storage/serialized_arrays.h"

#include <list>
#include <span>
#include <type_traits>
#include <unordered_map>

namespace Vorl_runtimecore::Geocoding {

// A Const_array is a read-only array, whose elements may have to be decoded first.
template <class Element>
class Const_array {
public:
    virtual ~Const_array() = default;

    virtual std::uint64_t size() const = 0;
    virtual Element at(std::uint64_t index) = 0;
};

// A Compressed_storage is a long array in blocks that are decoded on demand. It keeps the blocks
// used last, within a limit that it may exceed by one block.
//
// Reading changes the cache and moves the shared stream, so it serves one thread at a time. Indexes
// come from the file too: one beyond the size throws Unsupported_file_format_exception.
template <class Element>
class Compressed_storage : public Const_array<Element>, public Memory_consumer {
public:
    Compressed_storage() = default;
    Compressed_storage(const Compressed_storage&) = delete;
    Compressed_storage& operator=(const Compressed_storage&) = delete;

    // Reads the storage that starts at byte `base`. Its first limit allows `cache_block_limit`
    // blocks. Both of these detach it from its memory manager.
    void initialize(std::shared_ptr<Bit_stream> stream, std::int64_t base,
                    std::uint64_t cache_block_limit);
    void deinitialize();

    std::uint64_t size() const override { return size_; }
    Element at(std::uint64_t index) override;

    // The `count` elements from `first` on, with one lookup for each block.
    std::vector<Element> read(std::uint64_t first, std::uint64_t count);
    void read(std::uint64_t first, std::span<Element> out);

    std::uint64_t mc_get_unajustable_mem() const override;
    std::uint64_t mc_get_adjustable_mem_max() const override;
    std::uint64_t mc_get_adjustable_mem_used() const override {
        return mc_get_unajustable_mem() + cached_bytes_;
    }
    std::uint64_t mc_get_adjustable_mem_limit() const override { return limit_; }
    std::uint64_t mc_set_adjustable_mem_limit(std::uint64_t limit) override;
    void mc_set_memory_manager(std::uint32_t index, Memory_manager* manager) override;

private:
    static constexpr bool holds_strings = std::is_same_v<Element, std::wstring>;

    struct Cache_block {
        std::uint32_t number = 0;
        std::uint64_t cost = 0;
        std::conditional_t<holds_strings, String_array, std::vector<Element>> values;
    };

    void copy_(std::uint64_t first, std::span<Element> out);
    void require_range_(std::uint64_t first, std::uint64_t count) const;

    // Brings a block to the front of the list. True when it was cached.
    bool touch_(std::uint32_t number);
    Cache_block decode_(std::uint32_t number);
    bool is_over_limit_() const {
        return !blocks_.empty() && mc_get_adjustable_mem_used() > limit_;
    }
    void delete_lru_block_();
    std::uint64_t full_block_cost_() const;

    std::shared_ptr<Bit_stream> stream_;
    std::int64_t base_ = 0;
    std::uint32_t size_ = 0;
    std::uint32_t block_size_ = 0;
    std::vector<std::uint64_t> block_offsets_;
    bool has_wide_index_ = false;

    std::list<Cache_block> blocks_; // the one used last comes first
    std::unordered_map<std::uint32_t, typename std::list<Cache_block>::iterator> places_;
    std::uint64_t cached_bytes_ = 0;
    std::uint64_t limit_ = 0;
    Memory_manager* manager_ = nullptr;
    std::uint32_t consumer_index_ = 0;
};

extern template class Compressed_storage<std::uint32_t>;
extern template class Compressed_storage<std::uint64_t>;
extern template class Compressed_storage<std::wstring>;

using Compressed_storage_uint32 = Compressed_storage<std::uint32_t>;
using Compressed_storage_uint64 = Compressed_storage<std::uint64_t>;
using Compressed_storage_string = Compressed_storage<std::wstring>;

} // namespace Vorl_runtimecore::Geocoding

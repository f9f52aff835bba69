/*
 * Stores records of equal size in blocks, numbered on from one block to the next. Growth adds a
 * block and leaves the words of earlier ones in place, so pointers into them stay valid.
 * `find_fresh_slot_` aims `fresh_` at the record `next_index_` and `fresh_end_` just behind the
 * block that holds it.
 */
#include "core/geometry/topology/strided_index_type_collection.h"

#include "core/geometry/model/geometry_exception.h"

#include <limits>

namespace Vorl_runtimecore::Geometry {

void Strided_index_type_collection::delete_all(bool release) {
    if (release) {
        blocks_.clear();
        capacity_ = 0;
    }
    // Blocks that were kept are filled again from index 0.
    free_ = -1;
    fresh_ = fresh_end_ = nullptr;
    next_index_ = size_ = 0;
}

void Strided_index_type_collection::set_capacity(std::int64_t count) {
    if (count <= capacity_)
        return;
    const std::int64_t stride = field_count_ + 1;
    // Keeps the size in bytes, `count` times the stride times 8, within 64 bits.
    if (count > std::numeric_limits<std::int64_t>::max() / 8 / stride)
        throw_invalid_argument_exception();
    constexpr std::int64_t smallest_block = 16;
    // Capacity at least doubles: from 16, a request for 17 adds 16 records, and one for 100 adds
    // 84.
    const std::int64_t added = std::max({count - capacity_, capacity_, smallest_block});
    blocks_.push_back(
        {std::make_unique_for_overwrite<std::int64_t[]>(added * stride), capacity_, added});
    capacity_ += added;
}

std::int64_t Strided_index_type_collection::estimate_memory_size() const {
    return sizeof *this + blocks_.capacity() * sizeof(Block) +
           capacity_ * (field_count_ + 1) * sizeof(std::int64_t);
}

void Strided_index_type_collection::find_fresh_slot_() {
    set_capacity(next_index_ + 1);
    // The last block that starts at or before the index holds it: with blocks from 0, 16 and 32,
    // index 20 is 4 records into the second.
    const Block& block = *std::find_if(blocks_.rbegin(), blocks_.rend(), [this](const Block& b) {
        return b.first_index <= next_index_;
    });
    fresh_ = block.words.get() + (next_index_ - block.first_index) * (field_count_ + 1);
    fresh_end_ = block.words.get() + block.record_count * (field_count_ + 1);
}

void Strided_index_type_collection::swap_(Strided_index_type_collection& other) noexcept {
    std::swap(field_count_, other.field_count_);
    std::swap(blocks_, other.blocks_);
    std::swap(free_, other.free_);
    std::swap(fresh_, other.fresh_);
    std::swap(fresh_end_, other.fresh_end_);
    std::swap(next_index_, other.next_index_);
    std::swap(size_, other.size_);
    std::swap(capacity_, other.capacity_);
}

} // namespace Vorl_runtimecore::Geometry

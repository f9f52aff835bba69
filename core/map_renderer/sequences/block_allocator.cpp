/*
 * Keeps the free ranges in two indexes, by offset for joining neighbours and by length for the
 * best fit, and both have to change together. `release` joins a range with the free ones it
 * touches before entering it.
 */
#include "core/map_renderer/sequences/block_allocator.h"

namespace Vorl_runtimecore::Map_renderer {

void Block_allocator::reset(Block free) {
    by_offset_.clear();
    by_length_.clear();
    release(free);
}

void Block_allocator::take_(Block block) {
    by_offset_.erase(block.offset);
    by_length_.erase({block.length, block.offset});
}

std::optional<Block_allocator::Block> Block_allocator::allocate(int length) {
    if (length == 0)
        return Block{0, 0};
    // Among equal lengths the lowest offset wins. With 10 and 16 bytes free, a request for 12
    // takes the 16 and gives 4 back; an exact fit gives back a length of 0, which `release`
    // ignores.
    const auto best = by_length_.lower_bound({length, 0});
    if (best == by_length_.end())
        return std::nullopt;
    const Block whole{best->second, best->first};
    take_(whole);
    release({whole.offset + length, whole.length - length});
    return Block{whole.offset, length};
}

void Block_allocator::release(Block block) {
    if (!block.is_set() || block.length <= 0)
        return;
    if (const auto next = by_offset_.find(block.offset + block.length); next != by_offset_.end()) {
        block.length += next->second;
        take_({next->first, next->second});
    }
    if (const auto after = by_offset_.lower_bound(block.offset); after != by_offset_.begin()) {
        const Block before{std::prev(after)->first, std::prev(after)->second};
        if (before.offset + before.length == block.offset) {
            take_(before);
            block = {before.offset, before.length + block.length};
        }
    }
    by_offset_.emplace(block.offset, block.length);
    by_length_.emplace(block.length, block.offset);
}

} // namespace Vorl_runtimecore::Map_renderer

#pragma once

#include "core/map_renderer/sequences/sequence.h"

#include <map>
#include <optional>
#include <set>

namespace Vorl_runtimecore::Map_renderer {

// The block allocator knows which bytes of a buffer are free. It hands out the smallest range that
// fits, and joins ranges that touch.
class Block_allocator {
public:
    using Block = Sequence::Block;

    // Makes `free` the only free range.
    void reset(Block free);

    // No bytes can always be had, at offset 0.
    std::optional<Block> allocate(int length);

    // Ignores a block that is not set or has no length.
    void release(Block block);

    std::size_t free_block_count() const { return by_offset_.size(); }

private:
    void take_(Block block);

    std::map<int, int> by_offset_;            // to length
    std::set<std::pair<int, int>> by_length_; // and offset
};

} // namespace Vorl_runtimecore::Map_renderer

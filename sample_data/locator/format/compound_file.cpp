/*
 * Packs named items into one file: a head with a table of items and a table of segments, then the
 * bytes of the segments. Each item is cut into segments that are chained by their index in the
 * table, so their bytes may lie in another order. Offsets depend on the length of the head, which
 * is therefore worked out before the segment table is written.
 */
#include "sample_data/locator/format/compound_file.h"

#include "sample_data/locator/format/bits.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace Sample_data::Locator {

namespace {

// The head is a chain of blocks, each followed by the place of the next.
constexpr std::size_t c_head_block_size = 4096;
constexpr std::size_t c_head_block_step = c_head_block_size + 8;
// Must match what is written per segment: 4 bytes for the next index, 8 for the offset and 4 for
// the size.
constexpr std::size_t c_segment_entry_size = 16;

struct File_segment {
    // Views the bytes of the item, which must stay alive until they are copied into the body.
    std::string_view bytes;
    std::size_t number = 0; // within its item
    bool is_last = false;
    std::size_t offset = 0;
};

std::size_t head_block_count(std::size_t head_size) {
    return (head_size + c_head_block_size - 1) / c_head_block_size;
}

// Gives the segments their offsets, from `start` on, and returns their bytes in that order.
std::string place_segments(std::vector<File_segment>& segments, std::size_t start, bool scatter) {
    std::vector<std::size_t> order(segments.size());
    std::iota(order.begin(), order.end(), 0);
    // Later segments go first, and equal numbers keep their order: items of 3 and 2 segments give
    // the indexes 2, 1, 4, 0, 3.
    if (scatter)
        std::ranges::stable_sort(order, std::greater(),
                                 [&](std::size_t index) { return segments[index].number; });
    std::string body;
    for (const std::size_t index : order) {
        segments[index].offset = start + body.size();
        body += segments[index].bytes;
    }
    return body;
}

} // namespace

std::string encode_compound_file(std::span<const Item> items, const Encoding& encoding) {
    const std::size_t segment_size = encoding.segment_size;
    // With a size of 0 the loop that cuts the items would never advance.
    if (segment_size == 0)
        throw std::invalid_argument("A segment cannot be empty.");

    Bits file_table;
    std::vector<File_segment> segments;
    for (const Item& item : items) {
        file_table.add_u64(item.bytes.size());
        file_table.add_u32(segments.size());
        file_table.add_u32(0);
        file_table.add_bytes(item.name + '\0');
        file_table.add_u32(0); // not a directory
        // Ten bytes in segments of 4 give sizes 4, 4 and 2. An empty item gets no segment.
        for (std::size_t place = 0; place < item.bytes.size(); place += segment_size)
            segments.push_back({std::string_view(item.bytes).substr(place, segment_size),
                                place / segment_size, place + segment_size >= item.bytes.size()});
    }

    Bits head;
    for (const std::size_t word : {std::size_t(0), segment_size, items.size(), segments.size()})
        head.add_u32(word);
    head.add_bytes(file_table.bytes());
    head.add_u32(0);
    const std::size_t blocks =
        head_block_count(head.size() + c_segment_entry_size * segments.size());
    const std::string body =
        place_segments(segments, blocks * c_head_block_step, encoding.scatter_segments);
    for (std::size_t index = 0; index < segments.size(); ++index) {
        head.add_u32(segments[index].is_last ? 0xFFFFFFFF : index + 1);
        head.add_u64(segments[index].offset);
        head.add_u32(segments[index].bytes.size());
    }

    // The block count was rounded up from this very size, so the difference cannot fall below
    // zero.
    head.add_bytes(std::string(blocks * c_head_block_size - head.size(), '\0'));
    Bits file;
    for (std::size_t block = 1; block <= blocks; ++block) {
        file.add_bytes(head.bytes().substr((block - 1) * c_head_block_size, c_head_block_size));
        // Block 1 points to 4104, where block 2 begins, and the last holds all ones.
        file.add_u64(block == blocks ? ~std::uint64_t(0) : block * c_head_block_step);
    }
    return file.bytes() + body;
}

} // namespace Sample_data::Locator

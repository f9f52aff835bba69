#pragma once

#include <cstdint>

namespace Sample_data::Locator {

// An Encoding chooses among the ways in which a data file can say the same thing.
struct Encoding {
    // Where the prefix codes of a sequence of numbers keep what they stand for.
    enum class Symbols { in_tree, integer_table, bit_string_table };

    Symbols symbols = Symbols::in_tree;
    bool repeat_bits = false; // a value that equals the last takes one bit
    bool from_base = false;   // differences count from the least value, not from the last
    bool scaled = false;      // a common divisor is taken out
    bool compress_texts = true;

    std::uint32_t block_size = 256; // of a compressed storage, in elements
    bool wide_index = false;        // its blocks have offsets of 64 bits

    std::uint32_t shapes_per_block = 32;
    bool fixed_start = false;        // each shape counts from its block's start, not from the last
    bool repeat_first_point = false; // a shape that begins at that start says so in one bit

    std::uint32_t segment_size = 4096; // of the compound file, in bytes
    bool scatter_segments = false;
};

} // namespace Sample_data::Locator

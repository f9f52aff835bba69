#pragma once

#include "core/geocoding/storage/bit_stream.h"

#include <optional>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

enum class Compressor_version { v0, v1 };

// A Decoding_tree is a prefix code, read from the stream in front of the data that it codes.
class Decoding_tree {
public:
    // Reads the number and width of the leaves, the pairs of children and the leaves.
    void deserialize(Bit_stream& stream, Compressor_version version);

    // The leaf that the next bits lead to. A tree of one leaf reads no bit.
    std::uint32_t find_code(Bit_stream& stream) const;

private:
    // This says where a walk from the root stands after `length` bits.
    struct Shortcut {
        std::uint32_t node;
        std::uint32_t length;
    };

    void fill_shortcuts_(std::uint32_t node, unsigned bits, unsigned length);

    // Nodes are numbered from the root: first the inner ones, then the leaves.
    std::uint32_t inner_count_ = 0;
    std::vector<std::uint32_t> children_;
    std::vector<std::uint32_t> leaves_;
    unsigned shortcut_width_ = 0;
    std::vector<Shortcut> shortcuts_; // by the next `shortcut_width_` bits
};

// A Data_table holds the symbols that the leaves of a tree stand for.
class Data_table {
public:
    void deserialize(Bit_stream& stream, Compressor_version version);
    std::uint32_t get_data(std::uint32_t index) const;

private:
    void read_bit_strings_(Bit_stream& stream);

    std::vector<std::uint32_t> entries_;
};

// A Numlen_decompressor decodes one sequence of unsigned 32-bit or 64-bit numbers.
//
// Each number is a difference from a base or from the number before. A prefix code gives the
// difference's sign, length and lowest bit, and its other bits follow as they are.
template <class Value>
class Numlen_decompressor {
public:
    struct Token {
        Value value;
        bool is_end; // the sequence has an end value, and this is it
    };

    // Starts the sequence: reads its settings, tree and table.
    Numlen_decompressor(Bit_stream& stream, Compressor_version version);

    Token process(Bit_stream& stream);

private:
    Value read_difference_(Bit_stream& stream) const;

    bool has_repeat_bits_ = false;
    std::optional<Value> end_value_;
    std::optional<Value> base_;
    Value scale_ = 1;
    Decoding_tree tree_;
    std::optional<Data_table> table_;
    Value previous_ = 0;
};

extern template class Numlen_decompressor<std::uint32_t>;
extern template class Numlen_decompressor<std::uint64_t>;

} // namespace Vorl_runtimecore::Geocoding

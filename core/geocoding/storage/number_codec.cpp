#include "core/geocoding/storage/number_codec.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr unsigned codec_group_width = 5;

[[noreturn]] void throw_damaged_code() {
    throw_unsupported_format("A code table in the locator's data is damaged");
}

template <class Value>
std::optional<Value> read_optional_setting(Bit_stream& stream) {
    if (!stream.read_bit())
        return std::nullopt;
    return stream.read_group_number<Value>(codec_group_width);
}

} // namespace

void Decoding_tree::deserialize(Bit_stream& stream, Compressor_version version) {
    const auto read_size = [&] {
        return version == Compressor_version::v0 ? stream.read_uint32()
                                                 : stream.read_group_number(codec_group_width);
    };
    const std::uint64_t leaf_count = read_size();
    const unsigned leaf_width = read_size();
    if (leaf_width > 32 || leaf_count > INT32_MAX)
        throw_damaged_code();

    // A sequence without values may have a tree without leaves.
    inner_count_ = static_cast<std::uint32_t>(leaf_count > 0 ? leaf_count - 1 : 0);
    const std::uint64_t child_count = 2 * std::uint64_t{inner_count_};
    const auto child_width = static_cast<unsigned>(std::bit_width(child_count));
    stream.require_bits(child_count * child_width + leaf_count * leaf_width);

    children_.resize(child_count);
    for (std::uint32_t& child : children_) {
        child = static_cast<std::uint32_t>(stream.read_number(child_width));
        if (child > child_count)
            throw_damaged_code();
    }
    leaves_.resize(leaf_count);
    for (std::uint32_t& leaf : leaves_)
        leaf = static_cast<std::uint32_t>(stream.read_number(leaf_width));

    shortcut_width_ = std::min(inner_count_, 8u);
    shortcuts_.resize(std::size_t{1} << shortcut_width_);
    fill_shortcuts_(0, 0, 0);
}

std::uint32_t Decoding_tree::find_code(Bit_stream& stream) const {
    if (leaves_.empty())
        throw_damaged_code();
    auto [node, length] = shortcuts_[stream.peek(shortcut_width_)];
    stream.skip_bits(length);
    for (; node < inner_count_; ++length) {
        if (length >= inner_count_) // the walk has met some node twice
            throw_damaged_code();
        node = children_[2 * node + stream.read_bit()];
    }
    return leaves_[node - inner_count_];
}

void Decoding_tree::fill_shortcuts_(std::uint32_t node, unsigned bits, unsigned length) {
    if (node < inner_count_ && length < shortcut_width_) {
        fill_shortcuts_(children_[2 * node], bits, length + 1);
        fill_shortcuts_(children_[2 * node + 1], bits | 1u << length, length + 1);
        return;
    }
    for (std::size_t i = bits; i < shortcuts_.size(); i += std::size_t{1} << length)
        shortcuts_[i] = {node, length};
}

void Data_table::deserialize(Bit_stream& stream, Compressor_version version) {
    const std::uint64_t count = stream.read_group_number(codec_group_width);
    const bool has_integers = version != Compressor_version::v0 || stream.read_bit();
    stream.require_bits(count * (codec_group_width + 1));
    entries_.resize(count);
    if (!has_integers)
        return read_bit_strings_(stream);
    for (std::uint32_t& entry : entries_)
        entry = stream.read_group_number(codec_group_width);
}

std::uint32_t Data_table::get_data(std::uint32_t index) const {
    if (index >= entries_.size())
        throw_damaged_code();
    return entries_[index];
}

// Each entry's width is given as a step from the width before.
void Data_table::read_bit_strings_(Bit_stream& stream) {
    stream.read_group_number(codec_group_width); // the bytes that all entries take together
    std::int64_t width = 0;
    for (std::uint32_t& entry : entries_) {
        const std::int64_t sign = stream.read_bit() ? -1 : 1;
        width += sign * stream.read_group_number(codec_group_width);
        if (width < 0 || width > 32)
            throw_damaged_code();
        entry = static_cast<std::uint32_t>(stream.read_number(static_cast<unsigned>(width)));
    }
}

template <class Value>
Numlen_decompressor<Value>::Numlen_decompressor(Bit_stream& stream, Compressor_version version) {
    has_repeat_bits_ = stream.read_bit();
    end_value_ = read_optional_setting<Value>(stream);
    base_ = read_optional_setting<Value>(stream);
    scale_ = read_optional_setting<Value>(stream).value_or(1);
    const bool leaves_are_symbols = stream.read_bit();
    tree_.deserialize(stream, version);
    if (!leaves_are_symbols)
        table_.emplace().deserialize(stream, version);
}

template <class Value>
auto Numlen_decompressor<Value>::process(Bit_stream& stream) -> Token {
    if (!has_repeat_bits_ || !stream.read_bit())
        previous_ = base_.value_or(previous_) + read_difference_(stream);
    const Value value = previous_ * scale_;
    return {value, end_value_ == value};
}

template <class Value>
Value Numlen_decompressor<Value>::read_difference_(Bit_stream& stream) const {
    const std::uint32_t leaf = tree_.find_code(stream);
    const std::uint32_t symbol = table_ ? table_->get_data(leaf) : leaf;
    const unsigned length = symbol >> 2;
    if (length > 8 * sizeof(Value))
        throw_damaged_code();
    std::uint64_t half = 0;
    if (length > 0)
        half = std::uint64_t{1} << (length - 1) | stream.read_number(length - 1);
    if (symbol & 2)
        half = ~half;
    return static_cast<Value>(half << 1 | (symbol & 1));
}

template class Numlen_decompressor<std::uint32_t>;
template class Numlen_decompressor<std::uint64_t>;

} // namespace Vorl_runtimecore::Geocoding

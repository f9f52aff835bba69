/*
 * Packs a list of numbers or texts into a storage of blocks. encode_blocks serves the three
 * overloads of encode_storage: it encodes the blocks one by one with the add_array that fits the
 * element, then writes a head, the blocks and an array of their offsets. The numbers of a block go
 * through one Sequence, and its texts become zero-terminated UTF-16 units, written plainly or by
 * add_compressed_text. Sizes over the limits and texts that cannot be held throw.
 */
#include "sample_data/locator/format/storages.h"

#include "core/common/string_utils.h"
#include "sample_data/locator/format/numbers.h"

#include <unordered_map>

namespace Sample_data::Locator {

namespace {

// Readers count the elements of a block, and the units of a block of texts, in 16 bits.
constexpr std::size_t c_block_limit = 0xFFFF;

template <class Number>
void add_array(Bits& bits, std::span<const Number> values, const Encoding& encoding) {
    constexpr bool wide = sizeof(Number) == 8;
    bits.add_groups(values.size(), wide ? 15 : 7);
    const std::vector<std::uint64_t> widened(values.begin(), values.end());
    // Numbers of 64 bits go with version 1 of a sequence, those of 32 bits with version 0.
    Sequence sequence(widened, {.version = wide, .width = wide ? 64 : 32}, encoding);
    sequence.write_head(bits);
    for (std::size_t count = values.size(); count > 0; --count)
        sequence.write_next(bits);
}

// Writes bytes as literals and as copies of what came before.
void add_compressed_text(Bits& bits, std::string_view text, const Encoding& encoding) {
    constexpr std::size_t shortest_copy = 4;
    // Maps the four bytes at the start of a step to their latest place; the bytes within a copy
    // are not entered. Near the end of the text the keys are shorter and match nothing earlier, so
    // a copy has at least four bytes.
    std::unordered_map<std::string_view, std::size_t> last_places;
    std::vector<std::uint64_t> distances, lengths;
    std::vector<std::size_t> steps; // the length of a copy, or 0 for a literal
    for (std::size_t place = 0; place < text.size();) {
        const std::string_view start = text.substr(place, shortest_copy);
        const auto earlier = last_places.find(start);
        std::size_t length = 0;
        if (earlier != last_places.end()) {
            // A copy may run on into the bytes that it produces: "aaaaaa" becomes one literal and
            // a copy of length 5 at distance 1.
            while (place + length < text.size() &&
                   text[earlier->second + length] == text[place + length])
                ++length;
            distances.push_back(place - earlier->second);
            lengths.push_back(length);
        }
        last_places[start] = place;
        steps.push_back(length);
        place += length == 0 ? 1 : length;
    }
    // A distance of 0, which no copy has, ends the text. It must be in the list before the codes
    // are built, or it would have none.
    distances.push_back(0);

    Sequence distance_codes(distances, {}, encoding), length_codes(lengths, {}, encoding);
    distance_codes.write_head(bits);
    length_codes.write_head(bits);
    std::size_t place = 0;
    for (const std::size_t length : steps) {
        bits.add(length != 0);
        if (length == 0) {
            bits.add_u8(std::uint8_t(text[place++]));
        } else {
            distance_codes.write_next(bits);
            length_codes.write_next(bits);
            place += length;
        }
    }
    bits.add(true);
    distance_codes.write_next(bits);
}

void add_array(Bits& bits, std::span<const std::string> texts, const Encoding& encoding) {
    Bits units;
    for (const std::string& text : texts) {
        if (text.find('\n') != text.npos)
            throw std::invalid_argument("A locator cannot hold a text of several lines.");
        for (const char16_t unit : to_utf16(text))
            units.add_u16(unit);
        // The zero ends a text, so a text must not contain one, which to_utf16 checks.
        units.add_u16(0);
    }
    // The size is in bytes, two to a unit. The texts "ab" and "c" have five units with their
    // zeros, and count 2 + 5 = 7 towards the limit.
    if (texts.size() + units.size() / 2 > c_block_limit)
        throw std::length_error("The texts are too long for blocks of this size.");

    bits.add_groups(texts.size(), 7);
    bits.add(encoding.compress_texts);
    bits.add_groups(units.size(), encoding.compress_texts ? 5 : 7);
    if (encoding.compress_texts)
        return add_compressed_text(bits, units.bytes(), encoding);
    for (const char byte : units.bytes())
        bits.add_u8(std::uint8_t(byte));
}

template <class Element>
std::string encode_blocks(std::span<const Element> elements, const Encoding& encoding) {
    const std::size_t block_size = encoding.block_size;
    if (block_size == 0 || block_size > c_block_limit)
        throw std::invalid_argument("A block holds from 1 to 65535 elements.");

    // The head takes 4 + 8 + 8 + 4 bytes or 3 * 4. Offsets count from the start of the storage and
    // so include it.
    const std::size_t head_size = encoding.wide_index ? 24 : 12;
    std::string blocks;
    std::vector<std::uint64_t> offsets;
    // 600 elements in blocks of 256 give blocks of 256, 256 and 88, and three offsets.
    for (std::size_t first = 0; first < elements.size(); first += block_size) {
        Bits block;
        add_array(block, elements.subspan(first, std::min(block_size, elements.size() - first)),
                  encoding);
        offsets.push_back(head_size + blocks.size());
        blocks += block.bytes();
    }

    Bits bits;
    if (encoding.wide_index) {
        // The -1 stands where a narrow storage has the place of its index, and so tells the two
        // layouts apart.
        bits.add_i32(-1);
        bits.add_u64(head_size + blocks.size());
        bits.add_u64(elements.size());
    } else {
        bits.add_u32(head_size + blocks.size());
        bits.add_u32(elements.size());
    }
    bits.add_u32(block_size);
    bits.add_bytes(blocks);
    // Without elements there are no blocks, and the storage ends after its head with no index.
    if (elements.empty())
        return bits.bytes();
    if (encoding.wide_index)
        add_array<std::uint64_t>(bits, offsets, encoding);
    else
        add_array<std::uint32_t>(bits, Words(offsets.begin(), offsets.end()), encoding);
    return bits.bytes();
}

} // namespace

std::string encode_storage(std::span<const std::uint32_t> values, const Encoding& encoding) {
    return encode_blocks(values, encoding);
}

std::string encode_storage(std::span<const std::uint64_t> values, const Encoding& encoding) {
    return encode_blocks(values, encoding);
}

std::string encode_storage(std::span<const std::string> texts, const Encoding& encoding) {
    return encode_blocks(texts, encoding);
}

std::u16string to_utf16(std::string_view text) {
    std::u16string units;
    // The zero is looked for first, and then the converter's result must equal the length of the
    // text in bytes.
    if (text.find('\0') != text.npos ||
        Vorl_runtimecore::Common::String_utils::UTF8_to_UTF16(text, units) != text.size())
        throw std::invalid_argument("A text is not UTF-8, or holds a zero.");
    return units;
}

void add_utf16(Bits& bits, std::string_view text) {
    const std::u16string units = to_utf16(text);
    // The length is in units, not in bytes, and no zero follows the text.
    bits.add_u32(units.size());
    for (const char16_t unit : units)
        bits.add_u16(unit);
}

} // namespace Sample_data::Locator

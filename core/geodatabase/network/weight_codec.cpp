/*
 * Turns the definitions of weight columns into codecs that read those columns from packed records.
 * Weight_def::decode parses a definition from bytes, the constructor of Weight_codec chooses a
 * storage kind from it, and populate_weight_codecs then gives the codecs their positions in the
 * record. A codec can read a record only after that last step, as its position is 0 until then.
 * The logarithmic functions serve 16-bit codes, whose exponent is derived from the largest value.
 */
#include "core/geodatabase/network/weight_codec.h"

#include "core/common/byte_reader.h"
#include "core/geodatabase/base/exceptions.h"

#include <cmath>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

[[noreturn]] void throw_short_weight_def() {
    throw_corrupt_index("Weight_def::decode");
}

using Weight_def_reader = Common::Basic_byte_reader<throw_short_weight_def>;

// Reads a count and then that many packed values of type T, widened to double so that the codecs
// deal with one type.
template <class T>
std::vector<double> read_weight_def_values(Weight_def_reader& reader) {
    const std::int32_t count = reader.read_count();
    const Common::Packed_array<T> stored = reader.take<T>(count);
    std::vector<double> values(count);
    for (std::int32_t i = 0; i < count; ++i)
        values[i] = stored[i];
    return values;
}

} // namespace

// The first byte holds the type in bits 0 to 2, the value set in bits 3 and 4, and the two
// booleans in bits 5 and 6. So 0x1C gives type 4 and value set 3, which is linear. Just the three
// numeric types are followed by values.
void Weight_def::decode(Bytes bytes) {
    Weight_def_reader reader(std::as_bytes(bytes));
    const auto head = reader.read<std::uint8_t>();
    // Three bits can hold more than the known types, so this is checked before the cast. The two
    // bits of the value set have a meaning in all four cases.
    if ((head & 7) > int(Attribute_value_type::float64))
        throw Common::Invalid_argument_exception("Weight_def::decode_type", this_library);
    type = Attribute_value_type(head & 7);
    value_set = Value_set(head >> 3 & 3);
    smallest_boolean = head & 0x20;
    largest_boolean = head & 0x40;
    values.clear();
    if (type == Attribute_value_type::integer)
        values = read_weight_def_values<std::int32_t>(reader);
    else if (type == Attribute_value_type::float32)
        values = read_weight_def_values<float>(reader);
    else if (type == Attribute_value_type::float64)
        values = read_weight_def_values<double>(reader);
}

int get_log_exponent(double largest) {
    // Written as a negation so that NaN, too, gives 0.
    if (!(largest > 0) || std::isinf(largest))
        return 0;
    // Sets the exponent so that scale 15, the highest, ends at the next power of two above
    // `largest`. For 100, ilogb gives 6 and the result is -8; scale 15 then covers 64 up to 128.
    return std::ilogb(largest) + 1 - 15;
}

// The top 4 bits are the scale, the other 12 the mantissa. With exponent 0, 0x3800 has scale 3 and
// mantissa 2048, so 0.75 * 8 = 6. Scale 0 runs evenly from 0 to just below 1, where scale 1 takes
// over, so greater codes give greater values.
double decode_logarithmic(std::uint16_t code, int exponent) {
    if (code == 0xFFFF)
        return -1;
    const int scale = code >> 12;
    const int mantissa = code & 0xFFF;
    return std::ldexp(scale == 0 ? mantissa * 0x1p-12 : 0.5 + mantissa * 0x1p-13, scale + exponent);
}

// A boolean column whose two bounds agree needs no bit in the record. A column of type none keeps
// the initial kind and reads as the constant 0.
Weight_codec::Weight_codec(const Weight_def& definition) {
    if (definition.type == Attribute_value_type::boolean) {
        constant_ = definition.smallest_boolean;
        if (definition.smallest_boolean != definition.largest_boolean)
            kind_ = Kind::bit;
    } else if (definition.type != Attribute_value_type::none) {
        choose_for_numbers_(definition);
    }
}

// Starts from the plain kind of the type and replaces it where the definition allows a narrower
// one. The number of values is checked before they are used, and too few count as a corrupt index.
void Weight_codec::choose_for_numbers_(const Weight_def& definition) {
    using enum Weight_def::Value_set;
    // An index into 512 values takes 9 bits. Starting at bit 7 at the latest, it ends within the
    // two bytes that look_up_ reads.
    constexpr std::size_t largest_table = 512;
    const std::vector<double>& values = definition.values;
    const auto require_values = [&](std::size_t count) {
        if (values.size() < count)
            throw_corrupt_index("Weight_codec::populate_weight_codecs");
    };
    const bool is_integer = definition.type == Attribute_value_type::integer;
    const bool is_double = definition.type == Attribute_value_type::float64;
    kind_ = is_integer ? Kind::int32 : is_double ? Kind::float64 : Kind::float32;

    if (is_integer && definition.value_set == whole) {
        require_values(2);
        if (values[0] >= 0 && values[1] <= 255)
            kind_ = Kind::byte;
    } else if (is_double && definition.value_set == logarithmic) {
        require_values(2);
        kind_ = Kind::logarithmic;
        log_exponent_ = get_log_exponent(values[1]);
    } else if (is_double && definition.value_set == linear) {
        require_values(2);
        kind_ = Kind::linear;
        // Splits the width into 65536 steps and gives the middle of a step. From 0 to 65536 the
        // step is 1, and code 0 reads as 0.5. Without a width, code 0 reads as the value itself.
        const bool has_width = values[1] > values[0];
        linear_step_ = has_width ? (values[1] - values[0]) * 0x1p-16 : 1;
        linear_offset_ = has_width ? values[0] + linear_step_ / 2 : values[0];
    } else if (definition.value_set != whole && values.size() <= largest_table) {
        require_values(1);
        kind_ = values.size() == 1 ? Kind::constant : Kind::table;
        constant_ = values[0];
        table_ = values;
        // Enough bits for the last index: 5 values need 3 bits, as the last index is 4.
        index_bits_ = int(std::bit_width(values.size() - 1));
    }
}

int Weight_codec::get_bit_count_() const {
    constexpr int bits_of_kind[] = {0, 1, 0, 8, 32, 32, 64, 16, 16};
    return kind_ == Kind::table ? index_bits_ : bits_of_kind[int(kind_)];
}

// Codecs keep the order of the definitions, while the record is laid out by kind. Constants take
// no space. One bit, a 3-bit table index and a byte make 2 bytes: the first two share byte 0 at
// shifts 0 and 1, and the byte follows.
std::int32_t Weight_codec::populate_weight_codecs(const std::vector<Weight_def>& definitions,
                                                  std::vector<Weight_codec>& codecs) {
    codecs.clear();
    for (const Weight_def& definition : definitions)
        codecs.push_back(Weight_codec(definition));

    std::int64_t bit = 0;
    for (int kind = int(Kind::bit); kind <= int(Kind::linear); ++kind) {
        // From here on the kinds take whole bytes. The rounding happens even if no column is a
        // byte, so the final size is a whole number of bytes, too.
        if (Kind(kind) == Kind::byte)
            bit = (bit + 7) / 8 * 8;
        for (Weight_codec& codec : codecs) {
            if (codec.kind_ != Kind(kind))
                continue;
            codec.byte_position_ = std::int32_t(bit / 8);
            codec.bit_shift_ = int(bit % 8);
            bit += codec.get_bit_count_();
        }
    }
    if (bit / 8 > INT32_MAX)
        throw_corrupt_index("Weight_codec::populate_weight_codecs");
    return std::int32_t(bit / 8);
}

// Both arguments are checked before a field changes, so a failed call leaves the codec as it was.
void Historical_profile_codec::initialize(double largest, std::int32_t count) {
    if (!(largest > 0) || count < 0 || count >= 32768) {
        throw Common::Invalid_argument_exception("Historical_profile_codec::initialize",
                                                 this_library);
    }
    exponent = get_log_exponent(largest);
    profile_count = count;
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index

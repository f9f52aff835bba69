/*
 * Turns columns of attribute values into one definition per column and one packed record per
 * element. choose_packing picks the narrowest form that the column's type, encoding and values
 * lead to, and writes what describes it into the definition. Columns whose definition already
 * settles every value take no room in the records. The others are sorted by area, and
 * encode_weights then writes their values element by element in that order.
 */
#include "sample_data/network/weight_encoder.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace Sample_data::Network {
namespace {

using Weight_type = Geodatabase::Attribute_value_type;

// With 512 entries, a table index takes at most 9 bits.
constexpr std::size_t c_largest_table = 512;

// The areas of a record, in their order. The first two share their bytes.
enum class Area { flag, index, byte, int32, float32, float64, logarithmic, linear, nowhere };

// The column pointer refers to the caller's vector, which must outlive the Packing.
struct Packing {
    const Column* column = nullptr;
    Area area = Area::nowhere;
    Bytes definition{};
    std::vector<double> listed{}; // the distinct values, or the smallest and the largest
};

void add_typed(Bytes& bytes, Weight_type type, double value) {
    if (type == Weight_type::integer)
        bytes.add(std::int32_t(value));
    else if (type == Weight_type::float32)
        bytes.add(float(value));
    else
        bytes.add(value);
}

// Empty if they are too many for a table.
std::vector<double> list_distinct(const std::vector<double>& values) {
    // The set also sorts the values, which the binary search in add_weight relies on.
    std::set<double> distinct;
    for (const double value : values)
        if (distinct.insert(value); distinct.size() > c_largest_table)
            return {};
    return {distinct.begin(), distinct.end()};
}

Packing pack_flags(const Column& column) {
    const auto set = std::size_t(std::ranges::count_if(column.values, std::identity()));
    const bool any = set > 0, all = any && set == column.values.size();
    // A record bit is needed only if the flags differ. The definition byte is 1 if none is set, 97
    // if all are, and 65 if they are mixed.
    Packing packing{&column, any == all ? Area::nowhere : Area::flag};
    packing.definition.add(std::uint8_t(1 | all << 5 | any << 6));
    return packing;
}

// The column must have values, as minmax needs at least one; choose_packing sees to that.
Packing pack_numbers(const Column& column) {
    const auto [smallest, largest] = std::ranges::minmax(column.values);
    Packing packing{&column};
    int value_set = 0;
    if (column.encoding == Encoding::table)
        packing.listed = list_distinct(column.values);

    // A column meant for a table but with too many distinct values has an empty list here and
    // falls through to the plain storage of its type. A table with a single value needs no index,
    // since the definition holds that value.
    if (!packing.listed.empty()) {
        value_set = 1;
        packing.area = packing.listed.size() == 1 ? Area::nowhere : Area::index;
    } else if (column.encoding == Encoding::logarithmic || column.encoding == Encoding::linear) {
        if (column.type != Weight_type::float64)
            throw std::invalid_argument("Only doubles can be stored as 16-bit codes.");
        value_set = column.encoding == Encoding::logarithmic ? 2 : 3;
        packing.area = value_set == 2 ? Area::logarithmic : Area::linear;
        packing.listed = {smallest, largest};
    } else if (column.type == Weight_type::integer) {
        packing.area = smallest >= 0 && largest <= 255 ? Area::byte : Area::int32;
        packing.listed = {smallest, largest};
    } else {
        packing.area = column.type == Weight_type::float32 ? Area::float32 : Area::float64;
    }

    // The type and the kind of value list share a byte: 0 for plain values, 1 for a table, 2 for
    // logarithmic and 3 for linear codes, shifted by 3 bits.
    packing.definition.add(std::uint8_t(int(column.type) | value_set << 3));
    packing.definition.add_int32(packing.listed.size());
    for (const double value : packing.listed)
        add_typed(packing.definition, column.type, value);
    return packing;
}

Packing choose_packing(const Column& column) {
    // Booleans are handled first, so an empty boolean column still gets a flag definition, while
    // other empty columns get a single 0 byte.
    if (column.type == Weight_type::boolean)
        return pack_flags(column);
    if (!column.values.empty())
        return pack_numbers(column);
    Packing none{&column};
    none.definition.add(std::uint8_t(0));
    return none;
}

std::uint16_t to_linear_code(double value, double smallest, double largest) {
    if (largest <= smallest)
        return 0;
    // The range is cut into 65536 steps and the fraction dropped. From 0 to 10, 5 becomes 32768,
    // and 10 would become 65536 but is held at 65535.
    return std::uint16_t(std::min((value - smallest) / (largest - smallest) * 65536, 65535.0));
}

void add_weight(Bytes& record, Bit_writer& bits, const Packing& packing, double value) {
    const std::vector<double>& listed = packing.listed;
    switch (packing.area) {
    case Area::flag:
        return bits.add(value != 0);
    case Area::index:
        // The value is in the sorted list, so lower_bound finds its exact index. The width fits
        // the largest index: 3 values take 2 bits, 5 take 3.
        return bits.add(unsigned(std::ranges::lower_bound(listed, value) - listed.begin()),
                        int(std::bit_width(listed.size() - 1)));
    case Area::byte:
        return record.add(std::uint8_t(value));
    case Area::logarithmic:
        return record.add(to_logarithmic_code(value, listed[1]));
    case Area::linear:
        return record.add(to_linear_code(value, listed[0], listed[1]));
    default:
        return add_typed(record, packing.column->type, value);
    }
}

} // namespace

Encoded_weights encode_weights(const std::vector<Column>& columns, std::size_t element_count) {
    Encoded_weights encoded;
    std::vector<Packing> stored;
    for (const Column& column : columns) {
        Packing packing = choose_packing(column);
        encoded.definitions.add_int32(packing.definition.size());
        encoded.definitions += packing.definition;
        if (packing.area != Area::nowhere)
            stored.push_back(std::move(packing));
    }
    // Flags and indices come first, so an element's bits are all added before its whole-byte
    // values go into the same byte string. The stable sort keeps the column order within an area.
    std::ranges::stable_sort(stored, {}, &Packing::area);
    for (std::size_t element = 0; element < element_count; ++element) {
        Bit_writer bits(encoded.records);
        for (const Packing& packing : stored)
            add_weight(encoded.records, bits, packing, packing.column->values.at(element));
    }
    return encoded;
}

std::uint16_t to_logarithmic_code(double value, double largest) {
    // 0xFFFF is kept for negative values; the other codes stop at 0xFFFE.
    if (value < 0)
        return 0xFFFF;
    // The scale brings `largest` to exponent 15. For 1000 the lowest exponent is -5, so 1000
    // scales to 32000 and gets the code 15 * 4096 + 3904 = 65344, while 1 scales to 32 and gets 6
    // * 4096 = 24576.
    const int lowest_exponent = largest > 0 ? std::ilogb(largest) + 1 - 15 : 0;
    const double scaled = std::ldexp(value, -lowest_exponent);
    // Scaled values below 1 share exponent 0 and are spaced evenly, which also keeps zero away
    // from ilogb.
    const int exponent = scaled < 1 ? 0 : std::ilogb(scaled) + 1;
    const double mantissa =
        exponent == 0 ? scaled * 4096 : (std::ldexp(scaled, -exponent) - 0.5) * 8192;
    // A mantissa that is rounded up to 4096 carries into the exponent, as it should.
    return std::uint16_t(std::min(exponent * 4096L + std::lround(mantissa), 0xFFFEL));
}

} // namespace Sample_data::Network

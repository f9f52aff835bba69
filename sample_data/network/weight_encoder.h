#pragma once

#include "sample_data/network/bytes.h"
#include "sample_data/network/network_description.h"

namespace Sample_data::Network {

// A Column holds one value for each element of a kind, in the order of their ids, or none.
struct Column {
    Geodatabase::Attribute_value_type type = Geodatabase::Attribute_value_type::none;
    Encoding encoding = Encoding::table;
    std::vector<double> values{};
};

struct Encoded_weights {
    Bytes definitions; // for the schema file
    Bytes records;
};

Encoded_weights encode_weights(const std::vector<Column>& columns, std::size_t element_count);

// The 16-bit code of a value among values up to `largest`.
std::uint16_t to_logarithmic_code(double value, double largest);

} // namespace Sample_data::Network

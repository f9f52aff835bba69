#pragma once

#include "core/geodatabase/network/file_sections.h"
#include "core/geodatabase/network/transportation_network_definition.h"

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// A Weight_def says which values one column of the weight records holds.
struct Weight_def {
    enum class Value_set { whole, distinct, logarithmic, linear };

    // Throws Common::Invalid_argument_exception for an unknown type.
    void decode(Bytes bytes);

    Attribute_value_type type = Attribute_value_type::none;
    Value_set value_set = Value_set::whole;
    bool smallest_boolean = false;
    bool largest_boolean = false;
    std::vector<double> values; // the distinct ones, or the smallest and the largest
};

// The exponent with which 16-bit logarithmic codes reach up to a value.
int get_log_exponent(double largest);

// The code 0xFFFF stands for no value and gives -1.
double decode_logarithmic(std::uint16_t code, int exponent);

// A Weight_codec reads one column out of a weight record. Every stored type fits a double exactly,
// so all are read as one; a column without values reads as 0.
class Weight_codec {
public:
    // Lays out the columns of one type of element, and returns the size of a record in bytes.
    static std::int32_t populate_weight_codecs(const std::vector<Weight_def>& definitions,
                                               std::vector<Weight_codec>& codecs);

    bool is_constant() const { return kind_ == Kind::constant; }
    double get_constant() const { return constant_; }

    double get_nonconstant_weight_value(const std::uint8_t* record) const {
        const std::uint8_t* value = record + byte_position_;
        switch (kind_) {
        case Kind::bit:
            return *value >> bit_shift_ & 1;
        case Kind::table:
            return look_up_(value);
        case Kind::byte:
            return *value;
        case Kind::int32:
            return load_unaligned<std::int32_t>(value);
        case Kind::float32:
            return load_unaligned<float>(value);
        case Kind::float64:
            return load_unaligned<double>(value);
        case Kind::logarithmic:
            return decode_logarithmic(load_unaligned<std::uint16_t>(value), log_exponent_);
        case Kind::linear:
            return load_unaligned<std::uint16_t>(value) * linear_step_ + linear_offset_;
        case Kind::constant:
            break;
        }
        return constant_;
    }

private:
    // A record holds the columns kind by kind, in this order.
    enum class Kind { constant, bit, table, byte, int32, float32, float64, logarithmic, linear };

    explicit Weight_codec(const Weight_def& definition);
    void choose_for_numbers_(const Weight_def& definition);
    int get_bit_count_() const;

    double look_up_(const std::uint8_t* value) const {
        const unsigned bits = bit_shift_ + index_bits_ > 8 ? value[0] | value[1] << 8 : value[0];
        const unsigned index = bits >> bit_shift_ & ((1u << index_bits_) - 1);
        if (index >= table_.size()) [[unlikely]]
            throw_corrupt_index("Weight_codec::get_nonconstant_weight_value");
        return table_[index];
    }

    Kind kind_ = Kind::constant;
    std::int32_t byte_position_ = 0;
    int bit_shift_ = 0;
    int index_bits_ = 0;
    int log_exponent_ = 0;
    double constant_ = 0;
    double linear_offset_ = 0;
    double linear_step_ = 0;
    std::vector<double> table_;
};

// A Historical_profile_codec holds the scale of the free-flow times of historical traffic.
struct Historical_profile_codec {
    // Throws Common::Invalid_argument_exception unless `largest` is above 0 and the count fits 15
    // bits.
    void initialize(double largest, std::int32_t count);

    int exponent = 0;
    std::int32_t profile_count = 0;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index

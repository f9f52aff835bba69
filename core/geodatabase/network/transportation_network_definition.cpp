/*
 * Looks up sources, attributes and parameters by name in the definition's lists, giving positions
 * or pointers into them, and converts units through one table of sizes in which -1 marks a kind of
 * unit that does not apply.
 */
#include "core/geodatabase/network/transportation_network_definition.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geodatabase {
namespace {

struct Unit_sizes {
    double meters = -1;
    double miles = -1;
    double seconds = -1;
};

Unit_sizes sizes_of_unit(Attribute_units units) {
    // One row for each Attribute_units value, in the order of the enumeration, so both must change
    // together. The degree is 60 * 1852 = 111120 metres.
    constexpr Unit_sizes table[] = {
        {},
        {0.3048, 0.0001893939393939394},
        {1609.344, 1},
        {1, 0.0006213711922373339},
        {1000, 0.621371192237334},
        {1852, 1.1507794480235425},
        {111120, 69.04676688141255},
        {.seconds = 60},
        {.seconds = 3600},
    };
    // A negative value becomes a huge index in the cast, so it too ends in the row of -1.
    return std::size_t(units) < std::size(table) ? table[std::size_t(units)] : Unit_sizes();
}

template <class Record>
int position_of_name(const std::vector<Record>& records, std::string_view name) {
    const auto found = std::ranges::find(records, name, &Record::name);
    return found == records.end() ? -1 : int(found - records.begin());
}

} // namespace

using Network_parameter = Transportation_network_definition::Attribute::Parameter;

std::int32_t Attribute_value::as_int32() const {
    // NaN fails both comparisons and gives 0, so the cast never meets a value that it cannot
    // represent.
    return value_ >= INT32_MIN && value_ <= INT32_MAX ? std::int32_t(value_) : 0;
}

const Network_parameter* Transportation_network_definition::Attribute::find_parameter(
    std::string_view parameter_name) const {
    const int position = position_of_name(parameters, parameter_name);
    return position < 0 ? nullptr : &parameters[position];
}

const Network_parameter*
Transportation_network_definition::Attribute::find_restriction_usage_parameter() const {
    const auto found = std::ranges::find(parameters.rbegin(), parameters.rend(),
                                         Parameter_usage_type::restriction, &Parameter::usage_type);
    // The pointer leads into `parameters` and is void once that list changes.
    return found == parameters.rend() ? nullptr : &*found;
}

int Transportation_network_definition::find_source(std::string_view name) const {
    return position_of_name(sources_, name);
}

int Transportation_network_definition::find_attribute(std::string_view name) const {
    return position_of_name(attributes_, name);
}

int Transportation_network_definition::find_attribute(std::string_view name,
                                                      Attribute_type usage) const {
    const int position = find_attribute(name);
    // Only the first attribute of the name is tested: with a cost "A" before a restriction "A",
    // asking for the restriction gives -1.
    return position >= 0 && attributes_[position].usage_type == usage ? position : -1;
}

double Transportation_network_definition::convert_units_to_meters(Attribute_units units) {
    return sizes_of_unit(units).meters;
}

double Transportation_network_definition::convert_units_to_miles(Attribute_units units) {
    return sizes_of_unit(units).miles;
}

double Transportation_network_definition::convert_units_to_seconds(Attribute_units units) {
    return sizes_of_unit(units).seconds;
}

std::string Transportation_network_definition::unqualify_table_name(std::string_view name) {
    // Without a point, find gives npos, and npos + 1 wraps to 0, which keeps the whole name.
    // "a.b.c" becomes "b.c".
    return std::string(name.substr(name.find('.') + 1));
}

} // namespace Vorl_runtimecore::Geodatabase

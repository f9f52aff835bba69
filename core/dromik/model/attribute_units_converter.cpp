/*
 * Converts between units of one kind through a base unit: building a converter brings the value to
 * miles or seconds, and reading it divides by the size of the wanted unit.
 */
#include "core/dromik/model/attribute_units_converter.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

Attribute_units_converter::Attribute_units_converter(Attribute_units units, double value)
    : value_(value) {
    // Time is tried before length. A unit with a positive size in neither leaves `kind_` as
    // `neither`, so nothing throws until the value is read.
    const double seconds = Transportation_network_definition::convert_units_to_seconds(units);
    const double miles = Transportation_network_definition::convert_units_to_miles(units);
    if (seconds > 0)
        *this = {Kind::time, value * seconds};
    else if (miles > 0)
        *this = {Kind::length, value * miles};
}

double Attribute_units_converter::to(Attribute_units units) const {
    // With seconds as the base, 90 seconds read in a unit of 60 seconds gives 90 / 60 = 1.5.
    const double size = kind_ == Kind::length
                            ? Transportation_network_definition::convert_units_to_miles(units)
                            : Transportation_network_definition::convert_units_to_seconds(units);
    if (kind_ == Kind::neither || size < 0)
        throw std::invalid_argument("Unsupported conversion");
    return value_ / size;
}

Attribute_units Attribute_units_converter::get_attribute_units(Distance_units units) {
    switch (units) {
    case Distance_units::feet:
        return Attribute_units::feet;
    case Distance_units::miles:
        return Attribute_units::miles;
    case Distance_units::meters:
        return Attribute_units::meters;
    case Distance_units::kilometers:
        return Attribute_units::kilometers;
    }
    return Attribute_units::unknown;
}

} // namespace Vorl_runtimecore::Dromik

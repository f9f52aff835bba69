#pragma once

#include "core/dromik/model/route_settings.h"

namespace Vorl_runtimecore::Dromik {

// An Attribute_units_converter is a length or a time that can be read in any unit of its kind.
// Other units throw std::invalid_argument.
class Attribute_units_converter {
public:
    Attribute_units_converter(Attribute_units units, double value);

    static Attribute_units_converter miles(double value) { return {Attribute_units::miles, value}; }
    static Attribute_units_converter seconds(double value) { return {Kind::time, value}; }

    double to(Attribute_units units) const;
    double to(Distance_units units) const { return to(get_attribute_units(units)); }

    static Attribute_units get_attribute_units(Distance_units units);

private:
    enum class Kind { neither, length, time };

    Attribute_units_converter(Kind kind, double value) : kind_(kind), value_(value) {}

    Kind kind_ = Kind::neither;
    double value_; // miles or seconds
};

} // namespace Vorl_runtimecore::Dromik

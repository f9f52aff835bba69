#pragma once

#include "core/common/json_writer.h"
#include "core/common/string_utils.h"
#include "core/geometry/formats/ogc_flags.h"

#include <bit>
#include <cmath>

namespace Vorl_runtimecore::Geometry {

// How JSON, GeoJSON and WKT write each coordinate, z and m.

inline constexpr int most_significant_digits = 17; // which read back as the same double

// What the export flags of these formats ask for.
constexpr int significant_digits(int export_flags) {
    return most_significant_digits - ((export_flags & precision_reduction) >>
                                      std::countr_zero(unsigned(precision_reduction)));
}

// The export flags that ask for so many, from 10 on.
constexpr int flags_for_digits(int digits) {
    return (most_significant_digits - digits) << std::countr_zero(unsigned(precision_reduction));
}

// A missing value is null.
inline void write_coordinate(double value, int digits, Common::JSON_writer& writer) {
    writer.add_double(value, digits);
}

// The same in WKT, where a missing value is "NAN".
inline void write_coordinate(double value, int digits, std::string& text) {
    if (std::isnan(value))
        text += "NAN";
    else
        Common::String_utils::append_double(value, digits, text);
}

} // namespace Vorl_runtimecore::Geometry

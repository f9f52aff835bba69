#pragma once

#include "core/common/exception.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// The root of the errors particular to geometry. The library also throws the core's general
// classes (invalid argument, out of range, ...), which a handler of this class does not catch.
class Geometry_exception
    : public Common::Coded_exception<Common::Exception, 2000, "Geometry exception"> {
public:
    using Coded_exception::Coded_exception;
};

template <std::int32_t Code, Common::Exception_label Label>
using Coded_geometry_exception = Common::Coded_exception<Geometry_exception, Code, Label>;

using Corrupted_geometry_exception =
    Coded_geometry_exception<2001, "Geometry is corrupted and can not be used.">;
using Empty_geometry_exception = Coded_geometry_exception<2002, "Geometry is empty">;
using Math_singularity_exception =
    Coded_geometry_exception<2003, "Calculations have resulted in a singularity.">;
using Buffer_is_too_small_exception =
    Coded_geometry_exception<2004, "Input buffer does not have enough space to copy results to.">;
using Invalid_shapetype_exception =
    Coded_geometry_exception<2005, "Shape buffer can not be used with this geometry type.">;
using Projection_out_of_supported_range_exception =
    Coded_geometry_exception<2006, "The result coordinates cannot be projected because they are "
                                   "outside of the currently supported range.">;
using Non_simple_geometry_exception =
    Coded_geometry_exception<2007, "Method requires simple geometry. Call Operator_simplify.">;
using Cannot_calculate_geodesic_exception =
    Coded_geometry_exception<2008, "Points in the shape are further than 179 degrees apart. "
                                   "Densify the shape before calling this function.">;
using Notation_conversion_exception =
    Coded_geometry_exception<2009, "Notation conversion exception.">;

// Geometry code throws through these functions: they name the library as the source and keep the
// construction of the exception out of hot loops.
[[noreturn]] void throw_Corrupted_geometry_exception(std::string_view message = {});
[[noreturn]] void throw_Empty_geometry_exception(std::string_view message = {});
[[noreturn]] void throw_Math_singularity_exception(std::string_view message = {});
[[noreturn]] void throw_Buffer_is_too_small_exception(std::string_view message = {});
[[noreturn]] void throw_Invalid_shapetype_exception(std::string_view message = {});
[[noreturn]] void throw_Projection_out_of_supported_range_exception(std::string_view message = {});
[[noreturn]] void throw_Non_simple_geometry_exception(std::string_view message = {});
[[noreturn]] void throw_Cannot_calculate_geodesic_exception(std::string_view message = {});
[[noreturn]] void throw_Notation_conversion_exception(std::string_view message = {});
[[noreturn]] void throw_invalid_argument_exception(std::string_view message = {});
[[noreturn]] void throw_out_of_range_exception(std::string_view message = {});
[[noreturn]] void throw_internal_error_exception(std::string_view message = {});
[[noreturn]] void throw_invalid_call_exception(std::string_view message = {});
[[noreturn]] void throw_not_implemented_exception(std::string_view message = {});
[[noreturn]] void throw_io_exception(std::string_view message = {});

// Throws std::logic_error.
[[noreturn]] void throw_logic_error_exception(std::string_view message);

// Throws the internal error "release assert".
[[noreturn]] void geometry_release_assert_impl();

// A consistency check that stays active in release builds.
inline void geometry_release_assert(bool condition) {
    if (!condition) [[unlikely]]
        geometry_release_assert_impl();
}

} // namespace Vorl_runtimecore::Geometry

/*
 * Turns a bare message into a typed exception and throws it. The public functions differ in the
 * exception class they pick, and a single private template does the construction, so the error
 * source is set in one place. The exception is throw_logic_error_exception, which builds a
 * standard error directly. None of them returns, so callers need no return statement after a call.
 */
#include "core/geometry/model/geometry_exception.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geometry {
namespace {

// The error class cannot be deduced from the argument, so each caller names it. It must be
// constructible from a std::string and a Common::Library value.
template <class Error>
[[noreturn]] void throw_from_geometry(std::string_view message) {
    // The view is copied into a string here, so the exception does not depend on the caller's
    // buffer while the stack unwinds.
    throw Error(std::string(message), Common::Library::geometry);
}

} // namespace

void throw_Corrupted_geometry_exception(std::string_view message) {
    throw_from_geometry<Corrupted_geometry_exception>(message);
}

void throw_Empty_geometry_exception(std::string_view message) {
    throw_from_geometry<Empty_geometry_exception>(message);
}

void throw_Math_singularity_exception(std::string_view message) {
    throw_from_geometry<Math_singularity_exception>(message);
}

void throw_Buffer_is_too_small_exception(std::string_view message) {
    throw_from_geometry<Buffer_is_too_small_exception>(message);
}

void throw_Invalid_shapetype_exception(std::string_view message) {
    throw_from_geometry<Invalid_shapetype_exception>(message);
}

void throw_Projection_out_of_supported_range_exception(std::string_view message) {
    throw_from_geometry<Projection_out_of_supported_range_exception>(message);
}

void throw_Non_simple_geometry_exception(std::string_view message) {
    throw_from_geometry<Non_simple_geometry_exception>(message);
}

void throw_Cannot_calculate_geodesic_exception(std::string_view message) {
    throw_from_geometry<Cannot_calculate_geodesic_exception>(message);
}

void throw_Notation_conversion_exception(std::string_view message) {
    throw_from_geometry<Notation_conversion_exception>(message);
}

void throw_invalid_argument_exception(std::string_view message) {
    throw_from_geometry<Common::Invalid_argument_exception>(message);
}

void throw_out_of_range_exception(std::string_view message) {
    throw_from_geometry<Common::Out_of_range_exception>(message);
}

void throw_internal_error_exception(std::string_view message) {
    throw_from_geometry<Common::Internal_error_exception>(message);
}

void throw_invalid_call_exception(std::string_view message) {
    throw_from_geometry<Common::Invalid_call_exception>(message);
}

void throw_not_implemented_exception(std::string_view message) {
    throw_from_geometry<Common::Not_implemented_exception>(message);
}

void throw_io_exception(std::string_view message) {
    throw_from_geometry<Common::IO_exception>(message);
}

// Bypasses the template because std::logic_error has no parameter for the source library.
void throw_logic_error_exception(std::string_view message) {
    throw std::logic_error(std::string(message));
}

// Defined out of line so that the inline check in the header costs its callers a test and a call.
void geometry_release_assert_impl() {
    throw_internal_error_exception("release assert");
}

} // namespace Vorl_runtimecore::Geometry

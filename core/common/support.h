#pragma once

#include <any>
#include <bit>
#include <cstdint>
#include <string>

namespace Vorl_runtimecore::Common {

// The index of the highest set bit: -1 for 0, and 31 for every negative value.
constexpr int highest_bit(std::int32_t value) {
    return 31 - std::countl_zero(static_cast<std::uint32_t>(value));
}

enum class Graphics_API { opengl = 1 };

// Fixes the process's graphics interface. Throws Internal_error_exception when it is fixed already,
// by an earlier call or by get_graphics_API().
void set_graphics_API(Graphics_API api);

// The process's graphics interface, which is fixed from now on.
Graphics_API get_graphics_API();

// Whether the process draws with ARB assembly programs in place of GLSL; false at the start.
void set_force_OpenGL_ARB(bool force);
bool is_OpenGL_ARB();

// What `value` holds, as an int, a double or a std::string, whatever the locale.
//
// It may hold a bool; a short, int or long, signed or unsigned; a float or double; a const char* or
// std::string. Anything else, nothing included, throws Conversion_failed_exception.
//
// A text must be one decimal number without blanks, and an int must hold the value exactly;
// otherwise boost::bad_lexical_cast, a std::bad_cast, is thrown. A bool is written "0" or "1", a
// float with up to 9 significant digits and a double with up to 17.
template <class Result>
Result convert_to(const std::any& value) = delete;
template <>
int convert_to<int>(const std::any& value);
template <>
double convert_to<double>(const std::any& value);
template <>
std::string convert_to<std::string>(const std::any& value);

} // namespace Vorl_runtimecore::Common

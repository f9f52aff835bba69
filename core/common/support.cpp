/*
 * Turns the content of a std::any into an int, a double or a text in two steps. The held type is
 * first matched against a fixed list and widened into a small variant, then a visitor for the
 * wanted result checks or formats that variant. Two process-wide atomic flags, independent of the
 * conversions, record that the graphics interface is fixed and whether ARB programs are forced.
 */
#include "core/common/support.h"

#include "core/common/exception.h"
#include "core/common/string_utils.h"

#include <boost/lexical_cast/bad_lexical_cast.hpp>

#include <atomic>
#include <charconv>
#include <cmath>
#include <concepts>
#include <limits>
#include <string_view>
#include <variant>

namespace Vorl_runtimecore::Common {

namespace {

constinit std::atomic<bool> gs_graphic_API = false; // whether the interface is fixed
constinit std::atomic<bool> gs_opengl_arb = false;

// Every convertible value, widened without loss. A float stays one for its shorter text.
using Convertible_value = std::variant<long, unsigned long, float, double, std::string_view>;

// std::any_cast matches the exact type and gives null otherwise, so every accepted type must be
// listed. The fold stops at the first match and leaves `result` untouched when there is none.
template <class Wide, class... Held>
bool widen_held(const std::any& value, Convertible_value& result) {
    const auto take = [&](const auto* held) {
        if (held)
            result.emplace<Wide>(*held);
        return held != nullptr;
    };
    return (take(std::any_cast<Held>(&value)) || ...);
}

Convertible_value convertible_value(const std::any& value) {
    // A string_view must not be built from a null pointer. As an empty text it converts to "",
    // while the number conversions throw bad_lexical_cast.
    if (const auto* text = std::any_cast<const char*>(&value); text && !*text)
        return std::string_view();
    // A text is only viewed here, so `value` must outlive the result.
    Convertible_value result;
    if (widen_held<std::string_view, std::string, const char*>(value, result) ||
        widen_held<long, int, long, bool, short, unsigned short, unsigned>(value, result) ||
        widen_held<double, double>(value, result) || widen_held<float, float>(value, result) ||
        widen_held<unsigned long, unsigned long>(value, result))
        return result;
    throw Conversion_failed_exception("Data type Unknown", Library::common);
}

// Stricter than the conversions of String_utils, which pass over blanks and saturate.
template <class Number>
Number whole_text_as(std::string_view text) {
    // std::from_chars takes a minus but no plus. "+5" is read as "5", while "+-5" keeps its plus
    // and is refused.
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    Number number{};
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    // Catches overflow as well as leftovers: "3.5" read as an int stops at the point and throws.
    if (error != std::errc() || stop != end)
        throw boost::bad_lexical_cast(typeid(std::string), typeid(Number));
    return number;
}

struct Held_to_int {
    int operator()(std::string_view text) const { return whole_text_as<int>(text); }

    template <class Number>
    int operator()(Number number) const {
        // A double holds every int exactly, and no larger integer rounds into their range.
        const auto wide = static_cast<double>(number);
        // NaN differs from itself and fails the first test; an infinity passes that one but fails
        // a range test. So 2.0 gives 2, and 2.5 throws.
        if (wide != std::trunc(wide) || wide < std::numeric_limits<int>::min() ||
            wide > std::numeric_limits<int>::max())
            throw boost::bad_lexical_cast(typeid(Number), typeid(int));
        return static_cast<int>(wide);
    }
};

struct Held_to_double {
    double operator()(std::string_view text) const { return whole_text_as<double>(text); }
    double operator()(auto number) const { return static_cast<double>(number); }
};

struct Held_to_text {
    std::string operator()(std::string_view text) const { return std::string(text); }
    std::string operator()(std::integral auto number) const { return std::to_string(number); }

    template <std::floating_point Number>
    std::string operator()(Number number) const {
        std::string text;
        // The float 0.1f becomes "0.100000001"; widened to double earlier, it would show 17
        // digits.
        String_utils::append_double(number, std::numeric_limits<Number>::max_digits10, text);
        return text;
    }
};

} // namespace

void set_graphics_API(Graphics_API) {
    // The exchange is atomic, so of several racing callers at most one gets through.
    if (gs_graphic_API.exchange(true))
        throw Internal_error_exception("Graphics API has already been set!", Library::common);
}

Graphics_API get_graphics_API() {
    gs_graphic_API.store(true, std::memory_order_relaxed);
    return Graphics_API::opengl;
}

void set_force_OpenGL_ARB(bool force) {
    gs_opengl_arb = force;
}

bool is_OpenGL_ARB() {
    return gs_opengl_arb;
}

template <>
int convert_to<int>(const std::any& value) {
    return std::visit(Held_to_int(), convertible_value(value));
}

template <>
double convert_to<double>(const std::any& value) {
    return std::visit(Held_to_double(), convertible_value(value));
}

template <>
std::string convert_to<std::string>(const std::any& value) {
    return std::visit(Held_to_text(), convertible_value(value));
}

} // namespace Vorl_runtimecore::Common

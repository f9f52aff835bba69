/*
 * Holds one value of a changing kind and converts it on request. The plain accessors go through
 * get_, which throws when another kind is held. The conversions pass numbers through to_double and
 * text through the parsers at the top, which read a leading number and ignore what follows it.
 * change_type stores the result of such a conversion in place of the old value. Geometries,
 * references, candidates and arrays convert to no truth value, number or text.
 */
#include "core/geocoding/base/variant.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The names of the units stand in the order of the enumeration.
constexpr std::wstring_view unit_names[] = {L"ReferenceDataUnits",
                                            L"Inches",
                                            L"Points",
                                            L"Feet",
                                            L"Yards",
                                            L"Miles",
                                            L"NauticalMiles",
                                            L"Millimeters",
                                            L"Centimeters",
                                            L"Meters",
                                            L"Kilometers",
                                            L"DecimalDegrees",
                                            L"Decimeters"};

// The text from its first character that is no white space, for the number parsers.
std::string number_text_of(const std::wstring& text) {
    // White space is skipped while the text is still wide, so that spaces beyond ASCII, such as an
    // em space, go too.
    const auto first = std::find_if_not(text.begin(), text.end(), is_space);
    return to_utf8({first, text.end()});
}

// Accepts one sign at most, and then a digit or a point: "-.5" passes, "--5" and "inf" do not.
bool starts_with_numeral(std::string_view text) {
    if (text.starts_with('-') || text.starts_with('+'))
        text.remove_prefix(1);
    return !text.empty() && (Common::Ascii::is_digit(text[0]) || text[0] == '.');
}

double leading_double(const std::wstring& wide) {
    const std::string text = number_text_of(wide);
    double value = 0;
    if (Common::String_utils::str_to_double(text, value) == 0)
        throw std::invalid_argument("The text is not a number");
    // An infinity read from digits, as in "1e999", is an overflow. One from a text that does not
    // begin like a number is returned as it is.
    if (std::isinf(value) && starts_with_numeral(text))
        throw std::out_of_range("The number is out of range");
    return value;
}

// Returns the number at the start of the text. "-99999999999999999999" fails as a whole, but its
// "-9" can be read, so it is out of range; "abc" fails both times and is no number.
std::int64_t leading_integer(const std::wstring& wide) {
    const std::string text = number_text_of(wide);
    std::int64_t value = 0;
    if (Common::String_utils::str_to_int64(text, value) != 0)
        return value;
    // A sign and one digit always fit, so they tell a number that is too large from none at all.
    if (Common::String_utils::str_to_int64(text.substr(0, 2), value) != 0)
        throw std::out_of_range("The number is out of range");
    throw std::invalid_argument("The text is not a number");
}

std::wstring with_six_decimals(double value) {
    char digits[320]; // the largest double has 309 before the point
    // A sign, 309 digits, the point and six decimals make 317 characters at most, so the buffer
    // suffices and the error code needs no look.
    char* end = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 6).ptr;
    return {digits, end};
}

} // namespace

std::wstring_view unit_name(Unit_type unit) {
    // A value outside the enumeration gives an index beyond the table, and so the name "Unknown".
    const auto index = static_cast<std::size_t>(unit);
    return index < std::size(unit_names) ? unit_names[index] : L"Unknown";
}

template <class T>
const T& Variant::get_() const {
    if (const T* value = std::get_if<T>(&value_))
        return *value;
    throw std::runtime_error("Variant casting issue");
}

Variant::Variant(std::string_view utf8) : value_(to_wide(utf8)) {}

const Variant& Variant::null() {
    // The variant is never freed, so the reference stays valid even while static objects are
    // destroyed at exit.
    static const Variant* const empty = new Variant;
    return *empty;
}

const std::wstring& Variant::text() const {
    return get_<std::wstring>();
}

const std::shared_ptr<Geometry::Geometry>& Variant::geometry() const {
    return get_<std::shared_ptr<Geometry::Geometry>>();
}

const std::shared_ptr<Geometry::Spatial_reference>& Variant::spatial_reference() const {
    return get_<std::shared_ptr<Geometry::Spatial_reference>>();
}

const std::shared_ptr<Candidate>& Variant::candidate() const {
    return get_<std::shared_ptr<Candidate>>();
}

const std::vector<Variant>& Variant::items() const {
    return get_<std::vector<Variant>>();
}

// Only three spellings make a text true; "5" is false although the number 5 is true.
bool Variant::to_bool() const {
    if (type() == Variant_type::text)
        return equals_ignoring_case(text(), L"true") || text() == L"1" || text() == L"-1";
    return to_double() > 0;
}

std::int32_t Variant::to_int() const {
    // The text is read as 64 bits and then cut to 32, so it wraps around where the number below is
    // clamped.
    if (type() == Variant_type::text)
        return static_cast<std::int32_t>(leading_integer(text()));
    const double value = to_double();
    // NaN passes through a clamp unchanged, and casting it to an integer is undefined, so it is
    // singled out first.
    return std::isnan(value)
               ? 0
               : static_cast<std::int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

double Variant::to_double() const {
    switch (type()) {
    case Variant_type::empty:
        return 0;
    case Variant_type::boolean:
        return get_<bool>();
    case Variant_type::integer:
        return get_<std::int32_t>();
    case Variant_type::number:
        return get_<double>();
    default:
        // Kinds that are neither numbers nor text also arrive here, and text() throws
        // std::runtime_error for them.
        return leading_double(text());
    }
}

std::wstring Variant::to_wstring() const {
    switch (type()) {
    case Variant_type::empty:
        return {};
    case Variant_type::boolean:
        return get_<bool>() ? L"true" : L"false";
    case Variant_type::integer:
        return std::to_wstring(get_<std::int32_t>());
    case Variant_type::number:
        return with_six_decimals(get_<double>());
    default:
        // This returns a text as it is and throws for the object kinds and arrays.
        return text();
    }
}

Unit_type Variant::to_unit_type() const {
    if (type() != Variant_type::text)
        return Unit_type::none;
    for (std::size_t i = 0; i < std::size(unit_names); ++i) {
        // The index in the table serves as the enumerator, so a new unit has to take the same
        // place in both.
        if (equals_ignoring_case(text(), unit_names[i]))
            return static_cast<Unit_type>(i);
    }
    return Unit_type::none;
}

// Each new value is complete before it is assigned, so a conversion that throws leaves the variant
// as it was.
void Variant::change_type(Variant_type new_type) {
    // Without this return, a geometry changed to its own kind would be lost to a null pointer, and
    // an array would be wrapped in another.
    if (new_type == type())
        return;
    switch (new_type) {
    case Variant_type::empty:
        value_ = std::monostate{};
        break;
    case Variant_type::boolean:
        value_ = to_bool();
        break;
    case Variant_type::integer:
        value_ = to_int();
        break;
    case Variant_type::number:
        value_ = to_double();
        break;
    case Variant_type::text:
        value_ = to_wstring();
        break;
    case Variant_type::geometry:
        // Nothing converts to this kind or the next two, so the old value is dropped for a null
        // pointer.
        value_ = std::shared_ptr<Geometry::Geometry>();
        break;
    case Variant_type::spatial_reference:
        value_ = std::shared_ptr<Geometry::Spatial_reference>();
        break;
    case Variant_type::candidate:
        value_ = std::shared_ptr<Candidate>();
        break;
    case Variant_type::array:
        // The old value becomes the only item, so 7 gives an array of one 7, while an empty
        // variant gives an array without items.
        value_ = std::vector<Variant>(is_empty() ? 0 : 1, *this);
        break;
    }
}

bool Variant::operator==(const Variant& other) const {
    // The identity check makes a variant equal to itself even when it holds NaN. Objects behind
    // pointers are compared by address and not by content.
    return this == &other || value_ == other.value_;
}

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Geometry;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geocoding {

class Candidate;

// `none` stands for the units of the locator's own reference data.
enum class Unit_type {
    none,
    inches,
    points,
    feet,
    yards,
    miles,
    nautical_miles,
    millimeters,
    centimeters,
    meters,
    kilometers,
    decimal_degrees,
    decimeters
};

// The name by which a setting selects the unit.
std::wstring_view unit_name(Unit_type unit);

// A locator's Variant is the value in which properties, field values and plug-in arguments travel.
// It has nothing to do with that of the map's attributes, Values::Variant.
//
// Copies share a geometry, spatial reference or candidate, and `==` compares these by identity.
// Variants of different kinds are never equal. An accessor or conversion that meets a kind it
// cannot handle throws std::runtime_error. Nothing depends on the process locale.
class Variant {
public:
    // Where two values are brought to a common kind, the lower of the first five gives way.
    enum class Variant_type : std::uint8_t {
        empty,
        boolean,
        integer,
        number,
        text,
        geometry,
        spatial_reference,
        candidate,
        array
    };

    Variant() = default;
    explicit Variant(bool value) : value_(value) {}
    explicit Variant(std::int32_t value) : value_(value) {}
    explicit Variant(double value) : value_(value) {}
    explicit Variant(std::wstring text) : value_(std::move(text)) {}
    explicit Variant(const wchar_t* text) : value_(std::wstring(text)) {}
    explicit Variant(std::string_view utf8);
    explicit Variant(const char* utf8) : Variant(std::string_view(utf8)) {}
    explicit Variant(std::shared_ptr<Geometry::Geometry> geometry) : value_(std::move(geometry)) {}
    explicit Variant(std::shared_ptr<Geometry::Spatial_reference> reference)
        : value_(std::move(reference)) {}
    explicit Variant(std::shared_ptr<Candidate> candidate) : value_(std::move(candidate)) {}
    explicit Variant(std::vector<Variant> items) : value_(std::move(items)) {}

    // This empty variant outlives every caller.
    static const Variant& null();

    Variant_type type() const { return static_cast<Variant_type>(value_.index()); }
    bool is_empty() const { return type() == Variant_type::empty; }

    // These convert nothing: the variant must be of their kind.
    const std::wstring& text() const;
    const std::shared_ptr<Geometry::Geometry>& geometry() const;
    const std::shared_ptr<Geometry::Spatial_reference>& spatial_reference() const;
    const std::shared_ptr<Candidate>& candidate() const;
    const std::vector<Variant>& items() const;

    // True for a positive number and for the texts "true", "1" and "-1".
    bool to_bool() const;

    // A text gives the number at its start; these throw std::invalid_argument when there is none,
    // and std::out_of_range when it does not fit 64 bits or a double. As an integer, a text keeps
    // its low 32 bits, while a double is truncated and saturates.
    std::int32_t to_int() const;
    double to_double() const;

    // A double has six decimals.
    std::wstring to_wstring() const;

    // The unit that a text names, in any case; `none` for everything else.
    Unit_type to_unit_type() const;

    // Converts in place. The shared kinds start out null; an array holds the old value, if any.
    void change_type(Variant_type new_type);

    bool operator==(const Variant& other) const;

private:
    template <class T>
    const T& get_() const;

    std::variant<std::monostate, bool, std::int32_t, double, std::wstring,
                 std::shared_ptr<Geometry::Geometry>, std::shared_ptr<Geometry::Spatial_reference>,
                 std::shared_ptr<Candidate>, std::vector<Variant>>
        value_;
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/base/candidate.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
class Multi_path;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geocoding {

using Field_positions = std::unordered_map<std::string, std::uint64_t>;

// This is the base of the methods that need no equivalency tables.
class Plain_plugin : public Plugin_method {
public:
    void initialize(Property_set& settings, const std::vector<Equivalency_table*>*,
                    const Field_positions& fields) final {
        read_settings_(settings, fields);
    }

protected:
    virtual void read_settings_(Property_set&, const Field_positions&) {}
};

// These throw Internal_error_exception and Invalid_locator_properties_exception.
[[noreturn]] void throw_wrong_argument();
[[noreturn]] void throw_wrong_setting();

template <class Value>
Variant setting_or(Property_set& settings, const std::string& name, Value default_value) {
    Variant value;
    return settings.get_property(name, value) ? value : Variant(default_value);
}

// The locator's spatial reference, or the default one. It is never null.
std::shared_ptr<Geometry::Spatial_reference> locator_spatial_reference(Property_set& settings);

// Throws Invalid_locator_properties_exception for an unknown or empty name.
std::size_t position_of_field(const Field_positions& fields, std::wstring_view name);

inline std::size_t argument_count(const Value_buffer* parameters) {
    return parameters ? parameters->size() : 0;
}

// Computes an argument, or reads a column of a candidate. An index beyond the arguments throws
// std::out_of_range.
Variant argument(Value_buffer* parameters, std::size_t index);

// These throw std::runtime_error for a value of another kind, and Internal_error_exception for a
// null pointer or another kind of geometry.
Candidate& as_candidate(const Variant& value);
const Geometry::Point& as_point(const Geometry::Geometry* geometry);
const Geometry::Multi_path& as_multi_path(const Geometry::Geometry* geometry);

// The geometry of a candidate's record; null without one.
std::shared_ptr<Geometry::Geometry> geometry_of_record(const Candidate& candidate);

std::shared_ptr<Candidate> new_candidate_at(const Geometry::Point& point);

// The number with this many significant digits.
std::wstring format_number(double value, int digits);

} // namespace Vorl_runtimecore::Geocoding

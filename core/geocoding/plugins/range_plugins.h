#pragma once

#include "core/geocoding/plugins/house_ranges.h"
#include "core/geocoding/plugins/plugin_support.h"

#include <array>

namespace Vorl_runtimecore::Geocoding {

// A House_distance_scoring_method scores a house outside a range by its distance from a bound.
struct House_distance_scoring_method {
    enum class Kind { empirical, linear, exponential };

    // Throws Invalid_locator_properties_exception for an unknown method or senseless numbers.
    static House_distance_scoring_method from_settings(Property_set& settings);

    double calculate(std::int64_t house, std::int64_t bound) const;

    // The empirical method gives a quarter at most. The others fall from `max_score` at the bound
    // to `delta_score` at `house_delta` numbers from it.
    Kind kind = Kind::empirical;
    double house_delta = 1;
    double delta_score = 0;
    double max_score = 1;
};

// This method scores a house number against the two bounds of a range and, optionally, its parity.
//
// It gives 1 inside the range, half of that for the wrong parity, and less outside. It also sets
// the properties "Pct_along", from 0 at the first bound to 100 at the second, and "House".
class Plugin_match_house_to_range final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    struct Fit {
        double score = 0;
        double position = 0.5; // from 0 to 1
        std::wstring house = {};
    };
    class Comparison;

    void read_settings_(Property_set& settings, const Field_positions&) override;
    std::optional<Enum_parity> get_parity_(std::wstring_view text) const;
    Fit relaxed_USPS_range_comp_(const std::wstring& house, const std::wstring& from,
                                 const std::wstring& to, std::wstring_view parity_text) const;

    std::array<std::pair<std::wstring, Enum_parity>, 4> parity_texts_;
    double groups_mismatch_penalty_ = -1;
    House_distance_scoring_method scoring_;
};

// This method scores a ZIP+4 code against the two bounds of a range, and sets the property "ZIP4"
// to the nearest code in the range.
class Plugin_match_ZIP4_to_range final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

} // namespace Vorl_runtimecore::Geocoding

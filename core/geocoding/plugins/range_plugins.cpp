#include "core/geocoding/plugins/range_plugins.h"

#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geocoding {

House_distance_scoring_method House_distance_scoring_method::from_settings(Property_set& settings) {
    const auto setting = [&](const char* name, auto default_value) {
        return setting_or(settings, std::string("MatchHouseToRange:DistanceScoring:") + name,
                          default_value);
    };
    const std::wstring name = setting("Method", L"Empirical").to_wstring();
    if (equals_ignoring_case(name, L"Empirical"))
        return {};
    const bool is_linear = equals_ignoring_case(name, L"Linear");
    if (!is_linear && !equals_ignoring_case(name, L"Exponential"))
        throw_wrong_setting();

    const House_distance_scoring_method method{
        is_linear ? Kind::linear : Kind::exponential,
        static_cast<double>(setting("HouseDelta", is_linear ? 1000 : 200).to_int()),
        setting("HouseDeltaScore", is_linear ? 0 : 0.5).to_double(),
        setting("MaxOutOfRangeScore", 1).to_double()};
    if (!(method.house_delta > 0 && 0 <= method.delta_score &&
          method.delta_score <= method.max_score && method.max_score <= 1))
        throw_wrong_setting();
    return method;
}

double House_distance_scoring_method::calculate(std::int64_t house, std::int64_t bound) const {
    const auto distance = static_cast<double>(std::abs(house - bound));
    if (kind == Kind::empirical) {
        const double scale = static_cast<double>(std::max(house, bound)) + 10000;
        return bound == 0 ? 0 : std::max(0.0, (1 - distance / scale) / 4);
    }
    if (delta_score == 0)
        return 0;
    if (kind == Kind::linear)
        return std::max(0.0, max_score - (max_score - delta_score) * distance / house_delta);
    return max_score * std::pow(delta_score / max_score, distance / house_delta);
}

// A Comparison places a house in a range at the first group in which the three texts differ, or
// else by their fractions. The score does not yet count how well the bounds correspond.
class Plugin_match_house_to_range::Comparison {
public:
    // A house outside has no text, since the nearest bound stands in for it.
    struct Outcome {
        double score;
        double position;
        std::optional<std::wstring> house = std::nullopt;
    };

    Outcome walk(std::size_t group_count) const {
        Outcome so_far{0, 0, L""};
        for (std::size_t i = 0; i < group_count; ++i) {
            const Group_info& group = house.groups[i];
            if (group.type != from.groups[i].type)
                return {so_far.score, so_far.position};
            if (group.text == from.groups[i].text && group.text == to.groups[i].text) {
                so_far = {1, 0.5, *so_far.house + group.text};
                continue;
            }
            if (group.type == Range_type::punctuation ||
                (group.type == Range_type::letter && has_one_parity_(parity)))
                return {so_far.score, so_far.position};
            return place_at_(i, *so_far.house);
        }
        return from.fraction.numerator == 0 ? so_far : place_by_fraction_(std::move(so_far));
    }

    const Parsed_range_groups& house;
    const Parsed_range_groups& from;
    const Parsed_range_groups& to;
    Enum_parity parity;
    const House_distance_scoring_method& scoring;

private:
    static bool has_one_parity_(Enum_parity parity) {
        return parity == Enum_parity::parity_odd || parity == Enum_parity::parity_even;
    }

    Enum_parity parity_between_(std::int64_t first, std::int64_t last) const {
        if (parity != Enum_parity::parity_default)
            return parity;
        if (first % 2 != last % 2)
            return Enum_parity::parity_both;
        return first % 2 == 1 ? Enum_parity::parity_odd : Enum_parity::parity_even;
    }

    // A house like "20A" or "20 1/2" stands where its number does, also at either end of a range.
    Outcome place_at_(std::size_t group, const std::wstring& prefix) const {
        const Range_type type = house.groups[group].type;
        const std::int64_t value = house.groups[group].to_number();
        const std::int64_t first = from.groups[group].to_number();
        const std::int64_t last = to.groups[group].to_number();
        const std::int64_t low = std::min(first, last);
        const std::int64_t high = std::max(first, last);
        std::int64_t adjusted = value;
        if (type == Range_type::number) {
            const Enum_parity side = parity_between_(first, last);
            if (side == Enum_parity::parity_even)
                adjusted -= value % 2;
            else if (side == Enum_parity::parity_odd)
                adjusted += 1 - value % 2;
        }
        const double parity_factor = adjusted == value ? 1 : 0.5;
        const auto along = [&](double share) { return first > last ? 1 - share : share; };
        if (adjusted < low)
            return {scoring.calculate(value, low) * parity_factor, along(0)};
        if (adjusted > high)
            return {scoring.calculate(value, high) * parity_factor, along(1)};

        // A house of the wrong parity is reported as the next one that the range has.
        const bool moves_up = adjusted != value && (value - low) % 2 != 0;
        const std::int64_t found = std::clamp(value + moves_up, low, high);
        return {parity_factor, along(low == high ? 0.5 : double(found - low) / double(high - low)),
                prefix + group_text_of(found, type)};
    }

    Outcome place_by_fraction_(Outcome so_far) const {
        const Trailing_fraction &h = house.fraction, &f = from.fraction, &t = to.fraction;
        if (h.numerator == 0)
            return {so_far.score, so_far.position};
        // These are the numerators over a common denominator.
        const std::uint32_t value = h.numerator * f.denominator * t.denominator;
        const std::uint32_t first = f.numerator * h.denominator * t.denominator;
        const std::uint32_t last = t.numerator * f.denominator * h.denominator;
        if (value < first)
            return {scoring.calculate(value, first), 0};
        if (value > last)
            return {scoring.calculate(value, last), 1};
        if (value == first && h.letter < f.letter)
            return {scoring.calculate(h.letter, f.letter), 0};
        if (value == last && h.letter > t.letter)
            return {scoring.calculate(h.letter, t.letter), 1};
        so_far.score = 1;
        return so_far;
    }
};

void Plugin_match_house_to_range::read_settings_(Property_set& settings, const Field_positions&) {
    const auto text = [&](const char* name, const wchar_t* default_value) {
        return setting_or(settings, std::string("MatchHouseToRange:Value:") + name, default_value)
            .to_wstring();
    };
    parity_texts_ = {{{text("ParityEven", L"E"), Enum_parity::parity_even},
                      {text("ParityOdd", L"O"), Enum_parity::parity_odd},
                      {text("ParityBoth", L"B"), Enum_parity::parity_both},
                      {text("ParityDefault", L"D"), Enum_parity::parity_default}}};
    const double penalty =
        setting_or(settings, "MatchHouseToRange:GroupsMismatchNumPenalty", -1).to_double();
    if (penalty != -1 && !(penalty >= 0 && penalty <= 1))
        throw_wrong_setting();
    groups_mismatch_penalty_ = penalty;
    scoring_ = House_distance_scoring_method::from_settings(settings);
}

void Plugin_match_house_to_range::calculate(Value_buffer* parameters, Property_set* properties,
                                            Variant& result) {
    result = {};
    const std::size_t count = argument_count(parameters);
    if (count != 3 && count != 4)
        throw_wrong_setting();
    const auto number_text = [&](std::size_t index) {
        return argument(parameters, index).to_wstring().substr(0, Parsed_range_groups::max_length);
    };
    const std::wstring house = number_text(0);
    const std::wstring from = number_text(1);
    const std::wstring to = number_text(2);
    const std::wstring parity = count == 4 ? argument(parameters, 3).to_wstring() : L"";
    if (from.empty() || to.empty())
        return;

    const bool is_first = equals_ignoring_case(house, from);
    const bool is_last = equals_ignoring_case(house, to);
    Fit fit = is_first  ? Fit{1, is_last ? 0.5 : 0, from}
              : is_last ? Fit{1, 1, to}
                        : relaxed_USPS_range_comp_(house, from, to, parity);
    result = Variant(fit.score);
    if (properties) {
        properties->set_property("Pct_along", Variant(100 * fit.position));
        properties->set_property("House", Variant(std::move(fit.house)));
    }
}

std::optional<Enum_parity> Plugin_match_house_to_range::get_parity_(std::wstring_view text) const {
    if (text.empty())
        return Enum_parity::parity_default;
    for (const auto& [known, parity] : parity_texts_) {
        if (equals_ignoring_case(text, known))
            return parity;
    }
    return std::nullopt;
}

auto Plugin_match_house_to_range::relaxed_USPS_range_comp_(const std::wstring& house_text,
                                                           const std::wstring& from_text,
                                                           const std::wstring& to_text,
                                                           std::wstring_view parity_text) const
    -> Fit {
    const auto parity = get_parity_(parity_text);
    const auto from = Parsed_range_groups::parse_range(from_text);
    const auto to = Parsed_range_groups::parse_range(to_text);
    auto house = Parsed_range_groups::parse_range(house_text);
    if (!parity || !from || !to || !house)
        return {};
    if (Parsed_range_groups::is_no_range(*from, *to))
        return {.score = -0.1};

    // A bare "3/5" names a building that has the numbers from 3 to 5.
    if (const auto [low, high, letter] = house->fraction;
        house->groups.empty() && low != 0 && letter == 0)
        house->groups.push_back(
            {std::to_wstring(high - low < 5 ? low : (low + high) / 2), Range_type::number});

    const auto bounds =
        Parsed_range_groups::validate_USPS_range(*from, *to, *parity, groups_mismatch_penalty_);
    const std::size_t group_count =
        house->groups.size() == from->groups.size() || house->adds_letter_to(*from)
            ? bounds.count
            : std::min({house->groups.size(), from->groups.size(), to->groups.size()});
    const auto outcome = Comparison{*house, *from, *to, *parity, scoring_}.walk(group_count);
    return {outcome.score * bounds.score, outcome.position,
            outcome.house.value_or(outcome.position == 1 ? to_text : from_text)};
}

void Plugin_match_ZIP4_to_range::calculate(Value_buffer* parameters, Property_set* properties,
                                           Variant& result) {
    if (argument_count(parameters) != 3)
        throw_wrong_argument();
    const std::int32_t code = argument(parameters, 0).to_int();
    const std::int32_t from = argument(parameters, 1).to_int();
    const std::int32_t to = argument(parameters, 2).to_int();
    const std::int32_t nearest = code < from ? from : std::min(code, to);
    const House_distance_scoring_method empirical;
    result = Variant(from <= code && code <= to
                         ? 1
                         : empirical.calculate(std::uint32_t(code), std::uint32_t(nearest)));
    if (properties)
        properties->set_property("ZIP4", Variant(nearest));
}

} // namespace Vorl_runtimecore::Geocoding

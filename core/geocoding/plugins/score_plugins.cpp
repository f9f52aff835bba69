/*
 * Offers the score calculator as plugins that take two texts and give their likeness.
 * Initialization picks an equivalency table by name and builds the calculator from it, and must
 * come before scoring with that table. Each calculation turns both texts to upper case, reads the
 * flags attached to the first and passes all of it to score_(). One plugin scores the texts as
 * they stand, while the other also pairs their words in any order.
 */
#include "core/geocoding/plugins/score_plugins.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Flags that are all clear come back empty, so that they share their cached scores with none.
Advanced_score_calculator::Alias_flags get_text_alias_flags(const Variant& attached,
                                                            std::size_t text_length) {
    Advanced_score_calculator::Alias_flags flags;
    if (attached.type() != Variant::Variant_type::array)
        return flags;
    const std::vector<Variant>& items = attached.items();
    // Each character needs its flag, so a shorter array is an error, while items beyond the text
    // are ignored.
    if (items.size() < text_length)
        throw std::out_of_range("Index is out of range");
    for (std::size_t i = 0; i < text_length; ++i) {
        if (items[i].to_bool()) {
            flags.resize(text_length);
            flags[i] = true;
        }
    }
    return flags;
}

// A delimiter at either end gives an empty word.
std::vector<std::wstring> words_to_permute(std::wstring_view text) {
    constexpr std::wstring_view delimiters = L" ,-";
    std::vector<std::wstring> words;
    for (std::size_t start = 0;;) {
        const std::size_t end = text.find_first_of(delimiters, start);
        words.emplace_back(text.substr(start, end - start));
        if (end == text.npos)
            return words;
        // A run of delimiters separates only once, so "MAIN, ST" gives two words. Past the last
        // delimiter, `start` becomes the size of the text, which keeps substr() within its range.
        start = std::min(text.find_first_not_of(delimiters, end), text.size());
    }
}

} // namespace

void Plugin_calculate_score::initialize(Property_set& settings,
                                        const std::vector<Equivalency_table*>* tables,
                                        const Field_positions&) {
    if (!tables)
        throw_wrong_argument();
    const double sensitivity = setting_or(settings, "SpellingSensitivity", 80).to_double();
    const std::string name =
        to_utf8(setting_or(settings, "CharacterTable", L"default").to_wstring());
    const std::wstring mode = setting_or(settings, "CompareMode", L"").to_wstring();
    const auto table = std::ranges::find_if(*tables, [&](const Equivalency_table* other) {
        return Common::Ascii::equals_ignoring_case(other->name, name);
    });
    if (table == tables->end())
        throw_wrong_setting();
    // The new calculator comes with an empty cache, as scores from another table or sensitivity
    // would no longer hold.
    calculator_ = {**table, sensitivity, equals_ignoring_case(mode, L"TryIntegers")};
}

void Plugin_calculate_score::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 2)
        throw_wrong_argument();
    const std::wstring first = to_upper(argument(parameters, 0).to_wstring());
    const std::wstring second = to_upper(argument(parameters, 1).to_wstring());
    // The flags count characters of the upper-case text, the one that is scored.
    result = Variant(
        score_(first, second, get_text_alias_flags(parameters->get_value_ex(0), first.size())));
}

double Plugin_calculate_score::score_(const std::wstring& first, const std::wstring& second,
                                      const Advanced_score_calculator::Alias_flags& flags) {
    return calculator_.calculate(first, second, flags);
}

double
Plugin_calculate_permutable_score::score_(const std::wstring& first, const std::wstring& second,
                                          const Advanced_score_calculator::Alias_flags& flags) {
    // This score is also the least that the result can be, so pairing words can only raise it.
    const double whole = calculator_.calculate(first, second, flags);
    if (whole >= 1)
        return whole;
    const std::vector<std::wstring> words = words_to_permute(first);
    std::vector<std::wstring> partners = words_to_permute(second);
    // Dividing by the larger count makes words without a partner lower the average.
    const auto count = static_cast<double>(std::max(words.size(), partners.size()));

    double sum = 0;
    double highest = 0;
    std::vector<double> scores;
    // Each word in turn takes the best partner still free, so an earlier word can take one that
    // would suit a later word better.
    for (std::size_t i = 0; i < words.size() && !partners.empty(); ++i) {
        scores.clear();
        // The flags are left out, since they count from the start of the whole text and not of a
        // word.
        for (const std::wstring& partner : partners)
            scores.push_back(calculator_.calculate(words[i], partner));
        const auto best = std::max_element(scores.begin(), scores.end());
        partners.erase(partners.begin() + (best - scores.begin()));
        sum += *best;
        // From 0.8 on, the highest score lifts the result. "MAIN N" against "N MAIN OLD" has a sum
        // of 2 over 3 words and gives 0.8 + 0.2 * 2 / 3, about 0.93. Two pairs at 0.6 and 0.4 just
        // give their average, 0.5.
        highest = std::max(highest, *best);
    }
    // One word that fits well makes the whole a fair match.
    return std::max(whole, highest >= 0.8 ? 0.8 + 0.2 * sum / count : sum / count);
}

} // namespace Vorl_runtimecore::Geocoding

/*
 * Works out which misspellings are tolerated at each position of a typed key, and what each error
 * costs. Setting a sensitivity rebuilds the derived state from up to two copied tables: similar
 * characters, droppable and doubling characters, penalty allowances, costs and a small dictionary
 * of longer substitutions. The lookups then read that state, so initialize() has to run before
 * them. A repeated call with the same sensitivity changes nothing.
 */
#include "core/geocoding/search/fuzzy_strategy.h"

#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The index is the count given to get_max_penalty, so a count of 5 allows 2 and a count of 8
// allows 3. Counts past the end use the last entry: 30 allows 5. The leading 0 makes the first
// character of a key exact.
constexpr std::uint32_t default_allowed_penalties[] = {0, 1, 1, 1, 1, 2, 2, 2, 3, 3,
                                                       3, 3, 4, 4, 4, 4, 5, 5, 5, 5};

// For a locator without a table, these are the letters that each letter may be confused with.
constexpr std::pair<std::wstring_view, std::wstring_view> built_in_classes[] = {
    {L"AOao", L"AOaoÀÁÄÅÓÔÕÖØàáâãäåðòóôõöøĀāăĄąŐő"},
    {L"EIei", L"EIeiÈÉÍèéêëìíîïĒēĖėęěĪīĮįİıЁё"},
    {L"Uu", L"AIUaiuÀÁÄÅÍÚÜàáâãäåìíîïùúûüĀāăĄąĪīĮįİıŪūůűų"},
    {L"Yy", L"IYiyÍìíîïýÿĪīĮįİı"},
    {L"BFPVbfpv", L"BFPVbfpvß"},
    {L"Cc", L"CGKScgksÇçĆćČčğĢģĶķŚśŞşŠš"},
    {L"Gg", L"CGJcgjÇçĆćČčğĢģ"},
    {L"Hh", L"Hhћ"},
    {L"Jj", L"GJgjğĢģ"},
    {L"Kk", L"CKckÇçĆćČčĶķ"},
    {L"Qq", L"Qq"},
    {L"Ss", L"CScsÇçĆćČčŚśŞşŠš"},
    {L"Xx", L"Xx"},
    {L"Zz", L"ZzŹźŻżŽž"},
    {L"DTdt", L"DTdtĎďĐđŢţŤť"},
    {L"Ll", L"1LlĻļĽľŁł"},
    {L"MNmn", L"MNmnÑñńŅņŇň"},
    {L"Rr", L"RrŕŘř"},
    {L"Ww", L"Ww"},
};

// Needs its text in ascending order of character code; in an unordered one the binary search can
// miss a character that is there.
bool is_among_sorted(std::wstring_view sorted, wchar_t character) {
    return std::binary_search(sorted.begin(), sorted.end(), character);
}

// Inserting at the lower bound keeps the text sorted and free of repeats, as later binary searches
// need. Adding 'b' to "ac" gives "Babc", since upper-case letters have lower codes. When both
// forms are the same character, the second round adds nothing.
void insert_both_cases(std::wstring& sorted, wchar_t character) {
    for (const wchar_t form : {to_upper(character), to_lower(character)}) {
        const auto place = std::lower_bound(sorted.begin(), sorted.end(), form);
        if (place == sorted.end() || *place != form)
            sorted.insert(place, form);
    }
}

// The first character fills the upper 32 bits, so (a, b) and (b, a) are different keys. The inner
// casts matter where wchar_t is signed: without them a negative value would be sign-extended over
// the upper half.
std::uint64_t key_of_pair(wchar_t first, wchar_t second) {
    return std::uint64_t{static_cast<std::uint32_t>(first)} << 32 |
           static_cast<std::uint32_t>(second);
}

// A key that is not listed costs 1, which is also why empty tables price each error at 1.
template <class Key>
double listed_cost(const std::unordered_map<Key, double>& costs, Key key) {
    const auto found = costs.find(key);
    return found == costs.end() ? 1 : found->second;
}

// An item counts while its threshold is at least the sensitivity, so a higher sensitivity keeps
// fewer items. When two items list the same character, the later one sets the cost.
std::unordered_map<wchar_t, double> costs_of_list(const std::vector<Character_list_item>& list,
                                                  double sensitivity) {
    std::unordered_map<wchar_t, double> costs;
    for (const Character_list_item& item : list) {
        if (item.threshold >= sensitivity) {
            for (const wchar_t character : get_characters(item))
                costs[character] = item.cost;
        }
    }
    return costs;
}

// One side of a substitution may list several texts.
std::vector<std::wstring> split_alternatives(std::wstring_view text) {
    // The length is given because the null character is itself a separator; measured as a C
    // string, the literal would end before it.
    constexpr std::wstring_view separators{L" ,\0", 3};
    std::vector<std::wstring> pieces;
    // A search that finds nothing returns npos, which is not below the size and so ends the loop.
    // Runs of separators give no empty pieces: "st, saint" becomes "st" and "saint".
    for (std::size_t start = text.find_first_not_of(separators); start < text.size();) {
        const std::size_t end = std::min(text.find_first_of(separators, start), text.size());
        pieces.emplace_back(text.substr(start, end - start));
        start = text.find_first_not_of(separators, end);
    }
    return pieces;
}

// Each source is paired with each target. The targets are split anew for each source because they
// are moved into its list. A target already known is skipped, which keeps the order of first
// mention.
void add_substitution(std::map<std::wstring, std::vector<std::wstring>>& substitutions,
                      std::wstring_view sources, std::wstring_view targets) {
    for (const std::wstring& source : split_alternatives(sources)) {
        std::vector<std::wstring>& known = substitutions[source];
        for (std::wstring& target : split_alternatives(targets)) {
            if (std::ranges::find(known, target) == known.end())
                known.push_back(std::move(target));
        }
    }
}

} // namespace

// Pairs each source character with each target character: "ab" to "xy" fills four keys, or eight
// when it goes both ways. If a pair occurs again, the later transition sets its cost.
void Search_strategy_impl::Cost_table::initialize(const Equivalency_table& table,
                                                  double sensitivity) {
    pair_costs.clear();
    for (const Transition_item& item : table.transitions) {
        for (const wchar_t source : item.source) {
            for (const wchar_t target : item.target) {
                pair_costs[key_of_pair(source, target)] = item.cost;
                if (item.both_ways)
                    pair_costs[key_of_pair(target, source)] = item.cost;
            }
        }
    }
    char_costs = costs_of_list(table.insignificant_list, sensitivity);
    duplication_costs = costs_of_list(table.double_list, sensitivity);
}

void Search_strategy_impl::initialize(const Equivalency_table* default_table,
                                      const Equivalency_table* scoring_table) {
    if (default_table)
        default_table_ = *default_table;
    if (scoring_table)
        scoring_table_ = *scoring_table;
    // An empty sensitivity differs from any number, so the call below rebuilds everything even if
    // the sensitivity was already 0.
    sensitivity_.reset();
    set_spelling_sensitivity(0, nullptr);
}

void Search_strategy_impl::set_spelling_sensitivity(double sensitivity, bool* changed) {
    const bool differs = sensitivity_ != sensitivity;
    if (changed)
        *changed = differs;
    if (!differs)
        return;

    // The value stays empty until the rebuild has finished. If the rebuild throws, for example on
    // an unsupported transition, the next call with the same sensitivity tries again instead of
    // returning early.
    sensitivity_.reset();
    renew_revision_();
    similar_chars_.clear();
    Substitution_map substitutions;
    if (default_table_)
        use_default_table_(sensitivity, substitutions);
    else
        use_built_in_classes_();
    // The lists were built by appending, so they may be unordered and hold repeats, while
    // insert_both_cases relies on sorted text.
    for (auto& [character, similar] : similar_chars_)
        remove_duplicates(similar.chars);
    if (scoring_table_)
        cost_table_.initialize(*scoring_table_, sensitivity);
    // Runs for the built-in classes too, where the map is empty; this clears the dictionary and
    // its companions.
    initialize_substitutions_(std::move(substitutions));
    sensitivity_ = sensitivity;
}

// Reached only while no default table has been set, so allowed_penalties_ is still empty and
// get_max_penalty gives 0.
void Search_strategy_impl::use_built_in_classes_() {
    for (const auto& [characters, similar] : built_in_classes)
        add_similar_(characters, similar);
    for (const wchar_t character : std::wstring_view(L" AOEIUYaoeiuy"))
        similar_chars_[character].can_drop = true;
}

void Search_strategy_impl::use_default_table_(double sensitivity, Substitution_map& substitutions) {
    const Equivalency_table& table = *default_table_;
    doubling_chars_ = get_characters(table.double_list, sensitivity);
    last_skip_chars_ = get_characters(table.last_skip_list, sensitivity);

    allowed_penalties_.clear();
    // Three cases: a matching item supplies its own allowances, a list without a match falls back
    // to the defaults, and an empty list leaves no allowance at all, so get_max_penalty gives 0.
    if (const Penalties_list_item* item = find_strictest(table.penalties_list, sensitivity))
        allowed_penalties_ = item->penalties;
    else if (!table.penalties_list.empty())
        allowed_penalties_.assign(std::begin(default_allowed_penalties),
                                  std::end(default_allowed_penalties));
    // The prefix ends at the first count that allows a penalty: {0, 0, 1} makes the first two
    // characters exact, and the defaults make one. With no allowances the prefix is 0.
    exact_prefix_ = std::ranges::find_if(allowed_penalties_, [](auto count) { return count > 0; }) -
                    allowed_penalties_.begin();

    for (const wchar_t character : get_characters(table.insignificant_list, sensitivity))
        similar_chars_[character].can_drop = true;

    for (const Transition_item& item : table.transitions) {
        // Written as a negation so that a threshold that is not a number is skipped as well.
        if (!(item.threshold >= sensitivity))
            continue;
        // Transitions between characters widen the set accepted at one position, while
        // substitutions go through the dictionary because they can span several characters.
        if (item.is_between_characters()) {
            add_similar_(item.source, item.target);
            if (item.both_ways)
                add_similar_(item.target, item.source);
        } else if (item.kind == Transition_item::substitution) {
            add_substitution(substitutions, item.source, item.target);
            if (item.both_ways)
                add_substitution(substitutions, item.target, item.source);
        } else {
            throw std::invalid_argument("Unsupported transition type");
        }
    }
}

void Search_strategy_impl::add_similar_(std::wstring_view characters, std::wstring_view similar) {
    for (const wchar_t character : characters)
        similar_chars_[character].chars += similar;
}

// The id that the dictionary reports for a source is used as an index into replacements_, so both
// lists must grow in step. The map supplies the sources in ascending order and without repeats.
void Search_strategy_impl::initialize_substitutions_(Substitution_map substitutions) {
    std::vector<std::wstring> sources;
    replacements_.clear();
    source_initials_.clear();
    longest_source_ = 0;
    for (auto& [source, replacements] : substitutions) {
        sources.push_back(source);
        replacements_.push_back(std::move(replacements));
        // A source has at least one character, because split_alternatives yields no empty pieces.
        source_initials_ += to_upper(source[0]);
        longest_source_ = std::max(longest_source_, source.size());
    }
    remove_duplicates(source_initials_);
    substitution_dictionary_ = sources.empty() ? nullptr : build_dictionary(sources);
}

// Fills `out` for one typed character. Inside the exact prefix the character matches only in its
// two cases, apart from substitutions, which are looked up at any position.
void Search_strategy_impl::get_search_vector(std::wstring_view key, std::size_t position,
                                             Vector& out) {
    if (position >= key.size())
        throw std::out_of_range("Key position is out of range");
    const wchar_t character = key[position];
    out.chars.clear();
    out.can_skip = false;
    // Nothing may be inserted at the very start of the key, right after a space or inside the
    // exact prefix.
    out.can_insert = position >= exact_prefix_ && position > 0 && key[position - 1] != L' ';
    if (position >= exact_prefix_) {
        if (const auto found = similar_chars_.find(character); found != similar_chars_.end()) {
            out.chars = found->second.chars;
            out.can_skip = found->second.can_drop;
        }
    }
    insert_both_cases(out.chars, character);
    // The strict comparison keeps a character of the exact prefix from acting as the neighbour
    // before, and also guarantees that there is one to read.
    if (position > exact_prefix_)
        apply_neighbours_(key, position, out);
    find_substitutions_(key.substr(position), out);
    // This comes last so that it overrides whatever the steps above have allowed.
    if (!skip_stay_)
        out.can_skip = out.can_insert = false;
}

// The order of the checks matters, as each may overrule the one before. In "hall", with 'l' as a
// doubling character and position 3 beyond the exact prefix, the final 'l' is first judged by
// last_skip_chars_, and then becomes skippable anyway because it repeats the 'l' before it.
void Search_strategy_impl::apply_neighbours_(std::wstring_view key, std::size_t position,
                                             Vector& out) const {
    const wchar_t character = key[position];
    const wchar_t before = key[position - 1];
    const wchar_t after = position + 1 < key.size() ? key[position + 1] : 0;
    if (before == L' ')
        out.can_skip = false;
    if (after == 0 || after == L' ')
        out.can_skip = is_among_sorted(last_skip_chars_, character);
    if (is_among_sorted(doubling_chars_, before)) {
        insert_both_cases(out.chars, before);
        out.can_skip |= to_upper(before) == to_upper(character);
    }
    if (after != 0 && is_among_sorted(doubling_chars_, after))
        insert_both_cases(out.chars, after);
}

void Search_strategy_impl::find_substitutions_(std::wstring_view rest, Vector& out) {
    out.substitutions.clear();
    std::shared_ptr<Match_browser> matches;
    // Besides saving a lookup, the test of the initial guards the dictionary pointer: without
    // sources there are no initials, so the null dictionary is never reached.
    if (!is_among_sorted(source_initials_, to_upper(rest[0])) ||
        !substitution_dictionary_->match(rest.substr(0, longest_source_), {}, true,
                                         substitution_strategy_, false, matches))
        return;
    for (Match_result_item match; matches->next(&match);) {
        for (Search_result_item source; match.browser->next(&source);) {
            // Each replacement becomes an entry of its own with the number of typed characters it
            // covers. A source "saint" with two replacements gives two entries of length 5.
            for (const std::wstring& replacement : replacements_[source.id])
                out.substitutions.push_back(
                    {replacement, static_cast<std::uint32_t>(match.length)});
        }
    }
}

std::uint32_t Search_strategy_impl::get_max_penalty(std::size_t count) const {
    if (allowed_penalties_.empty())
        return 0;
    return allowed_penalties_[std::min(count, allowed_penalties_.size() - 1)];
}

double Search_strategy_impl::get_cost(wchar_t character) const {
    return listed_cost(cost_table_.char_costs, character);
}

// With a scoring table, equal characters are free even if the table lists that pair. The
// comparison is exact, so 'a' against 'A' costs 1 unless listed.
double Search_strategy_impl::get_cost(wchar_t typed, wchar_t stored) const {
    if (scoring_table_ && typed == stored)
        return 0;
    return listed_cost(cost_table_.pair_costs, key_of_pair(typed, stored));
}

double Search_strategy_impl::get_double_cost(wchar_t character) const {
    return listed_cost(cost_table_.duplication_costs, character);
}

} // namespace Vorl_runtimecore::Geocoding

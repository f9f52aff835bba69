/*
 * Scores the likeness of two texts by a weighted edit distance. The cost table is filled from an
 * equivalency table and then scaled, and the substitutions of longer texts are kept apart from it.
 * A calculation looks in the cache first. On a miss it compares leading integers if asked to, or
 * else searches recursively through the substitutions and measures the distance for each text that
 * results. The cache and the row of the distance are reused between calls, which is why one
 * calculator can't serve two threads at once.
 */
#include "core/geocoding/plugins/score_calculator.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <optional>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The cache is searched from end to end, so this also bounds what a miss costs.
constexpr std::size_t max_cached_scores = 100;

// The work for one pair of texts, in cells of the edit distance. This is a few milliseconds, and
// enough for a thousand ways of writing a long street name.
constexpr std::int64_t max_scoring_work = 1'000'000;

// This only grows. The work of one request is the difference between two readings on the same
// thread.
thread_local std::uint64_t scoring_work_on_this_thread = 0;

std::optional<std::int64_t> integer_at_start(std::wstring_view text) {
    std::int64_t value = 0;
    if (Common::String_utils::str_to_int64(to_utf8(trim(text)), value) == 0)
        return std::nullopt;
    return value;
}

} // namespace

Cost_table::Cost_table(const Equivalency_table& table, double sensitivity)
    : default_cost_(1), insignificant_(collect_(table.insignificant_list, sensitivity)),
      doubles_(collect_(table.double_list, sensitivity)) {
    for (const Transition_item& item : table.transitions) {
        // An item with threshold 80 takes part at sensitivity 80 but not at 90. The negated
        // comparison also drops a threshold that is not a number.
        if (!(item.threshold >= sensitivity) || !item.is_between_characters())
            continue;
        add_items_(item.source, item.target, item.cost);
        if (item.both_ways && item.kind == Transition_item::substitution)
            add_items_(item.target, item.source, item.cost);
    }
    // Scaling needs the dearest of all costs, so it has to come after the last item.
    normalize_();
}

// All items that take part give their characters, and the strictest gives the cost.
auto Cost_table::collect_(const std::vector<Character_list_item>& list, double sensitivity)
    -> Listed_characters {
    const Character_list_item* strictest = find_strictest(list, sensitivity);
    // Without a list that counts, the defaults hold: a space, at no cost.
    if (!strictest || strictest->threshold >= 101)
        return {};
    // The characters must be in ascending order, because the lookups use a binary search.
    return {get_characters(list, sensitivity), strictest->cost};
}

void Cost_table::add_items_(std::wstring_view sources, std::wstring_view targets, double cost) {
    for (const wchar_t source : sources) {
        Replacements& known = replacements_[to_upper(source)];
        known.targets += to_upper(targets);
        // Costs run parallel to targets, and resizing fills in only the new ones. After "XY" at 30
        // and then "X" at 10, the targets are "XYX" and the costs 30, 30 and 10, so that the
        // search from the end finds 10 for "X".
        known.costs.resize(known.targets.size(), cost);
    }
}

void Cost_table::normalize_() {
    std::vector<double*> costs{&default_cost_, &insignificant_.cost};
    for (auto& [source, known] : replacements_) {
        for (double& cost : known.costs)
            costs.push_back(&cost);
    }
    // This must be a copy, since default_cost_ itself is scaled below. It is at least 1, so the
    // division is sound.
    double dearest = default_cost_;
    for (const double* cost : costs)
        dearest = std::max(dearest, *cost);
    // The cost of doubles is scaled but does not set the scale. With a default of 1, a replacement
    // at 4 and doubles at 2, these become 25, 100 and 50.
    costs.push_back(&doubles_.cost);
    for (double* cost : costs)
        *cost = max_cost * *cost / dearest;
}

auto Cost_table::get_replacements(wchar_t character) const -> const Replacements& {
    const auto found = replacements_.find(character);
    return found == replacements_.end() ? no_replacements_ : found->second;
}

// An unlisted character costs the full 100 to insert or delete, even where the default for
// replacing one has been scaled below that.
double Cost_table::get_cost(wchar_t character) const {
    return std::ranges::binary_search(insignificant_.characters, character) ? insignificant_.cost
                                                                            : max_cost;
}

double Cost_table::get_double_char_cost(wchar_t character) const {
    return std::ranges::binary_search(doubles_.characters, character) ? doubles_.cost
                                                                      : default_cost_ / 2;
}

// A Search looks for the substitutions that bring a text nearest to `target`.
struct Advanced_score_calculator::Search {
    // Both references point into the cache entry being computed, so a Search must not outlive it.
    const std::wstring& target;
    const Alias_flags& flags;
    std::optional<double> best = std::nullopt;
    std::int64_t work_left = max_scoring_work;
};

Advanced_score_calculator::Advanced_score_calculator(const Equivalency_table& table,
                                                     double sensitivity, bool try_integers)
    : costs_(table, sensitivity), try_integers_(try_integers) {
    for (const Transition_item& item : table.transitions) {
        // Pairs of single characters are left out here, as the edit distance already prices them
        // through costs_.
        if (!(item.threshold >= sensitivity) || item.kind != Transition_item::substitution ||
            item.is_between_characters())
            continue;
        add_substitution_(to_upper(item.source), to_upper(item.target), item.cost);
        if (item.both_ways)
            add_substitution_(to_upper(item.target), to_upper(item.source), item.cost);
    }
}

void Advanced_score_calculator::add_substitution_(const std::wstring& source, std::wstring target,
                                                  double cost) {
    // Further targets for a known source join its first entry and take over the cost of that
    // entry. An empty source is not stored, because it would be found everywhere.
    const auto known = std::ranges::find(substitutions_, source, &Substitution::source);
    if (known != substitutions_.end())
        known->replacements.push_back(std::move(target));
    else if (!source.empty())
        substitutions_.push_back({source, {std::move(target)}, cost});
}

double Advanced_score_calculator::calculate(const std::wstring& first, const std::wstring& second,
                                            const Alias_flags& flags) {
    // Equal texts score 1 whatever the flags say, and neither use the cache nor count as work.
    if (first == second)
        return 1;
    const auto cached = std::ranges::find_if(cache_, [&](const Cached_score& entry) {
        return entry.second == second && entry.first == first && entry.flags == flags;
    });
    if (cached != cache_.end()) {
        // Either branch leaves the wanted entry at the front, where the lines below read it.
        // Splicing moves it there without copying.
        cache_.splice(cache_.begin(), cache_, cached);
    } else {
        Cached_score entry{first, second, flags};
        compute_(entry);
        cache_.push_front(std::move(entry));
        if (cache_.size() > max_cached_scores)
            cache_.pop_back();
    }
    scoring_work_on_this_thread += static_cast<std::uint64_t>(cache_.front().work);
    return cache_.front().score;
}

std::uint64_t Advanced_score_calculator::get_work_on_this_thread() {
    return scoring_work_on_this_thread;
}

void Advanced_score_calculator::compute_(Cached_score& entry) {
    if (try_integers_) {
        const auto a = integer_at_start(entry.first);
        const auto b = integer_at_start(entry.second);
        // Both texts need an integer for this shortcut, and then 12 against 13 gives 0 with no
        // work counted. Otherwise the whole texts are compared.
        if (a && b) {
            entry.score = *a == *b ? 1 : 0;
            return;
        }
    }
    Search search{entry.second, entry.flags};
    calculate_max_score_(search, entry.first, 0, 0, 0);
    entry.score = *search.best;
    entry.work = max_scoring_work - search.work_left;
}

// Substitutions apply from left to right without overlapping: `text` is settled up to `start`,
// which was `flag_offset` in the original, and `spent` is what the substitutions so far take off
// the score.
void Advanced_score_calculator::calculate_max_score_(Search& search, const std::wstring& text,
                                                     std::size_t start, std::size_t flag_offset,
                                                     double spent) {
    // The first call scores the unchanged text with nothing spent, so `best` is set before
    // anything reads it.
    const double score = calculate_levenshtein_score_(text, search.target);
    search.best = std::max(search.best.value_or(score), score - spent);
    // The flat 100 makes even very short texts use up the budget. Two texts of 20 characters take
    // 20 * 21 + 100 = 520, which allows about 1,900 ways.
    search.work_left -= std::ssize(text) * (std::ssize(search.target) + 1) + 100;

    for (const Substitution& substitution : substitutions_) {
        const std::size_t place = text.find(substitution.source, start);
        if (place == text.npos)
            continue;
        // This maps the place back to the original text, where the flags belong. After "ST JOHN
        // ST" has become "STREET JOHN ST", `start` is 6 and `flag_offset` 2, so the last "ST" at
        // 12 gives 12 - 6 + 2 = 8.
        const std::size_t flag = place - start + flag_offset;
        if (flag < search.flags.size() && search.flags[flag])
            continue;
        for (const std::wstring& replacement : substitution.replacements) {
            // When the budget is gone, the best score so far stands.
            if (search.work_left <= 0)
                return;
            const std::size_t source_size = substitution.source.size();
            const std::size_t longer = std::max({text.size() - source_size + replacement.size(),
                                                 search.target.size(), std::size_t{1}});
            const double total = spent + substitution.cost / static_cast<double>(longer);
            // No score exceeds 1, so a branch that can't beat the best is cut. With 0.95 reached,
            // a cost of 1 over 10 characters leaves at most 0.9 and is not tried. The recursion
            // goes on behind the replacement, which is therefore never replaced itself.
            if (1 - total > *search.best)
                calculate_max_score_(search,
                                     std::wstring(text).replace(place, source_size, replacement),
                                     place + replacement.size(), flag + source_size, total);
        }
    }
}

// One row is enough: before column j is updated, it still holds the distance for one character
// less of `a`. For "ALL" against "AL" with default costs, the second L is dropped as a twin for
// 50, giving 1 - 50 / (100 * 4) = 0.875. The extra 1 in the length also keeps two empty texts from
// dividing by zero.
double Advanced_score_calculator::calculate_levenshtein_score_(std::wstring_view a,
                                                               std::wstring_view b) {
    constexpr double edit = Cost_table::max_cost;
    row_.clear();
    for (std::size_t j = 0; j < b.size(); ++j)
        row_.push_back({edit * double(j + 1), costs_.get_cost(b[j]), twin_cost_(b, j)});

    double distance = edit * double(b.size());
    for (std::size_t i = 0; i < a.size(); ++i) {
        const Cost_table::Replacements& replacements = costs_.get_replacements(a[i]);
        const double single_cost = costs_.get_cost(a[i]);
        const double twin_cost = twin_cost_(a, i);
        double diagonal = edit * double(i);
        distance = diagonal + edit;
        for (std::size_t j = 0; j < b.size(); ++j) {
            Column& column = row_[j];
            // Equal characters match for free or, beside a twin, may be dropped or inserted at the
            // twin's cost. Different ones are replaced, dropped or inserted at their single costs.
            if (a[i] == b[j])
                distance =
                    std::min({diagonal, column.distance + twin_cost, distance + column.twin_cost});
            else
                distance = std::min({diagonal + costs_.get_cost(replacements, b[j]),
                                     column.distance + single_cost, distance + column.single_cost});
            // The old value is the diagonal for the next column, so it must be saved before it is
            // overwritten.
            diagonal = column.distance;
            column.distance = distance;
        }
    }
    return 1 - distance / (edit * double(std::max(a.size(), b.size()) + 1));
}

double Advanced_score_calculator::twin_cost_(std::wstring_view text, std::size_t index) const {
    const wchar_t character = text[index];
    const bool has_twin = (index > 0 && text[index - 1] == character) ||
                          (index + 1 < text.size() && text[index + 1] == character);
    return has_twin ? costs_.get_double_char_cost(character) : costs_.get_cost(character);
}

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/grammar/equivalency_table.h"

#include <list>
#include <string_view>
#include <unordered_map>

namespace Vorl_runtimecore::Geocoding {

// A Cost_table holds what single edits cost, on a scale where the dearest in its table costs 100.
class Cost_table {
public:
    static constexpr double max_cost = 100;

    // These are the costs of replacing one character by each of some others.
    struct Replacements {
        std::wstring targets;
        std::vector<double> costs;
    };

    Cost_table() = default;
    Cost_table(const Equivalency_table& table, double sensitivity);

    const Replacements& get_replacements(wchar_t character) const;

    // For another character than the one that the replacements are of.
    double get_cost(const Replacements& replacements, wchar_t target) const {
        const std::size_t place = replacements.targets.rfind(target);
        return place == std::wstring::npos ? default_cost_ : replacements.costs[place];
    }

    // These are the costs of inserting or deleting a character, alone and beside its twin.
    double get_cost(wchar_t character) const;
    double get_double_char_cost(wchar_t character) const;

private:
    struct Listed_characters {
        std::wstring characters = L" ";
        double cost = 0;
    };

    static Listed_characters collect_(const std::vector<Character_list_item>& list,
                                      double sensitivity);
    void add_items_(std::wstring_view sources, std::wstring_view targets, double cost);
    void normalize_();

    double default_cost_ = max_cost;
    Listed_characters insignificant_;
    Listed_characters doubles_;
    std::unordered_map<wchar_t, Replacements> replacements_; // of equal targets, the last counts
    Replacements no_replacements_;
};

// An Advanced_score_calculator says how alike two upper-case texts are: 1 for the same, and towards
// 0 for nothing in common. It serves one thread at a time.
//
// The score is one minus a weighted edit distance over the longer length plus one, for the best way
// of applying a table's substitutions to the first text. Of very many ways, only the first are
// tried.
class Advanced_score_calculator {
public:
    // Where a flag is set, no substitution may begin at that character of the first text.
    using Alias_flags = std::vector<bool>;

    Advanced_score_calculator() = default;

    // With `try_integers`, two texts that both begin with an integer score 1 or 0 by these alone.
    Advanced_score_calculator(const Equivalency_table& table, double sensitivity,
                              bool try_integers);

    double calculate(const std::wstring& first, const std::wstring& second,
                     const Alias_flags& flags = {});

    // Counts the work of all calculations on this thread, in cells of the edit distance, so that a
    // request can be charged for it. A cached score counts as if it were computed again.
    static std::uint64_t get_work_on_this_thread();

private:
    struct Substitution {
        std::wstring source;
        std::vector<std::wstring> replacements;
        double cost;
    };

    struct Cached_score {
        std::wstring first;
        std::wstring second;
        Alias_flags flags;
        double score = 0;
        std::int64_t work = 0;
    };

    // A Column holds what the edit distance needs at one character of the second text.
    struct Column {
        double distance;    // from the part of the first text that has been read
        double single_cost; // of inserting the character
        double twin_cost;   // of inserting it where the first text has it too
    };

    struct Search;

    void add_substitution_(const std::wstring& source, std::wstring target, double cost);
    void compute_(Cached_score& entry);
    void calculate_max_score_(Search& search, const std::wstring& text, std::size_t start,
                              std::size_t flag_offset, double spent);
    double calculate_levenshtein_score_(std::wstring_view a, std::wstring_view b);
    double twin_cost_(std::wstring_view text, std::size_t index) const;

    Cost_table costs_;
    std::vector<Substitution> substitutions_;
    bool try_integers_ = false;
    std::vector<Column> row_;
    std::list<Cached_score> cache_; // the one used last comes first
};

} // namespace Vorl_runtimecore::Geocoding

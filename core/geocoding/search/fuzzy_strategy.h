#pragma once

#include "core/geocoding/dictionaries/dictionary.h"
#include "core/geocoding/grammar/equivalency_table.h"

#include <map>
#include <optional>
#include <unordered_map>

namespace Vorl_runtimecore::Geocoding {

// This strategy allows the misspellings that a locator's tables list for a spelling sensitivity. It
// serves one thread at a time.
class Search_strategy_impl final : public Search_strategy {
public:
    Search_strategy_impl() = default;
    Search_strategy_impl(const Search_strategy_impl&) = delete;
    Search_strategy_impl& operator=(const Search_strategy_impl&) = delete;

    // Copies the tables and sets the sensitivity to 0. The first table says what is allowed, and
    // without it nothing costly is; the second gives the costs, which are all 1 without it.
    void initialize(const Equivalency_table* default_table, const Equivalency_table* scoring_table);

    void get_search_vector(std::wstring_view key, std::size_t position, Vector& out) override;
    std::uint32_t get_max_penalty(std::size_t count) const override;
    std::wstring_view get_last_skip_chars() const override { return last_skip_chars_; }
    double get_cost(wchar_t character) const override;
    double get_cost(wchar_t typed, wchar_t stored) const override;
    double get_double_cost(wchar_t character) const override;
    void set_skip_stay(bool allowed) override { skip_stay_ = allowed; }

    // Throws std::invalid_argument for a transition of an unknown kind.
    void set_spelling_sensitivity(double sensitivity, bool* changed) override;

    std::uint64_t get_revision() const override {
        return Search_strategy::get_revision() + skip_stay_;
    }

private:
    struct Similar {
        std::wstring chars; // sorted
        bool can_drop = false;
    };

    struct Cost_table {
        void initialize(const Equivalency_table& table, double sensitivity);

        std::unordered_map<std::uint64_t, double> pair_costs;
        std::unordered_map<wchar_t, double> char_costs;
        std::unordered_map<wchar_t, double> duplication_costs;
    };

    using Substitution_map = std::map<std::wstring, std::vector<std::wstring>>;

    void use_built_in_classes_();
    void use_default_table_(double sensitivity, Substitution_map& substitutions);
    void add_similar_(std::wstring_view characters, std::wstring_view similar);
    void initialize_substitutions_(Substitution_map substitutions);
    void apply_neighbours_(std::wstring_view key, std::size_t position, Vector& out) const;
    void find_substitutions_(std::wstring_view rest, Vector& out);

    std::optional<double> sensitivity_;
    std::optional<Equivalency_table> default_table_;
    std::optional<Equivalency_table> scoring_table_;
    Cost_table cost_table_;
    bool skip_stay_ = true;
    std::size_t exact_prefix_ = 0; // how many characters at the start allow no error
    std::unordered_map<wchar_t, Similar> similar_chars_;
    std::vector<std::uint32_t> allowed_penalties_;
    std::wstring doubling_chars_;
    std::wstring last_skip_chars_;

    std::shared_ptr<Dictionary> substitution_dictionary_; // of the sources; null without any
    std::vector<std::vector<std::wstring>> replacements_; // by the id of the source
    std::wstring source_initials_;                        // upper-cased and sorted
    std::size_t longest_source_ = 0;
    Exact_search_strategy substitution_strategy_; // a source must be typed without errors
};

} // namespace Vorl_runtimecore::Geocoding

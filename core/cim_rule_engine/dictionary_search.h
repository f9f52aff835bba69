#pragma once

#include "core/cim_rule_engine/dictionary_data_provider.h"

#include <map>
#include <optional>
#include <set>

namespace Vorl_runtimecore::Cim_rule_engine {

inline constexpr char filter_category[] = "CATEGORY";
inline constexpr char filter_geometry_type[] = "CLASS";

// These are the criteria of a search. A symbol must have one value of each filter, and each keyword
// somewhere in its tags.
struct Search_parameters {
    using Filters = std::map<std::string, Texts>;

    // Empty without criteria. The values of its parameters are appended to `values`.
    std::string get_where_clause(Texts& values) const;
    void clear() { *this = {}; }

    Filters filters;
    std::set<std::string> keywords;
};

// A search narrows the symbols of a dictionary down by filters and keywords. One thread at a time
// may use it, while others use the dictionary.
class Dictionary_search {
public:
    explicit Dictionary_search(Dictionary_data_provider_ptr provider)
        : provider_(std::move(provider)) {}

    // The names of the symbols that meet the criteria and contain the text, in any letter case.
    Texts search(const std::string& text) const;

    // One page of them; false if it is not full. Turning pages does not search again. Throws
    // std::out_of_range for a negative start, as `available_keywords` does.
    bool search(const std::string& text, int start, int count, Texts& names);

    void clear();

    static Texts available_filters() { return {filter_category, filter_geometry_type}; }
    const Search_parameters::Filters& applied_filters() const { return parameters_.filters; }
    Texts valid_values_for_filter(std::string_view name) const;

    // Ignores an unknown filter, and a value that is not valid for it.
    void add_filter(const std::string& name, const std::string& value);

    // An empty value stands for all.
    void remove_filter(const std::string& name, const std::string& value);

    // One page of the keywords of the symbols that meet the criteria, the most frequent first.
    Texts available_keywords(int start, int count);

    // Sorted, whatever the criteria. The last tag of a symbol is left out.
    const Texts& all_available_keywords();

    const std::set<std::string>& applied_keywords() const { return parameters_.keywords; }
    void add_keyword(const std::string& keyword);
    void remove_keyword(const std::string& keyword);

    // Empty pieces are kept, but for a last one.
    static Texts split(std::string_view text, char separator);

    // The distinct words that are not empty: the most frequent first, else in byte order.
    static Texts quash_like_lucene_(Texts words);

private:
    void on_criteria_changed_();

    const Dictionary_data_provider_ptr provider_;
    Search_parameters parameters_;
    std::string last_text_;
    std::optional<Texts> results_; // for `last_text_`
    std::optional<Texts> top_keywords_;
    Texts all_keywords_;
};

} // namespace Vorl_runtimecore::Cim_rule_engine

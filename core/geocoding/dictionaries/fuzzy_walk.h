#pragma once

#include "core/geocoding/base/search_strategy.h"
#include "core/geocoding/dictionaries/dictionary_tree.h"

namespace Vorl_runtimecore::Geocoding {

// A Fuzzy_walk follows a text through a dictionary's tree, one character at a time, along all the
// paths that a strategy allows.
class Fuzzy_walk {
public:
    // A State_node is the end of one such path.
    struct State_node {
        Dictionary_tree::Node_id node;
        std::uint32_t depth = 0;   // how many characters of the tree it has read
        std::uint32_t delay = 0;   // how many of the text a substitution has yet to swallow
        std::uint32_t penalty = 0; // how many errors it has made
        double cost = 0;
    };

    // Starts at the root. The tree must outlive the walk.
    explicit Fuzzy_walk(const Dictionary_tree& tree);

    // Before the first step, this adds a start behind each run of zeros that keys begin with.
    void pass_leading_zeros();

    void make_search_step(std::wstring_view text, std::size_t position, Search_strategy& strategy);

    // Empty once no key can match any more.
    const std::vector<State_node>& states() const { return next_; }

private:
    // A Step is one character of the text, with the rules for it.
    struct Step {
        bool is_own(wchar_t other) const { return other == upper || other == lower; }

        const Search_strategy& strategy;
        wchar_t character;
        wchar_t upper;
        wchar_t lower;
        std::uint32_t max_penalty;
    };

    // Calls `visit` with each child by an allowed character, or only by the text's own.
    template <class Visit>
    void visit_children_(const Dictionary_tree::Node& node, bool may_err, Visit visit) const;

    void make_substitution_(const Search_strategy::Substitution& substitution,
                            Search_strategy& strategy);
    void merge_equal_states_();
    void accept_(const State_node& state, const Step& step);
    void insert_(const State_node& state, const Step& step);

    const Dictionary_tree& tree_;
    std::vector<State_node> current_;
    std::vector<State_node> next_;
    Search_strategy::Vector vector_;
    std::wstring own_; // those of its characters that are the text's, in either case
    Dictionary_tree::Node node_;
    Dictionary_tree::Node child_;
};

} // namespace Vorl_runtimecore::Geocoding

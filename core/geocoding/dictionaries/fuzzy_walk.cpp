/*
 * Follows a text through the tree of keys along many paths at once, allowing for wrong, missing
 * and surplus characters. Each step takes the states that the last step left, applies
 * substitutions, and then skips, accepts or inserts characters to form the next states. Positions
 * must therefore come in ascending order, and leading zeros must be passed before the first step.
 * The steps share vector_, own_, node_ and child_ as scratch space, filled by make_search_step
 * before its helpers use them.
 */
#include "core/geocoding/dictionaries/fuzzy_walk.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"

#include <algorithm>
#include <compare>
#include <tuple>

namespace Vorl_runtimecore::Geocoding {

Fuzzy_walk::Fuzzy_walk(const Dictionary_tree& tree) : tree_(tree), next_{{tree.get_root_node()}} {}

// Adds the position behind each leading zero beside the root, so that a stored "007" can be
// entered at its 7 as well as at its start. The states have depth 0, as if the zeros were not
// there.
void Fuzzy_walk::pass_leading_zeros() {
    while (next_.size() <= tree_.num_words()) {
        tree_.read(next_.back().node, node_);
        const auto zero = node_.find_child(L'0');
        if (!zero)
            return;
        next_.push_back({*zero});
    }
    throw_unsupported_format("A dictionary in the locator's data leads in a circle");
}

void Fuzzy_walk::make_search_step(std::wstring_view text, std::size_t position,
                                  Search_strategy& strategy) {
    // The swap makes the last result the input and keeps the memory of both lists for reuse.
    current_.swap(next_);
    next_.clear();
    // Sorting pays only for a long list.
    if (current_.size() > 100)
        merge_equal_states_();

    strategy.get_search_vector(text, position, vector_);
    for (const Search_strategy::Substitution& substitution : vector_.substitutions)
        make_substitution_(substitution, strategy);

    const wchar_t character = text[position];
    const Step step{strategy, character, to_upper(character), to_lower(character),
                    strategy.get_max_penalty(position)};
    // The characters that count as the text's own are kept apart for states that may not err any
    // more. Copying preserves their order, on which the binary search in visit_children_ depends.
    own_.clear();
    std::ranges::copy_if(vector_.chars, std::back_inserter(own_),
                         [&](wchar_t stored) { return step.is_own(stored); });
    for (const State_node& state : current_) {
        // This path has already covered the text's character by a substitution. One that replaces
        // three characters gets delay 2, waits through the next two steps, and takes part again in
        // the third.
        if (state.delay > 0) {
            next_.push_back(state);
            --next_.back().delay;
            continue;
        }
        if (state.penalty > step.max_penalty)
            continue;
        const bool may_err = state.penalty < step.max_penalty;
        // Skipping treats the text's character as surplus: the path stays at its node and its
        // depth, and pays with an error and a cost.
        if (may_err && vector_.can_skip)
            next_.push_back({state.node, state.depth, 0, state.penalty + 1,
                             state.cost + strategy.get_cost(character)});
        // Both accept_ and insert_ work on this node, so nothing may read into node_ between them.
        tree_.read(state.node, node_);
        accept_(state, step);
        if (may_err && vector_.can_insert)
            insert_(state, step);
    }
}

// A path that has taken a substitution starts again without errors or costs.
void Fuzzy_walk::make_substitution_(const Search_strategy::Substitution& substitution,
                                    Search_strategy& strategy) {
    // An empty replacement would otherwise put the current states into the next list unmoved.
    if (substitution.text.empty())
        return;
    std::vector<State_node> paths;
    for (const State_node& state : current_) {
        if (state.delay == 0)
            paths.push_back(state);
    }
    std::vector<State_node> longer;
    // A vector of its own is needed, because the caller is still going through the substitutions
    // in vector_.
    Search_strategy::Vector allowed;
    for (std::size_t i = 0; i < substitution.text.size() && !paths.empty(); ++i) {
        strategy.get_search_vector(substitution.text, i, allowed);
        longer.clear();
        for (const State_node& path : paths) {
            tree_.read(path.node, node_);
            for (const wchar_t character : allowed.chars) {
                if (const auto child = node_.find_child(character))
                    longer.push_back({*child, path.depth + 1, substitution.length - 1});
            }
        }
        // A tree has fewer positions than words, so only repeats or circles give more paths.
        if (longer.size() > current_.size() + 100 * tree_.num_words())
            throw_unsupported_format("A dictionary in the locator's data leads in a circle");
        // Paths without a fitting child vanish here, so only those that took the whole replacement
        // reach the next states.
        paths.swap(longer);
    }
    next_.insert(next_.end(), paths.begin(), paths.end());
}

// Of the states at one position, the one with the fewest errors stays, and then the cheapest.
void Fuzzy_walk::merge_equal_states_() {
    // The delay is part of the place, since states that wait for different times go on at
    // different positions in the text.
    const auto place = [](const State_node& state) {
        return std::tuple(state.node.offset, state.node.in_tail, state.delay);
    };
    // The best state of each place comes first, and unique keeps just that one: penalty 1 with
    // cost 0.5 goes before penalty 2 with cost 0.1. The strong order keeps the sort valid for any
    // floating-point value.
    std::sort(current_.begin(), current_.end(), [&](const State_node& a, const State_node& b) {
        if (place(a) != place(b))
            return place(a) < place(b);
        return a.penalty != b.penalty ? a.penalty < b.penalty
                                      : std::strong_order(a.cost, b.cost) < 0;
    });
    const auto same = [&](const State_node& a, const State_node& b) {
        return place(a) == place(b);
    };
    current_.erase(std::unique(current_.begin(), current_.end(), same), current_.end());
}

// Where a whole alphabet is allowed, most nodes have far fewer children. These ascend, and so do
// the characters whenever one may be inserted.
template <class Visit>
void Fuzzy_walk::visit_children_(const Dictionary_tree::Node& node, bool may_err,
                                 Visit visit) const {
    const std::wstring& characters = may_err ? vector_.chars : own_;
    // Goes through the shorter list and looks up in the other: with 30 characters and 3 children,
    // three searches suffice. The binary search needs ascending characters, hence the first
    // condition.
    if (vector_.can_insert && node.get_num_children() < characters.size()) {
        for (std::size_t i = 0; i < node.get_num_children(); ++i) {
            const wchar_t stored = node.get_child_char(i);
            if (std::ranges::binary_search(characters, stored))
                visit(stored, node.get_child(i));
        }
        return;
    }
    for (const wchar_t stored : characters) {
        if (const auto child = node.find_child(stored))
            visit(stored, *child);
    }
}

// Moves on by the text's character, or by one that may stand for it.
void Fuzzy_walk::accept_(const State_node& state, const Step& step) {
    // A state without errors left sees only the text's own characters, so a wrong one can never
    // exceed the limit.
    const bool may_err = state.penalty < step.max_penalty;
    visit_children_(node_, may_err, [&](wchar_t stored, Dictionary_tree::Node_id child) {
        const bool is_wrong = !step.is_own(stored);
        const double cost = is_wrong ? step.strategy.get_cost(step.character, stored) : 0;
        next_.push_back({child, state.depth + 1, 0, state.penalty + is_wrong, state.cost + cost});
    });
}

// Moves on by any character that the text lacks, and then by an acceptable one.
void Fuzzy_walk::insert_(const State_node& state, const Step& step) {
    // The insertion is one error and a wrong character after it a second. The caller has made sure
    // that at least one is left, so the difference cannot wrap around.
    const bool may_err_twice = step.max_penalty - state.penalty >= 2;
    for (std::size_t i = 0; i < node_.get_num_children(); ++i) {
        const wchar_t inserted = node_.get_child_char(i);
        // Nothing follows the end of a key, so there is no character to insert.
        if (inserted == 0)
            continue;
        tree_.read(node_.get_child(i), child_);
        visit_children_(child_, may_err_twice, [&](wchar_t stored, Dictionary_tree::Node_id next) {
            const bool is_wrong = !step.is_own(stored);
            const double cost = state.cost + step.strategy.get_cost(inserted) +
                                (is_wrong ? step.strategy.get_cost(inserted, stored) : 0);
            // Two characters of the key are passed in one step: with the text "ac" and the key
            // "abc", the c moves the path from depth 1 to depth 3 with one error. A character
            // missing at the very end is not found here, but by Dictionary_impl::collect_keys_.
            next_.push_back({next, state.depth + 2, 0, state.penalty + 1 + is_wrong, cost});
        });
    }
}

} // namespace Vorl_runtimecore::Geocoding

/*
 * Finds the keys that match the beginning of a text, with as many errors as the strategy permits,
 * and groups them by how much of the text they cover. A query goes first to a small cache, then to
 * a walk through the tree; if the dictionary has words, the values linked to each word are
 * intersected as well. Standard forms come from a second dictionary, whose ids are mapped to ids
 * of this one. The lists of matches are kept in ascending length, which the searches in them rely
 * on. The methods share node_ and child_ as scratch space, so each read overwrites the last.
 */
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/dictionaries/dictionary_impl.h"
#include "core/geocoding/storage/relationship.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A word that occurs in more values than this says little, and is passed over if others say more.
constexpr std::size_t max_links_of_a_telling_word = 10000;

// The divisor is one more than the longer length, so it is never zero, and an error weighs less in
// a long key: cost 1 gives 1 - 1/6, about 0.83, for lengths 5 and 4, but 1 - 1/11, about 0.91, for
// 10 and 9.
double score_of_cost(double cost, std::size_t key_length, std::size_t text_length) {
    return 1 - cost / static_cast<double>(std::max(key_length, text_length) + 1);
}

// The reset brings back items that an earlier reader has taken. Afterwards the browser stands at
// its end.
void append_all_items(Search_browser& browser, std::vector<Search_result_item>& out) {
    browser.reset();
    for (Search_result_item item; browser.next(&item);)
        out.push_back(item);
}

// While this object lives, a strategy neither skips nor inserts.
class Whole_word_scope {
public:
    explicit Whole_word_scope(Search_strategy& strategy) : strategy_(strategy) {
        strategy_.set_skip_stay(false);
    }
    // A copy would turn skipping on again when it dies, while the first scope is still in use.
    Whole_word_scope(const Whole_word_scope&) = delete;
    Whole_word_scope& operator=(const Whole_word_scope&) = delete;
    ~Whole_word_scope() { strategy_.set_skip_stay(true); }

private:
    Search_strategy& strategy_;
};

} // namespace

// An entry serves only a query that agrees in all inputs, where the revision stands for the
// strategy.
bool Dictionary_impl::Cached_match::answers(const Query& query) const {
    return strategy_revision == query.strategy.get_revision() && value_only == query.value_only &&
           complete_prefix == query.complete_prefix && text == query.text &&
           std::ranges::equal(mask, query.mask);
}

bool Dictionary_impl::match(std::wstring_view text, Exact_mask mask, bool value_only,
                            Search_strategy& strategy, bool complete_prefix,
                            std::shared_ptr<Match_browser>& out) {
    // The character 0 marks the end of a key in the tree, so the text must stop before its first
    // one. If there is none, find gives npos and the text stays whole.
    text = text.substr(0, text.find(L'\0'));
    const Query query{text, mask.first(std::min(mask.size(), text.size())), value_only, strategy,
                      complete_prefix};
    auto cached = std::ranges::find_if(
        match_cache_, [&](const Cached_match& entry) { return entry.answers(query); });
    if (cached == match_cache_.end()) {
        // This is read before matching, because match_words_ changes a setting of the strategy for
        // a while.
        const std::uint64_t revision = strategy.get_revision();
        Matches matches =
            words_.dictionary && !value_only ? match_words_(query) : match_value_(query);
        // The cache grows by one entry until it is full, and then the oldest slot is overwritten.
        // The iterator is taken only after emplace_back, which may move the entries.
        if (match_cache_.size() < max_cached_matches)
            match_cache_.emplace_back();
        cached = match_cache_.begin() + next_match_slot_;
        next_match_slot_ = (next_match_slot_ + 1) % max_cached_matches;
        *cached = {std::wstring(text),
                   {query.mask.begin(), query.mask.end()},
                   value_only,
                   revision,
                   complete_prefix,
                   matches.empty() ? nullptr : Match_browser_vector::create(std::move(matches))};
    }
    // A query without matches is remembered too, as a null pointer, and leaves the caller's
    // browser untouched.
    if (!cached->matches)
        return false;
    out = cached->matches->clone();
    return true;
}

// Walks the tree one character at a time and records, for each length, the keys that end there
// together with the standard forms of that length.
auto Dictionary_impl::match_value_(const Query& query) -> Matches {
    if (query.text.empty())
        return match_empty_text_();
    const Matches standard = match_standard_forms_(query);
    const auto [start, end] = range_to_walk_(query.text);
    // The walk sees the text only up to the end of the range, so that this counts as the end of
    // the text: if just the numeric prefix matters, "12b" is walked as "12".
    Query walked = query;
    walked.text = query.text.substr(0, end);

    Fuzzy_walk walk(*tree_);
    if (leading_zeros_optional_)
        walk.pass_leading_zeros();

    Matches matches;
    // Forms that lie wholly within the skipped zeros are dropped. The others are taken in step
    // with the position, each at its own length.
    auto form = std::ranges::upper_bound(standard, start, {}, &Match_result_item::length);
    for (std::size_t position = start; position < end; ++position) {
        Items items;
        if (!walk.states().empty()) {
            walk.make_search_step(walked.text, position,
                                  query.is_exact_at(position) ? exact_strategy_ : query.strategy);
            // A match that ends in a space would only repeat the one before the space.
            if (query.text[position] != L' ')
                collect_keys_(walk, walked, start, position, items);
        } else if (form == standard.end()) {
            // No path is left in the tree and no form is left to add, so longer prefixes cannot
            // match. While forms remain, the loop goes on without the walk.
            break;
        }
        const bool has_form = form != standard.end() && form->length == position + 1;
        if (has_form)
            append_all_items(*form++->browser, items);
        if (has_form || !items.empty())
            matches.push_back({position + 1, Search_browser_vector::create(std::move(items))});
    }
    return matches;
}

// An empty text matches only where the empty key is the sole key: the root then has one child, and
// the key with id 0 ends right there.
auto Dictionary_impl::match_empty_text_() -> Matches {
    tree_->read(tree_->get_root_node(), node_);
    if (!unmapped_ || node_.get_num_children() != 1 || !node_.get_ending_key())
        return {};
    return {{0, Search_browser_vector::create(Items{{0, true, 1.0}})}};
}

// The matches among the standard forms, as ids of this dictionary.
auto Dictionary_impl::match_standard_forms_(const Query& query) -> Matches {
    // The other dictionary is asked with value_only set, so it uses neither words nor standard
    // forms of its own. Each linked id inherits the exactness and the score of its form.
    std::shared_ptr<Match_browser> found;
    if (!standard_forms_.dictionary || query.value_only ||
        !standard_forms_.dictionary->match(query.text, query.mask, true, query.strategy,
                                           query.complete_prefix, found))
        return {};
    Matches matches;
    for (Match_result_item match; found->next(&match);) {
        Items items;
        for (Search_result_item form; match.browser->next(&form);) {
            for_each_link(*standard_forms_.links, form.id, num_keys(), [&](std::uint32_t id) {
                items.push_back({id, form.exact, form.score});
                return true;
            });
        }
        matches.push_back({match.length, Search_browser_vector::create(std::move(items))});
    }
    // The longest match comes first from the browser, but match_value_ needs ascending lengths for
    // its binary search and its loop.
    std::reverse(matches.begin(), matches.end());
    return matches;
}

// Gives the first position to walk and the one behind the last. With optional zeros, "007" starts
// at 2, "000" also at 2, and "00 A" at 1.
std::pair<std::size_t, std::size_t> Dictionary_impl::range_to_walk_(std::wstring_view text) const {
    std::size_t start = 0;
    if (leading_zeros_optional_) {
        start = std::min(text.find_first_not_of(L'0'), text.size());
        // The last zero of a word of zeros is the number itself.
        if (start > 0 && (start == text.size() || text[start] == L' '))
            --start;
    }
    if (!numeric_prefix_only_)
        return {start, text.size()};
    // Without a digit at the start the range is empty, and the walk finds nothing.
    return {start, std::find_if_not(text.begin() + start, text.end(), is_digit) - text.begin()};
}

// Collects the keys that the walk has reached with the character at `position`.
void Dictionary_impl::collect_keys_(const Fuzzy_walk& walk, const Query& query, std::size_t start,
                                    std::size_t position, Items& out) {
    // Skipped zeros do not count towards the permitted errors: in "007" the 7 is judged as the
    // first character.
    const std::uint32_t max_penalty = query.strategy.get_max_penalty(position - start);
    const std::size_t length = query.text.size();
    const bool at_end = position + 1 == length;
    const bool completes = at_end && query.complete_prefix;
    // The text may lack the last character of a key only where a word ends and the mask does not
    // demand an exact character.
    const bool may_lack_last =
        !query.is_exact_at(position) && (at_end || query.text[position + 1] == L' ');

    for (const Fuzzy_walk::State_node& state : walk.states()) {
        if (state.penalty > max_penalty)
            continue;
        // The completions include a key that ends right here, which is why the next condition
        // leaves it out when completing.
        if (completes)
            collect_completions_(state, length, out);
        tree_->read(state.node, node_);
        // The character is 0 at the root and behind the end of a key. A key must not be reported
        // from there: at the root it would be the empty key, reached by skipping text.
        if (const auto id = node_.get_ending_key(); id && !completes && state.node.character != 0)
            out.push_back(
                {*id, state.penalty == 0, score_of_cost(state.cost, state.depth, length)});

        // The missing character is one more error, so one must still be permitted.
        if (!may_lack_last || state.penalty == max_penalty)
            continue;
        for (const wchar_t last : query.strategy.get_last_skip_chars()) {
            const auto child = node_.find_child(last);
            if (!child)
                continue;
            // The child is read into child_, since node_ is still needed to look up the other
            // characters.
            tree_->read(*child, child_);
            if (const auto id = child_.get_ending_key())
                out.push_back(
                    {*id, false, score_of_cost(state.cost + 1, state.depth + 1, position + 1)});
        }
    }
}

// The keys are sorted, so those below a node have consecutive ids: first 5 and last 8 give four
// items. A completion without costs scores 1, however many characters it adds.
void Dictionary_impl::collect_completions_(const Fuzzy_walk::State_node& state,
                                           std::size_t text_length, Items& out) {
    tree_->read(state.node, node_);
    const std::uint32_t last = node_.get_last();
    for (std::uint32_t id = node_.get_first(); id <= last; ++id) {
        std::wstring_view key;
        const bool exists = get_key_by_id(id, key);
        out.push_back({id, state.penalty == 0,
                       exists ? score_of_cost(state.cost, key.size(), text_length) : 0});
    }
}

// Combines the matches by words with the longest match of the whole value. Common words are
// consulted only if the first pass found no telling word at all.
auto Dictionary_impl::match_words_(const Query& query) -> Matches {
    std::optional<Matches> by_words = intersect_words_(query, max_links_of_a_telling_word);
    if (!by_words)
        by_words = intersect_words_(query, SIZE_MAX);

    Query whole = query;
    whole.complete_prefix = false;
    Matches by_value = match_value_(whole);
    if (!by_words || by_words->empty())
        return by_value;

    // Of the whole values, only the longest match joins those by words.
    Matches matches = std::move(*by_words);
    if (by_value.empty())
        return matches;
    const Match_result_item& longest = by_value.back();
    // Inserting at the lower bound keeps the lengths ascending and shows whether this length is
    // already there.
    const auto place =
        std::ranges::lower_bound(matches, longest.length, {}, &Match_result_item::length);
    if (place == matches.end() || place->length != longest.length) {
        matches.insert(place, longest);
        return matches;
    }
    // Both lists share one length and become one, the whole values first. Ids found both ways are
    // not merged here.
    Items items;
    append_all_items(*longest.browser, items);
    append_all_items(*place->browser, items);
    place->browser = Search_browser_vector::create(std::move(items));
    return matches;
}

// For each word, the values that contain it and all words before it. Words with too many links are
// passed over, and count as contained; when all are, there is no result.
auto Dictionary_impl::intersect_words_(const Query& query, std::size_t max_links)
    -> std::optional<Matches> {
    // Each word must match without skipped or inserted characters until this method returns, by
    // whichever path.
    const Whole_word_scope scope(query.strategy);
    const std::wstring_view text = query.text;
    std::optional<Matches> matches;
    std::vector<std::uint32_t> shared;
    for (std::size_t start = text.find_first_not_of(word_splitters_); start < text.size();) {
        // The last word has no splitter behind it, so npos is cut down to the text's size. A start
        // of npos ends the loop.
        const std::size_t end = std::min(text.find_first_of(word_splitters_, start), text.size());
        auto values =
            values_of_word_(text.substr(start, end - start),
                            query.is_exact_at(start) ? exact_strategy_ : query.strategy, max_links);
        start = text.find_first_not_of(word_splitters_, end);
        if (values && matches) {
            // Keeps the values that also contain this word: 2, 5, 9 against 5, 9, 12 leaves 5, 9.
            std::erase_if(shared, [&](std::uint32_t id) {
                return !std::binary_search(values->begin(), values->end(), id);
            });
        } else if (values) {
            matches.emplace();
            shared = std::move(*values);
        } else if (!matches) {
            // Nothing can be listed until one word has supplied values. A word passed over later
            // still extends the match: if "de" is too common in "Rue de Paris", the values of
            // "Rue" are listed at lengths 3 and 6, and "Paris" narrows them at 12.
            continue;
        }
        // Further words can only narrow the list, so no longer match exists. The shorter ones
        // stay.
        if (shared.empty())
            break;
        matches->push_back({end, Search_browser_vector::create(shared)});
    }
    return matches;
}

// The ids come sorted. There is no result when a word that was found has too many links.
std::optional<std::vector<std::uint32_t>>
Dictionary_impl::values_of_word_(std::wstring_view word, Search_strategy& strategy,
                                 std::size_t max_links) {
    // An empty list differs from no result: it means that no value contains the word, and it ends
    // the intersection, whereas a word without a result is ignored.
    std::vector<std::uint32_t> values;
    const auto found = words_.dictionary->find(word, strategy);
    for (Search_result_item item; found->next(&item);) {
        std::size_t count = 0;
        // The visit stops at the first link above the limit, so a very common word is not read to
        // its end. The limit applies to each word found, not to their sum.
        for_each_link(*words_.links, item.id, num_keys(), [&](std::uint32_t id) {
            values.push_back(id);
            return ++count <= max_links;
        });
        if (count > max_links)
            return std::nullopt;
    }
    // Several found words may link to the same value, and the binary search in intersect_words_
    // needs sorted ids.
    std::sort(values.begin(), values.end());
    values.erase(std::unique(values.begin(), values.end()), values.end());
    return values;
}

} // namespace Vorl_runtimecore::Geocoding

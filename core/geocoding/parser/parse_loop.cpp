/*
 * Searches the grammar for readings, with the cursor as the place reached and the records as the
 * path to it. Each step matches one state, completes a symbol whose states are all read, or hands
 * over a finished reading. After a failure or a finished reading, the newest record with another
 * choice puts the cursor back. Symbols with a dictionary are leaves, whose open matches lie on two
 * side stacks that grow and shrink in step with their records. Work is charged to the request's
 * budget, which can end the search early.
 */
#include "core/geocoding/parser/parse_loop.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"

#include <stdexcept>
#include <utility>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Readings are evaluated by recursion, and kept in memory; no address comes near these limits.
constexpr std::size_t max_parse_depth = 100;
constexpr std::size_t max_parse_records = 10000;

// A position past the end gives an empty view, where substr alone would throw.
std::wstring_view text_from(const Parser_input& input, std::size_t position) {
    return std::wstring_view(input.text()).substr(std::min(position, input.size()));
}

// Whether anything but white space has been read between two places.
bool has_read_text(const Parse_state& from, const Parse_state& to) {
    if (from.input != to.input)
        return true;
    // The second place must not lie before the first, or the unsigned difference would wrap round
    // and take in the rest of the text.
    return !trim(text_from(*from.input, from.position).substr(0, to.position - from.position))
                .empty();
}

// How much of the text the terminal matches. The text must be followed by a null character.
std::optional<std::size_t> terminal_length(const Symbol& terminal, std::wstring_view text) {
    if (terminal.regexp) {
        const wchar_t* end = text.data();
        return terminal.regexp->match(&end) ? std::optional(end - text.data()) : std::nullopt;
    }
    // This test comes before the comparison below, which would take the marker for literal text.
    if (terminal.text.starts_with(Symbol::end_of_input))
        return text.empty() ? std::optional(0) : std::nullopt;
    // A text shorter than the terminal yields a shorter piece, which cannot be equal, so no length
    // check is needed.
    if (equals_ignoring_case(text.substr(0, terminal.text.size()), terminal.text))
        return terminal.text.size();
    return std::nullopt;
}

} // namespace

// The root record has no state, only the alternative to be read. The cursor starts at the first
// state of that alternative, with the root as its parent.
Parse_loop::Parse_loop(Parse_request& request, const Alternative& root) : request_(request) {
    cursor_.input = &request.single_line_input;
    cursor_.context = &request.search_contexts;
    records_.push_back(cursor_);
    records_.front().alternative = &root;
    cursor_.state = root.states.data();
}

Parse_loop::~Parse_loop() {
    // A parse that ends early leaves entries behind. They go newest first, as in backtracking,
    // because a vector's own destructor promises no order.
    while (!indexes_results_.empty())
        indexes_results_.pop_back();
}

void Parse_loop::parse(const Reading_sink& process_parse_result) {
    while (!request_.stop && !request_.budget.is_spent()) {
        request_.budget.spend(Work_budget::parse_step);
        if (!is_at_end_of_alternative_()) {
            if (match_state_())
                continue;
        } else if (cursor_.parent != 0) {
            complete_non_terminal_();
            continue;
        } else {
            process_parse_result(records_);
        }
        // The sink may have set the stop flag, so it is tested again. A finished reading is left
        // by backtracking just like a failed one, which is how the next reading is found.
        if (request_.stop || !backtrack_())
            return;
    }
}

bool Parse_loop::is_at_end_of_alternative_() const {
    const std::vector<State>& states = records_[cursor_.parent].alternative->states;
    return cursor_.state == states.data() + states.size();
}

void Parse_loop::complete_non_terminal_() {
    // The end mark has the completed symbol as its parent and is counted in that symbol's end. The
    // reference below is taken only after the push, which may move the records.
    records_.push_back(cursor_);
    records_.back().state = nullptr;

    Parse_state& completed = records_[cursor_.parent];
    completed.end = records_.size();
    // A symbol that read nothing does not impose its separator mode on what follows.
    if (completed.state->post_separator != Separator_mode::unset &&
        has_read_text(completed, cursor_))
        cursor_.separator_mode = completed.state->post_separator;
    cursor_.state = completed.state + 1;
    cursor_.parent = completed.parent;
    cursor_.depth = completed.depth;
    // A named search of the completed symbol ends here; what follows goes to the enclosing
    // symbol's context again.
    cursor_.context = records_[completed.parent].context;
}

void Parse_loop::push_record_() {
    records_.push_back(cursor_);
    records_.back().end = records_.size();
}

bool Parse_loop::match_state_() {
    // A reading that grows this long is given up like a failed match.
    if (records_.size() >= max_parse_records)
        return false;
    switch (cursor_.state->symbol->kind) {
    case Symbol_kind::terminal:
        return match_terminal_();
    case Symbol_kind::non_terminal:
        return match_non_terminal_();
    case Symbol_kind::input_switch:
        return match_input_switch_();
    }
    throw std::runtime_error("Invalid grammar symbol type");
}

bool Parse_loop::match_input_switch_() {
    advance_over_separators_();
    // Only separators may be left in the current input, so that no typed text is passed over
    // unread.
    if (cursor_.position < cursor_.input->size())
        return false;
    cursor_.separator_mode = Separator_mode::optional;
    push_record_();
    cursor_.input = &request_.multiline_inputs.at(cursor_.state->input_index);
    cursor_.position = 0;
    ++cursor_.state;
    return true;
}

bool Parse_loop::match_terminal_() {
    // The record stays when the match fails; backtrack_ then drops it, since a terminal offers no
    // second choice. It keeps the place before the separators.
    push_record_();
    if (!skip_separators_())
        return false;
    const std::optional<std::size_t> length =
        terminal_length(*cursor_.state->symbol, text_from(*cursor_.input, cursor_.position));
    if (!length)
        return false;
    cursor_.position += *length;
    request_.budget.spend(*length / 16);
    // A match that adds no visible text, such as the end of the input, has no edge to check and
    // leaves the separator mode as it was.
    if (has_read_text(records_.back(), cursor_) &&
        !check_post_separators_(cursor_.input->at(cursor_.position)))
        return false;
    ++cursor_.state;
    return true;
}

bool Parse_loop::match_non_terminal_() {
    const State& state = *cursor_.state;
    const Symbol& symbol = *state.symbol;
    if (!symbol.is_indexed && !symbol.dictionary && would_recur_())
        return false;

    // Charset, separator mode and context are settled before the push, because take_next_choice_
    // resets the cursor from the record at each attempt.
    cursor_.charset = state.charset ? &*state.charset : records_[cursor_.parent].charset;
    if (state.pre_separator != Separator_mode::unset)
        cursor_.separator_mode = state.pre_separator;
    if (!state.named_search.empty()) {
        request_.budget.spend(Work_budget::record);
        cursor_.context =
            request_.search_contexts
                .add_or_find_named_search(state.named_search, request_.setup.rank_ascending)
                ->context.get();
    }
    push_record_();
    if (symbol.is_indexed)
        start_indexed_non_terminal_();
    else if (symbol.dictionary)
        start_optimized_non_terminal_();

    if (take_next_choice_())
        return true;
    // The record goes together with its side-stack entry and its named search, so that
    // backtracking resumes from the one before it.
    pop_record_();
    return false;
}

// A symbol that is entered within itself, before any text has been read, would be so for ever.
bool Parse_loop::would_recur_() const {
    // Text is read forwards only, so the walk can end at the first open symbol that began
    // elsewhere. If A starts with A itself, a second entry at position 0 is refused, but one at
    // position 5, after some text, is allowed.
    for (std::size_t i = cursor_.parent; i != 0; i = records_[i].parent) {
        const Parse_state& open = records_[i];
        if (open.input != cursor_.input || open.position != cursor_.position)
            break;
        if (open.state->symbol == cursor_.state->symbol)
            return true;
    }
    return cursor_.depth == max_parse_depth;
}

void Parse_loop::start_indexed_non_terminal_() {
    // The entry is made even if the separators then fail, because pop_record_ removes one for each
    // indexed record. Left without matches and variants, it simply yields nothing.
    Indexes_result& result = indexes_results_.emplace_back();
    if (!skip_separators_())
        return;
    result.start = cursor_.position;
    const Synonym_dictionary* synonyms = cursor_.state->symbol->synonyms;
    // With synonyms, nothing is searched yet: match_indexed_non_terminal_ finds no matches at hand
    // and fetches the first variant itself.
    if (synonyms && !request_.exact) {
        request_.budget.spend(cursor_.input->size() - result.start);
        result.variants = std::make_unique<Text_variants>(*cursor_.input, result.start, *synonyms,
                                                          cursor_.charset,
                                                          Text_variants::Option::input_and_heads);
    } else {
        search_dictionary_(result);
    }
}

void Parse_loop::start_optimized_non_terminal_() {
    Match_handle& handle = match_handles_.emplace_back();
    if (!skip_separators_())
        return;
    // The record keeps the place before the separators, so the ends of the matches are counted
    // from this one.
    handle.start = cursor_.position;
    handle.matches =
        cursor_.state->symbol->dictionary->match(text_from(*cursor_.input, handle.start));
    request_.budget.spend(4 * Work_budget::parse_step);
}

void Parse_loop::search_dictionary_(Indexes_result& result) {
    const auto found = request_.setup.dictionaries.find(cursor_.state->symbol->dictionary_id);
    if (found == request_.setup.dictionaries.end())
        throw Common::Internal_error_exception("", Common::Library::geocoding);
    const std::wstring_view text = text_from(*cursor_.input, result.start);
    // A text of 30 characters costs 1000 + 600 = 1600 units, as much as 1600 parse steps.
    request_.budget.spend(Work_budget::dictionary_search + 20 * text.size());
    result.matches = nullptr;
    // Text and flags are tails of the same length, so that they stay aligned.
    found->second->match(text, cursor_.input->flags().last(text.size()), request_.exact,
                         *request_.setup.search_strategy, false, result.matches);
}

bool Parse_loop::backtrack_() {
    while (records_.size() > 1) {
        if (take_next_choice_())
            return true;
        pop_record_();
    }
    return false;
}

bool Parse_loop::take_next_choice_() {
    const State* state = records_.back().state;
    if (!state || state->symbol->kind != Symbol_kind::non_terminal)
        return false;
    // Copying the record back undoes whatever the cursor read after it. The alternative and the
    // end describe the record itself and must not pass to its children.
    cursor_ = records_.back();
    cursor_.alternative = nullptr;
    cursor_.end = Parse_state::none;
    if (!state->symbol->is_indexed && !state->symbol->dictionary)
        return take_next_alternative_();

    if (!(state->symbol->is_indexed ? match_indexed_non_terminal_()
                                    : match_optimized_non_terminal_()))
        return false;
    // This must follow the matching, which stores values in the symbol's own context.
    cursor_.context = records_[cursor_.parent].context;
    ++cursor_.state;
    return true;
}

bool Parse_loop::match_indexed_non_terminal_() {
    Indexes_result& result = indexes_results_.back();
    // The previous match is withdrawn before the next is tried, or its values would stay beneath
    // the new ones. Clearing the flag keeps it from being withdrawn twice.
    if (std::exchange(result.pushed, false))
        cursor_.context->pop_context();

    while (!request_.budget.is_spent()) {
        Match_result_item match;
        while (result.matches && result.matches->next(&match)) {
            const std::size_t end = result.start + match.length;
            if (!check_post_separators_(cursor_.input->at(end)))
                continue;
            cursor_.position = end;
            cursor_.context->push_context(
                std::move(match.browser),
                static_cast<std::uint32_t>(cursor_.state->symbol->dictionary_id));
            result.pushed = true;
            return true;
        }
        // The matches at hand are used up first; only the costly step to another variant is spared
        // once a perfect candidate is enough.
        const bool is_satisfied = request_.best_only && request_.results.perfect_count() != 0;
        if (!result.variants || is_satisfied || !result.variants->get_next())
            break;
        search_dictionary_(result);
    }
    return false;
}

bool Parse_loop::match_optimized_non_terminal_() {
    Match_handle& handle = match_handles_.back();
    while (handle.next < handle.matches.size()) {
        const std::size_t length = handle.matches[handle.next++].length;
        cursor_.position = handle.start + length;
        if (length == 0 || check_post_separators_(cursor_.input->at(cursor_.position)))
            return true;
        // Where a separator is required, a match that ends inside a word is passed over for the
        // next one.
        if (cursor_.state->post_separator != Separator_mode::required)
            break;
    }
    return false;
}

bool Parse_loop::take_next_alternative_() {
    Parse_state& record = records_.back();
    const std::vector<Alternative>& alternatives = record.state->symbol->alternatives;
    // Goes on behind the alternative tried last. These are pointers into the grammar's vectors,
    // which must not change while a parse runs.
    const Alternative* next = record.alternative ? record.alternative + 1 : alternatives.data();
    for (; next != alternatives.data() + alternatives.size(); ++next) {
        request_.budget.spend(Work_budget::parse_step);
        if (should_skip_alternative_(*next))
            continue;
        record.alternative = next;
        cursor_.state = next->states.data();
        cursor_.parent = records_.size() - 1;
        ++cursor_.depth;
        return true;
    }
    return false;
}

void Parse_loop::pop_record_() {
    // The state is fetched before the pop, because it tells which side stack and which named
    // search belong to the record.
    const State* state = records_.back().state;
    records_.pop_back();
    if (!state || state->symbol->kind != Symbol_kind::non_terminal)
        return;
    if (state->symbol->is_indexed)
        indexes_results_.pop_back();
    else if (state->symbol->dictionary)
        match_handles_.pop_back();
    if (!state->named_search.empty())
        request_.search_contexts.discard_named_search(state->named_search);
}

bool Parse_loop::should_skip_alternative_(const Alternative& alternative) const {
    if (!alternative.enabled || (alternative.extent_only && !request_.search_extent))
        return true;
    if (!alternative.min_score)
        return false;
    // With a minimum match score of 90, the threshold is 0.9, and the alternative is skipped once
    // the best score reaches it. The test is made when the alternative is reached, so the order of
    // alternatives matters.
    const double threshold = *alternative.min_score == Alternative::locator_min_score
                                 ? request_.setup.minimum_match_score / 100
                                 : *alternative.min_score;
    return request_.results.best_score() >= threshold;
}

bool Parse_loop::is_separator_(wchar_t character) const {
    return character == 0 || is_space(character) ||
           (cursor_.charset && cursor_.charset->contains(character));
}

void Parse_loop::advance_over_separators_() {
    while (cursor_.position < cursor_.input->size() &&
           is_separator_(cursor_.input->at(cursor_.position)))
        ++cursor_.position;
}

bool Parse_loop::skip_separators_() {
    const Separator_mode own_mode = cursor_.state->pre_separator;
    const Separator_mode mode =
        own_mode == Separator_mode::unset ? cursor_.separator_mode : own_mode;
    const bool at_word = !is_separator_(cursor_.input->at(cursor_.position));
    if (mode == Separator_mode::forbidden)
        return at_word;
    // In "12Main", an element that requires a separator fails at position 2, since neither the M
    // nor the 2 before it is one; in "12 Main" it passes. The start of the input needs none.
    if (mode == Separator_mode::required && at_word && cursor_.position != 0 &&
        !is_separator_(cursor_.input->at(cursor_.position - 1)))
        return false;
    advance_over_separators_();
    return true;
}

bool Parse_loop::check_post_separators_(wchar_t behind) {
    const Separator_mode mode = cursor_.state->post_separator;
    // Before a separator only the forbidden mode fails, and before anything else only the required
    // one. On success, the mode is handed on to the next element through the cursor.
    if (mode == (is_separator_(behind) ? Separator_mode::forbidden : Separator_mode::required))
        return false;
    cursor_.separator_mode = mode;
    return true;
}

} // namespace Vorl_runtimecore::Geocoding

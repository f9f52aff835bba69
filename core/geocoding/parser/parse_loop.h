#pragma once

#include "core/geocoding/parser/parse_request.h"

namespace Vorl_runtimecore::Geocoding {

// A Parse_loop finds every way to read a request's input with the grammar: top-down, depth first,
// and with the records of the reading so far as the stack for backtracking.
class Parse_loop {
public:
    using Reading_sink = std::function<void(std::span<const Parse_state> records)>;

    // `root` is what the whole input must match.
    Parse_loop(Parse_request& request, const Alternative& root);
    Parse_loop(const Parse_loop&) = delete;
    Parse_loop& operator=(const Parse_loop&) = delete;
    ~Parse_loop();

    // Hands over each complete reading, until the request stops or its budget is spent. Throws
    // Internal_error_exception for an indexed symbol without a dictionary.
    void parse(const Reading_sink& process_parse_result);

private:
    // An Indexes_result is the matches of an indexed symbol that are still to be tried.
    struct Indexes_result {
        std::size_t start = 0;
        std::unique_ptr<Text_variants> variants; // null when only the text as typed counts
        std::shared_ptr<Match_browser> matches;  // of the current variant
        bool pushed = false;                     // a match has gone to the search context
    };

    // A Match_handle is the same for a symbol with a terminal dictionary.
    struct Match_handle {
        std::size_t start = 0;
        std::vector<Word_trie::Match> matches;
        std::size_t next = 0;
    };

    bool is_at_end_of_alternative_() const;
    void complete_non_terminal_();
    void push_record_();

    // These move the cursor to the next state when they succeed.
    bool match_state_();
    bool match_input_switch_();
    bool match_terminal_();
    bool match_non_terminal_();

    bool would_recur_() const;
    void start_indexed_non_terminal_();
    void start_optimized_non_terminal_();
    void search_dictionary_(Indexes_result& result);

    // These go on from the newest record with the next way to read it.
    bool backtrack_();
    bool take_next_choice_();
    bool match_indexed_non_terminal_();
    bool match_optimized_non_terminal_();
    bool take_next_alternative_();
    void pop_record_();

    bool should_skip_alternative_(const Alternative& alternative) const;
    bool is_separator_(wchar_t character) const;
    void advance_over_separators_();
    bool skip_separators_();
    bool check_post_separators_(wchar_t behind);

    Parse_request& request_;
    Parse_state cursor_;
    std::vector<Parse_state> records_;

    // These have one entry for each record of their kind.
    std::vector<Indexes_result> indexes_results_;
    std::vector<Match_handle> match_handles_;
};

} // namespace Vorl_runtimecore::Geocoding

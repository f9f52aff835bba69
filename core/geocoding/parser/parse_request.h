#pragma once

#include "core/geocoding/configuration/vurido_configuration.h"
#include "core/geocoding/search/fuzzy_strategy.h"
#include "core/geocoding/search/search_context_array.h"

namespace Vorl_runtimecore::Geocoding {

// A Parser_setup is what a parser makes of its locator once, for all requests.
struct Parser_setup {
    std::shared_ptr<Vurido_configuration> configuration;
    std::shared_ptr<Data_manager> data_manager; // null for a locator without reference data
    std::shared_ptr<Search_strategy_impl> search_strategy;
    std::unordered_map<std::size_t, std::shared_ptr<Dictionary>> dictionaries; // by their fields
    std::shared_ptr<Virtual_row_impl> query_processor;
    std::shared_ptr<Virtual_row_impl> reverse_query_processor;

    bool rank_ascending = false;
    std::size_t max_perfect_candidates = 20;
    std::size_t max_candidates = 200;
    double minimum_match_score = 90; // from 0 to 100
};

// A Work_budget ends a request whose text has more readings than anybody would wait for. It counts
// work and not time, so that a request always has the same answer.
class Work_budget {
public:
    // The whole budget lasts for some tens of thousands of records, or about half a second.
    static constexpr std::size_t parse_step = 1;
    static constexpr std::size_t dictionary_search = 1000;
    static constexpr std::size_t record_search = 500;
    static constexpr std::size_t record = 50;

    // Scoring reads a text, and fills so many cells of edit distances.
    static constexpr std::size_t scoring(std::size_t length, std::size_t cells) {
        return 4 * (10 + length) + cells / 4;
    }

    void spend(std::size_t work) { left_ -= std::min(left_, work); }
    bool is_spent() const { return left_ == 0; }

private:
    std::size_t left_ = 20'000'000;
};

// A Parse_request is the state of the search for one address.
struct Parse_request {
    explicit Parse_request(const Parser_setup& parser)
        : setup(parser), search_contexts(parser.data_manager) {
        results.set_ranking_order(parser.rank_ascending);
    }

    const Parser_setup& setup;
    bool best_only = false; // only the candidates with the highest score are wanted
    bool exact = false;     // neither synonyms nor single words are looked up
    std::shared_ptr<Geometry::Envelope> search_extent; // may be null

    Parser_input single_line_input; // stays empty for an address in several fields
    std::vector<Parser_input> multiline_inputs;

    Search_context_array search_contexts;
    Parser_results_array results; // of the readings so far
    double best_score = 0;        // of all records so far
    bool stop = false;            // there are enough candidates
    Work_budget budget;
};

// A Parse_state is one record of a reading: an element of the grammar, and where its text begins.
//
// The records of a reading form a tree in pre-order, with the root at 0. The children of a symbol
// that was read by an alternative are followed by one more, which marks the end of their text.
struct Parse_state {
    static constexpr std::size_t none = static_cast<std::size_t>(-1);

    const State* state = nullptr;             // null for the root and for an end mark
    const Alternative* alternative = nullptr; // by which the children were read, if there are any
    Parser_input* input = nullptr;
    std::size_t position = 0;
    std::size_t parent = 0;
    std::size_t end = none; // the record behind this one and its children
    std::size_t depth = 0;

    Separator_mode separator_mode = Separator_mode::unset; // that the text before has left
    const Charset* charset = nullptr;                      // of further separators; may be null
    Search_context* context = nullptr;                     // takes the values that are found
};

// A Row_unbinder makes a row forget its record and its candidate when a scope ends.
template <class Row>
class Row_unbinder {
public:
    explicit Row_unbinder(Row& row) : row_(row) {}
    Row_unbinder(const Row_unbinder&) = delete;
    Row_unbinder& operator=(const Row_unbinder&) = delete;
    ~Row_unbinder() { row_.set_data(nullptr, nullptr); }

private:
    Row& row_;
};

} // namespace Vorl_runtimecore::Geocoding

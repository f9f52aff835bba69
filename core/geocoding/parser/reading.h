#pragma once

#include "core/geocoding/parser/result_matcher.h"

namespace Vorl_runtimecore::Geocoding {

// A Reading is one way in which the grammar covers a request's whole input, and turns it into
// candidates.
//
// The value of a symbol is computed by the evaluator of its alternative, from the values of that
// alternative's elements and from the candidates of named searches. Each is computed once.
class Reading {
public:
    Reading(Parse_request& request, std::span<const Parse_state> records)
        : request_(request), records_(records) {}

    // Adds the candidates in the value of the root symbol to the request's results.
    void process_parse_result();

    // The value of an element of the alternative at a record, or else its text. Elements are
    // numbered from 1; false when there is no such one.
    bool get_parsed_terminal(std::size_t record, std::size_t number, Variant& out);

    // `raw` candidates keep the values and the geometry of their records. Throws
    // Internal_error_exception for a search that this reading has not opened.
    const std::vector<std::shared_ptr<Candidate>>& get_candidates(const std::string& name,
                                                                  bool raw);

private:
    // Null for a record without a value.
    const Variant* get_node_result_(std::size_t record);
    const Variant& evaluate_(std::size_t record, Result_evaluator& evaluator);
    void format_candidate_(Candidate& candidate, const Result_evaluator& evaluator);
    std::wstring text_of_(std::size_t record) const;

    // The children of a record that count for the score in one named search.
    std::vector<Result_node> generate_parse_result_tree_(std::size_t parent,
                                                         std::string_view search,
                                                         const Charset* separators);
    void initialize_field_(Result_node& node, std::size_t record, const Charset* separators);

    void generate_search_candidates_(Named_search& search, bool raw);
    double prepare_optimistic_search_(Search_context& context, const Result_matcher& matcher);
    void score_record_(const std::shared_ptr<Database_record>& record, bool raw,
                       Result_matcher& matcher, Candidate& candidate);
    bool keep_candidate_(const std::shared_ptr<Candidate>& candidate, bool raw,
                         Parser_results_array& results);

    Parse_request& request_;
    std::span<const Parse_state> records_;
    std::map<std::size_t, Variant> results_; // by record
    std::set<const Named_search*> generated_;
};

// A Parser_property_set is what an evaluator sees of a reading: "_1" is the first element of its
// alternative, ".name" the candidates of a named search, and "..name" the same in raw form.
class Parser_property_set final : public Property_set {
public:
    Parser_property_set(Reading& reading, std::size_t record)
        : reading_(reading), record_(record) {}

    bool get_property(const std::string& name, Variant& out) override;

    // What is set here is listed, but not answered. A name that begins with "_" throws
    // Internal_error_exception.
    void set_property(const std::string& name, Variant value) override;
    void get_property_keys(std::vector<std::string>& out) const override {
        written_.get_property_keys(out);
    }

private:
    Reading& reading_;
    std::size_t record_;
    Property_set_impl written_;
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/parser/parse_request.h"

namespace Vorl_runtimecore::Geocoding {

// An Input_value_struct is one variant of a typed text.
struct Input_value_struct {
    std::wstring text;
    Variant flags; // an array that says of each character whether a synonym has put it there
};

// A Result_node is a part of a reading that counts for the score: the text of a data field, or a
// group of such parts.
struct Result_node {
    bool is_field() const { return symbol->data_field_index != Symbol::no_index; }

    // Takes the text of a field. The members of `separators`, which may be null, become blanks.
    void initialize(std::wstring_view typed, const Charset* separators, bool with_variants);

    const Symbol* symbol = nullptr;
    double weight = 0;
    std::vector<Result_node> children{};

    std::wstring text{};
    std::vector<Input_value_struct> input_variants{};
    const Terminal_dictionary* dictionary = nullptr;
    const Terminal_dictionary::Values* values = nullptr; // that the dictionary has for the text
};

// A Result_matcher scores records against one reading.
//
// A field that matches perfectly counts 1, one that matches by two thirds 0, and one that does not
// match -2. A group counts the weighted mean of its parts, or 1 when it has none.
class Result_matcher {
public:
    Result_matcher(std::vector<Result_node> nodes, Virtual_row& row, Work_budget& budget)
        : nodes_(std::move(nodes)), row_(row), budget_(budget) {}

    const std::vector<Result_node>& nodes() const { return nodes_; }

    // Scores the record that the row is bound to, and appends how each field did. A reading without
    // anything to score gives 0.
    double get_score(std::vector<Candidate::Component_score_info>& components);

private:
    std::optional<double> score_siblings_(std::vector<Result_node>& nodes,
                                          std::vector<Candidate::Component_score_info>& components);
    Candidate::Component_score_info score_field_(Result_node& node);
    double match_with_virtual_field_(std::wstring_view text, Variant flags, Data_field& field);

    std::vector<Result_node> nodes_;
    Virtual_row& row_;
    Work_budget& budget_;
};

// An Optimistic_matcher estimates what each searched field can add to the score of a reading, so
// that a search for the best candidates alone can pass over hopeless values.
class Optimistic_matcher {
public:
    explicit Optimistic_matcher(const std::vector<Result_node>& nodes) { add_fields_(nodes); }

    // Adds a field whose values come from a dictionary.
    void add_context_element(std::size_t field_id) { context_elements_.push_back(field_id); }

    // Gives the share of each context element in the weight of all fields, and that of the rest.
    void get_field_weights(std::vector<double>& weights, double& non_context_share) const;

private:
    void add_fields_(const std::vector<Result_node>& nodes);

    std::vector<const Result_node*> fields_;
    std::vector<std::size_t> context_elements_;
};

} // namespace Vorl_runtimecore::Geocoding

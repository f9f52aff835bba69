/*
 * Turns the records of one parse into scored candidates. Work runs on demand from the root symbol:
 * an evaluator asks for properties, Parser_property_set passes these back to the Reading, and that
 * may evaluate further records or run a named search. A search builds a tree of the parts that
 * count, lets a Result_matcher score each record it visits against it, and keeps candidates in the
 * results of that search. Values stay in results_ and searches in generated_, so nothing is
 * computed twice, while the budget, the best score and the stop flag belong to the request and
 * carry over between searches.
 */
#include "core/geocoding/parser/reading.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/grammar/result_evaluator.h"
#include "core/geocoding/parser/envelope_filter.h"
#include "core/geocoding/plugins/plugin_factory.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr std::size_t root_symbol_record = 1;

// A value may be a candidate, or a list with candidates in it.
template <class Visit>
void for_each_candidate(const Variant& value, Visit visit) {
    const bool is_list = value.type() == Variant::Variant_type::array;
    // A single value is viewed as a span of length one, so that both shapes share the loop.
    for (const Variant& item : is_list ? std::span(value.items()) : std::span(&value, 1)) {
        if (item.type() == Variant::Variant_type::candidate && item.candidate())
            visit(item.candidate());
    }
}

// A state without a named search belongs to all of them. Leading dots do not count, so ".abc" and
// "..abc" both compare as "abc".
bool belongs_to_other_search(const State& state, std::string_view search) {
    std::string_view name = state.named_search;
    // For a name that is empty or all dots the search gives npos, which the minimum turns into the
    // length that remove_prefix allows.
    name.remove_prefix(std::min(name.find_first_not_of('.'), name.size()));
    return !state.named_search.empty() && !Common::Ascii::equals_ignoring_case(name, search);
}

} // namespace

void Reading::process_parse_result() {
    request_.budget.spend(records_.size());
    const Variant* value = nullptr;
    try {
        value = get_node_result_(root_symbol_record);
    } catch (const Invalid_coordinate_exception&) {
        // The numbers are no place on Earth; another reading may take them for something else.
    }
    // Comes before the early return, so that a reading without a value gives up its intermediate
    // result too. The value itself lies in results_.
    request_.search_contexts.dispose_intermediate_result();
    if (!value)
        return;

    Parser_results_array& results = request_.results;
    bool has_grown = false;
    for_each_candidate(*value, [&](const std::shared_ptr<Candidate>& candidate) {
        // Asked anew for each candidate, since the one before may have been added. With a maximum
        // of 20, the list counts as full from 21 results on.
        const bool full = results.size() > request_.setup.max_candidates;
        has_grown |= results.push_back(candidate, request_.best_only, full);
    });
    // Removing duplicates goes over the whole list, and is charged for it, so it is left out when
    // nothing was added.
    if (has_grown) {
        request_.budget.spend(10 * results.size());
        results.remove_duplicates(!request_.best_only);
    }
}

bool Reading::get_parsed_terminal(std::size_t record, std::size_t number, Variant& out) {
    std::size_t element = record + 1;
    // Siblings are chained by `end`, which is the index of the next one. For record 4 and number
    // 3, with ends 9 and 12, the element goes from 5 to 9 to 12. A record without a state closes
    // the chain.
    for (; records_[element].state && number > 1; --number)
        element = records_[element].end;
    if (!records_[element].state)
        return false;
    const Variant* value = get_node_result_(element);
    out = value ? *value : Variant(text_of_(element));
    return true;
}

const std::vector<std::shared_ptr<Candidate>>& Reading::get_candidates(const std::string& name,
                                                                       bool raw) {
    Named_search* search = request_.search_contexts.find_named_search(name);
    if (!search)
        throw Common::Internal_error_exception("", Common::Library::geocoding);
    // The search is marked before it runs, so a search that finds nothing is not run again. The
    // `raw` of the first call is the one that counts.
    if (generated_.insert(search).second)
        generate_search_candidates_(*search, raw);
    return search->results->candidates();
}

// An alternative of one element, without an evaluator, has the value of that element.
const Variant* Reading::get_node_result_(std::size_t record) {
    // The first element of an alternative directly follows its record, hence the step by one. A
    // terminal, or an alternative of several elements without an evaluator, gives null, and
    // get_parsed_terminal then falls back to the text.
    for (; const Alternative* alternative = records_[record].alternative; ++record) {
        if (alternative->evaluator)
            return &evaluate_(record, *alternative->evaluator);
        if (alternative->states.size() != 1)
            break;
    }
    return nullptr;
}

const Variant& Reading::evaluate_(std::size_t record, Result_evaluator& evaluator) {
    // The evaluator may come back for other records, which adds entries while `entry` is in use.
    // This relies on std::map, whose iterators and references survive insertion.
    const auto [entry, is_new] = results_.try_emplace(record);
    if (is_new) {
        request_.budget.spend(Work_budget::record);
        Parser_property_set properties(*this, record);
        entry->second = evaluator.evaluate(properties);
        // Done once, when the value is new. If an outer evaluator passes the same candidate on, it
        // is formatted again there with the type and formatter of that one.
        for_each_candidate(entry->second, [&](const std::shared_ptr<Candidate>& candidate) {
            format_candidate_(*candidate, evaluator);
        });
    }
    return entry->second;
}

void Reading::format_candidate_(Candidate& candidate, const Result_evaluator& evaluator) {
    request_.budget.spend(Work_budget::record);
    candidate.set_virtual_row(request_.setup.query_processor);
    if (!evaluator.address_type().empty())
        candidate.set_property("Addr_type", Variant(evaluator.address_type()));
    if (evaluator.formatter())
        evaluator.formatter()->format_candidate(candidate);
}

// The text of a symbol may run through several inputs.
std::wstring Reading::text_of_(std::size_t record) const {
    std::wstring text;
    // Each record adds what was consumed up to the next one, so positions 4, 4, 9 add nothing and
    // then five characters. The last step reads the record at `end`, which must therefore exist.
    for (std::size_t i = record; i < records_[record].end; ++i) {
        const Parse_state& from = records_[i];
        const Parse_state& to = records_[i + 1];
        // Positions on both sides of a switch are not compared. The switch leaves one blank
        // instead, unless there is no text yet.
        if (from.state && from.state->symbol->kind == Symbol_kind::input_switch) {
            if (!text.empty())
                text += L' ';
        } else if (from.position < from.input->size()) {
            text.append(from.input->text(), from.position, to.position - from.position);
        }
    }
    return text;
}

std::vector<Result_node> Reading::generate_parse_result_tree_(std::size_t parent,
                                                              std::string_view search,
                                                              const Charset* separators) {
    std::vector<Result_node> nodes;
    bool active = true;
    // Goes from sibling to sibling, so a part that is skipped takes everything below it along.
    for (std::size_t i = parent + 1; const State* state = records_[i].state; i = records_[i].end) {
        if (state->symbol->kind == Symbol_kind::input_switch) {
            // Holds for the siblings that follow, until the next switch.
            active = request_.setup.configuration->multiline_fields.at(state->input_index).active;
            continue;
        }
        if (!active || belongs_to_other_search(*state, search))
            continue;
        Result_node node{state->symbol, state->weight};
        // A field takes the text of its whole range and gets no children. A group hands down its
        // own charset, or else the inherited one. A group that ends up empty is still added, and
        // counts as a full match in the score.
        if (node.is_field())
            initialize_field_(node, i, separators);
        else if (records_[i].alternative)
            node.children = generate_parse_result_tree_(
                i, search, state->charset ? &*state->charset : separators);
        else
            continue;
        nodes.push_back(std::move(node));
    }
    return nodes;
}

void Reading::initialize_field_(Result_node& node, std::size_t record, const Charset* separators) {
    const std::wstring text = text_of_(record);
    // `typed` is a view into `text`, which has to live as long as it is used.
    std::wstring_view typed = trim_left(text);

    // A symbol that was matched as a whole has passed over the separators before it.
    const Charset* skipped = records_[record].alternative ? nullptr : records_[record].charset;
    // Blanks and separators may alternate: with '-' and ',' in the charset, "-, 12" becomes ", 12"
    // and then "12".
    while (skipped && !typed.empty() && skipped->contains(typed.front()))
        typed = trim_left(typed.substr(1));

    node.initialize(typed, separators, !request_.exact);
    // Ten characters with four variants cost 50.
    request_.budget.spend(typed.size() * (1 + node.input_variants.size()));
    // Has to follow initialize, which sets the text itself. The dictionary values and the variants
    // still come from what was typed.
    if (const Variant* value = get_node_result_(record))
        node.text = value->to_wstring();
}

void Reading::generate_search_candidates_(Named_search& search, bool raw) {
    Search_context& context = *search.context;
    request_.budget.spend(Work_budget::record_search);
    if (!context.prepare_context())
        return;

    // Most readings find no record, and need no tree.
    const bool optimistic = request_.best_only && !raw;
    // Without a score limit the context can be asked at once, and the tree is built only if it has
    // something. An optimistic search needs the tree first, because the weights and the limit must
    // be set before the context is asked.
    if (!optimistic && !context.finilize_intermediate_result())
        return;
    Virtual_row_impl& row = *request_.setup.query_processor;
    Result_matcher matcher(generate_parse_result_tree_(root_symbol_record, search.name, nullptr),
                           row, request_.budget);
    if (optimistic) {
        context.set_score_limit(prepare_optimistic_search_(context, matcher));
        if (!context.finilize_intermediate_result())
            return;
    }

    const Envelope_filter filter(request_.search_extent.get(),
                                 request_.setup.configuration->spatial_reference.get());
    // Lives until the function ends, and so covers the early returns below, after which the shared
    // row must not stay bound to the local candidate.
    const Row_unbinder unbinder(row);
    auto candidate = std::make_shared<Candidate>();
    // The context has already been finalized once above, so the first round has its cursor; each
    // further success brings another.
    do {
        const std::shared_ptr<Record_cursor> cursor = context.get_result(request_.search_extent);
        cursor->reset();
        for (std::shared_ptr<Database_record> record; cursor->next(record);) {
            // Comes before the filter, which needs the geometry of the candidate for this record.
            score_record_(record, raw, matcher, *candidate);
            if (!filter.has_envelope() || filter.filter(*candidate->get_geometry())) {
                // A kept candidate is shared with the results and must not be written again, so
                // the next record gets a new one. Otherwise the old one is reused.
                if (keep_candidate_(candidate, raw, *search.results))
                    candidate = std::make_shared<Candidate>();
                if (request_.stop)
                    return;
            }
            // Tested after the record, so even a spent budget lets a search look at one.
            if (request_.budget.is_spent())
                return;
        }
    } while (context.finilize_intermediate_result());
}

// Gives the context its weights, and returns the score that its values must reach.
double Reading::prepare_optimistic_search_(Search_context& context, const Result_matcher& matcher) {
    Optimistic_matcher optimist(matcher.nodes());
    std::int32_t field_id = 0;
    double score = 0;
    for (std::size_t i = 0; context.get_context(i, &field_id, &score); ++i)
        optimist.add_context_element(field_id);

    std::vector<double> weights;
    double non_context_share = 0;
    optimist.get_field_weights(weights, non_context_share);
    context.set_context_weights(weights);
    // Fields outside the context are taken to match perfectly. With a best score of 0.9 and a
    // share of 0.3 for them, the context must bring at least 0.6.
    return request_.best_score - non_context_share;
}

// The candidate may have served for another record that was not kept.
void Reading::score_record_(const std::shared_ptr<Database_record>& record, bool raw,
                            Result_matcher& matcher, Candidate& candidate) {
    const std::shared_ptr<Virtual_row_impl>& row = request_.setup.query_processor;
    request_.budget.spend(Work_budget::record);
    // Clears what the previous record left behind; the rest is overwritten below.
    candidate.clear_values();
    candidate.set_text({});
    candidate.get_component_scores()->clear();

    // The matcher reads the fields through the row, so the row must be bound before the score is
    // taken.
    row->set_data(record, &candidate);
    candidate.set_score(matcher.get_score(*candidate.get_component_scores()));
    request_.best_score = std::max(request_.best_score, candidate.get_score());

    candidate.use_original_values(raw);
    candidate.set_virtual_row(row);
    if (const auto& ranking = request_.setup.configuration->mapping_schema.ranking_strategy)
        ranking->calculate_rank(record.get(), candidate);
    candidate.set_original_record(record);
    candidate.set_record(raw ? record : row);
}

// Also decides whether the request has enough.
bool Reading::keep_candidate_(const std::shared_ptr<Candidate>& candidate, bool raw,
                              Parser_results_array& results) {
    // Raw candidates are neither limited nor compared with the best, and leave the stop flag as it
    // is.
    if (raw)
        return results.push_back(candidate, false, false);

    const Parser_setup& setup = request_.setup;
    // Fullness is that of the whole request, whereas the counts below are those of this search.
    const bool full = request_.results.size() > setup.max_candidates;
    const bool kept = results.push_back(candidate, request_.best_only, full);
    // For the best alone, a candidate below 1 ends the search once two perfect ones are there.
    // Otherwise both limits must be reached: with 5 perfect and 20 in all, 5 perfect ones among 19
    // go on.
    request_.stop = request_.best_only ? candidate->get_score() < 1 && results.perfect_count() > 1
                                       : results.perfect_count() >= setup.max_perfect_candidates &&
                                             results.size() >= setup.max_candidates;
    return kept;
}

bool Parser_property_set::get_property(const std::string& name, Variant& out) {
    if (name.starts_with('.')) {
        const bool raw = name.starts_with("..");
        const auto& candidates = reading_.get_candidates(name.substr(raw ? 2 : 1), raw);
        out = Variant(std::vector<Variant>(candidates.begin(), candidates.end()));
        return true;
    }
    // "_3" asks for the third element. The lower bound is tested while the number is still signed,
    // since a negative one would turn into a huge unsigned index.
    std::int32_t number = 0;
    return name.starts_with('_') &&
           Common::String_utils::str_to_int32(std::string_view(name).substr(1), number) != 0 &&
           number >= 1 && reading_.get_parsed_terminal(record_, number, out);
}

void Parser_property_set::set_property(const std::string& name, Variant value) {
    if (name.starts_with('_'))
        throw Common::Internal_error_exception("", Common::Library::geocoding);
    written_.set_property(name, std::move(value));
}

} // namespace Vorl_runtimecore::Geocoding

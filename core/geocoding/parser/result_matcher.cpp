/*
 * Scores database records against the tree of a reading, and works out beforehand how much each
 * searched field can add. The text of a field is prepared once, as dictionary values or as synonym
 * variants, and then compared with the stored value of record after record through the bound row.
 * Scores are gathered from the fields up through the groups as weighted means. Scoring also
 * changes the tree, because a variant that matched perfectly moves to the front.
 */
#include "core/geocoding/parser/result_matcher.h"

#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/plugins/score_calculator.h"

#include <cmath>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Runs of blanks and separators shrink to one blank, and none is left at either end. With '-' and
// ',' as separators, "-12, Main-St," becomes "12 Main St".
std::wstring with_separators_as_blanks(std::wstring_view text, const Charset& separators) {
    std::wstring result;
    for (const wchar_t character : text) {
        if (character != L' ' && !separators.contains(character))
            result += character;
        else if (!result.empty() && result.back() != L' ')
            result += L' ';
    }
    if (result.ends_with(L' '))
        result.pop_back();
    return result;
}

Input_value_struct input_value_of(const Parser_input& input) {
    std::vector<Variant> flags;
    flags.reserve(input.size());
    for (const std::uint8_t flag : input.flags())
        flags.emplace_back(flag != 0);
    return {input.text(), Variant(std::move(flags))};
}

// Two words of a terminal dictionary are the same when they belong to one category.
bool is_same_terminal(const Result_node& node, Data_field& field) {
    std::wstring stored;
    if (!field.get_text(stored))
        return false;
    // Equal texts match even when the dictionary does not know them.
    if (equals_ignoring_case(trim_left(stored), node.text))
        return true;
    // Null `values` mean that the typed text is not in the dictionary, so there is no category to
    // share.
    const auto* categories = node.values ? node.dictionary->find(trim_left(stored)) : nullptr;
    return categories && std::ranges::any_of(*categories, [&](const Symbol* category) {
               return category && std::ranges::count(*node.values, category) != 0;
           });
}

} // namespace

void Result_node::initialize(std::wstring_view typed, const Charset* separators,
                             bool with_variants) {
    text = separators ? with_separators_as_blanks(typed, *separators) : std::wstring(typed);
    // The symbol's own dictionary goes before that of its base symbol.
    dictionary = symbol->dictionary.get();
    if (!dictionary && symbol->base_symbol)
        dictionary = symbol->base_symbol->dictionary.get();

    if (dictionary) {
        // A field with a dictionary gets no variants, as it is compared by category instead.
        values = dictionary->find(text);
    } else if (symbol->synonyms && with_variants) {
        Parser_input input(text, true);
        {
            // Each step rewrites `input` in place, so every variant has to be copied out before
            // the next. The block ends the life of `variants` before `input` is read again for the
            // typed text.
            Text_variants variants(input, 0, *symbol->synonyms, separators,
                                   Text_variants::Option::all_synonyms);
            while (variants.get_next())
                input_variants.push_back(input_value_of(input));
        }
        // The text as it was typed may be among those that were left out.
        if (input_variants.size() == Text_variants::max_variants)
            input_variants.insert(input_variants.begin(), input_value_of(input));
    }
}

double Result_matcher::get_score(std::vector<Candidate::Component_score_info>& components) {
    const double score = score_siblings_(nodes_, components).value_or(0);
    // Keeps infinities and NaN out of the best score and the comparisons of candidates.
    return std::isfinite(score) ? score : 0;
}

// Empty when the weights add up to zero, which also avoids the division. An outer group takes that
// as 1, get_score as 0.
std::optional<double>
Result_matcher::score_siblings_(std::vector<Result_node>& nodes,
                                std::vector<Candidate::Component_score_info>& components) {
    double weighted_sum = 0, weight_sum = 0;
    for (Result_node& node : nodes) {
        budget_.spend(Work_budget::parse_step);
        if (node.is_field()) {
            components.push_back(score_field_(node));
            // Stretches 0 to 1 into -2 to 1, while the component keeps the plain score. A field of
            // weight 3 with score 1 and one of weight 1 with score 0.5 give (3 - 0.5) / 4 = 0.625.
            weighted_sum += (3 * components.back().score - 2) * node.weight;
        } else {
            weighted_sum += score_siblings_(node.children, components).value_or(1) * node.weight;
        }
        weight_sum += node.weight;
    }
    return weight_sum != 0 ? std::optional(weighted_sum / weight_sum) : std::nullopt;
}

Candidate::Component_score_info Result_matcher::score_field_(Result_node& node) {
    Data_field& field = *row_.get_data_field(node.symbol->data_field_index);
    const Symbol& named = node.symbol->base_symbol ? *node.symbol->base_symbol : *node.symbol;
    const auto component = [&](const std::wstring& text, double score) {
        return Candidate::Component_score_info{named.name.c_str(), text, score, node.weight};
    };
    // All or nothing: the bool becomes 1 or 0.
    if (node.dictionary)
        return component(node.text, is_same_terminal(node, field));
    if (node.input_variants.empty())
        return component(node.text, match_with_virtual_field_(node.text, Variant(), field));

    std::vector<Input_value_struct>& variants = node.input_variants;
    std::size_t best = 0;
    double best_score = 0;
    for (std::size_t i = 0; i < variants.size(); ++i) {
        // The first variant is tried even on a spent budget, so that the field gets a score.
        if (i > 0 && budget_.is_spent())
            break;
        const double score = match_with_virtual_field_(variants[i].text, variants[i].flags, field);
        if (score == 1) {
            // The next record is likely to have the same value.
            std::swap(variants[0], variants[i]);
            return component(variants[0].text, 1);
        }
        // Among equals the earlier variant stays. If none scores above 0, the first one is
        // reported with 0.
        if (score > best_score) {
            best = i;
            best_score = score;
        }
    }
    return component(variants[best].text, best_score);
}

double Result_matcher::match_with_virtual_field_(std::wstring_view text, Variant flags,
                                                 Data_field& field) {
    // The counter runs on for the whole thread, so the difference is the work of this one call.
    const std::uint64_t cells_before = Advanced_score_calculator::get_work_on_this_thread();
    double score = 0;
    const bool scores_itself = field.score(text, std::move(flags), score);
    budget_.spend(Work_budget::scoring(
        text.size(), Advanced_score_calculator::get_work_on_this_thread() - cells_before));
    if (scores_itself)
        return score;
    // The field has no scoring of its own, so only equality counts, as 1 or 0.
    std::wstring stored;
    return field.get_text(stored) && equals_ignoring_case(trim_left(stored), trim_left(text));
}

void Optimistic_matcher::add_fields_(const std::vector<Result_node>& nodes) {
    for (const Result_node& node : nodes) {
        // Stores pointers into the tree, which must stay alive and unchanged while the matcher is
        // in use.
        if (node.is_field())
            fields_.push_back(&node);
        else
            add_fields_(node.children);
    }
}

void Optimistic_matcher::get_field_weights(std::vector<double>& weights,
                                           double& non_context_share) const {
    double total = 0;
    non_context_share = 0;
    for (const Result_node* field : fields_) {
        total += field->weight;
        // Fields and context elements are paired by dictionary id. With weights 5, 3 and 2, of
        // which only the first is in the context, the rest has a share of 0.5.
        if (std::ranges::count(context_elements_, field->symbol->dictionary_id) == 0)
            non_context_share += field->weight;
    }
    if (total > 0)
        non_context_share /= total;

    weights.clear();
    // One weight for each element, in the order in which they were added, as the context gets them
    // by position. An element without a field in the reading gets 0 to keep its place.
    for (const std::size_t field_id : context_elements_) {
        const auto field = std::ranges::find(
            fields_, field_id, [](const Result_node* node) { return node->symbol->dictionary_id; });
        weights.push_back(field != fields_.end() && total > 0 ? (*field)->weight / total : 0);
    }
}

} // namespace Vorl_runtimecore::Geocoding

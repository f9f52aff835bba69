/*
 * Turns filters, keywords and a search text into a WHERE clause with bound values, and serves the
 * names and keywords that the provider finds in pages. Two results are remembered: the names for
 * the last text, and the ranked keywords. A change of the criteria must be followed by
 * `on_criteria_changed_`, or pages would come from outdated results. The provider is queried under
 * its lock.
 */
#include "core/cim_rule_engine/dictionary_search.h"

#include "core/common/ascii.h"

#include <stdexcept>

namespace Vorl_runtimecore::Cim_rule_engine {

namespace {

// The joint goes in front of each condition but the first, so callers need not track whether one
// came before.
void join_condition(std::string& conditions, std::string_view joint, const std::string& condition) {
    if (!conditions.empty())
        conditions += joint;
    conditions += condition;
}

// No character of the text is a wildcard.
std::string containing_condition(const std::string& field, std::string_view text, Texts& values) {
    // "50%" becomes the pattern "%50\%%": the outer signs match anything, the escaped one only
    // itself.
    std::string pattern = "%";
    for (const char c : text) {
        if (c == '%' || c == '_' || c == '\\')
            pattern += '\\';
        pattern += c;
    }
    values.push_back(pattern + '%');
    return field + R"( LIKE ? ESCAPE '\')";
}

// Both ends are cut to the list: of 98 entries, start 95 and count 10 give the last 3, while start
// 200 or a negative count gives none.
Texts page_of(const Texts& all, int start, int count) {
    if (start < 0)
        throw std::out_of_range("A page cannot start before the first entry.");
    const auto first = std::min<std::ptrdiff_t>(start, std::ssize(all));
    const auto size = std::clamp<std::ptrdiff_t>(count, 0, std::ssize(all) - first);
    return {all.begin() + first, all.begin() + first + size};
}

} // namespace

// Question marks are bound by position, so each value is appended in the order its mark appears.
// Categories A and B with the keyword x give `CATEGORY IN (?, ?) AND TAGS LIKE ? ESCAPE '\'` and
// the values A, B and %x%.
std::string Search_parameters::get_where_clause(Texts& values) const {
    std::string clause;
    for (const auto& [name, wanted] : filters) {
        std::string list;
        for (const std::string& value : wanted) {
            join_condition(list, ", ", "?");
            values.push_back(value);
        }
        // CLASS holds an ID while the filter holds names, so a subquery translates them.
        join_condition(clause, " AND ",
                       name == filter_geometry_type
                           ? "CLASS IN (SELECT ID FROM CLASSES WHERE NAME IN (" + list + "))"
                           : "CATEGORY IN (" + list + ")");
    }
    for (const std::string& keyword : keywords)
        join_condition(clause, " AND ", containing_condition(field_item_tags, keyword, values));
    return clause;
}

Texts Dictionary_search::search(const std::string& text) const {
    Texts values;
    std::string where = parameters_.get_where_clause(values);
    // Leaves out items without a key, and makes sure that "WHERE " is followed by a condition.
    join_condition(where, " AND ", "LENGTH(Key) > 0");
    if (!text.empty())
        join_condition(where, " AND ", containing_condition(field_item_name, text, values));
    const auto lock = provider_->lock();
    return provider_->get_symbol_names("WHERE " + where, std::move(values));
}

bool Dictionary_search::search(const std::string& text, int start, int count, Texts& names) {
    // `last_text_` starts empty, so a first search for the empty text is noticed only because
    // `results_` is unset.
    if (!results_ || text != last_text_) {
        results_ = search(text);
        last_text_ = text;
    }
    names = page_of(*results_, start, count);
    // With 25 names, start 20 and count 10 put 5 into `names` and give false.
    return start < std::ssize(*results_) && std::ssize(names) >= count;
}

// `all_keywords_` stays, since it does not depend on the criteria.
void Dictionary_search::on_criteria_changed_() {
    results_.reset();
    top_keywords_.reset();
}

void Dictionary_search::clear() {
    parameters_.clear();
    on_criteria_changed_();
}

Texts Dictionary_search::valid_values_for_filter(std::string_view name) const {
    const auto lock = provider_->lock();
    if (name.find(filter_geometry_type) != name.npos)
        return provider_->get_unique_attribute_list("SELECT NAME FROM CLASSES");
    if (name.find(filter_category) != name.npos)
        return provider_->get_unique_attribute_list(field_item_category);
    return {};
}

void Dictionary_search::add_filter(const std::string& name, const std::string& value) {
    if (value.empty() || std::ranges::count(available_filters(), name) == 0 ||
        std::ranges::count(valid_values_for_filter(name), value) == 0)
        return;
    parameters_.filters[name].push_back(value);
    on_criteria_changed_();
}

void Dictionary_search::remove_filter(const std::string& name, const std::string& value) {
    const auto filter = parameters_.filters.find(name);
    if (filter == parameters_.filters.end())
        return;
    // Takes out each copy, as `add_filter` may have stored the same value more than once.
    std::erase(filter->second, value);
    // A filter left without values is erased, since its `IN ()` would match no symbol.
    if (value.empty() || filter->second.empty())
        parameters_.filters.erase(filter);
    on_criteria_changed_();
}

Texts Dictionary_search::available_keywords(int start, int count) {
    if (!top_keywords_) {
        Texts values;
        const std::string where = parameters_.get_where_clause(values);
        const std::string select =
            "SELECT TAGS FROM ITEMS" + (where.empty() ? where : " WHERE " + where);
        const auto lock = provider_->lock();
        Texts words;
        // Equal TAGS texts come back once, so the ranking counts words over distinct texts, not
        // over symbols.
        for (const std::string& tags : provider_->get_unique_attribute_list(select, values))
            for (const std::string& word : split(tags, ';'))
                words.emplace_back(Common::Ascii::trim_left(word));
        top_keywords_ = quash_like_lucene_(std::move(words));
    }
    return page_of(*top_keywords_, start, count);
}

const Texts& Dictionary_search::all_available_keywords() {
    if (!all_keywords_.empty())
        return all_keywords_;
    std::set<std::string> sorted;
    const auto lock = provider_->lock();
    for (const std::string& tags : provider_->get_unique_attribute_list(field_item_tags)) {
        const Texts words = split(tags, ';');
        // Written as `i + 1 <` because `size() - 1` would wrap around for an empty text.
        for (std::size_t i = 0; i + 1 < words.size(); ++i)
            sorted.emplace(Common::Ascii::trim_left(words[i]));
    }
    sorted.erase("");
    all_keywords_.assign(sorted.begin(), sorted.end());
    return all_keywords_;
}

void Dictionary_search::add_keyword(const std::string& keyword) {
    // `second` is false for a keyword already applied, and then the remembered results are kept.
    if (!keyword.empty() && parameters_.keywords.insert(keyword).second)
        on_criteria_changed_();
}

void Dictionary_search::remove_keyword(const std::string& keyword) {
    if (parameters_.keywords.erase(keyword))
        on_criteria_changed_();
}

Texts Dictionary_search::split(std::string_view text, char separator) {
    Texts pieces;
    // "a;;b;" gives "a", "" and "b": the step past the final separator reaches the end of the
    // text, which ends the loop.
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find(separator, start), text.size());
        pieces.emplace_back(text.substr(start, end - start));
        start = end + 1;
    }
    return pieces;
}

Texts Dictionary_search::quash_like_lucene_(Texts words) {
    if (words.size() < 2)
        return words;
    std::map<std::string, int> counts;
    for (std::string& word : words)
        if (!word.empty())
            ++counts[std::move(word)];
    words.clear();
    for (const auto& [word, count] : counts)
        words.push_back(word);
    // The map yields the words in byte order, and the stable sort keeps that order among equal
    // counts: b, a, b, c gives b, a, c.
    std::ranges::stable_sort(words, std::greater(),
                             [&](const std::string& word) { return counts.at(word); });
    return words;
}

} // namespace Vorl_runtimecore::Cim_rule_engine

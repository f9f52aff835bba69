/*
 * Combines the values found for several fields into the records that have them together. After
 * start(), each push_context() adds values for a field and pop_context() undoes the latest push.
 * prepare_context() then picks the index structures that cover those fields. Each
 * finilize_intermediate_result() moves on to the next combination of values that has records, and
 * get_result() exposes those through a cursor. Positions, the exhausted flag and the intermediate
 * result carry over from call to call.
 */
#include "core/geocoding/search/search_context.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Data without a table of its records does not say how many there are.
constexpr std::uint32_t max_records_without_table = 1 << 24;

template <class Link>
std::vector<std::uint32_t> fields_of_link(const Link& link) {
    std::vector<std::uint32_t> fields(link.num_fields());
    for (std::size_t i = 0; i < fields.size(); ++i)
        fields[i] = link.get_field(i);
    return fields;
}

// Of the relationships or level-two dictionaries that `get` gives, this finds the first that has
// the most of the wanted fields, and then the fewest others. Null when none has any.
template <class Get>
auto find_best_cover(std::size_t count, Get get, std::span<const std::uint32_t> wanted) {
    decltype(get(0)) best;
    std::ptrdiff_t best_covered = 0;
    for (std::size_t i = 0; i < count; ++i) {
        auto link = get(i);
        const std::vector<std::uint32_t> fields = fields_of_link(*link);
        const std::ptrdiff_t covered = std::ranges::count_if(
            wanted, [&](std::uint32_t id) { return std::ranges::count(fields, id) > 0; });
        // With fields 1 and 2 wanted, and links over {1}, {1, 2, 3} and {1, 2}, the second beats
        // the first by covering both, and the third wins the tie by having fewer fields. On a full
        // tie the earlier link stays.
        if (covered > best_covered ||
            (best && covered == best_covered && fields.size() < best->num_fields())) {
            best = std::move(link);
            best_covered = covered;
        }
    }
    return best;
}

} // namespace

void Search_context_impl::Context_item::update_best_scores() {
    double best = -HUGE_VAL;
    for (auto value = results.rbegin(); value != results.rend(); ++value)
        value->best_from_here = best = std::fmax(best, value->score);
}

void Search_context_impl::initialize(std::shared_ptr<Data_manager> data) {
    // The cursor marks the context as initialized. It is dropped first and set again only when the
    // data has been read, so an exception in between leaves the context plainly uninitialized.
    cursor_.reset();
    auto cursor = std::make_shared<Record_cursor_impl>();
    if (!data)
        data = std::make_shared<Data_manager_impl>();
    cursor->initialize(*data);
    const auto table = data->get_relationship_reverse(0);
    record_count_ = table ? table->num_records() : max_records_without_table;
    data_ = std::move(data);
    cursor_ = std::move(cursor);
    relationship_.reset();
    // start() clears the state of an earlier search, but the browser it creates is dropped again,
    // so callers must call start() themselves before pushing values.
    start();
    intermediate_result_.reset();
}

void Search_context_impl::start() {
    require_initialized_();
    score_limit_ = -1;
    items_.clear();
    undo_stack_.clear();
    exhausted_ = false;
    // A new browser is created instead of emptying the old one, which the cursor may still be
    // reading.
    intermediate_result_ = std::make_shared<Search_browser_simple>();
}

void Search_context_impl::push_context(std::shared_ptr<Search_browser> values,
                                       std::uint32_t field_id) {
    require_started_();
    auto item = find_item_(field_id);
    if (item == items_.end()) {
        // No count means that this push created the item, so undoing it removes the whole item.
        // Otherwise the count tells how many values to keep.
        undo_stack_.push_back({field_id, std::nullopt});
        item = items_.emplace(item);
        item->field_id = field_id;
    } else {
        undo_stack_.push_back({field_id, item->results.size()});
    }
    // The browser may have been read before, so it is rewound first.
    values->reset();
    for (Search_result_item value; values->next(&value);)
        item->results.push_back({value.id, value.score, 0});
    // The appended values can raise the best remaining score of those already there, so the whole
    // list is computed again.
    item->update_best_scores();
}

// Undoes pushes in reverse order, and does nothing when none are left. `undo` refers to the top of
// the stack, so that entry is removed last.
void Search_context_impl::pop_context() {
    require_started_();
    if (undo_stack_.empty())
        return;
    const Undo& undo = undo_stack_.back();
    const auto item = find_item_(undo.field_id);
    if (undo.count) {
        item->results.resize(*undo.count);
        item->update_best_scores();
    } else {
        items_.erase(item);
    }
    undo_stack_.pop_back();
}

bool Search_context_impl::has_result() const {
    require_initialized_();
    return intermediate_result_ && intermediate_result_->has_results();
}

// Chooses how the pushed fields lead to records. A relationship over one field serves a single
// item, while one over several fields needs a level-two dictionary that contains each wanted
// field.
bool Search_context_impl::prepare_context() {
    require_started_();
    std::vector<std::uint32_t> wanted;
    for (const Context_item& item : items_)
        wanted.push_back(item.field_id);

    auto relationship = find_best_cover(
        data_->num_relationships(), [&](std::size_t i) { return data_->get_relationship(i); },
        wanted);
    if (!relationship)
        return false;

    std::shared_ptr<Dictionary_l2> dictionary;
    std::vector<std::size_t> positions;
    if (relationship->num_fields() >= 2) {
        // The relationship is indexed by the ids of the dictionary that has its own fields.
        dictionary = find_best_cover(
            data_->num_dictionaries_l2(),
            [&](std::size_t i) { return data_->get_dictionary_l2(i); },
            fields_of_link(*relationship));
        if (!dictionary)
            return false;
        const std::vector<std::uint32_t> fields = fields_of_link(*dictionary);
        for (const std::uint32_t field : wanted) {
            // Notes where each item's id belongs in the dictionary's tuple. For dictionary fields
            // {4, 7, 9} and items for 9 and 4, the positions are 2 and 0. A position equal to the
            // size means that the field is absent.
            positions.push_back(std::ranges::find(fields, field) - fields.begin());
            if (positions.back() == fields.size())
                return false;
        }
    } else if (items_.size() != 1) {
        return false;
    }
    // Assigned together at the end, so a failed attempt leaves the previous choice intact.
    relationship_ = std::move(relationship);
    l2_dictionary_ = std::move(dictionary);
    l2_positions_ = std::move(positions);
    return true;
}

// Each call discards the records of the one before and continues from the stored positions. False
// means that no further combination has records, or that nothing is prepared.
bool Search_context_impl::finilize_intermediate_result() {
    require_started_();
    intermediate_result_->clear();
    if (exhausted_ || items_.empty() || !relationship_)
        return false;
    if (l2_dictionary_)
        collect_by_level_two_();
    else
        collect_by_one_field_();
    return intermediate_result_->has_results();
}

void Search_context_impl::collect_by_one_field_() {
    Context_item& item = items_.front();
    // A value without records is passed over, but one below the score limit ends the walk: its
    // position does not advance, so later calls stop there too.
    while (!intermediate_result_->has_results() && has_combination_() && filter_cursor_by_score_())
        collect_links_(*relationship_, item.results[item.position++].id, *intermediate_result_);
}

// The first combination is used whatever its score; all later ones reach the limit.
void Search_context_impl::collect_by_level_two_() {
    // There is nothing to walk if an item has no current value, or if items were added after
    // prepare_context() and have no position in the tuple.
    exhausted_ = !has_combination_() || l2_positions_.size() < items_.size();
    // Fields of the dictionary that no item supplies keep any_key, so they do not restrict the
    // match.
    std::vector<std::uint32_t> tuple(l2_dictionary_->num_fields(), Dictionary_l2::any_key);
    std::vector<std::uint32_t> ids;
    while (!exhausted_ && !intermediate_result_->has_results()) {
        for (std::size_t i = 0; i < items_.size(); ++i)
            tuple[l2_positions_[i]] = items_[i].results[items_[i].position].id;
        ids.clear();
        l2_dictionary_->find(tuple, ids);
        for (const std::uint32_t id : ids)
            collect_links_(*relationship_, id, *intermediate_result_);
        // Moves on even when records were found, so the next call starts with a new combination.
        // The flag has to be remembered because the positions are back at 0 after the last one,
        // and the walk would otherwise repeat.
        exhausted_ = !move_to_next_cursor_state_();
    }
}

void Search_context_impl::collect_links_(Relationship& relationship, std::uint32_t id,
                                         Search_browser_simple& out) const {
    for_each_link(relationship, id, record_count_, [&](std::uint32_t record) {
        out.append(record);
        return true;
    });
}

// The positions count like an odometer, the first item's fastest. An item carries early when none
// of its remaining values can reach the limit.
bool Search_context_impl::move_to_next_cursor_state_() {
    // With two items of two values each and no limit in the way, the positions run (0, 0), (1, 0),
    // (0, 1), (1, 1), and then the result is false. If a combination misses the limit but a better
    // one may follow, the walk goes on with the first item.
    for (std::size_t level = 0; level < items_.size();) {
        Context_item& item = items_[level];
        // The range check must come first, since may_reach_limit_ reads the value at the current
        // position.
        if (++item.position >= item.results.size() || !may_reach_limit_(level)) {
            item.position = 0;
            ++level;
        } else if (filter_cursor_by_score_()) {
            return true;
        } else {
            level = 0;
        }
    }
    return false;
}

bool Search_context_impl::has_combination_() const {
    return std::ranges::all_of(
        items_, [](const Context_item& item) { return item.position < item.results.size(); });
}

bool Search_context_impl::filter_cursor_by_score_() const {
    double score = 0;
    for (const Context_item& item : items_)
        score += item.results[item.position].score * item.weight;
    return score >= score_limit_;
}

// Whether moving on the items up to this one, and no others, may give a score within the limit.
bool Search_context_impl::may_reach_limit_(std::size_t last_free_item) const {
    double best = 0;
    for (std::size_t i = 0; i < items_.size(); ++i) {
        const Context_item& item = items_[i];
        // With a negative weight the highest score no longer gives the highest product, so the sum
        // below would not be an upper bound. Nothing is ruled out in that case.
        if (item.weight < 0)
            return true;
        const Scored_id& value = item.results[item.position];
        // Free items count with their best remaining score, the others with their current one. If
        // the first can still give 0.4 and the second stands at 0.3, a limit of 0.8 is out of
        // reach with weights of 1, and the first item carries.
        best += (i <= last_free_item ? value.best_from_here : value.score) * item.weight;
    }
    return !(best < score_limit_);
}

// The cursor shares the intermediate result and does not copy it, so the next
// finilize_intermediate_result() or dispose_intermediate_result() changes what it walks. Each call
// returns the same cursor.
std::shared_ptr<Record_cursor>
Search_context_impl::get_result(const std::shared_ptr<Geometry::Envelope>& extent) {
    require_started_();
    if (extent)
        cursor_->set_search_result(intermediate_result_, *extent);
    else
        cursor_->set_search_result(intermediate_result_);
    return cursor_;
}

void Search_context_impl::dispose_intermediate_result() {
    require_started_();
    intermediate_result_->clear();
    // After the last combination the positions are at the start, so clearing the flag lets a
    // level-two walk begin again.
    exhausted_ = false;
}

// Works without start(), as it fills a browser of its own. It needs a relationship over the
// geometry field alone, whose keys are the ids of the geometries near the point. The shared cursor
// is redirected to the new records, so one obtained from get_result() now walks these. Finding no
// records still gives true.
bool Search_context_impl::find_reverse(const Geometry::Point& point, double distance,
                                       std::shared_ptr<Record_cursor>* cursor) {
    require_initialized_();
    const auto geometries = data_->get_geometry_storage(0);
    for (std::size_t i = 0; geometries && i < data_->num_relationships(); ++i) {
        const auto relationship = data_->get_relationship(i);
        if (relationship->num_fields() != 1 ||
            relationship->get_field(0) != geometries->get_field())
            continue;
        auto records = std::make_shared<Search_browser_simple>();
        for (const std::uint32_t id : geometries->get_geometries_indexes(point, distance))
            collect_links_(*relationship, id, *records);
        cursor_->set_search_result(std::move(records));
        *cursor = cursor_;
        return true;
    }
    return false;
}

// The index follows the order in which the fields were first pushed. When it gives false, neither
// output is written.
bool Search_context_impl::get_context(std::size_t index, std::int32_t* field_id,
                                      double* score) const {
    require_started_();
    if (index >= items_.size() || items_[index].position >= items_[index].results.size())
        return false;
    const Context_item& item = items_[index];
    *field_id = static_cast<std::int32_t>(item.field_id);
    *score = item.results[item.position].score;
    return true;
}

void Search_context_impl::set_context_weights(std::span<const double> weights) {
    require_started_();
    // Weights are matched to items by position, so the counts are compared before any weight is
    // changed.
    if (weights.size() != items_.size())
        throw std::invalid_argument("Number of weights should match number of context elements");
    for (std::size_t i = 0; i < items_.size(); ++i)
        items_[i].weight = weights[i];
}

void Search_context_impl::require_initialized_() const {
    if (!cursor_)
        throw std::runtime_error("Search context is not initialized");
}

void Search_context_impl::require_started_() const {
    require_initialized_();
    // The intermediate result exists from start() until the next initialize(), so it also serves
    // as the sign that a search is under way.
    if (!intermediate_result_)
        throw std::runtime_error("Search context is not started");
}

auto Search_context_impl::find_item_(std::uint32_t field_id)
    -> std::vector<Context_item>::iterator {
    return std::ranges::find(items_, field_id, &Context_item::field_id);
}

} // namespace Vorl_runtimecore::Geocoding

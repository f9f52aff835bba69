/*
 * Lets a parser build a reading once for several searches over the same data. Each push and pop
 * goes to all named searches, whose contexts list the pushes and replay them into a real context
 * when prepared. Combinations and records are then asked of each search on its own. Disposing
 * empties the real contexts and the candidates but leaves the pushes, so the parser can pop one
 * value and prepare the next reading.
 */
#include "core/geocoding/search/search_context_array.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

// This context only notes what is pushed, since most readings fail before they are evaluated. The
// real context holds the values from `prepare_context` until the result is disposed of.
class Delayed_search_context final : public Search_context {
public:
    explicit Delayed_search_context(std::shared_ptr<Data_manager> data) {
        inner_.initialize(std::move(data));
        inner_.start();
    }

    void start() override {
        pending_.clear();
        inner_.start();
    }
    void push_context(std::shared_ptr<Search_browser> values, std::uint32_t field_id) override {
        pending_.push_back({std::move(values), field_id});
    }
    void pop_context() override {
        if (!pending_.empty())
            pending_.pop_back();
    }
    std::size_t get_context_size() const override { return pending_.size(); }
    bool has_result() const override { return true; }

    bool prepare_context() override {
        // The replay begins with an empty context, or a second preparation would add the same
        // values again. The pushes keep their order and stay in `pending_` for later readings.
        inner_.start();
        for (const Pending& push : pending_)
            inner_.push_context(push.values, push.field_id);
        return inner_.prepare_context();
    }
    void dispose_intermediate_result() override { inner_.start(); }

    bool finilize_intermediate_result() override { return inner_.finilize_intermediate_result(); }
    std::shared_ptr<Record_cursor>
    get_result(const std::shared_ptr<Geometry::Envelope>& extent) override {
        return inner_.get_result(extent);
    }
    bool find_reverse(const Geometry::Point& point, double distance,
                      std::shared_ptr<Record_cursor>* cursor) override {
        return inner_.find_reverse(point, distance, cursor);
    }
    bool get_context(std::size_t index, std::int32_t* field_id, double* score) const override {
        // The real context may still hold a reading from before a pop, so the index must also lie
        // within the current pushes. With two fields prepared and one popped since, index 1 gives
        // false.
        return index < pending_.size() && inner_.get_context(index, field_id, score);
    }
    void set_context_weights(std::span<const double> weights) override {
        inner_.set_context_weights(weights);
    }
    void set_score_limit(double limit) override { inner_.set_score_limit(limit); }

private:
    struct Pending {
        std::shared_ptr<Search_browser> values;
        std::uint32_t field_id;
    };

    Search_context_impl inner_;
    std::vector<Pending> pending_;
};

} // namespace

Named_search* Search_context_array::add_or_find_named_search(const std::string& name,
                                                             bool ranking_order) {
    // For a name that is there already, `ranking_order` is ignored. A new search does not get the
    // values pushed to the others so far.
    auto entry = named_searches_.find(name);
    if (entry == named_searches_.end()) {
        Named_search search{name, std::make_shared<Delayed_search_context>(data_),
                            std::make_shared<Parser_results_array>()};
        search.results->set_ranking_order(ranking_order);
        entry = named_searches_.emplace(name, Entry{std::move(search)}).first;
    }
    // A new entry has count 0, so its first call makes it 1. Map entries do not move, so the
    // pointer stays valid while other searches come and go.
    ++entry->second.count;
    return &entry->second.search;
}

Named_search* Search_context_array::find_named_search(const std::string& name) {
    const auto entry = named_searches_.find(name);
    return entry == named_searches_.end() ? nullptr : &entry->second.search;
}

void Search_context_array::discard_named_search(const std::string& name) {
    const auto entry = named_searches_.find(name);
    // After two additions, the first discard leaves a count of 1 and the second erases the entry,
    // which ends the pointers to it.
    if (entry != named_searches_.end() && --entry->second.count <= 0)
        named_searches_.erase(entry);
}

void Search_context_array::start() {
    for (const auto& [name, entry] : named_searches_)
        entry.search.context->start();
}

void Search_context_array::push_context(std::shared_ptr<Search_browser> values,
                                        std::uint32_t field_id) {
    for (const auto& [name, entry] : named_searches_)
        entry.search.context->push_context(values, field_id);
}

void Search_context_array::pop_context() {
    for (const auto& [name, entry] : named_searches_)
        entry.search.context->pop_context();
}

bool Search_context_array::finilize_intermediate_result() {
    // The answers are dropped, so a loop that waits for false has to run on the context of one
    // named search.
    for (const auto& [name, entry] : named_searches_)
        entry.search.context->finilize_intermediate_result();
    return true;
}

void Search_context_array::dispose_intermediate_result() {
    for (const auto& [name, entry] : named_searches_) {
        entry.search.context->dispose_intermediate_result();
        entry.search.results->clear(true);
    }
}

} // namespace Vorl_runtimecore::Geocoding

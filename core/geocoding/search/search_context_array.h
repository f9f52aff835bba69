#pragma once

#include "core/geocoding/search/parser_results.h"
#include "core/geocoding/search/search_context.h"

#include <map>

namespace Vorl_runtimecore::Geocoding {

// A Named_search is one of the searches that a grammar runs side by side, with its candidates.
struct Named_search {
    std::string name;
    std::shared_ptr<Search_context> context;
    std::shared_ptr<Parser_results_array> results;
};

// A Search_context_array keeps the named searches of one parse. As a context, it passes what builds
// or disposes of a reading on to all of them, and finds nothing itself.
//
// The context of a named search only notes what is pushed, until it is prepared. Preparing it again
// begins the walk through its combinations anew.
class Search_context_array final : public Search_context {
public:
    explicit Search_context_array(std::shared_ptr<Data_manager> data) : data_(std::move(data)) {}

    // A search stays where it is until it has been discarded as often as it was added.
    Named_search* add_or_find_named_search(const std::string& name, bool ranking_order);
    Named_search* find_named_search(const std::string& name);
    void discard_named_search(const std::string& name);

    void start() override;
    void push_context(std::shared_ptr<Search_browser> values, std::uint32_t field_id) override;
    void pop_context() override;
    bool finilize_intermediate_result() override;

    // Also empties the candidates of each search.
    void dispose_intermediate_result() override;

    bool has_result() const override { return true; }
    std::shared_ptr<Record_cursor> get_result(const std::shared_ptr<Geometry::Envelope>&) override {
        return nullptr;
    }
    bool find_reverse(const Geometry::Point&, double, std::shared_ptr<Record_cursor>*) override {
        return false;
    }
    bool get_context(std::size_t, std::int32_t*, double*) const override { return false; }
    void set_context_weights(std::span<const double>) override {}
    std::size_t get_context_size() const override { return 0; }
    void set_score_limit(double) override {}
    bool prepare_context() override { return false; }

private:
    struct Entry {
        Named_search search;
        int count = 0;
    };

    std::shared_ptr<Data_manager> data_;
    std::map<std::string, Entry> named_searches_;
};

} // namespace Vorl_runtimecore::Geocoding

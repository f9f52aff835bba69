#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

namespace Vorl_runtimecore::Dromik {

// A Signpost_cache finds the signs that a leg follows, with three queries at most. A sign belongs
// to the record after the road that it stands on.
class Signpost_cache {
public:
    static constexpr std::int64_t s_invalid_signpost_id = -1;

    // Signpost_data are a sign's texts. The lists have an entry for each field, even an empty one.
    struct Signpost_data {
        std::string exit_name;
        std::vector<std::string> branches;
        std::vector<std::string> destinations;
    };

    // False for a network without signpost tables, where nothing is ever found.
    bool initialize(const std::shared_ptr<Transportation_network>& network);

    // The path must stay for as long as it is asked about.
    void update(const Traversal_result& path);

    // These two throw std::runtime_error before the first `update`.
    std::int64_t get_signpost_id(int record);
    const Signpost_data& get_signpost_data(int record); // empty without a sign

private:
    // The edges of a sign by their sequence numbers. They count from 1; or 1 is the first edge and
    // 0 the last, with any others between them left out.
    using Signpost = std::map<std::int64_t, std::vector<Source_object_range>>;

    std::string build_signpost_topology_query_() const;
    void build_signpost_topology_cache_();
    std::int64_t recognize_signpost_(std::size_t record) const;
    bool matches_(std::size_t record, const Signpost& sign, std::int64_t sequence) const;
    bool check_true_sequence_(std::size_t first, const Signpost& sign) const;
    bool check_first_last_(std::size_t first, const Signpost& sign) const;
    void build_signpost_data_cache_();

    std::shared_ptr<Transportation_network> network_;
    const Traversal_result* path_ = nullptr;

    std::map<std::int64_t, Signpost> signposts_;
    std::multimap<std::int64_t, std::int64_t> edge_index_; // signs by the object ids of their edges
    std::vector<std::int64_t> ids_;                        // by record; empty until asked for
    std::optional<std::map<std::int64_t, Signpost_data>> data_;
};

// A Signpost_evaluator gives the id of a record's sign, or -1.
class Signpost_evaluator final : public Evaluator_observer {
public:
    explicit Signpost_evaluator(Signpost_cache& cache)
        : Evaluator_observer(Recognition_data::s_signpost_evaluator, Value_type::null),
          cache_(cache) {}

    void get_edge_info(int record, std::int32_t& id) const override {
        id = std::int32_t(cache_.get_signpost_id(record));
    }

private:
    Signpost_cache& cache_;
};

// A Signpost_text_evaluator gives the exit, the branches or the destinations of a record's sign.
template <class Text>
class Signpost_text_evaluator final : public Evaluator_observer {
public:
    Signpost_text_evaluator(std::string key, Signpost_cache& cache,
                            Text Signpost_cache::Signpost_data::*text)
        : Evaluator_observer(std::move(key), Value_type::null), cache_(cache), text_(text) {}

    void get_edge_info(int record, Text& text) const override {
        text = cache_.get_signpost_data(record).*text_;
    }

private:
    Signpost_cache& cache_;
    Text Signpost_cache::Signpost_data::*text_;
};

} // namespace Vorl_runtimecore::Dromik

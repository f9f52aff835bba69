#pragma once

#include "core/geocoding/search/record_cursor.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

// A Search_context turns the values found for several fields into the records that have them all.
//
// After `start`, the parser pushes and pops values while it tries readings. For a complete reading
// it calls `prepare_context`, may set weights and a limit, and then takes one portion of records
// after the other, each by `finilize_intermediate_result` and `get_result`.
class Search_context {
public:
    virtual ~Search_context() = default;

    virtual void start() = 0;

    // Values for a field that has some already are added to those. Popping undoes the last push.
    virtual void push_context(std::shared_ptr<Search_browser> values, std::uint32_t field_id) = 0;
    virtual void pop_context() = 0;

    virtual bool has_result() const = 0;

    // Moves on to the next combination of values that has records. False when there is none left.
    virtual bool finilize_intermediate_result() = 0;

    // `extent` may be null. The cursor is valid until the next result is asked for.
    virtual std::shared_ptr<Record_cursor>
    get_result(const std::shared_ptr<Geometry::Envelope>& extent) = 0;

    virtual void dispose_intermediate_result() = 0;

    // Finds the records near a point. False when the data has no way from geometries to records.
    virtual bool find_reverse(const Geometry::Point& point, double distance,
                              std::shared_ptr<Record_cursor>* cursor) = 0;

    // Gives one of the pushed fields and the score of its current value; false beyond them.
    virtual bool get_context(std::size_t index, std::int32_t* field_id, double* score) const = 0;

    // One weight for each field that `get_context` gives, or it throws std::invalid_argument.
    virtual void set_context_weights(std::span<const double> weights) = 0;

    virtual std::size_t get_context_size() const = 0;

    // Combinations whose weighted score lies below the limit are passed over.
    virtual void set_score_limit(double limit) = 0;

    // False when the data has no way from the pushed fields to records.
    virtual bool prepare_context() = 0;
};

// This context searches the relationships of a data manager. Using it before `initialize`, or
// searching before `start`, throws std::runtime_error.
class Search_context_impl final : public Search_context {
public:
    // Without data, it finds nothing.
    void initialize(std::shared_ptr<Data_manager> data);

    void start() override;
    void push_context(std::shared_ptr<Search_browser> values, std::uint32_t field_id) override;
    void pop_context() override;
    bool has_result() const override;
    bool finilize_intermediate_result() override;
    std::shared_ptr<Record_cursor>
    get_result(const std::shared_ptr<Geometry::Envelope>& extent) override;
    void dispose_intermediate_result() override;
    bool find_reverse(const Geometry::Point& point, double distance,
                      std::shared_ptr<Record_cursor>* cursor) override;
    bool get_context(std::size_t index, std::int32_t* field_id, double* score) const override;
    void set_context_weights(std::span<const double> weights) override;
    std::size_t get_context_size() const override { return items_.size(); }
    void set_score_limit(double limit) override { score_limit_ = limit; }
    bool prepare_context() override;

private:
    struct Scored_id {
        std::uint32_t id;
        double score;
        double best_from_here; // the highest score of this value and those behind it
    };

    struct Context_item {
        void update_best_scores();

        std::uint32_t field_id = 0;
        double weight = 0;
        std::vector<Scored_id> results;
        std::size_t position = 0; // of the value in the current combination
    };

    struct Undo {
        std::uint32_t field_id;
        std::optional<std::size_t> count; // of the results before; none when the item was new
    };

    void require_initialized_() const;
    void require_started_() const;
    std::vector<Context_item>::iterator find_item_(std::uint32_t field_id);
    bool has_combination_() const;
    bool filter_cursor_by_score_() const;
    bool may_reach_limit_(std::size_t last_free_item) const;
    void collect_links_(Relationship& relationship, std::uint32_t id,
                        Search_browser_simple& out) const;
    bool move_to_next_cursor_state_();
    void collect_by_one_field_();
    void collect_by_level_two_();

    std::shared_ptr<Data_manager> data_;
    std::shared_ptr<Record_cursor_impl> cursor_;
    std::uint32_t record_count_ = 0;
    double score_limit_ = -1;
    std::shared_ptr<Search_browser_simple> intermediate_result_;
    std::vector<Context_item> items_;
    std::vector<Undo> undo_stack_;
    bool exhausted_ = false;
    std::shared_ptr<Relationship> relationship_;
    std::shared_ptr<Dictionary_l2> l2_dictionary_; // null for a relationship of one field
    std::vector<std::size_t> l2_positions_;        // the place of each item in a tuple
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/dictionaries/dictionary.h"
#include "core/geocoding/dictionaries/fuzzy_walk.h"

namespace Vorl_runtimecore::Geocoding {

// This dictionary searches a Dictionary_tree, and remembers its last matches and keys. It must be
// owned by a shared pointer. A text ends at its first zero character, if it has one.
class Dictionary_impl final : public Dictionary,
                              public Memory_consumer_proxy,
                              public std::enable_shared_from_this<Dictionary> {
public:
    // `source` is the dictionary that this one is a clone of, or null; it is only kept alive.
    void initialize(std::shared_ptr<Dictionary_tree> tree, std::uint32_t field_id,
                    std::shared_ptr<Dictionary> source);

    // Matching then ends at the first character that is no digit.
    void set_numeric_prefix_only(bool on);

    // Matching then passes over the zeros that texts and keys begin with.
    void set_leading_zeros_optional(bool on);

    std::shared_ptr<Dictionary> clone() override;
    void preload_tree() override;
    void clear_cache() override;
    std::shared_ptr<Search_browser> find(std::wstring_view text,
                                         Search_strategy& strategy) override;
    bool match(std::wstring_view text, Exact_mask mask, bool value_only, Search_strategy& strategy,
               bool complete_prefix, std::shared_ptr<Match_browser>& out) override;
    std::uint32_t num_keys() const override { return tree_ ? tree_->num_keys() : 0; }
    bool get_key_by_id(std::uint32_t id, std::wstring_view& out) override;
    std::uint32_t get_field_id() const override { return field_id_; }
    void set_words_dictionary(std::shared_ptr<Dictionary> words, std::wstring splitters,
                              std::shared_ptr<Relationship> links) override;
    void set_stan_dictionary(std::shared_ptr<Dictionary> forms,
                             std::shared_ptr<Relationship> links) override;
    void set_unmapped(bool unmapped) override;

private:
    // A Query holds the arguments of `match`. The mask is no longer than the text.
    struct Query {
        bool is_exact_at(std::size_t position) const {
            return position < mask.size() && mask[position] != 0;
        }

        std::wstring_view text;
        Exact_mask mask;
        bool value_only;
        Search_strategy& strategy;
        bool complete_prefix;
    };

    struct Cached_match {
        bool answers(const Query& query) const;

        std::wstring text;
        std::vector<std::uint8_t> mask;
        bool value_only;
        std::uint64_t strategy_revision;
        bool complete_prefix;
        std::shared_ptr<Match_browser> matches; // null when there were none
    };

    struct Cached_key {
        std::optional<std::uint32_t> id;
        std::wstring key;
    };

    // This is a position on the way from the root to the key that was built last.
    struct Path_step {
        Dictionary_tree::Node_id node;
        std::uint32_t first;
        std::uint32_t last;
    };

    struct Helper {
        std::shared_ptr<Dictionary> dictionary;
        std::shared_ptr<Relationship> links;
    };

    using Matches = std::vector<Match_result_item>; // in ascending order of their lengths
    using Items = std::vector<Search_result_item>;

    static constexpr std::size_t max_cached_matches = 8;
    static constexpr std::uint32_t max_cached_keys = 16384;

    Memory_consumer* _mc_get_child_consumer() const override { return tree_.get(); }
    std::uint64_t _mc_get_own_consumption() const override;

    bool build_key_(std::uint32_t id);
    std::optional<Path_step> find_child_by_id_(Dictionary_tree::Node_id parent, std::uint32_t id);

    Matches match_value_(const Query& query);
    Matches match_empty_text_();
    Matches match_standard_forms_(const Query& query);
    std::pair<std::size_t, std::size_t> range_to_walk_(std::wstring_view text) const;
    void collect_keys_(const Fuzzy_walk& walk, const Query& query, std::size_t start,
                       std::size_t position, Items& out);
    void collect_completions_(const Fuzzy_walk::State_node& state, std::size_t text_length,
                              Items& out);

    Matches match_words_(const Query& query);
    std::optional<Matches> intersect_words_(const Query& query, std::size_t max_links);
    std::optional<std::vector<std::uint32_t>>
    values_of_word_(std::wstring_view word, Search_strategy& strategy, std::size_t max_links);

    std::shared_ptr<Dictionary> source_;
    std::shared_ptr<Dictionary_tree> tree_;
    std::uint32_t field_id_ = 0;
    Helper words_;
    std::wstring word_splitters_;
    Helper standard_forms_;
    Exact_search_strategy exact_strategy_;
    bool unmapped_ = false;
    bool leading_zeros_optional_ = false;
    bool numeric_prefix_only_ = false;

    std::vector<Cached_match> match_cache_;
    std::size_t next_match_slot_ = 0;
    std::vector<Cached_key> key_cache_; // an id has its slot by its remainder
    std::vector<Path_step> path_;
    std::wstring key_buffer_; // the characters of the path
    Dictionary_tree::Node node_;
    Dictionary_tree::Node child_;
};

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include "core/geocoding/base/browsers.h"
#include "core/geocoding/base/search_strategy.h"

namespace Vorl_runtimecore::Geocoding {

class Relationship;

// A Dictionary is the sorted set of the values of one field. A key's id is its place in that order.
//
// It serves one thread at a time. Damage throws Unsupported_file_format_exception.
class Dictionary {
public:
    // One byte for each character of a text; where it is not 0, the character must match exactly.
    // It may be shorter than the text, or empty.
    using Exact_mask = std::span<const std::uint8_t>;

    virtual ~Dictionary() = default;

    // The clone has the same keys and caches of its own, and is not unmapped.
    virtual std::shared_ptr<Dictionary> clone() = 0;

    virtual void preload_tree() = 0;
    virtual void clear_cache() = 0;

    // The keys that the whole text may stand for, without scores.
    virtual std::shared_ptr<Search_browser> find(std::wstring_view text,
                                                 Search_strategy& strategy) = 0;

    // Finds the keys that `text` begins with, by how much of it they cover. False, with `out`
    // untouched, when there are none.
    //
    // With `value_only`, neither single words nor standard forms are looked up. With
    // `complete_prefix`, every key that begins with the whole text covers it.
    virtual bool match(std::wstring_view text, Exact_mask mask, bool value_only,
                       Search_strategy& strategy, bool complete_prefix,
                       std::shared_ptr<Match_browser>& out) = 0;

    virtual std::uint32_t num_keys() const = 0;

    // `out` is valid until the next call of anything that is not const. An id beyond the keys
    // throws std::out_of_range; one that the stored tree does not lead to gives false.
    virtual bool get_key_by_id(std::uint32_t id, std::wstring_view& out) = 0;

    virtual std::uint32_t get_field_id() const = 0;

    // `links` leads from the ids of the other dictionary, which holds the single words or the
    // standard forms of these keys, to the ids here. No splitters throw std::invalid_argument.
    virtual void set_words_dictionary(std::shared_ptr<Dictionary> words, std::wstring splitters,
                                      std::shared_ptr<Relationship> links) = 0;
    virtual void set_stan_dictionary(std::shared_ptr<Dictionary> forms,
                                     std::shared_ptr<Relationship> links) = 0;

    // An unmapped dictionary that holds only the empty key matches the empty text.
    virtual void set_unmapped(bool unmapped) = 0;
};

// A Dictionary_l2 numbers the combinations of keys of several fields that occur in the records.
class Dictionary_l2 {
public:
    // In a tuple for the second `find`, this agrees with every key.
    static constexpr std::uint32_t any_key = 0xFFFFFFFF;

    virtual ~Dictionary_l2() = default;

    // A tuple has one key id for each field. The second form appends.
    virtual bool find(std::span<const std::uint32_t> tuple, std::uint32_t& id) = 0;
    virtual bool find(std::span<const std::uint32_t> tuple, std::vector<std::uint32_t>& ids) = 0;

    virtual std::size_t num_fields() const = 0;
    virtual std::uint32_t get_field(std::size_t position) const = 0;
    virtual std::uint32_t num_keys() const = 0;
};

// Builds a dictionary in memory, for field 0. Throws std::invalid_argument unless there is a key,
// and the keys ascend strictly.
std::shared_ptr<Dictionary> build_dictionary(const std::vector<std::wstring>& keys);

} // namespace Vorl_runtimecore::Geocoding

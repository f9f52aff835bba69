#pragma once

#include <cstdint>
#include <memory>

namespace Vorl_runtimecore::Geocoding {

// A Search_result_item is the id of a key, a value or a record that a search has found.
struct Search_result_item {
    std::uint32_t id = 0;
    bool exact = false; // matched without penalties
    double score = 0;
};

// A Results_browser is a sequence that is walked forwards, and again as often as wanted.
template <class Item>
class Results_browser {
public:
    virtual ~Results_browser() = default;

    virtual void reset() = 0;

    // False at the end.
    virtual bool next(Item* item) = 0;

    // Whether there is any item at all, wherever the walk stands.
    virtual bool has_results() const = 0;

    // An independent browser over the same items, at their start.
    virtual std::shared_ptr<Results_browser> clone() const = 0;
};

} // namespace Vorl_runtimecore::Geocoding

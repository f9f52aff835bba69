/*
 * Numbers the states of strategies for caches, and provides the strategy that allows no difference
 * but case.
 */
#include "core/geocoding/base/search_strategy.h"

#include "core/geocoding/base/wide_text.h"

#include <atomic>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

std::uint64_t Search_strategy::new_revision_() {
    static std::atomic<std::uint64_t> next = 0;
    // Steps of two keep revisions even, and relaxed order is enough because only uniqueness
    // matters.
    return next.fetch_add(2, std::memory_order_relaxed);
}

void Exact_search_strategy::get_search_vector(std::wstring_view key, std::size_t position,
                                              Vector& out) {
    if (position >= key.size())
        throw std::out_of_range("Index is out of range");
    out.can_skip = out.can_insert = false;
    out.substitutions.clear();
    out.chars.assign(1, to_upper(key[position]));
    // A character without case, such as "7", is listed once, since `chars` must not repeat.
    if (const wchar_t lower = to_lower(key[position]); lower != out.chars[0])
        out.chars += lower;
}

} // namespace Vorl_runtimecore::Geocoding

#pragma once

#include <compare>
#include <cstdint>

namespace Vorl_runtimecore::Labeling {

inline constexpr int c_data_source_id_uninitialized = -1;

// A feature id names a feature among those of all data sources of a label engine.
struct Feature_id {
    friend constexpr auto operator<=>(const Feature_id&, const Feature_id&) = default;

    std::int32_t data_source_id = c_data_source_id_uninitialized;
    std::int64_t object_id = -1; // a graphic's id or a row's object id
};

} // namespace Vorl_runtimecore::Labeling

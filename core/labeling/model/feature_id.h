#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>

namespace Vorl_runtimecore::Labeling {

inline constexpr int c_data_source_id_uninitialized = -1;

// A feature id names a feature among those of all data sources of a label engine.
struct Feature_id {
    friend constexpr auto operator<=>(const Feature_id&, const Feature_id&) = default;

    std::int32_t data_source_id = c_data_source_id_uninitialized;
    std::int64_t object_id = -1; // a graphic's id or a row's object id
};

struct Feature_id_hash {
    std::size_t operator()(const Feature_id& id) const noexcept {
        return std::size_t(id.object_id) + std::size_t(id.data_source_id) * 0x9e3779b97f4a7c15u;
    }
};

} // namespace Vorl_runtimecore::Labeling

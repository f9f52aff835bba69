#include "core/map_renderer/tiles/tile_key.h"

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <string>

namespace Vorl_runtimecore::Map_renderer {

const std::vector<Tile_key>& Tile_key::get_sub_keys() const {
    static const std::vector<Tile_key> s_empty_sub_keys;
    return sub_keys ? *sub_keys : s_empty_sub_keys;
}

bool Tile_key::add_sub_key(const Tile_key& key) {
    if (key.level != std::int64_t{level} + 1)
        return false;
    if (!sub_keys)
        sub_keys = std::make_shared<std::vector<Tile_key>>();
    if (const auto same = std::ranges::find(*sub_keys, key); same != sub_keys->end())
        *same = key;
    else
        sub_keys->push_back(key);
    return true;
}

void Tile_key::lod_sub_keys_(std::vector<Tile_key>& out, int wanted_level) const {
    for (const Tile_key& key : get_sub_keys()) {
        if (key.level == wanted_level)
            out.push_back(key);
        key.lod_sub_keys_(out, wanted_level);
    }
}

std::size_t Tile_key_hash::operator()(const Tile_key& key) const noexcept {
    const auto level = std::uint32_t(key.level);
    const std::uint32_t first = key.level > 0 ? 3u << ((2 * level - 2) % 32) : 0;
    return first + std::uint32_t(key.row) * (2u << (level % 32)) + std::uint32_t(key.column);
}

std::ostream& operator<<(std::ostream& out, const Tile_key& key) {
    return out << std::to_string(key.level) << '_' << std::to_string(key.row) << '_'
               << std::to_string(key.column);
}

} // namespace Vorl_runtimecore::Map_renderer

/*
 * Links tile keys into trees and gives them a hash and a text form. A tree grows one level at a
 * time through add_sub_key, and any_sub_key walks it, also for lod_sub_keys_. Nothing here locks,
 * so callers must guard keys whose sub keys are shared.
 */
#include "core/map_renderer/tiles/tile_key.h"

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <string>
#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

const std::vector<Tile_key>& Tile_key::get_sub_keys() const {
    static const std::vector<Tile_key> s_empty_sub_keys;
    return sub_keys ? *sub_keys : s_empty_sub_keys;
}

bool Tile_key::add_sub_key(const Tile_key& key) {
    if (key.level != std::int64_t{level} + 1)
        return false;
    // Only copies made from now on share this list; one taken while the pointer was null stays
    // without sub keys.
    if (!sub_keys)
        sub_keys = std::make_shared<std::vector<Tile_key>>();
    if (const auto same = std::ranges::find(*sub_keys, key); same != sub_keys->end())
        *same = key;
    else
        sub_keys->push_back(key);
    return true;
}

bool Tile_key::any_sub_key(const std::function<bool(const Tile_key&)>& test) const {
    if (!sub_keys)
        return false;
    // Remembers lists rather than keys, so a list reached through several parents is walked once.
    std::unordered_set<const void*> tested;
    const auto any_of = [&](const auto& self, const Tile_key& key) -> bool {
        return key.sub_keys && tested.insert(key.sub_keys.get()).second &&
               std::ranges::any_of(*key.sub_keys, [&](const Tile_key& sub_key) {
                   return test(sub_key) || self(self, sub_key);
               });
    };
    return any_of(any_of, *this);
}

void Tile_key::lod_sub_keys_(std::vector<Tile_key>& out, int wanted_level) const {
    any_sub_key([&](const Tile_key& key) {
        if (key.level == wanted_level)
            out.push_back(key);
        return false;
    });
}

std::size_t Tile_key_hash::operator()(const Tile_key& key) const noexcept {
    const auto level = std::uint32_t(key.level);
    // Level 1 starts at 3 and level 2 at 12; level 1, row 1, column 0 gives 3 + 1 * 4 + 0 = 7.
    // Keys that differ only in world column collide, and equality tells them apart.
    const std::uint32_t first = key.level > 0 ? 3u << ((2 * level - 2) % 32) : 0;
    return first + std::uint32_t(key.row) * (2u << (level % 32)) + std::uint32_t(key.column);
}

std::ostream& operator<<(std::ostream& out, const Tile_key& key) {
    return out << std::to_string(key.level) << '_' << std::to_string(key.row) << '_'
               << std::to_string(key.column);
}

} // namespace Vorl_runtimecore::Map_renderer

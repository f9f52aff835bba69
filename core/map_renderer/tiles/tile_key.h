#pragma once

#include <compare>
#include <functional>
#include <iosfwd>
#include <memory>
#include <tuple>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// Names a tile. Rows count down and columns to the right from the origin of the grid.
//
// Keys compare by their four numbers, in this order. Copies share their sub keys.
struct Tile_key {
    using Sub_keys = std::shared_ptr<std::vector<Tile_key>>;

    int level = 0;
    int row = 0;
    int column = 0;       // where the tile is shown, which may be in a repetition of the world
    int world_column = 0; // by which its picture is fetched

    // The tiles of the next finer level for which this one stands in; may be null.
    Sub_keys sub_keys{};

    const std::vector<Tile_key>& get_sub_keys() const;

    // False unless `key` is of the next finer level. It replaces a sub key that equals it.
    bool add_sub_key(const Tile_key& key);

    // Whether one from the whole tree of sub keys passes, which are tested depth first. Where
    // levels are close, several tiles stand in for the same one, whose own sub keys are tested
    // once.
    bool any_sub_key(const std::function<bool(const Tile_key&)>& test) const;

    // Appends the keys of that level from the same tree.
    void lod_sub_keys_(std::vector<Tile_key>& out, int wanted_level) const;

    // Whether both have the same picture, in whichever repetition of the world.
    bool is_same_world_tile(const Tile_key& other) const {
        return level == other.level && row == other.row && world_column == other.world_column;
    }

    bool operator==(const Tile_key& other) const { return numbers_() == other.numbers_(); }
    std::strong_ordering operator<=>(const Tile_key& other) const {
        return numbers_() <=> other.numbers_();
    }

private:
    std::tuple<int, int, int, int> numbers_() const { return {level, row, column, world_column}; }
};

struct Tile_key_hash {
    std::size_t operator()(const Tile_key& key) const noexcept;
};

using Tile_key_equal = std::equal_to<Tile_key>;

// "level_row_column"
std::ostream& operator<<(std::ostream& out, const Tile_key& key);

} // namespace Vorl_runtimecore::Map_renderer

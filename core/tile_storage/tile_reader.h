#pragma once

#include "core/tile_storage/stream_provider.h"

#include <mutex>

namespace Vorl_runtimecore::Tile_storage {

// Reads encoded tiles from the compact bundles of a cache. A bundle is a V-file (vfile.h) with a
// square of tiles, named after its level and its first row and column: "L05/R0100C0080.bundle".
//
// The bundles used last stay open. Any number of threads may read at once.
class Tile_reader {
public:
    // `provider` has the level folders; `packet_size` is the number of rows and of columns of a
    // bundle. Throws Invalid_argument_exception for a null provider or a size below 1.
    Tile_reader(std::shared_ptr<const Stream_provider> provider, int packet_size);
    ~Tile_reader();

    // False when the cache has no such tile, or the bundle or the record is damaged.
    bool get_tile(Bytes& bytes, int level, int row, int column);

    // Whether the tile's bundle is sound and says that there is no picture.
    bool is_left_out(int level, int row, int column);

    // For a tile that `get_tile` has refused: the name of its bundle if that is damaged, nothing if
    // the cache merely lacks the tile.
    std::optional<std::string> damaged_bundle_of(int level, int row, int column);

    // Closes every bundle; the next `get_tile` opens its own anew.
    void close_vfile();

private:
    struct Bundle;
    struct Bundle_id {
        int level, row, column;
        bool operator==(const Bundle_id&) const = default;
    };
    struct Open_bundle {
        Bundle_id id;
        std::uint64_t last_use;
        std::shared_ptr<const Bundle> bundle;
    };

    static std::string name_of_(const Bundle_id& id);
    Bundle_id id_of_(int level, int row, int column) const {
        return {level, row - row % packet_size_, column - column % packet_size_};
    }
    std::shared_ptr<const Bundle> bundle_with_(int level, int row, int column);
    std::shared_ptr<const Bundle> bundle_(const Bundle_id& id);
    std::shared_ptr<const Bundle> open_vfile_(const Bundle_id& id) const;

    const std::shared_ptr<const Stream_provider> provider_;
    const int packet_size_;

    std::mutex mutex_;
    std::vector<Open_bundle> open_bundles_;
    std::optional<Bundle_id> failed_; // not tried again until another bundle is asked for
    std::uint64_t uses_ = 0;
};

} // namespace Vorl_runtimecore::Tile_storage

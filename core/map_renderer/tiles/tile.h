#pragma once

#include "core/common/shared_room.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/hal/texture.h"
#include "core/map_renderer/animation/fader.h"
#include "core/map_renderer/layers/picture_part.h"
#include "core/map_renderer/tiles/tile_key.h"

namespace Vorl_runtimecore::Map_renderer {

// A tile on its way from the request to the screen. Whoever keeps it in a table guards it.
class Tile {
public:
    enum class Status {
        created = 0,
        requested = 2,
        bitmap_ready = 3,
        texture_ready = 4,
        discarded = 5, // by its provider: the layer drops it
        failed = 6,
    };

    // The tile's fader is set, but not started, to fade in within a quarter of a second.
    static std::shared_ptr<Tile> create(const Geometry::Envelope_2D& envelope, const Tile_key& key);

    // On the render thread. Gives up the bitmap and leaves the tile ready or failed; false, and no
    // change, unless a bitmap was waiting.
    bool convert_bitmap_to_texture(const HAL::Device_ptr& device);

    Fader fader;
    Geometry::Envelope_2D envelope; // where it is shown
    Tile_key key;
    Status status = Status::created;
    int eviction_rank = 0; // a provider's cache drops the lowest first
    int request_id = 0;    // the lowest gets its texture first
    Coverage coverage = Coverage::partial;
    std::shared_ptr<Raster::Bitmap> bitmap;
    std::shared_ptr<HAL::Texture> texture;
    Common::Shared_room::Part memory; // empty for a coarse picture
};

using Tile_ptr = std::shared_ptr<Tile>;

} // namespace Vorl_runtimecore::Map_renderer

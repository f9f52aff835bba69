#pragma once

#include "core/map_renderer/tiles/tile.h"
#include "core/map_renderer/tiles/tiling_scheme.h"

#include <list>
#include <unordered_map>

namespace Vorl_runtimecore::Map_renderer {

// The source of a Tile_layer_2D's tiles, from which programs that use this library without the
// runtime derive theirs: it turns the listed requests into tiles with textures, and hands them over
// in `deliver_tiles`. No layer of an app has one, so nothing here bounds the memory that a map's
// tiles take.
//
// Any threads may call these operations. GPU objects are only released on the render thread.
class Tile_provider : public HAL::Graphics_resource_disposer {
public:
    // Before the provider goes to a layer.
    virtual void set_tiling_scheme(std::shared_ptr<const Tiling_scheme> scheme) {
        scheme_ = std::move(scheme);
    }
    const std::shared_ptr<const Tiling_scheme>& tiling_scheme() const { return scheme_; }

    // Lists a tile, even if it is listed already.
    void submit_tile_request(const Tile_key& key);

    // The same with a texture for the tile, whose fade begins.
    void submit_tile_request(const Tile_key& key, std::shared_ptr<HAL::Texture> texture);

    // Removes the first request with that key.
    virtual void cancel_tile_request(const Tile_key& key);
    virtual void cancel_all_tile_requests();

    // Once a pulse; returns whether the layer needs a new frame. This one trims the cache, and
    // always says so.
    virtual bool prepare();

    // On the render thread: the tiles that have become ready, with a texture made on `device`, or
    // have failed since the last call. Each has the key of its request.
    virtual std::vector<Tile_ptr> deliver_tiles(const HAL::Device_ptr& device) = 0;

    void dispose_gpresource(std::shared_ptr<HAL::Graphics_hardware_resource> resource) override;

    // Forgets all tiles and requests, and gives all GPU objects to `disposer`; with null it keeps
    // them for the operation below.
    virtual void dispose_all_graphics_resources_later(HAL::Graphics_resource_disposer* disposer);

    // On the render thread: forgets all tiles and requests, and releases what nobody else holds.
    virtual void release_all_graphics_resources_immediately();

protected:
    using Tile_map = std::unordered_map<Tile_key, Tile_ptr, Tile_key_hash, Tile_key_equal>;

    // On the render thread: releases the disposed objects that nobody else holds.
    void release_resources_();

    // Guards what follows; do not hold it while calling an operation of this class.
    std::mutex mutex_;
    std::size_t cache_size_ = 100;
    std::size_t cache_slack_ = 10; // by which the cache may exceed its size before it is trimmed
    Tile_map auxiliary_tiles_;     // for the subclass to use
    Tile_map tile_cache_;
    std::list<Tile_ptr> requests_; // the oldest first

private:
    void trim_cache_to_size_();
    std::vector<Tile_ptr> take_all_tiles_();

    std::shared_ptr<const Tiling_scheme> scheme_;
    std::vector<std::shared_ptr<HAL::Graphics_hardware_resource>> pending_resources_; // guarded too
};

} // namespace Vorl_runtimecore::Map_renderer

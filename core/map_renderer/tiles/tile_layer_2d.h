#pragma once

#include "core/map_renderer/tiles/tile_drawing_layer.h"
#include "core/map_renderer/tiles/tile_provider.h"

namespace Vorl_runtimecore::Map_renderer {

// A layer's hold on a Tile_provider.
class Tile_layer_base : public virtual Layer {
public:
    bool prepare() { return provider_->prepare(); }

    // On the render thread.
    void receive_tiles(const HAL::Device_ptr& device) {
        process_new_tiles_(provider_->deliver_tiles(device));
    }

protected:
    // Throws Null_ptr_exception without a provider, or if that has no tiling scheme.
    explicit Tile_layer_base(std::shared_ptr<Tile_provider> provider);

    virtual void process_new_tiles_(const std::vector<Tile_ptr>& tiles) = 0;

    const std::shared_ptr<Tile_provider> provider_;
};

// Shows the tiles of a Tile_provider, which a program that uses this library without the runtime
// can derive. The layers of apps are each a `Tile_layer`. This one asks for missing tiles in every
// frame that it prepares, also while the map moves, but for one that has failed not again while it
// stays in view.
class Tile_layer_2D final : public Tile_layer_base, public Tile_drawing_layer {
    struct Private_key {};

public:
    // Initialized if the provider's scheme is. Throws like Tile_layer_base.
    static std::shared_ptr<Tile_layer_2D> create(std::shared_ptr<Tile_provider> provider);

    Tile_layer_2D(Private_key, std::shared_ptr<Tile_provider> provider);
    ~Tile_layer_2D() override;

    using Tile_drawing_layer::prepare;
    using Tile_layer_base::prepare;

private:
    bool prepare_source_() override { return Tile_layer_base::prepare(); }
    bool update_requests_(const Tile_frames& frames, std::size_t due_count) override;
    void receive_textures_(const HAL::Device_ptr& device) override { receive_tiles(device); }
    void drop_requests_(const std::shared_ptr<Map>& map) override;
    void release_requests_() override;
    bool expects_tiles_() const override;

    void process_new_tiles_(const std::vector<Tile_ptr>& tiles) override;
    void forget_requests_();

    // With `tiles_mutex_` held.
    void process_tile_(const Tile& delivered);
    Tile_table::iterator find_fetch_tile_(const Tile_key& key);

    Tile_table fetch_list_; // asked for, or failed; under `tiles_mutex_`
};

} // namespace Vorl_runtimecore::Map_renderer

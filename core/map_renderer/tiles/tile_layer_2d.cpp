/*
 * Draws tiles that a Tile_provider fetches. An update lists the missing tiles in fetch_list_ and
 * submits them; deliveries come back through process_new_tiles_, which moves those with a texture
 * to ready_tiles_ and keeps failures listed. The table is shared under tiles_mutex_, and the
 * provider is called only after that is released.
 */
#include "core/map_renderer/tiles/tile_layer_2d.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/map_renderer/map/map.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

Tile_layer_base::Tile_layer_base(std::shared_ptr<Tile_provider> provider)
    : provider_(std::move(provider)) {
    // Later code uses the provider and its scheme without checking; the constructor of
    // Tile_layer_2D dereferences both.
    if (!provider_ || !provider_->tiling_scheme())
        throw Common::Null_ptr_exception("Tile_layer_base::Tile_layer_base provider is empty",
                                         Common::Library::map_renderer);
}

std::shared_ptr<Tile_layer_2D> Tile_layer_2D::create(std::shared_ptr<Tile_provider> provider) {
    return std::make_shared<Tile_layer_2D>(Private_key{}, std::move(provider));
}

Tile_layer_2D::Tile_layer_2D(Private_key, std::shared_ptr<Tile_provider> provider)
    : Tile_layer_base(std::move(provider)), Tile_drawing_layer(nullptr, Type::tile_2D) {
    const auto& scheme = provider_->tiling_scheme();
    set_tiling_scheme_(scheme);
    set_spatial_reference_(scheme->spatial_reference(), nullptr);
    set_initialized_(scheme->is_initialized());
}

Tile_layer_2D::~Tile_layer_2D() {
    provider_->cancel_all_tile_requests();
    release_graphics_hardware_resources();
}

// The entry with that key, or else another repetition of the tile.
Tile_drawing_layer::Tile_table::iterator Tile_layer_2D::find_fetch_tile_(const Tile_key& key) {
    // The exact key takes precedence, so a delivery reaches its own entry if there is one; only
    // otherwise are all entries searched for the same picture.
    if (const auto exact = fetch_list_.find(key); exact != fetch_list_.end())
        return exact;
    return std::ranges::find_if(
        fetch_list_, [&](const auto& entry) { return entry.first.is_same_world_tile(key); });
}

// The due count is ignored: whatever any of the frames lacks is asked for at once, hence the
// constant result.
bool Tile_layer_2D::update_requests_(const Tile_frames& frames, std::size_t) {
    std::vector<Tile_key> cancelled, missing;
    {
        const std::lock_guard lock(tiles_mutex_);
        std::erase_if(fetch_list_, [&](const auto& entry) {
            if (std::ranges::any_of(
                    frames, [&](const auto& frame) { return frame->contains(entry.first); }))
                return false;
            cancelled.push_back(entry.first);
            return true;
        });
        for (const Tile_frame_ptr& frame : frames) {
            for (const Tile_key& key : frame->keys_from_center()) {
                // If one picture shows at columns 3 and 11, only the first is submitted. The
                // second follows once the first has left fetch_list_; a failed one stays there and
                // holds back both.
                if (ready_tiles_.contains(key) || find_fetch_tile_(key) != fetch_list_.end())
                    continue;
                fetch_list_[key] = Tile::create(frame->tile_extent(key), key);
                fetch_list_[key]->status = Tile::Status::requested;
                missing.push_back(key);
            }
        }
    }
    // The mutex is free by now, so a provider that answers on the spot can enter
    // process_new_tiles_. Cancellations go first, because a withdrawn repetition and a new one may
    // share a picture.
    for (const Tile_key& key : cancelled)
        provider_->cancel_tile_request(key);
    for (const Tile_key& key : missing)
        provider_->submit_tile_request(key);
    return true;
}

void Tile_layer_2D::process_new_tiles_(const std::vector<Tile_ptr>& tiles) {
    const std::lock_guard lock(tiles_mutex_);
    for (const Tile_ptr& tile : tiles)
        process_tile_(*tile);
}

void Tile_layer_2D::process_tile_(const Tile& delivered) {
    const auto entry = find_fetch_tile_(delivered.key);
    // The tile was withdrawn after it had been asked for, so the delivery is ignored.
    if (entry == fetch_list_.end())
        return;
    Tile& tile = *entry->second;
    if (delivered.status != Tile::Status::texture_ready) {
        tile.status = Tile::Status::failed;
        if (delivered.status != Tile::Status::failed)
            Common::report("Tile_layer_2d::process_tile_ - tile status = %d.",
                           int(delivered.status));
    } else if (delivered.texture) {
        tile.fader.start();
        // Only the texture is taken over. The listed tile keeps its own key and extent, which may
        // be those of another repetition than the one delivered.
        tile.texture = delivered.texture;
        tile.status = Tile::Status::texture_ready;
        ready_tiles_.insert(fetch_list_.extract(entry));
        set_dirty(); // its other repetitions can be asked for now
    }
}

void Tile_layer_2D::forget_requests_() {
    const std::lock_guard lock(tiles_mutex_);
    fetch_list_.clear();
}

void Tile_layer_2D::drop_requests_(const std::shared_ptr<Map>& map) {
    // With the list emptied first, a delivery that still comes in finds no entry and is dropped.
    forget_requests_();
    provider_->cancel_all_tile_requests();
    provider_->dispose_all_graphics_resources_later(map.get());
}

void Tile_layer_2D::release_requests_() {
    forget_requests_();
    provider_->release_all_graphics_resources_immediately();
}

bool Tile_layer_2D::expects_tiles_() const {
    // The caller holds tiles_mutex_. Failed tiles stay listed but do not count, or the layer would
    // seem busy for as long as they are in view.
    return std::ranges::any_of(fetch_list_, [](const auto& entry) {
        return entry.second->status != Tile::Status::failed;
    });
}

} // namespace Vorl_runtimecore::Map_renderer

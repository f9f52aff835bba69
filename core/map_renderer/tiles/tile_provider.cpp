/*
 * Keeps tile requests, a cache and a queue of graphics objects awaiting release, all under one
 * mutex. Requests join at the back and leave when they are cancelled or all tiles are taken away.
 * Textures of cancelled and evicted tiles go through dispose_gpresource, which takes the mutex
 * itself; since that mutex is not recursive, the callers here unlock it first.
 */
#include "core/map_renderer/tiles/tile_provider.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

void Tile_provider::submit_tile_request(const Tile_key& key) {
    const std::lock_guard lock(mutex_);
    requests_.push_back(Tile::create({}, key));
}

void Tile_provider::submit_tile_request(const Tile_key& key,
                                        std::shared_ptr<HAL::Texture> texture) {
    const Tile_ptr tile = Tile::create({}, key);
    tile->fader.start();
    tile->texture = std::move(texture);
    const std::lock_guard lock(mutex_);
    requests_.push_back(tile);
}

void Tile_provider::cancel_tile_request(const Tile_key& key) {
    std::unique_lock lock(mutex_);
    const auto request = std::ranges::find(requests_, key, &Tile::key);
    if (request == requests_.end())
        return;
    // This pointer keeps the texture alive if the request was the last owner of its tile. Without
    // it, erasing could destroy the texture on whatever thread cancels.
    auto texture = (*request)->texture;
    requests_.erase(request);
    lock.unlock();
    dispose_gpresource(std::move(texture));
}

void Tile_provider::cancel_all_tile_requests() {
    std::unique_lock lock(mutex_);
    const std::list<Tile_ptr> cancelled = std::exchange(requests_, {});
    lock.unlock();
    for (const Tile_ptr& tile : cancelled)
        dispose_gpresource(tile->texture);
}

bool Tile_provider::prepare() {
    trim_cache_to_size_();
    return true;
}

void Tile_provider::trim_cache_to_size_() {
    std::unique_lock lock(mutex_);
    // With the defaults of 100 and 10, 110 tiles stay untouched and the 111th makes 11 go at once.
    // The test also ensures that `first_kept` below lies within the vector.
    if (tile_cache_.size() <= cache_size_ + cache_slack_)
        return;
    std::vector<std::pair<Tile_key, Tile_ptr>> evicted(tile_cache_.begin(), tile_cache_.end());
    const auto first_kept = evicted.end() - std::ptrdiff_t(cache_size_);
    // A full sort is not needed: this only gathers the lowest eviction ranks before `first_kept`,
    // and those tiles go.
    std::ranges::nth_element(evicted, first_kept, {},
                             [](const auto& entry) { return entry.second->eviction_rank; });
    evicted.erase(first_kept, evicted.end());
    for (const auto& [key, tile] : evicted)
        tile_cache_.erase(key);
    lock.unlock();
    for (const auto& [key, tile] : evicted)
        dispose_gpresource(tile->texture);
}

void Tile_provider::dispose_gpresource(std::shared_ptr<HAL::Graphics_hardware_resource> resource) {
    const std::lock_guard lock(mutex_);
    if (resource)
        pending_resources_.push_back(std::move(resource));
}

std::vector<Tile_ptr> Tile_provider::take_all_tiles_() {
    const std::lock_guard lock(mutex_);
    std::vector<Tile_ptr> tiles;
    for (Tile_map* table : {&auxiliary_tiles_, &tile_cache_}) {
        for (const auto& [key, tile] : *table)
            tiles.push_back(tile);
        table->clear();
    }
    tiles.insert(tiles.end(), requests_.begin(), requests_.end());
    requests_.clear();
    return tiles;
}

void Tile_provider::dispose_all_graphics_resources_later(
    HAL::Graphics_resource_disposer* disposer) {
    if (disposer) {
        std::unique_lock lock(mutex_);
        // Swapped out first, so that the disposer runs without the lock and may itself append to
        // this list.
        auto pending = std::exchange(pending_resources_, {});
        lock.unlock();
        for (auto& resource : pending)
            disposer->dispose_gpresource(std::move(resource));
    }
    for (const Tile_ptr& tile : take_all_tiles_())
        (disposer ? disposer : this)->dispose_gpresource(tile->texture);
}

void Tile_provider::release_all_graphics_resources_immediately() {
    // The returned tiles die at the end of this statement, so what only they held is gone before
    // the queue is looked through.
    take_all_tiles_();
    release_resources_();
}

void Tile_provider::release_resources_() {
    const std::lock_guard lock(mutex_);
    std::erase_if(pending_resources_, HAL::ReleaseResource());
}

} // namespace Vorl_runtimecore::Map_renderer

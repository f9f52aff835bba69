#pragma once

#include "core/map_renderer/tiles/tile_layer.h"

#include <set>

namespace Vorl_runtimecore::Tile_storage {
class Tile_reader;
}

namespace Vorl_runtimecore::Map_renderer {

// Shows a cache of compact bundles on the local disk: a folder, or a tile package (".tpk"), which
// somebody has brought and this only reads.
// Tiles are cut off at the cache's full extent. A damaged bundle leaves gaps, and is named once on
// standard error.
class Cache_tile_layer final : public Tile_layer {
    struct Private_key {};

public:
    static constexpr Type type{260};

    // `callback` may be null.
    static std::shared_ptr<Cache_tile_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback);

    Cache_tile_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback);
    ~Cache_tile_layer() override;

    // Opens the cache. A package may also give the layer its initial extent, scale range, legend
    // and thumbnail. A failure leaves the layer as it was, and throws
    // - Invalid_call_exception after a success, Invalid_argument_exception for an empty path;
    // - Internal_error_exception for a damaged package, configuration or extent, File_exception for
    //   an archive that holds no cache, std::invalid_argument for text in the place of a number;
    // - what JSON_parser throws for a service description, and Spatial_reference::create.
    void initialize(const std::string& path);

private:
    void process_tile_request_(const Tile_request_ptr& request) override;
    void on_unbind_from_map_() override;
    void report_damage_(const Tile_key& key);

    std::mutex initialize_mutex_;
    std::mutex damage_mutex_;
    std::set<std::string> damaged_bundles_;

    // Fixed once the layer is initialized.
    std::string path_;
    std::unique_ptr<Tile_storage::Tile_reader> tile_reader_;
    std::vector<int> level_ids_; // the numbers of the levels' folders
};

} // namespace Vorl_runtimecore::Map_renderer

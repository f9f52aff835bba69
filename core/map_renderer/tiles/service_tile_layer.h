#pragma once

#include "core/map_renderer/tiles/tile_layer.h"

namespace Vorl_runtimecore::Sqlite_rs {
class Connection;
}

namespace Vorl_runtimecore::Map_renderer {

// Shows tiles that a host fetches for it, usually from a web service.
//
// What the host delivers also goes into a store on the disk, so that a tile that comes back into
// view is not fetched again. The store is emptied whenever all tiles are dropped, and its file is
// deleted with the layer. All public operations are for any thread.
class Service_tile_layer final : public Tile_layer {
    struct Private_key {};

public:
    static constexpr Type type{516};

    // Requests and cancellations come on any of the core's threads and must return at once. Mind
    // the order of the numbers.
    class Tile_request_callback {
    public:
        virtual ~Tile_request_callback() = default;

        // To be answered with `set_tile`.
        virtual void request_tile(int level, int world_column, int row) = 0;
        virtual void cancel_request(int level, int world_column, int row) = 0;
    };

    // Either may be null.
    static std::shared_ptr<Service_tile_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback,
           std::shared_ptr<Tile_request_callback> host);

    Service_tile_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback,
                       std::shared_ptr<Tile_request_callback> host);

    // False for a grid that Tiling_scheme refuses; the layer keeps its spatial reference even so.
    // Throws Invalid_call_exception after a success.
    bool initialize(const Tile_grid& grid);

    // Where the store is kept; a file that is there is deleted. Returns whether a new store was
    // made, which cannot be before `initialize`. Without one the layer works all the same.
    bool set_cache_path(const std::string& path);

    // The host's answer, an encoded picture, which is decoded on the calling thread. With a count
    // of 0, or bytes that are no picture, the tile has failed; with a negative count it is blank.
    // Ignored unless the tile is still wanted.
    void set_tile(int level, int world_column, int row, const void* bytes, int count);

    // Forgets that these tiles have failed, so that the host is asked again for those in view.
    // Returns whether there are any.
    bool retry_tiles(const std::vector<Tile_key>& world_tiles) {
        return forget_failures_(world_tiles);
    }

private:
    void process_tile_request_(const Tile_request_ptr& request) override;
    void on_cancel_requests_(const std::vector<Tile_key>& keys, bool reset) override;

    void send_tile_request_(const Tile_request_ptr& request);
    void cancel_tile_request_(const Tile_key& key);
    Tile_request_ptr take_pending_(const Tile_key& world_tile);

    bool initialize_cache_(); // with `store_mutex_` held
    bool store_tile_in_cache_(const Tile_request& request, std::span<const std::uint8_t> bytes);
    bool get_tile_from_cache_(std::vector<std::uint8_t>& bytes, const Tile_key& key);

    const std::shared_ptr<Tile_request_callback> host_;

    // No other mutex of the layer is taken under either of these.
    std::mutex store_mutex_;
    std::string store_path_;
    int store_level_count_ = 0;
    std::shared_ptr<Sqlite_rs::Connection> store_;

    std::mutex pending_mutex_;
    std::map<Tile_key, Tile_request_ptr> pending_requests_; // those that the host has
};

} // namespace Vorl_runtimecore::Map_renderer

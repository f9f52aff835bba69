#pragma once

#include "core/map_renderer/tiles/tile_drawing_layer.h"

namespace Vorl_runtimecore::Map_renderer {

// A layer that fetches its tiles on the task threads, from the centre of the view outwards, at
// most one for each processor at a time, and no faster than frames take them in. Subclasses supply
// the fetch.
//
// A tile that has failed is not asked for again while it stays in view, unless its failure is
// forgotten.
class Tile_layer : public Tile_drawing_layer {
public:
    struct Tile_request {
        enum class Status { waiting = 0, started = 1, delivered = 2, no_tile = 3 };

        static std::shared_ptr<Tile_request> create(const Tile_key& key, Tile_frame_ptr frame);

        Tile_key key;                     // without sub keys
        Tile_frame_ptr render_properties; // of the frame that it was made for
        int id = 0;                       // a serial number; the oldest is served first
        std::atomic<bool> cancelled = false;
        std::atomic<Status> status = Status::waiting;
        std::shared_ptr<Raster::Bitmap> bitmap; // 32-bit; goes with `delivered`
    };
    using Tile_request_ptr = std::shared_ptr<Tile_request>;

    // How many textures one frame may make; 3 at first, and no limit below 1.
    void set_textures_per_draw(int count) { textures_per_draw_ = count; }

    // Whether tiles of coarser levels stand in for one that has failed; at first they do not.
    void set_request_alternate_tiles(bool request) { request_alternate_tiles_ = request; }

    std::optional<double> finest_resolution() const override;

    // Drops all tiles, and waits for the fetches that are running.
    void on_map_pause_() override;

protected:
    using Tile_drawing_layer::Tile_drawing_layer;

    void on_unbind_from_map_() override;

    // Called on a task thread. An override sets the request's `bitmap` and `status` and calls this
    // one, which delivers them: at once, or later on any thread. If it throws, the tile has failed.
    virtual void process_tile_request_(const Tile_request_ptr& request);

    // The requests for these tiles have been marked cancelled; with `reset`, as all were dropped.
    virtual void on_cancel_requests_(const std::vector<Tile_key>& /*keys*/, bool /*reset*/) {}

    // Whether any of the tiles, of which only the place in the world counts, had failed in view.
    bool forget_failures_(const std::vector<Tile_key>& world_tiles);

    // Sets `bitmap` and `status` to what the bytes give. There is no tile in a picture far larger
    // than the tiles of the scheme: a few bytes can claim any size, and a view has many tiles.
    void decode_tile_(Tile_request& request, std::span<const std::uint8_t> bytes) const;

private:
    struct Fetch {
        Tile_ptr tile;
        Tile_request_ptr request;
    };
    using Fetch_table = std::map<Tile_key, Fetch>;

    bool prepare_source_() override;
    bool update_requests_(const Tile_frames& frames, std::size_t due_count) override;
    void receive_textures_(const HAL::Device_ptr& device) override;
    void drop_requests_(const std::shared_ptr<Map>& map) override;
    void release_requests_() override;
    bool expects_tiles_() const override;

    Common::Shared_room::Part take_memory_(Tile_request& request) const;
    void replace_coarse_tiles_();
    void run_fetch_(const Tile_request_ptr& request);
    void wait_for_fetches_();

    // With `tiles_mutex_` held.
    Tile* find_tile_(const Tile_key& key) const;
    bool is_in_flight_elsewhere_(const Tile_key& key) const;
    void fetch_tile_async_(Fetch fetch);
    bool may_start_task_() const;
    void start_waiting_tasks_();
    void add_request_task_(const Tile_request_ptr& request);
    void queue_alternate_tile_requests_(const Fetch& failed);

    std::atomic<int> textures_per_draw_ = 3;
    std::atomic<bool> request_alternate_tiles_ = false;

    // Under `tiles_mutex_`. A tile passes through the tables in this order, then `ready_tiles_`.
    Fetch_table alternate_requests_; // substitutes, which the next pulse asks for
    Fetch_table fetch_list_;         // asked for, or failed
    Tile_table process_list_;        // their bitmaps wait to become textures
    int task_count_ = 0;             // scheduled or running
    int running_fetch_count_ = 0;
    std::condition_variable fetch_ended_;
};

} // namespace Vorl_runtimecore::Map_renderer

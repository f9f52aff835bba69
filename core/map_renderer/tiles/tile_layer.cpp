/*
 * Fetches tiles on background tasks and hands them to the render thread as textures. The pulse
 * withdraws unwanted requests and lists missing tiles, and tasks serve the list oldest first. A
 * delivered bitmap moves from fetch_list_ to process_list_, and receive_textures_ moves it on to
 * ready_tiles_ once it is a texture. Failed tiles stay in fetch_list_ as a record and may bring in
 * coarser substitutes through alternate_requests_. The tables and counters are shared under
 * tiles_mutex_, which is let go for fetching, decoding and uploading.
 */
#include "core/map_renderer/tiles/tile_layer.h"

#include "core/common/background_task.h"
#include "core/common/report.h"
#include "core/common/thread.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/raster/codecs.h"

#include <algorithm>
#include <climits>
#include <ranges>
#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// For fine screens a tile may be four times as wide and as high as its scheme says.
std::int64_t most_pixels_of_tile(const std::shared_ptr<const Tiling_scheme>& scheme) {
    constexpr std::int64_t largest_for_fine_screens = 2048 * 2048, largest = 4096 * 4096;
    if (!scheme)
        return largest;
    // A scheme of 256 * 256 allows 16 times its 65,536 pixels, or 1024 * 1024. One of 1024 * 1024
    // gets only 2048 * 2048, since the allowance for fine screens ends there. A larger stated size
    // is accepted as it is, up to 4096 * 4096.
    const std::int64_t stated =
        std::int64_t{scheme->tile_width_in_pixels()} * scheme->tile_height_in_pixels();
    return std::min(std::max(stated, std::min(16 * stated, largest_for_fine_screens)), largest);
}

} // namespace

Tile_layer::Tile_request_ptr Tile_layer::Tile_request::create(const Tile_key& key,
                                                              Tile_frame_ptr frame) {
    static std::atomic<int> ms_next_id = 0;
    auto request = std::make_shared<Tile_request>();
    // Copies the four numbers only. Sub keys are guarded by tiles_mutex_, while tasks read the
    // request's key without it.
    request->key = {key.level, key.row, key.column, key.world_column};
    request->render_properties = std::move(frame);
    request->id = ms_next_id++;
    return request;
}

std::optional<double> Tile_layer::finest_resolution() const {
    const int count = lod_count();
    return count > 0 ? std::optional(lod_resolution(count - 1)) : std::nullopt;
}

void Tile_layer::on_map_pause_() {
    Tile_drawing_layer::on_map_pause_();
    wait_for_fetches_();
}

void Tile_layer::on_unbind_from_map_() {
    Tile_drawing_layer::on_unbind_from_map_();
    wait_for_fetches_();
}

// Tasks that have not begun will find their requests cancelled, however long they have to queue.
void Tile_layer::wait_for_fetches_() {
    std::unique_lock lock(tiles_mutex_);
    // Waiting gives up the mutex, which the running fetches need in order to deliver and to lower
    // the count.
    fetch_ended_.wait(lock, [this] { return running_fetch_count_ == 0; });
}

// Failed tiles are found too, as they stay in fetch_list_, and this keeps them from being asked
// for again. The pointer is good only while the mutex is held.
Tile* Tile_layer::find_tile_(const Tile_key& key) const {
    for (const Fetch_table* table : {&alternate_requests_, &fetch_list_}) {
        if (const auto found = table->find(key); found != table->end())
            return found->second.tile.get();
    }
    for (const Tile_table* table : {&process_list_, &ready_tiles_}) {
        if (const auto found = table->find(key); found != table->end())
            return found->second.get();
    }
    return nullptr;
}

// A second repetition of a tile waits for the first: hosts tell requests apart by world column.
bool Tile_layer::is_in_flight_elsewhere_(const Tile_key& key) const {
    // Keys sort by level, row and then column, so starting at the smallest column visits just the
    // one row. A failed repetition does not count as in flight.
    for (auto entry = fetch_list_.lower_bound({key.level, key.row, INT_MIN, INT_MIN});
         entry != fetch_list_.end() && entry->first.level == key.level &&
         entry->first.row == key.row;
         ++entry) {
        if (entry->first.is_same_world_tile(key) &&
            entry->second.tile->status != Tile::Status::failed)
            return true;
    }
    return false;
}

bool Tile_layer::prepare_source_() {
    const std::lock_guard lock(tiles_mutex_);
    // The predicate also does the moving: a substitute that is free to go enters fetch_list_ and
    // is then erased here. The others stay for a later pulse.
    std::erase_if(alternate_requests_, [this](const auto& entry) {
        if (is_in_flight_elsewhere_(entry.first))
            return false;
        fetch_tile_async_(entry.second);
        return true;
    });
    start_waiting_tasks_();
    if (!is_memory_short())
        replace_coarse_tiles_();
    return !process_list_.empty();
}

// With `tiles_mutex_` held. They show like those of an earlier view until the new ones have come.
void Tile_layer::replace_coarse_tiles_() {
    constexpr int no_level = -1;

    // Keys are gathered first, because re-keying entries during the loop would change the table
    // being iterated.
    std::vector<Tile_key> coarse;
    // Picks tiles that hold no share of memory, except those already moved aside and those that
    // stand in for finer tiles.
    for (const auto& [key, tile] : ready_tiles_)
        if (!tile->memory && key.level != no_level && tile->key.get_sub_keys().empty())
            coarse.push_back(key);
    for (const Tile_key& key : coarse) {
        auto entry = ready_tiles_.extract(key);
        // Under level -1 the tile is no longer found by its real key, so the next update asks for
        // it anew. The table's key and the tile's own must change together.
        entry.key().level = entry.mapped()->key.level = no_level;
        ready_tiles_.insert(std::move(entry));
        set_dirty();
    }
}

bool Tile_layer::update_requests_(const Tile_frames& frames, std::size_t due_count) {
    const auto is_unwanted = [&](const Tile& tile) { return !is_wanted(frames, tile); };
    std::vector<Tile_key> cancelled;
    std::unique_lock lock(tiles_mutex_);
    std::erase_if(alternate_requests_,
                  [&](const auto& entry) { return is_unwanted(*entry.second.tile); });
    std::erase_if(process_list_, [&](const auto& entry) { return is_unwanted(*entry.second); });
    std::erase_if(fetch_list_, [&](const auto& entry) {
        if (!is_unwanted(*entry.second.tile))
            return false;
        // The task may still hold this request. The flag stops it in run_fetch_ if it has not
        // begun, and otherwise has process_tile_request_ discard the result.
        entry.second.request->cancelled = true;
        cancelled.push_back(entry.second.request->key);
        return true;
    });
    // The override is called without the mutex, so it may itself call what locks it, such as
    // forget_failures_.
    lock.unlock();
    if (!cancelled.empty())
        on_cancel_requests_(cancelled, false);
    for (const Tile_frame_ptr& frame : frames | std::views::take(due_count)) {
        std::vector<Tile_key> keys = frame->keys_from_center();
        // The partition must be stable to keep the order from the centre within both groups.
        // Request ids are given out in this order, and tasks are started by lowest id.
        std::ranges::stable_partition(keys, [&](const Tile_key& key) { // the margin can wait
            return frame->tile_extent(key).is_intersecting(frame->view);
        });
        lock.lock();
        for (const Tile_key& key : keys) {
            // A repetition whose twin is in flight is passed over without a record; the twin's
            // arrival or failure marks the layer dirty, and a later update asks for it.
            if (!find_tile_(key) && !is_in_flight_elsewhere_(key))
                fetch_tile_async_(
                    {Tile::create(frame->tile_extent(key), key), Tile_request::create(key, frame)});
        }
        start_waiting_tasks_();
        lock.unlock();
    }
    return due_count == frames.size();
}

bool Tile_layer::forget_failures_(const std::vector<Tile_key>& world_tiles) {
    const auto is_meant = [&](const auto& entry) {
        return entry.second.tile->status == Tile::Status::failed &&
               std::ranges::any_of(world_tiles, [&](const Tile_key& key) {
                   return entry.first.is_same_world_tile(key);
               });
    };
    std::unique_lock lock(tiles_mutex_);
    // Erasing the entry is enough to allow another attempt, since find_tile_ then no longer finds
    // the tile.
    const bool found = std::erase_if(fetch_list_, is_meant) > 0;
    lock.unlock();
    if (found)
        set_dirty();
    return found;
}

// Only lists the fetch as waiting; a task for it comes from start_waiting_tasks_. The table's key
// has no sub keys, while the tile's own key keeps them.
void Tile_layer::fetch_tile_async_(Fetch fetch) {
    fetch.tile->status = Tile::Status::requested;
    fetch.tile->request_id = fetch.request->id;
    fetch_list_.emplace(fetch.request->key, fetch);
}

// Bitmaps that are decoded long before a frame can take them in would double the memory of a view.
bool Tile_layer::may_start_task_() const {
    constexpr int frames_ahead = 2;
    static const int max_task_count = Common::Thread::get_processor_count();
    const int per_frame = textures_per_draw_;
    // With 3 textures per frame, 5 waiting bitmaps still allow a task (5 / 2 = 2), but 6 do not (6
    // / 2 = 3). Tasks already under way can push the list beyond that.
    return task_count_ < max_task_count &&
           (per_frame < 1 || std::ssize(process_list_) / frames_ahead < per_frame);
}

void Tile_layer::start_waiting_tasks_() {
    while (may_start_task_()) {
        // The table is sorted by place, not age, so the lowest id has to be searched for. The loop
        // ends because add_request_task_ takes the chosen request out of the waiting state.
        const Tile_request_ptr* oldest = nullptr;
        for (const auto& [key, fetch] : fetch_list_) {
            if (fetch.request->status == Tile_request::Status::waiting &&
                (!oldest || fetch.request->id < (*oldest)->id))
                oldest = &fetch.request;
        }
        if (!oldest)
            return;
        add_request_task_(*oldest);
    }
}

void Tile_layer::add_request_task_(const Tile_request_ptr& request) {
    // The weak pointer keeps a queued task from prolonging the life of the layer; if the layer is
    // gone, the task does nothing.
    Common::run_in_background("Tile_layer::add_request_task_", [weak = weak_from_this(), request] {
        if (const auto layer = weak.lock())
            static_cast<Tile_layer&>(*layer).run_fetch_(request);
    });
    // Setting this after scheduling is sound only because the caller holds tiles_mutex_:
    // run_fetch_ must lock it first, so `started` cannot overwrite the outcome of the fetch.
    request->status = Tile_request::Status::started;
    ++task_count_;
}

void Tile_layer::run_fetch_(const Tile_request_ptr& request) {
    std::unique_lock lock(tiles_mutex_);
    // The flag is tested and the count raised under one lock. A thread that cancels and then waits
    // therefore either stops this fetch or sees it counted.
    if (!request->cancelled) {
        ++running_fetch_count_;
        lock.unlock();
        try {
            process_tile_request_(request);
        } catch (...) {
            Common::report_current_exception("Tile_layer::process_tile_request_");
            request->status = Tile_request::Status::no_tile;
            // The qualified call goes past the override that threw, straight to the delivery
            // below, which records the failure.
            Tile_layer::process_tile_request_(request);
        }
        lock.lock();
        --running_fetch_count_;
        fetch_ended_.notify_all();
    }
    // Cancelled requests give back their slot too, as it was taken on scheduling. The next fetch
    // then starts without waiting for a pulse.
    --task_count_;
    start_waiting_tasks_();
}

void Tile_layer::decode_tile_(Tile_request& request, std::span<const std::uint8_t> bytes) const {
    request.bitmap = Raster::decode_image(bytes, most_pixels_of_tile(tiling_scheme())).bitmap;
    request.status =
        request.bitmap ? Tile_request::Status::delivered : Tile_request::Status::no_tile;
}

// A tile may be finer than the scheme says or the view shows, as many are that are made for fine
// screens. A few bytes can be as fine.
Common::Shared_room::Part Tile_layer::take_memory_(Tile_request& request) const {
    const auto scheme = tiling_scheme();
    const Tile_frame_ptr& frame = request.render_properties;
    if (!scheme || !frame || !request.bitmap)
        return {};
    // Both sides are divided by the resolution: an extent of 1000 by 1000 map units at 2 units per
    // pixel counts as 500 * 500 = 250,000 pixels.
    const auto pixels_of = [&](const Geometry::Envelope_2D& extent) {
        return extent.get_width() / frame->units_per_pixel * extent.get_height() /
               frame->units_per_pixel;
    };
    const double stated = double(scheme->tile_width_in_pixels()) * scheme->tile_height_in_pixels();
    const double shown = pixels_of(frame->tile_extent(request.key));
    return take_memory(request.bitmap, std::max(stated, shown), pixels_of(frame->view));
}

// Everything costly, from examining the bitmap to reserving memory, happens before the lock, so
// that the pulse is not held up.
void Tile_layer::process_tile_request_(const Tile_request_ptr& request) {
    const Tile_request::Status status = request->status;
    const auto coverage = request->bitmap ? coverage_of(*request->bitmap) : Coverage::partial;
    if (request->bitmap)
        reduce_if_plain(request->bitmap);
    auto memory = take_memory_(*request);
    note_end_of_heavy_work();

    std::unique_lock lock(tiles_mutex_);
    const auto entry = fetch_list_.find(request->key);
    // The key alone is not enough: after a cancellation the same tile may have been asked for
    // again, and the entry then belongs to the newer request.
    if (entry == fetch_list_.end() || request->cancelled)
        return;
    // This copy keeps the tile alive when its entry is erased below.
    const Tile_ptr tile = entry->second.tile;
    // Also after a failure, which frees the other repetitions of the tile to be asked for.
    set_dirty();

    if (status == Tile_request::Status::delivered) {
        fetch_list_.erase(entry);
        if (request->bitmap) {
            tile->bitmap = std::move(request->bitmap);
            tile->memory = std::move(memory);
            tile->coverage = coverage;
            tile->status = Tile::Status::bitmap_ready;
            tile->fader.start();
            process_list_.emplace(request->key, tile);
        }
        return;
    }
    // The entry stays listed, which is what prevents another request until the tile goes out of
    // use or forget_failures_ removes it.
    tile->status = Tile::Status::failed;
    if (status == Tile_request::Status::no_tile) {
        if (request_alternate_tiles_)
            queue_alternate_tile_requests_(entry->second);
        return;
    }
    lock.unlock();
    Common::report("Tile_layer::process_tile_request_ - tile status = %d.", int(status));
}

// A substitute that has failed itself hands its new task on to its own substitutes, level by level:
// where levels are close, several tiles have the same one.
void Tile_layer::queue_alternate_tile_requests_(const Fetch& failed) {
    // A work list that grows during the loop. Each failure is copied out of it, because push_back
    // may move the elements.
    std::vector<Fetch> failures{failed};
    std::unordered_set<const Tile*> known;
    for (std::size_t i = 0; i < failures.size(); ++i) {
        const Fetch failure = failures[i];
        const Tile_frame_ptr& frame = failure.request->render_properties;
        for (const Tile_key& key : frame->coarser_keys(failure.tile->key)) {
            if (!find_tile_(key))
                alternate_requests_[key] = {Tile::create(frame->tile_extent(key), key),
                                            Tile_request::create(key, frame)};
            // The sub key is added before this substitute can join the list. If level 4 has failed
            // as well, its key is then copied to level 3 with its list, so level 3 reaches the
            // level 5 tile through it.
            find_tile_(key)->key.add_sub_key(failure.tile->key);

            const auto fetch = fetch_list_.find(key);
            if (fetch != fetch_list_.end() && fetch->second.tile->status == Tile::Status::failed &&
                known.insert(fetch->second.tile.get()).second)
                failures.push_back(fetch->second);
        }
    }
}

void Tile_layer::receive_textures_(const HAL::Device_ptr& device) {
    // The tiles stay listed during the upload, or the pulse would ask for them again.
    std::unique_lock lock(tiles_mutex_);
    // The copies share ownership, so a tile withdrawn during the upload lives until the upload is
    // done.
    std::vector<std::pair<Tile_key, Tile_ptr>> chosen(process_list_.begin(), process_list_.end());
    lock.unlock();
    std::ranges::sort(chosen, {}, [](const auto& entry) { return entry.second->request_id; });
    // With a limit of 3 and 8 bitmaps waiting, the three oldest are taken and five stay listed for
    // later frames.
    if (const int limit = textures_per_draw_; limit >= 1 && std::ssize(chosen) > limit)
        chosen.resize(limit);
    for (const auto& [key, tile] : chosen)
        tile->convert_bitmap_to_texture(device);

    lock.lock();
    for (const auto& [key, tile] : chosen) {
        // During the upload the tile may have been withdrawn, or another listed under its key;
        // only the very tile that was uploaded moves on.
        if (const auto entry = process_list_.find(key);
            entry != process_list_.end() && entry->second == tile)
            ready_tiles_.insert(process_list_.extract(entry));
    }
    lock.unlock(); // before the textures of those that were withdrawn meanwhile go
}

void Tile_layer::drop_requests_(const std::shared_ptr<Map>&) {
    std::vector<Tile_key> cancelled;
    {
        const std::lock_guard lock(tiles_mutex_);
        for (const auto& [key, fetch] : fetch_list_) {
            fetch.request->cancelled = true;
            cancelled.push_back(key);
        }
        alternate_requests_.clear();
        fetch_list_.clear();
        process_list_.clear();
    }
    // Substitutes still in alternate_requests_ are not reported, as they were never asked for.
    on_cancel_requests_(cancelled, true);
}

void Tile_layer::release_requests_() {
    const std::lock_guard lock(tiles_mutex_);
    alternate_requests_.clear();
    fetch_list_.clear();
    process_list_.clear();
}

bool Tile_layer::expects_tiles_() const {
    // Reads the tables without locking, since the caller holds the mutex. A dirty layer counts as
    // expecting tiles because its next pulse may ask for more.
    return is_dirty_() || !alternate_requests_.empty() || !process_list_.empty() ||
           std::ranges::any_of(fetch_list_, [](const auto& entry) {
               return entry.second.tile->status != Tile::Status::failed;
           });
}

} // namespace Vorl_runtimecore::Map_renderer

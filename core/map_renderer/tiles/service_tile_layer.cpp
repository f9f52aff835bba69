/*
 * Answers the map's tile requests from a store on the disk, and passes those that it lacks to the
 * host. The host's answer comes back through `set_tile`, is decoded, stored in its encoded form,
 * and handed to the base class like a tile from the store. Pending requests and the store have a
 * mutex each, since requests, answers and cancellations may meet on different threads. A store
 * needs both a path and the number of levels, so `initialize` and `set_cache_path` may come in
 * either order; whichever is second makes it.
 */
#include "core/map_renderer/tiles/service_tile_layer.h"

#include "core/common/sqlite_exceptions.h"
#include "core/common/stream.h"
#include "core/sqlite_rs/handles/connection.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Tiles may be protected, and the store usually lies in a folder that all users share.
bool create_private_file(const std::string& path) {
    // O_EXCL refuses a name that is taken, even by a symbolic link, so the mode 0600 applies to a
    // file made here. An empty file is a valid empty database to SQLite, which can then open it.
    const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    return file >= 0 && ::close(file) == 0;
}

std::string store_table(int level) {
    return "lod_" + std::to_string(level);
}

// The row fills the upper 32 bits and the column the lower; the level is left out because it picks
// the table. Row 2 and column 3 give 2 * 2^32 + 3 = 8589934595. Without the unsigned cast, the
// sign bits of a negative column would overwrite the row.
std::int64_t store_row_id(const Tile_key& key) {
    return std::int64_t{key.row} << 32 | std::uint32_t(key.world_column);
}

std::unique_ptr<Sqlite_rs::Connection> create_store(const std::string& path, int level_count) {
    using Sqlite_rs::Connection;
    auto store = std::make_unique<Connection>(path, Connection::Access::create);
    store->set_delete_on_close(true);
    // The store does not outlive the process, so no tile need wait for the disk.
    store->set_journal_mode(Connection::Journal_mode::memory);
    store->execute("PRAGMA synchronous = OFF");

    // One savepoint around the loop makes a single transaction of all the tables, instead of one
    // for each level.
    Sqlite_rs::Savepoint all_levels(*store);
    for (int level = 0; level < level_count; ++level)
        store->run("CREATE TABLE " + store_table(level) +
                   " (rowid INTEGER PRIMARY KEY, data BLOB)");
    all_levels.release();
    return store;
}

} // namespace

std::shared_ptr<Service_tile_layer>
Service_tile_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback,
                           std::shared_ptr<Tile_request_callback> host) {
    return std::make_shared<Service_tile_layer>(Private_key{}, std::move(callback),
                                                std::move(host));
}

Service_tile_layer::Service_tile_layer(Private_key,
                                       std::shared_ptr<Spatial_reference_status_callback> callback,
                                       std::shared_ptr<Tile_request_callback> host)
    : Tile_layer(std::move(callback), type), host_(std::move(host)) {}

bool Service_tile_layer::initialize(const Tile_grid& grid) {
    if (is_initialized())
        throw Common::Invalid_call_exception("Layer has already been initialized!",
                                             Common::Library::map_renderer);
    if (!grid.spatial_reference)
        return false;
    const auto scheme = Tiling_scheme::create();
    const bool usable = scheme->initialize(grid);
    if (usable) {
        set_tiling_scheme_(scheme);
        const std::lock_guard lock(store_mutex_);
        // Under the mutex, because `set_cache_path` may run on another thread. A path that was set
        // earlier gets its store only now.
        store_level_count_ = scheme->lod_count();
        initialize_cache_();
    }
    // Last: a map that finds it takes extent and limits in the same pulse.
    set_spatial_reference_(grid.spatial_reference, nullptr);
    set_initialized_(usable);
    set_dirty();
    return usable;
}

bool Service_tile_layer::set_cache_path(const std::string& path) {
    const std::lock_guard lock(store_mutex_);
    // The same path again keeps the present store and its tiles. An empty path, in place of
    // another, closes the store without making a new one.
    if (path == store_path_)
        return false;
    store_path_ = path;
    return initialize_cache_();
}

bool Service_tile_layer::initialize_cache_() {
    // The old connection must go first: it deletes its file on closing, and after a reset the new
    // store has the same path.
    store_.reset();
    if (store_path_.empty() || store_level_count_ == 0)
        return false;
    // `create_private_file` fails if a file is still there.
    Common::File_stream::file_delete(store_path_);
    if (!create_private_file(store_path_))
        return false;
    try {
        store_ = create_store(store_path_, store_level_count_);
        return true;
    } catch (const Common::Sqlite_exception&) {
        // `store_` is still null here, so each tile is then asked of the host.
        return false;
    }
}

bool Service_tile_layer::store_tile_in_cache_(const Tile_request& request,
                                              std::span<const std::uint8_t> bytes) {
    const std::lock_guard lock(store_mutex_);
    // A tile from before a clear must not get into the store that came with it.
    if (!store_ || request.cancelled)
        return false;
    try {
        // Each level has its own statement text, as a table name cannot be bound. A tile that is
        // delivered again replaces the earlier one.
        store_
            ->cached("INSERT OR REPLACE INTO " + store_table(request.key.level) + " VALUES (?, ?)")
            .bind_all(store_row_id(request.key), std::as_bytes(bytes))
            .run();
        return true;
    } catch (const Common::Sqlite_exception&) {
        return false;
    }
}

bool Service_tile_layer::get_tile_from_cache_(std::vector<std::uint8_t>& bytes,
                                              const Tile_key& key) {
    const std::lock_guard lock(store_mutex_);
    if (!store_)
        return false;
    try {
        auto row =
            store_->cached("SELECT data FROM " + store_table(key.level) + " WHERE rowid = ?");
        if (!row.bind_all(store_row_id(key)).step())
            return false;
        // SQLite's blob memory is valid only until the statement is stepped, reset or finalized,
        // hence the copy while `row` lives.
        const Sqlite_rs::Bytes blob = row[0].blob();
        const auto* data = reinterpret_cast<const std::uint8_t*>(blob.data());
        bytes.assign(data, data + blob.size());
        return !bytes.empty();
    } catch (const Common::Sqlite_exception&) {
        return false; // the tile is fetched again
    }
}

// A hit is finished on this thread. After a miss the base class gets the request later, from
// `set_tile`.
void Service_tile_layer::process_tile_request_(const Tile_request_ptr& request) {
    std::vector<std::uint8_t> bytes;
    if (!get_tile_from_cache_(bytes, request->key))
        return send_tile_request_(request);
    decode_tile_(*request, bytes);
    Tile_layer::process_tile_request_(request);
}

void Service_tile_layer::send_tile_request_(const Tile_request_ptr& request) {
    const Tile_key& key = request->key;
    {
        // A request that is cancelled after this test is found by `cancel_tile_request_`.
        const std::lock_guard lock(pending_mutex_);
        if (!host_ || request->cancelled)
            return;
        Tile_request_ptr& pending = pending_requests_[key];
        // If the host is still working on this key, only the pointer is exchanged, and the one
        // answer serves the newer request. A cancelled entry does not count, so the host is asked
        // anew.
        const bool host_has_it = pending && !pending->cancelled;
        pending = request;
        if (host_has_it)
            return;
    }
    // The entry is in place and the mutex free by now, so a host may call `set_tile` from inside
    // this call without a deadlock.
    host_->request_tile(key.level, key.world_column, key.row);

    // If the request was cancelled just before, the host heard of that first.
    if (request->cancelled) {
        const std::lock_guard lock(pending_mutex_);
        // An entry that is still there belongs to a newer request, or is left to
        // `cancel_tile_request_`, which tells the host itself.
        if (!pending_requests_.contains(key))
            host_->cancel_request(key.level, key.world_column, key.row);
    }
}

// Searches all entries, because the host names a tile by its world column while the map is ordered
// by the whole key. Extracting the entry lets one answer serve one request; another finds it gone.
Tile_layer::Tile_request_ptr Service_tile_layer::take_pending_(const Tile_key& world_tile) {
    const std::lock_guard lock(pending_mutex_);
    const auto found = std::ranges::find_if(pending_requests_, [&](const auto& entry) {
        return entry.first.is_same_world_tile(world_tile) && !entry.second->cancelled;
    });
    return found == pending_requests_.end() ? nullptr : pending_requests_.extract(found).mapped();
}

void Service_tile_layer::set_tile(int level, int world_column, int row, const void* bytes,
                                  int count) {
    // The key takes the row before the column, unlike the host's calls.
    const Tile_request_ptr request = take_pending_({level, row, world_column, world_column});
    if (!request)
        return;
    if (count < 0) {
        // One transparent pixel, stretched, is as blank as a whole tile of them.
        request->bitmap = Raster::Bitmap::create(1, 1);
        request->status =
            request->bitmap ? Tile_request::Status::delivered : Tile_request::Status::no_tile;
    } else {
        // Null bytes become an empty span whatever the count, and so fail like a count of 0.
        const std::span encoded(static_cast<const std::uint8_t*>(bytes), bytes ? count : 0);
        decode_tile_(*request, encoded);
        if (request->bitmap)
            store_tile_in_cache_(*request, encoded); // or the host is asked again another time
    }
    // Failed and blank tiles go on as well, though neither is stored.
    Tile_layer::process_tile_request_(request);
}

void Service_tile_layer::on_cancel_requests_(const std::vector<Tile_key>& keys, bool reset) {
    for (const Tile_key& key : keys)
        cancel_tile_request_(key);
    if (reset) {
        const std::lock_guard lock(store_mutex_);
        initialize_cache_();
    }
}

void Service_tile_layer::cancel_tile_request_(const Tile_key& key) {
    {
        const std::lock_guard lock(pending_mutex_);
        // Whoever removes the entry settles the request: if `take_pending_` was first, the host
        // has answered and hears of no cancellation. Entries are made only with a host, so `host_`
        // is not null below.
        if (pending_requests_.erase(key) == 0)
            return;
    }
    host_->cancel_request(key.level, key.world_column, key.row);
}

} // namespace Vorl_runtimecore::Map_renderer

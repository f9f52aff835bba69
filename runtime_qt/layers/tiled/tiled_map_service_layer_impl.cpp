/*
 * Stands between a Tile_exchange, which speaks for the core layer, and whoever supplies the tiles.
 * A request goes out as a message if tile_request gives one, and in any case as
 * request_tile_async, for a handler or the application. Answers come back through
 * on_receive_tile_response or on_set_tile and its device and URL forms, and end in the exchange.
 * The exchange lives from create_native_layer to recycle, so a late answer must expect to find
 * none.
 */
#include "runtime_qt/layers/tiled/tiled_map_service_layer_impl.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/scratch_folder.h"
#include "runtime_qt/map/core_callbacks.h"
#include "utility_qt/file_utility.h"

#include <QDir>
#include <QPointer>
#include <QUuid>

namespace VorlRuntimeQt {

namespace {

constexpr double seconds_between_requests_in_motion = 0.5;

// A random name keeps layers from sharing a store. It has 39 characters: 36 of the UUID without
// its braces, and ".db".
std::string new_tile_store_path() {
    const QString name = QUuid::createUuid().toString(QUuid::WithoutBraces) + ".db";
    return QDir(scratch_folder()).filePath(name).toStdString();
}

} // namespace

Tiled_map_service_layer_impl::Tiled_map_service_layer_impl(const QString& url,
                                                           UserCredentials* credentials,
                                                           QObject* parent)
    : Adjustable_layer_impl(parent) {
    // No override of a derived class can run during construction, and the qualified name makes
    // that plain.
    Tiled_map_service_layer_impl::create_native_layer();
    set_url(url);
    if (credentials)
        set_credentials(credentials);
}

void Tiled_map_service_layer_impl::create_native_layer() {
    using Self = Tiled_map_service_layer_impl;
    exchange_ = std::make_unique<Tile_exchange>(make_status_callback());
    connect(exchange_.get(), &Tile_exchange::requested, this, &Self::on_request_tile_);
    connect(exchange_.get(), &Tile_exchange::cancelled, this, &Self::on_cancel_request_);
    connect(exchange_.get(), &Tile_exchange::progress, this, &Self::layer_progress);
    // These two report whether tiles are missed for want of an answer. The way back is ask_again,
    // which calls retry_missing. The connections end with the exchange, so creating it anew does
    // not double them.
    connect(exchange_.get(), &Tile_exchange::missed, &retry(), &NetworkRetry::miss);
    connect(exchange_.get(), &Tile_exchange::settled, &retry(), &NetworkRetry::settle);
    exchange_->core_layer()->set_request_alternate_tiles(true);
    set_core_layer(exchange_->core_layer());
    Adjustable_layer_impl::create_native_layer();
}

void Tiled_map_service_layer_impl::recycle() {
    Adjustable_layer_impl::recycle();
    exchange_.reset();
    // An entry left over would keep on_request_tile_ from sending a message for that tile after
    // the layer is created again.
    pending_requests_.clear();
    refusal_.clear();
    has_tiles_ = false;
}

void Tiled_map_service_layer_impl::init(const bool& visible, const QList<int>&, const QString& name,
                                        const float& opacity) {
    set_visible(visible);
    set_name(name);
    set_opacity(opacity);
}

void Tiled_map_service_layer_impl::internal_init() {
    if (begin_initialization())
        complete_initialization();
}

void Tiled_map_service_layer_impl::initialize_native_layer() {
    const Core_map::Tile_grid grid = tile_grid();
    if (!grid.spatial_reference)
        return fail_initialization(no_spatial_reference);
    if (grid.full_extent.is_empty())
        return fail_initialization(no_full_extent);
    Tile_exchange::Core_layer& core = *exchange_->core_layer();
    // The reference and the extent have been checked by now, so a refusal by the core is put down
    // to the tile info.
    if (!core.initialize(grid))
        return fail_initialization(no_tile_info);

    set_resolution_list({grid.resolutions.begin(), grid.resolutions.end()});
    initialize_min_max_scales(service_info().minScale(), service_info().maxScale());
    // Without a store the layer still works, so this only warns and does not fail the
    // initialization.
    if (!core.set_cache_path(new_tile_store_path()))
        qWarning("Tiles cannot be kept in %s", qUtf8Printable(scratch_folder()));
    core.set_request_intervals(seconds_between_requests_in_motion,
                               seconds_between_requests_in_motion);
}

Core_map::Tile_grid Tiled_map_service_layer_impl::tile_grid() const {
    return make_tile_grid(tile_info(), full_extent(), default_spatial_reference());
}

Core_map::Tile_grid
Tiled_map_service_layer_impl::make_tile_grid(const TileInfo& info, const Envelope& extent,
                                             const SpatialReference& reference) {
    Core_map::Tile_grid grid;
    grid.spatial_reference = reference.core();
    grid.origin = {info.origin().x(), info.origin().y()};
    grid.full_extent = extent.box();
    // Both lists grow together, so index i in each is level i of the tile info, the same number
    // that Tile_address carries.
    for (const LOD& level : info.lods()) {
        grid.scales.push_back(level.scale());
        grid.resolutions.push_back(level.resolution());
    }
    grid.dpi = info.dpi();
    // Columns and rows here count the pixels of one tile: 512 columns and 256 rows make it 512
    // wide and 256 high.
    grid.tile_width = info.cols();
    grid.tile_height = info.rows();
    return grid;
}

void Tiled_map_service_layer_impl::set_tile_handler(TileHandler* handler) {
    using Self = Tiled_map_service_layer_impl;
    // Thrown before anything changes, so the former handler stays connected.
    if (is_ready())
        throw Exception("TileHandler can only be set before layer initialization.");
    // Otherwise the former handler would go on getting requests, and its answers would compete
    // with the new one's.
    if (handler_) {
        disconnect(this, &Self::request_tile_async, handler_, &TileHandler::requestTile);
        disconnect(handler_, &TileHandler::setTile, this, &Self::on_set_tile);
    }
    handler_ = handler;
    if (handler) {
        // With Qt's automatic connections, a handler in another thread gets its requests queued,
        // and its answers arrive in this object's thread. One in the same thread may answer before
        // the emit returns.
        connect(this, &Self::request_tile_async, handler, &TileHandler::requestTile);
        connect(handler, &TileHandler::setTile, this, &Self::on_set_tile);
    }
}

void Tiled_map_service_layer_impl::clear_tiles() {
    // From here on note_refusal_ judges by the new answers alone, so an error can show again if
    // they are all refused.
    has_tiles_ = false;
    if (exchange_)
        exchange_->core_layer()->clear_tiles();
}

Tile_request_message
Tiled_map_service_layer_impl::make_tile_request(Tiled_layer_type kind, const QString& url,
                                                const Tile_address& tile) const {
    // Row comes before column here, unlike in Tile_address: level 3, column 5, row 2 is passed on
    // as 3, 2, 5.
    Tile_request_message message({layer_id(), tile.level, tile.row, tile.col});
    message.url = url;
    message.layer_kind = kind;
    message.status = Message_status::requested;
    return message;
}

void Tiled_map_service_layer_impl::on_request_tile_(Tile_address tile) {
    if (!pending_requests_.contains(tile)) {
        if (const auto message = tile_request(tile)) {
            // Stored before the signal, since a directly connected slot may answer at once, and an
            // answer without an entry is dropped.
            pending_requests_.emplace(tile, *message);
            emit signal_tile_request(*message);
        }
    }
    emit request_tile_async(tile.level, tile.col, tile.row);
}

void Tiled_map_service_layer_impl::on_cancel_request_(Tile_address tile) {
    // Taken out first, so that an answer arriving from now on finds no entry.
    if (auto pending = pending_requests_.extract(tile)) {
        pending.mapped().status = Message_status::cancelled;
        emit signal_tile_request(pending.mapped());
    }
    emit cancel_tile_async(tile.level, tile.col, tile.row);
}

void Tiled_map_service_layer_impl::on_receive_tile_response(const Tile_request_message& message) {
    // The echo of a cancellation must not end a newer request for the same tile.
    if (message.status == Message_status::cancelled)
        return;
    // The map is ordered by tile but the answer is known by its message key, hence the search
    // through all entries.
    const auto pending = std::ranges::find_if(
        pending_requests_, [&](const auto& entry) { return entry.second.key() == message.key(); });
    if (pending == pending_requests_.end())
        return;
    // An empty hidden_etag_ must not match, or answers without an etag would all count as hidden.
    const bool hidden = !hidden_etag_.isEmpty() && message.etag == hidden_etag_;
    // Copied, because the key goes with the entry erased next.
    const Tile_address tile = pending->first;
    pending_requests_.erase(pending);
    // The exchange emits signals in the midst of these calls, and a receiver may delete or recycle
    // this layer. So both are tested before going on.
    const QPointer<Tiled_map_service_layer_impl> alive(this);
    if (hidden)
        exchange_->deliver(tile, {});
    else if (message.lost)
        exchange_->miss(tile, message.url);
    else if (message.is_web_page)
        exchange_->refuse(tile, message.url);
    else
        exchange_->deliver(tile, message.data, message.url);
    if (!alive || !exchange_)
        return;
    retry().expect(); // the others
    if (message.status == Message_status::failed && !message.lost)
        look_for_sign_in();
    if (alive)
        note_refusal_(message);
}

// A tile that is refused in a view of others is only missing.
void Tiled_map_service_layer_impl::note_refusal_(const Tile_request_message& answer) {
    // Keeps the latest reason, shown only when no request is pending and no picture has come. If
    // three tiles are all refused, the third answer sets the error, with its own reason. If one of
    // them brings a picture, the error is cleared and stays so until has_tiles_ is reset.
    if (answer.lost)
        refusal_ = answer.reason_of_loss();
    else if (answer.is_refused)
        refusal_ = answer.reason_for_no_picture();
    else if (!answer.data.isEmpty() && answer.start_of_reason().isEmpty())
        has_tiles_ = true;
    if (has_tiles_)
        set_picture_error({});
    else if (pending_requests_.empty() && !refusal_.isEmpty())
        set_picture_error(refusal_);
}

void Tiled_map_service_layer_impl::ask_again() {
    if (is_ready())
        exchange_->retry_missing();
    else
        Adjustable_layer_impl::ask_again();
}

// The core layer keeps no account of the tiles that were refused.
void Tiled_map_service_layer_impl::on_sign_in_found() {
    if (is_ready())
        clear_tiles();
    else
        ask_again();
}

void Tiled_map_service_layer_impl::on_set_tile(int level, int col, int row,
                                               const QByteArray& data) {
    if (!exchange_)
        return;
    // Empty data means a blank tile here. Given to deliver, it would count as a failure, and a
    // coarser tile would fill in.
    if (data.isEmpty())
        exchange_->deliver_blank({level, col, row});
    else
        exchange_->deliver({level, col, row}, data);
}

void Tiled_map_service_layer_impl::set_tile_from_device(int level, int col, int row,
                                                        QIODevice* device) {
    // A device that is already open is read from its present position. Null, or one that cannot be
    // opened, makes the tile fail.
    if (device && (device->isOpen() || device->open(QIODevice::ReadOnly)))
        on_set_tile(level, col, row, device->readAll());
    else if (exchange_)
        exchange_->deliver({level, col, row}, {});
}

void Tiled_map_service_layer_impl::set_tile_from_url(int level, int col, int row, const QUrl& url) {
    if (url.isEmpty()) {
        on_set_tile(level, col, row, {});
    } else if (!FileUtility::isUrl(url)) {
        // The file may live on the stack, as it is read whole before the call returns.
        QFile file(FileUtility::resolvedPath(url));
        set_tile_from_device(level, col, row, FileUtility::openToReadWhole(file) ? &file : nullptr);
    } else if (exchange_) {
        exchange_->download({level, col, row}, url);
    }
}

} // namespace VorlRuntimeQt

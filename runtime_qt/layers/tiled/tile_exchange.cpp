#include "runtime_qt/layers/tiled/tile_exchange.h"

#include "runtime_qt/core/decoded_picture.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/server_pause.h"

#include <QPointer>
#include <QThreadPool>

#include <algorithm>
#include <cmath>

#include <sys/resource.h>

namespace VorlRuntimeQt {

namespace {

// Not the global pool, whose threads may all be waiting for slow services.
QThreadPool& tile_decoders() {
    static QThreadPool pool;
    return pool;
}

// They can take all processors for seconds. On a busy machine the window would get no more time
// than each of them, and stand still.
void let_window_go_first() {
    constexpr int niceness = 10;
    thread_local const bool is_set = ::setpriority(PRIO_PROCESS, 0, niceness) == 0; // this thread's
    static_cast<void>(is_set);
}

constexpr std::chrono::seconds time_of_other_answers(5);
constexpr std::chrono::seconds longest_pause_of_trials(300);

Vorl_runtimecore::Map_renderer::Tile_key core_key_of(const Tile_address& tile) {
    return {tile.level, tile.row, tile.col, tile.col};
}

} // namespace

Tile_exchange::Tile_exchange(
    std::shared_ptr<Core_layer::Spatial_reference_status_callback> callback) {
    // Queued from this thread too: the core calls in the midst of a pulse, and a cancellation must
    // not overtake its request.
    const auto host = std::make_shared<Tile_request_callback>();
    connect(host.get(), &Tile_request_callback::process_request_tile, this,
            &Tile_exchange::on_request_, Qt::QueuedConnection);
    connect(host.get(), &Tile_request_callback::process_cancel_request, this,
            &Tile_exchange::on_cancel_, Qt::QueuedConnection);
    connect(notifier_.get(), &Hand_over_notifier::handed_over, this,
            &Tile_exchange::on_handed_over_, Qt::QueuedConnection);
    until_doubt_.setSingleShot(true);
    connect(&until_doubt_, &QTimer::timeout, this, &Tile_exchange::doubt_refusals_);
    connect(&NetworkWatch::instance(), &NetworkWatch::changed, this, [this] {
        doubted_.clear();
        if (refused_.empty())
            return;
        missing_.merge(std::exchange(refused_, {}));
        retry_missing();
    });
    core_ = Core_layer::create(std::move(callback), host);
}

Tile_exchange::~Tile_exchange() {
    if (client_)
        client_->close();
}

void Tile_exchange::on_request_(int level, int col, int row) {
    const Tile_address tile{level, col, row};
    ++requested_count_;
    missing_.erase(tile);
    refused_.erase(tile);
    if (retried_ == tile)
        retried_.reset();
    if (++open_requests_[tile] == 1)
        emit requested(tile);
}

void Tile_exchange::on_cancel_(int level, int col, int row) {
    const Tile_address tile{level, col, row};
    const auto open = open_requests_.find(tile);
    if (open == open_requests_.end())
        return; // its answer is being decoded
    const QPointer<Tile_exchange> alive(this);
    if (--open->second == 0) {
        open_requests_.erase(open);
        downloads_.erase(tile);
        emit cancelled(tile);
    }
    if (alive)
        count_ended_(1);
}

void Tile_exchange::deliver(const Tile_address& tile, const QByteArray& image,
                            const QString& source) {
    hand_over_(tile, image, image.size(), source);
}

// False if nobody waits for it.
bool Tile_exchange::fail_(const Tile_address& tile, const QString& source,
                          std::set<Tile_address>& failed) {
    if (!open_requests_.contains(tile))
        return false;
    deliver(tile, {}, source);
    failed.insert(tile);
    missed_source_ = source;
    return true;
}

void Tile_exchange::miss(const Tile_address& tile, const QString& source) {
    if (fail_(tile, source, missing_))
        emit missed(missed_source_);
}

void Tile_exchange::refuse(const Tile_address& tile, const QString& source) {
    if (fail_(tile, source, refused_) && !until_doubt_.isActive())
        until_doubt_.start(time_of_other_answers);
}

// Other requests may have met a page to sign in only after the tiles were refused.
void Tile_exchange::doubt_refusals_() {
    ServerDoubt::isPageRecent() ? retry_refused_() : try_refused_one_();
}

void Tile_exchange::retry_refused_() {
    const std::size_t count = missing_.size();
    std::ranges::set_difference(refused_, doubted_, std::inserter(missing_, missing_.end()));
    doubted_.insert(refused_.begin(), refused_.end());
    if (missing_.size() > count)
        retry_missing();
}

// Coarser tiles only stand in for the finest. Many of these may really be missing, and those lie
// side by side. So each is taken far from the one before it.
void Tile_exchange::try_refused_one_() {
    if (requested_count_ > 0) // the core may not have heard of some failures yet
        return until_doubt_.start(time_of_other_answers);
    std::vector<Tile_address> tiles;
    std::ranges::set_difference(refused_, doubted_, std::back_inserter(tiles));
    constexpr double golden_ratio = 0.618;
    while (!tiles.empty()) {
        const auto finest =
            std::ranges::lower_bound(tiles, tiles.back().level, {}, &Tile_address::level);
        const double part = std::fmod(trial_count_ * golden_ratio, 1);
        const auto tile = finest + std::ptrdiff_t(part * double(tiles.end() - finest));
        if (core_->retry_tiles({core_key_of(*tile)})) {
            trial_ = *tile;
            until_doubt_.start(std::min(time_of_other_answers * (2 << std::min(trial_count_, 10)),
                                        longest_pause_of_trials));
            ++trial_count_;
            return;
        }
        refused_.erase(*tile); // it has left the view
        tiles.erase(tile);
    }
    trial_count_ = 0;
}

void Tile_exchange::retry_missing() {
    if (ServerPause::askedFor(missed_source_).count() > 0)
        return retry_one_();
    retried_.reset();
    std::vector<Vorl_runtimecore::Map_renderer::Tile_key> tiles;
    for (const Tile_address& tile : missing_)
        tiles.push_back(core_key_of(tile));
    const bool is_asking = core_->retry_tiles(tiles);
    if (requested_count_ > 0) // the core may not have heard of some failures yet
        return;
    missing_.clear();
    // Tiles that have left the view are not asked for again. The next time finds nothing missing.
    is_asking ? emit missed(missed_source_) : emit settled();
}

// Its answer leads to the others. Coarser tiles only stand in for the finest.
void Tile_exchange::retry_one_() {
    if (requested_count_ > 0) // one is under way
        return;
    if (retried_)
        missing_.erase(*retried_); // the view does without it
    while (!missing_.empty() && !core_->retry_tiles({core_key_of(*missing_.rbegin())}))
        missing_.erase(std::prev(missing_.end())); // it has left the view
    retried_ = missing_.empty() ? std::nullopt : std::optional(*missing_.rbegin());
    missing_.empty() ? emit settled() : emit missed(missed_source_);
}

void Tile_exchange::deliver_blank(const Tile_address& tile) {
    hand_over_(tile, {}, -1, {});
}

void Tile_exchange::download(const Tile_address& tile, const QUrl& url) {
    if (!open_requests_.contains(tile))
        return;
    if (!client_)
        client_ = std::make_unique<Http_client>();
    Http_request request(url, nullptr);
    request.max_reply_bytes = Http_request::largest_tile_bytes;
    request.may_be_missing = true;
    downloads_[tile] = std::make_unique<Http_transfer>(
        *client_, std::move(request), [this, tile, url](const Http_result& result) {
            const Tile_address loaded = tile; // the transfer goes with its tile
            const QString source = url.toString();
            if (result.is_lost() && !result.certificate_refused)
                return miss(loaded, source);
            if (result.is_web_page)
                return refuse(loaded, source);
            const bool succeeded = result.error == QNetworkReply::NoError;
            deliver(loaded, succeeded ? result.body : QByteArray(), source);
        });
}

void Tile_exchange::hand_over_(const Tile_address& tile, const QByteArray& image, int byte_count,
                               const QString& source) {
    const auto open = open_requests_.extract(tile);
    if (!open)
        return;
    QString watched;
    if (!source.isEmpty()) {
        const QString name = server_of(QUrl(source));
        Server& server = servers_[name];
        if (server.is_watched)
            server.failing_source = source;
        if (server.is_watched || trial_ == tile)
            watched = name;
    }
    if (!image.isEmpty()) {
        doubted_.erase(tile);
        if (until_doubt_.remainingTimeAsDuration() > time_of_other_answers)
            until_doubt_.start(time_of_other_answers); // the server may be back
    }
    tile_decoders().start([layer = std::weak_ptr(core_), notifier = notifier_, tile, image,
                           byte_count, request_count = open.mapped(), watched] {
        let_window_go_first();
        if (const auto core = layer.lock()) {
            for (int request = 0; request < request_count; ++request)
                core->set_tile(tile.level, tile.col, tile.row, image.constData(), byte_count);
        }
        const bool is_picture =
            !watched.isEmpty() && !decoded_picture(image, most_pixels_of_tile).isNull();
        emit notifier->handed_over(request_count, is_picture ? watched : QString());
    });
    downloads_.erase(tile);
}

void Tile_exchange::on_handed_over_(int request_count, const QString& delivering_server) {
    if (!delivering_server.isEmpty())
        servers_[delivering_server].is_watched = false;
    const QPointer<Tile_exchange> alive(this);
    count_ended_(request_count);
    if (!alive || delivering_server.isEmpty() || !trial_)
        return;
    trial_.reset();
    trial_count_ = 0;
    retry_refused_();
}

void Tile_exchange::count_ended_(int request_count) {
    ended_count_ += request_count;
    const int percent = static_cast<int>(ended_count_ * 100 / requested_count_);
    const QPointer<Tile_exchange> alive(this);
    if (ended_count_ == requested_count_) {
        ended_count_ = requested_count_ = 0;
        for (auto& [name, server] : servers_) {
            if (!server.failing_source.isEmpty() && std::exchange(server.is_watched, false))
                qWarning("No tile could be had from %s",
                         qUtf8Printable(SecretUtility::masked(server.failing_source)));
        }
    }
    emit progress(percent);
    if (alive && requested_count_ == 0)
        missing_.empty() ? emit settled() : emit missed(missed_source_);
}

} // namespace VorlRuntimeQt

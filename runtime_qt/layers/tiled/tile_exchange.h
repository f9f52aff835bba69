#pragma once

#include "core/map_renderer/tiles/service_tile_layer.h"
#include "runtime_qt/network/transport/http_client.h"

#include <QObject>
#include <QTimer>

#include <compare>
#include <map>
#include <optional>
#include <set>

namespace VorlRuntimeQt {

// The level is the position in the tiling scheme's list.
struct Tile_address {
    int level;
    int col;
    int row;

    auto operator<=>(const Tile_address&) const = default;
};

// Lets a job tell that it is over without knowing whether anybody is left to hear it.
class Hand_over_notifier : public QObject {
    Q_OBJECT

signals:
    // The second is the name of the watched server that has sent a picture, if one has.
    void handed_over(int request_count, const QString& delivering_server);
};

// The tiles that one core layer has asked for, from its request to the answer or the cancellation,
// one of which ends each request. Answers are decoded on worker threads.
//
// Deleting it waits for nothing, and drops whatever the core layer has still to say.
class Tile_exchange : public QObject {
    Q_OBJECT

public:
    using Core_layer = Vorl_runtimecore::Map_renderer::Service_tile_layer;

    explicit Tile_exchange(std::shared_ptr<Core_layer::Spatial_reference_status_callback> callback);
    ~Tile_exchange() override;

    const std::shared_ptr<Core_layer>& core_layer() const { return core_; }

    // An encoded image. Without one the tile has failed, and a coarser one fills in.
    // If the first tiles of a server all fail, one warning names their `source`.
    void deliver(const Tile_address& tile, const QByteArray& image, const QString& source = {});
    // No answer came, for want of the network. The tile has failed as well, until `retry_missing`.
    void miss(const Tile_address& tile, const QString& source);
    // A web page says that there is no such tile. That may be the server's word, or that of a
    // gateway in its place. So a single one of such tiles is asked for again, ever more rarely, and
    // the others once, as soon as a picture has come for it. In another network all are, and once
    // if this one turns out to want people to sign in.
    void refuse(const Tile_address& tile, const QString& source);
    // Has the core layer ask again for the missed tiles that are still in view: for a single one
    // while their server wants to be left alone.
    void retry_missing();
    // Nothing is drawn there.
    void deliver_blank(const Tile_address& tile);
    // Delivers what an HTTP server gives, unless the tile is cancelled first.
    void download(const Tile_address& tile, const QUrl& url);

signals:
    // Once, also where the view shows a tile in several repetitions of the world.
    void requested(VorlRuntimeQt::Tile_address tile);
    void cancelled(VorlRuntimeQt::Tile_address tile);
    // The percentage of requests that have ended, since all last had.
    void progress(int percent);
    void missed(const QUrl& source);
    // All requests have ended, and no tile in view is missed.
    void settled();

private:
    void on_request_(int level, int col, int row);
    void on_cancel_(int level, int col, int row);
    void hand_over_(const Tile_address& tile, const QByteArray& image, int byte_count,
                    const QString& source);
    void on_handed_over_(int request_count, const QString& delivering_server);
    void count_ended_(int request_count);
    void retry_one_();
    bool fail_(const Tile_address& tile, const QString& source, std::set<Tile_address>& failed);
    void doubt_refusals_();
    void retry_refused_();
    void try_refused_one_();

    std::shared_ptr<Core_layer> core_;
    const std::shared_ptr<Hand_over_notifier> notifier_ = std::make_shared<Hand_over_notifier>();
    std::map<Tile_address, int> open_requests_; // how many for each tile
    std::set<Tile_address> missing_;
    std::optional<Tile_address> retried_; // alone, until the core layer asks for it
    std::set<Tile_address> refused_;
    std::set<Tile_address> doubted_;    // those that were, and have been asked for again
    std::optional<Tile_address> trial_; // the one of the others that was last asked for alone
    int trial_count_ = 0;               // since a picture has come for one
    QTimer until_doubt_;
    QUrl missed_source_; // of the last one of either
    qint64 requested_count_ = 0;
    qint64 ended_count_ = 0;

    struct Server {
        QString failing_source;
        bool is_watched = true; // until a picture has come, or the warning is given
    };
    std::map<QString, Server> servers_;

    std::unique_ptr<Http_client> client_; // from the first download on
    std::map<Tile_address, std::unique_ptr<Http_transfer>> downloads_;
};

} // namespace VorlRuntimeQt

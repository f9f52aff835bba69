#pragma once

#include "runtime_qt/layers/tiled/adjustable_layer_impl.h"
#include "runtime_qt/layers/tiled/tile_exchange.h"
#include "runtime_qt/layers/tiled/tile_handler.h"

#include <QPointer>

namespace VorlRuntimeQt {

// A kind that fetches its tiles from a server starts the dispatcher and overrides `tile_request`.
class Tiled_map_service_layer_impl : public Adjustable_layer_impl {
    Q_OBJECT

public:
    // Null credentials leave the layer its own.
    explicit Tiled_map_service_layer_impl(const QString& url = {},
                                          UserCredentials* credentials = nullptr,
                                          QObject* parent = nullptr);

    TileInfo tile_info() const { return handler_ ? handler_->tileInfo() : tile_info_; }
    void set_tile_info(const TileInfo& info) { tile_info_ = info; }
    TileHandler* tile_handler() const { return handler_; }
    void set_tile_handler(TileHandler* handler);

    void clear_tiles();
    void on_set_tile(int level, int col, int row, const QByteArray& data);
    void set_tile_from_device(int level, int col, int row, QIODevice* device);
    void set_tile_from_url(int level, int col, int row, const QUrl& url);

    void init(const bool& visible, const QList<int>& ids, const QString& name,
              const float& opacity) override;
    void initialize_native_layer() override;
    void recycle() override;
    bool tells_progress() const override { return true; }

signals:
    void request_tile_async(int level, int col, int row);
    void cancel_tile_async(int level, int col, int row);

protected:
    void internal_init() override;
    void create_native_layer() override;
    void on_receive_tile_response(const Tile_request_message& message) override;
    void ask_again() override;
    void on_sign_in_found() override;

    // The scheme that the core layer gets, and the extent that it covers.
    virtual Core_map::Tile_grid tile_grid() const;
    static Core_map::Tile_grid make_tile_grid(const TileInfo& info, const Envelope& extent,
                                              const SpatialReference& reference);

    // What to ask the dispatcher for; nothing where the application supplies the tiles.
    virtual std::optional<Tile_request_message> tile_request(const Tile_address&) { return {}; }
    // With the layer's id, the address and the status of a request.
    Tile_request_message make_tile_request(Tiled_layer_type kind, const QString& url,
                                           const Tile_address& tile) const;

    // Tiles that come with this ETag, unless it is empty, count as failed.
    void set_hidden_etag(const QString& etag) { hidden_etag_ = etag; }

private:
    void on_request_tile_(Tile_address tile);
    void on_cancel_request_(Tile_address tile);
    void note_refusal_(const Tile_request_message& answer);

    TileInfo tile_info_;
    QPointer<TileHandler> handler_;
    QString hidden_etag_;
    std::unique_ptr<Tile_exchange> exchange_; // as long as there is a core layer
    std::map<Tile_address, Tile_request_message> pending_requests_; // those the dispatcher has
    QString refusal_;        // of the latest tile that the service has refused
    bool has_tiles_ = false; // from the service
};

} // namespace VorlRuntimeQt

#include "runtime_qt/layers/tiled/kartix_tiled_map_service_layer.h"

#include "runtime_qt/core/decoded_picture.h"
#include "runtime_qt/layers/tiled/tiled_map_service_layer_impl.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/services/base/service_json.h"

#include <algorithm>

namespace VorlRuntimeQt {

namespace {

// Whether the answer for a tile that cannot exist is the service's "no data" image, and not a text.
bool is_no_data_image(const QByteArray& data) {
    const QImage image = decoded_picture(data, most_pixels_of_tile);
    if (image.isNull())
        return std::ranges::any_of(data, [](unsigned char byte) { return byte >= 0x80; });
    // One that is faint all over is left on the map.
    constexpr int faint_alpha = 19;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qAlpha(image.pixel(x, y)) != faint_alpha)
                return true;
        }
    }
    return false;
}

// The numbers under which a service keeps its levels, which need not start at 0. None where
// they do not ascend.
QList<int> level_numbers_of(const TileInfo& scheme) {
    QList<int> numbers;
    for (const LOD& level : scheme.lods()) {
        if (level.level() <= (numbers.isEmpty() ? -1 : numbers.last()))
            return {};
        numbers.append(level.level());
    }
    return numbers;
}

// Initializes in two steps: it reads the description, then asks for a tile that cannot exist, to
// learn the ETag of the service's "no data" tile.
class Kartix_tiled_map_service_layer_impl : public Tiled_map_service_layer_impl {
public:
    using Tiled_map_service_layer_impl::Tiled_map_service_layer_impl;

    SpatialReference default_spatial_reference() const override {
        return is_ready() ? service_info().spatialReference() : SpatialReference();
    }
    double resolution() const override { return is_ready() ? Layer_impl::resolution() : 0; }
    LayerLegendInfoCollection legend() override { return internal_layer_legend_infos(url()); }

private:
    void internal_init() override;
    void on_receive_connect_response(const Connect_message& message) override;
    void on_receive_tile_response(const Tile_request_message& message) override;
    std::optional<Tile_request_message> tile_request(const Tile_address& tile) override;

    Tile_request_message service_tile_request_(const Tile_address& tile) const;
    void on_hiding_changed_();
    void look_for_no_data_tile_();
    void hide_tile_(const QString& etag);

    QList<int> level_numbers_;
};

void Kartix_tiled_map_service_layer_impl::internal_init() {
    if (url().isEmpty()) // it is still to come
        return;
    if (!begin_initialization())
        return;
    set_legend({}); // the URL may be another
    init_dispatcher_thread();
    emit signal_connect_message({layer_id(), QUrl(url()), shared_credentials()});
}

void Kartix_tiled_map_service_layer_impl::on_receive_connect_response(
    const Connect_message& message) {
    const QPointer<QObject> alive(this);
    const QString json = QString::fromUtf8(message.response);
    if (!create_map_service_info(json)) {
        // Whoever heard of the error may have deleted the layer, or started it again. Where it is
        // the network that fails, the reason stays the last word.
        if (alive && status() == LayerStatus::Errored && !message.unanswered)
            fail_initialization(no_service_info);
        return;
    }
    if (Service_json::parse(json).isEmpty()) // no service says that
        return fail_initialization(no_service_info, true);
    const MapServiceInfo& service = service_info();
    if (service.spatialReference().isEmpty())
        return fail_initialization(no_spatial_reference);
    if (service.fullExtent().isEmpty())
        return fail_initialization(no_full_extent);
    set_tile_info(service.tileInfo());
    if (service.tileInfo().isEmpty())
        return fail_initialization(no_tile_info);

    level_numbers_ = level_numbers_of(service.tileInfo());
    set_initial_extent(service.initialExtent());
    set_full_extent(service.fullExtent());

    if (map())
        connect(map()->getImpl(), &Map_impl::hiding_no_data_tiles_changed, this,
                &Kartix_tiled_map_service_layer_impl::on_hiding_changed_, Qt::UniqueConnection);
    look_for_no_data_tile_();
}

void Kartix_tiled_map_service_layer_impl::on_hiding_changed_() {
    if (is_ready())
        look_for_no_data_tile_();
}

void Kartix_tiled_map_service_layer_impl::look_for_no_data_tile_() {
    if (!is_hiding_no_data_tiles())
        return hide_tile_({});
    // There is no such tile, so the answer is what the service shows where it has no data.
    Tile_request_message probe = service_tile_request_({-1, 0, 0});
    probe.etag_request = true;
    emit signal_tile_request(probe);
}

void Kartix_tiled_map_service_layer_impl::hide_tile_(const QString& etag) {
    set_hidden_etag(etag);
    if (is_ready())
        clear_tiles();
    else
        complete_initialization();
}

void Kartix_tiled_map_service_layer_impl::on_receive_tile_response(
    const Tile_request_message& message) {
    if (!message.etag_request)
        return Tiled_map_service_layer_impl::on_receive_tile_response(message);
    const bool hide = is_hiding_no_data_tiles() && is_no_data_image(message.data);
    hide_tile_(hide ? message.etag : QString());
}

std::optional<Tile_request_message>
Kartix_tiled_map_service_layer_impl::tile_request(const Tile_address& tile) {
    return service_tile_request_(
        {level_numbers_.value(tile.level, tile.level), tile.col, tile.row});
}

Tile_request_message
Kartix_tiled_map_service_layer_impl::service_tile_request_(const Tile_address& tile) const {
    Tile_request_message message = make_tile_request(Tiled_layer_type::Service_tile, url(), tile);
    message.credentials = shared_credentials();
    return message;
}

} // namespace

KartixTiledMapServiceLayer::KartixTiledMapServiceLayer(QObject* parent)
    : KartixTiledMapServiceLayer(QString(), nullptr, parent) {}

KartixTiledMapServiceLayer::KartixTiledMapServiceLayer(const QString& url, QObject* parent)
    : KartixTiledMapServiceLayer(url, nullptr, parent) {}

KartixTiledMapServiceLayer::KartixTiledMapServiceLayer(const QString& url,
                                                       UserCredentials* credentials,
                                                       QObject* parent)
    : TiledMapServiceLayer(new Kartix_tiled_map_service_layer_impl(url, credentials), parent) {}

} // namespace VorlRuntimeQt

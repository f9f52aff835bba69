/*
 * Paints its own map tiles for tests, in four colours that meet at the origin, so that a pixel's
 * colour tells on which side of it the pixel lies. The constructor makes the core layer, whose
 * tile requests quadrant_tile answers. Without a service address initialization completes at once;
 * with one it waits for a reply that describes the service. initialize_native_layer sets the grid,
 * which must agree with the arithmetic of quadrant_tile.
 */
#include "runtime_qt/map/tests/quadrant_layer.h"

#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/layers/layer_impl.h"

#include <QBuffer>
#include <QPainter>

namespace Testing {

namespace {

namespace Runtime = VorlRuntimeQt;
using Runtime::Core_map::Service_tile_layer;

QByteArray quadrant_tile(int level, int column, int row) {
    QImage image(256, 256, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.translate(-256 * column, -256 * row);
    // One unit is a quadrant's side. At level 0 it has 128 pixels, so all four colours share one
    // tile; at level 1 it has 256, so the tile in column 1, row 0 is all green.
    painter.scale(128 << level, 128 << level);
    painter.fillRect(0, 0, 1, 1, Qt::red);
    painter.fillRect(1, 0, 1, 1, Qt::green);
    painter.fillRect(0, 1, 1, 1, Qt::blue);
    painter.fillRect(1, 1, 1, 1, Qt::yellow);
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

class Quadrant_layer_impl : public Runtime::Layer_impl {
public:
    Quadrant_layer_impl(const QUrl& service, int wkid) {
        set_url(service.toString());
        set_default_spatial_reference(Runtime::SpatialReference(wkid));
        Quadrant_layer_impl::create_native_layer();
    }

    Runtime::LayerLegendInfoCollection legend() override {
        return internal_layer_legend_infos(url());
    }

    void on_map_time_interval(Runtime::TimeExtent* interval) override { time_interval = interval; }

    int reply_count = 0;
    // Kept as it was given and not deleted here; null until an interval has been set.
    Runtime::TimeExtent* time_interval = nullptr;

private:
    void create_native_layer() override {
        const auto tiles = std::make_shared<Runtime::Tile_request_callback>();
        connect(tiles.get(), &Runtime::Tile_request_callback::process_request_tile, this,
                [this](int level, int column, int row) {
                    const QByteArray tile = quadrant_tile(level, column, row);
                    if (const auto core = core_layer_as<Service_tile_layer>())
                        core->set_tile(level, column, row, tile.data(), tile.size());
                });
        set_core_layer(Service_tile_layer::create(make_status_callback(), tiles));
        Layer_impl::create_native_layer();
    }

    void internal_init() override {
        if (!begin_initialization())
            return;
        if (url().isEmpty())
            return complete_initialization();
        init_dispatcher_thread();
        emit signal_connect_message({layer_id(), QUrl(url()), shared_credentials()});
    }

    void on_receive_connect_response(const Runtime::Connect_message& reply) override {
        // Counted before it is examined, so a reply that does not describe a service counts too.
        ++reply_count;
        if (create_map_service_info(QString::fromUtf8(reply.response)))
            complete_initialization();
    }

    void initialize_native_layer() override {
        // The extent's 4096 units make 256 pixels at resolution 16, which is one tile, and 16 by
        // 16 tiles at resolution 1. Each level halves the resolution, as the shift in
        // quadrant_tile assumes.
        Runtime::Core_map::Tile_grid grid{default_spatial_reference().core(),
                                          {-2048, 2048},
                                          {-2048, -2048, 2048, 2048},
                                          {},
                                          {16, 8, 4, 2, 1},
                                          96,
                                          256,
                                          256};
        // A scale is the resolution times 96 dots per inch times 39.37 inches per metre: 16 gives
        // 60472.32.
        for (const double resolution : grid.resolutions)
            grid.scales.push_back(resolution * 96 * 39.37);
        set_resolution_list({grid.resolutions.begin(), grid.resolutions.end()});
        if (!core_layer_as<Service_tile_layer>()->initialize(grid))
            return fail_initialization("The grid is refused");
        initialize_min_max_scales(service_info().minScale(), service_info().maxScale());
    }
};

} // namespace

QuadrantLayer::QuadrantLayer(const QUrl& service, int wkid)
    : Layer(new Quadrant_layer_impl(service, wkid), nullptr) {}

int QuadrantLayer::replyCount() const {
    // The constructor gives Layer no other kind of implementation, so the cast holds.
    return static_cast<Quadrant_layer_impl*>(getImpl())->reply_count;
}

Runtime::TimeExtent* QuadrantLayer::mapTimeInterval() const {
    return static_cast<Quadrant_layer_impl*>(getImpl())->time_interval;
}

} // namespace Testing

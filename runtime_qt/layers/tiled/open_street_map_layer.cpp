/*
 * Builds a tiled layer whose tiling scheme comes from a constant table instead of a service's
 * description. Setting the servers also fixes the range of zoom levels, and from that range the
 * scheme and its resolutions are made. The core layer then asks for tiles by level, column and
 * row; each request takes the next server in the list, adds the lowest zoom level to the core's
 * level and fills in the address. Servers and range are refused once initialization has begun,
 * because the core layer counts its levels from that range.
 */
#include "runtime_qt/layers/tiled/open_street_map_layer.h"

#include "runtime_qt/layers/tiled/tiled_map_service_layer_impl.h"
#include "service_addresses.h"

namespace VorlRuntimeQt {

namespace {

// Half the side of the Web Mercator square in metres, which is pi times the radius 6378137.
constexpr double world_edge = 20037508.34278;
constexpr int default_max_zoom = 18;

// Written out as cached map services list them, so that layers of both kinds share their levels.
constexpr struct {
    // Metres per pixel for tiles of 256 pixels: in the first row 256 * 156543.034 is the whole
    // 40075016.7 m of the world, and each further row halves it.
    double resolution;
    // The resolution at 96 dots per inch, that is resolution * 96 / 0.0254.
    double scale;
} zoom_levels[] = {
    {156543.0339279998, 591657527.591555}, {78271.5169639999, 295828763.795777},
    {39135.7584820001, 147914381.897889},  {19567.8792409999, 73957190.948944},
    {9783.93962049996, 36978595.474472},   {4891.96981024998, 18489297.737236},
    {2445.98490512499, 9244648.868618},    {1222.99245256249, 4622324.434309},
    {611.49622628138, 2311162.217155},     {305.748113140558, 1155581.108577},
    {152.874056570411, 577790.554289},     {76.4370282850732, 288895.277144},
    {38.2185141425366, 144447.638572},     {19.1092570712683, 72223.819286},
    {9.55462853563415, 36111.909643},      {4.77731426794937, 18055.954822},
    {2.38865713397468, 9027.977411},       {1.19432856685505, 4513.988705},
    {0.597164283559817, 2256.994353},      {0.298582141647617, 1128.497176},
    {0.149291070823808, 564.248588},       {0.074645535411904, 282.124294},
    {0.037322767705952, 141.062147},       {0.018661383985268, 70.531074},
};

// Keeps a zoom level usable as an index into the table of 24 rows: 23 passes, while 24 and -1 give
// the fallback.
int zoom_level_or(int fallback, int zoom) {
    return zoom >= 0 && zoom < std::ssize(zoom_levels) ? zoom : fallback;
}

// The server is a template, or the folder of the tiles, and may have a query.
QString tile_url(QString server, int zoom, int column, int row) {
    if (!server.contains("{z}")) {
        const int end = server.indexOf('?');
        const QString query = end < 0 ? QString() : server.mid(end);
        server.truncate(end < 0 ? server.size() : end);
        while (server.endsWith('/'))
            server.chop(1);
        server += "/{z}/{x}/{y}.png" + query;
    }
    return server.replace("{z}", QString::number(zoom))
        .replace("{x}", QString::number(column))
        .replace("{y}", QString::number(row));
}

Envelope mercator_world() {
    return {-world_edge, -world_edge, world_edge, world_edge, SpatialReference(102100)};
}

} // namespace

class Open_street_map_layer_impl : public Tiled_map_service_layer_impl {
public:
    // No service tells this layer its extent, so it is set before anything else can ask.
    Open_street_map_layer_impl() {
        set_layer_type(LayerType::OpenStreetMap);
        set_full_extent(mercator_world());
    }

    SpatialReference default_spatial_reference() const override {
        return mercator_world().spatialReference();
    }

    // There is no description to fetch first, so the dispatcher thread is started here, ahead of
    // the base's own steps.
    void initialize_native_layer() override {
        init_dispatcher_thread();
        Tiled_map_service_layer_impl::initialize_native_layer();
    }

    // Needs 0 <= first <= last <= 23, since it indexes the table unchecked. A range of 1 to 3
    // gives three levels, numbered 1, 2 and 3, which the core layer addresses as 0, 1 and 2.
    void set_zoom_range(int first, int last) {
        min_zoom = first;
        max_zoom = last;
        QList<LOD> levels;
        QList<double> resolutions;
        for (int zoom = first; zoom <= last; ++zoom) {
            levels.append({zoom, zoom_levels[zoom].resolution, zoom_levels[zoom].scale});
            resolutions.append(zoom_levels[zoom].resolution);
        }
        TileInfo scheme;
        scheme.setLODs(levels);
        // The top left corner, because rows are counted from the north downwards.
        scheme.setOrigin({-world_edge, world_edge, default_spatial_reference()});
        scheme.setRows(256);
        scheme.setCols(256);
        scheme.setDpi(96);
        set_tile_info(scheme);
        set_resolution_list(resolutions);
    }

    QStringList servers;
    int min_zoom = 0; // that of the core layer's level 0
    int max_zoom = default_max_zoom;
    QString attribution;

private:
    std::optional<Tile_request_message> tile_request(const Tile_address& tile) override {
        // With nobody to ask, the tile is answered at once with no data, and no message goes out.
        if (servers.isEmpty()) {
            on_set_tile(tile.level, tile.col, tile.row, {});
            return {};
        }
        // Wrapped before use and not after the increment, so the index also fits a list that has
        // become shorter. With two servers it runs 0, 1, 0.
        next_server_ %= servers.size();
        const QString url =
            tile_url(servers[next_server_++], min_zoom + tile.level, tile.col, tile.row);
        // The URL carries the zoom level, but the message keeps the core layer's own address, so
        // that the answer finds its tile.
        return make_tile_request(Tiled_layer_type::Url_tile, url, tile);
    }

    int next_server_ = 0;
};

OpenStreetMapLayer::OpenStreetMapLayer(QObject* parent)
    : OpenStreetMapLayer(
          QString(ServiceAddresses::open_street_map_servers).split(' ', Qt::SkipEmptyParts), 0,
          default_max_zoom, "© OpenStreetMap contributors", parent) {}

OpenStreetMapLayer::OpenStreetMapLayer(const QStringList& tileServerUrls, int minZoomLevel,
                                       int maxZoomLevel, const QString& attributionText,
                                       QObject* parent)
    : TiledMapServiceLayer(new Open_street_map_layer_impl, parent) {
    setTileServerUrls(tileServerUrls, minZoomLevel, maxZoomLevel, attributionText);
}

// The cast holds because the constructors create no other kind of implementation.
Open_street_map_layer_impl* OpenStreetMapLayer::impl() const {
    return static_cast<Open_street_map_layer_impl*>(getImpl());
}

void OpenStreetMapLayer::setTileServerUrls(const QStringList& urls, int minZoomLevel,
                                           int maxZoomLevel, const QString& attributionText) {
    // This covers the time of initializing too, when the scheme is already in use.
    if (status() == LayerStatus::Initializing || status() == LayerStatus::Initialized)
        return;
    const int first = zoom_level_or(0, minZoomLevel);
    const int last = zoom_level_or(default_max_zoom, maxZoomLevel);
    impl()->servers = urls;
    // Bounds in the wrong order are swapped after the check: 3 and 1 give 1 to 3, but 30 and 1
    // give 0 to 1, as 30 has become 0 by then.
    impl()->set_zoom_range(std::min(first, last), std::max(first, last));
    impl()->attribution = attributionText;
}

QStringList OpenStreetMapLayer::tileServerUrls() const {
    return impl()->servers;
}

int OpenStreetMapLayer::minZoomLevel() const {
    return impl()->min_zoom;
}

int OpenStreetMapLayer::maxZoomLevel() const {
    return impl()->max_zoom;
}

QString OpenStreetMapLayer::attributionText() const {
    return impl()->attribution;
}

// Works after initialization as well, since the next request reads the list anew. A second key
// finds no placeholder left to replace.
void OpenStreetMapLayer::setKey(const QString& key) {
    impl()->servers.replaceInStrings("{KEY}", key);
}

} // namespace VorlRuntimeQt

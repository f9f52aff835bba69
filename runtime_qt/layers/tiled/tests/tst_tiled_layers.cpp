/*
 * Runs the tiled layers against scripted servers, folders and handlers, and judges them mainly by
 * the pixels that reach a map. A Screen puts a layer's core layer on a small offscreen map and
 * steps it until four sample pixels, one for each tile around the middle of the world, have the
 * expected colours. Every test tile has a single colour, so a colour tells which tile was drawn,
 * or that a coarser one or the background shows instead. The tests of a map's overall progress use
 * a real window with a public Map.
 */
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/scratch_folder.h"
#include "runtime_qt/layers/tiled/kartix_local_tiled_layer.h"
#include "runtime_qt/layers/tiled/kartix_tiled_map_service_layer.h"
#include "runtime_qt/layers/tiled/open_street_map_layer.h"
#include "runtime_qt/layers/tiled/tile_handler.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/network/credentials/user_credentials.h"
#include "runtime_qt/services/map_service/legend_info.h"

#include "core/map_renderer/layers/layer_2d.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/map/offscreen_map.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"

#include <QtTest>

using namespace VorlRuntimeQt;
using Testing::jsonReply;
using Testing::ScriptedServer;

namespace {

constexpr double edge = Sample_data::Tile_cache::mercator_edge;
constexpr QRgb red = 0xffff0000, green = 0xff00ff00, blue = 0xff0000ff, white = 0xffffffff;
// What the offscreen map shows where no layer has drawn.
constexpr QRgb background = 0xff000000;

// PNG keeps colours exactly, so the tests may compare pixels for equality.
QByteArray png(QRgb color) {
    QImage image(256, 256, QImage::Format_ARGB32);
    image.fill(color);
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

// The world in one tile and in four, which the service keeps as its levels 4 and 5.
QJsonObject description() {
    // The scale follows from the resolution at 96 dots per inch, an inch being 0.0254 m.
    const auto level = [](int number, double resolution) {
        return QJsonObject{
            {"level", number}, {"resolution", resolution}, {"scale", resolution * 96 / 0.0254}};
    };
    // At edge / 128 a tile of 256 pixels spans 2 * edge, the whole world; at edge / 256 it spans
    // one quarter. The levels start at 4, so a layer that sent its own level 0 to the service
    // would get the wrong tile.
    return {{"mapName", "Zürich"},
            {"spatialReference", QJsonObject{{"wkid", 102113}}},
            {"fullExtent",
             QJsonObject{{"xmin", -edge}, {"ymin", -edge}, {"xmax", edge}, {"ymax", edge}}},
            {"tileInfo",
             QJsonObject{{"rows", 256},
                         {"cols", 256},
                         {"dpi", 96},
                         {"origin", QJsonObject{{"x", -edge}, {"y", edge}}},
                         {"lods", QJsonArray{level(4, edge / 128), level(5, edge / 256)}}}}};
}

Testing::HttpReply reply(const QJsonObject& json) {
    return jsonReply(QJsonDocument(json).toJson());
}

TileInfo scheme() {
    TileInfo info;
    info.fromVariantMap(description()["tileInfo"].toObject().toVariantMap());
    return info;
}

// A plain TiledMapServiceLayer reads no description, so the application has to give it the
// reference and the extent.
void coverTheWorld(Layer& layer) {
    layer.setDefaultSpatialReference(SpatialReference(102100));
    layer.setFullExtent({-edge, -edge, edge, edge});
}

// Draws a layer around the middle of the world, where the four tiles of the second level meet.
class Screen {
public:
    // The resolution is that of the second level, so the 64 by 64 pixels show a corner 32 pixels
    // wide of each of the four tiles. The core layer is inserted directly, without a public Map.
    explicit Screen(Layer& layer) {
        map_.show(102100, {0, 0}, edge / 256);
        map_->insert_layer(layer.getImpl()->core_layer_as<Core_map::Layer_2D>(), 0);
    }

    void step() { map_.step(); }

    // Top left, top right, bottom left, bottom right.
    QList<QRgb> quarters() {
        // Steps first, so that the colours are those of the present state and not of an earlier
        // picture.
        step();
        const auto picture = map_.picture();
        return {picture->pixel(16, 16), picture->pixel(48, 16), picture->pixel(16, 48),
                picture->pixel(48, 48)};
    }

    // The map is stepped before each check, as it only moves on when told to, while qWaitFor()
    // lets network answers and signals arrive in between. Gives up after 20 seconds.
    bool waitFor(const std::function<bool()>& done) {
        return QTest::qWaitFor([&] { return step(), done(); }, 20'000);
    }
    bool shows(const QList<QRgb>& expected) {
        if (waitFor([&] { return quarters() == expected; }))
            return true;
        // The comparison in the test would only say false, so the colours last seen are logged.
        qWarning() << "Shown:" << Qt::hex << quarters();
        return false;
    }

private:
    Testing::Offscreen_map map_{64, 64};
};

// Takes the first argument of each emission, which is the error's text.
QStringList errorsOf(const QSignalSpy& spy) {
    QStringList errors;
    for (const QVariantList& arguments : spy)
        errors.append(arguments[0].toString());
    return errors;
}

} // namespace

class TestTiledLayers : public QObject {
    Q_OBJECT

private slots:
    // The first public map chooses the graphics API, which cannot be done once a Screen has drawn.
    void initTestCase() { const Map first; }

    void aMapIsNotWholeWhileOtherTilesAreOnTheirWay() {
        ScriptedServer server;
        server.answer("/15/*", {.status = 503});
        // Where several patterns match a request, the answer given last counts, so this tile is
        // the exception among the failing ones. At zoom level 15 there are 32768 tiles to a side,
        // and 16384/16384 is the one right below and to the right of the middle.
        server.answer("/15/16384/16384.png", {.body = png(green), .heldUntil = "later"});
        OpenStreetMapLayer layer({server.url().toString()}, 15, 15, {});
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_VERIFY(layer.isWaitingForNetwork());
        // Gives a wrong 100 percent time to turn up before the check that the held tile still
        // counts as on its way.
        QTest::qWait(300);
        QVERIFY(window.map->progress() < 100);
        server.release("later");
        QTRY_COMPARE(window.map->progress(), 100);
        QCOMPARE(window.colorAt(300, 200), QColor(Qt::green));
        // The tiles answered with 503 are still wanted, although the map counts as whole.
        QVERIFY(layer.isWaitingForNetwork());
    }

    // Long before it is clear that nothing more will come.
    void aMapWithoutANetworkIsSoonAsWholeAsItGets() {
        ScriptedServer server;
        server.answer("/15/*", {.status = 502});
        // Unlike the held tile in the test before, this one is never released, and yet the
        // progress has to reach 100 while the layer goes on waiting.
        server.answer("/15/16384/16384.png", {.stall = true});
        OpenStreetMapLayer layer({server.url().toString()}, 15, 15, {});
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_VERIFY(layer.isWaitingForNetwork());
        QTRY_COMPARE(window.map->progress(), 100);
        QVERIFY(layer.isWaitingForNetwork());
    }

    void aFolderWithoutATileIsNoFailureOfTheNetwork() {
        // Has to come before the message does, and it also makes the test fail if the warning
        // never appears.
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("No tile could be had"));
        OpenStreetMapLayer layer({"file:///nowhere"}, 15, 15, {});
        Testing::MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_COMPARE(window.map->progress(), 100);
        // A missing file is a final answer, so there is nothing to wait for.
        QVERIFY(!layer.isWaitingForNetwork());
    }

    void packageArrivesAsPixels() {
        Sample_data::Tile_cache cache;
        // The addresses are level, row and column, so green at {1, 0, 1} is top right and blue at
        // {1, 1, 0} bottom left. The fourth tile is left out and has no coarser one to fill in,
        // which is why the background shows there.
        cache.tiles = {{{1, 0, 0}, png(red).toStdString()},
                       {{1, 0, 1}, png(green).toStdString()},
                       {{1, 1, 0}, png(blue).toStdString()}};
        cache.service_description = "{\"resources\":[{\"name\":\"legend\",\"contents\":{\"layers\":"
                                    "[{\"layerId\":2,\"layerName\":\"Zürich\"}]}}]}";
        const QTemporaryDir folder;
        Sample_data::write_files(folder.path().toStdString(),
                                 {{"wörld.tpk", Sample_data::zip(cache.package_files())}});

        KartixLocalTiledLayer layer(folder.filePath("wörld.tpk"));
        layer.setMaxScale(5000);
        layer.initialize();
        QVERIFY(layer.isReady());
        QCOMPARE(layer.layerType(), LayerType::KartixLocalTiled);
        QCOMPARE(layer.maxScale(), 5000);
        QCOMPARE(layer.fullExtent().xMax(), edge);
        QVERIFY(layer.fullExtent().spatialReference().isAnyWebMercator());
        QCOMPARE(layer.legend().layerLegendInfo(2).layerName(), "Zürich");
        QVERIFY(Screen(layer).shows({red, green, blue, background}));

        // Taken off its map and given another cache, it keeps its settings and nothing else.
        layer.setGamma(20);
        // A value out of range, which must leave the 20 in place.
        layer.setGamma(101);
        layer.getImpl()->recycle();
        QVERIFY(layer.legend().isEmpty());
        // A different extent shows whether the layer takes over the new cache's, or mistakes the
        // one it read before for a setting of the application.
        cache.extent = {0, 0, 1000, 1000};
        Sample_data::write_files(folder.path().toStdString(), cache.cache_files());
        layer.setPath(folder.path());
        layer.initialize();
        QCOMPARE(layer.fullExtent().xMax(), 1000);
        // The list must have been replaced; appending to the earlier one would make it longer.
        QCOMPARE(layer.resolutionList().size(), 3);
        QCOMPARE(layer.gamma(), 20);
    }

    void unreadableCacheIsAnError() {
        const QTemporaryDir folder;
        Sample_data::write_files(folder.path().toStdString(), {{"damaged.tpk", "PK"}});
        // The folder has no conf.cdi, which gives the first error. The package that follows has
        // only two bytes, and gives the second.
        KartixLocalTiledLayer layer(folder.path());
        const QSignalSpy errors(&layer, &Layer::layerCreateError);
        const QSignalSpy completions(&layer, &Layer::layerCreateComplete);
        layer.initialize();
        layer.setPath(folder.filePath("damaged.tpk"));
        // The first attempt has left the layer Errored, so it is started again this way, with the
        // credentials it has.
        layer.reinitialize(layer.credentials());
        QCOMPARE(errorsOf(errors),
                 QStringList({folder.filePath("conf.cdi") + " does not exist.",
                              "KartixLocalTiledLayer could not be initialized!"}));
        QCOMPARE(layer.status(), LayerStatus::Errored);
        QCOMPARE(completions.size(), 0);
    }

    void serviceArrivesAsPixels_data() {
        QTest::addColumn<bool>("hiding");
        QTest::newRow("hiding no-data tiles") << true;
        QTest::newRow("showing them") << false;
    }

    // The bottom row holds the cases of interest: tile 5/1/0 is missing, and 5/1/1 gets the "no
    // data" image. Level 4 is blue, so blue in the bottom row means that the coarser level shows
    // through.
    void serviceArrivesAsPixels() {
        QFETCH(bool, hiding);
        const Testing::HttpReply noData{.headers = {{"ETag", "none"}}, .body = png(white)};
        ScriptedServer server;
        server.answer("/map", reply(description()));
        // Answers every tile without an entry of its own below, including the one that cannot
        // exist, with which the layer learns the ETag "none".
        server.answer("/map/tile/*", noData);
        // With the token in the pattern, a request that lacks it falls through to the white tile
        // and the colours come out wrong.
        server.answer("/map/tile/4/0/0?token=t", {.body = png(blue)});
        server.answer("/map/tile/5/0/0?token=t", {.body = png(red)});
        // An ETag by itself must not hide a tile, only the one that was learned.
        server.answer("/map/tile/5/0/1?token=t",
                      {.headers = {{"ETag", "other"}}, .body = png(green)});
        server.answer("/map/tile/5/1/0", {.status = 404, .body = "<html>Not found</html>"});

        Map map;
        map.setHidingNoDataTiles(hiding);
        UserCredentials credentials;
        credentials.setUserToken("t", "app");
        KartixTiledMapServiceLayer layer(server.url("/map").toString(), &credentials);
        // The layer has to be on the map while it initializes, since the map says whether "no
        // data" tiles are hidden. It is taken off before a Screen draws it, and what it has
        // learned must last.
        layer.setMap(&map);
        layer.initialize();
        // No answer can have come yet, as the event loop has not run since the start.
        QVERIFY(layer.defaultSpatialReference().isEmpty());
        QTRY_VERIFY(layer.isReady());
        layer.setMap(nullptr);
        QCOMPARE(layer.name(), "Zürich");
        QCOMPARE(layer.resolutionList(), QList({edge / 128, edge / 256}));

        // The coarser level fills in for what is missing or hidden.
        Screen screen(layer);
        QVERIFY(screen.shows({red, green, blue, hiding ? blue : white}));
        QVERIFY(screen.waitFor([&] { return layer.progress() == 100; }));
        // One request for each of the four tiles, so the missing one was not asked for again.
        QCOMPARE(server.requestCount("/map/tile/5/*"), 4);

        const QFileInfoList stores = QDir(scratch_folder()).entryInfoList({"*.db"});
        // The scratch folder must hold a single database, and one that neither the group nor
        // others can read.
        QCOMPARE(stores.size(), 1);
        QVERIFY(!(stores[0].permissions() & (QFile::ReadGroup | QFile::ReadOther)));

        // In another network, another machine may have answered in the server's place.
        server.answer("/map/tile/5/1/0", {.body = png(red)});
        // The 404 was taken as final until now. The change of network makes the layer ask again,
        // and the tile turns red.
        NetworkWatch::instance().noteChange();
        QVERIFY(screen.shows({red, green, red, hiding ? blue : white}));

        layer.setMap(&map);
        // The layer hears of this from the map it was initialized on. It looks for the "no data"
        // tile again or forgets its ETag, then clears its tiles, so the last quarter changes to
        // the other colour.
        map.setHidingNoDataTiles(!hiding);
        QVERIFY(screen.shows({red, green, red, hiding ? white : blue}));
        layer.setMap(nullptr);
    }

    void unusableDescriptionIsAnError() {
        const auto without = [](const char* key) {
            QJsonObject json = description();
            json.remove(key);
            return reply(json);
        };
        // An error that the service itself reports is followed by the layer's own. For a web page
        // or a 503 the network's reason stands alone, and the lists are compared whole to make
        // sure of that.
        const std::pair<Testing::HttpReply, QStringList> cases[] = {
            {reply({{"error", QJsonObject{{"code", 500}, {"message", "Gone"}}}}),
             {"Gone", "Layer could not obtain service info."}},
            {{.body = "<html>Sign in</html>"}, {NetworkUtility::webPageText}},
            {{.status = 503}, {NetworkUtility::outOfOrderText}},
            {without("spatialReference"), {"Layer does not have a valid spatial reference."}},
            {without("fullExtent"), {"Layer does not have a valid full extent."}},
            {without("tileInfo"), {"Layer does not have a valid tile information."}}};

        // The description that it has read before must not pass for the new one.
        ScriptedServer server;
        server.answer("/map", reply(description()));
        KartixTiledMapServiceLayer layer(server.url("/map").toString());
        layer.initialize();
        QTRY_VERIFY(layer.isReady());
        for (const auto& [answer, expected] : cases) {
            server.answer("/map", answer);
            const QSignalSpy errors(&layer, &Layer::layerCreateError);
            // Lets a layer that is Initialized or Errored start afresh, so a single layer goes
            // through all the cases.
            layer.getImpl()->recycle();
            layer.initialize();
            QTRY_COMPARE(layer.status(), LayerStatus::Errored);
            QCOMPARE(errorsOf(errors), expected);
        }

        server.answer("/map", {.hangUp = true});
        const QSignalSpy errors(&layer, &Layer::layerCreateError);
        layer.getImpl()->recycle();
        layer.initialize();
        QTRY_COMPARE(layer.status(), LayerStatus::Errored);
        QCOMPARE(errorsOf(errors), {"Connection closed"});
    }

    void legendIsAskedForUntilItHasCome() {
        ScriptedServer server;
        server.answerInTurn(
            "/map/legend",
            {{.status = 500},
             reply(
                 {{"layers", QJsonArray{QJsonObject{{"layerId", 1}, {"layerName", "Zürich"}}}}})});
        auto layer = std::make_unique<KartixTiledMapServiceLayer>(server.url("/map").toString());
        // The legend needs no initialized layer. The first request fails with 500 and gives an
        // empty legend, which must not be kept: the second call asks again, and the third is
        // served from what has come, making two requests in all.
        QVERIFY(layer->legend().isEmpty());
        QCOMPARE(layer->legend().layerLegendInfo(1).layerName(), "Zürich");
        QVERIFY(!layer->legend().isEmpty());
        QCOMPARE(server.requestCount(), 2);

        layer = std::make_unique<KartixTiledMapServiceLayer>(server.url("/map").toString());
        // legend() lets events through while it waits for the answer, so the timer deletes the
        // layer in the middle of the call, which then has to return without touching it.
        QTimer::singleShot(0, [&] { layer.reset(); });
        layer->legend();
        QVERIFY(!layer);
    }

    void streetMapAsksItsServersInTurn() {
        ScriptedServer server;
        server.answer("/*/1/0/0.png", {.body = png(red)});
        // Here the column comes before the row, unlike in a map service's addresses, so 1/1/0 is
        // the top right tile.
        server.answer("/*/1/1/0.png", {.body = png(green)});
        server.answer("/*/1/0/1.png", {.body = png(blue)});
        server.answer("/*/1/1/1.png", {.body = png(white)});
        const QString root = server.url().toString();
        // The first server is a folder with a slash and a query, the second a template with a key
        // still to be filled in. The minimum of 30 is outside the table and becomes 0.
        OpenStreetMapLayer layer({root + "/a/?apikey=s3cret", root + "/{KEY}/{z}/{x}/{y}.png"}, 30,
                                 1, "Us");
        QCOMPARE(std::pair(layer.minZoomLevel(), layer.maxZoomLevel()), std::pair(0, 1));
        // The bounds are swapped to 1 to 3, so the layer's first level is zoom level 1, whose four
        // tiles fit the Screen's resolution.
        layer.setTileServerUrls(layer.tileServerUrls(), 3, 1, "Us");
        QCOMPARE(layer.tileInfo().lods().size(), 3);
        QCOMPARE(layer.resolutionList().size(), 3);
        layer.initialize();
        // Ignored, as the layer has been started, whereas the key set next must still take effect.
        layer.setTileServerUrls({}, 0, 9, "Nobody");
        layer.setKey("b");
        QCOMPARE(layer.attributionText(), "Us");

        Screen screen(layer);
        QVERIFY(screen.shows({red, green, blue, white}));
        // Four tiles from two servers in turn make two for each. The pattern also shows that the
        // query ended up behind the path, with no doubled slash.
        QCOMPARE(server.requestCount("/a/1/*?apikey=s3cret"), 2);
        QCOMPARE(server.requestCount("/b/*"), 2);

        // Overrides the four answers above, but shows only once the tiles drawn so far have been
        // dropped.
        server.answer("/*", {.body = png(green)});
        layer.refresh();
        QVERIFY(screen.shows({green, green, green, green}));
    }

    void aServerThatOnlyFailsIsNamedOnce() {
        ScriptedServer good, gone;
        good.answer("*", {.body = png(green)});
        OpenStreetMapLayer layer(
            {good.url().toString(), gone.url("/gone?apikey=s3cret").toString()}, 1, 1, {});
        layer.initialize();
        // The lookahead rejects a warning that has the key from the query in it. Only one message
        // is expected, although two tiles fail.
        QTest::ignoreMessage(QtWarningMsg,
                             QRegularExpression("No tile could be had from .*/gone/1/./..png"
                                                "(?!.*s3cret)"));
        Screen screen(layer);
        QVERIFY(screen.waitFor([&] { return layer.progress() == 100; }));
        // Half of the four tiles, none of them asked for a second time.
        QCOMPARE(gone.requestCount("/gone/*"), 2);
    }

    void whatAGatewayCallsMissingComesOnceItIsGone() {
        const Testing::HttpReply page{
            .status = 404, .headers = {{"Content-Type", "text/html"}}, .body = "<html>Not found"};
        NetworkWatch::instance().noteChange(); // to one that nobody has to sign in to
        ScriptedServer server;
        server.answer("*", page);
        OpenStreetMapLayer layer({server.url().toString()}, 0, 1, {});
        layer.initialize();
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("No tile could be had"));
        Screen screen(layer);
        QVERIFY(screen.waitFor([&] { return layer.progress() == 100; }));
        QVERIFY(!layer.isWaitingForNetwork());
        // No change of network is noted this time: the layer has to find out by itself that the
        // page has gone. Zoom level 0 still gets the page, so no coarser tile can cover the
        // missing one.
        server.answer("/1/*", {.body = png(green)});
        server.answer("/1/1/1.png", page); // a tile that there isn't
        QVERIFY(screen.shows({green, green, green, background}));
        // The tile may be tried again, but not without end.
        QVERIFY(server.requestCount("/1/1/1.png") <= 3);
    }

    void everyRequestEndsOnce() {
        ScriptedServer server;
        server.answer("/*", {.body = png(red), .heldUntil = "cleared"});
        OpenStreetMapLayer layer({server.url().toString()}, 1, 1, {});
        layer.initialize();
        const QSignalSpy requests(&layer, &TiledMapServiceLayer::requestTile);
        const QSignalSpy cancellations(&layer, &TiledMapServiceLayer::cancelTile);
        QList<int> progress;
        // The += appends each percentage to the list and adds nothing up.
        connect(&layer, &Layer::layerProgress, this, [&](int percent) { progress += percent; });

        Screen screen(layer);
        QVERIFY(screen.waitFor([&] { return server.requestCount() == 4; }));
        // Called while all four answers are held back, so the requests are cancelled and then made
        // anew.
        layer.clearTiles();
        QVERIFY(screen.waitFor([&] { return server.requestCount() > 4; }));
        QCOMPARE(cancellations.size(), 4);
        // A cancelled request counts as ended, so the progress reaches 100 before a single tile
        // has come.
        QCOMPARE(progress, QList({25, 50, 75, 100}));

        // Each tile is answered twice now.
        QVERIFY(screen.waitFor([&] { return requests.size() == 8; }));
        server.release("cleared");
        QVERIFY(screen.shows({red, red, red, red}));
        // Of the two answers for each tile only one may count, so exactly four more steps follow.
        QTRY_COMPARE(progress.mid(4), QList({25, 50, 75, 100}));
    }

    void applicationAnswersInEveryForm() {
        ScriptedServer server;
        server.answer("/green", {.body = png(green)});
        server.answer("/missing", {.status = 404, .body = png(white)});
        const QTemporaryDir folder;
        Sample_data::write_files(folder.path().toStdString(),
                                 {{"red.png", png(red).toStdString()}});

        TiledMapServiceLayer layer;
        coverTheWorld(layer);
        // Without a tiling scheme the layer cannot initialize; it can once the scheme is set.
        layer.initialize();
        QCOMPARE(layer.status(), LayerStatus::Errored);
        layer.setTileInfo(scheme());
        layer.reinitialize(layer.credentials());
        QVERIFY(layer.isReady());

        // Indexed by row, then column. The 404 comes with a white picture that must not be drawn,
        // so blue from level 0 fills in there. For the empty URL only the end of the request is
        // checked, by way of the progress.
        const QUrl urls[2][2] = {
            {QUrl::fromLocalFile(folder.filePath("red.png")), server.url("/green")},
            {server.url("/missing"), QUrl()}};
        connect(&layer, &TiledMapServiceLayer::requestTile, this, [&](int level, int col, int row) {
            // The signal counts levels from 0, although the scheme numbers them 4 and 5.
            if (level == 0)
                layer.setTile(level, col, row, png(blue));
            else
                layer.setTile(level, col, row, urls[row][col]);
        });
        Screen screen(layer);
        QVERIFY(screen.waitFor([&] {
            return screen.quarters().mid(0, 3) == QList{red, green, blue};
        }));
        QVERIFY(screen.waitFor([&] { return layer.progress() == 100; }));
    }

    void handlerSuppliesSchemeAndTiles() {
        struct Handler : TileHandler {
            using TileHandler::TileHandler;
            // Answers within the request itself. Of the four tiles at level 1 only the top right
            // has col > row, and it gets empty data.
            void onRequestTile(int lod, int col, int row) override {
                emit setTile(lod, col, row,
                             lod == 0    ? png(blue)
                             : col > row ? QByteArray()
                                         : png(red));
            }
        } handler(scheme());
        TiledMapServiceLayer layer;
        coverTheWorld(layer);
        layer.setTileHandler(&handler);
        layer.initialize();
        // The handler can no longer be changed once the layer has been initialized.
        QVERIFY_EXCEPTION_THROWN(layer.setTileHandler(nullptr), Exception);

        // A blank tile has not failed, so nothing fills in.
        Screen screen(layer);
        QVERIFY(screen.shows({red, background, red, red}));
    }

    void layerMayDieInItsOwnSignals() {
        using Signal = std::function<void(TiledMapServiceLayer*, std::function<void()>)>;
        // Each hook deletes the layer from a slot, while the layer is still emitting the signal.
        // The Screen is then in the middle of a step or a wait, and has to get through it without
        // the layer.
        for (const Signal& hook : std::initializer_list<Signal>{
                 [](auto*layer, auto slot) {
                     connect(layer, &TiledMapServiceLayer::requestTile, slot);
                 },
                 [](auto*layer, auto slot) { connect(layer, &Layer::layerProgress, slot); }}) {
            ScriptedServer server;
            server.answer("/*", {.body = png(red)});
            auto layer = std::make_unique<OpenStreetMapLayer>(QStringList{server.url().toString()},
                                                              0, 5, "");
            layer->initialize();
            hook(layer.get(), [&] { layer.reset(); });
            Screen screen(*layer);
            QVERIFY(screen.waitFor([&] { return !layer; }));
        }
    }
};

QTEST_MAIN(TestTiledLayers)
#include "tst_tiled_layers.moc"

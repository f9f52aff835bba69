/*
 * Runs the provider inside a real QML Map and judges it mostly by the pixels in its window. A test
 * typically writes packages to a temporary folder or scripts a local server, turns the sources
 * into plugin parameters with showing(), opens a MapWindow and polls colourAt() until the expected
 * colour appears. The cache that showing() names lies in that folder, so tiles can pass from one
 * window to the next within a test, but not to another test. Environment variables are set before
 * the window is made, because its map starts to load at once.
 */
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/qt/scripted_server.h"
#include "testing/temporary_folder.h"

#include <QBuffer>
#include <QGeoCircle>
#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlExpression>
#include <QQuickWindow>
#include <QtTest>

#include <algorithm>
#include <array>
#include <zlib.h>

namespace {

// PNG loses nothing, so the tests can compare a pixel with the exact colour.
QByteArray plainTile(QColor colour) {
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(colour);
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

// Of a few kilobytes, and far more pixels than a tile has.
QByteArray hugeTile() {
    // 25 million pixels against the 65,536 of a tile; at one bit each and all alike, they compress
    // to very little.
    QImage image(5000, 5000, QImage::Format_Mono);
    // Index 1 is white in the default colour table, which is what the tests look for.
    image.fill(1);
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

// A standard Map that shows the four tiles of level 1, each in a quarter of its window.
class MapWindow {
public:
    // Declares one PluginParameter per entry. The values are read from the context property
    // "given", so lists and maps reach the plugin as they are and needn't be spelled out as QML.
    explicit MapWindow(const QVariantMap& parameters) {
        QByteArray declared;
        for (const QString& name : parameters.keys())
            declared +=
                QString("PluginParameter { name: '%1'; value: given['%1'] }\n").arg(name).toUtf8();
        // Must precede create(), which evaluates the bindings that read it.
        m_engine.rootContext()->setContextProperty("given", parameters);
        QQmlComponent component(&m_engine);
        component.setData(
            "import QtQuick 2.15; import QtQuick.Window 2.15; import QtLocation 5.15\n"
            "import QtPositioning 5.15\n"
            "Window { width: 512; height: 512; visible: true\n"
            "property alias map: map; property string copyright\n"
            "Map { id: map; anchors.fill: parent; zoomLevel: 1\n"
            "center { latitude: 0; longitude: 0 }\n"
            "onCopyrightsChanged: copyright = arguments[0]\n"
            "plugin: Plugin { name: 'Ozmira'\n" +
                declared + "} } }",
            {});
        m_window.reset(qobject_cast<QQuickWindow*>(component.create()));
        // The tests read pixels, so the window has to be on screen first. A mistake in the QML
        // ends the whole run here.
        if (!m_window || !QTest::qWaitForWindowExposed(m_window.get()))
            qFatal("%s", qPrintable(component.errorString()));
    }

    // Runs in the context of the root object, so a script sees the id "map" and can set the
    // window's own properties, such as width, by their bare names.
    QVariant evaluate(const QString& script) {
        return QQmlExpression(qmlContext(m_window.get()), m_window.get(), script).evaluate();
    }
    // The names travel as one string joined by bars. A map without types therefore gives a list of
    // one empty name, not an empty list.
    QStringList typeNames() {
        return evaluate("Array.from(map.supportedMapTypes).map(type => type.name).join('|')")
            .toString()
            .split('|');
    }
    // Grabs the window anew at each call, so QTRY_COMPARE sees later frames as tiles arrive.
    QColor colourAt(int x, int y) { return m_window->grabWindow().pixelColor(x, y); }

private:
    // Declared before the window, so that it is destroyed after it: the window's objects need
    // their engine to the end.
    QQmlEngine m_engine;
    std::unique_ptr<QQuickWindow> m_window;
};

} // namespace

class ProviderMapsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<Testing::Temporary_folder> m_folder;

    QString path(const QString& name) const {
        return QString::fromStdString(m_folder->path()) + '/' + name;
    }

    // With "append" false the map offers the given sources without the built-in ones.
    QVariantMap showing(const QVariantList& sources) const {
        return {{"Kartix.mapping.cache.path", path("cache")},
                {"Kartix.mapping.mapTypes.append", false},
                {"Kartix.mapping.mapTypes.mapSources", sources}};
    }
    QVariantMap showing(const QString& url) const {
        return showing(QVariantList{QVariantMap{{"url", url}}});
    }

    static Sample_data::Tile_cache packageOf(QColor colour) {
        Sample_data::Tile_cache cache;
        cache.tiles[{1, 0, 1}] = plainTile(colour).toStdString();
        cache.tiles[{1, 1, 0}] = "no picture";
        cache.service_description =
            QString(R"({"contents": {"copyrightText": "<i>The surveyors</i>%1"}})")
                .arg(QString(3000000, 'A'))
                .toStdString();
        return cache;
    }

private slots:
    // Runs before each row of a data-driven test too, so "deflated" doesn't find the file or the
    // cache of "stored".
    void init() { m_folder = std::make_unique<Testing::Temporary_folder>(); }

    void tellsOfSourcesInAnotherForm() {
        const QVariantMap source{{"url", "file:///site.tpk"}};
        // A single map and a JSON text, where a list is expected.
        for (const QVariant& form : {QVariant(source), QVariant(R"([{"url": "site.tpk"}])")}) {
            QVariantMap parameters = showing(QVariantList());
            parameters["Kartix.mapping.mapTypes.mapSources"] = form;
            // Has to be announced before the window is made. The test fails if the warning doesn't
            // come or doesn't name the source.
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression("mapSources is no list.*site"));
            MapWindow window(parameters);
        }
    }

    void showsAPackage_data() {
        QTest::addColumn<QString>("form");
        for (const char* form : {"stored", "deflated", "unpacked"})
            QTest::newRow(form) << form;
    }
    void showsAPackage() {
        QFETCH(QString, form);
        // Path and cache folder stay the same, so the second run shows blue only if no green tile
        // of the first package is reused.
        for (const QColor colour : {Qt::green, Qt::blue}) { // replaced between two runs
            const Sample_data::Files files = packageOf(colour).package_files();
            if (form == "unpacked")
                Sample_data::write_files(m_folder->path() / "site.tpk", files);
            else
                m_folder->write("site.tpk",
                                Sample_data::zip(files, {.deflate = form == "deflated"}));

            MapWindow window(showing(path("site.tpk")));
            // Row 0, column 1 covers x from 256 to 511 and y from 0 to 255; its middle is (384,
            // 128).
            QTRY_COMPARE(window.colourAt(384, 128), colour);
            // The package has no tile here, which gives the plain grey one.
            QTRY_COMPARE(window.colourAt(128, 128), QColor("#808080"));
            // "no picture" can't be decoded and gives the error tile. 194 rows down, in a tile
            // that starts at 256, its red mark tells it from plain grey.
            QTRY_COMPARE(window.colourAt(128, 256 + 194), QColor("#d7191c"));
            QCOMPARE(window.evaluate("map.maximumZoomLevel").toDouble(), 2.0);
            const QString copyright = window.evaluate("copyright").toString();
            QVERIFY(copyright.startsWith("&lt;i&gt;The surveyors&lt;/i&gt;AAA"));
            QVERIFY(copyright.size() < 2000); // the map lays all of it out
        }
    }

    void enlargesAPackagesLastLevel() {
        Sample_data::Tile_cache cache = packageOf(Qt::green);
        cache.tiles[{1, 1, 1}] = hugeTile().toStdString();
        m_folder->write("site.tpk", Sample_data::zip(cache.package_files()));
        MapWindow window(showing({QVariantMap{{"url", path("site.tpk")}},
                                  QVariantMap{{"url", "http://127.0.0.1:9/deeper"}}}));
        // At level 5 this place lies in column 19, row 12. Four levels up, dividing by 16, that is
        // column 1, row 0: the green tile, enlarged.
        window.evaluate("{ map.zoomLevel = 5; map.center = QtPositioning.coordinate(40, 40) }");
        QTRY_COMPARE(window.colourAt(256, 256), QColor(Qt::green));
        // South of the equator the row becomes 19, which leads to row 1, column 1. The huge
        // picture there must give grey, not its own white.
        window.evaluate("map.center = QtPositioning.coordinate(-40, 40)");
        QTRY_COMPARE(window.colourAt(256, 256), QColor("#808080"));
    }

    void keepsOnlineTilesForTheirOwnSource() {
        Testing::ScriptedServer server;
        // The placeholders stand for level, column, row, so 1/1/0 is the top right quarter.
        server.answer("/a,b/1/1/0.png?key=open", {.body = plainTile(Qt::red)});
        // An address without placeholders is asked for level, row, column: 1/0/1 is the same
        // quarter.
        server.answer("/other/tile/1/0/1", {.body = plainTile(Qt::yellow)});
        const QString address = server.url().toString() + "/a%2Cb/${z}/${x}/${y}.png?key=";
        for (int run = 0; run < 2; ++run) {
            MapWindow window(showing(address + "open"));
            QTRY_COMPARE(window.colourAt(384, 128), QColor(Qt::red));
            server.answer("/a,b/*", {.status = 404}); // from now on only the cache has it
        }

        QVariantMap secured = showing(address + "${token}"); // has the same id
        secured["Kartix.token"] = "secret+&end";
        // Blue in the second window shows that the green tile fetched with the token was not kept,
        // and green in the first that the red one cached without a token is not served here.
        for (const QColor colour : {Qt::green, Qt::blue}) {
            server.answer("/a,b/1/1/0.png?key=secret*end", {.body = plainTile(colour)});
            MapWindow window(secured);
            QTRY_COMPARE(window.colourAt(384, 128), colour);
        }

        // The same must hold when the address itself carries a name and password.
        const QString account = QString(address).replace("//", "//ann:secret@");
        for (const QColor colour : {Qt::green, Qt::blue}) {
            server.answer("/a,b/1/1/0.png?key=ann", {.body = plainTile(colour)});
            MapWindow window(showing(account + "ann"));
            QTRY_COMPARE(window.colourAt(384, 128), colour);
        }

        // Cut off in the middle of the JSON: a damaged index must not keep the map from loading.
        m_folder->write("cache/cacheinfo.json", R"({"mapIds": {)");
        MapWindow window(showing(server.url("/other").toString()));
        QTRY_COMPARE(window.colourAt(384, 128), QColor(Qt::yellow));
        QCOMPARE(server.requests()[0].headers["user-agent"], "Ozmira Application");
    }

    void asksAgainForWhatTheNetworkHasSpoilt() {
        // QTRY_COMPARE gives up after five seconds by default, so both times are set well below
        // that.
        qputenv("KARTIX_TEST_TIMEOUT_MS", "2400");
        qputenv("KARTIX_TEST_RETRY_MS", "100");
        const QByteArray tile = plainTile(Qt::green);
        const Testing::HttpReply good{.body = tile};
        Testing::ScriptedServer server;
        // Each quarter fails in its own way before the good answer: a stall after 20 bytes, a
        // server error, a picture cut at 60 bytes, and an empty answer followed by a sign-in page.
        server.answerInTurn("/1/0/0", {{.body = tile, .stallAfter = 20}, good});
        server.answerInTurn("/1/1/0", {{.status = 500}, good});
        server.answerInTurn("/1/0/1", {{.body = tile.left(60), .claimedLength = -1}, good});
        server.answerInTurn("/1/1/1", {{}, {.status = 403, .body = "<html>Sign in</html>"}, good});
        MapWindow window(showing(server.url().toString() + "/${z}/${x}/${y}"));
        for (const QPoint& quarter : {QPoint(128, 128), {384, 128}, {128, 384}, {384, 384}})
            QTRY_COMPARE(window.colourAt(quarter.x(), quarter.y()), QColor(Qt::green));
        qunsetenv("KARTIX_TEST_TIMEOUT_MS");
        qunsetenv("KARTIX_TEST_RETRY_MS");
    }

    void logsOnceThatTilesAreMissing() {
        qputenv("KARTIX_TEST_RETRY_MS", "100");
        // A message handler is a plain function, so the lambda can't capture; it can reach the
        // list only because that is static.
        static QStringList lines;
        lines.clear();
        const auto former = qInstallMessageHandler([](QtMsgType, const auto&, const QString& text) {
            if (text.contains("lacks tiles"))
                lines.append(text);
        });
        // The checks below return from the test when they fail, and the guard restores the handler
        // even then.
        const auto restore = qScopeGuard([former] {
            qInstallMessageHandler(former);
            qunsetenv("KARTIX_TEST_RETRY_MS");
        });
        Testing::ScriptedServer server;
        server.answer("*", {.body = "<html>Welcome to our hotel</html>"});
        MapWindow window(showing(server.url().toString() + "/secret/${z}/${x}/${y}"));
        // More than 12 requests for the four tiles in view mean that some were asked for
        // repeatedly, yet one line is logged.
        QTRY_VERIFY(server.requestCount() > 12);
        QCOMPARE(lines.size(), 1);
        // The line has to name the cause but not the path, which may hold a key.
        QVERIFY2(lines[0].contains("web page") && !lines[0].contains("secret"),
                 qPrintable(lines[0]));

        server.answer("*", {.body = plainTile(Qt::green)});
        for (const int place : {128, 384})
            QTRY_COMPARE(window.colourAt(place, place), QColor(Qt::green));
        // Recovery adds no second line.
        QCOMPARE(lines.size(), 1);
    }

    // The first one takes five seconds. The others follow at once, and don't wait as long again.
    void tilesThatWereLostTogetherComeBackTogether() {
        qputenv("KARTIX_TEST_TIMEOUT_MS", "40000");
        Testing::ScriptedServer server;
        server.answer("*", {.stall = true});
        MapWindow window(showing(server.url().toString() + "/${z}/${x}/${y}"));
        const std::array quarters{QPoint(128, 128), QPoint(384, 128), QPoint(128, 384),
                                  QPoint(384, 384)};
        const auto isBack = [&](const QPoint& quarter) {
            return window.colourAt(quarter.x(), quarter.y()) == QColor(Qt::green);
        };
        // Makes sure the tiles in view have been asked for and hang before the server changes its
        // answer.
        QTRY_VERIFY(server.requestCount() >= 4);
        QTest::qWait(1000); // a map that is laid out anew may drop a tile and ask again
        server.answer("*", {.body = plainTile(Qt::green)});
        QTRY_VERIFY_WITH_TIMEOUT(std::ranges::any_of(quarters, isBack), 12000);
        // Less than the five seconds of the first wait, so a tile that began such a wait of its
        // own would come too late.
        QTRY_VERIFY_WITH_TIMEOUT(std::ranges::all_of(quarters, isBack), 4500);
        qunsetenv("KARTIX_TEST_TIMEOUT_MS");
    }

    // Only some requests are under way to one server at a time.
    void tilesThatWaitForTheirTurnAreAskedForOnce() {
        qputenv("KARTIX_TEST_TIMEOUT_MS", "7200");
        Testing::ScriptedServer server;
        // The delay keeps requests open long enough for others to queue behind them.
        server.answer("*", {.body = plainTile(Qt::green), .delayMs = 400});
        MapWindow window(showing(server.url().toString() + "/${z}/${x}/${y}"));
        // 1024 pixels hold four tiles each way, so at least 16 are wanted at once.
        window.evaluate("width = height = 1024; map.zoomLevel = 3");
        for (const int place : {10, 500, 1000})
            QTRY_COMPARE(window.colourAt(place, place), QColor(Qt::green));
        const std::vector<Testing::HttpRequest> requests = server.requests(); // more may follow
        QSet<QString> tiles;
        for (const Testing::HttpRequest& request : requests)
            tiles.insert(request.path);
        // Guards the next check, which would also hold for a map that asked for hardly anything.
        QVERIFY(tiles.size() > 12);
        // As many requests as different paths: none was sent twice.
        QCOMPARE(static_cast<int>(requests.size()), tiles.size());
        qunsetenv("KARTIX_TEST_TIMEOUT_MS");
    }

    void aSmallAnswerDoesNotFillTheMemory() {
        const auto gzip = [](const QByteArray& bytes) {
            const auto* first = reinterpret_cast<const Bytef*>(bytes.constData());
            const quint32 end[] = {qToLittleEndian(quint32(crc32(0, first, bytes.size()))),
                                   qToLittleEndian(quint32(bytes.size()))};
            // qCompress() puts a four-byte length before a zlib stream. Dropping six bytes removes
            // that and the zlib header, and dropping four at the end removes its checksum. The
            // bare deflate data then gets a gzip header and, as its trailer, the CRC and length in
            // little-endian order.
            return QByteArray::fromHex("1f8b0800000000000003") +
                   qCompress(bytes).mid(6).chopped(4) +
                   QByteArray(reinterpret_cast<const char*>(end), sizeof end);
        };
        const auto packed = [&](const QByteArray& tile) {
            return Testing::HttpReply{200, {{"Content-Encoding", "gzip"}}, gzip(tile)};
        };
        Testing::ScriptedServer server;
        server.answer("/1/0/0", packed(plainTile(Qt::green)));
        // 20 << 20 is 20,971,520 zero bytes, which pack into some kilobytes. Image readers ignore
        // what follows a PNG, so red would appear if the whole answer were accepted.
        server.answer("/1/1/0", packed(plainTile(Qt::red) + QByteArray(20 << 20, 0)));
        server.answer("/1/0/1", packed(hugeTile()));
        MapWindow window(showing(server.url().toString() + "/${z}/${x}/${y}"));
        // Shows that the packing itself works, so the other two tiles are missing because of their
        // size.
        QTRY_COMPARE(window.colourAt(128, 128), QColor(Qt::green));
        QTRY_VERIFY(server.requestCount() >= 4);
        // The checks below would pass at once on an empty map, so the answers get time to be drawn
        // first.
        QTest::qWait(300);
        QVERIFY(window.colourAt(384, 128) != QColor(Qt::red));
        QVERIFY(window.colourAt(128, 384) != QColor(Qt::white));
    }

    void admitsWhatPassesItsFilters() {
        Sample_data::Tile_cache near, far, degrees;
        near.extent_in_degrees = {20.8, 9, 22, 11}; // within the circle, near its edge
        far.extent_in_degrees = {30, 9, 31, 11};
        degrees.wkid = 4326;
        m_folder->write("maps/deep/b.TPK", Sample_data::zip(near.package_files()));
        // Lies beside b.TPK and bears its base name, so it renames that package to "Near".
        m_folder->write("maps/deep/b.maptype", R"({"name": "Near"})");
        m_folder->write("maps/far.tpk", Sample_data::zip(far.package_files()));
        m_folder->write("maps/degrees.tpk", Sample_data::zip(degrees.package_files()));
        m_folder->write("maps/broken.tpk", "PK");
        // Leads back to the folder being searched: the recursive search has to end and still list
        // "Near" once.
        std::filesystem::create_directory_symlink(m_folder->path() / "maps",
                                                  m_folder->path() / "maps/deep/up");

        // "twice" differs from "aerial" only by a capital in the host name and is dropped as the
        // same source. "zones" shares the mapId 7 but has another address, and stays.
        QVariantMap parameters =
            showing({QVariantMap{{"url", QUrl::fromLocalFile(path("maps"))}, {"recursive", true}},
                     QVariantMap{{"url", "http://a.example"}, {"name", "aerial"}, {"mapId", 7}},
                     QVariantMap{{"url", "http://A.example"}, {"name", "twice"}},
                     QVariantMap{{"url", "http://z.example"}, {"name", "zones"}, {"mapId", 7}}});
        // Latitude 10, longitude 20 and a radius of 111,120 metres, about one degree. "near"
        // begins 0.8 degrees east of the centre and is let in; "far" begins ten degrees east and
        // is not.
        parameters["Kartix.mapping.mapTypes.filter.extent"] =
            QVariant::fromValue(QGeoCircle({10, 20}, 111120));
        parameters["Kartix.mapping.mapTypes.sort"] = true;
        // Sorting ignores case, or "Near" would come before "aerial".
        QCOMPARE(MapWindow(parameters).typeNames(), QStringList({"aerial", "Near", "zones"}));

        parameters["Kartix.mapping.mapTypes.filter.mode"] = "OFFLINE";
        QCOMPARE(MapWindow(parameters).typeNames(), QStringList{"Near"});
    }

    // Leaves out showing(), so the built-in list and the default cache folder apply. Only the
    // QtLocation folder may be emptied; "theirs", right beside it, has to survive.
    void offersTheBuiltInSourcesAndClearsOnlyItsOwnCaches() {
        const QString caches =
            QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
        Sample_data::write_files(caches.toStdString(),
                                 {{"theirs", ""}, {"QtLocation/old.png", ""}});
        MapWindow window({{"Kartix.mapping.cache.clearAll", true}});
        QCOMPARE(window.typeNames().size(), 15);
        QVERIFY(QFile::exists(caches + "/theirs"));
        QVERIFY(!QFile::exists(caches + "/QtLocation/old.png"));
    }
};

// Windows need a GUI application, which this macro creates.
QTEST_MAIN(ProviderMapsTest)
#include "tst_provider_maps.moc"

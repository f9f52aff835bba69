/*
 * Shows real windows with a map, fed by a scripted server, and takes windows, engines and graphics
 * contexts away in varied order while layers are still loading. Each test builds one or more
 * MapApp objects, which hold an engine and its window. A red pixel then proves that a map still
 * fetches and draws tiles, and the server's counts show which requests were made or given up.
 */
#include "testing/qt/scripted_server.h"

#include <QBuffer>
#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTest>

#include <array>

using Testing::ScriptedServer;

namespace {

// A layer that shows, one whose tiles never come and one whose description never does.
constexpr char mapWindowSource[] =
    "import QtQuick 2.15\n"
    "import QtQuick.Window 2.15\n"
    "import Kartix.Velmora.Runtime 1.0\n"
    "Window {\n"
    "    width: 128; height: 128; visible: true\n"
    "    property Item map: Map {\n"
    "        parent: contentItem; width: 128; height: 128\n"
    "        onKeyPressed: {}\n"
    "        OpenStreetMapLayer { tileServerUrls: [server + '/red'] }\n"
    "        GroupLayer { OpenStreetMapLayer { tileServerUrls: [server + '/slow'] } }\n"
    "        KartixTiledMapServiceLayer { url: server + '/silent' }\n"
    "    }\n"
    "    property string state: [map.status, map.mapScale, map.layerCount, "
    "map.extent.width].join()\n"
    "}\n";

struct MapApp {
    explicit MapApp(const ScriptedServer& server) {
        // The bindings in the source read this name as the window is created, so it has to be set
        // first.
        engine->rootContext()->setContextProperty("server", server.url("").toString());
        QQmlComponent component(engine.get());
        component.setData(mapWindowSource, {});
        window.reset(qobject_cast<QQuickWindow*>(component.create()));
        if (!window)
            qFatal("%s", qPrintable(component.errorString()));
    }

    QQuickItem* map() const { return window->property("map").value<QQuickItem*>(); }

    // Members are destroyed in reverse order, so by default the window goes before its engine. A
    // test that wants the opposite resets the engine itself.
    std::unique_ptr<QQmlEngine> engine = std::make_unique<QQmlEngine>();
    std::unique_ptr<QQuickWindow> window;
};

// The pixel lies inside the map of 128 by 128, and turns red only once a tile has been fetched and
// drawn. That may take several frames, so the window is grabbed again until it does, for up to 20
// seconds.
bool showsRed(QQuickWindow& window) {
    return QTest::qWaitForWindowExposed(&window) &&
           QTest::qWaitFor([&] { return window.grabWindow().pixelColor(64, 32) == Qt::red; },
                           20'000);
}

} // namespace

class TestMapLifetimes : public QObject {
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and each data row. The stalled paths keep
    // requests open, so that loading is still under way when a test takes something down.
    void init() {
        QImage tile(256, 256, QImage::Format_RGB32);
        tile.fill(Qt::red);
        QBuffer png;
        tile.save(&png, "PNG");
        m_server.reset();
        m_server.answer("/red/*", {.body = png.data()});
        m_server.answer("/slow/*", {.stall = true});
        m_server.answer("/silent", {.stall = true});
    }

    void windowsGoWhileLayersLoad() {
        // The waits catch loading at different stages, from not yet begun to well under way. With
        // both orders that makes 12 runs.
        for (const int milliseconds : {0, 1, 10, 30, 60, 150}) {
            for (const bool engineFirst : {false, true}) {
                MapApp app(m_server);
                if (milliseconds > 0)
                    QTest::qWait(milliseconds);
                // Without its engine the window lives on until the end of this round. In the other
                // case it is only closed, and both go with the app.
                if (engineFirst)
                    app.engine.reset();
                else
                    app.window->close();
            }
        }
        // The server never answers this path, so the connections can only end because the maps
        // that left gave up their requests.
        QVERIFY(m_server.requestCount("/silent") > 0);
        QTRY_COMPARE(m_server.openConnections(), 0);
    }

    void mapOutlivesItsGraphicsContext() {
        const MapApp app(m_server);
        QVERIFY(showsRed(*app.window));
        const QVariant scale = app.map()->property("mapScale");
        {
            // The end of this block destroys the second window with its graphics context. The map
            // survives, as a parent item only places it in a scene and doesn't own it.
            QQuickWindow other;
            app.map()->setParentItem(other.contentItem());
            other.show();
            QVERIFY(showsRed(other));
        }
        QTest::qWait(50);
        QCOMPARE(app.map()->property("mapScale"), scale);
        app.map()->setParentItem(app.window->contentItem());
        QVERIFY(showsRed(*app.window));
    }

    // A list hands the rows that it has kept for later use to the application. The end of the
    // process shows whether this one could go.
    void aMapMayEndWithTheApplication() {
        const MapApp app(m_server);
        app.map()->setParentItem(nullptr);
        // The application now owns the map, which thus outlasts the window and the engine that go
        // at the end of this function.
        app.map()->setParent(qApp);
    }

    void eitherEngineMayGoFirst_data() {
        QTest::addColumn<int>("leaving");
        QTest::newRow("older") << 0;
        QTest::newRow("younger") << 1;
    }

    void eitherEngineMayGoFirst() {
        QFETCH(int, leaving);
        std::array apps{std::make_unique<MapApp>(m_server), std::make_unique<MapApp>(m_server)};
        for (const auto& app : apps)
            QVERIFY(showsRed(*app->window));
        // This makes sure that a tile request is left hanging when one of the engines goes.
        QTRY_VERIFY(m_server.requestCount("/slow/*") > 0);

        apps[leaving].reset();
        const MapApp& remaining = *apps[1 - leaving];
        // Another scale needs other tiles, so a higher count proves that the remaining map still
        // loads and doesn't just show what it had.
        const int fetched = m_server.requestCount("/red/*");
        remaining.map()->setProperty("mapScale", 1e6);
        QTRY_VERIFY(m_server.requestCount("/red/*") > fetched);
        QVERIFY(showsRed(*remaining.window));
    }

private:
    ScriptedServer m_server;
};

QTEST_MAIN(TestMapLifetimes)
#include "tst_map_lifetimes.moc"

/*
 * Shows a map in real windows and checks it from outside: by pixels grabbed from them, by the
 * signals it sends and by the requests that a local server gets. The drawing tests open a window
 * with a layer and wait for a known quadrant colour before they change anything. A layer declared
 * ahead of the window outlives the map in it. The tests of resources need no window and reach the
 * core map's resource manager through a bare map.
 */
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "runtime_qt/network/credentials/identity_manager.h"
#include "runtime_qt/services/time/time_extent.h"
#include "testing/qt/scripted_server.h"

#include <QOpenGLContext>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQmlProperty>
#include <QSignalSpy>
#include <QTest>
#include <QTestEventLoop>

using namespace Testing;
using namespace VorlRuntimeQt;

using Leave = std::function<void(MapWindow&, QQuickWindow&, const std::function<void()>& goBack)>;

Q_DECLARE_METATYPE(std::function<void(QQuickItem&)>)
Q_DECLARE_METATYPE(Leave)

namespace {

// Differs from the window's white, so that a test can tell an empty map from no map at all.
const QColor background(0xEE, 0xEE, 0xEE);

struct Resource_answers : Core_map::Resource_request_manager::Resource_received_handler {
    std::string key() const override { return "answers"; }
    void on_resource_available(const std::string&, const Core_map::Resource&) override {
        ++available;
    }
    void on_resource_unavailable(const std::string&) override { ++unavailable; }

    std::atomic<int> available = 0;
    std::atomic<int> unavailable = 0;
};

} // namespace

// Pixel figures rest on a view of 400 by 300 pixels, 4 m to a pixel, with the origin at (200,
// 150); so (100, 100) lies in the red quadrant. Checks with QTRY_ run the event loop until the
// value appears, plain ones want it there already. A slot ending in _data fills the rows for the
// test of the same name.
class MapViewTest : public QObject {
    Q_OBJECT

private slots:
    void drawsUprightAndFollowsItsSize() {
        QuadrantLayer layer;
        MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_COMPARE(window.colorAt(198, 148), QColor(Qt::red));
        QTRY_COMPARE(window.colorAt(202, 148), QColor(Qt::green));
        QTRY_COMPARE(window.colorAt(198, 152), QColor(Qt::blue));
        QTRY_COMPARE(window.colorAt(202, 152), QColor(Qt::yellow));
        QCOMPARE(window.map->spatialReference().latestId(), 3857);

        QVERIFY(window.colorAt(395, 288) != Qt::yellow);
        window.map->setVorlLogoVisible(false);
        QTRY_COMPARE(window.colorAt(395, 288), QColor(Qt::yellow));

        QSignalSpy changes(window.map, &Map::extentChanged);
        // The middle moves to (100, 50) and the resolution stays: 200 pixels * 4 m = 800 m.
        window.item->setSize({200, 100});
        QTRY_COMPARE(window.colorAt(102, 52), QColor(Qt::yellow));
        QCOMPARE(window.colorAt(98, 48), QColor(Qt::red));
        QCOMPARE(changes.count(), 1);
        QCOMPARE(qRound(window.map->extent().width()), 800);

        // Without a size all GPU objects go; they come back with it.
        window.item->setWidth(0);
        QTRY_COMPARE(window.colorAt(98, 48), QColor(Qt::white));
        window.item->setWidth(200);
        QTRY_COMPARE(window.colorAt(98, 48), QColor(Qt::red));

        window.map->setRotation(90);
        QTRY_COMPARE(window.colorAt(95, 45), QColor(Qt::green));
        layer.setOpacity(0.5);
        // Green has no red, so half the background's is left: 238 / 2 = 119, give or take
        // rounding.
        QTRY_VERIFY(qAbs(window.colorAt(95, 45).red() - 0xEE / 2) <= 2);
        window.map->removeAll();
        QTRY_COMPARE(window.colorAt(95, 45), background);
    }

    // The map is 200 by 100 pixels, in a frame at (50, 30) of a white window.
    void keepsItsPlaceInTheScene_data() {
        using Arrange = std::function<void(QQuickItem&)>;
        // The frame covers x from 50 to 249 and y from 30 to 129, so the map's middle is at (150,
        // 80).
        QTest::addColumn<Arrange>("arrange");
        QTest::addColumn<QPoint>("inside");
        QTest::addColumn<QColor>("color");
        QTest::addColumn<QPoint>("outside");
        const auto row = [](const char* name, const Arrange& arrange, QPoint inside, QColor color,
                            QPoint outside) {
            QTest::newRow(name) << arrange << inside << color << outside;
        };
        // The map item keeps its 200 pixels, so at (200, 40) only the clip keeps it off the
        // screen.
        const auto clip = [](QQuickItem& frame) {
            frame.setWidth(150);
            frame.setClip(true);
        };
        const auto turn = [](QQuickItem& frame) { frame.setRotation(180); };
        // The frame turns about (125, 80). Within it (190, 60) falls at about (138, 24) and shows,
        // (215, 60) at about (163, 22), past the width of 150 but still on the map item, so the
        // clip has to follow the slant.
        const auto slant = [clip](QQuickItem& frame) {
            clip(frame);
            frame.setRotation(5);
        };
        const auto fade = [](QQuickItem& frame) { frame.setOpacity(0.2); };
        const auto layer = [](QQuickItem& frame) {
            QQmlProperty::write(&frame, "layer.enabled", true);
        };
        const auto leave = [](QQuickItem&) {};
        row("upper left", leave, {50, 30}, Qt::red, {49, 29});
        row("lower right", leave, {249, 129}, Qt::yellow, {250, 130});
        row("clipped", clip, {199, 40}, Qt::green, {200, 40});
        row("turned", turn, {50, 30}, Qt::yellow, {49, 29});
        row("clipped at a slant", slant, {190, 60}, Qt::green, {215, 60});
        row("translucent", fade, {50, 30}, {255, 204, 204}, {49, 29});
        row("in a layer", layer, {50, 30}, Qt::red, {49, 29});
    }
    void keepsItsPlaceInTheScene() {
        QFETCH(std::function<void(QQuickItem&)>, arrange);
        QFETCH(QPoint, inside);
        QFETCH(QColor, color);
        QFETCH(QPoint, outside);
        QQmlEngine engine;
        QQmlComponent component(&engine);
        // Drawn after the map in the same scene. If the map left OpenGL state behind that upsets
        // Qt Quick, this square might not come out black.
        component.setData("import QtQuick 2.0; Rectangle { color: 'black'; width: 9; height: 9 }",
                          {});
        for (const auto profile : {QSurfaceFormat::NoProfile, QSurfaceFormat::CoreProfile}) {
            QuadrantLayer layer;
            MapWindow window;
            if (profile == QSurfaceFormat::CoreProfile) {
                // Has to come before open(), as a format no longer counts once the window is
                // created. A core profile lacks OpenGL's legacy functions.
                QSurfaceFormat format = window.requestedFormat();
                format.setVersion(3, 3);
                format.setProfile(profile);
                window.setFormat(format);
            }
            auto* frame = new QQuickItem(window.contentItem());
            frame->setPosition({50, 30});
            frame->setSize({200, 100});
            window.item->setParentItem(frame);
            window.item->setSize(frame->size());
            window.map->setVorlLogoVisible(false);
            arrange(*frame);
            const std::unique_ptr<QObject> drawnLater(component.create());
            static_cast<QQuickItem&>(*drawnLater).setParentItem(window.contentItem());
            QVERIFY(window.open(&layer));
            QTRY_COMPARE(window.colorAt(inside.x(), inside.y()), color);

            // A map that has just changed and one that rests take different ways to the screen.
            window.item->update();
            // Grabs without waiting in between, so a single bad frame shows that a polling check
            // would miss.
            for (int frames = 0; frames < 5; ++frames) {
                const QImage image = window.grabWindow();
                QCOMPARE(image.pixelColor(inside), color);
                QCOMPARE(image.pixelColor(outside), QColor(Qt::white));
                QCOMPARE(image.pixelColor(4, 4), QColor(Qt::black));
            }
            window.map->removeAll();
            QTRY_VERIFY(window.colorAt(inside.x(), inside.y()) != color);
            QCOMPARE(window.colorAt(outside.x(), outside.y()), QColor(Qt::white));
        }
    }

    void removingALayerDoesNotBlankTheOthers() {
        QuadrantLayer staying, leaving;
        MapWindow window;
        QVERIFY(window.open(&staying));
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
        QVERIFY(window.map->addLayer(&leaving));
        window.map->setRotation(180);
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::yellow));
        window.map->removeLayer(&leaving);
        // Not a polling check: the very first picture after the removal has to be whole.
        QCOMPARE(window.colorAt(100, 100), QColor(Qt::yellow)); // before any pulse
    }

    void timeIntervalReachesPresentAndLaterLayers() {
        TimeExtent interval(QDateTime::fromMSecsSinceEpoch(1000),
                            QDateTime::fromMSecsSinceEpoch(2000));
        // Four ways to a map: there before the interval is set, added after it, in a group that is
        // added after it, and joining a group already on the map.
        QuadrantLayer present, later, grouped, joining;
        GroupLayer group;
        group.add(&grouped);
        MapWindow window;
        QVERIFY(window.open(&present));
        const auto coreInterval = [&] {
            return window.map->getImpl()->get_core_map()->display_properties()->time_extent();
        };
        window.map->setTimeInterval(&interval);
        QVERIFY(window.map->addLayer(&later) && window.map->addLayer(&group));
        group.add(&joining);
        for (const QuadrantLayer* layer : {&present, &later, &grouped, &joining})
            QCOMPARE(layer->mapTimeInterval(), &interval);
        QVERIFY(coreInterval() == interval.core());
        window.map->setTimeInterval(nullptr);
        QCOMPARE(later.mapTimeInterval(), nullptr);
        QCOMPARE(grouped.mapTimeInterval(), nullptr);
        QVERIFY(coreInterval() == Vorl_runtimecore::Values::Time_extent());
    }

    void groupStillDrawsAfterTheListIsReplaced() {
        QuadrantLayer layer;
        GroupLayer group;
        group.add(&layer);
        MapWindow window;
        QVERIFY(window.open(&group));
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
        window.map->removeAll();
        QTRY_COMPARE(window.colorAt(100, 100), background);
        QVERIFY(window.map->setLayers({&group}));
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
    }

    void navigates_data() {
        QTest::addColumn<bool>("animated");
        QTest::newRow("at once") << false;
        QTest::newRow("animated") << true;
    }

    void navigates() {
        QFETCH(bool, animated);
        QuadrantLayer layer;
        MapWindow window;
        QVERIFY(window.open(&layer));
        Map& map = *window.map;
        map.setAnimationMode(animated ? AnimationMode::Animate : AnimationMode::NoAnimation);
        map.setAnimationDuration(0.05);
        QTest::qWait(50);

        // Each move is reported once, when it is over.
        QSignalSpy changes(&map, &Map::extentChanged);
        // Called once a move has been asked for. It clears the spy first, so the report has to
        // come later from the event loop, even without animation; one sent from within the call
        // would be lost and wait() would time out. The resolution is compared as a ratio.
        const auto arrives = [&](const QPointF& center, double resolution) {
            changes.clear();
            const bool reported = changes.wait() && changes.count() == 1;
            const bool there = isNear(window.center(), center, 0.1) &&
                               qAbs(map.resolution() / resolution - 1) < 1e-5;
            if (!there)
                qWarning() << window.center() << map.resolution();
            return reported && there;
        };

        // The anchor is 100 pixels right of the middle and stays there. At the new resolution of 2
        // that is 200 m, so the middle moves to 400 - 200 = 200.
        map.zoom(0.5, Point(400, 0));
        QVERIFY(arrives({200, 0}, 2));
        // The axis that needs more room decides: 400 m / 400 pixels = 1 against 100 m / 300
        // pixels.
        map.zoomTo(Envelope(100, 100, 500, 200));
        QVERIFY(arrives({300, 150}, 1));
        map.zoomTo(Polyline({{{-50, 0}, {-50, 600}}}, SpatialReference()));
        QVERIFY(arrives({-50, 300}, 2));
        // A shape without a spatial reference takes the short way across the edge of this world.
        const double edge = map.spatialReference().pannableExtent().xMax();
        // 300 m before the edge and 500 m after it make 800 m / 400 pixels = 2. The middle lies
        // 400 m from the start, so 100 m past the edge, which is 100 - edge.
        map.zoomTo(Polyline({{{edge - 300, 0}, {500 - edge, 0}}}, SpatialReference()));
        QVERIFY(arrives({100 - edge, 0}, 2));
        map.setExtent(Polyline({{{edge - 100, -9}, {700 - edge, 9}}}, SpatialReference()));
        QTRY_VERIFY(isNear(window.center(), {300 - edge, 0}, 0.1));
        map.zoomTo(Envelope(100, 0, 200, 300)); // higher than wide
        QVERIFY(arrives({150, 150}, 1));
        // 0.001 degrees of longitude are 111.3195 m in Web Mercator, so the point has to be
        // converted to the map's reference.
        map.panTo(Point(0.001, 0, SpatialReference(4326)));
        QVERIFY(arrives({111.3195, 0}, 1));
        const Point east(0.001, 0, SpatialReference(4326));
        QVERIFY(isNear(map.toScreenPoint(east).toQPointF(),
                       map.toScreenPoint(Point(111.3195, 0)).toQPointF()));
        map.zoomToResolution(2, east);
        QVERIFY(arrives({111.3195, 0}, 2));
        map.zoomToResolution(3, Point(0, 0));
        QVERIFY(arrives({0, 0}, 3));
        map.zoomToScale(map.scale() * 2);
        QVERIFY(arrives({0, 0}, 6));
        map.zoom(1e-6); // the limit is half the finest level
        QVERIFY(arrives({0, 0}, 0.5));

        map.setZoomSnapEnabled(true);
        // 0.5 * 11 = 5.5 lies between the levels 4 and 8 and snaps to 4.
        map.zoom(11);
        QVERIFY(arrives({0, 0}, 4));

        // Half a turn leaves the extent as it was.
        map.setRotation(180);
        QVERIFY(arrives({0, 0}, 4));
        // Read back as 350. The slanted map then shows that toMapPoint() and toScreenPoint() undo
        // each other.
        map.setRotation(-10);
        QVERIFY(arrives({0, 0}, 4));
        QCOMPARE(qRound(map.rotation()), 350);
        QVERIFY(isNear(map.toScreenPoint(map.toMapPoint(30, 40)).toQPointF(), {30, 40}));

        map.setRotation(0);
        QVERIFY(arrives({0, 0}, 4));
        // 16000 m / 400 pixels and 12000 m / 300 pixels both give 40. That is coarser than the
        // layer's coarsest level of 16, and snapping does not pull it back.
        map.setFullExtent(Envelope(9000, 0, 25000, 12000));
        QVERIFY(arrives({17000, 6000}, 40));
        map.setScale(map.scale() * 2);
        QCOMPARE(qRound(map.resolution()), 40);
    }

    void becomesReadyWithoutLayers() {
        MapWindow window;
        Map& map = *window.map;
        QSignalSpy ready(&map, &Map::mapReady);
        // Only remembered for now: until there is a spatial reference, extent() and toMapPoint()
        // give empty results.
        map.setExtent(Envelope(0, 0, 40, 30));
        QVERIFY(map.extent().isEmpty() && map.toMapPoint(1, 1).isEmpty());
        map.setSpatialReference(SpatialReference(4326));
        QCOMPARE(ready.count(), 1);
        // 40 degrees over 400 pixels are 0.1 a pixel, so this is 10 from the left and 10 below the
        // top at 30.
        QVERIFY(isNear(map.toMapPoint(100, 100).toQPointF(), {10, 20}));
        QVERIFY_EXCEPTION_THROWN(map.setHidingNoDataTiles(false), Exception);

        QSignalSpy errors(&map, &Map::layerAddError);
        QuadrantLayer layer;
        // The layer is in Web Mercator and the map is not. addLayer() still returns true; the
        // mismatch is told by the signal.
        QVERIFY(map.addLayer(&layer));
        QCOMPARE(errors.count(), 1);
        QVERIFY_EXCEPTION_THROWN(map.setSpatialReference(SpatialReference(3857)), Exception);
    }

    void failedDownloadsAreNoResources() {
        ScriptedServer server;
        server.answer("/picture", {.body = "pixels"});
        // An error object in JSON has to count as unavailable, like a path with no answer set, and
        // not pass as picture data. The stalled request gives no outcome, so 3 are expected from 4
        // requests.
        server.answer("/refused", jsonReply(R"({"error":{"code":400,"message":"No"}})"));
        server.answer("/slow", {.stall = true});
        Map map;
        auto& resources = *map.getImpl()->get_core_map()->resource_request_manager();
        const auto answers = std::make_shared<Resource_answers>();
        const auto ask = [&](const char* path) {
            return resources.get_or_request_resource(server.url(path).toString().toStdString(),
                                                     answers);
        };
        for (const char* path : {"/slow", "/picture", "/refused", "/missing"})
            ask(path);
        QTRY_COMPARE(answers->available + answers->unavailable, 3);
        QCOMPARE(answers->available.load(), 1);
        // Asked again, the manager hands the picture back at once: the 6 bytes of "pixels".
        QCOMPARE(ask("/picture").bytes.size(), 6u);
        QCOMPARE(server.requestCount("/picture?f=json"), 0);
    }

    void aPictureForUsersComesOnceOneHasSignedIn() {
        const QByteArray picture = "/site/services/Trees/MapServer/0/images/pin.png";
        ScriptedServer server;
        server.answer(picture, jsonReply(R"({"error":{"code":499}})"));
        server.answer(picture + "?token=t", {.body = "pixels"});
        Map map;
        const auto answers = std::make_shared<Resource_answers>();
        map.getImpl()->get_core_map()->resource_request_manager()->get_or_request_resource(
            server.url(picture).toString().toStdString(), answers);
        QTRY_COMPARE(answers->unavailable.load(), 1);
        UserCredentials ann;
        ann.setUserToken("t", "app", {});
        // The credential is set for the service, and the picture lies below its URL. The test does
        // not ask for the picture again: the request has to be repeated with the token, and the
        // same handler told.
        QVERIFY(IdentityManager::setCredential(
            &ann, server.url("/site/services/Trees/MapServer").toString()));
        QTRY_COMPARE(answers->available.load(), 1);
    }

    void closesWhileLayersLoad() {
        ScriptedServer server;
        server.answer("*", {.stall = true});
        QuadrantLayer drawn;
        QuadrantLayer waiting(server.url("/service"));
        // The first wait grows from 0 to 105 ms, so that the window closes at different stages of
        // loading. Odd rounds delete the item first, while the window is still open. The layers
        // serve again in the next round, so they must have let go of the old map.
        for (int round = 0; round < 8; ++round) {
            auto window = std::make_unique<MapWindow>();
            QVERIFY(window->open(&drawn));
            QVERIFY(window->map->addLayer(&waiting));
            QTest::qWait(round * 15);

            const QPointer<Map> map = window->map;
            if (round % 2) {
                delete window->item;
                QTest::qWait(round * 5);
            }
            window.reset();
            QVERIFY(!map && !drawn.map() && !waiting.map());
        }
        QTRY_COMPARE(server.openConnections(), 0);
    }

    void rests() {
        struct Counter : QObject {
            // Installed on the application, it sees the events for objects of the main thread. It
            // counts the timer events that go to a QTimer and returns false to let everything
            // through.
            bool eventFilter(QObject* receiver, QEvent* event) override {
                wakes += event->type() == QEvent::Timer && qobject_cast<QTimer*>(receiver);
                return false;
            }
            int wakes = 0;
        } counter;
        QuadrantLayer layer;
        MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_COMPARE(window.map->progress(), 100);
        // Runs a real event loop that sleeps until something happens, unlike qWait() below, which
        // polls. These first 2 s let the map settle before counting begins.
        QTestEventLoop::instance().enterLoopMSecs(2000);
        qApp->installEventFilter(&counter);
        QTestEventLoop::instance().enterLoopMSecs(2000);
        QVERIFY2(counter.wakes < 20, qPrintable(QString::number(counter.wakes)));

        // Whoever polls the event loop may change the map at any moment, without an event.
        QTest::qWait(1500);
        // The wait before gives the map time to notice the polling. From here on it has to wake
        // more than 10 times a second.
        counter.wakes = 0;
        QTest::qWait(2000);
        QVERIFY2(counter.wakes > 20, qPrintable(QString::number(counter.wakes)));

        // Hidden, it has the window drawn for nobody, and still moves and tells of it.
        window.item->setVisible(false);
        QTest::qWait(100);
        window.map->setAnimationMode(AnimationMode::Animate);
        window.map->setAnimationDuration(2.5);
        // While the hidden map turns for 2.5 s, the window may swap fewer than 10 frames, far less
        // than an animation on the screen takes.
        QSignalSpy frames(&window, &QQuickWindow::frameSwapped);
        QSignalSpy reports(window.map, &Map::extentChanged);
        window.map->setRotation(90);
        QVERIFY(reports.wait());
        QVERIFY(window.map->rotation() < 90); // a long movement is reported while it lasts
        QTRY_COMPARE(window.map->rotation(), 90.0);
        QVERIFY2(frames.count() < 10, qPrintable(QString::number(frames.count())));
        window.item->setVisible(true);
        QTRY_COMPARE(window.colorAt(190, 140), QColor(Qt::green));
    }

    // What a hidden window has drawn stays with it until it draws again or goes.
    void movesBetweenWindows_data() {
        QTest::addColumn<Leave>("leave");
        const auto row = [](const char* name, const Leave& leave) { QTest::newRow(name) << leave; };
        row("moved, then hidden", [](MapWindow&, QQuickWindow& other, const auto& goBack) {
            goBack();
            other.hide();
        });
        row("hidden, then moved", [](MapWindow&, QQuickWindow& other, const auto& goBack) {
            other.hide();
            goBack();
        });
        row("hidden long before", [](MapWindow&, QQuickWindow& other, const auto& goBack) {
            other.hide();
            QTest::qWait(100);
            goBack();
        });
        row("hidden without a scene", [](MapWindow&, QQuickWindow& other, const auto& goBack) {
            // Without persistence, Qt may give up the scene graph and the context of a hidden
            // window, with whatever the map had there.
            other.setPersistentSceneGraph(false);
            other.setPersistentOpenGLContext(false);
            goBack();
            other.hide();
            other.releaseResources();
        });
        row("by way of a third one",
            [](MapWindow& window, QQuickWindow& other, const auto& goBack) {
                // Lives only in this function, so it is destroyed after the map has gone back. A
                // failed check in here ends just this function, and the test itself goes on.
                QQuickWindow third;
                third.resize(other.size());
                third.show();
                window.item->setParentItem(third.contentItem());
                other.hide();
                QVERIFY(QTest::qWaitForWindowExposed(&third));
                QTRY_COMPARE(third.grabWindow().pixelColor(100, 100), QColor(Qt::red));
                goBack();
            });
    }

    void movesBetweenWindows() {
        QFETCH(Leave, leave);
        QuadrantLayer layer;
        MapWindow window;
        QVERIFY(window.open(&layer));
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));

        QQuickWindow other;
        other.resize(window.size());
        other.show();
        window.item->setParentItem(other.contentItem());
        QVERIFY(QTest::qWaitForWindowExposed(&other));
        QTRY_COMPARE(other.grabWindow().pixelColor(100, 100), QColor(Qt::red));

        leave(window, other, [&] { window.item->setParentItem(window.contentItem()); });
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
        // Yellow needs a new picture, while red could be one kept from before the move.
        window.map->setRotation(180);
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::yellow));

        other.show(); // now it frees what it had kept, and nothing else
        QVERIFY(QTest::qWaitForWindowExposed(&other));
        // Draws a frame, which gives the other window its chance to free. The turn that follows
        // shows that the objects of this window were left alone.
        other.grabWindow();
        window.map->setRotation(0);
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
    }

    void aSlotMayDeleteTheItem() {
        QuadrantLayer layer;
        MapWindow window;
        // Connected before the window is shown and the layer added, so the signal cannot be
        // missed. The item, and with it the map, goes while the map is still sending its signal.
        connect(window.map, &Map::mapReady, [&] { delete window.item; });
        window.show();
        QVERIFY(window.map->addLayer(&layer));
        QTRY_VERIFY(!window.map);
        QVERIFY(!layer.map());
    }

    void lostContextTakesOnlyAMapWithoutParent_data() {
        // A map without a QObject parent goes when the context is lost; one with a parent stays
        // and has to draw again in a new context.
        QTest::addColumn<bool>("hasParent");
        QTest::newRow("the item's") << false;
        QTest::newRow("somebody else's") << true;
    }

    void lostContextTakesOnlyAMapWithoutParent() {
        QFETCH(bool, hasParent);
        QObject owner;
        QuadrantLayer layer;
        MapWindow window;
        window.map->setParent(hasParent ? &owner : nullptr);
        window.setPersistentOpenGLContext(false);
        window.setPersistentSceneGraph(false);
        QVERIFY(window.open(&layer));
        QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
        if (window.openglContext()->thread() == thread())
            QSKIP("Only the threaded render loop gives up a window's context");

        QThread* deletedOn = nullptr;
        // A direct connection runs in the thread that deletes the map. An automatic one would be
        // queued to the window's thread and record that one in any case.
        connect(
            window.map, &QObject::destroyed, &window, [&] { deletedOn = QThread::currentThread(); },
            Qt::DirectConnection);
        window.hide();
        window.releaseResources();
        QTRY_VERIFY(!window.openglContext());
        if (hasParent) {
            window.show();
            QVERIFY(QTest::qWaitForWindowExposed(&window));
            QTRY_COMPARE(window.colorAt(100, 100), QColor(Qt::red));
        } else {
            // The context is given up on the render thread, but the map has to be deleted on the
            // main thread, where it lives.
            QTRY_COMPARE(deletedOn, thread());
            QVERIFY(!window.item->map());
        }
    }
};

QTEST_MAIN(MapViewTest)
#include "tst_map_view.moc"

/*
 * Exercises layers, maps, groups, legends and pictures through their public interface, with a
 * scripted local server in place of a real map service. Layers made with an address ask that
 * server for a description, while those made without one get ready with no request. All tests
 * share the one server, and Qt Test calls `init` before each of them, which wipes earlier answers
 * and counts. Replies arrive through the event loop, so a test has to spin it with `QTRY_*` or
 * `wait` before it looks at a result.
 */
#include "core/common/exception.h"
#include "runtime_qt/map/images.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "testing/qt/scripted_server.h"

#include <QScopeGuard>
#include <QSignalSpy>
#include <QTest>

using namespace Testing;
using namespace VorlRuntimeQt;

class LayerBaseTest : public QObject {
    Q_OBJECT

    ScriptedServer server;

private slots:
    void init() {
        server.reset();
        // The reply has a name and both scale limits, so tests can tell the service's values from
        // those that the application set.
        server.answer("/good", jsonReply(R"({"mapName":"Zürich","minScale":9000,"maxScale":100})"));
        server.answer("/bad", jsonReply(R"({"error":{"code":400,"message":"No such map"}})"));
    }

    void mapKeepsItsList() {
        QuadrantLayer a, b, c;
        Layer hollow;
        a.setName("Roads");
        b.setName("ROADS");
        c.setName("Rivers");

        Map unshown;
        QVERIFY(!unshown.addLayer(&a));
        MapWindow window;
        Map& map = *window.map;
        // The list goes from a, to c a, to c a b.
        QVERIFY(map.addLayer(&a) && map.insertLayer(&c, 0) && map.insertLayer(&b, 2));
        QVERIFY(!map.addLayer(&a) && !map.addLayer(&hollow) && !map.addLayer(nullptr));
        // Moving 0 to 2 gives a b c. A move onto the same index succeeds even at 5, which is
        // outside the list, but 3 as a real target is past the end.
        QVERIFY(map.moveLayer(0, 2) && map.moveLayer(5, 5) && !map.moveLayer(0, 3));
        QCOMPARE(map.layerNames(), (QStringList{"Roads", "ROADS", "Rivers"}));
        QCOMPARE(map.resolutionList()->size(), 15);

        // Names match here without regard to case, and every match goes: both "Roads" and "ROADS".
        map.removeLayer("roads");
        QCOMPARE(map.layers(), QList<Layer*>{&c});
        // With one layer left, index 2 is past the end; a refused layer must not be left pointing
        // at the map.
        QVERIFY(!map.insertLayer(&a, 2) && !a.map());
        {
            QuadrantLayer passing;
            QVERIFY(map.addLayer(&passing));
            QSignalSpy progress(&map, &Map::layerProgress);
            emit c.getImpl()->layer_progress(100);
            emit passing.getImpl()->layer_progress(51);
            // The mean of 100 and 51 is 75.5, which is cut to 75.
            QCOMPARE(progress.last()[0], 75);
        }
        // `passing` was destroyed at the end of its block while still on the map, and has to leave
        // the list by itself.
        QCOMPARE(map.layerCount(), 1);
        map.removeAll();
        QVERIFY(map.resolutionList()->isEmpty());
    }

    void settingsOutlastTheMapAndWinOverTheService() {
        QuadrantLayer layer(server.url("/good"));
        layer.setMaxScale(5000);
        layer.setOpacity(0.25);
        QImage thumbnail(3, 2, QImage::Format_ARGB32_Premultiplied);
        thumbnail.fill(Qt::red);
        layer.setThumbnail(thumbnail);
        layer.setInitialExtent({1, 2, 3, 4});
        layer.setVisible(false);
        MapWindow window;
        for (int round = 0; round < 2; ++round) {
            // In the second round the layer is already on this map. Setting it again recycles it,
            // so it is Initializing anew and its settings have to reach another core layer.
            QVERIFY(window.map->setLayers({&layer}));
            QCOMPARE(layer.status(), LayerStatus::Initializing);
            QTRY_VERIFY(layer.isReady());
            // The service names the layer only while the application has not; "Own", set at the
            // end of the first round, survives the second description.
            QCOMPARE(layer.name(), round ? "Own" : "Zürich");
            QCOMPARE(layer.minScale(), 9000.0);
            // The application's 5000 beats the service's 100, while the minimum, never set here,
            // comes from the service.
            QCOMPARE(layer.maxScale(), 5000.0);
            QCOMPARE(layer.opacity(), 0.25);
            QCOMPARE(layer.thumbnail(), thumbnail);
            QCOMPARE(layer.initialExtent().xMax(), 3.0);
            QVERIFY(!layer.visible());
            layer.setName("Own");
        }
        QSignalSpy errors(&layer, &Layer::layerCreateError);
        // Initializing a layer that is ready reports an error but must leave it ready.
        layer.initialize();
        QCOMPARE(errors.count(), 1);
        QVERIFY(layer.isReady());
    }

    void replyToAFormerInitializationIsDropped() {
        QuadrantLayer layer(server.url("/good"));
        MapWindow window;
        QVERIFY(window.map->addLayer(&layer));
        QVERIFY(server.waitForRequests(1));
        // `qSleep` runs no event loop, so the first answer cannot be handled before the layer
        // starts over.
        QTest::qSleep(200); // the answer now waits in this thread's queue
        QVERIFY(window.map->setLayers({&layer}));
        QTRY_VERIFY(layer.isReady());
        // Gives a stale answer time to turn up; without this wait the count below could pass too
        // early.
        QTest::qWait(100);
        QCOMPARE(layer.replyCount(), 1);
        QCOMPARE(server.requestCount(), 2);
    }

    void failedLayerCanStartOver() {
        QuadrantLayer layer(server.url("/bad"));
        QSignalSpy errors(&layer, &Layer::layerCreateError);
        layer.initialize();
        QVERIFY(errors.wait());
        QCOMPARE(errors[0][0], "No such map");
        QCOMPARE(layer.status(), LayerStatus::Errored);
        server.answer("/bad", jsonReply("{}"));
        layer.reinitialize(nullptr);
        QTRY_VERIFY(layer.isReady());
    }

    void legendIsAskedForUntilThereIsOne() {
        server.answerInTurn(
            "/good/legend",
            {{.status = 500}, jsonReply(R"({"layers":[{"layerId":3,"layerName":"Wälder"}]})")});
        QuadrantLayer layer(server.url("/good"));
        QVERIFY(layer.legend().isEmpty());
        // The failed first try must not be stored as an empty legend, so this call asks again. The
        // next one is served from the store, which keeps the count at 2.
        QCOMPARE(layer.legend().layerLegendInfo(3).layerName(), "Wälder");
        QVERIFY(!layer.legend().isEmpty());
        QCOMPARE(server.requestCount("/good/legend"), 2);

        auto* doomed = new QuadrantLayer(server.url("/good"));
        // Fires inside the local event loop that `legend` runs, so the layer is deleted during its
        // own call and the legend must still be returned. `doomed` dangles afterwards.
        QTimer::singleShot(0, [doomed] { delete doomed; });
        QVERIFY(!doomed->legend().isEmpty());
    }

    void aMissedLegendIsNotAskedForTwiceAtOnce() {
        qputenv("KARTIX_TEST_RETRY_MS", "50");
        const auto restore = qScopeGuard([] { qunsetenv("KARTIX_TEST_RETRY_MS"); });
        HttpReply late = jsonReply(R"({"layers":[{"layerId":3,"layerName":"Wälder"}]})");
        // Ten times the retry interval, so the layer's own retry falls due while the second call
        // is still waiting. It must not send a third request.
        late.delayMs = 500;
        server.answerInTurn("/good/legend", {{.status = 500}, late});
        QuadrantLayer layer(server.url("/good"));
        QVERIFY(layer.legend().isEmpty());
        QVERIFY(!layer.legend().isEmpty());
        QCOMPARE(server.requestCount("/good/legend"), 2);
    }

    void thumbnailComesBackWhole() {
        QImage image(5, 3, QImage::Format_RGB888);
        image.fill(Qt::blue);
        // The last pixel of the last row shows up errors in row length: five pixels of three bytes
        // make 15, which QImage pads to 16.
        image.setPixelColor(4, 2, Qt::red);
        QuadrantLayer layer;
        layer.setThumbnail(image);
        QCOMPARE(layer.thumbnail().convertToFormat(image.format()), image);
    }

    void groupKeepsItsLayers() {
        QuadrantLayer a, b;
        GroupLayer outer, inner;
        QCOMPARE(inner.add(&a), 0);
        QCOMPARE(inner.add(&a), -1);
        // Index 1 is refused although the group holds one layer, so this does not append as `add`
        // does.
        QVERIFY_EXCEPTION_THROWN(inner.addLayerAt(&b, 1),
                                 Vorl_runtimecore::Common::Invalid_argument_exception);
        QVERIFY(inner.addLayerAt(&b, 0));
        QCOMPARE(outer.add(&inner), 0);
        // Refused because it would close a cycle: `outer` already holds `inner`.
        QCOMPARE(inner.add(&outer), -1);

        a.setMaxScale(5000);
        a.setMinScale(100000);
        MapWindow window;
        QVERIFY(window.map->addLayer(&outer));
        QVERIFY(outer.isReady());
        QCOMPARE(a.map(), window.map);
        // `a` is on the map already, two groups deep, and may not be there twice.
        QVERIFY(!window.map->addLayer(&a));
        QCOMPARE(inner.maxScale(), 5000.0);
        QCOMPARE(inner.minScale(), 0.0);
        QCOMPARE(outer.fullExtent().width(), 4096.0);
        {
            QuadrantLayer passing;
            QCOMPARE(inner.add(&passing), 2);
        }
        window.map->removeAll();
        QVERIFY(!a.map());
        QCOMPARE(inner.getLayers(), (QList<Layer*>{&b, &a}));

        a.setName("x");
        b.setName("X");
        // Unlike the map's removal, this one heeds case: "X" stands first in the list and stays.
        inner.remove("x");
        QCOMPARE(inner.getLayers(), QList<Layer*>{&b});
    }

    void groupEndsAsItsLayersDo_data() {
        QTest::addColumn<QStringList>("paths");
        QTest::addColumn<int>("errorCount");
        QTest::newRow("both good") << QStringList{"/good", "/good"} << 0;
        QTest::newRow("one bad") << QStringList{"/bad", "/good"} << 1;
        QTest::newRow("both bad") << QStringList{"/bad", "/bad"} << 2;
    }

    void groupEndsAsItsLayersDo() {
        QFETCH(QStringList, paths);
        QFETCH(int, errorCount);
        QuadrantLayer a(server.url(paths[0])), b(server.url(paths[1]));
        GroupLayer group;
        group.addAll({&a, &b});
        QSignalSpy completions(&group, &Layer::layerCreateComplete);
        QSignalSpy errors(&group, &Layer::layerCreateError);
        group.initialize();
        QCOMPARE(group.status(), LayerStatus::Initializing);
        QTRY_COMPARE(a.replyCount() + b.replyCount(), 2);
        // Each failed layer gives the group an error of its own, and a single one is enough to
        // withhold completion.
        QCOMPARE(errors.count(), errorCount);
        QCOMPARE(completions.count(), errorCount ? 0 : 1);
        QCOMPARE(group.status(), errorCount ? LayerStatus::Errored : LayerStatus::Initialized);
    }

    void resolutionListFindsNeighbouringLevels() {
        ResolutionList list;
        QVERIFY(qIsNaN(list.lowest()) && qIsNaN(list.higher(1)));
        list.append({2, 8});
        // The list is now 4.0000001, 2, 8, so the lookups cannot rely on sorted order.
        list.insert(0, 4.0000001);
        QCOMPARE(list.higher(5), 4.0000001);
        // "Higher" means finer, thus a smaller number. Values this close count as the same level,
        // so the answer is 2 and not 4.0000001; likewise `lower(4)` skips to 8.
        QCOMPARE(list.higher(4.0000002), 2.0);
        QCOMPARE(list.lower(4), 8.0);
        QVERIFY(qIsNaN(list.lower(8)) && qIsNaN(list.higher(2)));
    }

    void picturesSuitTheScreen() {
        const auto width = [](const char* name, const char* folder, bool high, int dpi) {
            return image_from_resource(name, "png", folder, high, {dpi, 1}).width();
        };
        // The width steps up at 155 and 330 dpi. With the high flag the density counts half: 309
        // gives 154.5, still the single size, and 659 gives 329.5, still the double.
        for (const auto& [high, dpi, expected] : {std::tuple{false, 154, 120},
                                                  {false, 155, 240},
                                                  {false, 330, 360},
                                                  {true, 309, 120},
                                                  {true, 659, 240}})
            QCOMPARE(width("magnifier", "magnifier", high, dpi), expected);
        // At 400 dpi the magnifier would be at its triple size, but this picture is expected at
        // only double.
        QCOMPARE(width("vorl", "", false, 400), 2 * width("vorl", "", false, 96));
        // With a pixel ratio other than 1 the width follows the ratio and not the dpi steps: 1.25
        // gives 150, though its 120 dpi alone would give 120.
        for (const float ratio : {1.25f, 1.5f, 2.0f, 3.0f, 4.0f}) {
            const Screen_density screen{int(96 * ratio), ratio};
            QCOMPARE(image_from_resource("magnifier", "png", "magnifier", false, screen).width(),
                     int(120 * ratio));
        }
    }
};

// The class has `Q_OBJECT` in a .cpp file, so its moc output has to be included here, after the
// definition.
QTEST_MAIN(LayerBaseTest)
#include "tst_layer_base.moc"

/*
 * Tests how layer wrappers and runtime layers stay paired: the factory finds an existing wrapper
 * again, a wrapper goes with its runtime layer, and it keeps its place and settings when that
 * layer is exchanged. Further tests make layers from a type name and JSON properties, or expect
 * null with a message, and the last one reads a map's legend while layers are added. The layer
 * types are registered once, before the first test.
 */
#include "runtime_qml/layers/layer_types.h"
#include "runtime_qml/layers/qml_group_layer.h"
#include "runtime_qml/layers/qml_layer_factory.h"
#include "runtime_qml/map/qml_map_legend.h"
#include "runtime_qt/map/layers/layer_impl.h"

#include <QSignalSpy>
#include <QTest>

namespace {

// The using declaration makes exchangeRtLayer public, so that a test can swap the runtime layer by
// hand.
struct ExchangingLayer : QmlLayer {
    ExchangingLayer() : QmlLayer(new VorlRuntimeQt::GroupLayer, nullptr) { ownRtLayer(); }
    using QmlLayer::exchangeRtLayer;
};

} // namespace

class TestLayerWrappers : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { registerLayerTypes("Wrappers"); }

    void runtimeLayerHasOneWrapperThatGoesWithIt() {
        QmlMap map;
        auto group = std::make_unique<VorlRuntimeQt::GroupLayer>();
        QVERIFY(map.rtMap()->addLayer(group.get()));
        const QPointer wrapper = qobject_cast<QmlGroupLayer*>(map.layerByIndex(0));
        QVERIFY(wrapper);
        // The factory has to hand back the wrapper that the map gave, not a second one for the
        // same layer.
        QCOMPARE(QmlLayerFactory::create(group.get()), wrapper);
        QCOMPARE(wrapper->map(), &map);
        QCOMPARE(map.layerIndex(group.get()), 0);

        // No event loop runs between this and the checks, so the wrapper and the map's entry must
        // go at once.
        group.reset();
        QVERIFY(!wrapper);
        QCOMPARE(map.layerCount(), 0);
    }

    void exchangedRuntimeLayerTakesTheFormersPlace() {
        // The middle one of three layers is exchanged, first in a map and then in a group. Finding
        // it at index 1 of 3 shows that it neither moved to an end nor was added twice.
        for (const bool inGroup : {false, true}) {
            QmlMap map;
            QmlGroupLayer group, below, above;
            const QPointer layer = new ExchangingLayer;
            layer->setName("Roads");
            layer->setOpacity(0.5);
            for (QmlLayer* added : std::initializer_list<QmlLayer*>{&below, layer, &above})
                QVERIFY(inGroup ? group.add(added) >= 0 : map.addLayer(added));
            const QPointer former = layer->rtLayer();

            layer->exchangeRtLayer(new VorlRuntimeQt::GroupLayer);
            // The former layer may be deleted later by the event loop, so this waits for it. The
            // wrapper has to outlive it.
            QTRY_VERIFY(!former);
            QVERIFY(layer);
            QCOMPARE(inGroup ? group.size() : map.layerCount(), 3);
            QCOMPARE(inGroup ? group.layerByIndex(1) : map.layerByIndex(1), layer);
            QCOMPARE(layer->name(), "Roads");
            QCOMPARE(layer->opacity(), 0.5);
            // Progress of the new layer must reach the wrapper, and just once. The 40 sent below
            // is a percentage, which the wrapper reads as 0.4.
            const QSignalSpy told(layer, &QmlLayer::progressChanged);
            emit layer->rtLayer()->getImpl()->layer_progress(40);
            QCOMPARE(told.size(), 1);
            QCOMPARE(layer->progress(), 0.4);
        }
    }

    void madeFromJson() {
        const std::unique_ptr<QmlLayer> layer(
            QmlLayerFactory::create("KartixTiledMapServiceLayer", {{"url", "http://maps.example/a"},
                                                                   {"opacity", 0.5},
                                                                   {"visible", false},
                                                                   {"title", "A"}}));
        QCOMPARE(layer->url(), "http://maps.example/a");
        QCOMPARE(layer->opacity(), 0.5);
        QCOMPARE(layer->visible(), false);
        // A title in the JSON is not taken as the name.
        QCOMPARE(layer->name(), "");
    }

    void graphicsLayerReadsItsModeFromJson() {
        // The text "STATIC" and the number 0 give mode 0. The number 7, unknown text and an empty
        // variant end up at 1, just as "dynamic" does.
        const std::pair<QVariant, int> cases[] = {{"STATIC", 0}, {0, 0},       {"dynamic", 1},
                                                  {7, 1},        {"other", 1}, {{}, 1}};
        for (const auto& [given, mode] : cases) {
            const std::unique_ptr<QmlLayer> layer(
                QmlLayerFactory::create("GraphicsLayer", {{"renderingMode", given}}));
            QCOMPARE(layer->property("renderingMode").toInt(), mode);
        }
    }

    void unknownKindsGiveNull() {
        VorlRuntimeQt::Layer typeless;
        QTest::ignoreMessage(QtCriticalMsg, QRegularExpression("Unhandled layer type 0"));
        QVERIFY(!QmlLayerFactory::create(&typeless));
        // The lookahead rejects a message that contains the token's value, so the warning may not
        // print the properties it was given.
        QTest::ignoreMessage(QtWarningMsg,
                             QRegularExpression("^(?!.*s3cret).*Unhandled layer type:"));
        QVERIFY(!QmlLayerFactory::create("OpenStreetMapLayer", {{"token", "s3cret"}}));
    }

    void mapLegendFollowsTheLayers() {
        QmlMap map;
        QmlMapLegend legend;
        legend.setMap(&map);
        for (int count = 1; count <= 2; ++count) {
            auto* layer = new QmlGroupLayer;
            QVERIFY(map.addLayer(layer));
            // The first round's read has filled the list, so the second finds two entries only if
            // adding a layer has emptied it.
            auto items = legend.items();
            QCOMPARE(items.count(&items), count);
            QCOMPARE(items.at(&items, count - 1)->layer(), layer);
        }
    }
};

QTEST_MAIN(TestLayerWrappers)
#include "tst_layer_wrappers.moc"

/*
 * Checks which graphics a layer owns, clones and deletes, how it moves shapes that span the date
 * line, and how it takes unknown ids and extreme drawing orders. The global data rows run each
 * test twice, once for each rendering mode.
 */
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/geometry/multi_point.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"

#include <QPointer>
#include <QTest>

using namespace VorlRuntimeQt;

class TestGraphicsLayerOwnership : public QObject {
    Q_OBJECT

private slots:
    void initTestCase_data() {
        QTest::addColumn<int>("mode");
        QTest::newRow("static") << 0;
        QTest::newRow("dynamic") << 1;
    }

    void graphicsGoWithTheirEntries() {
        QFETCH_GLOBAL(int, mode);
        auto layer = std::make_unique<GraphicsLayer>(RenderingMode(mode));
        const QPointer<Graphic> twice = new Graphic(this), replaced = new Graphic(this);
        // The null gets no id, and the second entry of the same graphic becomes a clone, so four
        // entries give three ids.
        const QList<qint64> ids = layer->addGraphics({twice, nullptr, twice, replaced});
        QCOMPARE(ids.size(), 3);
        QCOMPARE(layer->graphic(ids[0]), twice);
        const QPointer<Graphic> copy = layer->graphic(ids[1]);
        QVERIFY(copy && copy != twice);

        // Replacing a graphic by itself must keep it. The next line puts in a clone, as that
        // graphic is held under the first id, and must delete the one replaced.
        QVERIFY(layer->updateGraphic(ids[2], replaced) && replaced);
        QVERIFY(layer->updateGraphic(ids[2], twice) && !replaced);
        // Deleting a held graphic takes its entry out of the layer.
        delete twice;
        QCOMPARE(layer->graphicIds(), ids.mid(1));
        // The first id is gone already and the last comes twice; neither may disturb the rest.
        layer->removeGraphics({ids[0], ids[2], ids[2]});
        QCOMPARE(layer->graphicIds(), {ids[1]});
        layer.reset();
        QVERIFY(!copy);
    }

    void shapesOnBothSidesOfTheDateLineMoveAsAWhole() {
        QFETCH_GLOBAL(int, mode);
        GraphicsLayer layer{RenderingMode(mode)};
        const SpatialReference wgs84(4326);
        const auto box = [](double west, double east) {
            return QList<QPointF>{{west, 0}, {west, 1}, {east, 1}, {east, 0}, {west, 0}};
        };
        const std::vector<Geometry> shapes{
            Polyline({{{179, 0}, {-179, 1}}}, wgs84),
            Polygon({box(179, -179)}, wgs84),
            Polygon({box(179, 180), box(-180, -179)}, wgs84),
            Polygon({box(179, 179.5), box(-179.5, -179)}, wgs84),
            MultiPoint({Point(179, 0, wgs84), Point(-179, 1, wgs84)}),
        };
        for (const Geometry& shape : shapes) {
            const qint64 id = layer.addGraphic(new Graphic(shape, Symbol()));
            for (const double x : {180.5, -179.5, 10.0}) {
                layer.moveGraphic(id, Point(x, 5, wgs84));
                // Each shape is 2 wide and 1 high around its centre, so a move to 10 must give 9
                // to 11, not a box around the world.
                const Envelope::Box moved = layer.geometry(id).queryEnvelope().box();
                QVERIFY(moved.equals({x - 1, 4.5, x + 1, 5.5}, 1e-9));
            }
        }
    }

    void unknownIdsAndExtremeOrdersDoNoHarm() {
        QFETCH_GLOBAL(int, mode);
        GraphicsLayer layer{RenderingMode(mode)};
        const qint64 a = layer.addGraphic(new Graphic), b = layer.addGraphic(new Graphic);
        // False because of the unknown 0, yet the other two get the order. Bringing one to the
        // front must then not overflow.
        QVERIFY(!layer.updateGraphic({a, 0, b}, INT_MAX));
        layer.bringToFront(a);
        QCOMPARE(layer.minDrawOrder(), INT_MAX);
        // Two ids with one order are refused, and nothing changes.
        QVERIFY(!layer.updateGraphic({a, b}, QList<int>{1}));
        QCOMPARE(layer.drawOrder(a), INT_MAX);

        layer.setSelectionIds({0, b}, false);
        layer.unselect(0);
        QCOMPARE(layer.selectionIds(), {b});
        QVERIFY(!layer.graphic(0) && layer.geometry(0).isNull() && layer.symbol(0).isNull());
    }
};

QTEST_MAIN(TestGraphicsLayerOwnership)
#include "tst_graphics_layer_ownership.moc"

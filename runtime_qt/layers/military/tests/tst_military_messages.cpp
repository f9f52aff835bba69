/*
 * Tests the message processor, its group layer, the symbol dictionary and the dictionary renderer,
 * mostly against a small dictionary written to a temporary folder. The tests of messages open a
 * Scene, send messages through its processor and then check pixel colours, the places of graphics
 * or the properties read back. Drawing follows a message with a delay, so the first look at a
 * changed picture uses the QTRY macros, which wait, while results held in objects are checked at
 * once.
 */
#include "core/cim_rule_engine/tests/small_dictionary.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"
#include "runtime_qt/layers/military/message_group_layer.h"
#include "runtime_qt/map/tests/map_window.h"
#include "runtime_qt/map/tests/quadrant_layer.h"
#include "runtime_qt/symbols/military/dictionary_renderer.h"

#include <QTemporaryDir>
#include <QTest>

using namespace VorlRuntimeQt;

class TestMilitaryMessages : public QObject {
    Q_OBJECT

    // A map of 4 units a pixel around the origin, with nothing but the symbols.
    struct Scene : Testing::MapWindow {
        Scene(const QString& folder, int wkid = 3857, double scale = 1)
            : ground({}, wkid), group(SymbolDictionaryType::Mil2525C, folder, scale) {
            // The group is added only if the map has opened with the ground. The ground is hidden
            // afterwards so that its colours do not enter the pixel checks.
            ready = open(&ground) && map->addLayer(&group);
            ground.setVisible(false);
        }

        bool send(const QString& id, const QString& action, QVariantMap properties = {}) {
            // Inserting a map replaces values under equal keys, so the id and action given as
            // arguments win over the same spellings in `properties`. Keys that differ in case stay
            // side by side in the map.
            properties.insert({{"_ID", id}, {"_Action", action}});
            return processor.processMessage(Message(properties));
        }
        bool add(const QString& id, const QString& code, const QString& points,
                 QVariantMap more = {}) {
            more.insert({{"_Type", "unit"}, {"SIC", code}, {"_control_points", points}});
            return send(id, "update", more);
        }
        // The graphic must exist, since the pointer is not tested. For a point, the centre of the
        // envelope is the point itself.
        QPointF place(const QString& id) const {
            return processor.graphic(id)->geometry().queryEnvelope().center().toQPointF();
        }
        // Counts exact matches, so the blended pixels at smooth edges are left out. The format has
        // four bytes a pixel: an area of 70 by 30 gives 8400 bytes and thus 2100 pixels.
        int count(const QColor& color, const QRect& area = {0, 0, 400, 300}) {
            const QImage picture = grabWindow().copy(area).convertToFormat(QImage::Format_RGB32);
            const auto* pixels = reinterpret_cast<const QRgb*>(picture.constBits());
            return int(std::count(pixels, pixels + picture.sizeInBytes() / 4, color.rgb()));
        }

        Testing::QuadrantLayer ground;
        MessageGroupLayer group;
        // Members are initialised in the order of declaration, so the group must stand above this
        // line. The processor is a child of the group's implementation and must not be used after
        // the group is gone.
        const MessageProcessor& processor = *group.messageProcessor();
        bool ready = false;
    };

    QTemporaryDir m_folder;

private slots:
    // Qt Test runs this once, before the first test, so the tests share one dictionary folder.
    void initTestCase() {
        Testing::write_small_dictionary(m_folder.path().toStdString(), "mil2525c");
    }

    void messagesAddChangeSelectAndRemove() {
        Scene scene(m_folder.path());
        QVERIFY(scene.ready);
        QCOMPARE(scene.processor.messageTypesSupported(), (QStringList{"plan", "unit"}));
        QVERIFY(scene.add("a", "SFGPUCI---A----", "0,0", {{"name", "MMM"}}));
        // The origin lies in the middle of the window of 400 by 300 pixels, at 200,150.
        QTRY_COMPARE(scene.colorAt(200, 150), Qt::blue);
        QCOMPARE(scene.colorAt(200, 182), Qt::green);
        // The rectangle lies right of the symbol's centre, where the black text of the name is
        // drawn.
        QVERIFY(scene.count(Qt::black, {215, 135, 70, 30}) > 20);

        auto* units = qobject_cast<GraphicsLayer*>(scene.group.getLayer("Units"));
        qobject_cast<DictionaryRenderer*>(units->renderer())->setLabelsVisible(false);
        // At 4 units a pixel, -400 is 100 pixels to the left: the symbol's centre moves from x 200
        // to 100, and the area of the label from 215 to 115. The message leaves out type and code,
        // which therefore have to be kept from the first one.
        QVERIFY(scene.send("a", "UPDATE", {{"_control_points", "-400,0"}}));
        QTRY_COMPARE(scene.colorAt(100, 150), Qt::blue);
        QTRY_COMPARE(scene.count(Qt::black, {115, 135, 70, 30}), 0);

        // The new spellings must not leave the old values beside them.
        QVERIFY(scene.send("a", "update", {{"sic", "SHGPUCI--------"}, {"_type", "unit"}}));
        QTRY_COMPARE(scene.colorAt(100, 150), Qt::red);

        // A QPointer, so that the test can see below that the removal has deleted the public
        // graphic.
        const QPointer<Graphic> graphic = scene.processor.graphic("a");
        QVERIFY(scene.send("a", "select") && units->isGraphicSelected(graphic->uniqueId()));
        // Compares the hue with a margin of less than 10 degrees instead of an exact colour. A
        // grey has the hue -1 and does not pass.
        const auto is_magenta = [](QColor color) { return std::abs(color.hue() - 300) < 10; };
        QTRY_VERIFY(is_magenta(scene.colorAt(85, 150)));
        QVERIFY(scene.send("a", "un-select") && units->selectionIds().isEmpty());

        // The id alone decides what is removed: the message names another type than the one the
        // graphic was made with. A second removal finds no such id and is refused.
        QVERIFY(scene.send("a", "remove", {{"_Type", "plan"}}));
        QVERIFY(!graphic && !scene.send("a", "remove"));
        QTRY_COMPARE(scene.count(Qt::red), 0);
    }

    void areasLieBelowLinesBelowPointsWhichAreScaled() {
        Scene scene(m_folder.path(), 3857, 2);
        // Point, area and line are sent in another order than the one expected of the layers. The
        // names thus come out right only if new layers are inserted at the index that the core
        // gives.
        QVERIFY(scene.add("p", "SFGPUCI--------", "0,0"));
        QVERIFY(scene.add("a", "GFGPGAG-------X", "0,0;0,400;400,400"));
        QVERIFY(scene.add("l", "GFGPOLKA------X", "-400,0;400,0"));
        QStringList names;
        for (const Layer* layer : scene.group.getLayers())
            names.append(layer->name());
        QCOMPARE(names, (QStringList{"Units_Areas", "Units_Lines", "Units"}));
        // Pixel 270 is 70 pixels or 280 units right of the middle, on the line that ends at 400.
        // At pixel 220 the same line is hidden by the point symbol, although that was sent first.
        QTRY_COMPARE(scene.colorAt(270, 150), Qt::black);
        QTRY_COMPARE(scene.colorAt(220, 150), Qt::blue);
    }

    void eachMapGetsItsOwnCoordinates() {
        Scene mercator(m_folder.path()), utm(m_folder.path(), 32633);
        mercator.processor.setDefaultMessageSpatialReference(SpatialReference(4326));
        QVERIFY(mercator.add("a", "SFGPUCI--------", "15,0"));
        QVERIFY(utm.add("a", "SFGPUCI--------", "15,0", {{"_WKID", 4326}}));
        // 15 degrees on the equator are 6378137 * 15 * pi / 180 = 1669792.36 metres in Web
        // Mercator. In UTM zone 33 they are the central meridian, which has the easting 500000.
        // One message relies on the default reference, the other names its own.
        QVERIFY(Testing::isNear(mercator.place("a"), {1669792.36, 0}));
        QVERIFY(Testing::isNear(utm.place("a"), {500000, 0}));

        // An update that names no reference is in the default one.
        QVERIFY(utm.send("a", "update", {{"_control_points", "400000,5"}}));
        QVERIFY(Testing::isNear(utm.place("a"), {400000, 5}));

        for (Scene* scene : {&mercator, &utm}) {
            const QPointF place = scene->place("a");
            // Reads the graphic back as a message and sends it again under another id. The copy
            // must land in the same place, even on the first map, where the default reference
            // (4326) is not the map's (3857).
            Message message = scene->processor.createMessageFrom(scene->processor.graphic("a"));
            QCOMPARE(message.property("_Action"), "None");
            QCOMPARE(message.messageId(), "a");
            message.addProperties({{"_Action", "update"}, {"_id", "b"}});
            QVERIFY(scene->processor.processMessage(message));
            QVERIFY(Testing::isNear(scene->place("b"), place));
        }
    }

    void aCircleHasTheRadiusThatItWasGivenLast() {
        Scene scene(m_folder.path());
        const auto height = [&] {
            return scene.processor.graphic("c")->geometry().queryEnvelope().height();
        };
        QVERIFY(scene.add("c", "GFFPATC-------X", "0,0", {{"Radius", 5000}}));
        QVERIFY(scene.send("c", "update", {{"_control_points", "100,0"}}));
        // The height of the envelope is the diameter: the radius of 5000 from the first message
        // still counts after an update that only moves the circle.
        QCOMPARE(height(), 10000.0);
        QVERIFY(scene.send("c", "update", {{"RADIUS", 400}, {"_control_points", "100,0"}}));
        QCOMPARE(height(), 800.0);
        // This time the radius comes alone, and the centre must stay at 100,0, where the last
        // message put it.
        QVERIFY(scene.send("c", "update", {{"Radius", 300}}));
        QCOMPARE(height(), 600.0);
        QVERIFY(Testing::isNear(scene.place("c"), {100, 0}));
        // A radius of 0 is refused, and the message read back still has 300.
        QVERIFY(!scene.send("c", "update", {{"Radius", 0}}));
        QCOMPARE(scene.processor.createMessageFrom("c").property("Radius"), 300);
    }

    void aRefusedMessageChangesNothing() {
        Scene scene(m_folder.path());
        QVERIFY(scene.add("a", "GFGPSLB-------X", "0,0;0,100;40,30;40,70"));
        const QVariantMap before = scene.processor.createMessageFrom("a").properties();
        // The entries are laid over an otherwise plain update of "a", so the fault in the entry is
        // what makes the processor refuse it.
        const QVariantMap faults[] = {{{"_Type", "plan"}},
                                      {{"_Type", "none such"}},
                                      {{"sic", "GFGPOLKA------X"}},
                                      {{"sic", "SFGPUCI--------"}},
                                      {{"sic", 7}},
                                      {{"_WKID", 99}},
                                      {{"_WKID", "four"}},
                                      {{"_WKT", "GEOGCS["}},
                                      {{"_control_points", ""}},
                                      {{"_control_points", "0,0;1,1"}},
                                      {{"_control_points", "0,0;inf,1;2,2"}}};
        for (QVariantMap fault : faults) {
            // The new name would show up in the comparison below if a refused message had been
            // applied in part. The loop works on copies because the array is const.
            fault["name"] = "new";
            QVERIFY2(!scene.send("a", "update", fault), qPrintable(Message(fault).toString()));
        }
        // "None" is the action in messages made by createMessageFrom, so such a message needs
        // another action before it can be sent.
        QVERIFY(!scene.send("a", "delete") && !scene.send("a", "None") && !scene.send("a", ""));
        QCOMPARE(scene.processor.createMessageFrom("a").properties(), before);
        // The same change of name without a fault is accepted, which shows that the refusals above
        // were not due to the name.
        QVERIFY(scene.send("a", "update", {{"name", "new"}}));
    }

    void aProcessorNeedsItsFilesItsGroupAndAMap() {
        const auto type = SymbolDictionaryType::Mil2525C;
        // The temporary layer lives to the end of the full expression, long enough for its
        // processor to be asked.
        QVERIFY(!MessageGroupLayer(type, m_folder.filePath("none")).messageProcessor()->isValid());
        QVERIFY(!MessageGroupLayer(type, m_folder.path(), 10.5).messageProcessor()->isValid());

        // The id is a number here and is looked up as the text "1" at the end of the test.
        const Message message({{"_id", 1},
                               {"_Action", "update"},
                               {"_Type", "unit"},
                               {"sic", "SFGPUCI---"},
                               {"_control_points", "0,0"}});
        auto group = std::make_unique<MessageGroupLayer>(type, m_folder.path());
        // Made directly and without a parent, so this processor outlives the group that is
        // destroyed below.
        const MessageProcessor processor(type, group.get(), m_folder.path(), 1);
        // Valid means that the files were read. Messages are still refused as long as the group is
        // on no map.
        QVERIFY(processor.isValid() && !processor.processMessage(message));
        Scene scene(m_folder.path());
        QVERIFY(scene.map->addLayer(group.get()) && processor.processMessage(message));
        group.reset();
        // With the group gone, the processor has no layers to search, so even the id it had
        // processed gives null.
        QVERIFY(!processor.graphic("1") && !processor.processMessage(message));
    }

    void aSearchFindsSymbolsWithTheirPictures() {
        const SymbolDictionary dictionary(SymbolDictionaryType::Mil2525C, m_folder.path());
        QVERIFY(dictionary.keywords().contains("foe"));
        // The filter maps a property to its permitted values; its key is in capitals and must
        // match all the same.
        const auto found = dictionary.findSymbols({"foe"}, {{"CLASS", {"Point Symbol"}}});
        QCOMPARE(found.size(), 1);
        QCOMPARE(found[0].keywords(), (QStringList{"ground", "foot", "foe", "SHGPUCI---"}));
        QCOMPARE(found[0].geometryType(), "Point");
        QCOMPARE(found[0].values()["Category"], "Units");

        const QImage picture = dictionary.symbolImage(found[0].name(), 100, 100);
        // The symbol does not fill the picture: 22,22 lies inside it, while 10,10 is still
        // transparent background.
        QCOMPARE(picture.pixelColor(22, 22), Qt::red);
        QCOMPARE(picture.pixelColor(10, 10).alpha(), 0);
        QCOMPARE(dictionary.symbolImage("Area F", 200, 200).pixelColor(30, 100), Qt::black);
        QVERIFY(dictionary.symbolImage("Infantry F", 9, 100).isNull());
        QVERIFY(dictionary.symbolImage("none such", 100, 100).isNull());
        // The folder served above, so it is the type that makes this dictionary invalid.
        QVERIFY(!SymbolDictionary(SymbolDictionaryType(2), m_folder.path()).isValid());
    }

    void theRuntimeFindsItsOwnDictionaries() {
        MessageGroupLayer group(SymbolDictionaryType::App6B);
        // No folder is given, and the single type "report" differs from the "plan" and "unit" of
        // the test folder, so the files must come from elsewhere.
        QCOMPARE(group.messageProcessor()->messageTypesSupported(), QStringList{"report"});
        const SymbolDictionary dictionary(SymbolDictionaryType::App6B);
        QVERIFY(QDir(dictionary.path()).exists("app6b.dat"));
        QVERIFY(!dictionary.findSymbols({"infantry"}).isEmpty());
    }

    void aRendererFromJsonServesAnyGraphicsLayer() {
        // The JSON below names a dictionary type but no folder, so the dictionary in the test
        // folder is opened first.
        QVERIFY(SymbolDictionary(SymbolDictionaryType::Mil2525C, m_folder.path()).isValid());
        // Must have the same order of keys and the same spacing as the output of toJson, because
        // the two are compared as text.
        const QString json = R"({"type":"dictionary","dictionaryType":"mil2525c","field":"sic",)"
                             R"("symbolScaleFactor":2,"labelsVisible":false,"minLabelScale":500,)"
                             R"("maxLabelScale":0})";
        GraphicsLayer layer;
        const auto add = [&](const QVariantMap& attributes) {
            auto* graphic = new Graphic;
            graphic->setAttributes(attributes);
            return layer.addGraphic(graphic);
        };
        // Added before there is a renderer, to show that setting one also gives symbols to
        // graphics already in the layer.
        const qint64 good = add({{"sic", "SFGPUCI---"}});
        layer.setRenderer(Renderer::createFromJson(json, &layer));
        QCOMPARE(layer.renderer()->toJson(), json);
        QVERIFY(!layer.graphic(good)->symbol().isNull());
        // Here the attribute name must match the renderer's field in case, unlike the property
        // names of messages.
        QVERIFY(layer.symbol(add({{"SIC", "SFGPUCI---"}})).isNull());
        QVERIFY(layer.symbol(add({{"sic", 7}})).isNull());
        QVERIFY(layer.symbol(add({{"sic", "EFIPA-----"}})).isNull()); // its JSON is damaged
    }

    void aStoredGraphicIsLabelledAndFollowsItsAttributes() {
        QVERIFY(SymbolDictionary(SymbolDictionaryType::Mil2525C, m_folder.path()).isValid());
        GraphicsLayer layer;
        // This JSON names no field, yet the codes under "sic" are found.
        layer.setRenderer(Renderer::createFromJson(
            R"({"type":"dictionary","dictionaryType":"mil2525c","symbolScaleFactor":2})", &layer));
        const auto add = [&](const QVariantMap& json) {
            auto* graphic = new Graphic;
            graphic->fromVariantMap(json);
            return layer.addGraphic(graphic) < 0 ? nullptr : graphic;
        };
        // The two graphics differ only in their code, so a difference between their symbols comes
        // from it.
        Graphic* friendly =
            add({{"attributes", QVariantMap{{"sic", "SFGPUCI---"}, {"name", "MM"}}}});
        Graphic* hostile =
            add({{"attributes", QVariantMap{{"sic", "SHGPUCI---"}, {"name", "MM"}}}});
        const QVariantMap stored = friendly->toVariantMap();
        const QString symbol = friendly->symbol().toJson();
        QVERIFY(symbol.contains("MM") && !symbol.contains("[Name]"));

        Graphic* restored = add(stored);
        QCOMPARE(restored->symbol(), friendly->symbol());
        // A restored graphic must not be tied to its stored symbol: with the other code it has to
        // look like the hostile one.
        restored->setAttributeValue("sic", "SHGPUCI---");
        QCOMPARE(restored->symbol(), hostile->symbol());

        // Takes over the stored symbol without attributes, and so without a code to derive one
        // from.
        Graphic* borrower = add({{"symbol", stored["symbol"]}});
        QVERIFY(borrower && !borrower->symbol().isNull());
    }
};

QTEST_MAIN(TestMilitaryMessages)
#include "tst_military_messages.moc"

/*
 * Tests the wrappers from C++, where ownership and the lifetime of objects can be watched.
 * `initTestCase` registers the types and loads a small script, whose functions the tests call
 * through `run` to get objects as a script would make them. `collect` then shows which of them
 * survive the garbage collector.
 */
#include "runtime_qml/module/module_setup.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/symbols/qml_fill_symbol.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qml/symbols/qml_renderer_factory.h"
#include "runtime_qml/symbols/qml_text_symbol.h"
#include "runtime_qt/symbols/tests/recording_holder.h"

#include <QQmlComponent>
#include <QQmlProperty>
#include <QtTest>

using namespace VorlRuntimeQt;

// What other wrappers rely on, and QML alone cannot reach.
class SymbolWrappers : public QObject {
    Q_OBJECT

    void collect() {
        m_engine.collectGarbage();
        // The engine deletes collected objects by `deleteLater`, so they are gone only once these
        // events have been delivered. No event loop does that in the middle of a test.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    // Each function is called with exactly one argument, which is why even `created` and `cloned`
    // declare a parameter that they don't use.
    QVariant run(const char* function, const QVariant& argument = {}) {
        QVariant result;
        QMetaObject::invokeMethod(m_script.get(), function, Q_RETURN_ARG(QVariant, result),
                                  Q_ARG(QVariant, argument));
        return result;
    }

    // Declared before the script, so that it is destroyed after the object that it has made.
    QQmlEngine m_engine;
    std::unique_ptr<QObject> m_script;

private slots:
    // Qt Test runs this before the tests. The types must be registered before the component is
    // compiled, as its import names their module.
    void initTestCase() {
        QmlUtils::registerTypes("Kartix.Velmora.Runtime");
        m_engine.setImportPathList({QLibraryInfo::location(QLibraryInfo::Qml2ImportsPath)});
        QQmlComponent component(&m_engine);
        component.setData(R"(import QtQml 2.15; import Kartix.Velmora.Runtime 1.0
            QtObject {
                function created(_) { return KartixRuntime.createObject("Graphic") }
                function cloned(_) { return created().clone() }
                function edit(g) { g.symbol = null; g.selected = true; g.sendToBack(); g.moveTo({x: 1, y: 2}); g.moveTo(3) }
                function mixed(g) { return [g, {attributes: {a: 1}}, "text"] }
            })",
                          {});
        m_script.reset(component.create());
        QVERIFY2(m_script, qPrintable(component.errorString()));
    }

    void aScriptsGraphicIsCollectedUnlessALayerHasIt() {
        for (const char* function : {"created", "cloned"}) {
            // A QPointer turns null when its object is deleted, without keeping it alive, so it
            // shows what the collector has done.
            const QPointer dropped = run(function).value<QmlGraphic*>();
            const QPointer taken = run(function).value<QmlGraphic*>();
            QVERIFY(dropped && taken);
            Recording_holder layer;
            // The 4 is the id under which the holder has the graphic, and it comes back in the
            // recorded calls.
            layer.take(taken->rtGraphic(), 4);
            // The test object stands for the layer. From here on the wrapper must survive, though
            // no script refers to it.
            taken->setLayer(this);
            collect();
            QVERIFY(!dropped && taken);

            // `edit` also calls `moveTo(3)`. A number is no point, so "move 4" is expected only
            // once.
            run("edit", QVariant::fromValue(taken.data()));
            // Deleting the core graphic releases it from the holder. The wrapper outlives it
            // without a layer, can't be cloned, has the id "-1" and can be collected again.
            delete taken->rtGraphic();
            QCOMPARE(
                layer.calls.join(", "),
                "no symbol 4, order 0, visible 1, selected 1 for 4, back 4, move 4, release 4");
            QVERIFY(!taken->layer() && !taken->clone() && taken->uniqueId() == "-1");
            collect();
            QVERIFY(!taken);
        }
    }

    void graphicsFromAnArray() {
        QObject parent;
        auto* wrapper = new QmlGraphic(&parent);
        // Every entry keeps its place in the result: the wrapper gives its own graphic, the JSON a
        // new one and the text a null. What isn't an array gives an empty list.
        const auto graphics =
            QmlGraphic::rtGraphics(run("mixed", QVariant::fromValue(wrapper)), &parent);
        QCOMPARE(graphics.size(), 3);
        QVERIFY(graphics[0] == wrapper->rtGraphic() && !graphics[2]);
        QCOMPARE(graphics[1]->attributeValue("a"), 1);
        QVERIFY(QmlGraphic::rtGraphics("text", &parent).isEmpty());
    }

    void aLentRendererIsEditedInPlaceAndOutlived() {
        auto lent = std::make_unique<SimpleRenderer>();
        const QSignalSpy changes(lent.get(), &Renderer::changed);
        const std::unique_ptr<QmlRenderer> wrapper(QmlRendererFactory::create(lent.get()));
        QmlTextSymbol symbol(TextSymbol("A"));
        // The variant has to hold a `QmlSymbol*`, the type of the property, and not a pointer to
        // the derived class.
        wrapper->setProperty("symbol", QVariant::fromValue<QmlSymbol*>(&symbol));
        // Exactly one change on the lent renderer itself shows that the wrapper has edited it, not
        // a copy.
        QVERIFY(changes.size() == 1 && lent->symbol() == symbol.rtSymbol());
        // Once its owner has deleted the renderer, the wrapper must still answer, and with the
        // last symbol.
        lent.reset();
        QVERIFY(wrapper->rtRenderer()->symbol(nullptr) == symbol.rtSymbol());
    }

    // An animation makes a QQmlProperty at each start, and writes to it at each frame.
    void copiesThatQtHasWrittenToEnd() {
        const QVariant created = run("created");
        auto* const graphic = created.value<QmlGraphic*>();
        QmlSimpleMarkerSymbol symbol;
        graphic->setSymbol(&symbol);
        for (int i = 1; i <= 100; ++i) {
            // Resolving "symbol.width" reads `symbol`, which makes a copy, and the frames then
            // write to that copy.
            QQmlProperty width(graphic, "symbol.width");
            for (int frame = 0; frame < 3; ++frame)
                QVERIFY(width.write(5 * i + frame));
            // The last frame must have reached the graphic itself: the first round writes 5, 6 and
            // 7, and 5 * 1 + 2 is 7.
            QCOMPARE(MarkerSymbol(graphic->rtGraphic()->symbol()).width(), 5 * i + 2);
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        // A hundred starts may not leave a hundred copies behind as children of the graphic.
        QVERIFY(graphic->findChildren<QmlSymbol*>().size() <= 2);
    }

    void attributesTakeTheTypesOfTheirFields() {
        // The part of a name before the underscore decides the type of its field: "Date_iso" gives
        // "vorlFieldTypeDate", and "XML" counts as a whole. So several cases can share one type.
        struct TableFeature : QmlFeature {
            Field field(const QString& name) const override {
                return name == "unknown"
                           ? Field()
                           : Field(name, name, "vorlFieldType" + name.section('_', 0, 0), nullptr);
            }
        } feature;
        // 1420070400000 milliseconds since 1970 and one o'clock at an offset of one hour are both
        // this instant, midnight in UTC.
        const QDateTime day(QDate(2015, 1, 1), QTime(0, 0), Qt::UTC);
        feature.setAttributes({{"Date_number", 1420070400000.0},
                               {"Date_iso", "2015-01-01T01:00:00+01:00"},
                               {"Date_null", QVariant()},
                               {"Date_empty", ""},
                               {"Integer_text", "12"},
                               {"Integer_bad", "abc"},
                               {"XML", "<a/>"},
                               {"unknown", "7"}});
        // What can't be converted stays as it was: the empty date, the "abc" of an integer field,
        // and the text whose field is unknown.
        const QVariantMap expected{
            {"Date_number", day}, {"Date_iso", day},    {"Date_null", QVariant::fromValue(nullptr)},
            {"Date_empty", ""},   {"Integer_text", 12}, {"Integer_bad", "abc"},
            {"XML", "<a/>"},      {"unknown", "7"}};
        const QVariantMap typed = feature.typedAttributes();
        for (const QString& name : expected.keys()) {
            // The types are compared as well, because QVariant may convert when it compares, and
            // then 12 and "12" count as equal.
            QCOMPARE(typed[name].type(), expected[name].type());
            QCOMPARE(typed[name], expected[name]);
        }
        // Read on its own, the value that doesn't fit its field is null, whereas the map above
        // keeps its text.
        QVERIFY(feature.typedAttributeValue("Integer_bad").isNull());
    }

    void domainsFromJson() {
        QVERIFY(!QmlDomain::create({{"type", "inherited"}}) &&
                !QmlDomain::create({{"type", "Range"}}));
        QVERIFY(!QmlDomainFactory::create("Field", {{"type", "range"}}));
        // With its name, an inherited domain is made. The test object is its parent and deletes it
        // in the end.
        QCOMPARE(
            QmlDomain::create({{"type", "inherited"}, {"domainName", "D"}}, this)->domainName(),
            "D");
        const QmlDomain* range =
            QmlDomain::create({{"type", "range"}, {"range", QVariantList{1, 2}}}, this);
        QCOMPARE(range->property("maxValue"), 2);
    }
};

// The macro also creates the application object, which the QML engine and the delivery of posted
// events need.
QTEST_MAIN(SymbolWrappers)
#include "tst_symbol_wrappers.moc"

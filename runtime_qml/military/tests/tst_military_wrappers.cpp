#include "core/cim_rule_engine/tests/small_dictionary.h"
#include "runtime_qml/map/qml_map.h"
#include "runtime_qml/military/qml_dictionary_renderer.h"
#include "runtime_qml/military/qml_message.h"
#include "runtime_qml/military/qml_symbol_dictionary.h"
#include "runtime_qml/module/module_setup.h"
#include "runtime_qt/layers/military/message_group_layer.h"
#include "runtime_qt/map/tests/quadrant_layer.h"

#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlExpression>
#include <QQuickWindow>
#include <QtTest>

using namespace VorlRuntimeQt;

// What a host program makes, as a script sees it.
class MilitaryWrappers : public QObject {
    Q_OBJECT

    QString evaluate(QObject* scope, const QString& script) {
        QQmlEngine::setObjectOwnership(scope, QQmlEngine::CppOwnership);
        QQmlExpression expression(m_engine.rootContext(), scope, script);
        const QVariant result = expression.evaluate();
        return expression.hasError() ? expression.error().toString() : result.toString();
    }

    QTemporaryDir m_folder;
    QQmlEngine m_engine;

private slots:
    void initTestCase() {
        Testing::write_small_dictionary(m_folder.path().toStdString(), "app6b");
        QmlUtils::registerTypes("Kartix.Velmora.Runtime");
        m_engine.setImportPathList({QLibraryInfo::location(QLibraryInfo::Qml2ImportsPath)});
    }

    void theHostsLayerIsAmongThoseOfTheMap() {
        QQmlComponent component(&m_engine);
        component.setData("import Kartix.Velmora.Runtime 1.0; Map { width: 200; height: 200 }", {});
        QQuickWindow window;
        const std::unique_ptr<QmlMap> item(qobject_cast<QmlMap*>(component.create()));
        QVERIFY2(item, qPrintable(component.errorString()));
        item->setParentItem(window.contentItem());
        window.show();

        Testing::QuadrantLayer ground;
        MessageGroupLayer group(SymbolDictionaryType::App6B, m_folder.path());
        QVERIFY(item->rtMap()->addLayer(&ground) && item->rtMap()->addLayer(&group));
        const Message message({{"_id", "a"},
                               {"_Action", "update"},
                               {"_Type", "unit"},
                               {"sic", "SFGPUCI---"},
                               {"_control_points", "13,53"}});
        QTRY_VERIFY(item->rtMap()->isReady());
        QVERIFY(group.messageProcessor()->processMessage(message));
        QCOMPARE(evaluate(item.get(),
                          "var group = layerByIndex(1), units = group.layerByIndex(0);"
                          "var unit = units.graphics[0];"
                          "[group.objectType, group.layerType, group.statusString, units.name,"
                          " units.renderer, unit.attributes.sic, unit.geometry.x].join()"),
                 "MessageGroupLayer,9,LayerStatusInitialized,Units,,SFGPUCI---,13");
    }

    void dictionariesMessagesAndRenderers() {
        SymbolDictionary dictionary(SymbolDictionaryType::App6B, m_folder.path());
        QmlSymbolDictionary browser(&dictionary, nullptr);
        QCOMPARE(evaluate(&browser, "[symbolDictionaryType, filters.CLASS[1], keywords[0]].join()"),
                 "1,Line Symbol,air");
        QmlSymbolProperties symbol(dictionary.findSymbol("Attack"));
        QCOMPARE(evaluate(&symbol, "value.SymbolID + geometryType"), "GFGPOLKA--Line");

        QmlMessage message;
        const QSignalSpy changes(&message, &QmlMessage::propertiesChanged);
        QCOMPARE(evaluate(&message, "properties = {a: 1}; properties = {a: 1}; messageId = '7';"
                                    "addProperties({a: 2}); toText()"),
                 "Message [mID=7, m_properties={_id,7},{a,2}]");
        QCOMPARE(changes.size(), 2);

        QmlDictionaryRenderer renderer;
        QCOMPARE(evaluate(&renderer,
                          "json = {type: 'dictionary', dictionaryType: 'app6b'};"
                          "labelMinScale = 50; [rendererType, json.minLabelScale].join()"),
                 "4,50");
    }
};

QTEST_MAIN(MilitaryWrappers)
#include "tst_military_wrappers.moc"

/*
 * Evaluates QML expressions in bare engines, without a player, to check the module's behaviour in
 * them. evaluate() wraps an expression in an object and returns its value, or the error text if
 * that object can't be made, so that a failed comparison shows the reason.
 */
#include <QQmlComponent>
#include <QtTest>

class VelmoraEnginesTest : public QObject {
    Q_OBJECT

    static QVariant evaluate(QQmlEngine& engine, const QByteArray& expression) {
        QQmlComponent component(&engine);
        component.setData(
            "import QtQml 2.15; import Kartix.Velmora 1.0; QtObject { property var value: " +
                expression + " }",
            {});
        const std::unique_ptr<QObject> object(component.create());
        return object ? object->property("value") : component.errorString();
    }

private slots:
    void scriptsStepThroughAListOfStrings() {
        // The variable is needed only while the engine is made, and is removed so that later
        // engines run normally.
        qputenv("QV4_MM_AGGRESSIVE_GC", "1"); // the collector runs whenever something is made
        QQmlEngine engine;
        qunsetenv("QV4_MM_AGGRESSIVE_GC");
        QCOMPARE(evaluate(engine, "[...Qt.application.arguments].join()"),
                 QCoreApplication::arguments().join(','));
    }

    void theSingletonOutlivesEitherEngine() {
        // Both orders are tried, since the first engine is the one that makes the singleton. The 5
        // set in one engine is seen in the other, so they share it.
        for (const int survivor : {0, 1}) {
            std::unique_ptr<QQmlEngine> engines[] = {std::make_unique<QQmlEngine>(),
                                                     std::make_unique<QQmlEngine>()};
            QCOMPARE(evaluate(*engines[0], "Velmora.displayScaleFactor = 5"), 5);
            QCOMPARE(evaluate(*engines[1], "Velmora.displayScaleFactor"), 5);
            engines[1 - survivor].reset();
            // Set after the other engine is gone, so the singleton must ask the one that is left.
            engines[survivor]->setOfflineStoragePath("/survivor");
            QCOMPARE(evaluate(*engines[survivor], "Velmora.offlineStoragePath"), "/survivor");
        }
    }
};

QTEST_MAIN(VelmoraEnginesTest)
#include "tst_velmora_engines.moc"

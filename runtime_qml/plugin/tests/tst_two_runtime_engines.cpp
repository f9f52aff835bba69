/*
 * Runs two QML engines in one process and checks that they share one runtime object and that
 * either may be destroyed first. Each App owns an engine and a root object made from the same
 * script, whose work() sums up its state in one string to compare. Some state lives in properties
 * of qApp, so it outlasts a single App.
 */
#include <QDir>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QTest>

#include <array>
#include <memory>

namespace {

// `posts` is a binding, so it equals `doPost` after the toggle only if the change signal has
// reached this engine. gc() runs before the reads, so what the properties hold must survive a
// collection.
constexpr char appSource[] =
    "import QtQml 2.15\n"
    "import Kartix.Velmora.Runtime 1.0\n"
    "QtObject {\n"
    "    property QtObject runtime: KartixRuntime\n"
    "    property bool posts: KartixRuntime.doPost\n"
    "    property var identities: KartixRuntime.identityManager\n"
    "    property var unit: KartixRuntime.geometryEngine.linearUnits[1]\n"
    "    property var made: KartixRuntime.createObject('Point', {x: 1, y: 2})\n"
    "    Component.onCompleted: identities.userCredentialsRequired.connect(() => {})\n"
    "    function work() {\n"
    "        KartixRuntime.doPost = !KartixRuntime.doPost\n"
    "        made.spatialReference = KartixRuntime.createObject('SpatialReference', {wkid: 4326})\n"
    "        gc()\n"
    "        return [posts === KartixRuntime.doPost, identities.objectType, unit.wkid, "
    "made.toText()].join()\n"
    "    }\n"
    "}\n";

struct App {
    App() {
        QQmlComponent component(&engine);
        component.setData(appSource, {});
        root.reset(component.create());
        if (!root)
            qFatal("%s", qPrintable(component.errorString()));
    }

    QVariant work() const {
        QVariant result;
        QMetaObject::invokeMethod(root.get(), "work", Q_RETURN_ARG(QVariant, result));
        return result;
    }

    QObject* runtime() const { return root->property("runtime").value<QObject*>(); }
    // The cast to void* gives the address of the whole object, whatever base the pointer had,
    // which makes it comparable with the void* kept on qApp.
    void* imageProvider() const {
        return dynamic_cast<void*>(engine.imageProvider("KartixRuntimeImageProvider"));
    }

    // Declared before `root` and so destroyed after it: the object goes while its engine still
    // lives.
    QQmlEngine engine;
    std::unique_ptr<QObject> root;
};

void* globalImageProvider() {
    return qApp->property("KartixRuntimeImageProvider").value<void*>();
}

} // namespace

class TestTwoRuntimeEngines : public QObject {
    Q_OBJECT

private slots:
    // They can hold rows of a protected service.
    void anAppRemovesWhatAKilledOneHasLeft() {
        const QDir folder(QDir::temp().filePath("kartix-scratch-killed"));
        QVERIFY(folder.mkpath("cache"));
        QFile mark(folder.filePath("in-use"));
        QVERIFY(mark.open(QIODevice::WriteOnly));
        // The mark stays on disk but nobody holds it open, as after a killed process. Creating the
        // App then triggers the removal.
        mark.close();
        const App app;
        QVERIFY(!folder.exists());
    }

    void eitherMayGoFirst_data() {
        QTest::addColumn<int>("leaving");
        QTest::newRow("older") << 0;
        QTest::newRow("younger") << 1;
    }

    void eitherMayGoFirst() {
        QFETCH(int, leaving);
        const QString expected = "true,IdentityManager,9002,Point(1, 2) WKID:4326";
        std::array apps{std::make_unique<App>(), std::make_unique<App>()};
        // A QPointer turns null when its object is deleted, so the check at the end proves that
        // the runtime outlives both engines.
        const QPointer runtime = apps[0]->runtime();
        QCOMPARE(apps[1]->runtime(), runtime);
        QCOMPARE(globalImageProvider(), apps[0]->imageProvider());
        for (const auto& app : apps) {
            QCOMPARE(app->work(), expected);
            QCOMPARE(app->engine.importPathList().filter(":/imports").size(), 1);
        }

        apps[leaving].reset();
        QTest::qWait(1);
        QCOMPARE(apps[1 - leaving]->work(), expected);
        // With `leaving` 0 the global provider must have moved from apps[0] to apps[1]; with 1 it
        // must still be that of apps[0].
        QCOMPARE(globalImageProvider(), apps[1 - leaving]->imageProvider());

        apps = {};
        QTest::qWait(1);
        QVERIFY(runtime);
        QCOMPARE(globalImageProvider(), nullptr);
    }

    void furtherImportSwitchesLoggingOff() {
        const App first;
        first.runtime()->setProperty("loggingEnabled", true);
        // Loading the module into a second engine resets logging for the whole process, so the
        // first App sees it too.
        const App second;
        QCOMPARE(first.runtime()->property("loggingEnabled"), false);
        QCOMPARE(qApp->property("Kartix.Runtime.loggingEnabled"), false);
    }
};

QTEST_MAIN(TestTwoRuntimeEngines)
#include "tst_two_runtime_engines.moc"

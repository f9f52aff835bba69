/*
 * Tests the wrappers that stand for runtime objects in QML: how long they live and who owns them,
 * how they are created by name, and how their properties, enumerations and colors convert. Two
 * small wrapper classes over QTimer show the difference between a cached wrapper and one that is
 * made anew at each request. The tests share one engine and one runtime object, which initTestCase
 * sets up after registering the types. Tests of log output run their action through `logOf`, which
 * collects the lines in a static list.
 */
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/base/script_objects.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/credentials/qml_oauth_client_info.h"
#include "runtime_qml/module/module_setup.h"
#include "runtime_qml/module/qml_kartix_runtime.h"

#include <QLibraryInfo>
#include <QQmlComponent>
#include <QTest>
#include <QTimer>

// Stand for a QTimer, as real wrappers stand for runtime objects.
class QmlFleeting : public QmlObject {
    Q_OBJECT

public:
    // The timer is not stored: the tests need only the signature by which getWrapper makes a
    // wrapper.
    QmlFleeting(QTimer*, QObject* parent) : QmlObject(parent) {}
};

class QmlLasting : public QmlObject {
    Q_OBJECT

public:
    static constexpr WrapperCaching wrapperCaching = WrapperCachingEnabled;

    // This is the constructor for QML, where no timer is given. The other constructor has set
    // `timer` before the body runs, so it can be made a child, which ends with the wrapper, and
    // then be registered as the wrapped object.
    explicit QmlLasting(QObject* parent = nullptr) : QmlLasting(new QTimer, parent) {
        timer->setParent(this);
        setupNewRtPtr(timer);
    }
    QmlLasting(QTimer* timer, QObject* parent) : QmlObject(parent, wrapperCaching), timer(timer) {}

    using QmlObject::setupNewRtPtr;
    QTimer* timer;
};

class TestWrapperBase : public QObject {
    Q_OBJECT

    static inline QStringList logged;
    QQmlEngine engine;
    QmlKartixRuntime* runtime = nullptr;

    static QmlLasting* lasting(QTimer* timer, QObject* parent = nullptr) {
        return QmlObject::getWrapper<QTimer, QmlLasting>(timer, parent);
    }

    // A test function does not return to the event loop while it runs, so objects given to
    // deleteLater() would outlive its checks. The null receiver stands for every object.
    static void runDeferredDeletes() {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    // Logging is on just for the action, so that lines from preparing a test do not count. The
    // handler captures nothing, hence the static list, which is emptied at each call.
    template <class Action>
    QString logOf(Action action) {
        logged.clear();
        LogUtility::installMessageHandler();
        LogUtility::setCustomMessageHandler(
            [](QtMsgType, const QMessageLogContext&, const QString& line) { logged += line; },
            false);
        runtime->setloggingEnabled(true);
        action();
        runtime->setloggingEnabled(false);
        LogUtility::uninstallMessageHandler();
        return logged.join('\n');
    }

private slots:
    void initTestCase() {
        // The types of this program, not those of the plugin.
        engine.setImportPathList({QLibraryInfo::location(QLibraryInfo::Qml2ImportsPath)});
        // The types must be registered before QML source or createObject can name them. `Lasting`
        // joins the same module, so that the runtime finds it as it finds its own types.
        QmlUtils::initializeRuntimeLogging();
        QmlUtils::registerTypes("Kartix.Velmora.Runtime");
        qmlRegisterType<QmlLasting>("Kartix.Velmora.Runtime", 1, 0, "Lasting");
        runtime =
            qobject_cast<QmlKartixRuntime*>(QmlUtils::kartixRuntimeProvider(&engine, &engine));
    }

    void otherWrappersAreNewAndTheScripts() {
        QTimer timer;
        // No engine has seen these two, so no collector would delete them despite their ownership.
        // The unique_ptrs do.
        const std::unique_ptr<QmlObject> first(QmlObject::getWrapper<QTimer, QmlFleeting>(&timer));
        const std::unique_ptr<QmlObject> second(QmlObject::getWrapper<QTimer, QmlFleeting>(&timer));
        QVERIFY(first != second);
        QCOMPARE(QQmlEngine::objectOwnership(first.get()), QQmlEngine::JavaScriptOwnership);
        QCOMPARE(lasting(nullptr), nullptr);
    }

    void cachedWrapperFollowsItsObject() {
        auto timer = std::make_unique<QTimer>();
        // A QPointer, because the wrapper is deleted by others and the test has to notice it.
        const QPointer wrapper = lasting(timer.get());
        QCOMPARE(lasting(timer.get()), wrapper);
        // This makes the wrapper known to the collector. Nothing refers to the value that is
        // returned, so a wrapper owned by scripts would go in the collection below.
        engine.newQObject(wrapper);
        engine.collectGarbage();
        runDeferredDeletes();
        QVERIFY(wrapper);
        timer.reset();
        runDeferredDeletes();
        QVERIFY(!wrapper);
    }

    void destroyedWrapperIsNotFoundAgain() {
        auto timer = std::make_unique<QTimer>();
        {
            // The parent deletes the wrapper at the end of this block, while the timer lives on. A
            // lookup must then give null instead of the deleted wrapper.
            QObject parent;
            lasting(timer.get(), &parent);
        }
        QCOMPARE(QmlObject::qmlObject(timer.get()), nullptr);
        const QPointer next = lasting(timer.get());
        timer.reset();
        runDeferredDeletes();
        QVERIFY(!next);
    }

    void wrapperThatTakesAnotherObjectLeavesTheFirst() {
        auto first = std::make_unique<QTimer>();
        auto second = std::make_unique<QTimer>();
        // Unlike in cachedWrapperFollowsItsObject, the wrapper has a parent, and it must outlive
        // both timers.
        const QPointer wrapper = lasting(first.get(), this);
        wrapper->setupNewRtPtr(second.get());
        QCOMPARE(QmlObject::qmlObject(first.get()), nullptr);
        QCOMPARE(lasting(second.get()), wrapper);
        first.reset();
        second.reset();
        runDeferredDeletes();
        QVERIFY(wrapper);
    }

    void createObjectAsksTheFactoriesAndKeepsCachedWrappers() {
        // The null for other names matters: it lets `Lasting` below be created from its registered
        // type. The factory stays for the tests that follow.
        QmlObjectFactory::addFactory(
            [](const QString& name, const QVariantMap& json, QObject* parent) -> QObject* {
                return name == "Client" ? new QmlOAuthClientInfo(json, parent) : nullptr;
            });
        QCOMPARE(runtime->createObject(&engine, "Client", QVariantMap{{"clientId", "a"}}, this)
                     ->property("clientId"),
                 "a");

        const std::unique_ptr<QObject> made(runtime->createObject(&engine, "Lasting"));
        QCOMPARE(QQmlEngine::objectOwnership(made.get()), QQmlEngine::CppOwnership);
        // The default constructor has registered the wrapper for its timer, so asking for that
        // timer's wrapper must give the created object and not a second one.
        QCOMPARE(lasting(static_cast<QmlLasting&>(*made).timer), made.get());
    }

    void propertiesGoThereAndBack() {
        QmlOAuthClientInfo first(
            QVariantMap{{"oAuthMode", "USER"}, {"redirectUri", "b"}, {"clientId", "a"}});
        QVariantMap properties = first.properties();
        // The JSON text `USER` is read back as the key of the enumeration.
        QCOMPARE(properties["oAuthMode"], "OAuthModeUser");
        QVERIFY(properties.contains("objectName") && !properties.contains("objectType"));
        QVERIFY(!first.toVariantMap().contains("objectName"));

        QmlOAuthClientInfo second;
        // `json` would set everything at once and so hide a property that fails to be written by
        // itself. The unknown name must do no harm either.
        properties.remove("json");
        properties["unknown"] = 1;
        second.setProperties(properties);
        QCOMPARE(second.json(), first.json());
    }

    void enumerationsAreFoundByKeyOrNumber() {
        // A key is found whatever its case, and a number also as text. 999 is no value of the
        // enumeration, so like the unknown key it gives the fallback, -1.
        const std::pair<QVariant, int> cases[] = {
            {"vorlunitmeters", 9}, {9, 9}, {"9", 9}, {999, -1}, {"x", -1}};
        for (const auto& [value, expected] : cases)
            QCOMPARE(QmlObject::toEnumValue(QmlEnums::staticMetaObject, "VorlUnit", value, -1),
                     expected);
        QCOMPARE(QmlObject::toEnumValue(QmlEnums::staticMetaObject, "None", QVariant(9), -1), -1);
        QCOMPARE(QmlObject::enumValueName(QmlEnums::staticMetaObject, "LayerType", 9), nullptr);
    }

    void nullWarningTellsDeclarationFromAssignment() {
        QQmlComponent component(&engine);
        // Compiled outside `logOf`, so that the first check sees just what creating the object
        // logs.
        component.setData(
            "import Kartix.Velmora.Runtime 1.0; UserCredentials { oAuthClientInfo: null }", {});
        std::unique_ptr<QObject> object;
        QVERIFY(
            logOf([&] { object.reset(component.create()); }).contains("Null value declaration"));
        // The same null, set by a direct call once the object is complete, must be reported in
        // other words.
        QVERIFY(logOf([&] {
                    static_cast<QmlUserCredentials&>(*object).setOAuthClientInfo(nullptr);
                }).contains("Null value assignment"));
    }

    void logsHoldNoSecrets() {
        const QString log = logOf([&] {
            // The three secrets begin with the same four letters, so that one search finds them
            // all. The user name and the client id are there to prove that something was logged:
            // an empty log would hold no secrets either.
            const QVariantMap secrets{
                {"userName", "ann"}, {"password", "hush1"}, {"token", "hush2"}};
            QmlOAuthClientInfo client(QVariantMap{{"clientId", "app"}, {"clientSecret", "hush3"}});
            client.dump();
            runtime->setJson(secrets);
            runtime->createObject(&engine, "Point", secrets);
            runtime->createObject(&engine, "Nonsense", secrets);
        });
        QVERIFY(log.contains("ann") && log.contains("app"));
        QVERIFY2(!log.contains("hush"), qPrintable(log));
    }

    void convertsValues() {
        // The first is the largest signed 64-bit number, which a double could not hold exactly.
        const QStringList ids{"9223372036854775807", "-1"};
        QCOMPARE(Utility::toQStringList(Utility::fromQStringList(ids)), ids);
        IdTexts texts;
        // Equal ids must give the very same list, sharing its data, and not just an equal one.
        // Other ids give new texts.
        const QStringList former = texts.of({1, 2});
        QVERIFY(texts.of({1, 2}).isSharedWith(former));
        QCOMPARE(texts.of({1, 3}), (QStringList{"1", "3"}));
        // A number followed by other text counts as no number at all, so this is 0 and not 12.
        QCOMPARE(Utility::fromQString("12x"), 0);
        // "Yes" and "No" are tested against the opposite default, while "maybe" is neither and
        // gives the default.
        QVERIFY(Utility::toBool("Yes", false) && Utility::toBool("maybe", true));
        QVERIFY(!Utility::toBool("No", true) && !Utility::toBool("maybe", false));
        QCOMPARE(Utility::urlFromPath(":/a/b").toString(), "qrc:///a/b");

        // An alpha of 4 shows whether transparency survives the way to JSON and back.
        const QColor glass(1, 2, 3, 4);
        QCOMPARE(Utility::toColor(Utility::toJsonColor(glass)), glass);
        QCOMPARE(Utility::toColor(glass), glass);
        // The missing blue becomes 0.
        QCOMPARE(Utility::toColor(QVariant::fromValue(engine.evaluate("[1, 2]"))), QColor(1, 2, 0));
        QCOMPARE(Utility::toColor("red"), QColor(255, 0, 0));
        QPixmap red(1, 1);
        red.fill(Qt::red);
        // Qt's qGray weighs red with 11 of 32 parts: 255 * 11 / 32 is 87 in whole numbers.
        QCOMPARE(Utility::pixmapGrayscale(red).toImage().pixelColor(0, 0), QColor(87, 87, 87));

        // Only the first colon separates a name from its value, so `cd` keeps `X:y`.
        const QVariantMap parsed = Utility::parseProperties("ab: 1; cd: X:y;;Size: 2;none", true);
        QCOMPARE(Utility::propertiesToString(parsed), "cd: X:y; size: 2");
        // An item for each notation: number, boolean, string with a quote to escape, undefined,
        // and a nested map as JSON.
        const QVariantList list{1, true, "a\"b", QVariant(), QVariantMap{{"k", 1}}};
        QCOMPARE(QmlUtility::toQmlString(QVariantMap{{"v", list}}),
                 "{\r\n  v: [1, true, \"a\\\"b\", undefined, {\"k\":1}]\r\n}\r\n");
    }
};

// QPixmap needs a GUI application, so QTEST_GUILESS_MAIN would not do here.
QTEST_MAIN(TestWrapperBase)
#include "tst_wrapper_base.moc"

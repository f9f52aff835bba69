#include "runtime_qml/module/module_setup.h"
#include "runtime_qml/module/qml_kartix_runtime.h"
#include "runtime_qt/network/tests/secured_server.h"

#include <QLibraryInfo>
#include <QQmlComponent>
#include <QQmlContext>
#include <QSignalSpy>
#include <QTest>

using namespace Testing;
using namespace VorlRuntimeQt;

class TestIdentityManager : public QObject {
    Q_OBJECT

    QQmlEngine engine;
    QObject* app = nullptr; // owns what `declare` makes

    template <class Type = QObject>
    Type* declare(const QString& qml) {
        QQmlComponent component(&engine);
        component.setData("import QtQml 2.15; import Kartix.Velmora.Runtime 1.0; " + qml.toUtf8(),
                          {});
        QObject* object = component.create();
        if (!object)
            qFatal("%s", qPrintable(component.errorString()));
        object->setParent(app);
        return qobject_cast<Type*>(object);
    }

    static bool opens(const SecuredServer& server, const QmlUserCredentials* credentials) {
        const Connect_message request{1, server.service(), credentials->rtObject()};
        return Network_manager().get_reply_bytes(request).contains("Roads");
    }

    QJSValue run(const QString& script) { return engine.evaluate(script); }
    void publish(const QString& name, QObject* object) {
        QQmlEngine::setObjectOwnership(object, QQmlEngine::CppOwnership);
        engine.globalObject().setProperty(name, engine.newQObject(object));
    }

private slots:
    void initTestCase() {
        // The types of this program, not those of the plugin.
        engine.setImportPathList({QLibraryInfo::location(QLibraryInfo::Qml2ImportsPath)});
        QmlUtils::initializeRuntimeLogging();
        QmlUtils::registerTypes("Kartix.Velmora.Runtime");
        engine.rootContext()->setContextProperty("rightPassword", rightPassword);
        auto* runtime =
            qobject_cast<QmlKartixRuntime*>(QmlUtils::kartixRuntimeProvider(&engine, &engine));
        publish("identities", runtime->identityManager());
    }

    void init() { app = new QObject; }
    void cleanup() {
        delete app;
        ScriptedServer::setCertificateTrusted(false);
    }

    void asksOnlyWhileQmlListens() {
        SecuredServer server;
        const QString stranger = "UserCredentials { userName: 'ann'; password: 'no' }";
        auto* user = declare<QmlUserCredentials>(stranger);
        QElapsedTimer clock;
        clock.start();
        QVERIFY(!opens(server, user));
        QVERIFY(clock.elapsed() < 30'000); // a question would wait for a minute

        const QObject* handler =
            declare("Connections { property url asked; target: KartixRuntime.identityManager;"
                    "function onUserCredentialsRequired(url, credentials) {"
                    "asked = url; credentials.password = rightPassword } }");
        QVERIFY(opens(server, user));
        QCOMPARE(handler->property("asked"), server.service());

        delete handler;
        QCoreApplication::processEvents();
        run("identities.removeAllCredentials()");
        clock.start();
        QVERIFY(!opens(server, declare<QmlUserCredentials>(stranger)));
        QVERIFY(clock.elapsed() < 30'000);
    }

    void refererAndExpiryDoNotBlockTheAccount() {
        SecuredServer server;
        QmlUserCredentials user;
        user.setReferer("app");
        user.setTokenExpiry(QDateTime::currentDateTime());
        user.setToken("");
        user.setUserName("ann");
        user.setPassword(rightPassword);
        QCOMPARE(user.token(), "");
        QCOMPARE(user.referer(), "app");
        QVERIFY(opens(server, &user));
    }

    void tokenAloneIsEnough() {
        SecuredServer server;
        QmlUserCredentials user;
        user.setToken(server.token());
        const QDateTime tomorrow = QDateTime::currentDateTime().addDays(1);
        user.setTokenExpiry(tomorrow);
        QCOMPARE(user.tokenExpiry(), tomorrow);
        QVERIFY(opens(server, &user));
        QCOMPARE(server.signIns(), 0);
        user.setReferer("app");
        QVERIFY(user.tokenExpiry().isNull());
    }

    void bindingsFollowASignIn() {
        SecuredServer server;
        const QObject* page =
            declare("QtObject { property QtObject user: UserCredentials { userName: 'ann';"
                    "password: rightPassword } property QtObject other;"
                    "readonly property var seen: [user.token, user.type, user.authenticatingHost];"
                    "readonly property string name: other ? other.userName : '' }");
        auto* user = page->property("user").value<QmlUserCredentials*>();
        QmlUserCredentials other(user->rtObject(), nullptr);
        QVERIFY(opens(server, user));
        const QVariantList signedIn{server.token(), int(QmlEnums::AuthenticationTypeToken),
                                    server.http.url().authority()};
        QTRY_COMPARE(page->property("seen").value<QJSValue>().toVariant().toList(), signedIn);

        const QSignalSpy named(user, &QmlUserCredentials::userNameChanged);
        other.setToken("");
        other.setUserName("bob");
        QTRY_COMPARE(named.count(), 1);
    }

    void oauthCodeComesBackThroughQml() {
        SecuredServer server(ScriptedServer::Scheme::Https);
        ScriptedServer::setCertificateTrusted(true);
        server.http.answer("POST /oauth2/token?code=hush-code",
                           jsonReply("{\"access_token\":\"" + server.token().toUtf8() +
                                     "\",\"expires_in\":1800}"));
        auto* user = declare<QmlUserCredentials>(
            "UserCredentials { oAuthClientInfo: OAuthClientInfo { clientId: 'my app';"
            "oAuthMode: Enums.OAuthModeUser; redirectUri: 'https://app.example/a?b=c&d' } }");
        user->setTokenServiceUrl(server.http.url("/oauth2/token").toString());
        declare(
            "Connections { target: KartixRuntime.identityManager;"
            "function onOAuthCodeRequired(url) { target.setOAuthCodeForUrl(url, 'hush-code') } }");
        QVERIFY(opens(server, user));

        user->setOAuthClientInfo(nullptr);
        QVERIFY(user->rtObject()->oAuthClientInfo().isEmpty());
    }

    void certificateErrorsAreIgnoredOnlyOnRequest() {
        SecuredServer server(ScriptedServer::Scheme::Https);
        QmlUserCredentials user;
        user.setToken(server.token());
        QVERIFY(!opens(server, &user));
        run("identities.ignoreSslErrors = true");
        QVERIFY(opens(server, &user));
        run("identities.ignoreSslErrors = false");
    }

    // Such as that of a public network, whose own server answers for all others until one signs in.
    void layersAskAgainAfterACertificateThatNobodyTrusts() {
        qputenv("KARTIX_TEST_RETRY_MS", "50");
        const ScriptedServer server(ScriptedServer::Scheme::Https);
        auto* layer = declare("KartixDynamicMapServiceLayer { url: '" +
                              server.url("/MapServer").toString() + "' }");
        QVERIFY(QMetaObject::invokeMethod(layer, "initialize"));
        QTRY_COMPARE(layer->property("status").toInt(), int(QmlEnums::LayerStatusErrored));
        ScriptedServer::setCertificateTrusted(true);
        QTRY_VERIFY(server.requestCount() > 0);
        qunsetenv("KARTIX_TEST_RETRY_MS");
    }

    void cacheIsReachedByUrlOrByCredentials() {
        auto* ann = declare<QmlUserCredentials>("UserCredentials { userName: 'ann' }");
        publish("ann", ann);
        run("var a = 'https://a.example/site/rest/services/x', b = 'https://b.example/site/rest';"
            "var both = () => identities.setCredential(ann, a) && identities.setCredential(ann, "
            "b)");
        for (const char* fact :
             {"!identities.setCredential(null, a) && !identities.setCredential(ann, '')",
              "both() && identities.credential(a).equals(ann) && !ann.equals(null)",
              "identities.removeCredential(a) && !identities.credential(a) && "
              "!!identities.credential(b)",
              "both() && identities.removeCredential(ann) && !identities.credential(a) && "
              "!identities.credential(b)",
              "!identities.removeCredential(ann) && !identities.removeCredential(null)",
              "both() && !!(lent = identities.credential(a))"})
            QVERIFY2(run(fact).strictlyEquals(true), fact);

        delete ann;
        QCOMPARE(run("lent.userName").toString(), "ann");
    }

    void adoptsTheCredentialsOfAnother() {
        QmlUserCredentials task, given;
        const QPointer own = task.rtObject();
        task.setUserCredentials(&given);
        given.setUserCredentials(&task); // the same ones: they must stay
        QTRY_VERIFY(!own);
        QVERIFY(given.rtObject() && task.rtObject() == given.rtObject());
    }
};

QTEST_MAIN(TestIdentityManager)
#include "tst_identity_manager.moc"

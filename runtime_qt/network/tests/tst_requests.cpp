#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/dispatcher_thread.h"
#include "runtime_qt/network/tests/secured_server.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/transport/proxy_setup.h"
#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secure_cookies.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkCookie>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

#include <functional>
#include <zlib.h>

using namespace VorlRuntimeQt;
using namespace Testing;
using namespace std::chrono_literals;

Q_DECLARE_METATYPE(Testing::HttpReply)

static QByteArray gzipped(const QByteArray& bytes) {
    const QByteArray deflated = qCompress(bytes).mid(6).chopped(4);
    const quint32 end[] = {
        quint32(crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size())),
        quint32(bytes.size())};
    return QByteArray::fromHex("1f8b0800000000000003") + deflated +
           QByteArray(reinterpret_cast<const char*>(end), sizeof end);
}

// Answers the questions for an account, and counts them.
class Questions {
public:
    explicit Questions(std::function<void(UserCredentials&)> answer = enterRightAccount) {
        QObject::connect(
            IdentityManager::instance(), &IdentityManager::userCredentialsRequired, &context_,
            [this, answer](const QString&, UserCredentials* asked) {
                ++count;
                answer(*asked);
            },
            Qt::DirectConnection);
    }

    static void enterRightAccount(UserCredentials& asked) {
        asked.setUserAccount("ann", rightPassword);
    }
    static void ignore(UserCredentials&) {}

    int count = 0;

private:
    QObject context_;
};

class TestRequests : public QObject {
    Q_OBJECT

    std::unique_ptr<UserCredentials> ann;

    static Connect_message ask(const QUrl& url, UserCredentials* credentials = nullptr) {
        return Network_manager().get_reply({7, url, credentials});
    }

    static bool isRoads(const Connect_message& answer) {
        return answer.status == Message_status::completed && answer.response.contains("Roads");
    }

    // An OAuth endpoint whose codes work once.
    static void serveOAuth(SecuredServer& server, UserCredentials& credentials, OAuthMode mode) {
        credentials.setOAuthClientInfo({"app", "hush-client", mode});
        credentials.setTokenServiceUrl(server.http.url("/token/oauth2/token").toString());
        server.http.answerWith("POST /token/oauth2/token", [&server, spent = QStringList()](
                                                               const HttpRequest& request) mutable {
            if (!request.query.isEmpty() || request.form["client_secret"] != "hush-client" ||
                spent.contains(request.form["code"]))
                return errorReply(400);
            QByteArray reply = "{\"access_token\":\"" + server.token().toUtf8() + '"';
            if (request.form["grant_type"] == "authorization_code") {
                spent << request.form["code"];
                reply += ",\"refresh_token\":\"hush-refresh\"";
            }
            return jsonReply(reply + ",\"expires_in\":1800}");
        });
    }

    static Http_result fetch(Http_client& client, const Http_request& request) {
        Http_result outcome;
        QEventLoop loop;
        const Http_transfer transfer(client, request, [&](const Http_result& result) {
            outcome = result;
            loop.quit();
        });
        loop.exec();
        return outcome;
    }

private slots:
    void init() {
        ann = std::make_unique<UserCredentials>();
        ann->setUserAccount("ann", rightPassword);
        ScriptedServer::setCertificateTrusted(true);
        Network_manager::set_request_timeout(20s);
        IdentityManager::setChallengeTimeoutSeconds(20);
    }

    void cleanup() {
        IdentityManager::instance()->disconnect();
        IdentityManager::removeAllCredentials(); // the next test's server may get the same port
        KartixRuntime::setDoPost(false);
        ProxySetup::setupProxy(QNetworkProxy());
    }

    void cacheKeyNamesTheServer() {
        const std::pair<QString, QString> cases[] = {
            {"https://www.Maps.test/Site/rest/services/Roads/MapServer", "maps.test/site"},
            {"http://maps.test:6080/site/rest/services", "maps.test:6080/site"},
            {"https://maps.test/sharing/rest/services/x", "maps.test"},
            {"https://maps.test/sharing/servers/1/rest/services/x", "maps.test"},
            {"https://maps.test/office/sharing/servers/1/rest/services/x", "maps.test/office"},
            {"https://maps.test/Office/sharing/rest/content/items/1", "maps.test/office"},
            {"https://maps.test/site/rest/directories/out/a.tpk", "maps.test/site"},
            {"https://maps.test/site/rest/info", "maps.test"},
            {"https://maps.test/site", "maps.test/site"},
            {"https://maps.test/site/", "maps.test/site"},
            {"https://maps.www.test/a/b", "maps.www.test"},
            {"http://maps.test/site/rest/services/../../../Other/rest/services/X",
             "maps.test/other"},
            {"http://maps.test/site/rest/services/%2e%2e/%2E./../other/services",
             "maps.test/other"},
            {"http://maps.test/site/services/Folder%2FRoads", "maps.test/site"},
            // Where these lead depends on the server.
            {"http://maps.test/site/services/..%2f..%2fother/services",
             "maps.test/site/services/..%2f..%2fother/services"},
            {"http://maps.test/site/services/..;a/..;/other/services",
             "maps.test/site/services/..;a/..;/other/services"},
            {"http://maps.test/site/services/..%5C..%5Cother/services",
             "maps.test/site/services/..%5c..%5cother/services"},
        };
        for (const auto& [url, key] : cases) {
            QCOMPARE(Identity_manager_impl::cache_key_for_server_context(
                         Identity_manager_impl::server_context_for_resource(url)),
                     key);
            QVERIFY(IdentityManager::setCredential(ann.get(), url));
        }
        const std::unique_ptr<UserCredentials> clone(ann->clone());
        QVERIFY(*clone == *ann);
        const Shared_credentials share = ann.get();
        ann.reset();
        for (const auto& [url, key] : cases)
            QVERIFY(!Identity_manager_impl::instance_impl()->entry(url).credentials);
        QCOMPARE(share->username(), "ann");
    }

    void aSubLayerLiesBelowItsService() {
        for (const char* service : {"https://maps.test/a%20b/MapServer?view=b",
                                    "https://maps.test/a%20b/MapServer/?view=b"})
            QCOMPARE(url_of_sub_layer(service, 3), "https://maps.test/a%20b/MapServer/3?view=b");
        QCOMPARE(url_of_sub_layer({}, 3), "/3");
    }

    void serverReadsExactlyWhatWasAdded() {
        ScriptedServer server;
        const QString where = "name LIKE '%41%' AND a+b=c & \"ü\"#";
        QUrl url = server.url("/query?own=1");
        AddUrlQueryItem(url, "where", where);
        for (const bool post : {false, true}) {
            KartixRuntime::setDoPost(post);
            ask(url);
            const HttpRequest request = server.requests().back();
            QCOMPARE(request.method, post ? "POST" : "GET");
            QCOMPARE(post ? request.form : request.query,
                     (QMap<QString, QString>{{"own", "1"}, {"where", where}, {"f", "json"}}));
            QCOMPARE(request.headers["user-agent"], "Kartix.Runtime.Qt.10.2.6");
        }
    }

    void signsInOnceAndRenewsARefusedToken() {
        SecuredServer server;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        QVERIFY(ann->tokenExpiry().isNull());
        QVERIFY(isRoads(ask(server.service("/0")))); // from the cache, without credentials
        QCOMPARE(server.http.requests().back().headers["referer"], ann->referer());
        QCOMPARE(server.signIns(), 1);
        server.expireToken();
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        QCOMPARE(server.signIns(), 2);
        QCOMPARE(ann->token(), server.token());
    }

    void onlyATokenIsTakenForOne_data() {
        QTest::addColumn<QString>("where");
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<bool>("isCalledPage");
        QTest::addColumn<bool>("isToken");

        const QByteArray page = "<!DOCTYPE html><html><body>Welcome to our hotel</body></html>";
        const QString tokens = "/site/tokens/generateToken";
        QTest::newRow("the token") << tokens << QByteArray(" hush-token-1\r\n") << false << true;
        QTest::newRow("called a page") << tokens << QByteArray("hush-token-1") << true << true;
        QTest::newRow("page") << tokens << page << true << false;
        QTest::newRow("nameless page") << tokens << page << false << false;
        QTest::newRow("one tag") << tokens << QByteArray("<html/>") << false << false;
        QTest::newRow("text") << tokens << QByteArray("Please sign in") << false << false;
        QTest::newRow("other JSON") << tokens << QByteArray("{\"room\":7}") << false << false;
        QTest::newRow("information") << "/site/rest/info" << page << true << false;
    }

    // After what else has come, the next request signs in as if nothing had happened.
    void onlyATokenIsTakenForOne() {
        QFETCH(QString, where);
        QFETCH(QByteArray, answer);
        QFETCH(bool, isCalledPage);
        QFETCH(bool, isToken);
        SecuredServer server;
        HttpReply reply{.body = answer};
        if (isCalledPage)
            reply.headers.emplace_back("Content-Type", "text/html");
        const HttpReply token = jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}");
        if (where.endsWith("info"))
            server.http.answer(where, reply);
        else
            server.http.answerInTurn("POST " + where, {reply, token});

        const Connect_message first = ask(server.service(), ann.get());
        QCOMPARE(isRoads(first), isToken);
        if (isToken)
            return;
        QVERIFY(first.lost && first.unanswered);
        QCOMPARE(errorOf(first).message() == NetworkUtility::webPageText, answer.contains("html"));
        QCOMPARE(server.http.requestCount("*?token=*"), 0);
        QVERIFY(ann->token().isEmpty());
        server.announce(server.http.url("/site/tokens/generateToken"));
        QVERIFY(isRoads(ask(server.service(), ann.get())));
    }

    void aFailedInformationPageIsAskedForAgain_data() {
        QTest::addColumn<HttpReply>("failure");
        QTest::addColumn<QString>("reason");
        const QByteArray half = "{\"authInfo\":{\"isTokenBasedSecurity\":true,\"tokenServ";
        QTest::newRow("service error") << errorReply(500, "Out of memory.") << "Out of memory.";
        QTest::newRow("half") << jsonReply(half) << NetworkUtility::cutShortText;
        QTest::newRow("empty") << jsonReply("") << "is empty";
        QTest::newRow("gateway") << HttpReply{.status = 503} << NetworkUtility::outOfOrderText;
    }
    void aFailedInformationPageIsAskedForAgain() {
        QFETCH(HttpReply, failure);
        QFETCH(QString, reason);
        SecuredServer server;
        server.http.answer("/site/rest/info", failure);
        const Connect_message first = ask(server.service(), ann.get());
        QVERIFY(!isRoads(first) && first.lost && first.unanswered);
        QVERIFY2(errorOf(first).message().contains(reason), first.response);
        server.announce(server.http.url("/site/tokens/generateToken"));
        QVERIFY(isRoads(ask(server.service(), ann.get())));
    }

    void aServerWithoutInformationPageHasItsTokensInTheUsualPlace() {
        SecuredServer server;
        server.http.answer("/site/rest/info", errorReply(500));
        server.http.answer("POST /site/tokens",
                           jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}"));
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        QCOMPARE(ann->tokenServiceUrl(), server.http.url("/site/tokens").toString());
    }

    void aTokenLastsByItsServersClock() {
        SecuredServer server;
        const QDateTime now = QDateTime::currentDateTimeUtc();
        const QDateTime there = now.addSecs(-3600);
        const QString date = QLocale::c().toString(there, "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
        const QJsonObject token{{"token", server.token()},
                                {"expires", there.addSecs(1800).toMSecsSinceEpoch()}};
        HttpReply reply = jsonReply(QJsonDocument(token).toJson());
        reply.headers.emplace_back("Date", date.toLatin1());
        server.http.answer("POST /site/tokens/generateToken", reply);
        for (int time = 0; time < 2; ++time)
            QVERIFY(isRoads(ask(server.service(), ann.get())));
        QCOMPARE(server.signIns(), 1);
        QVERIFY(std::abs(now.secsTo(ann->tokenExpiry()) - 1800) < 60);
    }

    void aBorrowedSignInEndsWithItsUsers() {
        SecuredServer server;
        UserCredentials nobody;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        for (int time = 0; time < 2; ++time)
            QVERIFY(isRoads(ask(server.service(), &nobody)));
        IdentityManager::removeAllCredentials();
        QVERIFY(!isRoads(ask(server.service(), &nobody)));
    }

    void aBorrowedSignInIsRenewedWithoutAQuestion() {
        UserCredentials atPortal;
        Questions questions([&](UserCredentials& asked) {
            if (&asked == &atPortal)
                Questions::enterRightAccount(asked);
        });
        SecuredServer server;
        UserCredentials nobody;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        for (UserCredentials* const borrower :
             {&nobody, &nobody, static_cast<UserCredentials*>(nullptr)}) {
            server.expireToken();
            QVERIFY(isRoads(ask(server.service("/0"), borrower)));
            QCOMPARE(ann->token(), server.token());
        }

        // A dead spot is no reason to ask for the password.
        server.expireToken();
        server.http.answerInTurn(
            "POST /site/tokens/*",
            {{.status = 503}, jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}")});
        QVERIFY(!isRoads(ask(server.service("/0"), &nobody)));
        QVERIFY(isRoads(ask(server.service("/0"), &nobody)));

        // At a server of a portal, the portal's sign-in is renewed first.
        SecuredServer portal, member;
        std::atomic<int> generation = 0;
        member.announce(portal.http.url("/sharing/generateToken"), portal.http.url());
        portal.http.answerWith("POST /sharing/generateToken", [&](const HttpRequest& request) {
            const auto token = [&] { return "hush-portal-" + QByteArray::number(generation); };
            if (request.form["username"] == "ann")
                ++generation;
            else if (request.form["token"] != token())
                return errorReply(498);
            return jsonReply(
                "{\"token\":\"" +
                (request.form["username"] == "ann" ? token() : member.token().toUtf8()) + "\"}");
        });
        portal.http.answer("/sharing/rest/community/self", errorReply(498));
        UserCredentials guest;
        QVERIFY(isRoads(ask(member.service(), &atPortal)));
        IdentityManager::removeCredential(member.service().toString());
        QVERIFY(isRoads(ask(member.service(), &guest)));
        ++generation;
        member.expireToken();
        QVERIFY(isRoads(ask(member.service(), &guest)));
        QCOMPARE(questions.count, 1);
    }

    void anAccountInTheCacheAnswersAQuestion() {
        int succeeded = 0;
        Questions questions(Questions::ignore);
        SecuredServer server;
        UserCredentials nobody;
        Network_manager manager;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) { succeeded += isRoads(answer); });
        manager.add_connect_request({1, server.service(), &nobody});
        QTRY_COMPARE(questions.count, 1);
        QVERIFY(IdentityManager::setCredential(ann.get(), server.service().toString()));
        QTRY_COMPARE(succeeded, 1);
        QCOMPARE(questions.count, 1);
    }

    void credentialsSignInAtEachServerByItself() {
        SecuredServer first, second;
        second.expireToken(); // so that its token is another one
        UserCredentials typed;
        typed.setUserAccount("ann", "hush-old");
        QVERIFY(!isRoads(ask(first.service(), &typed)));
        typed.setUserAccount("ann", rightPassword); // that of the second server
        QVERIFY(isRoads(ask(second.service(), &typed)));
        QCOMPARE(first.signIns(), 1);
        IdentityManager::removeCredential(&typed);

        for (int time = 0; time < 3; ++time) {
            for (const SecuredServer* const server : {&first, &second}) {
                QVERIFY(isRoads(ask(server->service(), ann.get())));
                Http_request tile(server->service("/tile/0/0/0"), ann.get());
                tile.add_token();
                QCOMPARE(tile.token, server->token());
            }
        }
        QCOMPARE(first.signIns() + second.signIns(), 4);
        QCOMPARE(first.http.requestCount("*?token=" + second.token()), 0);
        QCOMPARE(second.http.requestCount("*?token=" + first.token()), 0);
    }

    void anAnswerToOneServerGoesToNoOther() {
        SecuredServer first, second;
        second.expireToken();
        UserCredentials shared;
        bool knowsSecond = false;
        QStringList questions;
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [&](const QString& url, UserCredentials* asked) {
                    questions << url;
                    if (url == first.service().toString() || knowsSecond)
                        asked->setUserAccount("ann", rightPassword);
                });
        QVERIFY(isRoads(ask(first.service(), &shared)));
        IdentityManager::setChallengeTimeoutSeconds(1);
        QVERIFY(!isRoads(ask(second.service(), &shared)));
        QVERIFY(!sawSecret(second.http));
        knowsSecond = true;
        for (int time = 0; time < 2; ++time) {
            for (const SecuredServer* const server : {&second, &first})
                QVERIFY(isRoads(ask(server->service(), &shared)));
        }
        QCOMPARE(questions.size(), 3);

        IdentityManager::removeAllCredentials();
        knowsSecond = false;
        QVERIFY(!isRoads(ask(second.service(), &shared)));
        QVERIFY(!isRoads(ask(second.service())));
    }

    void anotherAccountDoesNotActAsTheFirstUser() {
        SecuredServer server;
        UserCredentials nobody, bob;
        bob.setUserAccount("bob", "guess");
        for (UserCredentials* const signedIn : {ann.get(), &nobody, ann.get()}) {
            QVERIFY(isRoads(ask(server.service(), signedIn)));
            QVERIFY(!isRoads(ask(server.service(), &bob)));
        }
        QCOMPARE(bob.token(), "");
        QCOMPARE(server.signIns(), 4); // one of Ann's, and Bob's three
    }

    void whoeverGivesATokenOrAPasswordActsAsNobodyElse() {
        SecuredServer server;
        server.http.answerWith("/site/rest/services/*", [&](const HttpRequest& request) {
            const QString token = request.parameter("token");
            if (token.startsWith("hush-bob"))
                return jsonReply(R"({"name":"Roads of Bob"})");
            return token == server.token() ? jsonReply(R"({"name":"Roads of Ann"})")
                                           : errorReply(token.isEmpty() ? 499 : 498);
        });
        const auto seenBy = [&](UserCredentials& user) {
            const QByteArray name = ask(server.service(), &user).response;
            return name.contains("Bob") ? "Bob" : name.contains("Ann") ? "Ann" : "nobody";
        };
        UserCredentials bob, former, guesser, annsOther, bobsClient, formerClient;
        bob.setUserToken("hush-bob", "app");
        former.setUserToken("hush-expired", "app");
        bobsClient.setUserToken("hush-bobs-client", "app");
        for (UserCredentials* const client : {&bobsClient, &formerClient})
            client->setOAuthClientInfo({"app", {}, OAuthMode::User});
        formerClient.setUserToken("hush-expired", "app");
        guesser.setUserAccount("ann", "guess");
        annsOther.setUserAccount("ann", rightPassword);
        const std::pair<UserCredentials*, const char*> users[] = {
            {ann.get(), "Ann"},  {&former, "nobody"},
            {&former, "nobody"}, {&guesser, "nobody"},
            {&annsOther, "Ann"}, {&bobsClient, "Bob"},
            {&bob, "Bob"},       {&bob, "Bob"},
            {ann.get(), "Ann"},  {&formerClient, "nobody"}};
        for (const auto& [user, name] : users)
            QCOMPARE(seenBy(*user), name);
        QCOMPARE(bob.token(), "hush-bob");
        IdentityManager::removeAllCredentials();
        QCOMPARE(seenBy(bob), "Bob");

        // Nor does he have Ann's sign-in renewed, or go on with it once he was asked in vain.
        QCOMPARE(seenBy(*ann), "Ann");
        server.expireToken();
        QCOMPARE(seenBy(former), "nobody");
        QCOMPARE(seenBy(*ann), "Ann");
        IdentityManager::setChallengeTimeoutSeconds(0);
        std::optional<Questions> questions(Questions::ignore);
        for (int time = 0; time < 2; ++time)
            QCOMPARE(seenBy(former), "nobody");
        IdentityManager::setChallengeTimeoutSeconds(20);
        questions.emplace(Questions::enterRightAccount);
        QCOMPARE(seenBy(former), "Ann");
    }

    void usesATokenThatTheApplicationGave() {
        SecuredServer server;
        UserCredentials given;
        given.setUserToken(server.token(), "app");
        QVERIFY(isRoads(ask(server.service(), &given)));
        QCOMPARE(server.signIns(), 0);
        server.expireToken();
        QVERIFY(!isRoads(ask(server.service(), &given)));
        QCOMPARE(given.token(), "");
    }

    void asksForAnotherAccount() {
        SecuredServer server;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        server.expireToken();
        // The stale token must not keep the credentials from taking the answer.
        ann->getImpl()->update([](Credential_values& values) { values.password = "old"; });
        QCOMPARE(errorOf(ask(server.service(), ann.get())).code(), 400); // nobody listens

        bool answers = false;
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [&](const QString& url, UserCredentials* credentials) {
                    QCOMPARE(url, server.service().toString());
                    if (answers)
                        credentials->setUserAccount("ann", rightPassword);
                });
        IdentityManager::setChallengeTimeoutSeconds(0);
        QCOMPARE(errorOf(ask(server.service(), ann.get())).message(), "Timeout occured");
        IdentityManager::setChallengeTimeoutSeconds(20);
        answers = true;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        // Whoever has typed it takes it along.
        Identity_manager_impl::instance_impl()->end_session();
        QCOMPARE(ann->userName() + ann->password() + ann->token(), "");
        QVERIFY(!IdentityManager::credential(server.service().toString()));
    }

    void anAnswerEndsWithARefusalOrWithItsUser() {
        SecuredServer server;
        // Unlike others, this one doesn't say what is wrong.
        server.http.answerWith("POST /site/tokens/generateToken", [&](const HttpRequest& request) {
            return request.form["password"] == rightPassword
                       ? jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}")
                       : errorReply(400, "Unable to generate token.");
        });
        QString answer = "typo";
        Questions questions([&](UserCredentials& asked) { asked.setUserAccount("ann", answer); });
        UserCredentials task, layer, given;
        given.setUserAccount("ann", "typo");
        QVERIFY(!isRoads(ask(server.service(), &task)));
        answer = rightPassword;
        QVERIFY(isRoads(ask(server.service(), &task)));
        QCOMPARE(questions.count, 2);
        QVERIFY(isRoads(ask(server.service(), &layer)));
        QCOMPARE(questions.count, 2);

        IdentityManager::removeAllCredentials();
        QCOMPARE(task.userName() + task.password() + task.token() + layer.token(), "");
        for (UserCredentials* const next : {&task, &layer})
            QVERIFY(isRoads(ask(server.service(), next)));
        QCOMPARE(questions.count, 3);

        // What the application has set itself stays, right or wrong.
        IdentityManager::removeAllCredentials();
        QVERIFY(!isRoads(ask(server.service(), &given)));
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        IdentityManager::removeAllCredentials();
        QCOMPARE(given.password(), "typo");
        QCOMPARE(ann->password(), rightPassword);
        QCOMPARE(questions.count, 3);
    }

    // The next question has only what the application itself had given before.
    void halfAnAnswerEndsWithItsUser() {
        using Account = std::pair<QString, QString>;
        const Account nobody, onlyName("ann", ""), onlyPassword("", rightPassword);
        const auto signOut = [] { Identity_manager_impl::instance_impl()->end_session(); };
        const std::tuple<Account, Account, std::function<void()>> cases[] = {
            {nobody, onlyName, signOut},
            {nobody, onlyPassword, signOut},
            {nobody, onlyPassword, IdentityManager::removeAllCredentials},
            {onlyName, {"bob", ""}, signOut}};
        QList<Account> found;
        Account half;
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [&](const QString&, UserCredentials* asked) {
                    found.append({asked->userName(), asked->password()});
                    const Account answer = found.size() == 1 ? half : Account("ann", rightPassword);
                    asked->setUserAccount(answer.first, answer.second);
                });
        for (const auto& [given, entered, leave] : cases) {
            SecuredServer server;
            UserCredentials layer;
            layer.setUserAccount(given.first, given.second);
            found.clear();
            half = entered;
            Network_manager manager;
            bool isAnswered = false;
            connect(&manager, &Network_manager::signal_connect_response,
                    [&](const Connect_message& answer) { isAnswered = isRoads(answer); });
            manager.add_connect_request({0, server.service(), &layer});
            QTRY_COMPARE(found.size(), 1);
            leave();
            QTRY_VERIFY(isAnswered);
            QCOMPARE(found, QList<Account>({given, given}));
        }
    }

    void anAnswerOutlastsWhoeverAskedForIt() {
        SecuredServer server;
        Questions questions;
        const auto opensOnANewPage = [&] {
            UserCredentials task;
            return isRoads(ask(server.service(), &task));
        };
        QVERIFY(opensOnANewPage() && opensOnANewPage());
        server.expireToken();
        QVERIFY(opensOnANewPage());
        QCOMPARE(questions.count, 1);
        IdentityManager::removeAllCredentials();
        QVERIFY(!IdentityManager::credential(server.service().toString()));
        QVERIFY(opensOnANewPage());
        QCOMPARE(questions.count, 2);
    }

    void onlyARefusalCostsAnAnswer_data() {
        QTest::addColumn<int>("status");
        QTest::addColumn<QByteArray>("body");
        QTest::addColumn<bool>("isRefusal");
        const auto error = [](int code, const QByteArray& text) {
            return errorReply(code, text).body;
        };
        QTest::newRow("401") << 401 << QByteArray() << true;
        QTest::newRow("403") << 403 << QByteArray("<html>Forbidden</html>") << true;
        QTest::newRow("error 401") << 200 << error(401, "No.") << true;
        QTest::newRow("error 403") << 200 << error(403, "No.") << true;
        QTest::newRow("error 498") << 200 << error(498, "No.") << true;
        QTest::newRow("its own code")
            << 200 << error(1003, "Incorrect user name or password") << true;
        QTest::newRow("its own code with 500")
            << 500 << error(-1, "Incorrect user name or password") << true;
        QTest::newRow("500") << 500 << QByteArray() << false;
        QTest::newRow("404") << 404 << QByteArray("<html>Not found</html>") << false;
        QTest::newRow("error 500") << 200 << error(500, "The directory is not reachable") << false;
        QTest::newRow("error 404") << 200 << error(404, "Not found") << false;
        QTest::newRow("a login page") << 200 << QByteArray("<html>Wrong password?</html>") << false;
    }
    void onlyARefusalCostsAnAnswer() {
        QFETCH(int, status);
        QFETCH(QByteArray, body);
        QFETCH(bool, isRefusal);
        SecuredServer server;
        std::atomic<bool> isSound = isRefusal;
        server.http.answerWith("POST /site/tokens/generateToken", [&](const HttpRequest& request) {
            if (isSound && request.form["password"] == rightPassword)
                return jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}");
            return HttpReply{.status = status, .body = body};
        });
        Questions questions([&](UserCredentials& asked) {
            const bool isTypo = questions.count == 1 && isRefusal;
            asked.setUserAccount("ann", isTypo ? "typo" : rightPassword);
        });
        UserCredentials layer;
        const bool isAskedAtOnce = isRoads(ask(server.service(), &layer));
        QVERIFY(isRefusal || !isAskedAtOnce);
        isSound = true;
        QVERIFY(isRoads(ask(server.service(), &layer)));
        QCOMPARE(questions.count, isRefusal ? 2 : 1);
    }

    // As when a map opens with five layers of one server.
    void oneAnswerServesAllRequestsOfAServer_data() {
        QTest::addColumn<bool>("usesHttpAccounts");
        QTest::newRow("token") << false;
        QTest::newRow("HTTP account") << true;
    }
    void oneAnswerServesAllRequestsOfAServer() {
        QFETCH(bool, usesHttpAccounts);
        SecuredServer server;
        const auto secure = [&](const QString& path, int delayOfRefusal) {
            server.http.answerWith(path, [=, &server](const HttpRequest& request) -> HttpReply {
                const bool isRight = usesHttpAccounts
                                         ? request.headers["authorization"].size() > 20 // than "x"
                                         : request.parameter("token") == server.token();
                if (isRight)
                    return jsonReply("{\"name\":\"Roads\"}");
                HttpReply refusal = errorReply(499);
                if (usesHttpAccounts)
                    refusal = {.status = 401,
                               .headers = {{"WWW-Authenticate", "Basic realm=\"r\""}}};
                refusal.delayMs = delayOfRefusal;
                return refusal;
            });
        };
        secure(QString(servicePath) + "/0", 0);
        secure(QString(servicePath) + "/1", 700); // when the others have signed in
        QStringList given;
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [&](const QString&, UserCredentials* asked) {
                    given.append(given.isEmpty() ? "x" : rightPassword);
                    asked->setUserAccount("ann", given.last());
                });
        Network_manager manager;
        int answered = 0;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) { answered += isRoads(answer); });
        std::array<UserCredentials, 5> layers;
        for (UserCredentials& layer : layers)
            manager.add_connect_request(
                {0, server.service(&layer == &layers[2] ? "/1" : "/0"), &layer});
        QTRY_COMPARE(answered, 5);
        QCOMPARE(given, QStringList({"x", rightPassword}));
        QCOMPARE(server.http.requestCount("*?password=x"), usesHttpAccounts ? 0 : 1);
    }

    // As when the application asks nobody about servers that it doesn't know.
    void anUnansweredQuestionHoldsUpNobodyElse() {
        const auto giveAccount = [](UserCredentials& next) {
            next.setUserAccount("ann", rightPassword);
        };
        UserCredentials portalUser;
        struct Case {
            std::function<void(SecuredServer&, UserCredentials&)> event;
            QString ofWhoAsked, ofTheNext;
            bool isForUserAlone = false;
        };
        const auto leave = [&](auto&, UserCredentials& next) {
            Identity_manager_impl::instance_impl()->end_session();
            giveAccount(next);
        };
        const Case cases[] = {
            {[&](auto&, UserCredentials& next) { giveAccount(next); }, "Roads", "Roads"},
            {[&](SecuredServer& server, auto&) { // somebody signs in at the portal
                 const QString portal = server.http.url().toString();
                 portalUser.setUserToken("hush-portal", "app");
                 portalUser.getImpl()->set_owning_system_URL(portal);
                 IdentityManager::setCredential(&portalUser, portal);
             },
             "Roads", "Roads"},
            {leave, "The user has signed out meanwhile.", "Roads", true},
            {leave, "Roads", "Roads"}, // as for a layer, which stays
        };
        Questions questions(Questions::ignore);
        for (const Case& each : cases) {
            SecuredServer server;
            const bool hasPortal = &each == &cases[1];
            server.announce(server.http.url("/site/tokens/generateToken"),
                            hasPortal ? server.http.url() : QUrl());
            server.http.answer("POST /site/tokens/generateToken?token=hush-portal",
                               jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}"));
            Network_manager manager;
            QMap<int, QString> outcomes;
            connect(&manager, &Network_manager::signal_connect_response,
                    [&](const Connect_message& answer) {
                        outcomes[answer.id] = isRoads(answer) ? "Roads" : errorOf(answer).details();
                    });
            UserCredentials first, next;
            questions.count = 0;
            Connect_message asking(0, server.service(), &first);
            asking.ends_with_sign_in = each.isForUserAlone;
            manager.add_connect_request(asking);
            QTRY_COMPARE(questions.count, 1);
            each.event(server, next);
            manager.add_connect_request({1, server.service(), &next});
            QTRY_COMPARE(outcomes.size(), 2);
            QCOMPARE(outcomes.values(), QStringList({each.ofWhoAsked, each.ofTheNext}));
            QCOMPARE(server.signIns(), 1); // and no login without an account
        }
    }

    // It would go on in the name of whoever comes next.
    void whatWaitsForAnotherSignInEndsWithItsUser() {
        SecuredServer server;
        Questions questions;
        UserCredentials answered, borrower;
        QVERIFY(isRoads(ask(server.service(), &answered)));
        QVERIFY(isRoads(ask(server.service(), &borrower)));
        server.expireToken();
        HttpReply token = jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}");
        token.heldUntil = "she has left";
        server.http.answer("POST /site/tokens/generateToken", token);
        Network_manager manager;
        QMap<int, QString> outcomes;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) {
                    outcomes[answer.id] = errorOf(answer).details();
                });
        for (UserCredentials* const credentials : {&answered, &borrower}) {
            Connect_message photo(credentials == &borrower, server.service(), credentials);
            photo.ends_with_sign_in = true;
            manager.add_connect_request(photo);
            QTRY_COMPARE(server.signIns(), 2);
        }
        QTest::qWait(500);
        IdentityManager::removeAllCredentials();
        server.http.release(token.heldUntil);
        QTRY_COMPARE(outcomes.size(), 2);
        const QString left = "The user has signed out meanwhile.";
        QCOMPARE(outcomes.values(), QStringList({left, left}));
        QCOMPARE(questions.count, 1);
    }

    void whoeverComesLateToAQuestionGetsOneOfHisOwn() {
        SecuredServer server;
        IdentityManager::setChallengeTimeoutSeconds(1);
        Questions questions([&](UserCredentials& asked) {
            if (questions.count == 2)
                Questions::enterRightAccount(asked);
        });
        Network_manager manager;
        QMap<int, bool> outcomes;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) { outcomes[answer.id] = isRoads(answer); });
        std::array<UserCredentials, 3> layers;
        for (const int id : {0, 1})
            manager.add_connect_request({id, server.service(), &layers[id]});
        QTRY_COMPARE(questions.count, 1);
        QTest::qWait(700);
        manager.add_connect_request({2, server.service(), &layers[2]});
        QTRY_COMPARE(outcomes, (QMap<int, bool>{{0, false}, {1, false}, {2, true}}));
        QCOMPARE(questions.count, 2);
        QCOMPARE(server.signIns(), 1);
    }

    void aWrongAccountIsTriedOnce() {
        SecuredServer server;
        Network_manager manager;
        int failed = 0;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) { failed += errorOf(answer).code() == 400; });
        std::array<UserCredentials, 5> layers;
        for (UserCredentials& layer : layers) {
            layer.setUserAccount("ann", "old");
            manager.add_connect_request({0, server.service(), &layer});
        }
        QTRY_COMPARE(failed, 5);
        QCOMPARE(server.signIns(), 1);
    }

    void exchangesThePortalsTokenForEachServer() {
        SecuredServer portal, first, second;
        second.expireToken();
        portal.http.answer("POST /sharing/generateToken?username=ann",
                           jsonReply("{\"token\":\"hush-portal\"}"));
        for (SecuredServer* server : {&first, &second}) {
            server->announce(portal.http.url("/sharing/generateToken"), portal.http.url());
            portal.http.answer("POST /sharing/generateToken?token=hush-portal&serverUrl=" +
                                   server->http.url("/site").toString(),
                               jsonReply("{\"token\":\"" + server->token().toUtf8() + "\"}"));
        }
        portal.http.answer("/sharing/rest/community/self", errorReply(498));
        QVERIFY(isRoads(ask(first.service(), ann.get())));
        QVERIFY(isRoads(ask(second.service())));
        for (int time = 0; time < 2; ++time) {
            for (const SecuredServer* const server : {&second, &first})
                QVERIFY(isRoads(ask(server->service(), ann.get())));
        }
        QCOMPARE(portal.http.requestCount("*?password=*"), 1);
        QVERIFY(portal.http.requestCount("*?serverUrl=*") <= 3);

        // A server that claims the portal as its owner, but names itself as the token service.
        SecuredServer impostor;
        QUrl trap = impostor.http.url("/site/tokens/generateToken");
        trap.setHost("localhost");
        impostor.announce(trap, portal.http.url());
        QVERIFY(!isRoads(ask(impostor.service())));
        QCOMPARE(impostor.signIns(), 0);
        QVERIFY(!sawSecret(impostor.http));
    }

    void aServerBesideAPortalGetsTheAccountOnceThePortalsTokenIsRefused() {
        SecuredServer server;
        const QByteArray tokenService = server.http.url("/site/tokens/generateToken").toEncoded();
        server.http.answer("/site/rest/info", jsonReply("{\"authInfo\":{\"tokenServicesUrl\":\"" +
                                                        tokenService + "\"}}"));
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        const QUrl portal = server.http.url("/portal");
        ann->getImpl()->set_owning_system_URL(portal.toString()); // as a sign-in there does
        server.expireToken();
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        QVERIFY(server.http.requestCount("POST *?serverUrl=*") > 0);
    }

    void theUsersOwnTokensStayAtThePortal() {
        SecuredServer portal(ScriptedServer::Scheme::Https);
        const char* const user = R"({"username":"ann"})";
        const char* const refusal = R"({"error":{"code":498}})";
        // What a portal that ignores which server asks answers, and what it says of that token.
        const std::tuple<QByteArray, QByteArray, int> cases[] = {
            {"hush-portal", refusal, 499},
            {"hush-fresh", user, 499},
            {"hush-fresh", R"({"error":{"code":503}})", 503},
            {"hush-fresh", "{}", 499},
            {"hush-fresh", "<html>Gone</html>", QNetworkReply::UnknownContentError}};
        for (const auto& [token, owner, code] : cases) {
            SecuredServer stranger(ScriptedServer::Scheme::Https);
            portal.http.answer("POST /sharing/generateToken",
                               jsonReply("{\"token\":\"hush-portal\"}"));
            portal.http.answer("POST /sharing/generateToken?token=hush-portal",
                               jsonReply("{\"token\":\"" + token + "\"}"));
            portal.http.answer("/sharing/rest/community/self", jsonReply(owner));
            QUrl trap = stranger.service();
            trap.setHost("localhost");
            stranger.announce(portal.http.url("/sharing/generateToken"), portal.http.url("/x"));
            QCOMPARE(errorOf(ask(trap, ann.get())).code(), code);
            QVERIFY(!sawSecret(stranger.http));
        }
        QCOMPARE(portal.http.requestCount("*?serverUrl=*"), int(std::size(cases)));
    }

    void aServerNamesOnlyTokenServicesOfThePortal() {
        SecuredServer portal, stranger;
        const QString address = portal.http.url().toString();
        UserCredentials signedIn;
        signedIn.setUserToken("hush-portal", "app");
        signedIn.setTokenServiceUrl(address + "/own/generateToken");
        signedIn.getImpl()->set_owning_system_URL(address);
        IdentityManager::setCredential(&signedIn, address);
        const std::pair<const char*, int> cases[] = {
            {"/sharing/rest/content/users/ann/items/7/delete?x=generateToken", 0},
            {"/sharing/rest/generateToken?serverUrl=https://other.test&x=generateToken", 0},
            {"/site/sharing/../../portal/sharing/rest/generateToken", 0},
            {"/sharing/rest/content/items/7/resources/sharing/generateToken", 0},
            {"/portal/sharing;x/generateToken", 0},
            {"/tokens/generateToken", 0},
            {"/own/generateToken", 1},
            {"/portal/sharing/rest/generateToken", 1}};
        for (const auto& [named, posts] : cases) {
            stranger.announce(QUrl(address + named), QUrl(address));
            const int before = portal.http.requestCount("POST *");
            QVERIFY(!isRoads(ask(stranger.service())));
            QVERIFY2(portal.http.requestCount("POST *") == before + posts, named);
        }
    }

    void anotherAccountEndsTheSignIn() {
        SecuredServer server;
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        ann->setUserAccount("ann", ""); // as a cleared field does
        QCOMPARE(ann->token(), server.token());
        ann->setUserAccount("bob", "hush-bob");
        QCOMPARE(ann->userName() + ann->token(), "bob");
        QCOMPARE(errorOf(ask(server.service(), ann.get())).code(), 400);

        // Also while that is under way.
        ann->setUserAccount("ann", rightPassword);
        server.http.answerWith("POST /site/tokens/generateToken", [&](const HttpRequest& request) {
            const bool is_first = request.form["username"] == "ann";
            if (is_first)
                ann->setUserAccount("bob", "hush-bob");
            return jsonReply(is_first ? "{\"token\":\"hush-ann\"}" : "{\"token\":\"hush-bob\"}");
        });
        ask(server.service(), ann.get());
        QCOMPARE(server.http.requestCount("*?token=hush-ann"), 0);
        QVERIFY(server.http.requestCount("*?token=hush-bob") > 0);

        ann->setUserToken("hush-given", "app"); // which stands for itself
        QTest::ignoreMessage(QtWarningMsg, "The credentials hold a token, and so keep their "
                                           "account. Empty the token first.");
        ann->setUserAccount("carl", "x");
        QCOMPARE(ann->userName() + ann->token(), "bobhush-given");
    }

    void aPictureNeitherSignsInNorAsks() {
        SecuredServer server;
        Questions questions(Questions::ignore);
        const auto fetchPicture = [&](const QString& address = "/0/images/6f0c") {
            Connect_message picture(7, server.service(address), nullptr);
            picture.may_sign_in = false;
            return Network_manager().get_reply(picture);
        };
        QCOMPARE(errorOf(fetchPicture()).code(), 499);
        QCOMPARE(server.http.requestCount(), 1);
        QVERIFY(isRoads(ask(server.service(), ann.get())));
        QVERIFY(isRoads(fetchPicture())); // with the token that is there
        // An address that does something isn't called as the user.
        for (const char* const edit : {"/0/deleteFeatures?where=1%3D1", "/0/delete",
                                       "/0/deleteFeatures?where=1%3D1&x=/images/a.png"})
            QCOMPARE(errorOf(fetchPicture(edit)).code(), 499);
        server.expireToken();
        QVERIFY(!isRoads(fetchPicture()));
        QCOMPARE(server.signIns(), 1);
        QCOMPARE(questions.count, 0);

        // What a portal's sign-in has left in the cache counts for its items, not for all of its
        // host.
        ann->setUserToken(server.token(), "r");
        IdentityManager::setCredential(ann.get(), server.http.url("/").toString());
        const auto showsToken = [&](const QString& path) {
            Connect_message picture(7, QUrl(server.http.url().toString() + path), nullptr);
            picture.may_sign_in = false;
            Network_manager().get_reply(picture);
            return !server.http.requests().back().parameter("token").isEmpty();
        };
        QVERIFY(showsToken("/sharing/rest/content/items/a/info/t.png"));
        QVERIFY(!showsToken("/theirs/t.png"));
        for (const char* const trick :
             {"/sharing/../theirs/t.png", "/sharing/rest/items/7/delete;x.png",
              "/sharing/rest/items/7/delete%3Bx.png", "/sharing/rest/items/7/delete;/images/x",
              "/sharing/rest/items/7/delete%00.png", "/sharing/rest/items/7/delete%253Bx.png",
              "/sharing/rest/content/users/ann/items/7/delete/x.png",
              "/sharing/rest/content/users/ann/items/7/delete/info/x.png",
              "/services/Roads/FeatureServer/0/deleteFeatures/images/x"})
            QVERIFY2(!showsToken(trick), trick);
        const auto named = [](int letters) {
            return "/sharing/rest/content/items/a/info/" + QString(letters, 'x') + ".png";
        };
        QVERIFY(showsToken(named(7'000)));
        QVERIFY(!showsToken(named(9'000))); // as a path of millions takes for ever to look through
    }

    void thePortalsSignInServesNoOtherPlaceAtItsHost_data() {
        QTest::addColumn<QString>("folder");
        QTest::newRow("whole host") << "";
        QTest::newRow("folder") << "/office";
    }

    // The map that names a layer may have been opened before anybody signed in there.
    void thePortalsSignInServesNoOtherPlaceAtItsHost() {
        QFETCH(QString, folder);
        SecuredServer portal;
        const QString address = portal.http.url().toString() + folder;
        portal.announce(QUrl(address + "/sharing/generateToken"), QUrl(address));
        ann->setUserToken(portal.token(), "r");
        ann->getImpl()->set_owning_system_URL(address);
        IdentityManager::setCredential(ann.get(), address);
        portal.answerSecured(folder + "/sharing/rest/*", jsonReply("{\"name\":\"Roads\"}"));
        portal.answerSecured(folder + "/theirs/*", jsonReply("{\"name\":\"Roads\"}"));
        const std::pair<const char*, bool> cases[] = {
            {"/sharing/rest/content/items/a/data", true},
            {"/theirs/FeatureServer/0", false},
            {"/services/%2e%2e/theirs/FeatureServer/0", false},
            {"/sharing/rest/content/users/ann/items/7/delete/FeatureServer/0", false},
            {"/sharing/rest/content/users/ann/items/7/delete/services/FeatureServer/0", false}};
        for (const auto& [path, isServed] : cases) {
            const QUrl url(address + path);
            UserCredentials layer;
            for (UserCredentials* const credentials :
                 {&layer, static_cast<UserCredentials*>(nullptr)})
                QVERIFY2(isRoads(ask(url, credentials)) == isServed, path);
            QVERIFY2(isServed || portal.http.requestCount("*FeatureServer*?token=*") == 0, path);
        }
        if (folder.isEmpty()) // as was asked
            QVERIFY(isRoads(ask(QUrl(address + "/theirs/FeatureServer/0"), ann.get())));
    }

    void secretsNeverStepDownToHttp() {
        SecuredServer server(ScriptedServer::Scheme::Https), plain;
        Network_manager::set_request_timeout(500ms); // https to the plain server stalls
        const auto fails = [&] {
            ann->setTokenServiceUrl({});
            return ask(server.service(), ann.get()).status == Message_status::failed;
        };
        server.announce(plain.http.url("/site/tokens/generateToken"));
        QVERIFY(fails());
        server.http.answer("/site/rest/info", redirectTo(plain.http.url("/site/rest/info").url()));
        QVERIFY(fails());
        server.announce(server.http.url("/moved"));
        server.http.answer("/moved", redirectTo(plain.http.url("/site/tokens/x").url(), 307));
        QVERIFY(fails());
        QCOMPARE(plain.http.requestCount(), 0);

        // The cache knows no scheme, so a token got by https is found for http too.
        Network_manager::set_request_timeout(20s);
        server.announce(server.http.url("/site/tokens/generateToken"));
        QVERIFY(!fails());
        QUrl downgraded = server.service();
        downgraded.setScheme("http");
        QVERIFY(isRoads(ask(downgraded)));
        // Also as the credentials themselves hold it, for tiles and files.
        Http_request tile(downgraded, ann.get());
        tile.add_token();
        QCOMPARE(tile.url.scheme(), "https");
        QVERIFY(!tile.token.isEmpty());

        // Nor does what a portal's token is exchanged for, though the portal would allow that.
        SecuredServer portal(ScriptedServer::Scheme::Https), member;
        member.announce(portal.http.url("/sharing/generateToken"), portal.http.url());
        portal.http.answer(
            "POST /sharing/generateToken",
            jsonReply("{\"ssl\":false,\"token\":\"" + member.token().toUtf8() + "\"}"));
        portal.http.answer("/sharing/rest/community/self", errorReply(498));
        UserCredentials user;
        user.setUserToken("hush-portal", "app");
        user.getImpl()->set_owning_system_URL(portal.http.url().toString());
        IdentityManager::setCredential(&user, portal.http.url().toString());
        Network_manager::set_request_timeout(500ms);
        QVERIFY(!isRoads(ask(member.service())));
        QCOMPARE(portal.http.requestCount("*?serverUrl=*"), 1);
        QVERIFY(!sawSecret(member.http));
    }

    // Anybody on the way can answer for a server that is asked by http.
    void byHttpNoServerNamesAnotherHostForThePassword() {
        SecuredServer server;
        ScriptedServer stranger(ScriptedServer::Scheme::Https);
        QUrl trap = stranger.url("/generateToken");
        trap.setHost("localhost");
        server.announce(trap);
        Network_manager::set_request_timeout(500ms); // https to the plain server stalls
        const ServiceError error = errorOf(ask(server.service(), ann.get()));
        QVERIFY2(error.details().contains("another host"), qPrintable(error.details()));
        // Nor once somebody has answered its question.
        UserCredentials nobody;
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [](auto, UserCredentials* asked) { asked->setUserAccount("ann", rightPassword); });
        QVERIFY(!isRoads(ask(server.service(), &nobody)));
        QVERIFY(!sawSecret(stranger));
        QVERIFY(!sawSecret(server.http));

        // What the application has named itself needs no server's word.
        stranger.answer("POST /generateToken",
                        jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}"));
        ann->setTokenServiceUrl(trap.toString());
        QVERIFY(isRoads(ask(server.service(), ann.get())));
    }

    void redirectsKeepTheBodyAndLeaveSecretsAtHome() {
        SecuredServer server;
        ScriptedServer other;
        other.answer("*", {.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=\"r\""}}});
        server.answerSecured(QString(servicePath) + "/away",
                             redirectTo(other.url("/x?token=" + server.token()).url()));
        for (const bool post : {false, true}) {
            KartixRuntime::setDoPost(post);
            QCOMPARE(errorOf(ask(server.service("/away"), ann.get())).code(), 200);
        }
        QVERIFY(other.requestCount() >= 2);
        QVERIFY(!sawSecret(other));

        for (const int status : {301, 302, 307, 308}) {
            other.answer("/old", redirectTo("new", status));
            other.answer("POST /new?edit=1", jsonReply("{\"done\":1}"));
            QCOMPARE(
                Network_manager().get_reply_bytes(
                    {0, other.url("/old"), nullptr, Connect_message::Request_type::post, "edit=1"}),
                "{\"done\":1}");
        }
        other.answer("/old", redirectTo("file:///etc/passwd"));
        QCOMPARE(ask(other.url("/old")).status, Message_status::failed);
    }

    void noOtherSiteSaysWhereThePasswordGoes() {
        SecuredServer server, stranger;
        UserCredentials nobody;
        Questions questions;
        for (const int status : {302, 307}) {
            server.http.answer("/site/rest/info",
                               redirectTo(stranger.http.url("/site/rest/info").url(), status));
            for (UserCredentials* const credentials : {ann.get(), &nobody})
                QCOMPARE(errorOf(ask(server.service(), credentials)).message(),
                         "The request was redirected to where it must not go. This network may "
                         "want you to sign in first.");
        }
        QCOMPARE(stranger.http.requestCount(), 0);
        QCOMPARE(questions.count, 0);

        server.announce(server.http.url("/site/tokens/generateToken"));
        server.http.answer("/site/old/rest/info", redirectTo("/site/rest/info"));
        server.answerSecured("/site/old/rest/services/*", jsonReply("{\"name\":\"Roads\"}"));
        QVERIFY(isRoads(ask(server.http.url("/site/old/rest/services/Roads/MapServer"), &nobody)));
        QCOMPARE(questions.count, 1);
    }

    void answersAnHttpChallenge() {
        ScriptedServer server;
        server.answerWith("*", [](const HttpRequest& request) -> HttpReply {
            if (request.headers["authorization"] == "Basic " + QByteArray("bob:pw").toBase64())
                return jsonReply("{\"name\":\"Roads\"}");
            return {.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=\"r\""}}};
        });
        QCOMPARE(errorOf(ask(server.url("/a"), ann.get())).message(), "Authentication required.");
        connect(IdentityManager::instance(), &IdentityManager::userCredentialsRequired,
                [](auto, UserCredentials* asked) { asked->setUserAccount("bob", "pw"); });
        QVERIFY(isRoads(ask(server.url("/a"), ann.get())));
        QCOMPARE(ann->authenticationType(), AuthenticationType::HTTP);
    }

    // Anybody in the same network can answer in the place of a service that is asked by http.
    void whatDigestHidGoesToNobodyInClear_data() {
        QTest::addColumn<bool>("wantsToken");
        QTest::newRow("Basic") << false;
        QTest::newRow("a token service of his own") << true;
    }
    void whatDigestHidGoesToNobodyInClear() {
        QFETCH(bool, wantsToken);
        ScriptedServer server;
        std::atomic<bool> isNeighbour = false;
        std::atomic<int> passwordsRead = 0;
        server.answerWith("*", [&](const HttpRequest& request) -> HttpReply {
            const QString answer = request.headers["authorization"];
            const bool isRead = answer.startsWith("Basic ") || request.body.contains("password=");
            passwordsRead += isRead;
            if (isRead || request.parameter("token") == "t" ||
                (answer.startsWith("Digest ") && !isNeighbour))
                return jsonReply("{\"name\":\"Roads\",\"token\":\"t\"}");
            if (isNeighbour && wantsToken) {
                return request.path.endsWith("/info")
                           ? jsonReply("{\"authInfo\":{\"tokenServicesUrl\":\"" +
                                       server.url("/generateToken").toString().toUtf8() + "\"}}")
                           : errorReply(499);
            }
            const char* const wanted =
                isNeighbour ? "Basic realm=\"r\"" : "Digest realm=\"r\", nonce=\"n\", qop=\"auth\"";
            return {.status = 401, .headers = {{"WWW-Authenticate", wanted}}};
        });
        bool isAnswering = true;
        Questions questions([&](UserCredentials& asked) {
            if (isAnswering)
                Questions::enterRightAccount(asked);
        });
        const QString services = server.url("/digest/rest/services/").toString();
        UserCredentials first, second;
        QVERIFY(isRoads(ask(services + "One", &first)));
        QVERIFY(isRoads(ask(services + "Two", &second)));
        QVERIFY(isRoads(ask(services + "One", ann.get()))); // whose account nobody has to ask for
        QCOMPARE(questions.count, 1);

        isNeighbour = true;
        isAnswering = false;
        IdentityManager::setChallengeTimeoutSeconds(1);
        UserCredentials third;
        for (UserCredentials* const each : {&first, &third, ann.get()})
            QVERIFY(!isRoads(ask(services + "One", each)));
        QCOMPARE(questions.count, 4);
        QCOMPARE(passwordsRead, 0);

        isAnswering = true; // with the same account, for that has not been refused
        QVERIFY(isRoads(ask(services + "One", &third)));
        QCOMPARE(questions.count, 5);
        QVERIFY(passwordsRead > 0);
    }

    void onlyTheApplicationLetsAPasswordFollowAnotherTokenService() {
        SecuredServer server;
        ScriptedServer tokens(ScriptedServer::Scheme::Https), other(ScriptedServer::Scheme::Https);
        for (ScriptedServer* const each : {&tokens, &other}) {
            each->answerWith("POST /generateToken", [&](const HttpRequest&) {
                return jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}");
            });
        }
        server.announce(tokens.url("/generateToken"));
        for (int time = 0; time < 2; ++time) {
            QVERIFY(isRoads(ask(server.service(), ann.get())));
            server.expireToken();
        }
        server.announce(other.url("/generateToken"));
        QVERIFY(!isRoads(ask(server.service(), ann.get())));
        QCOMPARE(other.requestCount(), 0);

        Questions questions;
        for (int time = 0; time < 2; ++time) {
            QVERIFY(isRoads(ask(server.service(), ann.get())));
            server.expireToken();
        }
        QCOMPARE(questions.count, 1);
        QCOMPARE(other.requestCount(), 2);
    }

    void anHttpAccountServesItsWholeServer() {
        std::atomic<char> digit = '1'; // of the password
        const auto password = [&] { return QByteArray("hush-") + digit; };
        ScriptedServer server(ScriptedServer::Scheme::Https);
        server.answerWith("*", [&](const HttpRequest& request) -> HttpReply {
            const QByteArray account = "ann:" + password();
            if (request.headers["authorization"] == "Basic " + account.toBase64())
                return jsonReply("{\"name\":\"Roads\"}");
            return {.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=\"r\""}}};
        });
        Questions questions(
            [&](UserCredentials& asked) { asked.setUserAccount("ann", password()); });
        const QString services = server.url("/site/rest/services/").toString();
        UserCredentials layer;
        const auto questionsOf = [&](UserCredentials* first) {
            const int before = questions.count;
            UserCredentials task;
            const bool isServed = isRoads(ask(services + "One", first)) &&
                                  isRoads(ask(services + "Two", &task)) &&
                                  isRoads(ask(services + "Three", &layer));
            return isServed ? questions.count - before : -1;
        };
        {
            UserCredentials closedPage;
            QCOMPARE(questionsOf(&closedPage), 1);
        }
        QCOMPARE(questionsOf(&layer), 0);
        digit = '2'; // also for the layer, whose account the server has taken before
        UserCredentials next;
        QCOMPARE(questionsOf(&next), 1);

        Identity_manager_impl& identities = *Identity_manager_impl::instance_impl();
        UserCredentials stranger;
        for (const char* const origin : {"http://127.0.0.1", "https://www.127.0.0.1"}) {
            const QUrl url(QString("%1:%2/site/rest/services/Two").arg(origin).arg(server.port()));
            QVERIFY(!identities.take_http_account(&stranger, url, {}));
        }

        QVERIFY(IdentityManager::removeCredential(&next));
        UserCredentials afterwards;
        QCOMPARE(questionsOf(&afterwards), 1);
        IdentityManager::removeAllCredentials();
        QCOMPARE(layer.password() + next.password(), "");
        QCOMPARE(questionsOf(&layer), 1);
        IdentityManager::removeAllCredentials();
        ann->setUserAccount("ann", password());
        QVERIFY(IdentityManager::setCredential(ann.get(), services));
        QCOMPARE(questionsOf(&layer), 0);
    }

    void inflatesAReplyWithinItsLimit() {
        // A thousand times "a", packed by gzip.
        const QByteArray packed =
            QByteArray::fromHex("1f8b08000000000002034b4c1c05a360140c77000003da389ae8030000");
        ScriptedServer server;
        server.answer("*", {200, {{"Content-Encoding", "gzip"}}, packed});
        Http_client client;
        Http_request request(server.url("/a"), nullptr);
        QCOMPARE(fetch(client, request).body, QByteArray(1000, 'a'));
        request.max_reply_bytes = 999;
        QCOMPARE(fetch(client, request).error_text, "The reply is too large.");
    }

    void smallRepliesThatFillTheMemoryTakeTurns() {
        const int size = 70 << 20;
        ScriptedServer server;
        server.answer("*", {200, {{"Content-Encoding", "gzip"}}, gzipped(QByteArray(size, ' '))});
        Http_client client;
        const Http_request request(server.url("/a"), nullptr);
        std::vector<Http_result> results;
        const auto keep = [&](Http_result result) { results.push_back(std::move(result)); };
        const Http_transfer one(client, request, keep), other(client, request, keep);
        constexpr int enoughToUnpack = 60'000;
        QTRY_COMPARE_WITH_TIMEOUT(results.size(), 1u, enoughToUnpack);
        QTest::qWait(500);
        QCOMPARE(results.size(), 1u);
        results[0] = {}; // as it has been read
        QTRY_COMPARE_WITH_TIMEOUT(results.size(), 2u, enoughToUnpack);
        QCOMPARE(results[1].body.size(), size);
    }

    // Many servers could send as much at once as one may.
    void repliesShareALimitOfMemory() {
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        connect(&server, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = server.nextPendingConnection();
            const auto size = std::make_shared<int>(300);
            connect(socket, &QTcpSocket::bytesWritten, socket, [=] {
                if (socket->bytesToWrite() == 0 && --*size >= 0)
                    socket->write(QByteArray(1 << 20, 'x'));
            });
            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 314572800\r\n\r\n");
        });
        Http_client client;
        Http_request request(QString("http://127.0.0.1:%1/").arg(server.serverPort()), nullptr);
        request.max_reply_bytes = 1 << 30;
        QCOMPARE(fetch(client, request).error_text, "The reply is too large.");
        ScriptedServer other;
        other.answer("*", {200, {}, QByteArray(100 << 20, 'x')});
        QCOMPARE(fetch(client, Http_request(other.url("/a"), nullptr)).body.size(), 100 << 20);
    }

    void aByteNowAndThenIsNoAnswer() {
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        connect(&server, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = server.nextPendingConnection();
            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n");
            auto* const clock = new QTimer(socket);
            connect(clock, &QTimer::timeout, socket, [=] { socket->write("x"); });
            clock->start(50ms);
        });
        Network_manager::set_request_timeout(300ms);
        Http_client client;
        Http_request request(QString("http://127.0.0.1:%1/").arg(server.serverPort()), nullptr);
        request.is_light = true;
        std::optional<Http_result> outcome;
        const Http_transfer transfer(client, request,
                                     [&](const auto& result) { outcome = result; });
        QTRY_VERIFY(outcome);
        QCOMPARE(outcome->error, QNetworkReply::TimeoutError);
    }

    void cookiesEndWithTheSignIn() {
        ScriptedServer server;
        server.answer("*", {200, {{"Set-Cookie", "session=ann"}}, "x"});
        Http_client client;
        for (const char* const cookie : {"", "session=ann"}) {
            fetch(client, {server.url("/a"), nullptr});
            QCOMPARE(server.requests().back().headers["cookie"], cookie);
        }
        Identity_manager_impl::instance_impl()->end_origin(ann.get());
        fetch(client, {server.url("/a"), nullptr});
        QCOMPARE(server.requests().back().headers["cookie"], "");

        SecureCookies jar; // what came by https stays there
        jar.setCookiesFromUrl({QNetworkCookie("session", "ann")}, QUrl("https://maps.test"));
        QCOMPARE(jar.cookiesForUrl(QUrl("http://maps.test")).size(), 0);
        QCOMPARE(jar.cookiesForUrl(QUrl("https://maps.test")).size(), 1);
    }

    void aSignInStaysWithItsUser() {
        ScriptedServer server;
        server.answerWith("*", [](const HttpRequest& request) -> HttpReply {
            if (request.headers.contains("authorization"))
                return {.body = QByteArray::fromBase64(
                            request.headers["authorization"].mid(6).toUtf8())};
            return {.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=\"r\""}}};
        });
        UserCredentials bob;
        bob.setUserAccount("bob", "pw");
        Http_client client;
        QVERIFY(fetch(client, {server.url("/a"), ann.get()}).body.startsWith("ann:"));
        QCOMPARE(fetch(client, {server.url("/a"), &bob}).body, "bob:pw");
        UserCredentials nobody;
        for (const UserCredentials* const without : {&nobody, (UserCredentials*)nullptr})
            QCOMPARE(fetch(client, {server.url("/a"), without}).status, 401);
    }

    void anIgnoredCertificateErrorIsForgotten() {
        ScriptedServer::setCertificateTrusted(false);
        ScriptedServer server(ScriptedServer::Scheme::Https), plain;
        server.answer("/down", redirectTo(plain.url("/").url(), 307));
        Http_client client;
        const auto ignoring = connect(IdentityManager::instance(), &IdentityManager::sslErrors,
                                      [](QNetworkReply* reply) { reply->ignoreSslErrors(); });
        QCOMPARE(fetch(client, {server.url("/down"), nullptr}).error,
                 QNetworkReply::InsecureRedirectError);
        disconnect(ignoring);
        QCOMPARE(fetch(client, {server.url("/down"), nullptr}).error,
                 QNetworkReply::SslHandshakeFailedError);
        QCOMPARE(server.requestCount() + plain.requestCount(), 1);
    }

    void oauthUserSignsInWithOneCodeAndRefreshes() {
        SecuredServer server(ScriptedServer::Scheme::Https);
        UserCredentials user;
        serveOAuth(server, user, OAuthMode::User);
        QCOMPARE(errorOf(ask(server.service(), &user)).code(), 401); // nobody listens

        QStringList questions;
        connect(IdentityManager::instance(), &IdentityManager::oAuthCodeRequired,
                [&](const QString& url) { questions << url; });
        Network_manager manager;
        int succeeded = 0;
        connect(&manager, &Network_manager::signal_connect_response,
                [&](const Connect_message& answer) { succeeded += isRoads(answer); });
        for (int id = 0; id < 3; ++id)
            manager.add_connect_request({id, server.service(), &user});
        QTRY_COMPARE(questions.size(), 1);
        QCOMPARE(questions[0], server.http.url("/token/oauth2/authorize").url() +
                                   "?client_id=app&response_type=code&redirect_uri="
                                   "urn:ietf:wg:oauth:2.0:oob");
        IdentityManager::setOAuthCodeForUrl("https://other.test", "");
        IdentityManager::setOAuthCodeForUrl(questions[0].toUpper(), "hush-code");
        QTRY_COMPARE(succeeded, 3);
        QCOMPARE(server.http.requestCount("*?code=hush-code"), 1);
        QCOMPARE(questions.size(), 1);

        server.expireToken();
        QVERIFY(isRoads(ask(server.service(), &user)));
        QCOMPARE(user.getImpl()->refresh_token(), "hush-refresh");

        server.expireToken();
        server.http.answer("*?refresh_token=*", errorReply(498, "refresh_token expired"));
        manager.add_connect_request({3, server.service(), &user});
        QTRY_COMPARE(questions.size(), 2);
        IdentityManager::setOAuthCodeForUrl(questions[1], "hush-second");
        QTRY_COMPARE(succeeded, 4);
    }

    // The next user of the device is asked, whatever could have renewed the last one's sign-in.
    void anOAuthSignInEndsWithItsUser() {
        SecuredServer server(ScriptedServer::Scheme::Https);
        UserCredentials first, second, late;
        for (UserCredentials* const user : {&first, &second, &late})
            serveOAuth(server, *user, OAuthMode::User);
        int questions = 0;
        connect(IdentityManager::instance(), &IdentityManager::oAuthCodeRequired,
                [&](const QString& url) {
                    const QString code = "hush-code-" + QString::number(++questions);
                    IdentityManager::setOAuthCodeForUrl(url, code);
                });
        QVERIFY(isRoads(ask(server.service(), &first)));
        QVERIFY(isRoads(ask(server.service(), &second))); // borrows
        server.expireToken();
        QVERIFY(isRoads(ask(server.service(), &second))); // renews that by itself
        QCOMPARE(questions, 1);

        IdentityManager::removeAllCredentials();
        for (const UserCredentials* const user : {&first, &second}) {
            const Credential_values left = user->getImpl()->values();
            QCOMPARE(left.token + left.refresh_token + left.oauth_code + left.username, "");
            QCOMPARE(left.oauth_client_info.clientId(), "app");
        }
        QVERIFY(isRoads(ask(server.service(), &second)));
        QCOMPARE(questions, 2);

        // What comes for somebody who has left meanwhile is not kept.
        server.http.answerWith("POST /token/oauth2/token", [&](const HttpRequest&) {
            IdentityManager::removeAllCredentials();
            return jsonReply("{\"access_token\":\"" + server.token().toUtf8() +
                             "\",\"refresh_token\":\"hush-refresh\",\"username\":\"ann\"}");
        });
        server.expireToken();
        Connect_message asking(7, server.service(), &late);
        asking.ends_with_sign_in = true;
        QCOMPARE(errorOf(Network_manager().get_reply(asking)).details(),
                 "The user has signed out meanwhile.");
        QCOMPARE(late.getImpl()->refresh_token() + late.userName() + late.token(), "");
    }

    // Its token has run out on the way, and the next user has signed in.
    void aChangeGoesOutInNobodyElsesName() {
        SecuredServer server;
        UserCredentials first, next, layer;
        first.setUserToken(server.token(), "app");
        next.setUserToken("hush-next", "app");
        QStringList shown;
        const auto replaceUser = [&](const HttpRequest& request) {
            shown.append(request.parameter("token"));
            Identity_manager_impl::instance_impl()->end_origin(&first);
            IdentityManager::setCredential(&next, server.service().toString());
            return errorReply(498);
        };
        server.http.answerWith(QString("POST ") + servicePath + "/edit", replaceUser);
        IdentityManager::setCredential(&first, server.service().toString());
        const Connect_message change(0, server.service("/edit"), &layer,
                                     Connect_message::Request_type::post, "f=json",
                                     "application/x-www-form-urlencoded");
        QCOMPARE(errorOf(Network_manager().get_reply(change)).details(),
                 "The user has signed out meanwhile.");
        QCOMPARE(shown, QStringList(server.token()));
    }

    void oauthAppKeepsItsSecretAtItsPortal() {
        SecuredServer server(ScriptedServer::Scheme::Https);
        server.announce(QUrl("https://evil.test/generateToken"), QUrl("https://evil.test"));
        UserCredentials app;
        serveOAuth(server, app, OAuthMode::App);
        const QString endpoint = app.tokenServiceUrl();
        QVERIFY(isRoads(ask(server.service(), &app)));
        QCOMPARE(app.tokenServiceUrl(), endpoint);

        server.expireToken();
        app.setTokenServiceUrl({});
        QVERIFY(errorOf(ask(server.service(), &app)).message().contains("portal"));
    }

    void certificateErrorsAreTheApplicationsToIgnore() {
        ScriptedServer::setCertificateTrusted(false);
        ScriptedServer server(ScriptedServer::Scheme::Https);
        server.answer("*", jsonReply("{\"name\":\"Roads\"}"));
        const ServiceError error = errorOf(ask(server.url("/a")));
        QCOMPARE(error.code(), 6);
        QCOMPARE(error.message(),
                 "SSL handshake failed. This network may want you to sign in first.");

        connect(IdentityManager::instance(), &IdentityManager::sslErrors,
                [](QNetworkReply* reply) { reply->ignoreSslErrors(); });
        const auto send = [&](Dispatcher_thread& dispatcher) {
            QMetaObject::invokeMethod(&dispatcher, [&] {
                dispatcher.receive_connect_request({0, server.url("/a"), nullptr});
            });
        };
        {
            Dispatcher_thread abandoned; // while it waits for this thread's answer
            send(abandoned);
            QThread::msleep(300);
        }
        Dispatcher_thread dispatcher;
        bool succeeded = false;
        connect(&dispatcher, &Dispatcher_thread::signal_connect_response, this,
                [&](const Connect_message& answer) { succeeded = isRoads(answer); });
        send(dispatcher);
        QTRY_VERIFY(succeeded);
    }

    void goesThroughTheProxy() {
        ScriptedServer proxy;
        proxy.answerWith("*", [](const HttpRequest& request) -> HttpReply {
            if (request.headers["proxy-authorization"].startsWith("Basic YW5u"))
                return jsonReply("{\"name\":\"Roads\"}");
            return {.status = 407, .headers = {{"Proxy-Authenticate", "Basic realm=\"r\""}}};
        });
        Network_manager manager;
        const Connect_message question(7, QUrl("http://maps.test/a"), nullptr);
        ProxySetup::setupProxy("127.0.0.1:1", QNetworkProxy::HttpProxy);
        QVERIFY(!isRoads(manager.get_reply(question)));
        ProxySetup::setupProxy(proxy.url("/").url(), QNetworkProxy::HttpProxy, ann.get());
        QVERIFY(isRoads(manager.get_reply(question)));
        ProxySetup::setupProxy("127.0.0.1:8080", QNetworkProxy::HttpProxy);
        QCOMPARE(Proxy_setup_impl::instance().username(), "ann");
        ProxySetup::setupProxy("elsewhere", QNetworkProxy::HttpProxy);
        QCOMPARE(Proxy_setup_impl::instance().password(), "");
        ProxySetup::setupProxy("http://bob:a%40b@elsewhere:3128", QNetworkProxy::HttpProxy);
        QCOMPARE(Proxy_setup_impl::instance().username(), "bob");
        QCOMPARE(Proxy_setup_impl::instance().password(), "a@b");
    }

    void eachOf200RequestsToAHostileServerEndsOnce() {
        const std::vector<std::pair<HttpReply, bool>> ways = {
            {jsonReply("{\"name\":\"Roads\"}"), true},
            {{.body = "{\"name\":\"Roads\"}", .delayMs = 20}, true},
            {{.stall = true}, false},
            {{.hangUp = true}, false},
            {{.body = "{\"name\":\"Roads\"}", .stallAfter = 5}, false},
            {{.body = "{\"name\":\"Roads\"}", .cutAfter = 5}, false},
            {{.body = "{\"name\":\"Roads\"}", .claimedLength = 1'000'000'000'000}, false},
            {redirectTo("/circle"), false},
            {{.status = 302}, false},
            {{.status = 500}, false},
            {errorReply(498), false},
            {errorReply(499), false},
            {errorReply(200), false},
            {jsonReply("{\"error\":{}}"), false},
        };
        SecuredServer server;
        server.http.answer("/circle", redirectTo("/circle", 307));
        for (std::size_t way = 0; way < ways.size(); ++way)
            server.answerSecured(servicePath + QString("/%1").arg(way), ways[way].first);
        Network_manager::set_request_timeout(500ms);

        Network_manager manager;
        QMultiMap<int, Connect_message> answers;
        connect(&manager, &Network_manager::signal_connect_response, [&](const auto& answer) {
            answers.insert(answer.id, answer);
            if (answers.size() == 40)
                server.expireToken();
            if (answers.size() == 80)
                ann.reset();
        });
        for (int id = 0; id < 200; ++id) {
            const QString way = QString("/%1").arg(id % ways.size());
            manager.add_connect_request({id, server.service(way), ann.get()});
        }
        QTRY_COMPARE_WITH_TIMEOUT(answers.size(), 200, 60'000);
        QTest::qWait(600);
        QCOMPARE(answers.size(), 200);
        QCOMPARE(answers.uniqueKeys().size(), 200);
        int succeeded = 0;
        for (const Connect_message& answer : answers) {
            succeeded += isRoads(answer);
            if (!ways[answer.id % ways.size()].second)
                QVERIFY2(answer.status == Message_status::failed,
                         answer.url.toEncoded() + ' ' + answer.response);
            QVERIFY2(!answer.response.contains("hush"), answer.response);
        }
        QVERIFY(succeeded > 0);
    }

    void debugTextsHoldNoSecret() {
        Connect_message message(1, QUrl("https://ann:hush@maps.test/a?token=hush"), ann.get(),
                                Connect_message::Request_type::post, "a=1&password=hush");
        Tile_request_message tile;
        tile.url = "https://maps.test/a?token=hush";
        message.status = tile.status = Message_status::completed;
        QString text;
        QDebug(&text) << message << tile;
        QVERIFY2(text.count("maps.test") == 2 && !text.contains("hush"), qPrintable(text));
    }
};

QTEST_GUILESS_MAIN(TestRequests)
#include "tst_requests.moc"

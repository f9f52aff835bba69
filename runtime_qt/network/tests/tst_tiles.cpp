/*
 * Tests how tile and image requests pass through a dispatcher that runs in a thread of its own. A
 * Layer posts messages to the dispatcher and collects the answers in its own thread, while a
 * scripted or token-protected server decides what comes back and records what was asked. The tests
 * wait with QTRY_COMPARE, which keeps the event loop running so that queued answers can arrive,
 * and then compare message states with the number of requests and sign-ins.
 */
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/network/dispatcher_thread.h"
#include "runtime_qt/network/tests/secured_server.h"

#include <QTest>

#include <thread>

using namespace VorlRuntimeQt;
using namespace Testing;

// Lets a reply be a column of a data-driven test, which stores its values as QVariant. The macro
// has to stand outside any namespace, hence the qualified name.
Q_DECLARE_METATYPE(Testing::HttpReply)

// Stands where a layer does, on this side of a dispatcher.
class Layer : public QObject {
public:
    explicit Layer(const QUrl& service) : service_(service) {
        credentials.setUserAccount("ann", rightPassword);
        // Naming this as the receiver makes Qt deliver the signal in the layer's thread, so
        // answers needs no lock.
        connect(&dispatcher_, &Dispatcher_thread::signal_tile_response, this,
                [this](const Tile_request_message& answer) { answers.append(answer); });
    }

    // The column comes last in the path: column 7 is requested as /tile/3/5/7. The message points
    // to the layer's own credentials, so it must not be used after the layer is gone.
    Tile_request_message tile(int column, Tiled_layer_type kind = Tiled_layer_type::Service_tile) {
        Tile_request_message message({1, 3, 5, column});
        message.url = service_.toString();
        message.status = Message_status::requested;
        message.layer_kind = kind;
        message.credentials = &credentials;
        return message;
    }

    // Runs the call in the dispatcher's thread. The message is captured by value because the
    // caller's object may be gone by then, and calls posted from one thread keep their order,
    // which the cancellation test relies on.
    void send(const Tile_request_message& message) {
        QMetaObject::invokeMethod(&dispatcher_,
                                  [this, message] { dispatcher_.receive_tile_request(message); });
    }

    void sendTiles(int count) {
        for (int column = 0; column < count; ++column)
            send(tile(column));
    }

    void waitUntilTaken() {
        QMetaObject::invokeMethod(
            &dispatcher_, [] {}, Qt::BlockingQueuedConnection);
    }

    int count(Message_status status) const {
        return std::ranges::count(answers, status, &Tile_request_message::status);
    }

    // Declared before dispatcher_ and therefore destroyed after it, since requests in progress
    // hold a pointer to these credentials.
    UserCredentials credentials;
    QVector<Tile_request_message> answers;

private:
    QUrl service_;
    Dispatcher_thread dispatcher_;
};

class TestTiles : public QObject {
    Q_OBJECT

private slots:
    // As at `exit`, after which nothing static is left for it.
    void endsWithTheThreadThatMadeIt() {
        std::unique_ptr<Dispatcher_thread> dispatcher;
        // The dispatcher is made in a thread that ends at once, while the object itself lives on.
        // It must have finished by the time join() returns, without being deleted.
        std::thread([&] { dispatcher = std::make_unique<Dispatcher_thread>(); }).join();
        QVERIFY(dispatcher->isFinished());
    }

    void goInTheirOrderAndCancelledOnesNever() {
        ScriptedServer server;
        // Tile 0 waits for its own release and the others for a common one, so the test decides
        // when a place becomes free. Tiles 0 to 5 are under way, and tile 6 is cancelled while it
        // still waits.
        server.answer("*", {.body = "png", .heldUntil = "all"});
        server.answer("/s/tile/3/5/0", {.headers = {{"ETag", "e"}}, .body = "0", .heldUntil = "0"});
        Layer layer(server.url("/s"));
        layer.sendTiles(20);
        Tile_request_message cancellation = layer.tile(6);
        cancellation.status = Message_status::cancelled;
        layer.send(cancellation);
        QTRY_COMPARE(layer.count(Message_status::cancelled), 1);
        QVERIFY(server.waitForRequests(6));

        // Releasing tile 0 frees one place. The seventh request must be for tile 7, as tile 6 was
        // cancelled, and in the end 19 of the 20 tiles are requested and completed.
        server.release("0");
        QVERIFY(server.waitForRequests(7));
        QCOMPARE(server.requests().back().path, "/s/tile/3/5/7");
        QTRY_COMPARE(layer.answers.last().etag, "e");
        server.release("all");
        QTRY_COMPARE(layer.count(Message_status::completed), 19);
        QCOMPARE(server.requestCount(), 19);
    }

    void expiredTokenCostsOneSignInAndNoTile() {
        SecuredServer server;
        server.answerSecured("*/tile/*", {.body = "png"});
        Layer layer(server.service());
        // The first round signs in once for 40 tiles. The second starts with an expired token and
        // may cost just one more sign-in, with no tile failing.
        for (int round = 1; round <= 2; ++round) {
            layer.sendTiles(40);
            QTRY_COMPARE(layer.answers.size(), 40 * round);
            QCOMPARE(layer.count(Message_status::completed), 40 * round);
            QCOMPARE(server.signIns(), round);
            server.expireToken();
        }

        // In a dead spot no token is to be had. That is no refusal.
        server.http.answerInTurn(
            "POST /site/tokens/*",
            {{.status = 503}, jsonReply("{\"token\":\"" + server.token().toUtf8() + "\"}")});
        layer.sendTiles(5);
        QTRY_COMPARE(layer.count(Message_status::failed), 5);
        QVERIFY(layer.answers.last().lost);
        layer.sendTiles(5);
        QTRY_COMPARE(layer.count(Message_status::completed), 85);
    }

    void aRefreshTokenOutlivesAnExpiredToken() {
        ScriptedServer::setCertificateTrusted(true);
        SecuredServer server(ScriptedServer::Scheme::Https);
        server.answerSecured("*/tile/*", {.body = "png"});
        // Grants a token only in exchange for the refresh token. Three rounds with an expiry after
        // each show that it can be used repeatedly.
        server.http.answerWith("POST /oauth2/token", [&](const HttpRequest& request) {
            return request.form["refresh_token"] == "hush-refresh"
                       ? jsonReply("{\"access_token\":\"" + server.token().toUtf8() + "\"}")
                       : errorReply(400);
        });
        Layer layer(server.service());
        layer.credentials.setOAuthClientInfo({"app", "hush-client", OAuthMode::User});
        layer.credentials.setTokenServiceUrl(server.http.url("/oauth2/token").toString());
        layer.credentials.getImpl()->set_refresh_token("hush-refresh");
        for (int round = 1; round <= 3; ++round) {
            layer.sendTiles(5);
            QTRY_COMPARE(layer.answers.size(), 5 * round);
            QCOMPARE(layer.count(Message_status::completed), 5 * round);
            server.expireToken();
        }
    }

    void onlyARefusalEndsARefreshToken_data() {
        QTest::addColumn<HttpReply>("reply");
        QTest::addColumn<bool>("is_kept");
        // A missing page says nothing about the refresh token, and invalid_client concerns the
        // application, so both keep it. Only a reply that rejects the grant, by its code or in
        // words, discards it.
        QTest::newRow("no such page") << HttpReply{.status = 404, .body = "?"} << true;
        QTest::newRow("client") << jsonReply(R"({"error":"invalid_client"})", 401) << true;
        QTest::newRow("grant") << jsonReply(R"({"error":"invalid_grant"})", 400) << false;
        QTest::newRow("in words") << errorReply(400, "Invalid refresh_token") << false;
    }

    void onlyARefusalEndsARefreshToken() {
        QFETCH(HttpReply, reply);
        QFETCH(bool, is_kept);
        SecuredServer server(ScriptedServer::Scheme::Https);
        server.answerSecured("*/tile/*", {.body = "png"});
        server.http.answer("POST /oauth2/token", reply);
        Layer layer(server.service());
        layer.credentials.setOAuthClientInfo({"app", "hush-client", OAuthMode::User});
        layer.credentials.setTokenServiceUrl(server.http.url("/oauth2/token").toString());
        layer.credentials.getImpl()->set_refresh_token("hush-refresh");
        layer.sendTiles(1);
        // The tile fails in all four cases, so only what is left of the refresh token tells them
        // apart.
        QTRY_COMPARE(layer.count(Message_status::failed), 1);
        QCOMPARE(layer.credentials.getImpl()->refresh_token(), is_kept ? "hush-refresh" : "");
    }

    void refusedSignInFailsTheTilesAndIsNotRepeated() {
        SecuredServer server;
        Layer layer(server.service());
        layer.credentials.setUserAccount("ann", "wrong");
        // The wrong password is tried once. The second round must fail from the remembered
        // refusal, which leaves the count at 1.
        for (int round = 1; round <= 2; ++round) {
            layer.sendTiles(20);
            QTRY_COMPARE(layer.count(Message_status::failed), 20 * round);
            QCOMPARE(server.signIns(), 1);
        }
        layer.credentials.setUserAccount("ann", rightPassword);
        // A changed account permits a new sign-in, but the tiles are then refused with 498 despite
        // the new token. They must fail after that one sign-in instead of asking for tokens
        // endlessly.
        server.http.answer("*/tile/*", errorReply(498));
        layer.sendTiles(20);
        QTRY_COMPARE(layer.count(Message_status::failed), 60);
        QCOMPARE(server.signIns(), 2);
    }

    void redirectedHostIsRememberedAndGetsNoToken() {
        ScriptedServer server, mirror;
        // The redirect itself carries the token in its address, so it has to be removed before the
        // mirror is asked, or sawSecret() would find it there.
        server.answerInTurn("*",
                            {redirectTo(mirror.url("/tile/m/tile/3/5/0?token=hush").url()), {404}});
        mirror.answer("/tile/m/tile/3/5/0", {.body = "png"});
        mirror.answer("/tile/m/tile/3/5/1", {.body = "png", .cutAfter = 2});
        Layer layer(server.url("/s"));
        layer.credentials.setUserToken("hush", "app");
        layer.send(layer.tile(0));
        QTRY_COMPARE(layer.count(Message_status::completed), 1);
        // Goes straight to the mirror, whose address is worked out from the first redirect. Only 2
        // of 3 bytes arrive there, so the original server is asked as well and answers 404.
        layer.send(layer.tile(1));
        QTRY_COMPARE(layer.count(Message_status::failed), 1); // half an image is none
        QCOMPARE(mirror.requestCount("/tile/m/tile/3/5/1"), 1);
        QCOMPARE(server.requestCount("*?token=hush"), 2); // and proves no mirror
        QVERIFY(!sawSecret(mirror));

        // For this kind the address is used as it stands, with neither a tile path nor a token
        // added.
        layer.send(layer.tile(2, Tiled_layer_type::Url_tile));
        QTRY_COMPARE(layer.answers.size(), 3);
        QCOMPARE(server.requests().back().target, "/s");
    }

    void aHotelsPageIsNoTileAndItsServerNoMirror() {
        ScriptedServer server, hotel;
        // The redirect leads to a path with /tile/ in it, but the page there is HTML. The host
        // must not be remembered, so the second request goes to the server and the hotel's count
        // stays at 1.
        server.answer("*", redirectTo(hotel.url("/tile/welcome").url()));
        hotel.answer("*", {.body = "<html><body>Welcome</body></html>"});
        Layer layer(server.url("/s"));
        layer.send(layer.tile(0));
        QTRY_COMPARE(layer.answers.size(), 1);
        QVERIFY(layer.answers.last().lost);
        server.answer("*", {.body = "png"});
        layer.send(layer.tile(0));
        QTRY_COMPARE(layer.answers.size(), 2);
        QVERIFY(!layer.answers.last().lost);
        QCOMPARE(hotel.requestCount(), 1);
    }

    void theNewestImageTakesThePlaceOfTheOthersAndSurvivesASignIn() {
        SecuredServer server;
        server.answerSecured("POST */export", {.body = "png"});
        server.http.answer("POST */export?bbox=0", {.stall = true});
        // The switch is static and makes these requests POSTs, which the scripted patterns expect.
        // The guard turns it off again even if a check fails.
        KartixRuntime::setDoPost(true);
        const auto restore = qScopeGuard([] { KartixRuntime::setDoPost(false); });
        Layer layer(server.service());
        // The server never answers box 0, so waiting for it would block the rest. Only box 2 may
        // produce an answer; the two it replaces are dropped silently, without a failed or
        // cancelled message.
        for (const char* box : {"0", "1", "2"}) {
            Tile_request_message image = layer.tile(0, Tiled_layer_type::Extent_image);
            image.path = "/export";
            image.parameters = {{"bbox", box}};
            layer.send(image);
        }
        QTRY_COMPARE(layer.count(Message_status::completed), 1);
        QCOMPARE(layer.answers.size(), 1);
        QCOMPARE(layer.answers.last().parameters["bbox"], "2");
    }

    void deletingTheLayerGivesUpItsRequests() {
        ScriptedServer server;
        server.answer("*", {.stall = true});
        {
            Layer layer(server.url("/s"));
            layer.sendTiles(20);
            // Ensures that requests are really open, with others still waiting, before the layer
            // is destroyed. Their replies never come, so the connections close only if the
            // destruction gives them up.
            QVERIFY(server.waitForRequests(6));
        }
        QTRY_COMPARE(server.openConnections(), 0);
    }
};

QTEST_GUILESS_MAIN(TestTiles)
#include "tst_tiles.moc"

/*
 * Tests the scripted server from outside, with Qt's network client and, where single bytes matter,
 * a bare socket. The tests set up servers of their own, send requests, and compare both what came
 * back and what the server remembers. They share one network manager, so its cached connections
 * and TLS state pass from one test to the next.
 */
#include "testing/qt/scripted_server.h"

#include <QHttpMultiPart>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTcpSocket>
#include <QTest>

using namespace Testing;

class ScriptedServerTest : public QObject {
    Q_OBJECT

    QNetworkAccessManager m_network;

    QNetworkReply* get(const QUrl& url) { return m_network.get(QNetworkRequest(url)); }

    // Handles events while it waits. A failure ends the whole program, since QVERIFY can't be used
    // in a function that returns a value.
    static QNetworkReply* finished(QNetworkReply* reply) {
        if (!QTest::qWaitFor([=] { return reply->isFinished(); }, 20'000))
            qFatal("no end of %s", qPrintable(reply->url().toString()));
        return reply;
    }

    QByteArray fetch(const QUrl& url) { return finished(get(url))->readAll(); }

private slots:
    void answersByRouteOnOneConnection() {
        ScriptedServer server;
        server.answerWith("/a/*", [](const HttpRequest& request) {
            return HttpReply{.body = request.path.toUtf8()};
        });
        // Given later, so it goes before the route above: "token=t1" fits it, while "token=x"
        // falls through to the first one.
        server.answerInTurn("/a/*?token=t*", {{.body = "first"}, {.body = "then"}});
        server.answer("POST /a/b", {.body = "posted"});

        QCOMPARE(fetch(server.url("/a/b%20ü")), "/a/b ü");
        QCOMPARE(fetch(server.url("/a/b?token=x")), "/a/b");
        // Three requests for two replies: the last one is repeated.
        for (const char* expected : {"first", "then", "then"})
            QCOMPARE(fetch(server.url("/a/b?f=json&token=t1")), expected);
        // The path contains "/a/" but doesn't begin with it, so no route matches.
        QCOMPARE(finished(get(server.url("/b/a/")))->error(), QNetworkReply::ContentNotFoundError);
        // One with "token=x" and three with "token=t1". The path "/a/b ü" is another one.
        QCOMPARE(server.requestCount("GET /a/b"), 4);
        // The last request still came over the first connection, so none of the replies before it,
        // the 404 included, closed it.
        QCOMPARE(server.requests().back().connection, 1);
    }

    void recordsForms() {
        ScriptedServer server;
        QNetworkRequest request(server.url("/form?q=a+b%2B%26&empty="));
        request.setRawHeader("Content-Type", "application/x-www-form-urlencoded");
        finished(m_network.post(request, "city=Z%C3%BCrich&sum=1=1"));
        // The route asks for an empty value, which differs from a missing one. In the query "+" is
        // a blank and "%2B" a plus.
        const HttpRequest plain = server.requests("POST /form?empty=").at(0);
        QCOMPARE(plain.query["q"], "a b+&");
        QCOMPARE(plain.form, (QMap<QString, QString>{{"city", "Zürich"}, {"sum", "1=1"}}));

        // 800,000 bytes full of what could be taken for the end of a head or a delimiter. The size
        // is given because the text contains a zero byte.
        const QByteArray bytes = QByteArray("\r\n\r\n--\0\xff", 8).repeated(100'000);
        QHttpMultiPart parts(QHttpMultiPart::FormDataType);
        const auto append = [&](const QByteArray& disposition, const QByteArray& body) {
            QHttpPart part;
            part.setRawHeader("Content-Disposition", "form-data; " + disposition);
            part.setBody(body);
            parts.append(part);
        };
        // The file name comes first and has a semicolon in its quotes: neither may be mistaken for
        // the name or the end of the value. The next part has a name without quotes.
        append(R"(filename="a;b.bin"; name="upload")", bytes);
        append("name=f", "json");
        finished(m_network.post(QNetworkRequest(server.url("/upload")), &parts));
        // The URL had no query; the route's parameter is found in the form.
        const HttpRequest multipart = server.requests("/upload?f=json").at(0);
        QCOMPARE(multipart.files["upload"].fileName, "a;b.bin");
        QCOMPARE(multipart.files["upload"].content, bytes);
    }

    // The test's thread handles no events here.
    void misbehavesToTheByte() {
        const struct {
            HttpReply reply;
            QByteArray ending;
            bool closes;
        } cases[] = {
            {{.body = "abcd"}, "Length: 4\r\n\r\nabcd", false},
            {{.headers = {{"Connection", "close"}}, .body = "abcd"}, "\r\nabcd", true},
            {{.body = "abcd", .hangUp = true}, "", true},
            {{.body = "abcd", .stall = true}, "", false},
            {{.body = "abcd", .stallAfter = 1}, "Length: 4\r\n\r\na", false},
            {{.body = "abcd", .cutAfter = 2}, "Length: 4\r\n\r\nab", true},
            {{.body = "abcd", .claimedLength = 9}, "Length: 9\r\n\r\nabcd", true},
        };
        // Each case has its own server, so waiting for one request means the request of this case.
        for (const auto& [reply, ending, closes] : cases) {
            ScriptedServer server;
            server.answer("/", reply);
            QTcpSocket socket;
            socket.connectToHost(QHostAddress::LocalHost, server.port());
            socket.write("GET / HTTP/1.1\r\n\r\n");
            QVERIFY(socket.waitForBytesWritten() && server.waitForRequests(1));
            // Where nothing should come, 100 ms without data must pass, or the connection must
            // close. This is what checks the empty endings, as the comparison below can't fail for
            // them.
            QCOMPARE(socket.waitForReadyRead(ending.isEmpty() ? 100 : 20'000), !ending.isEmpty());
            // The socket may have been closed already, and then there is nothing to wait for. One
            // that should stay open gets 100 ms in which to prove otherwise.
            if (socket.state() == QAbstractSocket::ConnectedState)
                socket.waitForDisconnected(closes ? 20'000 : 100);
            QCOMPARE(socket.state() == QAbstractSocket::UnconnectedState, closes);
            QCOMPARE(socket.readAll().right(ending.size()), ending);
        }
    }

    void holdsAndDelays() {
        ScriptedServer server;
        server.answer("/held", {.body = "held", .heldUntil = "go"});
        server.answer("/slow", {.body = "slow", .delayMs = 100});
        QNetworkReply* held = get(server.url("/held"));
        // The first request keeps its connection busy, so this one opens a second.
        QNetworkReply* abandoned = get(server.url("/held"));
        QTRY_COMPARE(server.requestCount(), 2);
        abandoned->abort();
        QTRY_COMPARE(server.openConnections(), 1);

        // Must not let "/held" go. The slow fetch handles events for at least 100 ms, time enough
        // for a wrong reply to show.
        server.release("another");
        QElapsedTimer timer;
        timer.start();
        QCOMPARE(fetch(server.url("/slow")), "slow");
        QVERIFY(timer.elapsed() >= 100);
        QVERIFY(!held->isFinished());

        server.release("go");
        QCOMPARE(finished(held)->readAll(), "held");
        // The name stays released, so a later request isn't held at all.
        QCOMPARE(fetch(server.url("/held")), "held");
    }

    void speaksTlsToThoseWhoTrustIt() {
        ScriptedServer server(ScriptedServer::Scheme::Https);
        server.answer("/", {.body = "secret"});
        // The handshake fails before the client sends its request, so the server has none to
        // remember.
        QCOMPARE(finished(get(server.url("/")))->error(), QNetworkReply::SslHandshakeFailedError);
        QCOMPARE(server.requestCount(), 0);

        ScriptedServer::setCertificateTrusted(true);
        // Makes the client connect anew, under the changed configuration. The trust holds for the
        // whole process and isn't taken back here, so a test that expects distrust has to run
        // earlier.
        m_network.clearConnectionCache();
        QUrl url = server.url("/");
        QCOMPARE(fetch(url), "secret");
        // The certificate has to be valid for the name as well as for the address.
        url.setHost("localhost");
        QCOMPARE(fetch(url), "secret");
    }
};

// Creates a QCoreApplication, which the server and the network client need, but no window system.
QTEST_GUILESS_MAIN(ScriptedServerTest)
#include "tst_scripted_server.moc"

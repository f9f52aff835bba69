/*
 * Tests how HTTP requests fare when connections die, servers hang, addresses change or somebody
 * else answers. A scripted server, or a bare TCP server where the exact bytes and packets matter,
 * plays the other side, and the tests look at the result, the number of requests and the
 * connections used. Time limits and the longest silence are settings shared by the whole process,
 * so a test that changes them affects the next ones until they are set back. Host names are
 * resolved by a getaddrinfo defined here, which lets a test move a name or make it unknown. All
 * traffic stays on this machine.
 */
#include "runtime_qt/network/transport/http_client.h"
#include "testing/qt/scripted_server.h"
#include "utility_qt/network_retry.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/single_send.h"

#include <QDateTime>
#include <QLocale>
#include <QNetworkInterface>
#include <QScopeGuard>
#include <QSet>
#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

#include <dlfcn.h>
#include <linux/filter.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <set>
#include <thread>

using namespace VorlRuntimeQt;
using namespace Testing;
using namespace std::chrono_literals;

namespace {

// As if the line were cut: the system doesn't even confirm that something has come.
void loseAllThatComes(const QTcpSocket& socket) {
    // A filter of one instruction that keeps 0 bytes of every packet. The system then drops the
    // packets before TCP handles them, so the sender gets no acknowledgement and repeats them in
    // vain.
    sock_filter keepNothing = BPF_STMT(BPF_RET | BPF_K, 0);
    const sock_fprog program{1, &keepNothing};
    QCOMPARE(::setsockopt(static_cast<int>(socket.socketDescriptor()), SOL_SOCKET, SO_ATTACH_FILTER,
                          &program, sizeof program),
             0);
}

// Lets the system drop whatever comes to an address, as if nobody were there: its queue is full.
class SilentPlace {
public:
    SilentPlace(const QHostAddress& address, quint16 port) {
        // Both forms of the address are prepared, and the protocol decides which one is bound.
        // Port and IPv4 address must be in network byte order, while the bytes of an IPv6 address
        // already are.
        const bool isOld = address.protocol() == QAbstractSocket::IPv4Protocol;
        m_socket = ::socket(isOld ? AF_INET : AF_INET6, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in old{AF_INET, htons(port), {htonl(address.toIPv4Address())}, {}};
        sockaddr_in6 present{AF_INET6, htons(port), 0, {}, 0};
        const Q_IPV6ADDR bytes = address.toIPv6Address();
        std::copy_n(bytes.c, sizeof bytes.c, present.sin6_addr.s6_addr);
        // Allows binding a port that a server of the same test has just left, even while the
        // system still remembers its old connections.
        const int on = 1;
        ::setsockopt(m_socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        const auto bind = [this](const auto& place) {
            return ::bind(m_socket, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0;
        };
        // With a backlog of 0 and nobody to accept, Linux lets one connection in and ignores
        // further attempts. If the place can't be taken, m_isSilent stays false, which is why each
        // test checks it.
        if (!(isOld ? bind(old) : bind(present)) || ::listen(m_socket, 0) != 0)
            return;
        for (QTcpSocket& waiting : m_queue)
            waiting.connectToHost(address, port);
        // The first of the three sockets takes the only place in the queue. Its success shows that
        // the queue is in use; the other two need not connect.
        m_isSilent = m_queue[0].waitForConnected();
    }
    // From here on the port refuses connections instead of ignoring them, so the object must live
    // as long as the silence is needed.
    ~SilentPlace() { ::close(m_socket); }

    bool isSilent() const { return m_isSilent; }

private:
    int m_socket = -1;
    std::array<QTcpSocket, 3> m_queue;
    bool m_isSilent = false;
};

// Replies once each time that bytes arrive, without parsing them. That suits small requests, which
// come in one piece; one that came in two would get two replies.
void answerAll(QTcpServer& server) {
    QObject::connect(&server, &QTcpServer::newConnection, [&server] {
        QTcpSocket* const socket = server.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [socket] {
            socket->readAll();
            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngood");
        });
    });
}

// These three steer getaddrinfo below. Two are atomic because Qt looks names up in threads of its
// own; the array may be changed only while no lookup of a two.test name is under way.
std::atomic<bool> areNamesKnown = false;                       // those of field.test
std::array<QByteArray, 2> addresses{"127.0.0.2", "127.0.0.1"}; // of two.test
std::atomic<const char*> placeOfMoved = "127.0.0.2";           // that of moved.test

} // namespace

// Qt finds this before the C library's.
#pragma GCC visibility push(default)
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
    // RTLD_NEXT finds the next definition after this one, the C library's, which does the real
    // work. Calling getaddrinfo by its name would end up here again.
    const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (QByteArray(name).endsWith("two.test")) {
        addrinfo* next = nullptr;
        if (real(addresses[1], service, hints, &next) != 0 ||
            real(addresses[0], service, hints, found) != 0)
            return EAI_FAIL;
        // The list for the second address is appended to that for the first, so the caller sees
        // addresses[0] before addresses[1]. The order matters, since tests put the silent address
        // first.
        addrinfo* last = *found;
        while (last->ai_next)
            last = last->ai_next;
        last->ai_next = next;
        return 0;
    }
    if (QByteArray(name) == "moved.test")
        return real(placeOfMoved, service, hints, found);
    if (!QByteArray(name).endsWith("field.test"))
        return real(name, service, hints, found);
    return areNamesKnown ? real("127.0.0.1", service, hints, found) : EAI_AGAIN;
}
#pragma GCC visibility pop

// A connection that has fallen silent is played by a reply that stalls.
class TestDeadConnections : public QObject {
    Q_OBJECT

    ScriptedServer server;
    // One client serves the whole class, so connections that it keeps may carry over into the next
    // test. Tests that need a client without a past make one of their own.
    Http_client client;

    // The callback refers to the caller's answer, so that must be declared before the transfer is
    // and outlive it.
    std::unique_ptr<Http_transfer> ask(const QString& path, std::optional<Http_result>& answer,
                                       Http_request::Method method = Http_request::Method::get) {
        Http_request request(server.url(path), nullptr);
        request.method = method;
        return std::make_unique<Http_transfer>(client, request,
                                               [&](const Http_result& result) { answer = result; });
    }

    // What a new client gets in the end, if the server answers its requests in turn.
    QByteArray bodyOf(const char* path, const std::vector<HttpReply>& replies) {
        // Set here too, since a test may call this after choosing another silence. The client is
        // new in each call, so no kept connection and no earlier request has a say.
        StalledAnswer::setLongestSilence(200ms);
        Http_client fresh;
        std::optional<Http_result> answer;
        server.reset();
        server.answerInTurn(path, replies);
        const Http_transfer transfer(fresh, Http_request(server.url(path), nullptr),
                                     [&](const Http_result& result) { answer = result; });
        // Without an answer within the 5 seconds that qWaitFor allows, the result is empty, which
        // no test takes for "good".
        return QTest::qWaitFor([&] { return answer.has_value(); }) ? answer->body : QByteArray();
    }

    // What comes from a server with two addresses, in less time than another attempt would take.
    static QByteArray bodyOfTwo(const std::array<QHostAddress, 2>& both, Http_client& client,
                                quint16 port,
                                Http_request::Method method = Http_request::Method::get) {
        // The system repeats its question after a second, before the first look.
        StalledAnswer::setLongestSilence(5s);
        for (int i = 0; i < 2; ++i)
            addresses[i] = both[i].toString().toLatin1();
        const QString name = // Qt remembers what it has found
            QString("%1.%2.two.test").arg(both[0].protocol()).arg(both[1].protocol());
        Http_request request(QString("http://%1:%2/").arg(name).arg(port), nullptr);
        request.method = method;
        std::optional<Http_result> answer;
        const Http_transfer transfer(client, request,
                                     [&](const Http_result& result) { answer = result; });
        return QTest::qWaitFor([&] { return answer.has_value(); }, 10'000) ? answer->body
                                                                           : QByteArray();
    }

private slots:
    // Qt Test calls this before each test. It undoes the routes and the silence of the one before,
    // but not the client's time-out, which the tests themselves must set back.
    void init() {
        server.reset();
        server.answer("*", {.body = "good"});
        StalledAnswer::setLongestSilence(200ms);
    }

    void aLostRequestIsSentOnceMoreUnlessItChangesSomething() {
        std::optional<Http_result> first, second, change;
        // Leaves the client with a connection that has worked, so that the requests below may
        // start on a used one.
        const auto opening = ask("/first", first);
        QTRY_VERIFY(first);
        server.answerInTurn("/second", {{.stall = true}, {.body = "good", .delayMs = 500}});
        server.answer("/change", {.stall = true});
        const auto kept = ask("/second", second);
        const auto changing = ask("/change", change, Http_request::Method::post);
        QTRY_VERIFY(second);
        QCOMPARE(second->body, "good");
        // Not exactly 2: the repeat itself takes 500 ms, longer than the silence of 200 ms, so it
        // may be given company in turn.
        QVERIFY(server.requestCount("/second") > 1);
        // By now the change has been silent for longer than the time after which /second was
        // repeated, and still it has been sent only once.
        QCOMPARE(server.requestCount("/change"), 1);

        server.answerInTurn("POST /copy", {{.stall = true}, {.body = "good"}});
        Http_request harmless(server.url("/copy"), nullptr);
        harmless.method = Http_request::Method::post;
        // Marks a POST that changes nothing. It is repeated like a GET, whereas the POST above
        // isn't.
        harmless.asks_only = true;
        std::optional<Http_result> copy;
        const Http_transfer copying(client, harmless,
                                    [&](const Http_result& result) { copy = result; });
        QTRY_VERIFY(copy);
        QCOMPARE(copy->body, "good");

        // An answer that takes a moment is waited for.
        server.answer("/third", {.body = "good", .delayMs = 500});
        std::optional<Http_result> third;
        const auto slow = ask("/third", third);
        QTRY_VERIFY(third);
        QCOMPARE(server.requestCount("/third"), 1);
    }

    void aHangingPageOfAHotelIsLeftOnceTheNetworkIsGood() {
        // Takes connections and never answers. Two requests for the tile are led there, and only
        // the third gets the tile itself, so the client must go back to the original address
        // instead of insisting on the page.
        QTcpServer hotel;
        QVERIFY(hotel.listen(QHostAddress::LocalHost));
        const QByteArray page = "http://127.0.0.1:" + QByteArray::number(hotel.serverPort()) + '/';
        const HttpReply redirect{.status = 302, .headers = {{"Location", page}}};
        QCOMPARE(bodyOf("/tile", {redirect, redirect, {.body = "good"}}), "good");
    }

    // A proxy may confirm all that it gets, though its own line is dead.
    void aChangeIsWaitedForUnlessItsConnectionIsDead() {
        // The first two lose all packets, at once or after 300 ms. ConfirmsInVain has its packets
        // acknowledged by the system, but neither the change nor any later question gets an
        // answer. WorksLong and ReadsLate answer after 4 seconds; the latter hardly reads until
        // then, so its 8,000,000 bytes are held up on their way.
        enum Peer { DiesAtOnce, DiesAtWork, ConfirmsInVain, WorksLong, ReadsLate };
        struct Case {
            Peer peer;
            QTcpServer server{};
            int connections = 0;
            int repeats = 0;
            std::optional<Http_result> answer = {};
            std::unique_ptr<Http_transfer> transfer = {};
        };
        std::array<Case, 5> cases{
            {{DiesAtOnce}, {DiesAtWork}, {ConfirmsInVain}, {WorksLong}, {ReadsLate}}};
        for (Case& c : cases) {
            QVERIFY(c.server.listen(QHostAddress::LocalHost));
            connect(&c.server, &QTcpServer::newConnection, [&c] {
                QTcpSocket* const socket = c.server.nextPendingConnection();
                // The first connection carries the change. Whatever comes on later ones should be
                // a HEAD request, and anything else is counted as a repeat of the change.
                if (++c.connections > 1) { // asks whether the server is awake
                    connect(socket, &QTcpSocket::readyRead, [&c, socket] {
                        c.repeats += !socket->readAll().startsWith("HEAD");
                        if (c.peer != ConfirmsInVain)
                            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
                    });
                    return;
                }
                if (c.peer == ConfirmsInVain)
                    return;
                const auto die = [socket] { loseAllThatComes(*socket); };
                if (c.peer == DiesAtOnce)
                    die();
                else if (c.peer == DiesAtWork)
                    QTimer::singleShot(300ms, socket, die);
                else if (c.peer == ReadsLate)
                    socket->setReadBufferSize(1);
                if (c.peer == DiesAtOnce || c.peer == DiesAtWork)
                    return;
                // Only WorksLong and ReadsLate get here. Lifting the limit on the buffer lets the
                // rest of the upload flow, and the new handler takes it away as it comes.
                QTimer::singleShot(4s, socket, [socket] {
                    connect(socket, &QTcpSocket::readyRead, [socket] { socket->readAll(); });
                    socket->setReadBufferSize(0);
                    socket->readAll();
                    socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngood");
                });
            });
            Http_request request(QString("http://127.0.0.1:%1/").arg(c.server.serverPort()),
                                 nullptr);
            request.method = Http_request::Method::post;
            request.body = QByteArray(c.peer == ReadsLate ? 8'000'000 : 10, 'x');
            c.transfer = std::make_unique<Http_transfer>(
                client, request, [&c](const Http_result& result) { c.answer = result; });
            QTRY_VERIFY(c.connections > 0); // before any question
        }
        for (const Case& c : cases) {
            // For the three dead peers the change ends incomplete and with an unknown outcome, as
            // it may have arrived. The other two must be waited for, beyond their 4 seconds. In no
            // case may the change be sent a second time.
            const bool dies = c.peer != WorksLong && c.peer != ReadsLate;
            QTRY_VERIFY_WITH_TIMEOUT(c.answer, 10'000);
            QCOMPARE(c.answer->complete, !dies);
            QCOMPARE(c.answer->outcome_unknown, dies);
            QCOMPARE(c.repeats, 0);
        }
    }

    void aChangeThatHasFoundNoConnectionIsCalledUnsent() {
        // A way to get a free port: the system chooses one, and it is released again for the
        // silent place to take.
        QTcpServer former;
        QVERIFY(former.listen(QHostAddress::LocalHost));
        const quint16 port = former.serverPort();
        former.close();
        const SilentPlace place(QHostAddress(QHostAddress::LocalHost), port);
        QVERIFY(place.isSilent());
        server.answer("*", {.stall = true});
        server.answer("HEAD /", {.stall = true});
        const QUrl nowhere(QString("http://127.0.0.1:%1/").arg(port));
        // At the silent place no connection comes about, so the change surely hasn't been sent,
        // and the error says so. The scripted server takes the change and then stalls, so the
        // outcome is unknown. Both must hold with and without a body.
        for (const QUrl& url : {nowhere, server.url()}) {
            for (const char* const body : {"", "x"}) {
                Http_request request(url, nullptr);
                request.method = Http_request::Method::post;
                request.body = body;
                std::optional<Http_result> answer;
                const Http_transfer transfer(client, request,
                                             [&](const Http_result& result) { answer = result; });
                QTRY_VERIFY(answer);
                QCOMPARE(answer->outcome_unknown, url != nowhere);
                QCOMPARE(answer->error_text == NetworkUtility::unsentText, url == nowhere);
            }
        }
    }

    void afterALostChangeNoKeptConnectionIsTrusted() {
        std::optional<Http_result> answer;
        // Puts a connection into the client's store. It worked before the change was lost, so only
        // the loss can be the reason not to use it again.
        auto transfer = ask("/before", answer);
        QTRY_VERIFY(answer);
        server.answer("/change", {.stall = true});
        Http_client::set_timeout(500ms);
        // QVERIFY and its like leave the function when they fail. The guard sets the time-out back
        // in that case too, as later tests would suffer from 500 ms.
        const auto reset = qScopeGuard([] { Http_client::set_timeout(2min); });
        answer.reset();
        transfer = ask("/change", answer, Http_request::Method::post);
        QTRY_VERIFY(answer);
        QVERIFY(answer->outcome_unknown);
        answer.reset();
        transfer = ask("/after", answer);
        QTRY_VERIFY(answer);
        // The server numbers its connections. Different numbers show that the request after the
        // loss opened a new one.
        QVERIFY(server.requests("/after")[0].connection !=
                server.requests("/before")[0].connection);
    }

    // However long its bytes may need on a slow line. A server that only takes its time is waited
    // for.
    void whatMayBeRepeatedIsSoonGivenUpAfterASilence() {
        // In the first round the reply would take 60 seconds and the HEAD question stalls as well;
        // in the second the reply takes 2.5 seconds and the question is answered.
        for (const bool isLineDead : {true, false}) {
            server.answer("/part", {.body = "good", .delayMs = isLineDead ? 60'000 : 2500});
            server.answer("HEAD /", {.stall = isLineDead});
            Http_request request(server.url("/part"), nullptr);
            request.method = Http_request::Method::post;
            request.body = QByteArray(100'000, 'x');
            request.may_be_repeated = true;
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            QTest::qWait(1000);
            // From now on the question is answered in both rounds. The first must nevertheless end
            // with an unknown outcome within 4 more seconds, and the second with its proper reply.
            server.answer("HEAD /", {});
            QTRY_VERIFY_WITH_TIMEOUT(answer, 4000);
            QCOMPARE(answer->outcome_unknown, isLineDead);
        }
    }

    // Of every other request, Qt would only say that the error is unknown.
    void aConnectionThatIsResetAtOnceIsCalledClosed() {
        const int peer = ::socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        // No port is given, so the system chooses one when binding, and getsockname fetches it
        // into the same structure for the URLs below.
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* const place = reinterpret_cast<sockaddr*>(&address);
        QCOMPARE(::bind(peer, place, size), 0);
        QCOMPARE(::listen(peer, 20), 0);
        QCOMPARE(::getsockname(peer, place, &size), 0);
        std::thread resetting([peer] {
            // Lingering for 0 seconds makes close send a reset instead of an orderly end. The loop
            // does so with every connection as soon as it is accepted, until accept fails.
            const linger atOnce{1, 0};
            for (int socket = -1; (socket = ::accept(peer, nullptr, nullptr)) >= 0; ::close(socket))
                ::setsockopt(socket, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
        });
        // How far a request gets before the reset is a matter of chance, so up to 500 are sent
        // until the wanted text has turned up. Every text on the way is collected, as "Unknown
        // error" must not be among them.
        QSet<QString> reasons;
        // On a busy machine, most resets come before the request is written, and have a name.
        for (int i = 0; i < 500 && !reasons.contains("Connection closed"); ++i) {
            Http_request request(QString("http://127.0.0.1:%1/").arg(ntohs(address.sin_port)),
                                 nullptr);
            request.method = Http_request::Method::post;
            request.body = "x";
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            if (QTest::qWaitFor([&] { return answer.has_value(); }))
                reasons.insert(answer->error_text);
        }
        ::shutdown(peer, SHUT_RDWR);
        // On Linux, shutting down the listening socket makes accept fail, which ends the thread.
        // The socket is closed only after the join, so that the thread can't call accept with a
        // number that is no longer its own.
        resetting.join();
        ::close(peer);
        QVERIFY(reasons.contains("Connection closed"));
        QVERIFY(!reasons.contains("Unknown error"));
    }

    // Qt has handed over the last byte long before the other side has it.
    void aSlowUploadHasTimeWhileItsBytesAreOnTheirWay() {
        QTcpServer slow;
        QVERIFY(slow.listen(QHostAddress::LocalHost));
        connect(&slow, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = slow.nextPendingConnection();
            // Together with the clock, this lets through about 50,000 bytes every 100 ms. The
            // 3,000,000 bytes therefore need some 6 seconds, four times the time-out of 1.5
            // seconds, and the request may not be given up meanwhile.
            socket->setReadBufferSize(50'000);
            auto* const clock = new QTimer(socket);
            connect(clock, &QTimer::timeout, [socket, taken = 0]() mutable {
                taken += socket->readAll().size();
                // The headers are counted as well, so the sum passes 3,000,000 only when
                // practically the whole body has been read.
                if (taken > 3'000'000)
                    socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngood");
            });
            clock->start(100ms);
        });
        Http_client::set_timeout(1500ms);
        Http_request request(QString("http://127.0.0.1:%1/").arg(slow.serverPort()), nullptr);
        request.method = Http_request::Method::post;
        request.body = QByteArray(3'000'000, 'x');
        std::optional<Http_result> answer;
        const Http_transfer transfer(client, request,
                                     [&](const Http_result& result) { answer = result; });
        QTRY_VERIFY_WITH_TIMEOUT(answer, 20'000);
        QCOMPARE(answer->body, "good");
        Http_client::set_timeout(2min);
    }

    // A proxy takes the whole body at once, and passes it on as its own line allows.
    void aBodyMayBeOnItsWayBehindAProxyForAsLongAsAThinLineNeeds() {
        Http_client::set_timeout(300ms);
        const auto reset = qScopeGuard([] { Http_client::set_timeout(2min); });
        // The reply takes five times the time-out of 300 ms. The 16,000 bytes of the request must
        // earn it the additional time, though the server has taken them all long before.
        server.answer("/slow*", {.body = "good", .delayMs = 1500});
        const QByteArray body(16'000, 'x');
        for (const bool isChanging : {true, false}) {
            const int sentBefore = server.requestCount("/slow*");
            Http_request request(server.url("/slow"), nullptr);
            request.method = Http_request::Method::post;
            request.body = body;
            // Here the large part travels as the query of a post_query instead of a body. It must
            // count for the time allowed just the same.
            if (!isChanging) {
                request.method = Http_request::Method::post_query;
                request.url.setQuery("shape=" + body);
            }
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            QTRY_VERIFY(answer);
            QCOMPARE(answer->body, "good");
            // The count would also show a repeat, which for a request still on its way would only
            // burden the line further.
            QCOMPARE(server.requestCount("/slow*"), sentBefore + 1);
        }
    }

    // Others get three times the silence, since the server may be working on them.
    void whatIsSentOnADeadConnectionIsSoonSentOnceMore() {
        StalledAnswer::setLongestSilence(3s);
        QTcpServer peer;
        QVERIFY(peer.listen(QHostAddress::LocalHost));
        int connections = 0;
        connect(&peer, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = peer.nextPendingConnection();
            // Initialised once for each connection, not for each request: the counter goes up when
            // the handler is installed, and only the first connection has isFirst set.
            connect(socket, &QTcpSocket::readyRead, [socket, isFirst = ++connections == 1] {
                socket->readAll();
                socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngood");
                if (isFirst)
                    QTimer::singleShot(100ms, socket, [socket] { loseAllThatComes(*socket); });
            });
        });
        const Http_request request(QString("http://127.0.0.1:%1/").arg(peer.serverPort()), nullptr);
        // The first round needs one connection, which then goes dead. The second request starts on
        // it, and may use two more: for the question and for the repeat. It has 6 seconds, less
        // than the 9 that three times the silence would take.
        for (const int connectionsNeeded : {1, 3}) { // the second time it first asks for a sign
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            QTRY_VERIFY_WITH_TIMEOUT(answer, 6000);
            QCOMPARE(answer->body, "good");
            QVERIFY(connections <= connectionsNeeded);
            // Outlasts the 100 ms after which the first connection goes dead, so that the next
            // request meets a dead one.
            QTest::qWait(300);
        }
    }

    void aSilentRequestOnANewConnectionGetsAnotherBesideIt() {
        // Connections left over from earlier tests are still open, so only the difference tells
        // something.
        const int others = server.openConnections();
        Http_client fresh, patient;
        std::optional<Http_result> answer;
        // Hides the method of the same name, since this test compares two clients. It also empties
        // the answer, without which the next wait would end at once with the former result.
        const auto ask = [&](Http_client& client, const QString& path) {
            answer.reset();
            return std::make_unique<Http_transfer>(client, Http_request(server.url(path), nullptr),
                                                   [&](const Http_result& r) { answer = r; });
        };
        server.answerInTurn("/hung", {{.stall = true}, {.body = "good"}});
        auto transfer = ask(fresh, "/hung");
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
        // The stalled request had a connection of its own beside the successful one. One of the
        // two must be closed in the end, or lost requests would pile up connections.
        QTRY_VERIFY(server.openConnections() <= others + 1);

        // The first one counts too, and shows that the server needs long.
        server.answerInTurn("/slow", {{.body = "first", .delayMs = 900}, {.stall = true}});
        transfer = ask(patient, "/slow");
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "first");
        QCOMPARE(server.requestCount("/slow"), 2);
        // 500 ms are more than the silence of 200 ms, but less than the 900 ms that this client
        // has just seen. So one request must do.
        server.answer("/slower", {.body = "good", .delayMs = 500});
        transfer = ask(patient, "/slower");
        QTRY_VERIFY(answer);
        QCOMPARE(server.requestCount("/slower"), 1);

        // What takes twice as long as that is lost rather than slow.
        server.answerInTurn("/lost", {{.stall = true}, {.body = "good"}});
        transfer = ask(patient, "/lost");
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
    }

    // It may say at once that it is going to answer.
    void aServerThatComputesIsNotAskedAgain() {
        QTcpServer slow;
        QVERIFY(slow.listen(QHostAddress::LocalHost));
        int requests = 0;
        connect(&slow, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = slow.nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [&requests, socket] {
                const bool isRequest = socket->readAll().startsWith("GET");
                requests += isRequest;
                // The headers come at once and the body much later. For the HEAD question the
                // headers are already the complete reply, so it is answered without delay and
                // isn't counted.
                socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\n");
                if (isRequest)
                    QTimer::singleShot(requests == 1 ? 500 : 900, socket,
                                       [socket] { socket->write("good"); });
            });
        });
        const Http_request request(QString("http://127.0.0.1:%1/").arg(slow.serverPort()), nullptr);
        // The body takes 500 ms in the first round and 900 ms in the second, each far beyond the
        // silence of 200 ms. The count must equal the round, that is, no request may be repeated.
        for (const int round : {1, 2}) { // the second time it is known to be slow
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            QTRY_VERIFY(answer);
            QCOMPARE(answer->body, "good");
            QCOMPARE(requests, round);
        }
    }

    void whatAServerHasLostWhileItHungIsAskedForOnceItIsAwake() {
        std::optional<Http_result> answer;
        server.answer("HEAD /", {.stall = true});
        server.answer("/lost", {.stall = true});
        const auto transfer = ask("/lost", answer);
        // As long as the HEAD question stalls too, a repeat would only add to the load of a server
        // that hangs. So for 1.5 seconds, many times the silence, there must be no second request.
        QVERIFY(!QTest::qWaitFor([&] { return answer.has_value(); }, 1500));
        QCOMPARE(server.requestCount("/lost"), 1);
        server.answer("HEAD /", {});
        server.answer("/lost", {.body = "good"});
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
        // One request before the server woke and one after: it is the answered question that sets
        // off the repeat.
        QCOMPARE(server.requestCount("/lost"), 2);
    }

    // Nobody waits for the time that a server at work would get.
    void aServerThatHungForAMomentIsAskedAgainSoon() {
        StalledAnswer::setLongestSilence(2s);
        std::optional<Http_result> answers[3];
        std::vector<std::unique_ptr<Http_transfer>> transfers;
        // The first question is lost like the requests themselves, and the next is answered at
        // once. So the client has to ask again before it can learn that the server is awake.
        server.answerInTurn("HEAD /", {{.stall = true}, {}});
        for (int i = 0; i < 3; ++i) {
            const QString path = QString("/lost/%1").arg(i);
            server.answerInTurn(path, {{.stall = true}, {.body = "good"}});
            transfers.push_back(ask(path, answers[i]));
        }
        // Three requests lost and three repeats make 6. All must be through within 4 seconds,
        // twice the silence, where a server at work would get three times as long.
        QTRY_VERIFY_WITH_TIMEOUT(
            std::ranges::all_of(answers, &std::optional<Http_result>::has_value), 4000);
        QCOMPARE(server.requestCount("/lost/*"), 6);
    }

    // One of them is tried first. That it was lost tells of the others, which follow at once.
    void allThatAServerHasLostIsAskedForOnceMore() {
        StalledAnswer::setLongestSilence(1s);
        std::optional<Http_result> answers[6];
        std::vector<std::unique_ptr<Http_transfer>> transfers;
        for (int i = 0; i < 6; ++i) {
            const QString path = QString("/lost/%1").arg(i);
            server.answerInTurn(path, {{.stall = true}, {.body = "good"}});
            transfers.push_back(ask(path, answers[i]));
        }
        const auto hasCome = &std::optional<Http_result>::has_value;
        // As soon as one request has its answer, the other five have 600 ms. That is less than one
        // silence of a second, so they can't have waited for a silence of their own after it.
        QTRY_VERIFY(std::ranges::any_of(answers, hasCome));
        QTRY_VERIFY_WITH_TIMEOUT(std::ranges::all_of(answers, hasCome), 600);
        // Six requests, each sent exactly twice.
        QCOMPARE(server.requestCount(), 12);
    }

    // What answers the question may be a gateway, and the server behind it may hang, also if it has
    // lately been slow.
    void aTileIsAskedForUntilTheServerBehindAGatewayIsBack() {
        for (const bool isSlow : {false, true}) {
            std::optional<Http_result> answer;
            // Lets the client see a reply that took 1.9 seconds. If it grew as patient as that for
            // tiles, the two lost attempts would take more than the 3 seconds allowed below.
            if (isSlow) {
                server.answer("/slow", {.body = "good", .delayMs = 1900});
                const auto slow = ask("/slow", answer);
                QTRY_VERIFY(answer);
                answer.reset();
            }
            server.reset();
            // The tile is lost twice in a row, so one repeat isn't enough, even after the server
            // seemed awake.
            server.answerInTurn("/tile", {{.stall = true}, {.stall = true}, {.body = "good"}});
            Http_request request(server.url("/tile"), nullptr);
            request.is_cheap = true;
            const Http_transfer transfer(client, request,
                                         [&](const Http_result& result) { answer = result; });
            QTRY_VERIFY_WITH_TIMEOUT(answer, 3000);
            QCOMPARE(answer->body, "good");
            QCOMPARE(server.requestCount("/tile"), 3);
        }
    }

    void aLightRequestIsAskedForMoreOftenAsItIsSoonGivenUp() {
        StalledAnswer::setLongestSilence(1s);
        // Two attempts are lost and the third succeeds, all within 3 seconds at a longest silence
        // of 1 second.
        server.answerInTurn("/light", {{.stall = true}, {.stall = true}, {.body = "good"}});
        Http_request request(server.url("/light"), nullptr);
        request.is_light = true;
        std::optional<Http_result> answer;
        const Http_transfer transfer(client, request,
                                     [&](const Http_result& result) { answer = result; });
        QTRY_VERIFY_WITH_TIMEOUT(answer, 3000);
        QCOMPARE(answer->body, "good");
    }

    // One of them may be what the server works on, so it goes on beside the others.
    void aPictureIsAskedForAgainUntilOneIsDrawn() {
        const HttpReply lost{.stall = true}, late{.body = "good", .delayMs = 1400};
        // In the first case the third request brings the picture. In the second it is the second
        // one, after 1.4 seconds, while the two that follow stall: it must not be given up when
        // they are sent.
        const std::vector<HttpReply> cases[] = {{lost, lost, {.body = "good"}},
                                                {lost, late, lost, lost}};
        for (const std::vector<HttpReply>& replies : cases) {
            QCOMPARE(bodyOf("/picture", replies), "good");
            QVERIFY(server.requestCount("/picture") > 2);
        }
    }

    void aSilentStreamGetsAnotherBesideItToo() {
        for (const bool isCut : {false, true}) {
            Http_client fresh;
            // In the second round this reply breaks off after 2 of its 4 bytes. Those have already
            // gone to the reader and can't be taken back, so there may be no further repeat, which
            // would begin from the front again.
            HttpReply second{.body = "good"};
            if (isCut)
                second.cutAfter = 2;
            server.answerInTurn("/hung", {{.stall = true}, second, {.stall = true}});
            QByteArray taken;
            std::optional<Http_result> answer;
            const Http_transfer transfer(
                fresh, Http_request(server.url("/hung"), nullptr),
                [&](const Http_result& result) { answer = result; },
                [&](QNetworkReply& reply) { taken += reply.readAll(); });
            QTRY_VERIFY(answer);
            QCOMPARE(answer->complete, !isCut);
            // The pieces that the reader took and what remains in the result make up the whole:
            // "good" once, or "go" with complete unset.
            QCOMPARE(taken + answer->body, isCut ? "go" : "good");
        }
    }

    // Where the network lets only small answers through, that may happen again and again, and of
    // some nothing comes. A repeat that the server works on goes on beside the next ones.
    void anAnswerThatStallsInTheMiddleIsAskedForUntilItIsWhole() {
        // begun sends its headers and then nothing, half stops after "go", and late sends
        // everything after 1.5 seconds.
        const HttpReply lost{.stall = true}, begun{.body = "good", .stallAfter = 0},
            half{.body = "good", .stallAfter = 2}, whole{.body = "good"},
            late{.body = "good", .delayMs = 1500};
        // The third case needs five requests for one whole answer. In the last, the second request
        // is the one that answers, beside two later ones that stall.
        const std::vector<HttpReply> cases[] = {
            {begun, whole},      {half, whole},        {half, half, half, half, whole},
            {half, lost, whole}, {half, begun, whole}, {half, late, lost, lost}};
        for (const std::vector<HttpReply>& replies : cases) {
            QCOMPARE(bodyOf("/half", replies), "good");
            // Each list names as many replies as may be needed, so a larger count means needless
            // repeats.
            QVERIFY(server.requestCount("/half") <= int(replies.size()));
        }
    }

    // Whoever has asked tries again then. The repeat would have as much time once more.
    void theTimeOutOfAStalledAnswerEndsItsRepeatsToo() {
        Http_client::set_timeout(4400ms); // soon after the third repeat
        const auto reset = qScopeGuard([] { Http_client::set_timeout(2min); });
        StalledAnswer::setLongestSilence(800ms);
        server.answer("/half", {.body = "good", .stallAfter = 2});
        std::optional<Http_result> answer;
        const auto transfer = ask("/half", answer);
        // The answer stalls each time, so only the time-out can end it. The third repeat starts at
        // about 4 seconds; with 4.4 seconds of its own it would run past 8, beyond the 7 allowed
        // here.
        QTRY_VERIFY_WITH_TIMEOUT(answer, 7000);
        QVERIFY(!answer->complete);
    }

    // A line that is slow but steady, be it the repeat's.
    void noAnswerThatGoesOnIsCutOff() {
        QTcpServer slow;
        QVERIFY(slow.listen(QHostAddress::LocalHost));
        int requests = 0;
        connect(&slow, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = slow.nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [&requests, socket] {
                const bool isRequest = socket->readAll().startsWith("GET");
                socket->write("HTTP/1.1 200 OK\r\nContent-Length: 20\r\n\r\n");
                if (!isRequest)
                    return;
                // The first request gets this one byte and no more, so it counts as stalled and is
                // repeated. The second gets a byte every 100 ms from then on.
                socket->write("x");
                if (++requests == 1)
                    return;
                auto* const clock = new QTimer(socket);
                connect(clock, &QTimer::timeout, socket, [socket] { socket->write("x"); });
                clock->start(100ms);
            });
        });
        Http_request request(QString("http://127.0.0.1:%1/").arg(slow.serverPort()), nullptr);
        request.is_cheap = true;
        std::optional<Http_result> answer;
        const Http_transfer transfer(client, request,
                                     [&](const Http_result& result) { answer = result; });
        QTRY_VERIFY(answer);
        // The 19 further bytes take about 1.9 seconds, many times the longest silence, but no
        // single gap is longer than 100 ms. Exactly two requests show that the repeat wasn't cut
        // off or doubled.
        QCOMPARE(answer->body, QByteArray(20, 'x'));
        QCOMPARE(requests, 2);
    }

    void aPoorLineMayPause() {
        QTcpServer slow;
        QVERIFY(slow.listen(QHostAddress::LocalHost));
        int connections = 0;
        connect(&slow, &QTcpServer::newConnection, [&] {
            QTcpSocket* const socket = slow.nextPendingConnection();
            // Only the first connection ever gets an answer. Whatever the client tries elsewhere
            // during the pause leads nowhere, so "good" must come from the connection that paused.
            if (++connections > 1) // nobody else is answered
                return;
            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngo");
            QTimer::singleShot(900ms, socket, [socket] { socket->write("od"); });
        });
        const Http_request request(QString("http://127.0.0.1:%1/").arg(slow.serverPort()), nullptr);
        std::optional<Http_result> answer;
        const Http_transfer transfer(client, request,
                                     [&](const Http_result& result) { answer = result; });
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
        // Shows that the pause of 900 ms did arouse suspicion, so that the test isn't passed by a
        // client that simply waits.
        QVERIFY(connections > 1);
    }

    void afterAChangeOfTheNetworkEverySilentRequestIsSentOnceMore() {
        Http_client fresh;
        std::optional<Http_result> answer;
        StalledAnswer::setLongestSilence(1s);
        server.answerInTurn("/new", {{.body = "go", .stallAfter = 1}, {.body = "good"}});
        const Http_transfer transfer(fresh, Http_request(server.url("/new"), nullptr),
                                     [&](const Http_result& result) { answer = result; });
        QVERIFY(server.waitForRequests(1, "/new"));
        // Gives the first byte time to arrive, so that the change of the network meets an answer
        // that has begun and then stalled.
        QTest::qWait(100);
        NetworkWatch::instance().noteChange();
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
    }

    // A hotel's login page may come for as long as a connection is kept.
    void allLeaveTheirConnectionsWhenSomebodyElseAnswers() {
        const QByteArray page = "<html>Welcome to our hotel</html>";
        // mayBeMissing goes into the request, and isLeft says whether the connections must be
        // abandoned after the reply. The same 404 page counts as a stranger's answer for a map,
        // but as the server's own for a tile that may be missing. A 503 doesn't count as a
        // stranger's either.
        const struct {
            HttpReply reply;
            bool mayBeMissing;
            bool isLeft;
        } cases[] = {
            {{.body = page}, false, true},
            {{.status = 302, .headers = {{"Location", "/login"}}}, false, true},
            {{.status = 404, .body = page}, false, true},
            {{.status = 404, .body = page}, true, false}, // the server has no such tile
            {{.status = 503, .body = page}, false, false},
        };
        Http_client other;
        // Asks for the map and returns the number of the connection that the request came on.
        // Equal numbers in two calls mean that the connection was kept.
        const auto connectionOf = [this](Http_client& asking, bool mayBeMissing = false) {
            Http_request request(server.url("/map"), nullptr);
            request.may_be_missing = mayBeMissing;
            bool isAnswered = false;
            const Http_transfer transfer(asking, request,
                                         [&](const Http_result&) { isAnswered = true; });
            return QTest::qWaitFor([&] { return isAnswered; })
                       ? server.requests("/map").back().connection
                       : -1;
        };
        for (const auto& [reply, mayBeMissing, isLeft] : cases) {
            server.reset();
            server.answer("/login", {.body = page});
            server.answer("/map", {.body = "good"});
            // The other client never sees the strange reply itself. Its connection is noted
            // beforehand to find out whether the news reaches it as well.
            const int idle = connectionOf(other);
            server.answer("/map", reply);
            const int wrong = connectionOf(client, mayBeMissing);
            server.answer("/map", {.body = "good"});
            QCOMPARE(connectionOf(client) != wrong, isLeft);
            QCOMPARE(connectionOf(other) != idle, isLeft);
        }
    }

    void aNetworkToSignInToHasNoSayInWhatIsMissing() {
        const QByteArray page = "<html>Welcome to our hotel</html>";
        Http_client fresh;
        // True only if an answer came and counts as lost, so a request without any answer fails
        // the positive checks.
        const auto isLost = [&](const QString& path, bool mayBeMissing) {
            std::optional<Http_result> answer;
            Http_request request(server.url(path), nullptr);
            request.may_be_missing = mayBeMissing;
            const Http_transfer transfer(fresh, request,
                                         [&](const Http_result& result) { answer = result; });
            return QTest::qWaitFor([&] { return answer.has_value(); }) && answer->is_lost();
        };
        server.answer("/tile", {.status = 404, .body = page});
        server.answer("/map", {.body = page});
        // The order matters: the page in place of the map reveals the foreign network, and only
        // after that does the 404 for the tile count as lost. Once the map has come properly, the
        // same 404 is believed.
        QVERIFY(isLost("/map", false));
        QVERIFY(isLost("/tile", true));
        server.answer("/map", {.body = "good"});
        QVERIFY(!isLost("/map", false));
        QVERIFY(!isLost("/tile", true)); // says the server itself
    }

    void whatIsMissingIsAskedForAtOnceWhenTheNetworkChanges() {
        NetworkRetry retry;
        QSignalSpy due(&retry, &NetworkRetry::due);
        // A change before anything is missing must not set off a retry.
        NetworkWatch::instance().noteChange();
        QTest::qWait(700);
        QCOMPARE(due.count(), 0);
        // The first miss returns true and further ones false, until settle makes the next a first
        // one again.
        QVERIFY(retry.miss(server.url("/")));
        QVERIFY(!retry.miss(server.url("/")));
        NetworkWatch::instance().noteChange();
        QTRY_COMPARE_WITH_TIMEOUT(due.count(), 1, 4000);
        retry.settle();
        QVERIFY(retry.miss(server.url("/")));
    }

    // Qt alone would take 30 seconds.
    void anAddressThatAnswersNothingIsSoonLeftForTheNext() {
        const QList<QHostAddress> all = QNetworkInterface::allAddresses();
        // IPv4 has many loopback addresses, but IPv6 has only ::1. The IPv6 case needs a second
        // address for the server that answers, so it takes a global one of this machine and is
        // left out where there is none.
        const auto present = std::ranges::find_if(all, [](const QHostAddress& address) {
            return address.protocol() == QAbstractSocket::IPv6Protocol && address.isGlobal();
        });
        std::vector<std::array<QHostAddress, 2>> cases{
            {QHostAddress("127.0.0.2"), QHostAddress("127.0.0.1")}};
        if (present != all.end())
            cases.push_back({QHostAddress("::1"), *present});
        for (const auto& [silent, good] : cases) {
            QTcpServer peer;
            QVERIFY(peer.listen(good));
            answerAll(peer);
            const SilentPlace place(silent, peer.serverPort());
            QVERIFY(place.isSilent());
            // A POST may go on to the next address just like a GET: without a connection, nothing
            // of it has been sent. Each has a new client, so the good address can't be known from
            // the round before.
            for (const auto method : {Http_request::Method::get, Http_request::Method::post}) {
                Http_client fresh;
                QCOMPARE(bodyOfTwo({silent, good}, fresh, peer.serverPort(), method), "good");
            }
        }
    }

    // Qt would turn to the former address for a minute.
    void aServiceThatHasMovedIsSoonFound() {
        QTcpServer peer;
        QVERIFY(peer.listen(QHostAddress("127.0.0.1")));
        answerAll(peer);
        // placeOfMoved must still have its initial value, 127.0.0.2. Tests run in the order of
        // their declaration, and the other one that changes it comes later. The port is the same
        // at every address, since the URL stays the same.
        const SilentPlace former(QHostAddress("127.0.0.2"), peer.serverPort());
        QVERIFY(former.isSilent());
        const QUrl url(QString("http://moved.test:%1/").arg(peer.serverPort()));
        std::optional<Http_result> answer;
        const auto ask = [&] {
            return std::make_unique<Http_transfer>(
                client, Http_request(url, nullptr),
                [&](const Http_result& result) { answer = result; });
        };
        auto transfer = ask();
        // By now the request hangs at the former address. The name then moves, and the request
        // under way has to notice it.
        QTest::qWait(500);
        placeOfMoved = "127.0.0.1";
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");

        // In another network at once, also if the former address still answers.
        QTcpServer next;
        QVERIFY(next.listen(QHostAddress("127.0.0.3"), peer.serverPort()));
        answerAll(next);
        QSignalSpy arrivals(&next, &QTcpServer::newConnection);
        placeOfMoved = "127.0.0.3";
        NetworkWatch::instance().noteChange();
        // Leaves time for the news of the other network to take effect before the next request is
        // made.
        QTest::qWait(1000);
        answer.reset();
        transfer = ask();
        QTRY_VERIFY(answer);
        QCOMPARE(arrivals.count(), 1);

        // What may be repeated isn't left at a former address that takes all and never answers.
        QTcpServer mute;
        QVERIFY(mute.listen(QHostAddress("127.0.0.4"), peer.serverPort()));
        placeOfMoved = "127.0.0.4";
        NetworkWatch::instance().noteChange();
        QTest::qWait(1000);
        Http_request change(url, nullptr);
        change.method = Http_request::Method::post;
        change.body = "x";
        change.may_be_repeated = true;
        answer.reset();
        const Http_transfer changing(client, change,
                                     [&](const Http_result& result) { answer = result; });
        // The change must have reached the mute server before the name moves on, or it could go
        // straight to the new place.
        QTRY_VERIFY(mute.hasPendingConnections());
        placeOfMoved = "127.0.0.3";
        QTRY_VERIFY(answer);
        // The mute server has taken the connection and may have got the change, so the outcome
        // can't be known.
        QVERIFY(answer->outcome_unknown);
    }

    // Some have other addresses every minute, and the former ones still work.
    void aServiceMayTakeItsTimeAtAFormerAddress() {
        server.answer("POST /", {.body = "good", .delayMs = 2000});
        QTcpServer next;
        // Uses the port of the scripted server, so that the name moves to another address under
        // the same URL.
        QVERIFY(next.listen(QHostAddress("127.0.0.3"), quint16(server.url().port())));
        answerAll(next);
        placeOfMoved = "127.0.0.1";
        NetworkWatch::instance().noteChange();
        QTest::qWait(1000);
        QUrl url = server.url("/");
        url.setHost("moved.test");
        Http_request change(url, nullptr);
        change.method = Http_request::Method::post;
        change.body = "x";
        change.may_be_repeated = true;
        std::optional<Http_result> answer;
        const Http_transfer changing(client, change,
                                     [&](const Http_result& result) { answer = result; });
        // The change has arrived at the former address before the name moves. This server answers
        // other requests at once, unlike the mute one above, so its 2 seconds are to be waited
        // for.
        QTRY_COMPARE(server.requestCount("POST /"), 1);
        placeOfMoved = "127.0.0.3";
        QTRY_VERIFY(answer);
        QCOMPARE(answer->body, "good");
    }

    // Qt tries both protocols only for the first connection, and keeps to what has answered then.
    void aServerThatFallsSilentByOneProtocolIsSoonReachedByTheOther() {
        const QHostAddress present("::1"), old("127.0.0.1");
        QTcpServer peer;
        QVERIFY(peer.listen(old));
        answerAll(peer);
        const quint16 port = peer.serverPort();
        auto other = std::make_unique<QTcpServer>();
        if (!other->listen(present, port))
            QSKIP("This machine has no IPv6.");
        answerAll(*other);
        // Lets Qt meet the server by IPv6, the address listed first, and remember that choice for
        // the name.
        QCOMPARE(bodyOfTwo({present, old}, client, port), "good");
        // The server must go before the silent place can have its port. Its connections go with
        // it, so the next request needs a new one, which IPv6 no longer gives.
        other.reset();
        const SilentPlace place(present, port);
        QVERIFY(place.isSilent());
        QCOMPARE(bodyOfTwo({present, old}, client, port), "good");
    }

    // Their own pause would be 5 seconds.
    void whatIsMissingIsAskedForAtOnceWhenTheServerIsBack() {
        const auto outcomeOf = [&](const QUrl& url) {
            std::optional<Http_result> answer;
            const Http_transfer transfer(client, Http_request(url, nullptr),
                                         [&](const Http_result& result) { answer = result; });
            return QTest::qWaitFor([&] { return answer.has_value(); }) ? answer->status : -1;
        };
        ScriptedServer remote; // which nobody has heard of lately
        remote.answer("*", {.body = "good"});
        remote.answer("/gateway", {.status = 502});
        QCOMPARE(outcomeOf(remote.url("/gateway")), 502);
        NetworkRetry layer;
        QSignalSpy due(&layer, &NetworkRetry::due);
        layer.miss(remote.url("/layer"));
        // The 502 and the miss alone don't lead to a retry so soon. Then an ordinary request to
        // the same server succeeds, and that must bring the layer's retry within a second.
        QVERIFY(!due.wait(300));
        QCOMPARE(outcomeOf(remote.url("/")), 200);
        QVERIFY(due.wait(1000));

        // The scripted server under another name. The status is 0 as long as the name can't be
        // resolved, since no HTTP reply ever comes.
        const auto inField = [&](const char* name) {
            QUrl url = server.url("/");
            url.setHost(name);
            return url;
        };
        std::array<NetworkRetry, 2> tiles;
        QSignalSpy first(&tiles[0], &NetworkRetry::due), second(&tiles[1], &NetworkRetry::due);
        QCOMPARE(outcomeOf(inField("a.field.test")), 0);
        QCOMPARE(outcomeOf(inField("b.field.test")), 0);
        tiles[0].miss(inField("a.field.test"));
        tiles[1].miss(inField("b.field.test"));
        QVERIFY(!first.wait(1200));
        areNamesKnown = true;
        QVERIFY(first.wait(2000));
        // The second host was missing under a different name. It must follow within 200 ms of the
        // first, so what is learnt of one host serves the other as well.
        QTRY_COMPARE_WITH_TIMEOUT(second.count(), 1, 200);
        QCOMPARE(outcomeOf(inField("a.field.test")), 200);
    }

    void aServerIsLeftAloneForAsLongAsItAsks() {
        const auto now = QDateTime::currentDateTimeUtc();
        const auto inHttp = [](const QDateTime& time) {
            return QLocale::c().toString(time, "ddd, dd MMM yyyy hh:mm:ss 'GMT'").toLatin1();
        };
        const struct {
            int status;
            QByteArray wish;
            QByteArray date;
            int seconds;
        } cases[] = {
            {503, "20", {}, 20},
            {200, "20", {}, 0}, // it is fit again
            {429, inHttp(now.addSecs(40)), {}, 40},
            {503, inHttp(now.addDays(9).addSecs(30)), inHttp(now.addDays(9)), 30}, // by its clock
            {503, "999999999999", {}, 300},
            {404, "20", {}, 300}, // says nothing about the server
            {200, {}, {}, 0},
            {503, "soon", {}, 0},
            {503, "-5", {}, 0},
        };
        // Each case starts with the pause that the one before left. That is how the 404 is tested:
        // it asks for 20 seconds, but the 300 from the case before, the upper limit, must remain.
        // The 200 after it ends the pause, so that "soon" and "-5" must yield 0 by being ignored.
        for (const auto& [status, wish, date, seconds] : cases) {
            std::optional<Http_result> answer;
            HttpReply reply{.status = status, .headers = {{"Retry-After", wish}}, .body = "busy"};
            if (!date.isEmpty())
                reply.headers.push_back({"Date", date});
            server.answer("/busy", reply);
            const auto transfer = ask("/busy", answer);
            QTRY_VERIFY(answer);
            // The pause belongs to the server, so it is asked for under a path that was never
            // requested. Up to 3 seconds may have passed since the reply or been lost in rounding.
            const double left = ServerPause::left(server.url("/other")).count() / 1000.0;
            QVERIFY2(left <= seconds && left >= seconds - 3, wish);
        }

        server.answer("/busy", {.status = 503, .headers = {{"Retry-After", "2"}}});
        std::optional<Http_result> answer;
        const auto transfer = ask("/busy", answer);
        QTRY_VERIFY(answer);
        // The retry's own pause is a mere 50 ms, so that the 2 seconds of the server decide:
        // nothing is due in the first 1.5 seconds, and it is due by 3.
        qputenv("KARTIX_TEST_RETRY_MS", "50");
        NetworkRetry retry;
        QSignalSpy due(&retry, &NetworkRetry::due);
        retry.miss(server.url("/busy"));
        qunsetenv("KARTIX_TEST_RETRY_MS");
        QVERIFY(!due.wait(1500));
        QVERIFY(due.wait(1500));
    }

    void oneRequestAtATimeFeelsWhetherAServerIsBack() {
        qputenv("KARTIX_TEST_RETRY_MS", "50");
        const auto restore = qScopeGuard([] { qunsetenv("KARTIX_TEST_RETRY_MS"); });
        server.answer("/busy", {.status = 503, .headers = {{"Retry-After", "3600"}}});
        std::optional<Http_result> answer;
        auto transfer = ask("/busy", answer);
        QTRY_VERIFY(answer);
        const QString text = answer->service_error().message();
        // A second may have begun between the reply and the making of the text.
        QVERIFY2(text.endsWith("in 3600 s.") || text.endsWith("in 3599 s."), qUtf8Printable(text));

        std::array<NetworkRetry, 6> tiles;
        int trials = 0;
        std::set<const NetworkRetry*> tried;
        for (NetworkRetry& tile : tiles) {
            // Each trial fails at once and is reported as a new miss, as a tile would do when the
            // server is still busy.
            connect(&tile, &NetworkRetry::due, &tile, [&] {
                ++trials;
                tried.insert(&tile);
                tile.miss(server.url("/busy"));
            });
            tile.miss(server.url("/busy"));
        }
        QTest::qWait(1800); // time for three
        // Six tiles that each tried every 50 ms would come to some two hundred trials in 1.8
        // seconds. At most 3 shows that they take turns and wait in between.
        QVERIFY2(trials > 0 && trials <= 3, qPrintable(QString::number(trials)));

        qputenv("KARTIX_TEST_RETRY_MS", "1000"); // the trial after the next one is far off
        trials = 0;
        // Waits for the next trial, after which the pause is long. The due signals that follow the
        // good answer then come from the answer and not from a trial.
        QTRY_VERIFY(trials > 0);
        server.answer("/busy", {.body = "good"});
        tried.clear();
        transfer = ask("/busy", answer);
        // The set counts each tile once however often it is due, so all six must have been told.
        QTRY_COMPARE(tried.size(), tiles.size());
    }
};

// Makes a main function with an event loop but no need for a display. The moc file has to be
// included below because the class with Q_OBJECT is declared in a source file, not in a header.
QTEST_GUILESS_MAIN(TestDeadConnections)
#include "tst_dead_connections.moc"

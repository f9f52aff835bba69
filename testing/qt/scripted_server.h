#pragma once

#include "testing/qt/http_reply.h"
#include "testing/qt/http_request.h"

#include <QUrl>

#include <functional>
#include <memory>
#include <vector>

namespace Testing {

// An HTTP/1.1 server on a free loopback port that answers as the test tells it to, and remembers
// what it was asked. It has a thread of its own, so the code under test may block.
//
//     ScriptedServer server;
//     server.answer("/tiles/*", {.body = picture});
//     server.answerInTurn("POST /token", {{.status = 503}, jsonReply(R"({"token":"t"})")});
//     load(server.url("/tiles/0/0/0"));
//     QTRY_COMPARE(server.requestCount("/tiles/*?token=t"), 1);
//
// A route is "[METHOD ]path[?name=value&...]", without percent-encoding. A "*" in the path or in a
// value stands for any text; the parameters must be among the request's query items or form fields.
// Of the routes that match, the one given last answers; without one the answer is 404. "HEAD /",
// with which clients find out whether a server is awake, succeeds and isn't remembered, unless a
// route names HEAD.
//
// Needs a QCoreApplication. Any thread may call any function, handlers too. Qt's client opens six
// connections to a server at most, and by itself repeats a request that met a `hangUp`.
class ScriptedServer {
public:
    enum class Scheme { Http, Https };

    // Runs in the server's thread; nothing else is answered meanwhile.
    using Handler = std::function<HttpReply(const HttpRequest&)>;

    // Listens once it returns. Throws std::runtime_error when it cannot.
    explicit ScriptedServer(Scheme scheme = Scheme::Http);
    // Closes all connections, whatever they wait for.
    ~ScriptedServer();

    quint16 port() const;
    // "http://127.0.0.1:<port>", or https, and then `path`, which may have a query.
    QUrl url(const QString& path = {}) const;

    void answer(const QString& route, HttpReply reply);
    // One reply a request, and the last one from then on. Throws std::invalid_argument for none.
    void answerInTurn(const QString& route, std::vector<HttpReply> replies);
    void answerWith(const QString& route, Handler handler);

    // Lets go the replies held until `name`, and those to come: it cannot be called too early.
    void release(const QString& name);

    // The requests that have arrived, oldest first, answered or not.
    std::vector<HttpRequest> requests(const QString& route = "*") const;
    int requestCount(const QString& route = "*") const;
    // Blocks, without handling events, until `count` have arrived; false when the time is over.
    [[nodiscard]] bool waitForRequests(int count, const QString& route = "*",
                                       int timeoutMs = 10'000) const;

    // From now on, requests with a larger body are remembered without it and their files' content.
    void setLargestKeptBody(int bytes);

    // Connections that neither side has closed: shows that a client gave up a stalled request.
    int openConnections() const;

    // Forgets routes, requests and released names. Connections stay as they are.
    void reset();

    // Https servers show a self-signed certificate for "localhost" and 127.0.0.1. This adds it to
    // the authorities of the process's default TLS configuration, or takes it out again.
    static void setCertificateTrusted(bool trusted);

private:
    class Private;
    std::unique_ptr<Private> d;
};

} // namespace Testing

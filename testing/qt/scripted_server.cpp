/*
 * Runs a listening socket in a thread of its own and answers requests by routes that other threads
 * may change at any time. Each accepted socket gets an HttpConnection, which calls back into
 * replyTo() and isReleased() in the server's thread. The routes, the remembered requests and the
 * released names are shared under one mutex. What touches a socket is posted to the server's
 * thread instead, since sockets may be used only where they live.
 */
#include "testing/qt/scripted_server.h"

#include "testing/qt/http_connection.h"

#include <QFile>
#include <QNetworkProxy>
#include <QRegularExpression>
#include <QSet>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>
#include <QThread>

#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <future>
#include <mutex>
#include <stdexcept>

namespace Testing {
namespace {

// A route's text, taken apart once. Answering and counting both match through it, so a route means
// the same in answer() and in requestCount().
class Route {
public:
    explicit Route(const QString& text) {
        // "POST /token" has the method POST and the path "/token"; "/token" and "*" have no method
        // and match them all. An empty text, or a method alone, leaves no path and is refused.
        const bool hasMethod = !text.startsWith('/') && !text.startsWith('*');
        m_method = hasMethod ? text.section(' ', 0, 0) : QString();
        const QString target = hasMethod ? text.section(' ', 1) : text;
        if (target.isEmpty())
            throw std::invalid_argument("the route has no path: " + text.toStdString());
        m_path = wildcard(target.section('?', 0, 0));
        // Only the first "=" divides, so "sum=1=1" asks for the value "1=1". An item without a
        // value, like "empty=", matches just an empty value.
        for (const QString& item : target.section('?', 1).split('&', Qt::SkipEmptyParts))
            m_parameters.emplace_back(item.section('=', 0, 0), wildcard(item.section('=', 1)));
    }

    bool matches(const HttpRequest& request) const {
        // An item sent without a value is empty but not null, and so counts as given.
        const auto isGiven = [&](const auto& parameter) {
            const QString value = request.parameter(parameter.first);
            return !value.isNull() && parameter.second.match(value).hasMatch();
        };
        return (m_method.isEmpty() || m_method == request.method) &&
               m_path.match(request.path).hasMatch() && std::ranges::all_of(m_parameters, isGiven);
    }

    // False for a route without a method: a "*" route doesn't turn off the special answer to "HEAD
    // /".
    bool names(const QString& method) const { return m_method == method; }

private:
    static QRegularExpression wildcard(const QString& text) {
        const QString pattern = QRegularExpression::escape(text).replace("\\*", ".*");
        return QRegularExpression(QRegularExpression::anchoredPattern(pattern),
                                  QRegularExpression::DotMatchesEverythingOption);
    }

    QString m_method;
    QRegularExpression m_path;
    std::vector<std::pair<QString, QRegularExpression>> m_parameters;
};

// The resource holds the certificate and its private key in one text. The listener and
// setCertificateTrusted() both read it, so what is trusted is what the server shows.
QByteArray certificateAndKey() {
    QFile file(":/testing/localhost.pem");
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("the test certificate is not linked in");
    return file.readAll();
}

// Hands out connected sockets, which are its children.
class Listener : public QTcpServer {
public:
    Listener(ScriptedServer::Scheme scheme, std::function<void(QTcpSocket*)> onConnection)
        : m_onConnection(std::move(onConnection)) {
        if (scheme == ScriptedServer::Scheme::Https) {
            const QByteArray pem = certificateAndKey();
            m_tls.emplace();
            m_tls->setLocalCertificate(QSslCertificate(pem));
            // The algorithm must fit the key in the resource, or the key comes out null.
            m_tls->setPrivateKey(QSslKey(pem, QSsl::Ec));
            m_tls->setPeerVerifyMode(QSslSocket::VerifyNone);
        }
        setProxy(QNetworkProxy::NoProxy); // a test may have set one for the application
        // Qt's backlog of 50 would make a burst of clients wait for a second.
        if (!listen(QHostAddress::LocalHost) || ::listen(int(socketDescriptor()), SOMAXCONN) != 0)
            throw std::runtime_error("cannot listen: " + errorString().toStdString());
    }

private:
    void incomingConnection(qintptr descriptor) override {
        QSslSocket* secure = m_tls ? new QSslSocket(this) : nullptr;
        QTcpSocket* socket = secure ? secure : new QTcpSocket(this);
        if (!socket->setSocketDescriptor(descriptor))
            qFatal("ScriptedServer cannot accept: %s", qPrintable(socket->errorString()));
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        // Deleting the socket also deletes its HttpConnection, and lowers the count of open
        // connections.
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        // The HttpConnection is attached before the handshake starts, so it misses none of the
        // decrypted bytes.
        m_onConnection(socket);
        if (secure) {
            secure->setSslConfiguration(*m_tls);
            secure->startServerEncryption();
        }
    }

    std::function<void(QTcpSocket*)> m_onConnection;
    std::optional<QSslConfiguration> m_tls;
};

} // namespace

class ScriptedServer::Private final : public QThread, public HttpConnection::Script {
public:
    explicit Private(Scheme scheme) : scheme(scheme) {
        // The future becomes ready when run() is listening or has failed. After a failure
        // m_listener is still null: the thread must then have ended before this object goes, as
        // the destructor won't run, and get() throws the stored exception to the caller.
        std::future<quint16> listening = m_listening.get_future();
        start();
        listening.wait();
        if (!m_listener)
            wait();
        port = listening.get();
    }

    ~Private() override {
        // Ends exec(), after which run() destroys the listener and its sockets in their own
        // thread. Waiting keeps the members alive until then; a handler that blocks holds this up.
        quit();
        wait();
    }

    // Posts to the listener and returns, so it may be called with the mutex held: isReleased()
    // locks it later, in the server's thread. The connections are children of the sockets and so
    // are found below the listener.
    void sendReleasedReplies() {
        QMetaObject::invokeMethod(
            m_listener,
            [listener = m_listener] {
                for (HttpConnection* connection : listener->findChildren<HttpConnection*>())
                    connection->sendIfReleased();
            },
            Qt::QueuedConnection);
    }

    // The caller holds the mutex.
    int count(const Route& route) const {
        return int(std::ranges::count_if(requests, std::bind_front(&Route::matches, &route)));
    }

    const Scheme scheme;
    quint16 port = 0;
    std::atomic<int> openConnections = 0;
    std::atomic<int> largestKeptBody = std::numeric_limits<int>::max();

    mutable std::mutex mutex; // guards the rest
    std::condition_variable requestArrived;
    std::vector<std::pair<Route, std::shared_ptr<Handler>>> routes; // newest first
    std::vector<HttpRequest> requests;
    QSet<QString> released;

private:
    void run() override {
        // The listener must be made in this thread for its sockets to live here. The optional lets
        // its constructor run inside the try block and the object outlast it.
        std::optional<Listener> listener;
        try {
            listener.emplace(scheme, [this](QTcpSocket* socket) { serve(socket); });
        } catch (const std::runtime_error&) {
            m_listening.set_exception(std::current_exception());
            return;
        }
        // Set before the promise, since the constructor reads it as soon as the future is ready.
        m_listener = &*listener;
        m_listening.set_value(listener->serverPort());
        exec();
    }

    void serve(QTcpSocket* socket) {
        ++openConnections;
        // Falls when the socket is destroyed, which is a little after the disconnection, or
        // together with the listener.
        connect(socket, &QObject::destroyed, [this] { --openConnections; });
        new HttpConnection(socket, ++m_connections, *this);
    }

    HttpReply replyTo(const HttpRequest& request) override {
        std::unique_lock lock(mutex);
        // Checked before the request is remembered, so that such a probe neither counts nor wakes
        // a waiting test. The empty reply is a 200.
        const auto namesHead = [](const auto& entry) { return entry.first.names("HEAD"); };
        if (request.method == "HEAD" && request.path == "/" &&
            std::ranges::none_of(routes, namesHead))
            return {};
        // Remembered before the handler runs, so a test can wait for a request whose reply is held
        // or stalls. The handler still gets the whole body.
        requests.push_back(withoutBulk(request, largestKeptBody));
        requestArrived.notify_all();
        for (const auto& [route, handler] : routes) {
            if (route.matches(request)) {
                const std::shared_ptr<Handler> kept = handler; // it may replace itself
                // The handler may call functions of the server that lock this mutex, which can't
                // be locked twice by one thread.
                lock.unlock();
                return (*kept)(request);
            }
        }
        return {.status = 404};
    }

    bool isReleased(const QString& name) const override {
        const std::lock_guard lock(mutex);
        return released.contains(name);
    }

    std::promise<quint16> m_listening;
    Listener* m_listener = nullptr;
    int m_connections = 0;
};

ScriptedServer::ScriptedServer(Scheme scheme) : d(std::make_unique<Private>(scheme)) {}

ScriptedServer::~ScriptedServer() = default;

quint16 ScriptedServer::port() const {
    return d->port;
}

QUrl ScriptedServer::url(const QString& path) const {
    const QString scheme = d->scheme == Scheme::Https ? "https" : "http";
    // The number and not "localhost", which may resolve to the IPv6 address while the server
    // listens on the IPv4 one.
    return QUrl(scheme + "://127.0.0.1:" + QString::number(d->port) + path);
}

void ScriptedServer::answer(const QString& route, HttpReply reply) {
    answerWith(route, [reply = std::move(reply)](const HttpRequest&) { return reply; });
}

void ScriptedServer::answerInTurn(const QString& route, std::vector<HttpReply> replies) {
    if (replies.empty())
        throw std::invalid_argument("no replies for " + route.toStdString());
    // With two replies the turns 0, 1, 2, 3 pick the replies 0, 1, 1, 1. The counter needs no
    // lock, as handlers run one at a time in the server's thread.
    answerWith(route, [replies = std::move(replies), turn = size_t(0)](const HttpRequest&) mutable {
        return replies[std::min(turn++, replies.size() - 1)];
    });
}

void ScriptedServer::answerWith(const QString& route, Handler handler) {
    const std::lock_guard lock(d->mutex);
    // In front, because replyTo() takes the first route that matches.
    d->routes.emplace(d->routes.begin(), route, std::make_shared<Handler>(std::move(handler)));
}

void ScriptedServer::release(const QString& name) {
    const std::lock_guard lock(d->mutex);
    // Inserted before the call is posted, so that the connections find the name when they ask.
    d->released.insert(name);
    d->sendReleasedReplies();
}

std::vector<HttpRequest> ScriptedServer::requests(const QString& route) const {
    std::vector<HttpRequest> matching;
    const std::lock_guard lock(d->mutex);
    std::ranges::copy_if(d->requests, std::back_inserter(matching),
                         std::bind_front(&Route::matches, Route(route)));
    return matching;
}

int ScriptedServer::requestCount(const QString& route) const {
    const std::lock_guard lock(d->mutex);
    return d->count(Route(route));
}

bool ScriptedServer::waitForRequests(int count, const QString& route, int timeoutMs) const {
    const Route wanted(route);
    std::unique_lock lock(d->mutex);
    // The condition is tested before any waiting, so requests that came earlier count. The mutex
    // is free during the wait, or none could be added.
    return d->requestArrived.wait_for(lock, std::chrono::milliseconds(timeoutMs),
                                      [&] { return d->count(wanted) >= count; });
}

void ScriptedServer::setLargestKeptBody(int bytes) {
    d->largestKeptBody = bytes;
}

int ScriptedServer::openConnections() const {
    return d->openConnections;
}

void ScriptedServer::reset() {
    // A reply that is still held then needs a new release of its name. Connections go on being
    // numbered from where they were.
    const std::lock_guard lock(d->mutex);
    d->routes.clear();
    d->requests.clear();
    d->released.clear();
}

void ScriptedServer::setCertificateTrusted(bool trusted) {
    const QSslCertificate certificate(certificateAndKey());
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    QList<QSslCertificate> authorities = configuration.caCertificates();
    // Taken out first in both cases, so repeated calls don't add it twice. Connections that are
    // already open aren't affected.
    authorities.removeAll(certificate);
    if (trusted)
        authorities.append(certificate);
    configuration.setCaCertificates(authorities);
    QSslConfiguration::setDefaultConfiguration(configuration);
}

} // namespace Testing

#include "utility_qt/single_send.h"

#include "utility_qt/connection_watch.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/stalled_answer.h"

#include <QAuthenticator>
#include <QBuffer>
#include <QNetworkAccessManager>
#include <QNetworkCookieJar>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QTimer>

#include <algorithm>

namespace NetworkUtility {
namespace {

constexpr char singleUseBodyName[] = "singleUseBody";

// Qt rewinds a body before it repeats a request, and gives up with ContentReSendError if it cannot.
// It would bypass a QBuffer, and a buffered device would be read ahead of what was sent.
class SingleUseBody : public QIODevice {
public:
    explicit SingleUseBody(std::unique_ptr<QIODevice> source)
        : m_source(source.release()), m_size(m_source ? m_source->size() : 1) {
        if (m_source)
            m_source->setParent(this);
        setObjectName(singleUseBodyName);
        open(ReadOnly | Unbuffered);
    }

    qint64 size() const override { return m_size; }

    bool reset() override {
        if (m_rewindsAllowed > 0)
            --m_rewindsAllowed;
        else if (m_spent || m_size == 0)
            return false;
        m_spent = false;
        return QIODevice::reset();
    }

    // A challenge shows that nothing was carried out. One without a realm is that of NTLM or
    // Negotiate, whose handshake has a further round that Qt does not announce.
    void allowAnswerTo(const QAuthenticator& challenge) {
        const int rounds = challenge.realm().isEmpty() ? 2 : 1;
        // Qt rewinds three times for each. Only reading would show where the next round begins.
        m_rewindsAllowed = m_size == 0 ? 3 * rounds : rounds;
    }

    // The watch is asked for as soon as the connection stands.
    void setWatch(ConnectionWatch* watch) { m_watch = watch; }

    // Nobody reads an empty body, and so this tells that its request has left.
    void setEmptySent() { m_hasBegun = m_spent = m_size == 0; }

    bool hasBegun() const { return m_hasBegun; }
    bool isSpent() const { return m_spent; }
    bool isUnreadable() const { return m_unreadable; }

protected:
    qint64 readData(char* data, qint64 maximum) override {
        const qint64 wanted = std::min(maximum, m_size - pos());
        if (wanted <= 0)
            return 0;
        if (pos() == 0)
            m_watch->findConnection();
        const qint64 count = m_source && m_source->seek(pos()) ? m_source->read(data, wanted) : -1;
        if (count <= 0) { // Qt would wait for the rest for ever
            m_unreadable = true;
            QMetaObject::invokeMethod(parent(), "abort", Qt::QueuedConnection);
            return -1;
        }
        m_hasBegun = true;
        m_spent = m_spent || pos() + count == m_size;
        return count;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    QIODevice* const m_source;
    const qint64 m_size;
    bool m_hasBegun = false; // to leave
    bool m_spent = false;
    bool m_unreadable = false;
    int m_rewindsAllowed = 0;
    ConnectionWatch* m_watch = nullptr;
};

const SingleUseBody* singleUseBodyOf(const QNetworkReply& reply) {
    return static_cast<SingleUseBody*>(
        reply.findChild<QIODevice*>(singleUseBodyName, Qt::FindDirectChildrenOnly));
}

// Gives the account, unless there is none or it has been tried.
bool answerWith(QAuthenticator& challenge, QString& user, const QString& password) {
    if (user.isEmpty())
        return false;
    challenge.setUser(std::exchange(user, {}));
    challenge.setPassword(password);
    return true;
}

// The proxy that Qt would take. The application's may come from the system's configuration.
QNetworkProxy proxyFor(const QNetworkAccessManager& manager, const QUrl& url) {
    if (!manager.proxyFactory() && manager.proxy().type() != QNetworkProxy::DefaultProxy)
        return manager.proxy();
    const QNetworkProxyQuery query(url);
    const QList<QNetworkProxy> proxies = manager.proxyFactory()
                                             ? manager.proxyFactory()->queryProxy(query)
                                             : QNetworkProxyFactory::proxyForQuery(query);
    const bool isPlain = url.scheme() == QLatin1String("http");
    const auto found = std::ranges::find_if(proxies, [&](const QNetworkProxy& proxy) {
        return proxy.isTransparentProxy() || (isPlain && proxy.isCachingProxy());
    });
    return found == proxies.end() ? QNetworkProxy(QNetworkProxy::NoProxy) : *found;
}

// Qt uses the accounts that it knows without a signal, and the repetition then looks like that
// after a hang-up. So it is told none: `own` is new, and those of the proxy and the URL are held
// back.
void answerChallenges(QNetworkAccessManager& own, QNetworkAccessManager& manager, const QUrl& url,
                      SingleUseBody* body) {
    QObject::connect(&own, &QNetworkAccessManager::authenticationRequired, body,
                     [&manager, body, user = url.userName(), password = url.password()](
                         QNetworkReply* reply, QAuthenticator* challenge) mutable {
                         body->allowAnswerTo(*challenge);
                         if (!answerWith(*challenge, user, password))
                             emit manager.authenticationRequired(reply, challenge);
                     });

    QNetworkProxy proxy = proxyFor(manager, url);
    // A tunnel is challenged before anything of the request has left.
    const bool isPlain = url.scheme() == QLatin1String("http");
    QString user;
    const QString password = proxy.password();
    if (isPlain && proxy.type() != QNetworkProxy::Socks5Proxy && !proxy.user().isEmpty()) {
        user = proxy.user();
        proxy.setUser({});
        proxy.setPassword({});
    }
    own.setProxy(proxy);
    QObject::connect(&own, &QNetworkAccessManager::proxyAuthenticationRequired, body,
                     [&manager, body, isPlain, user, password](const QNetworkProxy& asking,
                                                               QAuthenticator* challenge) mutable {
                         if (isPlain && asking.type() != QNetworkProxy::Socks5Proxy)
                             body->allowAnswerTo(*challenge);
                         if (!answerWith(*challenge, user, password))
                             emit manager.proxyAuthenticationRequired(asking, challenge);
                     });
}

// Has an empty body know whether its request has left. What Qt says of the connection would do, but
// for one that is given up in the end.
void followEmptyBody(const QNetworkReply& reply, SingleUseBody& body, ConnectionWatch& watch) {
    if (body.size() > 0)
        return;
    if (reply.url().scheme() == QLatin1String("https")) {
        QObject::connect(&reply, &QNetworkReply::encrypted, &body,
                         [&body] { body.setEmptySent(); });
        return;
    }
    QObject::connect(&reply, &QNetworkReply::finished, &body, [&] {
        const bool isGivenUp = reply.error() == QNetworkReply::OperationCanceledError ||
                               reply.error() == QNetworkReply::TimeoutError;
        if (!isGivenUp || watch.hasStood())
            body.setEmptySent();
    });
}

// Ends the request when its answer will not come: after `limit` without a sign of life and the time
// that the body may need on its way, or sooner if the line is dead. Qt's own time-out would run
// while the system still has bytes to send.
class Patience : public QObject {
public:
    Patience(QNetworkReply& reply, const ConnectionWatch& watch, qint64 size, int limit,
             bool mayBeRepeated, QObject* parent)
        : QObject(parent), m_reply(reply), m_silence(this), m_stalled(this) {
        constexpr qint64 mostLimits = 10; // also for the largest body
        const std::chrono::milliseconds timeOnLine =
            StalledAnswer::timeOnLine(std::max<qint64>(size, 0));
        m_silence.setSingleShot(true);
        m_silence.setInterval(static_cast<int>(
            std::min<qint64>({limit + timeOnLine.count(), mostLimits * limit, INT_MAX})));
        m_stalled.watch(
            reply, {.isSentOnce = true, .mayBeRepeated = mayBeRepeated, .timeOnLine = timeOnLine});
        const auto onMoved = [this] { go(&StalledAnswer::restart); };
        const auto onHeard = [this] { go(&StalledAnswer::heard); };
        connect(&watch, &ConnectionWatch::moved, this, onMoved);
        connect(&reply, &QNetworkReply::uploadProgress, this, onMoved);
        connect(&reply, &QNetworkReply::sslErrors, this, onMoved);
        connect(&reply, &QNetworkReply::metaDataChanged, this, onHeard);
        connect(&reply, &QNetworkReply::downloadProgress, this, onHeard);
        connect(&reply, &QNetworkReply::finished, this, [this] {
            m_silence.stop();
            m_stalled.stop();
        });
        connect(&m_silence, &QTimer::timeout, &reply, &QNetworkReply::abort);
        connect(&m_stalled, &StalledAnswer::answerLost, &reply, &QNetworkReply::abort);
        const auto askWhereItWent = [this, &watch](const QList<QHostAddress>& addresses) {
            if (const QHostAddress former = watch.placeBeside(addresses); !former.isNull())
                m_stalled.askAt(former);
        };
        if (mayBeRepeated)
            connect(&m_stalled, &StalledAnswer::serverLocated, this, askWhereItWent);
        startSilence();
    }

private:
    void startSilence() {
        if (m_silence.interval() > 0)
            m_silence.start();
    }

    void go(void (StalledAnswer::*note)()) {
        if (m_reply.isFinished()) // Qt tells of progress then too
            return;
        startSilence();
        (m_stalled.*note)();
    }

    const QNetworkReply& m_reply;
    QTimer m_silence;
    StalledAnswer m_stalled;
};

} // namespace

QString withUnknownOutcome(const QString& reason) {
    return reason.isEmpty() ? outcomeUnknownText : reason + ' ' + outcomeUnknownText;
}

QNetworkReply* sendOnce(QNetworkAccessManager& manager, const QNetworkRequest& request,
                        const QByteArray& verb, std::unique_ptr<QIODevice> source,
                        bool mayBeRepeated) {
    auto* own = new QNetworkAccessManager(&manager);
    QNetworkCookieJar* const cookies = manager.cookieJar();
    QObject* const cookiesOwner = cookies->parent();
    own->setCookieJar(cookies);
    cookies->setParent(cookiesOwner);
    QObject::connect(own, &QNetworkAccessManager::sslErrors, &manager,
                     &QNetworkAccessManager::sslErrors);

    auto* body = new SingleUseBody(std::move(source));
    answerChallenges(*own, manager, request.url(), body);
    auto* watch = new ConnectionWatch(ConnectionWatch::portFor(request.url(), own->proxy()), body);
    body->setWatch(watch);
    QNetworkRequest sent = request;
    sent.setUrl(request.url().adjusted(QUrl::RemoveUserInfo));
    sent.setTransferTimeout(0);
    QNetworkReply* reply = verb == "POST"  ? own->post(sent, body)
                           : verb == "PUT" ? own->put(sent, body)
                                           : own->sendCustomRequest(sent, verb, body);
    body->setParent(reply);
    followEmptyBody(*reply, *body, *watch);
    QObject::connect(watch, &ConnectionWatch::died, reply, &QNetworkReply::abort);
    const int limit =
        request.transferTimeout() > 0 ? request.transferTimeout() : manager.transferTimeout();
    new Patience(*reply, *watch, body->size(), limit, mayBeRepeated, body);
    QObject::connect(reply, &QObject::destroyed, own, &QObject::deleteLater);
    return reply;
}

QNetworkReply* sendOnce(QNetworkAccessManager& manager, const QNetworkRequest& request,
                        const QByteArray& verb, const QByteArray& body, bool mayBeRepeated) {
    auto buffer = std::make_unique<QBuffer>();
    buffer->setData(body);
    buffer->open(QIODevice::ReadOnly);
    return sendOnce(manager, request, verb, std::move(buffer), mayBeRepeated);
}

bool isOutcomeUnknown(const QNetworkReply& reply) {
    const SingleUseBody* body = singleUseBodyOf(reply);
    if (!body || !body->isSpent() || isRedirectKeepingBody(reply))
        return false;
    switch (reply.error()) {
    case QNetworkReply::NoError:
        return isCutShort(reply);
    case QNetworkReply::ContentReSendError:
    case QNetworkReply::RemoteHostClosedError:
    case QNetworkReply::TimeoutError:
    case QNetworkReply::OperationCanceledError:
    case QNetworkReply::TemporaryNetworkFailureError:
    case QNetworkReply::NetworkSessionFailedError:
    case QNetworkReply::UnknownNetworkError:
    case QNetworkReply::ProxyConnectionClosedError:
    case QNetworkReply::ProxyTimeoutError:
    case QNetworkReply::ProtocolFailure:
        return true;
    default:
        return false;
    }
}

bool isUnsent(const QNetworkReply& reply) {
    const SingleUseBody* body = singleUseBodyOf(reply);
    return body && !body->hasBegun() && !body->isUnreadable() &&
           (reply.error() == QNetworkReply::OperationCanceledError ||
            reply.error() == QNetworkReply::TimeoutError);
}

bool isOutcomeUnknown(int status) {
    constexpr int tooManyRequests = 429, networkAuthenticationRequired = 511;
    return status > 0 && passesByItself(status) && status != tooManyRequests &&
           status != networkAuthenticationRequired;
}

bool isRedirectKeepingBody(const QNetworkReply& reply) {
    const int status = statusOf(reply);
    return (status == 307 || status == 308) && reply.error() == QNetworkReply::ContentReSendError &&
           singleUseBodyOf(reply);
}

bool isBodyUnreadable(const QNetworkReply& reply) {
    const SingleUseBody* body = singleUseBodyOf(reply);
    return body && body->isUnreadable();
}

} // namespace NetworkUtility

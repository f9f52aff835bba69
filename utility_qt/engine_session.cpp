#include "utility_qt/engine_session.h"

#include "utility_qt/header_limit.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/secure_cookies.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/user_agent.h"

#include <QGuiApplication>
#include <QHash>
#include <QNetworkAccessManager>
#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QNetworkReply>
#include <QPointer>
#include <QQmlEngine>
#include <QQmlNetworkAccessManagerFactory>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTimer>
#include <private/qquickpixmapcache_p.h>

#include <atomic>

namespace {

// How many users have left. The engine has a pointer to that of the plugin which makes its
// managers, as each plugin has a copy of this code.
using Count = std::atomic<unsigned>;
constexpr char countProperty[] = "_kartixUsersLeft";
constexpr char keptAccountsProperty[] = "_kartixKeptAccounts";
constexpr char askedProperty[] = "_kartixAsked"; // of a reply: the address before all redirects

struct OpenCookieJar : QNetworkCookieJar {
    static void clear(QNetworkCookieJar& jar) { (jar.*(&OpenCookieJar::setAllCookies))({}); }
};

void dropCookiesOf(const QNetworkReply& reply, QNetworkCookieJar& jar) {
    const QVariant cookies = reply.header(QNetworkRequest::SetCookieHeader);
    for (QNetworkCookie cookie : cookies.value<QList<QNetworkCookie>>()) {
        cookie.normalize(reply.url());
        jar.deleteCookie(cookie);
    }
}

// A manager can forget accounts only together with all its connections. While one of them is in
// use, that waits until the next request.
void forgetAccounts(QNetworkAccessManager& manager) {
    const auto replies =
        manager.findChildren<QNetworkReply*>(QString(), Qt::FindDirectChildrenOnly);
    const bool isIdle = std::ranges::none_of(replies, &QNetworkReply::isRunning);
    if (isIdle)
        manager.clearAccessCache();
    manager.setProperty(keptAccountsProperty, !isIdle);
}

void forgetUser(QNetworkAccessManager& manager, unsigned usersLeft) {
    QNetworkCookieJar* const jar = manager.cookieJar();
    jar->setProperty(countProperty, usersLeft);
    OpenCookieJar::clear(*jar);
    for (QNetworkReply* reply : manager.findChildren<QNetworkReply*>()) {
        if (reply->isRunning())
            QObject::connect(reply, &QNetworkReply::metaDataChanged, jar,
                             [reply, jar] { dropCookiesOf(*reply, *jar); });
    }
    forgetAccounts(manager);
}

// XMLHttpRequest disconnects a reply that was aborted, also from those who would end the transfer
// and drop its cookies.
class Deafness : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::MetaCall; }
};

void endPersonalAnswers(const QNetworkAccessManager& manager, const QString& token) {
    for (QNetworkReply* reply : manager.findChildren<QNetworkReply*>()) {
        const QNetworkRequest request = reply->request();
        const bool isChanging = reply->operation() != QNetworkAccessManager::GetOperation &&
                                reply->operation() != QNetworkAccessManager::HeadOperation;
        if (!reply->isRunning() || isChanging ||
            request.attribute(EngineSession::endedBySender).toBool() ||
            !EngineSession::isPersonal(request, token))
            continue;
        const auto end = [reply = QPointer(reply)] {
            reply->abort();
            if (reply)
                reply->installEventFilter(new Deafness(reply));
        };
        QMetaObject::invokeMethod(reply, end, Qt::QueuedConnection); // it may be telling of bytes
    }
}

// Quick keeps a picture that nobody shows any more for whoever asks for the same address next. One
// that is just being deleted counts as shown until the event loop goes on.
void forgetUnusedPictures() {
    QQuickPixmap::purgeCache();
    if (QCoreApplication::instance())
        QTimer::singleShot(0, QCoreApplication::instance(), &QQuickPixmap::purgeCache);
}

// An app may close the page with the user's pictures only later.
void forgetPicturesOnceUnused(const QQuickItem& item) {
    if (item.inherits("QQuickImageBase"))
        QObject::connect(&item, &QObject::destroyed, forgetUnusedPictures);
    for (const QQuickItem* child : item.childItems())
        forgetPicturesOnceUnused(*child);
}

// Called before the reply's owner reads.
void doubtPage(QNetworkReply& reply) {
    constexpr char seen[] = "_kartixSeen";
    if (reply.property(seen).toBool())
        return;
    reply.setProperty(seen, true);
    const QUrl url = reply.property(askedProperty).toUrl();
    const bool isRedirect =
        reply.attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl().isValid();
    if (!isRedirect && NetworkUtility::isPageOfStranger(reply, true) &&
        NetworkUtility::isUnaskedWebPage(reply, url, {}, reply.peek(1000)))
        ServerDoubt::note(reply, url);
}

// Only its own thread may touch its cookies.
class Manager : public QNetworkAccessManager {
public:
    Manager(const Count& usersLeft, QObject* parent)
        : QNetworkAccessManager(parent), m_usersLeft(usersLeft) {
        setCookieJar(new SecureCookies);
    }

protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& request,
                                 QIODevice* body) override {
        const unsigned usersLeft = m_usersLeft;
        if (cookieJar()->property(countProperty).toUInt() != usersLeft)
            forgetUser(*this, usersLeft);
        else if (property(keptAccountsProperty).toBool())
            forgetAccounts(*this);
        ServerDoubt::dropDeadConnections(*this, request.url());
        SentSecrets::note(request, body ? body->peek(SentSecrets::largestForm) : QByteArray());
        QNetworkRequest safe(request);
        if (operation == GetOperation)
            safe.setUrl(NetworkUtility::withoutDevice(request.url()));
        UserAgent::nameApp(safe);
        QNetworkReply* const reply = QNetworkAccessManager::createRequest(operation, safe, body);
        HeaderLimit::apply(*reply);
        const QUrl asked = m_redirects.take(request.url());
        reply->setProperty(askedProperty, asked.isEmpty() ? request.url() : asked);
        connect(reply, &QNetworkReply::metaDataChanged, this,
                [this, reply] { noteTarget(*reply); });
        connect(reply, &QNetworkReply::readyRead, this, [reply] { doubtPage(*reply); });
        return reply;
    }

private:
    // Quick follows redirects by new requests.
    void noteTarget(const QNetworkReply& reply) {
        constexpr int most = 100; // some are not followed
        const QUrl target = reply.attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
        if (!target.isValid())
            return;
        if (m_redirects.size() >= most)
            m_redirects.clear();
        m_redirects[reply.url().resolved(target)] = reply.property(askedProperty).toUrl();
    }

    QHash<QUrl, QUrl> m_redirects; // the first address by the next
    const Count& m_usersLeft;
};

class Managers : public QQmlNetworkAccessManagerFactory {
public:
    QNetworkAccessManager* create(QObject* parent) override {
        return new Manager(usersLeft, parent);
    }

    Count usersLeft = 0;
};

} // namespace

void EngineSession::prepare(QQmlEngine& engine) {
    SentSecrets::share();
    static Managers managers; // the engine's threads may need it until the engine is gone
    if (engine.networkAccessManagerFactory())
        return;
    engine.setNetworkAccessManagerFactory(&managers);
    engine.setProperty(countProperty, QVariant::fromValue<void*>(&managers.usersLeft));
}

void EngineSession::end(QQmlEngine& engine, const QString& token) {
    auto* const count = static_cast<Count*>(engine.property(countProperty).value<void*>());
    QNetworkAccessManager& manager = *engine.networkAccessManager();
    endPersonalAnswers(manager, token);
    forgetUser(manager, count ? ++*count : 0);
    emit SessionEnd::of(manager).userLeft(token);
    forgetUnusedPictures();
    for (QWindow* window : QGuiApplication::topLevelWindows()) {
        if (const auto* const quick = qobject_cast<QQuickWindow*>(window))
            forgetPicturesOnceUnused(*quick->contentItem());
    }
}

bool EngineSession::isPersonal(const QNetworkRequest& request, const QString& token) {
    if (request.header(QNetworkRequest::CookieHeader).isValid())
        return true;
    const QByteArray secret = token.toUtf8();
    const QByteArray query = request.url().query(QUrl::FullyEncoded).toLatin1();
    const QList<QByteArray> names = request.rawHeaderList();
    return !secret.isEmpty() && (QByteArray::fromPercentEncoding(query).contains(secret) ||
                                 std::ranges::any_of(names, [&](const QByteArray& name) {
                                     return request.rawHeader(name).contains(secret);
                                 }));
}

SessionEnd& SessionEnd::of(QNetworkAccessManager& manager) {
    const QString name = "_kartixSessionEnd";
    QObject* known = manager.findChild<QObject*>(name, Qt::FindDirectChildrenOnly);
    if (!known) {
        known = new SessionEnd(&manager);
        known->setObjectName(name);
    }
    return *static_cast<SessionEnd*>(known); // perhaps of another plugin's copy of this class
}

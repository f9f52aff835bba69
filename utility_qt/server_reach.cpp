#include "utility_qt/server_reach.h"

#include "utility_qt/host_lookup.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"

#include <QCoreApplication>
#include <QNetworkReply>
#include <QTimer>
#include <QUrl>

#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>

namespace ServerReach {

namespace {

// A server that answers others meanwhile is not away, whatever befalls a single request.
constexpr qint64 leastSilence = 5 * 1000;
constexpr qint64 longestWait = 2 * 60 * 1000;

struct Server {
    QString host;
    bool isLost = false;
    bool isNameUnknown = false;
    QElapsedTimer sinceHeard;
    QElapsedTimer sinceFirstLoss;
    QElapsedTimer sinceAwaited;
    QElapsedTimer sinceBack;
    QElapsedTimer sinceLookedUp;
    std::shared_ptr<const std::atomic<HostLookup::Outcome>> lookup;
};

std::mutex serversMutex;
std::map<QString, Server> servers;
QElapsedTimer sinceOffline; // valid from the first loss on until any server answers

// With `serversMutex` held.
QStringList namesThatAreBack() {
    QStringList back;
    for (auto& [name, server] : servers) {
        if (!server.isNameUnknown)
            continue;
        server.isLost = server.isNameUnknown = false;
        server.sinceBack.start();
        back.append(name);
    }
    return back;
}

void tell(const QStringList& back) {
    for (const QString& server : back)
        emit Returns::instance().returned(server);
}

// A long outage is felt more rarely than a short one. Returns whether to go on.
bool lookUpNames(QStringList& back) {
    const std::lock_guard lock(serversMutex);
    bool isWaiting = false;
    for (auto& [name, server] : servers) {
        if (!server.isNameUnknown || !server.sinceAwaited.isValid() ||
            server.sinceAwaited.hasExpired(longestWait))
            continue;
        isWaiting = true;
        if (server.lookup && *server.lookup == HostLookup::Outcome::Found) {
            server.lookup.reset();
            back = namesThatAreBack();
            return false;
        }
        if (server.lookup && *server.lookup == HostLookup::Outcome::Unknown) {
            server.lookup.reset();
            server.sinceLookedUp.start();
        }
        constexpr int share = 10; // of the time that it has lasted
        if (!server.lookup && (!server.sinceLookedUp.isValid() ||
                               server.sinceLookedUp.hasExpired(std::min<qint64>(
                                   server.sinceFirstLoss.elapsed() / share, 30 * 1000))))
            server.lookup = HostLookup::begin(server.host);
    }
    return isWaiting;
}

// In another network, Qt would still go by the addresses that it has found within the last minute.
// The time for which the machine has slept doesn't count there.
void lookUpRecentNames() {
    constexpr qint64 timeOfAddress = 60 * 1000;
    const std::lock_guard lock(serversMutex);
    for (const auto& [name, server] : servers) {
        if (server.sinceHeard.isValid() && !server.sinceHeard.hasExpired(timeOfAddress))
            HostLookup::begin(server.host);
    }
}

// Lives in the application's main thread, and is never deleted, because any may still be waiting.
class NameWatch : public QTimer {
public:
    static NameWatch& instance() {
        static auto* const watch = new NameWatch;
        return *watch;
    }

    void begin() {
        QMetaObject::invokeMethod(
            this,
            [this] {
                if (!isActive())
                    start();
            },
            Qt::QueuedConnection);
    }

private:
    NameWatch() {
        setInterval(500);
        callOnTimeout([this] {
            QStringList back;
            if (!lookUpNames(back))
                stop();
            tell(back);
        });
        if (QCoreApplication::instance())
            moveToThread(QCoreApplication::instance()->thread());
    }
};

} // namespace

void learnFrom(const QNetworkReply& reply, const QUrl& address, bool isFromStranger) {
    if (address.host().isEmpty())
        return;
    std::unique_lock lock(serversMutex);
    static const auto following =
        QObject::connect(&NetworkWatch::instance(), &NetworkWatch::changed, lookUpRecentNames);
    Server& server = servers[address.authority()];
    server.host = address.host();
    const int status = NetworkUtility::statusOf(reply);
    const bool isUnreached = status == 0 || NetworkUtility::isOfGateway(status);
    if (isFromStranger && status >= 400 && !isUnreached)
        return; // or it is the server's own, which has no such service
    if (isUnreached || isFromStranger) {
        if (!server.isLost)
            server.sinceFirstLoss.start();
        server.isLost = true;
        if (!sinceOffline.isValid())
            sinceOffline.start();
        server.isNameUnknown = reply.error() == QNetworkReply::HostNotFoundError;
        return;
    }
    sinceOffline.invalidate();
    const bool isBack = server.isLost && (server.isNameUnknown || !server.sinceHeard.isValid() ||
                                          server.sinceHeard.hasExpired(leastSilence));
    QStringList back;
    if (server.isNameUnknown)
        back = namesThatAreBack();
    else if (isBack)
        back.append(address.authority());
    if (isBack)
        server.sinceBack.start();
    server.isLost = false;
    server.sinceHeard.start();
    lock.unlock();
    tell(back);
}

bool isOffline() {
    constexpr qint64 leastOutage = 2 * 1000;
    const std::lock_guard lock(serversMutex);
    return sinceOffline.isValid() && sinceOffline.hasExpired(leastOutage);
}

void await(const QUrl& address) {
    std::unique_lock lock(serversMutex);
    const auto found = servers.find(address.authority());
    if (found == servers.end())
        return;
    found->second.sinceAwaited.start();
    const bool isNameUnknown = found->second.isNameUnknown;
    lock.unlock();
    if (isNameUnknown)
        NameWatch::instance().begin();
}

bool isBackSince(const QElapsedTimer& moment, const QUrl& address) {
    const std::lock_guard lock(serversMutex);
    const auto found = servers.find(address.authority());
    return moment.isValid() && found != servers.end() && found->second.sinceBack.isValid() &&
           found->second.sinceBack.elapsed() < moment.elapsed();
}

// Never deleted, because any thread may still be telling.
Returns& Returns::instance() {
    static auto* const returns = new Returns;
    return *returns;
}

} // namespace ServerReach

/*
 * Decides when a manager has to close its kept connections because a stranger may be at the other
 * end. Managers are numbered as they are first seen here, and a doubt about a server holds the
 * newest number it concerns, so a manager with a higher one is clear of it. Numbers and doubts are
 * shared under `doubtsMutex`, while what belongs to one manager is in its properties.
 */
#include "utility_qt/server_doubt.h"

#include "utility_qt/host_lookup.h"
#include "utility_qt/network_watch.h"

#include <QElapsedTimer>
#include <QNetworkAccessManager>
#include <QNetworkReply>

#include <algorithm>
#include <map>
#include <mutex>

namespace ServerDoubt {

namespace {

// Of a manager: the number that tells how old its connections may be, and how often the network had
// changed before them.
constexpr char doubtsProperty[] = "_kartixDoubts";
constexpr char networkProperty[] = "_kartixNetwork";

constexpr char trustedProperty[] = "_kartixTrusted"; // the servers that it has brought answers from

constexpr qint64 shortestDoubt = 30 * 1000;
constexpr qint64 longestDoubt = 15 * 60 * 1000;
constexpr qint64 timeOfPage = 60 * 1000;

struct Doubt {
    unsigned number = 0; // of the newest connections that it concerns
    QElapsedTimer age;
};

std::mutex doubtsMutex;
unsigned lastNumber = 0;
std::map<QString, Doubt> doubts; // by server
QElapsedTimer sincePage;
unsigned networkOfPage = 0;

// With `doubtsMutex` held, since the counter is shared. Numbers start at 1, so a fresh Doubt with
// its 0 concerns nobody.
unsigned numberOf(QNetworkAccessManager& manager) {
    if (const QVariant number = manager.property(doubtsProperty); number.isValid())
        return number.toUInt();
    manager.setProperty(doubtsProperty, ++lastNumber);
    return lastNumber;
}

bool isTrusted(const QNetworkReply& reply, const QUrl& address) {
    return reply.manager()->property(trustedProperty).toStringList().contains(address.authority());
}

} // namespace

void note(const QNetworkReply& reply, const QUrl& address) {
    std::unique_lock lock(doubtsMutex);
    std::erase_if(doubts,
                  [](const auto& entry) { return entry.second.age.hasExpired(longestDoubt); });
    const unsigned number = numberOf(*reply.manager());
    for (const QString& server : {address.authority(), reply.url().authority()}) {
        Doubt& doubt = doubts[server];
        // With three managers numbered, a stranger's answer to number 2 sets this to 3, and all
        // three are concerned. One that then drops its connections becomes number 4, and a late
        // answer to number 1 leaves the 3 as it is.
        if (number > doubt.number) // or the answer is late, and there are newer connections
            doubt.number = lastNumber;
        doubt.age.start();
    }
    lock.unlock();
    HostLookup::begin(address.host());
}

void noteMissing(const QNetworkReply& reply, const QUrl& address) {
    if (isTrusted(reply, address))
        return;
    std::unique_lock lock(doubtsMutex);
    const auto doubt = doubts.find(address.authority());
    // If the file is missing again within 30 seconds of a doubt, perhaps by a new connection, that
    // raises no further one.
    const bool isRecent = doubt != doubts.end() && !doubt->second.age.hasExpired(shortestDoubt);
    lock.unlock();
    if (!isRecent)
        note(reply, address);
}

void trust(const QNetworkReply& reply) {
    QStringList servers = reply.manager()->property(trustedProperty).toStringList();
    if (servers.contains(reply.url().authority()))
        return;
    servers.append(reply.url().authority());
    reply.manager()->setProperty(trustedProperty, servers);
}

bool concerns(QNetworkAccessManager& manager, const QUrl& address) {
    const std::lock_guard lock(doubtsMutex);
    const unsigned number = numberOf(manager);
    const auto doubt = doubts.find(address.authority());
    return doubt != doubts.end() && number <= doubt->second.number;
}

void notePage() {
    const std::lock_guard lock(doubtsMutex);
    sincePage.start();
    networkOfPage = NetworkWatch::instance().generation();
}

bool isPageRecent() {
    const std::lock_guard lock(doubtsMutex);
    return sincePage.isValid() && !sincePage.hasExpired(timeOfPage) &&
           networkOfPage == NetworkWatch::instance().generation();
}

bool isMissingForStranger(const QNetworkReply& reply, const QUrl& address) {
    return isPageRecent() && !isTrusted(reply, address);
}

bool dropDeadConnections(QNetworkAccessManager& manager, const QUrl& address) {
    // Read once, before anything is closed: if the network changes meanwhile, the older number is
    // stored, and the next call closes the connections again.
    const unsigned network = NetworkWatch::instance().generation();
    if (!concerns(manager, address) && manager.property(networkProperty).toUInt() == network)
        return true;
    // This also finds children of children, so the replies of managers that `sendOnce` puts below
    // this one count as well.
    const auto replies = manager.findChildren<QNetworkReply*>();
    if (std::ranges::any_of(replies, &QNetworkReply::isRunning))
        return false;
    manager.clearConnectionCache();
    manager.setProperty(networkProperty, network);
    manager.setProperty(trustedProperty, QVariant());
    manager.setProperty(doubtsProperty, QVariant()); // and it gets a new number
    // The call hands out the new number, which is above that of every doubt so far.
    return !concerns(manager, address);
}

} // namespace ServerDoubt

#include "utility_qt/host_lookup.h"

#include "utility_qt/network_watch.h"

#include <QCoreApplication>
#include <QHostAddress>
#include <QHostInfo>
#include <QThreadPool>
#include <QUrl>

#include <netdb.h>

#include <chrono>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace {

// Other name servers may know better than those that were asked in another network.
using Question = std::pair<QString, unsigned>;

struct Lookup {
    std::shared_ptr<std::atomic<HostLookup::Outcome>> outcome =
        std::make_shared<std::atomic<HostLookup::Outcome>>(HostLookup::Outcome::Open);
    std::vector<HostLookup*> waiting;
};

struct Lookups {
    // Those that a silent name server holds up are not to hold up the ones in the next network.
    Lookups() { pool.setMaxThreadCount(64); }

    std::mutex mutex;
    std::map<Question, Lookup> underWay;
    QThreadPool pool;
};

// Never deleted, so that no silent name server holds up the end of the process.
Lookups& lookups() {
    static auto* const all = new Lookups;
    return *all;
}

bool isAddress(const QString& host) {
    return host.isEmpty() || !QHostAddress(host).isNull();
}

// Qt's own lookup would touch its cache though that is gone by the end of the process, when a name
// server may still be silent. So it only follows one that has been answered.
HostLookup::Outcome lookUp(const QString& host) {
    addrinfo* found = nullptr;
    if (::getaddrinfo(QUrl::toAce(host).constData(), nullptr, nullptr, &found) != 0)
        return HostLookup::Outcome::Unknown;
    ::freeaddrinfo(found);
    if (!QCoreApplication::closingDown())
        QHostInfo::fromName(host); // asks in any case, and Qt remembers what comes
    return HostLookup::Outcome::Found;
}

} // namespace

HostLookup::HostLookup(QObject* parent) : QObject(parent), m_patience(this) {
    using namespace std::chrono_literals;
    m_patience.setSingleShot(true);
    m_patience.setInterval(1s);
    connect(&m_patience, &QTimer::timeout, this, &HostLookup::finish);
}

HostLookup::~HostLookup() {
    stop();
}

void HostLookup::await(const QString& host) {
    stop();
    if (isAddress(host))
        return emit done();
    m_patience.start();
    m_isAwaited = true;
    ask(host, this);
}

std::shared_ptr<const std::atomic<HostLookup::Outcome>> HostLookup::ask(const QString& host,
                                                                        HostLookup* waiting) {
    if (isAddress(host))
        return std::make_shared<std::atomic<Outcome>>(Outcome::Found);
    const Question question(host, NetworkWatch::instance().generation());
    const std::lock_guard lock(lookups().mutex);
    const auto [entry, isNew] = lookups().underWay.try_emplace(question);
    if (waiting)
        entry->second.waiting.push_back(waiting);
    if (!isNew)
        return entry->second.outcome;
    lookups().pool.start([question] {
        const Outcome outcome = lookUp(question.first);
        const std::lock_guard lock(lookups().mutex);
        const auto answered = lookups().underWay.extract(question);
        *answered.mapped().outcome = outcome;
        for (HostLookup* const waiting : answered.mapped().waiting)
            QMetaObject::invokeMethod(waiting, &HostLookup::finish, Qt::QueuedConnection);
    });
    return entry->second.outcome;
}

void HostLookup::stop() {
    if (!std::exchange(m_isAwaited, false))
        return;
    m_patience.stop();
    const std::lock_guard lock(lookups().mutex);
    for (auto& [question, lookup] : lookups().underWay)
        std::erase(lookup.waiting, this);
}

void HostLookup::finish() {
    if (!isAwaited()) // any more
        return;
    stop();
    emit done();
}

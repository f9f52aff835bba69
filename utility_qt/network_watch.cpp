/*
 * Listens on a netlink socket for addresses that the kernel adds or removes, and turns a burst of
 * them into one signal. Whoever asks first makes the watch; its constructor moves it to the
 * application's thread and queues the start of listening there, so an application object must
 * exist by then. Events are drained and sifted, and a relevant one raises the atomic generation at
 * once, while the signal waits for a timer that further changes restart.
 */
#include "utility_qt/network_watch.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>

namespace {

// An address that is new goes on being announced, since each router advertisement renews it.
bool isChange(const nlmsghdr& event) {
    const auto& address = *static_cast<const ifaddrmsg*>(NLMSG_DATA(&event));
    if (address.ifa_scope != RT_SCOPE_UNIVERSE)
        return false;
    if (event.nlmsg_type == RTM_DELADDR)
        return true;
    if (event.nlmsg_type != RTM_NEWADDR)
        return false;
    auto length = IFA_PAYLOAD(&event);
    for (const rtattr* part = IFA_RTA(&address); RTA_OK(part, length);
         part = RTA_NEXT(part, length)) {
        if (part->rta_type == IFA_CACHEINFO) {
            const auto& times = *static_cast<const ifa_cacheinfo*>(RTA_DATA(part));
            // A renewal moves the second stamp on and leaves the first, so equal stamps mean a new
            // address.
            return times.cstamp == times.tstamp; // created and last updated
        }
    }
    // Without time stamps a renewal can't be told from a new address, and counts as a change.
    return true;
}

} // namespace

// The watch is never deleted, because any thread may still be asking.
NetworkWatch& NetworkWatch::instance() {
    static auto* const watch = new NetworkWatch;
    return *watch;
}

// The timer is a child, so that moveToThread takes it along.
NetworkWatch::NetworkWatch() : m_settling(this) {
    using namespace std::chrono_literals;
    m_settling.setSingleShot(true);
    m_settling.setInterval(500ms);
    connect(&m_settling, &QTimer::timeout, this, &NetworkWatch::changed);
    if (!QCoreApplication::instance())
        return;
    moveToThread(QCoreApplication::instance()->thread());
    QMetaObject::invokeMethod(this, &NetworkWatch::listen, Qt::QueuedConnection);
}

void NetworkWatch::listen() {
    const int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_IPV4_IFADDR | RTMGRP_IPV6_IFADDR;
    if (socket < 0 || ::bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
        qWarning("Changes of the network cannot be followed: %s",
                 qUtf8Printable(qt_error_string()));
        if (socket >= 0)
            ::close(socket);
        return;
    }
    auto* const notifier =
        new QSocketNotifier(socket, QSocketNotifier::Read, QCoreApplication::instance());
    connect(notifier, &QSocketNotifier::activated, this, [this, socket] { readEvents(socket); });
    // The notifier belongs to the application, and the socket is closed once it is gone.
    connect(notifier, &QObject::destroyed, [socket] { ::close(socket); });
}

void NetworkWatch::readEvents(int socket) {
    alignas(nlmsghdr) char buffer[16 * 1024];
    bool hasChanged = false;
    for (;;) {
        auto length = ::recv(socket, buffer, sizeof buffer, 0);
        if (length < 0 && errno == ENOBUFS) { // some were lost
            hasChanged = true;
            continue;
        }
        if (length <= 0)
            break;
        auto left = static_cast<unsigned>(length);
        for (auto* event = reinterpret_cast<const nlmsghdr*>(buffer); NLMSG_OK(event, left);
             event = NLMSG_NEXT(event, left))
            hasChanged |= isChange(*event);
    }
    if (hasChanged)
        noteChange();
}

void NetworkWatch::noteChange() {
    ++m_generation;
    // A timer may be started only in its own thread, hence the queued call. A restart puts the
    // signal off to 500 ms after the last change.
    QMetaObject::invokeMethod(&m_settling, qOverload<>(&QTimer::start), Qt::QueuedConnection);
}

#include "utility_qt/connection_watch.h"

#include "utility_qt/stalled_answer.h"

#include <QNetworkProxy>
#include <QUrl>

#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <filesystem>
#include <string>

namespace {

int peerPortOf(int descriptor) {
    sockaddr_storage peer{};
    socklen_t size = sizeof peer;
    if (::getpeername(descriptor, reinterpret_cast<sockaddr*>(&peer), &size) != 0)
        return 0;
    if (peer.ss_family == AF_INET)
        return ntohs(reinterpret_cast<const sockaddr_in&>(peer).sin_port);
    return peer.ss_family == AF_INET6 ? ntohs(reinterpret_cast<const sockaddr_in6&>(peer).sin6_port)
                                      : 0;
}

// Has the system ask the other side whenever nothing is said for a third of the silence.
void askOften(int descriptor) {
    using std::chrono::seconds;
    const int pause = std::max<int>(
        1, std::chrono::duration_cast<seconds>(StalledAnswer::longestSilence()).count() / 3);
    const int on = 1;
    ::setsockopt(descriptor, IPPROTO_TCP, TCP_KEEPIDLE, &pause, sizeof pause);
    ::setsockopt(descriptor, IPPROTO_TCP, TCP_KEEPINTVL, &pause, sizeof pause);
    ::setsockopt(descriptor, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
}

// TCP_USER_TIMEOUT would also end the connection to a server that is slow to read.
bool isDead(int descriptor, std::chrono::milliseconds longestSilence) {
    tcp_info info{};
    socklen_t size = sizeof info;
    if (::getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size) != 0)
        return false;
    using std::chrono::milliseconds;
    const milliseconds silence(std::min(info.tcpi_last_ack_recv, info.tcpi_last_data_recv));
    // Repetitions are counted until the other side takes the bytes, even if it answers each.
    const bool isRepeatedInVain =
        info.tcpi_retransmits > 0 && silence >= std::chrono::duration_cast<milliseconds>(
                                                    std::chrono::microseconds(info.tcpi_rto));
    const bool isAskedInVain = info.tcpi_probes > 1; // the answer to a single one may be on its way
    return (isRepeatedInVain || isAskedInVain) && silence >= longestSilence;
}

int unconfirmedBytes(int descriptor) {
    int count = 0;
    return ::ioctl(descriptor, SIOCOUTQ, &count) == 0 ? count : 0;
}

} // namespace

int ConnectionWatch::portFor(const QUrl& url, const QNetworkProxy& proxy) {
    return proxy.hostName().isEmpty() ? url.port(url.scheme() == QLatin1String("https") ? 443 : 80)
                                      : proxy.port();
}

bool ConnectionWatch::isAnyDead(int port, std::chrono::milliseconds silence) {
    return std::ranges::any_of(connectionsTo(port), [silence](const Connection& connection) {
        return isDead(connection.descriptor, silence);
    });
}

ConnectionWatch::ConnectionWatch(int port, QObject* parent)
    : QObject(parent), m_port(port), m_earlier(connectionsTo(port)), m_pulse(this) {
    connect(&m_pulse, &QTimer::timeout, this, &ConnectionWatch::look);
    m_pulse.start(StalledAnswer::longestSilence() / 10);
}

auto ConnectionWatch::connectionsTo(int port) -> std::set<Connection> {
    std::set<Connection> found;
    std::error_code error;
    for (std::filesystem::directory_iterator entry("/proc/self/fd", error), end;
         !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        int descriptor = -1;
        std::from_chars(name.data(), name.data() + name.size(), descriptor);
        struct stat status {};
        if (peerPortOf(descriptor) == port && ::fstat(descriptor, &status) == 0)
            found.insert({descriptor, status.st_ino});
    }
    return found;
}

void ConnectionWatch::findConnection() {
    m_found.clear();
    std::ranges::set_difference(connectionsTo(m_port), m_earlier,
                                std::inserter(m_found, m_found.end()));
    for (const Connection& connection : m_found)
        askOften(connection.descriptor);
}

void ConnectionWatch::look() {
    if (m_found.empty()) // a request without a body doesn't say when it leaves
        findConnection();
    const std::set<Connection> open = connectionsTo(m_port);
    std::erase_if(m_found, [&](const Connection& found) { return !open.contains(found); });
    int unconfirmed = 0;
    for (const Connection& connection : m_found)
        unconfirmed += unconfirmedBytes(connection.descriptor);
    if (unconfirmed < std::exchange(m_unconfirmed, unconfirmed))
        emit moved();
    // What can't be sent twice outlives a short dead spot on the road.
    const auto hasDied = [](const Connection& connection) {
        return isDead(connection.descriptor, 2 * StalledAnswer::longestSilence());
    };
    if (!m_found.empty() && std::ranges::all_of(m_found, hasDied)) {
        m_pulse.stop();
        emit died();
    }
}

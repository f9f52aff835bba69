#include "utility_qt/connection_watch.h"

#include "utility_qt/stalled_answer.h"

#include <QFile>
#include <QNetworkInterface>
#include <QNetworkProxy>
#include <QUrl>

#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/ip.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace {

template <class Take>
void forEachDescriptor(const Take& take) {
    std::error_code error;
    for (std::filesystem::directory_iterator entry("/proc/self/fd", error), end;
         !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        int descriptor = -1;
        std::from_chars(name.data(), name.data() + name.size(), descriptor);
        take(descriptor);
    }
}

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

// The address at one end of a connection, which `nameOfEnd` asks the system for. May be null.
template <class NameOfEnd>
QHostAddress addressAt(NameOfEnd nameOfEnd, int descriptor) {
    sockaddr_storage end{};
    socklen_t size = sizeof end;
    const auto name = reinterpret_cast<sockaddr*>(&end);
    return nameOfEnd(descriptor, name, &size) == 0 ? QHostAddress(name) : QHostAddress();
}

bool isAmong(const QHostAddress& address, const QList<QHostAddress>& others) {
    return std::ranges::any_of(others, [&](const QHostAddress& other) {
        return other.isEqual(address, QHostAddress::TolerantConversion);
    });
}

// Whether the machine still has the address from which the connection was made. If it has joined
// another network since, no answer finds the way back.
bool hasOwnAddress(int descriptor) {
    const QHostAddress own = addressAt(::getsockname, descriptor);
    return own.isNull() || own.isLoopback() || isAmong(own, QNetworkInterface::allAddresses());
}

int unconfirmedBytes(int descriptor) {
    int count = 0;
    return ::ioctl(descriptor, SIOCOUTQ, &count) == 0 ? count : 0;
}

struct Attempt {
    ino_t inode;
    QHostAddress address;
};

// The table has an address as words of 32 bits, in the machine's order of bytes.
QHostAddress addressIn(const QByteArray& field) {
    constexpr int digitsOfWord = 8;
    const auto wordAt = [&](int word) {
        return ntohl(field.mid(word * digitsOfWord, digitsOfWord).toUInt(nullptr, 16));
    };
    if (field.indexOf(':') == digitsOfWord)
        return QHostAddress(wordAt(0));
    Q_IPV6ADDR address;
    for (int byte = 0; byte < 16; ++byte)
        address[byte] = static_cast<quint8>(wordAt(byte / 4) >> (24 - byte % 4 * 8));
    return QHostAddress(address);
}

// Connections that don't stand yet, those of other processes among them. The system tells their
// addresses nowhere else.
std::vector<Attempt> attempts() {
    constexpr int address = 2, state = 3, inode = 9; // fields
    std::vector<Attempt> found;
    for (const char* const name : {"/proc/self/net/tcp", "/proc/self/net/tcp6"}) {
        QFile table(name);
        if (!table.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray& line : table.readAll().split('\n')) {
            const QList<QByteArray> fields = line.simplified().split(' ');
            if (fields.size() > inode && fields[state] == "02")
                found.push_back({fields[inode].toULong(), addressIn(fields[address])});
        }
    }
    return found;
}

// Whether it has been repeated in vain. The descriptor may be that of a file by now.
bool isSilentAttempt(int descriptor) {
    tcp_info info{};
    socklen_t size = sizeof info;
    return ::getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size) == 0 &&
           info.tcpi_state == TCP_SYN_SENT && info.tcpi_retransmits > 0;
}

// Qt then tries to go on with the same socket, which fails for its route, or by IPv6 for its own
// address, which is one of IPv4. So it turns to the next address. The descriptor itself is left
// alone.
void giveUp(int descriptor, bool isIPv6) {
    const sockaddr nobody{AF_UNSPEC, {}};
    const std::array<unsigned char, 8> routeToNowhere{IPOPT_LSRR, 7, 4, 255, 255, 255, 255, 0};
    if (!isIPv6) {
        if (::setsockopt(descriptor, IPPROTO_IP, IP_OPTIONS, routeToNowhere.data(),
                         routeToNowhere.size()) == 0)
            ::connect(descriptor, &nobody, sizeof nobody);
        return;
    }
    sockaddr_in6 own{};
    own.sin6_family = AF_INET6;
    own.sin6_addr = {{{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff, 127, 0, 0, 1}}};
    constexpr int mostTries = 100;
    bool isBound = false;
    // Qt's thread may be quicker to go on, and is again and again while the machine is busy.
    for (int tries = 0; !isBound && tries < mostTries; ++tries) {
        ::connect(descriptor, &nobody, sizeof nobody);
        isBound = ::bind(descriptor, reinterpret_cast<const sockaddr*>(&own), sizeof own) == 0;
    }
}

} // namespace

bool ConnectionWatch::leaveSilentAddresses(const QList<QHostAddress>& addresses) {
    if (addresses.size() < 2)
        return false;
    std::map<ino_t, QHostAddress> pending;
    for (const Attempt& attempt : attempts()) {
        if (addresses.contains(attempt.address))
            pending.emplace(attempt.inode, attempt.address);
    }
    if (pending.empty())
        return false;
    const auto isLast = [&](const QHostAddress& address) {
        const auto sameProtocol = [&](const QHostAddress& other) {
            return other.protocol() == address.protocol();
        };
        return *std::find_if(addresses.rbegin(), addresses.rend(), sameProtocol) == address;
    };
    bool isAnyLeft = false;
    forEachDescriptor([&](int descriptor) {
        struct stat status {};
        const auto found =
            ::fstat(descriptor, &status) == 0 ? pending.find(status.st_ino) : pending.end();
        if (found == pending.end() || !isSilentAttempt(descriptor))
            return;
        if (isLast(found->second))
            isAnyLeft = true;
        else
            giveUp(descriptor, found->second.protocol() == QAbstractSocket::IPv6Protocol);
    });
    return isAnyLeft;
}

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
    forEachDescriptor([&](int descriptor) {
        struct stat status {};
        if (peerPortOf(descriptor) == port && ::fstat(descriptor, &status) == 0)
            found.insert({descriptor, status.st_ino});
    });
    return found;
}

void ConnectionWatch::findConnection() {
    m_found.clear();
    std::ranges::set_difference(connectionsTo(m_port), m_earlier,
                                std::inserter(m_found, m_found.end()));
    for (const Connection& connection : m_found)
        askOften(connection.descriptor);
    m_hasStood |= !m_found.empty();
}

QHostAddress ConnectionWatch::placeBeside(const QList<QHostAddress>& addresses) const {
    QHostAddress place;
    for (const Connection& connection : m_found) {
        place = addressAt(::getpeername, connection.descriptor);
        if (place.isNull() || addresses.isEmpty() || isAmong(place, addresses))
            return {};
    }
    return place;
}

bool ConnectionWatch::hasStood() {
    if (!m_hasStood)
        findConnection();
    bool isAnySeen = false;
    forEachDescriptor([&](int) { isAnySeen = true; });
    return m_hasStood || !isAnySeen;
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
        const std::chrono::milliseconds silence = StalledAnswer::longestSilence();
        return isDead(connection.descriptor, silence) &&
               (isDead(connection.descriptor, 2 * silence) ||
                !hasOwnAddress(connection.descriptor));
    };
    if (!m_found.empty() && std::ranges::all_of(m_found, hasDied)) {
        m_pulse.stop();
        emit died();
    }
}

/*
 * Writes log lines through one descriptor, to a file or, as datagrams, to a remote host. The two
 * open functions return null if they cannot get a descriptor; otherwise the object owns it until
 * the destructor closes it. openSyslog also stores the receiver's address, whose size, if not 0,
 * tells `write` to send a datagram instead.
 */
#include "framework/logging/log_output.h"

#include "utility_qt/file_utility.h"

#include <QDebug>
#include <QFile>
#include <QHostAddress>

#include <cstring>

#include <fcntl.h>
#include <netdb.h>
#include <sys/stat.h>
#include <unistd.h>

std::unique_ptr<LogOutput> LogOutput::openFile(const QString& path, bool append) {
    constexpr mode_t ownerOnly = 0600;
    if (FileUtility::leadsAstray(path, FileUtility::Writing))
        return nullptr;
    // Without the last flag, a pipe that nobody reads would stop the app.
    const int descriptor = ::open(
        QFile::encodeName(path),
        O_WRONLY | O_CREAT | O_CLOEXEC | (append ? O_APPEND : O_TRUNC) | O_NONBLOCK, ownerOnly);
    struct stat file {};
    // The mode given to open counts only for a file that it creates. Devices and pipes keep the
    // modes they have.
    if (descriptor >= 0 && ::fstat(descriptor, &file) == 0 && S_ISREG(file.st_mode))
        ::fchmod(descriptor, ownerOnly); // it may have been there before
    return descriptor < 0 ? nullptr : std::make_unique<LogOutput>(descriptor);
}

std::unique_ptr<LogOutput> LogOutput::openSyslog(const QUrl& location) {
    if (location.host().isEmpty()) {
        qCritical() << "Empty hostname:" << location;
        return nullptr;
    }
    const int port = location.port(514);
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(location.host(QUrl::FullyEncoded).toLatin1(), QByteArray::number(port), &wanted,
                    &found) != 0) {
        qCritical() << "Remote host lookup error:" << location.host();
        return nullptr;
    }
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> address(found, freeaddrinfo);
    const int descriptor = ::socket(address->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (descriptor < 0) {
        qCritical() << "No remote address:" << location.host();
        return nullptr;
    }
    auto output = std::make_unique<LogOutput>(descriptor);
    output->m_receiverSize = address->ai_addrlen;
    // The list is freed on return, yet `write` needs the address for each line.
    std::memcpy(&output->m_receiver, address->ai_addr, address->ai_addrlen);
    qDebug() << "url:" << location << "address:" << QHostAddress(address->ai_addr).toString()
             << "port:" << port;
    return output;
}

LogOutput::~LogOutput() {
    ::close(m_descriptor);
}

void LogOutput::write(const QString& line) const {
    // Cuts the line at its first null character. Without one, indexOf gives -1, for which leftRef
    // returns the whole line.
    QByteArray bytes = line.leftRef(line.indexOf(QChar::Null)).toLocal8Bit();
    if (m_receiverSize != 0) {
        ::sendto(m_descriptor, bytes.constData(), bytes.size(), MSG_DONTWAIT,
                 reinterpret_cast<const sockaddr*>(&m_receiver), m_receiverSize);
        return;
    }
    bytes += '\n';
    // The system may take only a part: of 100 bytes with 60 written, the other 40 go round again.
    // An error ends the loop and drops the rest.
    for (ssize_t written; !bytes.isEmpty() &&
                          (written = ::write(m_descriptor, bytes.constData(), bytes.size())) > 0;)
        bytes.remove(0, written);
}

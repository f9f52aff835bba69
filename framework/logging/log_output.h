#pragma once

#include <QUrl>

#include <memory>

#include <sys/socket.h>

// A log file or a syslog receiver.
//
// It makes the system calls itself: Qt's files and sockets write to the log, and belong to a
// thread.
class LogOutput {
public:
    // Null on failure.
    static std::unique_ptr<LogOutput> openFile(const QString& path, bool append);
    // The host and port (514 by default) of `location`. Blocks while it looks the host up.
    static std::unique_ptr<LogOutput> openSyslog(const QUrl& location);

    explicit LogOutput(int descriptor) : m_descriptor(descriptor) {}
    ~LogOutput();
    Q_DISABLE_COPY_MOVE(LogOutput)

    // Up to its first zero character. A line that fails is lost: there is nowhere to report it.
    void write(const QString& line) const;

private:
    int m_descriptor;
    sockaddr_storage m_receiver{};
    socklen_t m_receiverSize = 0; // 0 for a file
};

/*
 * Runs sync_client as a child process and exchanges lines of JSON with it. A process that was
 * killed starts anew with the next command, on the same folder. ask() waits for a reply, and end()
 * for the outcome of a slow command. That outcome may come before the reply to a later command,
 * and then ask() keeps it for end().
 */
#pragma once

#include <QCoreApplication>
#include <QDir>
#include <QJsonDocument>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>

namespace Testing {

inline void require(bool condition, const QString& complaint) {
    if (!condition)
        throw std::runtime_error(complaint.toStdString());
}

inline QString jsonText(const QVariant& value) {
    return QJsonDocument::fromVariant(value).toJson(QJsonDocument::Compact);
}

// A Device is a folder and the sync_client that works in it, which starts when needed.
class Device {
public:
    explicit Device(const QString& url) {
        m_process.setProgram(QCoreApplication::applicationDirPath() + "/sync_client");
        m_process.setArguments({url, m_folder.filePath("field.geodatabase")});
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    }

    ~Device() {
        m_process.kill();
        m_process.waitForFinished();
    }

    pid_t start() {
        if (m_process.state() == QProcess::NotRunning) {
            m_process.start();
            require(m_process.waitForStarted(), m_process.errorString());
        }
        return pid_t(m_process.processId());
    }

    void send(const QVariantMap& command) {
        start();
        m_process.write(jsonText(command).toUtf8() + '\n');
        m_process.waitForBytesWritten();
    }

    QVariantMap ask(const QVariantMap& command) {
        send(command);
        QVariantMap reply = read();
        // A line with "ended" belongs to the slow command that was sent earlier, so the next line
        // is the reply to this one.
        if (reply.contains("ended"))
            m_end = std::exchange(reply, read());
        require(!reply.contains("killed"), "the app has died");
        return reply;
    }

    // Of the command that was sent last, if it is one that takes its time.
    QVariantMap end() { return m_end.isEmpty() ? read() : std::exchange(m_end, {}); }

    QStringList deltas() const { return QDir(m_folder.path()).entryList({"*_delta_*"}); }

    void quit() {
        m_process.closeWriteChannel();
        require(m_process.waitForFinished() && m_process.exitStatus() == QProcess::NormalExit &&
                    m_process.exitCode() == 0,
                "the app has not ended well");
    }

private:
    QVariantMap read() {
        while (!m_process.canReadLine()) {
            if (m_process.waitForReadyRead(60'000))
                continue;
            // The wait fails after a minute of silence or when the process ends, and the state
            // tells which it was. After a death by signal the exit code is the signal's number, so
            // SIGKILL is told from a crash.
            require(m_process.state() == QProcess::NotRunning, "the app hangs");
            require(m_process.exitCode() == SIGKILL, "the app has crashed");
            return {{"killed", true}};
        }
        return QJsonDocument::fromJson(m_process.readLine()).toVariant().toMap();
    }

    QTemporaryDir m_folder;
    QProcess m_process;
    QVariantMap m_end;
};

} // namespace Testing

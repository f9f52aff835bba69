#include "player/running_app.h"

#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

#include <cerrno>
#include <chrono>
#include <fcntl.h>

using namespace std::chrono_literals;

namespace {

// Long enough for an app that is just starting, or ending. One that hangs is left alone.
constexpr auto patience = 20s;

// What is shared by those who would get into each other's way, and can see each other's window.
QString pathFor(QStringList app) {
    app << QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)
        << QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)
        << qEnvironmentVariable("DISPLAY") << qEnvironmentVariable("WAYLAND_DISPLAY");
    const QByteArray name =
        QCryptographicHash::hash(app.join('\n').toUtf8(), QCryptographicHash::Sha256).toHex();
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/kartix-player-" +
           name.left(16);
}

// Whether the process that has the app has answered.
bool isShownBy(const QString& server, const QDeadlineTimer& end) {
    QLocalSocket socket;
    socket.connectToServer(server);
    return socket.waitForConnected(int(end.remainingTime())) &&
           socket.waitForReadyRead(int(end.remainingTime()));
}

} // namespace

RunningApp::RunningApp(const QStringList& app, std::function<void()> show) {
    const QString path = pathFor(app);
    const QDeadlineTimer end(patience);
    const auto claim = [&] {
        m_lock = std::make_unique<PathLock>(path + ".lock", O_RDWR | O_CREAT | O_NOFOLLOW);
        return m_lock->error() != EWOULDBLOCK; // where nothing can be locked, each start counts
    };
    while (!claim() && !end.hasExpired()) {
        m_isElsewhere = isShownBy(path, end);
        if (m_isElsewhere)
            return;
        QThread::msleep(100); // it is about to listen, or to end
    }
    if (!m_lock->isHeld())
        return;
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this, show] {
        show();
        while (QLocalSocket* const other = m_server.nextPendingConnection()) {
            QObject::connect(other, &QLocalSocket::disconnected, other, &QObject::deleteLater);
            other->write("shown");
            other->disconnectFromServer();
        }
    });
    QLocalServer::removeServer(path); // which a killed process leaves
    m_server.listen(path);
}

#pragma once

#include <QNetworkRequest>

class QNetworkAccessManager;
class QQmlEngine;

// What servers know an app's user by beside its portal sign-ins: the cookies and the HTTP accounts
// that NetworkRequest, XMLHttpRequest and Image have gathered. The engine has a network access
// manager for itself and one for each thread that loads pictures or runs a WorkerScript, and hands
// out only the first.
namespace EngineSession {

// Has the engine make managers that can forget. To be called before QML sends anything; an
// application that makes its own keeps them.
void prepare(QQmlEngine& engine);

// The user has left, so the next request comes from nobody. `token` is what the portal has known
// the user by, if anything. What was asked with that or with cookies ends, or the next user would
// see the answer; only a change that isn't a NetworkRequest's goes on. All else goes on, too, but
// leaves no cookies.
void end(QQmlEngine& engine, const QString& token);

// Why a request of his has failed.
inline constexpr char userLeftText[] = "The user has signed out meanwhile.";

// Whether a request shows who the user is.
bool isPersonal(const QNetworkRequest& request, const QString& token);

// Of a request whose sender listens to a SessionEnd, and ends it by himself.
constexpr auto endedBySender = QNetworkRequest::Attribute(QNetworkRequest::UserMax - 2);

} // namespace EngineSession

// Tells those who send by an engine's manager that the user has left.
class SessionEnd : public QObject {
    Q_OBJECT

public:
    // The same for all plugins, and the manager's child.
    static SessionEnd& of(QNetworkAccessManager& manager);

signals:
    void userLeft(const QString& token);

private:
    using QObject::QObject;
};

#pragma once

#include "testing/qt/scripted_server.h"

#include <QJSValue>
#include <QObject>
#include <QVariant>

namespace Testing {

// A request as scripts see it.
QVariantMap toVariantMap(const HttpRequest& request);

// The QML type ScriptedServer; testing/qt/scripted_server.h explains routes and replies.
//
//     ScriptedServer { id: server }
//     ...
//     server.answer("/service", [{status: 503}, {json: {name: "World"}, delayMs: 50}])
//     layer.url = server.url("/service")
//     tryVerify(() => server.requestCount("/service") === 2)
//     compare(server.requests("/service")[1].query.f, "json")
//
// A reply has the fields of HttpReply, with `headers` as an object and `body` as a string or an
// ArrayBuffer, or `json` for a value to be sent as JSON. Any other field throws.
class QmlScriptedServer : public QObject {
    Q_OBJECT
    // Https; to be set where the server is declared.
    Q_PROPERTY(bool secure MEMBER m_secure)

public:
    Q_INVOKABLE int port();
    Q_INVOKABLE QString url(const QString& path = {});

    // `replies` is one reply, or an array of them to be given in turn.
    Q_INVOKABLE void answer(const QString& route, const QJSValue& replies);
    Q_INVOKABLE void release(const QString& name);

    // Objects with the fields of HttpRequest. `body` is text; `bytes`, and the `content` of
    // `files`, are ArrayBuffers.
    Q_INVOKABLE QVariantList requests(const QString& route = "*");
    Q_INVOKABLE int requestCount(const QString& route = "*");
    Q_INVOKABLE int openConnections();

    Q_INVOKABLE void reset();
    Q_INVOKABLE void setCertificateTrusted(bool trusted);
    // How long the runtime's requests from now on wait for any server; 0 for the usual time.
    Q_INVOKABLE void setClientTimeout(int milliseconds);
    // How long the runtime pauses before it asks again for what is in view; 0 for the usual time.
    Q_INVOKABLE void setClientPause(int milliseconds);

protected:
    ScriptedServer& server();

private:
    bool m_secure = false;
    std::optional<ScriptedServer> m_server; // started at first use, when `secure` is known
};

} // namespace Testing

#pragma once

#include "testing/qml_runner/qml_scripted_server.h"

namespace Testing {

// The QML type ScriptedPortal is a ScriptedServer that plays a portal and keeps its state: tokens,
// items with their files and audiences, publishing jobs and resources. Routes given to `answer`
// come before it.
//
// Its users are "ann" and "bob", each with the password "<name>: a+b%41&ü". The OAuth client is
// "app", with the secret "app-secret". Codes and refresh tokens are good for one use (RFC 6749,
// 4.1.2 and 6). Every token begins with "secret-". Who shows none is known by the cookie that came
// with the last.
class ScriptedPortal : public QmlScriptedServer {
    Q_OBJECT

public:
    // Opens an empty portal, and forgets all routes and requests.
    Q_INVOKABLE void open();

    Q_INVOKABLE QString issueToken(const QString& user);
    // What the user's browser would get from the authorisation page.
    Q_INVOKABLE QString issueCode(const QString& user);
    Q_INVOKABLE void expireTokens();

private:
    struct State;
    std::shared_ptr<State> m_state;
};

} // namespace Testing

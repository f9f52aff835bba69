#pragma once

class QQmlEngine;

// What servers know an app's user by beside its portal sign-ins: the cookies and the HTTP accounts
// that NetworkRequest, XMLHttpRequest and Image have gathered. The engine has a network access
// manager for itself and one for each thread that loads pictures or runs a WorkerScript, and hands
// out only the first.
namespace EngineSession {

// Has the engine make managers that can forget. To be called before QML sends anything; an
// application that makes its own keeps them.
void prepare(QQmlEngine& engine);

// The user has left, so the next request comes from nobody. What is under way goes on, but leaves
// no cookies.
void end(QQmlEngine& engine);

} // namespace EngineSession

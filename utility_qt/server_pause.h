#pragma once

#include <chrono>

class QNetworkReply;
class QUrl;

// Keeps in mind which servers ask to be left alone for a while, by "Retry-After": those that are
// too busy, or being restarted. Whoever repeats requests by itself, waits for as long: layers,
// pictures, jobs and downloads do. For any thread.
namespace ServerPause {

// However long a server asks for, it may be back sooner.
inline constexpr std::chrono::minutes longest{5};

// Looks what the server of a finished reply asks for. One that succeeds is fit again.
void learnFrom(const QNetworkReply& reply);
// What is left of the pause of the server at `address`; 0 if there is none.
std::chrono::milliseconds left(const QUrl& address);
// For how long a server is left alone that refuses all it is asked for: longer the longer it does.
std::chrono::milliseconds afterRefusals(const QUrl& address);
// The same as `left` for somebody whose request has been put off by that server, and who has waited
// for so long already. 0 also if it would take longer than people wait for a silent server.
std::chrono::milliseconds worthWaiting(const QUrl& address, std::chrono::milliseconds waited);

} // namespace ServerPause

#pragma once

#include <QObject>

#include <chrono>

class QNetworkReply;
class QUrl;

// Keeps in mind which servers ask to be left alone for a while, by "Retry-After": those that are
// too busy, or being restarted. Whoever repeats requests by itself, waits for as long: jobs and
// downloads do. For any thread.
//
// What people look at is worth a trial: every half minute one small request may feel whether the
// pause is over already. Once it is, all others follow.
namespace ServerPause {

// However long a server asks for, it may be back sooner.
inline constexpr std::chrono::minutes longest{5};

// Looks what the server of a finished reply asks for. One that succeeds is fit again.
void learnFrom(const QNetworkReply& reply);
// What is left of the pause of the server at `address`, up to `longest`; 0 if there is none.
std::chrono::milliseconds left(const QUrl& address);
// The same as the server has put it, however long that is.
std::chrono::milliseconds askedFor(const QUrl& address);
// For how long a server is left alone that refuses all it is asked for: longer the longer it does.
std::chrono::milliseconds afterRefusals(const QUrl& address);
// The same as `left` for somebody whose request has been put off by that server, and who has waited
// for so long already. 0 also if it would take longer than people wait for a silent server.
std::chrono::milliseconds worthWaiting(const QUrl& address, std::chrono::milliseconds waited);

// How long `who` has to wait for the next trial, or for the end of the pause; 0 if there is none.
std::chrono::milliseconds untilTrial(const QUrl& address, const void* who);
// The same. If it returns 0, the trial belongs to `who`, and everybody else has to wait again.
std::chrono::milliseconds takeTrial(const QUrl& address, const void* who);
// Whether it was the trial of `who` that has found the server fit. True only once.
bool hasPassedTrial(const QUrl& address, const void* who);

class Ends : public QObject {
    Q_OBJECT

public:
    // For any thread. The signal comes from whichever has heard of it, so connect it queued.
    static Ends& instance();

signals:
    // The server has answered before its pause was over. This is its name and port.
    void ended(const QString& server);
};

} // namespace ServerPause

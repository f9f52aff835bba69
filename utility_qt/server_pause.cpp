/*
 * Keeps for each server how long it wants to be left alone and since when it has refused all
 * requests, and works out from that how long callers should wait. Replies come in by `learnFrom`,
 * which begins, renews or ends a pause. A trial runs through `untilTrial`, `takeTrial`, the
 * request itself, `learnFrom` with its reply, and `hasPassedTrial`. The maps are shared under
 * `pausesMutex`, and the signal is sent without it.
 */
#include "utility_qt/server_pause.h"

#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/stalled_answer.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QNetworkReply>

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

namespace ServerPause {

namespace {

// Tests set the usual pause between attempts in the environment.
std::chrono::milliseconds timeBetweenTrials() {
    const int ofTest = qEnvironmentVariableIntValue("KARTIX_TEST_RETRY_MS");
    return ofTest > 0 ? std::chrono::milliseconds(10 * ofTest) : std::chrono::seconds(30);
}

struct Pause {
    QDeadlineTimer end; // as the server has put it
    QDeadlineTimer longestEnd;
    QDeadlineTimer nextTrial;
    unsigned network; // in another one, another machine may have answered in the server's place
    const void* trier = nullptr;

    bool isOver() const {
        return end.hasExpired() || network != NetworkWatch::instance().generation();
    }
};

struct Refusals {
    QElapsedTimer first;
    QElapsedTimer last;
    unsigned network;
};

std::mutex pausesMutex;
std::map<QString, Pause> pauses;       // by server
std::map<QString, Refusals> refusals;  // likewise; one that answers anything has none
std::map<QString, const void*> passed; // whose trial has ended the server's last pause

// The header holds seconds or a time, which counts by the server's clock.
std::chrono::seconds pauseIn(const QNetworkReply& reply) {
    const QByteArray wish = reply.rawHeader("Retry-After").trimmed();
    bool isNumber = false;
    qint64 seconds = wish.toLongLong(&isNumber);
    // With an end at 10:05 and a "Date" of 10:00 the pause is 300 seconds, even if this machine's
    // clock is an hour off. What can't be read gives 0, and a time gone by is raised to 0 below.
    if (const QDateTime end = NetworkUtility::timeIn(wish); !isNumber && end.isValid()) {
        const QDateTime now = NetworkUtility::timeIn(reply.rawHeader("Date"));
        seconds = (now.isValid() ? now : QDateTime::currentDateTimeUtc()).secsTo(end);
    }
    constexpr std::chrono::seconds most = std::chrono::hours(24 * 365);
    return std::chrono::seconds(std::clamp<qint64>(seconds, 0, most.count()));
}

// With `pausesMutex` held. Null if there is none.
Pause* pauseOf(const QUrl& address) {
    // The pointer leads into the map, so it is good only while the mutex is held. A pause that is
    // over may still be in there until `learnFrom` sweeps it out.
    const auto found = pauses.find(address.authority());
    return found == pauses.end() || found->second.isOver() ? nullptr : &found->second;
}

std::chrono::milliseconds until(const QDeadlineTimer& end) {
    return std::chrono::milliseconds(end.remainingTime());
}

std::chrono::milliseconds untilTrial(const Pause* pause) {
    return pause ? std::min(until(pause->end), until(pause->nextTrial))
                 : std::chrono::milliseconds(0);
}

} // namespace

void learnFrom(const QNetworkReply& reply) {
    const int status = NetworkUtility::statusOf(reply);
    const bool isFit = status >= 200 && status < 300;
    const bool isRefusal = status >= 400 && !NetworkUtility::passesByItself(status);
    if (status == 0 || (status >= 300 && status < 400))
        return;
    const QString server = reply.url().authority();
    const unsigned network = NetworkWatch::instance().generation();
    std::unique_lock lock(pausesMutex);
    if (!isRefusal) {
        refusals.erase(server);
    } else {
        Refusals& refused = refusals[server];
        // A refusal more than ten minutes after the last, or in another network, begins a new row,
        // and `afterRefusals` counts from its start.
        const bool isLongAgo =
            !refused.last.isValid() ||
            refused.last.hasExpired(2 * std::chrono::milliseconds(longest).count());
        if (isLongAgo || refused.network != network)
            refused.first.start();
        refused.last.start();
        refused.network = network;
        return;
    }
    const std::chrono::seconds pause = isFit ? std::chrono::seconds(0) : pauseIn(reply);
    // Has to come before `extract` below: what is left then is still in force, so `ended` tells
    // only of pauses that were cut short.
    std::erase_if(pauses, [](const auto& entry) { return entry.second.isOver(); });
    if (pause.count() > 0) {
        // A "Retry-After" of 600 puts the end in 600 seconds, `longestEnd` in 300 and the next
        // trial in 30. The former trier is carried over, so that a renewed pause doesn't forget
        // who had the last trial.
        pauses[server] = {QDeadlineTimer(pause),
                          QDeadlineTimer(std::min<std::chrono::seconds>(pause, longest)),
                          QDeadlineTimer(timeBetweenTrials()), network, pauses[server].trier};
    } else if (const auto ended = isFit ? pauses.extract(server) : decltype(pauses)::node_type()) {
        passed[server] = ended.mapped().trier;
        // A slot that is connected directly may call back into this namespace and need the mutex
        // itself.
        lock.unlock();
        emit Ends::instance().ended(server);
    }
}

std::chrono::milliseconds afterRefusals(const QUrl& address) {
    constexpr int share = 20; // of the time that they have lasted
    const std::lock_guard lock(pausesMutex);
    // Refusals for 20 minutes make a wait of 1 minute, and from 100 minutes on it stays at 5.
    const auto refused = refusals.find(address.authority());
    return refused == refusals.end()
               ? std::chrono::milliseconds(0)
               : std::min<std::chrono::milliseconds>(
                     std::chrono::milliseconds(refused->second.first.elapsed() / share), longest);
}

std::chrono::milliseconds left(const QUrl& address) {
    const std::lock_guard lock(pausesMutex);
    const Pause* const pause = pauseOf(address);
    // Five minutes into a pause of an hour this gives 0, while `askedFor` still gives 55 minutes.
    return pause ? until(pause->longestEnd) : std::chrono::milliseconds(0);
}

std::chrono::milliseconds askedFor(const QUrl& address) {
    const std::lock_guard lock(pausesMutex);
    const Pause* const pause = pauseOf(address);
    return pause ? until(pause->end) : std::chrono::milliseconds(0);
}

std::chrono::milliseconds worthWaiting(const QUrl& address, std::chrono::milliseconds waited) {
    const std::chrono::milliseconds pause = left(address);
    return waited + pause < StalledAnswer::patience() ? pause : std::chrono::milliseconds(0);
}

// Whoever had the last one comes after the others, who may ask another service there.
std::chrono::milliseconds untilTrial(const QUrl& address, const void* who) {
    const std::lock_guard lock(pausesMutex);
    const Pause* const pause = pauseOf(address);
    const std::chrono::milliseconds turn(pause && pause->trier == who ? 1000 : 0);
    return untilTrial(pause) + turn;
}

std::chrono::milliseconds takeTrial(const QUrl& address, const void* who) {
    const std::lock_guard lock(pausesMutex);
    Pause* const pause = pauseOf(address);
    const std::chrono::milliseconds wait = untilTrial(pause);
    // Without a pause the wait is 0 as well, but no trial is taken. Looking and taking happen
    // under one lock, so only one of several callers gets it.
    if (pause && wait.count() == 0) {
        pause->nextTrial = QDeadlineTimer(timeBetweenTrials());
        pause->trier = who;
    }
    return wait;
}

bool hasPassedTrial(const QUrl& address, const void* who) {
    const std::lock_guard lock(pausesMutex);
    const auto found = passed.find(address.authority());
    // The exchange comes last, so that a question from anybody else doesn't use up the success.
    return found != passed.end() && found->second == who && std::exchange(found->second, nullptr);
}

// Never deleted, because any thread may still be telling.
Ends& Ends::instance() {
    static auto* const ends = new Ends;
    return *ends;
}

} // namespace ServerPause

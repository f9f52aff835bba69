#include "utility_qt/server_pause.h"

#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/stalled_answer.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QLocale>
#include <QNetworkReply>

#include <algorithm>
#include <map>
#include <mutex>

namespace ServerPause {

namespace {

struct Pause {
    QDeadlineTimer end;
    unsigned network; // in another one, another machine may have answered in the server's place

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
std::map<QString, Pause> pauses;      // by server
std::map<QString, Refusals> refusals; // likewise; one that answers anything has none

QDateTime timeIn(const QByteArray& header) {
    const QString text = QString::fromLatin1(header).trimmed();
    QDateTime time = QLocale::c().toDateTime(text, "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
    time.setTimeSpec(Qt::UTC);
    return time;
}

// The header holds seconds or a time, which counts by the server's clock.
std::chrono::seconds pauseIn(const QNetworkReply& reply) {
    const QByteArray wish = reply.rawHeader("Retry-After").trimmed();
    bool isNumber = false;
    qint64 seconds = wish.toLongLong(&isNumber);
    if (const QDateTime end = timeIn(wish); !isNumber && end.isValid()) {
        const QDateTime now = timeIn(reply.rawHeader("Date"));
        seconds = (now.isValid() ? now : QDateTime::currentDateTimeUtc()).secsTo(end);
    }
    return std::chrono::seconds(
        std::clamp<qint64>(seconds, 0, std::chrono::seconds(longest).count()));
}

} // namespace

void learnFrom(const QNetworkReply& reply) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const bool isFit = status >= 200 && status < 300;
    const bool isRefusal = status >= 400 && !NetworkUtility::passesByItself(status);
    if (status == 0 || (status >= 300 && status < 400))
        return;
    const QString server = reply.url().authority();
    const unsigned network = NetworkWatch::instance().generation();
    const std::lock_guard lock(pausesMutex);
    if (!isRefusal) {
        refusals.erase(server);
    } else {
        Refusals& refused = refusals[server];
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
    std::erase_if(pauses, [](const auto& entry) { return entry.second.isOver(); });
    if (isFit)
        pauses.erase(server);
    else if (pause.count() > 0)
        pauses[server] = {QDeadlineTimer(pause), network};
}

std::chrono::milliseconds afterRefusals(const QUrl& address) {
    constexpr int share = 20; // of the time that they have lasted
    const std::lock_guard lock(pausesMutex);
    const auto refused = refusals.find(address.authority());
    return refused == refusals.end()
               ? std::chrono::milliseconds(0)
               : std::min<std::chrono::milliseconds>(
                     std::chrono::milliseconds(refused->second.first.elapsed() / share), longest);
}

std::chrono::milliseconds left(const QUrl& address) {
    const std::lock_guard lock(pausesMutex);
    const auto found = pauses.find(address.authority());
    const bool isLeft = found != pauses.end() && !found->second.isOver();
    return std::chrono::milliseconds(isLeft ? found->second.end.remainingTime() : 0);
}

std::chrono::milliseconds worthWaiting(const QUrl& address, std::chrono::milliseconds waited) {
    const std::chrono::milliseconds pause = left(address);
    return waited + pause < 6 * StalledAnswer::longestLull() ? pause : std::chrono::milliseconds(0);
}

} // namespace ServerPause

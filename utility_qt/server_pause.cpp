#include "utility_qt/server_pause.h"

#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/stalled_answer.h"

#include <QDateTime>
#include <QDeadlineTimer>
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

std::mutex pausesMutex;
std::map<QString, Pause> pauses; // by server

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
    if (status == 0 || (!isFit && !NetworkUtility::passesByItself(status)))
        return;
    const std::chrono::seconds pause = isFit ? std::chrono::seconds(0) : pauseIn(reply);
    const std::lock_guard lock(pausesMutex);
    std::erase_if(pauses, [](const auto& entry) { return entry.second.isOver(); });
    if (isFit)
        pauses.erase(reply.url().authority());
    else if (pause.count() > 0)
        pauses[reply.url().authority()] = {QDeadlineTimer(pause),
                                           NetworkWatch::instance().generation()};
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

/*
 * Decides whether a download that broke off can go on from the bytes already kept, and when to ask
 * for the rest. begin() notes the version and size of a new file, askForRest() marks a request as
 * open, and judge() compares its reply with those notes before the body is read. RestTimer emits
 * restWanted after a lull or when a retry is due.
 */
#include "utility_qt/download_rest.h"

#include "utility_qt/network_utility.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/stalled_answer.h"

#include <QNetworkReply>
#include <QRegularExpression>

#include <optional>
#include <utility>

namespace {

constexpr int whole = 200, partial = 206, noSuchRange = 416;

struct Range {
    qint64 start;
    qint64 fileSize; // -1 if the server doesn't say it
};

std::optional<Range> rangeOf(const QNetworkReply& reply) {
    static const QRegularExpression form(R"(^bytes (\d+)-\d+/(\d+|\*)$)");
    const auto range = form.match(QString::fromLatin1(reply.rawHeader("Content-Range")));
    if (NetworkUtility::statusOf(reply) != partial || !range.hasMatch())
        return std::nullopt;
    return Range{range.captured(1).toLongLong(),
                 range.captured(2) == "*" ? -1 : range.captured(2).toLongLong()};
}

// A weak tag may not be used for ranges, nor the time of a file that may change again within the
// same second. A packed body has other bytes than the file.
QByteArray versionOf(const QNetworkReply& reply) {
    const QByteArray tag = reply.rawHeader("ETag");
    const QByteArray time = reply.rawHeader("Last-Modified");
    if (reply.hasRawHeader("Content-Encoding"))
        return {};
    if (!tag.isEmpty() && !tag.startsWith("W/"))
        return tag;
    return time == reply.rawHeader("Date") ? QByteArray() : time;
}

} // namespace

void DownloadedPart::askForRest() {
    m_awaitsRest = true;
    m_isUnanswered = false;
}

auto DownloadedPart::judge(QNetworkReply& reply, const QUrl& asked, const QString& target)
    -> Reply {
    const int status = NetworkUtility::statusOf(reply);
    // The flag holds until the next askForRest(), and m_awaitsRest stays set with it, so
    // isBrokenOff() still knows that the rest is missing. Peeking leaves the body for the caller.
    m_isUnanswered |= NetworkUtility::passesByItself(status) ||
                      (status == whole &&
                       NetworkUtility::isUnaskedWebPage(reply, asked, target, reply.peek(1000)));
    if (m_isUnanswered)
        return Reply::NoAnswer;
    m_awaitsRest = false;
    // Some servers send parts of whatever file they have now.
    const auto range = rangeOf(reply);
    const QByteArray present =
        reply.rawHeader(m_version.startsWith('"') ? "ETag" : "Last-Modified");
    // What the server leaves out can't contradict, but what it says must match. With 500 of 1000
    // bytes kept, "bytes 500-999/1000" goes on, while "bytes 500-1199/1200" belongs to another
    // file.
    if (range && range->start == m_size && !reply.hasRawHeader("Content-Encoding") &&
        (present.isEmpty() || present == m_version) &&
        (m_wholeSize < 0 || range->fileSize < 0 || range->fileSize == m_wholeSize)) {
        m_wholeSize = std::max(m_wholeSize, range->fileSize);
        m_sendsParts = true;
        return Reply::Rest;
    }
    forget();
    m_hasRefusedParts |= status == whole;
    if (status != partial && status != noSuchRange)
        return Reply::Whole;
    // The whole is asked for anew only once per object, as forget() doesn't reset this flag. A
    // second unfit 206 is Wrong, and a second 416 counts as Whole.
    if (!std::exchange(m_hasStartedOver, true))
        return Reply::OtherPart;
    return status == partial ? Reply::Wrong : Reply::Whole;
}

void DownloadedPart::begin(const QNetworkReply& reply) {
    const bool isWhole = NetworkUtility::statusOf(reply) == whole;
    const qint64 length = reply.header(QNetworkRequest::ContentLengthHeader).toLongLong();
    m_version = isWhole ? versionOf(reply) : "";
    // The length of a packed body isn't that of the file. versionOf() is empty then, and so the
    // size stays unknown.
    m_wholeSize = !m_version.isEmpty() && length > 0 ? length : -1;
    // Many servers send parts and don't announce it. Only trying shows that.
    const QByteArray parts = reply.rawHeader("Accept-Ranges");
    m_sendsParts = isWhole && (parts == "bytes" || (parts.isEmpty() && !m_hasRefusedParts));
}

void DownloadedPart::forget() {
    m_size = 0;
    m_version.clear();
    m_wholeSize = -1;
}

bool DownloadedPart::isBrokenOff(int status, bool isComplete) const {
    if (m_awaitsRest)
        return m_isUnanswered || NetworkUtility::passesByItself(status);
    // A reply may be complete and yet too short: 500 bytes of a known 1000 are still broken off.
    // An unknown size of -1 is never larger than m_size.
    return canAskForRest() && status < 300 && (!isComplete || m_size < m_wholeSize);
}

RestTimer::RestTimer(QObject* parent)
    : QObject(parent), m_limit(StalledAnswer::patience()), m_lull(this), m_retry(this) {
    m_lull.setSingleShot(true);
    connect(&m_lull, &QTimer::timeout, this, &RestTimer::restWanted);
    connect(&m_retry, &NetworkRetry::due, this, &RestTimer::restWanted);
}

void RestTimer::hear(bool canAskForRest) {
    m_sinceHeard.start();
    m_retry.settle();
    m_lull.stop();
    if (canAskForRest)
        m_lull.start(StalledAnswer::longestLull());
}

bool RestTimer::wait(const QUrl& address) {
    m_lull.stop();
    // Failed requests don't restart this clock, so their waits add up. With a limit of 120 s, 100
    // s of silence and 30 s left by ServerPause end the waiting.
    const std::chrono::milliseconds lull(m_sinceHeard.isValid() ? m_sinceHeard.elapsed() : 0);
    if (m_limit.count() > 0 && lull + ServerPause::left(address) >= m_limit)
        return false;
    m_retry.miss(address);
    return true;
}

void RestTimer::stop() {
    m_lull.stop();
    m_retry.settle();
}

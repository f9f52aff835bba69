/*
 * Sends GET requests and sorts what comes back into answers and failures. Connections::get() makes
 * each reply with a manager that it replaces when the network has changed or the server is in
 * doubt. PendingRequest takes over such a reply, limits its size and, when it finishes, tells a
 * redirect, a body and an error apart before it makes one of its two calls. It sets m_wasLost
 * before that call, because the callee reads it to decide whether another attempt may still count.
 * The Service functions write queries and recognize reported errors.
 */
#include "geoservices/online/pending_request.h"

#include "utility_qt/answer_text.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/network_watch.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/sent_secrets.h"
#include "utility_qt/server_doubt.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/server_reach.h"
#include "utility_qt/server_text.h"

#include <QDateTime>
#include <QLocale>

namespace GeoServices {

namespace {

// Tiles, routes and places are much smaller.
constexpr qint64 largestAnswer = 1 << 24;

// Of a manager: when one of its requests last got something.
constexpr char lastHeardProperty[] = "_kartixLastHeard";

// A manager that has heard nothing yet counts as not idle, with 0. Otherwise it is the time since
// the last progress: heard at 1,000,000 ms and asked at 1,045,000 ms gives 45,000 ms.
std::chrono::milliseconds idlenessOf(const QNetworkAccessManager& manager) {
    const QVariant heard = manager.property(lastHeardProperty);
    return std::chrono::milliseconds(
        heard.isValid() ? QDateTime::currentMSecsSinceEpoch() - heard.toLongLong() : 0);
}

// Takes ownership of the manager. Its replies are its children, so deleting it at once would cut
// off requests that still run.
void deleteOnceIdle(QNetworkAccessManager* manager) {
    const auto look = [manager] {
        const auto replies = manager->findChildren<QNetworkReply*>();
        if (std::ranges::all_of(replies, &QNetworkReply::isFinished))
            manager->deleteLater();
    };
    QObject::connect(manager, &QNetworkAccessManager::finished, manager, look);
    // With no reply running, finished may never be emitted again, so the first look cannot wait
    // for it.
    look();
}

} // namespace

QNetworkReply* Connections::get(const QUrl& url, const QByteArray& userAgent,
                                std::chrono::milliseconds longestSilence) {
    const unsigned generation = NetworkWatch::instance().generation();
    // Requests that still run on the old manager go on there; only new ones move.
    if (m_manager && (generation != m_generation || ServerDoubt::concerns(*m_manager, url)))
        leave(m_manager.get());
    if (!m_manager) {
        m_manager = std::make_unique<QNetworkAccessManager>();
        ServerDoubt::concerns(*m_manager, url); // its connections count from here on
        m_generation = generation;
    }
    QNetworkRequest request(url);
    request.setRawHeader("User-Agent", userAgent);
    request.setRawHeader("Accept-Encoding", "gzip"); // or Qt inflates it, to any size
    // Qt gives up after this long without any transfer, not after this long in total.
    request.setTransferTimeout(static_cast<int>(longestSilence.count()));
    SentSecrets::note(request);
    return m_manager->get(request);
}

// Compares the manager so that a late caller cannot drop a newer one than its own. Null changes
// nothing.
void Connections::leave(const QNetworkAccessManager* manager) {
    if (m_manager && m_manager.get() == manager)
        deleteOnceIdle(m_manager.release());
}

// Takes over the reply, which must come from a manager. The idleness is read here, before this
// request's own progress overwrites the time kept in the manager.
PendingRequest::PendingRequest(QNetworkReply* reply,
                               std::function<void(const QByteArray&)> succeeded,
                               std::function<void(const QString&)> failed, bool mayBeMissing)
    : m_reply(reply), m_idlenessBefore(idlenessOf(*reply->manager())) {
    NetworkUtility::watchLength(reply);
    AnswerText::watchCertificate(reply);
    reply->setReadBufferSize(2 * largestAnswer); // should this thread be late to look
    // These handlers capture `this` without a context object, so Qt does not cut them when this
    // object dies; abort(), called by the destructor, has to.
    m_progress =
        QObject::connect(reply, &QNetworkReply::downloadProgress, [reply, this](qint64 received) {
            reply->manager()->setProperty(lastHeardProperty, QDateTime::currentMSecsSinceEpoch());
            // Counts bytes as transferred, so a small gzip body passes here and meets the same
            // limit of 16,777,216 bytes again when it is unpacked.
            if (received > largestAnswer) {
                // Set before abort(), as that leads to the finished handler, which reads it.
                m_isTooLarge = true;
                reply->abort();
            }
        });
    m_finished = QObject::connect(reply, &QNetworkReply::finished, [=, this] {
        // The request is over from here on, so a later abort() finds nothing to do. The callee may
        // destroy this object, as RepeatedRequest does, so no member may be touched after either
        // call.
        QObject::disconnect(m_finished);
        QObject::disconnect(m_progress);
        m_reply = nullptr;
        reply->deleteLater();
        ServerPause::learnFrom(*reply);
        const QUrl asked = reply->request().url();
        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        const bool isRedirected = status >= 300 && status < 400;
        // Includes status 0, when no HTTP answer came at all, and a 200 whose body broke off.
        const bool isCut = reply->error() != QNetworkReply::NoError && status < 400;
        const bool isRefusedByStranger =
            status >= 400 && NetworkUtility::isPageOfStranger(*reply, mayBeMissing) &&
            NetworkUtility::isUnaskedWebPage(*reply, asked, {}, reply->peek(1000));
        // A body aborted for its size is an error with a status below 400 too, but it is not lost:
        // the next attempt would be just as large.
        m_wasLost = isRedirected || (isCut && !m_isTooLarge) || isRefusedByStranger ||
                    NetworkUtility::passesByItself(status);
        if (isRedirected || isRefusedByStranger)
            ServerDoubt::note(*reply, asked);
        // Handled before the error check, since a redirect can finish without an error.
        if (isRedirected) {
            ServerReach::learnFrom(*reply, asked, true);
            failed("The server redirected the request.");
            return;
        }
        if (reply->error() == QNetworkReply::NoError) {
            QByteArray answer = reply->readAll();
            const bool isWhole =
                reply->rawHeader("Content-Encoding").toLower() != "gzip" ||
                GzipReader::unpack(answer, largestAnswer) == GzipReader::Outcome::Whole;
            const bool isShort = NetworkUtility::isCutShort(*reply, answer);
            const bool isPage = NetworkUtility::isUnaskedWebPage(*reply, asked, {}, answer);
            // Replaces the value set above. A damaged or too large gzip body is not lost for that
            // reason alone.
            m_wasLost = isShort || isPage || NetworkUtility::isNoAnswer(status, answer);
            ServerReach::learnFrom(*reply, asked, isPage);
            if (isPage)
                ServerDoubt::note(*reply, asked);
            // Goes first because a gzip body that broke off is damaged as well, and this text
            // names the cause.
            if (isShort)
                failed(NetworkUtility::cutShortText);
            else if (!isWhole)
                failed("The server's answer is damaged or too large.");
            else if (isPage)
                failed(NetworkUtility::webPageText);
            else
                succeeded(answer);
            return;
        }
        ServerReach::learnFrom(*reply, asked, isRefusedByStranger);
        const QString reason = AnswerText::whyNone(reply->url(), status, isRefusedByStranger);
        if (!reason.isEmpty()) {
            failed(reason);
            return;
        }
        // A template may put the token anywhere behind the host, under any name.
        const QUrl url = reply->url();
        const auto hidden = QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery;
        // The full URL is replaced before masking, so that its path and query are gone from the
        // text whatever they are called.
        failed(NetworkUtility::readableText(SecretUtility::masked(
                   AnswerText::ofQt(*reply).replace(url.toString(), url.toString(hidden)))) +
               AnswerText::certificateHint(*reply));
    });
}

void PendingRequest::abort() {
    // Disconnected first, because aborting the reply emits finished, which would end in a call to
    // `failed`.
    QObject::disconnect(m_finished);
    QObject::disconnect(m_progress);
    // The reply may be gone already, deleted with its manager; the QPointer is then null.
    if (QNetworkReply* reply = std::exchange(m_reply, nullptr)) {
        reply->abort();
        reply->deleteLater();
    }
}

QByteArray Service::userAgent(const QVariantMap& parameters, const char* usual) {
    return parameters.value("useragent", usual).toString().toLatin1();
}

// Values are encoded except for commas and asterisks: "A & B, C" becomes "A%20%26%20B,%20C", so no
// value can begin another item. Names are not encoded and must be plain.
QUrl Service::url(const QString& endpoint, const QList<QPair<QString, QString>>& query) {
    QStringList items;
    for (const auto& [name, value] : query)
        items.append(name + '=' + QUrl::toPercentEncoding(value, ",*"));
    return QUrl(endpoint + '?' + items.join('&'));
}

// The format 'f' avoids exponents, and the shortest form keeps just the digits that restore the
// same number: latitude 52.5 and longitude 13.4 give "13.4,52.5".
QString Service::text(const QGeoCoordinate& coordinate) {
    return QString::number(coordinate.longitude(), 'f', QLocale::FloatingPointShortest) + ',' +
           QString::number(coordinate.latitude(), 'f', QLocale::FloatingPointShortest);
}

// Only an object under "error" counts as a failure. If it has no message text, the text is
// "Error".
std::optional<QString> Service::failure(const QJsonObject& answer) {
    if (!answer["error"].isObject())
        return std::nullopt;
    return NetworkUtility::readableText(answer["error"]["message"].toString("Error"));
}

} // namespace GeoServices

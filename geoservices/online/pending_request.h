#pragma once

#include "utility_qt/user_agent.h"

#include <QGeoCoordinate>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

namespace GeoServices {

// What fetches for one engine. Once the machine's network has changed it uses new connections: the
// old ones are dead, and say nothing. It also does so when somebody else has answered in a server's
// place.
class Connections {
public:
    QNetworkReply* get(const QUrl& url, const QByteArray& userAgent,
                       std::chrono::milliseconds longestSilence);
    // The next request gets a new connection, unless those of `manager` are left already.
    void leave(const QNetworkAccessManager* manager);

private:
    std::unique_ptr<QNetworkAccessManager> m_manager;
    unsigned m_generation = 0;
};

// A network request that ends in exactly one of two calls, or in none once it is aborted or
// destroyed. The text of a failure holds no token. A tile may be missing; see NetworkUtility.
class PendingRequest {
public:
    PendingRequest(QNetworkReply* reply, std::function<void(const QByteArray&)> succeeded,
                   std::function<void(const QString&)> failed, bool mayBeMissing = false);
    PendingRequest(const PendingRequest&) = delete;
    PendingRequest& operator=(const PendingRequest&) = delete;
    ~PendingRequest() { abort(); }

    void abort();

    // For both calls: whether there is no real answer for a reason that passes by itself; see
    // NetworkUtility. An error object goes to `succeeded` nevertheless.
    bool wasLost() const { return m_wasLost; }
    // Since the requests before it, whose connection it may have got.
    std::chrono::milliseconds idlenessBefore() const { return m_idlenessBefore; }
    const QNetworkAccessManager* manager() const { return m_reply ? m_reply->manager() : nullptr; }

private:
    QPointer<QNetworkReply> m_reply;
    QMetaObject::Connection m_finished;
    QMetaObject::Connection m_progress;
    const std::chrono::milliseconds m_idlenessBefore;
    bool m_isTooLarge = false;
    bool m_wasLost = false;
};

// What the geocoder and the router share.
namespace Service {

// The `usual` one, unless the application's parameters have another.
QByteArray userAgent(const QVariantMap& parameters,
                     const char* usual = UserAgent::locationServices);

// The values are plain text.
QUrl url(const QString& endpoint, const QList<QPair<QString, QString>>& query);

// Longitude, then latitude, with all their digits.
QString text(const QGeoCoordinate& coordinate);

// The message of an answer that reports a failure.
std::optional<QString> failure(const QJsonObject& answer);

} // namespace Service

} // namespace GeoServices

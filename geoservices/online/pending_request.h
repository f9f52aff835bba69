#pragma once

#include <QGeoCoordinate>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

#include <chrono>
#include <functional>
#include <memory>

namespace GeoServices {

// What fetches for one engine. Once the machine's network has changed it uses new connections: the
// old ones are dead, and say nothing.
class Connections {
public:
    QNetworkReply* get(const QUrl& url, const QByteArray& userAgent,
                       std::chrono::milliseconds longestSilence);

private:
    std::unique_ptr<QNetworkAccessManager> m_manager;
    unsigned m_generation = 0;
};

// A network request that ends in exactly one of two calls, or in none once it is aborted or
// destroyed. The text of a failure holds no token.
class PendingRequest {
public:
    PendingRequest(QNetworkReply* reply, std::function<void(const QByteArray&)> succeeded,
                   std::function<void(const QString&)> failed);
    PendingRequest(const PendingRequest&) = delete;
    PendingRequest& operator=(const PendingRequest&) = delete;
    ~PendingRequest() { abort(); }

    void abort();

    // For `failed`: whether the network is to blame, and the service has not answered.
    bool wasLost() const { return m_wasLost; }

private:
    QPointer<QNetworkReply> m_reply;
    QMetaObject::Connection m_finished;
    bool m_wasLost = false;
};

// What the geocoder and the router share.
namespace Service {

QByteArray userAgent(const QVariantMap& parameters);

// The values are plain text.
QUrl url(const QString& endpoint, const QList<QPair<QString, QString>>& query);

// Longitude, then latitude, with all their digits.
QString text(const QGeoCoordinate& coordinate);

// The message of an answer that reports a failure.
std::optional<QString> failure(const QJsonObject& answer);

} // namespace Service

} // namespace GeoServices

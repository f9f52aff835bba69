#pragma once

#include <QGeoCoordinate>
#include <QJsonObject>
#include <QNetworkReply>
#include <QPointer>

#include <functional>

namespace GeoServices {

// A network request that ends in exactly one of two calls, or in none once it is aborted or
// destroyed. The text of a failure holds no token.
class PendingRequest {
public:
    static QNetworkReply* get(QNetworkAccessManager& network, const QUrl& url,
                              const QByteArray& userAgent);

    PendingRequest(QNetworkReply* reply, std::function<void(const QByteArray&)> succeeded,
                   std::function<void(const QString&)> failed);
    PendingRequest(const PendingRequest&) = delete;
    PendingRequest& operator=(const PendingRequest&) = delete;
    ~PendingRequest() { abort(); }

    void abort();

private:
    QPointer<QNetworkReply> m_reply;
    QMetaObject::Connection m_finished;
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

#pragma once

#include "geoservices/online/pending_request.h"
#include "service_addresses.h"

#include <QGeoCodingManagerEngine>

namespace GeoServices {

// Finds places by their address, and addresses by their place, with the world geocoding service.
class KartixGeoCodingManagerEngine : public QGeoCodingManagerEngine {
public:
    explicit KartixGeoCodingManagerEngine(const QVariantMap& parameters,
                                          const QString& server = ServiceAddresses::geocoder_url);

    // Of all bounds, only a rectangle narrows the search. The offset is not sent.
    QGeoCodeReply* geocode(const QGeoAddress& address, const QGeoShape& bounds) override;
    QGeoCodeReply* geocode(const QString& text, int limit, int offset,
                           const QGeoShape& bounds) override;
    QGeoCodeReply* reverseGeocode(const QGeoCoordinate& coordinate,
                                  const QGeoShape& bounds) override;

    enum class OperationType { Geocode, ReverseGeocode };

private:
    QGeoCodeReply* send(const QUrl& url, OperationType operation);

    Connections m_connections;
    QByteArray m_userAgent;
    QString m_service;
};

} // namespace GeoServices

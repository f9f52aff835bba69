#pragma once

#include "geoservices/online/pending_request.h"
#include "service_addresses.h"

#include <QGeoRoutingManagerEngine>

namespace GeoServices {

// Sends the waypoints of a request to the world routing service. A reply tells whether the service
// accepted them; its list of routes is always empty.
class KartixGeoRoutingManagerEngine : public QGeoRoutingManagerEngine {
public:
    explicit KartixGeoRoutingManagerEngine(const QVariantMap& parameters,
                                           const QString& server = ServiceAddresses::router_url);

    QGeoRouteReply* calculateRoute(const QGeoRouteRequest& request) override;

private:
    Connections m_connections;
    QByteArray m_userAgent;
    QString m_token;
    QString m_endpoint;
};

} // namespace GeoServices

/*
 * Asks a routing server about the waypoints of a request and reports whether it took them.
 * calculateRoute() writes the URL and creates a reply, which starts its own request and checks the
 * answer in accept(). The engine forwards the reply's signals as its own.
 */
#include "geoservices/online/routing.h"

#include "geoservices/online/repeated_request.h"

#include <QJsonDocument>

namespace GeoServices {

namespace {

class KartixGeoRouteReply : public QGeoRouteReply {
public:
    // Starts at once; the outcome comes through the event loop, after calculateRoute() has
    // connected to the signals.
    KartixGeoRouteReply(Connections& connections, std::function<QNetworkReply*()> ask,
                        const QGeoRouteRequest& request, QObject* parent)
        : QGeoRouteReply(request, parent),
          m_request(
              connections, std::move(ask), [this](const QByteArray& bytes) { accept(bytes); },
              [this](const QString& text) { setError(CommunicationError, text); }) {
        m_request.start();
    }

    void abort() override {
        // Stopped first, so that accept() cannot run after the abort.
        m_request.stop();
        QGeoRouteReply::abort();
    }

private:
    // Ends the reply in each case: setError() makes it finished as well. On success no route is
    // read from the answer.
    void accept(const QByteArray& bytes) {
        const QJsonDocument document = QJsonDocument::fromJson(bytes);
        if (!document.isObject())
            setError(ParseError, "Error");
        else if (const auto message = Service::failure(document.object()))
            setError(UnknownError, *message);
        else
            setFinished(true);
    }

    RepeatedRequest m_request;
};

} // namespace

KartixGeoRoutingManagerEngine::KartixGeoRoutingManagerEngine(const QVariantMap& parameters,
                                                             const QString& server)
    : QGeoRoutingManagerEngine(parameters), m_userAgent(Service::userAgent(parameters)),
      m_token(parameters.value("token").toString()),
      m_endpoint(server + "/kartix/rest/services/World/Route/DKServer/Route_World/solve") {}

QGeoRouteReply* KartixGeoRoutingManagerEngine::calculateRoute(const QGeoRouteRequest& request) {
    QStringList stops;
    // Joined below, two waypoints give "13.4,52.5; 13.5,52.6", in the order of travel. The
    // separator is percent-encoded by Service::url(), the commas are not.
    for (const QGeoCoordinate& waypoint : request.waypoints())
        stops.append(Service::text(waypoint));
    const QUrl url =
        Service::url(m_endpoint, {{"stops", stops.join("; ")}, {"token", m_token}, {"f", "json"}});
    // Copies the URL, as it may be called again for a repeat after this method has returned.
    const auto ask = [=, this] {
        return m_connections.get(url, m_userAgent, StalledAnswer::lightFailureAfter);
    };
    auto* reply = new KartixGeoRouteReply(m_connections, ask, request, this);
    connect(reply, &QGeoRouteReply::finished, this, [=, this] { emit finished(reply); });
    connect(reply, qOverload<QGeoRouteReply::Error, const QString&>(&QGeoRouteReply::error), this,
            [=, this](QGeoRouteReply::Error code, const QString& text) {
                emit error(reply, code, text);
            });
    return reply;
}

} // namespace GeoServices

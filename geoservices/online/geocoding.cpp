/*
 * Turns addresses and coordinates into queries to a geocoding server, and its JSON answers into Qt
 * locations. The public methods build a URL and pass it to send(), which creates a reply that
 * starts its own request. The reply reads the bytes in accept(), with the parser chosen by the
 * operation, and its signals are forwarded by send() as those of the engine. The replies of one
 * engine share its m_connections.
 */
#include "geoservices/online/geocoding.h"

#include "geoservices/online/repeated_request.h"
#include "utility_qt/server_text.h"
#include "utility_qt/string_utility.h"

#include <QGeoAddress>
#include <QGeoLocation>
#include <QGeoRectangle>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLoggingCategory>

namespace GeoServices {

namespace {

// Off by default: it tells what people search for, and where they are.
Q_LOGGING_CATEGORY(GEOCODING, "Kartix.GeoServices.Geocoding", QtInfoMsg)

using OperationType = KartixGeoCodingManagerEngine::OperationType;

// QGeoCoordinate takes the latitude first, so y goes before x: an x of 13.4 and a y of 52.5 give
// latitude 52.5 and longitude 13.4. A field that is missing or not a number counts as 0.
QGeoCoordinate coordinateOf(const QJsonValue& object, const char* x, const char* y) {
    return {object[y].toDouble(), object[x].toDouble()};
}

QString textOf(const QJsonValue& value) {
    return NetworkUtility::readableText(value.toString());
}

QGeoAddress regionOf(const QJsonValue& fields) {
    QGeoAddress address;
    address.setState(textOf(fields["Region"]));
    address.setCity(textOf(fields["City"]));
    address.setDistrict(textOf(fields["Subregion"]));
    address.setPostalCode(textOf(fields["Postal"]));
    return address;
}

QGeoLocation parseCandidate(const QJsonObject& candidate) {
    QGeoAddress address = regionOf(candidate["attributes"]);
    address.setText(textOf(candidate["address"]));
    address.setCountry(textOf(candidate["attributes"]["Country"]));
    address.setCountryCode(address.country());

    QGeoLocation location;
    location.setAddress(address);
    location.setCoordinate(coordinateOf(candidate["location"], "x", "y"));
    // Without an extent the location keeps its default bounding box. QGeoRectangle wants the top
    // left corner and then the bottom right one, hence xmin with ymax first.
    if (const QJsonValue extent = candidate["extent"]; extent.isObject())
        location.setBoundingBox(
            {coordinateOf(extent, "xmin", "ymax"), coordinateOf(extent, "xmax", "ymin")});
    return location;
}

QGeoLocation parseAddress(const QJsonObject& answer) {
    QGeoAddress address = regionOf(answer["address"]);
    address.setCountryCode(textOf(answer["address"]["CountryCode"]));
    address.setStreet(textOf(answer["address"]["Address"]));

    QGeoLocation location;
    location.setAddress(address);
    location.setCoordinate(coordinateOf(answer["location"], "x", "y"));
    return location;
}

class KartixGeoCodeReply : public QGeoCodeReply {
public:
    // The request starts while the reply is still being built; the network reports through the
    // event loop, so send() can connect to the signals before the outcome comes. The callbacks may
    // capture `this`, as m_request is destroyed with the reply and calls nothing afterwards.
    KartixGeoCodeReply(Connections& connections, std::function<QNetworkReply*()> ask,
                       OperationType operation, QObject* parent)
        : QGeoCodeReply(parent),
          m_request(
              connections, std::move(ask),
              [=, this](const QByteArray& bytes) { accept(bytes, operation); },
              [this](const QString& text) { setError(CommunicationError, text); }) {
        setLimit(1);
        setOffset(0);
        m_request.start();
    }

    void abort() override {
        // Stopped first, so that no answer can reach accept() after the abort.
        m_request.stop();
        QGeoCodeReply::abort();
    }

private:
    void accept(const QByteArray& bytes, OperationType operation) {
        const QJsonDocument document = QJsonDocument::fromJson(bytes);
        qCDebug(GEOCODING) << Q_FUNC_INFO << document;
        if (!document.isObject()) {
            qCritical() << Q_FUNC_INFO << "Unknown document" << document;
            // setError() also makes the reply finished, so the early returns need no
            // setFinished().
            setError(ParseError, "Unknown document");
            return;
        }
        const QJsonObject answer = document.object();
        // A failure that the service reports in a JSON object arrives here as a success of the
        // request, so it has to be looked for before the results.
        if (const auto message = Service::failure(answer)) {
            setError(UnknownError, *message);
            return;
        }
        if (operation == OperationType::ReverseGeocode) {
            addLocation(parseAddress(answer));
        } else {
            // An empty or absent array still ends as a success, with no locations.
            for (const QJsonValue candidate : answer["candidates"].toArray()) {
                if (candidate.isObject())
                    addLocation(parseCandidate(candidate.toObject()));
            }
        }
        setFinished(true);
    }

    RepeatedRequest m_request;
};

} // namespace

KartixGeoCodingManagerEngine::KartixGeoCodingManagerEngine(const QVariantMap& parameters,
                                                           const QString& server)
    : QGeoCodingManagerEngine(parameters), m_userAgent(Service::userAgent(parameters)),
      m_service(server + "/kartix/rest/services/World/GeocodeServer") {}

QGeoCodeReply* KartixGeoCodingManagerEngine::geocode(const QGeoAddress& address,
                                                     const QGeoShape& bounds) {
    // Empty fields keep their separators: a city alone gives ", , Berlin, , ".
    const QStringList parts = {address.street(), address.district(), address.city(),
                               address.state(), address.country()};
    return geocode(parts.join(", "), 1, -1, bounds);
}

QGeoCodeReply* KartixGeoCodingManagerEngine::geocode(const QString& text, int limit, int,
                                                     const QGeoShape& bounds) {
    QList<QPair<QString, QString>> query = {
        {"singleLine", StringUtility::plainInput(text)}, {"f", "json"}, {"outFields", "*"}};
    // The type is tested first because other shapes convert to an invalid rectangle. The extent
    // goes out as west, south, east, north, for instance 13.1,52.3,13.8,52.7.
    if (bounds.type() == QGeoShape::RectangleType && bounds.isValid()) {
        const QGeoRectangle box = bounds;
        query.append({"searchExtent",
                      Service::text(box.bottomLeft()) + ',' + Service::text(box.topRight())});
    }
    // -1 means no limit, and the item is then left out.
    if (limit != -1)
        query.append({"maxLocations", QString::number(limit)});
    return send(Service::url(m_service + "/findAddressCandidates", query), OperationType::Geocode);
}

QGeoCodeReply* KartixGeoCodingManagerEngine::reverseGeocode(const QGeoCoordinate& coordinate,
                                                            const QGeoShape&) {
    return send(
        Service::url(m_service + "/reverseGeocode", {{"f", "json"},
                                                     {"langCode", locale().name().left(2)},
                                                     {"location", Service::text(coordinate)}}),
        OperationType::ReverseGeocode);
}

QGeoCodeReply* KartixGeoCodingManagerEngine::send(const QUrl& url, OperationType operation) {
    qCDebug(GEOCODING) << Q_FUNC_INFO << url;
    // Can run several times for one reply, since RepeatedRequest calls it for each attempt. So it
    // keeps its own copy of the URL and asks m_connections each time, which may have moved to a
    // new manager. RepeatedRequest::watch() reads the timeout back from the request to tell
    // whether it is a light one.
    const auto ask = [=, this] {
        return m_connections.get(url, m_userAgent, StalledAnswer::lightFailureAfter);
    };
    auto* reply = new KartixGeoCodeReply(m_connections, ask, operation, this);
    connect(reply, &QGeoCodeReply::finished, this, [=, this] { emit finished(reply); });
    connect(reply, qOverload<QGeoCodeReply::Error, const QString&>(&QGeoCodeReply::error), this,
            [=, this](QGeoCodeReply::Error code, const QString& text) {
                emit error(reply, code, text);
            });
    return reply;
}

} // namespace GeoServices

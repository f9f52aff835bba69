/*
 * Hands Qt Location the engines for geocoding, maps and routing. The three methods differ in the
 * engine type they pass to createEngine(), which reports success, calls SentSecrets::share() and
 * then builds the engine. Only the mapping method checks something first, the version of Qt, and
 * can itself refuse.
 */
#include "geoservices/plugin/kartix_geo_services.h"

#include "geoservices/mapping/mapping_engine.h"
#include "geoservices/online/geocoding.h"
#include "geoservices/online/routing.h"
#include "utility_qt/sent_secrets.h"

namespace {

// The engine's constructor gets the parameters alone, so NoError stands whatever it finds in them.
template <class Engine>
Engine* createEngine(const QVariantMap& parameters, QGeoServiceProvider::Error* error,
                     QString* errorText) {
    *error = QGeoServiceProvider::NoError;
    errorText->clear();
    SentSecrets::share();
    return new Engine(parameters);
}

} // namespace

QGeoCodingManagerEngine*
KartixGeoServices::createGeocodingManagerEngine(const QVariantMap& parameters, Error* error,
                                                QString* errorText) const {
    return createEngine<GeoServices::KartixGeoCodingManagerEngine>(parameters, error, errorText);
}

QGeoMappingManagerEngine*
KartixGeoServices::createMappingManagerEngine(const QVariantMap& parameters, Error* error,
                                              QString* errorText) const {
    // The engine derives from private classes, which may differ in any other version.
    if (!QByteArray(qVersion()).startsWith("5.15.")) {
        *error = QGeoServiceProvider::NotSupportedError;
        *errorText = QString("The maps of this provider need Qt 5.15, not %1.").arg(qVersion());
        // Null goes with the error set above. 5.15.2 passes the prefix test; 5.14.2 and 6.5.0 end
        // here.
        return nullptr;
    }
    return createEngine<GeoServices::KartixGeoTiledMappingManagerEngine>(parameters, error,
                                                                         errorText);
}

QGeoRoutingManagerEngine*
KartixGeoServices::createRoutingManagerEngine(const QVariantMap& parameters, Error* error,
                                              QString* errorText) const {
    return createEngine<GeoServices::KartixGeoRoutingManagerEngine>(parameters, error, errorText);
}

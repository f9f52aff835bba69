/*
 * Declares the plugin object that Qt Location loads and asks for one engine per service. Qt finds
 * it through the interface id and the metadata file. Places are left to the base class, which
 * answers null, and an engine that is handed out belongs to the caller.
 */
#pragma once

#include <QGeoServiceProviderFactory>

// The Qt Location provider "Ozmira": tiled maps, geocoding and routing; no places.
class KartixGeoServices : public QObject, public QGeoServiceProviderFactory {
    Q_OBJECT
    Q_INTERFACES(QGeoServiceProviderFactory)
    Q_PLUGIN_METADATA(IID "org.qt-project.qt.geoservice.serviceproviderfactory/5.0" FILE
                          "metadata.json")

public:
    using Error = QGeoServiceProvider::Error;

    QGeoCodingManagerEngine* createGeocodingManagerEngine(const QVariantMap& parameters,
                                                          Error* error,
                                                          QString* errorText) const override;
    // Null with NotSupportedError unless the Qt that runs is 5.15, so the result needs a check.
    QGeoMappingManagerEngine* createMappingManagerEngine(const QVariantMap& parameters,
                                                         Error* error,
                                                         QString* errorText) const override;
    QGeoRoutingManagerEngine* createRoutingManagerEngine(const QVariantMap& parameters,
                                                         Error* error,
                                                         QString* errorText) const override;
};

#pragma once

#include "runtime_qt/layers/dynamic/dynamic_layer.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/services/dynamic_layers/layer_time_options.h"
#include "runtime_qt/services/map_service/map_service_info.h"

namespace VorlRuntimeQt {

class GPJobResource;
class Kartix_dynamic_map_service_impl;

// This layer shows a map service, which draws one picture for each view. What it tells about the
// service is known once it is Initialized. Changes to the objects that it lends show in the next
// picture: call `refresh`.
class KartixDynamicMapServiceLayer : public DynamicLayer {
    Q_OBJECT

public:
    explicit KartixDynamicMapServiceLayer(QObject* parent = nullptr)
        : KartixDynamicMapServiceLayer(QString(), nullptr, parent) {}
    explicit KartixDynamicMapServiceLayer(const QString& url, QObject* parent = nullptr)
        : KartixDynamicMapServiceLayer(url, nullptr, parent) {}
    KartixDynamicMapServiceLayer(const QString& url, UserCredentials* credentials,
                                 QObject* parent = nullptr);
    // Shows what a job of the geoprocessing task at `taskUrl` has drawn: its output parameter of
    // that index, or with -1 all of them. Throws Exception for any other index.
    KartixDynamicMapServiceLayer(const QString& taskUrl, const GPJobResource& job, int resultIndex,
                                 QObject* parent = nullptr);

    // The descriptions live until the layer is initialised anew. The lookups give null for what is
    // unknown.
    QList<MapServiceLayerInfo*> layers() const;
    MapServiceLayerInfo* subLayer(int id) const;
    MapServiceLayerInfo* subLayer(const QString& name) const;

    // Where they are supported, an empty collection is first filled with one info for each
    // sub-layer. Where they are not, the setter does nothing; otherwise it refreshes.
    bool isDynamicLayersSupported() const;
    DynamicLayerInfoCollection& dynamicLayerInfos();
    void setDynamicLayerInfos(const DynamicLayerInfoCollection& infos);

    // These objects are the layer's own; null unless the service knows of time.
    bool isTimeAware() const { return timeInfo() != nullptr; }
    TimeInfo* timeInfo() const;
    TimeExtent* timeExtent() const;

    // The interval stays the caller's. Setting it refreshes; a map with an interval sets it too.
    TimeExtent* timeInterval() const;
    void setTimeInterval(TimeExtent* interval);

    // An empty collection is first filled with one entry for each sub-layer.
    LayerTimeOptionsCollection& layerTimeOptionsCollection();
    void setLayerTimeOptionsCollection(const LayerTimeOptionsCollection& options);

private:
    Kartix_dynamic_map_service_impl& impl() const;
};

} // namespace VorlRuntimeQt

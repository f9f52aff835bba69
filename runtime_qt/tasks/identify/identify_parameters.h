#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/dynamic_layers/layer_time_options.h"
#include "runtime_qt/services/time/time_extent.h"

namespace VorlRuntimeQt {

using LayerMode = QmlEnums::LayerMode;
using enum QmlEnums::LayerMode;

// This value says where to identify features, and what the map looks like that the user sees.
//
// Objects that it is given stay the caller's, and drop out when they are deleted. A copy owns
// clones of them.
class IdentifyParameters {
public:
    IdentifyParameters() = default;
    IdentifyParameters(const Geometry& geometry, const Envelope& mapExtent,
                       const QList<int>& layers, int mapWidth, int mapHeight, int dpi)
        : geometry_(geometry), mapExtent_(mapExtent), layers_(layers), mapWidth_(mapWidth),
          mapHeight_(mapHeight), dpi_(dpi) {}

    // Layer time options and dynamic layers are equal only if they are the same objects.
    bool operator==(const IdentifyParameters& other) const;

    // Neither concerns the layer definitions.
    bool isEmpty() const;
    void clear();

    Geometry geometry() const { return geometry_; }
    void setGeometry(const Geometry& geometry) { geometry_ = geometry; }
    // In pixels around the geometry.
    int tolerance() const { return tolerance_; }
    void setTolerance(int pixels) { tolerance_ = pixels; }

    Envelope mapExtent() const { return mapExtent_; }
    void setMapExtent(const Envelope& extent) { mapExtent_ = extent; }
    int mapWidth() const { return mapWidth_; }
    void setMapWidth(int pixels) { mapWidth_ = pixels; }
    int mapHeight() const { return mapHeight_; }
    void setMapHeight(int pixels) { mapHeight_ = pixels; }
    // For the JSON form only: a request tells that of the screen.
    int DPI() const { return dpi_; }
    void setDPI(int dpi) { dpi_ = dpi; }

    LayerMode layerMode() const { return layerMode_; }
    void setLayerMode(LayerMode mode) { layerMode_ = mode; }
    QList<int> layers() const { return layers_; }
    void setLayers(const QList<int>& ids) { layers_ = ids; }
    QMap<int, QString> layerDefs() const { return layerDefs_; }
    void setLayerDefs(const QMap<int, QString>& definitions) { layerDefs_ = definitions; }
    QList<LayerInfo*> dynamicLayers() const { return dynamicLayers_.all(); }
    void setDynamicLayers(const QList<LayerInfo*>& layers) { dynamicLayers_.point_to(layers); }
    QString geodatabaseVersion() const { return version_; }
    void setGeodatabaseVersion(const QString& version) { version_ = version; }

    TimeExtent* time() const { return time_.get(); }
    void setTime(TimeExtent* time) { time_.point_to(time); }
    QList<LayerTimeOptions*> layerTimeOptions() const { return timeOptions_.all(); }
    void setLayerTimeOptions(const QList<LayerTimeOptions*>& options) {
        timeOptions_.point_to(options);
    }

    bool isReturnGeometry() const { return returnGeometry_; }
    void setReturnGeometry(bool wanted) { returnGeometry_ = wanted; }
    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }
    bool isReturnM() const { return returnM_; }
    void setReturnM(bool wanted) { returnM_ = wanted; }
    // Decimal places; -1 for all.
    int geometryPrecision() const { return precision_; }
    void setGeometryPrecision(int places) { precision_ = places; }

    // The JSON form. Where it lacks them, the geometry, the map's extent and size, the definitions
    // and what concerns time stay as they are.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toJson() const;
    QVariantMap toVariantMap() const;

    // The items of a request, which differ a little from that.
    QVariantMap requestItems(int screenDpi) const;

private:
    QVariantMap sharedItems(int dpi) const;
    QString layersText(bool withIds) const;
    void readMap(const QVariantMap& json);
    void readLayers(const QVariantMap& json);
    void readTime(const QVariantMap& json);

    Geometry geometry_;
    Envelope mapExtent_;
    LayerMode layerMode_ = LayerModeAllLayers;
    QList<int> layers_;
    int mapWidth_ = 0;
    int mapHeight_ = 0;
    int dpi_ = 0;
    int tolerance_ = 5;
    bool returnGeometry_ = true;
    double maxAllowableOffset_ = 0;
    QMap<int, QString> layerDefs_;
    bool returnZ_ = false;
    bool returnM_ = false;
    Linked_object<TimeExtent> time_;
    Linked_objects<LayerTimeOptions> timeOptions_;
    Linked_objects<LayerInfo> dynamicLayers_;
    int precision_ = -1;
    QString version_;
};

} // namespace VorlRuntimeQt

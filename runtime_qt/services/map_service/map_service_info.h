#pragma once

#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/services/map_service/map_service_layer_info.h"
#include "runtime_qt/services/map_service/tile_info.h"
#include "runtime_qt/services/schema/table.h"
#include "runtime_qt/services/time/time_info.h"

namespace VorlRuntimeQt {

// The description of a map service.
//
// A value whose copies are deep. The objects that it lends live until it is destroyed or assigned
// to, and belong to the thread that read or copied it: take your own copy of a signal's argument.
class MapServiceInfo {
public:
    // Compares the dumps, whatever their letter case.
    bool operator==(const MapServiceInfo& other) const;

    // These two concern the URL, the flags, the counts and the scales only. To read a service
    // afresh, take a new value.
    bool isEmpty() const;
    void clear();

    // The nested objects and `exportTilesAllowed` stay where the JSON has none.
    void fromJson(const QString& json, const QString& url);
    void fromVariantMap(const QVariantMap& json, const QString& url);
    QString toString() const;

    QString url() const { return url_; }
    QString serviceDescription() const { return serviceDescription_; }
    QString mapName() const { return mapName_; }
    QString description() const { return description_; }
    QString copyrightText() const { return copyrightText_; }
    QString units() const { return units_; }

    // Lists with commas, as the service writes them.
    QString supportedImageFormatTypes() const { return imageFormats_; }
    QString capabilities() const { return capabilities_; }

    bool isSingleFusedMapCache() const { return singleFusedMapCache_; }
    bool isDynamicLayersSupported() const { return dynamicLayers_; }
    bool exportTilesAllowed() const { return exportTilesAllowed_; }
    int maximumRecordCount() const { return maximumRecordCount_; }
    qint64 maxExportTilesCount() const { return maxExportTilesCount_; }

    // 0 for no limit; NaN before anything was read.
    double minScale() const { return minScale_; }
    double maxScale() const { return maxScale_; }

    SpatialReference spatialReference() const { return spatialReference_; }
    Envelope fullExtent() const { return fullExtent_; }
    // In the service's spatial reference, or failing that in the full extent's.
    Envelope initialExtent() const;

    TileInfo tileInfo() const { return tileInfo_; }
    // Null for a service that knows no time.
    TimeInfo* timeInfo() const { return timeInfo_.get(); }
    QList<Table> tables() const { return tables_; }

    // Groups and their members alike. The children of a group carry an id and a URL only.
    QList<MapServiceLayerInfo*> layers() const { return layers_.all(); }
    QList<MapServiceLayerInfo*> layers(const QString& name) const;
    // Null for an unknown id.
    MapServiceLayerInfo* layer(int id) const;

private:
    QString url_;
    QString serviceDescription_;
    QString mapName_;
    QString description_;
    QString copyrightText_;
    QString units_;
    QString imageFormats_;
    QString capabilities_;
    bool singleFusedMapCache_ = false;
    bool dynamicLayers_ = false;
    bool exportTilesAllowed_ = false;
    int maximumRecordCount_ = 0;
    qint64 maxExportTilesCount_ = 0;
    double minScale_ = qQNaN();
    double maxScale_ = qQNaN();
    Lent_objects<MapServiceLayerInfo> layers_;
    QList<Table> tables_;
    SpatialReference spatialReference_;
    TileInfo tileInfo_;
    Lent_objects<TimeInfo> timeInfo_;
    Envelope fullExtent_;
    Envelope initialExtent_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::MapServiceInfo)

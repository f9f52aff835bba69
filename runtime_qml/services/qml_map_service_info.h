#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/services/qml_table.h"
#include "runtime_qml/services/qml_tile_info.h"
#include "runtime_qml/services/qml_time_info.h"
#include "runtime_qt/services/map_service/map_service_info.h"
#include "utility_qt/number_list.h"

// The QML type MapServiceLayerInfo describes one sub-layer of a map service.
class QmlMapServiceLayerInfo : public QmlObject {
    Q_OBJECT
    // The name to show, in a legend for example.
    Q_PROPERTY(QString name READ name CONSTANT)
    // The sub-layer's own address, which ends with its id.
    QML_PROPERTY(QString, url, setUrl, *m_info)
    // The group that it is in, as a copy. It is null until you set it.
    Q_PROPERTY(QmlMapServiceLayerInfo* parentLayer READ parentLayer WRITE setParentLayer NOTIFY
                   parentLayerChanged)
    // The members of a group, which know only their `layerId` and `url`. Find the rest by id among
    // the service's layers.
    Q_PROPERTY(QQmlListProperty<QmlMapServiceLayerInfo> subLayerInfos READ subLayerInfos NOTIFY
                   subLayerInfosChanged)
    // The sub-layer's number in its service, -1 for none.
    Q_PROPERTY(int layerId READ layerId CONSTANT)
    // The `layerId` of each member, for a group.
    Q_PROPERTY(QVariant subLayerIds READ subLayerIds NOTIFY subLayerInfosChanged)
    // The sub-layer is hidden when the map is zoomed out beyond 1 : `minScale`. 0 for no limit.
    Q_PROPERTY(double minScale READ minScale CONSTANT)
    // The sub-layer is hidden when the map is zoomed in beyond 1 : `maxScale`. 0 for no limit.
    Q_PROPERTY(double maxScale READ maxScale CONSTANT)
    // Whether the map shows it, for a sub-layer that comes from a layer of the map.
    QML_PROPERTY_OF(bool, visible, setVisible, *m_info, isVisible)
    // Always `Enums.GeometryTypeGeometry`: the kind of geometry isn't read from the service's
    // description.
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType CONSTANT)
    // The `geometryType` as services write it.
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString CONSTANT)

public:
    using Info = VorlRuntimeQt::MapServiceLayerInfo;

    explicit QmlMapServiceLayerInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    // `info` is not null, and stays its owner's.
    QmlMapServiceLayerInfo(Info* info, QObject* parent)
        : QmlObject(parent), m_info(HeldObject<Info>::lent(info)) {
        tellEndOf(info);
    }

    Info* rtObject() const override { return m_info.get(); }
    QString toText() const override { return m_info->toString(); }

    QString name() const { return m_info->name(); }
    int layerId() const { return m_info->layerId(); }
    double minScale() const { return m_info->minScale(); }
    double maxScale() const { return m_info->maxScale(); }
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(m_info->geometryType());
    }
    QString geometryTypeString() const;

    QmlMapServiceLayerInfo* parentLayer() const;
    void setParentLayer(QmlMapServiceLayerInfo* layer);

    QQmlListProperty<QmlMapServiceLayerInfo> subLayerInfos();
    NumberList<int> subLayerIds() const { return m_info->subLayerIds(); }
    // One of `subLayerInfos`. Null for an index outside of the list.
    Q_INVOKABLE QmlMapServiceLayerInfo* childLayer(int index) const;
    // Where a layer of the same id is in `subLayerInfos`, or -1.
    Q_INVOKABLE int childLayerIndex(QmlMapServiceLayerInfo* child) const;
    // Appends a copy, for which `layer` stands from then on.
    Q_INVOKABLE void addLayer(QmlMapServiceLayerInfo* layer);

signals:
    void parentLayerChanged();
    void subLayerInfosChanged();

private:
    QList<Info*> rtSubLayers() const { return m_info->subLayerInfosList(); }

    HeldObject<Info> m_info;
};

// The QML type MapServiceInfo describes a map service. A ServiceInfoTask fetches it. Its JSON can
// only be written, and only in one that was fetched: one that QML creates has no `url`, and stays
// empty.
class QmlMapServiceInfo : public QmlValue<VorlRuntimeQt::MapServiceInfo> {
    Q_OBJECT
    // The service's address.
    Q_PROPERTY(QString url READ url NOTIFY changed)
    // What the service allows, with commas: "Map,Query,Data" for example.
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY changed)
    // Whom to name as the source of the map.
    Q_PROPERTY(QString copyrightText READ copyrightText NOTIFY changed)
    // What the map shows. It may hold HTML.
    Q_PROPERTY(QString description READ description NOTIFY changed)
    // What the service is for. Many services have only one of this and `description`.
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY changed)
    // In which forms it sends pictures, with commas.
    Q_PROPERTY(QString supportedImageFormatTypes READ supportedImageFormatTypes NOTIFY changed)
    // The title to show.
    Q_PROPERTY(QString mapName READ mapName NOTIFY changed)
    // The units of the coordinates, as services write them.
    Q_PROPERTY(QString units READ units NOTIFY changed)
    // How many features a query gives at most.
    Q_PROPERTY(int maximumRecordCount READ maximumRecordCount NOTIFY changed)
    // The map is hidden when zoomed out beyond 1 : `minScale`. 0 for no limit, NaN if nothing is
    // known yet.
    Q_PROPERTY(double minScale READ minScale NOTIFY changed)
    // The map is hidden when zoomed in beyond 1 : `maxScale`. 0 for no limit, NaN if nothing is
    // known yet.
    Q_PROPERTY(double maxScale READ maxScale NOTIFY changed)
    // Whether requests can change how layers are drawn, by a DynamicLayerInfo.
    Q_PROPERTY(bool isDynamicLayersSupported READ isDynamicLayersSupported NOTIFY changed)
    // Whether the service has tiles made in advance, with all its layers in one picture. `tileInfo`
    // describes them.
    Q_PROPERTY(bool isSingleFusedMapCache READ isSingleFusedMapCache NOTIFY changed)
    // Whether an ExportTileCacheTask can fetch its tiles for use without a connection.
    Q_PROPERTY(bool exportTilesAllowed READ exportTilesAllowed NOTIFY changed)
    // All that the map covers.
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY changed)
    // What to show first.
    Q_PROPERTY(QmlEnvelope* initialExtent READ initialExtent NOTIFY changed)
    // How the map is cut into tiles. Empty for a service without them.
    Q_PROPERTY(QmlTileInfo* tileInfo READ tileInfo NOTIFY changed)
    // The spatial reference of the map's coordinates.
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY changed)
    // How many tiles the service exports at once. It refuses more by itself.
    Q_PROPERTY(int maxExportTilesCount READ maxExportTilesCount NOTIFY changed)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY changed)
    // All sub-layers: groups and their members alike.
    Q_PROPERTY(QQmlListProperty<QmlMapServiceLayerInfo> layers READ layers NOTIFY changed)
    // The layers without geometry.
    Q_PROPERTY(QQmlListProperty<QmlTable> tables READ tables NOTIFY changed)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    void setJson(const QVariantMap& json) override;

    QString url() const { return m_value.url(); }
    QString capabilities() const { return m_value.capabilities(); }
    QString copyrightText() const { return m_value.copyrightText(); }
    QString description() const { return m_value.description(); }
    QString serviceDescription() const { return m_value.serviceDescription(); }
    QString supportedImageFormatTypes() const { return m_value.supportedImageFormatTypes(); }
    QString mapName() const { return m_value.mapName(); }
    QString units() const { return m_value.units(); }
    int maximumRecordCount() const { return m_value.maximumRecordCount(); }
    double minScale() const { return m_value.minScale(); }
    double maxScale() const { return m_value.maxScale(); }
    bool isDynamicLayersSupported() const { return m_value.isDynamicLayersSupported(); }
    bool isSingleFusedMapCache() const { return m_value.isSingleFusedMapCache(); }
    bool exportTilesAllowed() const { return m_value.exportTilesAllowed(); }
    int maxExportTilesCount() const {
        return int(qMin<qint64>(m_value.maxExportTilesCount(), INT_MAX));
    }

    QmlEnvelope* fullExtent() const { return newScriptObject<QmlEnvelope>(m_value.fullExtent()); }
    QmlEnvelope* initialExtent() const {
        return newScriptObject<QmlEnvelope>(m_value.initialExtent());
    }
    QmlTileInfo* tileInfo() const { return newScriptObject<QmlTileInfo>(m_value.tileInfo()); }
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_value.spatialReference());
    }
    // Null for a service that knows no time.
    QmlTimeInfo* timeInfo() const;
    QQmlListProperty<QmlMapServiceLayerInfo> layers();
    QQmlListProperty<QmlTable> tables();

signals:
    // Sent when `json` is written. Any property may have changed.
    void changed();

private:
    QList<VorlRuntimeQt::MapServiceLayerInfo*> rtLayers() const { return m_value.layers(); }
    QList<VorlRuntimeQt::Table> rtTables() const { return m_value.tables(); }
};

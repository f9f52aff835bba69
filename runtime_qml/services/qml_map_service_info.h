#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/services/qml_table.h"
#include "runtime_qml/services/qml_tile_info.h"
#include "runtime_qml/services/qml_time_info.h"
#include "runtime_qt/services/map_service/map_service_info.h"

// The QML type MapServiceLayerInfo describes one sub-layer of a map service.
class QmlMapServiceLayerInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    QML_PROPERTY(QString, url, setUrl, *m_info)
    Q_PROPERTY(QmlMapServiceLayerInfo* parentLayer READ parentLayer WRITE setParentLayer NOTIFY
                   parentLayerChanged)
    Q_PROPERTY(QQmlListProperty<QmlMapServiceLayerInfo> subLayerInfos READ subLayerInfos NOTIFY
                   subLayerInfosChanged)
    Q_PROPERTY(int layerId READ layerId CONSTANT)
    Q_PROPERTY(QList<int> subLayerIds READ subLayerIds CONSTANT)
    Q_PROPERTY(double minScale READ minScale CONSTANT)
    Q_PROPERTY(double maxScale READ maxScale CONSTANT)
    QML_PROPERTY_OF(bool, visible, setVisible, *m_info, isVisible)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType CONSTANT)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString CONSTANT)

public:
    using Info = VorlRuntimeQt::MapServiceLayerInfo;

    explicit QmlMapServiceLayerInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    // `info` is not null, and stays its owner's.
    QmlMapServiceLayerInfo(Info* info, QObject* parent)
        : QmlObject(parent), m_info(HeldObject<Info>::lent(info)) {}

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

    // It keeps a copy.
    QmlMapServiceLayerInfo* parentLayer() const;
    void setParentLayer(QmlMapServiceLayerInfo* layer);

    QQmlListProperty<QmlMapServiceLayerInfo> subLayerInfos();
    QList<int> subLayerIds() const { return m_info->subLayerIds(); }
    Q_INVOKABLE QmlMapServiceLayerInfo* childLayer(int index) const;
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

// The QML type MapServiceInfo describes a map service. Its JSON can only be written, and only once
// it has a URL.
class QmlMapServiceInfo : public QmlValue<VorlRuntimeQt::MapServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(QString url READ url NOTIFY changed)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY changed)
    Q_PROPERTY(QString copyrightText READ copyrightText NOTIFY changed)
    Q_PROPERTY(QString description READ description NOTIFY changed)
    Q_PROPERTY(QString serviceDescription READ serviceDescription NOTIFY changed)
    Q_PROPERTY(QString supportedImageFormatTypes READ supportedImageFormatTypes NOTIFY changed)
    Q_PROPERTY(QString mapName READ mapName NOTIFY changed)
    Q_PROPERTY(QString units READ units NOTIFY changed)
    Q_PROPERTY(int maximumRecordCount READ maximumRecordCount NOTIFY changed)
    Q_PROPERTY(double minScale READ minScale NOTIFY changed)
    Q_PROPERTY(double maxScale READ maxScale NOTIFY changed)
    Q_PROPERTY(bool isDynamicLayersSupported READ isDynamicLayersSupported NOTIFY changed)
    Q_PROPERTY(bool isSingleFusedMapCache READ isSingleFusedMapCache NOTIFY changed)
    Q_PROPERTY(bool exportTilesAllowed READ exportTilesAllowed NOTIFY changed)
    Q_PROPERTY(QmlEnvelope* fullExtent READ fullExtent NOTIFY changed)
    Q_PROPERTY(QmlEnvelope* initialExtent READ initialExtent NOTIFY changed)
    Q_PROPERTY(QmlTileInfo* tileInfo READ tileInfo NOTIFY changed)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY changed)
    Q_PROPERTY(int maxExportTilesCount READ maxExportTilesCount NOTIFY changed)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY changed)
    Q_PROPERTY(QQmlListProperty<QmlMapServiceLayerInfo> layers READ layers NOTIFY changed)
    Q_PROPERTY(QQmlListProperty<QmlTable> tables READ tables NOTIFY changed)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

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
    void changed();

private:
    QList<VorlRuntimeQt::MapServiceLayerInfo*> rtLayers() const { return m_value.layers(); }
    QList<VorlRuntimeQt::Table> rtTables() const { return m_value.tables(); }
};

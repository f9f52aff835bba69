#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qt/tasks/export/export_tile_cache_parameters.h"

// The QML type ExportTileCacheParameters says which tiles to take offline, and in what form.
class QmlExportTileCacheParameters : public QmlValue<VorlRuntimeQt::ExportTileCacheParameters> {
    Q_OBJECT
    Q_PROPERTY(bool createAsTilePackage READ createAsTilePackage WRITE setCreateAsTilePackage NOTIFY
                   createAsTilePackageChanged)
    Q_PROPERTY(QmlGeometry* extent READ extent WRITE setExtent NOTIFY extentChanged)
    Q_PROPERTY(double minScale READ minScale WRITE setMinScale NOTIFY minScaleChanged)
    Q_PROPERTY(double maxScale READ maxScale WRITE setMaxScale NOTIFY maxScaleChanged)
    Q_PROPERTY(int minLevelOfDetail READ minLevelOfDetail WRITE setMinLevelOfDetail NOTIFY
                   minLevelOfDetailChanged)
    Q_PROPERTY(int maxLevelOfDetail READ maxLevelOfDetail WRITE setMaxLevelOfDetail NOTIFY
                   maxLevelOfDetailChanged)
    Q_PROPERTY(bool recompressTileCache READ recompressTileCache WRITE setRecompressTileCache NOTIFY
                   recompressTileCacheChanged)
    Q_PROPERTY(int recompressionQuality READ recompressionQuality WRITE setRecompressionQuality
                   NOTIFY recompressionQualityChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Value = VorlRuntimeQt::ExportTileCacheParameters;
    using QmlValue::QmlValue;

    // Takes the service's full extent, and its levels if it has any.
    Q_INVOKABLE void initialize(QmlMapServiceInfo* mapServiceInfo);

    void setJson(const QVariantMap& json) override;

    QmlGeometry* extent() const { return QmlGeometryFactory::create(m_value.extent()); }
    void setExtent(QmlGeometry* extent);

    bool createAsTilePackage() const { return m_value.isCreateAsTilePackage(); }
    void setCreateAsTilePackage(bool value) {
        change(m_value, &Value::isCreateAsTilePackage, &Value::setCreateAsTilePackage, value,
               &QmlExportTileCacheParameters::createAsTilePackageChanged);
    }
    double minScale() const { return m_value.minScale(); }
    void setMinScale(double value) {
        change(m_value, &Value::minScale, &Value::setMinScale, value,
               &QmlExportTileCacheParameters::minScaleChanged);
    }
    double maxScale() const { return m_value.maxScale(); }
    void setMaxScale(double value) {
        change(m_value, &Value::maxScale, &Value::setMaxScale, value,
               &QmlExportTileCacheParameters::maxScaleChanged);
    }
    int minLevelOfDetail() const { return m_value.minLevelOfDetail(); }
    void setMinLevelOfDetail(int value) {
        change(m_value, &Value::minLevelOfDetail, &Value::setMinLevelOfDetail, value,
               &QmlExportTileCacheParameters::minLevelOfDetailChanged);
    }
    int maxLevelOfDetail() const { return m_value.maxLevelOfDetail(); }
    void setMaxLevelOfDetail(int value) {
        change(m_value, &Value::maxLevelOfDetail, &Value::setMaxLevelOfDetail, value,
               &QmlExportTileCacheParameters::maxLevelOfDetailChanged);
    }
    bool recompressTileCache() const { return m_value.recompressTileCache(); }
    void setRecompressTileCache(bool value) {
        change(m_value, &Value::recompressTileCache, &Value::setRecompressTileCache, value,
               &QmlExportTileCacheParameters::recompressTileCacheChanged);
    }
    int recompressionQuality() const { return m_value.recompressionQuality(); }
    void setRecompressionQuality(int value) {
        change(m_value, &Value::recompressionQuality, &Value::setRecompressionQuality, value,
               &QmlExportTileCacheParameters::recompressionQualityChanged);
    }

signals:
    void createAsTilePackageChanged();
    void levelsChanged();
    void extentChanged();
    void minScaleChanged();
    void maxScaleChanged();
    void minLevelOfDetailChanged();
    void maxLevelOfDetailChanged();
    void recompressTileCacheChanged();
    void recompressionQualityChanged();
};

#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qt/tasks/export/export_tile_cache_parameters.h"

// The QML type ExportTileCacheParameters says which tiles to take offline, and in what form.
class QmlExportTileCacheParameters : public QmlValue<VorlRuntimeQt::ExportTileCacheParameters> {
    Q_OBJECT
    QML_PROPERTY_OF(bool, createAsTilePackage, setCreateAsTilePackage, m_value,
                    isCreateAsTilePackage)
    Q_PROPERTY(QmlGeometry* extent READ extent WRITE setExtent NOTIFY extentChanged)
    QML_PROPERTY(double, minScale, setMinScale, m_value)
    QML_PROPERTY(double, maxScale, setMaxScale, m_value)
    QML_PROPERTY(int, minLevelOfDetail, setMinLevelOfDetail, m_value)
    QML_PROPERTY(int, maxLevelOfDetail, setMaxLevelOfDetail, m_value)
    QML_PROPERTY(bool, recompressTileCache, setRecompressTileCache, m_value)
    QML_PROPERTY(int, recompressionQuality, setRecompressionQuality, m_value)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Value = VorlRuntimeQt::ExportTileCacheParameters;
    using QmlValue::QmlValue;

    // Takes the service's full extent, and its levels if it has any.
    Q_INVOKABLE void initialize(QmlMapServiceInfo* mapServiceInfo);

    void setJson(const QVariantMap& json) override;

    QmlGeometry* extent() const { return QmlGeometryFactory::create(m_value.extent()); }
    void setExtent(QmlGeometry* extent);

signals:
    void levelsChanged();
    void extentChanged();
};

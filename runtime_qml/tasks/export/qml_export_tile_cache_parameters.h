#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/services/qml_map_service_info.h"
#include "runtime_qt/tasks/export/export_tile_cache_parameters.h"

// The QML type ExportTileCacheParameters says which tiles to take offline, and in what form. Both
// ends of a range of levels or of scales count, in either order. Of the two ranges that of the
// levels wins.
class QmlExportTileCacheParameters : public QmlValue<VorlRuntimeQt::ExportTileCacheParameters> {
    Q_OBJECT
    // Whether the tiles come as one file, as at first, or as a folder.
    QML_PROPERTY_OF(bool, createAsTilePackage, setCreateAsTilePackage, m_value,
                    isCreateAsTilePackage)
    Q_PROPERTY(QmlGeometry* extent READ extent WRITE setExtent NOTIFY extentChanged)
    // One end of the range of scales: 100000 stands for 1 : 100000. NaN, as at first, for none.
    QML_PROPERTY(double, minScale, setMinScale, m_value)
    // The other end of the range of scales. NaN, as at first, for none.
    QML_PROPERTY(double, maxScale, setMaxScale, m_value)
    // One end of the range of levels. -1, as at first, for none.
    QML_PROPERTY(int, minLevelOfDetail, setMinLevelOfDetail, m_value)
    // The other end of the range of levels. -1, as at first, for none.
    QML_PROPERTY(int, maxLevelOfDetail, setMaxLevelOfDetail, m_value)
    // Whether the service compresses the pictures anew, which makes them smaller and worse. Off at
    // first.
    QML_PROPERTY(bool, recompressTileCache, setRecompressTileCache, m_value)
    // How good the pictures stay if they are compressed anew. A higher number means better and
    // larger ones.
    QML_PROPERTY(int, recompressionQuality, setRecompressionQuality, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::ExportTileCacheParameters;
    using QmlValue::QmlValue;

    // Takes the service's full extent, and its levels if it has any.
    Q_INVOKABLE void initialize(QmlMapServiceInfo* mapServiceInfo);

    void setJson(const QVariantMap& json) override;

    // The area to take offline: an Envelope or a Polygon. Copied when it is read and when it is
    // written, so set it again after a change.
    QmlGeometry* extent() const {
        return writablePart(this, "extent", QmlGeometryFactory::create(m_value.extent()));
    }
    void setExtent(QmlGeometry* extent);

signals:
    // Follows a write of `json`.
    void levelsChanged();
    void extentChanged();
};

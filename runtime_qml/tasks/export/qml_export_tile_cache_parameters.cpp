/*
 * Fills the export's parameters from a service's description, JSON or a script's geometry, and
 * tells QML what changed. The extent is written straight into the value, so its signal is sent by
 * hand.
 */
#include "runtime_qml/tasks/export/qml_export_tile_cache_parameters.h"

#include "runtime_qml/base/qml_debug.h"

using VorlRuntimeQt::LOD;

void QmlExportTileCacheParameters::initialize(QmlMapServiceInfo* mapServiceInfo) {
    if (!mapServiceInfo || mapServiceInfo->rtValue().isEmpty())
        return;
    const QList<LOD> lods = mapServiceInfo->rtValue().tileInfo().lods();
    m_value.setExtent(mapServiceInfo->rtValue().fullExtent());
    emit extentChanged();
    if (!lods.isEmpty()) {
        // The list needs no order: levels 5, 3 and 9 give 3 and 9. On an empty list minmax would
        // be undefined, hence the check.
        const auto [first, last] = std::ranges::minmax(lods, {}, &LOD::level);
        setMinLevelOfDetail(first.level());
        setMaxLevelOfDetail(last.level());
    }
    qCDebug(QML_TASK) << Q_FUNC_INFO << m_value.toJson();
}

void QmlExportTileCacheParameters::setJson(const QVariantMap& json) {
    QmlValue::setJson(json);
    emit levelsChanged();
}

void QmlExportTileCacheParameters::setExtent(QmlGeometry* extent) {
    m_declared.note("extent", this, &QmlExportTileCacheParameters::setExtent, extent);
    const auto former = m_value.extent();
    m_value.setExtent(extent ? extent->rtGeometry() : VorlRuntimeQt::Geometry());
    tellIfOther(former, m_value.extent(), &QmlExportTileCacheParameters::extentChanged);
}

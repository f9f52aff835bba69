#include "runtime_qml/services/qml_tile_info.h"

using VorlRuntimeQt::LOD;
using VorlRuntimeQt::TileInfo;

void QmlLOD::setLevel(int level) {
    change(m_value, &LOD::level, &LOD::setLevel, level, &QmlLOD::levelChanged);
}

void QmlLOD::setResolution(double resolution) {
    change(m_value, &LOD::resolution, &LOD::setResolution, resolution, &QmlLOD::resolutionChanged);
}

void QmlLOD::setScale(double scale) {
    change(m_value, &LOD::scale, &LOD::setScale, scale, &QmlLOD::scaleChanged);
}

void QmlTileInfo::componentComplete() {
    QmlObject::componentComplete();
    if (m_declaredLods.empty())
        return;
    for (const auto& [position, lod] : std::exchange(m_declaredLods, {})) {
        if (lod)
            m_lods[position] = lod->rtLOD();
    }
    m_value.setLODs(m_lods);
}

void QmlTileInfo::setCols(int cols) {
    change(m_value, &TileInfo::cols, &TileInfo::setCols, cols, &QmlTileInfo::colsChanged);
}

void QmlTileInfo::setRows(int rows) {
    change(m_value, &TileInfo::rows, &TileInfo::setRows, rows, &QmlTileInfo::rowsChanged);
}

void QmlTileInfo::setDpi(int dpi) {
    change(m_value, &TileInfo::dpi, &TileInfo::setDpi, dpi, &QmlTileInfo::dpiChanged);
}

void QmlTileInfo::setOrigin(QmlPoint* origin) {
    const bool given = acceptObject("origin", &QmlTileInfo::setOrigin, origin);
    m_value.setOrigin(given ? origin->rtPoint() : VorlRuntimeQt::Point());
    emit originChanged();
}

QQmlListProperty<QmlLOD> QmlTileInfo::lods() {
    using List = QQmlListProperty<QmlLOD>;
    static constexpr auto owner = [](List* list) {
        return static_cast<QmlTileInfo*>(list->object);
    };

    if (m_lods.isEmpty())
        m_lods = m_value.lods();
    return {this,
            nullptr,
            [](List* list, QmlLOD* lod) { owner(list)->appendLod(lod); },
            [](List* list) { return owner(list)->m_lods.size(); },
            [](List* list, int i) { return newScriptObject<QmlLOD>(owner(list)->m_lods.value(i)); },
            nullptr};
}

void QmlTileInfo::appendLod(QmlLOD* lod) {
    if (!lod)
        return;
    if (isInitializing())
        m_declaredLods[m_lods.size()] = lod;
    m_lods.append(lod->rtLOD());
    m_value.setLODs(m_lods);
}

#include "runtime_qml/services/qml_tile_info.h"

#include "runtime_qml/base/qml_list.h"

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
    if (m_lods.isEmpty())
        m_lods = m_value.lods();
    return objectList<&QmlTileInfo::lodCount, &QmlTileInfo::lodAt, &QmlTileInfo::appendLod>(this);
}

QmlLOD* QmlTileInfo::lodAt(int index) {
    return listElement<QmlLOD, &QmlTileInfo::lodAt>(this, index, m_lods[index]);
}

void QmlTileInfo::appendLod(QmlLOD* lod) {
    if (!lod)
        return;
    m_declared.noteElement("lods", lodCount(), this, &QmlTileInfo::replaceLod, lod);
    m_lods.append(lod->rtLOD());
    m_value.setLODs(m_lods);
}

void QmlTileInfo::replaceLod(int index, QmlLOD* lod) {
    m_lods[index] = lod->rtLOD();
    m_value.setLODs(m_lods);
}

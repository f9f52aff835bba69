/*
 * Origin and levels pass between script and runtime as copies. Levels that a script appends are
 * gathered in `m_lods`, and the whole list is written into the value after each change.
 */
#include "runtime_qml/services/qml_tile_info.h"

#include "runtime_qml/base/qml_list.h"

using VorlRuntimeQt::LOD;
using VorlRuntimeQt::TileInfo;

void QmlTileInfo::setOrigin(QmlPoint* origin) {
    const bool given = acceptObject("origin", &QmlTileInfo::setOrigin, origin);
    const auto former = m_value.origin();
    m_value.setOrigin(given ? origin->rtPoint() : VorlRuntimeQt::Point());
    tellIfOther(former, m_value.origin(), &QmlTileInfo::originChanged);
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
    if (!acceptElement("lods", lod))
        return;
    // The index is taken before the append: the first level is noted as 0, which is the place
    // `replaceLod` overwrites later.
    m_declared.noteElement("lods", lodCount(), this, &QmlTileInfo::replaceLod, lod);
    m_lods.append(lod->rtLOD());
    m_value.setLODs(m_lods);
}

void QmlTileInfo::replaceLod(int index, QmlLOD* lod) {
    m_lods[index] = lod->rtLOD();
    m_value.setLODs(m_lods);
}

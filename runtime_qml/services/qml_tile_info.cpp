#include "runtime_qml/services/qml_tile_info.h"

#include "utility_qt/json_utility.h"

void QmlLOD::setJson(const QVariantMap& json) {
    m_lod.fromJson(JsonUtility::toString(json));
}

void QmlLOD::setLevel(int level) {
    if (level == m_lod.level())
        return;
    m_lod.setLevel(level);
    emit levelChanged();
}

void QmlLOD::setResolution(double resolution) {
    if (resolution == m_lod.resolution())
        return;
    m_lod.setResolution(resolution);
    emit resolutionChanged();
}

void QmlLOD::setScale(double scale) {
    if (scale == m_lod.scale())
        return;
    m_lod.setScale(scale);
    emit scaleChanged();
}

void QmlTileInfo::componentComplete() {
    QmlObject::componentComplete();
    if (m_declaredLods.empty())
        return;
    for (const auto& [position, lod] : std::exchange(m_declaredLods, {})) {
        if (lod)
            m_lods[position] = lod->rtLOD();
    }
    m_info.setLODs(m_lods);
}

void QmlTileInfo::setJson(const QVariantMap& json) {
    m_info.fromJson(JsonUtility::toString(json));
}

void QmlTileInfo::setCols(int cols) {
    if (cols == m_info.cols())
        return;
    m_info.setCols(cols);
    emit colsChanged();
}

void QmlTileInfo::setRows(int rows) {
    if (rows == m_info.rows())
        return;
    m_info.setRows(rows);
    emit rowsChanged();
}

void QmlTileInfo::setDpi(int dpi) {
    if (dpi == m_info.dpi())
        return;
    m_info.setDpi(dpi);
    emit dpiChanged();
}

void QmlTileInfo::setOrigin(QmlPoint* origin) {
    if (!origin)
        setPropertyNullWarning("origin");
    m_declared.note("origin", this, &QmlTileInfo::setOrigin, origin);
    m_info.setOrigin(origin ? origin->rtPoint() : VorlRuntimeQt::Point());
    emit originChanged();
}

QQmlListProperty<QmlLOD> QmlTileInfo::lods() {
    using List = QQmlListProperty<QmlLOD>;
    static constexpr auto owner = [](List* list) {
        return static_cast<QmlTileInfo*>(list->object);
    };

    if (m_lods.isEmpty())
        m_lods = m_info.lods();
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
    m_info.setLODs(m_lods);
}

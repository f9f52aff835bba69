#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/services/map_service/tile_info.h"

#include <QQmlListProperty>

// The QML type LOD: one level of detail of a tiling scheme. Its JSON can only be written.
class QmlLOD : public QmlValue<VorlRuntimeQt::LOD> {
    Q_OBJECT
    // The level's number, which grows as one zooms in. -1 until it is set.
    QML_PROPERTY(int, level, setLevel, m_value)
    // How many map units a pixel is wide.
    QML_PROPERTY(double, resolution, setResolution, m_value)
    // The denominator: 5000 for 1 : 5000.
    QML_PROPERTY(double, scale, setScale, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    const VorlRuntimeQt::LOD& rtLOD() const { return m_value; }
};

// The QML type TileInfo says how a map is cut into tiles. Its JSON can only be written.
//
// A QmlTileInfo holds a value of its own, and hands out copies of its origin and levels.
class QmlTileInfo : public QmlValue<VorlRuntimeQt::TileInfo> {
    Q_OBJECT
    // The width of a tile in pixels.
    QML_PROPERTY(int, cols, setCols, m_value)
    // The height of a tile in pixels.
    QML_PROPERTY(int, rows, setRows, m_value)
    // For how many pixels an inch the scales of the levels are meant.
    QML_PROPERTY(int, dpi, setDpi, m_value)
    // The upper left corner of the first tile, in map units.
    Q_PROPERTY(QmlPoint* origin READ origin WRITE setOrigin NOTIFY originChanged)
    // The levels of detail.
    Q_PROPERTY(QQmlListProperty<QmlLOD> lods READ lods NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    const VorlRuntimeQt::TileInfo& rtTileInfo() const { return m_value; }

    QmlPoint* origin() const {
        return writablePart(this, "origin", newScriptObject<QmlPoint>(m_value.origin()));
    }
    void setOrigin(QmlPoint* origin);

    // Can be appended to. Once it has entries, it no longer follows the JSON.
    QQmlListProperty<QmlLOD> lods();

signals:
    void originChanged();

private:
    int lodCount() const { return m_lods.size(); }
    QmlLOD* lodAt(int index);
    void appendLod(QmlLOD* lod);
    void replaceLod(int index, QmlLOD* lod);

    QList<VorlRuntimeQt::LOD> m_lods;
};

#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/services/map_service/tile_info.h"

#include <QQmlListProperty>

// The QML type LOD: one level of detail of a tiling scheme. Its JSON can only be written.
class QmlLOD : public QmlValue<VorlRuntimeQt::LOD> {
    Q_OBJECT
    // Its number, which grows as one zooms in. -1 until it is set.
    Q_PROPERTY(int level READ level WRITE setLevel NOTIFY levelChanged)
    // How many map units a pixel is wide.
    Q_PROPERTY(double resolution READ resolution WRITE setResolution NOTIFY resolutionChanged)
    // The denominator: 5000 for 1 : 5000.
    Q_PROPERTY(double scale READ scale WRITE setScale NOTIFY scaleChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    const VorlRuntimeQt::LOD& rtLOD() const { return m_value; }

    int level() const { return m_value.level(); }
    void setLevel(int level);
    double resolution() const { return m_value.resolution(); }
    void setResolution(double resolution);
    double scale() const { return m_value.scale(); }
    void setScale(double scale);

signals:
    void levelChanged();
    void resolutionChanged();
    void scaleChanged();
};

// The QML type TileInfo says how a map is cut into tiles. Its JSON can only be written.
//
// A QmlTileInfo holds a value of its own, and hands out copies of its origin and levels.
class QmlTileInfo : public QmlValue<VorlRuntimeQt::TileInfo> {
    Q_OBJECT
    // The width of a tile in pixels.
    Q_PROPERTY(int cols READ cols WRITE setCols NOTIFY colsChanged)
    // The height of a tile in pixels.
    Q_PROPERTY(int rows READ rows WRITE setRows NOTIFY rowsChanged)
    // For how many pixels an inch the scales of the levels are meant.
    Q_PROPERTY(int dpi READ dpi WRITE setDpi NOTIFY dpiChanged)
    // The upper left corner of the first tile, in map units.
    Q_PROPERTY(QmlPoint* origin READ origin WRITE setOrigin NOTIFY originChanged)
    // The levels of detail.
    Q_PROPERTY(QQmlListProperty<QmlLOD> lods READ lods CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using QmlValue::QmlValue;

    const VorlRuntimeQt::TileInfo& rtTileInfo() const { return m_value; }

    int cols() const { return m_value.cols(); }
    void setCols(int cols);
    int rows() const { return m_value.rows(); }
    void setRows(int rows);
    int dpi() const { return m_value.dpi(); }
    void setDpi(int dpi);
    QmlPoint* origin() const { return newScriptObject<QmlPoint>(m_value.origin()); }
    void setOrigin(QmlPoint* origin);

    // Can be appended to. Once it has entries, it no longer follows the JSON.
    QQmlListProperty<QmlLOD> lods();

signals:
    void colsChanged();
    void rowsChanged();
    void dpiChanged();
    void originChanged();

private:
    int lodCount() const { return m_lods.size(); }
    QmlLOD* lodAt(int index);
    void appendLod(QmlLOD* lod);
    void replaceLod(int index, QmlLOD* lod);

    QList<VorlRuntimeQt::LOD> m_lods;
};

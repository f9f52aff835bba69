#pragma once

#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qt/services/map_service/tile_info.h"

#include <QQmlListProperty>

// The QML type LOD: one level of detail of a tiling scheme. Its JSON can only be written.
class QmlLOD : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(int level READ level WRITE setLevel NOTIFY levelChanged)
    Q_PROPERTY(double resolution READ resolution WRITE setResolution NOTIFY resolutionChanged)
    Q_PROPERTY(double scale READ scale WRITE setScale NOTIFY scaleChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    explicit QmlLOD(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlLOD(const VorlRuntimeQt::LOD& lod, QObject* parent = nullptr)
        : QmlObject(parent), m_lod(lod) {}

    const VorlRuntimeQt::LOD& rtLOD() const { return m_lod; }

    QString toText() const override { return m_lod.toString(); }
    void setJson(const QVariantMap& json) override;

    int level() const { return m_lod.level(); }
    void setLevel(int level);
    double resolution() const { return m_lod.resolution(); }
    void setResolution(double resolution);
    double scale() const { return m_lod.scale(); }
    void setScale(double scale);

signals:
    void levelChanged();
    void resolutionChanged();
    void scaleChanged();

private:
    VorlRuntimeQt::LOD m_lod;
};

// The QML type TileInfo: how a map is cut into tiles. It holds a value of its own, and hands out
// copies of its origin and levels. Its JSON can only be written.
class QmlTileInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(int cols READ cols WRITE setCols NOTIFY colsChanged)
    Q_PROPERTY(int rows READ rows WRITE setRows NOTIFY rowsChanged)
    Q_PROPERTY(int dpi READ dpi WRITE setDpi NOTIFY dpiChanged)
    Q_PROPERTY(QmlPoint* origin READ origin WRITE setOrigin NOTIFY originChanged)
    Q_PROPERTY(QQmlListProperty<QmlLOD> lods READ lods CONSTANT)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    explicit QmlTileInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlTileInfo(const VorlRuntimeQt::TileInfo& info, QObject* parent = nullptr)
        : QmlObject(parent), m_info(info) {}

    const VorlRuntimeQt::TileInfo& rtTileInfo() const { return m_info; }

    void componentComplete() override;

    QString toText() const override { return m_info.toString(); }
    void setJson(const QVariantMap& json) override;

    int cols() const { return m_info.cols(); }
    void setCols(int cols);
    int rows() const { return m_info.rows(); }
    void setRows(int rows);
    int dpi() const { return m_info.dpi(); }
    void setDpi(int dpi);
    QmlPoint* origin() const { return newScriptObject<QmlPoint>(m_info.origin()); }
    void setOrigin(QmlPoint* origin);

    // Can be appended to. Once it has entries, it no longer follows the JSON.
    QQmlListProperty<QmlLOD> lods();

signals:
    void colsChanged();
    void rowsChanged();
    void dpiChanged();
    void originChanged();

private:
    void appendLod(QmlLOD* lod);

    VorlRuntimeQt::TileInfo m_info;
    QList<VorlRuntimeQt::LOD> m_lods;
    std::map<int, QPointer<QmlLOD>> m_declaredLods; // by position; read again on completion
};

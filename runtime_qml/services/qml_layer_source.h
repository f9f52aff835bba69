#pragma once

#include "runtime_qml/base/qml_json_object.h"
#include "runtime_qt/services/dynamic_layers/data_source.h"

// The QML type DataSource names data in one of a map service's workspaces. Its kinds
// TableDataSource, QueryTableDataSource and JoinTableDataSource are filled in through their `json`.
class QmlDataSource : public QmlJsonObject<VorlRuntimeQt::DataSource> {
    Q_OBJECT
    // Which kind of data source it is.
    Q_PROPERTY(QmlEnums::DataSourceType dataSourceType READ dataSourceType CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlJsonObject::QmlJsonObject;

    VorlRuntimeQt::DataSource* rtDataSource() const { return rtObject(); }
    QmlEnums::DataSourceType dataSourceType() const { return m_object->dataSourceType(); }
};

// The QML type TableDataSource names a table or feature class.
class QmlTableDataSource : public QmlDataSource {
    Q_OBJECT

public:
    explicit QmlTableDataSource(QObject* parent = nullptr)
        : QmlDataSource(newOfKind<VorlRuntimeQt::TableDataSource>(), parent) {}
    QmlTableDataSource(VorlRuntimeQt::TableDataSource* source, QObject* parent)
        : QmlDataSource(source, parent) {}
};

// The QML type QueryTableDataSource names the result of an SQL query.
class QmlQueryTableDataSource : public QmlDataSource {
    Q_OBJECT

public:
    explicit QmlQueryTableDataSource(QObject* parent = nullptr)
        : QmlDataSource(newOfKind<VorlRuntimeQt::QueryTableDataSource>(), parent) {}
    QmlQueryTableDataSource(VorlRuntimeQt::QueryTableDataSource* source, QObject* parent)
        : QmlDataSource(source, parent) {}
};

// The QML type JoinTableDataSource names the join of two sources.
class QmlJoinTableDataSource : public QmlDataSource {
    Q_OBJECT

public:
    explicit QmlJoinTableDataSource(QObject* parent = nullptr)
        : QmlDataSource(newOfKind<VorlRuntimeQt::JoinTableDataSource>(), parent) {}
    QmlJoinTableDataSource(VorlRuntimeQt::JoinTableDataSource* source, QObject* parent)
        : QmlDataSource(source, parent) {}
};

// This wrapper names a raster. QML sees it as a DataSource.
class QmlRasterDataSource : public QmlDataSource {
    Q_OBJECT

public:
    explicit QmlRasterDataSource(QObject* parent = nullptr)
        : QmlDataSource(newOfKind<VorlRuntimeQt::RasterDataSource>(), parent) {}
    QmlRasterDataSource(VorlRuntimeQt::RasterDataSource* source, QObject* parent)
        : QmlDataSource(source, parent) {}
};

// The QML type LayerSource says where the features of a dynamic layer come from. Its kinds are
// LayerMapSource and LayerDataSource.
class QmlLayerSource : public QmlJsonObject<VorlRuntimeQt::LayerSource> {
    Q_OBJECT
    // Which kind of source it is.
    Q_PROPERTY(QmlEnums::LayerSourceType layerSourceType READ layerSourceType CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlJsonObject::QmlJsonObject;

    VorlRuntimeQt::LayerSource* rtLayerSource() const { return rtObject(); }
    QmlEnums::LayerSourceType layerSourceType() const { return m_object->layerSourceType(); }
};

// The QML type LayerMapSource names a layer that the map service has already.
class QmlLayerMapSource : public QmlLayerSource {
    Q_OBJECT
    // The layer's number in its service, -1 for none.
    Q_PROPERTY(int layerId READ layerId WRITE setLayerId NOTIFY layerIdChanged)
    // Which version of the data to draw, if they are kept in versions.
    Q_PROPERTY(QString versionName READ versionName WRITE setVersionName NOTIFY versionNameChanged)

public:
    explicit QmlLayerMapSource(QObject* parent = nullptr)
        : QmlLayerSource(newOfKind<VorlRuntimeQt::LayerMapSource>(), parent) {}
    QmlLayerMapSource(VorlRuntimeQt::LayerMapSource* source, QObject* parent)
        : QmlLayerSource(source, parent) {}

    int layerId() const { return as<VorlRuntimeQt::LayerMapSource>()->layerId(); }
    void setLayerId(int value);
    QString versionName() const { return as<VorlRuntimeQt::LayerMapSource>()->versionName(); }
    void setVersionName(const QString& value);

signals:
    void layerIdChanged();
    void versionNameChanged();
};

// The QML type LayerDataSource draws a layer from a data source.
class QmlLayerDataSource : public QmlLayerSource {
    Q_OBJECT
    Q_PROPERTY(
        QmlDataSource* dataSource READ dataSource WRITE setDataSource NOTIFY dataSourceChanged)

public:
    explicit QmlLayerDataSource(QObject* parent = nullptr)
        : QmlLayerSource(newOfKind<VorlRuntimeQt::LayerDataSource>(), parent) {}
    QmlLayerDataSource(VorlRuntimeQt::LayerDataSource* source, QObject* parent)
        : QmlLayerSource(source, parent) {}

    // The source is shared: later changes of the data source count.
    QmlDataSource* dataSource() const;
    void setDataSource(QmlDataSource* value);

signals:
    void dataSourceChanged();
};

// These factories make the wrapper that suits a source, which stays its owner's. Every wrapper is
// new, and the script's. They give null for null, and for a source of no type.
class QmlDataSourceFactory {
public:
    static QmlDataSource* create(VorlRuntimeQt::DataSource* source, QObject* parent = nullptr);
};

class QmlLayerSourceFactory {
public:
    static QmlLayerSource* create(VorlRuntimeQt::LayerSource* source, QObject* parent = nullptr);
};

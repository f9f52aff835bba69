#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"
#include "runtime_qt/geometry/geometry.h"
#include "runtime_qt/services/dynamic_layers/layer_source.h"

namespace VorlRuntimeQt {

using DataSourceType = QmlEnums::DataSourceType;
using enum QmlEnums::DataSourceType;

using JoinTableDataSourceJoinType = QmlEnums::JoinTableDataSourceJoinType;
using enum QmlEnums::JoinTableDataSourceJoinType;

// A data source names data in one of a map service's workspaces. A plain one names nothing.
class DataSource : public Json_object {
    Q_OBJECT

public:
    explicit DataSource(QObject* parent = nullptr) : Json_object(parent) {}

    // The source that the JSON describes; null for an unknown "type", whatever its letter case.
    static DataSource* create(const QVariantMap& json, QObject* parent);

    // Deep.
    virtual DataSource* clone(QObject* parent = nullptr) const { return new DataSource(parent); }
    virtual DataSourceType dataSourceType() const { return DataSourceTypeNoType; }
    DataSourceType type() const { return dataSourceType(); }

    // Whether that is this object or a part of it, however deep.
    virtual bool includes(const QObject* part) const { return part == this; }

    void fromVariantMap(const QVariantMap&) override {}
    QVariantMap toVariantMap() const override { return {}; }

protected:
    QVariantMap withType(QVariantMap json) const;
};

// This source is a table or feature class.
class TableDataSource : public DataSource {
    Q_OBJECT

public:
    explicit TableDataSource(QObject* parent = nullptr) : DataSource(parent) {}

    TableDataSource* clone(QObject* parent = nullptr) const override;
    DataSourceType dataSourceType() const override { return DataSourceTypeTable; }

    QString workspaceId() const { return values_.workspaceId; }
    void setWorkspaceId(const QString& id) { values_.workspaceId = id; }
    QString dataSourceName() const { return values_.name; }
    void setDataSourceName(const QString& name) { values_.name = name; }
    QString version() const { return values_.version; }
    void setVersion(const QString& version) { values_.version = version; }

    void fromVariantMap(const QVariantMap& json) override { values_.fromVariantMap(json); }
    QVariantMap toVariantMap() const override { return withType(values_.toVariantMap()); }

private:
    struct Values : Json_record<Values> {
        QString workspaceId;
        QString name;
        QString version;

        static const Record<Values>& record();
    } values_;
};

// This source is a raster.
class RasterDataSource : public DataSource {
    Q_OBJECT

public:
    explicit RasterDataSource(QObject* parent = nullptr) : DataSource(parent) {}

    RasterDataSource* clone(QObject* parent = nullptr) const override;
    DataSourceType dataSourceType() const override { return DataSourceTypeRaster; }

    QString workspaceId() const { return values_.workspaceId; }
    void setWorkspaceId(const QString& id) { values_.workspaceId = id; }
    QString dataSourceName() const { return values_.name; }
    void setDataSourceName(const QString& name) { values_.name = name; }

    void fromVariantMap(const QVariantMap& json) override { values_.fromVariantMap(json); }
    QVariantMap toVariantMap() const override { return withType(values_.toVariantMap()); }

private:
    struct Values : Json_record<Values> {
        QString workspaceId;
        QString name;

        static const Record<Values>& record();
    } values_;
};

// This source is the result of an SQL query that the service runs.
class QueryTableDataSource : public DataSource {
    Q_OBJECT

public:
    explicit QueryTableDataSource(QObject* parent = nullptr) : DataSource(parent) {}

    QueryTableDataSource* clone(QObject* parent = nullptr) const override;
    DataSourceType dataSourceType() const override { return DataSourceTypeQueryTable; }

    QString workspaceId() const { return values_.workspaceId; }
    void setWorkspaceId(const QString& id) { values_.workspaceId = id; }
    QString query() const { return values_.query; }
    void setQuery(const QString& query) { values_.query = query; }
    // Names with commas.
    QString oidFields() const { return values_.oidFields; }
    void setOidFields(const QString& fields) { values_.oidFields = fields; }
    GeometryType geometryType() const { return values_.geometryType; }
    void setGeometryType(GeometryType type) { values_.geometryType = type; }
    SpatialReference spatialRef() const { return values_.reference; }
    void setSpatialRef(const SpatialReference& reference) { values_.reference = reference; }

    // The spatial reference is written as its bare id if it has one, and stays where the JSON has
    // none.
    void fromVariantMap(const QVariantMap& json) override { values_.fromVariantMap(json); }
    QVariantMap toVariantMap() const override { return withType(values_.toVariantMap()); }

private:
    struct Values : Json_record<Values> {
        QString workspaceId;
        QString query;
        QString oidFields;
        GeometryType geometryType = GeometryType::Geometry;
        SpatialReference reference;

        static const Record<Values>& record();
    } values_;
};

// This source joins the rows of two others by a field of each.
class JoinTableDataSource : public DataSource {
    Q_OBJECT

public:
    explicit JoinTableDataSource(QObject* parent = nullptr) : DataSource(parent) {}

    JoinTableDataSource* clone(QObject* parent = nullptr) const override;
    DataSourceType dataSourceType() const override { return DataSourceTypeJoinTable; }
    bool includes(const QObject* part) const override;

    JoinTableDataSourceJoinType joinType() const { return joinType_; }
    void setJoinType(JoinTableDataSourceJoinType type) { joinType_ = type; }
    QString leftTableKey() const { return leftKey_; }
    void setLeftTableKey(const QString& field) { leftKey_ = field; }
    QString rightTableKey() const { return rightKey_; }
    void setRightTableKey(const QString& field) { rightKey_ = field; }

    // The setters throw Exception for a source that this join is a part of.
    LayerSource* leftTableSource() const { return left_; }
    void setLeftTableSource(LayerSource* source) { left_ = checkedSide(source); }
    LayerSource* rightTableSource() const { return right_; }
    void setRightTableSource(LayerSource* source) { right_ = checkedSide(source); }

    // The sources and the type of join stay where the JSON has no known one.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    LayerSource* checkedSide(LayerSource* source) const;

    JoinTableDataSourceJoinType joinType_ = JoinTableDataSourceJoinTypeLeftInner;
    QString leftKey_;
    QString rightKey_;
    QPointer<LayerSource> left_;
    QPointer<LayerSource> right_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/services/base/json_object.h"

#include <QPointer>

namespace VorlRuntimeQt {

class DataSource;

using LayerSourceType = QmlEnums::LayerSourceType;
using enum QmlEnums::LayerSourceType;

// A layer source says where the features of a dynamic layer come from. A plain one says nothing.
class LayerSource : public Json_object {
    Q_OBJECT

public:
    explicit LayerSource(QObject* parent = nullptr) : Json_object(parent) {}

    // The source that the JSON describes; null for an unknown "type".
    static LayerSource* create(const QVariantMap& json, Qt::CaseSensitivity typeCase,
                               QObject* parent);

    // Deep.
    virtual LayerSource* clone(QObject* parent = nullptr) const { return new LayerSource(parent); }
    virtual LayerSourceType layerSourceType() const { return LayerSourceTypeNoType; }
    LayerSourceType type() const { return layerSourceType(); }

    // Whether that is this object or a part of it, however deep.
    virtual bool includes(const QObject* part) const { return part == this; }

    void fromVariantMap(const QVariantMap&) override {}
    QVariantMap toVariantMap() const override { return {}; }
};

// This source is a layer that the map service has already.
class LayerMapSource : public LayerSource {
    Q_OBJECT

public:
    explicit LayerMapSource(QObject* parent = nullptr) : LayerSource(parent) {}
    explicit LayerMapSource(int layerId, QObject* parent = nullptr)
        : LayerSource(parent), layerId_(layerId) {}

    LayerMapSource* clone(QObject* parent = nullptr) const override;
    LayerSourceType layerSourceType() const override { return LayerSourceTypeMapLayer; }

    int layerId() const { return layerId_; }
    void setLayerId(int id) { layerId_ = id; }
    QString versionName() const { return versionName_; }
    void setVersionName(const QString& name) { versionName_ = name; }

    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    int layerId_ = -1;
    QString versionName_;
};

// This source is data in a workspace that is registered with the map service.
class LayerDataSource : public LayerSource {
    Q_OBJECT

public:
    explicit LayerDataSource(QObject* parent = nullptr) : LayerSource(parent) {}

    LayerDataSource* clone(QObject* parent = nullptr) const override;
    LayerSourceType layerSourceType() const override { return LayerSourceTypeDataLayer; }
    bool includes(const QObject* part) const override;

    // The setter throws Exception for a join that this source is a part of.
    DataSource* dataSource() const;
    void setDataSource(DataSource* source);

    // A data source of an unknown type is read into the present one.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

private:
    QPointer<Json_object> dataSource_;
};

} // namespace VorlRuntimeQt

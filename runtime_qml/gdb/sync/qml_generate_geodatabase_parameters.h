#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/services/qml_feature_service_info.h"
#include "runtime_qt/gdb/sync/generate_geodatabase_parameters.h"

// The QML type LayerQuery says which features of one layer go into a new geodatabase.
class QmlLayerQuery : public QmlValue<VorlRuntimeQt::LayerQuery> {
    Q_OBJECT
    Q_PROPERTY(int layerId READ layerId WRITE setLayerId NOTIFY layerIdChanged)
    Q_PROPERTY(QmlEnums::QueryOption queryOption READ queryOption WRITE setQueryOption NOTIFY
                   queryOptionChanged)
    Q_PROPERTY(QString where READ where WRITE setWhere NOTIFY whereChanged)
    Q_PROPERTY(bool useGeometry READ useGeometry WRITE setUseGeometry NOTIFY useGeometryChanged)
    Q_PROPERTY(bool includeRelatedFeatures READ includeRelatedFeatures WRITE
                   setIncludeRelatedFeatures NOTIFY includeRelatedFeaturesChanged)
    // As it is sent to the service, which has no layer id in it.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson)

public:
    using Value = VorlRuntimeQt::LayerQuery;
    using QmlValue::QmlValue;

    // The id of the layer in the service; at first -1, which is none.
    int layerId() const { return m_value.layerId(); }
    void setLayerId(int id) {
        change(m_value, &Value::layerId, &Value::setLayerId, id, &QmlLayerQuery::layerIdChanged);
    }
    // Whether to take all features, as at first, none, or those that `where` and `useGeometry`
    // select.
    QmlEnums::QueryOption queryOption() const { return m_value.queryOption(); }
    void setQueryOption(QmlEnums::QueryOption option) {
        change(m_value, &Value::queryOption, &Value::setQueryOption, option,
               &QmlLayerQuery::queryOptionChanged);
    }
    // An SQL condition such as "STATUS = 'open'".
    QString where() const { return m_value.where(); }
    void setWhere(const QString& where) {
        change(m_value, &Value::where, &Value::setWhere, where, &QmlLayerQuery::whereChanged);
    }
    // Whether to take only what lies in the parameters' `extent`. At first false.
    bool useGeometry() const { return m_value.isUseGeometry(); }
    void setUseGeometry(bool use) {
        change(m_value, &Value::isUseGeometry, &Value::setUseGeometry, use,
               &QmlLayerQuery::useGeometryChanged);
    }
    // With the option `None`: whether to take the features that those of other layers are related
    // to. At first false.
    bool includeRelatedFeatures() const { return m_value.isIncludeRelatedFeatures(); }
    void setIncludeRelatedFeatures(bool include) {
        change(m_value, &Value::isIncludeRelatedFeatures, &Value::setIncludeRelatedFeatures,
               include, &QmlLayerQuery::includeRelatedFeaturesChanged);
    }

signals:
    void layerIdChanged();
    void queryOptionChanged();
    void whereChanged();
    void useGeometryChanged();
    void includeRelatedFeaturesChanged();
};

// The QML type GenerateGeodatabaseParameters says which layers and features of a feature service to
// take offline. Its layer queries are copies, both ways.
class QmlGenerateGeodatabaseParameters
    : public QmlValue<VorlRuntimeQt::GenerateGeodatabaseParameters> {
    Q_OBJECT
    Q_PROPERTY(QList<int> layerIds READ layerIds WRITE setLayerIds NOTIFY layerIdsChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlLayerQuery> layerQueries READ layerQueries NOTIFY layerQueriesChanged)
    Q_PROPERTY(QmlGeometry* extent READ extent WRITE setExtent NOTIFY extentChanged)
    Q_PROPERTY(QmlSpatialReference* outSpatialReference READ outSpatialReference WRITE
                   setOutSpatialReference NOTIFY outSpatialReferenceChanged)
    Q_PROPERTY(bool returnAttachments READ returnAttachments WRITE setReturnAttachments NOTIFY
                   returnAttachmentsChanged)
    Q_PROPERTY(
        QmlEnums::SyncModel syncModel READ syncModel WRITE setSyncModel NOTIFY syncModelChanged)
    // The parameters as they are sent to the service.
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson)
    Q_CLASSINFO("DefaultProperty", "layerQueries")

public:
    using Value = VorlRuntimeQt::GenerateGeodatabaseParameters;
    using QmlValue::QmlValue;

    // Takes all layers of the service, its full extent and the sync model that it supports. The ids
    // of its tables have to be added to `layerIds`.
    Q_INVOKABLE void initialize(QmlFeatureServiceInfo* featureServiceInfo);

    // The ids that the layers to take have in the service.
    QList<int> layerIds() const { return m_value.layerIds(); }
    void setLayerIds(const QList<int>& ids) {
        change(m_value, &Value::layerIds, &Value::setLayerIds, ids, &Self::layerIdsChanged);
    }
    // Which features to take of single layers.
    QQmlListProperty<QmlLayerQuery> layerQueries();
    // The area to take, an Envelope or a Polygon.
    QmlGeometry* extent() const {
        return writablePart(this, "extent", QmlGeometryFactory::create(m_value.extent()));
    }
    void setExtent(QmlGeometry* extent);
    // The spatial reference of the new geodatabase. Without one the service chooses.
    QmlSpatialReference* outSpatialReference() const {
        return writablePart(this, "outSpatialReference",
                            newScriptObject<QmlSpatialReference>(m_value.outSpatialReference()));
    }
    void setOutSpatialReference(QmlSpatialReference* reference);
    // Whether to take the features' attachments too. At first false.
    bool returnAttachments() const { return m_value.isReturnAttachments(); }
    void setReturnAttachments(bool value) {
        change(m_value, &Value::isReturnAttachments, &Value::setIsReturnAttachments, value,
               &Self::returnAttachmentsChanged);
    }
    // Whether the geodatabase is to be synced as a whole or layer by layer. Until it is written or
    // `initialize` is called, the service chooses.
    QmlEnums::SyncModel syncModel() const { return m_value.syncModel(); }
    void setSyncModel(QmlEnums::SyncModel model);

signals:
    void layerIdsChanged();
    void layerQueriesChanged();
    void extentChanged();
    void outSpatialReferenceChanged();
    void returnAttachmentsChanged();
    void syncModelChanged();

private:
    using Self = QmlGenerateGeodatabaseParameters;

    int queryCount() const { return m_value.layerQueries().size(); }
    QmlLayerQuery* queryAt(int index) const {
        return newScriptObject<QmlLayerQuery>(m_value.layerQueries()[index]);
    }
    void appendQuery(QmlLayerQuery* query);
    void replaceQuery(int index, QmlLayerQuery* query);
    void clearQueries();
};

#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/services/qml_drawing_info.h"
#include "runtime_qml/services/qml_edit_info.h"
#include "runtime_qml/services/qml_feature_type.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/services/qml_table.h"
#include "runtime_qml/services/qml_time_info.h"
#include "runtime_qt/services/feature_service/feature_layer_info.h"
#include "utility_qt/number_list.h"

// The QML type FeatureLayerInfo describes one layer or table of a feature service. Its JSON can
// only be written, and only once it has a `url`.
//
// These tell what the service can do with the layer:
// - `allowGeometryUpdates`: change where features lie. True if it doesn't say.
// - `supportsAdvancedQueries` and `supportsStatistics`: sort the results of a query, and calculate
//   with them.
// - `supportsRollbackOnFailureParameter`: undo all edits of a request if one fails.
class QmlFeatureLayerInfo : public QmlObject {
    Q_OBJECT
    // The layer's own address, which ends with its id.
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY layerInfoChanged)
    // The layer's number in its service, -1 for none.
    Q_PROPERTY(int featureLayerId READ featureLayerId NOTIFY layerInfoChanged)
    // The name to show, in a legend for example.
    Q_PROPERTY(QString name READ name NOTIFY layerInfoChanged)
    // Such as "Feature Layer" or "Table".
    Q_PROPERTY(QString type READ type NOTIFY layerInfoChanged)
    // The SQL condition by which the service leaves out features. Empty for none.
    Q_PROPERTY(QString definitionExpression READ definitionExpression NOTIFY layerInfoChanged)
    // The field with a feature's number in the layer.
    Q_PROPERTY(QString objectIdField READ objectIdField NOTIFY layerInfoChanged)
    // The field with an id that no other feature has anywhere. Empty without one.
    Q_PROPERTY(QString globalIdField READ globalIdField NOTIFY layerInfoChanged)
    // The field with the `featureTypeId` of a feature's type. Empty for a layer without types.
    Q_PROPERTY(QString typeIdField READ typeIdField NOTIFY layerInfoChanged)
    // The field whose value stands for a feature in a list.
    Q_PROPERTY(QString displayField READ displayField NOTIFY layerInfoChanged)
    // What the service allows, with commas: "Create,Delete,Query,Update" for example.
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY layerInfoChanged)
    // The layer is hidden when the map is zoomed out beyond 1 : `minScale`. 0 for no limit.
    Q_PROPERTY(double minScale READ minScale NOTIFY layerInfoChanged)
    // The layer is hidden when the map is zoomed in beyond 1 : `maxScale`. 0 for no limit.
    Q_PROPERTY(double maxScale READ maxScale NOTIFY layerInfoChanged)
    // Whether a map shows the layer at first.
    Q_PROPERTY(bool defaultVisible READ defaultVisible NOTIFY layerInfoChanged)
    // The `featureLayerId` of the group that the layer is in, -1 for none.
    Q_PROPERTY(int parentLayerId READ parentLayerId NOTIFY layerInfoChanged)
    // The `featureLayerId` of each member, for a group.
    Q_PROPERTY(QVariant subLayerIds READ subLayerIds NOTIFY layerInfoChanged)
    // `Enums.GeometryTypeGeometry` for a table, which has none.
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY layerInfoChanged)
    Q_PROPERTY(bool allowGeometryUpdates READ allowGeometryUpdates NOTIFY layerInfoChanged)
    // Whether the data are kept in versions.
    Q_PROPERTY(bool dataVersioned READ dataVersioned NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsRollbackOnFailureParameter READ supportsRollbackOnFailureParameter
                   NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsStatistics READ supportsStatistics NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsAdvancedQueries READ supportsAdvancedQueries NOTIFY layerInfoChanged)
    // Whether features can have files.
    Q_PROPERTY(bool hasAttachments READ hasAttachments NOTIFY layerInfoChanged)
    // Whether the geometries have heights.
    Q_PROPERTY(bool hasZ READ hasZ NOTIFY layerInfoChanged)
    // Whether the geometries have measures.
    Q_PROPERTY(bool hasM READ hasM NOTIFY layerInfoChanged)
    // Whether geometries without heights get `defaultZ`.
    Q_PROPERTY(bool defaultZEnabled READ defaultZEnabled NOTIFY layerInfoChanged)
    // The height for geometries that come without.
    Q_PROPERTY(double defaultZ READ defaultZ NOTIFY layerInfoChanged)
    // Where the layer records its editors.
    Q_PROPERTY(QmlEditFieldsInfo* editFieldInfo READ editFieldInfo NOTIFY layerInfoChanged)
    // What users may do to the features of others.
    Q_PROPERTY(QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures
                   READ ownershipBasedAccessControlForFeatures NOTIFY layerInfoChanged)
    // The `geometryType` as services write it.
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY layerInfoChanged)
    // Where the layer's features lie.
    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlRenderer* renderer READ renderer NOTIFY layerInfoChanged)
    // How the service draws the layer. Null where it gives none.
    Q_PROPERTY(QmlDrawingInfo* drawingInfo READ drawingInfo NOTIFY layerInfoChanged)
    // Null for a layer that knows no time.
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY layerInfoChanged)
    // The columns of the attribute table.
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY layerInfoChanged)
    // The kinds of features in the layer, which have domains and templates of their own.
    Q_PROPERTY(QQmlListProperty<QmlFeatureType> subTypes READ subTypes NOTIFY layerInfoChanged)
    // The links to other layers and tables of the service.
    Q_PROPERTY(QQmlListProperty<QmlLayerRelationship> relationships READ relationships NOTIFY
                   layerInfoChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Info = VorlRuntimeQt::FeatureLayerInfo;

    explicit QmlFeatureLayerInfo(QObject* parent = nullptr) : QmlObject(parent) {}
    // `info` is not null, and stays its owner's.
    QmlFeatureLayerInfo(Info* info, QObject* parent)
        : QmlObject(parent), m_info(HeldObject<Info>::lent(info)) {}

    Info* rtObject() const override { return m_info.get(); }
    QString toText() const override { return m_info->toString(); }
    void setJson(const QVariantMap& json) override;

    QString url() const { return m_info->url(); }
    void setUrl(const QString& url);

    int featureLayerId() const { return m_info->featureLayerId(); }
    QString name() const { return m_info->name(); }
    QString type() const { return m_info->type(); }
    QString definitionExpression() const { return m_info->definitionExpression(); }
    QString objectIdField() const { return m_info->objectIdField(); }
    QString globalIdField() const { return m_info->globalIdField(); }
    QString typeIdField() const { return m_info->typeIdField(); }
    QString displayField() const { return m_info->displayField(); }
    QString capabilities() const { return m_info->capabilities(); }
    double minScale() const { return m_info->minScale(); }
    double maxScale() const { return m_info->maxScale(); }
    bool defaultVisible() const { return m_info->isDefaultVisibility(); }
    int parentLayerId() const { return m_info->parentLayerId(); }
    NumberList<int> subLayerIds() const { return m_info->subLayerIds(); }
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(m_info->geometryType());
    }
    bool allowGeometryUpdates() const { return m_info->isAllowGeometryUpdates(); }
    bool dataVersioned() const { return m_info->isDataVersioned(); }
    bool supportsRollbackOnFailureParameter() const {
        return m_info->isSupportsRollbackOnFailureParameter();
    }
    bool supportsStatistics() const { return m_info->isSupportsStatistics(); }
    bool supportsAdvancedQueries() const { return m_info->isSupportsAdvancedQueries(); }
    bool hasAttachments() const { return m_info->isHasAttachments(); }
    bool hasZ() const { return m_info->hasZ(); }
    bool hasM() const { return m_info->hasM(); }
    bool defaultZEnabled() const { return m_info->isDefaultZEnabled(); }
    double defaultZ() const { return m_info->defaultZ(); }
    QmlEditFieldsInfo* editFieldInfo() const {
        return newScriptObject<QmlEditFieldsInfo>(m_info->editFieldInfo());
    }
    QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures() const {
        return newScriptObject<QmlOwnershipBasedAccessControlForFeatures>(
            m_info->ownershipBasedAccessControlForFeatures());
    }
    QString geometryTypeString() const;
    QmlEnvelope* extent() const;

    // Null where the service gives none.
    QmlRenderer* renderer() const;
    QmlDrawingInfo* drawingInfo() const;
    QmlTimeInfo* timeInfo() const;

    QQmlListProperty<QmlField> fields();
    QQmlListProperty<QmlFeatureType> subTypes();
    QQmlListProperty<QmlLayerRelationship> relationships();

signals:
    void urlChanged();
    // Sent when `json` or `url` is written. Any property may have changed.
    void layerInfoChanged();

private:
    QList<VorlRuntimeQt::Field> rtFields() const { return m_info->fields(); }
    QList<VorlRuntimeQt::FeatureType> rtSubTypes() const { return m_info->subTypes(); }
    QList<VorlRuntimeQt::LayerRelationship> rtRelationships() const {
        return m_info->relationships();
    }

    const HeldObject<Info> m_info;
};

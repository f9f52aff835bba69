#pragma once

#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/services/qml_drawing_info.h"
#include "runtime_qml/services/qml_edit_info.h"
#include "runtime_qml/services/qml_feature_type.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qml/services/qml_table.h"
#include "runtime_qml/services/qml_time_info.h"
#include "runtime_qt/services/feature_service/feature_layer_info.h"

// The QML type FeatureLayerInfo describes one layer or table of a feature service. Its JSON can
// only be written, and only once it has a URL.
class QmlFeatureLayerInfo : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY layerInfoChanged)
    Q_PROPERTY(int featureLayerId READ featureLayerId NOTIFY layerInfoChanged)
    Q_PROPERTY(QString name READ name NOTIFY layerInfoChanged)
    Q_PROPERTY(QString type READ type NOTIFY layerInfoChanged)
    Q_PROPERTY(QString definitionExpression READ definitionExpression NOTIFY layerInfoChanged)
    Q_PROPERTY(QString objectIdField READ objectIdField NOTIFY layerInfoChanged)
    Q_PROPERTY(QString globalIdField READ globalIdField NOTIFY layerInfoChanged)
    Q_PROPERTY(QString typeIdField READ typeIdField NOTIFY layerInfoChanged)
    Q_PROPERTY(QString displayField READ displayField NOTIFY layerInfoChanged)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY layerInfoChanged)
    Q_PROPERTY(double minScale READ minScale NOTIFY layerInfoChanged)
    Q_PROPERTY(double maxScale READ maxScale NOTIFY layerInfoChanged)
    Q_PROPERTY(bool defaultVisible READ defaultVisible NOTIFY layerInfoChanged)
    Q_PROPERTY(int parentLayerId READ parentLayerId NOTIFY layerInfoChanged)
    Q_PROPERTY(QList<int> subLayerIds READ subLayerIds NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY layerInfoChanged)
    Q_PROPERTY(bool allowGeometryUpdates READ allowGeometryUpdates NOTIFY layerInfoChanged)
    Q_PROPERTY(bool dataVersioned READ dataVersioned NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsRollbackOnFailureParameter READ supportsRollbackOnFailureParameter
                   NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsStatistics READ supportsStatistics NOTIFY layerInfoChanged)
    Q_PROPERTY(bool supportsAdvancedQueries READ supportsAdvancedQueries NOTIFY layerInfoChanged)
    Q_PROPERTY(bool hasAttachments READ hasAttachments NOTIFY layerInfoChanged)
    Q_PROPERTY(bool hasZ READ hasZ NOTIFY layerInfoChanged)
    Q_PROPERTY(bool hasM READ hasM NOTIFY layerInfoChanged)
    Q_PROPERTY(bool defaultZEnabled READ defaultZEnabled NOTIFY layerInfoChanged)
    Q_PROPERTY(double defaultZ READ defaultZ NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlEditFieldsInfo* editFieldInfo READ editFieldInfo NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures
                   READ ownershipBasedAccessControlForFeatures NOTIFY layerInfoChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlEnvelope* extent READ extent NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlRenderer* renderer READ renderer NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlDrawingInfo* drawingInfo READ drawingInfo NOTIFY layerInfoChanged)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY layerInfoChanged)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY layerInfoChanged)
    Q_PROPERTY(QQmlListProperty<QmlFeatureType> subTypes READ subTypes NOTIFY layerInfoChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerRelationship> relationships READ relationships NOTIFY
                   layerInfoChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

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
    QList<int> subLayerIds() const { return m_info->subLayerIds(); }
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
    void layerInfoChanged();

private:
    QList<VorlRuntimeQt::Field> rtFields() const { return m_info->fields(); }
    QList<VorlRuntimeQt::FeatureType> rtSubTypes() const { return m_info->subTypes(); }
    QList<VorlRuntimeQt::LayerRelationship> rtRelationships() const {
        return m_info->relationships();
    }

    const HeldObject<Info> m_info;
};

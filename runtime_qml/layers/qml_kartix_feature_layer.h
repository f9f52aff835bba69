#pragma once

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/layers/qml_graphics_layer.h"
#include "runtime_qml/services/qml_edit_info.h"
#include "runtime_qml/services/qml_feature_type.h"
#include "runtime_qml/services/qml_layer_info.h"
#include "runtime_qml/services/qml_table.h"
#include "runtime_qml/services/qml_time_info.h"
#include "runtime_qml/tasks/qml_feature_set.h"
#include "runtime_qml/tasks/query/qml_related_records.h"
#include "runtime_qt/layers/features/kartix_feature_layer.h"

// The QML type KartixFeatureLayer shows the features of one layer of a service as graphics, and
// queries and selects them there. With a `layerDefinition` it shows a feature collection instead,
// and needs no service.
class QmlKartixFeatureLayer : public QmlGraphicsLayer {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QString layerDefinition READ layerDefinition WRITE setLayerDefinition NOTIFY
                   layerDefinitionChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QmlFeatureSet* featureCollection READ featureCollection WRITE setFeatureCollection
                   NOTIFY featureCollectionChanged)
    Q_PROPERTY(QmlEnums::RenderingMode renderingMode READ renderingMode WRITE setRenderingMode
                   NOTIFY renderingModeChanged)

    Q_PROPERTY(bool useAdvancedSymbology READ useAdvancedSymbology WRITE setUseAdvancedSymbology
                   NOTIFY useAdvancedSymbologyChanged)
    Q_PROPERTY(int bufferFactor READ bufferFactor WRITE setBufferFactor NOTIFY bufferFactorChanged)
    Q_PROPERTY(QString definitionExpression READ definitionExpression WRITE setDefinitionExpression
                   NOTIFY definitionExpressionChanged)
    Q_PROPERTY(double maxAllowableOffset READ maxAllowableOffset WRITE setMaxAllowableOffset NOTIFY
                   maxAllowableOffsetChanged)
    Q_PROPERTY(QmlTimeExtent* timeInterval READ timeInterval WRITE setTimeInterval NOTIFY
                   timeIntervalChanged)
    Q_PROPERTY(QStringList outFields READ outFields WRITE setOutFields NOTIFY outFieldsChanged)
    Q_PROPERTY(QmlEnums::QueryMode operationMode READ operationMode WRITE setOperationMode NOTIFY
                   operationModeChanged)

    Q_PROPERTY(bool isDefaultZEnabled READ isDefaultZEnabled)
    Q_PROPERTY(bool hasM READ hasM)
    Q_PROPERTY(double defaultZ READ defaultZ)
    Q_PROPERTY(bool isTable READ isTable)
    Q_PROPERTY(bool isEditable READ isEditable)
    Q_PROPERTY(bool isAllowGeometryUpdates READ isAllowGeometryUpdates)
    Q_PROPERTY(bool isTimeAware READ isTimeAware)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType)
    Q_PROPERTY(QString displayField READ displayField NOTIFY displayFieldChanged)
    Q_PROPERTY(QString objectIdField READ objectIdField NOTIFY objectIdFieldChanged)
    Q_PROPERTY(QString typeIdField READ typeIdField NOTIFY typeIdFieldChanged)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY capabilitiesChanged)
    Q_PROPERTY(QmlTimeExtent* timeExtent READ timeExtent)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo)
    Q_PROPERTY(QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures
                   READ ownershipBasedAccessControlForFeatures)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields)
    Q_PROPERTY(QQmlListProperty<QmlFeatureType> types READ types)
    Q_PROPERTY(QQmlListProperty<QmlFeatureTemplate> templates READ templates)
    Q_PROPERTY(QQmlListProperty<QmlLayerRelationship> relationships READ relationships)

    Q_PROPERTY(QmlEnums::SelectFeaturesStatus selectFeaturesStatus READ selectFeaturesStatus NOTIFY
                   selectFeaturesStatusChanged)
    Q_PROPERTY(QmlFeatureSet* selectFeaturesResult READ selectFeaturesResult NOTIFY
                   selectFeaturesStatusChanged)
    Q_PROPERTY(QmlServiceError* selectFeaturesError READ selectFeaturesError NOTIFY
                   selectFeaturesStatusChanged)
    Q_PROPERTY(QmlEnums::QueryFeaturesStatus queryFeaturesStatus READ queryFeaturesStatus NOTIFY
                   queryFeaturesStatusChanged)
    Q_PROPERTY(QmlFeatureSet* queryFeaturesResult READ queryFeaturesResult NOTIFY
                   queryFeaturesStatusChanged)
    Q_PROPERTY(QmlServiceError* queryFeaturesError READ queryFeaturesError NOTIFY
                   queryFeaturesStatusChanged)
    Q_PROPERTY(QmlEnums::QueryRelatedRecordsStatus queryRelatedRecordsStatus READ
                   queryRelatedRecordsStatus NOTIFY queryRelatedRecordsStatusChanged)
    Q_PROPERTY(QmlRelatedRecordSet* queryRelatedRecordsResult READ queryRelatedRecordsResult NOTIFY
                   queryRelatedRecordsStatusChanged)
    Q_PROPERTY(QmlServiceError* queryRelatedRecordsError READ queryRelatedRecordsError NOTIFY
                   queryRelatedRecordsStatusChanged)

public:
    using Runtime = VorlRuntimeQt::KartixFeatureLayer;

    QmlKartixFeatureLayer(Runtime* layer, QObject* parent);
    explicit QmlKartixFeatureLayer(QObject* parent = nullptr);
    QmlKartixFeatureLayer(const QVariantMap& json, QObject* parent);

    Runtime* rt() const { return static_cast<Runtime*>(rtLayer()); }

    // --- The source. It can be changed until the layer is on a map or initialized, and all other
    // settings stay. Null is ignored.

    // Another one starts the layer afresh, at any time.
    QString url() const { return m_url; }
    void setUrl(const QString& url);
    QString layerDefinition() const { return m_layerDefinition; }
    void setLayerDefinition(const QString& definition);
    QmlUserCredentials* credentials() const { return m_givenCredentials.wrapper; }
    void setCredentials(QmlUserCredentials* credentials);
    QmlFeatureSet* featureCollection() const { return m_collection.wrapper; }
    void setFeatureCollection(QmlFeatureSet* features);
    void setRenderingMode(QmlEnums::RenderingMode mode);

    // --- Settings

    bool useAdvancedSymbology() const { return rt()->useAdvancedSymbology(); }
    void setUseAdvancedSymbology(bool use);
    int bufferFactor() const { return rt()->bufferFactor(); }
    void setBufferFactor(int factor) {
        change(*rt(), &Runtime::bufferFactor, &Runtime::setBufferFactor, factor,
               &Self::bufferFactorChanged);
    }
    QString definitionExpression() const { return rt()->definitionExpression(); }
    void setDefinitionExpression(const QString& where) {
        change(*rt(), &Runtime::definitionExpression, &Runtime::setDefinitionExpression, where,
               &Self::definitionExpressionChanged);
    }
    double maxAllowableOffset() const { return rt()->maxAllowableOffset(); }
    void setMaxAllowableOffset(double offset);
    QmlTimeExtent* timeInterval() const;
    void setTimeInterval(QmlTimeExtent* interval);
    QStringList outFields() const { return rt()->outFields(); }
    void setOutFields(const QStringList& names) {
        change(*rt(), &Runtime::outFields, &Runtime::setOutFields, names, &Self::outFieldsChanged);
    }
    QmlEnums::QueryMode operationMode() const {
        return enumCast<QmlEnums::QueryMode>(rt()->operationMode());
    }
    void setOperationMode(QmlEnums::QueryMode mode);

    // The layer keeps a copy.
    Q_INVOKABLE void setDynamicLayerInfo(QmlDynamicLayerInfo* dynamicLayerInfo);

    // --- The description, which is empty until the layer has one

    bool isDefaultZEnabled() const { return rt()->isDefaultZEnabled(); }
    bool hasM() const { return rt()->hasM(); }
    double defaultZ() const { return rt()->defaultZ(); }
    bool isTable() const { return rt()->isTable(); }
    bool isEditable() const { return rt()->isEditable(); }
    bool isAllowGeometryUpdates() const { return rt()->isAllowGeometryUpdates(); }
    bool isTimeAware() const { return rt()->isTimeAware(); }
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(rt()->geometryType());
    }
    QString displayField() const { return rt()->displayField(); }
    QString objectIdField() const { return rt()->objectIdField(); }
    QString typeIdField() const { return rt()->typeIdField(); }
    QString capabilities() const { return rt()->capabilities(); }
    QmlTimeExtent* timeExtent() const;
    QmlTimeInfo* timeInfo() const;
    QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures() const {
        return newScriptObject<QmlOwnershipBasedAccessControlForFeatures>(
            rt()->ownershipBasedAccessControlForFeatures());
    }
    QQmlListProperty<QmlField> fields() { return valueList<QmlField, &Self::rtFields>(this); }
    QQmlListProperty<QmlFeatureType> types() {
        return valueList<QmlFeatureType, &Self::rtTypes>(this);
    }
    QQmlListProperty<QmlFeatureTemplate> templates() {
        return valueList<QmlFeatureTemplate, &Self::rtTemplates>(this);
    }
    QQmlListProperty<QmlLayerRelationship> relationships() {
        return valueList<QmlLayerRelationship, &Self::rtRelationships>(this);
    }

    // --- Features. A graphic is a Graphic or its JSON, and a query a Query or its JSON.

    Q_INVOKABLE void refresh() { rt()->refresh(); }
    Q_INVOKABLE void requery() { rt()->requery(); }
    Q_INVOKABLE void clearFeatures() { removeAllGraphics(); }
    // A view can show them until a thousand more have been asked for.
    Q_INVOKABLE QVariantList selectedFeatures();
    Q_INVOKABLE int addSelectedGraphic(const QVariant& graphic);

    Q_INVOKABLE QmlGraphic* createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                      QmlGeometry* geometry);
    Q_INVOKABLE QmlGraphic* createFeatureWithType(QmlFeatureType* featureType,
                                                  QmlGeometry* geometry);
    Q_INVOKABLE QmlEditCapabilities* editCapabilities(const QVariant& graphic);
    Q_INVOKABLE QmlEditFieldsInfo* editFieldsInfo() const {
        return newScriptObject<QmlEditFieldsInfo>(rt()->editFieldsInfo());
    }
    Q_INVOKABLE QmlEditInfo* editInfo(const QVariant& graphic, QmlEnums::ActionType actionType);

    Q_INVOKABLE void selectFeatures(const QVariant& query,
                                    QmlEnums::SelectionMethod selectionMethod);
    QmlEnums::SelectFeaturesStatus selectFeaturesStatus() const {
        return m_select.status<QmlEnums::SelectFeaturesStatus>();
    }
    QmlFeatureSet* selectFeaturesResult() const { return m_select.keptResult<QmlFeatureSet>(); }
    QmlServiceError* selectFeaturesError() const { return m_select.error(); }

    Q_INVOKABLE void queryFeatures(const QVariant& query);
    QmlEnums::QueryFeaturesStatus queryFeaturesStatus() const {
        return m_query.status<QmlEnums::QueryFeaturesStatus>();
    }
    QmlFeatureSet* queryFeaturesResult() const { return m_query.keptResult<QmlFeatureSet>(); }
    QmlServiceError* queryFeaturesError() const { return m_query.error(); }

    Q_INVOKABLE void queryRelatedRecords(const QList<int>& objectIds, int relationshipId,
                                         const QStringList& outFields, bool returnGeometry);
    QmlEnums::QueryRelatedRecordsStatus queryRelatedRecordsStatus() const {
        return m_related.status<QmlEnums::QueryRelatedRecordsStatus>();
    }
    QmlRelatedRecordSet* queryRelatedRecordsResult() const {
        return m_related.keptResult<QmlRelatedRecordSet>();
    }
    QmlServiceError* queryRelatedRecordsError() const { return m_related.error(); }

signals:
    void layerDefinitionChanged();
    void featureCollectionChanged();
    void useAdvancedSymbologyChanged();
    void bufferFactorChanged();
    void definitionExpressionChanged();
    void maxAllowableOffsetChanged();
    void timeIntervalChanged();
    void outFieldsChanged();
    void operationModeChanged();
    void displayFieldChanged();
    void objectIdFieldChanged();
    void typeIdFieldChanged();
    void capabilitiesChanged();
    void selectFeaturesStatusChanged();
    void queryFeaturesStatusChanged();
    void queryRelatedRecordsStatusChanged();

protected:
    void connectSignals() override;
    void onLayerCreateComplete() override;

private:
    using Self = QmlKartixFeatureLayer;

    // A Kept is a wrapper that the next runtime layer needs too, and so the collector must spare.
    template <class Wrapper>
    struct Kept {
        QPointer<Wrapper> wrapper;
        QJSValue reference;

        void keep(Wrapper* given) {
            QJSEngine* const engine = given ? qjsEngine(given) : nullptr;
            wrapper = given;
            reference = engine ? engine->toScriptValue<QObject*>(given) : QJSValue();
        }
    };

    bool canRecreate(const char* what) const;
    void reCreate(QmlEnums::RenderingMode mode, void (Self::*changed)());

    QList<VorlRuntimeQt::Field> rtFields() const { return rt()->fields(); }
    QList<VorlRuntimeQt::FeatureType> rtTypes() const { return rt()->types(); }
    QList<VorlRuntimeQt::FeatureTemplate> rtTemplates() const { return rt()->templates(); }
    QList<VorlRuntimeQt::LayerRelationship> rtRelationships() const {
        return rt()->relationships();
    }

    QString m_url;
    QString m_layerDefinition;
    Kept<QmlUserCredentials> m_givenCredentials;
    Kept<QmlFeatureSet> m_collection;
    Kept<QmlTimeExtent> m_interval;
    ScriptReferences m_lastSelection; // of `selectedFeatures`

    QmlOperation<std::shared_ptr<VorlRuntimeQt::FeatureSet>> m_select{
        this, &Self::selectFeaturesStatusChanged,
        OperationRules::refusing(
            QML_LAYER, "selectFeatures blocked. There is a selectFeatures operation currently in "
                       "progress. Please try again when the current operation has completed.")};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::FeatureSet>> m_query{
        this, &Self::queryFeaturesStatusChanged, OperationRules::replacing()};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::RelatedRecordSet>> m_related{
        this, &Self::queryRelatedRecordsStatusChanged, OperationRules::replacing()};
};

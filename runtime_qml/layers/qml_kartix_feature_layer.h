#pragma once

#include "runtime_qml/base/lent_parts.h"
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
//
// What tells about the source is empty until the layer is initialized. A method that asks the
// service has a status, a result and an error of its own, which all change with the status. An
// error stays until the next one. A feature collection has no service, and answers with an error.
class QmlKartixFeatureLayer : public QmlGraphicsLayer {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QString layerDefinition READ layerDefinition WRITE setLayerDefinition NOTIFY
                   layerDefinitionChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QmlFeatureSet* featureCollection READ featureCollection WRITE setFeatureCollection
                   NOTIFY featureCollectionChanged)
    // Can be changed until the layer is on a map or initialized. Dynamic graphics, as at first,
    // follow every move of the map at once. Static ones share one picture, which suits many
    // thousands.
    Q_PROPERTY(QmlEnums::RenderingMode renderingMode READ renderingMode WRITE setRenderingMode
                   NOTIFY renderingModeChanged)

    Q_PROPERTY(bool useAdvancedSymbology READ useAdvancedSymbology WRITE setUseAdvancedSymbology
                   NOTIFY useAdvancedSymbologyChanged)
    // The factor is only kept: no request depends on it.
    QML_PROPERTY(int, bufferFactor, setBufferFactor, *rt())
    // An SQL condition for the features that are shown and found, beside the service's own. Empty
    // for all.
    QML_PROPERTY(QString, definitionExpression, setDefinitionExpression, *rt())
    Q_PROPERTY(double maxAllowableOffset READ maxAllowableOffset WRITE setMaxAllowableOffset NOTIFY
                   maxAllowableOffsetChanged)
    Q_PROPERTY(QmlTimeExtent* timeInterval READ timeInterval WRITE setTimeInterval NOTIFY
                   timeIntervalChanged)
    // The names of the attributes to fetch. Empty for all. The object id always comes along.
    QML_PROPERTY(QStringList, outFields, setOutFields, *rt())
    Q_PROPERTY(QmlEnums::QueryMode operationMode READ operationMode WRITE setOperationMode NOTIFY
                   operationModeChanged)

    Q_PROPERTY(bool isDefaultZEnabled READ isDefaultZEnabled NOTIFY statusChanged)
    Q_PROPERTY(bool hasM READ hasM NOTIFY statusChanged)
    Q_PROPERTY(double defaultZ READ defaultZ NOTIFY statusChanged)
    Q_PROPERTY(bool isTable READ isTable NOTIFY statusChanged)
    Q_PROPERTY(bool isEditable READ isEditable NOTIFY statusChanged)
    Q_PROPERTY(bool isAllowGeometryUpdates READ isAllowGeometryUpdates NOTIFY statusChanged)
    Q_PROPERTY(bool isTimeAware READ isTimeAware NOTIFY statusChanged)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY statusChanged)
    Q_PROPERTY(QString displayField READ displayField NOTIFY displayFieldChanged)
    Q_PROPERTY(QString objectIdField READ objectIdField NOTIFY objectIdFieldChanged)
    Q_PROPERTY(QString typeIdField READ typeIdField NOTIFY typeIdFieldChanged)
    Q_PROPERTY(QString capabilities READ capabilities NOTIFY capabilitiesChanged)
    Q_PROPERTY(QmlTimeExtent* timeExtent READ timeExtent NOTIFY statusChanged)
    Q_PROPERTY(QmlTimeInfo* timeInfo READ timeInfo NOTIFY statusChanged)
    Q_PROPERTY(QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures
                   READ ownershipBasedAccessControlForFeatures NOTIFY statusChanged)
    Q_PROPERTY(QQmlListProperty<QmlField> fields READ fields NOTIFY statusChanged)
    Q_PROPERTY(QQmlListProperty<QmlFeatureType> types READ types NOTIFY statusChanged)
    Q_PROPERTY(QQmlListProperty<QmlFeatureTemplate> templates READ templates NOTIFY statusChanged)
    Q_PROPERTY(QQmlListProperty<QmlLayerRelationship> relationships READ relationships NOTIFY
                   statusChanged)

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
    // settings stay.

    // The address of the service's layer, which ends with the layer's id. Another one starts the
    // layer afresh, at any time.
    QString url() const { return m_url; }
    void setUrl(const QString& url);
    // The JSON text that describes the layer of a feature collection. Can be changed until the
    // layer is on a map or initialized.
    QString layerDefinition() const { return m_layerDefinition; }
    void setLayerDefinition(const QString& definition);
    // With whose rights the service is asked. Can be changed until the layer is on a map or
    // initialized. Null takes them away at any time.
    QmlUserCredentials* credentials() const {
        return LentParts::lend(this, "credentials", m_givenCredentials.wrapper.data());
    }
    void setCredentials(QmlUserCredentials* credentials);
    // The features of a feature collection, which are copied when the layer is initialized. Can be
    // changed until then, while the layer is on no map. Null is ignored.
    QmlFeatureSet* featureCollection() const {
        return LentParts::lend(this, "featureCollection", m_collection.wrapper.data());
    }
    void setFeatureCollection(QmlFeatureSet* features);
    void setRenderingMode(QmlEnums::RenderingMode mode);

    // --- Settings

    // Whether the service is asked for all that its symbols can do, rather than for simple ones.
    // Off at first. When it is too late to change it, writing raises an error.
    bool useAdvancedSymbology() const { return rt()->useAdvancedSymbology(); }
    void setUseAdvancedSymbology(bool use);
    // How far the shapes that are fetched may stray from the exact ones, in map units. A layer that
    // can be edited fetches exact ones always. NaN, as at first, leaves them exact.
    double maxAllowableOffset() const { return rt()->maxAllowableOffset(); }
    void setMaxAllowableOffset(double offset);
    // Only features of this time are fetched, if the layer knows of time. Null for all. A map with
    // an interval sets it too.
    QmlTimeExtent* timeInterval() const;
    void setTimeInterval(QmlTimeExtent* interval);
    // What the layer fetches by itself: the features in view, as at first, none but those that are
    // selected, or all of them once. If the service leaves more than 20,000 out of its first
    // answer, the layer lacks those, and the log says so. Writing it starts no query.
    QmlEnums::QueryMode operationMode() const {
        return enumCast<QmlEnums::QueryMode>(rt()->operationMode());
    }
    void setOperationMode(QmlEnums::QueryMode mode);

    // Has a map service draw on other data or with other symbols for this layer. A copy is taken.
    // When it is too late for that, it raises an error.
    Q_INVOKABLE void setDynamicLayerInfo(QmlDynamicLayerInfo* dynamicLayerInfo);

    // --- The description, which is empty until the layer has one

    // Whether new features get the height `defaultZ`.
    bool isDefaultZEnabled() const { return rt()->isDefaultZEnabled(); }
    // Whether the features have measures.
    bool hasM() const { return rt()->hasM(); }
    // The height of new features, if `isDefaultZEnabled`.
    double defaultZ() const { return rt()->defaultZ(); }
    // Whether the features have no geometries.
    bool isTable() const { return rt()->isTable(); }
    // Whether the service takes edits.
    bool isEditable() const { return rt()->isEditable(); }
    // Whether the service takes other geometries for its features.
    bool isAllowGeometryUpdates() const { return rt()->isAllowGeometryUpdates(); }
    // Whether the service knows the times of the features.
    bool isTimeAware() const { return rt()->isTimeAware(); }
    // The kind of the features' geometries.
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(rt()->geometryType());
    }
    // The name of the field that names a feature best.
    QString displayField() const { return rt()->displayField(); }
    // The name of the field with the object ids.
    QString objectIdField() const { return rt()->objectIdField(); }
    // The name of the field that tells a feature's type. Empty if there are no types.
    QString typeIdField() const { return rt()->typeIdField(); }
    // What the service allows, as it names it: words with commas between them, such as
    // "Query,Editing".
    QString capabilities() const { return rt()->capabilities(); }
    // From when to when there are features. Null if the layer doesn't know of time.
    QmlTimeExtent* timeExtent() const;
    // How the layer deals with time. Null if it doesn't.
    QmlTimeInfo* timeInfo() const;
    // What users may do to the features that others have made.
    QmlOwnershipBasedAccessControlForFeatures* ownershipBasedAccessControlForFeatures() const {
        return newScriptObject<QmlOwnershipBasedAccessControlForFeatures>(
            rt()->ownershipBasedAccessControlForFeatures());
    }
    // The attributes that the features can have.
    QQmlListProperty<QmlField> fields() { return valueList<QmlField, &Self::rtFields>(this); }
    // The kinds of features that the layer tells apart, each with its templates. Often there are
    // none.
    QQmlListProperty<QmlFeatureType> types() {
        return valueList<QmlFeatureType, &Self::rtTypes>(this);
    }
    // Models for new features, for `createFeatureWithTemplate`. Those of a type are in its own
    // list.
    QQmlListProperty<QmlFeatureTemplate> templates() {
        return valueList<QmlFeatureTemplate, &Self::rtTemplates>(this);
    }
    // The links to the records of other layers, whose ids `queryRelatedRecords` takes.
    QQmlListProperty<QmlLayerRelationship> relationships() {
        return valueList<QmlLayerRelationship, &Self::rtRelationships>(this);
    }

    // --- Features. A graphic is a Graphic or its JSON, and a query a Query or its JSON.

    // Fetches the features if some are missing in the view, and anew if those shown are of a user
    // who has signed out.
    Q_INVOKABLE void refresh() { rt()->refresh(); }
    // Fetches the features anew.
    Q_INVOKABLE void requery() { rt()->requery(); }
    // Removes all features from the layer, though not from the service.
    Q_INVOKABLE void clearFeatures() { removeAllGraphics(); }
    // An array of Graphics. A view can show them until a thousand more have been asked for.
    Q_INVOKABLE QVariantList selectedFeatures();
    // Adds a Graphic, or one from its JSON, to the layer and to the selection, though not to the
    // service. Gives its id, or -1.
    Q_INVOKABLE int addSelectedGraphic(const QVariant& graphic);

    // A new Graphic with the template's attributes, which is in no layer yet. Null if an argument
    // is null.
    Q_INVOKABLE QmlGraphic* createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                      QmlGeometry* geometry);
    // A new Graphic with the attributes of the type's first template, which is in no layer yet.
    // Null if the type has no template, or if an argument is null.
    Q_INVOKABLE QmlGraphic* createFeatureWithType(QmlFeatureType* featureType,
                                                  QmlGeometry* geometry);
    // What the user may do to one feature, a Graphic or its JSON. For null: to the layer.
    Q_INVOKABLE QmlEditCapabilities* editCapabilities(const QVariant& graphic);
    // The names of the fields that record who has made and changed a feature, and when.
    Q_INVOKABLE QmlEditFieldsInfo* editFieldsInfo() const {
        return newScriptObject<QmlEditFieldsInfo>(rt()->editFieldsInfo());
    }
    // Who has made the feature, a Graphic or its JSON, and when; with `Enums.ActionTypeEdit`, who
    // has changed it last.
    Q_INVOKABLE QmlEditInfo* editInfo(const QVariant& graphic, QmlEnums::ActionType actionType);

    // Fetches the features that a Query or its JSON asks for, and selects them: in addition to the
    // others, in their place, or by taking them out. `selectFeaturesStatus` tells of the outcome.
    Q_INVOKABLE void selectFeatures(const QVariant& query,
                                    QmlEnums::SelectionMethod selectionMethod);
    // The status of the last `selectFeatures`.
    QmlEnums::SelectFeaturesStatus selectFeaturesStatus() const {
        return m_select.status<QmlEnums::SelectFeaturesStatus>();
    }
    // What the last successful `selectFeatures` has found. Null before.
    QmlFeatureSet* selectFeaturesResult() const { return m_select.keptResult<QmlFeatureSet>(); }
    // Why the last `selectFeatures` that failed did so.
    QmlServiceError* selectFeaturesError() const { return m_select.error(); }

    // Fetches the features that a Query or its JSON asks for, and brings those that the layer shows
    // up to date. A new call takes the place of the last. `queryFeaturesStatus` tells of the
    // outcome.
    Q_INVOKABLE void queryFeatures(const QVariant& query);
    // The status of the last `queryFeatures`.
    QmlEnums::QueryFeaturesStatus queryFeaturesStatus() const {
        return m_query.status<QmlEnums::QueryFeaturesStatus>();
    }
    // What the last successful `queryFeatures` has found. Null before.
    QmlFeatureSet* queryFeaturesResult() const { return m_query.keptResult<QmlFeatureSet>(); }
    // Why the last `queryFeatures` that failed did so.
    QmlServiceError* queryFeaturesError() const { return m_query.error(); }

    // Fetches the records that a relationship links to the features with these object ids. A new
    // call takes the place of the last. `queryRelatedRecordsStatus` tells of the outcome.
    Q_INVOKABLE void queryRelatedRecords(const QList<int>& objectIds, int relationshipId,
                                         const QStringList& outFields, bool returnGeometry);
    // The status of the last `queryRelatedRecords`.
    QmlEnums::QueryRelatedRecordsStatus queryRelatedRecordsStatus() const {
        return m_related.status<QmlEnums::QueryRelatedRecordsStatus>();
    }
    // What the last successful `queryRelatedRecords` has found. Null before.
    QmlRelatedRecordSet* queryRelatedRecordsResult() const {
        return m_related.keptResult<QmlRelatedRecordSet>();
    }
    // Why the last `queryRelatedRecords` that failed did so.
    QmlServiceError* queryRelatedRecordsError() const { return m_related.error(); }

signals:
    void layerDefinitionChanged();
    void featureCollectionChanged();
    void useAdvancedSymbologyChanged();
    void maxAllowableOffsetChanged();
    void timeIntervalChanged();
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

    bool canRecreate(const char* what);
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
            "selectFeatures blocked. There is a selectFeatures operation currently in "
            "progress. Please try again when the current operation has completed.")};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::FeatureSet>> m_query{
        this, &Self::queryFeaturesStatusChanged, OperationRules::replacing()};
    QmlOperation<std::shared_ptr<VorlRuntimeQt::RelatedRecordSet>> m_related{
        this, &Self::queryRelatedRecordsStatusChanged, OperationRules::replacing()};
};

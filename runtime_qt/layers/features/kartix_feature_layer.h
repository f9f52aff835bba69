#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/layers/features/feature_layer.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"
#include "runtime_qt/services/feature_service/edit_results.h"
#include "runtime_qt/services/feature_service/feature_layer_info.h"
#include "runtime_qt/tasks/query/feature_set.h"
#include "runtime_qt/tasks/query/query.h"
#include "runtime_qt/tasks/query/related_records.h"

class QFile;

namespace VorlRuntimeQt {

class Kartix_feature_layer_impl;

// What a layer fetches by itself: the features in view, none, or all of them once.
enum class QueryMode { OnDemand = 0, SelectionOnly = 1, Snapshot = 2 };

// This layer shows the features of one layer of a service as its graphics, and edits them on the
// service. Made from a layer definition it is a feature collection, which has no service and
// refuses whatever needs one.
//
// Its requests may run side by side. Each ends in its completion, or in `featureLayerError` and its
// own error; one that fails leaves the graphics as they were.
class KartixFeatureLayer : public GraphicsLayer {
    Q_OBJECT

public:
    // The results of the adds, the deletes and the updates.
    using EditResults = QVector<QList<FeatureEditResult>>;

    explicit KartixFeatureLayer(QObject* parent = nullptr)
        : KartixFeatureLayer(QString(), nullptr, parent) {}
    explicit KartixFeatureLayer(const QString& url, QObject* parent = nullptr)
        : KartixFeatureLayer(url, nullptr, parent) {}
    KartixFeatureLayer(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : KartixFeatureLayer(url, credentials, RenderingMode::Dynamic, false, parent) {}
    KartixFeatureLayer(const QString& url, UserCredentials* credentials, RenderingMode mode,
                       bool useAdvancedSymbology, QObject* parent = nullptr)
        : KartixFeatureLayer(url, credentials, mode, useAdvancedSymbology, qQNaN(), parent) {}
    KartixFeatureLayer(const QString& url, UserCredentials* credentials, RenderingMode mode,
                       bool useAdvancedSymbology, double maxAllowableOffset,
                       QObject* parent = nullptr);

    // The set stays the caller's; its graphics are copied when the layer is initialized.
    KartixFeatureLayer(const QString& layerDefinition, FeatureSet* features, QueryMode mode,
                       QObject* parent = nullptr);

    // Makes it a feature collection; false for a text that describes no layer with features. The
    // second begins without any, and throws Exception if it is too late for another mode.
    bool createFromLayerDefinition(const QString& layerDefinition, FeatureSet* features = nullptr);
    bool createFromLayerDefinition(const QString& layerDefinition, RenderingMode mode);

    // --- The description, which is empty until the layer has one

    QList<Field> fields() const { return info().fields(); }
    QList<FeatureType> types() const { return info().subTypes(); }
    QList<FeatureTemplate> templates() const { return info().templates(); }
    QList<LayerRelationship> relationships() const { return info().relationships(); }
    QString capabilities() const { return info().capabilities(); }
    QString objectIdField() const { return info().objectIdField(); }
    QString typeIdField() const { return info().typeIdField(); }
    QString displayField() const { return info().displayField(); }
    using GraphicsLayer::geometryType;
    GeometryType geometryType() const { return info().geometryType(); }
    bool hasZ() const { return info().hasZ(); }
    bool hasM() const { return info().hasM(); }
    bool isDefaultZEnabled() const { return info().isDefaultZEnabled(); }
    double defaultZ() const { return info().defaultZ(); }
    bool isAllowGeometryUpdates() const;
    bool hasAttachments() const { return info().isHasAttachments(); }
    bool isTable() const { return info().type() == "Table"; }
    bool isTimeAware() const { return timeInfo() != nullptr; }
    TimeInfo* timeInfo() const { return info().timeInfo(); }
    TimeExtent* timeExtent() const { return timeInfo() ? timeInfo()->timeExtent() : nullptr; }
    bool isEditable() const;
    EditFieldsInfo editFieldsInfo() const { return info().editFieldInfo(); }
    OwnershipBasedAccessControlForFeatures ownershipBasedAccessControlForFeatures() const {
        return info().ownershipBasedAccessControlForFeatures();
    }

    // --- Settings

    // These two throw Exception when it is too late for them. The first keeps a copy.
    void setDynamicLayerInfo(DynamicLayerInfo* info);
    void setUseAdvancedSymbology(bool use);
    bool useAdvancedSymbology() const;

    // For a layer that cannot be edited; NaN for none.
    double maxAllowableOffset() const;
    void setMaxAllowableOffset(double offset);

    // No request depends on it.
    int bufferFactor() const;
    void setBufferFactor(int factor);

    // Setting it starts no query.
    QueryMode operationMode() const;
    void setOperationMode(QueryMode mode);

    // The expression holds together with the service's own, which is read while none is set.
    QString definitionExpression() const;
    void setDefinitionExpression(const QString& where);

    // None stands for all. The object id is always among them.
    QStringList outFields() const;
    void setOutFields(const QStringList& names);

    // The interval stays the caller's.
    TimeExtent* timeInterval() const;
    void setTimeInterval(TimeExtent* interval);

    // Takes the settings of this section, but for the time interval.
    void takeSettingsOf(const KartixFeatureLayer& other);

    // --- Features

    // The first fetches them anew, the second only if a visible layer lacks some.
    void requery();
    void refresh();

    // A query also brings the graphics that the layer has up to date.
    void queryFeatures(const Query& query);
    void selectFeatures(const Query& query, SelectionMethod method);
    void queryRelatedRecords(const QList<int>& objectIds, int relationshipId,
                             const QStringList& outFields, bool returnGeometry);

    // The graphics stay the layer's.
    QList<Graphic*> selectedFeatures();
    int addSelectedGraphic(Graphic* graphic);
    void clearFeatures() { removeAll(); }

    // --- Editing

    // The graphics are read in the call. What the service confirms is then done to the layer's.
    void applyEdits(const QList<Graphic*>& adds, const QList<Graphic*>& deletes,
                    const QList<Graphic*>& updates);

    // Of the layer, for a null feature.
    EditCapabilities editCapabilities(const Graphic* feature) const;
    EditInfo editInfo(const Graphic* feature, ActionType action) const;

    // The second gives null for a type without templates.
    Graphic* createFeatureWithTemplate(const FeatureTemplate& featureTemplate,
                                       const Geometry& geometry, QObject* parent = nullptr) const;
    Graphic* createFeatureWithType(const FeatureType& type, const Geometry& geometry,
                                   QObject* parent = nullptr) const;

    // --- Attachments

    // The file is read in the call. Without a content type, that of a picture is detected.
    void addAttachment(int objectId, QFile& file, const QString& contentType = {});
    void deleteAttachments(int objectId, const QList<int>& attachmentIds);
    void queryAttachmentInfos(int objectId);

    // Waits in a local event loop. After `featureLayerError` the result is empty.
    QByteArray retrieveAttachment(int objectId, int attachmentId);

    // Without a token.
    QString attachmentURL(int objectId, int attachmentId);
    QString attachmentURL(const Graphic* feature, int attachmentId);

signals:
    void addAttachmentComplete(const VorlRuntimeQt::FeatureEditResult& result);
    void addAttachmentError(const VorlRuntimeQt::ServiceError& error);
    void applyEditsComplete(const QVector<QList<VorlRuntimeQt::FeatureEditResult>>& results);
    void applyEditsError(const VorlRuntimeQt::ServiceError& error);
    void deleteAttachmentsComplete(const QList<VorlRuntimeQt::FeatureEditResult>& results);
    void deleteAttachmentsError(const VorlRuntimeQt::ServiceError& error);
    void queryAttachmentInfosComplete(const QList<VorlRuntimeQt::AttachmentInfo>& infos);
    void queryAttachmentInfosError(const VorlRuntimeQt::ServiceError& error);

    // The receiver owns a set, which shares no graphic with the layer. `selectFeatureComplete`
    // comes with `selectFeaturesComplete`, and has the very same one.
    void queryFeaturesComplete(VorlRuntimeQt::FeatureSet* features);
    void queryFeaturesError(const VorlRuntimeQt::ServiceError& error);
    void queryRelatedRecordsComplete(VorlRuntimeQt::RelatedRecordSet* records);
    void queryRelatedRecordsError(const VorlRuntimeQt::ServiceError& error);
    void selectFeatureComplete(VorlRuntimeQt::FeatureSet* features);
    void selectFeaturesComplete(VorlRuntimeQt::FeatureSet* features);
    void selectFeaturesError(const VorlRuntimeQt::ServiceError& error);

    // Also when the layer's own query for its features fails.
    void featureLayerError(const VorlRuntimeQt::ServiceError& error);

    // The layer has changed its graphics after an answer of the service.
    void featuresMerged();
    // Why the features of the view could not be had; empty once they are there.
    void fetchError(const QString& reason);

private:
    using Error_signal = void (KartixFeatureLayer::*)(const ServiceError&);
    using Graphics = std::vector<std::shared_ptr<Graphic>>;

    Kartix_feature_layer_impl& impl() const;
    const FeatureLayerInfo& info() const;

    void fail(const ServiceError& error, Error_signal failed);
    bool hasService(Error_signal failed,
                    const char* refusal = "The operation is not supported for feature collection.");
    template <class T, class Complete>
    Job_handle start(Job<T> job, Complete complete, Error_signal failed) {
        return jobs_.start(std::move(job), complete,
                           [this, failed](const ServiceError& error) { fail(error, failed); });
    }

    Job<std::unique_ptr<FeatureSet>> findFeatures(Query query,
                                                  std::optional<SelectionMethod> selection);
    Job<EditResults> sendEdits(Graphics adds, QList<qint64> deletes, Graphics updates);
    void showEdits(const Graphics& adds, const Graphics& updates, const EditResults& results);

    unsigned shownEdits_ = 0;
    Job_handle query_; // a new one takes its place
    Job_handle relatedQuery_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt

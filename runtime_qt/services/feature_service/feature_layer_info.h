#pragma once

#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/dynamic_layers/drawing_info.h"
#include "runtime_qt/services/feature_service/edit_info.h"
#include "runtime_qt/services/schema/feature_type.h"
#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/services/schema/table.h"
#include "runtime_qt/services/time/time_info.h"

namespace VorlRuntimeQt {

// This object is the description of one layer or table of a feature service.
class FeatureLayerInfo : public Object {
    Q_OBJECT

public:
    explicit FeatureLayerInfo(QObject* parent = nullptr) : Object(parent) {}

    // Deep.
    FeatureLayerInfo* clone(QObject* parent = nullptr) const;

    // The nested objects and `isAllowGeometryUpdates` stay where the JSON has none, and the URL
    // stays for an empty one.
    void fromJson(const QString& json, const QString& url = {});
    void fromVariantMap(const QVariantMap& json, const QString& url = {});
    // Always empty.
    QString toString() const { return {}; }

    QString url() const { return values_.url; }
    void setUrl(const QString& url) { values_.url = url; }
    int featureLayerId() const { return values_.id; }
    QString name() const { return values_.name; }
    QString type() const { return values_.type; }
    void setType(const QString& type) { values_.type = type; }
    int parentLayerId() const { return values_.parentLayerId; }
    QList<int> subLayerIds() const { return values_.subLayerIds; }

    // A list with commas, as the service writes it.
    QString capabilities() const { return values_.capabilities; }
    void setCapabilities(const QString& capabilities) { values_.capabilities = capabilities; }

    QString definitionExpression() const { return values_.definitionExpression; }
    void setDefinitionExpression(const QString& where) { values_.definitionExpression = where; }

    GeometryType geometryType() const { return values_.geometryType; }
    Geometry extent() const { return values_.extent; }
    void setExtent(const Geometry& extent) { values_.extent = extent; }
    bool hasZ() const { return values_.hasZ; }
    bool hasM() const { return values_.hasM; }
    bool isDefaultZEnabled() const { return values_.defaultZEnabled; }
    double defaultZ() const { return values_.defaultZ; }

    bool isDefaultVisibility() const { return values_.defaultVisibility; }
    double minScale() const { return values_.minScale; }
    void setMinScale(double scale) { values_.minScale = scale; }
    double maxScale() const { return values_.maxScale; }
    void setMaxScale(double scale) { values_.maxScale = scale; }

    QList<Field> fields() const { return values_.fields; }
    // In any letter case; empty for an unknown name.
    Field field(const QString& name) const;

    // These are spelled as the fields themselves are.
    QString displayField() const { return values_.displayField; }
    QString objectIdField() const { return values_.objectIdField; }
    QString globalIdField() const { return values_.globalIdField; }
    QString typeIdField() const { return values_.typeIdField; }

    // In the order of their ids' texts. The setter adds to them, or replaces by id.
    QList<FeatureType> subTypes() const { return values_.subTypes.values(); }
    void setSubTypes(const QList<FeatureType>& types);
    // Empty for an unknown id.
    FeatureType subType(const QString& id) const { return values_.subTypes.value(id); }

    QList<FeatureTemplate> templates() const { return values_.templates; }
    void setTemplates(const QList<FeatureTemplate>& templates) { values_.templates = templates; }
    QList<LayerRelationship> relationships() const { return values_.relationships; }

    // Null where the service gives none. What was read lives as long as this object; what is given
    // stays the caller's. A renderer can only be set where there is a drawing info.
    DrawingInfo* drawingInfo() const { return drawingInfo_; }
    void setDrawingInfo(DrawingInfo* info) { drawingInfo_ = info; }
    Renderer* renderer() const;
    void setRenderer(Renderer* renderer);
    TimeInfo* timeInfo() const { return timeInfo_; }

    EditFieldsInfo editFieldInfo() const { return values_.editFields; }
    void setEditFieldInfo(const EditFieldsInfo& info) { values_.editFields = info; }
    OwnershipBasedAccessControlForFeatures ownershipBasedAccessControlForFeatures() const {
        return values_.ownership;
    }
    void
    setOwnershipBasedAccessControlForFeatures(const OwnershipBasedAccessControlForFeatures& rules) {
        values_.ownership = rules;
    }

    bool isAllowGeometryUpdates() const { return values_.allowGeometryUpdates; }
    bool isDataVersioned() const { return values_.dataVersioned; }
    bool isHasAttachments() const { return values_.hasAttachments; }
    bool isSupportsRollbackOnFailureParameter() const { return values_.supportsRollback; }
    bool isSupportsStatistics() const { return values_.supportsStatistics; }
    bool isSupportsAdvancedQueries() const { return values_.supportsAdvancedQueries; }

private:
    void indexFields();

    struct Values {
        QString url;
        int id = -1;
        QString name;
        QString type;
        int parentLayerId = -1;
        QList<int> subLayerIds;
        QString capabilities;
        QString definitionExpression;
        GeometryType geometryType = GeometryType::Geometry;
        Envelope extent;
        bool hasZ = false;
        bool hasM = false;
        bool defaultZEnabled = false;
        double defaultZ = 0;
        bool defaultVisibility = false;
        double minScale = 0;
        double maxScale = 0;
        QList<Field> fields;
        QHash<QString, int> fieldIndexes; // by the name in lower case
        QString displayField;
        QString objectIdField;
        QString globalIdField;
        QString typeIdField;
        QMap<QString, FeatureType> subTypes;
        QList<FeatureTemplate> templates;
        QList<LayerRelationship> relationships;
        EditFieldsInfo editFields;
        OwnershipBasedAccessControlForFeatures ownership;
        bool allowGeometryUpdates = true;
        bool dataVersioned = false;
        bool hasAttachments = false;
        bool supportsRollback = false;
        bool supportsStatistics = false;
        bool supportsAdvancedQueries = false;

        static const Record<Values>& record();
    } values_;
    QPointer<DrawingInfo> drawingInfo_;
    TimeInfo* timeInfo_ = nullptr;
};

} // namespace VorlRuntimeQt

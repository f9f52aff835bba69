#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/symbols/graphics/graphic.h"

namespace VorlRuntimeQt {

// This value asks for the records that a relationship links to some features.
class QueryRelatedRecordsParameters : public Json_record<QueryRelatedRecordsParameters> {
public:
    static const Record<QueryRelatedRecordsParameters>& record();

    // The geometry precision does not count.
    bool isEmpty() const;

    QList<qint64> objectIds() const { return objectIds_; }
    void setObjectIds(const QList<qint64>& ids) { objectIds_ = ids; }
    int relationshipId() const { return relationshipId_; }
    void setRelationshipId(int id) { relationshipId_ = id; }
    QString definitionExpression() const { return expression_; }
    void setDefinitionExpression(const QString& where) { expression_ = where; }
    QString geodatabaseVersion() const { return version_; }
    void setGeodatabaseVersion(const QString& version) { version_ = version; }

    // These mean what they do in a Query.
    QStringList outFields() const { return outFields_; }
    void setOutFields(const QStringList& names) { outFields_ = names; }
    bool isReturnGeometry() const { return returnGeometry_; }
    void setReturnGeometry(bool wanted) { returnGeometry_ = wanted; }
    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }
    bool isReturnM() const { return returnM_; }
    void setReturnM(bool wanted) { returnM_ = wanted; }
    SpatialReference outSpatialReference() const { return outReference_; }
    void setOutSpatialReference(const SpatialReference& reference) { outReference_ = reference; }
    double maxAllowableOffset() const { return maxOffset_; }
    void setMaxAllowableOffset(double offset) { maxOffset_ = offset; }
    int geometryPrecision() const { return precision_; }
    void setGeometryPrecision(int places) { precision_ = places; }

    // The items of a "queryRelatedRecords" request, which are also the JSON.
    QVariantMap generateRequestParams() const { return toVariantMap(); }

private:
    QList<qint64> objectIds_;
    int relationshipId_ = -1;
    QString expression_;
    QString version_;
    QStringList outFields_;
    bool returnGeometry_ = true;
    bool returnZ_ = false;
    bool returnM_ = false;
    SpatialReference outReference_;
    double maxOffset_ = 0;
    int precision_ = -1;
};

// This value holds the records that are related to one feature. A copy has clones of the graphics.
class RelatedRecordGroup {
public:
    bool isEmpty() const { return objectId_ == -1 && graphics().isEmpty(); }
    void clear() { *this = {}; }

    // `reference` is that of the geometries that name none.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json, const SpatialReference& reference = {});
    QString toString() const;

    qint64 objectId() const { return objectId_; }

    // The graphics go when this value is destroyed, assigned to or read again, unless somebody has
    // taken them.
    QList<Graphic*> graphics() const { return graphics_.all(); }

private:
    qint64 objectId_ = -1;
    Lent_objects<Graphic> graphics_;
};

// This object is the answer to a query for related records.
class RelatedRecordSet : public Object {
    Q_OBJECT

public:
    explicit RelatedRecordSet(QObject* parent = nullptr) : Object(parent) {}

    // The copy shares the groups, and so their graphics.
    RelatedRecordSet* clone(QObject* parent = nullptr) const;

    // The spatial reference stays where the JSON has none. They throw for a symbol that the core
    // refuses.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

    QList<Field> fields() const { return fields_; }
    // As the service names it.
    QString geometryType() const { return geometryType_; }
    SpatialReference spatialReference() const { return reference_; }
    QList<RelatedRecordGroup> relatedRecordGroups() const { return groups_; }

private:
    QList<Field> fields_;
    QString geometryType_;
    SpatialReference reference_;
    QList<RelatedRecordGroup> groups_;
};

} // namespace VorlRuntimeQt

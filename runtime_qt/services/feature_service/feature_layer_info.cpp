#include "runtime_qt/services/feature_service/feature_layer_info.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

const Record<FeatureLayerInfo::Values>& FeatureLayerInfo::Values::record() {
    using Row = Record<Values>::Row;
    static const Record<Values> rows{
        Row("id", &Values::id),
        Row("name", &Values::name),
        Row("type", &Values::type),
        // The service's list of its layers tells these two, and a layer's own description may not.
        Row("parentLayerId", &Values::parentLayerId).keeps(),
        Row("subLayerIds", &Values::subLayerIds).keeps(),
        Row("capabilities", &Values::capabilities),
        Row("definitionExpression", &Values::definitionExpression),
        Row("geometryType", &Values::geometryType, Service_json::Geometry_type_codec()),
        Row("extent", &Values::extent, Service_json::Envelope_codec()).keeps_if_empty(),
        Row("hasZ", &Values::hasZ),
        Row("hasM", &Values::hasM),
        Row("enableZDefaults", &Values::defaultZEnabled),
        Row("zDefault", &Values::defaultZ),
        Row("defaultVisibility", &Values::defaultVisibility),
        Row("minScale", &Values::minScale),
        Row("maxScale", &Values::maxScale),
        Row("fields", &Values::fields),
        Row("displayField", &Values::displayField),
        Row("objectIdField", &Values::objectIdField),
        Row("globalIdField", &Values::globalIdField),
        Row("typeIdField", &Values::typeIdField),
        Row("templates", &Values::templates),
        Row("relationships", &Values::relationships),
        Row("editFieldsInfo", &Values::editFields).keeps_if_empty(),
        Row("ownershipBasedAccessControlForFeatures", &Values::ownership).keeps_if_empty(),
        Row("allowGeometryUpdates", &Values::allowGeometryUpdates).keeps(),
        Row("dataVersioned", &Values::dataVersioned),
        Row("hasAttachments", &Values::hasAttachments),
        Row("supportsRollbackOnFailureParameter", &Values::supportsRollback),
        Row("supportsStatistics", &Values::supportsStatistics),
        Row("supportsAdvancedQueries", &Values::supportsAdvancedQueries),
    };
    return rows;
}

FeatureLayerInfo* FeatureLayerInfo::clone(QObject* parent) const {
    auto* const copy = new FeatureLayerInfo(parent);
    copy->values_ = values_;
    // The domains that these lend must not be shared.
    copy->values_.fields.detach();
    copy->values_.subTypes.detach();
    copy->drawingInfo_ = drawingInfo_ ? drawingInfo_->clone(copy) : nullptr;
    copy->timeInfo_ = timeInfo_ ? timeInfo_->clone(copy) : nullptr;
    return copy;
}

void FeatureLayerInfo::fromJson(const QString& json, const QString& url) {
    fromVariantMap(Service_json::parse(json), url);
}

void FeatureLayerInfo::fromVariantMap(const QVariantMap& json, const QString& url) {
    if (!url.isEmpty())
        values_.url = url;
    Values::record().read(values_, json);
    indexFields();
    values_.subTypes.clear();
    setSubTypes(Service_json::read_list<FeatureType>(json["types"]));

    if (const QVariantMap drawing = json["drawingInfo"].toMap(); !drawing.isEmpty()) {
        drawingInfo_ = new DrawingInfo(this);
        drawingInfo_->fromVariantMap(drawing);
    }
    if (const QVariantMap time = json["timeInfo"].toMap(); !time.isEmpty()) {
        timeInfo_ = new TimeInfo(this);
        timeInfo_->fromVariantMap(time);
    }
}

void FeatureLayerInfo::indexFields() {
    values_.fieldIndexes.clear();
    for (int i = 0; i < values_.fields.size(); ++i) {
        const Field& field = values_.fields.at(i);
        values_.fieldIndexes[field.name().toLower()] = i;
        if (field.fieldType() == FieldTypeObjectId)
            values_.objectIdField = field.name();
    }
    for (QString* const name : {&values_.displayField, &values_.objectIdField,
                                &values_.globalIdField, &values_.typeIdField}) {
        if (const int index = values_.fieldIndexes.value(name->toLower(), -1); index >= 0)
            *name = values_.fields.at(index).name();
    }
}

Field FeatureLayerInfo::field(const QString& name) const {
    return values_.fields.value(values_.fieldIndexes.value(name.toLower(), -1));
}

void FeatureLayerInfo::setSubTypes(const QList<FeatureType>& types) {
    for (const FeatureType& type : types)
        values_.subTypes.insert(type.featureTypeId(), type);
}

Renderer* FeatureLayerInfo::renderer() const {
    return drawingInfo_ ? drawingInfo_->renderer() : nullptr;
}

void FeatureLayerInfo::setRenderer(Renderer* renderer) {
    if (drawingInfo_)
        drawingInfo_->setRenderer(renderer);
}

} // namespace VorlRuntimeQt

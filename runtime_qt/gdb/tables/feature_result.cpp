/*
 * Wraps the answer to a query in one object, whatever it came from: features, records of
 * statistics, rows of a table or a service's reply. Each way of creating it ends in an iterator
 * that is a child of the result. For a reply, the fields are read before the features, which need
 * the name of the id field.
 */
#include "runtime_qt/gdb/tables/feature_result.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"

namespace VorlRuntimeQt {

FeatureResult::FeatureResult(FeatureIterator* iterator, QObject* parent)
    : Object(parent), iterator_(iterator) {
    // From here on the iterator is deleted together with the result.
    if (iterator)
        iterator->setParent(this);
}

FeatureResult* FeatureResult::create(const QList<Feature*>& features, QObject* parent) {
    return new FeatureResult(new FeatureQueryIterator(features), parent);
}

FeatureResult* FeatureResult::create(const QList<QVariantMap>& records, QObject* parent) {
    return new FeatureResult(new AggregateFeatureIterator(records), parent);
}

FeatureResult* FeatureResult::create(FeatureTable* table, const QList<qint64>& objectIds,
                                     QObject* parent) {
    // The cast also gives null for a null table, so the call below cannot meet one.
    const bool readable = qobject_cast<GeodatabaseFeatureTable*>(table);
    return new FeatureResult(readable ? table->features(objectIds) : nullptr, parent);
}

FeatureResult* FeatureResult::create(const QString& json, int maxFeatures, QObject* parent) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    return create(map, maxFeatures, parent);
}

FeatureResult* FeatureResult::create(const QVariantMap& json, int maxFeatures, QObject* parent) {
    // If reading throws, this deletes the result, and with it the features made so far, which are
    // its children.
    auto result = std::make_unique<FeatureResult>(parent);
    result->displayFieldName_ = json["displayFieldName"].toString();
    for (const QVariant& element : json["fields"].toList()) {
        Field field;
        field.fromVariantMap(element.toMap());
        result->fields_.append(field);
        if (field.fieldType() == FieldTypeObjectId)
            result->objectIdFieldName_ = field.name();
    }
    // A name that the reply states itself wins over that of a field of the id type.
    if (const QString name = json["objectIdFieldName"].toString(); !name.isEmpty())
        result->objectIdFieldName_ = name;

    const auto reference = SpatialReference::fromVariantMap(json["spatialReference"].toMap());
    QList<Feature*> features;
    for (const QVariant& element : json["features"].toList()) {
        const QVariantMap values = element.toMap();
        // The size never equals a negative limit, so -1 takes all features, while 0 takes none.
        if (values.isEmpty() || features.size() == maxFeatures)
            continue;
        features.append(new Feature(result.get()));
        features.last()->fromVariantMap(values, reference, result->objectIdFieldName_);
    }
    for (const QVariant& id : json["objectIds"].toList()) {
        features.append(new Feature(result.get()));
        features.last()->setUniqueId(id.toLongLong());
    }
    result->iterator_ = new FeatureQueryIterator(features, result.get());
    return result.release();
}

FeatureResultType FeatureResult::featureResultType() const {
    // The cast relies on both enumerations using the same numbers, such as 2 for a geodatabase's
    // table. A new kind needs the same number in each.
    return iterator_ ? FeatureResultType(iterator_->iteratorType()) : FeatureResultType::NoType;
}

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/gdb/tables/feature_iterator.h"

namespace VorlRuntimeQt {

enum class FeatureResultType {
    NoType = 0,
    FeatureQuery = 1,
    GeodatabaseFeatureTableQuery = 2,
    AggregateFeatureQuery = 3,
};

// A feature result is the answer to a query: an iterator, and the fields of what that gives.
class FeatureResult : public Object {
    Q_OBJECT

public:
    // Without an iterator.
    explicit FeatureResult(QObject* parent = nullptr) : Object(parent) {}

    // Takes over the iterator, which may be null.
    FeatureResult(FeatureIterator* iterator, QObject* parent);

    // The features stay their owner's.
    static FeatureResult* create(const QList<Feature*>& features, QObject* parent = nullptr);
    static FeatureResult* create(const QList<QVariantMap>& records, QObject* parent = nullptr);

    // Over those of the ids that the table has; without an iterator unless it is a geodatabase's.
    static FeatureResult* create(FeatureTable* table, const QList<qint64>& objectIds,
                                 QObject* parent = nullptr);

    // Of a service's reply, whose features it owns: at most `maxFeatures` of them unless that is
    // negative, and then one without values for each of the "objectIds".
    static FeatureResult* create(const QString& json, int maxFeatures, QObject* parent = nullptr);
    static FeatureResult* create(const QVariantMap& json, int maxFeatures,
                                 QObject* parent = nullptr);

    FeatureResultType featureResultType() const;
    qint64 featureCount() const { return iterator_ ? iterator_->size() : 0; }
    FeatureIterator* iterator() const { return iterator_; }

    QList<Field> fields() const { return fields_; }
    void setFields(const QList<Field>& fields) { fields_ = fields; }
    QString displayFieldName() const { return displayFieldName_; }
    void setDisplayFieldName(const QString& name) { displayFieldName_ = name; }
    QString objectIdFieldName() const { return objectIdFieldName_; }
    void setObjectIdFieldName(const QString& name) { objectIdFieldName_ = name; }

private:
    FeatureIterator* iterator_ = nullptr;
    QList<Field> fields_;
    QString displayFieldName_;
    QString objectIdFieldName_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/services/schema/field.h"
#include "runtime_qt/symbols/graphics/feature.h"

#include <QPointer>

namespace VorlRuntimeQt {

class FeatureTable;

enum class FeatureIteratorType {
    NoType = 0,
    FeatureQuery = 1,
    GeodatabaseFeatureTable = 2,
    AggregateFeature = 3,
};

// A feature iterator is the way through the answer to a query. This base has no elements.
class FeatureIterator : public Object {
    Q_OBJECT

public:
    explicit FeatureIterator(QObject* parent = nullptr) : Object(parent) {}

    virtual FeatureIteratorType iteratorType() const { return FeatureIteratorType::NoType; }
    virtual qint64 size() const { return 0; }

    // The cursor stands between two elements, and starts before the first.
    bool hasNext() const { return position_ < size(); }
    bool hasPrevious() const { return position_ > 0; }
    void toFront() { position_ = 0; }
    void toBack() { position_ = int(size()); }

protected:
    mutable int position_ = 0;
};

// An aggregate iterator walks records of statistics. Past either end it gives the empty map.
class AggregateFeatureIterator : public FeatureIterator {
    Q_OBJECT

public:
    explicit AggregateFeatureIterator(QObject* parent = nullptr) : FeatureIterator(parent) {}
    explicit AggregateFeatureIterator(const QList<QVariantMap>& records, QObject* parent = nullptr)
        : FeatureIterator(parent), records_(records) {}

    FeatureIteratorType iteratorType() const override {
        return FeatureIteratorType::AggregateFeature;
    }
    qint64 size() const override { return records_.size(); }

    QVariantMap next() const { return hasNext() ? records_[position_++] : QVariantMap(); }
    QVariantMap previous() const { return hasPrevious() ? records_[--position_] : QVariantMap(); }
    QVariantMap peekNext() const { return records_.value(position_); }
    QVariantMap peekPrevious() const { return records_.value(position_ - 1); }

private:
    const QList<QVariantMap> records_;
};

// A query iterator walks features that stay their owner's. It gives null past either end, and for a
// feature that was deleted.
class FeatureQueryIterator : public FeatureIterator {
    Q_OBJECT

public:
    explicit FeatureQueryIterator(QObject* parent = nullptr) : FeatureIterator(parent) {}
    explicit FeatureQueryIterator(const QList<Feature*>& features, QObject* parent = nullptr)
        : FeatureIterator(parent), features_(features.begin(), features.end()) {}

    FeatureIteratorType iteratorType() const override { return FeatureIteratorType::FeatureQuery; }
    qint64 size() const override { return qint64(features_.size()); }

    virtual Feature* next() const { return hasNext() ? featureAt(position_++) : nullptr; }
    virtual Feature* previous() const { return hasPrevious() ? featureAt(--position_) : nullptr; }
    virtual Feature* peekNext() const { return hasNext() ? featureAt(position_) : nullptr; }
    virtual Feature* peekPrevious() const {
        return hasPrevious() ? featureAt(position_ - 1) : nullptr;
    }

protected:
    virtual Feature* featureAt(int index) const { return features_[std::size_t(index)]; }

private:
    const std::vector<QPointer<Feature>> features_;
};

// A table iterator knows some rows of a table by their ids. Only a derived class can read them:
// this one warns, and gives null.
class FeatureTableIterator : public FeatureQueryIterator {
    Q_OBJECT

public:
    explicit FeatureTableIterator(QObject* parent = nullptr);

    // Keeps the ids that the table has, in the table's order.
    FeatureTableIterator(FeatureTable* table, const QList<qint64>& ids, QObject* parent = nullptr);
    ~FeatureTableIterator() override;

    FeatureIteratorType iteratorType() const override;
    qint64 size() const override { return ids_.size(); }

    Feature* next() const override;
    Feature* previous() const override;
    Feature* peekNext() const override;
    Feature* peekPrevious() const override;

    // Null once the table is gone.
    FeatureTable* featureTable() const;
    QList<qint64> featureIds() const { return ids_; }

protected:
    QList<qint64> ids_;

private:
    const QPointer<FeatureTable> table_;
};

} // namespace VorlRuntimeQt

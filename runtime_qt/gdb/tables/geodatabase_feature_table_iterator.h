#pragma once

#include "runtime_qt/gdb/tables/feature_iterator.h"
#include "runtime_qt/gdb/tables/row_reader.h"

namespace VorlRuntimeQt {

class GeodatabaseFeatureTable;

// This iterator reads the features of a geodatabase's table as it reaches them.
//
// Every step gives a new GeodatabaseFeature without a parent, which the caller deletes. It gives
// null for a row that was deleted meanwhile or cannot be read, and once the table is gone.
class GeodatabaseFeatureTableIterator : public FeatureTableIterator {
    Q_OBJECT

public:
    explicit GeodatabaseFeatureTableIterator(QObject* parent = nullptr)
        : FeatureTableIterator(parent) {}

    // Over those of the ids that the table has. No fields stand for all.
    GeodatabaseFeatureTableIterator(GeodatabaseFeatureTable* table, const QList<qint64>& ids,
                                    QObject* parent = nullptr)
        : GeodatabaseFeatureTableIterator(table, ids, {}, parent) {}
    GeodatabaseFeatureTableIterator(GeodatabaseFeatureTable* table, const QList<qint64>& ids,
                                    const QList<Field>& fields, QObject* parent = nullptr);

    // Over the ids that a query has found, in their order, and over its distinct rows.
    static GeodatabaseFeatureTableIterator* overFoundIds(GeodatabaseFeatureTable* table,
                                                         const QList<qint64>& ids,
                                                         const QList<Field>& fields);
    static GeodatabaseFeatureTableIterator* overRows(GeodatabaseFeatureTable* table,
                                                     std::vector<Table_row> rows);

    // Unless it is empty, the geometries are projected to it.
    void setOutputSpatialReference(const SpatialReference& reference) { output_ = reference; }

    FeatureIteratorType iteratorType() const override {
        return FeatureIteratorType::GeodatabaseFeatureTable;
    }
    qint64 size() const override { return ids_.size() + qint64(distinctRows_.size()); }

    Feature* next() const override { return FeatureQueryIterator::next(); }
    Feature* previous() const override { return FeatureQueryIterator::previous(); }
    Feature* peekNext() const override { return FeatureQueryIterator::peekNext(); }
    Feature* peekPrevious() const override { return FeatureQueryIterator::peekPrevious(); }

protected:
    Feature* featureAt(int index) const override;

private:
    Unread_row takeRow(int index) const;
    void readAhead(int index, int count) const;

    Row_reader reader_;
    SpatialReference output_;
    std::vector<Table_row> distinctRows_;

    // The rows from `aheadIndex_` on: their places in `ahead_`, the next one last. They are good
    // until any edit is made.
    mutable Read_rows ahead_;
    mutable std::vector<std::size_t> order_;
    mutable int aheadIndex_ = 0;
    mutable int aheadCount_ = 4;
    mutable std::uint64_t aheadEdits_ = 0;
};

} // namespace VorlRuntimeQt

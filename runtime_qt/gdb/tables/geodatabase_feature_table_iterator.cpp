#include "runtime_qt/gdb/tables/geodatabase_feature_table_iterator.h"

#include "core/map_renderer/renderers/graphic.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/geometry_engine.h"

namespace VorlRuntimeQt {

GeodatabaseFeatureTableIterator::GeodatabaseFeatureTableIterator(GeodatabaseFeatureTable* table,
                                                                 const QList<qint64>& ids,
                                                                 const QList<Field>& fields,
                                                                 QObject* parent)
    : FeatureTableIterator(table, ids, parent) {
    if (table)
        reader_ = table->rowReader().restricted_to(fields);
}

GeodatabaseFeatureTableIterator* GeodatabaseFeatureTableIterator::overFoundIds(
    GeodatabaseFeatureTable* table, const QList<qint64>& ids, const QList<Field>& fields) {
    auto* const iterator = new GeodatabaseFeatureTableIterator(table, {}, fields);
    iterator->ids_ = ids;
    return iterator;
}

GeodatabaseFeatureTableIterator*
GeodatabaseFeatureTableIterator::overRows(GeodatabaseFeatureTable* table,
                                          std::vector<Table_row> rows) {
    auto* const iterator = new GeodatabaseFeatureTableIterator(table, QList<qint64>());
    iterator->distinctRows_ = std::move(rows);
    return iterator;
}

Feature* GeodatabaseFeatureTableIterator::featureAt(int index) const {
    auto* const table = static_cast<GeodatabaseFeatureTable*>(featureTable());
    if (!table)
        return nullptr;
    Table_row row = takeRow(index);
    if (!row.values)
        return nullptr;
    auto* const feature = new GeodatabaseFeature(std::move(row.values), row.id, *table);
    if (!output_.isEmpty() && feature->geometry().isValid())
        logging_failure("Cannot project the feature", [&] {
            feature->setGeometry(GeometryEngine::project(feature->geometry(), output_));
            feature->noteStored();
        });
    return feature;
}

Table_row GeodatabaseFeatureTableIterator::takeRow(int index) const {
    if (!distinctRows_.empty()) {
        const Table_row& row = distinctRows_[std::size_t(index)];
        return {row.id, row.values->clone()};
    }
    // Reading ahead pays only while the caller walks forward and edits nothing.
    constexpr int largestBlock = 500;
    const std::uint64_t edits = Core_renderer::Shared_database::get_edit_count();
    const bool undisturbed = index == aheadIndex_ && edits == aheadEdits_;
    if (!undisturbed || ahead_.empty()) {
        aheadCount_ = undisturbed ? std::min(2 * aheadCount_, largestBlock) : 1;
        aheadEdits_ = edits;
        readAhead(index, std::min(aheadCount_, ids_.size() - index));
    }
    Table_row row = std::move(ahead_.back());
    ahead_.pop_back();
    aheadIndex_ = index + 1;
    return row;
}

void GeodatabaseFeatureTableIterator::readAhead(int index, int count) const {
    const std::vector<std::int64_t> ids(ids_.begin() + index, ids_.begin() + index + count);
    std::vector<Table_row> rows;
    const bool read = logging_failure("Cannot read a feature", [&] { rows = reader_.read(ids); });
    if (count == 1) {
        ahead_ = {rows.empty() ? Table_row() : std::move(rows.front())};
        return;
    }
    // A row that is damaged, gone or renumbered by an upload is found out when it is read alone.
    if (!read || rows.size() != ids.size())
        return readAhead(index, aheadCount_ = 1);
    if (std::ranges::equal(rows, ids, {}, &Table_row::id)) {
        std::ranges::reverse(rows);
        ahead_ = std::move(rows);
        return;
    }
    std::ranges::sort(rows, {}, &Table_row::id);
    ahead_.clear();
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        const auto row = std::ranges::lower_bound(rows, *id, {}, &Table_row::id);
        if (row == rows.end() || row->id != *id)
            return readAhead(index, aheadCount_ = 1);
        ahead_.push_back(std::move(*row));
    }
}

} // namespace VorlRuntimeQt

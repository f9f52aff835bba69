/*
 * Produces features of a geodatabase table one index at a time, either from rows already in memory
 * or by reading rows for a list of ids. In the second case takeRow hands out rows from a block
 * that readAhead fills, and order_ holds the places still to be handed out, next one last. These
 * const methods change that shared block, so the cost of a call depends on the one before it:
 * consecutive indexes share reads, while a jump or an edit starts again with one row.
 */
#include "runtime_qt/gdb/tables/geodatabase_feature_table_iterator.h"

#include "core/map_renderer/renderers/graphic.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <numeric>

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
    // Without a source the id list stays empty, so the caller gets an iterator with nothing to
    // walk instead of a null pointer.
    if (iterator->reader_.source())
        iterator->ids_ = ids;
    else
        qWarning("The rows that were found cannot be read: their file has been closed.");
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
    GeodatabaseFeature* feature = nullptr;
    if (!distinctRows_.empty()) {
        const Table_row& row = distinctRows_[std::size_t(index)];
        // Cloned because the row stays in distinctRows_, where the same index may be asked for
        // again.
        feature = new GeodatabaseFeature(row.values->clone(), row.id, *table);
    } else if (Unread_row row = reader_.source() ? takeRow(index) : Unread_row()) {
        feature = new GeodatabaseFeature(std::move(row), *table);
    } else {
        return nullptr;
    }
    if (!output_.isEmpty() && feature->geometry().isValid())
        logging_failure("Cannot project the feature", [&] {
            feature->setGeometry(
                Engine_frame::in_one_piece(GeometryEngine::project(feature->geometry(), output_)));
            feature->noteStored();
        });
    return feature;
}

Unread_row GeodatabaseFeatureTableIterator::takeRow(int index) const {
    // Reading ahead pays only while the caller walks forward and edits nothing.
    constexpr int largestBlock = 500;
    // Taken before the read, so an edit made during it also changes the count and discards the
    // block on the next call.
    const std::uint64_t edits = Core_renderer::Shared_database::get_edit_count();
    const bool undisturbed = index == aheadIndex_ && edits == aheadEdits_;
    if (!undisturbed || order_.empty()) {
        // Walking forward reads blocks of 1, 2, 4 and so on to 256, then 500; the caller trims the
        // last one to the ids left.
        aheadCount_ = undisturbed ? std::min(2 * aheadCount_, largestBlock) : 1;
        aheadEdits_ = edits;
        readAhead(index, std::min(aheadCount_, ids_.size() - index));
    }
    aheadIndex_ = index + 1;
    if (order_.empty())
        return {};
    const std::size_t place = order_.back();
    order_.pop_back();
    return ahead_.take(place);
}

void GeodatabaseFeatureTableIterator::readAhead(int index, int count) const {
    const std::vector<std::int64_t> ids(ids_.begin() + index, ids_.begin() + index + count);
    ahead_ = {};
    const bool read = logging_failure("Cannot read a feature", [&] { ahead_ = reader_.scan(ids); });
    const std::vector<std::int64_t>& found = ahead_.ids();
    order_.resize(found.size());
    // Filled backwards, so three rows give 2, 1, 0 and pop_back hands out place 0 first.
    std::iota(order_.rbegin(), order_.rend(), 0);
    if (count == 1) {
        order_.assign(found.empty() ? 0 : 1, 0);
        return;
    }
    // A row that is damaged, gone or renumbered by an upload is found out when it is read alone.
    if (!read || found.size() != ids.size())
        return readAhead(index, aheadCount_ = 1);
    if (found == ids)
        return;
    const auto idAt = [&](std::size_t place) { return found[place]; };
    std::vector<std::size_t> sorted = std::move(order_);
    std::ranges::sort(sorted, {}, idAt);
    order_.clear();
    // Ids 7, 3, 5 found as 3, 5, 7 push places 1, 0, 2, which pop as 7, 3, 5.
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        const auto place = std::ranges::lower_bound(sorted, *id, {}, idAt);
        if (place == sorted.end() || idAt(*place) != *id)
            return readAhead(index, aheadCount_ = 1);
        order_.push_back(*place);
    }
}

} // namespace VorlRuntimeQt

/*
 * Implements what all kinds of table share. Setting the data source also renews what depends on
 * it: the reason for missing data, the listener to edits and the spatial reference. The extent and
 * the count are read from the source again at each call.
 */
#include "runtime_qt/gdb/tables/feature_table.h"

#include "core/map_renderer/feature_cache/extent_across_edge.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

#include <QDebug>
#include <QMetaMethod>

namespace VorlRuntimeQt {

void FeatureTable::setDataSource(Data_source_ptr source) {
    source_ = std::move(source);
    whyMissing_.clear();
    const auto cache = source_ ? source_->get_cache() : nullptr;
    editListener_ = cache
                        ? listenToEdits(cache->get_shared_database(), this, [this] { tellEdits(); })
                        : nullptr;
    // The cast gives null for a source without shapes, whose table then has an empty reference.
    const auto* shapes = dynamic_cast<const Core_cache::Feature_source*>(source_.get());
    reference_ = shapes ? SpatialReference(shapes->get_spatial_reference()) : SpatialReference();
}

void FeatureTable::setMissing(const QString& reason) {
    whyMissing_ = reason;
    // An empty reason only clears the former one, without a signal.
    if (!reason.isEmpty())
        emit missed(reason);
}

QString FeatureTable::toString() const {
    return "FeatureTable [getTableName()=" + tableName() + ']';
}

Envelope FeatureTable::extent() const {
    const auto* shapes = dynamic_cast<const Core_cache::Feature_source*>(source_.get());
    if (!shapes)
        return {};
    Envelope::Box box;
    shapes->get_replica_envelope().query_envelope(box);
    // The shapes are measured only if the replica has no area of its own.
    if (box.is_empty())
        logging_failure("Cannot read the extent", [&] {
            shapes->get_extent().query_envelope(box);
            box = Core_renderer::extent_across_edge(*shapes, box);
        });
    return {box, reference_};
}

qint64 FeatureTable::numberOfFeatures() const {
    // Stays -1 without a source, or if counting throws, so that 0 always means an empty table.
    qint64 count = -1;
    if (source_)
        logging_failure("Cannot count the features", [&] { count = source_->get_row_count(); });
    return count;
}

void FeatureTable::refuseEdit(const QString& reason) {
    if (isSignalConnected(QMetaMethod::fromSignal(&FeatureTable::editRefused)))
        emit editRefused(reason);
    else
        qWarning().noquote() << reason;
}

} // namespace VorlRuntimeQt

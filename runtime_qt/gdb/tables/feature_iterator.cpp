/*
 * Looks up once, on construction, which of the wanted ids a table has, and keeps these for a
 * derived class to read. The steps through the rows only warn and give null here, and leave the
 * cursor where it is.
 */
#include "runtime_qt/gdb/tables/feature_iterator.h"

#include "core/map_renderer/feature_cache/data_source.h"
#include "runtime_qt/gdb/tables/feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"

namespace VorlRuntimeQt {

namespace {

Feature* warn_of_plain_iterator(const char* operation) {
    // Gives null so that each step can warn and answer in one statement.
    qWarning("In FeatureTableIterator::%s()", operation);
    return nullptr;
}

} // namespace

FeatureTableIterator::FeatureTableIterator(QObject* parent) : FeatureQueryIterator(parent) {}

FeatureTableIterator::FeatureTableIterator(FeatureTable* table, const QList<qint64>& ids,
                                           QObject* parent)
    : FeatureQueryIterator(parent), table_(table) {
    // Without a table, its data or any id, the list stays empty and the size is 0.
    if (!table || !table->dataSource() || ids.isEmpty())
        return;
    const Core_cache::Data_source& source = *table->dataSource();
    logging_failure("Cannot look up the features", [&] {
        const Core_gdb::Query_filter filter(
            Core_cache::quote_identifier(source.get_oid_field_name()),
            source.get_row_id_where_clause(Geodatabase_table_util::core_ids(ids)));
        // Takes the ids from the rows that were found, so one without a row drops out: of 3 and 9,
        // in a table without 9, only 3 stays.
        for (auto rows = source.query(filter); rows.next();)
            ids_.append(rows.get_id());
    });
}

FeatureTableIterator::~FeatureTableIterator() = default;

FeatureIteratorType FeatureTableIterator::iteratorType() const {
    warn_of_plain_iterator("iteratorType");
    return FeatureIteratorType::NoType;
}

Feature* FeatureTableIterator::next() const {
    return warn_of_plain_iterator("next");
}

Feature* FeatureTableIterator::previous() const {
    return warn_of_plain_iterator("previous");
}

Feature* FeatureTableIterator::peekNext() const {
    return warn_of_plain_iterator("peekNext");
}

Feature* FeatureTableIterator::peekPrevious() const {
    return warn_of_plain_iterator("peekPrevious");
}

FeatureTable* FeatureTableIterator::featureTable() const {
    return table_;
}

} // namespace VorlRuntimeQt

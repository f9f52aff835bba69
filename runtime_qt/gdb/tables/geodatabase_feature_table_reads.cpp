// How a GeodatabaseFeatureTable reads features and answers queries.

#include "core/common/sqlite_exceptions.h"
#include "core/map_renderer/feature_cache/data_source.h"
#include "core/sqlite_rs/handles/work_limit.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/gdb/tables/patient_reading.h"
#include "runtime_qt/tasks/query/related_records.h"

#include <QMetaMethod>

namespace VorlRuntimeQt {

namespace {

using Table_iterator = GeodatabaseFeatureTableIterator;

// Gives back the reference it was given, so the argument has to outlive the use of the result. In
// a job, the exception reaches the job's error handler.
const Data_source_ptr& initialized(const Data_source_ptr& source) {
    if (!source)
        throw Job_failure("The feature table is not initialized");
    return source;
}

// While no stop is requested, an SQLite error passes on with its own type, so `once_unlocked` can
// still recognize a busy file and try again. After a stop request, any SQLite error becomes the
// message about closing. That also ends the retries, as `once_unlocked` only repeats after a
// `Sqlite_busy_exception`.
auto until_closed(const std::stop_token& stop, const auto& read) {
    try {
        const Vorl_runtimecore::Sqlite_rs::Work_limit limit(stop);
        return read();
    } catch (const Vorl_runtimecore::Common::Sqlite_exception&) {
        if (!stop.stop_requested())
            throw;
        throw Job_failure("The geodatabase was closed before the query had ended.");
    }
}

// Takes its arguments by value, since it may run on a pool thread after the caller has returned. A
// default stop token, as `queryIdsAndWait` passes, never requests a stop.
QList<qint64> find_ids(Data_source_ptr source, Query query, std::stop_token stop) {
    return until_closed(
        stop, [&] { return Geodatabase_table_util::query_ids(query, initialized(source)); });
}

// With all fields, the object id among them, every row is distinct anyway.
bool asks_for_distinct_rows(const Query& query) {
    // Ids alone need no distinct rows, and no out fields mean all of them, as in `filterFields`.
    return query.isReturnDistinctValues() && !query.isReturnIdsOnly() &&
           !query.outFields().isEmpty() && !query.outFields().contains("*");
}

// Does not check the source itself: `findFeatures` has already done so before it starts this.
Geodatabase_table_util::Aggregates find_aggregates(Data_source_ptr source, Query query,
                                                   std::stop_token stop) {
    return until_closed(stop,
                        [&] { return Geodatabase_table_util::query_aggregate(query, source); });
}

std::vector<Table_row> find_distinct_rows(Row_reader reader, Query query, std::stop_token stop) {
    // The filter is built from the reader's own source, so that the query and the reading of its
    // rows always concern the same table.
    return until_closed(stop, [&] {
        return reader.read(Geodatabase_table_util::create_query_filter(*reader.source(), query));
    });
}

QMap<qint64, QList<qint64>> find_related_ids(Data_source_ptr source, Data_source_ptr related,
                                             int relationship, QList<qint64> ids, QString where,
                                             std::stop_token stop) {
    // The condition stands in parentheses so that it stays one term even with an OR in it. The
    // line break ends a trailing SQL comment: `A = 1 -- x` becomes `(A = 1 -- x`, then `)` on a
    // line of its own, which would otherwise be part of the comment.
    const Core_gdb::Query_filter filter(
        Core_cache::quote_identifier(related->get_oid_field_name()),
        where.trimmed().isEmpty() ? "" : '(' + where.toStdString() + "\n)");
    return until_closed(stop, [&] {
        // Only the connection for edits knows the ids that an upload has changed.
        const bool provisional = std::ranges::any_of(ids, [](qint64 id) { return id < 0; });
        // A single negative id sends the whole request through `lock_table`; otherwise the reading
        // connection is enough.
        const Core_renderer::Source_table table =
            provisional ? source->lock_table() : source->read_table();
        Core_gdb::Cursor pairs =
            table->get_related(relationship, Geodatabase_table_util::core_ids(ids), filter);
        // The column is looked up once, before the first row, and then read anew for each row. Its
        // name is qualified with the table, since the related table may call its object id the
        // same.
        const auto given = pairs[source->get_table_name() + '.' + source->get_oid_field_name()];
        QMap<qint64, QList<qint64>> groups;
        // The pairs (7, 1), (7, 4) and (9, 2) give 7: [1, 4] and 9: [2]. A given id without
        // related rows gets no entry at all, not an empty one.
        while (pairs.next())
            groups[given.as<std::int64_t>()].append(pairs[0].as<std::int64_t>());
        return groups;
    });
}

// `get_rows` points to the member function of the core's table that opens the wanted cursor, so
// one loop serves inserted, changed and deleted rows. Without a source the list is empty.
QList<qint64> changed_ids(const Data_source_ptr& source, const auto get_rows) {
    QList<qint64> ids;
    if (!source)
        return ids;
    const Core_renderer::Source_table table = source->read_table();
    for (Core_gdb::Difference_cursor rows = ((*table).*get_rows)({}, {}, false); rows.next();)
        ids.append(rows[source->get_oid_field_name()].as<std::int64_t>());
    return ids;
}

} // namespace

// The feature becomes a child of the table, unlike those that an iterator gives. A failed read is
// only logged; `rows` then stays empty, so the caller gets null just as for an id that the table
// lacks. An empty `fields` reads all columns.
GeodatabaseFeature* GeodatabaseFeatureTable::feature(qint64 id, const QList<Field>& fields) const {
    if (id == -1 || !isInitialized())
        return nullptr;
    std::vector<Table_row> rows;
    logging_failure("Cannot read the feature", [&] {
        rows = reader_.restricted_to(fields).read(std::array{std::int64_t(id)});
    });
    if (rows.empty())
        return nullptr;
    auto* const self = const_cast<GeodatabaseFeatureTable*>(this);
    auto* const feature = new GeodatabaseFeature(rows[0].values, rows[0].id, *self);
    feature->setParent(self);
    return feature;
}

// The iterator is a child of the table and lives as long as it, unless the caller deletes it
// sooner.
Table_iterator* GeodatabaseFeatureTable::features(const QList<qint64>& ids) const {
    auto* const self = const_cast<GeodatabaseFeatureTable*>(this);
    return new Table_iterator(self, ids, self);
}

bool GeodatabaseFeatureTable::checkFeatureExists(qint64 id) const {
    // The iterator keeps only ids that the table has, so it has a next one exactly if this id
    // exists. The pointer deletes it at once; otherwise every check would leave a child behind.
    return std::unique_ptr<Table_iterator>(features({id}))->hasNext();
}

// A receiver may delete the table.
void GeodatabaseFeatureTable::failQuery(const QString& error,
                                        void (GeodatabaseFeatureTable::*signal)(const QString&),
                                        const std::function<void()>& complete) {
    // Each emit may run receivers at once, so the pointer is asked again before each further step.
    // `complete` uses the table as well and must not run without it. `reason` is a local copy,
    // which outlives the table.
    const QPointer<QObject> alive(this);
    const QString reason = isInitialized() ? error : reasonWithoutData(error);
    emit queryError(reason);
    if (alive)
        emit(this->*signal)(reason);
    if (alive)
        complete();
}

void GeodatabaseFeatureTable::failIds(const ServiceError& error) {
    // The completion signal follows the errors with an empty list, so a receiver that only waits
    // for the end is not left waiting.
    failQuery(error.message(), &FeatureTable::queryIdsError, [this] { emit queryIdsComplete({}); });
}

void GeodatabaseFeatureTable::queryIds(const Query& query) {
    // `for_the_pool` runs here, on the caller's thread, to which the objects that the query points
    // to belong. A missing source is not checked here: `find_ids` throws on the pool, and the
    // failure arrives through `failIds`.
    jobs_.start(once_unlocked(&find_ids, dataSource(),
                              Geodatabase_table_util::for_the_pool(query, *info_),
                              queries_.get_token()),
                &FeatureTable::queryIdsComplete, &GeodatabaseFeatureTable::failIds);
}

// Runs on the calling thread, without the retries that `queryIds` makes while the file is locked.
// It emits the same signals as the asynchronous query, before it returns.
QList<qint64> GeodatabaseFeatureTable::queryIdsAndWait(const Query& query) {
    QList<qint64> ids;
    try {
        ids = find_ids(dataSource(), Geodatabase_table_util::for_the_pool(query, *info_), {});
    } catch (const std::exception&) {
        // This has already emitted `queryIdsComplete` with an empty list, so the return below must
        // not emit it again.
        failIds(error_of_current_exception());
        return {};
    }
    emit queryIdsComplete(ids);
    return ids;
}

void GeodatabaseFeatureTable::queryFeatures(const Query& query) {
    // The result goes to the receiver as a bare pointer. With no receiver connected nobody could
    // delete it, so that is done here.
    const auto complete = [this](FeatureResult* result) {
        if (isSignalConnected(QMetaMethod::fromSignal(&FeatureTable::queryFeaturesComplete)))
            emit queryFeaturesComplete(result);
        else
            delete result;
    };
    jobs_.start(findFeatures(Geodatabase_table_util::for_the_pool(query, *info_)), complete,
                [this](const ServiceError& error) {
                    failQuery(error.message(), &FeatureTable::queryFeaturesError,
                              [this] { emit queryFeaturesComplete(nullptr); });
                });
}

// The query is taken by value because this coroutine goes on after its caller has returned. It
// takes one of three ways: statistics are computed by the database, distinct rows are read at
// once, and otherwise only ids are sought, whose rows the iterator reads later.
Job<std::unique_ptr<FeatureResult>> GeodatabaseFeatureTable::findFeatures(Query query) {
    const Data_source_ptr source = initialized(dataSource());
    if (!query.outStatistics().isEmpty()) {
        const auto found =
            co_await once_unlocked(&find_aggregates, source, query, queries_.get_token());
        QList<Field> columns;
        // Statistics have columns of their own, so the fields come from the answer and not from
        // the table.
        for (const auto& [name, type] : found.columns)
            columns.append(Field(name, {}, Geodatabase_table_util::type_to_string(type), nullptr));
        std::unique_ptr<FeatureResult> result(FeatureResult::create(found.records));
        result->setFields(columns);
        co_return result;
    }
    const QList<Field> wanted = filterFields(query.outFields());
    Table_iterator* iterator = nullptr;
    if (asks_for_distinct_rows(query)) {
        // The unrestricted reader will do, since its `scan` leaves out the columns that the query
        // did not select. These rows are complete once read, so unlike ids they do not depend on
        // the source staying the same.
        auto rows =
            co_await once_unlocked(&find_distinct_rows, reader_, query, queries_.get_token());
        iterator = Table_iterator::overRows(this, std::move(rows));
    } else {
        const QList<qint64> ids =
            co_await once_unlocked(&find_ids, source, query, queries_.get_token());
        if (dataSource() != source) // these ids would be those of another file, or of none
            throw Job_failure("The table was closed before it had answered.");
        iterator = Table_iterator::overFoundIds(this, ids, wanted);
    }
    co_return resultOver(iterator, wanted, query.outSpatialReference());
}

// Keeps the order of the table, not that of `names`, and drops unknown names without an error.
// With the fields A, B and C, the names C, X and A give A and C. Letter case counts.
QList<Field> GeodatabaseFeatureTable::filterFields(const QStringList& names) const {
    if (names.isEmpty() || names.contains("*"))
        return fields();
    QList<Field> named;
    std::ranges::copy_if(fields(), std::back_inserter(named),
                         [&](const Field& field) { return names.contains(field.name()); });
    return named;
}

// The output reference is set before anyone can ask the iterator for a feature. The names of the
// display and id fields are this table's, so `queryRelated` calls this on the related table.
std::unique_ptr<FeatureResult>
GeodatabaseFeatureTable::resultOver(Table_iterator* iterator, const QList<Field>& fields,
                                    const SpatialReference& output) const {
    iterator->setOutputSpatialReference(output);
    auto result = std::make_unique<FeatureResult>(iterator, nullptr);
    result->setFields(fields);
    result->setDisplayFieldName(displayField());
    result->setObjectIdFieldName(objectIdField());
    return result;
}

// An unknown id gives a default relationship, which is empty and has no related table. Callers can
// therefore ask it for its table without a check.
Relationship GeodatabaseFeatureTable::relationship(int id) const {
    const auto found = std::ranges::find(relationships_, id, &Relationship::relationshipId);
    return found == relationships_.end() ? Relationship() : *found;
}

void GeodatabaseFeatureTable::queryRelated(const QueryRelatedRecordsParameters& parameters) {
    const auto complete = [this, parameters](const Related_ids& groups) {
        // Looked up only now that the ids have arrived, as the related table may have gone in the
        // meantime. Then, or with no receiver to own the results, none are made.
        GeodatabaseFeatureTable* const related =
            relationship(parameters.relationshipId()).relatedTable();
        const bool wanted = related && isSignalConnected(QMetaMethod::fromSignal(
                                           &GeodatabaseFeatureTable::queryRelatedComplete));
        QMap<qint64, FeatureResult*> results;
        for (auto group = groups.begin(); wanted && group != groups.end(); ++group) {
            // Gives one result for each given id that has related rows. The receiver of the signal
            // has to delete them, as `release` gives up their ownership.
            auto result = related->resultOver(Table_iterator::overFoundIds(related, *group, {}),
                                              related->fields(), parameters.outSpatialReference());
            results.insert(group.key(), result.release());
        }
        emit queryRelatedComplete(results);
    };
    jobs_.start(findRelated(parameters), complete, [this](const ServiceError& error) {
        failQuery(error.message(), &GeodatabaseFeatureTable::queryRelatedError,
                  [this] { emit queryRelatedComplete({}); });
    });
}

Job<GeodatabaseFeatureTable::Related_ids>
GeodatabaseFeatureTable::findRelated(QueryRelatedRecordsParameters parameters) {
    if (!isInitialized())
        throw Job_failure("Feature table not initialized.");
    // A copy, so that it stays valid in the coroutine whatever becomes of `relationships_`.
    const Relationship wanted = relationship(parameters.relationshipId());
    if (wanted.isEmpty())
        throw Job_failure("Relationship ID does not exist.");
    if (!wanted.relatedTable()) // it was not taken offline
        co_return Related_ids();
    // Both sources are fetched before the work is handed over, so the pool thread touches no table
    // object.
    co_return co_await once_unlocked(&find_related_ids, dataSource(),
                                     wanted.relatedTable()->dataSource(), wanted.relationshipId(),
                                     parameters.objectIds(), parameters.definitionExpression(),
                                     queries_.get_token());
}

// Gives null, not an empty iterator, when there is nothing to go over; callers must check. The ids
// are collected now, so rows added later are not in it.
Table_iterator* GeodatabaseFeatureTable::addedFeatures() const {
    const QList<qint64> ids = changed_ids(dataSource(), &Core_gdb::Table::get_inserted_rows);
    return ids.isEmpty() ? nullptr : features(ids);
}

// As with `addedFeatures`, null means that there are none.
Table_iterator* GeodatabaseFeatureTable::updatedFeatures() const {
    const QList<qint64> ids = changed_ids(dataSource(), &Core_gdb::Table::get_changed_rows);
    return ids.isEmpty() ? nullptr : features(ids);
}

// Gives ids and not an iterator, since an iterator would leave out rows that the table no longer
// has.
QList<qint64> GeodatabaseFeatureTable::deletedFeatures() const {
    return changed_ids(dataSource(), &Core_gdb::Table::get_deleted_rows);
}

// The core counts the rows itself, without the list of ids that `addedFeatures` builds. This count
// and the two below are 0 before initialization.
qint64 GeodatabaseFeatureTable::addedFeaturesCount() const {
    return isInitialized() ? dataSource()->read_table()->get_inserted_rows_count() : 0;
}

qint64 GeodatabaseFeatureTable::updatedFeaturesCount() const {
    return isInitialized() ? dataSource()->read_table()->get_changed_rows_count() : 0;
}

qint64 GeodatabaseFeatureTable::deletedFeaturesCount() const {
    return isInitialized() ? dataSource()->read_table()->get_deleted_rows_count() : 0;
}

} // namespace VorlRuntimeQt

/*
 * Keeps each dataset in an SQLite table of its own and the traces of deleted rows in a shared
 * table, `deleted`, stamping both with generations so that a reader can ask for what changed after
 * a given one. Edits run inside `change`, which advances `m_generation` before any stamp is
 * derived from it. `put` merges, converts and checks a row before `write` stores it; `remove`
 * erases the descendants before the row itself. Reads of live rows go through `visit`, which turns
 * columns back into variants and stored JSON back into a geometry.
 */
#include "testing/feature_service/row_store.h"

#include "core/geometry/model/geometry.h"
#include "testing/feature_service/feature_service.h"
#include "testing/feature_service/shapes.h"

#include <QUuid>

namespace Testing::Service {
namespace {

namespace Sqlite_rs = Vorl_runtimecore::Sqlite_rs;

constexpr int badValueCode = 1001;
constexpr int noParentCode = 1002;

bool holdsGuid(const Column& column) {
    return column.type == Value_type::guid || column.type == Value_type::global_id;
}

// The value as the column holds it.
QVariant converted(const Column& column, const QVariant& value) {
    // Null passes for a column of any type, so this is also how a caller clears a value.
    if (!value.isValid() || value.userType() == QMetaType::Nullptr)
        return {};
    if (column.type == Value_type::blob)
        return value.toByteArray();
    if (column.type == Value_type::string)
        return value.toString();
    // Guids get one spelling, upper case in braces, because `deleted` compares them case by case
    // while the dataset tables do not. Text that is no guid, the empty one included, fails. For
    // the remaining types `fits` starts out false and `toLongLong` sets it: "12" becomes 12, "12a"
    // throws.
    bool fits = holdsGuid(column) && !QUuid(value.toString()).isNull();
    const QVariant result = holdsGuid(column)
                                ? QVariant(QUuid(value.toString()).toString().toUpper())
                                : QVariant(value.toLongLong(&fits));
    if (!fits)
        throw Failure(badValueCode, column.name + " cannot be " + value.toString());
    return result;
}

// Picks the SQLite type by the variant's own type, not by the column's. Doubles come from the
// envelope, and whatever is left is bound as a 64-bit integer.
void bindVariant(Sqlite_rs::Statement& statement, int index, const QVariant& value) {
    if (!value.isValid()) {
        statement.bind(index, nullptr);
    } else if (value.type() == QVariant::ByteArray) {
        const QByteArray bytes = value.toByteArray();
        statement.bind(index, std::as_bytes(std::span(bytes.data(), std::size_t(bytes.size()))));
    } else if (value.type() == QVariant::String) {
        statement.bind(index, value.toString().toStdString());
    } else if (value.type() == QVariant::Double) {
        statement.bind(index, value.toDouble());
    } else {
        statement.bind(index, value.toLongLong());
    }
}

} // namespace

QVariant variantOf(Sqlite_rs::Value value) {
    if (value.is_null())
        return {};
    if (value.is_number())
        return value.is_integer() ? QVariant(qint64(value.integer())) : QVariant(value.real());
    if (value.is_text())
        return QString::fromStdString(std::string(value.text()));
    // The bytes are copied, as SQLite's memory for a column does not outlast the next step of the
    // statement.
    const Sqlite_rs::Bytes blob = value.blob();
    return QByteArray(reinterpret_cast<const char*>(blob.data()), int(blob.size()));
}

RowStore::RowStore(const std::string& path) : m_sql(path, Sqlite_rs::Connection::Access::create) {
    // Without syncing and with the journal in memory, writes are quick, but a crash of the machine
    // may leave the file damaged. The tables are created unconditionally, so the file must not
    // have them yet. The primary key leaves one trace for each global id of a dataset, which the
    // `replace` statements below rely on.
    m_sql.execute("pragma synchronous = off; pragma journal_mode = memory;"
                  "create table deleted (dataset, id, globalId, _changed,"
                  " primary key (dataset, globalId))");
    for (const Dataset& dataset : datasets()) {
        // The blobs come last, so that nothing else lies behind them.
        QString sql = "create table %1 (_born, _changed, _shape, _xmin, _ymin, _xmax, _ymax";
        for (const Column& column : dataset.columns) {
            // An integer primary key is SQLite's rowid under another name, so other methods can
            // say `rowid` for any dataset. With autoincrement, the id of a deleted row is not
            // given out again, and a trace cannot point to a newer row.
            sql += ", " + column.name +
                   (column.type == Value_type::object_id ? " integer primary key autoincrement"
                    : holdsGuid(column)                  ? " text collate nocase"
                    : column.type == Value_type::string  ? " text"
                    : column.type == Value_type::blob    ? " blob"
                                                         : " integer");
        }
        sql += "); create index %1_changes on %1 (_changed); create unique index %1_ids on %1 (" +
               dataset.globalIdColumn() + ");";
        if (!dataset.parentKey.isEmpty())
            sql += "create index %1_parents on %1 (" + dataset.parentKey + ")";
        m_sql.execute(sql.arg(dataset.name).toStdString());
    }
}

QString RowStore::equals(const QString& column, QString value) {
    // Quotes are doubled to stay inside the literal: O'Neil becomes 'O''Neil'.
    return column + " = '" + value.replace('\'', "''") + '\'';
}

QString RowStore::meets(const QVariant& shape, int wkid) {
    const Shape area = shapeOf(shape, wkid, serviceWkid);
    // Without an area the condition is plain false, and no row matches.
    if (!area)
        return "0";
    const auto box = area->get_envelope_2D();
    // 17 significant digits bring a double back unchanged, so boxes that just touch still meet: a
    // row from x = 10 to 20 matches an area from 0 to 10. Rows without a shape have null bounds
    // and do not match.
    const auto text = [](double value) { return QString::number(value, 'g', 17); };
    return QString("_xmax >= %1 and _ymax >= %2 and _xmin <= %3 and _ymin <= %4")
        .arg(text(box.xmin), text(box.ymin), text(box.xmax), text(box.ymax));
}

void RowStore::visit(const Dataset& dataset, const Selection& selection, const Visitor& visitor) {
    QStringList names;
    for (const Column& column : dataset.columns) {
        if (selection.withBlobs || column.type != Value_type::blob)
            names.append(column.name);
    }
    const QString order = selection.order.isEmpty() ? "" : " order by " + selection.order;
    // `_shape` is selected after the named columns, which puts it at index `names.size()` below. A
    // limit of -1 means no limit to SQLite.
    const QString sql = "select " + names.join(',') + ", _shape from " + dataset.name + " where (" +
                        selection.condition + ')' + order + " limit ?";
    for (auto found = m_sql.query(sql.toStdString(), selection.limit); found.step();) {
        Row row;
        for (int i = 0; i < names.size(); ++i)
            row[names[i]] = variantOf(found[i]);
        // A row without a shape gets no "geometry" key at all, rather than a null one.
        if (!found[names.size()].is_null())
            row["geometry"] = parseJson(variantOf(found[names.size()]).toString());
        visitor(row);
    }
}

QList<Row> RowStore::rows(const Dataset& dataset, const Selection& selection) {
    QList<Row> found;
    visit(dataset, selection, [&](const Row& row) { found.append(row); });
    return found;
}

std::optional<Row> RowStore::find(const Dataset& dataset, const QString& condition) {
    const QList<Row> found = rows(dataset, {.condition = condition, .limit = 1});
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

QList<qint64> RowStore::ids(const Dataset& dataset, const QString& condition) {
    const QString sql =
        "select rowid from " + dataset.name + " where (" + condition + ") order by 1";
    QList<qint64> all;
    for (auto found = m_sql.prepare(sql.toStdString()); found.step();)
        all.append(found[0].integer());
    return all;
}

void RowStore::visitDeleted(const Dataset& dataset, const QString& condition,
                            const Visitor& visitor) {
    // The condition is joined on without parentheses, so one with an `or` at its top level must
    // bring its own; otherwise traces of other datasets would match.
    const QString sql = "select id, globalId from deleted where dataset = ? and " + condition;
    for (auto found = m_sql.query(sql.toStdString(), dataset.name.toStdString()); found.step();)
        visitor({{dataset.idColumn(), variantOf(found[0])},
                 {dataset.globalIdColumn(), variantOf(found[1])}});
}

qint64 RowStore::change(const std::function<void()>& edits) {
    Sqlite_rs::Savepoint transaction(m_sql);
    // Each change takes two numbers. The first one goes from 1 to 3: the edits themselves are
    // stamped 2, their consequences 3, and 2 is returned. Someone who leaves out generation 2 as
    // their own thus still sees the consequences. If `edits` throws, the number stays advanced and
    // is skipped.
    m_generation += 2;
    edits();
    transaction.release();
    return m_generation - 1;
}

Row RowStore::put(const Dataset& dataset, const Row& values, Author author, int wkid) {
    const QString& key = dataset.globalIdColumn();
    const QString given = values.value(key).toString();
    const QString globalId =
        given.isEmpty() ? newGlobalId() : converted(dataset.columns[1], given).toString();
    // A known global id brings in the stored row with its object id, and that id is what later
    // makes `write` update instead of insert.
    Row row = given.isEmpty() ? Row() : find(dataset, equals(key, globalId)).value_or(Row());
    row[key] = globalId;
    // The first two columns must be the object id and the global id. The former is skipped, so an
    // object id among the given values has no effect. A value that is absent keeps what is stored,
    // while one given as null replaces it.
    for (const Column& column : std::span(dataset.columns).subspan(2))
        row[column.name] = converted(column, values.value(column.name, row.value(column.name)));
    const bool moved = dataset.hasShapes() && values.contains("geometry");
    if (moved)
        row["geometry"] = values["geometry"];
    // The size is taken from the merged data, and so overrides any size that was given.
    if (dataset.isAttachments)
        row["DATA_SIZE"] = qint64(row["DATA"].toByteArray().size());

    // The refusal sees the merged row, not just the given values. It comes before the parent
    // check, so that a refused row is not marked as changed. Both checks precede `write`, which
    // keeps the stored values intact when they throw.
    checkRefusal(row, author);
    checkParent(dataset, row);
    // A geometry that was not given came from the table, and is therefore already in the service's
    // reference system.
    write(dataset, row, moved ? wkid : serviceWkid);
    return row;
}

void RowStore::checkRefusal(const Row& row, Author author) const {
    if (author == Author::Client && m_refusal && m_refusal(row))
        throw Failure(FeatureService::refusalCode, "The service refuses this row.");
}

void RowStore::checkParent(const Dataset& dataset, const Row& row) {
    const QString parent = row.value(dataset.parentKey).toString();
    const Dataset& parents = parentsOf(dataset);
    // An attachment must have a parent; other rows may do without one.
    if ((parent.isEmpty() && !dataset.isAttachments) ||
        find(parents, equals(parents.globalIdColumn(), parent)))
        return;

    // Replicas are to get the row anew as it is here, or its absence.
    const QString globalId = row[dataset.globalIdColumn()].toString();
    // The stamp is that of consequences, one above the author's own edits, so the author's replica
    // gets it too. It is written before the throw, and so the Failure has to be caught within the
    // function that `change` runs: an exception leaving that function skips the release of the
    // savepoint.
    const QString touch = "update " + dataset.name + " set _changed = ? where " +
                          equals(dataset.globalIdColumn(), globalId);
    m_sql.run(touch.toStdString(), m_generation);
    // No row was touched, so the client tried to add one. A trace without an object id tells of
    // its absence.
    if (m_sql.changes() == 0)
        m_sql.run("replace into deleted values (?, null, ?, ?)", dataset.name.toStdString(),
                  globalId.toStdString(), m_generation);
    throw Failure(noParentCode, "The " + parents.name.chopped(1).toLower() + " does not exist.");
}

void RowStore::write(const Dataset& dataset, Row& row, int wkid) {
    QVariantMap stored{{"_shape", {}}, {"_xmin", {}}, {"_ymin", {}}, {"_xmax", {}}, {"_ymax", {}}};
    if (const Shape shape = shapeOf(row.value("geometry"), wkid, serviceWkid)) {
        const auto box = shape->get_envelope_2D();
        stored = {{"_shape", QString(jsonText(jsonOf(shape, serviceWkid, serviceWkid)))},
                  {"_xmin", box.xmin},
                  {"_ymin", box.ymin},
                  {"_xmax", box.xmax},
                  {"_ymax", box.ymax}};
    }
    stored["_changed"] = m_generation - 1;
    for (const Column& column : dataset.columns)
        stored[column.name] = row.value(column.name);
    // For a new row the id column is bound as null, and SQLite assigns the number. An update
    // leaves `_born` out and so preserves it.
    const bool isNew = !row.contains(dataset.idColumn());
    if (isNew)
        stored["_born"] = m_generation - 1;

    const QString form =
        isNew ? "insert into %1 (%2) values (?%3)" : "update %1 set (%2) = (?%3) where rowid = ?";
    // The map is sorted by key, so `keys()` and the loop below yield the same order, and each
    // value meets its column.
    Sqlite_rs::Statement statement = m_sql.cached(
        form.arg(dataset.name, stored.keys().join(','), QString(",?").repeated(stored.size() - 1))
            .toStdString());
    int index = 0;
    for (const QVariant& value : stored)
        bindVariant(statement, ++index, value);
    if (!isNew)
        bindVariant(statement, ++index, row[dataset.idColumn()]);
    statement.run();
    if (!isNew)
        return;
    row[dataset.idColumn()] = qint64(m_sql.last_insert_rowid());
    // A row added under a deleted global id must lose its trace, or it would count as both present
    // and deleted.
    m_sql.cached("delete from deleted where dataset = ? and globalId = ?")
        .bind_all(dataset.name.toStdString(),
                  row[dataset.globalIdColumn()].toString().toStdString())
        .run();
}

void RowStore::remove(const Dataset& dataset, const Row& row, Author author) {
    checkRefusal(row, author);
    const QString condition =
        equals(dataset.globalIdColumn(), row[dataset.globalIdColumn()].toString());
    // The children are found through a subquery on this row, so they must go while it is still
    // there. They are not put to the refusal.
    eraseChildren(dataset, condition);
    erase(dataset, condition, m_generation - 1);
}

void RowStore::eraseChildren(const Dataset& dataset, const QString& condition) {
    for (const Dataset& child : datasets()) {
        // Datasets are compared by address, so `dataset` must be the very object that `datasets()`
        // holds, not a copy.
        if (child.parentKey.isEmpty() || &parentsOf(child) != &dataset)
            continue;
        const QString children = child.parentKey + " in (select " + dataset.globalIdColumn() +
                                 " from " + dataset.name + " where " + condition + ')';
        // Grandchildren go first for the same reason, each level nesting the condition of the one
        // above. This ends only if no dataset is its own ancestor.
        eraseChildren(child, children);
        erase(child, children, m_generation);
    }
}

void RowStore::erase(const Dataset& dataset, const QString& condition, qint64 generation) {
    const QString source = " from " + dataset.name + " where " + condition;
    const QString trace =
        "replace into deleted select ?, rowid, " + dataset.globalIdColumn() + ", ?" + source;
    // The trace is copied from the rows themselves, hence before they are deleted. If nothing
    // matches, both statements do nothing.
    m_sql.run(trace.toStdString(), dataset.name.toStdString(), generation);
    m_sql.run(("delete" + source).toStdString());
}

} // namespace Testing::Service

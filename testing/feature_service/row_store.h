#pragma once

#include "core/sqlite_rs/handles/connection.h"
#include "testing/feature_service/datasets.h"

namespace Testing::Service {

// A RowStore holds the service's rows and the traces of deleted ones, each with the generation in
// which it changed last. Conditions are SQL; besides the columns they may name `_born` and
// `_changed`, the row's first and last generation.
class RowStore {
public:
    using Visitor = std::function<void(const Row&)>;
    using Refusal = std::function<bool(const Row&)>;

    // Only a client's edits can be refused on request.
    enum class Author { Service, Client };

    struct Selection {
        QString condition = "1";
        QString order = {};
        int limit = -1;
        bool withBlobs = true;
    };

    explicit RowStore(const std::string& path);

    // The conditions that a text column has this value, and that the envelope of a row's shape
    // meets that of `shape`.
    static QString equals(const QString& column, QString value);
    static QString meets(const QVariant& shape, int wkid);

    void visit(const Dataset& dataset, const Selection& selection, const Visitor& visitor);
    QList<Row> rows(const Dataset& dataset, const Selection& selection);
    std::optional<Row> find(const Dataset& dataset, const QString& condition);
    QList<qint64> ids(const Dataset& dataset, const QString& condition);

    // The rows have only their two ids, and the condition only `_changed`.
    void visitDeleted(const Dataset& dataset, const QString& condition, const Visitor& visitor);

    qint64 generation() const { return m_generation; }
    void setRefusal(Refusal refusal) { m_refusal = std::move(refusal); }

    // Runs edits as one transaction, and returns their generation. What follows from them, unknown
    // to their author, gets the next.
    qint64 change(const std::function<void()>& edits);

    // These are for `change` to run. When they throw a Failure, the rows are as they were. `put`
    // adds a row, or changes the given values of the one with that global id, and returns it.
    Row put(const Dataset& dataset, const Row& values, Author author, int wkid = serviceWkid);
    void remove(const Dataset& dataset, const Row& row, Author author);

private:
    void checkParent(const Dataset& dataset, const Row& row);
    void eraseChildren(const Dataset& dataset, const QString& condition);
    void checkRefusal(const Row& row, Author author) const;
    void write(const Dataset& dataset, Row& row, int wkid);
    void erase(const Dataset& dataset, const QString& condition, qint64 generation);

    Vorl_runtimecore::Sqlite_rs::Connection m_sql;
    qint64 m_generation = 1;
    Refusal m_refusal;
};

// A value of SQLite's as it stands; NULL is an invalid variant.
QVariant variantOf(Vorl_runtimecore::Sqlite_rs::Value value);

} // namespace Testing::Service

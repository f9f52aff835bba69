/*
 * Shows SQL lists of row ids held in memory, through a table-valued function with the list's
 * number as its argument. One map of lists is shared by the SQLite tables that read it and the
 * Sqlite_selection objects that fill it. A Sqlite_selection claims a number, puts its ids under it
 * and gives the text for the SQL; a scan looks the number up when it starts, so ids must be bound
 * before the first step.
 */
#include "core/geodatabase/sql/selection.h"

#include "core/sqlite_rs/handles/virtual_table.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

const std::string selection_function = "gdb_selection";
constexpr int selection_number_column = 1;

class Selection_cursor final : public Sqlite_rs::Virtual_cursor {
public:
    explicit Selection_cursor(const Selection_lists& lists) : lists_(lists) {}

    // Holding the shared pointer keeps the list alive if it is replaced or erased during the scan.
    // A number that is unknown, or claimed but not yet bound, gives a null list and so no rows.
    void filter(int, std::string_view, Sqlite_rs::Arguments arguments) override {
        number_ = arguments[0].integer();
        const auto list = lists_.find(number_);
        ids_ = list == lists_.end() ? nullptr : list->second;
        position_ = 0;
    }

    void next() override { ++position_; }
    bool at_end() const override { return !ids_ || position_ >= ids_->size(); }
    // The position, not the id, so rows stay distinct even if an id is listed twice.
    std::int64_t rowid() const override { return std::int64_t(position_); }

    void column(int column, Sqlite_rs::Result result) override {
        result.set(column == selection_number_column ? number_ : (*ids_)[position_]);
    }

private:
    const Selection_lists& lists_;
    Selection_lists::mapped_type ids_;
    std::int64_t number_ = 0;
    std::size_t position_ = 0;
};

class Selection_table final : public Sqlite_rs::Virtual_table {
public:
    explicit Selection_table(std::shared_ptr<Selection_lists> lists) : lists_(std::move(lists)) {}

    std::string declaration() const override {
        // SQLite takes a function's arguments as values for the hidden columns: gdb_selection(3)
        // means number = 3.
        return "CREATE TABLE x(value INTEGER, number HIDDEN)";
    }

    void best_index(sqlite3_index_info& info) override {
        for (int i = 0; i < info.nConstraint; ++i) {
            const auto& constraint = info.aConstraint[i];
            if (constraint.usable && constraint.iColumn == selection_number_column &&
                constraint.op == SQLITE_INDEX_CONSTRAINT_EQ) {
                // The number becomes arguments[0] of filter, and SQLite need not compare it again.
                info.aConstraintUsage[i] = {.argvIndex = 1, .omit = 1};
                info.estimatedCost = 10;
                info.estimatedRows = 10;
                return;
            }
        }
        Sqlite_rs::check_result(SQLITE_CONSTRAINT, nullptr); // no plan without the number
    }

    std::unique_ptr<Sqlite_rs::Virtual_cursor> open() override {
        return std::make_unique<Selection_cursor>(*lists_);
    }

private:
    std::shared_ptr<Selection_lists> lists_;
};

} // namespace

std::shared_ptr<Selection_lists> register_selections(Sqlite_rs::Connection& connection) {
    auto lists = std::make_shared<Selection_lists>();
    Sqlite_rs::create_table_function(connection, selection_function, [lists](const auto&, bool) {
        return std::make_unique<Selection_table>(lists);
    });
    return lists;
}

Sqlite_selection::Sqlite_selection(std::shared_ptr<Selection_lists> lists)
    : lists_(std::move(lists)) {
    // Claims the lowest free number: with 0 and 1 taken, it gets 2.
    while (!lists_->try_emplace(number_).second)
        ++number_;
}

Sqlite_selection::~Sqlite_selection() {
    lists_->erase(number_);
}

std::string Sqlite_selection::get_name() const {
    return selection_function + '(' + std::to_string(number_) + ')';
}

void Sqlite_selection::bind_rows(std::span<const std::int64_t> ids) {
    (*lists_)[number_] = std::make_shared<std::vector<std::int64_t>>(ids.begin(), ids.end());
}

} // namespace Vorl_runtimecore::Geodatabase

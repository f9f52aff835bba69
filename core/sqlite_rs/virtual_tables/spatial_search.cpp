/*
 * Answers a spatial search through a virtual table that holds no data of its own: a join gives it
 * a table and a shape, and it gives back the rowids of candidate rows. SQLite first calls
 * best_index, which records the terms it was given as bits of a plan number. The filter method of
 * the cursor decodes the same bits, finds the geometry column and starts an inner query, whose
 * rows are then handed on one by one. Both sides depend on the order of Search_term, which must
 * also be the order of the declared columns.
 */
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/handles/virtual_table.h"
#include "core/sqlite_rs/virtual_tables/modules.h"

#include <sqlite3.h>

#include <array>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// The columns of a GeoPackage's table; a geodatabase's lacks the first. A plan has the bit of each
// one that is given, and their values arrive in this order.
enum Search_term { column_term, database_term, table_term, shape_term, term_count };

bool is_geometry_type(std::string_view type, bool in_geopackage) {
    return in_geopackage ? is_geopackage_geometry_type(type) : same_name(type, "geometryblob");
}

// The registered column of a table, or the first one that a view shows.
Geometry_column searched_column(GlobalFuncInfo& info, const std::string& database,
                                const std::string& table,
                                const std::optional<std::string>& column) {
    if (const auto found = find_geometry_column(info, database, table, column))
        return *found;
    // A view is not registered itself, so its result columns are traced back to the tables they
    // come from. The statement is only prepared for this and no row is read.
    const Statement view = info.connection().prepare("SELECT * FROM " + qualified(database, table));
    for (int i = 0; i < view.column_count(); ++i) {
        const char* const type = sqlite3_column_decltype(view.handle(), i);
        const char* const origin = sqlite3_column_table_name(view.handle(), i);
        // SQLite gives null for the type or the origin of a column that is an expression, which
        // therefore cannot be searched.
        if (!type || !origin || !is_geometry_type(type, info.is_geopackage))
            continue;
        if (const auto found = find_geometry_column(info, database, origin, column))
            return *found;
    }
    throw Function_error(table + " has no registered geometry column");
}

class Search_cursor final : public Virtual_cursor {
public:
    explicit Search_cursor(GlobalFuncInfo& info) : info_(info) {}

    void filter(int plan, std::string_view, Arguments arguments) override {
        // A cursor may be filtered again, as for each outer row of a join. Dropping the old query
        // and starting at the end lets the early returns below mean "no rows".
        rows_ = {};
        at_end_ = true;
        // SQLite sets the plan number to 0 beforehand, and best_index leaves it so when a required
        // term is missing.
        if (plan == 0)
            return;
        std::array<std::optional<std::string>, shape_term> names{std::nullopt, default_database,
                                                                 ""};
        int given = 0;
        // The arguments are packed without gaps. With plan 13 (bits 0, 2 and 3) the column is
        // argument 0, the table argument 1 and the shape argument 2, while the database keeps its
        // default.
        for (int term = 0; term < shape_term; ++term) {
            if (!(plan >> term & 1))
                continue;
            // A name that is not text, NULL included, finds no rows instead of raising an error.
            if (!arguments[given].is_text())
                return;
            names[term] = arguments[given++].text();
        }
        Extent box;
        if (!arguments[given].is_blob() ||
            info_.extent_of(arguments[given].blob(), *names[database_term], box) != Status::success)
            return;
        start_(
            searched_column(info_, *names[database_term], *names[table_term], names[column_term]),
            box);
    }

    void next() override { at_end_ = !rows_.step(); }
    bool at_end() const override { return at_end_; }
    void column(int, Result) override {}
    std::int64_t rowid() const override { return rows_[0].integer(); }

private:
    void start_(const Geometry_column& column, const Extent& shape) {
        Connection& db = info_.connection();
        // Without an index every row is a candidate, even for an empty shape, so this test stands
        // before the one for emptiness.
        if (!column.is_indexed) {
            rows_ = db.prepare("SELECT _ROWID_ FROM " + qualified(column.database, column.table));
        } else if (shape.is_empty()) {
            return;
        } else {
            const Extent box = db_expand_envelope_for_rtree(shape);
            // Two boxes overlap if each begins before the other ends, which is why the maxima are
            // bound to the minimum columns. Boxes that only touch count too: a row from 0 to 5 is
            // found by a box from 5 to 9.
            rows_ = db.query(std::string("SELECT ") + column.index_key() + " FROM " +
                                 qualified(column.database, column.index_table()) +
                                 " WHERE minx <= ? AND maxx >= ? AND miny <= ? AND maxy >= ?",
                             box.xmax, box.xmin, box.ymax, box.ymin);
        }
        // Steps to the first row, or to the end if there is none, as SQLite expects after
        // filtering.
        next();
    }

    GlobalFuncInfo& info_;
    Statement rows_;
    bool at_end_ = true;
};

class Search_table final : public Virtual_table {
public:
    // The first term is also the distance between a column number and its term: column 0 is term 0
    // in a GeoPackage, but term 1 in a geodatabase.
    Search_table(Shared_info info, Search_term first_term)
        : info_(std::move(info)), first_term_(first_term) {}

    std::string declaration() const override {
        return first_term_ == column_term
                   ? "CREATE TABLE st_gpvtspindex_interface (f_geometry_column clob,f_database "
                     "clob,"
                     "f_table_name clob,filter_shape blob)"
                   : "CREATE TABLE st_vtspindex_interface (f_database clob,f_table_name clob,"
                     "filter_shape geometryblob)";
    }

    void best_index(sqlite3_index_info& index) override {
        std::array<int, term_count> constraints{};
        int plan = 0;
        for (int i = 0; i < index.nConstraint; ++i) {
            const auto& constraint = index.aConstraint[i];
            // Column -1 is the rowid, which would otherwise be taken for a neighbouring term or
            // index before the array.
            if (constraint.usable && constraint.op == SQLITE_INDEX_CONSTRAINT_EQ &&
                constraint.iColumn >= 0) {
                constraints[constraint.iColumn + first_term_] = i;
                plan |= 1 << (constraint.iColumn + first_term_);
            }
        }
        // The shape is always needed, and a GeoPackage needs the column as well: 8 | 1 = 9,
        // against 8 for a geodatabase.
        const int required = 1 << shape_term | (first_term_ == column_term) << column_term;
        if ((plan & required) != required)
            return;
        int given = 0;
        for (int term = 0; term < term_count; ++term) {
            // Argument positions count from 1 in SQLite, as 0 means not passed. The second value
            // tells SQLite not to test the term again.
            if (plan >> term & 1)
                index.aConstraintUsage[constraints[term]] = {++given, true};
        }
        // The cost grows a millionfold for each term that is not given: 10 for a geodatabase with
        // all three, 1e7 with two. This draws the planner to the join order that supplies the most
        // terms.
        index.idxNum = plan;
        // The columns read as NULL, so a join must not leave a term to be tested afterwards.
        index.estimatedCost = 10 * std::pow(1e6, term_count - first_term_ - given);
    }

    std::unique_ptr<Virtual_cursor> open() override {
        return std::make_unique<Search_cursor>(*info_);
    }

private:
    const Shared_info info_;
    const Search_term first_term_;
};

void create_search_module(const Shared_info& info, const std::string& name,
                          Search_term first_term) {
    // The lambda keeps its own copy of the shared info, since it runs after this function has
    // returned.
    create_module(info->connection(), name, [=](const std::vector<std::string>&, bool) {
        return std::make_unique<Search_table>(info, first_term);
    });
}

} // namespace

void register_geodatabase_search(const Shared_info& info) {
    create_search_module(info, "VTSpIndex", database_term);
}

void register_geopackage_search(const Shared_info& info) {
    // The module has to exist before the statement that creates a table with it.
    create_search_module(info, "GPVTSpIndex", column_term);
    info->connection().run(
        "CREATE VIRTUAL TABLE IF NOT EXISTS temp.st_gpvtspindex_interface USING GPVTSpIndex ()");
}

} // namespace Vorl_runtimecore::Sqlite_rs

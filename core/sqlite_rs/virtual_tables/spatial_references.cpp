/*
 * Presents the engine's coordinate systems and the users' stored references as one virtual table.
 * For a query, best_index turns the equality conditions into one of four plans, and a cursor's
 * filter then looks up engine systems by code and prepares a query on the stored rows. The cursor
 * gives the engine's matches first and then steps through that query. Writes go to the stored
 * table alone, and first_user_srid is the border between the srids of the two sources.
 */
#include "core/geometry/references/spatial_reference.h"
#include "core/sqlite_rs/functions/engine_systems.h"
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/handles/virtual_table.h"
#include "core/sqlite_rs/virtual_tables/modules.h"

#include <sqlite3.h>

#include <array>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// The stored table and the declaration of the virtual one share this text, so their columns agree
// in order. AUTOINCREMENT keeps the srid of a deleted reference from being given out again.
constexpr char reference_columns[] =
    " (srid INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT, auth_name TEXT(256), auth_srid INT32,"
    " srtext TEXT(2048), falsex FLOAT64 NOT NULL, falsey FLOAT64 NOT NULL,"
    " xyunits FLOAT64 NOT NULL, falsez FLOAT64 DEFAULT 0.0, zunits FLOAT64 DEFAULT 1.0,"
    " falsem FLOAT64 DEFAULT 0.0, munits FLOAT64 DEFAULT 1.0, xycluster_tol FLOAT64,"
    " zcluster_tol FLOAT64, mcluster_tol FLOAT64, object_flags INT32 DEFAULT 1)";

// All but the srid, and their values with the defaults that a virtual table does not get.
constexpr char written_columns[] =
    "auth_name, auth_srid, srtext, falsex, falsey, xyunits, falsez, zunits, falsem, munits,"
    " xycluster_tol, zcluster_tol, mcluster_tol, object_flags";
// The parentheses let this text follow VALUES in an INSERT and the equals sign in an UPDATE that
// sets a list of columns.
constexpr char written_values[] =
    "(?, ?, ?, ?, ?, ?, ifnull(?, 0.0), ifnull(?, 1.0), ifnull(?, 0.0), ifnull(?, 1.0), ?, ?, ?,"
    " ifnull(?, 1))";

// These are positions in reference_columns: falsex is 4 and object_flags 14, and 4 to 13 are the
// ten values from numbers_.
enum Reference_column {
    srid_column,
    auth_name_column,
    auth_srid_column,
    srtext_column,
    first_number_column,
    flags_column = 14,
};

enum Reference_plan { scan_plan, srid_plan, authority_plan, text_plan };

constexpr int engine_object_flags = 589952;

// A Reference_cursor gives the matching systems of the engine first, and then the stored rows.
class Reference_cursor final : public Virtual_cursor {
public:
    Reference_cursor(Connection& db, std::string store) : db_(db), store_(std::move(store)) {}

    // A value of the wrong type, such as a text for the srid, fits no branch, so the cursor starts
    // at its end.
    void filter(int plan, std::string_view, Arguments arguments) override {
        codes_ = {};
        system_.reset();
        stored_ = {};
        if (plan == scan_plan) {
            codes_ = engine_codes();
            select_stored_("1");
        } else if (plan == srid_plan && arguments[0].is_integer()) {
            find_srid_(arguments[0].integer());
        } else if (plan == authority_plan && arguments[0].is_text() && arguments[1].is_integer()) {
            find_authority_(arguments[0].text(), arguments[1].integer());
        } else if (plan == text_plan && arguments[0].is_text() && !arguments[0].text().empty()) {
            find_text_(std::string(arguments[0].text()));
        }
        // An engine system found by a lookup is already the current row. Otherwise next moves to
        // the first match, as the stored query has not been stepped yet.
        if (!system_)
            next();
    }

    void next() override {
        // The last clause of the loop runs after a successful load too, so a code is gone from
        // codes_ once its system is current. Codes whose system lacks PE_STATUS_CODE are passed
        // over.
        for (system_.reset(); !system_ && !codes_.empty(); codes_ = codes_.subspan(1))
            load_(codes_.front(), PE_STATUS_CODE);
        if (!system_ && stored_ && !stored_.step())
            stored_ = {};
    }

    bool at_end() const override { return !system_ && !stored_; }
    std::int64_t rowid() const override { return system_ ? srid_ : stored_[srid_column].integer(); }

    void column(int column, Result result) override {
        if (!system_)
            return result.set(stored_[column]);
        switch (column) {
        case srid_column:
            return result.set(srid_);
        case auth_name_column:
            return result.set(system_authority(*system_));
        case auth_srid_column:
            return result.set(code_);
        case srtext_column:
            return result.set(system_text(*system_));
        case flags_column:
            return result.set(engine_object_flags);
        default:
            return result.set(numbers_().at(column - first_number_column));
        }
    }

private:
    void select_stored_(const char* condition, const auto&... values) {
        // With the srid in front of written_columns, the result columns have the same numbers as
        // those of the virtual table, so column can pass them on unchanged.
        stored_ = db_.cached(std::string("SELECT srid, ") + written_columns + " FROM " + store_ +
                             " WHERE " + condition);
        stored_.bind_all(values...);
    }

    // Makes the system of a code the current row, if its status has one of these bits.
    void load_(std::int64_t code, int statuses) {
        system_ = engine_system(code);
        if (!(pe_object_status(system_.get()) & statuses))
            system_.reset();
        srid_ = code_ = code;
        reference_.reset();
    }

    void find_srid_(std::int64_t srid) {
        if (srid >= first_user_srid)
            return select_stored_("srid = ?", srid);
        // A srid of 0 loads code 4326; the row then reports 0 as its srid, as the query asked, but
        // 4326 as auth_srid. The status test is looser than that of a scan, so a lookup can find
        // systems that a scan leaves out.
        load_(srid == 0 ? 4326 : srid, ~PE_STATUS_DONOTUSE);
        srid_ = srid;
    }

    void find_authority_(std::string_view name, std::int64_t code) {
        load_(code, PE_STATUS_CODE);
        if (system_ && !same_name(system_authority(*system_), name))
            system_.reset();
        select_stored_("auth_name = ? COLLATE nocase AND auth_srid = ?", name, code);
    }

    void find_text_(const std::string& text) {
        // The engine identifies the system that the text describes, so the srtext of the row may
        // differ from the text asked for. A text that does not parse can still match a stored row.
        if (const pe_object_ptr parsed = parse_system(text))
            load_(identify_system(*parsed), ~PE_STATUS_DONOTUSE);
        select_stored_("srtext = ? COLLATE nocase", text);
    }

    std::array<double, flags_column - first_number_column> numbers_() {
        using Geometry::Semantics;
        // The reference is made once for a row, and not at all in a scan that reads no numbers.
        // The values follow the columns from falsex on: xycluster_tol, column 11, is at 11 - 4 =
        // 7.
        if (!reference_)
            reference_ = Geometry::Spatial_reference::create(int(code_));
        const auto& grid = reference_->get_precision_descriptor();
        return {grid.false_x,
                grid.false_y,
                grid.xy_scale,
                grid.false_z,
                grid.z_scale,
                grid.false_m,
                grid.m_scale,
                reference_->get_tolerance(Semantics::POSITION),
                reference_->get_tolerance(Semantics::Z),
                reference_->get_tolerance(Semantics::M)};
    }

    Connection& db_;
    const std::string store_;
    std::span<const int> codes_; // what is left of a scan
    Statement stored_;

    pe_object_ptr system_; // while the current row is the engine's
    std::int64_t srid_ = 0;
    std::int64_t code_ = 0;
    std::shared_ptr<Geometry::Spatial_reference> reference_; // made when a number is asked for
};

class Reference_table final : public Virtual_table {
public:
    Reference_table(Shared_info info, const std::string& database, bool created)
        : info_(std::move(info)), store_(qualified(database, Tables::user_references)) {
        if (!created)
            return;
        Connection& db = info_->connection();
        db.run("CREATE TABLE IF NOT EXISTS " + store_ + reference_columns);
        // This row takes first_user_srid itself, so AUTOINCREMENT gives later references higher
        // srids, outside the engine's range. A store that already has the row keeps it as it is.
        db.run("INSERT OR IGNORE INTO " + store_ +
                   " (srid, auth_name, auth_srid, srtext, falsex, falsey, xyunits, object_flags)"
                   " VALUES (?1, 'VORL', ?1, 'UNKNOWN', ?2, ?2, 10000.0, 1)",
               first_user_srid, -450359962737.05);
    }

    std::string declaration() const override {
        return std::string("CREATE TABLE ") + Tables::references + reference_columns;
    }

    void best_index(sqlite3_index_info& index) override {
        std::array<int, first_number_column> equalities{-1, -1, -1, -1};
        for (int i = 0; i < index.nConstraint; ++i) {
            const auto& constraint = index.aConstraint[i];
            if (constraint.usable && constraint.op == SQLITE_INDEX_CONSTRAINT_EQ &&
                constraint.iColumn < first_number_column)
                equalities[std::max(constraint.iColumn, 0)] = i; // the row id is the srid
        }
        const auto choose = [&](Reference_plan plan, double cost,
                                std::initializer_list<int> columns) {
            if (std::ranges::any_of(columns, [&](int column) { return equalities[column] < 0; }))
                return false;
            // For auth_name = 'EPSG' AND auth_srid = 4326, equalities is {-1, 0, 1, -1}, and
            // filter gets the name first and the code second. The true tells SQLite that it need
            // not test the condition again, which could reject rows matched more loosely, such as
            // a name in another case.
            for (int given = 0; const int column : columns)
                index.aConstraintUsage[equalities[column]] = {++given, true};
            index.idxNum = plan;
            index.estimatedCost = cost;
            return true;
        };
        // The cheapest plan whose columns all have an equality wins. An auth_name alone fits none
        // of the lookups and becomes a scan, which SQLite filters itself.
        if (!choose(srid_plan, 1, {srid_column}) &&
            !choose(authority_plan, 13, {auth_name_column, auth_srid_column}) &&
            !choose(text_plan, 25, {srtext_column}))
            choose(scan_plan, 100000, {});
    }

    std::unique_ptr<Virtual_cursor> open() override {
        return std::make_unique<Reference_cursor>(info_->connection(), store_);
    }

    std::int64_t update(Arguments arguments) override {
        Connection& db = info_->connection();
        // SQLite passes the old row id, NULL for an insert, then the new row id and the columns. A
        // single argument means a deletion.
        const bool inserts = arguments[0].is_null();
        const std::int64_t srid = arguments[0].integer();
        if (!inserts && srid < first_user_srid)
            check_result(SQLITE_AUTH, nullptr);
        if (arguments.size() == 1) {
            db.run("DELETE FROM " + store_ + " WHERE srid = ?", srid);
            return srid;
        }
        const std::string columns = std::string(" (") + written_columns + ") ";
        Statement write =
            db.prepare(inserts ? "INSERT INTO " + store_ + columns + "VALUES " + written_values
                               : "UPDATE " + store_ + " SET" + columns + "= " + written_values +
                                     " WHERE srid = " + std::to_string(srid));
        // Column 1 is argument 3 and parameter 1, and so on up to column 14, argument 16. The srid
        // is not bound: an insert gets one from the store, and an update keeps its own.
        for (int column = auth_name_column; column <= flags_column; ++column)
            write.bind(column, arguments[2 + column]);
        write.run();
        return inserts ? db.last_insert_rowid() : srid;
    }

    void destroy() override { info_->connection().run("DROP TABLE IF EXISTS " + store_); }

private:
    const Shared_info info_;
    const std::string store_;
};

} // namespace

void register_spatial_references(const Shared_info& info) {
    create_module(info->connection(), "VSRS",
                  [info](const std::vector<std::string>& arguments, bool created) {
                      // SQLite gives the module's name, the database and the table's name in this
                      // order, so the store goes into the database of the virtual table.
                      return std::make_unique<Reference_table>(info, arguments.at(1), created);
                  });
}

} // namespace Vorl_runtimecore::Sqlite_rs

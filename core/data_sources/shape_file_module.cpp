/*
 * Lets SQLite query a shapefile as a virtual table. connect() makes a Virtual_table, which opens
 * the file and shares it with its cursors. best_index() chooses a plan and packs the comparisons
 * into a text; filter() unpacks them and asks the Shape_file for matching records, and the cursor
 * walks these or the whole file. The match function tests a row's box against the envelopes asked
 * for. The functions at the end register the module and add a shapefile to a database under the
 * same module name.
 */
#include "core/data_sources/shape_file_module.h"

#include "core/common/base64.h"
#include "core/data_sources/shape_file.h"
#include "core/geodatabase/catalog/table_ddl.h"
#include "core/geodatabase/database/database.h"
#include "core/geometry/formats/operator_vorl_shape.h"

#include <sqlite3.h>

#include <filesystem>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

constexpr int full_scan_plan = -1; // any other plan is the number of an Index

// The text is a list of base64 shape buffers with bars between them. Empty pieces, and those that
// the import gives nothing for, are left out, so the list may come back empty.
std::vector<std::shared_ptr<Geometry::Geometry>> envelopes_from_string(std::string_view text) {
    std::vector<std::shared_ptr<Geometry::Geometry>> envelopes;
    for (const std::string_view piece : Geodatabase::split_outside_quotes(text, '|')) {
        if (piece.empty())
            continue;
        const std::string buffer = Common::base64_decode(piece);
        if (auto envelope = Geometry::Operator_import_from_vorl_shape::local()->execute(
                0, Geometry::Geometry::GEOMETRY_ENVELOPE, std::as_bytes(std::span(buffer)),
                nullptr))
            envelopes.push_back(std::move(envelope));
    }
    return envelopes;
}

// From the head of a shape buffer; empty for one without a shape.
Geometry::Envelope_2D get_geometry_extent(Bytes shape) {
    const std::int32_t type = shape.size() < 4 ? 0 : little_endian<std::int32_t>(shape, 0);
    // After the 4 bytes of the type, a point has its x and y, 20 bytes in all; other shapes have
    // their box of four doubles, 36 in all. A shorter buffer counts as having no shape.
    const bool is_point = type == 1 || type == 9 || type == 11 || type == 21;
    if (type == 0 || shape.size() < (is_point ? 20 : 36))
        return {};
    const auto at = [&](std::size_t i) { return little_endian<double>(shape, 4 + 8 * i); };
    return is_point ? Geometry::Envelope_2D{at(0), at(1), at(0), at(1)}
                    : Geometry::Envelope_2D{at(0), at(1), at(2), at(3)};
}

bool can_search(Index index, unsigned char comparison) {
    using enum Constraint;
    // Constraint has SQLite's own numbers, so a cast is enough; a code outside the list equals
    // none of the names and is refused.
    const auto constraint = Constraint(comparison);
    if (index == Index::spatial)
        return constraint == match;
    return constraint == equal || constraint == greater || constraint == less_or_equal ||
           constraint == less || constraint == greater_or_equal;
}

// A Shape_cursor reads only the columns that are asked for.
class Shape_cursor final : public Sqlite_rs::Virtual_cursor {
public:
    explicit Shape_cursor(Shape_file& file) : file_(file) {}

    // The plan's text holds a Constraint for each argument, as a character.
    void filter(int plan, std::string_view comparisons, Sqlite_rs::Arguments arguments) override {
        Shape_file::Constraints constraints;
        // Only the first list of envelopes narrows the search; a second MATCH on the shape is left
        // to SQLite's own check.
        if (plan == int(Index::spatial)) {
            for (auto& envelope : envelopes_from_string(arguments[0].text()))
                constraints.emplace_back(std::move(envelope), Constraint::match);
        } else {
            for (int i = 0; i < arguments.size(); ++i) {
                // A bound that is no number is left out, which widens the search instead of
                // emptying it.
                if (arguments[i].is_number())
                    constraints.emplace_back(arguments[i].real(), Constraint(comparisons.at(i)));
            }
        }
        // SQLite may call filter() again on the same cursor, for instance in a join, so the old
        // list must go.
        records_.reset();
        if (plan != full_scan_plan)
            records_ = file_.search_index(Index(plan), constraints);
        end_ = records_ ? std::int32_t(records_->size()) : file_.get_row_count();
        // next() steps forward first, so starting at -1 lets it pass over deleted records at the
        // very start too.
        position_ = -1;
        next();
    }

    // The end is tested before the record, because record_() must not index the list beyond its
    // last entry.
    void next() override {
        do {
            ++position_;
        } while (!at_end() && file_.is_deleted(record_()));
    }

    bool at_end() const override { return position_ >= end_; }
    std::int64_t rowid() const override { return record_(); }

    void column(int column, Sqlite_rs::Result result) override {
        using Geodatabase::Value_type;
        if (column == int(Index::spatial))
            return result.set(file_.get_shape_buffer(record_()));
        const Geodatabase::Row_value value = file_.get_value(record_(), column);
        switch (value.get_type()) {
        case Value_type::null:
            return;
        case Value_type::string:
            return result.set(value.as<std::string>());
        case Value_type::float32:
            return result.set(double(value.as<float>()));
        case Value_type::float64:
            return result.set(value.as<double>());
        case Value_type::date: // a day without a time, as in a GeoPackage
            return result.set(value.as<Common::Date_time>().to_string(false).substr(0, 10));
        default:
            return result.set(value.get_integer());
        }
    }

private:
    std::int32_t record_() const { return records_ ? (*records_)[position_] : position_; }

    Shape_file& file_;
    std::optional<std::vector<std::int32_t>> records_; // nothing for all
    std::int32_t position_ = 0;
    std::int32_t end_ = 0;
};

// A Virtual_table is one shapefile as SQLite sees it.
class Virtual_table final : public Sqlite_rs::Virtual_table {
public:
    explicit Virtual_table(const std::string& path) {
        if (!file_.open(path))
            throw std::runtime_error("File not found: " + path);
    }

    // SQLite numbers the columns in this order, and those numbers come back in best_index() and
    // column(). It ignores the table name x.
    std::string declaration() const override {
        std::string columns;
        for (const auto& [name, type] : file_.get_columns())
            columns += (columns.empty() ? "" : ",") + Sqlite_rs::quote_bare_name(name) + ' ' +
                       Geodatabase::get_type_name(type);
        return "CREATE TABLE x(" + columns + ')';
    }

    bool reads_other_files() const override { return true; }

    // SQLite checks every constraint again, so a search may find too much.
    void best_index(sqlite3_index_info& info) override {
        // SQLite also offers constraints whose value is not yet known in the join order it is
        // trying; these are not usable.
        const auto serves = [&](int i, Index index) {
            const auto& constraint = info.aConstraint[i];
            return constraint.usable && constraint.iColumn == int(index) &&
                   can_search(index, constraint.op);
        };
        info.idxNum = full_scan_plan;
        for (int i = 0; i < info.nConstraint; ++i) {
            for (const Index index : {Index::record_number, Index::spatial}) {
                // The estimate starts out very large, so the first constraint served is taken and
                // a later one only if cheaper: with 1000 records, FID > 10 costs 2000 until FID =
                // 7 replaces it at 2.
                const double cost = file_.estimate_index_cost(
                    index, info.aConstraint[i].op == SQLITE_INDEX_CONSTRAINT_EQ);
                if (serves(i, index) && cost < info.estimatedCost) {
                    info.estimatedCost = cost;
                    info.idxNum = int(index);
                }
            }
        }

        // Each character stands for one argument, in the same order, while argvIndex counts from
        // 1: FID > 10 AND FID <= 20 gives the codes 4 and 8 with indexes 1 and 2. No code is 0, so
        // the text is not cut short.
        std::string comparisons;
        for (int i = 0; i < info.nConstraint && info.idxNum != full_scan_plan; ++i) {
            if (serves(i, Index(info.idxNum))) {
                comparisons += char(info.aConstraint[i].op);
                info.aConstraintUsage[i].argvIndex = int(comparisons.size());
            }
        }
        // The text must come from SQLite's allocator, since needToFreeIdxStr makes SQLite free it.
        info.idxStr = sqlite3_mprintf("%s", comparisons.c_str());
        info.needToFreeIdxStr = true;
        // Each plan yields ascending record numbers. As no two rows share one, further ORDER BY
        // terms change nothing.
        info.orderByConsumed = info.nOrderBy > 0 && !info.aOrderBy[0].desc &&
                               info.aOrderBy[0].iColumn == int(Index::record_number);
    }

    std::unique_ptr<Sqlite_rs::Virtual_cursor> open() override {
        return std::make_unique<Shape_cursor>(file_);
    }

    Sqlite_rs::Connection::Function* find_function(std::string_view name,
                                                   int arity) noexcept override {
        return arity == 2 && Common::Ascii::equals_ignoring_case(name, "match") ? &match_ : nullptr;
    }

private:
    // The arguments are the list of envelopes and the row's shape.
    void match_function_(Sqlite_rs::Arguments arguments, Sqlite_rs::Result result) {
        // The list is decoded again only when its text changes, not for each row. The text is
        // stored last; if decoding throws, it still describes the envelopes held.
        if (arguments[0].text() != envelope_text_) {
            envelopes_ = envelopes_from_string(arguments[0].text());
            envelope_text_ = arguments[0].text();
        }
        Geometry::Envelope_2D row = get_geometry_extent(arguments[1].blob());
        // Such a shape matches at any x, which agrees with the search along the world's middle. In
        // a world 360 wide, a box from -179 to 179 is 358 wide, above the limit of 180, so only
        // its y range decides.
        if (row.get_width() > file_.get_widest_plain_shape())
            row = {-HUGE_VAL, row.ymin, HUGE_VAL, row.ymax};
        if (std::ranges::any_of(envelopes_, [&](const auto& envelope) {
                return envelope->get_envelope_2D().is_intersecting(row);
            }))
            result.set(1);
    }

    Shape_file file_;
    // This holds the object's address, so a Virtual_table must stay where it was made.
    Sqlite_rs::Connection::Function match_ = std::bind_front(&Virtual_table::match_function_, this);
    std::string envelope_text_;
    std::vector<std::shared_ptr<Geometry::Geometry>> envelopes_;
};

std::unique_ptr<Sqlite_rs::Virtual_table> connect(const std::vector<std::string>& arguments, bool) {
    // SQLite puts the module, database and table names first, so the file's path is argument 3.
    constexpr std::size_t path_argument = 3;
    if (arguments.size() <= path_argument)
        throw std::runtime_error("No input file!");
    return std::make_unique<Virtual_table>(Sqlite_rs::unquote_name(arguments[path_argument]));
}

} // namespace

} // namespace Vorl_runtimecore::Data_sources::Shape_file

namespace Vorl_runtimecore::Data_sources {

namespace {
constexpr char module_name[] = "SHAPEFILE";
}

void register_shape_file_as_database_extension() {
    Geodatabase::Sqlite_database::register_module_for_all(module_name, Shape_file::connect);
}

void register_shape_file_as_database_extension(
    const std::shared_ptr<Geodatabase::Database>& database) {
    database->register_virtual_table_module(module_name, Shape_file::connect);
}

std::shared_ptr<Geodatabase::Table>
add_shapefile(const std::shared_ptr<Geodatabase::Database>& database, const std::string& path) {
    // Opened only to check the path and describe the columns; connect() opens the file again for
    // the table itself.
    Shape_file::Shape_file file;
    if (!file.open(path))
        throw std::runtime_error("Shape file not found: " + path);
    // Other connections open the file again, whatever the working folder is by then.
    return database->create_virtual_table(file.describe(), module_name,
                                          std::filesystem::absolute(path));
}

} // namespace Vorl_runtimecore::Data_sources

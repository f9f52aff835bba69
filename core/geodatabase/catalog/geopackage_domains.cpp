/*
 * Builds a domain from the rows of one GeoPackage constraint, querying the connection anew at each
 * call. `read_package_domain` steps to the constraint's first row, finds the value type of a
 * column that uses it, and hands the statement, still on that row, to `read_codes` or
 * `read_range`. The kind in the first row decides between the two.
 */
#include "core/geodatabase/catalog/geopackage_domains.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sql/schema_introspection.h"

#include <cmath>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// In the standard's order, as its versions name some of them differently.
enum Constraint_column {
    // Column 0 holds the constraint's name, so the count starts at 1 and `description_column` is
    // 7.
    type_column = 1,
    value_column,
    min_column,
    min_inclusive_column,
    max_column,
    max_inclusive_column,
    description_column
};

Value_type type_of_constrained_column(Sqlite_rs::Connection& sql, std::string_view constraint) {
    auto column = sql.query("select info.type from gpkg_data_columns as used, "
                            "pragma_table_info(used.table_name) as info "
                            "where info.name = used.column_name collate nocase "
                            "and constraint_name = ? collate nocase order by used.rowid",
                            constraint);
    const bool is_declared = column.step() && !column[0].text().empty();
    return is_declared ? get_package_type(column[0].text()) : Value_type::null;
}

// Null for what a domain of that type cannot hold.
Row_value value_in_domain(Value_type type, double value) {
    Row_value number = number_as(type, value);
    const bool whole = type >= Value_type::int16 && type <= Value_type::int64;
    // 2.5 equals no whole number, so for an int32 domain it becomes null instead of a rounded code
    // or bound.
    return whole && double(number.get_integer()) != value ? Row_value() : number;
}

Row_value code_as(Value_type type, std::string_view text) {
    double number = 0;
    if (type == Value_type::string)
        return Row_value(std::string(text));
    // The whole text has to be a number, so "12abc" gives null. Empty text needs its own test,
    // because zero characters read would equal its size.
    return Common::String_utils::str_to_double(text, number) == text.size() && !text.empty()
               ? value_in_domain(type, number)
               : Row_value();
}

std::unique_ptr<Domain> read_codes(Sqlite_rs::Statement& row, std::string name, Value_type type) {
    auto domain = std::make_unique<Coded_value_domain>(std::move(name), type);
    // The caller has already stepped to the first row, so stepping before reading would lose its
    // code.
    do {
        const std::string_view text = row[value_column].text();
        const std::string_view label = row[description_column].text();
        // Of rows with equal codes the first keeps its label, and a code without a description is
        // labelled with its own text.
        if (const Row_value code = code_as(type, text); !code.is_null() && !domain->is_valid(code))
            domain->add_code(code, std::string(label.empty() ? text : label));
    } while (row.step());
    return domain->get_codes_and_values().empty() ? nullptr : std::move(domain);
}

std::unique_ptr<Domain> read_range(Sqlite_rs::Statement& row, std::string name, Value_type type) {
    if (value_in_domain(type, 0).is_null())
        return nullptr;
    auto domain = std::make_unique<Range_domain>(std::move(name), type);
    const bool whole = type <= Value_type::int64;
    // The nearest value on the inner side of a bound that does not itself count.
    const auto bound = [&](int column, int inclusive_column, double inwards) {
        const double value = row[column].real();
        const bool counts = row[inclusive_column].is_null() || row[inclusive_column].integer() != 0;
        // For whole types a minimum of 3 that does not count becomes 4, and one of 2.5 becomes 3
        // either way. A maximum of 7 that does not count becomes 6.
        if (whole)
            return inwards > 0 ? (counts ? std::ceil(value) : std::floor(value) + 1)
                               : (counts ? std::floor(value) : std::ceil(value) - 1);
        return counts ? value : std::nextafter(value, inwards * HUGE_VAL);
    };
    const auto min = row[min_column].is_null()
                         ? Row_value()
                         : value_in_domain(type, bound(min_column, min_inclusive_column, 1));
    const auto max = row[max_column].is_null()
                         ? Row_value()
                         : value_in_domain(type, bound(max_column, max_inclusive_column, -1));
    // Rounding can leave nothing between the bounds: 2.2 to 2.8 becomes 3 to 2 for a whole type.
    if (!min.is_null() && !max.is_null() && max < min)
        return nullptr;
    if (!min.is_null())
        domain->set_min_value(min);
    if (!max.is_null())
        domain->set_max_value(max);
    return domain;
}

} // namespace

std::unique_ptr<Domain> read_package_domain(Sqlite_rs::Connection& sql,
                                            std::string_view constraint) {
    if (constraint.empty() || !sql.table_exists("gpkg_data_columns") ||
        !sql.table_exists("gpkg_data_column_constraints"))
        return nullptr;
    auto row = sql.query("select * from gpkg_data_column_constraints "
                         "where constraint_name = ? collate nocase order by rowid",
                         constraint);
    // The columns are read by position, so a table with fewer than eight is turned away before any
    // is touched.
    if (!row.step() || row.column_count() <= description_column)
        return nullptr;
    const Value_type type = type_of_constrained_column(sql, constraint);
    const std::string kind(row[type_column].text());
    if (same_name(kind, "enum"))
        return read_codes(row, std::string(constraint), type);
    return same_name(kind, "range") ? read_range(row, std::string(constraint), type) : nullptr;
}

} // namespace Vorl_runtimecore::Geodatabase

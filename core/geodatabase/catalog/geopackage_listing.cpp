/*
 * Gathers what the system tables of a GeoPackage say into one `Package_listing`, so that later
 * questions about a table need no further scan of them. `read_package_listing` runs four readers,
 * which fill different fields of shared entries, found by table or constraint name without regard
 * to case. Domains are left until `package_domain` is asked for one; it then works out the value
 * type, builds the domain from the rows already read and keeps the result in the listing.
 */
#include "core/geodatabase/catalog/geopackage_listing.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/catalog/geopackage_catalog.h"
#include "core/geodatabase/definitions/schema_checks.h"
#include "core/geodatabase/sql/schema_introspection.h"

#include <cmath>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Allowed_value = Package_listing::Allowed_value;

// Copies the text, since the listing outlives the statement that it is read from.
std::string text_of(const Sqlite_rs::Statement& row, int column) {
    return std::string(row[column].text());
}

void read_contents(Sqlite_rs::Connection& sql, Package_listing& listing) {
    // In SQL a sum with a null term is null, so the last column is 1 just when all four bounds are
    // present. A row with three of them leaves the extent empty.
    for (auto row = sql.query("select table_name, data_type, min_x, min_y, max_x, max_y, "
                              "min_x + min_y + max_x + max_y is not null from gpkg_contents");
         row.step();) {
        Package_listing::Table& table = listing.tables[text_of(row, 0)];
        // Names that differ in case share an entry. Once one of their rows has made it a table, a
        // later row, say for tiles, cannot change that; the first extent that is not empty stays
        // too.
        if (table.type != Item_type::table)
            table.type = Item_type_from_gpkg_type(row[1].text());
        if (table.extent.is_empty() && row[6].integer() != 0)
            table.extent = {row[2].real(), row[3].real(), row[4].real(), row[5].real()};
    }
}

void read_shape_columns(Sqlite_rs::Connection& sql, Package_listing& listing) {
    if (!sql.table_exists("gpkg_geometry_columns"))
        return;
    for (auto row = sql.query("select table_name, column_name, geometry_type_name, z, m, srs_id "
                              "from gpkg_geometry_columns");
         row.step();) {
        // The first row for a table gives its shape column. Any z or m above 0 counts as having
        // that dimension, so 2 does as well as 1.
        if (auto& shape = listing.tables[text_of(row, 0)].shape; !shape)
            shape = {text_of(row, 1), text_of(row, 2), row[3].integer() > 0, row[4].integer() > 0,
                     row[5].integer()};
    }
    // The four named columns come first so that their positions are fixed whatever `*` adds. The
    // columns that a file may lack are looked up by name, as naming them in the query would make
    // it fail there.
    for (auto row = sql.query("select srs_id, organization, organization_coordsys_id, definition, "
                              "* from gpkg_spatial_ref_sys "
                              "where srs_id in (select srs_id from gpkg_geometry_columns)");
         row.step();) {
        auto& reference = listing.references[row[0].integer()];
        // A reference that has been read has at least one text, even if an empty one, so this
        // keeps the first row of a repeated srs_id.
        if (!reference.texts.empty())
            continue;
        reference.organization = text_of(row, 1);
        reference.code = row[2].integer();
        reference.texts.push_back(text_of(row, 3));
        // Systems with heights, which the older form cannot write, have their text in another
        // column.
        if (const auto newer = row.find_column("definition_12_063"))
            reference.texts.push_back(text_of(row, *newer));
        // Without an srs_name column the name falls back to column 0, the srs_id as text, such as
        // "4326".
        reference.name = text_of(row, row.find_column("srs_name").value_or(0));
    }
}

void read_described_columns(Sqlite_rs::Connection& sql, Package_listing& listing) {
    if (!sql.table_exists("gpkg_data_columns"))
        return;
    for (auto row = sql.query("select table_name, column_name, title, constraint_name "
                              "from gpkg_data_columns");
         row.step();) {
        const std::string table = text_of(row, 0), column = text_of(row, 1);
        const std::string constraint = text_of(row, 3);
        listing.tables[table].columns.push_back({column, text_of(row, 2), constraint});
        // Records the use from the constraint's side as well, in row order, because the value type
        // of its domain comes from the first of these columns that exists. This may create a
        // constraint that has no values.
        if (!constraint.empty())
            listing.constraints[constraint].columns.emplace_back(table, column);
    }
}

void read_allowed_values(Sqlite_rs::Connection& sql, Package_listing& listing) {
    // In the standard's order, as its versions name some of them differently.
    enum Column { name, kind, code, min, min_inclusive, max, max_inclusive, description };
    if (!sql.table_exists("gpkg_data_column_constraints"))
        return;
    auto row = sql.query("select * from gpkg_data_column_constraints");
    // Reading by position needs all eight columns, from `name` at 0 to `description` at 7.
    if (row.column_count() <= description)
        return;
    while (row.step()) {
        // A null bound stays apart from a bound of 0: it means that the range is open on that
        // side.
        const auto bound = [&](int column) {
            return row[column].is_null() ? std::nullopt : std::optional(row[column].real());
        };
        // A bound whose flag is null belongs to the range, just as with a flag of 1.
        const auto counts = [&](int column) {
            return row[column].is_null() || row[column].integer() != 0;
        };
        listing.constraints[text_of(row, name)].values.push_back(
            {text_of(row, kind), text_of(row, code), text_of(row, description), bound(min),
             bound(max), counts(min_inclusive), counts(max_inclusive)});
    }
}

// That of the first column that there is.
Value_type type_of_constrained_column(Sqlite_rs::Connection& sql, Package_listing& listing,
                                      const Package_listing::Constraint& constraint) {
    for (const auto& [table, column] : constraint.columns) {
        auto& types = listing.tables[table].column_types;
        if (!types) {
            // Filled in before the query, so that a table without columns, or one that does not
            // exist, is remembered as empty and not queried again for the next constraint.
            types.emplace();
            for (auto row = sql.query("select name, type from pragma_table_info(?)", table);
                 row.step();)
                types->emplace(text_of(row, 0), text_of(row, 1));
        }
        // The first column found settles the type, even if it was declared without one; later
        // columns are then not consulted.
        if (const auto type = types->find(column); type != types->end())
            return type->second.empty() ? Value_type::null : get_package_type(type->second);
    }
    return Value_type::null;
}

// Null for what a domain of that type cannot hold.
Row_value value_in_domain(Value_type type, double value) {
    Row_value number = number_as(type, value);
    const bool whole = type >= Value_type::int16 && type <= Value_type::int64;
    // A number that changes on its way to a whole type is refused: 2.5 matches no integer and
    // gives null.
    return whole && double(number.get_integer()) != value ? Row_value() : number;
}

Row_value code_as(Value_type type, std::string_view text) {
    double number = 0;
    if (type == Value_type::string)
        return Row_value(std::string(text));
    // Trailing characters make a code unusable, so "7 m" gives null for a numeric type, while a
    // string domain takes it as it stands.
    return Common::String_utils::str_to_double(text, number) == text.size() && !text.empty()
               ? value_in_domain(type, number)
               : Row_value();
}

std::shared_ptr<const Domain> domain_of_codes(const std::vector<Allowed_value>& values,
                                              std::string name, Value_type type) {
    // Codes are collected before the domain is made, so a list in which no code fits the type
    // gives null and not an empty domain.
    Coded_value_domain::Codes codes;
    for (const Allowed_value& value : values) {
        if (Row_value code = code_as(type, value.code); !code.is_null())
            codes.emplace_back(std::move(code), value.label.empty() ? value.code : value.label);
    }
    if (codes.empty())
        return nullptr;
    auto domain = std::make_shared<Coded_value_domain>(std::move(name), type);
    domain->add_new_codes(std::move(codes));
    return domain;
}

std::shared_ptr<const Domain> domain_of_range(const Allowed_value& range, std::string name,
                                              Value_type type) {
    // A type that cannot hold even 0 has no numbers to bound.
    if (value_in_domain(type, 0).is_null())
        return nullptr;
    auto domain = std::make_shared<Range_domain>(std::move(name), type);
    const bool whole = type <= Value_type::int64;
    // The nearest value on the inner side of a bound that does not itself count.
    const auto bound = [&](double value, bool counts, double inwards) {
        // With whole types, 1 to 5 with neither end counting becomes 2 to 4: floor(1) + 1 and
        // ceil(5) - 1. Ends of 1.5 and 4.5 also give 2 and 4, whether they count or not.
        if (whole)
            return inwards > 0 ? (counts ? std::ceil(value) : std::floor(value) + 1)
                               : (counts ? std::floor(value) : std::ceil(value) - 1);
        // Other types move by the smallest step a double allows, upwards for a minimum and
        // downwards for a maximum.
        return counts ? value : std::nextafter(value, inwards * HUGE_VAL);
    };
    const auto min =
        range.min ? value_in_domain(type, bound(*range.min, range.min_counts, 1)) : Row_value();
    const auto max =
        range.max ? value_in_domain(type, bound(*range.max, range.max_counts, -1)) : Row_value();
    // Bounds that cross after rounding, as 2.2 to 2.8 does for a whole type, allow no value, so
    // there is no domain.
    if (!min.is_null() && !max.is_null() && max < min)
        return nullptr;
    if (!min.is_null())
        domain->set_min_value(min);
    if (!max.is_null())
        domain->set_max_value(max);
    return domain;
}

} // namespace

Package_listing read_package_listing(Sqlite_rs::Connection& sql) {
    Package_listing listing;
    // A key keeps the spelling of whichever reader meets the name first, so tables listed in
    // gpkg_contents are spelled as they are there.
    read_contents(sql, listing);
    read_shape_columns(sql, listing);
    read_described_columns(sql, listing);
    read_allowed_values(sql, listing);
    return listing;
}

std::shared_ptr<const Domain> package_domain(Sqlite_rs::Connection& sql, Package_listing& listing,
                                             std::string_view constraint) {
    const auto found = listing.constraints.find(constraint);
    // Constraints that a column names but that have no rows end here.
    if (found == listing.constraints.end() || found->second.values.empty())
        return nullptr;
    // The outer optional says whether the domain has been worked out, the pointer inside whether
    // there is one. Assigning nullptr below therefore records "no domain", and later calls return
    // it without trying again.
    auto& domain = found->second.domain;
    if (domain)
        return *domain;
    const auto& values = found->second.values;
    const std::string name(constraint);
    const Value_type type = type_of_constrained_column(sql, listing, found->second);
    // The first row's kind stands for all rows. An enum takes every row as a code, a range uses
    // the first row alone, and other kinds give null.
    if (same_name(values.front().kind, "enum"))
        domain = domain_of_codes(values, name, type);
    else if (same_name(values.front().kind, "range"))
        domain = domain_of_range(values.front(), name, type);
    else
        domain = nullptr;
    return *domain;
}

} // namespace Vorl_runtimecore::Geodatabase

#pragma once

#include "core/common/ascii.h"
#include "core/geodatabase/catalog/item_types.h"
#include "core/geodatabase/definitions/domain.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/sqlite_rs/handles/connection.h"

#include <map>

namespace Vorl_runtimecore::Geodatabase {

// A Package_listing is what the system tables of a GeoPackage say of all its tables.
struct Package_listing {
    struct Shape_column {
        std::string name, type;
        bool has_z = false, has_m = false;
        std::int64_t srs_id = 0;
    };

    template <class Value>
    using By_name = std::map<std::string, Value, Common::Case_independent_less>;

    // Of the schema extension.
    struct Described_column {
        std::string name, title, constraint;
    };

    struct Table {
        Item_type type = Item_type::none; // `none` unless it is listed in gpkg_contents
        Geometry::Envelope extent{};
        std::optional<Shape_column> shape{};
        std::vector<Described_column> columns{};
        std::optional<By_name<std::string>> column_types{}; // read on first need
    };

    // A row of a constraint of the schema extension: one code, or a range.
    struct Allowed_value {
        std::string kind, code, label;
        std::optional<double> min{}, max{};
        bool min_counts = true, max_counts = true;
    };

    struct Constraint {
        std::vector<Allowed_value> values{};
        std::vector<std::pair<std::string, std::string>> columns{}; // table and column
        std::optional<std::shared_ptr<const Domain>> domain{};      // made on first need
    };

    // A coordinate system that a table has.
    struct Reference {
        std::string name, organization;
        std::int64_t code = 0;
        std::vector<std::string> texts{};
        std::shared_ptr<Geometry::Spatial_reference> made{}; // on first need
    };

    By_name<Table> tables{};
    By_name<Constraint> constraints{};
    std::map<std::int64_t, Reference> references{};
};

Package_listing read_package_listing(Sqlite_rs::Connection& sql);

// The domain that a constraint stands for, with the type of the first column that it is for. Null
// if it lists neither values nor a range of them.
std::shared_ptr<const Domain> package_domain(Sqlite_rs::Connection& sql, Package_listing& listing,
                                             std::string_view constraint);

} // namespace Vorl_runtimecore::Geodatabase

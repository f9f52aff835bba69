#pragma once

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"

#include <functional>

namespace Vorl_runtimecore::Geodatabase {

// Visits the relationship classes that have the table on either side; none if there is no table.
inline void
for_each_class_of(Database& local, const std::string& table,
                  const std::function<void(const Relationship_class_definition&)>& visit) {
    Catalog_dataset_base& catalog = *local.get_catalog_dataset_();
    if (!catalog.item_exists({Item_type::table, table}))
        return;
    catalog.for_each_relationship_class({Item_type::table, table},
                                        [&](const Relationship_class_definition& relationship) {
                                            visit(relationship);
                                            return false;
                                        });
}

} // namespace Vorl_runtimecore::Geodatabase

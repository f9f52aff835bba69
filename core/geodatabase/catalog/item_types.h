#pragma once

// The GUIDs by which the catalog tables name the kinds of item and of relationship between items.
// They are part of the file format.

#include "core/geodatabase/base/value_type.h"
#include "core/geodatabase/definitions/item_definition.h"

#include <array>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

class Database;

enum class Relationship_type {
    none = 0,
    datasets_related_through = 1,     // from a table to a relationship class
    domain_in_dataset = 2,            // from a table to a domain
    dataset_in_folder = 3,            // from a folder to a table or a relationship class
    sync_dataset_in_sync_replica = 4, // from the replica to a sync dataset
    dataset_of_sync_dataset = 5,      // from a sync dataset to a table or a relationship class
};

// Two for tables and for domains of either kind; none for what a geodatabase cannot hold.
std::vector<Guid> map_type_to_guid(Item_type type);

// The same as they are stored, with "" for those that are missing.
std::array<std::string_view, 2> stored_guids(Item_type type);

// The one to store for a new item. Throws Common::Internal_error_exception when there is none.
Guid map_definition_to_guid(Item_type type, const Item_definition& definition);

// Replicas and their datasets read back as `none`, which keeps them out of listings.
Item_type map_guid_to_type(const Guid& guid);
Item_type map_guid_to_type(std::string_view text);

// `none` and the nil GUID stand for each other, and for anything unknown.
Guid map_relationship_type_to_guid(Relationship_type type);
Relationship_type map_guid_to_relationship_type(const Guid& guid);
Relationship_type map_guid_to_relationship_type(std::string_view text);

// These fill the two type tables of a new geodatabase.
void insert_item_types(Database* database);
void insert_relationship_types(Database* database);

} // namespace Vorl_runtimecore::Geodatabase

/*
 * Translates between the item and relationship types of this program and the GUIDs under which a
 * geodatabase stores them. Two constant tables are the single source for both directions, and also
 * for the rows that `insert_item_types` and `insert_relationship_types` write into the system
 * tables. Entries refer to each other by name, and `item_type_guid` resolves those names to GUIDs.
 * Entries whose type is `none` are written like the others but have no counterpart in the
 * program's own types.
 */
#include "core/geodatabase/catalog/item_types.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/schema_introspection.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Both tables are in the order in which a geodatabase stores them. Item types are named by `name`.
struct Stored_item_type {
    // In braces, as it is written to the system tables. Comparisons ignore the case of its letters
    // but not the braces.
    std::string_view guid;
    std::string_view name;
    // The name of another entry, or empty for the root.
    std::string_view parent;
    // Left at `none`, the entry is stored in the database but cannot be reached from an
    // `Item_type`.
    Item_type type = Item_type::none;
};

struct Stored_relationship_type {
    std::string_view guid;
    std::string_view name;
    // Both ends are names from `stored_item_types` and must match them exactly; a misspelt one
    // would be stored as the zero GUID without an error.
    std::string_view origin;
    std::string_view destination;
    bool is_containment;
    Relationship_type type = Relationship_type::none;
};

// Names must be unique, since a lookup takes the first match. The order matters beyond storage:
// "Table" has to precede "Feature Class", because `map_definition_to_guid` picks between the two
// by position.
constexpr Stored_item_type stored_item_types[] = {
    {"{8405ADD5-8DF8-4227-8FAC-3FCADE073386}", "Item", ""},
    {"{F3783E6F-65CA-4514-8315-CE3985DAD3B1}", "Folder", "Item", Item_type::folder},
    {"{FFD09C28-FE70-4E25-907C-AF8E8A5EC5F3}", "Resource", "Item"},
    {"{28DA9E89-FF80-4D6D-8926-4EE2B161677D}", "Dataset", "Resource"},
    {"{FBDD7DD6-4A25-40B7-9A1A-ECC3D1172447}", "Tin", "Dataset"},
    {"{D4912162-3413-476E-9DA4-2AEFBBC16939}", "AbstractTable", "Dataset"},
    {"{B606A7E1-FA5B-439C-849C-6E9C2481537B}", "Relationship Class", "Dataset",
     Item_type::relationship_class},
    {"{74737149-DCB5-4257-8904-B9724E32A530}", "Feature Dataset", "Dataset"},
    {"{73718A66-AFB9-4B88-A551-CFFA0AE12620}", "Geometric Network", "Dataset"},
    {"{767152D3-ED66-4325-8774-420D46674E07}", "Topology", "Dataset"},
    {"{E6302665-416B-44FA-BE33-4E15916BA101}", "Survey Dataset", "Dataset"},
    {"{D5A40288-029E-4766-8C81-DE3F61129371}", "Schematic Dataset", "Dataset"},
    {"{DB1B697A-3BB6-426A-98A2-6EE7A4C6AED3}", "Toolbox", "Dataset"},
    {"{C673FE0F-7280-404F-8532-20755DD8FC06}", "Workspace", "Dataset", Item_type::workspace},
    {"{DC9EF677-1AA3-45A7-8ACD-303A5202D0DC}", "Workspace Extension", "Dataset"},
    {"{77292603-930F-475D-AE4F-B8970F42F394}", "Extension Dataset", "Dataset"},
    {"{8637F1ED-8C04-4866-A44A-1CB8288B3C63}", "Domain", "Dataset"},
    {"{4ED4A58E-621F-4043-95ED-850FBA45FCBC}", "Replica", "Dataset"},
    {"{D98421EB-D582-4713-9484-43304D0810F6}", "Replica Dataset", "Dataset"},
    {"{DC64B6E4-DC0F-43BD-B4F5-F22385DCF055}", "Historical Marker", "Dataset",
     Item_type::historical_marker},
    {"{5B966567-FB87-4DDE-938B-B4B37423539D}", "Sync Replica", "Dataset", Item_type::sync_replica},
    {"{D86502F9-9758-45C6-9D23-6DD1A0107B47}", "Sync Dataset", "Dataset", Item_type::sync_dataset},
    {"{CD06BC3B-789D-4C51-AAFA-A467912B8965}", "Table", "AbstractTable", Item_type::table},
    {"{70737809-852C-4A03-9E22-2CECEA5B9BFA}", "Feature Class", "AbstractTable", Item_type::table},
    {"{5ED667A3-9CA9-44A2-8029-D95BF23704B9}", "Raster Dataset", "AbstractTable"},
    {"{35B601F7-45CE-4AFF-ADB7-7702D3839B12}", "Raster Catalog", "AbstractTable"},
    {"{7771FC7D-A38B-4FD3-8225-639D17E9A131}", "Network Dataset", "Extension Dataset",
     Item_type::network_dataset},
    {"{76357537-3364-48AF-A4BE-783C7C28B5CB}", "Terrain", "Extension Dataset"},
    {"{A3803369-5FC2-4963-BAE0-13EFFC09DD73}", "Parcel Fabric", "Extension Dataset"},
    {"{A300008D-0CEA-4F6A-9DFA-46AF829A3DF2}", "Representation Class", "Extension Dataset"},
    {"{787BEA35-4A86-494F-BB48-500B96145B58}", "Catalog Dataset", "Extension Dataset"},
    {"{F8413DCB-2248-4935-BFE9-315F397E5110}", "Mosaic Dataset", "Extension Dataset"},
    {"{C29DA988-8C3E-45F7-8B5C-18E51EE7BEB4}", "Range Domain", "Domain", Item_type::range_domain},
    {"{8C368B12-A12E-4C7E-9638-C9C64E69E98F}", "Coded Value Domain", "Domain",
     Item_type::coded_value_domain},
};

constexpr Stored_relationship_type stored_relationship_types[] = {
    {"{0D10B3A7-2F64-45E6-B7AC-2FC27BF2133C}", "FolderInFolder", "Folder", "Folder", true},
    {"{5DD0C1AF-CB3D-4FEA-8C51-CB3BA8D77CDB}", "ItemInFolder", "Folder", "Item", true},
    {"{A1633A59-46BA-4448-8706-D8ABE2B2B02E}", "DatasetInFeatureDataset", "Feature Dataset",
     "Dataset", true},
    {"{DC78F1AB-34E4-43AC-BA47-1C4EABD0E7C7}", "DatasetInFolder", "Folder", "Dataset", true,
     Relationship_type::dataset_in_folder},
    {"{17E08ADB-2B31-4DCD-8FDD-DF529E88F843}", "DomainInDataset", "Dataset", "Domain", false,
     Relationship_type::domain_in_dataset},
    {"{725BADAB-3452-491B-A795-55F32D67229C}", "DatasetsRelatedThrough", "Dataset", "Dataset",
     false, Relationship_type::datasets_related_through},
    {"{D088B110-190B-4229-BDF7-89FDDD14D1EA}", "FeatureClassInTopology", "Topology",
     "Feature Class", false},
    {"{DC739A70-9B71-41E8-868C-008CF46F16D7}", "FeatureClassInGeometricNetwork",
     "Geometric Network", "Feature Class", false},
    {"{B32B8563-0B96-4D32-92C4-086423AE9962}", "FeatureClassInNetworkDataset", "Network Dataset",
     "Feature Class", false},
    {"{908A4670-1111-48C6-8269-134FDD3FE617}", "TableInNetworkDataset", "Network Dataset", "Table",
     false},
    {"{55D2F4DC-CB17-4E32-A8C7-47591E8C71DE}", "FeatureClassInTerrain", "Terrain", "Feature Class",
     false},
    {"{583A5BAA-3551-41AE-8AA8-1185719F3889}", "FeatureClassInParcelFabric", "Parcel Fabric",
     "Feature Class", false},
    {"{5F9085E0-788F-4354-AE3C-34C83A7EA784}", "TableInParcelFabric", "Parcel Fabric", "Table",
     false},
    {"{E79B44E3-F833-4B12-90A1-364EC4DDC43E}", "RepresentationOfFeatureClass", "Feature Class",
     "Representation Class", false},
    {"{8DB31AF1-DF7C-4632-AA10-3CC44B0C6914}", "ReplicaDatasetInReplica", "Replica",
     "Replica Dataset", true},
    {"{D022DE33-45BD-424C-88BF-5B1B6B957BD3}", "DatasetOfReplicaDataset", "Replica Dataset",
     "Dataset", false},
    {"{CC28387C-441F-4D7C-A802-41A160317FE0}", "SyncDatasetInSyncReplica", "Sync Replica",
     "Sync Dataset", true, Relationship_type::sync_dataset_in_sync_replica},
    {"{79CC71C8-B7D9-4141-9014-B6373E236ABB}", "DatasetOfSyncDataset", "Sync Dataset", "Dataset",
     false, Relationship_type::dataset_of_sync_dataset},
};

// An unknown name gives the zero GUID. The root "Item" relies on this, as its empty parent matches
// no entry.
std::string_view item_type_guid(std::string_view name) {
    const auto found = std::ranges::find(stored_item_types, name, &Stored_item_type::name);
    return found == std::end(stored_item_types) ? "{00000000-0000-0000-0000-000000000000}"
                                                : found->guid;
}

// The type that the table has for a GUID's text, or `none`.
auto type_in(const auto& table, std::string_view guid) {
    const auto found = std::ranges::find_if(table, [&](const auto& stored) {
        return Common::Ascii::equals_ignoring_case(stored.guid, guid);
    });
    // Naming `none` through the type of the field lets one function serve both tables. The result
    // does not tell an unknown GUID from a known one whose entry has no type here.
    return found == std::end(table) ? decltype(found->type)::none : found->type;
}

} // namespace

// Gives up to two GUID texts in table order and leaves unused places empty. For `none` both stay
// empty, although many entries carry that type.
std::array<std::string_view, 2> stored_guids(Item_type type) {
    // No entry has the type `domain`; it stands for both kinds of domain together.
    if (type == Item_type::domain)
        return {item_type_guid("Range Domain"), item_type_guid("Coded Value Domain")};
    std::array<std::string_view, 2> guids;
    for (const Stored_item_type& stored : stored_item_types) {
        // The index is false, so 0, while the first place is empty and 1 afterwards. For `table`
        // this puts "Table" in place 0 and "Feature Class" in place 1. A third entry of one type
        // would overwrite the second.
        if (stored.type == type && type != Item_type::none)
            guids[!guids[0].empty()] = stored.guid;
    }
    return guids;
}

// Leaves out the empty places, so the result has no GUID for `none`, two for `table` and `domain`,
// and one for a type with a single entry.
std::vector<Guid> map_type_to_guid(Item_type type) {
    std::vector<Guid> guids;
    for (const std::string_view text : stored_guids(type)) {
        if (!text.empty())
            guids.push_back(from_string(text));
    }
    return guids;
}

// The type alone is enough when it has one GUID. With two, the definition has to decide, which
// works for tables but not for `domain`: that throws, as does a type without any GUID.
Guid map_definition_to_guid(Item_type type, const Item_definition& definition) {
    const std::vector<Guid> guids = map_type_to_guid(type);
    if (guids.size() == 1)
        return guids.front();
    const auto* table = dynamic_cast<const Table_definition*>(&definition);
    if (type != Item_type::table || !table)
        throw Common::Internal_error_exception("", this_library);
    // The test for a geometry field serves as the index: without one it is 0, "Table", and with
    // one it is 1, "Feature Class".
    return guids[table->find_field(Value_type::geometry) != nullptr];
}

// Not the full inverse of `map_type_to_guid`: the sync types have GUIDs to be written and searched
// for, but items read back with those GUIDs are reported as `none`.
Item_type map_guid_to_type(std::string_view text) {
    const Item_type type = type_in(stored_item_types, text);
    return type == Item_type::sync_replica || type == Item_type::sync_dataset ? Item_type::none
                                                                              : type;
}

// Goes through the text so that both overloads follow the same rule. The registry form has to be
// the braced one that the table holds.
Item_type map_guid_to_type(const Guid& guid) {
    return map_guid_to_type(to_string(guid, Guid_option::registry));
}

Guid map_relationship_type_to_guid(Relationship_type type) {
    const auto found =
        std::ranges::find(stored_relationship_types, type, &Stored_relationship_type::type);
    // The test for `none` cannot be dropped: "FolderInFolder", the first entry, has that type, so
    // the search would find it and return its GUID.
    return type == Relationship_type::none || found == std::end(stored_relationship_types)
               ? Guid{}
               : from_string(found->guid);
}

// Relationships without a type here, such as "ItemInFolder", give `none`, the same as an unknown
// GUID.
Relationship_type map_guid_to_relationship_type(std::string_view text) {
    return type_in(stored_relationship_types, text);
}

Relationship_type map_guid_to_relationship_type(const Guid& guid) {
    return map_guid_to_relationship_type(to_string(guid, Guid_option::registry));
}

void insert_item_types(Database* database) {
    auto insert = sql_of(*database).prepare(
        "insert into GDB_ItemTypes (UUID, ParentTypeID, Name) values (?, ?, ?)");
    // Parents are resolved from the constant table and not from rows already written, so a parent
    // need not be inserted before its children.
    for (const Stored_item_type& type : stored_item_types)
        insert.bind_all(type.guid, item_type_guid(type.parent), type.name).run();
    // These rows are inserted directly, so the generator for the table is brought up to date with
    // their number afterwards.
    update_rowid_generator(database, "GDB_ItemTypes", std::size(stored_item_types));
}

void insert_relationship_types(Database* database) {
    auto insert = sql_of(*database).prepare(
        "insert into GDB_ItemRelationshipTypes (UUID, OrigItemTypeID, DestItemTypeID, Name, "
        "ForwardLabel, BackwardLabel, IsContainment) values (?, ?, ?, ?, '', '', ?)");
    // One prepared statement is bound again for each entry, in table order. Both label columns are
    // written as empty text.
    for (const Stored_relationship_type& type : stored_relationship_types) {
        // The ends become GUIDs of item types: "DatasetInFolder" is stored with those of "Folder"
        // and "Dataset".
        insert.bind_all(type.guid, item_type_guid(type.origin), item_type_guid(type.destination),
                        type.name, type.is_containment);
        insert.run();
    }
    update_rowid_generator(database, "GDB_ItemRelationshipTypes",
                           std::size(stored_relationship_types));
}

} // namespace Vorl_runtimecore::Geodatabase

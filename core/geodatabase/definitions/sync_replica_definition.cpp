/*
 * Builds, edits and stores the record of a local replica and the datasets that it synchronizes. A
 * replica owns its datasets in a vector and finds them by name; adding, altering and removing all
 * start from that lookup. Sync generations sit on the replica when it syncs as a whole, and are
 * left to the datasets when it syncs per layer. Writing and reading handle the elements in the
 * same fixed order, so a change to one side needs the same change on the other.
 */
#include "core/geodatabase/definitions/sync_replica_definition.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/table_definition.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <boost/uuid/random_generator.hpp>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The position of a literal is its Sync_direction value, and both mapping functions depend on
// that. A new direction must take the same place here as in the enum.
constexpr std::string_view direction_literals[] = {
    "vorlSyncDirectionBidirectional", "vorlSyncDirectionUpload", "vorlSyncDirectionDownload",
    "vorlSyncDirectionSnapshot", "vorlSyncDirectionNone"};

constexpr char per_layer_literal[] = "vorlSyncModelPerLayer";
constexpr char synced_table[] = "vorlDTTable";
constexpr char synced_feature_class[] = "vorlDTFeatureClass";
constexpr char synced_relationship_class[] = "vorlDTRelationshipClass";

[[noreturn]] void throw_unsupported_dataset() {
    throw Common::Not_implemented_exception("Dataset type not supported for local replica",
                                            this_library);
}

// A root element carries the typens prefix and a nested one does not. The start and the end of an
// element must be given the same is_root, or their names differ.
std::string sync_element_name(const char* name, bool is_root) {
    return std::string(is_root ? "typens:" : "") + name;
}

void start_sync_element(Xml_writer& writer, const char* name, bool is_root) {
    writer.begin_start_element(sync_element_name(name, is_root));
    if (is_root)
        add_namespaces(writer);
    // The type attribute takes the prefix even on a nested element, hence the fixed true.
    writer.add_attribute(Xml_types::XSITYPE, sync_element_name(name, true));
    writer.end_start_element();
}

// A reader takes what stands before a dot for a qualifier.
std::string stored_sync_name(const std::string& name) {
    // A plain name such as roads comes out the same both ways and is stored as it is. For a.b,
    // unqualify would leave just b, so the name is quoted and survives the unqualify in read_.
    return unqualify(name) == unquote_name(name) ? name : quote_name(name);
}

void write_generations(Xml_writer& writer, const Sync_state& state) {
    writer.add_element("ReplicaServerGen", state.server_gen);
    writer.add_element("ReplicaClientDownloadGen", state.client_download_gen);
    writer.add_element("ReplicaClientUploadGen", state.client_upload_gen);
    writer.add_element("ReplicaClientAcknowledgeUploadGen", state.client_acknowledge_upload_gen);
}

// Without an acknowledged generation, every row would count as a local edit.
void read_generations(Xml_reader& reader, Sync_state& state, bool required) {
    // An optional element that is not there counts as 0 and the reader stays where it is. A
    // required one is read without looking first.
    const auto read = [&](const char* name) {
        return required || reader.is_element_name_equals(name) ? reader.read_int64(name) : 0;
    };
    state.server_gen = read("ReplicaServerGen");
    state.client_download_gen = read("ReplicaClientDownloadGen");
    state.client_upload_gen = read("ReplicaClientUploadGen");
    // Even for a required set this element may be absent. With an upload generation of 1700 and no
    // acknowledged one, both become 1700.
    state.client_acknowledge_upload_gen =
        reader.is_element_name_equals("ReplicaClientAcknowledgeUploadGen")
            ? reader.read_int64("ReplicaClientAcknowledgeUploadGen")
            : state.client_upload_gen;
}

void read_direction(Xml_reader& reader, Sync_state& state) {
    // Without the element the state keeps the direction it had.
    if (reader.is_element_name_equals("Direction"))
        state.sync_direction = map_enum_to_sync_direction(reader.read_string("Direction"));
}

} // namespace

Sync_direction map_enum_to_sync_direction(std::string_view literal) {
    const auto found = std::ranges::find(direction_literals, literal);
    if (found == std::end(direction_literals))
        throw Common::Internal_error_exception("", this_library);
    return Sync_direction(found - direction_literals);
}

std::string map_sync_direction_to_enum(Sync_direction direction) {
    // The cast to an unsigned type turns a negative value into a huge one, so this single
    // comparison catches both ends of the range.
    if (std::size_t(direction) >= std::size(direction_literals))
        throw Common::Internal_error_exception("", this_library);
    return std::string(direction_literals[int(direction)]);
}

Sync_dataset_definition
Sync_dataset_definition::create_local_replica_dataset(const Item_definition& item, Item_type type) {
    // The cast tells tables, and classes derived from them, from other items. Of those others,
    // just a relationship class gets past the check below.
    const auto* const table = dynamic_cast<const Table_definition*>(&item);
    if (!table && item.get_item_type() != Item_type::relationship_class)
        throw_unsupported_dataset();

    Sync_dataset_definition dataset;
    dataset.set_dataset_id_(item.get_dataset_id());
    dataset.set_name(item.get_name());
    // The caller's type matters for a table alone: asked for as a relationship class, it is
    // recorded as one. Otherwise a geometry field decides between feature class and table.
    if (!table || type == Item_type::relationship_class)
        dataset.dataset_type = synced_relationship_class;
    else
        dataset.dataset_type =
            table->find_field(Value_type::geometry) ? synced_feature_class : synced_table;
    dataset.use_geometry = dataset.include_related = true;
    dataset.query_option = "vorlRowsTypeFilter";
    return dataset;
}

// Feature classes are reported as tables too. Since read_ takes any text as the dataset type, an
// unknown one throws here and not while reading.
Item_type Sync_dataset_definition::get_dataset_type() const {
    if (dataset_type == synced_relationship_class)
        return Item_type::relationship_class;
    if (dataset_type != synced_table && dataset_type != synced_feature_class)
        throw_unsupported_dataset();
    return Item_type::table;
}

void Sync_dataset_definition::write_(Xml_writer& writer, bool is_root) const {
    start_sync_element(writer, Xml_types::SYNC_DATASET, is_root);
    writer.add_element("DatasetID", get_dataset_id());
    writer.add_element("DatasetName", stored_sync_name(get_name()));
    writer.add_element("DatasetType", dataset_type);
    // A negative layer id means that there is none, and the element is left out.
    if (layer_id >= 0)
        writer.add_element("LayerID", layer_id);
    if (!layer_name.empty())
        writer.add_element("LayerName", layer_name);
    writer.add_element("Direction", map_sync_direction_to_enum(sync_direction));
    // When all four are zero they can be left out, because read_generations turns absent ones back
    // into zeros. If one is set, all four are written.
    if (server_gen || client_download_gen || client_upload_gen || client_acknowledge_upload_gen)
        write_generations(writer, *this);
    writer.add_element("UseGeometry", use_geometry);
    writer.add_element("Where", where_clause);
    if (dataset_type == synced_relationship_class)
        writer.add_element("RelExtractDirection", rel_extract_direction);
    writer.add_element("IncludeRelated", include_related);
    writer.add_element("QueryOption", query_option);
    // These two flags are written only when true, so on reading an absent one leaves the member as
    // it was.
    if (is_attachment)
        writer.add_element("IsAttachment", true);
    if (has_attachments)
        writer.add_element("HasAttachments", true);
    writer.add_end_element(sync_element_name(Xml_types::SYNC_DATASET, is_root));
}

void Sync_dataset_definition::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::SYNC_DATASET);
    set_dataset_id_(reader.read_int64("DatasetID"));
    set_name(unqualify(reader.read_string("DatasetName")));
    dataset_type = reader.read_string("DatasetType");
    if (reader.is_element_name_equals("LayerID"))
        layer_id = reader.read_int64("LayerID");
    if (reader.is_element_name_equals("LayerName"))
        layer_name = reader.read_string("LayerName");
    read_direction(reader, *this);
    read_generations(reader, *this, false);
    use_geometry = reader.read_bool("UseGeometry");
    if (reader.is_element_name_equals("Where"))
        where_clause = reader.read_string("Where");
    // This depends on the dataset type read above, just as write_ adds the element for
    // relationship classes alone.
    if (dataset_type == synced_relationship_class)
        rel_extract_direction = reader.read_string("RelExtractDirection");
    include_related = reader.read_bool("IncludeRelated");
    query_option = reader.read_string("QueryOption", false);
    // From here on the order is free, and elements with other names are passed over.
    while (reader.move_next()) {
        if (reader.is_element_name_equals("IsAttachment"))
            is_attachment = reader.get_content_as_bool();
        else if (reader.is_element_name_equals("HasAttachments"))
            has_attachments = reader.get_content_as_bool();
    }
    reader.move_out_of_inner();
}

std::int64_t Sync_replica_definition::first_upload_gen(Common::Date_time last_write) {
    const std::int64_t written = last_write.to_unix_milliseconds();
    // A time of zero stands for no known write. The generation is then one second before now: at
    // 1700000005000 it becomes 1700000004000.
    return written != 0 ? written : Common::Date_time::now().to_unix_milliseconds() - 1000;
}

Sync_replica_definition
Sync_replica_definition::create_local_replica_info(std::string service_name, Sync_model model,
                                                   Common::Date_time last_write) {
    Sync_replica_definition replica;
    replica.set_name(local_name);
    replica.service_name = std::move(service_name);
    replica.replica_id = boost::uuids::random_generator()();
    replica.sync_model = model;
    // Both generations start out equal, so rows written up to then do not count as local edits. A
    // per-layer replica leaves its own at their defaults.
    if (!replica.is_per_layer())
        replica.client_upload_gen = replica.client_acknowledge_upload_gen =
            first_upload_gen(last_write);
    replica.creation_date = Common::Date_time::now();
    return replica;
}

// Returns null when there is no such dataset. The pointer leads into the vector, so adding or
// removing a dataset can make it invalid.
const Sync_dataset_definition*
Sync_replica_definition::find_sync_dataset(std::string_view name) const {
    const auto found = std::find_if(sync_datasets.begin(), sync_datasets.end(), name_equals(name));
    return found == sync_datasets.end() ? nullptr : &*found;
}

bool Sync_replica_definition::add_sync_dataset(Sync_dataset_definition dataset) {
    // A dataset whose name is taken is refused and the existing one stays unchanged; callers learn
    // of it only through the result.
    if (find_sync_dataset(dataset.get_name()))
        return false;
    sync_datasets.push_back(std::move(dataset));
    return true;
}

// The item type plays no part, because names are unique across all kinds in the list. An unknown
// name is ignored here, whereas alter_sync_dataset throws for it.
void Sync_replica_definition::remove_sync_dataset(std::string_view name, Item_type) {
    if (const Sync_dataset_definition* found = find_sync_dataset(name))
        sync_datasets.erase(sync_datasets.begin() + (found - sync_datasets.data()));
}

void Sync_replica_definition::alter_sync_dataset(
    std::string_view name, const std::function<void(Sync_dataset_definition&)>& change) {
    const Sync_dataset_definition* const found = find_sync_dataset(name);
    if (!found)
        throw Replica_does_not_exist_exception("", this_library);
    // The lookup returns a const pointer, so its offset is used to reach the entry for writing.
    // The change works on the stored entry itself: if it throws halfway, what it has already set
    // remains. It should keep the name unique, as that is checked only on adding.
    change(sync_datasets[found - sync_datasets.data()]);
}

void Sync_replica_definition::alter_sync_dataset(const Sync_dataset_definition& dataset) {
    // The whole entry is replaced, generations included, so the caller should start from a copy of
    // the current one. The entry is found by the new definition's name, which means that this
    // overload cannot rename.
    alter_sync_dataset(dataset.get_name(), [&](Sync_dataset_definition& own) { own = dataset; });
}

void Sync_replica_definition::write_(Xml_writer& writer, bool is_root) const {
    start_sync_element(writer, Xml_types::SYNC_REPLICA, is_root);
    writer.add_element("ReplicaName", stored_sync_name(get_name()));
    writer.add_element("ID", get_dataset_id());
    writer.add_element("ReplicaID", replica_id);
    writer.add_element("ServiceName", service_name);
    writer.add_element("Owner", owner);
    writer.add_element("Role", "vorlReplicaRoleChild");
    writer.add_element("SyncModel",
                       is_per_layer() ? +per_layer_literal : "vorlSyncModelPerReplica");
    writer.add_element("Direction", map_sync_direction_to_enum(sync_direction));
    writer.add_element("CreationDate", creation_date.to_string());
    writer.add_element("LastSyncDate", last_sync_date.to_string());
    // For a per-layer replica these elements are missing, and each dataset below writes its own
    // instead.
    if (!is_per_layer())
        write_generations(writer, *this);
    writer.add_element("ReturnsAttachments", returns_attachments);
    writer.add_element("SpatialRelation", spatial_relation);
    query_geometry.write(writer);
    writer.start_element(Xml_types::SYNC_DATASETS, Xml_types::SYNC_DATASETS_FULL_NAME);
    for (const Sync_dataset_definition& dataset : sync_datasets)
        dataset.write_(writer, false);
    writer.add_end_element(Xml_types::SYNC_DATASETS);
    writer.add_end_element(sync_element_name(Xml_types::SYNC_REPLICA, is_root));
}

void Sync_replica_definition::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::SYNC_REPLICA);
    set_name(unqualify(reader.read_string("ReplicaName")));
    set_dataset_id_(reader.read_int64("ID"));
    replica_id = reader.read_guid("ReplicaID");
    service_name = reader.read_string("ServiceName");
    owner = reader.read_string("Owner");
    // The role is written as a constant and no member holds it, so its value is skipped.
    reader.skip_element("Role");
    // Any text other than the per-layer literal is taken as per replica.
    sync_model = reader.read_string("SyncModel") == per_layer_literal ? Sync_model::per_layer
                                                                      : Sync_model::per_replica;
    read_direction(reader, *this);
    creation_date = Common::Date_time::from_string(reader.read_string("CreationDate"));
    last_sync_date = Common::Date_time::from_string(reader.read_string("LastSyncDate"));
    // The sync model must have been read by now, since it decides whether these elements are
    // expected at all.
    if (!is_per_layer())
        read_generations(reader, *this, true);
    returns_attachments = reader.read_bool("ReturnsAttachments");
    spatial_relation = reader.read_string("SpatialRelation");
    query_geometry.read(reader);
    require_xml(reader.is_element_name_equals(Xml_types::SYNC_DATASETS));
    // Reading into a replica that already has datasets replaces them instead of adding to them.
    sync_datasets.clear();
    reader.for_each_child(Xml_types::SYNC_DATASET,
                          [&] { sync_datasets.emplace_back().read_(reader); });
    reader.move_out_of_inner();
}

} // namespace Vorl_runtimecore::Geodatabase

#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/base/value_type.h"
#include "core/geodatabase/definitions/item_definition.h"
#include "core/geodatabase/definitions/query_geometry.h"

#include <functional>

namespace Vorl_runtimecore::Geodatabase {

// Whether a replica is synced as a whole, or each of its layers by itself.
enum class Sync_model : std::int32_t { per_replica = 0, per_layer = 1 };

enum class Sync_direction : std::int32_t { bidirectional, upload, download, snapshot, none };

// "vorlSyncDirectionUpload" and its siblings. Both throw Common::Internal_error_exception for what
// is no direction.
Sync_direction map_enum_to_sync_direction(std::string_view literal);
std::string map_sync_direction_to_enum(Sync_direction direction);

// A Sync_state tells how far a replica, or in the per-layer model one of its datasets, has been
// synced. The client's generations are moments in Unix milliseconds, and 0 for never.
struct Sync_state {
    Sync_direction sync_direction = Sync_direction::bidirectional;
    std::int64_t server_gen = 0;
    std::int64_t client_download_gen = 0;
    std::int64_t client_upload_gen = 0;

    // What was edited after this moment is still to be uploaded.
    std::int64_t client_acknowledge_upload_gen = 0;

    bool operator==(const Sync_state&) const = default;
};

// A Sync_dataset_definition describes a table or a relationship class that a replica syncs.
class Sync_dataset_definition final : public Item_definition, public Sync_state {
public:
    // `type` is relationship_class for the table of an attributed class. Throws
    // Common::Not_implemented_exception for an item that is neither a table nor such a class.
    static Sync_dataset_definition create_local_replica_dataset(const Item_definition& item,
                                                                Item_type type);

    // Table or relationship class; throws likewise.
    Item_type get_dataset_type() const;

    Item_type get_item_type() const override { return Item_type::sync_dataset; }
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

    std::string layer_name;
    std::string where_clause;
    std::string dataset_type;
    std::string rel_extract_direction;
    std::string query_option;
    std::int64_t layer_id = -1; // the service's; a table and its attachment table share it
    bool include_related = false;
    bool use_geometry = false;
    bool is_attachment = false;
    bool has_attachments = false;
};

// A Sync_replica_definition is the one catalog item of a geodatabase that takes part in sync.
// Datasets are found without regard to quotes and letter case.
class Sync_replica_definition final : public Item_definition, public Sync_state {
public:
    // The name of a replica that a database has made for itself.
    static constexpr char local_name[] = "local replica";

    // What was written up to `last_write`, which may be the epoch, counts as uploaded.
    static Sync_replica_definition create_local_replica_info(std::string service_name,
                                                             Sync_model model,
                                                             Common::Date_time last_write);
    static std::int64_t first_upload_gen(Common::Date_time last_write);

    bool is_local() const { return get_name() == local_name; }
    bool is_per_layer() const { return sync_model == Sync_model::per_layer; }

    // Null when there is none.
    const Sync_dataset_definition* find_sync_dataset(std::string_view name) const;

    // False when it has one of that name already.
    bool add_sync_dataset(Sync_dataset_definition dataset);
    void remove_sync_dataset(std::string_view name, Item_type type = Item_type::table);

    // `alter_sync_dataset` throws Replica_does_not_exist_exception when there is no dataset of that
    // name.
    void alter_sync_dataset(std::string_view name,
                            const std::function<void(Sync_dataset_definition&)>& change);
    void alter_sync_dataset(const Sync_dataset_definition& dataset);

    Item_type get_item_type() const override { return Item_type::sync_replica; }
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

    std::string owner;
    std::string service_name;
    std::string spatial_relation;
    Guid replica_id{};
    bool returns_attachments = false;
    Sync_model sync_model = Sync_model::per_replica;
    Common::Date_time creation_date;
    Common::Date_time last_sync_date;
    Query_geometry query_geometry;
    std::vector<Sync_dataset_definition> sync_datasets;
};

} // namespace Vorl_runtimecore::Geodatabase

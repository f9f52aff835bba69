#pragma once

// The plain records that a database exchanges with the code that talks to the service.

#include "core/geodatabase/definitions/sync_replica_definition.h"

namespace Vorl_runtimecore::Geodatabase {

// A Sync_dataset_info tells how far one dataset has been synced. `client_gen` is the moment of the
// last acknowledged upload, in Unix milliseconds.
struct Sync_dataset_info {
    std::int64_t layer_id = -1;
    std::int64_t server_gen = 0;
    std::int64_t client_gen = 0;
    std::string name{};
    Sync_direction sync_direction = Sync_direction::bidirectional;
    bool is_attachment = false;
};

// A Sync_replica_info tells the same of a replica. Its own generations and direction count in the
// per-replica model, those of its datasets in the per-layer model.
struct Sync_replica_info {
    Guid replica_id{};
    Sync_model sync_model = Sync_model::per_replica;
    std::int64_t server_gen = 0;
    std::int64_t client_gen = 0;
    Sync_direction sync_direction = Sync_direction::bidirectional;
    std::string service_name{};
    std::vector<Sync_dataset_info> datasets{};
    std::shared_ptr<Geometry::Geometry> geometry{}; // the replica's area, or null
};

// A Sync_error is a row or a dataset that could not be synced, or the service's verdict on an
// uploaded row. What is not known is -1, empty or the nil GUID.
struct Sync_error {
    Guid global_id{};
    std::int64_t error_code = 0;
    std::string description{};
    std::string table_name{};
    std::int64_t object_id = -1;
    std::int16_t change_type = -1; // a DataChangesDelta_type
    bool is_attachment = false;

    // The feature that an attachment belongs to.
    Guid parent_global_id{};
    std::int64_t parent_object_id = -1;
    std::string parent_table_name{};
};

} // namespace Vorl_runtimecore::Geodatabase

#pragma once

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/network/transportation_network.h"
#include "sample_data/network/network_writer.h"
#include "testing/temporary_folder.h"

namespace Sample_data::Network {

// A Written_network is a description, and the network made of it in a temporary folder.
struct Written_network {
    explicit Written_network(Description given, const Index_options& options = {})
        : description(std::move(given)), network(write_network(description, database, options)) {}

    Testing::Temporary_folder folder;
    const Description description;
    const Layout layout{description};
    const std::shared_ptr<Geodatabase::Database> database = Geodatabase::Database::create_database(
        folder.file("roads.geodatabase"), Geodatabase::Create_option::fail_existing);
    const std::shared_ptr<Geodatabase::Transportation_network> network;
};

} // namespace Sample_data::Network

#pragma once

#include "sample_data/network/index_encoder.h"

#include <memory>

namespace Vorl_runtimecore::Geodatabase {
class Database;
class Transportation_network;
} // namespace Vorl_runtimecore::Geodatabase

namespace Sample_data::Network {

// Adds a network to a geodatabase file: its tables, its item in the catalog, and its index files in
// the folder "<file>.tn" beside it. Returns the network, opened. Throws a std::exception for a
// description that contradicts itself, a table that exists and a file that cannot be written; the
// geodatabase is then unchanged.
std::shared_ptr<Geodatabase::Transportation_network>
write_network(const Description& description,
              const std::shared_ptr<Geodatabase::Database>& database,
              const Index_options& options = {});

// Writes or replaces the index files alone.
void write_index_files(const Index_files& files, const std::string& database_path,
                       const std::string& network_name);

} // namespace Sample_data::Network

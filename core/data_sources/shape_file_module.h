#pragma once

// The SQLite module "SHAPEFILE", which shows a shapefile as a table that can only be read:
//
//     CREATE VIRTUAL TABLE roads USING SHAPEFILE('/data/roads.shp')
//
// `shape MATCH t` holds for the rows whose box meets one of the envelopes in t: shape buffers in
// base64, separated by "|". A spatial bin index beside the file speeds that up.

#include <memory>
#include <string>

namespace Vorl_runtimecore::Geodatabase {
class Database;
class Table;
} // namespace Vorl_runtimecore::Geodatabase

namespace Vorl_runtimecore::Data_sources {

// For every database that is opened from now on, or for one.
void register_shape_file_as_database_extension();
void register_shape_file_as_database_extension(
    const std::shared_ptr<Geodatabase::Database>& database);

// Makes the shapefile a table of a database that has the module, named like the file. Its rows stay
// where they are. Throws std::runtime_error if it cannot be opened.
std::shared_ptr<Geodatabase::Table>
add_shapefile(const std::shared_ptr<Geodatabase::Database>& database, const std::string& path);

} // namespace Vorl_runtimecore::Data_sources

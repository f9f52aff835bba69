#pragma once

#include <memory>
#include <string>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// The files that the calling thread has open. A file is known by its device and inode, so any path
// to it finds it, and no path to a file that has taken its place. Nothing here keeps one open.
namespace Database_cache {

// Null if there is none.
std::shared_ptr<Database> get_database(const std::string& path);

// The same for a path that leads nowhere, but would in other letter case.
std::shared_ptr<Database> get_database_ignoring_case(const std::string& path);

void add_database(const std::shared_ptr<Database>& database);
void clear();

} // namespace Database_cache

} // namespace Vorl_runtimecore::Geodatabase

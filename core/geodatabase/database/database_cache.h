#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// The files that the calling thread has open. A file is known by its device and inode, so any path
// to it finds it, and no path to a file that has taken its place. Nothing here keeps one open.
namespace Database_cache {

// The device and the inode; nothing if there is no such file.
using File_identity = std::pair<std::uint64_t, std::uint64_t>;
std::optional<File_identity> identity_of(const std::string& path);

// Null if there is none.
std::shared_ptr<Database> get_database(const std::string& path);

// The same for a path that leads nowhere, but would in other letter case.
std::shared_ptr<Database> get_database_ignoring_case(const std::string& path);

void add_database(const std::shared_ptr<Database>& database);
void remove_database(const std::shared_ptr<Database>& database);
void clear();

// A new connection that no thread's record knows of, and which may thus pass between threads.
std::shared_ptr<Database> open_unlisted_database(const std::string& path);

} // namespace Database_cache

} // namespace Vorl_runtimecore::Geodatabase

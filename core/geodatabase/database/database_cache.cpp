/*
 * Keeps a map for each thread from a file's device and inode to a weak reference to the Database
 * open for it. A lookup first resolves the path to that identity, then treats an expired or closed
 * entry as absent. Databases are found only between add_database and remove_database or clear. The
 * map is thread_local, so it needs no lock.
 */
#include "core/geodatabase/database/database_cache.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"

#include <sys/stat.h>

#include <filesystem>

namespace Vorl_runtimecore::Geodatabase::Database_cache {

namespace {

using Db_map = std::map<File_identity, std::weak_ptr<Database>>;

// Null at the very end of a thread, when static objects may still open or delete databases.
Db_map* own_databases() {
    // A plain bool has no destructor, so it can still be read once the holder below has been
    // destroyed.
    thread_local bool destroyed = false;
    struct Holder {
        ~Holder() { destroyed = true; }
        Db_map databases;
    };
    if (destroyed)
        return nullptr;
    thread_local Holder holder;
    return &holder.databases;
}

std::shared_ptr<Database> if_open(const std::weak_ptr<Database>& entry) {
    auto database = entry.lock();
    return database && !database->is_closed_() ? database : nullptr;
}

} // namespace

std::optional<File_identity> identity_of(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0)
        return std::nullopt;
    return File_identity(status.st_dev, status.st_ino);
}

std::shared_ptr<Database> get_database(const std::string& path) {
    const Db_map* const databases = own_databases();
    const auto identity = identity_of(path);
    if (!databases || !identity)
        return nullptr;
    const auto entry = databases->find(*identity);
    return entry == databases->end() ? nullptr : if_open(entry->second);
}

std::shared_ptr<Database> get_database_ignoring_case(const std::string& path) {
    const Db_map* const databases = own_databases();
    // A path that exists is left to get_database: where letter case matters, it may be another
    // file than the one held open under a similar name.
    if (!databases || identity_of(path))
        return nullptr;
    std::error_code error; // leaves the path empty, which matches nothing
    const std::string absolute = std::filesystem::absolute(path, error).string();
    for (const auto& [identity, entry] : *databases) {
        auto database = if_open(entry);
        // The last test drops a held file that was deleted or replaced at its path, since the
        // entry still has the old identity.
        if (database && Common::Ascii::equals_ignoring_case(database->get_file(), absolute) &&
            identity_of(database->get_file()) == identity)
            return database;
    }
    return nullptr;
}

void add_database(const std::shared_ptr<Database>& database) {
    Db_map* const databases = own_databases();
    const auto identity = identity_of(database->get_file());
    if (!databases || !identity)
        return;
    // Dead entries are swept here, so the map does not grow with every file ever opened. A stale
    // entry under the same identity is overwritten.
    std::erase_if(*databases, [](const auto& entry) { return entry.second.expired(); });
    (*databases)[*identity] = database;
}

void remove_database(const std::shared_ptr<Database>& database) {
    // Compares objects rather than paths, so it also works when the file is already gone.
    if (Db_map* const databases = own_databases())
        std::erase_if(*databases,
                      [&](const auto& entry) { return entry.second.lock() == database; });
}

std::shared_ptr<Database> open_unlisted_database(const std::string& path) {
    auto database = Sqlite::open_database(path);
    database->attach_catalog_(make_catalog_for(*database));
    database->get_catalog_dataset_()->open_catalog_dataset(database);
    return database;
}

void clear() {
    if (Db_map* const databases = own_databases())
        databases->clear();
}

} // namespace Vorl_runtimecore::Geodatabase::Database_cache

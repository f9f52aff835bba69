// How databases are created, opened, closed and deleted.

#include "core/geodatabase/catalog/catalog_dataset.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/geodatabase/sql/schema_introspection.h"

#include <cstdio>
#include <filesystem>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The page size is set before anything is written, because SQLite fixes it when it first writes
// the database.
std::shared_ptr<Database> with_page_size(std::unique_ptr<Sqlite_database> connection, int bytes) {
    auto database = std::make_shared<Database>(std::move(connection));
    database->set_page_size(bytes);
    return database;
}

// The journals go only after the file itself. If that cannot be removed they must stay, as SQLite
// may need them to recover it. Their own results are ignored, since they are often not there.
bool remove_with_journals(const std::string& path) {
    if (std::remove(path.c_str()) != 0)
        return false;
    for (const char* ending : {"-journal", "-wal", "-shm"})
        std::remove((path + ending).c_str());
    return true;
}

// On failure file_size gives the largest unsigned value, not 0, so a missing file does not count
// as empty.
bool is_empty_file(const std::string& path) {
    std::error_code error;
    return std::filesystem::file_size(path, error) == 0 && !error;
}

// The master table also lists views, indexes and triggers, so one of these is enough to make the
// database count as filled.
bool has_no_tables(Database& database) {
    return !database.query("select 1 from sqlite_master").next();
}

std::shared_ptr<Database> with_stored_catalog(std::shared_ptr<Database> database) {
    // A delta has come over the network.
    if (auto& sql = database->get_connection_().connection(); sql.table_exists("GDB_DataChanges"))
        sql.distrust_schema();
    // The catalog has to be attached before it can be opened through the database. The database is
    // recorded last, so that a failure leaves none in the cache with a catalog that did not open.
    database->attach_catalog_(make_catalog_for(*database));
    database->get_catalog_dataset_()->open_catalog_dataset(database);
    Database_cache::add_database(database);
    return database;
}

// Another connection may be creating the same file: whoever gets the lock first writes the catalog.
std::shared_ptr<Database> with_new_catalog(std::shared_ptr<Database> database) {
    // The test for tables is made inside the transaction, so that no other connection can write a
    // catalog between the test and the creation.
    auto transaction = database->start_transaction();
    if (!has_no_tables(*database)) {
        transaction->abort();
        return with_stored_catalog(std::move(database));
    }
    database->attach_catalog_(std::make_unique<Catalog_dataset>());
    database->get_catalog_dataset_()->create_catalog_dataset(database);
    transaction->commit();
    Database_cache::add_database(database);
    return database;
}

// The path is a copy, because a caller passes the database's own string, which need not outlast
// the closing.
void close_and_delete(const std::shared_ptr<Database>& database, const std::string path) {
    const bool existed = Sqlite::database_exists(path);
    Database::close(database);
    // A file that is deleted on closing is gone by now, and deleting it again would throw. If it
    // was missing from the start this is false, so Sqlite::delete_database still reports it. A
    // database with an empty path has no file to name here.
    const bool went_on_closing = existed && !Sqlite::database_exists(path);
    if (!path.empty() && !went_on_closing)
        Sqlite::delete_database(path);
}

} // namespace

std::shared_ptr<Database> Sqlite::create_temp_database(bool in_memory, int page_size) {
    return with_page_size(Sqlite_database::create_temp(in_memory), page_size);
}

std::shared_ptr<Database> Sqlite::create_database(const std::string& path, bool delete_on_close,
                                                  int page_size) {
    return with_page_size(Sqlite_database::create(path, delete_on_close), page_size);
}

std::shared_ptr<Database> Sqlite::open_database(const std::string& path) {
    return std::make_shared<Database>(Sqlite_database::open(path));
}

bool Sqlite::database_exists(const std::string& path) {
    return file_exists(path);
}

void Sqlite::delete_database(const std::string& path) {
    if (!remove_with_journals(path))
        throw Database_does_not_exist_exception(path, this_library);
}

void Sqlite::delete_if_exists(const std::string& path) {
    remove_with_journals(path);
}

std::shared_ptr<Database> Database::create_database(const std::string& path, Create_option option,
                                                    int page_size) {
    // For a file of 0 bytes, `fail_existing` still throws, `replace_existing` removes it, and
    // `keep_existing` opens it, finds no tables, lets that connection go and creates the catalog
    // below.
    if (Sqlite::database_exists(path)) {
        if (option == Create_option::fail_existing)
            throw Database_already_exists_exception(path, this_library);
        if (option == Create_option::replace_existing) {
            delete_database(path);
        } else if (auto held = Database_cache::get_database(path)) {
            // Gives back the object that this thread already has, so that its open items and
            // transaction are shared instead of a second connection waiting for the first one's
            // locks.
            return held;
        } else if (auto kept = Sqlite::open_database(path); !has_no_tables(*kept)) {
            return with_stored_catalog(std::move(kept));
        }
        // A creation that was interrupted has left an empty file.
    }
    try {
        return with_new_catalog(Sqlite::create_database(path, false, page_size));
    } catch (...) {
        // A full disk leaves an empty file. Only with `keep_existing` others may be filling it.
        if (option != Create_option::keep_existing && is_empty_file(path))
            Sqlite::delete_if_exists(path);
        throw;
    }
}

std::shared_ptr<Database> Database::create_database(bool in_memory, int page_size) {
    return with_new_catalog(Sqlite::create_temp_database(in_memory, page_size));
}

std::shared_ptr<Database> Database::create_memory_database(int page_size) {
    return create_database(true, page_size);
}

std::shared_ptr<Database> Database::create_temp_database(const std::string& path, int page_size) {
    if (Sqlite::database_exists(path))
        delete_database(path);
    return with_new_catalog(Sqlite::create_database(path, true, page_size));
}

std::shared_ptr<Database> Database::open_database(const std::string& path) {
    // The exact file goes first; the search that ignores case only helps when the path leads to no
    // file.
    if (auto held = Database_cache::get_database(path))
        return held;
    if (auto held = Database_cache::get_database_ignoring_case(path))
        return held;
    return with_stored_catalog(Sqlite::open_database(path));
}

void Database::close(const std::shared_ptr<Database>& database) {
    if (database)
        database->close_();
}

void Database::delete_database(const std::shared_ptr<Database>& database) {
    if (database)
        close_and_delete(database, database->get_file());
}

void Database::delete_database(const std::string& path) {
    // Only this thread's object is looked up. If there is none, close does nothing with the null
    // and just the file is removed.
    close_and_delete(Database_cache::get_database(path), path);
}

void Database::shutdown() {
    // Objects that are still held stay open, but the next open_database for their file makes a new
    // one.
    Database_cache::clear();
}

} // namespace Vorl_runtimecore::Geodatabase

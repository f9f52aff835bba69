/*
 * Puts a layer over SQLite's default file system: an open through it first has its name tested,
 * then goes to the system's xOpen and on to reserve_room_for_log. The layer is registered once
 * under its own name. A Guarded_database asks for it by that name, and guard_default_files makes
 * it the default. write_journals_back reads the header through the file's methods and rules out a
 * foreign log before SQLite may take up the journals.
 */
#include "core/sqlite_files/safe_files.h"

#include "core/common/ascii.h"
#include "core/sqlite_files/log_origin.h"
#include "core/sqlite_files/reserved_room.h"
#include "core/sqlite_files/shared_folder.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <algorithm>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_files {

namespace {

// A change of several databases leaves a file beside them that their journals name, and which
// SQLite deletes with them. A crafted journal may name any file.
bool is_shared_journal(std::string_view name) {
    constexpr std::size_t digit_count = 9;
    // The minimum keeps this from wrapping around for short names. "x.db-mj0A1B2C3D4" has 16
    // characters, so the digits start at 7, after "x.db-mj".
    const std::size_t start = name.size() - std::min(name.size(), digit_count);
    return name.substr(0, start).ends_with("-mj") &&
           std::ranges::all_of(name.substr(start), Common::Ascii::is_hex_digit);
}

bool is_safe_to_open(const char* name, int flags) {
    struct stat status;
    if (!name)
        return true;
    if ((flags & SQLITE_OPEN_SUPER_JOURNAL) && !is_shared_journal(name))
        return false;
    // A name that finds nothing passes, as SQLite may be about to create that file. A link is
    // judged by what it leads to.
    return ::stat(name, &status) != 0 || S_ISREG(status.st_mode);
}

// Starts as a copy of the system's own, so whatever is not replaced still runs there, with the
// same size for its file objects.
struct Guarded_vfs : sqlite3_vfs {
    sqlite3_vfs* system;
};

int open_guarded(sqlite3_vfs* vfs, const char* name, sqlite3_file* file, int flags, int* granted) {
    return open_if_safe(static_cast<Guarded_vfs*>(vfs)->system, name, file, flags, granted);
}

constexpr char guarded_files[] = "kartix_guarded";

// There may be one of another plugin's copy of this code.
void register_guarded_files() {
    // Once guard_default_files has run, this finds the layer itself; the search by name then keeps
    // it from being wrapped again.
    sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
    if (!system || sqlite3_vfs_find(guarded_files))
        return;
    // For good: SQLite keeps it in a list.
    Guarded_vfs& vfs = *new Guarded_vfs{*system, system};
    vfs.zName = guarded_files;
    vfs.xOpen = open_guarded;
    sqlite3_vfs_register(&vfs, false);
}

bool exists(const std::string& path) {
    struct stat status;
    return ::stat(path.c_str(), &status) == 0;
}

// Empty if it is no database.
std::string read_header(sqlite3_file* file) {
    using namespace std::string_view_literals;
    // Just long enough for bytes 18 and 19, the format versions for writing and reading. A shorter
    // file fails to read and so counts as no database.
    std::string header(20, '\0');
    const bool is_read =
        file->pMethods &&
        file->pMethods->xRead(file, header.data(), int(header.size()), 0) == SQLITE_OK;
    return is_read && header.starts_with("SQLite format 3\0"sv) ? header : std::string();
}

} // namespace

int open_if_safe(sqlite3_vfs* system, const char* name, sqlite3_file* file, int flags,
                 int* granted) {
    // SQLite calls xClose after a failed open unless this is null.
    file->pMethods = nullptr;
    if (!is_safe_to_open(name, flags))
        return SQLITE_CANTOPEN;
    const int code = system->xOpen(system, name, file, flags, granted);
    return code == SQLITE_OK ? reserve_room_for_log(name, file, flags) : code;
}

void guard_default_files() {
    register_guarded_files();
    if (sqlite3_vfs* const guarded = sqlite3_vfs_find(guarded_files))
        sqlite3_vfs_register(guarded, true);
}

Guarded_database::Guarded_database(const std::string& path) {
    register_guarded_files();
    if (sqlite3_open_v2(path.c_str(), &handle, SQLITE_OPEN_READWRITE, guarded_files) != SQLITE_OK ||
        sqlite3_file_control(handle, "main", SQLITE_FCNTL_FILE_POINTER, &file) != SQLITE_OK ||
        !file->pMethods)
        file = nullptr;
    else if (may_be_shared(path)) // with such a lock SQLite needs no index that others could share
        sqlite3_exec(handle, "PRAGMA locking_mode = EXCLUSIVE", nullptr, nullptr, nullptr);
}

Guarded_database::~Guarded_database() {
    sqlite3_close(handle);
}

void write_journals_back(const std::string& path) {
    const Guarded_database opened(path);
    sqlite3* const database = opened.handle;
    // The callback changes nothing: its SQLITE_ABORT just tells a foreign log from SQLITE_OK.
    const auto has_foreign_log = [&] {
        return exists(path + "-wal") &&
               (says_it_has_no_log(opened.file) ||
                treat_log_of_another(path, [] { return SQLITE_ABORT; }) != SQLITE_OK);
    };
    // Reading anything takes up the journals.
    if (opened.file && !read_header(opened.file).empty() && !has_foreign_log() &&
        sqlite3_busy_timeout(database, 1000) == SQLITE_OK &&
        sqlite3_exec(database, "PRAGMA schema_version", nullptr, nullptr, nullptr) == SQLITE_OK)
        sqlite3_wal_checkpoint_v2(database, "main", SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
}

// Not the opposite of says_it_has_log: both are false for an unreadable header, or for versions 2
// and 1.
bool says_it_has_no_log(sqlite3_file* file) {
    const std::string header = read_header(file);
    return !header.empty() && header[18] == 1 && header[19] == 1;
}

bool says_it_has_log(sqlite3_file* file) {
    const std::string header = read_header(file);
    return !header.empty() && header[19] == 2;
}

} // namespace Vorl_runtimecore::Sqlite_files

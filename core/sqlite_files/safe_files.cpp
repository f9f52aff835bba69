#include "core/sqlite_files/safe_files.h"

#include "core/common/ascii.h"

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
    const std::size_t start = name.size() - std::min(name.size(), digit_count);
    return name.substr(0, start).ends_with("-mj") &&
           std::ranges::all_of(name.substr(start), Common::Ascii::is_hex_digit);
}

struct Guarded_vfs : sqlite3_vfs {
    sqlite3_vfs* system;
};

int open_if_safe(sqlite3_vfs* vfs, const char* name, sqlite3_file* file, int flags, int* granted) {
    sqlite3_vfs* const system = static_cast<Guarded_vfs*>(vfs)->system;
    file->pMethods = nullptr;
    return is_safe_to_open(name, flags) ? system->xOpen(system, name, file, flags, granted)
                                        : SQLITE_CANTOPEN;
}

} // namespace

bool is_safe_to_open(const char* name, int flags) {
    struct stat status;
    if (!name)
        return true;
    if ((flags & SQLITE_OPEN_SUPER_JOURNAL) && !is_shared_journal(name))
        return false;
    return ::stat(name, &status) != 0 || S_ISREG(status.st_mode);
}

void guard_default_files() {
    constexpr char name[] = "kartix_guarded";
    sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
    if (!system || sqlite3_vfs_find(name)) // of another plugin's copy of this code
        return;
    // For good: SQLite keeps it in a list.
    Guarded_vfs& vfs = *new Guarded_vfs{*system, system};
    vfs.zName = name;
    vfs.xOpen = open_if_safe;
    sqlite3_vfs_register(&vfs, true);
}

} // namespace Vorl_runtimecore::Sqlite_files

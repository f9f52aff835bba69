/*
 * Deals with a write-ahead log that lies beside a database but belongs to another file, which the
 * database has replaced. put_foreign_log_aside decides whether the log is foreign, and
 * rename_foreign_log moves it away, or removes it if empty.
 */
#include "core/sqlite_rs/handles/foreign_log.h"

#include "core/common/report.h"
#include "core/sqlite_files/log_origin.h"
#include "core/sqlite_files/safe_files.h"

#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// Unlike stat, lstat also finds a symbolic link whose target is missing.
bool is_name_taken(const std::string& path) {
    struct stat status {};
    return lstat(path.c_str(), &status) == 0;
}

} // namespace

// The file must come without a lock, since xUnlock gives up whatever lock it has.
int put_foreign_log_aside(const char* path, sqlite3_file* file) {
    struct stat status {};
    if (stat((std::string(path) + "-wal").c_str(), &status) != 0)
        return SQLITE_OK;
    // The lock keeps others from giving the file a log meanwhile. Who has a greater one is writing
    // without a log, or looking into this, too.
    if (file->pMethods->xLock(file, SQLITE_LOCK_SHARED) != SQLITE_OK)
        return SQLITE_OK;
    const bool has_no_log = Sqlite_files::says_it_has_no_log(file);
    const int code = has_no_log ? rename_foreign_log(path) : SQLITE_OK;
    file->pMethods->xUnlock(file, SQLITE_LOCK_NONE);
    if (has_no_log || status.st_size == 0 || !S_ISREG(status.st_mode))
        return code;
    // Runs after the unlock, with the renaming handed over as a callback.
    return Sqlite_files::treat_log_of_another(path, [&] { return rename_foreign_log(path); });
}

int rename_foreign_log(const char* path) {
    const std::string log = std::string(path) + "-wal";
    const std::string index = std::string(path) + "-shm";
    const std::string kept = name_aside(log, is_name_taken);
    struct stat status {};
    if (stat(log.c_str(), &status) != 0)
        return SQLITE_OK;
    const bool has_edits = status.st_size > 0;
    const int result = has_edits ? std::rename(log.c_str(), kept.c_str()) : unlink(log.c_str());
    // ENOENT means that someone else has taken the log away since the stat, which is as good as
    // done.
    if (result != 0 && errno != ENOENT) {
        if (!has_edits)
            return SQLITE_OK; // it changes nothing
        Common::report("%s is the log of another file, which %s has replaced. It must be removed "
                       "before this can be opened.",
                       log.c_str(), path);
        return SQLITE_CANTOPEN;
    }
    // The index describes the log that is now gone; SQLite builds a new one when it needs it.
    unlink(index.c_str());
    if (has_edits && result == 0)
        Common::report("%s has replaced another file. The last edits of that are not in it, but "
                       "kept in %s.",
                       path, kept.c_str());
    return SQLITE_OK;
}

} // namespace Vorl_runtimecore::Sqlite_rs

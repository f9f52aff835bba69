/*
 * Registers with SQLite a copy of its default file system in which only the way to open files
 * differs. A sub-journal becomes a Statement_journal with its own method table, while other files
 * go through the checks of Sqlite_files to the system's file system. Reads and writes of a journal
 * are split at the first megabyte: bytes below it lie in a heap block, and the rest in a system
 * file that is opened by the first write to reach it.
 */
#include "core/sqlite_rs/handles/statement_journal.h"

#include "core/sqlite_files/safe_files.h"
#include "core/sqlite_files/shared_folder.h"
#include "core/sqlite_rs/handles/foreign_log.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstring>
#include <new>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

constexpr sqlite3_int64 journal_bytes_in_memory = 1 << 20;

// A Statement_journal is written from its start, read back to undo a statement or a savepoint, and
// gone when it is closed. The file for the bytes beyond those in memory follows it in its block.
struct Statement_journal : sqlite3_file {
    sqlite3_vfs* system;
    int flags;
    char* memory;
    // Counts the bytes in memory and in the overflow file together. It grows only after a write
    // has succeeded in full.
    sqlite3_int64 size = 0;

    static Statement_journal& of(sqlite3_file* file) {
        return *static_cast<Statement_journal*>(file);
    }
    // Lies in the room that `szOsFile` was enlarged by. Its `pMethods` is null until the file has
    // been opened.
    sqlite3_file* overflow() { return reinterpret_cast<sqlite3_file*>(this + 1); }
};

// How many of these bytes lie in memory.
int part_in_memory(int count, sqlite3_int64 offset) {
    // With 4096 bytes at offset 1,046,528, 2048 are left below 1,048,576 and lie in memory. From
    // an offset beyond that the difference is negative, and the clamp makes it 0.
    return int(std::clamp<sqlite3_int64>(journal_bytes_in_memory - offset, 0, count));
}

int read_journal(sqlite3_file* file, void* out, int count, sqlite3_int64 offset) {
    Statement_journal& journal = Statement_journal::of(file);
    // SQLite expects zeros for what a short read lacks, so the buffer must not be left as it was.
    if (offset + count > journal.size) {
        std::memset(out, 0, count);
        return SQLITE_IOERR_SHORT_READ;
    }
    const int held = part_in_memory(count, offset);
    if (held > 0)
        std::memcpy(out, journal.memory + offset, held);
    if (held == count)
        return SQLITE_OK;
    sqlite3_file* const rest = journal.overflow();
    return rest->pMethods->xRead(rest, static_cast<char*>(out) + held, count - held,
                                 offset + held - journal_bytes_in_memory);
}

int write_journal(sqlite3_file* file, const void* bytes, int count, sqlite3_int64 offset) {
    Statement_journal& journal = Statement_journal::of(file);
    const int held = part_in_memory(count, offset);
    if (held > 0)
        std::memcpy(journal.memory + offset, bytes, held);
    int code = SQLITE_OK;
    sqlite3_file* const rest = journal.overflow();
    // A null name makes the system's file system choose a temporary file. Small journals get by
    // without this call.
    if (held < count && !rest->pMethods)
        code = journal.system->xOpen(journal.system, nullptr, rest, journal.flags, nullptr);
    if (held < count && code == SQLITE_OK)
        code = rest->pMethods->xWrite(rest, static_cast<const char*>(bytes) + held, count - held,
                                      offset + held - journal_bytes_in_memory);
    if (code == SQLITE_OK)
        journal.size = std::max(journal.size, offset + count);
    return code;
}

int close_journal(sqlite3_file* file) {
    Statement_journal& journal = Statement_journal::of(file);
    sqlite3_free(journal.memory);
    sqlite3_file* const rest = journal.overflow();
    return rest->pMethods ? rest->pMethods->xClose(rest) : SQLITE_OK;
}

sqlite3_io_methods make_journal_methods() {
    sqlite3_io_methods methods{};
    methods.iVersion = 1;
    methods.xClose = close_journal;
    methods.xRead = read_journal;
    methods.xWrite = write_journal;
    methods.xTruncate = [](sqlite3_file* file, sqlite3_int64 size) {
        // Nothing is freed or cut here. Later writes go over the old bytes, and reads are stopped
        // by `size`.
        Statement_journal::of(file).size = std::min(Statement_journal::of(file).size, size);
        return SQLITE_OK;
    };
    methods.xFileSize = [](sqlite3_file* file, sqlite3_int64* size) {
        *size = Statement_journal::of(file).size;
        return SQLITE_OK;
    };
    // Syncing would be wasted, as the journal serves only to undo work of the running process.
    methods.xSync = methods.xLock = methods.xUnlock = [](sqlite3_file*, int) { return SQLITE_OK; };
    methods.xFileControl = [](sqlite3_file*, int, void*) { return SQLITE_NOTFOUND; };
    methods.xDeviceCharacteristics = [](sqlite3_file*) { return 0; };
    return methods;
}

// The default file system, under another name and with another way to open files.
struct Journal_vfs : sqlite3_vfs {
    sqlite3_vfs* system;
};

int open_journal_or_file(sqlite3_vfs* vfs, const char* name, sqlite3_file* file, int flags,
                         int* granted) {
    static const sqlite3_io_methods methods = make_journal_methods();
    sqlite3_vfs* const system = static_cast<Journal_vfs*>(vfs)->system;
    if (!(flags & SQLITE_OPEN_SUBJOURNAL)) {
        int code = Sqlite_files::open_if_safe(system, name, file, flags, granted);
        if (code != SQLITE_OK || !name || !(flags & SQLITE_OPEN_MAIN_DB))
            return code;
        code = put_foreign_log_aside(name, file);
        Sqlite_files::refuse_shared_log(name, file);
        return code;
    }
    auto* const memory = static_cast<char*>(sqlite3_malloc64(journal_bytes_in_memory));
    // If memory ran out, the null method table tells SQLite that there is nothing to close.
    auto* const journal =
        new (file) Statement_journal{{memory ? &methods : nullptr}, system, flags, memory};
    journal->overflow()->pMethods = nullptr;
    if (granted)
        *granted = flags;
    return memory ? SQLITE_OK : SQLITE_NOMEM;
}

} // namespace

const char* statement_journal_vfs() {
    static const char* const name = []() -> const char* {
        sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
        if (!system)
            return nullptr;
        // On the heap for good: SQLite's list of file systems may outlast this module's memory.
        Journal_vfs& vfs = *new Journal_vfs{*system, system};
        vfs.zName = sqlite3_mprintf("kartix_%p", &vfs);
        // SQLite allocates this many bytes for each file, so a journal's block holds the
        // Statement_journal and a whole system file behind it.
        vfs.szOsFile += sizeof(Statement_journal);
        vfs.xOpen = open_journal_or_file;
        return vfs.zName && sqlite3_vfs_register(&vfs, false) == SQLITE_OK ? vfs.zName : nullptr;
    }();
    return name;
}

} // namespace Vorl_runtimecore::Sqlite_rs

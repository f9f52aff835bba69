#include "core/sqlite_files/reserved_room.h"

#include "core/sqlite_files/log_checksums.h"
#include "core/sqlite_files/log_format.h"
#include "core/sqlite_files/shared_folder.h"

#include <sqlite3.h>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <new>

namespace Vorl_runtimecore::Sqlite_files {

namespace {

constexpr int checkpoint_lock = 1; // from SQLite's description of the log

// A question to an open file: whether it does all this already. Another plugin's copy of this code
// may have opened it (see safe_files.cpp).
constexpr int reserves_room = 1'801'548'146;

// The methods of one open file, which SQLite finds by a pointer in the file.
struct Methods : sqlite3_io_methods {
    const sqlite3_io_methods* system;
    sqlite3_file* database = nullptr;  // that of a log
    std::int64_t page_size = 0;        // of a log; 0 before it is needed
    sqlite3_int64 last_frame = 0;      // of the latest commit that this has written to a log
    const char* shared_path = nullptr; // of a database that refuses a log
    bool is_in_checkpoint = false;
    bool lacks_room = false;

    static Methods& of(sqlite3_file* file) {
        return *static_cast<Methods*>(const_cast<sqlite3_io_methods*>(file->pMethods));
    }
};

// Makes the file that long, with room for each block. A failure leaves it as it was. SQLite does so
// itself for files that are to grow by pieces.
bool reserve(sqlite3_file* file, sqlite3_int64 size) {
    const sqlite3_io_methods& system = *Methods::of(file).system;
    sqlite3_int64 former = 0;
    if (system.xFileSize(file, &former) != SQLITE_OK)
        return false;
    int piece = 1;
    system.xFileControl(file, SQLITE_FCNTL_CHUNK_SIZE, &piece);
    const bool has_room = system.xFileControl(file, SQLITE_FCNTL_SIZE_HINT, &size) == SQLITE_OK;
    piece = 0;
    system.xFileControl(file, SQLITE_FCNTL_CHUNK_SIZE, &piece);
    if (!has_room)
        system.xTruncate(file, former);
    return has_room;
}

int lock_shared_database(sqlite3_file* file, int level) {
    const Methods& methods = Methods::of(file);
    return lock_shared(methods.shared_path, file, *methods.system, level);
}

int unlock_shared_database(sqlite3_file* file, int level) {
    const Methods& methods = Methods::of(file);
    return unlock_shared(methods.shared_path, file, *methods.system, level);
}

int close_file(sqlite3_file* file) {
    const std::unique_ptr<Methods> methods(&Methods::of(file));
    if (methods->shared_path)
        close_shared(methods->shared_path, file, *methods->system);
    file->pMethods = methods->system;
    return methods->system->xClose(file);
}

// A checkpoint says how long the file will be, but does not ask whether there is room.
int control_file(sqlite3_file* file, int operation, void* argument) {
    Methods& methods = Methods::of(file);
    if (operation == reserves_room)
        return SQLITE_OK;
    if (operation == refuses_log) {
        methods.iVersion = version_without_index;
        methods.xLock = lock_shared_database;
        methods.xUnlock = unlock_shared_database;
        methods.shared_path = static_cast<const char*>(argument);
        return SQLITE_OK;
    }
    if (operation == SQLITE_FCNTL_CKPT_START || operation == SQLITE_FCNTL_CKPT_DONE) {
        methods.is_in_checkpoint = operation == SQLITE_FCNTL_CKPT_START;
        methods.lacks_room = false;
    }
    if (operation == SQLITE_FCNTL_SIZE_HINT && methods.is_in_checkpoint)
        methods.lacks_room = !reserve(file, *static_cast<sqlite3_int64*>(argument));
    return methods.system->xFileControl(file, operation, argument);
}

int write_database(sqlite3_file* file, const void* bytes, int count, sqlite3_int64 offset) {
    const Methods& methods = Methods::of(file);
    return methods.lacks_room ? SQLITE_FULL : methods.system->xWrite(file, bytes, count, offset);
}

// The lock keeps checkpoints from writing where the file grows. While there is one, the commit goes
// on without room, which a later one takes.
bool has_room_for(sqlite3_file* log, std::int64_t page_count) {
    Methods& methods = Methods::of(log);
    sqlite3_file* const database = methods.database;
    unsigned char size[4];
    if (methods.page_size == 0 && methods.system->xRead(log, size, sizeof(size), 8) == SQLITE_OK)
        methods.page_size = read_number(size);
    const sqlite3_int64 needed = page_count * methods.page_size;
    const sqlite3_io_methods& system = *Methods::of(database).system;
    sqlite3_int64 present = 0;
    if (system.xFileSize(database, &present) != SQLITE_OK || present >= needed ||
        system.xShmLock(database, checkpoint_lock, 1, SQLITE_SHM_LOCK | SQLITE_SHM_EXCLUSIVE) !=
            SQLITE_OK)
        return true;
    const bool has_room = reserve(database, needed);
    system.xShmLock(database, checkpoint_lock, 1, SQLITE_SHM_UNLOCK | SQLITE_SHM_EXCLUSIVE);
    return has_room;
}

// The last page of a commit comes with the number of pages that the database has from then on.
int write_log(sqlite3_file* log, const void* bytes, int count, sqlite3_int64 offset) {
    if (count == frame_header_size && offset >= log_header_size) {
        const auto page_count = read_number(static_cast<const unsigned char*>(bytes) + 4);
        if (page_count > 0 && !has_room_for(log, page_count))
            return SQLITE_FULL;
        if (page_count > 0)
            Methods::of(log).last_frame = offset;
    }
    return Methods::of(log).system->xWrite(log, bytes, count, offset);
}

// SQLite reads pages and whole frames, and a checksum only in a commit.
int read_log(sqlite3_file* log, void* out, int count, sqlite3_int64 offset) {
    const Methods& methods = Methods::of(log);
    return count == checksum_size && offset > log_header_size
               ? read_checksum(log, *methods.system, out, offset, methods.last_frame)
               : methods.system->xRead(log, out, count, offset);
}

} // namespace

int reserve_room_for_log(const char* name, sqlite3_file* file, int flags) {
    const bool is_log = flags & SQLITE_OPEN_WAL;
    const sqlite3_io_methods* const system = file->pMethods;
    if (!name || !(is_log || flags & SQLITE_OPEN_MAIN_DB) ||
        system->xFileControl(file, reserves_room, nullptr) == SQLITE_OK)
        return SQLITE_OK;
    auto* const methods = new (std::nothrow) Methods{*system, system};
    if (!methods) {
        system->xClose(file);
        file->pMethods = nullptr;
        return SQLITE_NOMEM;
    }
    if (is_log) {
        methods->database = sqlite3_database_file_object(name);
        methods->xRead = read_log;
    }
    methods->xClose = close_file;
    methods->xWrite = is_log ? write_log : write_database;
    methods->xFileControl = control_file;
    file->pMethods = methods;
    return SQLITE_OK;
}

bool has_room_for_log(const std::string& file) {
    constexpr std::uintmax_t size_of_index = 32 << 10, least_room = 2 * size_of_index;
    std::error_code error;
    const std::filesystem::space_info disk = std::filesystem::space(file, error);
    return error || disk.capacity == 0 || disk.available >= least_room; // some tell nothing
}

} // namespace Vorl_runtimecore::Sqlite_files

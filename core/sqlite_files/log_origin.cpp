#include "core/sqlite_files/log_origin.h"

#include "core/common/report.h"
#include "core/sqlite_files/log_format.h"
#include "core/sqlite_files/safe_files.h"
#include "core/sqlite_files/shared_folder.h"

#include <sqlite3.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <thread>
#include <vector>

namespace Vorl_runtimecore::Sqlite_files {

namespace {

using Bytes = std::vector<unsigned char>;

// Larger files are not read whole.
constexpr sqlite3_int64 most_bytes_to_check = 32 << 20;

// The start of a database's first page.
struct Database_header {
    std::array<unsigned char, 100> bytes{};

    std::uint32_t page_size() const {
        const std::uint32_t size = bytes[16] << 8 | bytes[17];
        return size == 1 ? 65536 : size;
    }
    std::uint32_t change_counter() const { return read_number(&bytes[24]); }
    std::uint32_t page_count() const { return read_number(&bytes[28]); }
    bool has_page_count() const { return change_counter() == read_number(&bytes[92]); }
    bool may_shrink() const { return read_number(&bytes[52]) != 0; }
    bool operator==(const Database_header&) const = default;
};

// What the transactions of a log say about the file that they were written for.
class Log {
public:
    Log(const std::string& path, const Database_header& present)
        : stream_(path, std::ios::binary), present_(present) {
        unsigned char header[log_header_size];
        if (!read_(header, sizeof(header)) || (read_number(header) & ~1u) != 0x377f0682 ||
            read_number(header + 8) != present.page_size() || present.page_size() < 512)
            return;
        Log_checksum sum(header);
        sum.add(header, 24);
        if (sum.is_at(header + 24))
            read_frames_(header + 16, sum);
    }

    bool has_edits() const { return page_count_ > 0; }

    // Whether the first transaction surely found another file. The header that it found stays until
    // a checkpoint writes one of the log's over it.
    bool is_of_another() const { return contradicts_ && !has_present_header_; }

    sqlite3_int64 size_with_edits() const {
        return sqlite3_int64(page_count_) * present_.page_size();
    }

    // Puts the edits into the bytes of the file.
    bool write_into(Bytes& file) {
        const std::size_t size = present_.page_size();
        file.resize(std::size_t(size_with_edits()));
        stream_.clear();
        return std::ranges::all_of(pages_, [&](const auto& entry) {
            const auto [page, offset] = entry;
            return page > page_count_ ||
                   (stream_.seekg(offset) && read_(&file[(page - 1) * size], size));
        });
    }

    // Whether a checkpoint has written any page already.
    bool is_partly_in(sqlite3_file* file) {
        const int size = int(present_.page_size());
        Bytes written(size), present(size);
        stream_.clear();
        return std::ranges::any_of(pages_, [&](const auto& entry) {
            const auto [page, offset] = entry;
            return stream_.seekg(offset) && read_(written.data(), size) &&
                   file->pMethods->xRead(file, present.data(), size,
                                         sqlite3_int64(page - 1) * size) == SQLITE_OK &&
                   written == present;
        });
    }

private:
    using Pages = std::map<std::uint32_t, std::streamoff>; // and where their latest copies are

    bool read_(unsigned char* bytes, std::size_t count) {
        return bool(stream_.read(reinterpret_cast<char*>(bytes), std::streamsize(count)));
    }

    // Ends where SQLite does, which ignores the rest.
    void read_frames_(const unsigned char* salt, Log_checksum sum) {
        Bytes frame(frame_header_size + present_.page_size());
        const unsigned char* const page = &frame[frame_header_size];
        Pages changed;
        std::optional<Database_header> first_header;
        for (std::streamoff offset = log_header_size; read_(frame.data(), frame.size());
             offset += std::streamoff(frame.size())) {
            sum.add(frame.data(), 8);
            sum.add(page, present_.page_size());
            const std::uint32_t number = read_number(frame.data());
            const std::uint32_t page_count = read_number(&frame[4]); // at the end of a transaction
            if (number == 0 || std::memcmp(&frame[8], salt, 8) != 0 || !sum.is_at(&frame[16]))
                return;
            changed[number] = offset + frame_header_size;
            if (number == 1) {
                Database_header header;
                std::copy_n(page, header.bytes.size(), header.bytes.begin());
                has_present_header_ |= header == present_;
                if (!first_header)
                    first_header = header;
            }
            if (page_count == 0)
                continue;
            page_count_ = page_count;
            for (const auto& [each, place] : changed)
                pages_[each] = place;
            changed.clear();
            if (!is_header_changed_)
                compare_(first_header);
            is_header_changed_ = first_header.has_value();
        }
    }

    // After each transaction up to the first that has changed the header.
    void compare_(const std::optional<Database_header>& changed) {
        if (!present_.has_page_count())
            return;
        if (!changed) { // as it must be if the file grows
            contradicts_ |= page_count_ != present_.page_count();
            return;
        }
        // A connection counts all its changes as one.
        const std::uint32_t steps = changed->change_counter() - present_.change_counter();
        // To make a file smaller, SQLite writes all of it anew, unless it may move single pages.
        const bool is_cut = page_count_ < present_.page_count() && !present_.may_shrink() &&
                            pages_.size() + 1 < page_count_;
        contradicts_ |= steps > 1 || is_cut;
    }

    std::ifstream stream_;
    const Database_header present_;
    Pages pages_;
    std::uint32_t page_count_ = 0;
    bool is_header_changed_ = false;
    bool has_present_header_ = false;
    bool contradicts_ = false;
};

// Whether the pages of a database fit together. Nothing if that cannot be told.
std::optional<bool> is_sound(Bytes& file) {
    sqlite3* database = nullptr;
    sqlite3_stmt* check = nullptr;
    file[18] = file[19] = 1; // or SQLite would look for a log
    int code = sqlite3_open(":memory:", &database);
    if (code == SQLITE_OK)
        code = sqlite3_deserialize(database, "main", file.data(), sqlite3_int64(file.size()),
                                   sqlite3_int64(file.size()), SQLITE_DESERIALIZE_READONLY);
    if (code == SQLITE_OK)
        code = sqlite3_prepare_v2(database, "PRAGMA quick_check(1)", -1, &check, nullptr);
    // All pages come first. The rows that would follow may run what a stranger's schema says.
    sqlite3_progress_handler(
        database, 1000, [](void*) { return 1; }, nullptr);
    if (code == SQLITE_OK)
        code = sqlite3_step(check);
    std::optional<bool> result;
    if (code == SQLITE_ROW)
        result = sqlite3_stricmp(reinterpret_cast<const char*>(sqlite3_column_text(check, 0)),
                                 "ok") == 0;
    else if (code == SQLITE_INTERRUPT || code == SQLITE_CORRUPT || code == SQLITE_NOTADB)
        result = code == SQLITE_INTERRUPT;
    sqlite3_finalize(check);
    sqlite3_close(database);
    return result;
}

// Whether the file is sound, but not with the edits of the log.
bool is_damaged_by(Log& log, sqlite3_file* file) {
    sqlite3_int64 size = 0;
    if (file->pMethods->xFileSize(file, &size) != SQLITE_OK ||
        std::max(size, log.size_with_edits()) > most_bytes_to_check)
        return false;
    Bytes present(std::size_t(size), 0);
    if (file->pMethods->xRead(file, present.data(), int(size), 0) != SQLITE_OK)
        return false;
    Bytes merged = present;
    return log.write_into(merged) && is_sound(merged) == false && is_sound(present) == true;
}

// The log may belong to a file that is much newer, as times tell little. If it does not, and only
// values were changed there, nothing else shows it.
void tell_of_newer_file(const std::string& path, Log& log, sqlite3_file* file) {
    std::error_code error;
    const auto written = std::filesystem::last_write_time(path, error);
    const auto edited = std::filesystem::last_write_time(path + "-wal", error);
    if (!error && written - edited > std::chrono::minutes(1) && !log.is_partly_in(file))
        Common::report("%s is newer than the last edits in its log, which are added to it now. If "
                       "it was changed elsewhere and copied back, some of these changes may be "
                       "undone: compare it with the copy.",
                       path.c_str());
}

// Whoever has the log open has set up its index. True also if that cannot be told.
bool has_index(sqlite3_file* file) {
    constexpr int index_size = 32 << 10;
    volatile void* index = nullptr;
    const int code = file->pMethods->xShmMap(file, 0, index_size, 0, &index);
    file->pMethods->xShmUnmap(file, 0);
    return code != SQLITE_OK || index;
}

// Gets the only lock on a database whose log nobody has open. Whoever has it open holds a lock as
// long. Others are just opening the database, and soon let go. Where computers share no index,
// nothing tells the ones from the others, and so it waits for nobody.
bool lock_unused(sqlite3_file* file, bool is_shared) {
    const sqlite3_io_methods& methods = *file->pMethods;
    int code = SQLITE_BUSY;
    for (int tries = 0; code == SQLITE_BUSY && tries < (is_shared ? 1 : 100); ++tries) {
        if (tries > 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (!is_shared && has_index(file))
            return false;
        code = methods.xLock(file, SQLITE_LOCK_SHARED);
        if (code == SQLITE_OK)
            code = methods.xLock(file, SQLITE_LOCK_EXCLUSIVE);
        if (code != SQLITE_OK)
            methods.xUnlock(file, SQLITE_LOCK_NONE);
    }
    return code == SQLITE_OK;
}

} // namespace

int treat_log_of_another(const std::string& path, const std::function<int()>& treat) {
    const Guarded_database opened(path);
    sqlite3_file* const file = opened.file;
    if (!file || file->pMethods->iVersion < 2 || !lock_unused(file, may_be_shared(path)))
        return SQLITE_OK;
    const int code = is_log_of_another(path, file) ? treat() : SQLITE_OK;
    file->pMethods->xUnlock(file, SQLITE_LOCK_NONE);
    return code;
}

bool is_log_of_another(const std::string& path, sqlite3_file* file) {
    Database_header header;
    if (file->pMethods->xRead(file, header.bytes.data(), int(header.bytes.size()), 0) != SQLITE_OK)
        return false;
    Log log(path + "-wal", header);
    if (!log.has_edits())
        return false;
    if (log.is_of_another() || is_damaged_by(log, file))
        return true;
    tell_of_newer_file(path, log, file);
    return false;
}

} // namespace Vorl_runtimecore::Sqlite_files

/*
 * Works out the running checksum of a write-ahead log up to a given frame, and completes frames
 * that were written without salt and checksum. It goes back to the latest frame that has them, or
 * to the log's header, then forward again, since each sum continues the one before.
 */
#include "core/sqlite_files/log_checksums.h"

#include "core/sqlite_files/log_format.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

namespace Vorl_runtimecore::Sqlite_files {

namespace {

// Where they are in the header of the log, and in that of a frame. The salt comes before the sum.
constexpr int salt_of_log = 16, salt_of_frame = 8, salt_size = 8;
constexpr int sum_of_log = 24, sum_of_frame = 16;

} // namespace

int read_checksum(sqlite3_file* log, const sqlite3_io_methods& system, void* checksum,
                  sqlite3_int64 offset, sqlite3_int64 last_frame) {
    unsigned char header[log_header_size];
    int code = system.xRead(log, header, sizeof(header), 0);
    if (code != SQLITE_OK)
        return code;
    const sqlite3_int64 frame_size = frame_header_size + sqlite3_int64(read_number(header + 8));
    const std::unique_ptr<unsigned char[]> frame(new (std::nothrow) unsigned char[frame_size]);
    if (!frame)
        return SQLITE_NOMEM;

    // `offset` is the place of a sum inside a frame's header, so this gives the start of that
    // frame.
    const sqlite3_int64 last = std::min(offset - sum_of_frame, last_frame);
    Log_checksum sum(header);
    sum.read(header + sum_of_log);
    // With pages of 4096 bytes, frames start at 32, 4152 and 8272. If only the first has a sum,
    // `next` falls from 12392 to 4152.
    sqlite3_int64 next = last + frame_size; // the first without a checksum
    for (; next > log_header_size; next -= frame_size) {
        constexpr unsigned char none[salt_size + checksum_size]{};
        code = system.xRead(log, frame.get(), frame_header_size, next - frame_size);
        if (code != SQLITE_OK)
            return code;
        if (std::memcmp(&frame[salt_of_frame], none, sizeof(none)) != 0) {
            sum.read(&frame[sum_of_frame]);
            break;
        }
    }
    for (; next <= last; next += frame_size) {
        code = system.xRead(log, frame.get(), int(frame_size), next);
        if (code != SQLITE_OK)
            return code;
        std::copy_n(header + salt_of_log, salt_size, &frame[salt_of_frame]);
        // The sum covers the header's first 8 bytes and the page, but not the salt.
        sum.add(frame.get(), salt_of_frame);
        sum.add(&frame[frame_header_size], frame_size - frame_header_size);
        sum.write(&frame[sum_of_frame]);
        code = system.xWrite(log, frame.get(), frame_header_size, next);
        if (code != SQLITE_OK)
            return code;
    }
    sum.write(static_cast<unsigned char*>(checksum));
    return SQLITE_OK;
}

} // namespace Vorl_runtimecore::Sqlite_files

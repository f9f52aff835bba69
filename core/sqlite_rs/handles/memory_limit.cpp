/*
 * Puts counting functions around SQLite's allocator, so that each thread has its own allowance in
 * memory_left. A Memory_limit lowers the allowance for its life and then charges what was used to
 * the one around it. If SQLite no longer accepts other functions, a ceiling on the memory of the
 * whole process takes their place, and is_exceeded has to be polled.
 */
#include "core/sqlite_rs/handles/memory_limit.h"

#include <sqlite3.h>

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

constexpr std::int64_t unlimited = Memory_limit::unlimited;

thread_local std::int64_t memory_left = unlimited;
thread_local std::int64_t memory_ceiling = unlimited; // for all threads
thread_local Memory_limit::Must_stop must_stop;
thread_local unsigned short_pieces = 0;
sqlite3_mem_methods usual_memory;

// The value for unlimited is a marker and has to stay exact. Returned memory comes in as a
// negative number and raises the allowance, even if it was taken before the limit began.
void count_memory(std::int64_t bytes) {
    if (memory_left != unlimited)
        memory_left -= bytes;
}

// The size is checked first, so must_stop isn't asked about a piece that is refused anyway. From
// 10,000 bytes on each piece asks; of the shorter ones, every hundredth on the thread does.
bool is_refused(std::int64_t size) {
    constexpr std::int64_t long_piece = 10'000;
    constexpr unsigned short_pieces_per_question = 100;
    return size > memory_left ||
           (must_stop.ask &&
            (size >= long_piece || ++short_pieces % short_pieces_per_question == 0) &&
            must_stop.ask(must_stop.subject));
}

void* take_memory(int size) {
    if (is_refused(size))
        return nullptr;
    void* const memory = usual_memory.xMalloc(size);
    if (memory)
        count_memory(usual_memory.xSize(memory));
    return memory;
}

void return_memory(void* memory) {
    if (memory)
        count_memory(-std::int64_t{usual_memory.xSize(memory)});
    usual_memory.xFree(memory);
}

void* resize_memory(void* memory, int size) {
    const std::int64_t former = usual_memory.xSize(memory);
    // Only the growth needs room: from 1,000 to 1,500 bytes it is 500. Shrinking is never refused.
    // If xRealloc fails, the old block remains and the count with it.
    if (size > former && is_refused(size - former))
        return nullptr;
    void* const resized = usual_memory.xRealloc(memory, size);
    if (resized)
        count_memory(usual_memory.xSize(resized) - former);
    return resized;
}

// What was taken before this may be returned after it, as the memory itself stays the usual one.
bool count_for_each_thread() {
    if (sqlite3_config(SQLITE_CONFIG_GETMALLOC, &usual_memory) != SQLITE_OK)
        return false;
    sqlite3_mem_methods counting = usual_memory;
    counting.xMalloc = take_memory;
    counting.xFree = return_memory;
    counting.xRealloc = resize_memory;
    return sqlite3_config(SQLITE_CONFIG_MALLOC, &counting) == SQLITE_OK;
}

// Runs while the program's static objects are initialized, because sqlite3_config is refused once
// SQLite is initialized.
const bool counts_for_each_thread = count_for_each_thread();

} // namespace

// What one within another takes counts for both.
Memory_limit::Memory_limit(std::int64_t bytes, Must_stop stop)
    : former_left_(memory_left), former_ceiling_(memory_ceiling),
      former_must_stop_(std::exchange(must_stop, stop)), bytes_(std::min(bytes, memory_left)) {
    if (counts_for_each_thread)
        memory_left = bytes_;
    else if (bytes != unlimited)
        memory_ceiling = sqlite3_memory_used() + bytes;
}

Memory_limit::~Memory_limit() {
    // With 100 left outside and a limit of 30 of which 10 remain, 20 were used, so 80 are left
    // outside.
    if (counts_for_each_thread)
        memory_left = former_left_ == unlimited ? unlimited : former_left_ - (bytes_ - memory_left);
    memory_ceiling = former_ceiling_;
    must_stop = former_must_stop_;
}

bool Memory_limit::is_exceeded() {
    // Where each thread is counted, the ceiling stays unlimited and this is false.
    return memory_ceiling != unlimited && sqlite3_memory_used() > memory_ceiling;
}

} // namespace Vorl_runtimecore::Sqlite_rs

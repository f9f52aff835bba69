/*
 * Keeps the SQL that a database file brings along from running or growing without end. The
 * constructor scans the stored schema and notes which functions, views and modules could be
 * costly, and those notes later decide how strictly a step is held. `prepare` and `step` wrap the
 * SQLite calls in `within_limits_`, while a progress handler looks again and again at the work,
 * the memory and the time. The time allowed follows from the file's size, from whether the
 * statement writes, and from whether the thread serves a window. The state of the step at hand
 * lives in the object, so the flags that `allowed_time_` reads must be set before a call begins.
 */
#include "core/sqlite_rs/handles/schema_limits.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/handles/memory_limit.h"
#include "core/sqlite_rs/handles/work_limit.h"

#include <pthread.h>
#include <sqlite3.h>
#include <sys/stat.h>

#include <algorithm>
#include <ctime>
#include <mutex>
#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

using std::chrono::nanoseconds;

// The base amounts to which `allowed_time_` adds a share for the file's size, so that even a tiny
// file gets these.
constexpr nanoseconds free_time_to_read = std::chrono::seconds(10);
constexpr nanoseconds free_time_to_change = std::chrono::minutes(2);
constexpr nanoseconds free_time_of_a_window = std::chrono::seconds(1);
constexpr nanoseconds free_time_of_a_window_to_change = std::chrono::seconds(3);
// A file can be large by zeros, which make it no larger on its way.
constexpr nanoseconds most_for_file_at_once = std::chrono::seconds(10);
// A value may have this much beyond twice the bytes brought, so a small or empty file can still
// compute something of ordinary size.
constexpr std::int64_t free_value_bytes = 1 << 20;
constexpr std::int64_t free_heap_bytes = 1 << 29;
constexpr std::int64_t free_bytes_to_prepare = 1 << 27;
constexpr std::int64_t most_comparisons = 500'000'000; // take a second or so

// Belongs to the thread and not to a connection, while the counts of steps that hung a window
// belong to each Schema_limits. So a new connection on the same thread starts with the full time
// again.
thread_local bool has_window = false;

// Of this thread, or of the clock's, so that a busy machine shortens no limit.
nanoseconds processor_time(clockid_t clock = CLOCK_THREAD_CPUTIME_ID) {
    timespec time{};
    clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

// For what is in the file, even if it is sorted or has triggers.
nanoseconds time_for(std::int64_t file_bytes) {
    // The division drops fractions: 12,000,000 bytes give 2 seconds, and a file below 5,000,000
    // bytes adds nothing.
    constexpr std::int64_t bytes_per_second = 5'000'000;
    return std::chrono::seconds(file_bytes / bytes_per_second);
}

// A file that does not exist, such as a log not yet written, counts as empty.
std::int64_t size_of(const char* path) {
    struct stat file {};
    return stat(path, &file) == 0 ? file.st_size : 0;
}

std::int64_t bytes_of_row(sqlite3_stmt* statement) {
    std::int64_t bytes = 0;
    for (int column = 0, count = sqlite3_data_count(statement); column < count; ++column) {
        // The type is asked for first, because sqlite3_column_bytes would turn a number into text
        // to measure it. Numbers and nulls count as nothing.
        const int type = sqlite3_column_type(statement, column);
        if (type == SQLITE_TEXT || type == SQLITE_BLOB)
            bytes += sqlite3_column_bytes(statement, column);
    }
    return bytes;
}

// Whether a call begins with `hex(substr("SHAPE",1,1))`, as the checks of a geodatabase do.
bool takes_first_byte(std::string_view call) {
    constexpr std::string_view start = "hex(substr(\"", end = "\",1,1))";
    if (!call.starts_with(start))
        return false;
    call.remove_prefix(start.size());
    // For the call above, `SHAPE",1,1))` is left, the quote is at 5 and the rest equals `end`.
    // Without a closing quote find gives npos, which min turns into the size, as substr throws for
    // a position past the end.
    return call.substr(std::min(call.find('"'), call.size())).starts_with(end);
}

// The functions it calls whose result can be longer than their arguments, or that can take long for
// their lengths. The "or replace" of an insert is no such call.
std::set<std::string_view> costly_functions_of(std::string_view sql) {
    // What is returned are views of these literals and not of `sql`, so the set stays valid after
    // the row that held the text is gone. It also brings all spellings to lower case.
    constexpr std::string_view functions[] = {"format",
                                              "gdb_like",
                                              "glob",
                                              "group_concat",
                                              "hex",
                                              "instr",
                                              "json_array",
                                              "json_group_array",
                                              "json_group_object",
                                              "json_insert",
                                              "json_object",
                                              "json_patch",
                                              "json_quote",
                                              "json_replace",
                                              "json_set",
                                              "like",
                                              "ltrim",
                                              "printf",
                                              "quote",
                                              "randomblob",
                                              "replace",
                                              "rtrim",
                                              "trim",
                                              "zeroblob"};
    const auto is_in_name = [](char c) { return Common::Ascii::is_alnum(c) || c == '_'; };
    std::set<std::string_view> called;
    std::string_view former;
    // Goes by whole words and does not parse: a column or a string named `trim` counts as a call
    // too, which only makes the limits stricter. `former` is the word before, whatever stands
    // between, so "OR REPLACE" is recognized in any case.
    for (std::size_t i = 0; i < sql.size(); ++i) {
        if (!is_in_name(sql[i]))
            continue;
        const std::size_t start = i;
        while (i + 1 < sql.size() && is_in_name(sql[i + 1]))
            ++i;
        const std::string_view name = sql.substr(start, i + 1 - start);
        const auto is = [&](std::string_view function) {
            return Common::Ascii::equals_ignoring_case(name, function);
        };
        const auto* const function = std::ranges::find_if(functions, is);
        if (function != std::end(functions) &&
            !(is("replace") && Common::Ascii::equals_ignoring_case(former, "or")) &&
            !takes_first_byte(sql.substr(start)))
            called.insert(*function);
        former = name;
    }
    return called;
}

// Of a database in memory, and of a temporary one, there is none.
const char* file_of(sqlite3* connection) {
    const char* const file = sqlite3_db_filename(connection, "main");
    return file && *file ? file : nullptr;
}

// Such as a spatial index. Nodes of one that name each other keep a search going for ever, before
// it finds its first row. And a table for full text search may read a view by itself.
bool is_of_module(std::string_view table) {
    constexpr std::string_view start = "CREATE VIRTUAL TABLE"; // as SQLite stores it
    return Common::Ascii::equals_ignoring_case(table.substr(0, start.size()), start);
}

// As `compress` and `uncompress` do.
bool may_name_functions(std::string_view table) {
    const std::string sql = Common::Ascii::to_lower(table);
    return sql.find("virtual") != sql.npos && sql.find("compress") != sql.npos;
}

// The view points into the row, so it ends with the next step or with the statement. What must
// last longer has to be copied.
std::string_view text_of(sqlite3_stmt* row, int column) {
    const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(row, column));
    return text ? text : "";
}

// Whether a view is one of change tracking, which takes no longer than its table:
// `CREATE VIEW "Trees_evw" as select "Kind","SHAPE" from "Trees" where gdb_to_date = ...`.
bool is_of_change_tracking(std::string_view view) {
    constexpr std::string_view end = "\" where gdb_to_date = julianday('9999-12-31 23:59:59')";
    constexpr std::string_view from = " from \"";
    const std::string sql = Common::Ascii::to_lower(view);
    if (!sql.ends_with(end))
        return false;
    // `end` begins with the closing quote of the table's name, so `start` stops right after that
    // name: `create view "trees_evw" as select "kind","shape" from "trees`.
    const std::string_view start = std::string_view(sql).substr(0, sql.size() - end.size());
    const std::size_t table = start.find(from);
    // No parenthesis means no call and no subquery. One single "from" and no further quote after
    // the table's name mean no join and no second source. A column whose name contains "from"
    // fails this as well, and its view then merely counts as costly.
    return table != start.npos && start.find('(') == start.npos &&
           start.find("from") == table + 1 && start.rfind("from") == table + 1 &&
           start.find('"', table + from.size()) == start.npos;
}

} // namespace

Schema_limits::Schema_limits(sqlite3* connection)
    : connection_(connection), has_file_(file_of(connection) != nullptr) {
    if (has_file_) {
        read_schema_();
        // Adds to the second that the member starts with: a file of 10,000,000 bytes brings it to
        // 3 seconds, and a huge one to 6.
        left_for_glances_ += std::min(time_for(file_bytes_()), most_for_file_at_once / 2);
        // Pattern length times value length bounds the comparisons. A file of 1,000,000 bytes
        // gives 500,000,000 / 3,048,576 = 164 characters; one of 10,000,000 bytes would give 23
        // and is raised to 100.
        longest_pattern_ = int(std::clamp<std::int64_t>(
            most_comparisons / (free_value_bytes + 2 * file_bytes_()), 100, 1000));
    }
    // Must follow read_schema_, which finds out whether values can be long. The handler keeps
    // `this`, so the object has to stay where it is while the connection uses it.
    instructions_per_look_ = makes_long_values_ ? 100 : 1000; // some work on megabytes
    sqlite3_progress_handler(connection, instructions_per_look_, must_stop_, this);
}

void Schema_limits::read_schema_() {
    sqlite3_stmt* search = nullptr;
    int code = sqlite3_prepare_v2(connection_,
                                  "SELECT sql, type, tbl_name FROM sqlite_master WHERE sql NOT "
                                  "NULL",
                                  -1, &search, nullptr);
    // `code` keeps the outcome of whichever call came last. If preparing fails, `search` is null,
    // the loop is skipped and the check for SQLITE_BUSY below sees that failure.
    while (search && (code = sqlite3_step(search)) == SQLITE_ROW) {
        const std::string_view sql = text_of(search, 0), type = text_of(search, 1);
        const bool is_stored = type == "table" || type == "index";
        std::set<std::string_view> functions = costly_functions_of(sql);
        if (!is_stored) { // every view and trigger has limits, and harmless ones compare so
            functions.erase("glob");
            functions.erase("like");
        }
        // Concatenation counts as well, as a value joined with itself doubles each time.
        const bool makes_long_values = !functions.empty() || sql.find("||") != sql.npos;
        costly_functions_.insert(functions.begin(), functions.end());
        makes_long_values_ |= makes_long_values;
        has_functions_as_options_ |= may_name_functions(sql);
        has_fts5_ |= is_of_module(sql) && Common::Ascii::to_lower(sql).find("fts5") != sql.npos;
        has_views_of_its_own_ |= type == "view" && !is_of_change_tracking(sql);
        // An index is entered under its table's name, because writing to the table computes the
        // index's expressions.
        if ((makes_long_values && is_stored) || is_of_module(sql))
            computing_tables_.emplace(text_of(search, 2));
    }
    sqlite3_finalize(search);
    // Another connection holds the file, so nothing is known of its SQL. The worst is assumed:
    // each question about functions or tables is then answered with yes.
    if (code == SQLITE_BUSY) {
        knows_schema_ = false;
        makes_long_values_ = has_views_of_its_own_ = has_functions_as_options_ = has_fts5_ = true;
    }
}

bool Schema_limits::calls(std::string_view function) const {
    return !knows_schema_ || costly_functions_.contains(function);
}

bool Schema_limits::is_endless(std::string_view function) const {
    return has_fts5_ && Common::Ascii::equals_ignoring_case(function, "snippet");
}

// Actions that can touch the whole schema are judged by all of its SQL, others by the named table
// alone. `table` may be null, which counts as no computing table.
bool Schema_limits::computes_in(int action, const char* table) const {
    switch (action) {
    case SQLITE_CREATE_INDEX:
    case SQLITE_CREATE_TEMP_INDEX:
    case SQLITE_REINDEX:
    case SQLITE_ALTER_TABLE:
    case SQLITE_ANALYZE:
    case SQLITE_PRAGMA: // which may check all tables
        return makes_long_values_;
    default:
        return !knows_schema_ || (table && !computing_tables_.empty() &&
                                  computing_tables_.contains(std::string_view(table)));
    }
}

int Schema_limits::must_stop_(void* self) {
    auto& limits = *static_cast<Schema_limits*>(self);
    // The work is counted first and on each look, in a step or not, while time matters only in a
    // step. A result other than 0 makes SQLite end the statement with SQLITE_INTERRUPT.
    return Work_limit::count(limits.instructions_per_look_) || Memory_limit::is_exceeded() ||
           (limits.is_in_step_ && limits.takes_too_long_());
}

bool Schema_limits::admits_call(double comparisons) {
    // Outside a step each call is admitted, since no time is being measured then.
    return !is_in_step_ || (comparisons <= most_comparisons && !takes_too_long_());
}

bool Schema_limits::takes_too_long_() {
    // Once out of time, a step remains so until within_limits_ begins the next. This also keeps a
    // hung window from being noted twice for one step.
    if (is_out_of_time_)
        return true;
    const auto now = std::chrono::steady_clock::now();
    // The clock starts at the first look and not with the step, so a short step that is never
    // looked at costs no clock call and no stat. `allowed_` is fixed here for the rest of the
    // step.
    if (first_look_ == std::chrono::steady_clock::time_point()) {
        first_look_ = now;
        processor_time_at_first_look_ = processor_time();
        allowed_ = allowed_time_();
    }
    // The processor's time is dear to ask for.
    if (now - first_look_ < allowed_ || processor_time() - processor_time_at_first_look_ < allowed_)
        return false;
    is_out_of_time_ = true;
    // A Glance has a budget of its own, so its failures do not shorten the window's later steps.
    if (has_window && !is_glancing_)
        note_hung_window_(allowed_);
    return true;
}

void Schema_limits::note_hung_window_(nanoseconds time) {
    ++(only_reads_ ? reads_that_hung_a_window_ : changes_that_hung_a_window_);
    lost_by_window_ += time;
}

nanoseconds Schema_limits::allowed_time_() {
    // Half of the rest, so that one endless view leaves something for the next Glance: with 1
    // second left a step gets 500 ms, and if that is used up, a step of the next Glance gets 250
    // ms.
    if (is_glancing_)
        return left_for_glances_ / 2;
    const nanoseconds for_file = time_for(file_bytes_());
    // For a file of 50,000,000 bytes `for_file` is 10 seconds and this is 1 + 1 = 2 seconds. The
    // examples below go on with it.
    const nanoseconds short_time =
        free_time_of_a_window + std::min(for_file / 10, most_for_file_at_once);
    const bool has_lost_much = lost_by_window_ > 3 * short_time;
    // Each read that hung halves the time: 1 second after the first, 125 ms from the fourth on.
    // Once more than 6 seconds are lost, it can sink to 2 s / 256, about 8 ms. Changes stop at a
    // quarter, 500 ms, or at 2 s / 32 after such a loss.
    if (has_window && only_reads_)
        return short_time / (1 << std::min(reads_that_hung_a_window_, has_lost_much ? 8 : 4));
    // Never so little that an honest trigger beside the endless one would fail.
    if (has_window && changes_that_hung_a_window_ > 0)
        return short_time / (1 << std::min(changes_that_hung_a_window_, has_lost_much ? 5 : 2));
    // Reached only by changes, while none has hung the window yet: 1 + 10 = 11 seconds for a
    // single edit, 3 + 10 = 13 for many rows.
    if (has_window)
        return is_single_edit_ ? free_time_of_a_window + std::min(for_file, most_for_file_at_once)
                               : free_time_of_a_window_to_change + for_file;
    // Without a window a plain read gets 10 + 10 = 20 seconds, and a change or a long read 2
    // minutes and 10 seconds.
    return (only_reads_ && !may_take_long_ ? free_time_to_read : free_time_to_change) + for_file;
}

// With its log. Asked for at most once a second while a statement runs.
std::int64_t Schema_limits::file_bytes_() {
    if (const auto now = std::chrono::steady_clock::now();
        now - measured_at_ > std::chrono::seconds(1)) {
        // Setting `measured_at_` back to its zero value, as step_within_memory_ does, forces a new
        // measurement here.
        measured_at_ = now;
        const char* const file = file_of(connection_);
        file_size_ = size_of(file) + size_of(sqlite3_filename_wal(file));
    }
    return file_size_;
}

int Schema_limits::within_limits_(std::int64_t bytes, auto call) {
    const auto takes_too_long = [](void* self) {
        return static_cast<Schema_limits*>(self)->takes_too_long_();
    };
    // Starts the time anew, as takes_too_long_ takes a zero `first_look_` for a step not yet
    // looked at. `is_in_step_` must be true before the call, or must_stop_ and admits_call would
    // ignore the time.
    first_look_ = {};
    is_out_of_time_ = false;
    is_in_step_ = true;
    int code = SQLITE_OK;
    {
        // Lives only as long as the call, so the limit on memory does not reach what the program
        // does between two steps.
        const Memory_limit memory(bytes, {takes_too_long, this});
        code = call();
    }
    is_in_step_ = false;
    return code;
}

void Schema_limits::check(int code) {
    if (code == SQLITE_TOOBIG || code == SQLITE_NOMEM || code == SQLITE_INTERRUPT)
        throw Common::Sqlite_interrupt_exception(
            "What the file itself computes takes too much time or memory",
            Common::Library::geodatabase);
}

int Schema_limits::prepare(std::string_view sql, sqlite3_stmt*& statement, const char*& rest) {
    const auto prepare = [&] {
        return sqlite3_prepare_v2(connection_, sql.data(), int(sql.size()), &statement, &rest);
    };
    // Preparing from within a step, as a function may do, stays under that step's limits. Limits
    // of its own would restart the clock and clear `is_in_step_` too early.
    if (!has_file_ || is_in_step_)
        return prepare();
    only_reads_ = true;
    may_take_long_ = false;
    return within_limits_(free_bytes_to_prepare + 2 * file_bytes_(), prepare);
}

int Schema_limits::step(sqlite3_stmt* statement, bool may_take_long) {
    // The program itself fills a database without a file. And a statement may call a function that
    // runs another.
    if (!has_file_ || is_in_step_)
        return sqlite3_step(statement);
    // Both flags must be set before within_limits_, because allowed_time_ reads them at the first
    // look.
    only_reads_ = sqlite3_stmt_readonly(statement) != 0;
    may_take_long_ = may_take_long;
    const auto step = [=] { return sqlite3_step(statement); };
    if (only_reads_ && !has_costly_views()) // it searches a spatial index
        return within_limits_(Memory_limit::unlimited, step);
    // Holds for this step alone. The former length is put back, so that patterns in the program's
    // other statements are not cut short.
    const int former_pattern =
        sqlite3_limit(connection_, SQLITE_LIMIT_LIKE_PATTERN_LENGTH, longest_pattern_);
    const int code = makes_long_values_ ? step_within_memory_(statement)
                                        : within_limits_(Memory_limit::unlimited, step);
    sqlite3_limit(connection_, SQLITE_LIMIT_LIKE_PATTERN_LENGTH, former_pattern);
    return code;
}

int Schema_limits::step_within_memory_(sqlite3_stmt* statement) {
    if (!sqlite3_stmt_busy(statement))
        measured_at_ = {}; // it may read what has just been written
    // Changed rows may still be in memory and not in the file. So for a change, or within a
    // transaction, SQLite's own memory counts as brought too; otherwise a long value just written
    // could not be read again.
    std::int64_t brought_bytes = file_bytes_();
    if (!only_reads_ || !sqlite3_get_autocommit(connection_))
        brought_bytes += sqlite3_memory_used(); // which holds what is written before it is stored
    // A limit of -1 only asks for the present one and changes nothing.
    const int former_length = sqlite3_limit(connection_, SQLITE_LIMIT_LENGTH, -1);
    // A read of a file of 3,000,000 bytes may make values of 1,048,576 + 6,000,000 = 7,048,576
    // bytes, but never more than the connection allowed before. The heap then gets 536,870,912 +
    // 14,097,152 bytes.
    const auto longest_value =
        int(std::min<std::int64_t>(free_value_bytes + 2 * brought_bytes, former_length));
    sqlite3_limit(connection_, SQLITE_LIMIT_LENGTH, longest_value);
    const int code = within_limits_(free_heap_bytes + 2 * std::int64_t{longest_value},
                                    [=] { return sqlite3_step(statement); });
    sqlite3_limit(connection_, SQLITE_LIMIT_LENGTH, former_length);
    // SQLite limits each value but not their sum: in the example, two columns of 4,000,000 bytes
    // pass one by one, yet the row is refused.
    return code == SQLITE_ROW && bytes_of_row(statement) > longest_value ? SQLITE_TOOBIG : code;
}

bool Schema_limits::has_files_for_(sqlite3* connection, std::int64_t row_count) {
    constexpr std::int64_t least_bytes_per_row = 5;

    if (!file_of(connection))
        return true;
    std::int64_t bytes = 0;
    // Attached databases count too, as rows may come from them. The names end with a null; those
    // without a file add nothing.
    for (int i = 0; const char* const name = sqlite3_db_name(connection, i); ++i) {
        if (const char* const file = sqlite3_db_filename(connection, name); file && *file)
            bytes += size_of(file) + size_of(sqlite3_filename_wal(file));
    }
    // The 500,000th row needs at least 2,500,000 bytes in the files.
    return bytes / least_bytes_per_row >= row_count;
}

bool Schema_limits::is_thread_of_window() {
    return has_window;
}

void Schema_limits::let_no_window_hang_on_this_thread() {
    has_window = true;
}

Schema_limits::Count::Count(Schema_limits& limits) : limits_(limits) {
    if (!limits.has_file_)
        return;
    limits.only_reads_ = true;
    limits.may_take_long_ = false;
    clockid_t clock{};
    // The watching thread needs the clock of the counting one; CLOCK_THREAD_CPUTIME_ID would give
    // it its own.
    pthread_getcpuclockid(pthread_self(), &clock);
    // A count reads the whole table, so the file's share is added once more: without a window,
    // 50,000,000 bytes give 10 + 10 + 10 = 30 seconds.
    allowed_ = limits.allowed_time_() + time_for(limits.file_bytes_());
    const nanoseconds latest = processor_time(clock) + allowed_;
    watch_ = std::jthread([this, clock, latest](const std::stop_token& end) {
        constexpr nanoseconds shortest_wait = std::chrono::milliseconds(10);
        std::mutex mutex;
        std::unique_lock lock(mutex);
        // A thread's processor time runs no faster than the clock, so waiting for what remains
        // cannot overshoot by much; then it looks again. The least wait of 10 ms keeps it from
        // spinning near the end. The predicate is constantly false, so only the time or a request
        // to stop ends a wait.
        while (!end.stop_requested() && processor_time(clock) < latest)
            ended_.wait_for(lock, end, std::max(shortest_wait, latest - processor_time(clock)),
                            [] { return false; });
        // The count has ended in time, and an interrupt now could only hit something else.
        if (end.stop_requested())
            return;
        is_out_of_time_ = true;
        sqlite3_interrupt(limits_.connection_);
    });
}

Schema_limits::Count::~Count() {
    if (!watch_.joinable())
        return;
    watch_.request_stop();
    // Must come before `is_out_of_time_` is read, which the other thread writes without a lock. It
    // also ensures that no interrupt comes after the Count is gone.
    watch_.join();
    if (is_out_of_time_ && has_window)
        limits_.note_hung_window_(allowed_);
}

// Begin and end are measured by the processor time of the present thread, so both must happen on
// the same one. The flag is no counter, so Glances must not be nested.
Schema_limits::Glance::Glance(Schema_limits& limits)
    : limits_(limits), began_at_(processor_time()) {
    limits_.is_glancing_ = true;
}

Schema_limits::Glance::~Glance() {
    limits_.is_glancing_ = false;
    // The rest may fall below zero. A step of a later Glance is then out of time at its first
    // look.
    limits_.left_for_glances_ -= processor_time() - began_at_;
}

} // namespace Vorl_runtimecore::Sqlite_rs

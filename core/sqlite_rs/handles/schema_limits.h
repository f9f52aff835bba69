#pragma once

#include "core/common/ascii.h"

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <set>
#include <string>
#include <thread>

struct sqlite3;
struct sqlite3_stmt;

namespace Vorl_runtimecore::Sqlite_rs {

// A file brings SQL of its own: views, triggers, and the expressions of columns, checks and
// indexes. A short one can run for ever, and make gigabytes of a few bytes. So a step of a
// statement that runs such SQL has some seconds, or minutes to change rows, and more in a larger
// file. Where that SQL can make long values, a step also has some 500 MB, and each value may be
// little longer than what the file or the application has brought, so that whatever is stored can
// be read. A statement that runs none of the file's SQL has no limits.
class Schema_limits {
public:
    // Watches the connection, also for Work_limit.
    explicit Schema_limits(sqlite3* connection);
    Schema_limits(const Schema_limits&) = delete;
    Schema_limits& operator=(const Schema_limits&) = delete;

    // Whether the file's SQL can make long values.
    bool makes_long_values() const { return makes_long_values_; }

    // Whether the file's SQL may call this one of the functions that can make long values or take
    // long.
    bool calls(std::string_view function) const;

    // For a function that may take long, as no limit is looked at during a call: whether the step
    // at hand may make one that compares so many characters. That takes two seconds at most for a
    // slow processor.
    bool admits_call(double comparisons);

    // Whether a statement runs such SQL even if it names no view and fires no trigger. An
    // authorizer is told such an action of it, and the table; for VACUUM it is not called.
    bool computes_in(int action, const char* table) const;

    // Whether it has views beside those of change tracking, which take no longer than their tables.
    bool has_views_of_its_own() const { return has_views_of_its_own_; }

    // Whether a statement that reads its views may take longer than for their tables.
    bool has_costly_views() const { return makes_long_values_ || has_views_of_its_own_; }

    // Whether it may call a function that never ends and looks at no limit: FTS5's `snippet` reads
    // the whole text again for each word that it finds there.
    bool is_endless(std::string_view function) const;

    // Whether a table for full text search may name functions that it calls for each text.
    bool has_functions_as_options() const { return has_functions_as_options_; }

    // Throws Sqlite_interrupt_exception if the outcome of one of the next two tells of a limit.
    static void check(int code);

    // As sqlite3_prepare_v2, within the time and the memory of a step: a few views that each name
    // the one before several times become a statement without end.
    int prepare(std::string_view sql, sqlite3_stmt*& statement, const char*& rest);

    // As sqlite3_step. One that `may_take_long` has minutes, though it only reads, but no longer
    // for a window.
    int step(sqlite3_stmt* statement, bool may_take_long);

    // Whether a result can be so long that has come to its `number`th row. One without end comes
    // from a view, or from a table whose pages name each other, and whoever gathers it fills the
    // memory.
    static bool may_have_row(sqlite3* connection, std::int64_t number) {
        return number % rows_per_look_ != 0 || has_files_for_(connection, number);
    }

    // For the thread of an app's window, which must not hang. From then on its steps have a second
    // to read or to write a row, and three to change many, with what a larger file needs. After
    // each that took too long they have less. A file may have thousands of views without end, so
    // once those have cost the window some seconds, steps have next to none.
    static void let_no_window_hang_on_this_thread();
    static bool is_thread_of_window();

    // During its life a step that changes anything writes a single row, for whose triggers no
    // window need wait as long as for those of many.
    class Single_edit {
    public:
        explicit Single_edit(Schema_limits& limits) : limits_(limits) {
            limits.is_single_edit_ = true;
        }
        Single_edit(const Single_edit&) = delete;
        Single_edit& operator=(const Single_edit&) = delete;
        ~Single_edit() { limits_.is_single_edit_ = false; }

    private:
        Schema_limits& limits_;
    };

    // During its life a step has only what is left of a second, which all Glances of the
    // connection share: for what is asked while a file is being opened.
    class Glance {
    public:
        explicit Glance(Schema_limits& limits);
        Glance(const Glance&) = delete;
        Glance& operator=(const Glance&) = delete;
        ~Glance();

    private:
        Schema_limits& limits_;
        const std::chrono::nanoseconds began_at_;
    };

    // During its life the connection has only some time to read. SQLite counts all rows of a table
    // in one instruction, during which it looks at no other limit, and a table whose pages name
    // each other has rows without end. A count that is interrupted throws.
    class Count {
    public:
        explicit Count(Schema_limits& limits);
        Count(const Count&) = delete;
        Count& operator=(const Count&) = delete;
        ~Count();

    private:
        Schema_limits& limits_;
        std::chrono::nanoseconds allowed_{};
        bool is_out_of_time_ = false;
        std::condition_variable_any ended_;
        std::jthread watch_;
    };

private:
    static constexpr std::int64_t rows_per_look_ = 500'000;

    static bool has_files_for_(sqlite3* connection, std::int64_t row_count);
    void read_schema_();
    void note_hung_window_(std::chrono::nanoseconds time);
    static int must_stop_(void* self);
    bool takes_too_long_();
    int within_limits_(std::int64_t bytes, auto call);
    std::chrono::nanoseconds allowed_time_();
    int step_within_memory_(sqlite3_stmt* statement);
    std::int64_t file_bytes_();

    sqlite3* const connection_;
    const bool has_file_;
    bool makes_long_values_ = false;
    bool has_views_of_its_own_ = false;
    bool has_functions_as_options_ = false;
    bool has_fts5_ = false;
    bool knows_schema_ = true;
    std::set<std::string_view> costly_functions_;
    std::set<std::string, Common::Case_independent_less> computing_tables_;
    int instructions_per_look_ = 10'000;
    int longest_pattern_ = 0; // each of its characters can cost a look at a whole value

    // Of the step at hand.
    bool is_in_step_ = false;
    bool is_out_of_time_ = false;
    bool only_reads_ = false;
    bool may_take_long_ = false;
    std::chrono::nanoseconds allowed_{};
    std::chrono::steady_clock::time_point first_look_;
    std::chrono::nanoseconds processor_time_at_first_look_{};

    bool is_single_edit_ = false;
    bool is_glancing_ = false;
    std::chrono::nanoseconds left_for_glances_ = std::chrono::seconds(1);
    int reads_that_hung_a_window_ = 0;
    int changes_that_hung_a_window_ = 0;
    std::chrono::nanoseconds lost_by_window_{}; // in those

    std::int64_t file_size_ = 0;
    std::chrono::steady_clock::time_point measured_at_;
};

} // namespace Vorl_runtimecore::Sqlite_rs

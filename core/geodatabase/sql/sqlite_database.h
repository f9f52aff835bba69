#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/sql/change_stamp.h"
#include "core/geodatabase/sql/selection.h"
#include "core/sqlite_rs/handles/virtual_table.h"

#include <sys/types.h>

namespace Vorl_runtimecore::Geodatabase {

class Sqlite_command;
class Transaction;

// A Sqlite_database is the connection of a Database, with the spatial SQL functions. It keeps
// track of the open transactions and of the time with which their rows are stamped, which SQL reads
// as gdb_transaction_time().
class Sqlite_database {
public:
    // Creates the file unless it exists. ":memory:" and "" give temporary databases.
    static std::unique_ptr<Sqlite_database> create(const std::string& path, bool delete_on_close);
    static std::unique_ptr<Sqlite_database> create_temp(bool in_memory);

    // A file that cannot be written is opened for reading.
    static std::unique_ptr<Sqlite_database> open(const std::string& path);

    // For every connection that is opened from now on, by any thread. A name counts once.
    static void register_module_for_all(const std::string& name,
                                        Sqlite_rs::Virtual_table_factory factory);

    Sqlite_database(const std::string& path, Sqlite_rs::Connection::Access access);
    ~Sqlite_database();

    // Rolls back what is not committed and leaves one complete file, without a write-ahead log.
    // Where the disk fails, the app's log tells which files belong together.
    void close() noexcept;
    bool is_closed() const { return !connection_.handle(); }

    // Moves what was committed from the write-ahead log into the file, so that a copy of the file
    // alone has it. Waits for nothing: false if somebody who reads or writes is in the way. If it
    // is something else, such as a full disk, `failure` says so, and which files belong together.
    bool merge_log(std::string& failure);

    // The same while others go on writing, which leaves the log as long as it is.
    bool copy_log(std::string& failure);

    // For plain SQL that needs neither geometries nor dates.
    Sqlite_rs::Connection& connection() { return connection_; }

    // Empty for a database in memory and an anonymous temporary one.
    const std::string& get_file() const { return file_; }
    bool is_read_only() const;

    void execute_sql(const std::string& sql);
    std::int64_t get_rows_affected_by_last_command() const { return connection_.changes(); }

    // Exactly one statement. One that SQLite refuses is tried again with its date literals
    // rewritten, as Julian days or, for `dates_as_text`, as a GeoPackage's.
    Sqlite_rs::Statement prepare(std::string_view sql, bool dates_as_text = false);

    // The same for a text that comes again and again: the connection keeps the compiled statement.
    Sqlite_rs::Statement prepare_repeated(std::string_view sql, bool dates_as_text = false);

    // `name` is quoted already. The module gets `arguments` as one SQL string.
    void create_virtual_table(std::string_view name, std::string_view module,
                              std::string_view arguments);

    // The ids of the rows of a system table for which `expression` gives the text, in any letter
    // case, in their order. They are good until the next call.
    std::span<const std::int64_t> find_rows(const char* table, const char* expression,
                                            std::string_view text);

    // An empty selection, for as long as it is held.
    std::unique_ptr<Sqlite_selection> checkout_selection();

    // Has the cursors that are on a row go on from a copy of their remaining rows, so that they
    // hold no lock and see no later edit. With a quoted `source`, only those that read it. Returns
    // whether there were any.
    bool set_cursors_aside(std::string_view source = {});

    bool in_transaction() const { return !transactions_.empty(); }
    Change_stamp get_change_stamp();

    // Has `undo` called if the work so far of the innermost open transaction is rolled back, to put
    // objects in memory back as well. It must not throw.
    void on_rollback(std::function<void()> undo);

    // After some failures, such as a full disk, SQLite rolls a transaction back by itself. Until
    // its owner has ended it, this throws Sqlite_abort_exception, so that no later part of it is
    // stored alone.
    void check_transaction_is_alive() const;

    // The stamp of what is written: one for the whole of a transaction, taken while it holds the
    // write lock. Their order decides what an upload sends, so while the clock is behind the last
    // write, it is the time of that.
    Common::Date_time get_transaction_time();

    // Makes the transaction time later than `moment` by more than the triggers' tolerance, waiting
    // for the clock unless that is far behind.
    void move_transaction_time_past(Common::Date_time moment);

    // In between, the transaction time is `time`, unchecked; for the epoch, the present.
    void set_last_upload_time(Common::Date_time time) { pinned_time_ = time; }
    void clear_last_upload_time() { pinned_time_.reset(); }
    const std::optional<Common::Date_time>& get_pinned_time() const { return pinned_time_; }

    // Tells the time of the latest write in the file, or the epoch. It is asked once.
    void set_last_write_time_source(std::function<Common::Date_time()> source) {
        last_write_source_ = std::move(source);
    }

private:
    friend class Sqlite_command;
    friend class Transaction;

    struct Row_index;

    struct Level {
        const Transaction* owner;
        std::vector<std::function<void()>> undo;
    };

    void note_clock_is_behind_(Common::Date_time last_write);
    void run_writing_(Sqlite_rs::Statement& statement);
    void begin_(const Transaction& owner);
    std::optional<std::size_t> depth_of_(const Transaction& owner) const;
    void commit_(std::size_t depth);
    void abort_(std::size_t depth) noexcept;

    std::shared_ptr<Selection_lists> selections_;
    Sqlite_rs::Connection connection_;
    std::string file_;
    std::pair<dev_t, ino_t> identity_; // of the file that is open
    std::set<Sqlite_command*> commands_;
    std::map<std::pair<std::string_view, std::string_view>, std::unique_ptr<Row_index>>
        row_indexes_; // by table and expression

    std::vector<Level> transactions_; // the outermost first
    std::int64_t rollbacks_ = 0;
    std::optional<std::int64_t> locked_data_version_; // cannot change during a transaction

    Common::Date_time transaction_time_;
    bool transaction_time_used_ = false;
    std::optional<Common::Date_time> pinned_time_;
    std::optional<Common::Date_time> last_write_time_;
    std::function<Common::Date_time()> last_write_source_;
    std::chrono::seconds clock_delay_{0}; // behind the last write, when it was last in the way
};

// Just over the millionth of a day within which the triggers take two moments for one.
inline constexpr std::chrono::milliseconds moment_separation(87);

// What the log says while the clock is behind the last write.
inline constexpr std::string_view clock_behind_message =
    "Last write time is later than the transaction time";

} // namespace Vorl_runtimecore::Geodatabase

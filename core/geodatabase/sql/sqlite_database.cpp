#include "core/geodatabase/sql/sqlite_database.h"

#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/sql/box_search.h"
#include "core/geodatabase/sql/clause_rewriter.h"
#include "core/geodatabase/sql/date_literals.h"
#include "core/geodatabase/sql/kept_reading.h"
#include "core/geodatabase/sql/sqlite_command.h"
#include "core/sqlite_rs/extension/extension.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <mutex>
#include <set>
#include <thread>
#include <utility>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Common::Date_time;
using Access = Sqlite_rs::Connection::Access;

void refuse_lost_file(const Sqlite_rs::Connection& connection) {
    if (connection.has_lost_file())
        throw Common::Sqlite_readonly_exception(
            "The file has been replaced, moved or deleted since it was opened", this_library);
}

// Longer than drawing a map or applying a delta takes, and yet an end to waiting for a cursor that
// somebody has left open.
constexpr std::chrono::minutes lock_patience(2);

// A condition with a long list of values takes much memory once it is compiled.
constexpr std::size_t longest_kept_sql = 10'000;

// How far the clock may be behind what was written earlier without a word.
constexpr std::chrono::seconds clock_tolerance(1);

struct Common_modules {
    std::mutex mutex;
    std::map<std::string, Sqlite_rs::Virtual_table_factory> factories;
};

// Never destroyed, as other threads may outlast main().
Common_modules& common_modules() {
    static Common_modules& modules = *new Common_modules;
    return modules;
}

// Two connections that close at once each leave the write-ahead log to the other. It is recursive
// because a module that goes with its connection may hold another database.
std::recursive_mutex& closing_mutex() {
    static std::recursive_mutex& mutex = *new std::recursive_mutex;
    return mutex;
}

// By device and inode; nothing where there is no file.
std::pair<dev_t, ino_t> identity_of(const std::string& path) {
    struct stat status {};
    return stat(path.c_str(), &status) == 0 ? std::pair(status.st_dev, status.st_ino)
                                            : std::pair<dev_t, ino_t>();
}

// Of each open connection, its file. For who holds the closing mutex.
std::multiset<std::pair<dev_t, ino_t>>& open_files() {
    static auto& files = *new std::multiset<std::pair<dev_t, ino_t>>;
    return files;
}

// The latest write to each open file, which its connections tell each other.
class Latest_writes {
public:
    using File = std::pair<dev_t, ino_t>;

    Date_time note(File file, Date_time time) {
        const std::lock_guard lock(mutex_);
        return times_[file] = std::max(times_[file], time);
    }

    void forget(File file) {
        const std::lock_guard lock(mutex_);
        times_.erase(file);
    }

private:
    std::mutex mutex_;
    std::map<File, Date_time> times_;
};

Latest_writes& latest_writes() {
    static Latest_writes& writes = *new Latest_writes;
    return writes;
}

// Whether a log is left since the file cannot be written, and not since somebody is in the way.
bool is_failure(int result) {
    return result != SQLITE_OK && result != SQLITE_BUSY && result != SQLITE_LOCKED &&
           result != SQLITE_INTERRUPT;
}

std::string text_of_left_log(const std::string& file, int result) {
    return file +
           " lacks its last edits, as they cannot be written into it: " + sqlite3_errstr(result) +
           ". They are in " + file +
           "-wal. Both files belong together: copy or move the one only with the other, and delete "
           "neither.";
}

std::string savepoint_name(std::size_t depth) {
    return 't' + std::to_string(depth);
}

} // namespace

struct Sqlite_database::Row_index {
    using Rows = std::map<std::string, std::vector<std::int64_t>, Common::Case_independent_less>;
    Kept_reading<Rows> rows;
    std::vector<std::int64_t> found; // without them
};

std::unique_ptr<Sqlite_database> Sqlite_database::create(const std::string& path,
                                                         bool delete_on_close) {
    auto database = std::make_unique<Sqlite_database>(path, Access::create);
    database->connection_.set_delete_on_close(delete_on_close);
    return database;
}

std::unique_ptr<Sqlite_database> Sqlite_database::create_temp(bool in_memory) {
    return create(in_memory ? ":memory:" : "", false);
}

std::unique_ptr<Sqlite_database> Sqlite_database::open(const std::string& path) {
    try {
        return std::make_unique<Sqlite_database>(path, Access::read_write);
    } catch (const Common::Sqlite_cantopen_exception&) {
        return std::make_unique<Sqlite_database>(path, Access::read_only);
    }
}

void Sqlite_database::register_module_for_all(const std::string& name,
                                              Sqlite_rs::Virtual_table_factory factory) {
    const std::lock_guard lock(common_modules().mutex);
    common_modules().factories.try_emplace(name, std::move(factory));
}

Sqlite_database::Sqlite_database(const std::string& path, Access access)
    : connection_(path, access), file_(connection_.file()) {
    connection_.set_busy_timeout(lock_patience);
    Sqlite_rs::Vyx_SQL_funcs_init(connection_);
    register_query_functions(connection_);
    register_box_search(connection_);
    selections_ = register_selections(connection_);
    const auto transaction_time = [this](Sqlite_rs::Arguments, Sqlite_rs::Result result) {
        result.set(get_transaction_time().to_julian_date());
    };
    connection_.create_function("gdb_transaction_time", 0, Sqlite_rs::Function_kind::varying,
                                transaction_time);
    {
        const std::lock_guard lock(common_modules().mutex);
        for (const auto& [name, factory] : common_modules().factories)
            Sqlite_rs::create_module(connection_, name, factory);
    }
    if (file_.empty())
        return;
    const std::lock_guard lock(closing_mutex());
    identity_ = identity_of(file_);
    open_files().insert(identity_);
}

Sqlite_database::~Sqlite_database() {
    close();
}

void Sqlite_database::close() noexcept {
    sqlite3* const handle = connection_.handle();
    if (!handle)
        return;
    // Cursors that are still held must not keep their locks.
    for (sqlite3_stmt* held = nullptr; (held = sqlite3_next_stmt(handle, held));)
        sqlite3_reset(held);
    if (in_transaction())
        abort_(0);
    std::unique_lock one_at_a_time(closing_mutex(), std::defer_lock);
    bool is_log_of_another = false;
    if (!file_.empty()) {
        one_at_a_time.lock();
        open_files().erase(open_files().find(identity_));
        if (!open_files().contains(identity_))
            latest_writes().forget(identity_);
        const auto present = identity_of(file_);
        is_log_of_another =
            present != identity_ ? open_files().contains(present) : connection_.has_lost_file();
    }
    // This fails while another connection has the log open. The last one to close succeeds. That of
    // a file which has been replaced would delete the log of the new one, with its latest edits.
    sqlite3_busy_timeout(handle, 0);
    int result = SQLITE_OK;
    if (!is_log_of_another)
        result = sqlite3_exec(handle, "PRAGMA journal_mode = DELETE", nullptr, nullptr, nullptr);
    const bool may_leave_log = is_failure(result) && !is_read_only();
    connection_.close();
    if (struct stat log{}; may_leave_log && identity_of(file_) == identity_ &&
                           stat((file_ + "-wal").c_str(), &log) == 0 && log.st_size > 0)
        Common::report("%s", text_of_left_log(file_, result).c_str());
}

bool Sqlite_database::merge_log(std::string& failure) {
    sqlite3* const handle = connection_.handle();
    if (!handle || is_read_only() || connection_.has_lost_file())
        return true;
    sqlite3_busy_timeout(handle, 0);
    const int result =
        sqlite3_wal_checkpoint_v2(handle, "main", SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
    connection_.set_busy_timeout(connection_.busy_timeout());
    if (is_failure(result))
        failure = text_of_left_log(file_, result);
    return result == SQLITE_OK;
}

bool Sqlite_database::copy_log(std::string& failure) {
    sqlite3* const handle = connection_.handle();
    if (!handle || is_read_only() || connection_.has_lost_file())
        return true;
    int frames = 0, copied = 0;
    const int result =
        sqlite3_wal_checkpoint_v2(handle, "main", SQLITE_CHECKPOINT_PASSIVE, &frames, &copied);
    if (is_failure(result))
        failure = text_of_left_log(file_, result);
    return result == SQLITE_OK && copied == frames;
}

bool Sqlite_database::is_read_only() const {
    return !is_closed() && sqlite3_db_readonly(connection_.handle(), "main") == 1;
}

void Sqlite_database::execute_sql(const std::string& sql) {
    check_transaction_is_alive();
    connection_.execute(sql);
}

Sqlite_rs::Statement Sqlite_database::prepare_repeated(std::string_view sql, bool dates_as_text) {
    if (sql.size() > longest_kept_sql)
        return prepare(sql, dates_as_text);
    try {
        return connection_.cached(sql);
    } catch (const Common::Sqlite_error_exception&) {
        return prepare(sql, dates_as_text);
    }
}

Sqlite_rs::Statement Sqlite_database::prepare(std::string_view sql, bool dates_as_text) {
    std::optional<std::string> rewritten;
    Sqlite_rs::Statement statement;
    std::string_view rest;
    try {
        statement = connection_.prepare_first(sql, rest);
    } catch (const Common::Sqlite_error_exception&) {
        rewritten = rewrite_date_literals(sql, dates_as_text);
        if (!rewritten)
            throw;
        statement = connection_.prepare_first(*rewritten, rest);
    }
    if (!rest.empty())
        throw Multiple_sql_statements_exception("", this_library);
    if (!statement)
        throw No_sql_statements_exception("", this_library);
    return statement;
}

void Sqlite_database::create_virtual_table(std::string_view name, std::string_view module,
                                           std::string_view arguments) {
    execute_sql("CREATE VIRTUAL TABLE " + quote_name(name) + " USING " + quote_name(module) + '(' +
                Sqlite_rs::quote_text(arguments) + ')');
}

std::span<const std::int64_t> Sqlite_database::find_rows(const char* table, const char* expression,
                                                         std::string_view text) {
    std::unique_ptr<Row_index>& index = row_indexes_[{table, expression}];
    if (!index)
        index = std::make_unique<Row_index>();
    const Row_index::Rows* const rows = index->rows.get_if_repeated(*this, [&] {
        Row_index::Rows read;
        for (auto row =
                 connection_.query(std::string("select rowid, ") + expression + " from " + table);
             row.step();) {
            if (!row[1].is_null())
                read[std::string(row[1].text())].push_back(row[0].integer());
        }
        return read;
    });
    if (!rows) {
        index->found.clear();
        auto row = connection_.cached(std::string("select rowid from ") + table + " where " +
                                      expression + " = ? collate nocase");
        for (row.bind_all(text); row.step();)
            index->found.push_back(row[0].integer());
        return index->found;
    }
    const auto found = rows->find(text);
    return found == rows->end() ? std::span<const std::int64_t>() : found->second;
}

std::unique_ptr<Sqlite_selection> Sqlite_database::checkout_selection() {
    return std::make_unique<Sqlite_selection>(selections_);
}

Change_stamp Sqlite_database::get_change_stamp() {
    if (locked_data_version_)
        return {*locked_data_version_, rollbacks_};
    Sqlite_rs::Statement version = connection_.cached("PRAGMA data_version");
    version.step();
    if (in_transaction())
        locked_data_version_ = version[0].integer();
    return {version[0].integer(), rollbacks_};
}

void Sqlite_database::on_rollback(std::function<void()> undo) {
    if (in_transaction())
        transactions_.back().undo.push_back(std::move(undo));
}

void Sqlite_database::check_transaction_is_alive() const {
    if (in_transaction() && !connection_.in_transaction())
        throw Common::Sqlite_abort_exception("The transaction was rolled back after an error",
                                             this_library);
}

Date_time Sqlite_database::get_transaction_time() {
    if (pinned_time_)
        return *pinned_time_ == Date_time() ? Date_time::now() : *pinned_time_;
    if (!last_write_time_)
        last_write_time_ = last_write_source_ ? last_write_source_() : Date_time();
    if (!file_.empty())
        last_write_time_ = latest_writes().note(identity_, *last_write_time_);
    Date_time time = in_transaction() ? transaction_time_ : Date_time::now();
    if (time < *last_write_time_) {
        if (time + clock_tolerance < *last_write_time_)
            note_clock_is_behind_(*last_write_time_);
        time = *last_write_time_;
    } else if (Date_time::now() >= *last_write_time_) {
        clock_delay_ = {};
    }
    if (in_transaction()) {
        transaction_time_ = time;
        transaction_time_used_ = true;
    } else {
        last_write_time_ = time;
    }
    return time;
}

// Says so again only if the clock is set back further: it may need hours to catch up.
void Sqlite_database::note_clock_is_behind_(Date_time last_write) {
    const auto delay = std::chrono::ceil<std::chrono::seconds>(last_write - Date_time::now());
    if (std::exchange(clock_delay_, delay) + clock_tolerance < delay)
        Common::report("%s by %lld s in %s. Edits are kept in their order.",
                       std::string(clock_behind_message).c_str(),
                       static_cast<long long>(delay.count()), file_.c_str());
}

// An edit dated before the last upload would never be sent.
void Sqlite_database::move_transaction_time_past(Date_time moment) {
    const Date_time earliest = moment + moment_separation;
    if (pinned_time_ || transaction_time_ >= earliest)
        return;
    if (Date_time::now() + clock_tolerance < moment) {
        note_clock_is_behind_(moment);
        transaction_time_ = earliest;
        return;
    }
    for (Date_time now = Date_time::now(); now < earliest; now = Date_time::now())
        std::this_thread::sleep_for(earliest - now);
    transaction_time_ = std::max(transaction_time_, Date_time::now());
}

bool Sqlite_database::set_cursors_aside(std::string_view source) {
    bool any = false;
    for (Sqlite_command* const command : commands_)
        any |= !is_closed() && command->set_aside(source);
    return any;
}

// SQLite lets no connection that is reading wait for the write lock, nor take it once another has
// written to the log.
void Sqlite_database::run_writing_(Sqlite_rs::Statement& statement) {
    try {
        statement.run();
    } catch (const Common::Sqlite_busy_exception&) {
        if (connection_.in_transaction() || !set_cursors_aside())
            throw;
        statement.run();
    }
}

// The write lock comes first: a transaction that has read cannot wait for it any more, and a time
// taken without it may be older than an upload that has missed this transaction's rows.
void Sqlite_database::begin_(const Transaction& owner) {
    check_transaction_is_alive();
    transactions_.reserve(transactions_.size() + 1);
    if (in_transaction()) {
        connection_.cached("savepoint " + savepoint_name(transactions_.size())).run();
    } else {
        Sqlite_rs::Statement begin = connection_.cached("begin immediate transaction");
        run_writing_(begin);
        try { // whoever has replaced the file may have held the lock
            refuse_lost_file(connection_);
        } catch (...) {
            connection_.cached("rollback transaction").run();
            throw;
        }
        transaction_time_ = Date_time::now();
        transaction_time_used_ = false;
    }
    transactions_.push_back({&owner, {}});
}

std::optional<std::size_t> Sqlite_database::depth_of_(const Transaction& owner) const {
    const auto level = std::ranges::find(transactions_, &owner, &Level::owner);
    if (level == transactions_.end())
        return std::nullopt;
    return level - transactions_.begin();
}

void Sqlite_database::commit_(std::size_t depth) {
    check_transaction_is_alive();
    if (depth > 0) {
        connection_.cached("release " + savepoint_name(depth)).run();
        auto& kept = transactions_[depth - 1].undo;
        for (std::size_t i = depth; i < transactions_.size(); ++i)
            std::ranges::move(transactions_[i].undo, std::back_inserter(kept));
    } else {
        connection_.cached("commit transaction").run();
        locked_data_version_.reset();
        if (transaction_time_used_)
            last_write_time_ = file_.empty() ? transaction_time_
                                             : latest_writes().note(identity_, transaction_time_);
    }
    transactions_.resize(depth);
}

void Sqlite_database::abort_(std::size_t depth) noexcept {
    const auto succeeds = [&](const std::string& sql) {
        return sqlite3_exec(connection_.handle(), sql.c_str(), nullptr, nullptr, nullptr) ==
               SQLITE_OK;
    };
    connection_.insert_run().drop();
    // If a part cannot be undone the whole is, which the outer transactions then find out. Should
    // that fail too, the journal stays, and the next reader restores the file from it.
    const std::string name = savepoint_name(depth);
    if (connection_.in_transaction() &&
        (depth == 0 || !succeeds("rollback to " + name + "; release " + name)))
        succeeds("rollback transaction");
    // When SQLite rolls back by itself in the midst of writing an R-tree, it keeps its lock and
    // fails the next statement, unless it is made to roll back once more.
    if (!connection_.in_transaction() && connection_.handle() &&
        sqlite3_txn_state(connection_.handle(), nullptr) != SQLITE_TXN_NONE)
        succeeds("begin; rollback");

    ++rollbacks_;
    locked_data_version_.reset();
    while (transactions_.size() > depth) {
        const Level ended = std::move(transactions_.back());
        transactions_.pop_back();
        for (auto undo = ended.undo.rbegin(); undo != ended.undo.rend(); ++undo)
            (*undo)();
    }
}

} // namespace Vorl_runtimecore::Geodatabase

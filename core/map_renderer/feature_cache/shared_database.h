#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {
class Database;
class Table;
} // namespace Vorl_runtimecore::Geodatabase

namespace Vorl_runtimecore::Map_renderer {

// A Shared_database lets any number of threads use one geodatabase.
//
// All edits go through one connection, which a thread locks. Readers of a file borrow connections
// of their own and see what was committed, so drawing and editing never wait for each other.
// Readers of a database in memory have to take the lock too.
//
// A file that other computers may have open has no log (core/sqlite_files/shared_folder.h). A query
// copies its rows then, and edits wait for as long as that takes.
//
// A file that another program is using gets its log, and readers, only when that has ended, and one
// on a full disk after an edit that had room. While another program writes, an edit waits for two
// seconds at most, and fails.
//
// At the end of the process, files that somebody still holds are closed.
class Shared_database : public std::enable_shared_from_this<Shared_database> {
    struct Connection;

public:
    // An Access is one thread's use of a connection, and must end on that thread. Nothing that was
    // got through it (tables, cursors, transactions, listed attachments) may outlive it.
    class Access {
    public:
        Access(Access&& other) noexcept;
        Access& operator=(Access&&) = delete;
        ~Access();

        const std::shared_ptr<Geodatabase::Database>& database() const;
        Geodatabase::Database* operator->() const { return database().get(); }

        // The connection keeps the table open for the next user.
        Geodatabase::Table& table(const std::string& name) const;

        // Ends the access early.
        void release() noexcept;

    private:
        friend Shared_database;
        Access(std::shared_ptr<Shared_database> owner, std::unique_ptr<Connection> reader);
        Connection& connection_() const;

        std::shared_ptr<Shared_database> owner_;
        std::unique_ptr<Connection> reader_; // null while the lock is held instead
    };

    // The first takes a database that nobody else uses. Both give a file a write-ahead log, unless
    // it cannot be written, or other computers may have it open.
    static std::shared_ptr<Shared_database> adopt(std::shared_ptr<Geodatabase::Database> database);
    static std::shared_ptr<Shared_database> open(const std::string& path);

    ~Shared_database();

    // The connection for edits. The thread that has it may ask for it again.
    Access lock();

    // The same, but nothing if that would have to wait.
    std::optional<Access> try_lock();

    // As the function of that name in core/geodatabase/database/long_change.h.
    void make_long_change(const std::function<void(Geodatabase::Database&)>& make);

    // A connection for queries. The thread that holds the lock gets that one, with its own edits.
    Access read();

    // Moves edits from the log into the file, so that a copy of the file alone has them. Waits for
    // nothing: false if a query or an edit is in the way. Without new edits it does nothing. A long
    // log, as a sync leaves it, is moved on another thread, and the answer is false until then.
    // It is also false if the disk fails or is full. Then `failure` says so.
    bool merge_log(std::string* failure = nullptr);

    // Waits for that other thread, and says whether it has moved all edits.
    bool await_merge(std::string& failure);

    // Ends the log itself, after `merge_log`, so that the file alone can be read even where nothing
    // can be written. False while somebody reads, or another program has the file open. After the
    // next edit it has a log again. If another file was copied over it, this closes the database.
    bool leave_log();

    // Whether another file has taken the place of the one that was opened. Waits for nothing: false
    // while an edit is being made, which finds that out by itself.
    bool has_lost_file();

    // If others have changed the file since the last call, or since it was opened: calls `renew`
    // with the lock held, and the listeners if they have yet to hear of that, or if `renew` says
    // so. Others are programs, and what else in this process has the file open. It waits for
    // nothing: false while the file is in use, and then it has to be called again.
    bool follow_others(const std::function<bool(Access&)>& renew);

    // Calls the listener after each edit, and at the end of the database, for as long as somebody
    // else holds it. It also hears of edits through other databases of this process that have the
    // same file open. It runs on any thread, without a lock, and must not use the database.
    using Listener = std::function<void()>;
    void add_edit_listener(const std::shared_ptr<Listener>& listener);

    // To be called after a table's definition was changed, which open readers would not notice.
    void schema_changed();

    // The same, if somebody else has done that. For who holds the lock, and has no table from it.
    void schema_changed_by_others();

    // A number that grows whenever this process has changed any shared database, or has noticed
    // that others have. Rows that were read after it was taken are good for as long as it stays.
    static std::uint64_t get_edit_count() { return edit_count_; }

private:
    explicit Shared_database(std::shared_ptr<Geodatabase::Database> database);

    Access locked_();
    void wait_for_writer_();
    void set_journal_mode_(std::chrono::milliseconds patience);
    bool gets_log_() noexcept;
    std::int64_t version_of_others_() const;
    void tell_twins_() noexcept;
    void tell_of_edit_() noexcept;
    std::unique_ptr<Connection> borrow_reader_();
    void give_back_(std::unique_ptr<Connection> reader) noexcept;
    void merge_log_(std::string& failure);
    std::string merge_long_log_();
    void close_at_exit_();
    void close_();

    std::unique_ptr<Connection> writer_; // closes after the readers, and so can remove the log
    std::recursive_timed_mutex writer_mutex_;
    std::atomic<std::thread::id> writing_thread_;
    int lock_depth_ = 0;
    std::int64_t changes_when_locked_ = 0;
    bool log_has_edits_ = true; // perhaps those of a process that was killed
    static inline std::atomic<std::uint64_t> edit_count_ = 0;
    // As SQLite counts the changes of others: up to where they were followed, and the listeners
    // have heard of them.
    std::optional<std::int64_t> followed_version_;
    std::optional<std::int64_t> told_version_;

    const std::string file_;
    bool waits_for_log_ = false; // until another program lets the file have one
    bool has_left_log_ = false;
    std::atomic<bool> has_readers_ = false;
    std::optional<std::pair<std::uint64_t, std::uint64_t>> file_identity_; // fixed with readers

    struct Listeners {
        std::mutex mutex;
        std::vector<std::weak_ptr<Listener>> list;
        std::size_t next = 0; // the place to look at next for one that has gone
    };
    const std::shared_ptr<Listeners> listeners_;

    std::mutex readers_mutex_; // guards the next two
    std::vector<std::unique_ptr<Connection>> idle_readers_;
    int schema_version_ = 0;

    // Its result is its failure. The last member: its end is waited for before the others go.
    std::future<std::string> long_merge_;
};

// How many rows the connection has changed since it was opened, whether that was undone or not.
std::int64_t total_changes_of(const Geodatabase::Database& database);

} // namespace Vorl_runtimecore::Map_renderer

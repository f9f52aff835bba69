#include "core/map_renderer/feature_cache/shared_database.h"

#include "core/common/report.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/geodatabase/database/long_change.h"
#include "core/map_renderer/feature_cache/shared_by_file.h"
#include "core/sqlite_files/reserved_room.h"
#include "core/sqlite_files/shared_folder.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "core/sqlite_rs/handles/long_change.h"
#include "core/sqlite_rs/handles/schema_limits.h"

#include <sqlite3.h>

#include <algorithm>
#include <filesystem>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t most_idle_readers = 4;

// What a reader keeps of the file at most, in KiB, which SQLite tells by the sign. A table's rows
// are often read right after their ids, and again for the next view.
constexpr int cache_of_reader = -16'000;

// For other programs that are writing. An edit on the thread of a window waits that long, and it
// also waits for whichever thread has the connection for edits.
constexpr std::chrono::milliseconds patience_for_others = 2s;

// In bytes. SQLite itself merges the log when an edit has made it as long as this.
constexpr std::uintmax_t most_merged_at_once = 4 << 20;

struct Open_databases {
    std::mutex mutex;
    std::vector<std::weak_ptr<Shared_database>> list;
};

// Never destroyed, as other threads may outlast main().
Open_databases& open_databases() {
    static Open_databases& databases = *new Open_databases;
    return databases;
}

} // namespace

std::int64_t total_changes_of(const Geodatabase::Database& database) {
    return database.get_connection_().connection().total_changes();
}

struct Shared_database::Connection {
    std::shared_ptr<Geodatabase::Database> database;
    int schema_version = 0;
    std::map<std::string, std::shared_ptr<Geodatabase::Table>, Geodatabase::iless> tables{};
};

Shared_database::Access::Access(std::shared_ptr<Shared_database> owner,
                                std::unique_ptr<Connection> reader)
    : owner_(std::move(owner)), reader_(std::move(reader)) {}

Shared_database::Access::Access(Access&& other) noexcept = default;

Shared_database::Access::~Access() {
    release();
}

void Shared_database::Access::release() noexcept {
    const std::shared_ptr<Shared_database> owner = std::move(owner_);
    if (!owner)
        return;
    if (reader_)
        return owner->give_back_(std::move(reader_));
    const bool is_edited =
        total_changes_of(*owner->writer_->database) != owner->changes_when_locked_;
    if (is_edited) {
        ++edit_count_;
        owner->log_has_edits_ = true;
        owner->waits_for_log_ |= std::exchange(owner->has_left_log_, false);
    }
    const bool is_last = --owner->lock_depth_ == 0;
    if (is_last)
        owner->writing_thread_ = std::thread::id();
    owner->writer_mutex_.unlock();
    if (!is_edited || !is_last)
        return;
    owner->tell_twins_();
    owner->tell_of_edit_();
}

Shared_database::Connection& Shared_database::Access::connection_() const {
    return reader_ ? *reader_ : *owner_->writer_;
}

const std::shared_ptr<Geodatabase::Database>& Shared_database::Access::database() const {
    return connection_().database;
}

Geodatabase::Table& Shared_database::Access::table(const std::string& name) const {
    std::shared_ptr<Geodatabase::Table>& table = connection_().tables[name];
    if (!table || !table->get_database()) // a rollback closes the tables that it uncreates
        table = database()->open<Geodatabase::Table>(name);
    return *table;
}

Shared_database::Shared_database(std::shared_ptr<Geodatabase::Database> database)
    : writer_(new Connection{std::move(database)}), file_(writer_->database->get_file()),
      listeners_(shared_by_file<Listeners>(file_)) {}

Shared_database::~Shared_database() {
    tell_of_edit_();
}

std::shared_ptr<Shared_database>
Shared_database::adopt(std::shared_ptr<Geodatabase::Database> database) {
    Geodatabase::Database_cache::remove_database(database);
    std::shared_ptr<Shared_database> shared(new Shared_database(std::move(database)));
    if (!shared->file_.empty()) {
        shared->set_journal_mode_(patience_for_others);
        try {
            shared->followed_version_ = shared->told_version_ = shared->version_of_others_();
        } catch (const Common::Sqlite_busy_exception&) { // then the first look finds news
        }
        shared->close_at_exit_();
    }
    return shared;
}

std::shared_ptr<Shared_database> Shared_database::open(const std::string& path) {
    return adopt(Geodatabase::Database_cache::open_unlisted_database(path));
}

// `patience` is for a program that is just writing. One that reads keeps the file from getting a
// log, but not from being read.
void Shared_database::set_journal_mode_(std::chrono::milliseconds patience) {
    Geodatabase::Sqlite_database& sqlite = writer_->database->get_connection_();
    const auto has_log = [&] {
        // A connection joins the log by reading; until then a reader that closes would remove it.
        sqlite.connection().execute("select count(*) from sqlite_master");
        Sqlite_rs::Statement mode = sqlite.connection().prepare("PRAGMA journal_mode;");
        return mode.step() && Common::Ascii::equals_ignoring_case(mode[0].text(), "wal");
    };
    bool is_ready = false;
    waits_for_log_ = false;
    try {
        sqlite.connection().set_busy_timeout(patience);
        is_ready = sqlite.is_read_only() || has_log() ||
                   Sqlite_files::is_shared(sqlite.connection().handle());
        has_left_log_ = !is_ready && !Sqlite_files::has_room_for_log(file_);
        if (!is_ready && !has_left_log_) {
            sqlite.connection().set_busy_timeout(0ms);
            sqlite.execute_sql("PRAGMA journal_mode = WAL;");
            is_ready = has_log();
        }
    } catch (const Common::Sqlite_readonly_exception&) {
        // The folder cannot be written. The file is still good for reading.
    } catch (const Common::Sqlite_busy_exception&) {
        waits_for_log_ = true;
    } catch (const Common::Sqlite_full_exception&) {
        has_left_log_ = true;
    }
    sqlite.connection().set_busy_timeout(patience_for_others);
    // Without a log, an open cursor would keep an edit from committing, unless it reads a copy.
    if (is_ready) {
        file_identity_ = Geodatabase::Database_cache::identity_of(file_);
        has_readers_ = file_identity_.has_value();
    }
}

// Whether the file, which has waited for its log, waits no more.
bool Shared_database::gets_log_() noexcept {
    try {
        set_journal_mode_(0ms);
    } catch (const std::exception&) {
        waits_for_log_ = true;
        writer_->database->get_connection_().connection().set_busy_timeout(patience_for_others);
    }
    return !waits_for_log_;
}

// For who holds the lock.
std::int64_t Shared_database::version_of_others_() const {
    const Sqlite_rs::Lock_patience none(0ms);
    return writer_->database->get_connection_().get_change_stamp().data_version;
}

bool Shared_database::follow_others(const std::function<bool(Access&)>& renew) {
    std::optional<Access> access = try_lock();
    if (!access || lock_depth_ > 1)
        return false;
    try {
        const std::int64_t version = version_of_others_();
        if (version == followed_version_)
            return true;
        const Sqlite_rs::Lock_patience patience(Sqlite_rs::brief_patience);
        const bool is_news = renew(*access);
        followed_version_ = version;
        if (std::exchange(told_version_, version) == version && !is_news)
            return true;
    } catch (const Common::Sqlite_busy_exception&) {
        return false;
    }
    ++edit_count_;
    access->release();
    tell_of_edit_();
    return true;
}

// The other databases of this process that have the file open: their listeners hear of an edit from
// this one.
void Shared_database::tell_twins_() noexcept {
    std::unique_lock guard(open_databases().mutex);
    const auto databases = open_databases().list;
    guard.unlock();
    for (const auto& entry : databases) {
        const auto twin = entry.lock();
        if (!twin || twin.get() == this || twin->listeners_ != listeners_)
            continue;
        const std::optional<Access> access = twin->try_lock();
        try {
            if (access)
                twin->told_version_ = twin->version_of_others_();
        } catch (const std::exception&) { // then they hear of it twice
        }
    }
}

void Shared_database::add_edit_listener(const std::shared_ptr<Listener>& listener) {
    const std::lock_guard guard(listeners_->mutex);
    auto& list = listeners_->list;
    // Erasing others would have `tell_of_edit_` pass over one. Two looks find places as fast as
    // they become free, and do not walk a list of thousands.
    for (int look = 0; look < 2 && !list.empty(); ++look) {
        std::weak_ptr<Listener>& place = list[listeners_->next++ % list.size()];
        if (place.expired()) {
            place = listener;
            return;
        }
    }
    list.push_back(listener);
}

void Shared_database::tell_of_edit_() noexcept {
    for (std::size_t i = 0;; ++i) {
        std::unique_lock guard(listeners_->mutex);
        if (i >= listeners_->list.size())
            return;
        const std::shared_ptr<Listener> listener = listeners_->list[i].lock();
        guard.unlock();
        if (listener)
            (*listener)();
    }
}

Shared_database::Access Shared_database::lock() {
    const std::shared_ptr<Shared_database> self = shared_from_this();
    wait_for_writer_();
    return locked_();
}

std::optional<Shared_database::Access> Shared_database::try_lock() {
    if (!writer_mutex_.try_lock())
        return std::nullopt;
    return locked_();
}

// For who has just got the mutex.
Shared_database::Access Shared_database::locked_() {
    std::shared_ptr<Shared_database> self = shared_from_this();
    if (lock_depth_++ == 0)
        changes_when_locked_ = total_changes_of(*writer_->database);
    writing_thread_ = std::this_thread::get_id();
    return Access(std::move(self), nullptr);
}

void Shared_database::wait_for_writer_() {
    if (!Sqlite_rs::Schema_limits::is_thread_of_window())
        return writer_mutex_.lock();
    // The thread sanitizer does not see a lock that is waited for by the steady clock.
    while (!writer_mutex_.try_lock_until(std::chrono::system_clock::now() + 5ms))
        Sqlite_rs::Long_change::is_in_way(file_);
}

void Shared_database::make_long_change(const std::function<void(Geodatabase::Database&)>& make) {
    Geodatabase::make_long_change([&](bool gives_way) {
        const Access access = lock();
        gives_way &= lock_depth_ == 1; // or the edit would go on waiting for this thread
        Geodatabase::Database& database = *access.database();
        return Geodatabase::try_long_change(database, gives_way, [&] { make(database); });
    });
}

Shared_database::Access Shared_database::read() {
    if (has_readers_ && writing_thread_ != std::this_thread::get_id()) {
        if (std::unique_ptr<Connection> reader = borrow_reader_())
            return Access(shared_from_this(), std::move(reader));
    }
    return lock();
}

// Null if the file was moved or replaced: only the open connections still have it.
std::unique_ptr<Shared_database::Connection> Shared_database::borrow_reader_() {
    std::unique_lock guard(readers_mutex_);
    if (!idle_readers_.empty()) {
        std::unique_ptr<Connection> reader = std::move(idle_readers_.back());
        idle_readers_.pop_back();
        return reader;
    }
    const int version = schema_version_;
    guard.unlock();
    if (Geodatabase::Database_cache::identity_of(file_) != file_identity_)
        return nullptr;
    auto database = Geodatabase::Database_cache::open_unlisted_database(file_);
    database->set_cache_size(cache_of_reader);
    return std::unique_ptr<Connection>(new Connection{std::move(database), version});
}

void Shared_database::give_back_(std::unique_ptr<Connection> reader) noexcept {
    const std::lock_guard guard(readers_mutex_);
    if (reader->schema_version == schema_version_ && idle_readers_.size() < most_idle_readers)
        idle_readers_.push_back(std::move(reader));
}

bool Shared_database::merge_log(std::string* failure) {
    const std::unique_lock lock(writer_mutex_, std::try_to_lock);
    if (!lock || lock_depth_ > 0)
        return false;
    if (waits_for_log_ && !gets_log_())
        return false;
    if (!log_has_edits_)
        return true;
    if (long_merge_.valid() && long_merge_.wait_for(0s) == std::future_status::timeout)
        return false;
    std::string reason = long_merge_.valid() ? long_merge_.get() : "";
    std::error_code missing;
    const std::uintmax_t size = std::filesystem::file_size(file_ + "-wal", missing);
    if (reason.empty() && (missing || size <= most_merged_at_once))
        merge_log_(reason);
    else if (reason.empty())
        long_merge_ = std::async([this] { return merge_long_log_(); });
    if (failure)
        *failure = std::move(reason);
    return !log_has_edits_;
}

bool Shared_database::await_merge(std::string& failure) {
    if (long_merge_.valid())
        long_merge_.wait();
    return merge_log(&failure);
}

bool Shared_database::has_lost_file() {
    const std::optional<Access> access = try_lock();
    return access && (*access)->get_connection_().connection().has_lost_file();
}

bool Shared_database::leave_log() {
    const std::unique_lock lock(writer_mutex_, std::try_to_lock);
    if (!lock || lock_depth_ > 0)
        return false;
    Geodatabase::Sqlite_database& sqlite = writer_->database->get_connection_();
    if (!has_readers_ || sqlite.is_read_only())
        return true;
    if (sqlite.connection().has_lost_file()) {
        // If the new file was copied over the old one, nothing of that is left to be read, and the
        // locks of these connections would keep the new one from being edited.
        if (Geodatabase::Database_cache::identity_of(file_) == file_identity_) {
            has_readers_ = false;
            schema_changed();
            Geodatabase::Database::close(writer_->database);
        }
        return true;
    }
    has_readers_ = false; // who reads from now on shares the writer's connection
    schema_changed();     // closes the idle ones
    sqlite.connection().set_busy_timeout(0ms);
    try {
        sqlite.connection().execute("PRAGMA journal_mode = DELETE");
        has_left_log_ = true;
    } catch (const Common::Exception&) { // mostly since another connection has the file
        has_readers_ = true;
    }
    sqlite.connection().set_busy_timeout(patience_for_others);
    return has_left_log_;
}

// For who holds the lock.
void Shared_database::merge_log_(std::string& failure) {
    log_has_edits_ = !writer_->database->get_connection_().merge_log(failure);
}

// On a connection of its own, while edits go on. What they add meanwhile is little.
std::string Shared_database::merge_long_log_() {
    std::string failure;
    try {
        std::unique_ptr<Connection> reader = borrow_reader_();
        const bool is_copied = !reader || reader->database->get_connection_().copy_log(failure);
        if (reader)
            give_back_(std::move(reader));
        const std::unique_lock lock(writer_mutex_, std::try_to_lock);
        if (is_copied && lock)
            merge_log_(failure);
    } catch (const std::exception& error) { // the file cannot be opened once more
        failure =
            file_ + " may lack the last edits, which are in " + file_ + "-wal: " + error.what();
    }
    return failure;
}

// What a script has kept to the end, such as the result of a query, is never deleted. Its database
// would leave the last edits in the log.
void Shared_database::close_at_exit_() {
    static const int registered = std::atexit([] {
        std::unique_lock guard(open_databases().mutex);
        const auto databases = std::exchange(open_databases().list, {});
        guard.unlock();
        for (const auto& entry : databases) {
            if (const auto database = entry.lock())
                database->close_();
        }
    });
    static_cast<void>(registered);
    const std::lock_guard guard(open_databases().mutex);
    std::erase_if(open_databases().list, [](const auto& entry) { return entry.expired(); });
    open_databases().list.push_back(weak_from_this());
}

void Shared_database::close_() {
    if (long_merge_.valid())
        long_merge_.wait();
    const std::unique_lock lock(writer_mutex_, std::try_to_lock);
    if (!lock) { // a thread is still at work, and its edit will not be committed
        if (const std::string failure = merge_long_log_(); !failure.empty())
            Common::report("%s", failure.c_str());
        return;
    }
    {
        const std::lock_guard guard(readers_mutex_);
        idle_readers_.clear();
    }
    std::string failure; // which the closing tells
    merge_log_(failure); // another process may have the file open, and so keep the log
    Geodatabase::Database::close(writer_->database);
}

void Shared_database::schema_changed() {
    const std::lock_guard guard(readers_mutex_);
    ++schema_version_;
    idle_readers_.clear();
}

// A table that tracks its changes knows what ids an upload has given to its rows. No other program
// changes its definition.
void Shared_database::schema_changed_by_others() {
    std::erase_if(writer_->tables, [](const auto& entry) {
        return !entry.second || !entry.second->describe().get_change_tracked();
    });
    schema_changed();
}

} // namespace Vorl_runtimecore::Map_renderer

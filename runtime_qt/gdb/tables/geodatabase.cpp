/*
 * Opens a geodatabase file, makes its tables and follows what happens to the file. The constructor
 * opens the cache and then listens for edits; only after that can it watch for other programs, as
 * the watch belongs to the merger that the listening step creates. Tables are made when they are
 * first asked for, and later edits add new ones to them. An object that replaces another takes
 * over its tables with succeed, and finishFile merges the log so that the file can be used alone.
 */
#include "runtime_qt/gdb/tables/geodatabase.h"

#include "core/common/sqlite_exceptions.h"
#include "core/common/unicode_text.h"
#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/sqlite_files/reserved_room.h"
#include "core/sqlite_files/shared_folder.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "core/sqlite_rs/handles/schema_limits.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/gdb/tables/log_merger.h"
#include "utility_qt/file_utility.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QGuiApplication>
#include <QThread>
#include <QTimer>

namespace VorlRuntimeQt {

namespace Database_cache = Vorl_runtimecore::Geodatabase::Database_cache;

namespace {

using Vorl_runtimecore::Sqlite_files::has_room_for_log;
using Tables = QList<QPointer<GeodatabaseFeatureTable>>;

// One folder for the whole process. The mutex guards the path and keeps it in step with what the
// core was told.
struct Temp_folder {
    std::mutex mutex;
    QString path;
};

Temp_folder& temp_folder() {
    static Temp_folder folder;
    return folder;
}

// Tells a file, by its device and inode, from others and from what it was as another replica: a new
// copy from the service can take its place within the same file.
std::optional<std::pair<std::uint64_t, std::uint64_t>>
stamp_of(std::optional<std::pair<std::uint64_t, std::uint64_t>> identity,
         const std::shared_ptr<Core_cache>& cache) {
    if (identity && cache) {
        logging_failure("Cannot read the replica", [&] {
            const auto replica = cache->read_database()->get_catalog_dataset_()->get_replica();
            // Without a replica the identity stays as it was, since x ^ 0 is x.
            identity->second ^= replica ? boost::uuids::hash_value(replica->replica_id) : 0;
        });
    }
    return identity;
}

// By another program, or since a full disk has no room for a log. Without waiting.
bool is_locked(const QString& path) {
    if (!has_room_for_log(path.toStdString()))
        return true;
    // Applies until the function returns, so the attempt to open below gives up at once on a
    // locked file.
    const Vorl_runtimecore::Sqlite_rs::Lock_patience none(std::chrono::milliseconds(0));
    try {
        Database_cache::open_unlisted_database(path.toStdString());
    } catch (const Vorl_runtimecore::Common::Sqlite_busy_exception&) {
        return true;
    } catch (const std::exception&) { // whoever opens it hears of that
    }
    return false;
}

bool follow_others(std::weak_ptr<Core_cache> cache) {
    const auto opened = cache.lock();
    // A cache that is gone counts as done, so that nobody looks again.
    return !opened || opened->follow_others();
}

// Looks a little after each write to a file whether that was another program's. On the pool, as the
// disk may be slow. While nobody writes it sleeps, as a timer that goes on takes power. But of
// other computers it hears nothing, and so looks at a file on a file server now and then.
class OthersWatch : public QFileSystemWatcher {
public:
    // Watches the database and its log, as a write may touch only the log.
    OthersWatch(std::weak_ptr<Core_cache> cache, const QString& path, QObject* parent)
        : QFileSystemWatcher(parent), cache_(std::move(cache)), paths_{path, path + "-wal"} {
        constexpr std::chrono::seconds pause(2);

        watch();
        connect(this, &QFileSystemWatcher::fileChanged, this, &OthersWatch::lookSoon);
        if (!Vorl_runtimecore::Sqlite_files::may_be_shared(path.toStdString()))
            return;
        auto* const timer = new QTimer(this);
        timer->callOnTimeout(this, &OthersWatch::lookSoon);
        timer->start(pause);
    }

private:
    // A log may be new.
    void watch() {
        for (const QString& path : paths_) {
            // Qt stops watching a file that was removed or replaced, so each look adds again
            // whatever is absent from its list.
            if (!files().contains(path) && QFileInfo::exists(path))
                addPath(path);
        }
    }

    void lookSoon() {
        constexpr std::chrono::milliseconds pause(500);

        // Gathers many writes into one look: after writes at 0, 100 and 400 ms it looks once, at
        // 500 ms.
        if (std::exchange(isAwaited_, true))
            return;
        QTimer::singleShot(pause, this, [this] {
            // Cleared before the look starts, so that a write during the look leads to another
            // one.
            isAwaited_ = false;
            watch();
            jobs_.start(
                look(cache_),
                [this](bool isDone) {
                    hasFailed_ = false;
                    // The look did not get to the end of the changes, so another follows after the
                    // same pause.
                    if (!isDone)
                        lookSoon();
                },
                [this](const ServiceError& error) {
                    // Logs only the first of several failures in a row. A look that succeeds
                    // resets this.
                    if (!std::exchange(hasFailed_, true)) // a file server may be away for days
                        qWarning("Cannot read what another program has changed: %s",
                                 qUtf8Printable(error.message()));
                });
        });
    }

    // Static and with its own copy of the pointer, which the coroutine keeps in its frame, so that
    // it uses no member of the watch.
    static Job<bool> look(std::weak_ptr<Core_cache> cache) {
        co_return co_await on_pool(follow_others, cache);
    }

    // Weak, so that watching alone does not keep the database open.
    const std::weak_ptr<Core_cache> cache_;
    const QStringList paths_;
    bool isAwaited_ = false;
    bool hasFailed_ = false;
    Job_runner jobs_{this};
};

} // namespace

Geodatabase::Geodatabase(const QString& path, bool useAdvancedSymbology, QObject* parent)
    : Object(parent), useAdvancedSymbology_(useAdvancedSymbology) {
    if (const QFileInfo file(path); !file.exists() || file.isDir()) {
        if (!path.isEmpty())
            qWarning("There is no geodatabase at %s", qUtf8Printable(path));
        // The path stays empty here and after a refusal, by which succeed can tell that there is
        // no file to take tables from.
        return;
    }
    if (FileUtility::isRefusedToRead(path))
        return;
    // Holds only for the thread that serves the windows of a graphical application. Console
    // programs and worker threads are left as they are.
    if (qobject_cast<QGuiApplication*>(QCoreApplication::instance()) &&
        QThread::currentThread() == QCoreApplication::instance()->thread())
        Vorl_runtimecore::Sqlite_rs::Schema_limits::let_no_window_hang_on_this_thread();
    path_ = path;
    // Taken before the file is opened: if another file takes its place meanwhile, isCurrent will
    // notice the difference.
    const auto identity = Database_cache::identity_of(path.toStdString());
    logging_failure("Cannot open " + path, [this] { open(); });
    file_ = stamp_of(identity, cache_);
    if (cache_) {
        for (const auto& [table, problem] : cache_->get_unusable_tables())
            qWarning("The table \"%s\" of %s cannot be used: %s", table.c_str(),
                     qUtf8Printable(path), problem.c_str());
    }
    // Must come before followOthers, which makes the watch a child of the merger created here.
    // Without a cache both do nothing.
    followEdits();
    followOthers();
}

// Shares a cache that is already open. Members are initialized in the order of their declaration,
// so file_ has to be declared before cache_, which takes the pointer away from the argument.
Geodatabase::Geodatabase(std::shared_ptr<Core_cache> cache, const QString& path, QObject* parent)
    : Object(parent), path_(path),
      file_(stamp_of(Database_cache::identity_of(path.toStdString()), cache)),
      cache_(std::move(cache)) {
    followEdits();
}

void Geodatabase::open() {
    try {
        cache_ = Core_cache::open(path_.toStdString(), useAdvancedSymbology_);
    } catch (const Vorl_runtimecore::Common::Sqlite_busy_exception&) {
        followLock();
        throw;
    } catch (const Vorl_runtimecore::Common::Sqlite_exception&) {
        // Other errors, such as that of a damaged file, must not start the timer, as waiting would
        // not cure them. A lack of room may pass, and is_locked tests for it too.
        if (!has_room_for_log(path_.toStdString()))
            followLock();
        throw;
    }
}

void Geodatabase::followLock() {
    constexpr std::chrono::milliseconds pause(500);

    isLocked_ = true;
    auto* const timer = new QTimer(this);
    timer->callOnTimeout(this, [this, timer] {
        if (is_locked(path_))
            return;
        // Stops before the signal, since a receiver may delete this object, and the timer with it.
        timer->stop();
        emit unlocked();
    });
    timer->start(pause);
}

void Geodatabase::followEdits() {
    if (!cache_)
        return;
    merging_ = new LogMerger(cache_->get_shared_database(), this);
    editListener_ = listenToEdits(cache_->get_shared_database(), this, [this] {
        // Adding tables sends a signal of its own, whose receiver may delete this object before
        // the next one is sent.
        const QPointer<QObject> alive(this);
        addNewTables();
        if (alive)
            emit edited();
    });
}

// For as long as the database is open, which layers and tables may keep it for longer than this
// object.
void Geodatabase::followOthers() {
    if (cache_)
        new OthersWatch(cache_, path_, merging_);
}

void Geodatabase::addNewTables() {
    const std::uint64_t count = cache_->get_description_count();
    // Remembers the new count in any case. If no tables have been made yet there is nothing to add
    // to, as the first request will make all of them.
    if (std::exchange(descriptionCount_, count) == count || tables_.isEmpty())
        return;
    const int former = tables_.size();
    const auto add = [&](const Data_source_ptr& source) {
        const QString name = QString::fromStdString(source->get_name());
        // Tables are told apart by name, so those that callers already hold stay the same objects.
        if (std::ranges::find(tables_, name, &GeodatabaseFeatureTable::tableName) == tables_.end())
            logging_failure("Cannot read the table " + name, [&] {
                tables_.append(new GeodatabaseFeatureTable(source, this, this));
            });
    };
    std::ranges::for_each(cache_->get_feature_sources(), add);
    std::ranges::for_each(cache_->get_data_sources(), add);
    if (tables_.size() > former)
        emit grown();
}

QString Geodatabase::finishFile() {
    constexpr int patience_ms = 1000;
    const QDeadlineTimer end(patience_ms);
    std::string failure;
    // Tries to merge every 5 ms for about a second. Once that has passed, isLast turns the next
    // attempt into await_merge, and if this fails too, the loop returns the message below.
    for (bool isLast = false;
         cache_ && !(isLast ? cache_->await_merge(failure) : cache_->merge_log(&failure));
         isLast = end.hasExpired()) {
        if (!failure.empty())
            return QString::fromStdString(failure);
        if (isLast)
            return path_ + " is still in use. Its last edits are in " + path_ +
                   "-wal until that ends: copy or move both files together.";
        emit fileAwaited();
        QThread::msleep(5);
    }
    // A file that is still said to have a log cannot be read in a folder that cannot be written.
    constexpr int patience_for_log_ms = 100;
    const QDeadlineTimer endOfLog(patience_for_log_ms);
    // Giving up on this after 100 ms is no error: the merge is done by then, and the text returned
    // is empty all the same.
    while (cache_ && !cache_->leave_log() && !endOfLog.hasExpired()) {
        emit fileAwaited();
        QThread::msleep(5);
    }
    return {};
}

void Geodatabase::endTables() {
    // Whoever hears of it may delete them.
    const Tables tables(tables_.begin(), tables_.end());
    for (const auto& table : tables) {
        // Skips a table that a receiver deleted during an earlier round.
        if (table)
            table->end();
    }
}

void Geodatabase::succeed(Geodatabase& former) {
    // Ending the tables runs the code of receivers, which may delete this object too.
    const QPointer<Geodatabase> alive(this);
    former.endTables();
    if (!alive)
        return;
    // Takes the tables in use as well as those that the former object had itself taken over
    // without replacing them.
    ended_ = std::exchange(former.tables_, {}) + std::exchange(former.ended_, {});
    // As children of the former object they would be deleted with it.
    for (GeodatabaseFeatureTable* const table : qAsConst(ended_))
        table->setParent(this);
    // Without a file of its own, this object just keeps the ended tables, so that the next
    // successor can still replace them.
    if (path_.isEmpty() || ended_.isEmpty())
        return;
    const Tables replaced(ended_.begin(), ended_.end());
    ended_.clear();
    for (const auto& other : replaced) {
        // Offers each old table to every new one.
        for (GeodatabaseFeatureTable* const table : geodatabaseFeatureTables())
            table->succeed(*other);
        // Deletion waits for the event loop, so the old tables can still send their signal below.
        other->deleteLater();
    }
    // A separate loop, so that all tables have been through the exchange before the first receiver
    // hears of it.
    for (const auto& table : replaced) {
        if (table && *table->place() != table)
            emit table->replaced();
    }
}

// A script's tables and results go on holding the file until they are collected.
Geodatabase::~Geodatabase() {
    // Without a merger no cache was opened, so there is nothing to merge.
    if (!merging_)
        return;
    cache_->merge_log();
    // Hands the merger, and the watch that belongs to it, to the application, so that they outlive
    // this object. Qt allows a parent only within the same thread; elsewhere the merger is deleted
    // here as a child.
    if (QCoreApplication::instance() &&
        QCoreApplication::instance()->thread() == merging_->thread())
        merging_->setParent(QCoreApplication::instance());
}

bool Geodatabase::isCurrent() const {
    const auto present = stamp_of(Database_cache::identity_of(path_.toStdString()), cache_);
    // A file that is absent at the moment counts as current, as there is nothing newer to open.
    // One that has appeared since, where there was none before, does not.
    return !present || (present == file_ && !(cache_ && cache_->has_lost_file()));
}

void Geodatabase::setTempFolder(const QString& folder) {
    if (const QFileInfo info(folder); folder.isEmpty() || !info.isDir() || !info.isWritable())
        throw Exception("The geodatabase temporary folder " + folder +
                        " is not a directory or is not writable.");
    // Held over both steps, so that two callers cannot leave the core with one folder and this
    // path with the other.
    const std::lock_guard lock(temp_folder().mutex);
    Core_cache::set_temp_folder(folder.toStdString());
    temp_folder().path = folder;
}

QString Geodatabase::tempFolder() {
    const std::lock_guard lock(temp_folder().mutex);
    return temp_folder().path;
}

QList<GeodatabaseFeatureTable*> Geodatabase::geodatabaseFeatureTables() const {
    // Fills the list at the first call. If it is still empty after that, the next call tries
    // again.
    if (!tables_.isEmpty() || !cache_)
        return tables_;
    auto* const self = const_cast<Geodatabase*>(this);
    const auto add = [&](const Data_source_ptr& source) {
        // Guards each table by itself, so that one that cannot be read does not keep the others
        // out.
        logging_failure("Cannot read the table " + QString::fromStdString(source->get_name()),
                        [&] { tables_.append(new GeodatabaseFeatureTable(source, self, self)); });
    };
    std::ranges::for_each(cache_->get_feature_sources(), add);
    std::ranges::for_each(cache_->get_data_sources(), add);
    return tables_;
}

GeodatabaseFeatureTable* Geodatabase::geodatabaseFeatureTableByLayerId(int layerId) const {
    for (GeodatabaseFeatureTable* table : geodatabaseFeatureTables()) {
        if (table->featureServiceLayerId() == layerId)
            return table;
    }
    return nullptr;
}

GeodatabaseFeatureTable*
Geodatabase::geodatabaseFeatureTableByLayerName(const QString& layerName) const {
    const std::string wanted = layerName.toStdString();
    GeodatabaseFeatureTable* alike = nullptr;
    for (GeodatabaseFeatureTable* table : geodatabaseFeatureTables()) {
        const QString name = table->featureServiceLayerName();
        if (name == layerName)
            return table;
        // Remembers only the first name that differs just in case, and goes on looking for an
        // exact one. With tables "ROADS" and "Roads", "Roads" finds the second and "roads" the
        // first.
        if (!alike &&
            Vorl_runtimecore::Common::Unicode::equals_ignoring_case(name.toStdString(), wanted))
            alike = table;
    }
    return alike;
}

} // namespace VorlRuntimeQt

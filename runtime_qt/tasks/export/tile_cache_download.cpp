/*
 * Brings the output of a finished export job from the server to its place on disk, either as a
 * single package file or as the folder of a cache. The listing decides which: files without a
 * conf.cdi among them mean a package, otherwise the output folders are searched for a cache. Files
 * are gathered in a staging folder whose name depends on target, service and job, so a later
 * attempt goes on with what is there. A lock in that folder keeps out a second export, and renames
 * put the result in place once it is whole.
 */
#include "runtime_qt/tasks/export/tile_cache_download.h"

#include "runtime_qt/core/recovery_folder.h"
#include "runtime_qt/network/downloads/server_folder.h"
#include "runtime_qt/network/jobs/server_job.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/path_lock.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QSet>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>

namespace VorlRuntimeQt {
namespace {

constexpr char cache_marker[] = "conf.cdi";
// The check for repeated URLs cannot stop a server that nests ever new ones, or folders that are
// listed within their parent, so the depth is limited too.
constexpr int deepest_output_folder = 32;

Job_failure unwritable(const QString& path) {
    return Job_failure({-1, "Download failed", "Unable to write file: " + path});
}

QString checked_name(const QString& name) {
    if (!FileUtility::isPlainFileName(name))
        throw Job_failure({-1, "Download failed", "The server's name is not allowed: " + name});
    return name;
}

bool holds_cache(const Server_folder& folder) {
    return std::ranges::any_of(folder.files(),
                               [](const auto& file) { return file->name() == cache_marker; });
}

// A tile package is a ZIP archive.
bool starts_like_tile_package(const QString& path) {
    QFile file(path);
    return FileUtility::openToRead(file) && file.read(2) == "PK";
}

// Keeps a second export of the same job to the same place from writing into the first one's files.
// The lock of a process that has died does not count.
std::unique_ptr<PathLock> claim_staging(const QString& staging) {
    if (!FileUtility::mkpath(staging) || !FileUtility::isOwn(staging))
        throw unwritable(staging);
    // O_NOFOLLOW makes the opening fail if a link lies at the lock's place, so no file elsewhere
    // is created or opened through it.
    auto lock = std::make_unique<PathLock>(staging + "/lock", O_RDWR | O_CREAT | O_NOFOLLOW);
    if (lock->isHeld() && lock->isInPlace()) // or the first one has just ended, and removed it
        return lock;
    if (!lock->isHeld() && lock->error() != EWOULDBLOCK)
        throw unwritable(staging);
    // This cause lets the caller keep the job: a final failure would make export_ discard the
    // staging folder that the first export is writing to.
    throw Job_failure({-1, "The same export is being downloaded already.", {}},
                      Job_failure::Cause::no_answer);
}

// The former cache goes to `retired`. The name is the server's, so nothing else is replaced.
void put_cache_in_place(const QString& whole, const QString& place, const QString& retired) {
    // This removes only an empty folder. One with contents stays, and is replaced only if it holds
    // the marker of a cache.
    QDir().rmdir(place);
    if (QFileInfo::exists(place)) {
        if (!QFileInfo::exists(place + '/' + cache_marker))
            throw Job_failure({-1, "Download failed", "Something else is in the way: " + place});
        if (!clear_directory(retired, true) || !QDir().rename(place, retired))
            throw unwritable(place);
    }
    if (!QDir().rename(whole, place)) {
        // Tries to put the former cache back, so that a failed rename does not leave the user
        // without one.
        QDir().rename(retired, place);
        throw unwritable(place);
    }
}

// A walk goes through a job's output folders, each once, whatever their listings claim.
class Output_walk {
public:
    explicit Output_walk(const Service_request& service) : service_(service) {}

    Job<Server_folder> list(QString url, QString name) {
        if (listed_.contains(url))
            throw Job_failure("The export's output folder contains itself.");
        listed_.insert(url);
        const QByteArray listing = co_await request_json_text(service_.at(url));
        co_return Server_folder::from_JSON(QString::fromUtf8(listing), name, {}, QUrl(url));
    }

    // Depth first.
    Job<std::optional<Server_folder>> find_cache(Server_folder folder, int depth) {
        // The children are not opened once the marker is found: download lists them later, and
        // list refuses a URL that it has seen before.
        if (holds_cache(folder))
            co_return folder;
        for (const auto& child : folder.child_folders()) {
            const Server_folder opened = co_await open_(*child, depth);
            if (auto found = co_await find_cache(opened, depth + 1))
                co_return found;
        }
        co_return std::nullopt;
    }

    // A file that is there is whole, from an earlier attempt.
    Job<> download(Server_folder folder, QString local, int depth) {
        if (!FileUtility::mkpath(local))
            throw unwritable(local);
        for (const auto& file : folder.files()) {
            const QString path = local + '/' + checked_name(file->name());
            if (!QFileInfo::exists(path))
                co_await download_result(service_, file->URL(), path);
        }
        for (const auto& child : folder.child_folders()) {
            const QString path = local + '/' + checked_name(child->name());
            const Server_folder opened = co_await open_(*child, depth);
            co_await download(opened, path, depth + 1);
        }
    }

private:
    // A folder without a URL has been listed with its parent.
    Job<Server_folder> open_(Server_folder child, int depth) {
        if (depth >= deepest_output_folder)
            throw Job_failure("The export's output folders are nested too deeply.");
        if (child.URL().isEmpty())
            co_return child;
        co_return co_await list(child.URL(), child.name());
    }

    Service_request service_;
    QSet<QString> listed_;
};

} // namespace

Tile_cache_download::Tile_cache_download(const QString& target, const QString& service_url,
                                         const QString& job_id)
    : target_(QFileInfo(target).absoluteFilePath()) {
    // The first 16 hexadecimal digits of the hash make the tag. For a package town.tpk the staging
    // folder is town.tpk.TAG.download beside it; for a cache it is TAG.download inside the target
    // folder. Either is close to the final place, so a rename is enough at the end.
    const QByteArray job = (service_url + '\n' + job_id).toUtf8();
    const QString tag = QCryptographicHash::hash(job, QCryptographicHash::Sha256).toHex().left(16);
    package_staging_ = target_ + '.' + tag + ".download";
    cache_staging_ = target_ + '/' + tag + ".download";
}

void Tile_cache_download::discard() const {
    // Which kind of output the job had is not known here, so both places are cleared.
    for (const QString& staging : {package_staging_, cache_staging_}) {
        if (!clear_directory(staging, true))
            qWarning() << "Unable to remove" << staging;
    }
}

Job<QString> Tile_cache_download::fetch(Service_request service, QString listing_url) {
    Output_walk walk(service);
    const Server_folder output = co_await walk.list(listing_url, QUrl(listing_url).fileName());
    if (output.has_files() && !holds_cache(output))
        co_return co_await fetch_package_(service, output.files().first()->URL());

    const std::optional<Server_folder> cache = co_await walk.find_cache(output, 0);
    if (!cache)
        throw Job_failure("The export's output holds no tile cache.");
    const QString name = checked_name(FileUtility::visibleFileName(cache->name()));
    const QString place = QDir(target_).absoluteFilePath(name);
    // The lock is held until this coroutine ends, so it covers the download as well as the
    // renames.
    const auto lock = claim_staging(cache_staging_);
    co_await walk.download(*cache, cache_staging_ + "/new", 0);
    put_cache_in_place(cache_staging_ + "/new", place, cache_staging_ + "/old");
    co_return place;
}

Job<QString> Tile_cache_download::fetch_package_(Service_request service, QString url) {
    const auto lock = claim_staging(package_staging_);
    const QString whole = package_staging_ + "/package";
    if (!QFileInfo::exists(whole))
        co_await download_result(service, url, whole);
    if (QFileInfo(whole).size() == 0)
        throw Job_failure({-1, "Download failed", "The tile package is empty."});
    // A gateway's message must not replace an older package. The job is still good for another try.
    if (!starts_like_tile_package(whole)) {
        // If the file stayed, the next attempt would take it for the whole package and download
        // nothing.
        QFile::remove(whole);
        throw Job_failure({-1, "Download failed", "The server sent no tile package."},
                          Job_failure::Cause::no_answer);
    }
    // std::rename replaces an existing file in one step, so the target is either the older package
    // or the new one, while QFile::rename would refuse to overwrite it.
    if (std::rename(QFile::encodeName(whole), QFile::encodeName(target_)) != 0)
        throw unwritable(target_);
    co_return target_;
}

} // namespace VorlRuntimeQt

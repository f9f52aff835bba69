/*
 * Brings one file from a server to the disk and remembers where it went. `download` works out the
 * target and, if nothing is there yet, has `fetch_` gather the bytes in a part file and rename it
 * at the end. `fetch_into_` runs the transfer in an event loop of its own, so the calling thread
 * waits until the reply completes or aborts. `cancel_download` reaches that reply from another
 * thread through `reply_`, which `reply_mutex_` guards.
 */
#include "runtime_qt/network/downloads/server_file.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/downloads/network_reply.h"
#include "runtime_qt/network/downloads/server_folder.h"
#include "runtime_qt/network/network_manager.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/replaced_file.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/waiting_loop.h"

#include <unistd.h>

namespace VorlRuntimeQt {
namespace {

ServiceError file_not_downloaded(const QString& details) {
    return {-1, "Download failed", details};
}

} // namespace

Server_file::Server_file(const QString& url) {
    entry_.url = url;
    entry_.name = QUrl(url).fileName();
}

Server_file::Server_file(const std::shared_ptr<Server_folder>& parent) {
    entry_.parent = parent;
    // `home_` is the address of the listing, against which `fetch_into_` checks the file's URL
    // before it passes the credentials on.
    if (parent)
        entry_.listed_by = parent->home_;
}

Server_file& Server_file::operator=(const Server_file& other) {
    // Only the entry is copied. The error, the mutex and a running reply belong to the object
    // itself.
    if (this != &other)
        entry_ = other.entry_;
    cancelled_ = false;
    return *this;
}

std::shared_ptr<Server_file> Server_file::from_JSON(const QString& json,
                                                    const std::shared_ptr<Server_folder>& parent,
                                                    const Shared_credentials& credentials) {
    QVariantMap members;
    JSON_helper::load_JSON(members, json);
    return from_members_(members, parent, credentials);
}

std::shared_ptr<Server_file>
Server_file::from_members_(const QVariantMap& members, const std::shared_ptr<Server_folder>& parent,
                           const Shared_credentials& credentials) {
    auto file = std::make_shared<Server_file>(parent);
    file->entry_.name = members.value("name").toString();
    file->entry_.url = members.value("url").toString();
    file->entry_.credentials = credentials;
    return file;
}

QFileInfo Server_file::download(const QString& destination, bool is_full_path) {
    cancelled_ = false;
    error_.clear();
    // The name comes from the server and becomes part of a local path here. With a full path it is
    // not used.
    if (!is_full_path && !FileUtility::isPlainFileName(entry_.name)) {
        error_ =
            file_not_downloaded("The server's name for the file is not allowed: " + entry_.name);
        return {};
    }
    // Kept even if the download fails, and `path` then returns it. Folder "/data" and name "a.tif"
    // give "/data/a.tif".
    entry_.target = is_full_path ? QFileInfo(destination).absoluteFilePath()
                                 : QDir(destination).absoluteFilePath(entry_.name);
    if (!QFileInfo::exists(entry_.target)) {
        error_ = fetch_(entry_.target);
        if (!error_.isEmpty() && cancelled_)
            return {};
    }
    return QFileInfo(entry_.target);
}

ServiceError Server_file::fetch_(const QString& target) {
    // The URL comes from a server, which must not have local files read.
    if (!FileUtility::isUrl(QUrl(entry_.url)))
        return file_not_downloaded("The file has no web address.");
    // Opened at its end, so that new bytes go behind the old ones: with 300 bytes there,
    // `fetch_into_` passes on 300 as the offset.
    QFile part(target + ".part");
    if (!FileUtility::mkpath(QFileInfo(target).absolutePath()) || !FileUtility::openOwn(part) ||
        !part.seek(part.size()))
        return file_not_downloaded("Unable to open file: " + part.fileName());

    if (const ServiceError error = fetch_into_(part); !error.isEmpty())
        return error;
    // An existing target is never fetched again, so it must be whole even after a power cut.
    if (!part.flush() || ::fsync(part.handle()) != 0 ||
        !replaceFile(target, [&] { return part.rename(target); }))
        return file_not_downloaded("Unable to write file: " + target);
    return {};
}

ServiceError Server_file::fetch_into_(QFile& part) {
    const QUrl url(entry_.url);
    const bool trusted =
        !entry_.listed_by || SecretUtility::mayReceiveSecretOf(url, *entry_.listed_by);
    Network_manager manager;
    const std::unique_ptr<Network_reply> reply = manager.get_network_reply(
        {0, url, trusted ? entry_.credentials : Shared_credentials()}, part.size());
    reply->set_out_stream(part);

    // Stays the outcome when `abort` ends the loop or the loop is not entered.
    ServiceError outcome(QNetworkReply::OperationCanceledError, "Operation canceled", {});
    WaitingLoop loop;
    QObject::connect(reply.get(), &Network_reply::abort, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &Network_reply::download_complete, &loop, [&] {
        outcome = reply->error();
        loop.quit();
    });

    // `reply_` is published before `cancelled_` is tested. A cancellation from another thread thus
    // either finds the reply and has it abort, or has set `cancelled_` in time for the loop to be
    // skipped. In the opposite order it could fall in between and be missed.
    std::unique_lock lock(reply_mutex_);
    reply_ = reply.get();
    lock.unlock();
    if (!cancelled_)
        loop.exec();
    // Taken again so that `cancel_download` is not still using the reply when it is destroyed on
    // return.
    lock.lock();
    reply_ = nullptr;
    return outcome;
}

void Server_file::cancel_download() {
    const std::lock_guard lock(reply_mutex_);
    cancelled_ = true;
    if (reply_)
        reply_->cancel_download();
}

Server_folder Server_file::parent_folder() const {
    const auto parent = entry_.parent.lock();
    return parent ? *parent : Server_folder();
}

QString Server_file::path() const {
    if (!entry_.target.isEmpty())
        return entry_.target;
    const Server_folder parent = parent_folder();
    // Parent path "/data/out" and name "a.tif" give "/data/out/a.tif". Without a parent the name
    // is taken inside the current directory.
    return QDir(parent.is_empty() ? QString() : parent.path()).absoluteFilePath(entry_.name);
}

bool Server_file::is_empty() const {
    return entry_.name.isEmpty() && entry_.url.isEmpty() && entry_.parent.expired() &&
           !entry_.credentials && entry_.target.isEmpty();
}

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QFileInfo>
#include <QUrl>
#include <QVariantMap>

namespace VorlRuntimeQt {

class Network_reply;
class Server_folder;

// A file that a server job has left behind, known by its URL or from a folder's listing.
//
// For one thread at a time, which `download` blocks; only `cancel_download` and `is_cancelled` are
// for any. A copy is not cancelled and takes no part in a running download.
class Server_file {
public:
    Server_file() = default;
    // Named after the last segment of the URL's path.
    explicit Server_file(const QString& url);
    explicit Server_file(const std::shared_ptr<Server_folder>& parent);
    Server_file(const Server_file& other) : entry_(other.entry_) {}
    Server_file& operator=(const Server_file& other);

    // From an object with "name" and "url".
    static std::shared_ptr<Server_file> from_JSON(const QString& json,
                                                  const std::shared_ptr<Server_folder>& parent,
                                                  const Shared_credentials& credentials);

    // Downloads into the folder `destination`, or with `is_full_path` to that very path. A target
    // that exists is taken as it is. The bytes gather in "<target>.part", from where a later call
    // resumes, and become the target only when they are whole.
    //
    // Test the result with `exists()`: after a failure it names a target that is not there, or
    // nothing for a name that is no plain file name, and `error` says why. After a cancellation it
    // names nothing.
    QFileInfo download(const QString& destination, bool is_full_path);
    ServiceError error() const { return error_; }

    // Ends a running download at once; the next one starts afresh.
    void cancel_download();
    bool is_cancelled() const { return cancelled_; }

    QString name() const { return entry_.name; }
    QString URL() const { return entry_.url; }
    // An empty folder when there is none, or its tree is gone.
    Server_folder parent_folder() const;
    // The credentials are shown only to the origin of the listing that names the file.
    void set_credentials(const Shared_credentials& credentials) {
        entry_.credentials = credentials;
    }

    // Absolute: where the last download went, else the name inside the parent folder's path.
    QString path() const;
    bool is_empty() const;
    bool operator==(const Server_file& other) const { return entry_.url == other.entry_.url; }
    QString to_string() const { return entry_.name + u'\r'; }

private:
    friend Server_folder;

    struct Entry {
        QString name;
        QString url;
        std::weak_ptr<Server_folder> parent;
        Shared_credentials credentials;
        std::optional<QUrl> listed_by;
        QString target;
    };

    static std::shared_ptr<Server_file> from_members_(const QVariantMap& members,
                                                      const std::shared_ptr<Server_folder>& parent,
                                                      const Shared_credentials& credentials);
    ServiceError fetch_(const QString& target);
    ServiceError fetch_into_(QFile& part);

    Entry entry_;
    ServiceError error_;
    std::atomic<bool> cancelled_ = false;
    std::mutex reply_mutex_;
    Network_reply* reply_ = nullptr;
};

} // namespace VorlRuntimeQt

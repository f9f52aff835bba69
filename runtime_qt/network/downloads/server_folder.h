#pragma once

#include "runtime_qt/network/downloads/server_file.h"

#include <QList>

namespace VorlRuntimeQt {

// A folder in which a server job has left its results, as a tree whose listings are fetched when
// they are needed. Copies share their sub-folders and files; the tree lives as long as a copy of
// its root. For one thread at a time, which the fetching operations block.
class Server_folder {
public:
    using Folders = QList<std::shared_ptr<Server_folder>>;
    using Files = QList<std::shared_ptr<Server_file>>;

    // The root of a tree, from its listing. The credentials are shown only to the origin of
    // `listing_url`, where that was fetched, whatever addresses the listings name.
    static Server_folder from_JSON(const QString& listing, const QString& name,
                                   const Shared_credentials& credentials, const QUrl& listing_url);

    // Fetches the listings of the sub-folders, unless that has been done. False if one could not be
    // had; the others are fetched all the same.
    bool open(bool recursive);
    // Downloads the tree into a folder of this one's name inside `local_folder`. False if anything
    // is missing afterwards; another call fetches only that.
    [[nodiscard]] bool download(const QString& local_folder);

    // Depth first, fetching listings on the way; null when nothing matches.
    std::shared_ptr<Server_file> find_file(const QString& name);
    std::shared_ptr<Server_folder> find_folder(const QString& name);

    // These change the local tree only. False for a root, and for a move into the folder itself.
    static bool move_folder(const std::shared_ptr<Server_folder>& folder,
                            const std::shared_ptr<Server_folder>& target);
    bool delete_folder(const std::shared_ptr<Server_folder>& folder) const;

    QString name() const { return name_; }
    QString URL() const { return url_; }
    // 0 for a root.
    int folder_level() const { return level_; }
    std::shared_ptr<Server_folder> parent_folder() const { return parent_.lock(); }
    Folders child_folders() const { return contents_->folders; }
    Files files() const { return contents_->files; }
    bool has_files() const { return !contents_->files.isEmpty(); }
    // For all that lies below too.
    void set_credentials(const Shared_credentials& credentials);

    // Absolute: the name inside the folder of the last download, else inside the parent's path.
    QString path() const;
    bool is_empty() const;
    bool operator==(const Server_folder& other) const { return path() == other.path(); }
    // The tree, a line an entry, each ended by a carriage return.
    QString to_string() const;

private:
    friend Server_file;

    struct Contents {
        Folders folders;
        Files files;
        bool listing_fetched = false;
    };

    static void read_listing_(const std::shared_ptr<Server_folder>& folder,
                              const QVariantMap& listing);
    static bool fetch_listing_(const std::shared_ptr<Server_folder>& folder);
    bool download_into_(const QString& local_root);

    std::shared_ptr<Contents> contents_ = std::make_shared<Contents>();
    QString name_;
    QString url_;
    int level_ = -1;
    std::weak_ptr<Server_folder> parent_;
    std::shared_ptr<Server_folder> root_; // in a copy of a root: the one its children point to
    QString local_path_;
    Shared_credentials credentials_;
    QUrl home_;
};

} // namespace VorlRuntimeQt

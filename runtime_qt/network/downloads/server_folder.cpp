/*
 * Builds a tree of server folders from a JSON listing, and downloads, searches or rearranges it.
 * `read_listing_` merges a listing into a folder, and `fetch_listing_` gets a missing one over the
 * network when `open` or `download_into_` comes to the folder. New children inherit the
 * credentials and `home_`, the address of the first listing, which decides whether a later request
 * may carry those credentials.
 */
#include "runtime_qt/network/downloads/server_folder.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/network_manager.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/secret_utility.h"

#include <QSet>

namespace VorlRuntimeQt {
namespace {

// The root has level 0, so listings are fetched down to level 32 and refused at 33, which ends an
// endless chain of new folders.
constexpr int max_folder_level = 32;

} // namespace

Server_folder Server_folder::from_JSON(const QString& listing, const QString& name,
                                       const Shared_credentials& credentials,
                                       const QUrl& listing_url) {
    const auto root = std::make_shared<Server_folder>();
    root->level_ = 0;
    root->credentials_ = credentials;
    root->home_ = listing_url;
    QVariantMap members;
    JSON_helper::load_JSON(members, listing);
    read_listing_(root, members);
    // Set after `read_listing_`, which would otherwise put the listing's own name in its place.
    root->name_ = name;

    Server_folder copy = *root;
    // The children's weak parent links lead to `root`, not to the copy, so the copy has to keep it
    // alive.
    copy.root_ = root;
    return copy;
}

// An entry that the parent's listing has already named is not added again.
void Server_folder::read_listing_(const std::shared_ptr<Server_folder>& folder,
                                  const QVariantMap& listing) {
    Contents& contents = *folder->contents_;
    // Children may be known from an enclosing listing already. Finding them by name lets the
    // folder's own listing fill in the same objects.
    QHash<QString, std::shared_ptr<Server_folder>> known_folders;
    for (const auto& child : qAsConst(contents.folders))
        known_folders.insert(child->name_, child);
    for (const QVariant& element : listing.value("folders").toList()) {
        const QVariantMap members = element.toMap();
        auto child = known_folders.value(members.value("name").toString());
        if (!child) {
            child = std::make_shared<Server_folder>();
            child->parent_ = folder;
            child->level_ = folder->level_ + 1;
            child->credentials_ = folder->credentials_;
            child->home_ = folder->home_;
            contents.folders.append(child);
        }
        read_listing_(child, members);
    }

    QSet<QString> known_files;
    for (const auto& file : qAsConst(contents.files))
        known_files.insert(file->name());
    for (const QVariant& element : listing.value("files").toList()) {
        const auto file = Server_file::from_members_(element.toMap(), folder, folder->credentials_);
        if (!known_files.contains(file->name()))
            contents.files.append(file);
    }
    // The present values are the fallback: a listing without "name" or "url" keeps what the
    // parent's listing gave.
    folder->name_ = listing.value("name", folder->name_).toString();
    folder->url_ = listing.value("url", folder->url_).toString();
}

bool Server_folder::fetch_listing_(const std::shared_ptr<Server_folder>& folder) {
    if (folder->contents_->listing_fetched)
        return true;
    const QUrl url(folder->url_);
    if (!FileUtility::isUrl(url) || folder->level_ > max_folder_level)
        return false;
    // If A lists B and B lists A again, the inner A has the URL of the outer one and is not
    // fetched.
    for (auto above = folder->parent_.lock(); above; above = above->parent_.lock()) {
        if (above->url_ == folder->url_)
            return false; // a folder that lists itself
    }

    const bool trusted = SecretUtility::mayReceiveSecretOf(url, folder->home_);
    const Connect_message answer =
        Network_manager().get_reply({0, url, trusted ? folder->credentials_ : nullptr});
    QVariantMap listing;
    // A refusal can come as a completed answer whose JSON has "error". `listing_fetched` stays
    // unset then, and a later call tries again.
    if (answer.status != Message_status::completed ||
        !JSON_helper::load_JSON_utf8(listing, answer.response) || listing.contains("error"))
        return false;
    read_listing_(folder, listing);
    folder->contents_->listing_fetched = true;
    return true;
}

bool Server_folder::open(bool recursive) {
    bool whole = true;
    for (const auto& child : child_folders()) {
        // Comes before the recursion, which sees only children that are already listed. `&=` does
        // not short-circuit, so one failure does not keep the other folders from being opened.
        whole &= fetch_listing_(child);
        if (recursive)
            whole &= child->open(true);
    }
    return whole;
}

bool Server_folder::download(const QString& local_folder) {
    local_path_ = local_folder;
    return download_into_(local_folder);
}

bool Server_folder::download_into_(const QString& local_root) {
    // An empty name means the given folder itself. Any other that is not plain is refused with
    // everything below it, while the caller goes on with the next folder.
    if (!name_.isEmpty() && !FileUtility::isPlainFileName(name_))
        return false;
    const QString local_folder = QDir(local_root).absoluteFilePath(name_);
    if (!FileUtility::mkpath(local_folder))
        return false;
    bool whole = true;
    for (const auto& file : files())
        whole &= file->download(local_folder, false).exists();
    for (const auto& child : child_folders()) {
        whole &= fetch_listing_(child);
        whole &= child->download_into_(local_folder);
    }
    return whole;
}

std::shared_ptr<Server_file> Server_folder::find_file(const QString& name) {
    for (const auto& file : files()) {
        if (file->name() == name)
            return file;
    }
    // One child's tree is searched to its end before the next, so of "a/x" and "b/x" the one
    // listed first wins. Opening may send requests.
    for (const auto& child : child_folders()) {
        child->open(false);
        if (auto found = child->find_file(name))
            return found;
    }
    return nullptr;
}

std::shared_ptr<Server_folder> Server_folder::find_folder(const QString& name) {
    // Direct children come first: with "a/x" and "x" it is the direct "x" that is returned.
    for (const auto& child : child_folders()) {
        if (child->name_ == name)
            return child;
    }
    for (const auto& child : child_folders()) {
        child->open(false);
        if (auto found = child->find_folder(name))
            return found;
    }
    return nullptr;
}

bool Server_folder::move_folder(const std::shared_ptr<Server_folder>& folder,
                                const std::shared_ptr<Server_folder>& target) {
    if (!folder || !target || folder->parent_.expired() || target->parent_.expired())
        return false;
    // Starts at the target itself. A folder moved into or below itself would form a circle cut off
    // from the root.
    for (auto above = target; above; above = above->parent_.lock()) {
        if (above == folder)
            return false;
    }
    // Has to come before `parent_` changes, because `delete_folder` finds through it the list to
    // remove from.
    target->delete_folder(folder);
    folder->parent_ = target;
    target->contents_->folders.append(folder);
    return true;
}

bool Server_folder::delete_folder(const std::shared_ptr<Server_folder>& folder) const {
    const auto parent = folder ? folder->parent_.lock() : nullptr;
    if (parent)
        parent->contents_->folders.removeOne(folder);
    return parent != nullptr;
}

void Server_folder::set_credentials(const Shared_credentials& credentials) {
    credentials_ = credentials;
    for (const auto& file : files())
        file->set_credentials(credentials);
    for (const auto& child : child_folders())
        child->set_credentials(credentials);
}

QString Server_folder::path() const {
    const auto parent = parent_.lock();
    // A local path set here wins over the parent's. Parent path "/data/out" and name "b" give
    // "/data/out/b".
    return QDir(local_path_.isEmpty() && parent ? parent->path() : local_path_)
        .absoluteFilePath(name_);
}

bool Server_folder::is_empty() const {
    // A root from `from_JSON` has level 0 and so is not empty, even with an empty listing.
    return contents_->folders.isEmpty() && !has_files() && name_.isEmpty() && url_.isEmpty() &&
           local_path_.isEmpty() && level_ == -1 && parent_.expired() && !credentials_;
}

QString Server_folder::to_string() const {
    // At level 1, folder "b" gives "| |_b" and its file "a.tif" gives "| | |_a.tif".
    const QString prefix = QStringLiteral("| ").repeated(level_);
    QString text = prefix + "|_" + (name_.isEmpty() ? "<root>" : name_) + u'\r';
    for (const auto& child : child_folders())
        text += child->to_string();
    for (const auto& file : files())
        text += prefix + "| |_" + file->to_string();
    return text;
}

} // namespace VorlRuntimeQt

#include "framework/portal/folder_update.h"

#include "core/sqlite_rs/handles/foreign_log.h"
#include "framework/base/debug.h"
#include "framework/portal/gathering_folder.h"
#include "utility_qt/replaced_file.h"

#include <QDir>

#include <algorithm>
#include <array>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using Vorl_runtimecore::Sqlite_rs::name_aside;
using Vorl_runtimecore::Sqlite_rs::name_of_replaced_file;

constexpr char descriptionName[] = "iteminfo.json";

// Moves `source` to `target`; where that is a folder already, entry by entry.
bool moveOver(const QString& source, const QString& target, OldFiles oldFiles) {
    const auto rename = [&] {
        return std::rename(QFile::encodeName(source), QFile::encodeName(target)) == 0;
    };
    if (!QFileInfo(source).isDir() || !QFileInfo(target).isDir())
        return (oldFiles == OldFiles::Kept && QFileInfo::exists(target) &&
                !target.endsWith(descriptionName)) ||
               replaceFile(target, rename);
    QStringList names =
        QDir(source).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    if (names.removeOne(descriptionName)) // last, as it says which version is there
        names += descriptionName;
    return std::ranges::all_of(names, [&](const QString& name) {
        return moveOver(source + '/' + name, target + '/' + name, oldFiles);
    });
}

// Waits until the folder's files are on the disk: one wait in place of one for each file.
bool writeThrough(const QString& folder) {
    const int descriptor = ::open(QFile::encodeName(folder), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const bool written = ::syncfs(descriptor) == 0;
    ::close(descriptor);
    return written;
}

[[noreturn]] void refuseUpdate(const fs::path& path, std::errc reason) {
    throw fs::filesystem_error("Cannot keep", path, std::make_error_code(reason));
}

// Whether it is a journal of a database of which `fresh` has another version.
bool isOfReplacedFile(const fs::path& old, const fs::path& fresh) {
    const QString database = databaseOfJournal(QFile::decodeName(old.c_str()));
    if (database.isNull())
        return false;
    const fs::path former = QFile::encodeName(database).toStdString();
    const fs::path update = fresh / former.filename();
    std::error_code error; // if the former is gone
    return fs::exists(update) && !fs::equivalent(update, former, error);
}

// Where in `fresh` such a journal is kept. It may be there already.
fs::path nameOfFormerJournal(const fs::path& journal, const fs::path& fresh) {
    const auto isThere = [&](const std::string& name) {
        return fs::exists(fs::symlink_status(fresh / name)) ||
               fs::exists(fs::symlink_status(journal.parent_path() / name));
    };
    const auto isTaken = [&](const std::string& name) {
        std::error_code error; // if only one of them is there, or none
        const std::string former = name_of_replaced_file(name);
        return !fs::equivalent(fresh / name, journal, error) &&
               (isThere(name) || (!former.empty() && isThere(former)));
    };
    return fresh / name_aside(journal.filename(), isTaken);
}

// A log is of no use without the file that it belongs to.
void linkFormerDatabase(const fs::path& journal, const fs::path& keptJournal) {
    const fs::path former = name_of_replaced_file(keptJournal.string());
    const QString name = databaseOfJournal(QFile::decodeName(journal.c_str()));
    const fs::path database = QFile::encodeName(name).toStdString();
    if (!former.empty() && !fs::exists(fs::symlink_status(former)) && fs::exists(database))
        fs::create_hard_link(database, former);
}

// Gives `fresh` all that only `old` has, or all that it has. As hard links, which take neither time
// nor space, and through which a file that is open stays the same file.
void linkKeptFiles(const fs::path& old, const fs::path& fresh, OldFiles oldFiles) {
    if (::access(old.c_str(), R_OK | W_OK | X_OK) != 0) // it could not be cleared away
        refuseUpdate(old, std::errc::not_supported);
    fs::permissions(fresh, fs::status(old).permissions());
    for (const fs::directory_entry& entry : fs::directory_iterator(old)) {
        fs::path twin = fresh / entry.path().filename();
        if (oldFiles == OldFiles::Replaced && isOfReplacedFile(entry, fresh)) {
            twin = nameOfFormerJournal(entry, fresh);
            linkFormerDatabase(entry, twin);
        }
        const fs::file_status update = fs::symlink_status(twin);
        const bool isFolder = !entry.is_symlink() && entry.is_directory();
        if (fs::exists(update) && fs::is_directory(update) != isFolder)
            refuseUpdate(entry, entry.is_symlink() && entry.is_directory()
                                    ? std::errc::not_supported
                                    : std::errc::file_exists);
        if (isFolder) {
            fs::create_directory(twin);
            linkKeptFiles(entry, twin, oldFiles);
        } else if (!fs::exists(update)) {
            fs::create_hard_link(entry, twin);
        } else if (oldFiles == OldFiles::Kept && twin.filename() != descriptionName) {
            fs::remove(twin);
            fs::create_hard_link(entry, twin);
        }
    }
}

bool rulesOutExchange(const std::error_code& error) {
    using enum std::errc;
    return std::ranges::count(std::array{not_supported, function_not_supported, invalid_argument,
                                         operation_not_permitted, cross_device_link},
                              std::errc(error.value())) > 0;
}

} // namespace

bool updateFolder(const QString& source, const QString& target, OldFiles oldFiles) {
    if (!writeThrough(source))
        return false;
    const FolderLock lock(QFileInfo(target).path());
    if (!QFileInfo(target).isDir())
        return moveOver(source, target, oldFiles);
    bool isExchanged = false;
    try {
        const fs::path gathered = QFile::encodeName(source).toStdString();
        const fs::path installed = fs::canonical(QFile::encodeName(target).toStdString());
        const QString workingFolder = QDir::currentPath();
        linkKeptFiles(installed, gathered, oldFiles);
        if (!writeThrough(source))
            return false;
        if (::renameat2(AT_FDCWD, gathered.c_str(), AT_FDCWD, installed.c_str(), RENAME_EXCHANGE))
            refuseUpdate(installed, std::errc(errno));
        isExchanged = true;
        if (QDir::currentPath() != workingFolder) // it has moved with the old folder
            fs::current_path(QFile::encodeName(workingFolder).toStdString());
        linkKeptFiles(gathered, installed, OldFiles::Replaced); // what an app has made meanwhile
        return true;
    } catch (const fs::filesystem_error& error) {
        qCWarning(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << error.what();
        return !isExchanged && rulesOutExchange(error.code()) && moveOver(source, target, oldFiles);
    }
}

#include "framework/portal/gathering_folder.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

#include <QDir>

#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

namespace {

int openedFolder(const QString& folder) {
    return ::open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

// It may hold links to the user's files, some of which QDir passes over: pipes, undecodable names.
void removeGathered(const QString& folder) {
    std::error_code error;
    std::filesystem::remove_all(QFile::encodeName(folder).toStdString(), error);
    if (error)
        qCWarning(FRAMEWORK_PACKAGE) << "Error removing" << folder << error.message().c_str();
}

void removeLeftovers(const QDir& itemsFolder, const QString& prefix) {
    for (const QString& name :
         itemsFolder.entryList({prefix, prefix + "+*"}, QDir::Dirs | QDir::Hidden)) {
        const QString path = itemsFolder.filePath(name);
        const int descriptor = openedFolder(path);
        if (descriptor >= 0 && ::flock(descriptor, LOCK_EX | LOCK_NB) == 0)
            removeGathered(path);
        ::close(descriptor);
    }
}

} // namespace

FolderLock::FolderLock(const QString& folder) : m_descriptor(openedFolder(folder)) {
    if (::flock(m_descriptor, LOCK_EX) != 0)
        qCWarning(FRAMEWORK_PACKAGE) << "Cannot lock" << folder << qt_error_string(errno);
}

FolderLock::~FolderLock() {
    ::close(m_descriptor);
}

GatheringFolder::GatheringFolder(const QString& itemsFolder, const QString& itemId) {
    if (!FileUtility::mkpath(itemsFolder))
        return;
    const FolderLock lock(itemsFolder); // until the new folder has its own
    removeLeftovers(QDir(itemsFolder), prefix + itemId);
    QString path = itemsFolder + '/' + prefix + itemId;
    while (QFileInfo::exists(path))
        path += '+';
    if (!QDir().mkdir(path))
        return;
    m_path = path;
    m_descriptor = openedFolder(path);
    ::flock(m_descriptor, LOCK_EX | LOCK_NB);
}

GatheringFolder::~GatheringFolder() {
    if (!m_path.isEmpty())
        removeGathered(m_path);
    ::close(m_descriptor);
}

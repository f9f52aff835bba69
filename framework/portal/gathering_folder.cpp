#include "framework/portal/gathering_folder.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

#include <QDir>

#include <fcntl.h>
#include <filesystem>

namespace {

constexpr int asFolder = O_RDONLY | O_DIRECTORY;

// The folder may hold links to the user's files, and QDir passes over pipes and undecodable names.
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
        if (const PathLock lock(path, asFolder); lock.isHeld())
            removeGathered(path);
    }
}

} // namespace

FolderLock::FolderLock(const QString& folder) : PathLock(folder, asFolder, Wait::Yes) {
    if (!isHeld())
        qCWarning(FRAMEWORK_PACKAGE) << "Cannot lock" << folder << qt_error_string(error());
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
    m_lock.emplace(path, asFolder);
}

GatheringFolder::~GatheringFolder() {
    if (!m_path.isEmpty())
        removeGathered(m_path);
}

#pragma once

#include "utility_qt/path_lock.h"

#include <optional>

// Keeps other downloads, of any process, out of a folder. A file system without locks has none.
class FolderLock : public PathLock {
public:
    explicit FolderLock(const QString& folder); // waits
};

// A folder beside an item's, in which one download gathers its files. Its lock tells others that
// the download lives; without one, the next download of the item removes it.
class GatheringFolder {
public:
    // What the names of such folders begin with.
    static constexpr char prefix[] = ".partial-";

    // Makes the folder, and those above it.
    GatheringFolder(const QString& itemsFolder, const QString& itemId);
    ~GatheringFolder();
    Q_DISABLE_COPY_MOVE(GatheringFolder)

    // Empty if the folder could not be made.
    const QString& path() const { return m_path; }

private:
    QString m_path;
    std::optional<PathLock> m_lock;
};

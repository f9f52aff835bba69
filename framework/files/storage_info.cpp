/*
 * Wraps a QStorageInfo, whose figures stay as they are until another path is set or refresh() is
 * called. The constructors for paths and URLs resolve them first and end in the one that takes a
 * volume. The objects for the other volumes and the folder are children, made when first asked
 * for.
 */
#include "framework/files/storage_info.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/list_owner.h"

StorageInfo::StorageInfo(QObject* parent) : StorageInfo(QStorageInfo(QDir::rootPath()), parent) {}

StorageInfo::StorageInfo(const QString& path, QObject* parent)
    : StorageInfo(QStorageInfo(FileUtility::resolvedPath(path)), parent) {}

StorageInfo::StorageInfo(const QUrl& url, QObject* parent)
    : StorageInfo(QStorageInfo(FileUtility::resolvedPath(url)), parent) {}

StorageInfo::StorageInfo(const QStorageInfo& volume, QObject* parent)
    : VelmoraObject(parent), m_volume(volume) {}

void StorageInfo::setPath(const QString& newPath) {
    const QString resolved = FileUtility::resolvedPath(newPath);
    // `path()` is the mount point: with a volume at "/home", writing "/home/music" gets past this
    // and signals, though `path` stays "/home".
    if (resolved == path())
        return;
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << newPath << ">>" << resolved;
    // Deleted later, as a caller may still be using it; the next folder() makes one for the new
    // path.
    if (m_folder)
        std::exchange(m_folder, nullptr)->deleteLater();
    m_volume = QStorageInfo(resolved);
    emit pathChanged();
    emit figuresChanged();
}

QUrl StorageInfo::url() const {
    return FileUtility::pathUrl(path());
}

void StorageInfo::setUrl(const QUrl& newUrl) {
    if (newUrl != url())
        setPath(FileUtility::resolvedPath(newUrl));
}

FileFolder* StorageInfo::folder() {
    if (!m_folder)
        m_folder = new FileFolder(path(), this);
    return m_folder;
}

QQmlListProperty<StorageInfo> StorageInfo::mountedVolumes() {
    using Property = QQmlListProperty<StorageInfo>;
    m_mountedVolumes.clear();
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes()) {
        // A new entry starts as null. A volume that is no longer mounted keeps its entry, but
        // isn't listed.
        StorageInfo*& known = m_knownVolumes[volume.rootPath()];
        if (!known)
            known = new StorageInfo(volume, this);
        known->m_volume = volume;
        m_mountedVolumes += known;
    }
    const auto count = [](Property* list) {
        const auto* const self = ListOwner::of<StorageInfo>(list);
        return self ? self->m_mountedVolumes.size() : 0;
    };
    const auto at = [](Property* list, int index) -> StorageInfo* {
        const auto* const self = ListOwner::of<StorageInfo>(list);
        return self ? self->m_mountedVolumes.value(index) : nullptr;
    };
    return Property(this, ListOwner::keyOf(this), count, at);
}

QVariantMap StorageInfo::toJSON() const {
    // Each volume has `mountedVolumes` too, so writing them would never end.
    return propertiesOf(staticMetaObject, {"folder", "mountedVolumes"});
}

void StorageInfo::refresh() {
    m_volume.refresh();
    emit figuresChanged();
    emit mountedVolumesChanged();
}

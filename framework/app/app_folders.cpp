/*
 * Works out where the player's folders are, from settings with defaults under the home folder.
 * Constructing an AppFolders reads the settings and creates the folders it holds, so later code
 * can write there at once. The folders for apps, templates and tools are search paths, which are
 * read again at each call.
 */
#include "framework/app/app_folders.h"

#include "framework/base/debug.h"
#include "framework/settings/settings_base.h"
#include "utility_qt/file_utility.h"

namespace {

// The setting may name several folders.
QString folderSetting(const char* key, const QString& defaultName) {
    QStringList folders =
        SettingsBase().value(key, "~/Kartix/Ozmira/" + defaultName).toString().split(';');
    // Resolved one by one, since the joined setting is not itself a path.
    for (QString& folder : folders)
        folder = FileUtility::resolvedPath(folder);
    return folders.join(';');
}

QDir madeFolder(const QString& path) {
    // A failure is only logged, and the path is returned all the same, so the folder may not
    // exist.
    if (!FileUtility::mkpath(path))
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Error creating" << path;
    return path;
}

} // namespace

AppFolders::AppFolders()
    : m_data(madeFolder(folderSetting("dataPath", "Data"))),
      m_modules(madeFolder(folderSetting("modulesPath", "Modules"))),
      m_settings(madeFolder(folderSetting("settingsPath", "Settings"))),
      m_packagesCache(madeFolder(folderSetting("cachePath", ".cache") + "/packages")) {
    // Of the folders searched for apps, only the first is created.
    madeFolder(apps().value(0));
}

QStringList AppFolders::apps() {
    return split(folderSetting("appletsPath", "Apps"));
}

QStringList AppFolders::templates() {
    return split(folderSetting("templatesPath", "Templates"));
}

QStringList AppFolders::toolbox() {
    return split(folderSetting("toolboxPath", "Toolbox"));
}

QString AppFolders::itemFolder(const QString& itemId) const {
    const QString data = m_data.filePath(itemId);
    const QString module = m_modules.filePath(itemId);
    // The module folder is chosen only if it exists and the data folder does not. An item found in
    // neither gets its data path, which is thus the default for a new one.
    return !QFileInfo(data).isDir() && QFileInfo(module).isDir() ? module : data;
}

QStringList AppFolders::split(const QString& searchPaths) {
    // Stray separators do no harm: "a;;b;" gives two folders.
    return searchPaths.split(';', Qt::SkipEmptyParts);
}

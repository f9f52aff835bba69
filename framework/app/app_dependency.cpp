/*
 * Describes one item that an app depends on, made either from an entry in the app's description,
 * with an id and a name, or from a folder path alone. A valid id takes precedence when the folder
 * is looked up. Both paths are worked out anew at each call, so they follow what is on disk at
 * that time.
 */
#include "framework/app/app_dependency.h"

#include "framework/app/app_folders.h"
#include "framework/base/debug.h"
#include "framework/utility/enum_utility.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/string_utility.h"

AppDependency::AppDependency(const QVariantMap& description, QObject* parent)
    : VelmoraObject(parent), m_itemId(description.value("itemId").toString()),
      m_name(description.value("name").toString()) {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << description;
}

AppDependency::AppDependency(const QString& folderPath, QObject* parent)
    : VelmoraObject(parent), m_folderPath(folderPath) {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << folderPath;
}

bool AppDependency::isValid() const {
    // The id becomes part of a path in folderPath, so it has to be checked before that.
    return StringUtility::isPlainId(m_itemId);
}

QString AppDependency::typeString() const {
    return EnumUtility::enumValueName(QMetaEnum::fromType<DependencyType>(), type());
}

QString AppDependency::folderPath() const {
    return isValid() ? AppFolders().itemFolder(m_itemId) : m_folderPath;
}

QString AppDependency::dataPath() const {
    const QString folder = folderPath();
    if (folder.isEmpty())
        return {};
    // Taking only the last part of the name keeps the result directly inside the folder:
    // "sub/map.bin" becomes "map.bin".
    const QString name =
        QFileInfo(JsonUtility::readFile(folder + "/iteminfo.json").value("name").toString())
            .fileName();
    return FileUtility::isPlainFileName(name) ? folder + '/' + name : folder;
}

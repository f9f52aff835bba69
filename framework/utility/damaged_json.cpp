#include "framework/utility/damaged_json.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

#include <QJsonDocument>

bool keepIfDamagedJson(const QString& path, const QByteArray& content) {
    if (content.trimmed().isEmpty() || QJsonDocument::fromJson(content).isObject())
        return true;
    const QString copy = path + ".damaged";
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Not a JSON object:" << path << "->" << copy;
    return FileUtility::writeFile(copy, content) &&
           QFile::setPermissions(copy, QFile::permissions(path));
}

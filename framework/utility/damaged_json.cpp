#include "framework/utility/damaged_json.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

#include <QFileInfo>
#include <QJsonDocument>

bool keepIfDamagedJson(const QString& path, const QByteArray& content) {
    if (content.isEmpty() && QFileInfo(path).size() > 0) // which cannot be read, or not at once
        return false;
    if (content.trimmed().isEmpty() || QJsonDocument::fromJson(content).isObject())
        return true;
    // A file that stays as it is may be read many times.
    const auto hasOther = [&](const QString& copy) {
        return QFileInfo::exists(copy) && FileUtility::readFile(copy) != content;
    };
    QString copy = path + ".damaged";
    for (int number = 2; hasOther(copy); ++number)
        copy = path + ".damaged-" + QString::number(number);
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Not a JSON object:" << path << "->" << copy;
    return FileUtility::writeFile(copy, content) &&
           QFile::setPermissions(copy, QFile::permissions(path));
}

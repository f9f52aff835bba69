#include "utility_qt/script_json.h"

#include "utility_qt/json_utility.h"

#include <QJsonDocument>

QVariant scriptObjectIn(const QString& json) {
    constexpr int longest = 1 << 24, mostValues = 2'000'000;
    if (json.size() > longest || json.count(u',') > mostValues)
        return {};
    const QVariantMap object = JsonUtility::toVariantMap(json);
    if (object.isEmpty() && !QJsonDocument::fromJson(json.toUtf8()).isObject())
        return QVariant::fromValue(nullptr);
    return object;
}

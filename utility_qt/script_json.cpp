/*
 * Turns a JSON text into a script value, once a cheap count of characters has bounded the work.
 */
#include "utility_qt/script_json.h"

#include "utility_qt/json_utility.h"

#include <QJsonDocument>

QVariant scriptObjectIn(const QString& json) {
    // Characters inside strings count too, so the limits err towards refusing.
    constexpr int longest = 1 << 24, mostValues = 1'000'000, mostContainers = 400'000;
    if (json.size() > longest || json.count(u',') > mostValues ||
        json.count(u'{') + json.count(u'[') > mostContainers)
        return {};
    const QVariantMap object = JsonUtility::toVariantMap(json);
    // An empty map may mean `{}` or no object at all, so only then is the text parsed again.
    if (object.isEmpty() && !QJsonDocument::fromJson(json.toUtf8()).isObject())
        return QVariant::fromValue(nullptr);
    return object;
}

#pragma once

#include <QDomDocument>
#include <QJsonObject>
#include <QLoggingCategory>
#include <QVariantMap>

namespace GeoServices {

// What is read of tile packages. Off at first; the parameter "Kartix.debug" turns it on.
Q_DECLARE_LOGGING_CATEGORY(PACKAGES)

// The provider's documents. What is missing reads as empty; what is damaged too, with a log line.
class Utility {
public:
    Utility() = delete;

    // The first `size` bytes, all of them if it is negative.
    static QByteArray readFile(const QString& path, int size = -1);

    static QJsonObject parseJsonObject(const QByteArray& bytes);
    static QVariantMap parseJson(const QByteArray& bytes) {
        return parseJsonObject(bytes).toVariantMap();
    }
    static QDomDocument parseXml(const QByteArray& bytes);

    static QJsonObject readJsonObject(const QString& path) {
        return parseJsonObject(readFile(path));
    }
    static QVariantMap readJson(const QString& path) { return parseJson(readFile(path)); }

    // Replaces the file as a whole or not at all.
    static bool writeJsonObject(const QString& path, const QJsonObject& object);
};

} // namespace GeoServices

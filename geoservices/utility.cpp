/*
 * Turns files into bytes, bytes into JSON objects or XML documents, and JSON objects back into
 * files. A failed read passes on as empty bytes, which the JSON parser takes as an empty object
 * without a further log line, so the result alone does not tell a missing file from an empty one.
 */
#include "geoservices/utility.h"

#include "utility_qt/file_utility.h"
#include "utility_qt/xml_guard.h"

#include <QDebug>
#include <QFile>
#include <QJsonDocument>

namespace GeoServices {

Q_LOGGING_CATEGORY(PACKAGES, "Kartix.GeoServices.Packages", QtInfoMsg)

QByteArray Utility::readFile(const QString& path, int size) {
    QFile file(path);
    if (!file.exists())
        return {};
    if (!FileUtility::openToReadWhole(file)) {
        qCritical() << Q_FUNC_INFO << "Error opening:" << path;
        return {};
    }
    const qint64 wanted = size < 0 ? file.size() : size;
    // A file shorter than `wanted` counts as a failed read: asking for 16 bytes of a 10-byte file
    // gives nothing, not the 10.
    const QByteArray bytes = file.read(wanted);
    if (bytes.size() == wanted)
        return bytes;
    qCritical() << Q_FUNC_INFO << "Error reading:" << path << wanted;
    return {};
}

QJsonObject Utility::parseJsonObject(const QByteArray& bytes) {
    if (bytes.isEmpty())
        return {};
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(bytes, &error);
    // Valid JSON with an array at its top lands here too, and gives an empty object.
    if (!document.isObject()) {
        qDebug() << Q_FUNC_INFO << "Error" << error.error << "Offset" << error.offset
                 << error.errorString();
    }
    return document.object();
}

QDomDocument Utility::parseXml(const QByteArray& bytes) {
    QDomDocument document("xml");
    const QString xml = XmlGuard::withWideCharacters(XmlGuard::decoded(bytes));
    QString message = XmlGuard::dangerIn(xml);
    int line = 0;
    int column = 0;
    // Text that the guard objects to never reaches the parser; line and column are then logged as
    // 0.
    if (message.isEmpty() && document.setContent(xml, &message, &line, &column))
        return document;
    qDebug() << Q_FUNC_INFO << message << "Line:" << line << "Column:" << column;
    return {};
}

bool Utility::writeJsonObject(const QString& path, const QJsonObject& object) {
    return FileUtility::writeFile(path, QJsonDocument(object).toJson());
}

} // namespace GeoServices

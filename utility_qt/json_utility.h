#pragma once

// An example:
//
//     const QVariantMap oak = JsonUtility::toVariantMap(QByteArray(R"({"height": 21.5})"), true);
//     const double height = oak["height"].toDouble();
//     const QByteArray json = JsonUtility::toBytes({{"seen", QDateTime::currentDateTime()}});

#include <QVariant>

// JSON text to variants and back. For any thread.
//
// Dates are written in UTC, as a script's JSON.stringify does.
//
// Numbers are read as doubles. Null is read as an invalid variant, which a script sees as
// undefined; `convertNulls` makes the null members of objects a variant that it sees as null. The
// forms that take a QString always do. What does not parse is logged, and read as an empty map.
class JsonUtility {
public:
    static QByteArray toBytes(const QVariantMap& map);
    static QString toString(const QVariantMap& map);
    static QByteArray toFormattedBytes(const QVariantMap& map);
    static QString toFormattedString(const QVariantMap& map);

    // Indented; leaves the old file or the new.
    static bool writeFile(const QString& path, const QVariantMap& map);
    // Empty unless the file holds an object. Does not convert nulls.
    static QVariantMap readFile(const QString& path);

    // Whether variants of it would take more than a few hundred megabytes; a warning says so. For
    // replies: a few bytes on the way can be any number of bytes here, and three of those a
    // hundred.
    static bool isTooLarge(const QByteArray& json);

    static QVariantMap toVariantMap(const QByteArray& json, bool convertNulls);
    static QVariantMap toVariantMap(const QString& json);
    // A map, a list or a bare value. An empty map for what is no JSON.
    static QVariant toVariant(const QByteArray& json, bool convertNulls);
    // Invalid for an empty text.
    static QVariant toVariant(const QString& json);

    // Of a map or a list its JSON, of anything else its text, as a field of a form has them.
    static QString textOf(const QVariant& value);

    // The map or list in place of a script's object or array, which the engine hands to a QVariant
    // parameter as a QJSValue. Any other variant as it is.
    static QVariant unwrapped(const QVariant& value);
    // With each object in it as a script's value, for whoever keeps it. A variant alone neither
    // keeps an object from the collector nor learns that somebody has destroyed it.
    static QVariant guarded(const QVariant& value);

    // With all dates in UTC, so that they are the same moments wherever their text is read.
    static QVariant withUtcDates(const QVariant& value);

    // Does not touch the elements of a list unless they are maps.
    static void convertNullValues(QVariantMap& map);
    static void convertNullValues(QVariantList& list);
};

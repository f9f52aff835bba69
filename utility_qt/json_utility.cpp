/*
 * Turns variant maps into JSON text and JSON text into variants, by way of Qt's JSON documents.
 * What is read is weighed by isTooLarge before Qt parses it, then made into plain variants, and
 * nulls are converted last, as that step looks for the invalid variants that plainVariant leaves.
 * What is written passes through withUtcDates first. The one thing kept between calls is a
 * constant table of costs, so the calls need no order.
 */
#include "utility_qt/json_utility.h"

#include "utility_qt/debug_utility.h"
#include "utility_qt/file_utility.h"

#include <QJSEngine>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>
#include <array>
#include <numeric>

namespace {

// QJsonValue::toVariant would give whole numbers as qlonglong and null as nullptr.
QVariant plainVariant(const QJsonValue& value) {
    // Goes down into objects and arrays by calling itself. {"n": 3, "x": null} becomes a map with
    // the double 3.0 at n and an invalid variant at x; the key of a null stays, so that
    // convertNullValues can still find it.
    switch (value.type()) {
    case QJsonValue::Object: {
        const QJsonObject object = value.toObject();
        QVariantMap map;
        for (auto member = object.begin(); member != object.end(); ++member)
            map.insert(member.key(), plainVariant(member.value()));
        return map;
    }
    case QJsonValue::Array: {
        const QJsonArray array = value.toArray();
        QVariantList list;
        list.reserve(array.size());
        for (const QJsonValue element : array)
            list.append(plainVariant(element));
        return list;
    }
    case QJsonValue::Double:
        return value.toDouble();
    case QJsonValue::Null:
        return {};
    default:
        return value.toVariant();
    }
}

bool holdsMap(const QVariant& value) {
    return value.userType() == QMetaType::QVariantMap ||
           value.userType() == QMetaType::QVariantHash;
}

bool holdsList(const QVariant& value) {
    return value.userType() == QMetaType::QVariantList ||
           value.userType() == QMetaType::QStringList;
}

bool holdsDate(const QVariant& value) {
    // Iterating over a QVariantMap yields its values, so one lambda serves maps and lists.
    const auto anyHoldsDate = [](const auto& values) {
        return std::any_of(values.begin(), values.end(), holdsDate);
    };
    return value.userType() == QMetaType::QDateTime ||
           (value.userType() == QMetaType::QVariantMap && anyHoldsDate(value.toMap())) ||
           (value.userType() == QMetaType::QVariantList && anyHoldsDate(value.toList()));
}

// Takes its own copy, so that what toMap and toList return can be changed and handed back in one
// expression. Together with convertNullValues it makes the recursion through nested members.
template <class Container>
Container withNulls(Container container) {
    JsonUtility::convertNullValues(container);
    return container;
}

void logParseError(const char* function, const QJsonParseError& error) {
    qCDebug(CATEGORY_UTILITY) << function << "Error" << int(error.error) << "Offset" << error.offset
                              << error.errorString();
}

QJsonDocument documentOf(const QVariantMap& map) {
    return QJsonDocument::fromVariant(JsonUtility::withUtcDates(map));
}

// Null for what is no JSON, and for what would fill the memory.
QJsonDocument parsed(const QByteArray& json, const char* function) {
    // Has to come before fromJson, which builds the whole document. The null document returned
    // here gives an empty object, and so an empty map in the callers.
    if (JsonUtility::isTooLarge(json))
        return {};
    QJsonParseError error{};
    QJsonDocument document = QJsonDocument::fromJson(json, &error);
    if (error.error != QJsonParseError::NoError)
        logParseError(function, error);
    return document;
}

// A number, a text, true, false or null by itself, which Qt 5 reads only within a list. Invalid for
// anything else.
QVariant bareValue(const QByteArray& json, bool convertNulls) {
    const QByteArray start = json.trimmed().left(1);
    if (start.isEmpty() || !QByteArrayLiteral("\"-0123456789tfn").contains(start) ||
        JsonUtility::isTooLarge(json))
        return {};
    // 42 becomes [42] and yields its one element. 1,2 becomes [1,2], whose size of 2 shows that it
    // was no single value, and what does not parse gives an empty array.
    const QJsonArray array = QJsonDocument::fromJson('[' + json + ']').array();
    if (array.size() != 1)
        return {};
    // The nullptr variant is a valid one, so toVariant takes it for a value that was read.
    return convertNulls && array[0].isNull() ? QVariant::fromValue(nullptr)
                                             : plainVariant(array[0]);
}

// Errs on one side only: a text such as "null and void" costs a needless walk over the variants,
// but no null is missed, as JSON spells it just so.
bool mayHoldNull(const QString& json) {
    return json.contains(QLatin1String("null"));
}

} // namespace

QByteArray JsonUtility::toBytes(const QVariantMap& map) {
    return documentOf(map).toJson(QJsonDocument::Compact);
}

QString JsonUtility::toString(const QVariantMap& map) {
    return QString::fromUtf8(toBytes(map));
}

QByteArray JsonUtility::toFormattedBytes(const QVariantMap& map) {
    return documentOf(map).toJson(QJsonDocument::Indented);
}

QString JsonUtility::toFormattedString(const QVariantMap& map) {
    return QString::fromUtf8(toFormattedBytes(map));
}

bool JsonUtility::writeFile(const QString& path, const QVariantMap& map) {
    return FileUtility::writeFile(path, toFormattedBytes(map));
}

QVariantMap JsonUtility::readFile(const QString& path) {
    return toVariantMap(FileUtility::readFile(path), false);
}

bool JsonUtility::isTooLarge(const QByteArray& json) {
    constexpr int alwaysHarmless = 4 << 20;
    constexpr qint64 most = 400 << 20;
    // The costliest byte counts 100, and 4 << 20 of them make 400 << 20, which is just not more
    // than `most`. So the shortcut gives the same answer as the sum would; a cost above 100 would
    // need a lower `alwaysHarmless`.
    if (json.size() <= alwaysHarmless)
        return false;
    // What a value, a text, a member, an object and an array take, by the characters that they
    // have.
    static const auto costs = [] {
        std::array<quint8, 256> bytes{};
        bytes[','] = 40;
        bytes['"'] = 12;
        bytes[':'] = bytes['{'] = 60;
        bytes['['] = 100;
        return bytes;
    }();
    // {"a":1,"b":2} costs 60 for the brace, 48 for four quotes, 120 for two colons and 40 for the
    // comma, 268 in all. Bytes within texts count likewise, so the sum can be too high. The cast
    // to uchar keeps bytes above 127 from becoming negative indexes.
    const qint64 total = std::accumulate(json.begin(), json.end(), qint64{0},
                                         [](qint64 sum, char c) { return sum + costs[uchar(c)]; });
    if (total > most)
        qWarning("A JSON text of %d bytes is not read: it would fill the memory.", json.size());
    return total > most;
}

QVariantMap JsonUtility::toVariantMap(const QByteArray& json, bool convertNulls) {
    if (json.isEmpty())
        return {};
    const QJsonDocument document = parsed(json, Q_FUNC_INFO);
    const QVariantMap map = plainVariant(document.object()).toMap();
    return convertNulls ? withNulls(map) : map;
}

QVariantMap JsonUtility::toVariantMap(const QString& json) {
    return toVariantMap(json.toUtf8(), mayHoldNull(json));
}

QVariant JsonUtility::toVariant(const QByteArray& json, bool convertNulls) {
    if (json.isEmpty())
        return QVariantMap();
    if (const QVariant value = bareValue(json, convertNulls); value.isValid())
        return value;
    const QJsonDocument document = parsed(json, Q_FUNC_INFO);
    if (document.isArray()) {
        const QVariantList list = plainVariant(document.array()).toList();
        return convertNulls ? withNulls(list) : list;
    }
    const QVariantMap map = plainVariant(document.object()).toMap();
    return convertNulls ? withNulls(map) : map;
}

QVariant JsonUtility::toVariant(const QString& json) {
    return json.isEmpty() ? QVariant() : toVariant(json.toUtf8(), mayHoldNull(json));
}

QString JsonUtility::textOf(const QVariant& value) {
    const QVariant plain = withUtcDates(value);
    if (!holdsMap(plain) && !holdsList(plain))
        return plain.toString();
    const auto document = QJsonDocument::fromVariant(plain);
    return QString::fromUtf8(document.toJson(QJsonDocument::Compact));
}

QVariant JsonUtility::unwrapped(const QVariant& value) {
    return value.userType() == qMetaTypeId<QJSValue>() ? value.value<QJSValue>().toVariant()
                                                       : value;
}

QVariant JsonUtility::guarded(const QVariant& value) {
    const auto guardAll = [](auto values) {
        for (QVariant& each : values)
            each = guarded(each);
        return values;
    };
    if (value.userType() == QMetaType::QVariantMap)
        return guardAll(value.toMap());
    if (value.userType() == QMetaType::QVariantList)
        return guardAll(value.toList());
    // Null for a variant that holds no QObject, and the engine is null for an object that belongs
    // to none; such variants are returned as they are.
    auto* const object = value.value<QObject*>();
    QJSEngine* const engine = object ? qjsEngine(object) : nullptr;
    return engine ? QVariant::fromValue(engine->toScriptValue(object)) : value;
}

// Asks holdsDate again at each level, so a branch without dates is returned shared and only the
// way down to a date is copied.
QVariant JsonUtility::withUtcDates(const QVariant& value) {
    if (!holdsDate(value)) // most have none, and need no copy
        return value;
    switch (value.userType()) {
    case QMetaType::QDateTime:
        return value.toDateTime().toUTC();
    case QMetaType::QVariantMap: {
        QVariantMap map = value.toMap();
        for (QVariant& member : map)
            member = withUtcDates(member);
        return map;
    }
    case QMetaType::QVariantList: {
        QVariantList list = value.toList();
        for (QVariant& element : list)
            element = withUtcDates(element);
        return list;
    }
    default:
        return value;
    }
}

// Of {"a": null, "b": [null, {"c": null}]}, a and c become nullptr variants, while the first
// element of b stays invalid. A second run changes nothing, as a nullptr variant is valid.
void JsonUtility::convertNullValues(QVariantMap& map) {
    for (QVariant& value : map) {
        if (!value.isValid())
            value = QVariant::fromValue(nullptr);
        else if (holdsList(value))
            value = withNulls(value.toList());
        else if (holdsMap(value))
            value = withNulls(value.toMap());
    }
}

void JsonUtility::convertNullValues(QVariantList& list) {
    for (QVariant& element : list)
        if (holdsMap(element))
            element = withNulls(element.toMap());
}

/*
 * Turns what a script passes as a geometry, a spatial reference or attributes into plain maps and
 * values. plainGeometry separates the spatial reference from the other members, because
 * plainReference has its own rules for it, and puts the two together again. withPlainMembers
 * applies plainGeometry and namedValues to the members of a larger JSON object. What has no plain
 * form ends in an Exception from plainOrThrow, whose text begins with the words of the caller.
 */
#include "runtime_qml/geometry/plain_geometry.h"

#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/core/exception.h"
#include "utility_qt/plain_value.h"

#include <algorithm>

using VorlRuntimeQt::Exception;
using VorlRuntimeQt::SpatialReference;

namespace {

QVariant plainOrThrow(const QVariant& value, const char* whose) {
    const PlainValue plain(value);
    if (plain.isRefused())
        throw Exception(whose + plain.refusal());
    return plain.value();
}

// Services write 0 or -1 for a number that they don't have.
bool saysSomething(const QVariant& value) {
    // A text counts unless it is empty, a number only above 0: 4326 says something, -1 does not.
    return value.userType() == QMetaType::QString ? !value.toString().isEmpty()
                                                  : value.toDouble() > 0;
}

// The short form, where it says the same: well-known texts are long.
QVariant plainReference(const QVariant& value) {
    if (const auto* const wrapper =
            qobject_cast<const QmlSpatialReference*>(value.value<QObject*>())) {
        const SpatialReference& reference = wrapper->rtSpatialReference();
        if (reference.isEmpty())
            return {};
        // The number replaces the reference only if a reference built from it alone is equal.
        // Otherwise the wrapper is read below with all its members.
        if (SpatialReference(reference.wkid()) == reference)
            return QVariantMap{{"wkid", reference.wkid()}};
    }
    const QVariant plain = plainOrThrow(value, "The spatial reference cannot be read: ");
    QVariantMap members = plain.toMap();
    const bool isMap = plain.userType() == QMetaType::QVariantMap;
    // An empty map, or one such as wkid 0 with an empty wkt, means no reference, not an unknown
    // one.
    if (plain.isNull() || (isMap && std::ranges::none_of(members, saysSomething)))
        return {};
    // A value that is not a map, such as a bare 4326, comes to this test without members.
    if (SpatialReference::fromVariantMap(members).isEmpty())
        throw Exception("Not a known coordinate system: " + QmlObject::described(plain));
    // The text "4326" becomes the number 4326. A well-known text does not convert and stays as it
    // is.
    for (QVariant& member : members) {
        bool isNumber = false;
        if (const int number = member.toInt(&isNumber); isNumber)
            member = number;
    }
    return members;
}

QVariantMap namedValues(const QVariant& attributes) {
    const QVariant plain = plainOrThrow(attributes, "The attributes cannot be read: ");
    // Null passes this test and becomes an empty map below.
    if (!plain.isNull() && plain.userType() != QMetaType::QVariantMap)
        throw Exception("Attributes are an object with names and values, not " +
                        QmlObject::described(plain));
    return plain.toMap();
}

} // namespace

QVariant plainGeometry(const QVariant& geometry) {
    if (const auto* wrapper = qobject_cast<const QmlGeometry*>(geometry.value<QObject*>()))
        return wrapper->toVariantMap();
    const char whose[] = "The geometry cannot be read: ";
    const bool isMap = geometry.userType() == QMetaType::QVariantMap;
    // A map is not checked as a whole, since its spatial reference may be an object that only
    // plainReference should judge.
    const QVariant whole = isMap ? geometry : plainOrThrow(geometry, whose);
    if (whole.userType() != QMetaType::QVariantMap)
        return whole;
    QVariantMap members = whole.toMap();
    const QString name = QStringLiteral("spatialReference");
    const QVariant reference = members.take(name);
    members = plainOrThrow(members, whose).toMap();
    if (const QVariant plain = plainReference(reference); plain.isValid())
        members.insert(name, plain);
    return members;
}

QVariantMap plainAttributes(const QVariant& attributes) {
    QVariantMap values = namedValues(attributes);
    // Since erase returns the entry after the removed one, the loop steps on by itself only past
    // values that it keeps.
    for (auto entry = values.begin(); entry != values.end();)
        entry = entry->isValid() ? std::next(entry) : values.erase(entry);
    return values;
}

QVariantMap withPlainMembers(QVariantMap json) {
    if (const auto shape = json.find(QStringLiteral("geometry")); shape != json.end())
        *shape = plainGeometry(*shape);
    if (const auto values = json.find(QStringLiteral("attributes")); values != json.end())
        *values = namedValues(*values);
    return json;
}

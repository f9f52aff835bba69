#pragma once

#include "runtime_qt/geometry/envelope.h"

#include <QVariantMap>

// What the readers and writers of service descriptions have in common. They all are lenient: a
// member that is missing or does not convert reads as 0, false or empty, and nothing is reported.
namespace VorlRuntimeQt::Service_json {

// Says why the description of a layer must not be read: its size, or that of what it describes,
// would hold up the window for seconds. Empty for all that services need.
QString danger_in(const QByteArray& description, int most_values = 200'000);

// The description without the classes that a renderer has no room for, but for one that tells it of
// them. A tree of variants would take a thousand bytes for each. Malformed text stays as it is.
QByteArray without_surplus_classes(const QByteArray& description);

// The members of the text's root object, as far as they can be read.
QVariantMap parse(const QString& json);

// Empty unless all of the coordinates are numbers.
Point read_point(const QVariantMap& json);
Envelope read_envelope(const QVariantMap& json);

// This codec of a Record reads an extent, and does not write it.
struct Envelope_codec {
    static Envelope read(const QVariant& json) { return read_envelope(json.toMap()); }
    static QVariant write(const Envelope&) { return {}; }
};

// This codec has "vorlGeometryPoint" and its like.
struct Geometry_type_codec {
    static GeometryType read(const QVariant& json);
    static QVariant write(GeometryType type);
};

// Takes an object, an id, or either as text.
SpatialReference read_reference(const QVariant& json);
// Invalid for an empty reference.
QVariant write_reference(const SpatialReference& reference);

// A service's initial extent in the service's spatial reference, or failing that in the full
// extent's.
Envelope initial_extent_in(const SpatialReference& reference, const Envelope& initial,
                           const Envelope& full);

// A text that is written as a string even when it is null.
inline QVariant text(const QString& value) {
    return value.isNull() ? QString("") : value;
}

// A flag as the dumps show it.
inline QString flag(bool value) {
    return value ? QStringLiteral("true") : QStringLiteral("false");
}

// A value with `fromVariantMap` for each element of an array.
template <class T>
QList<T> read_list(const QVariant& array) {
    QList<T> values;
    for (const QVariant& element : array.toList()) {
        values.append(T());
        values.last().fromVariantMap(element.toMap());
    }
    return values;
}

// The dumps of the values, each in braces.
template <class T>
QString dump_list(const QList<T>& values) {
    QString dump;
    for (const T& value : values)
        dump += '{' + value.toString() + '}';
    return dump;
}

QString dump(const SpatialReference& reference);

} // namespace VorlRuntimeQt::Service_json

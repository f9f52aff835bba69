#pragma once

#include "runtime_qt/geometry/geometry.h"

#include <QStringList>
#include <QVariantMap>

// The forms that values take in requests, as codecs of a Record. Each reads what it writes, and
// also the plain JSON that a script would give. Nothing is written for an empty value.
namespace VorlRuntimeQt::Request_values {

// Names or ids are joined by commas.
struct Names {
    static QStringList read(const QVariant& json);
    static QVariant write(const QStringList& names);
};
struct Ids {
    static QList<qint64> read(const QVariant& json);
    static QVariant write(const QList<qint64>& ids);
};

// A spatial reference is its id as text or, if it has none, the text of its JSON.
struct Reference {
    static SpatialReference read(const QVariant& json);
    static QVariant write(const SpatialReference& reference);
};

// A geometry is the text of its JSON.
struct Shape {
    static Geometry read(const QVariant& json);
    static QVariant write(const Geometry& geometry);

    // The "geometryType" that goes with that text.
    static QString type_of(const Geometry& geometry);
};

} // namespace VorlRuntimeQt::Request_values

#pragma once

#include <QVariantMap>

// The JSON of a geometry that a script has given as such, or as a Geometry. Its spatial reference
// may be a SpatialReference, and the number of that a text. Throws Exception for what has no such
// form, and for a spatial reference that is not known: the coordinates would be taken for others.
QVariant plainGeometry(const QVariant& geometry);

// JSON whose "geometry" and "attributes" a script may have given as objects, in the form that the
// readers of JSON take: they would skip an object without a word. Throws as `plainGeometry` does.
QVariantMap withPlainMembers(QVariantMap json);

// The attributes of a feature, which may be an object or the row of a model. Throws Exception for
// what has no names and values; null and undefined are no attributes. An undefined value is left
// out.
QVariantMap plainAttributes(const QVariant& attributes);

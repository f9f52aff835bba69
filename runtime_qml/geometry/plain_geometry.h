#pragma once

#include <QVariantMap>

// JSON whose "geometry" a script may have given as a Geometry, in the form that the readers of JSON
// take: they would skip the object without a word.
QVariantMap withPlainGeometry(QVariantMap json);

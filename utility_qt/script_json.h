#pragma once

#include <QVariant>

// What a JSON text from a network holds, for a script that is to have it at once: null if that is
// no object, and invalid if it would hold up the window for more than a moment. Qt's own JSON.parse
// takes a place on its stack for each element, and ends the process at half a million.
QVariant scriptObjectIn(const QString& json);

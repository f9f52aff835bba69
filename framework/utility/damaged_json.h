#pragma once

#include <QByteArray>
#include <QString>

// A file that should hold a JSON object and holds something else reads as empty, so the next write
// would erase it. This copies such `content` of the file to <path>.damaged first, or with a number
// behind that if there is another already.
//
// False when the copy failed, or the file could not be read: it must not be overwritten then.
bool keepIfDamagedJson(const QString& path, const QByteArray& content);

#pragma once

#include <QString>

// What `FileUtility::resolvedPath` gives, without a word about a relative path. For those that are
// meant to be relative to something.
QString expandedPath(const QString& pathOrUrl, bool useSettings = true);

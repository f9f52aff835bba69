/*
 * Passes each question on to QStandardPaths. The enumerations are cast by number, so their order
 * in the header has to stay that of Qt. The two methods that give a folder build it from the path
 * that the others find.
 */
#include "framework/files/standard_paths.h"

#include <QStandardPaths>

namespace {

using QtLocation = QStandardPaths::StandardLocation;

// The folder has no parent, so its ownership goes to the script engine. Two calls give two
// objects.
FileFolder* newFolderAt(const QString& path) {
    return path.isEmpty() ? nullptr : VelmoraObject::setJavaScriptOwnership(new FileFolder(path));
}

} // namespace

QString StandardPaths::displayName(StandardLocation type) const {
    return QStandardPaths::displayName(QtLocation(type));
}

QString StandardPaths::locate(StandardLocation type, const QString& fileName, int options) const {
    return QStandardPaths::locate(QtLocation(type), fileName,
                                  QStandardPaths::LocateOptions(options));
}

QStringList StandardPaths::locateAll(StandardLocation type, const QString& fileName,
                                     int options) const {
    return QStandardPaths::locateAll(QtLocation(type), fileName,
                                     QStandardPaths::LocateOptions(options));
}

QString StandardPaths::writableLocation(StandardLocation type) const {
    return QStandardPaths::writableLocation(QtLocation(type));
}

QStringList StandardPaths::standardLocations(StandardLocation type) const {
    return QStandardPaths::standardLocations(QtLocation(type));
}

FileFolder* StandardPaths::writableFolder(StandardLocation type) const {
    return newFolderAt(writableLocation(type));
}

FileFolder* StandardPaths::defaultFolder(StandardLocation type) const {
    // On an empty list `value(0)` gives an empty string, which becomes null here; `first()` would
    // not allow an empty list.
    return newFolderAt(standardLocations(type).value(0));
}

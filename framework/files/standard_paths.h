#pragma once

#include "framework/files/file_folder.h"

// The platform's places for documents, pictures, caches and the like.
class StandardPaths : public VelmoraObject {
    Q_OBJECT

public:
    // The enumerations have QStandardPaths' numbers.

    enum StandardLocation : int {
        DesktopLocation,
        DocumentsLocation,
        FontsLocation,
        ApplicationsLocation,
        MusicLocation,
        MoviesLocation,
        PicturesLocation,
        TempLocation,
        HomeLocation,
        DataLocation,
        AppLocalDataLocation = DataLocation,
        CacheLocation,
        GenericDataLocation,
        RuntimeLocation,
        ConfigLocation,
        DownloadLocation,
        GenericCacheLocation,
        GenericConfigLocation,
        AppDataLocation
    };
    Q_ENUM(StandardLocation)
    enum LocateOption { LocateFile, LocateDirectory };
    Q_ENUM(LocateOption)

    using VelmoraObject::VelmoraObject;

    // What people call the place, in their language, such as "Pictures".
    Q_INVOKABLE QString displayName(StandardLocation type) const;
    // The first file of that name in `standardLocations`; empty where there is none. With
    // `LocateDirectory` it looks for a folder.
    Q_INVOKABLE QString locate(StandardLocation type, const QString& fileName,
                               int options = LocateFile) const;
    // As `locate`, but all of them.
    Q_INVOKABLE QStringList locateAll(StandardLocation type, const QString& fileName,
                                      int options = LocateFile) const;
    // Where to write. The folder may have to be made first.
    Q_INVOKABLE QString writableLocation(StandardLocation type) const;
    // Where to look for files, that for writing first.
    Q_INVOKABLE QStringList standardLocations(StandardLocation type) const;
    // `writableLocation` as a new FileFolder; null where there is no such place.
    Q_INVOKABLE FileFolder* writableFolder(StandardLocation type) const;
    // The first of `standardLocations` as a new FileFolder; null where there is no such place.
    Q_INVOKABLE FileFolder* defaultFolder(StandardLocation type) const;
};

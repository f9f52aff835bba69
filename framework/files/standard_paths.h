#pragma once

#include "framework/files/file_folder.h"

// The platform's places for documents, pictures, caches and the like, as in QStandardPaths.
class StandardPaths : public VelmoraObject {
    Q_OBJECT

public:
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

    Q_INVOKABLE QString displayName(StandardLocation type) const;
    Q_INVOKABLE QString locate(StandardLocation type, const QString& fileName,
                               int options = LocateFile) const;
    Q_INVOKABLE QStringList locateAll(StandardLocation type, const QString& fileName,
                                      int options = LocateFile) const;
    Q_INVOKABLE QString writableLocation(StandardLocation type) const;
    Q_INVOKABLE QStringList standardLocations(StandardLocation type) const;
    // New objects for the scripts' garbage collector; null where there is no such place.
    Q_INVOKABLE FileFolder* writableFolder(StandardLocation type) const;
    Q_INVOKABLE FileFolder* defaultFolder(StandardLocation type) const;
};

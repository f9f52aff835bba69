#pragma once

#include "framework/base/velmora_object.h"

#include <QDir>

// Adds files to a zip archive, one by one. After each call the archive is complete and closed; a
// call that fails leaves it as it was, and a crash or a power cut leaves it whole, with or without
// the new entry.
//
// Adding to an archive waits for the disk, unless the same run of a script has made the archive.
class ZipWriter : public VelmoraObject {
    Q_OBJECT
    // The archive's file. The first addFile makes it.
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)

public:
    using VelmoraObject::VelmoraObject;

    QString path() const { return m_path; }
    void setPath(const QString& path);

    // Has nothing left to do after addFile.
    Q_INVOKABLE void close() {}
    // The entry is named like the file unless `archivedFilePath` is given. It comes behind those
    // that are there, and readers take the last one of a name. With `append` false it becomes the
    // only one.
    Q_INVOKABLE bool addFile(const QString& filePath, const QString& archivedFilePath = QString(),
                             const QString& comment = QString(), bool append = true);

    // Files of a folder, under their relative names. Goes on after a failure, and answers false
    // then.
    bool zwAddFile(const QDir& folder, const QString& name, const QString& comment = {});
    bool zwAddFiles(const QDir& folder, const QStringList& names);

signals:
    // Also after each file that was added.
    void pathChanged();

private:
    QString m_path;
    bool m_isNew = false; // made since the event loop last ran
};

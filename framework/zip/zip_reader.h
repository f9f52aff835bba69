#pragma once

#include "framework/zip/zip_file_info.h"

#include <QSet>
#include <QVariantMap>

#include <optional>

// A zip archive for QML to list, read and unpack. It is opened on first use and stays open until
// close(), refresh() or a change of `path`. Unpacking blocks; its signals come meanwhile.
//
// With `caseSensitive`, at first false, folders whose names differ only in case are two. Files are
// always found by their exact name.
class ZipReader : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(bool caseSensitive MEMBER m_caseSensitive NOTIFY caseSensitiveChanged)
    // Whether the archive has been opened by a use, and not closed since.
    Q_PROPERTY(bool isOpen READ isOpen NOTIFY pathChanged)
    // All files with their folders; empty where the archive cannot be read. Some programs, such as
    // the Explorer of Windows, don't write how they encode names. Those are taken to be in the
    // language of this system, and the log says so.
    Q_PROPERTY(QVariant fileNames READ fileNames NOTIFY fileNamesChanged)
    Q_PROPERTY(QVariant folderNames READ folderNames NOTIFY folderNamesChanged)

public:
    // `ErrNo` tells of a file that cannot be read or written, `CrcError` of damaged data. Other
    // numbers are zlib's.
    enum Result : int {
        EndOfListOfFile = -100,
        ErrNo = -1,
        EndOfFile = 0,
        ParameterError = -102,
        BadZipFile = -103,
        InternalError = -104,
        CrcError = -105
    };
    Q_ENUM(Result)

    explicit ZipReader(QObject* parent = nullptr);

    QString path() const { return m_path; }
    void setPath(const QString& path);
    bool isOpen() const { return m_archive->isOpen(); }
    QStringList fileNames();
    // The folders with an entry of their own or a file directly in them; "." is the top.
    QStringList folderNames();

    // Lets go of the file. The next use opens it again.
    Q_INVOKABLE void close();
    // Whether the archive has a file of this name, folders included.
    Q_INVOKABLE bool exists(const QString& fileName);
    // Describes a file in the archive; null where there is none of this name.
    Q_INVOKABLE ZipFileInfo* fileInfo(const QString& fileName);
    // Replaces a file that is there. Its folder must exist. False where that fails.
    Q_INVOKABLE bool extractFile(const QString& fileName, const QString& outputFilePath);
    // Replaces files that are there. With `basePath`, only what lies directly in that folder of the
    // archive, which must be there. Unpacks nothing if the disk has no room for all. Goes on after
    // an entry that fails or would leave `outputPath`. Answers false in each of these cases.
    Q_INVOKABLE bool extractAll(const QString& outputPath, const QString& basePath = QString());
    // Closes the archive, so that it is read anew.
    Q_INVOKABLE void refresh();
    // Reads UTF-8. Empty where the archive has no such file, or one of more than 128 megabytes, or
    // of more than 16 that has a hundredth of its size there. `extractFile` unpacks those.
    Q_INVOKABLE QString readTextFile(const QString& fileName);
    // An empty object where there is no such file, or no JSON object in it.
    Q_INVOKABLE QVariantMap readJsonFile(const QString& fileName);

signals:
    void pathChanged();
    void caseSensitiveChanged();
    void fileNamesChanged();
    void folderNamesChanged();
    // This file was not unpacked.
    void error(const QString& fileName, const QString& outputFileName, ZipReader::Result result);
    // How much of this file is unpacked, from 0 to 100.
    void progress(const QString& fileName, const QString& outputFileName, double percent);
    // `extractAll` is done, also where a file failed. It does not come for an archive that cannot
    // be opened.
    void completed();

private:
    // Keeps the archive of an extraction from the handlers of its signals, which may close it or
    // look at other entries: they get a second one.
    class Extraction;

    bool zrOpen(const char* function);
    QByteArray bytesOf(const QString& fileName);
    bool extractCurrentFile(UnZipFile& archive, const ZipEntry& entry, const QString& outputPath);
    bool extractEntries(UnZipFile& archive, const QString& outputPath, const QString& basePath);

    QString m_path;
    bool m_caseSensitive = false;
    std::unique_ptr<UnZipFile> m_archive; // never null
    uint m_closings = 0;
    QSet<const char*> m_toldBy; // the functions that have logged why the archive is not open
    std::optional<QStringList> m_fileNames; // of the open archive
};

#pragma once

#include "framework/zip/zip_file_info.h"

#include <QVariantMap>

#include <optional>

// A zip archive for QML to list, read and unpack. It is opened on first use and stays open until
// close(), refresh() or a change of `path`. Unpacking blocks; its signals come meanwhile.
class ZipReader : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // For telling folders apart. Entries are always found by their exact name.
    Q_PROPERTY(bool caseSensitive MEMBER m_caseSensitive NOTIFY caseSensitiveChanged)
    Q_PROPERTY(bool isOpen READ isOpen NOTIFY pathChanged)
    Q_PROPERTY(QStringList fileNames READ fileNames NOTIFY fileNamesChanged)
    Q_PROPERTY(QStringList folderNames READ folderNames NOTIFY folderNamesChanged)

public:
    // minizip's codes; zlib's pass through as well.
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
    // Those with an entry of their own or a file directly in them; "." is the top.
    QStringList folderNames();

    Q_INVOKABLE void close();
    Q_INVOKABLE bool exists(const QString& fileName);
    // For the scripts' garbage collector; null when there is no such entry.
    Q_INVOKABLE ZipFileInfo* fileInfo(const QString& fileName);
    // The file's folder must exist.
    Q_INVOKABLE bool extractFile(const QString& fileName, const QString& outputFilePath);
    // Replaces files that are there. With `basePath`, only what lies directly in that folder of the
    // archive. Goes on after an entry that fails or would leave `outputPath`, and answers false
    // then.
    Q_INVOKABLE bool extractAll(const QString& outputPath, const QString& basePath = QString());
    Q_INVOKABLE void refresh();
    Q_INVOKABLE QString readTextFile(const QString& fileName);
    Q_INVOKABLE QVariantMap readJsonFile(const QString& fileName);

signals:
    void pathChanged();
    void caseSensitiveChanged();
    void fileNamesChanged();
    void folderNamesChanged();
    void error(const QString& fileName, const QString& outputFileName, ZipReader::Result result);
    void progress(const QString& fileName, const QString& outputFileName, double percent);
    void completed();

private:
    // Keeps the archive of an extraction from the handlers of its signals, which may close it or
    // look at other entries: they get a second one.
    class Extraction;

    bool zrOpen(const char* function);
    bool extractCurrentFile(UnZipFile& archive, const ZipEntry& entry, const QString& outputPath);
    bool extractEntries(UnZipFile& archive, const QString& outputPath, const QString& basePath);

    QString m_path;
    bool m_caseSensitive = false;
    std::unique_ptr<UnZipFile> m_archive; // never null
    uint m_closings = 0;
    std::optional<QStringList> m_fileNames; // of the open archive
};

#pragma once

#include "framework/base/velmora_object.h"

#include <QDir>
#include <QJSValue>
#include <QUrl>
#include <QVariant>

#include <memory>

class File;
class FileInfo;
class Settings;

// One folder and the whole files in it. Without a path, or with an empty one, it is the system's
// temporary folder.
//
// Names given to the methods are relative to the folder unless absolute, and hold no path
// variables. A file is written beside the old one and renamed. The objects handed out belong to
// the scripts' garbage collector.
class FileFolder : public VelmoraObject {
    Q_OBJECT
    // Absolute. May begin with a path variable when it is written.
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // `path` as a URL.
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY pathChanged)
    // Whether there is such a folder. `refresh` announces what others have changed.
    Q_PROPERTY(bool exists READ exists NOTIFY existsChanged)
    // The last name in `path`.
    Q_PROPERTY(QString folderName READ folderName NOTIFY pathChanged)
    Q_PROPERTY(qint64 size READ size NOTIFY sizeChanged)

public:
    // The system's temporary folder.
    explicit FileFolder(QObject* parent = nullptr);
    explicit FileFolder(const QString& path, QObject* parent = nullptr);
    explicit FileFolder(const QUrl& url, QObject* parent = nullptr);
    explicit FileFolder(const QDir& folder, QObject* parent = nullptr);

    // From now on the path cannot be changed.
    void markConstant() { m_constant = true; }
    // From now on nothing on the disk can be changed through this object.
    void markReadOnly() { m_readOnly = true; }

    QString path() const { return m_folder.absolutePath(); }
    void setPath(const QString& path);
    QUrl url() const;
    void setUrl(const QUrl& url);
    bool exists() const { return m_folder.exists(); }
    QString folderName() const { return m_folder.dirName(); }
    // The bytes of all files below, links left out. Counted at the first read, and anew after
    // `refresh`.
    qint64 size() const;

    // Goes to the folder above. False at the top.
    Q_INVOKABLE bool cdUp();
    // Goes to another folder, named from this one. False, and no move, where there is none.
    Q_INVOKABLE bool cd(const QString& path);
    // `nameFilter` is a wildcard or a list of them; subfolders too must match to be entered.
    // Hidden entries are left out.
    Q_INVOKABLE QStringList fileNames(const QVariant& nameFilter = "*",
                                      bool subFolders = false) const;
    // As `fileNames`, but the names of folders.
    Q_INVOKABLE QStringList folderNames(const QVariant& nameFilter = "*",
                                        bool subFolders = false) const;

    // Makes this folder, and those above it that are missing. True also if it is there already.
    Q_INVOKABLE bool makeFolder();
    // Without a name, this folder with everything in it; the system's temporary folder and those
    // above it are refused.
    Q_INVOKABLE bool removeFolder();
    // With a name, that folder, which must be empty unless `recursive` is true; this one and those
    // above it are refused.
    Q_INVOKABLE bool removeFolder(const QString& folderName, bool recursive = false);
    // Makes a folder in this one, with those on the way to it. True also if it is there already.
    Q_INVOKABLE bool makePath(const QString& path);
    // Removes an empty folder, and each parent that `path` names if that leaves it empty.
    Q_INVOKABLE bool removePath(const QString& path);

    // The absolute path of a file of that name, whether there is one or not.
    Q_INVOKABLE QString filePath(const QString& fileName) const;
    // The way from this folder to a file, with ".." where it lies elsewhere.
    Q_INVOKABLE QString relativeFilePath(const QString& fileName) const;
    // As `filePath`, but a URL, as an Image wants it.
    Q_INVOKABLE QUrl fileUrl(const QString& fileName) const;
    // Also true for a folder of that name.
    Q_INVOKABLE bool fileExists(const QString& fileName) const;
    // False where there is no such file, or it cannot be removed.
    Q_INVOKABLE bool removeFile(const QString& fileName);
    // To another volume, the file is removed only once its copy is whole.
    Q_INVOKABLE bool renameFile(const QString& oldFileName, const QString& newFileName);
    // A file or a whole folder, to `filePath`, which may begin with a path variable. Stops at the
    // first file that exists there already.
    Q_INVOKABLE bool copyFile(const QString& fileName, const QString& filePath) const;
    static bool copyFolder(const QString& source, const QString& target);

    // A new File, not open yet. There need be no such file.
    Q_INVOKABLE File* file(const QString& fileName) const;
    // A new FileInfo. There need be no such file.
    Q_INVOKABLE FileInfo* fileInfo(const QString& fileName) const;
    // A new FileFolder for a folder in this one. There need be no such folder.
    Q_INVOKABLE FileFolder* folder(const QString& folderName) const;
    // In INI format; "settings.ini" for an empty name.
    Q_INVOKABLE Settings* settingsFile(const QString& fileName) const;

    // An ArrayBuffer, which is empty where the file cannot be read, or has more than 128 MB: a File
    // reads that in parts. With the option "encode", "base64" or "hex", its bytes are the
    // characters of that text.
    Q_INVOKABLE QVariant readFile(const QString& fileName,
                                  const QVariantMap& options = QVariantMap()) const;
    // Replaces the file by an ArrayBuffer or a text. The option "decode" says that the text is
    // "base64" or "hex".
    Q_INVOKABLE bool writeFile(const QString& fileName, const QVariant& content,
                               const QVariantMap& options = QVariantMap());
    // An empty object where the file holds no JSON object.
    Q_INVOKABLE QVariantMap readJsonFile(const QString& fileName) const;
    // Replaces the file by an object. Anything else, also an array, is refused.
    Q_INVOKABLE bool writeJsonFile(const QString& fileName, const QVariant& json);
    // Reads UTF-8. Empty where the file cannot be read, or has more than 128 MB.
    Q_INVOKABLE QString readTextFile(const QString& fileName) const;
    // Replaces the file by the text, in UTF-8. An object is refused, as are undefined and null.
    Q_INVOKABLE bool writeTextFile(const QString& fileName, const QJSValue& text);

    // What JSON.stringify writes: all but the `size`, for which everything in it would be counted.
    Q_INVOKABLE QVariantMap toJSON() const;

    // Looks again whether the folder exists, and how large it is.
    Q_INVOKABLE void refresh();

signals:
    void pathChanged();
    void existsChanged();
    void sizeChanged();

private:
    class Mover;

    // The folder for a method that only asks. A binding that calls it does so again when the path
    // changes. That may still come, as the bindings of elements are evaluated in any order. One
    // that has itself led the folder there doesn't: several may share a folder, each for its own
    // path.
    const QDir& folderForScripts() const;
    void noteMover();
    bool mayMove(const char* function) const;
    bool mayWrite(const char* function) const;

    QDir m_folder;
    bool m_constant = false;
    bool m_readOnly = false;
    mutable qint64 m_size = -1;
    std::shared_ptr<const Mover> m_mover; // the binding that moved it last; null for a script
};

#pragma once

#include "framework/base/velmora_object.h"

#include <QDir>
#include <QJSValue>
#include <QUrl>
#include <QVariant>

class File;
class FileInfo;
class Settings;

// One folder and the whole files in it. Without a path, it is the system's temporary folder.
//
// Names given to the methods are relative to the folder unless absolute, and hold no path
// variables. A file is written beside the old one and renamed. The objects handed out belong to
// the scripts' garbage collector.
class FileFolder : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY pathChanged)
    Q_PROPERTY(bool exists READ exists NOTIFY existsChanged)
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
    // The bytes of all files below, links left out. Counted once: see refresh().
    qint64 size() const;

    Q_INVOKABLE bool cdUp();
    Q_INVOKABLE bool cd(const QString& path);
    // `nameFilter` is a wildcard or a list of them; subfolders too must match to be entered.
    // Hidden entries are left out.
    Q_INVOKABLE QStringList fileNames(const QVariant& nameFilter = "*",
                                      bool subFolders = false) const;
    Q_INVOKABLE QStringList folderNames(const QVariant& nameFilter = "*",
                                        bool subFolders = false) const;

    Q_INVOKABLE bool makeFolder();
    // This folder, with everything in it. Refuses the system's temporary folder and those above it.
    Q_INVOKABLE bool removeFolder();
    // Another folder; refuses this one and those above it.
    Q_INVOKABLE bool removeFolder(const QString& folderName, bool recursive = false);
    Q_INVOKABLE bool makePath(const QString& path);
    // The folder, and each parent that `path` names while it is empty.
    Q_INVOKABLE bool removePath(const QString& path);

    Q_INVOKABLE QString filePath(const QString& fileName) const;
    Q_INVOKABLE QString relativeFilePath(const QString& fileName) const;
    Q_INVOKABLE QUrl fileUrl(const QString& fileName) const;
    Q_INVOKABLE bool fileExists(const QString& fileName) const;
    Q_INVOKABLE bool removeFile(const QString& fileName);
    // To another volume, the file is removed only once its copy is whole.
    Q_INVOKABLE bool renameFile(const QString& oldFileName, const QString& newFileName);
    // A file or a whole folder, to `filePath`, which may begin with a path variable. Stops at the
    // first file that exists there already.
    Q_INVOKABLE bool copyFile(const QString& fileName, const QString& filePath) const;
    static bool copyFolder(const QString& source, const QString& target);

    Q_INVOKABLE File* file(const QString& fileName) const;
    Q_INVOKABLE FileInfo* fileInfo(const QString& fileName) const;
    Q_INVOKABLE FileFolder* folder(const QString& folderName) const;
    // In INI format; "settings.ini" for an empty name.
    Q_INVOKABLE Settings* settingsFile(const QString& fileName) const;

    // The options "encode" and "decode" can be "base64" or "hex".
    Q_INVOKABLE QVariant readFile(const QString& fileName,
                                  const QVariantMap& options = QVariantMap()) const;
    Q_INVOKABLE bool writeFile(const QString& fileName, const QVariant& content,
                               const QVariantMap& options = QVariantMap());
    Q_INVOKABLE QVariantMap readJsonFile(const QString& fileName) const;
    // Refuses all but a plain object: the engine would turn an array or a text into an empty map.
    Q_INVOKABLE bool writeJsonFile(const QString& fileName, const QVariant& json);
    Q_INVOKABLE QString readTextFile(const QString& fileName) const;
    // Refuses undefined and null.
    Q_INVOKABLE bool writeTextFile(const QString& fileName, const QJSValue& text);

    Q_INVOKABLE void refresh();

signals:
    void pathChanged();
    void existsChanged();
    void sizeChanged();

private:
    bool mayMove(const char* function) const;
    bool mayWrite(const char* function) const;
    bool hasPath(const char* function) const;

    QDir m_folder;
    bool m_named = true; // QDir takes an empty path for the current folder
    bool m_constant = false;
    bool m_readOnly = false;
    mutable qint64 m_size = -1;
};

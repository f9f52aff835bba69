#pragma once

// An example:
//
//     const QString path = FileUtility::resolvedPath("~/notes/today.txt");
//     if (!FileUtility::mkpath(QFileInfo(path).dir()) || !FileUtility::writeFile(path, "Oak"))
//         qWarning("%s cannot be written.", qUtf8Printable(path));
//     const QByteArray text = FileUtility::readFile(path); // null if there is no such file

#include "utility_qt/network_utility.h"

#include <QDateTime>
#include <QDir>
#include <QUrl>
#include <QVariantMap>

// Path variables, and whole files.
//
// A path that QML hands over may begin with a variable: "~", "~name" or "$name". Its value is the
// first of: what setPathVariable stored (on the application object, so that all plugins share it),
// the settings group "Kartix/Runtime/pathVariables", the environment, the built-in HOME and TEMP.
// `useSettings` admits the second and the third. Whatever touches variables is for the GUI thread.
class FileUtility {
public:
    enum PathUse {
        Reading, // the file or the folder that the path leads to
        Writing, // the same, also a new one; not if the last name is a link of another account's
        Renaming // making, moving or removing the last name itself, which may be any link
    };
    enum PathVariableType { NoSource, ProcessValue, StoredSetting, EnvironmentVariable };

    // Empty for an unknown name; `defaultValue` only answers an empty name.
    static QString pathVariable(const QString& name, const QString& defaultValue = {},
                                bool useSettings = true);
    // An empty value removes the variable.
    static void setPathVariable(const QString& name, const QString& value);
    static PathVariableType pathVariableType(const QString& name, bool useSettings = true);
    static bool pathVariableExists(const QString& name, bool useSettings = true);
    // The process values.
    static QStringList pathVariableNames();
    static QVariantMap pathVariablesMap();
    static QByteArray pathPropertyName(const QString& name);

    static QString defaultPathVariable(const QString& name);
    static QString defaultHomePath();
    static QString defaultTempPath();
    static QString homePath();
    // Sets HOME in any case; returns whether the path exists.
    static bool setHomePath(const QString& path);

    // The path in a text that is a path or, as Qt.resolvedUrl gives it, a "file:" or "qrc:" URL.
    static QString plainPath(const QString& pathOrUrl);
    // The same, with a leading variable expanded. An unknown one expands to nothing. The log warns
    // of that, and of a relative path: it counts from wherever the program was started.
    static QString resolvedPath(const QString& path, bool useSettings = true);
    static QString resolvedPath(const QUrl& url, bool useSettings = true);
    static QUrl resolvedPathUrl(const QString& path, bool useSettings = true);
    // As `resolvedPath`, without a word about a relative path: for one that is meant to be relative
    // to something.
    static QString expandedPath(const QString& path, bool useSettings = true);
    // A "file:" URL, or a "qrc:" one for a resource path.
    static QUrl pathUrl(const QString& path);
    static QUrl resourcePathUrl(const QString& path);

    static bool isUrl(const QUrl& url) { return url.scheme() == "http" || url.scheme() == "https"; }
    static bool isResource(const QUrl& url) { return url.scheme() == "qrc"; }
    // Also a path that begins with a variable.
    static bool isLocalFile(const QUrl& url) {
        return url.isLocalFile() || url.path().startsWith(u'$') || url.path().startsWith(u'~');
    }

    // Whether a name from outside stays in the folder it is appended to, as one entry of it.
    static bool isPlainFileName(const QString& name);
    // The name under which a file from outside goes among the user's own. It lacks what would hide
    // the file, such as a dot at its start, or make it look like another: control characters, and
    // marks that turn the direction of reading. Null unless a plain one remains.
    static QString visibleFileName(const QString& outside);

    // Whether a file or a folder belongs to the user, and is no link. Some disks know no accounts,
    // and show another owner for all that anybody puts there. That counts as the user's.
    static bool isOwn(const QString& path);
    // Whether the path lies on a drive that people plug in, once its links are followed.
    static bool isOnStick(const QString& path);
    // Others may have planted a link that leads to a file of the user's: on a stick, out of it; in
    // a folder where everybody may put something, to anywhere. Whether the path leads through such
    // a link, so that nothing may be read, listed, written, moved or removed there. Whoever opens,
    // lists or changes files that people choose asks this first, if no function below does it.
    static bool leadsAstray(const QString& path, PathUse use);
    // For whoever hands on a path that people choose to a library that reads it: why that must not
    // be, or nothing.
    static QString refusalToRead(const QString& path);
    // The same, and the log tells why.
    static bool isRefusedToRead(const QString& path);

    // Whether the folder exists afterwards, and does not lead astray.
    static bool mkpath(const QDir& folder);
    static bool mkpath(const QString& path);
    // The relative paths of all files below a folder but hidden ones, sorted within each folder.
    // Follows links as FolderWalk does.
    static QStringList dirEntryList(const QDir& folder);
    static void dirEntryList(const QDir& folder, const QString& prefix, QStringList& list);

    // For files that people choose to work with piece by piece. As QFile opens them, but none that
    // leads astray, and no named pipe whose other end would have to be waited for. Then the file
    // has no error.
    static bool openChosen(QFile& file, QIODevice::OpenMode mode);
    // Not for a device or a pipe: to be read to its end, which may never come. Nor for what leads
    // astray.
    static bool openToRead(QFile& file);
    // What is read whole has to fit into the memory, wherever it comes from.
    static constexpr qint64 largestFileInMemory = NetworkUtility::largestAnswerInMemory;
    // Like `openToRead`, for a file that is then read at once. A larger one is refused, which the
    // log tells. A stranger's stick may hold gigabytes under the name of a picture.
    static bool openToReadWhole(QFile& file);
    // For a file that only the app itself writes, such as the part of a download, in a folder where
    // others may have put something of that name. Opens it to read and write, with what it holds.
    // A new file takes the place of a link and of another account's; false if those cannot go.
    static bool openOwn(QFile& file);
    // Null when the file cannot be opened, or is larger than `largestFileInMemory`.
    static QByteArray readFile(const QString& path);
    // Leaves the old content or the new, whatever happens; true when the new is on the disk. Only a
    // file in a folder that takes no other files is overwritten in place.
    static bool writeFile(const QString& path, const QByteArray& bytes);

    // In whole seconds.
    static bool setDateTime(const QString& path, const QDateTime& accessTime,
                            const QDateTime& modificationTime);
    static bool copyDateTime(const QString& fromFilePath, const QString& toFilePath);
    // Does nothing: on this platform a file's name says whether it is hidden.
    static bool setHidden(const QString& path, bool hidden);
};

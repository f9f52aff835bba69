/*
 * Turns URLs and paths with variables into plain paths, and opens, creates and writes files
 * without following links that other accounts may have planted. Variables are looked up in the
 * application's dynamic properties, then in the settings and the environment, and last among the
 * defaults, so the application object has to exist first. expandedPath puts their values into a
 * path. The functions that open or write files ask leadsAstray, which walks the path name by name,
 * before they touch the file.
 */
#include "utility_qt/file_utility.h"

#include "utility_qt/debug_utility.h"
#include "utility_qt/folder_walk.h"
#include "utility_qt/replaced_file.h"

#include <QCoreApplication>
#include <QMutex>
#include <QSaveFile>
#include <QSet>
#include <QSettings>
#include <QTemporaryFile>

#include <climits>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utime.h>

namespace {

// pathPropertyName puts this before a name and pathVariableNames cuts it off again, so both have
// to use the same text.
constexpr char pathPropertyPrefix[] = "Kartix/Runtime/pathVariables.";

QString processValue(const QString& name) {
    return QCoreApplication::instance()->property(FileUtility::pathPropertyName(name)).toString();
}

QString storedValue(const QString& name) {
    return QSettings().value("Kartix/Runtime/pathVariables/" + name).toString();
}

QString environmentValue(const QString& name) {
    return QString::fromUtf8(qgetenv(name.toUtf8()));
}

// A path that QML has taken for a URL ends at no "?" or "#".
QString pathOf(const QUrl& url) {
    // "qrc:/icons/a.png" becomes ":/icons/a.png", the form that QFile reads.
    if (url.scheme() == "qrc")
        return ':' + url.path();
    if (url.isLocalFile())
        return url.toLocalFile();
    QString path = url.path(QUrl::FullyDecoded);
    // A file "notes#1.txt" arrives as the path "notes" with the fragment "1.txt", and is put
    // together again here. The query goes first, as it does in a URL.
    if (url.isRelative() && url.hasQuery())
        path += '?' + url.query(QUrl::FullyDecoded);
    if (url.isRelative() && url.hasFragment())
        path += '#' + url.fragment(QUrl::FullyDecoded);
    return path;
}

// Some disks know no accounts, and show the owner of `path` for whatever anybody puts there.
bool isOfUser(const QString& path, uid_t owner) {
    if (owner == ::geteuid())
        return true;
    struct stat made;
    // A new file in the same folder shows which owner the disk gives to files of this process. If
    // that is `owner` too, the number tells nothing against the user. Where no file can be made,
    // the entry counts as another's. The probe is removed when it goes out of scope.
    QTemporaryFile probe(QFileInfo(path).absolutePath() + "/.probe");
    return probe.open() && ::fstat(probe.handle(), &made) == 0 && made.st_uid == owner;
}

// Another machine may have made a link on a stick, under any account's number.
bool leavesStick(const QByteArray& link, const QByteArray& folder) {
    struct stat stick, target;
    // A link that can't be followed to its target counts as leaving the stick, because the devices
    // can't be compared then.
    return FileUtility::isOnStick(QFile::decodeName(folder)) &&
           (::stat(folder, &stick) != 0 || ::stat(link, &target) != 0 ||
            target.st_dev != stick.st_dev);
}

bool isOpenToAll(const QByteArray& folder) {
    struct stat status;
    return ::stat(folder, &status) == 0 && (status.st_mode & S_IWOTH);
}

void warnOfRelative(const QString& path) {
    constexpr int mostWarnings = 20;
    static QMutex mutex;
    static QSet<QString> known;
    const QMutexLocker lock(&mutex);
    // One warning stands for all paths below the same first folder: after "images/a.png",
    // "images/b.png" is silent. The lock guards the set, as paths may be resolved in several
    // threads.
    const QString first = path.section('/', 0, 0, QString::SectionSkipEmpty);
    if (known.size() == mostWarnings || known.contains(first))
        return;
    known.insert(first);
    // Both arguments go into one arg() call, so a "%2" within the path itself isn't replaced.
    qWarning().noquote() << QString("The relative path \"%1\" counts from the folder where the "
                                    "program was started, which is %2. Qt.resolvedUrl(\"%1\") "
                                    "counts from the QML file.")
                                .arg(path, QDir::currentPath());
}

bool isOfAnother(const QByteArray& link, uid_t owner) {
    constexpr uid_t system = 0;
    // Links of root pass, since root could change the files anyway. The owner is compared first,
    // which spares the probe file for them.
    return owner != system && !isOfUser(QFile::decodeName(link), owner);
}

} // namespace

QString FileUtility::pathVariable(const QString& name, const QString& defaultValue,
                                  bool useSettings) {
    if (name.isEmpty()) {
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "Empty name";
        return defaultValue;
    }
    // The first source that isn't empty wins. Without `useSettings`, both the stored settings and
    // the environment are left out.
    QString value = processValue(name);
    if (value.isEmpty() && useSettings)
        value = storedValue(name).trimmed();
    if (value.isEmpty() && useSettings)
        value = environmentValue(name);
    if (!value.isEmpty())
        return value;

    value = defaultPathVariable(name);
    if (!value.isEmpty()) {
        qCDebug(CATEGORY_UTILITY) << Q_FUNC_INFO << "Setting default" << name << "=" << value;
        // The default becomes a process value. From then on the lookup ends at the first source,
        // pathVariableType says ProcessValue, and pathVariableNames lists the name.
        setPathVariable(name, value);
    }
    return value;
}

// An empty value removes the variable, because setting an invalid QVariant deletes a dynamic
// property. The name then disappears from pathVariableNames, and the lookup falls back to the
// other sources.
void FileUtility::setPathVariable(const QString& name, const QString& value) {
    if (name.isEmpty())
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "Empty name, value=" << value;
    else
        QCoreApplication::instance()->setProperty(pathPropertyName(name),
                                                  value.isEmpty() ? QVariant() : value);
}

// Asks the sources in the order of pathVariable, but defaults don't count. So "HOME" may have no
// source until its first lookup has stored the default.
FileUtility::PathVariableType FileUtility::pathVariableType(const QString& name, bool useSettings) {
    if (!processValue(name).isEmpty())
        return ProcessValue;
    if (useSettings && !storedValue(name).isEmpty())
        return StoredSetting;
    if (useSettings && !environmentValue(name).isEmpty())
        return EnvironmentVariable;
    return NoSource;
}

bool FileUtility::pathVariableExists(const QString& name, bool useSettings) {
    return pathVariableType(name, useSettings) != NoSource;
}

QStringList FileUtility::pathVariableNames() {
    QStringList names;
    // Only process values are found here. A variable that is only in the settings or the
    // environment is missing from the list, and so from pathVariablesMap too.
    for (const QByteArray& property : QCoreApplication::instance()->dynamicPropertyNames())
        if (property.startsWith(pathPropertyPrefix))
            names += QString::fromUtf8(property.mid(qstrlen(pathPropertyPrefix)));
    return names;
}

QVariantMap FileUtility::pathVariablesMap() {
    QVariantMap variables;
    for (const QString& name : pathVariableNames())
        variables[name] = pathVariable(name);
    return variables;
}

QByteArray FileUtility::pathPropertyName(const QString& name) {
    return pathPropertyPrefix + name.toUtf8();
}

QString FileUtility::defaultPathVariable(const QString& name) {
    if (name == "HOME")
        return defaultHomePath();
    return name == "TEMP" ? defaultTempPath() : QString();
}

QString FileUtility::defaultHomePath() {
    return QDir::homePath();
}

QString FileUtility::defaultTempPath() {
    return QDir::tempPath();
}

QString FileUtility::homePath() {
    return pathVariable("HOME");
}

// The variable is set even if the folder doesn't exist; the result only tells whether it does.
bool FileUtility::setHomePath(const QString& path) {
    setPathVariable("HOME", path);
    return QFileInfo::exists(path);
}

QString FileUtility::plainPath(const QString& pathOrUrl) {
    const auto begins = [&](const char* scheme) {
        return pathOrUrl.startsWith(QLatin1String(scheme), Qt::CaseInsensitive);
    };
    return begins("file:/") || begins("qrc:/") ? pathOf(QUrl(pathOrUrl)) : pathOrUrl;
}

QString FileUtility::resolvedPath(const QString& pathOrUrl, bool useSettings) {
    const QString path = expandedPath(pathOrUrl, useSettings);
    if (!path.isEmpty() && QDir::isRelativePath(path))
        warnOfRelative(path);
    return path;
}

QString FileUtility::expandedPath(const QString& pathOrUrl, bool useSettings) {
    const QString path = plainPath(pathOrUrl);
    if (!path.startsWith('$') && !path.startsWith('~'))
        return path;
    int split = path.indexOf('/');
    if (split < 0)
        split = path.indexOf('\\');
    if (split < 0)
        split = path.size();

    // In "$DATA/maps/a.txt" the split is at 5, so the name is "DATA" and "/maps/a.txt" is put
    // behind its value. A lone "~" means HOME, but "~bob/x" looks for a variable "bob", not for an
    // account. The value itself isn't expanded again.
    const QString name = path.leftRef(split) == "~" ? "HOME" : path.mid(1, split - 1);
    if (name.isEmpty()) {
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "Path variable name not specified";
        return path.mid(split);
    }
    const QString value = pathVariable(name, {}, useSettings);
    if (value.isEmpty() && !pathVariableExists(name, useSettings))
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "Nonexistent Path variable" << name;
    return value + path.mid(split);
}

QString FileUtility::resolvedPath(const QUrl& url, bool useSettings) {
    const QString path = pathOf(url);
    if (path.isEmpty())
        return {};
    // Only a relative URL takes the way that may warn. The others go straight to expandedPath.
    return url.isRelative() ? resolvedPath(path, useSettings) : expandedPath(path, useSettings);
}

QUrl FileUtility::resolvedPathUrl(const QString& path, bool useSettings) {
    return pathUrl(resolvedPath(path, useSettings));
}

QUrl FileUtility::pathUrl(const QString& path) {
    return path.startsWith(":/") ? resourcePathUrl(path) : QUrl::fromLocalFile(path);
}

QUrl FileUtility::resourcePathUrl(const QString& path) {
    return QUrl("qrc:///" + path.mid(2));
}

bool FileUtility::isPlainFileName(const QString& name) {
    // System calls end a name at a null character, so "a" with a null and "b" behind it would mean
    // the file "a".
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') &&
           !name.contains('\\') && !name.contains(QChar::Null);
}

QString FileUtility::visibleFileName(const QString& outside) {
    // Without a backslash the index is -1, and the whole name is kept. "C:\docs\a.txt" leaves
    // "a.txt", while a name with a slash is refused as a whole by the check below.
    const QString name = outside.mid(outside.lastIndexOf('\\') + 1); // other systems' folders
    if (!isPlainFileName(name))
        return {};
    constexpr char32_t nonJoiner = 0x200C, joiner = 0x200D; // belong to words and emoji
    QString visible;
    // Whole code points are judged, as half of a surrogate pair has no category of its own to go
    // by. A right-to-left override, which could make "exe" look like another ending, is a format
    // character and is dropped.
    for (const uint point : name.toUcs4()) {
        const QChar::Category kind = QChar::category(point);
        const bool isLetter = point == nonJoiner || point == joiner;
        if (isLetter || (kind != QChar::Other_Control && kind != QChar::Other_Format &&
                         kind != QChar::Separator_Line && kind != QChar::Separator_Paragraph))
            visible += QString::fromUcs4(&point, 1);
    }
    // This has to follow the loop, or a dropped character before the dot would leave a hidden
    // file. "..." ends up empty.
    while (visible.startsWith('.'))
        visible.remove(0, 1);
    return visible.isEmpty() ? QString() : visible;
}

bool FileUtility::isOwn(const QString& path) {
    struct stat entry;
    // lstat looks at the entry itself, so a link is never the user's own here, whoever made it.
    if (::lstat(QFile::encodeName(path), &entry) != 0 || S_ISLNK(entry.st_mode))
        return false;
    return isOfUser(path, entry.st_uid);
}

bool FileUtility::isOnStick(const QString& path) {
    // The canonical path is empty for something that doesn't exist, which therefore isn't on a
    // stick.
    const QString place = QFileInfo(path).canonicalFilePath();
    return place.startsWith("/media/") || place.startsWith("/run/media/");
}

// The kernel refuses only links in folders like /tmp. This follows the names as the kernel does, so
// that no link hides behind another, or before a "..".
bool FileUtility::leadsAstray(const QString& path, PathUse use) {
    if (path.isEmpty() || path.startsWith(':')) // nothing, or a resource
        return false;
    const QString whole = QDir::isAbsolutePath(path) ? path : QDir::currentPath() + '/' + path;
    QByteArrayList names = QFile::encodeName(whole).split('/');
    // Grows by one checked name at a time, while `names` holds what is still ahead. If
    // "/home/a/docs" links to "/data", then "/home/a/docs/x" goes on as "/data/x", and each name
    // of the target is checked like the others.
    QByteArray folder; // without links, and empty for the root
    int links = 0;
    while (!names.isEmpty()) {
        const QByteArray name = names.takeFirst();
        const QByteArray entry = folder + '/' + name;
        const bool isLast = names.isEmpty();
        struct stat status;
        if (name.isEmpty() || name == ".")
            continue;
        if (name == "..") {
            // Since `folder` has no links left, cutting its last name gives the true parent:
            // "/data/x" becomes "/data". At the root it stays empty.
            folder.truncate(std::max(0, folder.lastIndexOf('/')));
        } else if ((isLast && use == Renaming) || ::lstat(entry, &status) != 0 ||
                   !S_ISLNK(status.st_mode)) {
            // Names that don't exist pass, so that a path can be checked before it is created.
            // With Renaming the last name isn't followed, as the link itself would be replaced or
            // removed.
            folder = entry;
        } else {
            constexpr int mostLinks = 40; // that the kernel follows
            // Another account's link in a folder like /tmp is refused for any use. Elsewhere it is
            // refused only as the last name of a path to write to. The count also ends links that
            // lead in a circle.
            if (++links > mostLinks || leavesStick(entry, folder + '/') ||
                (((isLast && use == Writing) || isOpenToAll(folder + '/')) &&
                 isOfAnother(entry, status.st_uid)))
                return true;
            QByteArray target(PATH_MAX, '\0');
            // readlink adds no null at the end, so its result is the only measure of the length.
            target.truncate(std::max<int>(0, ::readlink(entry, target.data(), target.size())));
            if (target.startsWith('/'))
                folder.clear();
            if (isLast) // the user's own link may lead to another account's
                use = Reading;
            // A relative target goes on from the folder of the link, since `folder` hasn't
            // changed.
            names = target.split('/') + names;
        }
    }
    return false;
}

QString FileUtility::refusalToRead(const QString& path) {
    return leadsAstray(path, Reading) ? path + " is not opened: a link of another account, or out "
                                               "of its drive, leads there."
                                      : QString();
}

bool FileUtility::isRefusedToRead(const QString& path) {
    const QString refusal = refusalToRead(path);
    // The path is an argument and not the format, as it may contain a percent sign.
    if (!refusal.isEmpty())
        qWarning("%s", qUtf8Printable(refusal));
    return !refusal.isEmpty();
}

bool FileUtility::mkpath(const QDir& folder) {
    return !leadsAstray(folder.path(), Reading) &&
           (folder.exists() || QDir().mkpath(folder.path()));
}

bool FileUtility::mkpath(const QString& path) {
    return mkpath(QDir(path));
}

QStringList FileUtility::dirEntryList(const QDir& folder) {
    QStringList list;
    dirEntryList(folder, {}, list);
    return list;
}

void FileUtility::dirEntryList(const QDir& folder, const QString& prefix, QStringList& list) {
    // A copy, because the filter and the sorting are changed. Folders stay in the filter though
    // the list names only files, each with the prefix before it.
    QDir files(folder);
    files.setFilter(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot);
    files.setSorting(QDir::Name);
    FolderWalk walk(files);
    while (walk.next())
        if (!walk.entry().isDir())
            list += prefix.isEmpty() ? walk.name() : prefix + '/' + walk.name();
}

bool FileUtility::openChosen(QFile& file, QIODevice::OpenMode mode) {
    const QByteArray path = QFile::encodeName(file.fileName());
    const bool reads = mode & QIODevice::ReadOnly;
    const bool writes = mode & (QIODevice::WriteOnly | QIODevice::Append | QIODevice::Truncate);
    struct stat status;
    if (leadsAstray(file.fileName(), writes ? Writing : Reading))
        return false;
    if (file.isOpen() || ::stat(path, &status) != 0 || !S_ISFIFO(status.st_mode))
        return file.open(mode);
    // Opening a pipe for writing would wait until somebody reads from it. With O_NONBLOCK it fails
    // at once if nobody does, and fcntl then makes the writes wait again. A pipe that is to be
    // read is refused.
    const int pipe = reads ? -1 : ::open(path, O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    return pipe >= 0 && ::fcntl(pipe, F_SETFL, 0) == 0 &&
           file.open(pipe, mode, QFileDevice::AutoCloseHandle);
}

bool FileUtility::openToRead(QFile& file) {
    // isFile() has to come first, since opening a pipe to read could block.
    return QFileInfo(file).isFile() && !leadsAstray(file.fileName(), Reading) &&
           file.open(QIODevice::ReadOnly);
}

bool FileUtility::openToReadWhole(QFile& file) {
    if (!openToRead(file))
        return false;
    if (file.size() <= largestFileInMemory)
        return true;
    qWarning("%s is too large to be read at once. It has %lld MB, of at most %lld.",
             qUtf8Printable(file.fileName()), file.size() >> 20, largestFileInMemory >> 20);
    file.close();
    return false;
}

bool FileUtility::openOwn(QFile& file) {
    const QByteArray path = QFile::encodeName(file.fileName());
    // `named` is what the path leads to and `opened` what the file really has open. Only the same
    // device and inode prove that the name wasn't exchanged between the check and the opening.
    struct stat named, opened;
    const auto isOwnFile = [&] {
        // A file with a second hard link is not taken either, as writing to it would change what
        // the other name shows.
        return ::lstat(path, &named) == 0 && S_ISREG(named.st_mode) && named.st_nlink <= 1 &&
               isOwn(file.fileName());
    };
    // Renaming, because a link in the last place isn't followed but removed below.
    if (leadsAstray(file.fileName(), Renaming))
        return false;
    if (!isOwnFile()) {
        ::unlink(path);
        // O_EXCL fails if anything has taken the name since unlink, even a dangling link. So the
        // file that comes out of this is new.
        const int created = ::open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (created < 0)
            return false;
        ::close(created);
    }
    // ExistingOnly keeps QFile from creating a file if the name has vanished meanwhile.
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        return false;
    // Somebody may have put a link there just before.
    if (isOwnFile() && ::fstat(file.handle(), &opened) == 0 && named.st_dev == opened.st_dev &&
        named.st_ino == opened.st_ino)
        return true;
    file.close();
    return false;
}

QByteArray FileUtility::readFile(const QString& path) {
    QFile file(path);
    // An empty result may mean an empty file as well as one that couldn't be read.
    return openToReadWhole(file) ? file.readAll() : QByteArray();
}

bool FileUtility::writeFile(const QString& path, const QByteArray& bytes) {
    if (leadsAstray(path, Writing))
        return false;
    const QFileInfo old(path);
    if (old.exists() && !old.isFile()) { // a device or a pipe is written to, not replaced
        QFile device(path);
        // write() may only have filled the buffer, so the file counts as written after flush()
        // alone.
        return openChosen(device, QIODevice::WriteOnly) && device.write(bytes) == bytes.size() &&
               device.flush();
    }
    QSaveFile file(path); // its commit() does not notice when the buffer's rest cannot be written
    // Where the folder allows no temporary file, QSaveFile then writes into the old file itself,
    // and a failure can leave it incomplete.
    file.setDirectWriteFallback(true);
    return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush() &&
           replaceFile(path, [&] { return file.commit(); });
}

bool FileUtility::setDateTime(const QString& path, const QDateTime& accessTime,
                              const QDateTime& modificationTime) {
    // utime knows whole seconds, so milliseconds are lost: 12:00:00.900 becomes 12:00:00.
    const utimbuf times{accessTime.toSecsSinceEpoch(), modificationTime.toSecsSinceEpoch()};
    const bool valid = accessTime.isValid() && modificationTime.isValid();
    if (valid && utime(QFile::encodeName(path), &times) == 0)
        return true;
    // errno is kept before the logging, whose own calls could change it. For invalid times utime
    // was never called, so EINVAL stands in.
    const int error = valid ? errno : EINVAL;
    qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "error:" << error << "file:" << path
                                << "times:" << accessTime << modificationTime;
    return false;
}

bool FileUtility::copyDateTime(const QString& fromFilePath, const QString& toFilePath) {
    const QFileInfo source(fromFilePath);
    if (!source.exists()) {
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "fromFilePath not found:" << fromFilePath;
        return false;
    }
    // Both files are checked first, so that the log says which of the two is missing.
    if (!QFileInfo::exists(toFilePath)) {
        qCWarning(CATEGORY_UTILITY) << Q_FUNC_INFO << "toFilePath not found:" << toFilePath;
        return false;
    }
    return setDateTime(toFilePath, source.lastRead(), source.lastModified());
}

bool FileUtility::setHidden(const QString&, bool) {
    return true;
}

/*
 * Gives scripts one folder to list, read, write, copy, move and delete in, with names resolved
 * against m_folder. Methods that only ask mostly reach it through folderForScripts, which makes a
 * calling QML binding depend on the path; setPath and cd note in m_mover which binding moved the
 * folder, so that this one is not set off by its own move. Moves ask mayMove first, and the
 * methods that write, rename or remove ask mayWrite before they touch the disk. Whole folders are
 * copied entry by entry with a FolderWalk. The size is cached in m_size, where -1 means not
 * counted, until the path changes or refresh is called.
 */
#include "framework/files/file_folder.h"

#include "framework/base/debug.h"
#include "framework/files/file.h"
#include "framework/files/file_info.h"
#include "framework/settings/ini_format.h"
#include "framework/settings/settings.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/folder_walk.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/replaced_file.h"
#include "utility_qt/string_utility.h"

#include <filesystem>
#include <private/qmetaobject_p.h>
#include <private/qqmlengine_p.h>
#include <private/qqmljavascriptexpression_p.h>
#include <sys/stat.h>

namespace {

// Where a path leads once links are followed, also when its last names do not exist yet.
QString realPath(const QString& path) {
    const QFileInfo entry(QDir::cleanPath(QFileInfo(path).absoluteFilePath()));
    // An entry that is missing has no canonical path, so the names are taken off one by one until
    // something exists. The other two conditions end the recursion where nothing is left to take
    // off.
    if (entry.exists() || entry.isRoot() || entry.path() == entry.filePath())
        return entry.canonicalFilePath();
    // With /a/link leading to /b, and nothing named new in there, /a/link/new/x becomes /b/new/x.
    return QDir(realPath(entry.path())).filePath(entry.fileName());
}

// True also for the folder itself, on which the refusals in removeFolder and copyEntry rely.
bool liesIn(const QString& path, const QString& folder) {
    const QString outer = realPath(folder);
    // The slash at both ends keeps /a/bc from counting as inside /a/b. The root has its slash
    // already, and a second one would match nothing.
    return (realPath(path) + '/').startsWith(outer.endsWith('/') ? outer : outer + '/');
}

// Of a link only itself is removed, not what lies in the folder that it leads to.
bool removeTree(QDir folder) {
    const QString path = folder.absolutePath();
    return QFileInfo(path).isSymLink() ? QFile::remove(path) : folder.removeRecursively();
}

// Qt leaves out the entries whose names are no text in the file system's encoding.
bool hidesEntriesOf(const QString& folder) {
    std::error_code error; // also of a file, which has no entries
    const std::filesystem::path path(QFile::encodeName(folder).toStdString());
    // If the folder cannot be opened, `error` is set and the iterator is at its end, so the answer
    // is false.
    for (const auto& entry : std::filesystem::directory_iterator(path, error)) {
        const QByteArray name = QByteArray::fromStdString(entry.path().filename().string());
        // Decoding replaces what is no text, so encoding again gives other bytes. In UTF-8 a lone
        // byte FF becomes U+FFFD, which is written as EF BF BD.
        if (QFile::encodeName(QFile::decodeName(name)) != name)
            return true;
    }
    return false;
}

QStringList listNames(QDir folder, const QVariant& nameFilter, bool wantsFolders, bool subFolders) {
    const QVariant filter = JsonUtility::unwrapped(nameFilter);
    // A wildcard that is a string converts as well, to a list of one. What converts to no list is
    // taken by its text.
    folder.setNameFilters(filter.canConvert<QStringList>() ? filter.toStringList()
                                                           : QStringList(filter.toString()));
    // Folders are asked for even when files are wanted, because the walk can only enter what it
    // lists. The loop leaves them out of the result.
    folder.setFilter((wantsFolders ? QDir::Dirs : QDir::Dirs | QDir::Files) | QDir::NoDotAndDotDot);
    folder.setSorting(QDir::Name);
    QStringList names;
    FolderWalk walk(folder);
    while (walk.next()) {
        if (walk.entry().isDir() == wantsFolders)
            names += walk.name();
        // Keeps the walk from going down into the folder it has just given.
        if (!subFolders)
            walk.passBy();
    }
    return names;
}

qint64 folderSize(const QString& folder) {
    qint64 size = 0;
    FolderWalk walk(
        QDir(folder, {}, QDir::Unsorted,
             QDir::Dirs | QDir::Files | QDir::Hidden | QDir::NoSymLinks | QDir::NoDotAndDotDot));
    // A folder's own entry counts as 0, so only the contents of files add up.
    while (walk.next())
        size += walk.entry().isDir() ? 0 : walk.entry().size();
    return size;
}

bool leadsAstray(const QString& path, FileUtility::PathUse use) {
    if (!FileUtility::leadsAstray(path, use))
        return false;
    qCCritical(FRAMEWORK_FILE) << "Through a link of another account, or out of its drive:" << path;
    return true;
}

bool isCopyable(const QFileInfo& source) {
    if (leadsAstray(source.filePath(), FileUtility::Reading))
        return false;
    // Pipes, sockets and devices exist and may be readable, but are neither file nor folder. They
    // are refused because reading a pipe could wait forever.
    if (source.exists() && source.isReadable() && (source.isFile() || source.isDir()))
        return true;
    qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO
                               << (source.exists() ? "File is not readable:"
                                                   : "File doesn't exist:")
                               << source.filePath();
    return false;
}

bool copyOneFile(const QString& source, const QString& target) {
    if (leadsAstray(target, FileUtility::Writing))
        return false;
    // A copy never overwrites. This has to come before replaceFile, which is not left to decide
    // about a file already there.
    if (QFileInfo::exists(target)) {
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Target file already exists:" << target;
        return false;
    }
    // A database's own journals may come before it. Others are left of one that was removed.
    const auto copy = [&] { return QFile::copy(source, target); };
    // These are the names of SQLite's journals. When a folder is copied, db-wal may reach the
    // target before db does. If the source has such a journal, one at the target may belong to
    // this copy, so the file is copied directly and not through replaceFile.
    const bool hasJournals = QFile::exists(source + "-wal") || QFile::exists(source + "-journal");
    if (hasJournals ? copy() : replaceFile(target, copy))
        return true;
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "File copy failed: " << source << "to" << target;
    return false;
}

// Of a folder, not what it holds.
bool copyEntry(const QString& source, const QString& target) {
    const QFileInfo entry(source);
    if (!isCopyable(entry))
        return false;
    if (!entry.isDir())
        return copyOneFile(source, target);
    // Copying /a to /a/b would make the walk meet its own copy again and again. Since liesIn
    // follows links, a target that leads back through one is found too. A target folder that
    // exists already is accepted, so folders are merged, while a file that exists ends the copy.
    const bool isWithin = liesIn(target, source);
    if (!isWithin && FileUtility::mkpath(target))
        return true;
    qCCritical(FRAMEWORK_FILE) << (isWithin ? "Cannot copy a folder into itself:"
                                            : "mkpath failed:")
                               << source << "->" << target;
    return false;
}

// Whether `source` is a file, or a link to one, and the folder of `target` is on another volume.
bool leavesItsVolume(const QString& source, const QString& target) {
    struct stat file, folder;
    // lstat looks at the source itself, since a rename moves a link and not the file behind it.
    // stat follows links for the target's folder, because that is where the file will really lie.
    // If either call fails the answer is false, and an ordinary rename is tried.
    return QFileInfo(source).isFile() && ::lstat(QFile::encodeName(source), &file) == 0 &&
           ::stat(QFile::encodeName(QFileInfo(target).path()), &folder) == 0 &&
           file.st_dev != folder.st_dev;
}

// QFile::rename removes the source before it knows that the end of the copy was written.
bool moveByCopying(const QString& source, const QString& target) {
    // QFile::copy refuses a target that exists, so the removal further down can only hit the copy
    // made here.
    if (!QFile::copy(source, target))
        return false;
    // If the source cannot be removed, the copy is taken back, so that a failed move does not
    // leave two files. Of a link only the link is removed, while the copy holds the content it led
    // to.
    if (QFile::remove(source))
        return true;
    QFile::remove(target);
    return false;
}

// What notes the properties that a binding reads, while one of the object's engine is evaluated.
QQmlPropertyCapture* presentCapture(const QObject* object) {
    const QQmlEngine* const engine = qmlEngine(object);
    return engine ? QQmlEnginePrivate::get(engine)->propertyCapture : nullptr;
}

// Does by hand what reading a property in QML does: the binding is evaluated again when the notify
// signal of `name` is emitted. The property must exist and have such a signal. captureProperty
// counts signals only, not all methods, hence the conversion by signalIndex.
void capture(QQmlPropertyCapture& reader, const QObject& object, const char* name) {
    const QMetaObject& type = *object.metaObject();
    const QMetaProperty property = type.property(type.indexOfProperty(name));
    reader.captureProperty(const_cast<QObject*>(&object), property.propertyIndex(),
                           QMetaObjectPrivate::signalIndex(property.notifySignal()));
}

} // namespace

// Remembers a binding for as long as that lives: a later one may get its address.
class FileFolder::Mover final : public QObject {
public:
    // A binding can be deleted while it is being evaluated. Its address is then not kept, and `is`
    // matches no living binding.
    explicit Mover(QQmlPropertyCapture& binding)
        : m_binding(binding.watcher->wasDeleted() ? nullptr : binding.expression) {
        // Nothing sets the name of a Mover, so this capture never makes the binding run again. It
        // is there only for the connection,
        capture(binding, *this, "objectName"); // whose end is told by `disconnectNotify`
    }

    bool is(const QQmlPropertyCapture& binding) const { return m_binding == binding.expression; }

protected:
    void disconnectNotify(const QMetaMethod&) override { m_binding = nullptr; }

private:
    const QQmlJavaScriptExpression* m_binding;
};

// The constructors all end in the one that takes a QDir, so the connection made there exists
// before a path is set.
FileFolder::FileFolder(QObject* parent) : FileFolder(QDir::temp(), parent) {}

FileFolder::FileFolder(const QString& path, QObject* parent) : FileFolder(parent) {
    setPath(path);
}

FileFolder::FileFolder(const QUrl& url, QObject* parent)
    : FileFolder(FileUtility::resolvedPath(url), parent) {}

FileFolder::FileFolder(const QDir& folder, QObject* parent)
    : VelmoraObject(parent), m_folder(folder) {
    // The cached size is dropped before sizeChanged is emitted, so whoever reads the size in
    // answer to it gets the new folder counted.
    connect(this, &FileFolder::pathChanged, this, [this] {
        m_size = -1;
        emit sizeChanged();
        emit existsChanged();
    });
}

// QML tracks the properties a binding reads, but not what a method it calls depends on, so the
// dependency on `path` is added here.
const QDir& FileFolder::folderForScripts() const {
    QQmlPropertyCapture* const binding = presentCapture(this);
    // A binding such as { folder.path = "a"; return folder.fileNames() } would otherwise depend on
    // the path that it sets. Two of them sharing one folder, one with "a" and one with "b", would
    // set each other off without end.
    if (binding && !(m_mover && m_mover->is(*binding)))
        capture(*binding, *this, "path");
    return m_folder;
}

// Outside of a binding m_mover becomes null, and then each binding that asks is made to depend on
// the path.
void FileFolder::noteMover() {
    QQmlPropertyCapture* const binding = presentCapture(this);
    m_mover = binding ? std::make_shared<Mover>(*binding) : nullptr;
}

// `function` is the caller's name, so that the warning tells which call was refused. mayWrite does
// the same for changes on the disk.
bool FileFolder::mayMove(const char* function) const {
    if (m_constant)
        qCWarning(FRAMEWORK_FILE) << function << "This is a constant folder" << m_folder;
    return !m_constant;
}

bool FileFolder::mayWrite(const char* function) const {
    if (m_readOnly)
        qCWarning(FRAMEWORK_FILE) << function << "This is a read only folder" << m_folder;
    return !m_readOnly;
}

void FileFolder::setPath(const QString& newPath) {
    if (!mayMove(Q_FUNC_INFO))
        return;
    // This comes before the comparison with the present path: a binding that sets the path the
    // folder already has counts as its mover too. It also has to come before pathChanged, whose
    // receivers may ask the folder at once.
    noteMover();
    QString resolved = FileUtility::resolvedPath(newPath);
    if (resolved.isEmpty()) // QDir would take that for the current folder
        resolved = QDir::tempPath();
    if (resolved == path())
        return;
    m_folder.setPath(resolved);
    emit pathChanged();
}

QUrl FileFolder::url() const {
    return FileUtility::pathUrl(path());
}

void FileFolder::setUrl(const QUrl& url) {
    setPath(FileUtility::resolvedPath(url));
}

qint64 FileFolder::size() const {
    // An empty folder is kept as 0 and not counted again, since only a negative value means
    // unknown.
    if (m_size < 0)
        m_size = folderSize(path());
    return m_size;
}

bool FileFolder::cdUp() {
    return cd("..");
}

bool FileFolder::cd(const QString& path) {
    // The constant mark is asked first, as QDir::cd moves the folder when it succeeds. When it
    // fails, the folder stays where it was and nothing is announced.
    if (!mayMove(Q_FUNC_INFO) || !m_folder.cd(FileUtility::plainPath(path)))
        return false;
    noteMover();
    emit pathChanged();
    return true;
}

QStringList FileFolder::fileNames(const QVariant& nameFilter, bool subFolders) const {
    return listNames(folderForScripts(), nameFilter, false, subFolders);
}

QStringList FileFolder::folderNames(const QVariant& nameFilter, bool subFolders) const {
    return listNames(folderForScripts(), nameFilter, true, subFolders);
}

bool FileFolder::makeFolder() {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    // Returning here keeps existsChanged for the case that the folder was really made.
    if (exists())
        return true;
    if (!FileUtility::mkpath(m_folder)) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Error creating:" << QFileInfo(path()).path()
                                  << folderName();
        return false;
    }
    emit existsChanged();
    return true;
}

bool FileFolder::removeFolder() {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    // Nothing to remove counts as success, so a second call returns true as well.
    if (!exists())
        return true;
    // Asks whether the temporary folder lies in this one, not the other way round. If it is /tmp,
    // then /tmp and / are refused, while /tmp/x may go.
    if (liesIn(QDir::tempPath(),
               path())) { // the default, or the root, to which "$UNKNOWN/" expands
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Others need this folder:" << path();
        return false;
    }
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << path();
    if (leadsAstray(path(), FileUtility::Renaming) || !removeTree(m_folder))
        return false;
    // Both the existence and the cached size are out of date now.
    refresh();
    return true;
}

bool FileFolder::removeFolder(const QString& folderName, bool recursive) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    // filePath also resolves "..", and for an empty name it gives this folder itself.
    const QDir victim(filePath(folderName));
    if (!victim.exists())
        return true;
    // True when the victim is this folder or one above it, so "", "." and ".." are refused and
    // "sub" is not.
    if (liesIn(path(), victim.path())) { // a script's undefined arrives as an empty name
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Not a folder below this one:" << folderName;
        return false;
    }
    if (leadsAstray(victim.path(), FileUtility::Renaming))
        return false;
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << folderName << recursive << victim.path();
    // rmdir fails on a folder that is not empty, which is what protects the contents when
    // `recursive` is false.
    return recursive ? removeTree(victim) : m_folder.rmdir(victim.path());
}

bool FileFolder::makePath(const QString& path) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    if (FileUtility::mkpath(filePath(path)))
        return true;
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Error creating:" << path;
    return false;
}

bool FileFolder::removePath(const QString& pathOrUrl) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    // The local name hides the method path(), which is therefore called through `this` below.
    const QString path = FileUtility::plainPath(pathOrUrl);
    if (leadsAstray(m_folder.absoluteFilePath(path), FileUtility::Renaming) ||
        !m_folder.rmdir(path)) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Error removing:" << path;
        return false;
    }
    // QDir::rmpath would go on to this folder and those above it.
    QString parent = QFileInfo(QDir::cleanPath(path)).path();
    // For "a/b/c" this tries a/b and then a, and ends at ".". The first parent that still holds
    // something ends it too, without making the result false, as the folder asked for is gone. The
    // test with liesIn matters for absolute paths and those with "..", which could otherwise climb
    // to this folder and beyond.
    while (parent != "." && !liesIn(this->path(), filePath(parent)) && m_folder.rmdir(parent))
        parent = QFileInfo(parent).path();
    return true;
}

// An absolute name comes back as it is, apart from the cleaning. Methods that resolve their names
// here also make a calling binding follow the path.
QString FileFolder::filePath(const QString& fileName) const {
    return QDir::cleanPath(folderForScripts().absoluteFilePath(FileUtility::plainPath(fileName)));
}

QString FileFolder::relativeFilePath(const QString& fileName) const {
    return folderForScripts().relativeFilePath(FileUtility::plainPath(fileName));
}

QUrl FileFolder::fileUrl(const QString& fileName) const {
    const QString path = filePath(fileName);
    // Qt's resources have paths that begin with a colon, which are no local files: ":/icons/a.png"
    // becomes "qrc:/icons/a.png".
    return path.startsWith(':') ? QUrl("qrc" + path) : QUrl::fromLocalFile(path);
}

bool FileFolder::fileExists(const QString& fileName) const {
    return folderForScripts().exists(FileUtility::plainPath(fileName));
}

bool FileFolder::removeFile(const QString& fileName) {
    // The absolute path is made once, so that the check and the removal concern the same entry.
    const QString path = m_folder.absoluteFilePath(FileUtility::plainPath(fileName));
    return mayWrite(Q_FUNC_INFO) && !leadsAstray(path, FileUtility::Renaming) &&
           m_folder.remove(path);
}

bool FileFolder::renameFile(const QString& oldFileName, const QString& newFileName) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    const QString source = m_folder.filePath(FileUtility::plainPath(oldFileName));
    const QString target = m_folder.filePath(FileUtility::plainPath(newFileName));
    const bool isCopied = leavesItsVolume(source, target);
    // To another volume the source is read through a link, while a rename moves the link itself.
    // So the two cases need different checks.
    if (leadsAstray(source, isCopied ? FileUtility::Reading : FileUtility::Renaming) ||
        leadsAstray(target, FileUtility::Renaming))
        return false;
    warnOfLeftLog(source);
    const auto move = [&] {
        return isCopied ? moveByCopying(source, target) : m_folder.rename(source, target);
    };
    // As with copies. Its own journals have come here after it was last written.
    const bool hasJournals =
        QFileInfo(target + "-wal").metadataChangeTime() > QFileInfo(source).metadataChangeTime();
    if (hasJournals ? move() : replaceFile(target, move))
        return true;
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "dir:" << m_folder << "oldFileName:" << oldFileName
                              << "newFileName:" << newFileName;
    return false;
}

bool FileFolder::copyFile(const QString& fileName, const QString& filePath) const {
    const QFileInfo source(m_folder.absoluteFilePath(FileUtility::plainPath(fileName)));
    if (!isCopyable(source))
        return false;
    const QString resolved = FileUtility::expandedPath(filePath);
    if (QDir::isRelativePath(resolved) && !mayWrite(Q_FUNC_INFO))
        return false;
    // A relative target starts from this folder, not from the current folder of the process.
    const QString target = m_folder.absoluteFilePath(resolved);
    if (source.isDir())
        return copyFolder(source.filePath(), target);
    warnOfLeftLog(source.filePath());
    return copyOneFile(source.filePath(), target);
}

bool FileFolder::copyFolder(const QString& source, const QString& target) {
    // Makes the top folder, or copies everything there is to copy if `source` is a file.
    if (!copyEntry(source, target))
        return false;
    // Names that Qt cannot read do not stop the copy. The rest is still copied, and only the
    // result tells that something is left out.
    bool isWhole = !hidesEntriesOf(source);
    // With QDir::System, pipes, sockets and devices are listed too. copyEntry then refuses them
    // and the copy fails, instead of leaving them out silently.
    FolderWalk walk(
        QDir(source, {}, QDir::Unsorted,
             QDir::Dirs | QDir::Files | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot));
    // For a single file there is nothing to walk.
    while (QFileInfo(source).isDir() && walk.next()) {
        const QString path = walk.entry().filePath();
        const QString copy = target + '/' + walk.name();
        bool succeeded = false;
        if (walk.knownName()) { // as a link to the copy that there is already
            // If the entry b/c is known as a, the copy in /t gets the link /t/b/c with the text
            // "../a". Being relative, it still holds when the whole copy is moved.
            const QString known = QDir::cleanPath(target + '/' + *walk.knownName());
            succeeded = QFile::link(QDir(QFileInfo(copy).path()).relativeFilePath(known), copy);
        } else if (walk.leadsUp()) {
            // All above would come with it. A stick's link would not be known as one any more.
            succeeded = !FileUtility::isOnStick(walk.entry().path()) &&
                        QFile::link(walk.entry().symLinkTarget(), copy);
        } else {
            // For a folder this makes only the folder. Files do not make the folders above them,
            // so this relies on the walk giving a folder before what it holds.
            succeeded = copyEntry(path, copy);
            isWhole = isWhole && !hidesEntriesOf(path);
        }
        // What has been copied up to here stays at the target.
        if (!succeeded) {
            qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Not copied:" << path << "->" << copy;
            return false;
        }
    }
    if (!isWhole)
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Not all names can be read:" << source;
    return isWhole;
}

File* FileFolder::file(const QString& fileName) const {
    // No parent is given, as the garbage collector does not delete an object that has one. The
    // same goes for the other objects handed out below.
    return setJavaScriptOwnership(new File(filePath(fileName)));
}

FileInfo* FileFolder::fileInfo(const QString& fileName) const {
    return setJavaScriptOwnership(new FileInfo(filePath(fileName)));
}

FileFolder* FileFolder::folder(const QString& folderName) const {
    return setJavaScriptOwnership(new FileFolder(filePath(folderName)));
}

Settings* FileFolder::settingsFile(const QString& fileName) const {
    QString path = filePath(fileName.isEmpty() ? "settings.ini" : fileName);
    const QFileInfo entry(path);
    // Something that exists but is neither file nor folder, such as a pipe or a socket. A missing
    // file is none of these, so new settings can be made.
    const bool isDevice = entry.exists() && !entry.isFile() && !entry.isDir();
    if (isDevice || FileUtility::isRefusedToRead(path) ||
        (entry.isFile() && entry.size() > FileUtility::largestFileInMemory)) {
        qWarning("%s is no file of settings, and keeps none.", qUtf8Printable(path));
        path = "/dev/null/" + path; // where nothing can be, as reading a pipe would stop the app
    }
    return setJavaScriptOwnership(new Settings(path, CheckedIni::formatFor(path)));
}

QVariant FileFolder::readFile(const QString& fileName, const QVariantMap& options) const {
    const QByteArray bytes = FileUtility::readFile(filePath(fileName));
    // The case of the option does not matter, and an unknown encoding gives the bytes as they are.
    // The two bytes of "Hi" become "SGk=" in base64 and "4869" in hex.
    const QString encoding = options.value("encode").toString().toLower();
    if (encoding == "base64")
        return bytes.toBase64();
    return encoding == "hex" ? bytes.toHex() : bytes;
}

bool FileFolder::writeFile(const QString& fileName, const QVariant& content,
                           const QVariantMap& options) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    // If `content` holds no QJSValue, an undefined one is asked about here, and the unwrapped
    // content is used instead.
    const QVariant view = PlainValue::bytesOfView(content.value<QJSValue>());
    const QVariant value = view.isValid() ? view : JsonUtility::unwrapped(content);
    const bool isNull = value.userType() == QMetaType::Nullptr;
    if (isNull || !value.canConvert<QByteArray>()) { // would empty the file
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unsupported:" << value.typeName();
        return false;
    }
    // A number is written as its digits, 12 as "12". Decoding happens after this, so "4869" with
    // "hex" writes the two bytes of "Hi".
    QByteArray bytes = value.toByteArray();
    const QString encoding = options.value("decode").toString().toLower();
    if (encoding == "base64")
        bytes = QByteArray::fromBase64(bytes);
    else if (encoding == "hex")
        bytes = QByteArray::fromHex(bytes);
    return FileUtility::writeFile(filePath(fileName), bytes);
}

QVariantMap FileFolder::readJsonFile(const QString& fileName) const {
    return JsonUtility::readFile(filePath(fileName));
}

bool FileFolder::writeJsonFile(const QString& fileName, const QVariant& json) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    const PlainValue plain(json);
    // Refused before anything is written, so the old file stays as it was. An array such as [1, 2]
    // is no map and ends here too.
    if (plain.isRefused() || plain.value().userType() != QMetaType::QVariantMap) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unsupported:"
                                  << (plain.isRefused() ? plain.refusal()
                                                        : plain.value().typeName());
        return false;
    }
    return JsonUtility::writeFile(filePath(fileName), plain.map());
}

QString FileFolder::readTextFile(const QString& fileName) const {
    return StringUtility::readFile(filePath(fileName));
}

bool FileFolder::writeTextFile(const QString& fileName, const QJSValue& text) {
    if (!mayWrite(Q_FUNC_INFO))
        return false;
    const std::optional<QString> given = StringUtility::givenText(text);
    // The test is for null and not for empty, since an empty text may be written and leaves an
    // empty file.
    if (given && given->isNull())
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unsupported:" << text.toString();
    return given && !given->isNull() && StringUtility::writeFile(filePath(fileName), *given);
}

QVariantMap FileFolder::toJSON() const {
    return propertiesOf(staticMetaObject, {"size"});
}

void FileFolder::refresh() {
    m_folder.refresh();
    // Has to come before sizeChanged, whose receivers would otherwise read the old count. Both
    // signals are emitted even if nothing has changed.
    m_size = -1;
    emit existsChanged();
    emit sizeChanged();
}

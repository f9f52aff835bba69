/*
 * Offers the archive at a path as properties and calls for scripts, and reports extraction by
 * signals. The archive is opened by the first call that needs it, through zrOpen(), and close()
 * replaces it with an unopened one. Single entries are found by exists(), which also makes them
 * current for the call that follows. While files are extracted, an Extraction holds the archive,
 * because handlers of the signals may call the reader again.
 */
#include "framework/zip/zip_reader.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"

// Takes the archive out of the reader for as long as it lives and leaves a fresh one there. A
// handler of progress() or error() that sets another path or refreshes then closes only the fresh
// one, and not the archive that is being unpacked.
class ZipReader::Extraction {
public:
    explicit Extraction(ZipReader& reader)
        : m_reader(reader), m_archive(std::move(reader.m_archive)) {
        reader.close();
        // Read after close(), which raises the counter itself; otherwise the destructor would see
        // a change each time.
        m_closings = reader.m_closings;
    }
    ~Extraction() {
        // A different count means that the reader was closed meanwhile and may have another path,
        // so the old archive is dropped and not given back.
        if (m_reader.m_closings != m_closings)
            return;
        m_reader.m_archive = std::move(m_archive);
        m_reader.m_fileNames.reset();
    }
    UnZipFile& archive() { return *m_archive; }

private:
    ZipReader& m_reader;
    std::unique_ptr<UnZipFile> m_archive;
    uint m_closings;
};

ZipReader::ZipReader(QObject* parent) : VelmoraObject(parent) {
    close();
}

void ZipReader::setPath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    if (resolved == m_path)
        return;
    m_path = resolved;
    close();
    emit pathChanged();
    emit fileNamesChanged();
    emit folderNamesChanged();
}

bool ZipReader::zrOpen(const char* function) {
    const bool isDamaged = !isOpen() && QFileInfo::exists(m_path) && !m_archive->open(m_path);
    // A script reads a property several times in one expression.
    if (isOpen() || m_toldBy.contains(function))
        return isOpen();
    m_toldBy += function;
    if (isDamaged)
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unable to open:" << m_path;
    qCWarning(FRAMEWORK_FILE) << function << "ZIP not open" << m_path;
    return false;
}

void ZipReader::close() {
    ++m_closings;
    m_toldBy.clear();
    m_fileNames.reset();
    m_archive = std::make_unique<UnZipFile>(FRAMEWORK_FILE());
}

void ZipReader::refresh() {
    close();
    emit fileNamesChanged();
    emit folderNamesChanged();
}

QStringList ZipReader::fileNames() {
    if (!zrOpen(Q_FUNC_INFO))
        return {};
    // A script reads this property again for every name that it takes from it.
    if (!m_fileNames) {
        m_fileNames.emplace();
        for (const QString& name : m_archive->entryList())
            if (!name.endsWith('/'))
                *m_fileNames += name;
    }
    return *m_fileNames;
}

QStringList ZipReader::folderNames() {
    if (!zrOpen(Q_FUNC_INFO))
        return {};
    QStringList folders;
    QSet<QString> seen;
    for (const QString& name : m_archive->entryList()) {
        const QString folder = QFileInfo(name).path();
        // When case does not matter, the first spelling is kept: "Docs/a" and "docs/b" give only
        // "Docs".
        const QString key = m_caseSensitive ? folder : folder.toCaseFolded();
        if (!seen.contains(key))
            folders += folder;
        seen += key;
    }
    return folders;
}

bool ZipReader::exists(const QString& fileName) {
    // The look-up is by exact case, whatever m_caseSensitive says, and leaves the cursor on the
    // entry found.
    return zrOpen(Q_FUNC_INFO) && m_archive->locateFile(fileName);
}

ZipFileInfo* ZipReader::fileInfo(const QString& fileName) {
    if (exists(fileName))
        return setJavaScriptOwnership(new ZipFileInfo(m_archive->currentEntry()));
    qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "File not found" << fileName;
    return nullptr;
}

QString ZipReader::readTextFile(const QString& fileName) {
    return QString::fromUtf8(bytesOf(fileName));
}

QVariantMap ZipReader::readJsonFile(const QString& fileName) {
    const QByteArray json = bytesOf(fileName);
    return JsonUtility::toVariantMap(json, json.contains("null"));
}

QByteArray ZipReader::bytesOf(const QString& fileName) {
    if (exists(fileName))
        return m_archive->readCurrentFile();
    qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unable to locate file" << fileName;
    return {};
}

bool ZipReader::extractFile(const QString& fileName, const QString& outputFilePath) {
    if (exists(fileName)) {
        // The entry must be located before this line: the cursor moves along with the archive,
        // while the reader is left with an unopened one.
        Extraction extraction(*this);
        if (extractCurrentFile(extraction.archive(), extraction.archive().currentEntry(),
                               FileUtility::resolvedPath(outputFilePath)))
            return true;
    }
    qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Extracting:" << fileName << "->"
                               << outputFilePath;
    return false;
}

bool ZipReader::extractCurrentFile(UnZipFile& archive, const ZipEntry& entry,
                                   const QString& outputPath) {
    const int result = archive.extractCurrentFile(outputPath, entry.lastModified, [&](qint64 done) {
        // For 10,000 bytes in pieces of 4096 this tells 0, 40.96 and 81.92. The 100 follows only
        // when the file is in its place.
        emit progress(entry.name, outputPath, 100.0 * done / entry.size);
    });
    if (result == 0)
        emit progress(entry.name, outputPath, 100);
    else
        emit error(entry.name, outputPath, Result(result));
    return result == 0;
}

bool ZipReader::extractAll(const QString& outputPath, const QString& basePath) {
    if (!zrOpen(Q_FUNC_INFO))
        return false;
    // The temporary Extraction lives until the end of this statement, so the reader has its
    // archive back before completed() is emitted, which happens after a failure too.
    const bool succeeded = extractEntries(Extraction(*this).archive(),
                                          FileUtility::resolvedPath(outputPath), basePath);
    if (!succeeded)
        qCCritical(FRAMEWORK_FILE)
            << Q_FUNC_INFO << "outputPath:" << outputPath << "basePath:" << basePath;
    emit completed();
    return succeeded;
}

bool ZipReader::extractEntries(UnZipFile& archive, const QString& outputPath,
                               const QString& basePath) {
    const QString root = QDir(outputPath).path();
    const QString base = QDir::cleanPath(basePath);
    const auto sensitivity = m_caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
    // With a base only its direct children count: for "docs", "docs/a.txt" and the folder
    // "docs/sub/" are wanted, "docs/sub/b.txt" is not. Without one, every named entry is.
    const auto isWanted = [&](const ZipEntry& entry) {
        return !entry.name.isEmpty() &&
               (base.isEmpty() ||
                QFileInfo(QDir::cleanPath(entry.name)).path().compare(base, sensitivity) == 0);
    };
    const auto nameOf = [&](const ZipEntry& entry) {
        // Below a base only the last part of the name is kept. Cleaning removes the final slash of
        // a folder, after which fileName() would be empty.
        return UnZipFile::containedName(
            base.isEmpty() ? entry.name : QFileInfo(QDir::cleanPath(entry.name)).fileName());
    };
    const auto pathOf = [&](const ZipEntry& entry) {
        const auto name = isWanted(entry) ? nameOf(entry) : std::nullopt;
        return name ? root + '/' + *name : QString();
    };
    if (const auto entry = archive.firstWithoutRoom(root, pathOf)) {
        emit error(entry->name, pathOf(*entry), ErrNo);
        return false;
    }
    QString lastFolder;
    bool isBaseThere = base.isEmpty() || base == ".";
    bool succeeded = true;
    for (bool more = archive.gotoFirstFile(); more; more = archive.gotoNextFile()) {
        const ZipEntry entry = archive.currentEntry();
        // Entries that are not wanted count here too, so a base that holds only subfolders is
        // still found. The added slashes keep "docs2/x" from passing for "docs".
        isBaseThere =
            isBaseThere || (QDir::cleanPath(entry.name) + '/').startsWith(base + '/', sensitivity);
        if (!isWanted(entry))
            continue;
        const auto name = nameOf(entry);
        if (!name) {
            qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Outside the folder:" << entry.name;
            succeeded = false;
            continue;
        }
        const QString path = root + '/' + *name;
        const QString folder = entry.isFolder() ? path : path.left(path.lastIndexOf('/') + 1);
        if (folder != lastFolder && !FileUtility::mkpath(folder)) {
            qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unable to create path:" << folder;
            succeeded = false;
            continue;
        }
        // Set only after success, so a folder that could not be made is tried again for the next
        // entry.
        lastFolder = folder;
        if (!entry.isFolder())
            succeeded &= extractCurrentFile(archive, entry, path);
    }
    if (!isBaseThere)
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "No such folder in the archive:" << basePath;
    return succeeded && isBaseThere && !archive.isDamaged();
}

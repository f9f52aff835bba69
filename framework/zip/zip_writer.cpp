/*
 * Adds files to a zip archive through minizip, one per call. addFile checks the source, the
 * entry's name and the target, then hands a NewZipEntry to createArchive, which writes a temporary
 * file and commits it over the path, or to appendToArchive, which works through ArchiveAppend.
 * Both let writeZipEntry deflate the data. No archive stays open between calls: only the path and
 * m_isNew are kept.
 */
#include "framework/zip/zip_writer.h"

#include "framework/base/debug.h"
#include "framework/zip/archive_append.h"
#include "framework/zip/replacement_file.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/replaced_file.h"

#include <QTimer>

#include <zip.h>

namespace {

// The source must be open for reading and outlive the entry. Name and comment are UTF-8, and
// addFile keeps each to 65535 bytes.
struct NewZipEntry {
    QFile& source;
    QByteArray name;
    QByteArray comment;
};

bool minizipSucceeded(int result, const char* call) {
    if (result != ZIP_OK)
        qCWarning(FRAMEWORK_FILE) << "ZipWriter:" << call << result;
    return result == ZIP_OK;
}

bool writeZipEntry(zipFile archive, const NewZipEntry& entry) {
    const QDateTime earliest(QDate(1980, 1, 1), QTime(0, 0)); // that the format can hold
    const QDateTime time = std::max(QFileInfo(entry.source).lastModified(), earliest);
    zip_fileinfo info{};
    info.tmz_date.tm_sec = time.time().second();
    info.tmz_date.tm_min = time.time().minute();
    info.tmz_date.tm_hour = time.time().hour();
    info.tmz_date.tm_mday = time.date().day();
    // minizip counts months from 0, QDate from 1: January goes in as 0.
    info.tmz_date.tm_mon = time.date().month() - 1;
    info.tmz_date.tm_year = time.date().year();
    // Some readers take a name for code page 437, despite its flag, unless Unix made the entry.
    constexpr uLong namesAreUtf8 = 0x800;
    constexpr uLong madeOnUnix = 3 << 8 | 30;
    // The upper 16 bits hold the Unix mode, here a plain file with rw-r--r--. As the entry claims
    // to come from Unix, a reader may apply it, and a zero would leave the file without
    // permissions.
    info.external_fa = 0100644UL << 16;
    // This must be settled before the data, as the entry's header is written first. The limit lies
    // 256 MiB below the 4 GiB that 32-bit sizes can tell.
    const bool needsZip64 = entry.source.size() >= 0xF0000000LL; // deflating can add a little
    // Negative window bits make zlib write bare deflate data without its own header, as zip wants
    // it.
    if (!minizipSucceeded(zipOpenNewFileInZip4_64(
                              archive, entry.name, &info, nullptr, 0, nullptr, 0, entry.comment,
                              Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL,
                              Z_DEFAULT_STRATEGY, nullptr, 0, madeOnUnix, namesAreUtf8, needsZip64),
                          "zipOpenNewFileInZip64"))
        return false;

    char buffer[4096];
    qint64 count = 0;
    // Ends with 0 at the end of the file and with -1 on a read error, so the two are told apart
    // below.
    while ((count = entry.source.read(buffer, sizeof buffer)) > 0)
        if (!minizipSucceeded(zipWriteInFileInZip(archive, buffer, count), "zipWriteInFileInZip"))
            return false;
    if (count < 0)
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO
                                  << QString("Error reading input file:%1").arg(count);
    return count == 0 && minizipSucceeded(zipCloseFileInZip(archive), "zipCloseFileInZip");
}

bool createArchive(const QString& path, const NewZipEntry& entry) {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "Creating" << path;
    ReplacementFile file(path);
    const zipFile archive = zipOpen64(file.temporaryPath().constData(), APPEND_STATUS_CREATE);
    if (!archive) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "ZIP not open" << path << false;
        return false;
    }
    // Not returned at once on failure, since zipClose has to run in either case to release the
    // handle.
    const bool written = writeZipEntry(archive, entry);
    return minizipSucceeded(zipClose(archive, ""), "zipClose") && written && file.commit();
}

bool appendToArchive(const QString& path, const NewZipEntry& entry, bool isNew) {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "Appending to" << path;
    ArchiveAppend append(path, entry.source.size(), isNew);
    const zipFile archive = append.open();
    if (!archive) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "ZIP not open" << path << true;
        return false;
    }
    // There is no zipClose here: append.commit() finishes the archive, and only after a written
    // entry. ZIP_ERRNO merely lets its failure be logged like the others.
    return writeZipEntry(archive, entry) &&
           minizipSucceeded(append.commit() ? ZIP_OK : ZIP_ERRNO, "zipClose");
}

} // namespace

void ZipWriter::setPath(const QString& path) {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << path;
    const QString resolved = FileUtility::resolvedPath(path);
    if (resolved == m_path)
        return;
    m_path = resolved;
    // The flag speaks of the archive at the former path.
    m_isNew = false;
    emit pathChanged();
}

bool ZipWriter::addFile(const QString& filePath, const QString& archivedFilePath,
                        const QString& comment, bool append) {
    const QFileInfo sourceInfo(FileUtility::resolvedPath(filePath));
    QFile source(sourceInfo.filePath());
    if (!sourceInfo.exists()) {
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "File not found:" << filePath;
        return false;
    }
    const QFileInfo archive(m_path);
    // Compares real paths, so a link to the archive is also refused as a source. The path of an
    // archive that does not exist yet is empty and matches no source.
    if (sourceInfo.canonicalFilePath() == archive.canonicalFilePath() ||
        !FileUtility::openToRead(source)) {
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Error opening:" << filePath;
        return false;
    }
    const QString name =
        QDir::cleanPath(archivedFilePath.isEmpty() ? sourceInfo.fileName() : archivedFilePath);
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "Adding as:" << name;
    warnOfLeftLog(source.fileName());
    const NewZipEntry entry{source, name.toUtf8(), comment.toUtf8()};
    // Counted in bytes after encoding: 40000 letters "é" make 80000 and are refused.
    if (std::max(entry.name.size(), entry.comment.size()) > 0xFFFF) { // minizip would overrun
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Name or comment too long";
        return false;
    }
    // The size is 0 for a missing file too, so that one is created even with `append`.
    const bool appends = append && archive.size() > 0;
    if (FileUtility::leadsAstray(m_path, appends ? FileUtility::Writing : FileUtility::Renaming)) {
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Link of another account:" << m_path;
        return false;
    }
    if (appends) {
        if (!appendToArchive(m_path, entry, m_isNew))
            return false;
    } else {
        if (!createArchive(m_path, entry))
            return false;
        m_isNew = true;
        // Runs once control is back in the event loop, so later calls of the same script run still
        // find the flag set.
        QTimer::singleShot(0, this, [this] { m_isNew = false; });
    }
    emit pathChanged();
    return true;
}

bool ZipWriter::zwAddFile(const QDir& folder, const QString& name, const QString& comment) {
    return addFile(folder.absoluteFilePath(name), name, comment);
}

bool ZipWriter::zwAddFiles(const QDir& folder, const QStringList& names) {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << "ZIP source dir:" << folder;
    bool succeeded = true;
    for (const QString& name : names) {
        if (zwAddFile(folder, name))
            continue;
        qCCritical(FRAMEWORK_FILE) << Q_FUNC_INFO << "Error adding:" << name;
        succeeded = false;
    }
    return succeeded;
}

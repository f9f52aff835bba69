/*
 * Walks the entries of a zip archive through minizip and unpacks them to memory or to files, with
 * LargeEntry serving those that minizip cannot read. The handle has a cursor: the goto methods and
 * locateFile() move it, and reading, extracting and the entry queries work on the entry where it
 * stands. Unpacking passes through decompressCurrentFile(), which claims the entry's bytes, hands
 * out pieces and checks size and checksum, while its callers decide where the pieces go.
 */
#include "framework/zip/unzip_file.h"

#include "framework/zip/archive_append.h"
#include "framework/zip/archive_input.h"
#include "framework/zip/entry_name.h"
#include "framework/zip/large_entry.h"
#include "framework/zip/replacement_file.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/replaced_file.h"

#include <unzip.h>

#include <filesystem>

namespace {

constexpr int zipBufferSize = 4096;
// The largest 32-bit value. The zip format puts it in a size field whose real value stands in the
// 64-bit extra field, so largeEntry() takes it for a mark.
constexpr quint64 most32 = 0xFFFFFFFF;

// The end record of a zip has 22 bytes: a signature, 16 bytes that are zero when there are no
// entries, and the length of a comment. Only the first 20 are compared, so a comment does not
// matter.
bool isArchiveWithoutEntries(const QString& path) {
    QFile file(path);
    return FileUtility::openToRead(file) && file.read(20) == "PK\5\6" + QByteArray(16, '\0');
}

// With its offset from UTC fixed, so that no later use has to look at the time zone again.
QDateTime timeOfZipStamp(const tm_unz& stamp) {
    const QDate date(stamp.tm_year, stamp.tm_mon + 1, stamp.tm_mday);
    const QDateTime local(date, QTime(stamp.tm_hour, stamp.tm_min, stamp.tm_sec));
    return local.isValid() ? local.toOffsetFromUtc(local.offsetFromUtc()) : QDateTime();
}

// On the disk where `path` lies, or would; -1 where nobody knows.
qint64 freeBytesAt(const QString& path) {
    QFileInfo existing(path);
    // Only a path that exists can be asked for its disk, so this climbs to the nearest one: for
    // /a/b/c.txt with only /a there, it asks about /a.
    while (!existing.exists() && !existing.isRoot() && !existing.filePath().isEmpty())
        existing.setFile(existing.absolutePath());
    std::error_code error;
    const auto disk =
        std::filesystem::space(QFile::encodeName(existing.filePath()).constData(), error);
    return error || disk.capacity == 0 ? -1 : qint64(disk.available);
}

} // namespace

UnZipFile::UnZipFile(const QLoggingCategory& log) : m_log(log) {}

UnZipFile::~UnZipFile() {
    close();
}

bool UnZipFile::open(const QString& path) {
    close();
    m_isEmpty = isArchiveWithoutEntries(path);
    zlib_filefunc64_def input = archiveInputFunctions();
    // An archive without entries gets no handle: isOpen() answers true through m_isEmpty, and
    // gotoFirstFile() answers false, so loops over the entries end at once.
    if (!m_isEmpty && QFileInfo(path).isFile() &&
        !FileUtility::leadsAstray(path, FileUtility::Reading))
        m_handle = unzOpen2_64(QFile::encodeName(path).constData(), &input);
    m_file.setFileName(path);
    // In a file of this size offsets may not fit in 32 bits, so largeEntry() then looks at small
    // entries too. m_file has only its name so far.
    m_isLarge = quint64(m_file.size()) >= most32;
    return isOpen();
}

void UnZipFile::close() {
    if (m_handle)
        unzClose(std::exchange(m_handle, nullptr));
    m_file.close();
    m_isEmpty = m_isDamaged = m_hasGuessed = false;
    m_positions.clear();
    m_claims.clear();
}

// The end of the list gives false but is no damage, so a loop that stops on false needs
// m_isDamaged to know whether it saw all entries.
bool UnZipFile::moved(int result, const char* call) {
    if (result != UNZ_OK && result != UNZ_END_OF_LIST_OF_FILE) {
        m_isDamaged = true;
        qCCritical(m_log) << "UnZipFile:" << call << result;
    }
    return result == UNZ_OK;
}

bool UnZipFile::gotoFirstFile() {
    return m_handle && moved(unzGoToFirstFile(m_handle), "unzGoToFirstFile");
}

bool UnZipFile::gotoNextFile() {
    return m_handle && moved(unzGoToNextFile(m_handle), "unzGoToNextFile");
}

bool UnZipFile::locateFile(const QString& name, int caseSensitivity) {
    // unzLocateFile reads the whole list for each name, refuses long ones, and of several entries
    // of one name finds the oldest.
    if (m_positions.isEmpty()) {
        // The keys are decoded names, as entryList() gives them. Of several entries with one name
        // the last stays, since insert() replaces the value. The walk leaves the cursor at the end
        // of the list, so the jump below is needed.
        for (bool more = gotoFirstFile(); more; more = gotoNextFile()) {
            unz64_file_pos position;
            const QString key = currentFileName();
            if (unzGetFilePos64(m_handle, &position) == UNZ_OK)
                m_positions.insert(key, {position.pos_in_zip_directory, position.num_of_file});
        }
    }
    const auto found = m_positions.constFind(name);
    if (found == m_positions.cend()) {
        if (m_handle && caseSensitivity >= 2 &&
            unzLocateFile(m_handle, name.toUtf8(), caseSensitivity) == UNZ_OK)
            return true;
        qCDebug(m_log) << "UnZipFile::extractFile:File not found:" << name;
        return false;
    }
    const unz64_file_pos position{found->offset, found->number};
    return moved(unzGoToFilePos64(m_handle, &position), "unzGoToFilePos64");
}

QStringList UnZipFile::entryList() {
    QStringList names;
    for (bool more = gotoFirstFile(); more; more = gotoNextFile())
        names += currentFileName();
    return names;
}

// The upper byte of `version` names the system, and for Unix the upper half of external_fa is the
// file mode. 0600 & 0044 is 0, so private; 0640 & 0044 is 0040, so not. A mode of 0 tells nothing.
static bool isPrivateMode(const unz_file_info64& info) {
    constexpr int madeOnUnix = 3;
    const ulong mode = info.external_fa >> 16;
    return info.version >> 8 == madeOnUnix && mode != 0 && (mode & 0044) == 0;
}

std::unique_ptr<LargeEntry> UnZipFile::largeEntry(quint64 size, quint64 compressedSize) const {
    unz64_file_pos position;
    if ((size != most32 && compressedSize != most32 && !m_isLarge) ||
        unzGetFilePos64(m_handle, &position) != UNZ_OK)
        return nullptr;
    // The file stays open until close(), so the start of the archive is measured once.
    // decompressCurrentFile() relies on m_archiveStart being set when this returns an entry.
    if (!m_file.isOpen()) {
        if (!m_file.open(QIODevice::ReadOnly))
            return nullptr;
        m_archiveStart = sizeBeforeArchive(m_file);
    }
    const auto entry = LargeEntry::read(m_file, m_archiveStart + position.pos_in_zip_directory);
    return entry ? std::make_unique<LargeEntry>(*entry) : nullptr;
}

ZipEntry UnZipFile::currentEntry() const {
    if (!m_handle)
        return {};
    unz_file_info64 info;
    // minizip ends the name with a zero only if there is room. Zero-filling the buffer and
    // withholding its last byte keeps a cut name terminated.
    char name[1024 + 1] = {}, extraField[4096];
    const int result = unzGetCurrentFileInfo64(m_handle, &info, name, sizeof name - 1, extraField,
                                               sizeof extraField, nullptr, 0);
    if (result != UNZ_OK) {
        qCCritical(m_log) << "UnZipFile:"
                          << "unzGetCurrentFileInfo" << result;
        return {};
    }
    if (const auto large = largeEntry(info.uncompressed_size, info.compressed_size)) {
        info.uncompressed_size = large->size();
        info.compressed_size = large->compressedSize();
    }
    // The cache starts with stamp 0 and an invalid time, which belong together: month 0 and day 0
    // are no date.
    if (std::exchange(m_lastStamp, info.dosDate) != info.dosDate)
        m_lastTime = timeOfZipStamp(info.tmu_date);
    const int extraSize = int(std::min(info.size_file_extra, uLong(sizeof extraField)));
    const EntryName read =
        readEntryName(name, QByteArray::fromRawData(extraField, extraSize), info.flag & 0x800);
    if (!read.guess.isEmpty() && !std::exchange(m_hasGuessed, true))
        qCWarning(m_log) << "UnZipFile: The archive does not tell the code page of its names. They "
                            "are read in that of the system's language or the format:"
                         << read.guess << read.text;
    return {read.text,
            qint64(info.uncompressed_size),
            qint64(info.compressed_size),
            m_lastTime,
            info.crc,
            isPrivateMode(info)};
}

bool UnZipFile::claimBytes(quint64 start, quint64 size) {
    unz64_file_pos position;
    // An entry without bytes shares none, and a claim for it would make the next one at the same
    // start fail.
    if (size == 0)
        return true;
    if (unzGetFilePos64(m_handle, &position) != UNZ_OK)
        return false;
    const quint64 entry = position.pos_in_zip_directory;
    const auto next = m_claims.lower_bound(start);
    if (next != m_claims.end() && next->first == start && next->second.entry == entry)
        return true; // it is unpacked again
    // The claimed ranges do not overlap, so a look at both neighbours is enough. With 100 to 150
    // claimed, 20 bytes from 140 fail because 150 > 140, 20 from 90 fail because 100 - 90 < 20,
    // and 20 from 80 pass. The difference cannot wrap, as `next` does not lie before `start`.
    if ((next != m_claims.end() && next->first - start < size) ||
        (next != m_claims.begin() && std::prev(next)->second.end > start)) {
        qCCritical(m_log) << "UnZipFile: Two entries overlap:" << currentFileName();
        return false;
    }
    m_claims.emplace_hint(next, start, Claim{start + size, entry});
    return true;
}

int UnZipFile::decompressCurrentFile(const std::function<bool(const char*, int)>& consume) {
    unz_file_info64 info;
    int result = unzGetCurrentFileInfo64(m_handle, &info, nullptr, 0, nullptr, 0, nullptr, 0);
    if (result == UNZ_OK && info.flag & 1) // encrypted
        result = UNZ_PARAMERROR;
    if (result == UNZ_OK) {
        if (const auto large = largeEntry(info.uncompressed_size, info.compressed_size)) {
            // Both this and the claim further down count from the start of the file, or an overlap
            // between a large and a plain entry would be missed.
            result = claimBytes(m_archiveStart + large->offset(), large->compressedSize())
                         ? large->decompress(m_file, m_archiveStart, consume)
                         : UNZ_BADZIPFILE;
            if (result != UNZ_OK)
                qCCritical(m_log) << "UnZipFile::extractCurrentFile" << result << currentFileName();
            return result;
        }
        result = unzOpenCurrentFile(m_handle);
    }
    if (result != UNZ_OK) {
        qCCritical(m_log) << "UnZipFile::extractCurrentFile: - unzOpenCurrentFile" << result;
        return result;
    }
    // The position is known only once the entry is open, and is the start of its body only before
    // the first read.
    if (!claimBytes(unzGetCurrentFileZStreamPos64(m_handle), info.compressed_size)) {
        unzCloseCurrentFile(m_handle);
        return UNZ_BADZIPFILE;
    }

    char buffer[zipBufferSize];
    quint64 done = 0;
    while ((result = unzReadCurrentFile(m_handle, buffer, sizeof buffer)) > 0) {
        done += result;
        if (!consume(buffer, result)) {
            result = UNZ_ERRNO;
            break;
        }
    }
    // Closing frees the entry in every case, but its verdict counts only after a read without
    // error. A stream that ends after 4096 of 5000 stated bytes is caught by comparing the sizes.
    const int checksumResult = unzCloseCurrentFile(m_handle);
    if (result == UNZ_OK) // minizip compares the checksum only when all bytes came
        result = done == info.uncompressed_size ? checksumResult : UNZ_BADZIPFILE;
    if (result != UNZ_OK)
        qCCritical(m_log) << "UnZipFile::extractCurrentFile - unzReadCurrentFile" << result
                          << currentFileName();
    return result;
}

QByteArray UnZipFile::readCurrentFile() {
    // The window waits meanwhile, and for whatever is made of the bytes. A few kilobytes can be
    // unpacked into any number of them, but hardly a hundred times as many that say something.
    constexpr qint64 alwaysRead = 1 << 24, neverRead = 1 << 27;
    // 10,000 packed bytes allow the lower bound of 16,777,216 bytes, 1,000,000 allow 100,000,000,
    // and 2,000,000 only the upper bound of 134,217,728.
    const qint64 largest = std::clamp(100 * currentEntry().compressedSize, alwaysRead, neverRead);
    QByteArray bytes(""); // grows with what comes, not with what the entry claims
    const int result = decompressCurrentFile(
        [&](const char* piece, int count) { return bytes.append(piece, count).size() <= largest; });
    if (bytes.size() > largest)
        qCCritical(m_log) << "UnZipFile: Too large to be read at once:" << currentFileName();
    return result == UNZ_OK ? bytes : QByteArray();
}

int UnZipFile::extractCurrentFile(const QString& outputPath, const QDateTime& time,
                                  const Progress& progress) {
    if (!m_handle)
        return UNZ_PARAMERROR;
    const ZipEntry entry = currentEntry();
    if (!fits(entry, freeBytesAt(outputPath), outputPath))
        return UNZ_ERRNO;
    if (FileUtility::leadsAstray(outputPath, FileUtility::Renaming)) {
        qCCritical(m_log) << "UnZipFile: Through a link of another account:" << outputPath;
        return UNZ_ERRNO;
    }
    ReplacementFile file(outputPath, entry.isPrivate);
    if (!file.isOpen()) {
        qCCritical(m_log) << "UnZipFile::extractCurrentFile:Error opening:" << outputPath;
        return UNZ_ERRNO;
    }
    qint64 done = 0;
    const int result = decompressCurrentFile([&](const char* piece, int count) {
        // exchange() gives the count before this piece, so `progress` hears 0, 4096, 8192 and so
        // on, but not the final size.
        progress(std::exchange(done, done + count));
        return file.write(piece, count);
    });
    if (result != UNZ_OK || putInPlace(outputPath, [&] { return file.commit(time); }))
        return result;
    qCCritical(m_log) << "UnZipFile::extractCurrentFile:Error opening:" << outputPath;
    return UNZ_ERRNO;
}

// A database's own journals may come before it.
bool UnZipFile::putInPlace(const QString& path, const std::function<bool()>& put) {
    // Once a journal is in place, the path of its database is remembered. When that database is
    // extracted later, `put` runs directly and not through replaceFile().
    if (!(m_databases.contains(path) ? put() : replaceFile(path, put)))
        return false;
    if (const QString database = databaseOfJournal(path); !database.isNull())
        m_databases += database;
    return true;
}

bool UnZipFile::extractCurrentFile(const QString& outputPath) {
    qCDebug(m_log) << "UnZipFile::extractCurrentFile:Extracting:" << currentFileName() << " to "
                   << outputPath << "Buffer size:" << zipBufferSize;
    return extractCurrentFile(outputPath, currentFileDateTime(), [](qint64) {}) == UNZ_OK;
}

bool UnZipFile::extractFile(const QString& name, int caseSensitivity, const QString& outputPath) {
    return locateFile(name, caseSensitivity) && extractCurrentFile(outputPath);
}

bool UnZipFile::fits(const ZipEntry& entry, qint64 room, const QString& path) const {
    if (room < 0 || entry.size <= room)
        return true;
    qCCritical(m_log).nospace() << "The disk has no room for what is unpacked to " << path << ": "
                                << entry.name << " takes " << entry.size << " bytes, and " << room
                                << " are left for it.";
    return false;
}

std::optional<ZipEntry>
UnZipFile::firstWithoutRoom(const QString& folder,
                            const std::function<QString(const ZipEntry&)>& pathOf) {
    qint64 room = freeBytesAt(folder);
    if (room < 0)
        return {};
    // This moves the cursor, so a caller has to start again with gotoFirstFile().
    for (bool more = gotoFirstFile(); more; more = gotoNextFile()) {
        const ZipEntry entry = currentEntry();
        const QString path = pathOf(entry);
        if (path.isEmpty() || entry.size <= 0)
            continue;
        if (!fits(entry, room, folder))
            return entry;
        // With 100 bytes free, an entry of 80 that replaces a file of 30 leaves 50, so one of 60
        // after it is reported. A file that is not there yet counts as 0.
        room += QFileInfo(path).size() - entry.size;
    }
    return {};
}

bool UnZipFile::extractAll(const QDir& folder) {
    bool succeeded = isOpen();
    if (firstWithoutRoom(folder.path(), [&](const ZipEntry& entry) {
            const std::optional<QString> name = containedName(entry.name);
            return name ? folder.filePath(*name) : QString();
        }))
        return false;
    for (bool more = gotoFirstFile(); more; more = gotoNextFile()) {
        const ZipEntry entry = currentEntry();
        const std::optional<QString> name = containedName(entry.name);
        if (!name) {
            qCCritical(m_log) << "UnZipFile::extractAll:Outside the folder:" << entry.name;
            succeeded = false;
            continue;
        }
        const QString path = folder.path() + '/' + *name;
        // `&=` works out its right side even after a failure, so later entries are still unpacked,
        // while `&&` skips a file whose folder could not be made.
        succeeded &= entry.isFolder()
                         ? FileUtility::mkpath(path)
                         : FileUtility::mkpath(QFileInfo(path).path()) && extractCurrentFile(path);
    }
    // A broken list ends the loop just as its real end does; only m_isDamaged tells them apart.
    return succeeded && !m_isDamaged;
}

std::optional<QString> UnZipFile::containedName(const QString& name) {
    // Cleaning comes first because it resolves inner dots: "a/../b" becomes "b" and passes,
    // "a/../../b" becomes "../b" and is refused. A name such as "..b" stays inside and passes.
    const QString cleaned = QDir::cleanPath(name);
    if (cleaned.startsWith('/') || cleaned == ".." || cleaned.startsWith("../"))
        return {};
    return cleaned;
}

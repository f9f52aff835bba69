/*
 * Adds one entry to an existing zip file while keeping a directory on the disk that readers can
 * find. `open` reads the old directory and lets minizip write through callbacks; before new bytes
 * reach that directory, `write` has it copied further back. `commit` takes the new directory
 * record from minizip and writes it behind the old ones with fresh end records. If that does not
 * succeed, the destructor puts the old tail back and cuts the file to its old length.
 */
#include "framework/zip/archive_append.h"

#include "framework/base/debug.h"

#include <QDataStream>
#include <QtEndian>

#include <algorithm>
#include <cstring>
#include <unistd.h>

namespace {

constexpr int zipEndSize = 22;
constexpr int zip64LocatorSize = 20;
constexpr int zip64EndSize = 56;
// The tail is held in memory for restoring, and this limit also keeps its size within an int.
constexpr int largestZipTail = 1 << 30;
constexpr qint64 sectorSize = 512;

// Does not check bounds: the caller must know that the whole number lies within `bytes`.
template <typename Number>
Number zipField(const QByteArray& bytes, qint64 position) {
    return qFromLittleEndian<Number>(bytes.constData() + position);
}

// Of the directory record at `position`; 0 when no whole one is there.
int zipRecordSize(const QByteArray& bytes, int position) {
    constexpr int fixedSize = 46;
    const int left = bytes.size() - position;
    const char* record = bytes.constData() + position;
    // The length is tested first, so that neither the signature nor the lengths are read past the
    // end.
    if (left < fixedSize || std::memcmp(record, "PK\1\2", 4) != 0)
        return 0;
    quint16 lengths[3]; // of name, extra field and comment
    // Three neighbouring numbers at 28, 30 and 32. A name of 8 bytes without extra field and
    // comment makes a record of 54.
    qFromLittleEndian<quint16>(record + 28, 3, lengths);
    const int size = fixedSize + lengths[0] + lengths[1] + lengths[2];
    return size <= left ? size : 0;
}

// For zip64 the values come from its own end record, and `position` is the start of that one, not
// of the short record behind it.
struct ZipEnd {
    quint64 position; // in the file, where the directory ends
    quint64 count;
    quint64 directorySize;
    quint64 directoryOffset;
};

std::optional<ZipEnd> readZipEnd(QFile& file) {
    // The end record may be followed by a comment of up to 65535 bytes and preceded by the zip64
    // locator, so the last 65577 bytes are enough. A shorter file is read from its start.
    const qint64 start = std::max(file.size() - (zip64LocatorSize + zipEndSize + 0xFFFF), 0LL);
    const QByteArray bytes = file.seek(start) ? file.readAll() : QByteArray();
    // The search runs backwards from the last place where a whole end record fits, so its fields
    // can be read without further checks.
    const int end =
        bytes.size() < zipEndSize ? -1 : bytes.lastIndexOf("PK\5\6", bytes.size() - zipEndSize);
    if (end < 0 || zipField<quint32>(bytes, end + 4) != 0) // one of several volumes
        return {};
    const int locator = end - zip64LocatorSize;
    if (locator < 0 || bytes.mid(locator, 4) != "PK\6\7")
        return ZipEnd{quint64(start + end), zipField<quint16>(bytes, end + 10),
                      zipField<quint32>(bytes, end + 12), zipField<quint32>(bytes, end + 16)};
    const qint64 position = zipField<qint64>(bytes, locator + 8);
    // A position that leads nowhere gives too short a record or a wrong signature, and the archive
    // is refused.
    const QByteArray record = file.seek(position) ? file.read(zip64EndSize) : QByteArray();
    if (record.size() < zip64EndSize || !record.startsWith("PK\6\6"))
        return {};
    return ZipEnd{quint64(position), zipField<quint64>(record, 32), zipField<quint64>(record, 40),
                  zipField<quint64>(record, 48)};
}

} // namespace

qint64 sizeBeforeArchive(QFile& file) {
    const std::optional<ZipEnd> end = readZipEnd(file);
    // With 1000 bytes in front, 300 of entries and a directory of 60, the directory ends at 1360,
    // and 1360 - 60 - 300 gives 1000.
    return end ? end->position - end->directorySize - end->directoryOffset : 0;
}

ArchiveAppend::~ArchiveAppend() {
    // From here on `write` gathers bytes in memory, so the records that zipClose puts out do not
    // reach the file.
    m_newTail.emplace();
    if (m_zip)
        zipClose(m_zip, "");
    // The old tail must be on the disk before the file is cut, because cutting removes the moved
    // directory that readers would find until then.
    if (m_isChanged && !(writeAt(m_entryStart, m_oldTail) && waitForDisk() &&
                         m_file.resize(m_entryStart + m_oldTail.size())))
        qCCritical(FRAMEWORK_FILE)
            << Q_FUNC_INFO << "Unable to restore:" << m_file.fileName() << m_file.errorString();
}

// minizip takes this for a new archive, whose first entry happens to begin after the old ones.
zipFile ArchiveAppend::open() {
    // Unbuffered, so that written bytes are with the system when `waitForDisk` asks for them to be
    // stored.
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered) || !readDirectory())
        return nullptr;
    zlib_filefunc64_def functions{};
    // The callbacks reach this object through the pointer, so it must stay in place while minizip
    // has the archive open.
    functions.opaque = this;
    functions.zopen64_file = [](void* self, const void*, int) { return self; };
    functions.zwrite_file = [](void* self, void*, const void* bytes, uLong count) -> uLong {
        const auto piece = QByteArray::fromRawData(static_cast<const char*>(bytes), count);
        return static_cast<ArchiveAppend*>(self)->write(piece) ? count : 0;
    };
    functions.ztell64_file = [](void* self, void*) -> ZPOS64_T {
        // Offsets in a zip count from the start of the archive, so minizip must not see the bytes
        // in front of it. With 1000 of them, position 1300 is reported as 300.
        const auto* append = static_cast<ArchiveAppend*>(self);
        return append->m_position - append->m_stubSize;
    };
    functions.zseek64_file = [](void* self, void*, ZPOS64_T offset, int origin) -> long {
        auto* append = static_cast<ArchiveAppend*>(self);
        if (origin != ZLIB_FILEFUNC_SEEK_SET)
            return -1;
        // Just notes the position; `writeAt` does the seeking. minizip goes back like this to
        // complete the header of an entry.
        append->m_position = append->m_stubSize + offset;
        return 0;
    };
    functions.zclose_file = [](void*, void*) { return 0; };
    functions.zerror_file = [](void*, void*) { return 0; };
    return m_zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &functions);
}

bool ArchiveAppend::commit() {
    m_newTail.emplace();
    // The handle is given up even on failure, so the destructor does not close it again.
    if (zipClose(std::exchange(m_zip, nullptr), "") != ZIP_OK)
        return false;
    // Gathered bytes do not move `m_position`, so this is still the end of the entry.
    const qint64 start = m_position;
    // minizip knows of the new entry alone, so its first record is the one needed. Its own end
    // records are dropped.
    const QByteArray record = m_newTail->left(zipRecordSize(*m_newTail, 0));
    const qint64 end = start + m_directory.size() + record.size();
    m_newTail.reset();
    // The new end must be on the disk before the file is cut behind it, since the cut removes the
    // moved directory and its end.
    if (record.isEmpty() || !write(m_directory) ||
        !write(record + endRecords(start, end, m_count + 1)) || !waitForDisk() ||
        !m_file.resize(m_position))
        return false;
    m_isChanged = false;
    return true;
}

bool ArchiveAppend::readDirectory() {
    const std::optional<ZipEnd> end = readZipEnd(m_file);
    // The numbers are unsigned, so the first comparison has to rule out a difference that wraps
    // around in the second.
    if (!end || end->directorySize > end->position ||
        end->directoryOffset > end->position - end->directorySize)
        return false;
    m_position = m_directoryStart = m_entryStart = end->position - end->directorySize;
    m_stubSize = m_entryStart - end->directoryOffset;
    const qint64 tailSize = m_file.size() - m_entryStart;
    if (tailSize > largestZipTail || !m_file.seek(m_entryStart))
        return false;
    m_oldTail = m_file.read(tailSize);
    int size = 0;
    // Counts the records themselves. The signature of the end record gives size 0 and stops the
    // loop.
    for (; const int record = zipRecordSize(m_oldTail, size); ++m_count)
        size += record;
    // Shares the memory of `m_oldTail`, which must stay unchanged as long as the directory is
    // used.
    m_directory = QByteArray::fromRawData(m_oldTail.constData(), size);
    // Some writers let the count wrap around.
    return m_oldTail.size() == tailSize && quint16(m_count) == quint16(end->count);
}

bool ArchiveAppend::writeAt(qint64 position, const QByteArray& bytes) {
    // Set before writing, because a write that fails may still have changed part of the file.
    m_isChanged = true;
    return m_file.seek(position) && m_file.write(bytes) == bytes.size();
}

bool ArchiveAppend::write(const QByteArray& bytes) {
    if (m_newTail) {
        // Copies the bytes, as the buffer from minizip is valid only during the call.
        m_newTail->append(bytes.constData(), bytes.size());
        return true;
    }
    const qint64 end = m_position + bytes.size();
    // The first entry byte would already fall on the old directory, so the directory moves before
    // anything is overwritten.
    if ((end > m_directoryStart && !moveDirectoryBeyond(end)) || !writeAt(m_position, bytes))
        return false;
    m_position = end;
    return true;
}

bool ArchiveAppend::waitForDisk() {
    // fdatasync also stores a changed file size, without which appended bytes could not be read
    // after a crash.
    return m_isNew || ::fdatasync(m_file.handle()) == 0;
}

// Where a file system has no holes, the file grows bit by bit, and a crash can stop that. Readers
// look for the end of an archive in the last 64 KB, so there is always one, and it still leads to
// the directory where it is.
bool ArchiveAppend::growTo(qint64 position) {
    constexpr qint64 step = 1 << 15;
    for (qint64 at = m_file.size(); at < position;) {
        // Advances by at most 32 KB and starts each end record on a sector boundary: from 100000
        // the next one is at 132608. The record has 98 bytes at most, so it stays within a sector.
        at = std::min((at + step) / sectorSize * sectorSize, position);
        if (!writeAt(at, endRecords(m_directoryStart, at, m_count)))
            return false;
    }
    return waitForDisk();
}

// A long write can be cut short, one within a sector cannot. So the file first gets its new end,
// which is pointed at the copy of the directory once that is whole.
bool ArchiveAppend::moveDirectoryBeyond(qint64 position) {
    const qint64 expected = m_entrySize + m_entrySize / 64; // deflating can add a little
    // Space grows with what is already written, so moves become rarer; it is at least 64 KB and at
    // most 64 MB per move.
    const qint64 room =
        std::clamp(std::max(position - m_entryStart, expected), 1LL << 16, 1LL << 26);
    // Starts behind the present end of the file, so the copy cannot touch the directory in use.
    // The directory size is added for the one that `commit` writes behind the entry.
    const qint64 earliest = std::max(position, m_file.size()) + room + m_directory.size();
    const qint64 end = (earliest + m_directory.size()) / sectorSize * sectorSize;
    const qint64 start = end - m_directory.size();
    // Without the wait after the copy, the end could point to an incomplete directory; without the
    // last wait, entry data could overwrite the old directory while the end on the disk still
    // points there.
    if (!growTo(end) || !writeAt(start, m_directory) || !waitForDisk() ||
        !writeAt(end, endRecords(start, end, m_count)) || !waitForDisk())
        return false;
    m_directoryStart = start;
    return true;
}

// What closes an archive at `position`. Its length does not depend on `directoryStart`.
QByteArray ArchiveAppend::endRecords(qint64 directoryStart, qint64 position, qint64 count) const {
    // While the file grows, this includes the gap behind the directory, so the end position minus
    // the size still leads to its start.
    const qint64 size = position - directoryStart;
    const qint64 offset = directoryStart - m_stubSize;
    constexpr qint64 most16 = 0xFFFF;
    constexpr qint64 most32 = 0xFFFFFFFF;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    // Sizes and offsets cannot exceed `position`, so testing that covers them. As `directoryStart`
    // plays no part, a later record at the same place overwrites the earlier one exactly.
    if (count >= most16 || position >= most32) {
        constexpr quint16 version = 45;
        // The stored size leaves out the signature and the size field itself, which take 12 bytes.
        out << quint32(0x06064b50) << qint64(zip64EndSize - 12) << version << version << quint32(0)
            << quint32(0) << count << count << size << offset;
        out << quint32(0x07064b50) << quint32(0) << position << quint32(1);
    }
    // A count of 70000 is stored as 65535, which sends readers to the zip64 record.
    const quint16 shortCount = std::min(count, most16);
    out << quint32(0x06054b50) << quint16(0) << quint16(0) << shortCount << shortCount
        << quint32(std::min(size, most32)) << quint32(std::min(offset, most32)) << quint16(0);
    return bytes;
}

#pragma once

#include <QFile>

#include <optional>
#include <zip.h>

// The size of what precedes an archive in its file, and is not counted in the archive's offsets.
qint64 sizeBeforeArchive(QFile& file);

// Adds one entry to a zip archive in place, so that the file is a whole archive whenever the
// process may die: the old one until commit() cuts the file to its new length.
//
// The entry goes where the directory (the list of entries) is. Readers find that from the end of
// the file, so a copy of it is kept there, ahead of all that is written. A crash leaves unused
// bytes before the copy.
class ArchiveAppend {
public:
    // Each step that the next one builds on waits for the disk, so that a power cut too leaves a
    // whole archive. That takes far longer than adding a small file: `isNew` leaves it out, for an
    // archive that holds nothing yet that was safe before.
    ArchiveAppend(const QString& path, qint64 entrySize, bool isNew)
        : m_file(path), m_entrySize(entrySize), m_isNew(isNew) {}
    // Without a commit, puts the file back as it was.
    ~ArchiveAppend();

    // The handle to write and close one entry with; null when the file is no archive to write to.
    zipFile open();
    bool commit();

private:
    bool readDirectory();
    bool writeAt(qint64 position, const QByteArray& bytes);
    bool write(const QByteArray& bytes);
    bool waitForDisk();
    bool growTo(qint64 position);
    bool moveDirectoryBeyond(qint64 position);
    QByteArray endRecords(qint64 directoryStart, qint64 position, qint64 count) const;

    QFile m_file;
    qint64 m_entrySize; // before it is compressed
    bool m_isNew;
    qint64 m_stubSize = 0; // of what precedes the archive, and is not counted in its offsets
    qint64 m_entryStart = 0;
    QByteArray m_oldTail;   // the file from m_entryStart on
    QByteArray m_directory; // the records of the old entries, within m_oldTail
    qint64 m_count = 0;
    qint64 m_directoryStart = 0; // of the copy that readers find
    qint64 m_position = 0;
    bool m_isChanged = false;
    zipFile m_zip = nullptr;
    std::optional<QByteArray> m_newTail; // once set, takes what minizip writes
};

#pragma once

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QLoggingCategory>
#include <QSet>

#include <functional>
#include <map>
#include <optional>

struct ZipEntry {
    QString name; // cut at 1024 bytes; a folder's ends in '/'
    qint64 size = 0;
    qint64 compressedSize = 0;
    QDateTime lastModified; // local time; invalid when the stored one is no date
    ulong crc = 0;
    bool isPrivate = false; // its mode lets nobody but the owner read it

    bool isFolder() const { return name.endsWith('/'); }
};

class LargeEntry;

// Reads a zip archive, one current entry at a time.
//
// An entry reaches its file only whole and with the right checksum: otherwise the old file stays.
class UnZipFile {
public:
    // Told how many bytes are done, before each further piece.
    using Progress = std::function<void(qint64 done)>;

    // Writes its failures to `log`.
    explicit UnZipFile(const QLoggingCategory& log = *QLoggingCategory::defaultCategory());
    ~UnZipFile();
    Q_DISABLE_COPY_MOVE(UnZipFile)

    bool open(const QString& path);
    void close();
    bool isOpen() const { return m_handle || m_isEmpty; }

    bool gotoFirstFile();
    bool gotoNextFile();
    // Whether moving on failed because the list of entries is broken, not at its end.
    bool isDamaged() const { return m_isDamaged; }
    // `caseSensitivity` is minizip's code: 2 ignores the case of ASCII letters, 0 and 1 don't.
    bool locateFile(const QString& name, int caseSensitivity = 0);
    QStringList entryList();

    ZipEntry currentEntry() const;
    QString currentFileName() const { return currentEntry().name; }
    QDateTime currentFileDateTime() const { return currentEntry().lastModified; }

    // Null when the entry is damaged or too large for memory.
    QByteArray readCurrentFile();
    // 0, or minizip's code of the failure: -1 when the file could not be written.
    int extractCurrentFile(const QString& outputPath, const QDateTime& time,
                           const Progress& progress);
    bool extractCurrentFile(const QString& outputPath);
    bool extractFile(const QString& name, int caseSensitivity, const QString& outputPath);
    // Unpacks nothing if the disk has no room for all. Goes on after an entry that fails or would
    // leave the folder, and answers false then.
    bool extractAll(const QDir& folder);

    // The first entry that would not fit on the disk of `folder` after those before it, or none.
    // `pathOf` tells where an entry goes, and is empty for one that is not unpacked. What is
    // replaced there makes room.
    std::optional<ZipEntry> firstWithoutRoom(const QString& folder,
                                             const std::function<QString(const ZipEntry&)>& pathOf);

    // The cleaned name; none when it leads out of the folder it is unpacked in.
    static std::optional<QString> containedName(const QString& name);

private:
    struct Position {
        quint64 offset;
        quint64 number;
    };

    // What minizip cannot read: null when the current entry, with these sizes, is none of those.
    std::unique_ptr<LargeEntry> largeEntry(quint64 size, quint64 compressedSize) const;
    // Notes that the current entry has these bytes of the archive. False if another one has some of
    // them: thousands of entries that share one body would fill any disk.
    bool claimBytes(quint64 start, quint64 size);
    int decompressCurrentFile(const std::function<bool(const char*, int)>& consume);
    bool putInPlace(const QString& path, const std::function<bool()>& put);
    // Logs it if not. A negative `room` is unknown.
    bool fits(const ZipEntry& entry, qint64 room, const QString& path) const;
    bool moved(int result, const char* call);

    const QLoggingCategory& m_log;
    void* m_handle = nullptr;
    bool m_isLarge = false; // from 4 GB on
    mutable QFile m_file;   // the same archive, for large entries
    mutable qint64 m_archiveStart = 0;
    bool m_isEmpty = false; // an archive without entries, which minizip takes for none
    bool m_isDamaged = false;
    mutable bool m_hasGuessed = false;    // in which code page a name is, and said so
    QHash<QString, Position> m_positions; // filled by the first look-up
    struct Claim {
        quint64 end;
        quint64 entry; // the position of its record
    };
    std::map<quint64, Claim> m_claims; // by their start, of the entries unpacked so far
    QSet<QString> m_databases;         // whose journals have been unpacked

    // Neighbouring entries mostly have the same time, and converting a local one is slow.
    mutable ulong m_lastStamp = 0;
    mutable QDateTime m_lastTime;
};

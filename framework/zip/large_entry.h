#pragma once

#include <QFile>

#include <functional>
#include <optional>

// An entry of a zip archive whose sizes or place may need 64 bits, for minizip reads only 32 of
// them: those of files or archives from 4 GB on.
class LargeEntry {
public:
    // Of the directory record at that position of the archive.
    static std::optional<LargeEntry> read(QFile& archive, qint64 recordPosition);

    quint64 size() const { return m_size; }
    quint64 compressedSize() const { return m_compressedSize; }
    quint64 offset() const { return m_offset; }

    // Hands out the content piece by piece. 0, or minizip's code of the failure: -1 when `consume`
    // refuses a piece. `archiveStart` is the size of what precedes the archive in its file.
    int decompress(QFile& archive, qint64 archiveStart,
                   const std::function<bool(const char*, int)>& consume) const;

private:
    quint16 m_method = 0;
    quint32 m_crc = 0;
    quint64 m_compressedSize = 0;
    quint64 m_size = 0;
    quint64 m_offset = 0; // of its local header
};

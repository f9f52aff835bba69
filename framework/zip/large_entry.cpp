/*
 * Reads an entry's directory record with its 64-bit numbers, and unpacks the entry without
 * minizip. LargeEntry::read() takes method, checksum, sizes and offset from the record;
 * decompress() finds the data behind the local header, passes it through an Inflater to the
 * caller's function, and compares size and checksum with the record at the end. Both move the
 * position of the QFile they are given.
 */
#include "framework/zip/large_entry.h"

#include <QtEndian>

#include <unzip.h>

#include <vector>

namespace {

constexpr int pieceSize = 1 << 16;

template <typename Number>
Number numberAt(const QByteArray& bytes, int position) {
    return qFromLittleEndian<Number>(bytes.constData() + position);
}

// All the bytes or none: a record cut off by the file's end comes back empty, and so fails the
// check of its signature. Afterwards the file stands right behind the bytes, which decompress()
// builds on.
QByteArray bytesAt(QFile& file, quint64 position, int count) {
    const bool isInside = position <= quint64(file.size()) && file.seek(position);
    const QByteArray bytes = isInside ? file.read(count) : QByteArray();
    return bytes.size() == count ? bytes : QByteArray();
}

// Of the extra field, whose blocks have a number and a length each.
QByteArray blockOf64Bits(const QByteArray& extra) {
    for (int position = 0; position + 4 <= extra.size();) {
        const int size = numberAt<quint16>(extra, position + 2);
        if (numberAt<quint16>(extra, position) == 1)
            return extra.mid(position + 4, size);
        position += 4 + size;
    }
    return {};
}

// Raw deflate data, and plain data as well.
class Inflater {
public:
    explicit Inflater(bool isDeflated) : m_isDeflated(isDeflated), m_output(pieceSize) {
        // Negative window bits tell zlib that the data has no header or checksum of its own.
        m_isReady = !isDeflated || inflateInit2(&m_stream, -MAX_WBITS) == Z_OK;
    }
    ~Inflater() {
        if (m_isDeflated && m_isReady)
            inflateEnd(&m_stream);
    }
    Q_DISABLE_COPY_MOVE(Inflater)

    // Z_OK, or Z_STREAM_END after the last piece.
    int decompress(const QByteArray& input, const std::function<bool(const char*, int)>& consume) {
        if (!m_isDeflated)
            return consume(input.constData(), input.size()) ? Z_OK : Z_ERRNO;
        if (!m_isReady)
            return Z_MEM_ERROR;
        m_stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.constData()));
        m_stream.avail_in = input.size();
        int result = Z_OK;
        // A full output buffer may mean that zlib holds more, so it is asked again without new
        // input. If a piece gave exactly 65,536 bytes, the second call yields nothing and
        // Z_BUF_ERROR, which is no failure here.
        do {
            m_stream.next_out = reinterpret_cast<Bytef*>(m_output.data());
            m_stream.avail_out = m_output.size();
            result = inflate(&m_stream, Z_NO_FLUSH);
            const int count = m_output.size() - m_stream.avail_out;
            if (count > 0 && !consume(m_output.data(), count))
                return Z_ERRNO;
        } while (result == Z_OK && m_stream.avail_out == 0);
        return result == Z_BUF_ERROR ? Z_OK : result; // there was no more input
    }

private:
    bool m_isDeflated;
    bool m_isReady;
    z_stream m_stream{};
    std::vector<char> m_output;
};

} // namespace

std::optional<LargeEntry> LargeEntry::read(QFile& archive, qint64 recordPosition) {
    constexpr int fixedSize = 46;
    constexpr quint32 isElsewhere = 0xFFFFFFFF;
    const QByteArray record = bytesAt(archive, recordPosition, fixedSize);
    if (!record.startsWith("PK\1\2"))
        return {};
    const int nameLength = numberAt<quint16>(record, 28);
    const QByteArray wide = blockOf64Bits(
        bytesAt(archive, recordPosition + fixedSize + nameLength, numberAt<quint16>(record, 30)));
    int next = 0;
    bool isWhole = true;
    // The block has 64 bits only for those fields whose 32 bits are all ones, without gaps. With a
    // size of 5 and the other two elsewhere, its bytes 0 to 7 are the compressed size and 8 to 15
    // the offset. So the calls below must keep their order. A block that is too short makes the
    // whole record invalid.
    const auto number = [&](int position) -> quint64 {
        const quint32 narrow = numberAt<quint32>(record, position);
        if (narrow != isElsewhere || wide.isEmpty())
            return narrow;
        isWhole = isWhole && next + 8 <= wide.size();
        return isWhole ? numberAt<quint64>(wide, std::exchange(next, next + 8)) : 0;
    };

    LargeEntry entry;
    entry.m_method = numberAt<quint16>(record, 10);
    entry.m_crc = numberAt<quint32>(record, 16);
    entry.m_size = number(24); // in the order of the block
    entry.m_compressedSize = number(20);
    entry.m_offset = number(42);
    return isWhole ? std::optional(entry) : std::nullopt;
}

int LargeEntry::decompress(QFile& archive, qint64 archiveStart,
                           const std::function<bool(const char*, int)>& consume) const {
    constexpr int fixedSize = 30;
    const QByteArray header = bytesAt(archive, archiveStart + m_offset, fixedSize);
    const bool isDeflated = m_method == Z_DEFLATED;
    // The lengths of name and extra field come from the local header, as they may differ from
    // those in the directory. The file stands behind the 30 fixed bytes here.
    if (!header.startsWith("PK\3\4") || (m_method != 0 && !isDeflated) ||
        !archive.seek(archive.pos() + numberAt<quint16>(header, 26) +
                      numberAt<quint16>(header, 28)))
        return UNZ_BADZIPFILE;

    Inflater inflater(isDeflated);
    quint64 done = 0;
    uLong crc = crc32(0, nullptr, 0);
    int result = Z_OK;
    for (quint64 left = m_compressedSize; left > 0 && result == Z_OK;) {
        const QByteArray input = archive.read(std::min<quint64>(left, pieceSize));
        if (input.isEmpty())
            return UNZ_BADZIPFILE;
        left -= input.size();
        result = inflater.decompress(input, [&](const char* piece, int count) {
            done += count;
            crc = crc32(crc, reinterpret_cast<const Bytef*>(piece), count);
            // A piece that exceeds the noted size is counted but not handed out. That is how the
            // code below tells a damaged entry from a refusal by `consume`.
            return done <= m_size && consume(piece, count);
        });
    }
    if (result != Z_OK && result != Z_STREAM_END)
        return done > m_size ? UNZ_BADZIPFILE : result;
    return done != m_size ? UNZ_BADZIPFILE : crc != m_crc ? UNZ_CRCERROR : UNZ_OK;
}

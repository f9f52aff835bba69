/*
 * Inflates gzip data through a 64 KiB buffer and hands each filling to a callback. m_state carries
 * zlib's result from one read() to the next, so a stream may arrive in parts. unpack() goes
 * through the data twice, first to measure, then to keep it.
 */
#include "utility_qt/gzip_reader.h"

#include <utility>
#include <zlib.h>

// Adding 16 to the window bits makes zlib expect a gzip header and trailer.
GzipReader::GzipReader()
    : m_stream(std::make_unique<z_stream>()),
      m_state(inflateInit2(m_stream.get(), MAX_WBITS + 16)) {}

GzipReader::~GzipReader() {
    inflateEnd(m_stream.get());
}

qint64 GzipReader::unpackedSize(const QByteArray& packed, qint64 most) {
    qint64 size = 0;
    GzipReader().read(packed,
                      [&](const QByteArray& piece) { return (size += piece.size()) <= most; });
    return size;
}

GzipReader::Outcome GzipReader::unpack(QByteArray& bytes, qint64 most) {
    // Leaves `bytes` empty, which it remains when the outcome is TooLarge or Damaged.
    const QByteArray packed = std::exchange(bytes, {});
    qint64 size = 0;
    GzipReader measuring;
    measuring.read(packed, [&](const QByteArray& piece) { return (size += piece.size()) <= most; });
    if (size > most)
        return Outcome::TooLarge;
    if (!measuring.isComplete())
        return Outcome::Damaged;
    bytes.reserve(static_cast<int>(size));
    GzipReader().read(packed, [&](const QByteArray& piece) {
        // Copies the piece, since it only points into the buffer that read() fills again.
        bytes.append(piece.constData(), piece.size());
        return true;
    });
    return Outcome::Whole;
}

void GzipReader::read(const QByteArray& packed,
                      const std::function<bool(const QByteArray&)>& take) {
    m_stream->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.constData()));
    m_stream->avail_in = packed.size();
    char piece[1 << 16];
    while (m_state == Z_OK) {
        m_stream->next_out = reinterpret_cast<Bytef*>(piece);
        m_stream->avail_out = sizeof piece;
        const int state = inflate(m_stream.get(), Z_NO_FLUSH);
        if (state == Z_BUF_ERROR) // it needs the next bytes
            return;
        // Any state but Z_OK also turns later calls into no-ops, so Z_BUF_ERROR must not be
        // stored.
        m_state = state;
        const int size = int(sizeof piece - m_stream->avail_out);
        if (size > 0 && !take(QByteArray::fromRawData(piece, size)))
            return;
    }
}

bool GzipReader::isComplete() const {
    return m_state == Z_STREAM_END;
}

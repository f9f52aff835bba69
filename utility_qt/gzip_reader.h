#pragma once

#include <QByteArray>

#include <functional>
#include <memory>

struct z_stream_s;

// A gzip reader inflates one stream piece by piece, so that its user can stop at any size. Left to
// itself, Qt asks servers for gzip and inflates any amount of it before it tells anybody.
class GzipReader {
public:
    enum class Outcome { Whole, TooLarge, Damaged };

    // Puts what a whole stream stands for in its place, up to `most` bytes. It is measured first,
    // so that a few bytes which stand for gigabytes take no memory.
    static Outcome unpack(QByteArray& bytes, qint64 most);
    // How many bytes a stream stands for. Beyond `most` it isn't read on.
    static qint64 unpackedSize(const QByteArray& packed, qint64 most);

    GzipReader();
    ~GzipReader();

    // Gives `take` what the next bytes of the stream stand for, while that returns true. A piece is
    // valid only during the call. What follows the stream's end, or damage, is ignored.
    void read(const QByteArray& packed, const std::function<bool(const QByteArray&)>& take);

    // Whether the stream has come to its end, with the right checksum.
    bool isComplete() const;

private:
    const std::unique_ptr<z_stream_s> m_stream;
    int m_state;
};

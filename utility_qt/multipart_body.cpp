/*
 * Strings texts and files together into one body without loading the files into memory. Each
 * stretch is a piece with its device, its range there and its start in the body, and readData
 * finds the pieces that a read touches. Parts stand in the order of the calls, and finish() adds
 * the closing boundary.
 */
#include "utility_qt/multipart_body.h"

#include <QBuffer>
#include <QRandomGenerator>

namespace {

// As browsers do it, so that no name can end its quotes or its header.
QString escapedForHeader(QString text) {
    return text.replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A");
}

} // namespace

MultipartBody::MultipartBody(const QString& boundary) : m_boundary(boundary) {
    open(ReadOnly | Unbuffered); // so that pos() is where readData must read
}

// Nobody can guess it, and so no value can hold it.
QString MultipartBody::newBoundary() {
    return QString(27, '-') + QString::number(QRandomGenerator::system()->generate64());
}

void MultipartBody::addField(const QString& name, const QString& value) {
    append(disposition(name) + "\r\n\r\n" + value + "\r\n");
}

void MultipartBody::addFile(const QString& name, const QString& fileName, const QString& type,
                            std::shared_ptr<QIODevice> content, qint64 offset, qint64 size) {
    append(disposition(name) + "; filename=\"" + escapedForHeader(fileName) +
           "\"\r\nContent-Type: " + escapedForHeader(type) + "\r\n\r\n");
    appendDevice(std::move(content), offset, size);
    append("\r\n");
}

void MultipartBody::finish() {
    append("--" + m_boundary + "--\r\n");
}

std::shared_ptr<QIODevice> MultipartBody::deviceOf(const QByteArray& bytes) {
    const auto buffer = std::make_shared<QBuffer>();
    buffer->setData(bytes);
    buffer->open(ReadOnly);
    return buffer;
}

QString MultipartBody::disposition(const QString& name) const {
    return "--" + m_boundary + "\r\nContent-Disposition: form-data; name=\"" +
           escapedForHeader(name) + '"';
}

void MultipartBody::appendDevice(std::shared_ptr<QIODevice> device, qint64 offset, qint64 size) {
    // Of 100 bytes, an offset of 90 and a size of 50 leave 10. The range is fixed here, so size()
    // is known before a file is read.
    offset = std::clamp<qint64>(offset, 0, device->size());
    const qint64 rest = device->size() - offset;
    size = size == -1 ? rest : std::clamp<qint64>(size, 0, rest);
    m_pieces.push_back({std::move(device), offset, size, m_size});
    m_size += size;
}

qint64 MultipartBody::readData(char* data, qint64 maximum) {
    qint64 done = 0;
    for (const Piece& piece : m_pieces) {
        // With pieces of 10 and 20 bytes, a read of 10 at position 5 takes 5 from the first
        // (`within` is 5) and 5 from the second (`within` is 0).
        const qint64 within = pos() + done - piece.start;
        const qint64 count = std::min(piece.size - within, maximum - done);
        if (count <= 0)
            continue;
        // A short read has to fail as well, or all that follows would move up against the length
        // that size() gives.
        if (!piece.device->seek(piece.offset + within) ||
            piece.device->read(data + done, count) != count) {
            emit readFailed();
            return -1;
        }
        done += count;
    }
    emit readProgress(double(pos() + done) / m_size);
    return done;
}

/*
 * Hands out lines from a byte buffer by moving `m_start` on, and cuts off the used front when
 * bytes are appended, so that taking a line need not shift the rest.
 */
#include "utility_qt/line_buffer.h"

#include <QIODevice>

#include <algorithm>

QByteArray LineBuffer::next(QIODevice& device) {
    const QByteArray line = next();
    if (!line.isEmpty() || device.bytesAvailable() <= 0)
        return line;
    append(device.readAll());
    return next();
}

QByteArray LineBuffer::next() {
    const int left = m_bytes.size() - m_start;
    const int lineFeed = m_bytes.indexOf('\n', m_start);
    int size = 0;
    if (lineFeed >= 0)
        size = lineFeed + 1 - m_start;
    else if (m_isEnded || left >= m_longest)
        size = left;
    // With a `longest` of 4, "abcdef\n" comes as "abcd" and then "ef\n".
    size = std::min(size, m_longest);
    QByteArray line = m_bytes.mid(m_start, size);
    m_start += size;
    if (m_start == m_bytes.size())
        clear();
    return line.replace("\r\n", "\n");
}

void LineBuffer::append(const QByteArray& bytes) {
    m_bytes.remove(0, m_start);
    m_start = 0;
    // After endLine(), "ab" and a later "cd" must stay two lines, so the missing line feed goes
    // between them.
    if (m_isEnded && !bytes.isEmpty() && !m_bytes.endsWith('\n'))
        m_bytes += '\n';
    m_isEnded = false;
    m_bytes += bytes;
}

void LineBuffer::dropUnfinishedLine() {
    m_bytes.truncate(std::max(m_bytes.lastIndexOf('\n') + 1, m_start));
}

void LineBuffer::clear() {
    m_bytes.clear();
    m_start = 0;
    m_isEnded = false;
}

QByteArray LineBuffer::takeAll() {
    const QByteArray bytes = m_bytes.mid(m_start);
    clear();
    return bytes;
}

#pragma once

#include <QByteArray>

class QIODevice;

// Cuts what a socket or a port has sent into lines.
class LineBuffer {
public:
    // A line of more than `longest` bytes, which may be one without any end, comes in pieces.
    explicit LineBuffer(int longest) : m_longest(longest) {}

    // The next line, with "\n" as its end; empty if none is complete. It reads from `device` only
    // once it has no line left, so that the device's own limit bounds what waits here.
    QByteArray next(QIODevice& device);
    QByteArray next();

    void append(const QByteArray& bytes);
    // No more belongs to the last line, which may lack its line feed.
    void endLine() { m_isEnded = !m_bytes.isEmpty(); }
    void dropUnfinishedLine();
    void clear();
    bool isEmpty() const { return m_bytes.isEmpty(); }
    // All that is left.
    QByteArray takeAll();

private:
    int m_longest;
    QByteArray m_bytes;
    int m_start = 0; // of the next line
    bool m_isEnded = false;
};

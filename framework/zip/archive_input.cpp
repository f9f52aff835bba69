/*
 * Gives minizip a read-only stream over a QFile, with two pieces of 32 KiB in memory. minizip
 * calls the functions of the table, which turn its untyped stream pointer back into an
 * ArchiveInput. A seek only moves a number; the disk is read in load(), when a read finds its
 * position in neither piece.
 */
#include "framework/zip/archive_input.h"

#include <QFile>

#include <algorithm>
#include <array>
#include <memory>

namespace {

class ArchiveInput {
public:
    explicit ArchiveInput(const QString& path) : m_file(path) {}

    bool open() { return m_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered); }
    bool hasFailed() const { return m_file.error() != QFile::NoError; }
    quint64 position() const { return m_position; }

    // The offset is unsigned, so one that is meant as negative wraps round to the right sum.
    // Nothing is checked here: a read from beyond the file's end yields no bytes.
    void seek(quint64 offset, int origin) {
        if (origin == ZLIB_FILEFUNC_SEEK_END)
            m_position = m_file.size() + offset;
        else
            m_position = origin == ZLIB_FILEFUNC_SEEK_CUR ? m_position + offset : offset;
    }

    quint64 read(char* bytes, quint64 wanted) {
        quint64 done = 0;
        while (done < wanted && load()) {
            const Piece& piece = m_pieces[m_current];
            const quint64 within = m_position - piece.start;
            const quint64 count = std::min(wanted - done, piece.size - within);
            std::copy_n(piece.bytes.data() + within, count, bytes + done);
            done += count;
            m_position += count;
        }
        return done;
    }

private:
    struct Piece {
        quint64 start = 0;
        quint64 size = 0;
        std::array<char, 1 << 15> bytes;

        bool holds(quint64 position) const { return position >= start && position - start < size; }
    };

    // Makes the current piece one that holds the position; false beyond the file's end.
    bool load() {
        if (m_pieces[m_current].holds(m_position))
            return true;
        // The piece that wasn't used last is tried and, if it doesn't hold the position either,
        // overwritten. So reads that alternate between two places keep a piece for each.
        m_current ^= 1;
        Piece& piece = m_pieces[m_current];
        if (piece.holds(m_position))
            return true;
        const bool found = m_position < quint64(m_file.size()) && m_file.seek(m_position);
        piece.start = m_position;
        // A failed read gives -1, which becomes a size of 0: such a piece holds no position.
        piece.size = found ? std::max(m_file.read(piece.bytes.data(), piece.bytes.size()), 0LL) : 0;
        return piece.size > 0;
    }

    QFile m_file;
    quint64 m_position = 0;
    Piece m_pieces[2];
    int m_current = 0;
};

ArchiveInput* archiveInputOf(void* stream) {
    return static_cast<ArchiveInput*>(stream);
}

} // namespace

zlib_filefunc64_def archiveInputFunctions() {
    zlib_filefunc64_def functions{};
    functions.zopen64_file = [](void*, const void* path, int) -> void* {
        auto input =
            std::make_unique<ArchiveInput>(QFile::decodeName(static_cast<const char*>(path)));
        // From here on the object belongs to minizip's stream, until zclose_file deletes it. Null
        // says that the file can't be opened.
        return input->open() ? input.release() : nullptr;
    };
    functions.zread_file = [](void*, void* stream, void* bytes, uLong count) -> uLong {
        return archiveInputOf(stream)->read(static_cast<char*>(bytes), count);
    };
    functions.ztell64_file = [](void*, void* stream) -> ZPOS64_T {
        return archiveInputOf(stream)->position();
    };
    functions.zseek64_file = [](void*, void* stream, ZPOS64_T offset, int origin) -> long {
        archiveInputOf(stream)->seek(offset, origin);
        return 0;
    };
    functions.zclose_file = [](void*, void* stream) {
        delete archiveInputOf(stream);
        return 0;
    };
    functions.zerror_file = [](void*, void* stream) -> int {
        return archiveInputOf(stream)->hasFailed();
    };
    return functions;
}

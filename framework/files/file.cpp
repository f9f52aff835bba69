/*
 * Wraps a QFile for scripts and turns the outcome of its calls into change signals. Reads and
 * writes end in `announceRead` or `announceMove`, which tell the new position and error. An error
 * may be QFile's own, or `m_refusal`, which hides it. `m_loss` keeps the first failed write since
 * `open`: it makes `flush` answer false, and `close` reports it, so that later writes that work
 * cannot cover it up. UTF-16 lines have a reader of their own.
 */
#include "framework/files/file.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/string_utility.h"

#include <QtEndian>

File::File(QObject* parent) : File(QString(), parent) {}

File::File(const QString& path, QObject* parent)
    : VelmoraObject(parent), m_path(FileUtility::resolvedPath(path)) {
    // `position` and `atEnd` also change when the file is opened or closed.
    connect(this, &File::openModeChanged, this, &File::positionChanged);
}

File::File(const QUrl& url, QObject* parent) : File(FileUtility::resolvedPath(url), parent) {}

File::~File() {
    // Logs a failure to write out the last bytes, which QFile's destructor would pass over in
    // silence.
    close();
}

void File::setPath(const QString& path) {
    qCDebug(FRAMEWORK_FILE) << Q_FUNC_INFO << path;
    const QString resolved = FileUtility::resolvedPath(path);
    if (resolved == m_path)
        return;
    m_path = resolved;
    emit pathChanged();
}

QUrl File::url() const {
    return FileUtility::pathUrl(path());
}

void File::setUrl(const QUrl& newUrl) {
    if (newUrl != url())
        setPath(FileUtility::resolvedPath(newUrl));
}

void File::setTextMode(bool enabled) {
    if (!m_file.isOpen() || enabled == textMode())
        return;
    m_file.setTextModeEnabled(enabled);
    emit openModeChanged();
}

void File::setPosition(qint64 position) {
    announceMove(m_file.seek(position));
}

bool File::open(int openMode) {
    if (!m_file.isOpen())
        m_file.setFileName(m_path);
    // A refusal left standing would hide QFile's error.
    m_refusal.reset();
    if (!FileUtility::openChosen(m_file, QIODevice::OpenMode(openMode))) {
        // OpenModeText by itself, 16, shares no bit with 3 | 4, and so asks neither to read nor to
        // write.
        if (m_file.error() == QFile::NoError && !m_file.isOpen())
            refuse({ErrorOpen, openMode & (OpenModeReadWrite | OpenModeAppend)
                                   ? "It is another's link, or a pipe that nobody reads."
                                   : "The mode is neither to read nor to write."});
        else
            announceError(true);
        return false;
    }
    // Only after a success: a failed `open` of a file that is open already must not forget its
    // loss or its byte order.
    m_loss.reset();
    m_swapsUtf16 = false;
    announceError(false);
    // Opening may create the file, and `exists` is announced by this signal.
    emit pathChanged();
    emit openModeChanged();
    return true;
}

void File::close() {
    if (!m_file.isOpen())
        return;
    m_refusal.reset();
    m_file.close(); // which forgets a failed `write`
    // QFile's own failure to close comes first; otherwise the noted loss is reported, if there is
    // one.
    if (m_file.error() == QFile::NoError)
        m_refusal = m_loss;
    const bool hasFailed = error() != NoError;
    if (hasFailed)
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << m_file.fileName() << errorString();
    announceError(hasFailed);
    emit openModeChanged();
}

bool File::flush() {
    return announceMove(m_file.flush() && !m_loss);
}

bool File::reset() {
    return announceMove(m_file.reset());
}

QString File::readLine() {
    if (!m_file.isOpen()) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "File not open";
        return {};
    }
    const QString line = m_textEncoding == StringUtility::Utf16
                             ? readUtf16Line()
                             : StringUtility::toString(readLineBytes(), m_textEncoding);
    announceRead();
    return line;
}

QByteArray File::readLineBytes() {
    constexpr qint64 most = 1 << 16; // as QFile takes memory for all that it may read
    QByteArray line, piece;
    do
        line += piece = m_file.readLine(most);
    while (!piece.isEmpty() && !line.endsWith('\n') &&
           line.size() < FileUtility::largestFileInMemory);
    if (textMode() && line.endsWith("\r\n")) // between two pieces
        line.remove(line.size() - 2, 1);
    return line;
}

// QFile looks for line ends byte by byte, and would find them in halves of other characters.
QString File::readUtf16Line() {
    const bool dropsReturns = textMode();
    // In text mode QFile would drop a byte 0D even where it is half of another character, such as
    // U+0D05.
    m_file.setTextModeEnabled(false);
    QString line;
    quint16 unit = 0;
    while (unit != '\n' && 2 * line.size() < FileUtility::largestFileInMemory &&
           m_file.read(reinterpret_cast<char*>(&unit), 2) == 2) {
        // At position 2 the file's first unit has just been read. A mark there is not text, but
        // sets the order for the lines that follow.
        if (m_file.pos() == 2 &&
            (unit == QChar::ByteOrderMark || unit == QChar::ByteOrderSwapped)) {
            m_swapsUtf16 = unit == QChar::ByteOrderSwapped;
            continue;
        }
        // Must come before the comparisons: a line feed in the other order arrives as 0A00 and
        // becomes 000A.
        if (m_swapsUtf16)
            unit = qbswap(unit);
        if (unit != '\r' || !dropsReturns)
            line += QChar(unit);
    }
    m_file.setTextModeEnabled(dropsReturns);
    // Without a NUL the index is -1, for which `left` gives the whole line.
    return line.left(line.indexOf(QChar::Null));
}

void File::writeLine(const QJSValue& text) {
    if (const std::optional<QString> line = StringUtility::givenText(text))
        return writeBytes(StringUtility::toStringData(*line + '\n', m_textEncoding));
    refuse({ErrorWrite, "Only texts can be written as lines."});
    noteLoss();
}

QVariant File::read(qint64 length) {
    const QByteArray bytes = m_file.read(length);
    announceRead();
    return bytes;
}

QVariant File::readAll() {
    if (m_file.isOpen() && !QFileInfo(m_file).isFile()) {
        refuse({ErrorRead, "What a device or a pipe tells may have no end."});
        return QByteArray();
    }
    // Only what lies behind the position counts, so the end of a larger file can still be read.
    if (m_file.size() - m_file.pos() > FileUtility::largestFileInMemory) {
        refuse({ErrorRead, "The file is too large to be read at once."});
        return QByteArray();
    }
    const QByteArray bytes = m_file.readAll();
    announceRead();
    return bytes;
}

void File::write(const QJSValue& data) {
    const QByteArray bytes = StringUtility::toValueData(data, m_textEncoding);
    // Null stands for a value that cannot be written. Bytes that are empty but not null write
    // nothing, without an error.
    if (!bytes.isNull())
        return writeBytes(bytes);
    refuse({ErrorWrite, "Only texts and bytes can be written."});
    noteLoss();
}

void File::writeBytes(const QByteArray& bytes) {
    m_refusal.reset();
    if (bytes.isEmpty())
        return;
    const bool isWritten = m_file.write(bytes) == bytes.size();
    if (!isWritten && m_file.error() == QFile::NoError) // when a part has found a place
        m_refusal = {ErrorWrite, "Not all could be written. The disk may be full."};
    if (!isWritten)
        noteLoss();
    announceMove(isWritten);
}

void File::refuse(const Failure& refusal) {
    m_refusal = refusal;
    announceError(true);
}

// Every failure, and that there is none any more.
void File::announceError(bool hasFailed) {
    // `exchange` returns the code announced last. A failure is thus announced even with the same
    // code, a success only where the code has changed.
    if (std::exchange(m_announcedError, error()) != error() || hasFailed)
        emit errorChanged();
}

// Callers must set `m_refusal` first, since this copies the current error.
void File::noteLoss() {
    if (!m_loss)
        m_loss = {error(), errorString()};
}

bool File::announceMove(bool succeeded) {
    if (succeeded)
        emit positionChanged();
    announceError(!succeeded);
    return succeeded;
}

void File::announceRead() {
    // An error that an earlier write left behind is no failure of this read.
    announceError(m_file.error() == QFile::ReadError);
    emit positionChanged();
}

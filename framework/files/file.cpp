#include "framework/files/file.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/string_utility.h"

#include <QtEndian>

File::File(QObject* parent) : File(QString(), parent) {}

File::File(const QString& path, QObject* parent)
    : VelmoraObject(parent), m_path(FileUtility::resolvedPath(path)) {
    connect(this, &File::openModeChanged, this, &File::positionChanged);
}

File::File(const QUrl& url, QObject* parent) : File(FileUtility::resolvedPath(url), parent) {}

File::~File() {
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
    if (!m_file.open(QIODevice::OpenMode(openMode))) {
        emit errorChanged();
        return false;
    }
    m_refusal.clear();
    m_hasLostBytes = false;
    m_swapsUtf16 = false;
    emit pathChanged();
    emit openModeChanged();
    return true;
}

void File::close() {
    if (!m_file.isOpen())
        return;
    m_file.close();
    if (m_file.error() != QFile::NoError) { // the buffer's rest was not written
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << m_file.fileName() << errorString();
        emit errorChanged();
    }
    emit openModeChanged();
}

bool File::flush() {
    return announceMove(m_file.flush() && !m_hasLostBytes);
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
                             : StringUtility::toString(m_file.readLine(), m_textEncoding);
    announceRead();
    return line;
}

// QFile looks for line ends byte by byte, and would find them in halves of other characters.
QString File::readUtf16Line() {
    const bool dropsReturns = textMode();
    m_file.setTextModeEnabled(false);
    QString line;
    quint16 unit = 0;
    while (unit != '\n' && m_file.read(reinterpret_cast<char*>(&unit), 2) == 2) {
        if (m_file.pos() == 2 &&
            (unit == QChar::ByteOrderMark || unit == QChar::ByteOrderSwapped)) {
            m_swapsUtf16 = unit == QChar::ByteOrderSwapped;
            continue;
        }
        if (m_swapsUtf16)
            unit = qbswap(unit);
        if (unit != '\r' || !dropsReturns)
            line += QChar(unit);
    }
    m_file.setTextModeEnabled(dropsReturns);
    return line.left(line.indexOf(QChar::Null));
}

void File::writeLine(const QString& text) {
    writeBytes(StringUtility::toStringData(text + '\n', m_textEncoding));
}

QVariant File::read(qint64 length) {
    const QByteArray bytes = m_file.read(length);
    announceRead();
    return bytes;
}

QVariant File::readAll() {
    const QByteArray bytes = m_file.readAll();
    announceRead();
    return bytes;
}

void File::write(const QJSValue& data) {
    const QByteArray bytes = StringUtility::toValueData(data, m_textEncoding);
    m_refusal = bytes.isNull() ? "Only texts and bytes can be written." : "";
    if (bytes.isNull()) {
        m_hasLostBytes = true;
        emit errorChanged();
    }
    writeBytes(bytes);
}

void File::writeBytes(const QByteArray& bytes) {
    if (!bytes.isEmpty() && !announceMove(m_file.write(bytes) == bytes.size()))
        m_hasLostBytes = true;
}

bool File::announceMove(bool succeeded) {
    if (succeeded)
        emit positionChanged();
    else
        emit errorChanged();
    return succeeded;
}

void File::announceRead() {
    if (m_file.error() == QFile::ReadError)
        emit errorChanged();
    emit positionChanged();
}

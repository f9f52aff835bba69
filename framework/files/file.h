#pragma once

#include "framework/base/velmora_object.h"

#include <QFile>
#include <QJSValue>
#include <QUrl>

#include <optional>

// One file, read and written piece by piece. Whatever fails emits errorChanged. Reading a file that
// is not open for it only gives a warning.
//
// `textEncoding`, one of BinaryData's TextEncoding, is that of texts which are read or written; at
// first it is UTF-8.
class File : public VelmoraObject {
    Q_OBJECT
    // May begin with a path variable when it is written. While the file is open, that stays the
    // same one: another path counts from the next `open`.
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // `path` as a URL.
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY pathChanged)
    // A sum of OpenMode; 0 while the file is closed.
    Q_PROPERTY(int openMode READ openMode NOTIFY openModeChanged)
    // Whether it is open for reading.
    Q_PROPERTY(bool isReadable READ isReadable NOTIFY openModeChanged)
    // Whether it is open for writing.
    Q_PROPERTY(bool isWritable READ isWritable NOTIFY openModeChanged)
    // Whether "\r\n" is read as "\n". `open` sets it, and it can be changed while the file is open.
    Q_PROPERTY(bool textMode READ textMode WRITE setTextMode NOTIFY openModeChanged)
    Q_PROPERTY(int textEncoding MEMBER m_textEncoding NOTIFY textEncodingChanged)
    // What failed last, as one of Error. Opening the file anew makes it `NoError`.
    Q_PROPERTY(int error READ error NOTIFY errorChanged)
    // The last failure in words; "Unknown error" also when there was none.
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)
    // Where the next byte is read or written, counted from the start of the file.
    Q_PROPERTY(qint64 position READ position WRITE setPosition NOTIFY positionChanged)
    // Whether nothing is left to read; also while the file is closed.
    Q_PROPERTY(bool atEnd READ atEnd NOTIFY positionChanged)
    // Whether there is a file or a folder at `path`.
    Q_PROPERTY(bool exists READ exists NOTIFY pathChanged)

public:
    // The enumerations have the numbers of QIODevice::OpenMode and QFileDevice::FileError.

    // Add them up, as in `File.OpenModeReadWrite | File.OpenModeText`. `OpenModeWriteOnly` by
    // itself empties the file; `OpenModeAppend` writes at its end.
    enum OpenMode {
        NotOpen = 0,
        OpenModeReadOnly = 1,
        OpenModeWriteOnly = 2,
        OpenModeReadWrite = 3,
        OpenModeAppend = 4,
        OpenModeTruncate = 8,
        OpenModeText = 16,
        OpenModeUnbuffered = 32
    };
    Q_ENUM(OpenMode)
    enum Error {
        NoError,
        ErrorRead,
        ErrorWrite,
        ErrorFatal,
        ErrorResource,
        ErrorOpen,
        ErrorAbort,
        ErrorTimeOut,
        ErrorUnspecified,
        ErrorRemove,
        ErrorRename,
        ErrorPosition,
        ErrorResize,
        ErrorPermissions,
        ErrorCopy
    };
    Q_ENUM(Error)

    explicit File(QObject* parent = nullptr);
    explicit File(const QString& path, QObject* parent = nullptr);
    explicit File(const QUrl& url, QObject* parent = nullptr);
    ~File() override;

    QString path() const { return m_path; }
    void setPath(const QString& path);
    QUrl url() const;
    void setUrl(const QUrl& url);
    int openMode() const { return m_file.openMode(); }
    bool isReadable() const { return m_file.isReadable(); }
    bool isWritable() const { return m_file.isWritable(); }
    bool textMode() const { return m_file.isTextModeEnabled(); }
    void setTextMode(bool enabled);
    int error() const { return m_refusal ? m_refusal->code : int(m_file.error()); }
    QString errorString() const { return m_refusal ? m_refusal->text : m_file.errorString(); }
    qint64 position() const { return m_file.pos(); }
    void setPosition(qint64 position);
    bool atEnd() const { return m_file.atEnd(); }
    bool exists() const { return QFile::exists(m_path); }

    // `openMode` is a sum of OpenMode; without it, the file is opened to read text. False where
    // that fails, and for a file that is open already.
    Q_INVOKABLE bool open(int openMode = OpenModeReadOnly | OpenModeText);
    // What is still to be written is written first; `error` tells whether that worked.
    Q_INVOKABLE void close();
    // Whether all that was written since the file was opened has reached it.
    Q_INVOKABLE bool flush();
    // Goes back to the start of the file.
    Q_INVOKABLE bool reset();
    // With its line feed; empty at the end of the file. One of more than 128 MB comes in parts.
    Q_INVOKABLE QString readLine();
    // Adds a line feed to the text. An object writes nothing, and is an `error`.
    Q_INVOKABLE void writeLine(const QJSValue& text);
    // At most so many bytes, as an ArrayBuffer.
    Q_INVOKABLE QVariant read(qint64 length);
    // What is left of the file, as an ArrayBuffer. More than 128 MB are an `error`: `read` those in
    // parts.
    Q_INVOKABLE QVariant readAll();
    // A string, in `textEncoding`, or an ArrayBuffer or a view of one. Anything else writes
    // nothing, and is an `error`.
    Q_INVOKABLE void write(const QJSValue& data);

signals:
    void pathChanged();
    void openModeChanged();
    void errorChanged();
    void positionChanged();
    void textEncodingChanged();

private:
    struct Failure {
        int code;
        QString text;
    };

    QByteArray readLineBytes();
    QString readUtf16Line();
    void writeBytes(const QByteArray& bytes);
    void refuse(const Failure& refusal);
    void noteLoss();
    void announceError(bool hasFailed);
    bool announceMove(bool succeeded);
    void announceRead();

    QString m_path;
    QFile m_file;
    int m_textEncoding = 0;
    std::optional<Failure> m_refusal; // in place of the file's own error
    std::optional<Failure> m_loss;    // the first since it was opened
    int m_announcedError = NoError;
    bool m_swapsUtf16 = false; // the file began with the other byte order's mark
};

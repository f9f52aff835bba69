#pragma once

#include "framework/base/velmora_object.h"

#include <QFile>
#include <QJSValue>
#include <QUrl>

// One file, read and written piece by piece. Whatever fails emits errorChanged.
class File : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY pathChanged)
    Q_PROPERTY(int openMode READ openMode NOTIFY openModeChanged)
    Q_PROPERTY(bool isReadable READ isReadable NOTIFY openModeChanged)
    Q_PROPERTY(bool isWritable READ isWritable NOTIFY openModeChanged)
    Q_PROPERTY(bool textMode READ textMode WRITE setTextMode NOTIFY openModeChanged)
    // One of BinaryData::TextEncoding.
    Q_PROPERTY(int textEncoding MEMBER m_textEncoding NOTIFY textEncodingChanged)
    Q_PROPERTY(int error READ error NOTIFY errorChanged)
    Q_PROPERTY(QString errorString READ errorString NOTIFY errorChanged)
    Q_PROPERTY(qint64 position READ position WRITE setPosition NOTIFY positionChanged)
    Q_PROPERTY(bool atEnd READ atEnd NOTIFY positionChanged)
    Q_PROPERTY(bool exists READ exists NOTIFY pathChanged)

public:
    // The numbers of QIODevice::OpenMode and QFileDevice::FileError.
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

    QString path() const { return m_file.fileName(); }
    // Refused while the file is open.
    void setPath(const QString& path);
    QUrl url() const;
    void setUrl(const QUrl& url);
    int openMode() const { return m_file.openMode(); }
    bool isReadable() const { return m_file.isReadable(); }
    bool isWritable() const { return m_file.isWritable(); }
    bool textMode() const { return m_file.isTextModeEnabled(); }
    void setTextMode(bool enabled);
    int error() const { return m_file.error(); }
    QString errorString() const { return m_file.errorString(); }
    qint64 position() const { return m_file.pos(); }
    void setPosition(qint64 position);
    bool atEnd() const { return m_file.atEnd(); }
    bool exists() const { return m_file.exists(); }

    Q_INVOKABLE bool open(int openMode = OpenModeReadOnly | OpenModeText);
    Q_INVOKABLE void close();
    // Whether all that was written since the file was opened has reached it.
    Q_INVOKABLE bool flush();
    Q_INVOKABLE bool reset();
    // With its line feed; empty at the end of the file.
    Q_INVOKABLE QString readLine();
    Q_INVOKABLE void writeLine(const QString& text);
    Q_INVOKABLE QVariant read(qint64 length);
    Q_INVOKABLE QVariant readAll();
    // A string, in `textEncoding`, or an ArrayBuffer.
    Q_INVOKABLE void write(const QJSValue& data);

signals:
    void pathChanged();
    void openModeChanged();
    void errorChanged();
    void positionChanged();
    void textEncodingChanged();

private:
    QString readUtf16Line();
    void writeBytes(const QByteArray& bytes);
    bool announceMove(bool succeeded);

    QFile m_file;
    int m_textEncoding = 0;
    bool m_hasLostBytes = false;
    bool m_swapsUtf16 = false; // the file began with the other byte order's mark
};

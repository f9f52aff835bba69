#pragma once

#include <QIODevice>

#include <memory>
#include <vector>

// A MultipartBody is a multipart/form-data body that reads its files only as it is sent. It can
// seek, so that it can be sent again after a challenge. No name can forge a part or a header.
class MultipartBody : public QIODevice {
    Q_OBJECT

public:
    MultipartBody() : MultipartBody(newBoundary()) {}
    explicit MultipartBody(const QString& boundary);

    static QString newBoundary();
    static QString contentType(const QString& boundary) {
        return "multipart/form-data; boundary=" + boundary;
    }
    QString contentType() const { return contentType(m_boundary); }

    void addField(const QString& name, const QString& value);
    // Adds `size` bytes from `offset` of an open device that can seek, or all the rest for -1.
    void addFile(const QString& name, const QString& fileName, const QString& type,
                 std::shared_ptr<QIODevice> content, qint64 offset = 0, qint64 size = -1);
    // Call this once, after the last part.
    void finish();

    static std::shared_ptr<QIODevice> deviceOf(const QByteArray& bytes);

    qint64 size() const override { return m_size; }

signals:
    // From 0 to 1.
    void readProgress(double progress);
    // A file has shrunk or cannot be read any more.
    void readFailed();

protected:
    qint64 readData(char* data, qint64 maximum) override;
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    // `size` bytes from `offset` of a device, which stand at `start` of the body.
    struct Piece {
        std::shared_ptr<QIODevice> device;
        qint64 offset;
        qint64 size;
        qint64 start;
    };

    void append(const QString& text) { appendDevice(deviceOf(text.toUtf8()), 0, -1); }
    void appendDevice(std::shared_ptr<QIODevice> device, qint64 offset, qint64 size);
    QString disposition(const QString& name) const;

    QString m_boundary;
    std::vector<Piece> m_pieces;
    qint64 m_size = 0;
};

#pragma once

#include <QIODevice>
#include <QVariantMap>

#include <memory>
#include <optional>
#include <vector>

// A multipart/form-data body that reads its files only as it is sent.
class NetworkFormData : public QIODevice {
    Q_OBJECT

public:
    // Whether a field's value names a file: the prefix, the path, and after ";" any of "type=",
    // "filename=", "offset=" and "size=". Nothing does when the prefix is empty.
    static bool isFileReference(const QVariant& value, const QString& uploadPrefix);
    static QString defaultContentType(const QString& suffix);

    // The plain fields come first, then the files.
    NetworkFormData(const QVariantMap& fields, const QString& uploadPrefix);

    // Set when a file could not be opened; the body is incomplete then.
    const std::optional<QString>& unreadablePath() const { return m_unreadablePath; }
    QString contentType() const { return "multipart/form-data; boundary=" + m_boundary; }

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
        std::unique_ptr<QIODevice> device;
        qint64 offset;
        qint64 size;
        qint64 start;
    };

    void append(const QString& text);
    void appendDevice(std::unique_ptr<QIODevice> device, qint64 offset, qint64 size);
    bool appendFile(const QString& key, const QString& reference);
    QString disposition(const QString& key) const;

    QString m_boundary;
    std::vector<Piece> m_pieces;
    qint64 m_size = 0;
    std::optional<QString> m_unreadablePath;
};

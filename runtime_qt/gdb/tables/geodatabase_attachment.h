#pragma once

#include "runtime_qt/core/object.h"

class QImage;
class QIODevice;

namespace Vorl_runtimecore::Geodatabase {
class Attachment;
}

namespace VorlRuntimeQt {

// A geodatabase attachment is a file that belongs to a feature, with its bytes in memory.
class GeodatabaseAttachment : public Object {
    Q_OBJECT

public:
    explicit GeodatabaseAttachment(QObject* parent = nullptr) : Object(parent) {}
    GeodatabaseAttachment(const QByteArray& data, const QString& name, const QString& contentType,
                          QObject* parent = nullptr)
        : Object(parent), name_(name), contentType_(contentType), data_(data) {}

    // Reads the rest of the device and closes it. If that fails, it stays empty and has no name.
    GeodatabaseAttachment(QIODevice& device, const QString& name, const QString& contentType,
                          QObject* parent = nullptr);

    // Holds an image file of that content type, or a PNG if Qt cannot write the type.
    GeodatabaseAttachment(const QImage& image, const QString& name, const QString& contentType,
                          QObject* parent = nullptr);

    // Reads the bytes of a stored one, and throws if that fails.
    GeodatabaseAttachment(const Vorl_runtimecore::Geodatabase::Attachment& stored, QObject* parent);

    // The bytes are shared until one of the two gets others.
    GeodatabaseAttachment* clone(QObject* parent = nullptr) const;

    // -1 unless it was read from a table.
    qint64 attachmentId() const { return id_; }

    QString name() const { return name_; }
    void setName(const QString& name) { name_ = name; }
    QString contentType() const { return contentType_; }
    void setContentType(const QString& contentType) { contentType_ = contentType; }

    int size() const { return data_.size(); }
    bool isDataLocal() const { return !data_.isEmpty(); }
    QByteArray data() const { return data_; }
    QByteArray constData() const { return data_; }
    void setData(const QByteArray& data) { data_ = data; }

    // Writes a file of the attachment's name, as FileUtility::visibleFileName has it, and returns
    // its absolute path. Null if that fails, which leaves an existing file as it was, and for a
    // name that is more than a file's. The log has the reason.
    QString saveToFile(const QString& folder, bool overwrite) const;
    // The same, but throws Exception with the reason.
    QString save(const QString& folder, bool overwrite) const;

private:
    qint64 id_ = -1;
    QString name_;
    QString contentType_;
    QByteArray data_;
};

} // namespace VorlRuntimeQt

#include "runtime_qt/gdb/tables/geodatabase_attachment.h"

#include "core/geodatabase/base/attachment.h"
#include "utility_qt/file_utility.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QImageWriter>
#include <QSaveFile>

namespace VorlRuntimeQt {

GeodatabaseAttachment::GeodatabaseAttachment(QIODevice& device, const QString& name,
                                             const QString& contentType, QObject* parent)
    : Object(parent) {
    if (device.isOpen() ? !device.isReadable() : !device.open(QIODevice::ReadOnly))
        return;
    const QByteArray data = device.readAll();
    const bool whole = device.atEnd();
    device.close();
    if (!whole)
        return;
    data_ = data;
    name_ = name;
    contentType_ = contentType;
}

GeodatabaseAttachment::GeodatabaseAttachment(const QImage& image, const QString& name,
                                             const QString& contentType, QObject* parent)
    : Object(parent), name_(name), contentType_(contentType) {
    const auto formats = QImageWriter::imageFormatsForMimeType(contentType.toLower().toLatin1());
    QBuffer file;
    if (file.open(QIODevice::WriteOnly) && image.save(&file, formats.value(0, "png").constData()))
        data_ = file.data();
}

GeodatabaseAttachment::GeodatabaseAttachment(
    const Vorl_runtimecore::Geodatabase::Attachment& stored, QObject* parent)
    : Object(parent), id_(stored.get_id()), name_(QString::fromStdString(stored.get_name())),
      contentType_(QString::fromStdString(stored.get_type())) {
    const Vorl_runtimecore::Geodatabase::Blob bytes = stored.get_data();
    data_ = QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
}

GeodatabaseAttachment* GeodatabaseAttachment::clone(QObject* parent) const {
    auto* const copy = new GeodatabaseAttachment(data_, name_, contentType_, parent);
    copy->id_ = id_;
    return copy;
}

QString GeodatabaseAttachment::saveToFile(const QString& folder, bool overwrite) const {
    const QString name = FileUtility::visibleFileName(name_);
    if (folder.isEmpty() || !QDir(folder).isReadable() || name.isEmpty())
        return {};
    const QFileInfo target(folder + '/' + name);
    if ((target.exists() || target.isSymLink()) && !overwrite)
        return {};
    if (target.isSymLink() && !QFile::remove(target.filePath())) // or the write would follow it
        return {};
    QSaveFile file(target.filePath());
    if (!file.open(QIODevice::WriteOnly) || file.write(data_) != data_.size() || !file.commit())
        return {};
    return target.absoluteFilePath();
}

} // namespace VorlRuntimeQt

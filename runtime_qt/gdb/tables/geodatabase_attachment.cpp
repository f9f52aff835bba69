/*
 * Fills an attachment's bytes from a device, an image or a stored row, and writes them to a folder
 * as a file. Once a constructor is done, the object no longer needs its source. Saving has two
 * forms: save does the work and throws with a reason, and saveToFile wraps it and turns the
 * exception into a null path.
 */
#include "runtime_qt/gdb/tables/geodatabase_attachment.h"

#include "core/geodatabase/base/attachment.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/replaced_file.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QImageWriter>
#include <QSaveFile>

namespace VorlRuntimeQt {

GeodatabaseAttachment::GeodatabaseAttachment(QIODevice& device, const QString& name,
                                             const QString& contentType, QObject* parent)
    : Object(parent) {
    // A device that is open already is read from where it stands, and one that is open only for
    // writing is left as it is.
    if (device.isOpen() ? !device.isReadable() : !device.open(QIODevice::ReadOnly))
        return;
    const QByteArray data = device.readAll();
    // readAll cannot report an error, so bytes that remain are the sign of one. Qt also calls a
    // closed device "at end", so this comes before close().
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
    // The type is lowercased first, so that "IMAGE/PNG" finds the same formats as "image/png".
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
    // This constructor of QByteArray copies, which it must, as the blob ends with this block.
    data_ = QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
}

GeodatabaseAttachment* GeodatabaseAttachment::clone(QObject* parent) const {
    // The constructor for plain data leaves the id at -1, so it is copied separately.
    auto* const copy = new GeodatabaseAttachment(data_, name_, contentType_, parent);
    copy->id_ = id_;
    return copy;
}

QString GeodatabaseAttachment::saveToFile(const QString& folder, bool overwrite) const {
    QString path;
    logging_failure("saveToFile", [&] { path = save(folder, overwrite); });
    return path;
}

QString GeodatabaseAttachment::save(const QString& folder, bool overwrite) const {
    // It throws, so each step below can rely on the checks before it.
    const auto refuse = [&](const QString& reason) {
        throw Exception(QString("Cannot save \"%1\" in %2: %3").arg(name_, folder, reason));
    };
    const QString name = FileUtility::visibleFileName(name_);
    if (name.isEmpty())
        refuse("that is no name for a file.");
    if (folder.isEmpty() || !QDir(folder).isReadable())
        refuse("there is no such folder, or it cannot be read.");
    const QFileInfo target(folder + '/' + name);
    // exists() follows links and is false for one whose target is gone, so links are asked about
    // separately.
    if ((target.exists() || target.isSymLink()) && !overwrite)
        refuse("there is a file of that name already.");
    if (FileUtility::leadsAstray(target.filePath(), FileUtility::Renaming))
        refuse("a link of another account leads there.");
    if (target.isSymLink() && !QFile::remove(target.filePath())) // or the write would follow it
        refuse("the link of that name cannot be removed.");
    // The bytes go to a temporary file, which takes the target's name only on commit. The flush
    // brings out late write errors before that.
    QSaveFile file(target.filePath());
    if (!file.open(QIODevice::WriteOnly) || file.write(data_) != data_.size() || !file.flush() ||
        !replaceFile(file.fileName(), [&] { return file.commit(); }))
        refuse(file.errorString());
    return target.absoluteFilePath();
}

} // namespace VorlRuntimeQt

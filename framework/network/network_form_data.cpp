/*
 * Builds form data from a map of fields, where a value that begins with the upload prefix names a
 * file to send. Plain fields are added first and then the files, each with options that may follow
 * its path after semicolons. The first file that cannot be opened ends the work, and its path is
 * kept.
 */
#include "framework/network/network_form_data.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/replaced_file.h"

#include <QFileInfo>

bool NetworkFormData::isFileReference(const QVariant& value, const QString& uploadPrefix) {
    // Every text starts with an empty prefix, so without this check all values would be taken for
    // files.
    return !uploadPrefix.isEmpty() && value.toString().startsWith(uploadPrefix);
}

QString NetworkFormData::defaultContentType(const QString& suffix) {
    static const QHash<QString, const char*> types{
        {"png", "image/png"},       {"jpg", "image/jpeg"},  {"jpeg", "image/jpeg"},
        {"jfif", "image/jpeg"},     {"gif", "image/gif"},   {"tif", "image/tiff"},
        {"tiff", "image/tiff"},     {"txt", "text/plain"},  {"csv", "text/plain"},
        {"zip", "application/zip"}, {"mp3", "audio/basic"}, {"mpeg", "audio/basic"},
        {"xml", "text/xml"}};
    return types.value(suffix.toLower(), "application/octet-stream");
}

NetworkFormData::NetworkFormData(const QVariantMap& fields, const QString& uploadPrefix) {
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (!isFileReference(*field, uploadPrefix))
            addField(field.key(), field->toString());
    // An unreadable file leaves the constructor before finish() is called.
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (isFileReference(*field, uploadPrefix) &&
            !appendFile(field.key(), field->toString().mid(uploadPrefix.size())))
            return;
    finish();
}

bool NetworkFormData::appendFile(const QString& key, const QString& reference) {
    // A file's own name may hold what looks like options.
    QStringList parts = reference.split(';');
    QStringList elements;
    // Takes pieces off the end until the rest names an existing file. With a file "a;b.txt", the
    // reference "a;b.txt;type=text/csv" loses only its last piece. If nothing fits, the first
    // piece is left as the path.
    while (parts.size() > 1 && !QFileInfo(parts.join(';')).isFile())
        elements.prepend(parts.takeLast());
    const QString path = parts.join(';');
    // These are the defaults and at the same time the only option names accepted.
    QHash<QString, QString> options{{"type", defaultContentType(QFileInfo(path).suffix())},
                                    {"filename", QFileInfo(path).fileName()},
                                    {"offset", "0"},
                                    {"size", "-1"}};
    for (const QString& element : elements) {
        const QString name = element.section('=', 0, 0);
        // Only the first "=" separates, so "filename=a=b.txt" gives the name "a=b.txt".
        if (element.contains('=') && options.contains(name))
            options[name] = element.mid(name.size() + 1);
        else
            qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "Skipping Parameter" << element;
    }

    auto file = std::make_unique<QFile>(path);
    if (!FileUtility::openToRead(*file)) {
        qCDebug(FRAMEWORK_NETWORK) << Q_FUNC_INFO << "Cannot open: " << path;
        m_unreadablePath = path;
        return false;
    }
    warnOfLeftLog(path);
    addFile(key, options["filename"], options["type"], std::move(file),
            options["offset"].toLongLong(), options["size"].toLongLong());
    return true;
}

// The forms that a PortalTask's request takes on the wire.

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/portal/requests/portal_task.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/multipart_body.h"
#include "utility_qt/replaced_file.h"

#include <QFile>
#include <QFileInfo>

namespace VorlRuntimeQt {
namespace {

using namespace PortalConstants;

// Nested lists are flattened by the recursion: a list of (a, b) and c becomes a,b,c. Commas within
// an element are not escaped, and an empty list gives an empty string. A map, also one inside a
// list, becomes JSON text.
QString encode_rest_value(const QVariant& value) {
    if (value.userType() == QMetaType::QVariantMap)
        return JSON_helper::variant_to_JSON(value);
    if (value.userType() != QMetaType::QVariantList && value.userType() != QMetaType::QStringList)
        return PortalRestValue::variantToString(value);
    QStringList elements;
    for (const QVariant& element : value.toList())
        elements.append(encode_rest_value(element));
    return elements.join(u',');
}

QUrl with_query_items(QUrl url, const QVariantMap& fields) {
    // QVariantMap iterates in key order, so equal fields give the same URL.
    for (auto field = fields.begin(); field != fields.end(); ++field)
        AddUrlQueryItem(url, field.key(), encode_rest_value(*field));
    return url;
}

QString content_type_of(const QString& file_name) {
    static const QHash<QString, const char*> types{{FORMAT_PNG, HTTP_CONTENT_TYPE_IMAGE_PNG},
                                                   {FORMAT_GIF, HTTP_CONTENT_TYPE_IMAGE_GIF},
                                                   {FORMAT_JPG, HTTP_CONTENT_TYPE_IMAGE_JPEG},
                                                   {FORMAT_ZIP, HTTP_CONTENT_TYPE_APPLICATION_ZIP}};
    // The suffix is what follows the last dot, in upper case, so map.png and MAP.PNG are treated
    // alike; an unlisted or missing suffix gets the octet-stream type.
    return types.value(QFileInfo(file_name).suffix().toUpper(),
                       HTTP_CONTENT_TYPE_APPLICATION_OCTET_STREAM);
}

std::shared_ptr<QIODevice> open_content(const PortalRestValue& member) {
    if (QIODevice* device = member.contentDevice()) {
        if (!device->isReadable() || device->isSequential())
            throw Job_failure("The device of an upload must be open and able to seek.");
        // Aliasing an empty shared_ptr gives a pointer that owns nothing: the device stays its
        // owner's and must live until the body has been read.
        return {std::shared_ptr<void>(), device};
    }
    // Only a null path stands for content in memory; an empty but non-null one is treated as a
    // file.
    if (member.contentPath().isNull())
        return MultipartBody::deviceOf(member.contentBytes());
    const auto file = std::make_shared<QFile>(member.contentPath());
    if (!FileUtility::openToRead(*file))
        throw Job_failure("Unable to open file: " + file->fileName());
    warnOfLeftLog(file->fileName());
    return file;
}

} // namespace

QVariantMap PortalTask::fields_(const QString& token) const {
    QVariantMap fields = parameters_.toVariantMap();
    // The token overrides a parameter of the same key; with an empty token such a parameter goes
    // out as it is.
    if (!token.isEmpty())
        fields[KEY_TOKEN] = token;
    return fields;
}

QUrl PortalTask::encodeHttpGetUrl(const QString& token) const {
    return with_query_items(encodeHttpPostUrl(), fields_(token));
}

QUrl PortalTask::encodeHttpPostUrl() const {
    return with_path_appended(url_, path_);
}

QByteArray PortalTask::encodeHttpPostData(const QString& token) const {
    return form_of_query(with_query_items({}, fields_(token)));
}

std::unique_ptr<QIODevice>
PortalTask::encodeHttpPostMultipartFormDataToDevice(const QString& token) const {
    auto body = std::make_unique<MultipartBody>(boundary_);
    const QVariantMap fields = fields_(token), contents = parameters_.contentMap();
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        // Content goes out as a file part below; adding it here too would send the key twice.
        if (!contents.contains(field.key()))
            body->addField(field.key(), encode_rest_value(*field));
    }
    for (const QString& key : contents.keys()) {
        // Only the last path component is sent, roads.zip for /data/roads.zip. Content without a
        // name is left out.
        const QString name = QFileInfo(parameters_[key].toString()).fileName();
        if (!key.isEmpty() && !name.isEmpty())
            body->addFile(key, name, content_type_of(name), open_content(parameters_[key]));
    }
    body->finish();
    return body;
}

QByteArray PortalTask::encodeHttpPostMultipartFormData(const QString& token) const {
    return encodeHttpPostMultipartFormDataToDevice(token)->readAll();
}

QString PortalTask::encodeRequestContentType() const {
    // The header must name the boundary that the multipart encoder writes between the parts, so
    // both take boundary_.
    return useMultipartFormData() ? MultipartBody::contentType(boundary_)
                                  : HTTP_CONTENT_TYPE_APPLICATION_X_WWW_FORM_URLENCODED;
}

} // namespace VorlRuntimeQt

#include "runtime_qml/module/qml_picture_download.h"

#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/file_utility.h"

using namespace VorlRuntimeQt;

namespace {

std::shared_ptr<Http_client> clientOfAll() {
    static std::weak_ptr<Http_client> current;
    auto client = current.lock();
    if (!client)
        current = client = std::make_shared<Http_client>();
    return client;
}

} // namespace

QmlPictureDownload::QmlPictureDownload(QObject* parent) : QObject(parent), m_client(clientOfAll()) {
    connect(&m_retry, &NetworkRetry::due, this, &QmlPictureDownload::ask);
}

QmlPictureDownload::~QmlPictureDownload() = default;

void QmlPictureDownload::setAddress(const QUrl& address) {
    if (address == m_address)
        return;
    m_address = address;
    m_transfer.reset();
    m_retry.settle();
    setSource({});
    if (FileUtility::isUrl(m_address))
        ask();
    emit addressChanged();
}

void QmlPictureDownload::ask() {
    Http_request request(m_address, nullptr);
    request.max_reply_bytes = Http_request::largest_image_bytes;
    request.may_be_missing = true;
    m_transfer = std::make_unique<Http_transfer>(
        *m_client, request, [this](const Http_result& answer) { onAnswer(answer); });
}

void QmlPictureDownload::onAnswer(const Http_result& answer) {
    const QByteArray picture = answer.error == QNetworkReply::NoError ? answer.body : QByteArray();
    if (answer.certificate_refused)
        m_retry.holdBack();
    answer.is_lost() ? void(m_retry.miss(m_address)) : m_retry.settle();
    if (!answer.is_lost() && !picture.isEmpty())
        setSource("image://picture/" + QString::fromLatin1(picture.toBase64()));
}

void QmlPictureDownload::setSource(const QString& source) {
    if (source == m_source)
        return;
    m_source = source;
    emit sourceChanged();
}

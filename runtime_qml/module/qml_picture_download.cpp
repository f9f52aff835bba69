#include "runtime_qml/module/qml_picture_download.h"

#include "runtime_qt/network/transport/http_client.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"

#include <QBuffer>

using namespace VorlRuntimeQt;

namespace {

std::shared_ptr<Http_client> clientOfAll() {
    static std::weak_ptr<Http_client> current;
    auto client = current.lock();
    if (!client)
        current = client = std::make_shared<Http_client>();
    return client;
}

// Empty for one that cannot be shown.
QByteArray reduced(QByteArray picture) {
    const QImage image = PictureUtility::readUpright(picture);
    QBuffer smaller;
    if (!image.isNull())
        image.save(&smaller, image.hasAlphaChannel() ? "PNG" : "JPG", 90);
    return smaller.data();
}

Job<QByteArray> reduceOnPool(QByteArray picture,
                             [[maybe_unused]] std::shared_ptr<const void> room) {
    co_return co_await on_pool(reduced, std::move(picture));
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
    m_reduction.drop_all();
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
    constexpr int most = 1 << 20; // a popup may have many, and their text takes three times as much
    if (answer.is_lost() || picture.isEmpty())
        return;
    if (picture.size() <= most)
        return show(picture);
    m_reduction.start(reduceOnPool(picture, answer.room), &QmlPictureDownload::show,
                      [](const ServiceError& error) { qWarning().noquote() << error.message(); });
}

void QmlPictureDownload::show(const QByteArray& picture) {
    if (picture.isEmpty())
        qWarning("A picture is not shown: it is damaged or far too large.");
    else
        setSource("image://picture/" + QString::fromLatin1(picture.toBase64()));
}

void QmlPictureDownload::setSource(const QString& source) {
    if (source == m_source)
        return;
    m_source = source;
    emit sourceChanged();
}

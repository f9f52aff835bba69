/*
 * Posts parameters to a portal and turns the outcome into one of two signals. A post hands its
 * parameters to the base class, whose state changes lead back to the handler here. That acts on
 * the final state only and looks for a failure in the transport and status first, then in the
 * body, so that success is what remains.
 */
#include "framework/portal/portal_request.h"

#include "framework/base/debug.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_text.h"

#include <QJsonDocument>
#include <QJsonObject>

PortalRequest::PortalRequest(QObject* parent) : NetworkRequest(parent) {
    setMethod("POST");
    setUploadPrefix({});
    setOnlyAsks();
    connect(this, &NetworkRequest::readyStateChanged, this, &PortalRequest::onReadyStateChanged);
}

void PortalRequest::post(const QString& url, const QVariantMap& parameters) {
    discard();
    // An address without a host, such as "/search", fails before `post` returns. The earlier
    // transfer is dropped by then.
    const QUrl address(url);
    if (address.host().isEmpty()) {
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "No portal address";
        emit failed(VelmoraError("No portal address", url));
        return;
    }
    setUrl(address);
    send(parameters);
}

std::optional<QString> PortalRequest::errorMessageIn(const QByteArray& reply) {
    // Bytes that are no JSON object, also a JSON array, become an empty object here and so give no
    // message.
    const QJsonObject object = QJsonDocument::fromJson(reply).object();
    if (!object.contains("error"))
        return {};
    qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "error"
                                  << SecretUtility::masked({}, object.toVariantMap());
    // An "error" without a "message" still yields a value, so the caller takes it for a failure.
    return NetworkUtility::readableText(object["error"]["message"].toVariant().toString());
}

void PortalRequest::onReadyStateChanged() {
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << int(readyState());
    if (readyState() != DONE)
        return;
    if (errorCode() != 0 || status() != StatusCodeOK) {
        qCCritical(FRAMEWORK_MANAGER)
            << Q_FUNC_INFO << "statusCode" << status() << statusText() << errorText();
        const bool wasSilent = errorCode() == QNetworkReply::TimeoutError;
        const QString text =
            wasSilent ? "The portal does not answer" : NetworkUtility::readableText(errorText());
        const QString reason = NetworkUtility::readableText(statusText());
        emit failed(errorCode() != 0 ? VelmoraError(errorCode(), text, reason)
                                     : VelmoraError(status(), reason, {}));
    } else if (const std::optional<QString> message = errorMessageIn(responseData())) {
        emit failed(VelmoraError(*message, {}));
    } else if (responseType() == "json" && response().toMap().isEmpty() &&
               QJsonDocument::fromJson(responseData()).isNull()) {
        // An empty map alone is no failure, since "{}" is a valid reply. Only bytes that do not
        // parse end here.
        emit failed(VelmoraError("The portal's reply is not JSON", {})); // a hotspot's login page
    } else {
        emit completed(response().toMap());
    }
}

/*
 * Finds the words for a request that brought no answer, from the HTTP status, Qt's own error or
 * the certificate. The certificate's errors are known only while the signal is handled, so
 * watchCertificate() leaves its hint as a property on the reply, where certificateHint() finds it
 * after the failure.
 */
#include "utility_qt/answer_text.h"

#include "utility_qt/network_utility.h"
#include "utility_qt/server_pause.h"

#include <QCoreApplication>
#include <QNetworkReply>
#include <QSslError>

#include <algorithm>

namespace AnswerText {

namespace {

constexpr char hintProperty[] = "_kartixCertificateHint";

} // namespace

QString whyNone(const QUrl& address, int status, bool isPageOfStranger) {
    constexpr int networkAuthenticationRequired = 511;
    if (status == networkAuthenticationRequired)
        return NetworkUtility::webPageText;
    if (status == 0 || !NetworkUtility::passesByItself(status))
        return isPageOfStranger ? NetworkUtility::webPageText : QString();
    // Rounded up, so that nobody is sent back too early: 2.3 s left are told as 3 s.
    const auto pause = std::chrono::ceil<std::chrono::seconds>(ServerPause::askedFor(address));
    return pause.count() > 0 ? QString("The service is busy. Try again in %1 s.").arg(pause.count())
                             : NetworkUtility::outOfOrderText;
}

QString ofQt(const QNetworkReply& reply) {
    const QString text = reply.errorString();
    // Compared with the translated text, since errorString() is translated as well.
    const bool isNameless = reply.error() == QNetworkReply::UnknownNetworkError &&
                            text == QCoreApplication::translate("QIODevice", "Unknown error");
    return isNameless ? QCoreApplication::translate("QHttp", "Connection closed") : text;
}

void watchCertificate(QNetworkReply* reply) {
    const auto note = [reply](const QList<QSslError>& errors) {
        // A single error of another kind is enough for the hint about signing in.
        const bool isOutOfDate = std::ranges::all_of(errors, [](const QSslError& error) {
            return error.error() == QSslError::CertificateNotYetValid ||
                   error.error() == QSslError::CertificateExpired;
        });
        reply->setProperty(hintProperty, isOutOfDate
                                             ? " The server's certificate is not valid at this "
                                               "time. This device's clock may be wrong."
                                             : signInHint);
    };
    QObject::connect(reply, &QNetworkReply::sslErrors, reply, note);
}

QString certificateHint(const QNetworkReply& reply) {
    const QString hint = reply.property(hintProperty).toString();
    // The error is checked too, because a noted hint doesn't prove that the request failed for its
    // certificate. The full stop ends Qt's sentence before it.
    return reply.error() == QNetworkReply::SslHandshakeFailedError && !hint.isEmpty() ? '.' + hint
                                                                                      : QString();
}

} // namespace AnswerText

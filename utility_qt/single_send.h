#pragma once

#include <QString>

#include <memory>

class QIODevice;
class QNetworkAccessManager;
class QNetworkReply;
class QNetworkRequest;

// When a server hangs up, Qt sends the request again, up to three times, and tells nobody. A
// request that changes something must go through these functions instead.
namespace NetworkUtility {

inline constexpr char outcomeUnknownText[] =
    "The answer was lost, so the outcome of the request is unknown.";
// The same behind a sentence that says what came in place of the answer, if anything did.
QString withUnknownOutcome(const QString& reason);
inline constexpr char unsentText[] =
    "No connection to the server could be made, so the request was not sent.";
inline constexpr char bodyUnreadableText[] = "The body of the request could not be read.";

// Sends an HTTP request so that it takes effect at most once: it is repeated only to answer a
// challenge of the server or the proxy. `body` is open and can seek; it is read as it is sent,
// and counts as unreadable if it is null.
//
// The request has a new connection of its own, with the proxy and the cookies of `manager`. That
// also emits the challenges and certificate errors, and is the last to own the reply. If the
// connection dies, the reply is aborted, as it is by its time-out. That comes sooner if the caller
// may repeat the request, as it does no harm twice.
QNetworkReply* sendOnce(QNetworkAccessManager& manager, const QNetworkRequest& request,
                        const QByteArray& verb, std::unique_ptr<QIODevice> body,
                        bool mayBeRepeated = false);
QNetworkReply* sendOnce(QNetworkAccessManager& manager, const QNetworkRequest& request,
                        const QByteArray& verb, const QByteArray& body, bool mayBeRepeated = false);

// For a finished reply, and false unless `sendOnce` made it: whether the whole request may have
// left and no whole answer has come.
bool isOutcomeUnknown(const QNetworkReply& reply);
// The same: whether no answer came in time because nothing of the request has left.
bool isUnsent(const QNetworkReply& reply);
// Whether a change may have been made though it was answered with this HTTP status. A server breaks
// down, or a gateway gives up, after the service has taken the request. Who asks for fewer requests
// (429), or to sign in to the network first (511), has not passed it on.
bool isOutcomeUnknown(int status);
// The same: whether the server answered it with a redirect that keeps the method (307 or 308). Qt
// then reports that the body cannot be sent again, although nobody asked for that.
bool isRedirectKeepingBody(const QNetworkReply& reply);
// The same: whether it was aborted since its body could not be read.
bool isBodyUnreadable(const QNetworkReply& reply);

} // namespace NetworkUtility

#pragma once

#include <QString>

class QNetworkReply;
class QUrl;

// What people are told where no answer has come from the service.
namespace AnswerText {

// Why there is none at `address`, by the HTTP status. A gateway's excuse is mostly a web page too,
// so that page tells only of a stranger where the status says nothing else. Empty where Qt's text
// says more.
QString whyNone(const QUrl& address, int status, bool isPageOfStranger);

// Qt's text for why the request has failed. It has none of its own for a connection that the other
// side resets while the request leaves: that gets the one of a closed connection.
QString ofQt(const QNetworkReply& reply);

// Behind a sentence that says what came in place of the answer.
inline constexpr char signInHint[] = " This network may want you to sign in first.";

// Call the first on a new reply. The second is what is left to say after Qt's text, if it has
// failed for the server's certificate; else it is empty.
void watchCertificate(QNetworkReply* reply);
QString certificateHint(const QNetworkReply& reply);

} // namespace AnswerText

#pragma once

class QByteArray;
class QNetworkReply;
class QString;
class QUrl;

// Qt reports a reply as complete when the last bytes that came and the end of the connection reach
// it together, however many the server had announced.
namespace NetworkUtility {

inline constexpr char cutShortText[] = "The connection was closed before the reply was complete.";

// Call this on a new reply, and ask once it has finished.
void watchLength(QNetworkReply* reply);
bool isCutShort(const QNetworkReply& reply);

// Whether the body that starts so is a web page, though something else was asked for: mostly the
// page to sign in to a public network, which comes with a status that says success.
//
// What the reply calls HTML is a page, however it looks and also if it is empty, unless it is
// plainly something else, since some servers give that name to all they send. Without that name, a
// page is known by its first tag. It is welcome where `asked`, the file `target` or the reply
// itself names one.
bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start);
inline constexpr char webPageText[] = "The server sent a web page in place of what was asked for.";

} // namespace NetworkUtility

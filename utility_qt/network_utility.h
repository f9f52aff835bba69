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

// Whether the text begins a page of HTML. In the place of something else, that is mostly the
// sign-in page of a public network.
bool isWebPage(const QByteArray& text);
// The same for the start of what was to become the file `target`. A page is welcome where `asked`,
// the target or the reply itself names one.
bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start);
inline constexpr char webPageText[] = "The server sent a web page in place of the file.";

} // namespace NetworkUtility

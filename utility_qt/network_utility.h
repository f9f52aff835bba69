#pragma once

#include <QByteArray>

class QDateTime;
class QNetworkReply;
class QString;
class QUrl;

// Qt reports a reply as complete when the last bytes that came and the end of the connection reach
// it together, however many the server had announced.
namespace NetworkUtility {

// For answers that are gathered in memory. A longer one fails, so that an endless one ends. As text
// and as values it takes several times as much.
inline constexpr qint64 largestAnswerInMemory = 1 << 27;
// Give this to a reply whose bytes are taken as they arrive. Without it Qt goes on receiving
// however far behind their taker is, and keeps all of it in memory.
inline constexpr qint64 replyBufferBytes = 4 << 20;

inline constexpr char cutShortText[] = "The connection was closed before the reply was complete.";

// Qt would open whatever a "file:" URL names, and the end of a device or a pipe may never come. So
// the URL of one is changed into one that can't be opened. All others are returned as they are.
QUrl withoutDevice(const QUrl& url);

// A text with placeholders such as "{z}" that may have been a URL on its way. That encodes their
// braces, which this undoes.
QString addressTemplate(const QString& address);

// The HTTP status; 0 if there is none.
int statusOf(const QNetworkReply& reply);
// A header's time. Invalid if it has none.
QDateTime timeIn(const QByteArray& header);

// Call this on a new reply, and ask once it has finished.
void watchLength(QNetworkReply* reply);
bool isCutShort(const QNetworkReply& reply);
// Whether an unpacked body is a picture, a JSON object or an XML document without its end. A proxy
// may pass on a part as if it were whole, with its length.
bool lacksEnd(const QByteArray& body);
// Whether one of the two is so.
bool isCutShort(const QNetworkReply& reply, const QByteArray& body);

// What keeps a request from its answer either passes by itself, and then it is worth asking again:
// a dead spot, a gateway's excuse, a service that is being restarted. Or it is the service's last
// word: there is no such thing, it is not for this user, the request is wrong. This tells the two
// apart by the HTTP status, with 0 for none, and by the `code` in a service's error object.
bool passesByItself(int status);
// Whether the status is that of somebody on the way, who has not reached the server. It may be a
// network that people have to sign in to.
bool isOfGateway(int status);
inline constexpr char outOfOrderText[] = "The service is out of order.";
// Whether the body of a reply with this status is empty, though it was to bring something, or an
// error object whose `code` passes by itself. Services send those with a status that says success.
bool isNoAnswer(int status, const QByteArray& body);
// Longer ones are taken for what was asked for.
inline constexpr int longestRefusal = 64 * 1024;
// The message of the error object that `body` is, and nothing else beside it. Null for all else.
QString refusalIn(const QByteArray& body);

// Whether the body that starts so is a web page, though something else was asked for: mostly the
// page to sign in to a public network, which comes with a status that says success.
//
// What the reply calls HTML is a page, however it looks and also if it is empty, unless it is
// plainly something else, since some servers give that name to all they send. Without that name, a
// page is known by its first tag. It is welcome where `asked`, the file `target` or the reply
// itself names one.
bool isUnaskedWebPage(const QNetworkReply& reply, const QUrl& asked, const QString& target,
                      const QByteArray& start);
// Whether such a page comes from somebody else than the service, whatever its status: a network
// that wants people to sign in, a router, the machine that a wrong address has led to. Services
// refuse in other ways, but a file that there isn't is reported so by its own server.
bool isPageOfStranger(const QNetworkReply& reply, bool mayBeMissing);
inline constexpr char webPageText[] = "The server sent a web page in place of what was asked for. "
                                      "This network may want you to sign in first.";

} // namespace NetworkUtility

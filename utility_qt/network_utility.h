#pragma once

class QNetworkReply;

// Qt reports a reply as complete when the last bytes that came and the end of the connection reach
// it together, however many the server had announced.
namespace NetworkUtility {

inline constexpr char cutShortText[] = "The connection was closed before the reply was complete.";

// Call this on a new reply, and ask once it has finished.
void watchLength(QNetworkReply* reply);
bool isCutShort(const QNetworkReply& reply);

} // namespace NetworkUtility

#pragma once

class QNetworkReply;

// For each field of a reply's header, Qt searches all the others, and reads all cookies again for
// each of them, in the thread that has asked. With a few thousand a server could halt the app's
// window for minutes.
namespace HeaderLimit {

// Far more than servers send, and what browsers take.
inline constexpr int mostFields = 200;
inline constexpr int mostBytes = 1 << 18;

// Call this on a new reply. The fields beyond these are left out.
void apply(QNetworkReply& reply);

} // namespace HeaderLimit

#pragma once

class QNetworkAccessManager;
class QNetworkReply;
class QUrl;

// Keeps in mind where somebody else has answered in a server's place: the page to sign in to a
// public network, or the machine that a wrong address has led to. He goes on doing so for as long
// as that connection is used. So whoever keeps connections asks here before each request. For any
// thread; a manager and its replies are touched only in their own.
namespace ServerDoubt {

// Whoever was asked at `address`, perhaps by way of redirects, the reply comes from somebody else.
void note(const QNetworkReply& reply, const QUrl& address);
// The reply says that there is no such file. That is its server's word, if the manager has brought
// anything else from there; see `trust`. Otherwise it is a doubt as well, but not each time.
void noteMissing(const QNetworkReply& reply, const QUrl& address);
void trust(const QNetworkReply& reply);
// Whether somebody else has answered by a connection as old as those that the manager may have
// kept. Its own count from the first call on.
bool concerns(QNetworkAccessManager& manager, const QUrl& address);

// Somebody else has sent a web page, such as the one to sign in. A network that does so may also
// say of any file that there is none.
void notePage();
// Whether that was lately, and in this network.
bool isPageRecent();
// Whether it is such a network that says so in this reply. It is the server's own word if the
// manager has brought anything else from there.
bool isMissingForStranger(const QNetworkReply& reply, const QUrl& address);

// Closes what the manager has kept, if that is of no use for a request to `address`: the machine's
// network has changed since, or the server is in doubt. All go together, so it returns false while
// one is in use. Then another manager serves better.
bool dropDeadConnections(QNetworkAccessManager& manager, const QUrl& address);

} // namespace ServerDoubt

#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QDateTime>
#include <QNetworkAccessManager>
#include <QNetworkProxy>

#include <chrono>
#include <list>
#include <map>

namespace VorlRuntimeQt {

// This class keeps the requests of different users apart.
//
// One of Qt's access managers remembers every sign-in, cookie and ignored certificate error, and
// applies them to whatever it sends next. So each account has a manager of its own, and a manager
// that has met a certificate error gets no further request. Nor does one that has answered Digest
// by http, as it would tell the password to whoever asks for it next, nor one from before somebody
// signed out, with an earlier proxy, or from before the machine's network changed: its open
// connections would be dead and say nothing. One that has brought the answer of somebody else than
// the server would go on doing so.
class Access_managers {
public:
    // Lets `credentials`, which may be null, answer the request's HTTP challenge, and returns the
    // manager to send it with at once.
    QNetworkAccessManager& prepare(QNetworkRequest& request, const Shared_credentials& credentials);

    // For how long a connection to the URL's server has had nothing to do that the manager may have
    // kept open. Also counts the time for which the machine has slept.
    std::chrono::seconds idleness(const QNetworkAccessManager& manager, const QUrl& url) const;
    // Gives the manager no further request.
    void retire(const QNetworkAccessManager& manager);

private:
    struct Account {
        QString username;
        QString password;
        QString user_info;   // of the URL
        QNetworkProxy proxy; // the one set up now
        unsigned sign_outs;  // that came before

        bool operator==(const Account&) const = default;
    };

    struct Entry {
        Account account;
        unsigned network_generation = 0;
        bool is_retired = false;
        std::map<QString, QDateTime> reached_servers; // and when that was, last
        QNetworkAccessManager manager;
    };

    Entry& add_(const Account& account);
    void drop_unused_();

    std::list<Entry> entries_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QTimer>

#include <vector>

namespace VorlRuntimeQt {

// An application may give credentials another account or token after a server has refused them.
// This tells whoever has failed for that to begin anew.
//
// An account may come letter by letter from text fields, and a server locks it after a few wrong
// passwords. So this waits until nobody types, and tells of no account that has been refused. For
// any thread.
class Written_accounts : public QObject {
    Q_OBJECT

public:
    static Written_accounts& instance();

    // A request has failed for want of a sign-in. `tried` is what the credentials had for it.
    void note_refused(const Shared_credentials& credentials, const Credential_values& tried);
    // The application has written an account or a token.
    void note_written(const Shared_credentials& credentials);

signals:
    // In the application's thread.
    void arrived(const VorlRuntimeQt::Shared_credentials& credentials);

private:
    struct Refusals {
        Shared_credentials credentials;
        QStringList marks; // of the accounts and tokens
        bool is_written = false;

        bool has_another() const;
    };

    Written_accounts();
    void tell_();

    std::mutex mutex_;
    std::vector<Refusals> refusals_;
    QTimer typing_{this};
};

} // namespace VorlRuntimeQt

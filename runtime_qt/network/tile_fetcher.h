#pragma once

#include "runtime_qt/network/connect_message_sm.h"

#include <QDeadlineTimer>

#include <list>

namespace VorlRuntimeQt {

// Fetches a network manager's tiles and images, a few at a time and in the order of the requests: a
// map asks for the tiles at its centre first, and gives up those that it has left.
//
// When a service refuses a token, its tiles are held, the fetcher signs in once and sends each of
// them once more. A tile that is refused again is answered as failed.
class Tile_fetcher {
public:
    using On_answer = std::function<void(const Tile_request_message&)>;

    Tile_fetcher(Http_client& client, On_answer on_answer);

    // A layer's newest image takes the place of those before it, which get no answer.
    void request(const Tile_request_message& message);
    // Gives the tile up, and answers it as cancelled.
    void cancel(const S_tile_key& key);

    int unanswered_count() const;

private:
    struct Job {
        Tile_request_message message;
        bool sent_again = false;
        bool redirected = false;   // sent to where earlier tiles turned out to be
        bool asks_service = false; // since there was no picture there
        QString token;             // that the credentials held when it was sent
        std::unique_ptr<Http_transfer> transfer;
    };
    using Jobs = std::list<Job>;

    // The signing in to one service.
    struct Sign_in {
        Connect_message_sm* machine = nullptr; // while it runs
        // After one that did not help there is a pause, unless the credentials change or somebody
        // else signs in.
        QDeadlineTimer pause;
        Credential_values failed_with;
    };

    void send_waiting_();
    bool is_signing_in_(const Job& job) const;
    Http_request request_for_(Job& job) const;
    void on_reply_(Jobs::iterator job, const Http_result& result);
    void on_token_refused_(Jobs::iterator job);
    void sign_in_(const Job& job);
    void on_signed_in_(const QString& url, const Connect_message& outcome);
    void pause_sign_in_(const QString& url, const Shared_credentials& credentials);
    void answer_(Jobs& jobs, Jobs::iterator job, Message_status status);

    Http_client& client_;
    On_answer on_answer_;
    Jobs waiting_; // the next first
    Jobs running_;
    // Service URL to where its tiles turned out to be. Only pictures prove that.
    QHash<QString, QUrl> redirected_urls_;
    std::map<QString, Sign_in> sign_ins_; // by service URL
    QObject machines_;
};

} // namespace VorlRuntimeQt

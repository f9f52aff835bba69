#pragma once

#include "runtime_qt/network/messages.h"
#include "runtime_qt/network/transport/urls.h"
#include "runtime_qt/network/upload_response.h"

#include <chrono>
#include <memory>

class QNetworkReply;

namespace VorlRuntimeQt {

class Connect_message_sm;
class Http_client;
class Network_reply;

// The runtime's HTTP client. Each thread that talks to services makes its own and uses it alone.
//
// Every request ends, exactly once: a silent server meets a time-out, redirects are counted, and a
// question to the application has its own limit. Secrets go only to the origin they belong to.
// Deleting the manager gives up what is under way; from one of its own signals use `deleteLater`.
class Network_manager : public QObject {
    Q_OBJECT

public:
    // What each request of the runtime has for its "User-Agent" header.
    static const QString s_user_agent_string;

    // How long a server may stay silent before a request fails; two minutes at first. For all
    // managers.
    static void set_request_timeout(std::chrono::milliseconds timeout);

    Network_manager();
    ~Network_manager() override;

    // Sets up what requests need. Optional, since the first request does it otherwise.
    bool init();

    // Runs a request to its end in a local event loop, signing in as needed, and returns the
    // message's `response`.
    QByteArray get_reply_bytes(const Connect_message& message);
    // The same, for a caller that wants the `status` too.
    Connect_message get_reply(const Connect_message& message);
    // The same without blocking; the answer comes as `signal_connect_response`.
    void add_connect_request(const Connect_message& message);
    // For a caller that runs its requests itself. Dies with the manager.
    Http_client& client();
    // For such a caller, until the next call: he still reads an answer that takes this room.
    void keep_room(std::shared_ptr<const void> room) { kept_room_ = std::move(room); }

    // Starts a download with the credentials' present token, from byte `offset` unless that is
    // negative. The manager must outlive it.
    std::unique_ptr<Network_reply> get_network_reply(const Connect_message& message, qint64 offset);
    // One bare request with the credentials' present token: no sign-in, no redirects. The reply is
    // the caller's, and dies with the manager at the latest. Its URL and error text hold the token.
    QNetworkReply* get_qnetwork_reply(const Connect_message& message);

    // These answer with `signal_tile_response`. With `direct` the message's URL is the tile's own.
    void get_tile(const Tile_request_message& message, bool direct);
    // A layer's newest image takes the place of those before it, which get no answer.
    void get_tile_from_extent(const Tile_request_message& message);
    // Gives the tile up, and answers it as cancelled.
    void cancel_tile(const S_tile_key& key);
    // The tiles and images that have not been answered yet.
    int get_tile_request_count() const;

signals:
    void signal_tile_response(const VorlRuntimeQt::Tile_request_message& message);
    void signal_connect_response(const VorlRuntimeQt::Connect_message& message);
    // The progress of an upload in parts.
    void upload_status(const VorlRuntimeQt::Upload_response& response);

private:
    struct Parts;

    Parts& parts_();
    void start_(Connect_message_sm& machine);

    std::unique_ptr<Parts> initialized_;
    std::shared_ptr<const void> kept_room_;
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/messages.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/upload_response.h"

#include <QCryptographicHash>
#include <QStringList>

namespace VorlRuntimeQt {

// Takes one service request to its end: signs in when the service asks for that, sends the request
// again with the token, and uploads a file in parts.
//
// Each state is a function that either goes on to another, sends one request and names the function
// for its reply, or waits for the application under a timer. A reply that a state has no use for
// fails the request, so every request ends, and ends once. Lives in its client's thread.
class Connect_message_sm : public QObject {
    Q_OBJECT

public:
    Connect_message_sm(Http_client& client, const Connect_message& message,
                       QObject* parent = nullptr);
    ~Connect_message_sm() override;

    // Starts at the next turn of the event loop.
    void wire_up();

    // Holds the status and the response once the machine has finished.
    const Connect_message& message() const { return message_; }

signals:
    void signal_state_machine_finished(VorlRuntimeQt::Connect_message_sm* machine);
    void upload_status(const VorlRuntimeQt::Upload_response& response);

private:
    using On_reply = void (Connect_message_sm::*)(Reply_code);

    struct Token {
        QString value;
        QString referer;
        QDateTime expiry;
        bool https_only = false;
    };

    // The request itself: connect_message_sm.cpp.
    void check_for_authentication();
    void on_first_reply_(Reply_code code);
    void open_layer();
    Http_request service_request_() const;
    Http_request authorized_request_(const QUrl& url) const;
    void send_request_(Http_request request, On_reply on_reply);
    void finish_(Message_status status);
    void fail_();
    void fail_(const ServiceError& error);
    QString resource_() const;

    // Tokens and accounts: token_authentication.cpp.
    bool check_for_cached_credential_();
    void on_cached_token_reply_(Reply_code code);
    void invalid_cached_token();
    bool try_given_token_();
    void on_given_token_reply_(Reply_code code);
    void authentication_required();
    void on_info_reply_(Reply_code code);
    void read_info_page_();
    void info_page();
    bool is_at_portal_(const QUrl& url) const;
    Identity_manager_impl::Entry portal_credential_() const;
    void request_token_();
    void on_token_reply_(Reply_code code);
    void token_server();
    void ask_whose_token_();
    void on_whose_token_reply_(Reply_code code);
    void refuse_token_of_user_();
    void use_new_token_(const QUrl& issuer);
    void store_token_();
    void on_new_token_reply_(Reply_code code);
    void secured_service();
    void invalid_token();
    void invalid_credentials();
    void on_credentials_changed();
    QString server_() const;
    bool begin_sign_in_();
    void on_sign_in_over_(const Identity_manager_impl::Sign_in& outcome);
    void note_http_account_();
    void end_sign_in_();
    QObject& start_waiting_();
    void stop_waiting_();

    // OAuth: oauth_authorization.cpp.
    void sign_in_with_oauth_();
    QUrl oauth_endpoint_() const;
    QString authorization_url_() const;
    void check_oauth_code();
    void on_auth_code_complete(const QString& authorization_url, const QString& code);
    void generate_oauth_token();
    void on_oauth_reply_(Reply_code code);
    bool store_oauth_reply_();
    void release_oauth_code_();
    void invalid_oauth_token_();

    // Uploads: file_upload.cpp.
    void set_multipart_body_(Http_request& request, const QByteArray& data,
                             const QString& file_name, const QVariantMap& fields) const;
    void multipart_upload_part(Reply_code code);
    void send_part_(const QByteArray& bytes);
    Http_request part_request_() const;
    void multipart_upload_commit();
    Http_request commit_request_() const;
    void on_commit_reply_(Reply_code code);
    Upload_response report_upload_();
    QUrl upload_url_(const QString& operation) const;
    void fail_to_open_upload_();

    Http_client& client_;
    Connect_message message_;
    std::unique_ptr<Http_transfer> transfer_;
    QByteArray reply_bytes_; // the last reply, or the JSON of the network error in its place

    Token token_; // that the request goes out with
    QStringList refused_tokens_;
    Credential_values tried_; // the credentials as this attempt found them, or as last asked about
    bool is_signing_in_ = false;
    Identity_manager_impl::Sign_in sign_in_; // what it has come to so far
    QUrl token_service_;
    QString owning_system_;
    bool probe_with_https_ = false;
    // The service's server redirects from http to https. A token would go by http first.
    bool moved_to_https_ = false;
    std::optional<Token> portal_token_; // to exchange for a token of the server
    bool portal_token_is_cached_ = false;
    Identity_manager_impl::Origin portal_sign_in_; // that a cached portal token comes from
    bool ignore_cached_portal_ = false;
    QString oauth_code_;
    bool refresh_token_dropped_ = false;
    QObject* wait_ =
        nullptr; // a child; the receiver of whatever may end a wait for the application

    QCryptographicHash checksum_{QCryptographicHash::Md5};
    QString upload_item_id_;
    QStringList uploaded_parts_; // the last may be on its way
    QByteArray part_;
    bool is_committing_ = false;
    qint64 upload_size_ = 0;
    qint64 upload_progress_ = 0;
};

} // namespace VorlRuntimeQt

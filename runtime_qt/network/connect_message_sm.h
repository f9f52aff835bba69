#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/messages.h"
#include "runtime_qt/network/transport/http_client.h"
#include "runtime_qt/network/upload_response.h"

#include <QElapsedTimer>
#include <QStringList>
#include <QTimer>

namespace VorlRuntimeQt {

// The state machine of one service request. It signs in when the service asks for that, sends the
// request again with the token, and uploads a file in parts.
//
// Each state is a job that awaits those below it, and there is no table of transitions. Most are
// named for what the request has come to, and not for what they do about it:
//
//   run                          one request, or `upload_in_parts_` with one after another
//     check_for_authentication   sends it with the token that is cached for its server, or without
//       authentication_required  when the service wants a token: gets one, and sends it with that
//         begin_sign_in_         lets one request at a time sign in at the server
//         renew_server_sign_in_  has the sign-in renewed that whoever has no account has borrowed
//         info_page              finds out who gives tokens for this server
//         get_token_             signs in, and at a portal's server once more with its token
//           sign_in_at_token_service_  for an account or a portal's token
//           sign_in_with_oauth_        for a code, a secret or a refresh token
//       take_http_account_       takes what others have answered, if the server asks by HTTP
//       invalid_credentials      when the account is refused: asks the application for another
//
// A step that returns has done its work. One that cannot go on throws: `Begin_anew` has the request
// sent anew, with a sign-in or an account that has turned up elsewhere, and `Failed` ends it;
// `reply_bytes_` then says why. Lives in its client's thread.
class Connect_message_sm : public QObject {
    Q_OBJECT

public:
    Connect_message_sm(Http_client& client, const Connect_message& message,
                       QObject* parent = nullptr);
    ~Connect_message_sm() override;

    // The whole request, as a step of a job. It does not fail: `message` holds the outcome.
    Job<> run();
    // The same without a job, from the next turn of the event loop on.
    void wire_up();

    // Holds the status and the response once the request has ended.
    const Connect_message& message() const { return message_; }

signals:
    // After `wire_up`.
    void signal_state_machine_finished(VorlRuntimeQt::Connect_message_sm* machine);
    void upload_status(const VorlRuntimeQt::Upload_response& response);

private:
    struct Failed {};
    struct Begin_anew {};

    // A wait for something outside of the request, and the receiver of the signals that may end it.
    struct Wait : QTimer {
        Wait() { setSingleShot(true); }
        void end() {
            is_over = true;
            start(0);
        }
        bool is_over = false; // and has not timed out
    };

    // What `message_` has the cached credentials for, while they get themselves another token.
    enum class Renewing { nothing, server, portal };

    struct Token {
        QString value;
        QString referer;
        QDateTime expiry;
        bool https_only = false;
        Identity_manager_impl::Origin origin = nullptr; // for one that is not known to end
    };

    // The request itself: connect_message_sm.cpp.
    Job<> check_for_authentication(Http_request request);
    Job<> attempt_(Http_request request);
    Job<> send_next_(Http_request request);
    Job<Reply_code> send_(Http_request request);
    std::chrono::milliseconds pause_after_(const std::optional<Http_result>& outcome,
                                           const QElapsedTimer& since_asked) const;
    Http_request request_to_(const QUrl& url) const;
    Http_request service_request_() const;
    Http_request with_token_(Http_request request) const;
    void finish_(Message_status status);
    [[noreturn]] void fail_() const;
    [[noreturn]] void fail_(const ServiceError& error);
    [[noreturn]] void fail_for_former_user_();
    [[noreturn]] void fail_without_answer_(const char* reason);
    QString resource_() const;
    // What the credentials know of whom they sign in at.
    Credential_values own_() const { return message_.credentials.values_at(place_()); }
    QUrl place_() const {
        return renewing_ == Renewing::portal ? QUrl(owning_system_) : message_.url;
    }
    static Identity_manager_impl& identities_() { return *Identity_manager_impl::instance_impl(); }

    // Getting a token: token_authentication.cpp.
    Job<> authentication_required(Http_request request);
    bool take_given_token_();
    Job<> info_page();
    Job<> read_info_page_();
    void check_portals_token_service_();
    Job<> get_token_();
    Job<bool> sign_in_at_token_service_();
    Job<> confirm_token_service_();
    // At the token service, if there is one.
    bool shows_account_() const { return !portal_token_ || is_hosted_portal_(); }
    void fail_for_want_of_info_page_();
    Http_request token_request_();
    Job<> token_server();
    Job<bool> may_be_token_of_user_();
    void store_token_(const QUrl& server);
    void store_sign_in_(const Identity_manager_impl::Origin& origin, const QUrl& server,
                        const std::function<void(Credential_values&)>& change);
    void forget_token_service_();
    void invalid_token();
    void secured_service();

    // What others have got already: borrowed_sign_ins.cpp.
    bool check_for_cached_credential_();
    void invalid_cached_token();
    Job<> renew_server_sign_in_();
    Job<> renew_portal_sign_in_();
    Job<bool> renew_sign_in_(Renewing whose, Identity_manager_impl::Entry entry, QString url);
    void take_portal_token_();
    void forget_portal_token_();
    Identity_manager_impl::Entry portal_credential_() const;
    Identity_manager_impl::Entry if_of_portal_(const Identity_manager_impl::Entry& entry) const;
    Identity_manager_impl::Entry if_serves_(const Identity_manager_impl::Entry& entry) const;
    bool is_at_portal_(const QUrl& url) const;
    bool is_hosted_portal_() const;
    bool may_borrow_sign_in_() const;

    // Accounts, and taking turns: credentials_challenge.cpp.
    void begin_attempt_();
    Job<> begin_sign_in_();
    Job<> invalid_credentials();
    void leave_credentials_of_others_();
    bool begin_question_();
    Job<> join_question_();
    Job<> wait_for_application_(Wait& wait);
    Job<> wait_for_sign_in_(Wait& wait);
    bool is_for_user_alone_() const { return message_.ends_with_sign_in || message_.is_changing(); }
    void learn_from_others_();
    [[noreturn]] void fail_for_want_of_sign_in_() const;
    [[noreturn]] void end_for_former_user_();
    void end_sign_in_();
    bool take_http_account_();
    void keep_http_account_();
    QString server_() const;

    // OAuth: oauth_authorization.cpp.
    Job<QUrl> sign_in_with_oauth_();
    QUrl oauth_endpoint_() const;
    QString authorization_url_() const;
    Job<> check_oauth_code();
    Job<> ask_for_oauth_code_(Wait& wait);
    Http_request generate_oauth_token() const;
    bool store_oauth_reply_();
    void release_oauth_code_();
    void invalid_oauth_token_();
    void drop_refresh_token_(const QString& refused);

    // Uploads: file_upload.cpp.
    void set_multipart_body_(Http_request& request, const QByteArray& data,
                             const QString& file_name, const QVariantMap& fields) const;
    Job<> upload_in_parts_();
    bool is_answered_() const;
    Job<> register_upload_(Upload_state& state);
    bool is_answer_lost_() const;
    Job<> send_parts_(Upload_state& state, qint64 start, qint64 next_bytes, bool is_connected,
                      bool& is_commit_repeated);
    Http_request multipart_upload_part(const QUrl& upload, const QByteArray& bytes,
                                       const QString& number) const;
    Http_request multipart_upload_commit(const QUrl& upload, int parts,
                                         const QByteArray& checksum) const;
    Upload_response report_upload_(qint64 size, qint64 progress);
    [[noreturn]] void fail_to_open_upload_();

    Http_client& client_;
    Connect_message message_;
    const Shared_credentials given_credentials_; // with the message, which may leave them
    QByteArray reply_bytes_; // the last reply, or the JSON of the network error in its place
    QByteArray error_body_;  // what came with that error, if it was a status
    int status_ = 0;         // of HTTP; 0 when no answer came
    std::chrono::seconds clock_lead_{0}; // as the last reply showed it; see Http_result

    Token token_; // that the request goes out with
    QStringList refused_tokens_;
    QByteArray refusal_; // the service's, when it wanted a token
    QUrl token_service_;
    // For want of the information page. The credentials keep it only once it has given a token.
    bool is_token_service_guessed_ = false;
    QByteArray info_failure_; // what came in place of that page, if it may pass by itself
    QString owning_system_;
    bool probe_with_https_ = false;
    // The service's server redirects from http to https. A token would go by http first.
    bool moved_to_https_ = false;
    Identity_manager_impl::Origin own_sign_in_; // of the message's credentials, as it began

    std::optional<Token> portal_token_; // to exchange for a token of the server
    // Whose sign-in that token comes from, unless this request has got it by itself.
    Identity_manager_impl::Origin portal_sign_in_;
    bool ignore_cached_portal_ = false;
    Renewing renewing_ = Renewing::nothing;
    std::vector<Shared_credentials> renewed_; // or tried to: each has one chance

    Credential_values tried_; // the credentials as this attempt found them, or as last asked about
    bool is_signing_in_ = false;
    bool is_asking_ = false;                 // the application
    Identity_manager_impl::Sign_in sign_in_; // what it has come to so far
    // Over when another request's sign-in at this server has ended since the attempt began.
    std::unique_ptr<Wait> others_;
    std::shared_ptr<UserCredentials> asked_credentials_; // if not the message's own
    Identity_manager_impl::Sign_in others_sign_in_;
    bool is_credential_cached_ = false; // since the attempt began

    QString oauth_code_;
    bool refresh_token_dropped_ = false;

    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt

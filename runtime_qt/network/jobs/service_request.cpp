#include "runtime_qt/network/jobs/service_request.h"

#include "core/common/exception.h"
#include "core/common/json_parser.h"
#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/downloads/network_reply.h"
#include "runtime_qt/network/network_manager.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/network_retry.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/replaced_file.h"
#include "utility_qt/secret_utility.h"
#include "utility_qt/server_pause.h"
#include "utility_qt/single_send.h"

#include <QFileInfo>

#include <cstdio>
#include <unistd.h>

namespace VorlRuntimeQt {
namespace {

using Cause = Job_failure::Cause;

constexpr int largest_reply_read_in_place = 64 * 1024;
constexpr std::chrono::seconds longest_nap(5); // while a server wants to be left alone

enum class Expected { json_object, json_text, anything };

struct Service_reply {
    QByteArray bytes;
    QVariantMap members;
    bool is_object = false;
    std::optional<ServiceError> refusal;
};

// One manager serves a whole job, so that its connections are kept.
Network_manager& manager_of(Job_run& run) {
    auto* manager = run.context().findChild<Network_manager*>();
    if (!manager) {
        manager = new Network_manager;
        manager->setParent(&run.context());
    }
    return *manager;
}

bool is_whole_json_object(const QByteArray& text) {
    using namespace Vorl_runtimecore::Common;
    try {
        auto json = JSON_parser::borrowing(std::string_view(text.constData(), text.size()));
        if (json.next_token() != JSON_token::start_object)
            return false;
        json.skip_children();
        return json.current_token() == JSON_token::end_object;
    } catch (const Exception&) {
        return false;
    }
}

Service_reply read_service_reply(QByteArray bytes, Expected expected) {
    Service_reply reply;
    reply.bytes = bytes;
    if (expected == Expected::json_object || bytes.contains("\"error\""))
        reply.is_object = JSON_helper::load_JSON_utf8(reply.members, bytes);
    else if (expected == Expected::json_text)
        reply.is_object = is_whole_json_object(bytes);

    if (const QVariant error = reply.members.value("error"); error.isValid()) {
        reply.refusal.emplace().fromVariantMap(reply.members);
        if (reply.refusal->isEmpty())
            reply.refusal = {-1, "The service reported an error.", error.toString()};
    }
    return reply;
}

Job_failure failure_without_answer(const ServiceError& error, bool may_have_changed) {
    if (!may_have_changed)
        return Job_failure(ServiceError::of_network(error.code(), error.message(), error.details()),
                           Cause::no_answer);
    const bool is_said = error.message().contains(NetworkUtility::outcomeUnknownText);
    const QString text =
        is_said ? error.message() : NetworkUtility::withUnknownOutcome(error.message());
    return Job_failure({error.code(), text, error.details()}, Cause::outcome_unknown);
}

// The application has been asked about it, and would be each time.
bool is_certificate_refused(const Job_failure& failure) {
    return failure.error().code() == QNetworkReply::SslHandshakeFailedError &&
           Identity_manager_impl::instance_impl()->is_asked_about_ssl_errors();
}

// Likewise, for a server that wants an account by HTTP.
bool is_account_asked_for(const Job_failure& failure) {
    return failure.cause() == Cause::no_answer && failure.error().code() == account_required_code &&
           IdentityManager::isUserCredentialsRequiredConnected();
}

ServiceError download_failure(const QString& details) {
    return {-1, "Download failed", details};
}

void put_download_in_place(QString part_path, QString path) {
    const auto rename = [&] {
        return std::rename(QFile::encodeName(part_path), QFile::encodeName(path)) == 0;
    };
    QFile part(part_path);
    if (!part.open(QIODevice::ReadOnly) || ::fsync(part.handle()) != 0 ||
        !replaceFile(path, rename))
        throw Job_failure(download_failure("Unable to write file: " + path));
}

} // namespace

struct Service_steps {
    static Connect_message message_of(const Service_request& request) {
        Connect_message message = request.message_;
        // The URL may come from a server, which must not have local files read.
        if (!FileUtility::isUrl(message.url)) {
            throw Job_failure({QNetworkReply::ProtocolUnknownError, "The URL is no web address.",
                               SecretUtility::masked(message.url)});
        }
        if (request.posts_items_) {
            message.request_type = Connect_message::Request_type::post;
            message.body = form_of_query(message.url);
            message.url.setQuery(QString());
        }
        message.query_as_form |= is_too_long_for_get(request.message_.url);
        return message;
    }

    static Job<Service_reply> ask_once(Service_request request, Expected expected) {
        Job_run& run = co_await Job_detail::This_run();
        run.throw_if_cancelled();
        request.message_.wants_json = request.message_.wants_json && expected != Expected::anything;
        Connect_message_sm machine(manager_of(run).client(), message_of(request));
        if (request.on_upload_)
            QObject::connect(&machine, &Connect_message_sm::upload_status, request.on_upload_);
        manager_of(run).keep_room({});
        co_await machine.run();

        const Connect_message& answer = machine.message();
        manager_of(run).keep_room(answer.room);
        Service_reply reply;
        // A cancellation must not hide the answer to a change, and would at the next wait.
        if (answer.response.size() <= largest_reply_read_in_place || answer.is_changing())
            reply = read_service_reply(answer.response, expected);
        else
            reply = co_await on_pool(read_service_reply, answer.response, expected);
        const bool is_repaired = !reply.is_object && !reply.refusal && request.repair_;
        if (is_repaired) {
            const QByteArray repaired = co_await on_pool(request.repair_, answer.response);
            reply = co_await on_pool(read_service_reply, repaired, expected);
        }

        if (reply.refusal && answer.certificate_refused)
            throw failure_without_answer(*reply.refusal, false);
        if (reply.refusal && (answer.unanswered || answer.outcome_unknown))
            throw failure_without_answer(*reply.refusal, answer.outcome_unknown);
        if (reply.refusal)
            throw Job_failure(*reply.refusal);
        if (answer.is_web_page && request.refuses_page_but_of_size_ &&
            *request.refuses_page_but_of_size_ != answer.response.size()) {
            const QString text = NetworkUtility::webPageText;
            throw Web_page_refused(failure_without_answer({-1, text, text}, answer.is_changing()));
        }
        if (expected != Expected::anything && !reply.is_object) {
            const QString text = answer.is_web_page      ? NetworkUtility::webPageText
                                 : reply.bytes.isEmpty() ? "The service's reply is empty."
                                                         : "The service's reply is no JSON object.";
            throw failure_without_answer({-1, text, text}, answer.is_changing());
        }
        if (answer.status == Message_status::failed && reply.is_object && !is_repaired)
            throw Job_failure("The service did not carry out the request.");
        co_return reply;
    }

    static Job<Service_reply> ask(Service_request request, Expected expected) {
        const bool changes = message_of(request).is_changing();
        for (int retries = changes ? 0 : request.retries_;; --retries) {
            try {
                co_return co_await ask_once(request, expected);
            } catch (const Job_failure& failure) {
                if (retries <= 0 || failure.cause() != Cause::no_answer ||
                    is_certificate_refused(failure))
                    throw;
            }
            co_await pause_for(request.retry_pause_);
            // Another request may find that the server is fit again.
            for (auto left = ServerPause::left(request.url()); left.count() > 0;
                 left = ServerPause::left(request.url()))
                co_await pause_for(std::min<std::chrono::milliseconds>(left, longest_nap));
        }
    }

    static Job<> download(Service_request request, QString path) {
        Job_run& run = co_await Job_detail::This_run();
        run.throw_if_cancelled();
        const Connect_message message = message_of(request);
        QFile part(path + ".part");
        if (path.isEmpty() || !FileUtility::mkpath(QFileInfo(path).absolutePath()) ||
            !FileUtility::openOwn(part) || !part.seek(part.size()))
            throw Job_failure(download_failure("Unable to open file: " + part.fileName()));

        QElapsedTimer since_cut; // what came before may have taken hours
        for (bool is_whole = false; !is_whole;) {
            const auto reply = manager_of(run).get_network_reply(message, part.size());
            const auto leave = [&](const Shared_credentials& signed_out) {
                if (message.ends_with_sign_in && signed_out == message.credentials)
                    reply->fail(Identity_manager_impl::error_of_ended_request());
            };
            QObject::connect(Identity_manager_impl::instance_impl(),
                             &Identity_manager_impl::sign_in_ended, reply.get(), leave);
            reply->set_out_stream(part);
            co_await signal_of(reply.get(), &Network_reply::download_complete);
            is_whole = reply->error().isEmpty();
            if (!is_whole && !since_cut.isValid())
                since_cut.start();
            std::chrono::milliseconds pause(0);
            if (message.waits_if_put_off && reply->is_unanswered())
                pause = ServerPause::worthWaiting(message.url,
                                                  std::chrono::milliseconds(since_cut.elapsed()));
            if (!is_whole && pause.count() == 0)
                throw Job_failure(reply->error(),
                                  reply->is_unanswered() ? Cause::no_answer : Cause::other);
            if (!is_whole)
                co_await pause_for(pause);
        }
        part.close();
        co_await on_pool(put_download_in_place, part.fileName(), path);
    }
};

Service_request::Service_request(const QString& url, const Shared_credentials& credentials)
    : message_(0, QUrl(url), credentials) {}

Service_request Service_request::below(const QString& path) const {
    return plain_(with_path_appended(message_.url, path), message_.credentials);
}

Service_request Service_request::at(const QString& url) const {
    const bool at_home = SecretUtility::mayReceiveSecretOf(QUrl(url), message_.url);
    Service_request result =
        plain_(QUrl(url), at_home ? message_.credentials : Shared_credentials());
    result.message_.may_sign_in &= site_of(result.url()) == site_of(message_.url);
    return result;
}

Service_request Service_request::plain_(const QUrl& url,
                                        const Shared_credentials& credentials) const {
    Service_request result({0, url, credentials});
    result.message_.may_sign_in = message_.may_sign_in;
    result.message_.ends_with_sign_in = message_.ends_with_sign_in;
    result.message_.waits_if_put_off = message_.waits_if_put_off;
    return result;
}

Service_request& Service_request::add(const QString& key, const QVariant& value) {
    const int type = value.userType();
    const bool is_json = type == QMetaType::QVariantMap || type == QMetaType::QVariantList ||
                         type == QMetaType::QStringList;
    const QVariant tree = type == QMetaType::QStringList ? QVariant(value.toList()) : value;
    AddUrlQueryItem(message_.url, key,
                    is_json ? JSON_helper::variant_to_JSON(tree) : value.toString());
    return *this;
}

Service_request& Service_request::add(const QVariantMap& items) {
    for (auto item = items.begin(); item != items.end(); ++item)
        add(item.key(), item.value());
    return *this;
}

Service_request& Service_request::post() {
    posts_items_ = true;
    return *this;
}

Service_request& Service_request::post_with_query() {
    message_.request_type = Connect_message::Request_type::post;
    message_.content_type = "application/x-www-form-urlencoded";
    posts_items_ = is_too_long_for_get(message_.url);
    return *this;
}

Service_request& Service_request::ends_with_sign_in() {
    message_.ends_with_sign_in = true;
    return *this;
}

Service_request& Service_request::waits_if_put_off() {
    message_.waits_if_put_off = true;
    return *this;
}

Service_request& Service_request::changes() {
    message_.changes = true;
    return *this;
}

Service_request& Service_request::may_be_repeated() {
    message_.may_be_repeated = true;
    return *this;
}

Service_request& Service_request::asks_only() {
    message_.asks_only = true;
    return *this;
}

Service_request& Service_request::retries(int count, std::chrono::milliseconds pause) {
    retries_ = count;
    retry_pause_ = pause;
    return *this;
}

Service_request& Service_request::light() {
    message_.is_light = true;
    return *this;
}

Service_request& Service_request::timeout(std::chrono::milliseconds silence) {
    message_.timeout = silence;
    return *this;
}

Service_request& Service_request::repairs(QByteArray (*repair)(QByteArray)) {
    repair_ = repair;
    return *this;
}

Service_request& Service_request::refuses_web_page(qint64 size) {
    refuses_page_but_of_size_ = size;
    return *this;
}

Service_request& Service_request::on_upload(std::function<void(const Upload_response&)> report) {
    on_upload_ = std::move(report);
    return *this;
}

void fail_if_signed_out(const std::stop_token& user) {
    if (user.stop_requested())
        throw Job_failure(Identity_manager_impl::error_of_ended_request());
}

bool is_lost(const Job_failure& failure, NetworkRetry& retry) {
    if (is_certificate_refused(failure) || is_account_asked_for(failure))
        retry.holdBack();
    const int code = failure.error().code(); // a service's, if it is positive
    return failure.cause() == Cause::no_answer || failure.cause() == Cause::no_room ||
           (code > 0 && NetworkUtility::passesByItself(code));
}

Job<QVariantMap> request_json(Service_request request) {
    const Service_reply reply = co_await Service_steps::ask(request, Expected::json_object);
    co_return reply.members;
}

Job<QByteArray> request_json_text(Service_request request) {
    const Service_reply reply = co_await Service_steps::ask(request, Expected::json_text);
    co_return reply.bytes;
}

Job<QByteArray> request_bytes(Service_request request) {
    const Service_reply reply = co_await Service_steps::ask(request, Expected::anything);
    co_return reply.bytes;
}

Job<> download_file(Service_request request, QString path) {
    return Service_steps::download(std::move(request), std::move(path));
}

} // namespace VorlRuntimeQt

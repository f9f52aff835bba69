/*
 * Keeps each request as a job in one of two lists, waiting or running, and moves it by splicing,
 * so the iterator that a transfer's callback holds stays valid. Free places are filled from the
 * front of the waiting list, a reply is then judged, and the job is either answered and erased or
 * put back at the front. After a refused token, one sign-in runs per service URL, and jobs of that
 * URL are passed over until it ends. No lock guards this state, so calls and callbacks have to
 * come on one thread.
 */
#include "runtime_qt/network/tile_fetcher.h"

#include "runtime_qt/network/transport/urls.h"
#include "utility_qt/answer_text.h"
#include "utility_qt/network_utility.h"

namespace VorlRuntimeQt {
namespace {

constexpr std::chrono::seconds pause_after_failed_sign_in(30);

bool is_image_request(const Tile_request_message& message) {
    return message.layer_kind == Tiled_layer_type::Extent_image ||
           message.layer_kind == Tiled_layer_type::Wms_image;
}

// Two tiles of one layer never match, so only images displace each other.
bool are_images_of_one_layer(const Tile_request_message& a, const Tile_request_message& b) {
    return is_image_request(a) && is_image_request(b) && a.layer_id == b.layer_id;
}

bool refuses_token(const QByteArray& reply) {
    const Reply_code code = JSON_helper::check_reply(reply);
    return code == Reply_code::authentication_required || code == Reply_code::invalid_token;
}

bool refuses_user(const Http_result& result) {
    constexpr int unauthorized = 401, forbidden = 403;
    ServiceError error;
    // Only a short body that looks like JSON is parsed, which spares turning a large picture into
    // text. The code inside counts beside the HTTP status: a reply with status 200 and code 403 in
    // its body is a refusal too.
    if (result.body.startsWith('{') && result.body.size() <= NetworkUtility::longestRefusal)
        error.fromJson(QString::fromUtf8(result.body));
    return result.status == unauthorized || result.status == forbidden || error.code() == forbidden;
}

// Where a service fails, it says so in words.
bool carries_picture(const Http_result& result) {
    // A hundred bytes are enough to tell, and trimming them keeps leading blanks or line breaks
    // from hiding the brace or bracket of an error text.
    const QByteArray start = result.body.left(100).trimmed();
    return result.complete && result.error == QNetworkReply::NoError && !start.isEmpty() &&
           !result.is_web_page && !start.startsWith('{') && !start.startsWith('<');
}

} // namespace

Tile_fetcher::Tile_fetcher(Http_client& client, On_answer on_answer)
    : client_(client), on_answer_(std::move(on_answer)) {
    // The receiver is the member object and not the fetcher, which is no QObject. The connection
    // ends with that member, so the lambda cannot run on a destroyed fetcher.
    QObject::connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_found,
                     &machines_, [this] {
                         // A default timer has already expired, so the next refused tile may start
                         // a sign-in at once, even with the credentials that failed before.
                         for (auto& [url, sign_in] : sign_ins_)
                             sign_in.pause = {};
                     });
}

void Tile_fetcher::request(const Tile_request_message& message) {
    if (is_image_request(message)) {
        const auto is_outdated = [&](const Job& job) {
            return are_images_of_one_layer(job.message, message);
        };
        // A running job that is removed takes its transfer with it and frees its place, which the
        // new image may get right away.
        waiting_.remove_if(is_outdated);
        running_.remove_if(is_outdated);
    }
    waiting_.emplace_back().message = message;
    send_waiting_();
}

void Tile_fetcher::cancel(const S_tile_key& key) {
    for (Jobs* const jobs : {&waiting_, &running_}) {
        const auto job =
            std::ranges::find_if(*jobs, [&](const Job& job) { return job.message.key() == key; });
        // The search has to stop here: answering erases the job and calls the receiver, which may
        // change both lists. If the same key was requested twice, one call gives up one of the
        // two, a waiting one first.
        if (job != jobs->end())
            return answer_(*jobs, job, Message_status::cancelled);
    }
}

int Tile_fetcher::unanswered_count() const {
    return static_cast<int>(waiting_.size() + running_.size());
}

void Tile_fetcher::send_waiting_() {
    auto next = waiting_.begin();
    while (next != waiting_.end() && running_.size() < Http_client::transfers_per_server) {
        // The iterator moves on before the job is spliced, as it would otherwise continue in the
        // other list. A job that is passed over keeps its place, while later ones for other
        // services overtake it.
        const auto job = next++;
        if (is_signing_in_(*job))
            continue;
        running_.splice(running_.end(), waiting_, job);
        // Remembered so that a refusal can be compared with the token held by then.
        job->token = job->message.credentials.values_at(QUrl(job->message.url)).token;
        Http_request request = request_for_(*job);
        request.max_reply_bytes = is_image_request(job->message) ? Http_request::largest_image_bytes
                                                                 : Http_request::largest_tile_bytes;
        request.is_cheap = request.may_be_missing = !is_image_request(job->message);
        job->transfer = std::make_unique<Http_transfer>(
            client_, std::move(request),
            [this, job](const Http_result& result) { on_reply_(job, result); });
    }
}

bool Tile_fetcher::is_signing_in_(const Job& job) const {
    const auto sign_in = sign_ins_.find(job.message.url);
    // An entry without a machine only records a pause and does not hold tiles back.
    return sign_in != sign_ins_.end() && sign_in->second.machine;
}

Http_request Tile_fetcher::request_for_(Job& job) const {
    const Tile_request_message& message = job.message;
    const QUrl service(message.url);
    // These tiles go out without credentials or token, and their address is used just as it
    // stands.
    if (message.layer_kind == Tiled_layer_type::Url_tile)
        return {service, nullptr};

    Http_request request(service, message.credentials);
    if (!is_image_request(message)) {
        const QString tile =
            QString::asprintf("/tile/%d/%d/%d", message.level, message.row, message.column);
        const auto redirected = redirected_urls_.find(message.url);
        // Set anew at each sending. A job that has already found no picture at the remembered
        // place goes to the service itself, so it cannot go back and forth.
        job.redirected = redirected != redirected_urls_.end() && !job.asks_service;
        request.url = with_path_appended(job.redirected ? *redirected : service, tile);
        request.add_token();
        return request;
    }
    request.url = with_path_appended(service, message.path);
    request.add_token();
    for (auto item = message.parameters.begin(); item != message.parameters.end(); ++item)
        AddUrlQueryItem(request.url, item.key(), item.value());
    if (message.layer_kind == Tiled_layer_type::Extent_image) {
        request.obey_post_switch();
        // The length can be judged only now that the path, the token and all parameters are in the
        // address.
        if (is_too_long_for_get(request.url))
            request.method = Http_request::Method::post_query;
    }
    return request;
}

void Tile_fetcher::on_reply_(Jobs::iterator job, const Http_result& result) {
    job->transfer.reset();
    // This comes first because a refused token leads to another try, while the code below would
    // report it as an ordinary failure.
    if (refuses_token(result.body))
        return on_token_refused_(job);

    Tile_request_message& message = job->message;
    const bool is_picture = carries_picture(result);
    // The remembered place has let this tile down. It is forgotten for the whole service, and the
    // job asks the service itself next, ahead of all others.
    if (job->redirected && !is_picture) {
        redirected_urls_.remove(message.url);
        job->asks_service = true;
        waiting_.splice(waiting_.begin(), running_, job);
        return send_waiting_();
    }
    if (result.redirected && is_picture && message.layer_kind == Tiled_layer_type::Service_tile) {
        // For an address ending in "/tile/3/5/2?token=x", what comes before "/tile/" is kept. The
        // query is dropped so that no token is remembered with it.
        const QString tile = result.url.toString(QUrl::RemoveQuery | QUrl::FullyEncoded);
        if (const int end = tile.lastIndexOf("/tile/"); end > 0)
            redirected_urls_.insert(message.url, QUrl(tile.left(end)));
    }
    message.lost = result.is_lost();
    message.is_web_page = result.is_web_page;
    message.is_refused = !is_picture && refuses_user(result);
    message.certificate_refused = result.certificate_refused;
    message.etag = QString::fromLatin1(result.etag);
    // A body that broke off is dropped, so that half a picture is not passed on as a tile.
    // Completed means no more than that there are bytes: an error text counts as well, and the
    // receiver has to look at the flags.
    message.data = result.complete ? result.body : QByteArray();
    if (result.complete && message.lost) {
        const QString reason =
            AnswerText::whyNone(result.url, result.status, result.is_page_of_stranger);
        if (!reason.isEmpty())
            message.data = reason.toUtf8();
    }
    answer_(running_, job,
            message.data.isEmpty() ? Message_status::failed : Message_status::completed);
}

void Tile_fetcher::on_token_refused_(Jobs::iterator job) {
    job->message.is_refused = true;
    const Tile_request_message& message = job->message;
    if (!message.credentials || message.layer_kind == Tiled_layer_type::Url_tile)
        return answer_(running_, job, Message_status::failed);

    const Credential_values now = message.credentials.values_at(QUrl(message.url));
    // The token may have been replaced while the tile was under way. Sent with A while the
    // credentials now hold B, the tile only needs sending again, without a sign-in.
    const bool renewed = !now.token.isEmpty() && now.token != job->token;
    const Sign_in& sign_in = sign_ins_[message.url];
    // While tiles are being sent again, the token is a new one: another would not help.
    const auto is_resent = [&](const Job& other) {
        return other.sent_again && other.message.url == message.url;
    };
    const bool new_token_refused =
        !renewed && !sign_in.machine &&
        (std::ranges::any_of(running_, is_resent) || std::ranges::any_of(waiting_, is_resent));
    // Each tile gets one more try. If the token is unchanged, no sign-in runs and other tiles are
    // already being sent again, then the new token itself is being refused, and a pause keeps the
    // tiles from signing in over and over.
    if (job->sent_again || new_token_refused) {
        if (new_token_refused)
            pause_sign_in_(message.url, message.credentials);
        return answer_(running_, job, Message_status::failed);
    }
    if (!renewed && !sign_in.machine) {
        // During the pause the same credentials would only fail again. Different ones may try at
        // once.
        if (!sign_in.pause.hasExpired() && now.is_equivalent(sign_in.failed_with))
            return answer_(running_, job, Message_status::failed);
        // The sign-in has to be entered before the job goes back to waiting, or the job would be
        // sent again at once instead of being held.
        sign_in_(*job);
    }

    job->sent_again = true;
    waiting_.splice(waiting_.begin(), running_, job);
    send_waiting_();
}

void Tile_fetcher::sign_in_(const Job& job) {
    const Tile_request_message& tile = job.message;
    const Connect_message description(tile.layer_id, QUrl(tile.url), tile.credentials);
    // The refused token is taken out of both places before the sign-in starts, which might
    // otherwise pick it up again.
    Identity_manager_impl::instance_impl()->remove_stale_credential(
        description.url.toString(QUrl::RemoveQuery), job.token);
    tile.credentials->discard_token(job.token);

    auto* const machine = new Connect_message_sm(client_, description, &machines_);
    sign_ins_[tile.url].machine = machine;
    // Connected before the machine starts, in case it finishes straight away. The URL is copied
    // because the job may be cancelled in the meantime.
    QObject::connect(machine, &Connect_message_sm::signal_state_machine_finished,
                     [this, machine, url = tile.url] {
                         // The machine is still sending its signal, so it may not be deleted on
                         // the spot, and its message is read just after.
                         machine->deleteLater();
                         on_signed_in_(url, machine->message());
                     });
    machine->wire_up();
}

void Tile_fetcher::on_signed_in_(const QString& url, const Connect_message& outcome) {
    // This lifts the hold on the waiting tiles, and it has to come before a pause is entered under
    // the same URL.
    sign_ins_.erase(url);
    Jobs refused;
    if (outcome.status != Message_status::completed) {
        // A lost connection says nothing about the credentials, so it brings no pause.
        if (!outcome.lost)
            pause_sign_in_(url, outcome.credentials);
        for (auto next = waiting_.begin(); next != waiting_.end();) {
            const auto job = next++;
            if (job->message.url != url)
                continue;
            job->message.lost = outcome.lost;
            job->message.certificate_refused = outcome.certificate_refused;
            refused.splice(refused.end(), waiting_, job);
        }
    }
    // The refused jobs sit in a local list by now, out of reach of whatever the receiver requests
    // or cancels while it is being answered.
    send_waiting_();
    while (!refused.empty())
        answer_(refused, refused.begin(), Message_status::failed);
}

void Tile_fetcher::pause_sign_in_(const QString& url, const Shared_credentials& credentials) {
    // This replaces the whole entry, so no machine is left in it, and notes which credentials
    // failed.
    sign_ins_[url] = {nullptr, QDeadlineTimer(pause_after_failed_sign_in),
                      credentials.values_at(QUrl(url))};
}

// The receiver may ask for more, so everything is in order before it is called.
void Tile_fetcher::answer_(Jobs& jobs, Jobs::iterator job, Message_status status) {
    // The message is taken out first because erasing destroys the job and its transfer. Callers
    // may not use the iterator afterwards.
    Tile_request_message message = std::move(job->message);
    jobs.erase(job);
    send_waiting_();
    message.status = status;
    on_answer_(message);
}

} // namespace VorlRuntimeQt

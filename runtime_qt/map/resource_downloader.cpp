/*
 * Fetches resources by URL for the core and sorts the replies. download notes the URL under a new
 * id and emits a request to the dispatcher; deliver_ takes the reply and either answers
 * `resources_` or keeps the URL for later, in `missing_` when the reply was lost and in `refused_`
 * when the service wants a sign-in. From there ask_again_ and ask_as_user_ send it through
 * download once more. Replies may arrive on another thread, so `mutex_` guards these lists, and
 * deliver_ reaches `retry_` only by queued calls.
 */
#include "runtime_qt/map/resource_downloader.h"

#include "core/map_renderer/map/resource_request_manager.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/dispatcher_thread.h"
#include "runtime_qt/symbols/core_values.h"
#include "utility_qt/file_utility.h"

namespace VorlRuntimeQt {

namespace {

using Core_resource = Vorl_runtimecore::Map_renderer::Resource;

// In MB, for the pictures of all symbols from the web, without the first MB of each.
constinit Vorl_runtimecore::Common::Shared_room room_for_pictures(128);

// Services send their errors as JSON, also with a status that says success.
bool carries_resource(const Connect_message& reply) {
    if (reply.status != Message_status::completed || reply.response.isEmpty())
        return false;
    ServiceError error;
    // Looking for a brace near the start spares parsing whole pictures as JSON.
    if (reply.response.left(64).trimmed().startsWith('{'))
        error.fromJson(QString::fromUtf8(reply.response));
    return error.isEmpty();
}

Core_resource resource_of(const QByteArray& bytes) {
    // No bytes make a null resource, which deliver_ reports as unavailable.
    return {{bytes.begin(), bytes.end()}, bytes.isEmpty()};
}

// The core takes no SVG, which may be a stranger's.
Core_resource resource_in_file(const QByteArray& bytes, const QString& url, float ratio) {
    const auto picture = picture_in_file(bytes, ratio);
    if (!picture)
        qWarning("The picture of a symbol cannot be read: %s", qUtf8Printable(url));
    return {{}, !picture, picture};
}

bool lacks_sign_in(const Connect_message& reply) {
    const Reply_code code = JSON_helper::check_reply(reply.response);
    return code == Reply_code::authentication_required || code == Reply_code::invalid_token;
}

} // namespace

Resource_downloader::Resource_downloader(std::shared_ptr<Resources> resources)
    : resources_(std::move(resources)), dispatcher_(std::make_unique<Dispatcher_thread>()) {
    connect(this, &Resource_downloader::request, dispatcher_.get(),
            &Dispatcher_thread::receive_connect_request);
    // Direct, so deliver_ runs on the thread that emits the reply and does not wait for this
    // object's event loop.
    connect(dispatcher_.get(), &Dispatcher_thread::signal_connect_response, this,
            &Resource_downloader::deliver_, Qt::DirectConnection);
    connect(&retry_, &NetworkRetry::due, this, &Resource_downloader::ask_again_);
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::credential_cached, this,
            &Resource_downloader::ask_as_user_);
}

// Stands here because the header only declares Dispatcher_thread, and unique_ptr needs the whole
// type to delete it.
Resource_downloader::~Resource_downloader() = default;

// A symbol's JSON may be a stranger's, so its paths are not looked up on this machine.
void Resource_downloader::download(const QString& url) {
    if (QUrl(url).scheme().isEmpty())
        qWarning(
            "The picture of a symbol needs a whole URL, as Qt.resolvedUrl() gives it, and not: %s",
            qUtf8Printable(url));
    Connect_message message(next_id_++, QUrl(url), nullptr);
    message.wants_json = false;
    message.may_be_missing = true;
    message.may_sign_in = false; // whoever made the map chose the address, not the user
    {
        // Noted before the request goes out, since the reply may come on another thread before
        // emit returns.
        const std::lock_guard lock(mutex_);
        names_.insert(message.id, url);
    }
    emit request(message);
}

void Resource_downloader::retry_now() {
    retry_.askNow();
    resources_->ask_again();
}

void Resource_downloader::deliver_(const Connect_message& reply) {
    std::unique_lock lock(mutex_);
    const QString url = names_.take(reply.id);
    // The lock is not held during calls into `resources_`: a download called from there on this
    // thread would lock the mutex twice.
    lock.unlock();

    const std::string name = url.toStdString();
    const bool is_refused = !reply.lost && lacks_sign_in(reply);
    // The core answers whether the resource is still awaited; if not, the URL goes on neither
    // list.
    const bool is_awaited = (reply.lost || is_refused) && resources_->on_resource_delayed(name);
    const bool is_delayed = is_awaited && !is_refused;
    lock.lock();
    // Indexing `refused_` makes an empty entry, or leaves the present one with the tokens that
    // were already tried.
    if (is_delayed)
        missing_.append(url);
    else if (is_awaited)
        refused_[url];
    else
        refused_.remove(url);
    const bool is_complete = missing_.isEmpty() && names_.isEmpty();
    lock.unlock();
    if (is_refused) // somebody may have signed in meanwhile
        QMetaObject::invokeMethod(this, &Resource_downloader::ask_as_user_, Qt::QueuedConnection);
    if (reply.certificate_refused)
        QMetaObject::invokeMethod(&retry_, &NetworkRetry::holdBack, Qt::QueuedConnection);
    if (is_delayed)
        QMetaObject::invokeMethod(
            &retry_, [this, url] { retry_.miss(url); }, Qt::QueuedConnection);
    else if (is_complete)
        QMetaObject::invokeMethod(&retry_, &NetworkRetry::settle, Qt::QueuedConnection);
    // The core has been told of the delay above, so it gets no final answer yet.
    if (reply.lost || is_refused)
        return;
    const bool is_file = !FileUtility::isUrl(QUrl(url));
    // The room is asked for last, since has_room_for_ keeps what it takes for as long as this
    // object lives.
    const bool is_kept = carries_resource(reply) && (is_file || has_room_for_(reply.response));
    const Core_resource resource = !is_kept  ? resource_of({})
                                   : is_file ? resource_in_file(reply.response, url, screen_ratio_)
                                             : resource_of(reply.response);
    if (resource.is_null)
        resources_->on_resource_unavailable(name);
    else
        resources_->on_resource_available(name, resource);
}

bool Resource_downloader::has_room_for_(const QByteArray& picture) {
    // Rounds down: 5,500,000 bytes take 5 MB, and less than 1,048,576 bytes take none.
    const int megabytes = picture.size() >> 20;
    if (megabytes == 0)
        return true;
    auto room = room_for_pictures.take(megabytes);
    if (!room) {
        qWarning("A symbol lacks its picture of %d MB: all together take too much.", megabytes);
        return false;
    }
    const std::lock_guard lock(mutex_);
    rooms_.push_back(std::move(room));
    return true;
}

void Resource_downloader::ask_again_() {
    std::unique_lock lock(mutex_);
    // Emptied under the lock but asked for without it, as download locks the mutex itself. A URL
    // that is lost again comes back through deliver_.
    const QStringList urls = std::exchange(missing_, {});
    lock.unlock();
    for (const QString& url : urls)
        download(url);
}

void Resource_downloader::ask_as_user_() {
    QStringList urls;
    std::unique_lock lock(mutex_);
    for (auto refused = refused_.begin(); refused != refused_.end(); ++refused) {
        const QString token =
            Identity_manager_impl::instance_impl()->entry(refused.key()).values().token;
        // Each token is tried once for a URL. Otherwise a service that refuses it would be asked
        // without end, since each refusal leads here again.
        if (token.isEmpty() || refused->contains(token))
            continue;
        refused->append(token);
        urls.append(refused.key());
    }
    lock.unlock();
    for (const QString& url : urls)
        download(url);
}

} // namespace VorlRuntimeQt

/*
 * Keeps a request for each name that was asked for and has no resource yet, and a cache of the
 * resources that came. A request is asked while the host owes an answer, delayed while it goes on
 * trying, and refused after an answer without data; from there the next call for the name, or
 * ask_again, asks anew. Handlers in waiting hear of the next answer, whatever it is, while those
 * in missing hear again only if a resource comes. The mutex guards all of this and is released
 * before handlers are told of an answer.
 */
#include "core/map_renderer/map/resource_request_manager.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

namespace {

bool is_file(const std::string& name) {
    return name.starts_with("file:") || name.starts_with("qrc:");
}

} // namespace

void Resource_request_manager::initialize(std::shared_ptr<Resource_request_callback> callback) {
    const std::lock_guard lock(mutex_);
    if (!callback_)
        callback_ = std::move(callback);
}

const Resource& Resource_request_manager::get_or_request_resource(const std::string& name,
                                                                  Handler_ptr handler) {
    static const Resource ms_null_resource{{}, true};
    static const Resource ms_empty_resource;

    const std::lock_guard lock(mutex_);
    if (!callback_)
        throw Common::Internal_error_exception("Request manager is not initialized",
                                               Common::Library::map_renderer);
    // A reference into an unordered_map survives later insertions, and nothing here erases or
    // replaces a cached entry, so it can be returned beyond the lock.
    if (const auto cached = cache_.find(name); cached != cache_.end())
        return cached->second;

    // A name without a request gets one in the state refused, and so takes the same path as one
    // that is asked for again.
    Request& request = requests_[name];
    if (request.state == Request::State::refused)
        ask_host_(name, request);
    const bool is_delayed = request.state == Request::State::delayed;
    if (handler) {
        const std::string key = handler->key();
        // The mutex is held here, so key and is_wanted must not call the manager.
        Handler_ptr& first = (is_delayed ? request.missing : request.waiting)[key];
        if (!first || !first->is_wanted())
            first = handler;
        // Keeps a key in only one of the two lists. Otherwise an answer without data would keep
        // the old handler, as insert does not replace.
        if (!is_delayed)
            request.missing.erase(key);
    }
    return is_delayed ? ms_empty_resource : ms_null_resource;
}

void Resource_request_manager::ask_host_(const std::string& name, Request& request) {
    request.state = Request::State::asked;
    // The task holds the manager weakly, so a slow host does not keep it alive, but it shares
    // ownership of the callback.
    Common::run_in_background("Resource_request_callback::get",
                              [weak = weak_from_this(), callback = callback_, name] {
                                  try {
                                      callback->get(name);
                                  } catch (...) {
                                      if (const auto manager = weak.lock())
                                          manager->on_resource_unavailable(name);
                                      throw;
                                  }
                              });
}

void Resource_request_manager::ask_again() {
    const std::lock_guard lock(mutex_);
    forget_unwanted_();
    for (auto& [name, request] : requests_) {
        if (request.state == Request::State::refused)
            ask_host_(name, request);
    }
}

void Resource_request_manager::on_resource_available(const std::string& name,
                                                     const Resource& resource) {
    // Cached before the request is removed: in the other order, a call between the two locks would
    // find neither and ask the host again.
    if (!resource.is_null) {
        const std::lock_guard lock(mutex_);
        cache_.try_emplace(name, resource);
    }
    answer_(name, !resource.is_null,
            [&](auto& handler) { handler.on_resource_available(name, resource); });
}

void Resource_request_manager::on_resource_unavailable(const std::string& name) {
    answer_(name, false, [&](auto& handler) { handler.on_resource_unavailable(name); });
}

bool Resource_request_manager::on_resource_delayed(const std::string& name) {
    std::unique_lock lock(mutex_);
    const auto found = requests_.find(name);
    if (found == requests_.end())
        return false;
    Request& request = found->second;
    if (!request.is_wanted()) {
        requests_.erase(found);
        return false;
    }
    request.state = Request::State::delayed;
    const Handlers waiting = std::exchange(request.waiting, {});
    request.missing.insert(waiting.begin(), waiting.end());
    // From here on another thread may erase the request, so only the local list is used.
    lock.unlock();
    for (const auto& [key, handler] : waiting)
        handler->on_resource_unavailable(name);
    return true;
}

bool Resource_request_manager::is_reading_files() const {
    const std::lock_guard lock(mutex_);
    return files_being_told_of_ > 0 || std::ranges::any_of(requests_, [](const auto& entry) {
               return is_file(entry.first) && entry.second.state == Request::State::asked;
           });
}

bool Resource_request_manager::Request::is_wanted() {
    const auto is_unwanted = [](const auto& entry) { return !entry.second->is_wanted(); };
    std::erase_if(waiting, is_unwanted);
    std::erase_if(missing, is_unwanted);
    return !waiting.empty() || !missing.empty();
}

void Resource_request_manager::forget_unwanted_() {
    for (auto entry = requests_.begin(); entry != requests_.end();) {
        // A request that is asked or delayed stays even if unwanted, since the host has still to
        // answer it.
        const bool is_kept =
            entry->second.state != Request::State::refused || entry->second.is_wanted();
        entry = is_kept ? std::next(entry) : requests_.erase(entry);
    }
    constexpr std::size_t few = 100;
    // Twice what is left, so that sweeps stay rare as the map grows: 80 left allow 160, and 30
    // left allow 100. From the initial 0, the first refusal sweeps at once.
    most_requests_ = std::max(few, 2 * requests_.size());
}

template <class Tell>
void Resource_request_manager::answer_(const std::string& name, bool has_resource, Tell tell) {
    std::unique_lock lock(mutex_);
    const auto found = requests_.find(name);
    if (found == requests_.end())
        return;
    Request& request = found->second;
    Handlers told = std::exchange(request.waiting, {});
    if (has_resource) {
        // Whoever was told before that there is nothing now hears of the resource too.
        told.merge(request.missing);
        requests_.erase(found);
    } else {
        request.state = Request::State::refused;
        request.missing.insert(told.begin(), told.end());
        if (requests_.size() > most_requests_)
            forget_unwanted_();
    }
    const int files = is_file(name) ? 1 : 0;
    // Counted before the unlock, because the request is no longer in the state asked while its
    // handlers have yet to be told; is_reading_files stays true in between.
    files_being_told_of_ += files;
    lock.unlock();
    for (const auto& [key, handler] : told)
        tell(*handler);
    lock.lock();
    files_being_told_of_ -= files;
}

} // namespace Vorl_runtimecore::Map_renderer

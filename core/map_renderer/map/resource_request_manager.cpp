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
    if (const auto cached = cache_.find(name); cached != cache_.end())
        return cached->second;

    if (!pending_.contains(name)) {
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
    Request& request = pending_[name];
    if (handler) {
        Handler_ptr& first = request.handlers[handler->key()];
        if (!first || !first->is_wanted())
            first = handler;
    }
    return request.is_delayed ? ms_empty_resource : ms_null_resource;
}

void Resource_request_manager::on_resource_available(const std::string& name,
                                                     const Resource& resource) {
    if (!resource.is_null) {
        const std::lock_guard lock(mutex_);
        cache_.try_emplace(name, resource);
    }
    answer_(name, [&](auto& handler) { handler.on_resource_available(name, resource); });
}

void Resource_request_manager::on_resource_unavailable(const std::string& name) {
    answer_(name, [&](auto& handler) { handler.on_resource_unavailable(name); });
}

bool Resource_request_manager::on_resource_delayed(const std::string& name) {
    std::unique_lock lock(mutex_);
    const auto pending = pending_.find(name);
    if (pending == pending_.end())
        return false;
    Request& request = pending->second;
    std::erase_if(request.handlers, [](const auto& entry) { return !entry.second->is_wanted(); });
    if (request.handlers.empty()) {
        pending_.erase(pending);
        return false;
    }
    const bool is_news = !std::exchange(request.is_delayed, true);
    const Handlers handlers = is_news ? request.handlers : Handlers();
    lock.unlock();
    for (const auto& [key, handler] : handlers)
        handler->on_resource_unavailable(name);
    return true;
}

bool Resource_request_manager::is_reading_files() const {
    const std::lock_guard lock(mutex_);
    return files_being_told_of_ > 0 || std::ranges::any_of(pending_, [](const auto& entry) {
               return is_file(entry.first) && !entry.second.is_delayed;
           });
}

template <class Tell>
void Resource_request_manager::answer_(const std::string& name, Tell tell) {
    std::unique_lock lock(mutex_);
    const auto entry = pending_.extract(name);
    if (!entry)
        return;
    const int files = is_file(name) ? 1 : 0;
    files_being_told_of_ += files;
    lock.unlock();
    for (const auto& [key, handler] : entry.mapped().handlers)
        tell(*handler);
    lock.lock();
    files_being_told_of_ -= files;
}

} // namespace Vorl_runtimecore::Map_renderer

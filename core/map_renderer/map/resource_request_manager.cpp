#include "core/map_renderer/map/resource_request_manager.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"

namespace Vorl_runtimecore::Map_renderer {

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
    for (const auto& [key, handler] : take_handlers_(name))
        handler->on_resource_available(name, resource);
}

void Resource_request_manager::on_resource_unavailable(const std::string& name) {
    for (const auto& [key, handler] : take_handlers_(name))
        handler->on_resource_unavailable(name);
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

Resource_request_manager::Handlers
Resource_request_manager::take_handlers_(const std::string& name) {
    const std::lock_guard lock(mutex_);
    auto entry = pending_.extract(name);
    return entry ? std::move(entry.mapped().handlers) : Handlers();
}

} // namespace Vorl_runtimecore::Map_renderer

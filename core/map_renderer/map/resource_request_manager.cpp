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
    Handlers& handlers = pending_[name];
    if (handler)
        handlers.try_emplace(handler->key(), handler);
    return ms_null_resource;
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

Resource_request_manager::Handlers
Resource_request_manager::take_handlers_(const std::string& name) {
    const std::lock_guard lock(mutex_);
    auto entry = pending_.extract(name);
    return entry ? std::move(entry.mapped()) : Handlers();
}

} // namespace Vorl_runtimecore::Map_renderer

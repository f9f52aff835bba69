#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Map_renderer {

// What the host has fetched under some name, such as an encoded picture.
struct Resource {
    std::vector<std::uint8_t> bytes;
    bool is_null = false;                                  // there is no data
    std::shared_ptr<HAL::Image_ARGB_32> picture = nullptr; // if the host has made one of them
};

class Resource_request_callback {
public:
    virtual ~Resource_request_callback() = default;

    // On a task thread. The host answers later, through the map's `on_resource_available` or
    // `on_resource_unavailable`; an exception counts as the latter.
    virtual void get(const std::string& name) = 0;
};

// Fetches each named resource from the host once, and keeps it. Nobody waits: whoever asks too
// early is told when the answer comes. For any threads; handlers run with no lock held.
class Resource_request_manager : public std::enable_shared_from_this<Resource_request_manager> {
public:
    class Resource_received_handler
        : public std::enable_shared_from_this<Resource_received_handler> {
    public:
        virtual ~Resource_received_handler() = default;

        // Of the handlers that wait for one resource under the same key, only the first is told.
        virtual std::string key() const = 0;

        // On the thread on which the host answers.
        virtual void on_resource_available(const std::string& name, const Resource& resource) = 0;
        virtual void on_resource_unavailable(const std::string& name) = 0;

        // Whether anybody could still use the resource.
        virtual bool is_wanted() const { return true; }
    };
    using Handler_ptr = std::shared_ptr<Resource_received_handler>;

    static std::shared_ptr<Resource_request_manager> create() {
        return std::make_shared<Resource_request_manager>();
    }

    // Only the first callback counts.
    void initialize(std::shared_ptr<Resource_request_callback> callback);

    // The resource, valid as long as the manager; or a null one, and then `handler` is told of the
    // host's answer, and again if there is a resource only later. In the place of a delayed one
    // there is an empty one until then. Throws Internal_error_exception before `initialize`.
    const Resource& get_or_request_resource(const std::string& name, Handler_ptr handler);

    // The first resource of a name stays. After a null one, as after none, the host is asked again.
    void on_resource_available(const std::string& name, const Resource& resource);
    void on_resource_unavailable(const std::string& name);
    // The host has no answer yet, and goes on trying unless this returns false: then nobody wants
    // the resource any more. Whoever waits is told that it is unavailable, and told again later.
    [[nodiscard]] bool on_resource_delayed(const std::string& name);

    // Asks the host once more for all that it had no resource for, and that is still wanted.
    void ask_again();

    // Whether somebody has not been told yet of a file on this device, which takes but a moment.
    bool is_reading_files() const;

private:
    using Handlers = std::map<std::string, Handler_ptr>;

    struct Request {
        enum class State { asked, delayed, refused };

        // Also forgets the handlers that are not.
        bool is_wanted();

        State state = State::refused;
        Handlers waiting; // for any answer
        Handlers missing; // the resource, as they have been told
    };

    // With the mutex held.
    void ask_host_(const std::string& name, Request& request);
    void forget_unwanted_();
    // `tell` gets each handler that is to hear of the answer.
    template <class Tell>
    void answer_(const std::string& name, bool has_resource, Tell tell);

    mutable std::mutex mutex_;
    std::shared_ptr<Resource_request_callback> callback_;
    std::unordered_map<std::string, Request> requests_; // without a resource so far
    std::size_t most_requests_ = 0;                     // before it is looked who is still wanted
    int files_being_told_of_ = 0;
    std::unordered_map<std::string, Resource> cache_;
};

} // namespace Vorl_runtimecore::Map_renderer

#pragma once

#include <atomic>
#include <initializer_list>
#include <iosfwd>
#include <memory>
#include <string_view>

namespace Vorl_runtimecore::HAL {

class Device;
using Device_ptr = std::shared_ptr<Device>;

// Something that owns memory or objects on the GPU.
//
// It is made by a static `create`, held by shared pointers, and used and destroyed on the render
// thread with the context current. Another thread gives its last reference to a
// Graphics_resource_disposer.
class Graphics_hardware_resource {
public:
    Graphics_hardware_resource() = default;
    Graphics_hardware_resource(const Graphics_hardware_resource&) = delete;
    Graphics_hardware_resource& operator=(const Graphics_hardware_resource&) = delete;
    virtual ~Graphics_hardware_resource() = default;

    // A line with class and id, then those of the resources that it holds.
    virtual void print(std::ostream& out) const = 0;

protected:
    // Null parts are left out.
    static void print_(std::ostream& out, std::string_view class_name, int id,
                       std::initializer_list<const Graphics_hardware_resource*> parts = {});
};

class Graphics_resource_disposer {
public:
    // Takes a resource over, from any thread, to release it on the render thread.
    virtual void dispose_gpresource(std::shared_ptr<Graphics_hardware_resource> resource) = 0;

    virtual ~Graphics_resource_disposer() = default;
};

// Whether the holder of a pointer is the resource's last owner.
struct ReleaseResource {
    template <class Resource>
    bool operator()(const std::shared_ptr<Resource>& resource) const {
        return resource.use_count() == 1;
    }
};

// A base that numbers the objects of one class from 0. Unlike the names of OpenGL, a number is
// never given out again.
template <class Numbered>
class Id_generator {
public:
    int id() const { return id_; }

private:
    static inline std::atomic<int> next_id_ = 0;
    int id_ = next_id_++;
};

} // namespace Vorl_runtimecore::HAL

#pragma once

#include "core/common/thread.h"
#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

// Pulses the map that owns it, from `start` until `stop`.
class Map::Pulse_thread final : public Common::Thread {
public:
    explicit Pulse_thread(Map& map) : Thread("Pulse"), map_(map) {}
    ~Pulse_thread() override;

    // Waits for the last pulse.
    void stop();

    bool is_current() const { return id_ == std::this_thread::get_id(); }

private:
    void execute_() override;

    Map& map_;
    std::atomic<bool> stop_requested_ = false;
    std::atomic<Common::Thread_id> id_;
};

} // namespace Vorl_runtimecore::Map_renderer

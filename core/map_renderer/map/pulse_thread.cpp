#include "core/map_renderer/map/pulse_thread.h"

#include "core/common/background_task.h"

namespace Vorl_runtimecore::Map_renderer {

Map::Pulse_thread::~Pulse_thread() {
    stop_requested_ = true;
    join_();
}

void Map::Pulse_thread::stop() {
    stop_requested_ = true;
    wait_until_ready();
    stop_requested_ = false;
}

void Map::Pulse_thread::execute_() {
    constexpr std::chrono::milliseconds interval(16);
    id_ = std::this_thread::get_id();
    std::this_thread::sleep_for(interval);
    while (!stop_requested_) {
        const auto next = std::chrono::steady_clock::now() + interval;
        // There is no caller to tell, and one layer's failure must not end the process.
        try {
            map_.on_pulse_();
        } catch (...) {
            Common::report_current_exception("Map::Pulse_thread");
        }
        std::this_thread::sleep_until(next);
    }
}

} // namespace Vorl_runtimecore::Map_renderer

#pragma once

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <string>
#include <thread>

namespace Vorl_runtimecore::Common {

// Makes a call on a thread of its own. The constructor returns when the call has either returned or
// gone to sleep, so a test can tell that a call blocks without guessing how long to wait.
class Sleeping_thread {
public:
    template <class Call>
    explicit Sleeping_thread(Call call)
        : thread_([this, call] {
              id_ = gettid();
              call();
              returned_ = true;
          }) {
        // Several looks, since a call may doze on an inner lock on its way.
        for (int looks = 0; looks < 10 && !returned_; looks = is_asleep_() ? looks + 1 : 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }

    bool has_returned() const { return returned_; }
    void join() { thread_.join(); }

private:
    bool is_asleep_() const {
        std::string status;
        std::getline(std::ifstream("/proc/self/task/" + std::to_string(id_) + "/stat"), status);
        return status.find(") S ") != std::string::npos;
    }

    std::atomic<pid_t> id_ = 0;
    std::atomic<bool> returned_ = false;
    std::jthread thread_;
};

} // namespace Vorl_runtimecore::Common

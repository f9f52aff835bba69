#pragma once

#include "core/dromik/model/dromik_exception.h"

#include <atomic>

namespace Vorl_runtimecore::Dromik {

// A Route_cancel lets any thread stop a solve, which notices it between two searches or two steps
// of the sequencing. It cannot be reset.
class Route_cancel {
public:
    void cancel() { cancelled_ = true; }
    bool is_cancelled() const { return cancelled_; }

    void throw_if_cancelled() const {
        if (is_cancelled())
            throw Dromik_exception(Exception_value::task_cancelled);
    }

private:
    std::atomic<bool> cancelled_ = false;
};

} // namespace Vorl_runtimecore::Dromik

#include "core/common/pplx_extensions.h"

#include "core/common/exception.h"
#include "core/common/task_dispatcher.h"
#include "core/common/thread.h"

#include <mutex>
#include <thread>

namespace Vorl_runtimecore::Common {

namespace {

class Dispatcher_scheduler final : public pplx::scheduler_interface {
public:
    Dispatcher_scheduler(Task_dispatcher& dispatcher, Task_dispatcher::Priority priority)
        : dispatcher_(dispatcher), priority_(priority) {}

    void schedule(pplx::TaskProc_t proc, void* param) override {
        dispatcher_.schedule(proc, param, priority_);
    }

private:
    Task_dispatcher& dispatcher_;
    const Task_dispatcher::Priority priority_;
};

class Inlining_scheduler final : public pplx::scheduler_interface {
public:
    void schedule(pplx::TaskProc_t proc, void* param) override {
        if (proc)
            proc(param);
    }
};

struct Scheduler_set {
    Task_dispatcher dispatcher;
    Dispatcher_scheduler normal{dispatcher, Task_dispatcher::Priority::normal};
    Dispatcher_scheduler low_priority{dispatcher, Task_dispatcher::Priority::low};
    Dispatcher_scheduler high_priority{dispatcher, Task_dispatcher::Priority::high};
    Inlining_scheduler inlining;
};

// Never destroyed: PPLX and every task keep pointing at their scheduler, past any release and
// through the destruction of statics.
Scheduler_set& schedulers() {
    static Scheduler_set& set = *new Scheduler_set;
    return set;
}

// A pointer that owns nothing, so that the copies PPLX makes for each task count nothing either.
pplx_extensions::Scheduler share(pplx::scheduler_interface& scheduler) {
    return {pplx_extensions::Scheduler(), &scheduler};
}

constinit std::mutex ms_mutex; // guards the three below
constinit std::int32_t ms_ref_count = 0;
constinit bool ms_set_ambient_scheduler = false;
constinit Task_dispatcher::Opening ms_opening{};

// False if another module of the process came first. The core names the scheduler of each of its
// tasks, and so works all the same.
bool install_ambient_scheduler() {
    if (ms_set_ambient_scheduler)
        return true;
    try {
        pplx::set_ambient_scheduler(share(schedulers().normal));
    } catch (const pplx::invalid_operation&) {
        return false;
    }
    return ms_set_ambient_scheduler = true;
}

[[noreturn]] void throw_not_initialized() {
    throw Null_ptr_exception("Schedulers have not been initialized", Library::common);
}

pplx_extensions::Scheduler share_if_initialized(pplx::scheduler_interface& scheduler) {
    if (!schedulers().dispatcher.is_worker_thread()) {
        const std::lock_guard lock(ms_mutex);
        if (ms_ref_count == 0)
            throw_not_initialized();
    }
    return share(scheduler);
}

// Called under `ms_mutex`. The previous closer is joined here, which is brief because its opening
// has been superseded; the last one is joined at exit, so that its tasks are not cut short.
void close_in_background(Task_dispatcher::Opening opening) {
    static std::jthread closer;
    closer = std::jthread([opening] { schedulers().dispatcher.close(opening); });
}

} // namespace

bool detail::claim_ambient_scheduler() {
    const std::lock_guard lock(ms_mutex);
    return install_ambient_scheduler();
}

std::int32_t pplx_extensions::initialize() {
    const std::lock_guard lock(ms_mutex);
    if (ms_ref_count == 0) {
        install_ambient_scheduler();
        ms_opening = schedulers().dispatcher.open(Thread::get_processor_count());
    }
    return ++ms_ref_count;
}

std::int32_t pplx_extensions::release() {
    std::unique_lock lock(ms_mutex);
    if (ms_ref_count == 0)
        throw_not_initialized();
    if (--ms_ref_count > 0)
        return ms_ref_count;

    const Task_dispatcher::Opening opening = ms_opening;
    if (schedulers().dispatcher.is_worker_thread()) { // it would wait for itself
        close_in_background(opening);
    } else {
        lock.unlock(); // the remaining tasks may want it
        schedulers().dispatcher.close(opening);
    }
    return 0;
}

pplx_extensions::Scheduler pplx_extensions::normal_scheduler() {
    return share_if_initialized(schedulers().normal);
}

pplx_extensions::Scheduler pplx_extensions::low_priority_scheduler() {
    return share_if_initialized(schedulers().low_priority);
}

pplx_extensions::Scheduler pplx_extensions::high_priority_scheduler() {
    return share_if_initialized(schedulers().high_priority);
}

pplx_extensions::Scheduler pplx_extensions::inlining_scheduler() {
    return share_if_initialized(schedulers().inlining);
}

} // namespace Vorl_runtimecore::Common

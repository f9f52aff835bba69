#include "core/common/background_task.h"

#include "core/common/exception.h"
#include "core/common/pplx_extensions.h"

#include <cstdio>

namespace Vorl_runtimecore::Common {

namespace {

struct Background_task {
    static void run(void* pointer) {
        const std::unique_ptr<Background_task> task(static_cast<Background_task*>(pointer));
        try {
            task->work();
        } catch (...) {
            report_current_exception(task->name);
        }
    }

    const char* name;
    std::function<void()> work;
};

} // namespace

void run_in_background(const char* name, std::function<void()> work) {
    auto task = std::make_unique<Background_task>(Background_task{name, std::move(work)});
    pplx_extensions::normal_scheduler()->schedule(Background_task::run, task.get());
    task.release();
}

void report_current_exception(const char* name) {
    try {
        throw;
    } catch (const Exception& error) {
        std::fprintf(stderr, "%s - %s: %s\n", name, error.what(), error.message().c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s - %s\n", name, error.what());
    } catch (...) {
        std::fprintf(stderr, "%s - unknown exception\n", name);
    }
}

} // namespace Vorl_runtimecore::Common

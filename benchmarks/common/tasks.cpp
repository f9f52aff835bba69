// A million small tasks, each run on whichever worker is free, and the wait for the last.

#include "core/common/pplx_extensions.h"

#include <benchmark/benchmark.h>
#include <tbb/task_group.h>

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

using Vorl_runtimecore::Common::pplx_extensions;

constexpr std::size_t task_count = 1'000'000;

// A few nanoseconds of work that leave a trace.
void small_task(void* cell) {
    auto& value = *static_cast<std::uint64_t*>(cell);
    value = value * 6364136223846793005u + 1;
}

template <class Run_all>
void measure(benchmark::State& state, Run_all run_all) {
    std::vector<std::uint64_t> cells;
    for (auto _ : state) {
        cells.assign(task_count, 0);
        run_all(cells);
        if (std::ranges::count(cells, 1u) != task_count)
            state.SkipWithError("a task was lost or ran twice");
    }
    state.SetItemsProcessed(state.iterations() * task_count);
}

// The last release is the wait, so our times include starting and stopping the threads.
void on_scheduler(benchmark::State& state) {
    measure(state, [](std::vector<std::uint64_t>& cells) {
        pplx_extensions::initialize();
        const auto scheduler = pplx_extensions::normal_scheduler();
        for (std::uint64_t& cell : cells)
            scheduler->schedule(small_task, &cell);
        pplx_extensions::release();
    });
}

// With what PPLX adds to each: a shared state for its result, its waiters and its continuations.
// Most of the time goes to malloc's arena lock, since workers free what one thread allocates.
void as_pplx_tasks(benchmark::State& state) {
    measure(state, [](std::vector<std::uint64_t>& cells) {
        pplx_extensions::initialize();
        for (std::uint64_t& cell : cells)
            pplx::create_task([&cell] { small_task(&cell); });
        pplx_extensions::release();
    });
}

void in_task_group(benchmark::State& state) {
    measure(state, [](std::vector<std::uint64_t>& cells) {
        tbb::task_group group;
        for (std::uint64_t& cell : cells)
            group.run([&cell] { small_task(&cell); });
        group.wait();
    });
}

void in_real_time(benchmark::internal::Benchmark* benchmark) {
    benchmark->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(on_scheduler)->Name("small_tasks/ours")->Apply(in_real_time);
BENCHMARK(in_task_group)->Name("small_tasks/oneTBB")->Apply(in_real_time);
BENCHMARK(as_pplx_tasks)->Name("small_pplx_tasks/ours")->Apply(in_real_time);
BENCHMARK(in_task_group)->Name("small_pplx_tasks/oneTBB")->Apply(in_real_time);

} // namespace

// Runs the cases of a benchmark program, then prints how each "work/ours" compares with the
// "work/<peer>" cases beside it. On a shared machine only these ratios mean anything.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace {

class Ratio_reporter : public benchmark::ConsoleReporter {
public:
    Ratio_reporter() : ConsoleReporter(OO_Tabular) {}

    void ReportRuns(const std::vector<Run>& runs) override {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs) {
            failed_ |= run.error_occurred;
            if (run.run_type == Run::RT_Iteration && !run.error_occurred)
                record_(run);
        }
    }

    void Finalize() override {
        for (const auto& [work, times] : seconds_) {
            const auto ours = times.find("ours");
            if (ours == times.end())
                continue;
            for (const auto& [peer, seconds] : times)
                if (peer != "ours")
                    std::printf("%s: %.2f times as fast as %s\n", work.c_str(),
                                seconds / ours->second, peer.c_str());
        }
    }

    bool failed() const { return failed_; }

private:
    // Of repetitions the fastest counts: noise only ever adds time.
    void record_(const Run& run) {
        const std::string& name = run.run_name.function_name;
        const std::size_t slash = name.rfind('/');
        if (slash == std::string::npos)
            return;
        std::string work = name.substr(0, slash);
        if (!run.run_name.args.empty())
            work += '/' + run.run_name.args;
        const double seconds = run.real_accumulated_time / static_cast<double>(run.iterations);
        double& best = seconds_[work].try_emplace(name.substr(slash + 1), seconds).first->second;
        best = std::min(best, seconds);
    }

    std::map<std::string, std::map<std::string, double>> seconds_; // by work, then by library
    bool failed_ = false;
};

} // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv))
        return 2;
    Ratio_reporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    benchmark::Shutdown();
    return reporter.failed() ? 1 : 0;
}

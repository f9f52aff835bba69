// A route service's reply of 10 MB: 400 routes of 600 vertices, with 30 directions each. We make
// routes of it; the program jq, where it is installed, only builds its tree.

#include "runtime_qt/dk/model/routing_result.h"

#include <QProcess>
#include <QTemporaryFile>

#include <benchmark/benchmark.h>

#include <random>

namespace {

// Builds one large JSON reply and times two readers of it: RoutingResult within this process, and
// jq as a process of its own. The generator has a fixed seed, so both get the same bytes.
// Wall-clock time is used for both, as jq works in a child process, whose start is timed as well.
constexpr int route_count = 400;

QByteArray make_solve_reply() {
    std::mt19937 random(1);
    // The generator yields at most 4294967295, so coordinates lie between 50 and about 54.3, each
    // 13 characters long.
    const auto coordinate = [&] { return QByteArray::number(50 + random() / 1e9, 'f', 10); };
    QByteArrayList routes, directions;
    for (int id = 0; id < route_count; ++id) {
        QByteArrayList vertices, steps;
        for (int i = 0; i < 600; ++i)
            vertices.append('[' + coordinate() + ',' + coordinate() + ']');
        for (int i = 0; i < 30; ++i) {
            steps.append(
                R"({"attributes":{"length":0.4,"time":1.5,"text":"Turn left on Ring Road",)"
                R"("maneuverType":"vorlDMTTurnLeft"},"compressedGeometry":"+ugi0)" +
                QByteArray("+1f3-2k7").repeated(20) + "\"}");
        }
        // The same number goes into the route's ObjectID and the routeId of its directions, which
        // ties the two arrays together.
        const QByteArray number = QByteArray::number(id);
        routes.append(R"({"attributes":{"ObjectID":)" + number + R"(},"geometry":{"paths":[[)" +
                      vertices.join(',') + "]]}}");
        directions.append(R"({"routeId":)" + number + R"(,"features":[)" + steps.join(',') + "]}");
    }
    return R"({"routes":{"features":[)" + routes.join(',') + R"(]},"directions":[)" +
           directions.join(',') + "]}";
}

void solve_reply_ours(benchmark::State& state) {
    const QByteArray reply = make_solve_reply();
    for (auto _ : state) {
        // Made anew in each iteration, so its destruction is timed along with the parsing.
        VorlRuntimeQt::RoutingResult result;
        result.fromJsonUtf8(reply);
        if (result.own_routes().size() != route_count)
            state.SkipWithError("wrong routes");
    }
    state.counters["MB"] = reply.size() / 1e6;
}
BENCHMARK(solve_reply_ours)->Name("routes_of_a_solve_reply/ours")->UseRealTime();

void solve_reply_jq(benchmark::State& state) {
    QTemporaryFile file;
    // jq opens the file by name, so bytes still in our buffer would be missing without the flush.
    if (!file.open() || file.write(make_solve_reply()) < 0 || !file.flush())
        return state.SkipWithError("no temporary file");
    for (auto _ : state) {
        // The filter `empty` prints nothing, so no output is timed. A process that cannot start
        // gives a negative result, which ends the benchmark as skipped.
        if (QProcess::execute("jq", {"empty", file.fileName()}) != 0)
            return state.SkipWithError("jq did not run");
    }
}
BENCHMARK(solve_reply_jq)->Name("routes_of_a_solve_reply/jq")->UseRealTime();

} // namespace

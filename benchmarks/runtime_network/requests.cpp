// What the request machinery adds to Qt's access manager, and reading a reply into variants.

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/network/network_manager.h"
#include "testing/qt/scripted_server.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>

#include <benchmark/benchmark.h>

namespace {

using namespace VorlRuntimeQt;

constexpr int request_count = 1000;

// `run` sends the requests and calls its second argument with each answer.
template <class Run>
void measure_requests(benchmark::State& state, Run run) {
    // QCoreApplication keeps a reference to argc, so the variable has to outlive it.
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    Testing::ScriptedServer server;
    const QByteArray reply = R"({"count":12,"name":"Roads"})";
    for (auto _ : state) {
        server.reset();
        server.answer("*", Testing::jsonReply(reply));
        QEventLoop loop;
        // Counts down from 1000, and the answer that brings it to 0 ends the loop. A request that
        // never called back would leave the loop running.
        int left = request_count;
        // The manager is held until the loop has ended, or its requests would go with it. It is
        // declared after the loop and the counter, which the callback uses by reference, and so is
        // destroyed before them.
        const auto manager = run(server.url("/site/rest/services/Roads/MapServer/0/query"),
                                 [&](const QByteArray& answer) {
                                     // A wrong answer marks the run as failed but is still
                                     // counted, so that the loop ends.
                                     if (answer != reply)
                                         state.SkipWithError("wrong answer");
                                     if (--left == 0)
                                         loop.quit();
                                 });
        // Quitting has no effect on a loop that is not running, so the last answer must arrive
        // after this call has begun.
        loop.exec();
    }
}

// Each pass makes a new manager, whose setup is part of the time. The signal is connected before
// the first request is added, so no answer can be missed.
void small_requests_ours(benchmark::State& state) {
    measure_requests(state, [](const QUrl& url, auto answered) {
        auto manager = std::make_unique<Network_manager>();
        QObject::connect(manager.get(), &Network_manager::signal_connect_response,
                         [answered](const Connect_message& answer) { answered(answer.response); });
        for (int id = 0; id < request_count; ++id)
            manager->add_connect_request({id, url, nullptr});
        return manager;
    });
}
BENCHMARK(small_requests_ours)->Name("small_requests/ours")->UseRealTime();

void small_requests_qt(benchmark::State& state) {
    // The URL is taken by value because the query is set on it; all requests of the pass then
    // share it.
    measure_requests(state, [](QUrl url, auto answered) {
        auto manager = std::make_unique<QNetworkAccessManager>();
        QObject::connect(manager.get(), &QNetworkAccessManager::finished,
                         [answered](QNetworkReply* reply) {
                             answered(reply->readAll());
                             // The reply is still in the middle of its own signal, so it may only
                             // be deleted later. Without this, finished replies would pile up
                             // until the manager is destroyed.
                             reply->deleteLater();
                         });
        url.setQuery("f=json");
        for (int id = 0; id < request_count; ++id)
            manager->get(QNetworkRequest(url));
        return manager;
    });
}
BENCHMARK(small_requests_qt)->Name("small_requests/QNetworkAccessManager")->UseRealTime();

// Makes 10,000 features with rings of 12 points. For id 2 and i 3 the point is
// [145.6000,5999917.8000].
QByteArray polygon_features() {
    QByteArrayList features;
    for (int id = 0; id < 10'000; ++id) {
        QByteArrayList ring;
        for (int i = 0; i < 12; ++i) {
            ring.append('[' + QByteArray::number(id * 71.3 + i, 'f', 4) + ',' +
                        QByteArray::number(6e6 - id * 13.7 * i, 'f', 4) + ']');
        }
        features.append(R"({"attributes":{"id":)" + QByteArray::number(id) +
                        R"(,"name":"Field"},"geometry":{"rings":[[)" + ring.join(',') + "]]}}");
    }
    return R"({"features":[)" + features.join(',') + "]}";
}

// The text is made before the timing starts. The map is new in each pass, so filling and freeing
// it are both measured.
void reply_to_variants_ours(benchmark::State& state) {
    const QByteArray text = polygon_features();
    for (auto _ : state) {
        QVariantMap map;
        benchmark::DoNotOptimize(JSON_helper::load_JSON_utf8(map, text));
    }
}
BENCHMARK(reply_to_variants_ours)->Name("reply_to_variants/ours");

void reply_to_variants_qt(benchmark::State& state) {
    const QByteArray text = polygon_features();
    // Converting to a QVariantMap brings this to the same kind of result as the other reader;
    // parsing alone would stop at Qt's JSON types.
    for (auto _ : state)
        benchmark::DoNotOptimize(QJsonDocument::fromJson(text).object().toVariantMap());
}
BENCHMARK(reply_to_variants_qt)->Name("reply_to_variants/QJsonDocument");

} // namespace

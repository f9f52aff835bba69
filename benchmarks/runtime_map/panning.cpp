// Dragging tile packages across a window of 1920 by 1080 pixels, beside a plain Qt Quick scene of
// the same pictures. Needs a display: tools/with_display benchmark_runtime_map

#include "benchmarks/runtime_map/stage.h"
#include "benchmarks/runtime_map/tile_packages.h"
#include "runtime_qt/layers/tiled/kartix_local_tiled_layer.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/view/map_quick_item.h"

#include <QElapsedTimer>
#include <QQmlComponent>
#include <QQmlEngine>
#include <benchmark/benchmark.h>

#include <fstream>

namespace {

using namespace VorlRuntimeQt;

// Opens "<number>.tpk" for each entry in list order, so a repeated number adds another layer over
// the same package. It returns only after the map is ready and its first view has settled.
Map& show_map(Stage& stage, const QList<int>& pictures) {
    auto* map = new Map;
    MapQuickItem::create(map, stage.window.contentItem())->setSize(view_size);
    map->setAnimationMode(AnimationMode::NoAnimation);
    map->setWrapAroundEnabled(true);
    for (const int layer : pictures)
        map->addLayer(
            new KartixLocalTiledLayer(data_folder() + QString("/%1.tpk").arg(layer), map));
    // WaitForMoreEvents sleeps until something arrives instead of spinning. A map that never
    // became ready would keep the loop here for good.
    while (!map->isReady())
        QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // This is the resolution of the last level in the packages, so a tile pixel falls on one pixel
    // of the view.
    map->zoomToResolution(finest_resolution, {0, 0});
    stage.settle();
    return *map;
}

// The press goes to x = 500 + 200 = 700 and no release follows, so each later move continues the
// same drag. The first move goes to 696, and step 50 reaches 500 before the way back.
void drag_the_map(benchmark::State& state, const QList<int>& pictures) {
    Stage stage;
    show_map(stage, pictures);
    int step = 0;
    stage.send(QEvent::MouseButtonPress, {500 + offset_at(step), 500});
    for (auto _ : state) {
        stage.send(QEvent::MouseMove, {500 + offset_at(++step), 500});
        // Each move waits for a swapped frame of its own. Otherwise several moves could end up in
        // one frame and the time per step would mean nothing.
        stage.wait_for_frame();
    }
}

// Nine columns and five rows of 256 pixels cover 2304 by 1280, enough for the window even when the
// scene is shifted left by its largest offset, 200.
void drag_plain_images(benchmark::State& state, const QList<int>& pictures) {
    Stage stage;
    QQmlEngine engine; // uncached, each tile has pixels of its own, as on a map
    QQmlComponent component(&engine);
    // The URL is only a base for relative names: "0.png" is looked up in the data folder, and
    // scene.qml need not exist.
    component.setData(R"(import QtQuick 2.15
        Item { property alias pictures: layers.model
          Repeater { id: layers
            Grid { id: grid; property int number: modelData; columns: 9
                Repeater { model: 45; Image { cache: false; source: grid.number + ".png" } } } } })",
                      QUrl::fromLocalFile(data_folder() + "/scene.qml"));
    // A visual parent does not own its item, so this pointer does. Being declared last, it frees
    // the scene before the engine and the window go.
    const std::unique_ptr<QQuickItem> scene(qobject_cast<QQuickItem*>(component.create()));
    if (!scene)
        return state.SkipWithError(qPrintable(component.errorString()));
    scene->setProperty("pictures", QVariantList(pictures.begin(), pictures.end()));
    scene->setParentItem(stage.window.contentItem());
    stage.settle();
    int step = 0;
    for (auto _ : state) {
        scene->setX(-offset_at(++step));
        stage.wait_for_frame();
    }
}

// A line of /proc/self/status.
double megabytes_of(std::string_view label) {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    // The label must include its colon, as words are compared whole. The number is the word after
    // it; a label that is not found gives 0.
    for (std::string word; status >> word;)
        if (word == label)
            status >> kilobytes;
    return kilobytes / 1024;
}

// Once round the equator with four layers, zooming on the way. It comes first, for the peak is the
// process's; with software OpenGL it includes the textures.
void round_the_world(benchmark::State& state) {
    Stage stage;
    Map& map = show_map(stage, {0, 1, 2, 3});
    for (auto _ : state) {
        double x = 0;
        // The world is two edges wide, so six steps of a third of an edge go once round. The later
        // centres lie beyond the edge and rely on the wrap-around.
        for (const double coarser : {1.0, 1.2, 1.4, 1.7, 2.0, 1.0}) {
            map.zoomToResolution(finest_resolution * coarser, {x += world_edge / 3, 0});
            stage.settle();
        }
    }
    // VmHWM is the highest resident size so far, while RssFile is the file-backed part at this
    // moment.
    state.counters["peak_MB"] = megabytes_of("VmHWM:");
    state.counters["of_which_libraries"] = megabytes_of("RssFile:");
}

BENCHMARK(round_the_world)->Name("round_the_world/ours")->Iterations(1)->Unit(benchmark::kSecond);

// The initialiser registers the drags when the program starts. Within one source file that happens
// in order of declaration, hence after round_the_world.
[[maybe_unused]] const bool drags_registered = [] {
    const std::pair<std::string, QList<int>> scenes[] = {{"drag_one_layer", {0}},
                                                         {"drag_with_three_overlays", {0, 1, 2, 3}},
                                                         {"drag_four_opaque_layers", {0, 0, 0, 0}}};
    for (const auto& [work, pictures] : scenes) {
        // Much of a step is spent waiting, and other threads may draw, so wall time is measured
        // along with the processor time of the whole process.
        for (const auto& [who, drag] :
             {std::pair("/ours", &drag_the_map), {"/qt_quick", &drag_plain_images}})
            benchmark::RegisterBenchmark((work + who).c_str(), drag, pictures)
                ->Iterations(50)
                ->UseRealTime()
                ->MeasureProcessCPUTime()
                ->Unit(benchmark::kMillisecond);
    }
    return true;
}();

} // namespace

// Dragging tile packages across a window of 1920 by 1080 pixels, beside a plain Qt Quick scene of
// the same pictures. Needs a display: tools/with_display benchmark_runtime_map

#include "runtime_qt/layers/tiled/kartix_local_tiled_layer.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/map/view/map_quick_item.h"
#include "sample_data/tiles/tile_cache_writer.h"
#include "testing/temporary_folder.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>
#include <QTimer>
#include <benchmark/benchmark.h>

#include <fstream>

namespace {

using namespace VorlRuntimeQt;

constexpr QSize view_size(1920, 1080);
constexpr int finest_level = 5;
constexpr double world_edge = Sample_data::Tile_cache::mercator_edge;
constexpr double finest_resolution = world_edge / (128 << finest_level);

// Layer 0 is opaque; the others are lines on transparent ground, as overlays are.
std::string tile_picture(int layer) {
    QImage image(256, 256, layer == 0 ? QImage::Format_RGB32 : QImage::Format_ARGB32);
    image.fill(layer == 0 ? Qt::darkGreen : Qt::transparent);
    QPainter painter(&image);
    painter.setPen(QPen(QColor::fromHsv(layer * 90, 255, 255), 3));
    for (int y = layer * 8; y < 256; y += 32)
        painter.drawLine(0, y, 255, 255 - y);
    painter.end();
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data().toStdString();
}

// The folder holds "<layer>.png", and "<layer>.tpk" with that picture all over the world.
QString data_folder() {
    static const Testing::Temporary_folder folder;
    static std::once_flag written;
    std::call_once(written, [] {
        for (int layer = 0; layer < 4; ++layer) {
            const std::string picture = tile_picture(layer);
            Sample_data::Tile_cache cache;
            cache.resolutions.clear();
            for (int level = 0; level <= finest_level; ++level) {
                cache.resolutions.push_back(world_edge / (128 << level));
                for (int i = 0; i < 1 << 2 * level; ++i)
                    cache.tiles[{level, i >> level, i % (1 << level)}] = picture;
            }
            folder.write(std::to_string(layer) + ".png", picture);
            folder.write(std::to_string(layer) + ".tpk", Sample_data::zip(cache.package_files()));
        }
    });
    return QString::fromStdString(folder.path());
}

// Each case has its own, for an application must not outlive `main`.
class Stage {
public:
    Stage() {
        window.resize(view_size);
        window.show();
        QObject::connect(&window, &QQuickWindow::frameSwapped, &window, [this] { ++frames_; });
    }

    void wait_for_frame() {
        for (const int before = frames_; frames_ == before;)
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    // Until no frame has come for a while: all tiles are there.
    void settle() {
        for (int before = -1; std::exchange(before, frames_) != frames_;) {
            QEventLoop loop;
            QTimer::singleShot(400, &loop, &QEventLoop::quit);
            loop.exec();
        }
    }

    void send(QEvent::Type type, const QPoint& position) {
        QMouseEvent event(type, position, position, position,
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QGuiApplication::sendEvent(&window, &event);
    }

    Map& show_map(const QList<int>& pictures) {
        auto* map = new Map;
        MapQuickItem::create(map, window.contentItem())->setSize(view_size);
        map->setAnimationMode(AnimationMode::NoAnimation);
        map->setWrapAroundEnabled(true);
        for (const int layer : pictures)
            map->addLayer(
                new KartixLocalTiledLayer(data_folder() + QString("/%1.tpk").arg(layer), map));
        while (!map->isReady())
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
        map->zoomToResolution(finest_resolution, {0, 0});
        settle();
        return *map;
    }

private:
    int argument_count_ = 1;
    char name_[10] = "benchmark";
    char* arguments_[2] = {name_, nullptr};
    QGuiApplication application_{argument_count_, arguments_};
    int frames_ = 0;

public:
    QQuickWindow window;
};

// There and back, 4 pixels a step.
int offset_at(int step) {
    return 4 * std::abs(step % 100 - 50);
}

void drag_the_map(benchmark::State& state, const QList<int>& pictures) {
    Stage stage;
    stage.show_map(pictures);
    int step = 0;
    stage.send(QEvent::MouseButtonPress, {500 + offset_at(step), 500});
    for (auto _ : state) {
        stage.send(QEvent::MouseMove, {500 + offset_at(++step), 500});
        stage.wait_for_frame();
    }
}

void drag_plain_images(benchmark::State& state, const QList<int>& pictures) {
    Stage stage;
    QQmlEngine engine; // uncached, each tile has pixels of its own, as on a map
    QQmlComponent component(&engine);
    component.setData(R"(import QtQuick 2.15
        Item { property alias pictures: layers.model
          Repeater { id: layers
            Grid { id: grid; property int number: modelData; columns: 9
                Repeater { model: 45; Image { cache: false; source: grid.number + ".png" } } } } })",
                      QUrl::fromLocalFile(data_folder() + "/scene.qml"));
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
    for (std::string word; status >> word;)
        if (word == label)
            status >> kilobytes;
    return kilobytes / 1024;
}

// Once round the equator with four layers, zooming on the way. It comes first, for the peak is the
// process's; with software OpenGL it includes the textures.
void round_the_world(benchmark::State& state) {
    Stage stage;
    Map& map = stage.show_map({0, 1, 2, 3});
    for (auto _ : state) {
        double x = 0;
        for (const double coarser : {1.0, 1.2, 1.4, 1.7, 2.0, 1.0}) {
            map.zoomToResolution(finest_resolution * coarser, {x += world_edge / 3, 0});
            stage.settle();
        }
    }
    state.counters["peak_MB"] = megabytes_of("VmHWM:");
    state.counters["of_which_libraries"] = megabytes_of("RssFile:");
}

BENCHMARK(round_the_world)->Name("round_the_world/ours")->Iterations(1)->Unit(benchmark::kSecond);

[[maybe_unused]] const bool drags_registered = [] {
    const std::pair<std::string, QList<int>> scenes[] = {{"drag_one_layer", {0}},
                                                         {"drag_with_three_overlays", {0, 1, 2, 3}},
                                                         {"drag_four_opaque_layers", {0, 0, 0, 0}}};
    for (const auto& [work, pictures] : scenes) {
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

// Markers and lines that a script adds to a map, beside the same as Qt Location's map items.

#include "benchmarks/runtime_map/stage.h"
#include "benchmarks/runtime_map/tile_packages.h"
#include "runtime_qml/module/module_setup.h"

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <benchmark/benchmark.h>

#include <mutex>

namespace {

// Each scene has `mark` and `line`, which take pixels of the view, and shows the same with them.
constexpr char our_scene[] = R"(import Kartix.Velmora.Runtime 1.0
    Map {
        property int mode
        property var moving
        property string tiles
        property bool ready
        readonly property real pixel: 20037508.342789244 / 4096
        animationMode: Enums.AnimationModeNoAnimation
        onStatusChanged: {
            zoomToResolution(pixel, {x: 960 * pixel, y: -540 * pixel})
            ready = status === Enums.MapStatusReady
        }
        KartixLocalTiledLayer { path: tiles; visible: false } // gives the spatial reference
        GraphicsLayer { id: graphics; renderingMode: mode }

        function at(x, y) { return [x * pixel, -y * pixel] }
        function mark(x, y, blue) {
            moving = graphics.addGraphic({geometry: {x: x * pixel, y: -y * pixel}, symbol: {
                type: "vorlSMS", style: "vorlSMSCircle", size: 9, color: [255, 0, blue, 255]}})
        }
        function line(x, y) {
            graphics.addGraphic({geometry: {paths: [[at(x, y), at(x + 20, y + 5), at(x + 30, y + 25)]]},
                symbol: {type: "vorlSLS", style: "vorlSLSSolid", width: 2, color: [0, 128, 0, 255]}})
        }
        function move(count) {
            const graphic = graphics.graphic(moving)
            for (let i = 0; i < count; ++i)
                graphic.moveTo({x: (900 + i % 100) * pixel, y: -500 * pixel})
        })";

// Takes the same calls as our scene, but turns pixels into coordinates with toCoordinate, where
// false allows places outside the view. The anchor at (6, 6) puts the centre of the 12 pixel dot
// on its coordinate. mode and tiles have no effect here; they are declared because Graphics_stage
// sets the same properties on either scene.
constexpr char qt_location_scene[] = R"(import QtQuick 2.15
    import QtLocation 5.15
    Map {
        id: map
        property int mode
        property string tiles
        readonly property bool ready: mapReady
        plugin: Plugin { name: "itemsoverlay" }
        zoomLevel: 14
        Component { id: marker
            MapQuickItem { property alias color: dot.color; anchorPoint: Qt.point(6, 6)
                           sourceItem: Rectangle { id: dot; width: 12; height: 12; radius: 6 } } }
        Component { id: polyline; MapPolyline { line.width: 3; line.color: "green" } }

        function at(x, y) { return toCoordinate(Qt.point(x, y), false) }
        function mark(x, y, blue) {
            addMapItem(marker.createObject(map, {coordinate: at(x, y), color: Qt.rgba(1, 0, blue / 255)}))
        }
        function line(x, y) {
            addMapItem(polyline.createObject(map, {path: [at(x, y), at(x + 20, y + 5), at(x + 30, y + 25)]}))
        })";

// The last marker is the only one in magenta, and in the middle.
constexpr char common_script[] = R"(
        property bool alternating
        function fill(count) {
            for (let i = 0; i < count - 1; ++i) {
                const x = i * 7919 % 1900, y = i * 104729 % 1061
                const isLine = alternating ? i % 2 : i < count / 2
                isLine ? line(x, y) : mark(x, y, 0)
            }
            mark(960, 540, 255)
        }
    })";

struct Contestant {
    const char* scene;
    // Becomes the renderingMode of our GraphicsLayer: 0 for the runs named static, 1 for the
    // dynamic and alternating ones.
    int rendering_mode;
    bool alternating; // markers and lines take turns, so the GPU needs a call for each
};

// Shows one contestant's scene in the window for as long as the object lives. The constructor
// returns only when the map is ready, so fill, call and the mouse events that benchmarks send can
// follow at once.
class Graphics_stage : public Stage {
public:
    explicit Graphics_stage(const Contestant& contestant) {
        // Not from the plugin, whose core could not start beside the one in this program.
        static std::once_flag registered;
        // Each benchmark builds stages of its own, but the types are registered once for the whole
        // process.
        std::call_once(registered, QmlUtils::registerTypes, "Kartix.Velmora.Runtime");
        QQmlComponent component(&engine_);
        // The scene leaves its Map open; common_script adds fill and the closing brace, so neither
        // text is complete without the other.
        component.setData(QByteArray(contestant.scene) + common_script, {});
        // The parent puts the map into the window. If creation fails, the cast yields null and the
        // check below ends the program with the component's errors.
        map_.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(
            {{"mode", contestant.rendering_mode},
             {"alternating", contestant.alternating},
             {"tiles", data_folder() + "/0.tpk"},
             {"width", view_size.width()},
             {"height", view_size.height()},
             {"parent", QVariant::fromValue(window.contentItem())}})));
        if (!map_)
            qFatal("%s", qPrintable(component.errorString()));
        // Readiness arrives through events, so they must be processed here; the flag lets the
        // thread sleep until there are some.
        while (!map_->property("ready").toBool())
            QGuiApplication::processEvents(QEventLoop::WaitForMoreEvents);
        settle();
    }

    // Functions written in QML take their arguments as QVariant, hence the wrapping. The call is
    // direct, so the script has finished when it returns.
    void call(const char* function, int count) {
        QMetaObject::invokeMethod(map_.get(), function, Q_ARG(QVariant, count));
    }

    // Until all show.
    void fill(int count) {
        call("fill", count);
        // The script adds the magenta marker last, at the pixel tested here, after markers in
        // plain red and green lines; i = 1, for example, goes to (319, 751). Once this pixel is
        // magenta, the last addition has been drawn. A second fill of the same stage would find
        // the marker of the first and stop too early.
        do {
            window.update();
            wait_for_frame();
        } while (window.grabWindow().pixelColor(960, 540) != QColor(Qt::magenta));
    }

private:
    // Declared before map_ so that it is destroyed after it: the QML object must not outlive its
    // engine.
    QQmlEngine engine_;
    std::unique_ptr<QQuickItem> map_;
};

// Building the stage is not timed, only the adding and the wait until the last marker shows.
void add_graphics(benchmark::State& state, Contestant contestant) {
    Graphics_stage stage(contestant);
    for (auto _ : state)
        stage.fill(10'000);
}

void drag_graphics(benchmark::State& state, Contestant contestant) {
    Graphics_stage stage(contestant);
    stage.fill(10'000);
    int step = 0;
    // The drag is started and settled before the loop, so the iterations measure only a drag under
    // way.
    stage.send(QEvent::MouseButtonPress, {450, 500});
    for (const int x : {500, 600}) // past the distance at which a drag begins
        stage.send(QEvent::MouseMove, {x, 500});
    stage.settle();
    for (auto _ : state) {
        stage.send(QEvent::MouseMove, {500 + offset_at(++step), 500});
        // Waiting after each move makes an iteration last until a frame is there, and not just
        // until the event is sent.
        stage.wait_for_frame();
    }
}

// A thousand moves, without the frames.
void move_one_graphic(benchmark::State& state, Contestant contestant, int count) {
    Graphics_stage stage(contestant);
    stage.fill(count);
    // The script moves the graphic that `mark` added last, which is the magenta one. A call runs
    // ten times through the x pixels 900 to 999.
    for (auto _ : state)
        stage.call("move", 1000);
}

[[maybe_unused]] const bool graphics_registered = [] {
    // Iterations are fixed in number. Wall-clock time includes the waits for frames, and the CPU
    // time of the process includes threads other than the calling one.
    const auto enter = [](const std::string& name, int iterations, auto work, auto... arguments) {
        benchmark::RegisterBenchmark(("graphics_" + name).c_str(), work, arguments...)
            ->Iterations(iterations)
            ->UseRealTime()
            ->MeasureProcessCPUTime()
            ->Unit(benchmark::kMillisecond);
    };
    const std::pair<std::string, Contestant> modes[] = {{"dynamic", {our_scene, 1, false}},
                                                        {"static", {our_scene, 0, false}},
                                                        {"alternating", {our_scene, 1, true}}};
    for (const auto& [mode, ours] : modes) {
        // The rendering mode means nothing to Qt Location, so its static and dynamic runs show the
        // same scene and repeat one measurement under two names.
        const Contestant peer{qt_location_scene, 0, ours.alternating};
        // A single iteration, because fill can tell that all is drawn only in a scene without an
        // earlier magenta marker.
        enter("add_" + mode + "/ours", 1, &add_graphics, ours);
        enter("add_" + mode + "/qt_location", 1, &add_graphics, peer);
        enter("drag_" + mode + "/ours", 10, &drag_graphics, ours);
        enter("drag_" + mode + "/qt_location", 10, &drag_graphics, peer);
        if (ours.alternating)
            continue;
        // Compares our layer with itself, as the other scene has no `move`. Equal times for
        // 100,000 and 100 graphics would mean that the cost of a move does not depend on their
        // number.
        enter("move_among_100000_" + mode + "/ours", 20, &move_one_graphic, ours, 100'000);
        enter("move_among_100000_" + mode + "/among_100", 20, &move_one_graphic, ours, 100);
    }
    return true;
}();

} // namespace

// The work of a graphics layer on the processor: building sequences, and keeping a buffer of many
// up to date. The view shows none of them, so that drawing costs as little as it can.

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/hal/tessellator.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "testing/map/vector_scene.h"

#include <benchmark/benchmark.h>

namespace {

using namespace Vorl_runtimecore;
using namespace Map_renderer;

// A shore with bays of several sizes.
std::shared_ptr<Geometry::Polygon> lake(std::int64_t vertex_count) {
    std::vector<Geometry::Point_2D> ring;
    for (std::int64_t i = 0; i < vertex_count; ++i) {
        const double angle = -2 * std::numbers::pi * double(i) / double(vertex_count);
        // The radius stays between 660 and 1340. Being positive while the angle runs once round,
        // it keeps the outline from crossing itself.
        const double radius = 1000 + 300 * std::sin(5 * angle) + 40 * std::sin(61 * angle);
        ring.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    const auto polygon = std::make_shared<Geometry::Polygon>();
    polygon->add_path(ring);
    return polygon;
}

// The lake is made before the timing, with the vertex count given by Arg. One tessellator serves
// all passes, so its setup is not measured.
void tessellate(benchmark::State& state) {
    const auto polygon = lake(state.range());
    HAL::Tessellator tessellator;
    for (auto _ : state)
        benchmark::DoNotOptimize(tessellator.tesselate(*polygon));
}

// The factory, symbol and geometry are made once, so only create is timed. The sequences are
// dropped at once and never added to a buffer.
void build_sequences(benchmark::State& state, Symbol_ptr (*make_symbol)(), bool on_area) {
    const auto pipeline = Vector_pipeline::create();
    const auto factory = Graphic_buffer::create(pipeline, HAL::Buffer_type::indices_32, {})
                             ->create_sequence_factory(Sequence_factory_mode::all_sequences, -1, 1);
    const Symbol_ptr symbol = make_symbol();
    Sequence_factory::Geometry_ptr geometry = std::make_shared<Geometry::Point>(0, 0);
    // An area symbol needs a polygon, so the point is replaced by a small lake of 12 vertices.
    if (on_area)
        geometry = lake(12);
    for (auto _ : state)
        benchmark::DoNotOptimize(factory->create(symbol, geometry, {}, 0, 1, {}, {}));
}

// A frame in which one of 100000 markers has moved, been hidden or shown, or none has changed.
void frame(benchmark::State& state, void (*change)(Multi_sequence&)) {
    // The buffer and its 100,000 markers are set up before the timing loop. Each pass then applies
    // the change to the marker added last and draws.
    Testing::Vector_scene scene(16, 16);
    const auto factory =
        scene.buffer->create_sequence_factory(Sequence_factory_mode::all_sequences, -1, 1);
    // All markers share this one symbol.
    const auto symbol = Simple_marker_symbol::create();
    Multi_sequence_ptr last;
    for (int i = 0; i < 100000; ++i) {
        last = factory->create(symbol, std::make_shared<Geometry::Point>(i, 100), {0, i}, 0, 1, {},
                               {});
        last->add_to_buffer(scene.buffer);
    }
    // The first drawing has to deal with all the new markers, so it is done before the timing
    // starts.
    scene.draw();
    for (auto _ : state) {
        change(*last);
        scene.draw();
    }
}

Symbol_ptr marker() {
    return Simple_marker_symbol::create();
}

Symbol_ptr fill() {
    return Simple_fill_symbol::create(Raster::Color::white());
}

Symbol_ptr label() {
    // The outline is set on top of the plain text, so this case builds a label with both.
    const auto symbol = Text_symbol::create("Friedrich-Engels-Ring");
    symbol->set_text_outline_width(1);
    return symbol;
}

// The numbers are vertex counts, which tessellate reads through state.range().
BENCHMARK(tessellate)->Name("tessellate/ours")->Arg(12)->Arg(1000)->Arg(100000);
// The first marker is the name of the case, the second the function that makes the symbol.
BENCHMARK_CAPTURE(build_sequences, marker, marker, false);
BENCHMARK_CAPTURE(build_sequences, fill, fill, true);
BENCHMARK_CAPTURE(build_sequences, label, label, false);
// Changing nothing gives the cost of a frame alone, to set the other two against.
BENCHMARK_CAPTURE(frame, at_rest, [](Multi_sequence&) {});
BENCHMARK_CAPTURE(frame, one_moved, [](Multi_sequence& one) { one.move_map_coordinates({1, 0}); });
// Flips the present state, so passes hide and show the marker in turn.
BENCHMARK_CAPTURE(frame, one_hidden, [](Multi_sequence& one) { one.set_visible(!one.visible()); });

} // namespace

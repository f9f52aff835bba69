// The town's buildings and streets in a picture of 2048 pixels square, at some decimetres to the
// pixel, on one core and on all; and a country's dashed border at street zoom.

#include "benchmarks/map_renderer/town.h"

#include "core/common/pplx_extensions.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/canvas/tests/test_canvas.h"
#include "core/map_renderer/view/view_math.h"
#include "core/raster/bitmap.h"
#include "sample_data/osm/extract.h"

#include <benchmark/benchmark.h>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Map_renderer;

// Web Mercator stretches lengths by 1 / cos(latitude). At 53.557 degrees that is about 1.68, so a
// map unit there is some 0.59 metres on the ground.
std::array<double, 2> to_mercator(Sample_data::Osm::Position place) {
    constexpr double radius = 6378137;
    return {radius * place.lon * radians_per_degree,
            radius * std::asinh(std::tan(place.lat * radians_per_degree))};
}

// The layers are built on the first call and kept, so both libraries draw the same data and
// reading the extract falls outside the timing loops.
const std::vector<Town_layer>& town() {
    static const std::vector<Town_layer> layers = [] {
        Town_layer buildings{{217, 208, 201, 255}, {150, 140, 130, 255}, 1, false, {}};
        // The empty braces give a fill of four zeros, whose alpha of 0 marks the layer as lines.
        Town_layer paths{{}, {250, 128, 114, 255}, 2, true, {}};
        Town_layer casings{{}, {120, 120, 120, 255}, 6, false, {}};
        const auto extract = Sample_data::Osm::read_extract(Sample_data::Osm::town_extract_path());
        for (const Sample_data::Osm::Way& way : extract.ways) {
            const std::string_view kind = way.tags.get("highway");
            const bool is_path = kind == "footway" || kind == "path" || kind == "track";
            // The order of the tests decides: a closed way tagged as a building is a building
            // whatever else it is, then come the paths, then any other kind of highway. The
            // remaining ways get no layer and are dropped.
            Town_layer* layer = way.tags.has("building") && way.is_closed() ? &buildings
                                : is_path                                   ? &paths
                                : !kind.empty()                             ? &casings
                                                                            : nullptr;
            if (layer && way.positions.size() > 1)
                std::ranges::transform(
                    way.positions, std::back_inserter(layer->paths.emplace_back()), to_mercator);
        }
        // Layers are drawn in this order. The streets come twice, 6 pixels wide in grey and then 4
        // wide in white, which leaves a grey edge of (6 - 4) / 2 = 1 pixel on either side. As all
        // the grey lies below all the white, crossings stay open.
        return std::vector{buildings, paths, casings,
                           Town_layer{{}, {255, 255, 255, 255}, 4, false, casings.paths}};
    }();
    return layers;
}

Town_view town_view(const benchmark::State& state) {
    const auto [x, y] = to_mercator({13.261, 53.557});
    // Benchmark arguments are integers, so they count tenths: 12 means 1.2 units to the pixel.
    return {x, y, double(state.range(0)) / 10};
}

// A ring of 200,000 vertices and some 3,000 km that passes through the origin.
std::vector<Town_layer> border() {
    Town_layer ring{{}, {128, 0, 128, 255}, 3, true, {{}}};
    // At i = 100,000 the angle is 0 and the radius 400,000, which puts that vertex at (0, 0), the
    // centre of the view. The sine makes 5,000 ripples of 40 vertices each. The first and last
    // angles are -pi and pi, which closes the ring.
    for (int i = 0; i <= 200'000; ++i) {
        const double angle = (i - 100'000) * std::numbers::pi / 100'000;
        const double radius = 400'000 + 150 * std::sin(angle * 5000);
        ring.paths[0].push_back({radius * std::cos(angle) - 400'000, radius * std::sin(angle)});
    }
    return {ring};
}

// Builds our counterpart to the Mapnik map from the same layers. Features keep the order of the
// list, and those of one layer share its symbols.
Canvas_layer_ptr canvas_layer_of(const std::vector<Town_layer>& layers) {
    const auto color_of = [](const Town_layer::Color& color) {
        return Color_RGBA{color[0], color[1], color[2], color[3]};
    };
    std::vector<List_layer::Feature> features;
    for (const Town_layer& layer : layers) {
        const auto line = Simple_line_symbol::create(
            color_of(layer.stroke), Symbol::pixels_to_device_points(float(layer.width)),
            layer.dashed ? Simple_line_symbol_style::Dash : Simple_line_symbol_style::Solid);
        const auto fill = Simple_fill_symbol::create(color_of(layer.fill));
        fill->set_outline(line);
        for (const auto& path : layer.paths) {
            std::vector<Geometry::Point_2D> points;
            for (const auto [x, y] : path)
                points.push_back({x, y});
            // The same rule as for Mapnik: a fill with alpha 0 means a line.
            if (layer.fill[3] == 0) {
                features.push_back({path_through(points), line});
            } else {
                // Paths with a fill are closed ways, whose last point repeats the first. Dropping
                // it gives the polygon each corner once.
                points.pop_back();
                features.push_back({path_through<Geometry::Polygon>(points), fill});
            }
        }
    }
    return List_layer::create(std::move(features));
}

// Each way of drawing reports how much of the picture it covers, to show that they do the same.
void measure(benchmark::State& state, const std::function<std::uint64_t(bool)>& draw) {
    // This first picture is not timed. Its alpha sum is divided by 255 and by both side lengths,
    // so 1 means a wholly opaque picture and 0 an empty one.
    state.counters["covered"] = double(draw(true)) / 255 / Town_view::pixels / Town_view::pixels;
    for (auto _ : state)
        draw(false);
}

void measure_ours(benchmark::State& state, const std::vector<Town_layer>& layers, Town_view view) {
    const Canvas_layer_ptr layer = canvas_layer_of(layers);
    // At 96 pixels to the inch, 1.2 units to the pixel make 115.2 units to the inch.
    const auto display = Display_properties::create(1, {view.x, view.y}, 96 * view.units_per_pixel,
                                                    0, view.pixels, view.pixels, 96);
    measure(state, [&](bool count) {
        // The bitmap is made anew for each picture, as the Mapnik function does with its image, so
        // both timings include it.
        const auto bitmap = Raster::Bitmap::create(view.pixels, view.pixels);
        Canvas_renderer::draw_image(*bitmap, layer, *display);
        std::uint64_t sum = 0;
        // Multiplying by the bool selects the whole span or nothing, so timed pictures skip the
        // sum. Alpha is the top byte of a pixel.
        for (const Raster::Pixel pixel : bitmap->pixels().first(count * bitmap->pixels().size()))
            sum += pixel >> 24;
        return sum;
    });
}

void town_on_one_core(benchmark::State& state) {
    measure_ours(state, town(), town_view(state));
}

// The same work as on one core, but between starting and releasing the parallel runtime. Both
// calls lie outside the timing loop, and the release keeps the setting from reaching the
// benchmarks that follow.
void town_on_all_cores(benchmark::State& state) {
    Common::pplx_extensions::initialize();
    town_on_one_core(state);
    Common::pplx_extensions::release();
}

void town_by_mapnik(benchmark::State& state) {
    measure(state, prepare_mapnik(town(), town_view(state)));
}

void border_by_us(benchmark::State& state) {
    measure_ours(state, border(), {0, 0, 0.5});
}

void border_by_mapnik(benchmark::State& state) {
    measure(state, prepare_mapnik(border(), {0, 0, 0.5}));
}

void in_milliseconds(benchmark::internal::Benchmark* work) {
    // Real time is needed because the processor time of the main thread would leave out what other
    // threads do.
    work->Unit(benchmark::kMillisecond)->UseRealTime();
}

void at_two_zooms(benchmark::internal::Benchmark* work) {
    in_milliseconds(work->Arg(12)->Arg(60));
}

BENCHMARK(town_on_one_core)->Name("town_one_core/ours")->Apply(at_two_zooms);
// The Mapnik case is registered under both names, since the reporter compares cases of the same
// work; each of our two variants thus gets its own ratio.
BENCHMARK(town_by_mapnik)->Name("town_one_core/mapnik")->Apply(at_two_zooms);
BENCHMARK(town_on_all_cores)->Name("town/ours")->Apply(at_two_zooms);
BENCHMARK(town_by_mapnik)->Name("town/mapnik")->Apply(at_two_zooms);
BENCHMARK(border_by_us)->Name("dashed_border/ours")->Apply(in_milliseconds);
BENCHMARK(border_by_mapnik)->Name("dashed_border/mapnik")->Apply(in_milliseconds);

} // namespace

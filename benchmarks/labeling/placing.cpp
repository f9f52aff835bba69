// Labelling a view from scratch, measuring the texts included: the town's streets and places, and
// random ones, half of them points and half bent lines.

#include "benchmarks/labeling/label_scene.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/view/view_math.h"
#include "sample_data/osm/extract.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Labeling;

std::array<double, 2> to_mercator(Sample_data::Osm::Position place) {
    constexpr double radius = 6378137;
    return {radius * place.lon * Map_renderer::radians_per_degree,
            radius * std::asinh(std::tan(place.lat * Map_renderer::radians_per_degree))};
}

// The benchmark argument arrives here as map units per pixel, so a larger number shows more of the
// town around the same centre.
Label_scene town_scene(std::int64_t units_per_pixel) {
    Label_scene scene{{}, {}, to_mercator({13.261, 53.557}), double(units_per_pixel)};
    // Being static, the extract is read on the first call and then shared by both zooms and both
    // libraries. The scenes are made ahead of the timing loops, so reading it does not count.
    static const auto extract =
        Sample_data::Osm::read_extract(Sample_data::Osm::town_extract_path());
    for (const Sample_data::Osm::Node& node : extract.nodes)
        if (node.tags.has("name"))
            scene.places.push_back(
                {std::string(node.tags.get("name")), {to_mercator(node.position)}});
    for (const Sample_data::Osm::Way& way : extract.ways) {
        // A street needs two positions at least, since its label is laid along a line.
        if (!way.tags.has("highway") || !way.tags.has("name") || way.positions.size() < 2)
            continue;
        // The street goes in with its name and no points; the transform below then fills the
        // points of that last element.
        scene.streets.push_back({std::string(way.tags.get("name")), {}});
        std::ranges::transform(way.positions, std::back_inserter(scene.streets.back().points),
                               to_mercator);
    }
    return scene;
}

// The seed is fixed, so a given count yields the same features on each call, and both libraries
// label the same scene. Positions spread over half the scene's pixels to either side of the
// origin.
Label_scene random_scene(std::int64_t count) {
    std::mt19937 random(1);
    std::uniform_real_distribution any(-1.0, 1.0);
    Label_scene scene;
    for (std::int64_t i = 0; i < count; ++i) {
        // Braces evaluate from left to right, so x takes its random number before y does, which
        // keeps the scene reproducible.
        Label_scene::Feature feature{
            "Number " + std::to_string(i),
            {{any(random) * scene.pixels / 2, any(random) * scene.pixels / 2}}};
        double heading = any(random) * std::numbers::pi;
        // An even i stops at once and stays a point. An odd i gets six steps of 25 units, turning
        // by at most a fifth of a radian after each, which makes a line of seven points and 150
        // units that bends gently enough to carry a text.
        for (int step = 0; i % 2 && step < 6; ++step, heading += any(random) / 5) {
            const auto [x, y] = feature.points.back();
            feature.points.push_back({x + 25 * std::cos(heading), y + 25 * std::sin(heading)});
        }
        (i % 2 ? scene.streets : scene.places).push_back(std::move(feature));
    }
    return scene;
}

// This source delivers those features of a list whose boxes meet the view.
class List_source final : public Label_data_source<two_dimensions> {
public:
    // The list is held by reference and has to outlive the source, whereas the view is copied.
    List_source(const std::vector<Label_scene::Feature>& features, const Envelope_2D& view)
        : features_(features), view_(view) {}

    // Starts a new pass over the list. The class, the extent and the ids are ignored, because the
    // source filters by its own view; what it keeps is the recognizer, which get_next_feature()
    // dereferences, so this has to be called first.
    void set_query(const Label_class&, const Extent&, const std::vector<Feature_id>&,
                   const std::shared_ptr<Feature_recognizer>& recognizer) override {
        recognizer_ = recognizer;
        next_ = 0;
    }

    // Hands out one feature per call and returns false once the list is used up. The position
    // moves on before the tests, so a rejected feature is passed over and the loop goes on to the
    // next.
    bool get_next_feature(Feature_data_2D_& record) override {
        while (next_ < std::ssize(features_)) {
            // The id is the place in the list, paired with the id of this source. It is set before
            // the tests below because the recognizer is asked about it.
            record.set_id({get_data_source_id(), next_});
            const Label_scene::Feature& feature = features_[next_++];
            Vertices points;
            for (const auto [x, y] : feature.points)
                points.push_back({x, y});
            Envelope_2D box;
            box.set_from_points(points);
            // Two kinds of feature are skipped: those whose bounding box misses the view, and
            // those the recognizer already knows. The box may meet the view although a bent line
            // itself does not.
            if (!box.is_intersecting(view_) || recognizer_->is_feature_known(record.get_id()))
                continue;
            record.clear();
            record.set_text(feature.name);
            record.set_width_pixel(6);
            return record.add_geometry(std::move(points));
        }
        return false;
    }

private:
    const std::vector<Label_scene::Feature>& features_;
    const Envelope_2D view_;
    std::shared_ptr<Feature_recognizer> recognizer_;
    std::int64_t next_ = 0;
};

// Stands in for a real graphics layer, so that drawing adds nothing to the time. The running count
// doubles as the id of the new label: 1, 2, 3 and so on. Removing a label does not lower it.
struct Counting_layer final : Label_layer_interface {
    int add_graphic_label(const std::string&, const Label_class&, const Render_position&) override {
        return ++count;
    }
    void remove_graphic_label(int) override {}
    void set_graphic_label_position(int, Point_2D) override {}
    void set_graphic_label_offset(int, Point_2D) override {}
    void set_graphic_label_text(int, const std::string&) override {}
    void set_graphic_label_angle(int, double) override {}
    void set_graphic_label_graphemes(int, const std::vector<Grapheme_position>&) override {}
    void set_graphic_label_visibility(int, bool) override {}
    void set_graphic_label_opacity(int, double) override {}

    int count = 0;
};

// As with the peer, labels keep no margin and may cover points, and texts are not stacked.
std::shared_ptr<Label_class> name_class(Label_position position) {
    // The factor 0.75 is 72 / 96 and turns pixels into points at 96 dots to the inch: 16 pixels
    // would be 12 points.
    const auto result = Label_class::create(
        std::make_shared<Map_renderer::Label_text_symbol_impl>(
            Cim_rasterizer::Font_info{"DejaVu Sans", Label_scene::font_pixels * 0.75f},
            Cim_rasterizer::Text_info()),
        "[name]");
    result->set_placement_position(position);
    result->set_num_label_buffer_pixels(0);
    result->set_overlap_point_features(Overlap::allow);
    result->set_stacking(Label_class::Stacking::no_stacking);
    return result;
}

// Builds the layer, the engine, the sources and the classes anew on each call, so that no placed
// label carries over from one round to the next. The layer is declared before the engine that
// refers to it and is therefore destroyed after it.
int place_labels_of(const Label_scene& scene) {
    const double unit = scene.units_per_pixel;
    Envelope_2D view;
    view.set_coords({scene.centre[0], scene.centre[1]}, scene.pixels * unit, scene.pixels * unit);
    Counting_layer layer;
    Label_engine engine(layer);
    // The inner call runs first: it schedules the source and yields the id by which the class is
    // tied to it.
    const auto add = [&](const auto& features, Label_position position) {
        const Label_engine::Source_ptr source = std::make_shared<List_source>(features, view);
        engine.schedule_add_label_class(name_class(position),
                                        engine.schedule_add_data_source(source));
    };
    add(scene.places, Label_position::point_above_right);
    add(scene.streets, Label_position::line_center_along);
    // The scale follows from a pixel being 0.0254 / 96 metres wide: at 2 units to the pixel it is
    // 2 * 96 / 0.0254, or about 1 : 7,559. The extent is scheduled before update_labels() does the
    // work.
    engine.schedule_reload_extent(std::make_shared<Map_renderer::Label_extent_2D>(
        Map_renderer::Normalized_extent_2D{{view, {}}, 1}, unit * 96 / 0.0254, unit, 0, -1));
    engine.update_labels();
    return layer.count;
}

template <auto make_scene>
void by_us(benchmark::State& state) {
    const Label_scene scene = make_scene(state.range(0));
    // This round is not timed. It reports how many labels were placed, which tells whether a
    // change in speed comes from placing fewer.
    state.counters["labels"] = place_labels_of(scene);
    for (auto _ : state)
        place_labels_of(scene);
}

template <auto make_scene>
void by_mapnik(benchmark::State& state) {
    // The scene is built and handed over once; the loop times just the call of what came back.
    const auto label = prepare_mapnik(make_scene(state.range(0)));
    for (auto _ : state)
        label();
}

void at_two_zooms(benchmark::internal::Benchmark* work) {
    // These are map units per pixel, passed on to town_scene().
    work->Arg(2)->Arg(8)->Unit(benchmark::kMillisecond);
}

void at_two_counts(benchmark::internal::Benchmark* work) {
    work->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}

// The reporter in main.cpp splits a name at its last slash into work and library and compares
// cases with the same work and arguments. Both names of a pair must therefore agree before the
// slash, and ours must end in "ours".
BENCHMARK(by_us<town_scene>)->Name("town/ours")->Apply(at_two_zooms);
BENCHMARK(by_mapnik<town_scene>)->Name("town/mapnik")->Apply(at_two_zooms);
BENCHMARK(by_us<random_scene>)->Name("random/ours")->Apply(at_two_counts);
BENCHMARK(by_mapnik<random_scene>)->Name("random/mapnik")->Apply(at_two_counts);

} // namespace

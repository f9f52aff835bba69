// A feature layer loads the same hundred rows out of a million, and out of a thousand.

#include "core/common/json_object.h"
#include "core/geometry/model/point.h"
#include "core/map_renderer/canvas/render_properties.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// The rows of this layer stand on the whole numbers of a square.
struct Layer_of_posts {
    // Fills the table row by row with side * side points. With a side of 1000, i = 1234 lands at x
    // = 234, y = 1. A side of 32 gives 1,024 rows.
    explicit Layer_of_posts(int side) {
        const auto cache = Feature_cache::create(folder.file("posts.geodatabase"), false);
        const auto source = cache->insert_feature_source(std::make_shared<Common::JSON_object>(R"({
            "id": 0, "name": "Posts", "type": "Feature Layer", "geometryType": "vorlGeometryPoint",
            "extent": {"spatialReference": {"wkid": 102100}},
            "drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlSMS"}}},
            "fields": [{"name": "FID", "alias": "", "type": "vorlFieldTypeOID"}]})"),
                                                         0, nullptr);
        // One transaction spans all the insertions, and it is committed before the layer is
        // initialized from the source.
        Feature_cache::Transaction transaction(source);
        for (int i = 0; i < side * side; ++i)
            source->insert_row_({{"SHAPE", std::make_shared<Geometry::Point>(i % side, i / side)}},
                                true);
        transaction.commit();
        layer->initialize(source);
    }

    // Members are destroyed in reverse order, so the layer goes before the folder that holds its
    // file.
    Testing::Temporary_folder folder;
    const std::shared_ptr<Feature_source_layer> layer = Feature_source_layer::create(nullptr);
};

// Hands out the same item again and again and counts what is posted, so that the loading is
// measured without any drawing.
struct Counting_queue final : Canvas_layer::Item::Queue {
    std::shared_ptr<Canvas_layer::Item> get_next_available_item() override { return item; }
    void post_item(const std::shared_ptr<Canvas_layer::Item>&) override { ++count; }

    std::shared_ptr<Canvas_layer::Item> item = std::make_shared<Canvas_layer::Item>();
    int count = 0;
};

template <int side>
void load_a_street(benchmark::State& state) {
    // The table is built once for each side, outside the timing loop, although the library may
    // call this function several times to settle on a number of iterations.
    static const Layer_of_posts posts(side);
    const auto pass = std::make_shared<Canvas_layer::Render_properties>();
    for (auto _ : state) {
        Counting_queue queue;
        // The box holds the whole numbers 10 to 19 on both axes, so 10 * 10 = 100 rows at either
        // side length. Its edges lie on halves, so no row sits on the border where rounding could
        // decide.
        posts.layer->load_items_for_display_(queue, pass, {{9.5, 9.5, 19.5, 19.5}});
        if (queue.count != 100)
            state.SkipWithError("The layer has not loaded the street.");
    }
}

// The small table plays the peer here. A printed ratio of 1.00 would mean that a million rows cost
// no more than a thousand.
BENCHMARK(load_a_street<1000>)->Name("street_of_a_million/ours");
BENCHMARK(load_a_street<32>)->Name("street_of_a_million/of_a_thousand");

} // namespace
} // namespace Vorl_runtimecore::Map_renderer

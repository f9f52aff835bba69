/*
 * Runs a layer from end to end: rows are written to a geodatabase in a temporary folder, drawn on
 * an offscreen map, and judged by single pixels and by hit tests. The fixture puts one layer on
 * one map, and its helpers let the map settle before they read a pixel, so that drawing which is
 * still under way does not count. Tests that wait for something the layer must notice by itself
 * use step_until instead. Where an edit redraws only a part, the result is compared with a whole
 * new image.
 */
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/json_object.h"
#include "core/common/local_days.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/canvas/tests/test_canvas.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "core/map_renderer/renderers/simple_renderer.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/sqlite_rs/handles/connection.h"
#include "testing/gdb/geopackage.h"
#include "testing/map/offscreen_map.h"
#include "testing/temporary_folder.h"
#include "testing/time_zone.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include <cstring>
#include <future>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Pixels read as alpha, red, green, blue, so red_post is the colour [255, 0, 0, 255] of the
// description. no_post is what an empty spot of the map shows.
constexpr Raster::Pixel no_post = 0xff000000;
constexpr Raster::Pixel red_post = 0xffff0000;
constexpr Raster::Pixel green_post = 0xff00ff00;
// Milliseconds since the Unix epoch. They make 16,860.5 days, hence noon in UTC.
constexpr std::int64_t noon = 1'456'747'200'000;
constexpr std::int64_t hour = 3'600'000;

// Squares of 20 pixels. The class field has the name of an SQL keyword.
const std::string posts_json = R"({
  "id": 0, "name": "Posts", "type": "Feature Layer", "geometryType": "vorlGeometryPoint",
  "objectIdField": "FID", "extent": {"spatialReference": {"wkid": 102100}},
  "timeInfo": {"startTimeField": "When", "endTimeField": null},
  "drawingInfo": {"renderer": {"type": "uniqueValue", "field1": "order", "uniqueValueInfos": [
    {"value": "red", "symbol": {"type": "vorlSMS", "style": "vorlSMSSquare", "size": 15,
                                "color": [255, 0, 0, 255]}},
    {"value": "green", "symbol": {"type": "vorlSMS", "style": "vorlSMSSquare", "size": 15,
                                  "color": [0, 255, 0, 255]}}]}},
  "fields": [{"name": "FID", "alias": "", "type": "vorlFieldTypeOID"},
             {"name": "Order", "alias": "", "type": "vorlFieldTypeString", "editable": true},
             {"name": "When", "alias": "", "type": "vorlFieldTypeDate", "editable": true}])";

// posts_json lacks its closing brace, which is added here, so `members` must be empty or begin
// with a comma. It may repeat a member such as "extent" or "type"; the tests count on the later
// one taking effect.
std::shared_ptr<Common::JSON_object> posts_with(const std::string& members) {
    return std::make_shared<Common::JSON_object>(posts_json + members + '}');
}

// The map shows one unit per pixel, so that the post at x stands in pixel column x of row 50.
class Feature_source_layer_test : public testing::Test {
protected:
    // The centre (100, 0) lies in the middle of 200 by 100 pixels, which is column 100 of row 50;
    // at one unit per pixel, x = 0 is then column 0. Derived fixtures pass another reference and
    // keep these numbers.
    explicit Feature_source_layer_test(int reference = 102100) {
        layer->initialize(source);
        map.show(reference, {100, 0}, 1);
        map->add_layer(layer);
    }

    // Returns the row's id, which the tests compare with hits and selections. A colour that the
    // renderer does not list makes a row without a symbol.
    std::int64_t add_post(double x, const std::string& color, std::int64_t time = noon) {
        return source->insert_row_({{"SHAPE", std::make_shared<Geometry::Point>(x, 0)},
                                    {"Order", color},
                                    {"When", Common::Date_time::from_unix_milliseconds(time)}},
                                   false);
    }

    Raster::Pixel color_at(int x) {
        map.settle();
        return map.pixel(x, 50);
    }

    // The circle has a radius of 2 pixels, so a hit may lie slightly beside x. A `maximum` of 0
    // sets no limit.
    std::vector<std::int64_t> hits_at(int x, std::size_t maximum = 0) {
        return layer->hit_test(Hit_testable::construct_circle(x, 50, 2), maximum);
    }

    // What partial redrawing has left must be what a whole new image shows.
    void expect_no_stale_pixels() {
        // Settles twice: first to finish the partial redrawing that is to be judged, then to
        // finish the whole image that it is compared with.
        map.settle();
        const auto patched = map.picture();
        layer->set_dirty();
        map.settle();
        EXPECT_TRUE(std::ranges::equal(patched->pixels(), map.picture()->pixels()));
    }

    // The order matters. Each member needs those above it, and they are destroyed from the bottom
    // up, so the map goes before the layer and the folder goes last, when nothing here uses the
    // file any more.
    Testing::Temporary_folder folder;
    const std::shared_ptr<Feature_cache> cache =
        Feature_cache::create((folder.path() / "posts.geodatabase").string(), false);
    const Feature_source_layer::Source_ptr source =
        cache->insert_feature_source(posts_with(""), 0, nullptr);
    const std::shared_ptr<Feature_source_layer> layer = Feature_source_layer::create(nullptr);
    Testing::Offscreen_map map{200, 100};
};

TEST_F(Feature_source_layer_test, takes_its_settings_from_the_descriptions) {
    const auto described = Feature_source_layer::create(nullptr);
    // The third argument's drawingInfo takes the place of the second's, so the unique value
    // renderer is gone. A transparency of 25 percent makes an opacity of 0.75.
    described->initialize(
        source,
        posts_with(R"(,"minScale":5000,"defaultVisibility":false,"extent":{"xmin":0,"ymin":0,)"
                   R"("xmax":90,"ymax":1,"spatialReference":{"wkid":4326}})"),
        std::make_shared<Common::JSON_object>(R"({"drawingInfo":{"transparency":25}})"));
    EXPECT_EQ(described->name(), "Posts");
    EXPECT_EQ(described->opacity(), 0.75f);
    EXPECT_EQ(described->minimum_scale(), 5000);
    EXPECT_FALSE(described->visible());
    EXPECT_FALSE(described->renderer());
    // The extent was given in degrees but is returned in the reference of the source: 90 degrees
    // are a quarter of the equator, the radius 6,378,137 times pi / 2.
    EXPECT_NEAR(described->full_extent()->xmax, 6378137 * std::numbers::pi / 2, 1e-3);
    // A layer can be initialized only once.
    EXPECT_THROW(described->initialize(source), Common::Invalid_call_exception);

    // The unknown name goes, "WHEN" keeps its spelling, and the layer adds what it needs itself:
    // the id and the renderer's field, spelled as the renderer has it.
    std::vector<std::string> fields{"missing", "WHEN"};
    layer->query_display_fields(fields);
    EXPECT_THAT(fields, ElementsAre("WHEN", "FID", "order"));

    // A wrong type of layer, labelling info that is no array and a renderer field that the table
    // lacks each refuse the whole description. The layer must then remain uninitialized rather
    // than half set up.
    for (const char* wrong :
         {R"(,"type":"Table")", R"(,"drawingInfo":{"labelingInfo":{}})",
          R"(,"drawingInfo":{"renderer":{"type":"uniqueValue","field1":"Missing"}})"}) {
        const auto refused = Feature_source_layer::create(nullptr);
        EXPECT_THROW(refused->initialize(source, posts_with(wrong), nullptr), Common::Exception)
            << wrong;
        EXPECT_FALSE(refused->is_initialized());
    }

    // A time field that the table lacks is treated more mildly than such a renderer field: the
    // layer works, but filters nothing by time.
    const auto timeless = Feature_source_layer::create(nullptr);
    timeless->initialize(source, posts_with(R"(,"timeInfo":{"startTimeField":"1) OR (1"})"),
                         nullptr);
    EXPECT_TRUE(timeless->is_initialized());
    EXPECT_FALSE(timeless->is_time_aware());
}

TEST_F(Feature_source_layer_test, takes_no_pictures_on_the_device_from_the_data) {
    // Web addresses, embedded data and bare names are kept. The schemes for local files and
    // built-in resources are refused in any letter case, and also behind a blank.
    for (const auto& [url, is_kept] : std::map<std::string, bool>{{"https://a.test/b.png", true},
                                                                  {"data:image/png,AA", true},
                                                                  {"6f0c", true},
                                                                  {"FILE:///etc/hostname", false},
                                                                  {" file:///etc/hostname", false},
                                                                  {"qrc:/a.png", false}}) {
        const auto described = Feature_source_layer::create(nullptr);
        described->initialize(
            source, nullptr,
            std::make_shared<Common::JSON_object>(
                R"({"drawingInfo":{"renderer":{"type":"simple","symbol":{"type":"vorlPMS","url":")" +
                url + R"("}}}})"));
        std::vector<Symbol_ptr> symbols;
        described->renderer()->get_symbols_(symbols);
        // The symbol itself survives the refusal and only its URL is emptied.
        EXPECT_EQ(dynamic_cast<Symbol_image&>(*symbols.at(0)).url(), is_kept ? url : "") << url;
    }
}

TEST_F(Feature_source_layer_test, shows_with_plain_symbols_what_has_no_usable_renderer) {
    // Red by the fixture's renderer, but each case below must draw it with a plain symbol: one has
    // no drawing info, one an unknown type of renderer, and one an unknown style of symbol.
    add_post(50, "red");
    for (const char* drawing :
         {"{}", R"({"drawingInfo": {"renderer": {"type": "heat"}}})",
          R"({"drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlSMS",
             "style": "vorlSMSStar", "size": 9}}}})"}) {
        const auto plain = Feature_source_layer::create(nullptr);
        plain->initialize(source, nullptr, std::make_shared<Common::JSON_object>(drawing));
        EXPECT_FALSE(plain->renderer()) << drawing;
        // Takes away the layer of the round before, at first the fixture's, so that the pixel can
        // come only from `plain`.
        map->remove_layer(0);
        map->add_layer(plain);
        EXPECT_NE(color_at(50), no_post) << drawing;
        EXPECT_EQ(plain->hit_test(Hit_testable::construct_circle(50, 50, 2), 0).size(), 1u);
    }
}

TEST_F(Feature_source_layer_test, keeps_the_levels_of_its_symbols_with_another_renderer) {
    const auto roads = Feature_source_layer::create(nullptr);
    roads->initialize(source, nullptr, std::make_shared<Common::JSON_object>(R"({"drawingInfo":{
        "renderer":{"type":"simple","symbol":{"type":"CIMSymbolReference","name":"road",
            "symbol":{"type":"CIMLineSymbol","symbolLayers":[
                {"type":"CIMSolidStroke","name":"core","width":3,"color":[255,255,255,255]},
                {"type":"CIMSolidStroke","name":"casing","width":5,"color":[0,0,0,255]}]}}},
        "symbolLayerDrawing":{"useSymbolLayerDrawing":true,"symbolLayers":[
            {"symbolReferenceName":"road","symbolLayerName":"core"},
            {"symbolReferenceName":"road","symbolLayerName":"casing"}]}}})"));
    // Finds the level a named symbol layer is drawn at. It goes through push_symbols, as drawing
    // does, and not through the description. The name must exist, since the result of the search
    // is dereferenced unchecked.
    const auto level_of = [](const Renderer& renderer, const std::string& name) {
        std::vector<Symbol_ptr> symbols;
        renderer.get_symbols_(symbols);
        Cim_symbol_list drawn;
        symbols.at(0)->push_symbols(drawn, 0, Symbol::Internal_symbol_use_case::drawing);
        const auto& layers = drawn.at(0).first->get_layers();
        return (*std::ranges::find(layers, name, [](auto& layer) { return layer->name_; }))->index_;
    };
    // The way through JSON yields a separate renderer without levels, as a host would set it.
    const auto own = Renderer::create(roads->renderer()->to_JSON());
    roads->set_renderer(own);
    // The description lists the topmost layer first, so of the two "core" gets 2 and "casing" gets
    // 1.
    EXPECT_EQ(level_of(*roads->renderer(), "core"), 2);
    EXPECT_EQ(level_of(*roads->renderer(), "casing"), 1);
    // The layer must therefore put the levels into symbols of its own and leave the given renderer
    // unchanged, where -1 stands for no level.
    EXPECT_EQ(level_of(*own, "core"), -1); // other layers may have it, too
}

TEST_F(Feature_source_layer_test, draws_and_hits_the_newest_row_on_top) {
    const auto lower = add_post(50, "red");
    EXPECT_EQ(color_at(50), red_post); // although the table's extent has no area
    // The squares reach from 40 to 60 and from 50 to 70, so both cover column 55.
    const auto upper = add_post(60, "green");
    add_post(100, "without a symbol");
    // The centre lies 5 pixels outside the image, but the square begins at column 195. A query for
    // just the visible area would miss it.
    const auto outside = add_post(205, "red");

    EXPECT_EQ(color_at(55), green_post);
    EXPECT_EQ(color_at(100), no_post);
    EXPECT_EQ(color_at(198), red_post);
    EXPECT_THAT(hits_at(55), ElementsAre(upper, lower));
    EXPECT_THAT(hits_at(55, 1), ElementsAre(upper));
    EXPECT_THAT(hits_at(42), ElementsAre(lower));
    // The circle reaches from 71 to 75 and so just misses the upper square, which ends at 70.
    EXPECT_THAT(hits_at(73), IsEmpty());
    EXPECT_THAT(hits_at(100), IsEmpty());
    EXPECT_THAT(hits_at(198), ElementsAre(outside));
}

TEST_F(Feature_source_layer_test, removes_all_of_a_picture_that_was_downloaded_before) {
    // Downloads nothing, so the picture can come only from on_resource_available, which is called
    // before a symbol asks for it.
    struct Host : Resource_request_callback {
        void get(const std::string&) override {}
    };
    map->initialize_resource_request_manager(std::make_shared<Host>());
    map->on_resource_available("pin.png", {{1, 2, 3}}); // shows as the error icon

    const auto symbol = Picture_marker_symbol::create();
    symbol->set_url("pin.png");
    const auto renderer = Simple_renderer::create();
    renderer->set_symbol(symbol);
    layer->set_renderer(renderer);
    // The centre 256 puts x = 260 in column 104.
    map.show(102100, {256, 0}, 1); // where the image is divided into the parts that are redrawn
    const auto id = add_post(260, "");
    // 12 columns left of the marker's centre. A redrawn area that counts the picture too small
    // would leave remains here after the deletion.
    EXPECT_NE(color_at(92), no_post);
    source->delete_rows_({id}, false);
    EXPECT_EQ(color_at(92), no_post);
}

TEST_F(Feature_source_layer_test, shows_and_hits_only_what_passes_its_filters) {
    const auto early = add_post(50, "red", noon - hour);
    const auto late = add_post(100, "red", noon + hour);
    add_post(150, "green", noon + hour);
    // Drawing and hit testing must agree in each of the three columns, so a filter that only one
    // of them applies is noticed.
    const auto expect_shown = [&](const std::vector<int>& columns) {
        for (const int x : {50, 100, 150}) {
            const bool is_shown = std::ranges::count(columns, x) > 0;
            EXPECT_EQ(color_at(x) != no_post, is_shown) << x;
            EXPECT_EQ(!hits_at(x).empty(), is_shown) << x;
        }
    };

    // The ids count from 1, so these are the posts at 50 and 100.
    layer->set_display_where("FID = 1 OR FID = 2");
    expect_shown({50, 100});
    // The early post lies an hour before the extent. The late ones lie exactly on its end, which
    // belongs to it.
    map->set_time_extent({noon, noon + hour});
    expect_shown({100});
    // No row has the id 99. It is passed over and does not count as hidden afterwards.
    layer->set_rows_hidden({early, late, 99}, true);
    expect_shown({});
    EXPECT_FALSE(layer->is_row_hidden(99));
    layer->set_display_where("");
    layer->unhide_all_rows();
    // The time extent still holds, so the early post stays away although the other two filters are
    // gone.
    expect_shown({100, 150});
}

struct Polar_feature_source_layer_test : Feature_source_layer_test {
    Polar_feature_source_layer_test() : Feature_source_layer_test(3031) {}
};

// Around the South Pole north is away from it: here, to the right.
TEST_F(Polar_feature_source_layer_test, markers_that_turn_with_the_map_count_from_true_north) {
    // posts_json ends with the bracket that closes its fields. The new field is appended behind
    // it, and the next statement erases that bracket, so that "Turn" becomes the fourth field.
    std::string arrows_json = posts_json + R"(,{"name": "Turn", "type": "vorlFieldTypeDouble"}]})";
    arrows_json.erase(arrows_json.find("],{\"name\": \"Turn"), 1);
    // The two tables share one cache, so the second needs another id and name. It also gets the
    // polar reference, so that its points need no projection.
    for (const auto& [from, to] : {std::pair("102100", "3031"),
                                   {R"("id": 0, "name": "Posts")", R"("id": 1, "name": "Arrows")"}})
        arrows_json.replace(arrows_json.find(from), std::strlen(from), to);
    const auto table = cache->insert_feature_source(
        std::make_shared<Common::JSON_object>(arrows_json), 1, nullptr);
    // Stands in the middle of the image, at column 100 of row 50. "Turn" is 0, so any turn that
    // shows comes from north and not from the row.
    table->insert_row_({{"SHAPE", std::make_shared<Geometry::Point>(100, 0)}, {"Turn", 0.0}},
                       false);
    const auto arrows = Feature_source_layer::create(nullptr);
    arrows->initialize(table);
    map->add_layer(arrows);
    const auto hits = [&](int x, int y) {
        return arrows->hit_test(Hit_testable::construct_circle(x, y, 2), 0).size();
    };
    // A rotation expression or an alignment with the map is each enough to make the marker follow
    // north. With neither of them it points up the screen.
    for (const auto& [expression, alignment, points_north] :
         {std::tuple("[Turn]", Marker_angle_alignment::screen, true),
          {"", Marker_angle_alignment::map, true},
          {"", Marker_angle_alignment::screen, false}}) {
        const auto arrow = Simple_marker_symbol::create(Simple_marker_symbol::Style::Triangle, 30,
                                                        {255, 0, 0, 255});
        arrow->set_alignment(alignment);
        const auto renderer = Simple_renderer::create(arrow);
        renderer->set_rotation_expression(expression);
        arrows->set_renderer(renderer);
        map.settle();
        // The triangle is 30 points, hence 40 pixels, wide and high. Pointing right, it covers
        // rows 35 to 65 in column 90 but only 46 to 54 in column 112. Pointing up, it covers
        // columns 96 to 104 in row 38 but 85 to 115 in row 60. So each of the two pixels lies in
        // just one of the two positions.
        EXPECT_EQ(map.pixel(90, 38), points_north ? red_post : no_post) << expression;
        EXPECT_EQ(map.pixel(112, 60), points_north ? no_post : red_post) << expression;
        EXPECT_EQ(hits(90, 38), points_north ? 1u : 0u) << expression;
        EXPECT_EQ(hits(112, 60), points_north ? 0u : 1u) << expression;
    }
}

TEST_F(Feature_source_layer_test, a_wrong_condition_leaves_the_other_layers_alone) {
    add_post(50, "red");
    const auto broken = Feature_source_layer::create(nullptr);
    broken->initialize(source);
    // SQLite cannot parse this, so the query of this layer fails. The fixture's layer in the same
    // image must still be drawn.
    broken->set_display_where("no such (thing");
    map->add_layer(broken);
    EXPECT_EQ(color_at(50), red_post);
}

TEST_F(Feature_source_layer_test, an_endless_condition_ends_with_what_it_is_drawn_for) {
    add_post(50, "red");
    // The recursion has no end, so max(i) never gets a result and the query runs until it is
    // interrupted.
    layer->set_display_where("(WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) "
                             "SELECT max(i) FROM n) > 0");
    // Starts the drawing, and the pause lets the query get going. Without them the condition could
    // be replaced before it ever ran.
    map.step();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    layer->set_display_where("");
    EXPECT_EQ(color_at(50), red_post); // and the test ends, for which the map waits for its tasks
}

TEST_F(Feature_source_layer_test, a_damaged_shape_hides_no_other_row_and_can_be_mended) {
    const auto damaged = add_post(50, "red");
    const auto sound = add_post(100, "green");
    {
        // A second connection writes past the cache. It closes at the end of the block, before the
        // layer reads again.
        Sqlite_rs::Connection file(folder.file("posts.geodatabase"),
                                   Sqlite_rs::Connection::Access::read_write);
        // Triggers and check constraints are off for this connection, so that they do not get in
        // the way of a shape of two bytes.
        sqlite3_db_config(file.handle(), SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
        file.execute("PRAGMA ignore_check_constraints = ON");
        file.run("update \"" + source->get_table_name() + "\" set SHAPE = x'0102' where FID = 1");
    }
    layer->set_dirty();
    EXPECT_EQ(color_at(50), no_post);
    EXPECT_EQ(color_at(100), green_post);
    EXPECT_THAT(hits_at(100), ElementsAre(sound));
    // Must get past the damaged row, which has no shape to redraw around.
    layer->select_rows({damaged, sound}, false);

    // Writing must not depend on the old shape being readable.
    source->update_row(damaged, {{"SHAPE", std::make_shared<Geometry::Point>(150, 0)}});
    layer->unselect_all_rows();
    EXPECT_EQ(color_at(150), red_post);
}

TEST_F(Feature_source_layer_test, goes_with_another_program_that_locks_and_changes_its_file) {
    add_post(50, "red");
    // Brings what is still in the log into the main file, since only that one file is copied.
    ASSERT_TRUE(cache->merge_log() && cache->leave_log());
    const std::string file = folder.file("shared.geodatabase");
    std::filesystem::copy_file(folder.file("posts.geodatabase"), file);
    Sqlite_rs::Connection other(file, Sqlite_rs::Connection::Access::read_write);
    sqlite3_db_config(other.handle(), SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    other.execute("begin immediate"); // which keeps the file from getting a log
    const auto shared = Feature_cache::open(file, false);
    const auto posts = Feature_source_layer::create(nullptr);
    posts->initialize(shared->get_feature_sources()[0]);
    // The fixture's layer is taken off and added again along with the copy's, so both share one
    // picture although only one of the files gets locked.
    map->remove_layer(0);
    map->add_layer(layer); // in one picture with the other
    map->add_layer(posts);
    // Goes into the original only. From here on the green post belongs to `layer`, while both
    // files have the red one.
    add_post(100, "green");
    EXPECT_EQ(color_at(50), red_post);

    // An exclusive transaction keeps others from reading, too, so `posts` cannot get the data for
    // the next image.
    other.execute("commit; begin exclusive");
    // Takes the red post away from `layer`, so that what stands there now can come only from the
    // locked file.
    layer->set_display_where("FID = 2");
    // At half a unit per pixel, x = 50 moves to column 100 - 50 / 0.5 = 0, while x = 100 stays in
    // column 100.
    map->set_units_per_pixel(0.5);
    // Waits until the unlocked layer is drawn anew while the other still waits for its file. One
    // must not hold up the other.
    map.step_until([&] { return posts->awaits_data_() && map.pixel(100, 50) == green_post; });
    EXPECT_EQ(map.pixel(0, 50), red_post); // as it was drawn before
    // The map must not claim to be finished while a layer still waits for its data.
    EXPECT_TRUE(map->is_busy());
    other.run("update \"" + source->get_table_name() + "\" set \"Order\" = 'green'");
    other.execute("commit");
    EXPECT_EQ(color_at(0), green_post);

    // This time nothing in the map asks for a drawing, so the layer must notice the foreign change
    // by itself.
    other.run("update \"" + source->get_table_name() + "\" set \"Order\" = 'red'");
    map.step_until([&] { return map.pixel(0, 50) == red_post; });
}

TEST_F(Feature_source_layer_test, follows_what_a_subquery_finds) {
    add_post(50, "red");
    // True for each row while the table has one row, and false for each once it has two.
    layer->set_display_where("(select count(*) from \"" + source->get_table_name() + "\") < 2");
    EXPECT_EQ(color_at(50), red_post);
    const auto second = add_post(150, "red");
    // The new post lies 100 units away, so redrawing only around the edit would leave the first
    // one standing.
    map.step_until([&] { return map.pixel(50, 50) == no_post; });
    source->delete_rows_({second}, false);
    map.step_until([&] { return map.pixel(50, 50) == red_post; });
}

TEST_F(Feature_source_layer_test, notices_that_another_day_has_begun) {
    // Must be set before `today` is taken, since both that day and SQLite's 'localtime' depend on
    // it.
    const Testing::Time_zone here("Pacific/Kiritimati");
    const auto today = Common::local_day_of(Common::Date_time::now());
    add_post(50, "red");
    // 2440587.5 is the Julian day on which the Unix epoch begins, so the day number plus this is
    // today's midnight. No row changes in this test, just the value of the condition.
    layer->set_display_where("julianday('now', 'localtime', 'start of day') = " +
                             std::to_string(today.time_since_epoch().count()) + " + 2440587.5");
    EXPECT_EQ(color_at(50), red_post);
    // The sign in such names is reversed: this zone is 12 hours behind UTC and the first is 14
    // ahead, which makes 26 hours.
    const Testing::Time_zone there("Etc/GMT+12"); // where it is a day earlier at least
    map.step_until([&] { return map.pixel(50, 50) == no_post; });
}

TEST(Feature_source_layer, follows_the_other_tables_that_decide_what_it_shows) {
    const Testing::Temporary_folder folder;
    const std::string path = folder.file("homes.gpkg");
    // The view shows the homes without a visit, so what it contains is decided by a table that has
    // no geometry.
    Testing::write_geopackage(path, R"(
        insert into gpkg_contents (table_name, data_type) values
            ('homes', 'features'), ('unvisited', 'features'), ('visits', 'attributes');
        insert into gpkg_geometry_columns values ('homes', 'place', 'POINT', 4326, 0, 0),
                                                 ('unvisited', 'place', 'POINT', 4326, 0, 0);
        create table homes (id INTEGER PRIMARY KEY, place POINT);
        create table visits (home INTEGER PRIMARY KEY);
        create view unvisited as select * from homes where id not in (select home from visits))");
    const auto cache = Feature_cache::open(path, false);
    const auto sources = cache->get_feature_sources();
    const auto visits = cache->get_data_sources().at(0);
    const auto home =
        sources[0]->insert_row_({{"place", std::make_shared<Geometry::Point>(0, 0)}}, false);

    struct Case {
        std::size_t source;
        const char* condition;
        bool follows;
    };
    // The word "select" inside a string must not count as a subquery. A real one counts in any
    // letter case, as does a bare table name after IN with a comment between, and a view counts
    // without any condition.
    for (const auto& [source, condition, follows] :
         {Case{0, "id <> 'select'", false},
          {0, "id not in (Select home from visits)", true},
          {0, "id NOT IN /**/ visits", true},
          {1, "", true}}) {
        SCOPED_TRACE(sources[source]->get_name() + ' ' + condition);
        const auto layer = Feature_source_layer::create(nullptr);
        layer->set_display_where(condition);
        layer->initialize(sources[source]);
        const auto beside = List_layer::create({}); // is drawn whenever the other is
        Testing::Offscreen_map map{200, 100};
        map.show(4326, {0, 0}, 0.5);
        map->add_layer(layer);
        map->add_layer(beside);
        const auto is_shown = [&] { return map.pixel(100, 50) != no_post; };
        map.step_until(is_shown);
        map.settle();

        // Discards what was drawn until now, so that only the drawings caused by the visits are
        // counted.
        beside->take_drawn_areas();
        constexpr int count = 100;
        for (int i = 0; i < count; ++i) {
            // The first visit is to the home itself and hides it. The other 99 name homes that do
            // not exist and change nothing in the image.
            visits->insert_row_({{"home", home + i}}, false);
            map.step();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        if (follows)
            map.step_until([&] { return !is_shown(); });
        const std::size_t drawings = beside->take_drawn_areas().size();
        // A layer that follows must gather the changes into fewer than 50 drawings for 100
        // insertions. One that does not follow must not be drawn at all.
        EXPECT_LT(drawings, follows ? count / 2 : 1);
        // Makes the home visible again, which the next case starts from.
        visits->delete_all_rows(true);
        map.step_until(is_shown);
    }
}

TEST_F(Feature_source_layer_test, redraws_around_edits_and_selections_without_remains) {
    const auto first = add_post(40, "red");
    const auto second = add_post(100, "green");
    const auto third = add_post(160, "green");
    // The post at 40 ends at column 50, so column 52 shows whether there is a glow.
    EXPECT_EQ(color_at(52), no_post);

    layer->select_rows({first, second, 99}, false);
    EXPECT_NE(color_at(52), no_post);
    expect_no_stale_pixels();
    // Replaces the selection: the first post loses its glow, the second keeps it and the third
    // gains one.
    layer->select_rows({second, third}, false);
    EXPECT_THAT(layer->selected_rows(), ElementsAre(second, third));
    expect_no_stale_pixels();

    // Both the old and the new place of a selected row must be redrawn, each with its glow.
    source->update_row(third, {{"SHAPE", std::make_shared<Geometry::Point>(125, 0)}});
    EXPECT_EQ(color_at(160), no_post);
    expect_no_stale_pixels();
    layer->select_row(second, false);
    // The row goes while it is selected, so its glow must vanish with it and its id must leave the
    // selection.
    source->delete_rows_({third}, false);
    EXPECT_FALSE(layer->has_selection());
    expect_no_stale_pixels();

    using enum Feature_cache::Data_source::Change_type;
    layer->select_row(first, true);
    // A deletion and an insertion of the same row in one change leave it selected.
    source->dispatch_data_changed_({{first, deleted}, {first, inserted}}, {});
    EXPECT_TRUE(layer->is_row_selected(first));
    // Announces a change without naming rows, upon which the layer gives up its whole selection.
    source->send_data_changed();
    EXPECT_FALSE(layer->has_selection());
    expect_no_stale_pixels();
}

TEST_F(Feature_source_layer_test, glows_as_wide_as_the_layer_says_or_else_the_map) {
    layer->select_row(add_post(40, "red"), true);
    // Counts the coloured columns beyond the edge of the post, which ends at column 50.
    const auto reach = [&] {
        int x = 50;
        while (color_at(x) != no_post)
            ++x;
        return x - 50;
    };
    const int usual = reach();
    EXPECT_GE(usual, 3);
    layer->set_selection_size(9);
    EXPECT_GE(reach(), 2 * usual);

    // A size of 0 hands the choice back to the map.
    layer->set_selection_size(0);
    EXPECT_EQ(reach(), usual);
    const int former = map->selection_size();
    map->set_selection_size(9);
    // Asks for a new image, so that the test does not depend on whether the map's new size causes
    // one.
    layer->set_dirty();
    EXPECT_GE(reach(), 2 * usual);
    map->set_selection_size(former);
}

TEST_F(Feature_source_layer_test, hits_nothing_of_what_is_not_drawn) {
    const auto post = add_post(100, "red");
    layer->set_visible(false);
    EXPECT_THAT(hits_at(100), IsEmpty());
    layer->set_visible(true);
    layer->set_minimum_scale(1); // the map shows far more than that
    EXPECT_THAT(hits_at(100), IsEmpty());
    // A minimum scale of 0 sets no limit.
    layer->set_minimum_scale(0);
    EXPECT_THAT(hits_at(100), ElementsAre(post));

    Testing::Offscreen_map grid{200, 100};
    // In this reference the x of 100 lies 499,900 metres west of the zone's central meridian. Hit
    // testing must project and not just compare numbers.
    grid.show(32632, {100, 0}, 1); // the post's very numbers, elsewhere on earth
    const auto foreign = Feature_source_layer::create(nullptr);
    foreign->initialize(source);
    grid->add_layer(foreign);
    EXPECT_THAT(foreign->hit_test(Hit_testable::construct_circle(100, 50, 2), 0), IsEmpty());
}

TEST_F(Feature_source_layer_test, finds_a_row_once_across_the_antimeridian) {
    const double edge = 6378137 * std::numbers::pi;
    // With the antimeridian in the middle, this post stands in column 104 and covers 94 to 114, so
    // it shows on both sides of it.
    const auto post = add_post(-edge + 4, "red");
    map->enable_wrap_around();
    map.settle();
    map->set_map_anchor(edge, 0);
    EXPECT_EQ(color_at(97), red_post);
    // Column 97 lies on the far side of the edge from the row's own coordinates, so the search
    // must also look there.
    EXPECT_THAT(hits_at(97), ElementsAre(post));
    // Here the circle touches both sides, and the row must still be returned once.
    EXPECT_THAT(hits_at(100), ElementsAre(post));

    // The other writers of a file may continue their coordinates beyond the edge.
    const auto beyond = add_post(edge + 50, "green");
    // Both anchors name the same meridian, so the picture and the hits must be the same whichever
    // sign the centre has.
    for (const double center : {edge, -edge}) {
        map->set_map_anchor(center, 0);
        EXPECT_EQ(color_at(150), green_post) << center;
        EXPECT_THAT(hits_at(150), ElementsAre(beyond)) << center;
    }
}

// Tables keep such plots in two parts.
TEST_F(Feature_source_layer_test, shows_no_border_where_the_antimeridian_cuts_a_plot) {
    const auto plots = Feature_source_layer::create(nullptr);
    const auto table = cache->insert_feature_source(std::make_shared<Common::JSON_object>(R"({
          "id": 1, "name": "Plots", "type": "Feature Layer", "geometryType": "vorlGeometryPolygon",
          "objectIdField": "FID", "extent": {"spatialReference": {"wkid": 102100}},
          "drawingInfo": {"renderer": {"type": "simple", "symbol": {
            "type": "vorlSFS", "style": "vorlSFSNull",
            "outline": {"type": "vorlSLS", "style": "vorlSLSSolid", "width": 3,
                        "color": [0, 255, 0, 255]}}}},
          "fields": [{"name": "FID", "alias": "", "type": "vorlFieldTypeOID"}]})"),
                                                    1, nullptr);
    plots->initialize(table);
    const double edge = 6378137 * std::numbers::pi;
    const auto parts = std::make_shared<Geometry::Polygon>();
    // The two parts meet at the antimeridian. With it in column 100, together they cover columns
    // 60 to 140.
    parts->add_envelope(Geometry::Envelope_2D{edge - 40, -30, edge, 30}, false);
    parts->add_envelope(Geometry::Envelope_2D{-edge, -30, -edge + 40, 30}, false);
    const auto plot = table->insert_row_({{"SHAPE", parts}}, false);
    map->add_layer(plots);
    map->enable_wrap_around();
    map.settle();
    for (const double center : {edge, -edge}) {
        map->set_map_anchor(center, 0);
        // Columns 60 and 140 are the plot's true sides. Column 100 is only the cut, where an
        // outline would show if each part were drawn by itself.
        EXPECT_EQ(color_at(60), green_post) << center;
        EXPECT_EQ(color_at(100), no_post) << center;
        EXPECT_EQ(color_at(140), green_post) << center;
        // Takes the place of the fixture's helper, which asks the layer of the posts.
        const auto hits_at = [&](int x) {
            return plots->hit_test(Hit_testable::construct_circle(x, 50, 2), 0);
        };
        EXPECT_THAT(hits_at(140), ElementsAre(plot)) << center;
        // The cut must be hit just like any other spot inside the plot, whatever a hit inside a
        // symbol without a fill yields.
        EXPECT_EQ(hits_at(100), hits_at(80)) << center;
    }
}

TEST_F(Feature_source_layer_test, keeps_up_with_another_thread_that_edits) {
    const auto post = add_post(20, "red");
    auto editing = std::async(std::launch::async, [&] {
        // In 41 rounds the red post moves from 20 to 180, while a green one appears at the
        // mirrored place and is deleted at once.
        for (int x = 20; x <= 180; x += 4) {
            source->update_row(post, {{"SHAPE", std::make_shared<Geometry::Point>(x, 0)}});
            source->delete_rows_({add_post(200 - x, "green")}, false);
        }
    });
    while (editing.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
        map.step();
        // Switches the selection on and off, so that the sets, the queries for bounds and the
        // edits meet in ever new orders.
        layer->select_row(post, !layer->has_selection());
        hits_at(100);
    }
    // Passes on an exception that the other thread has thrown, which would otherwise go unnoticed.
    editing.get();
    EXPECT_EQ(color_at(180), red_post);
    expect_no_stale_pixels();
}

TEST_F(Feature_source_layer_test, asks_its_host_for_rows_when_the_view_rests_somewhere_new) {
    // Records each request. The mutex guards both lists, and the test takes it as well, as the
    // requests need not come on its own thread.
    struct Host final : Feature_source_layer::Request_data_callback {
        void request(const std::deque<std::int64_t>& present, const Geometry::Envelope_2D& extent,
                     double) override {
            const std::lock_guard lock(mutex);
            // Rounded, so that the centres can be compared with whole numbers below.
            centres.push_back(std::round(extent.get_center().x));
            rows.push_back(present.size());
        }
        std::size_t count() {
            const std::lock_guard lock(mutex);
            return centres.size();
        }

        std::mutex mutex;
        std::vector<double> centres;
        std::vector<std::size_t> rows;
    };
    const auto host = std::make_shared<Host>();
    // Asks for an area twice as wide as the view, here -100 to 300. The post at 280 is thus
    // present although it is not visible.
    host->expansion_factor = 2;
    add_post(280, "red");
    layer->set_request_data_callback(host);
    map.step_until([&] { return host->count() == 1; });

    // The view is now 50 to 250 and needs no new request, so 150 must not appear among the
    // centres.
    map->set_map_anchor(150, 0); // within the enlarged area
    map.settle();
    // While the user moves the map, the stop at 5000 must cause no request. Only the place where
    // the map comes to rest counts.
    map->set_interacting(true);
    map->set_map_anchor(5000, 0);
    map.step();
    map->set_map_anchor(9000, 0);
    map->set_interacting(false);
    map.step_until([&] { return host->count() == 2; });

    // The move by 10 alone stays within the area of 8800 to 9200, so it takes the zoom to bring
    // about the third request.
    map->set_map_anchor(9010, 0);
    map->zoom(2);
    map.step_until([&] { return host->count() == 3; });

    // The world ends at about 20,037,508, so the post appears some 17 units east of the new
    // centre. It must count among the rows present.
    map->enable_wrap_around();
    add_post(-20'037'500, "red"); // behind the antimeridian
    map->set_map_anchor(20'037'500, 0);
    map.step_until([&] { return host->count() == 4; });
    {
        const std::lock_guard lock(host->mutex);
        EXPECT_THAT(host->centres, ElementsAre(100, 9000, 9010, 20'037'500));
        EXPECT_THAT(host->rows, ElementsAre(1, 0, 0, 1));
    }

    // A drive may last for hours.
    map->map_animator()->pan_to({20'030'000, 0}, 60, Map_animator::Curve::linear_tween);
    // The pan takes 60 seconds, and the request must come while it is still running. Waiting for
    // the map to rest would leave the host without requests for the whole drive.
    map.step_until([&] { return host->count() == 5; });
    EXPECT_TRUE(map->map_animator()->is_panning());
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer

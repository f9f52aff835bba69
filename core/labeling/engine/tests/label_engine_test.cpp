/*
 * Checks the label engine from outside, by what it tells the layer after features, classes and
 * views have changed. Row sources hold features in plain maps and answer the engine's queries from
 * them, and a recording layer keeps the graphics that come out. The fixture joins one source and
 * the layer to an engine; a test changes rows, schedules the change and then calls show or shown,
 * which run the update before anything is read. The numbers rest on a block symbol whose letters
 * are 10 pixels wide and high, and on a unit of 1 standing for a scale of 1000.
 */
#include "core/labeling/engine/label_engine.h"

#include "core/labeling/layout/tests/label_doubles.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Labeling {
namespace {

using enum Label_position;
using testing::ElementsAre;
using testing::IsEmpty;

// This layer keeps what it is told.
struct Recording_layer final : Label_layer_interface {
    // A new graphic gets its text and position from add_graphic_label and is visible by default,
    // until the engine hides it.
    struct Graphic {
        std::string text;
        Render_position position;
        bool visible = true;
    };

    // Ids count up from 1 and are not used again after a removal, so a test can find the second
    // label that was ever added with graphics.at(2).
    int add_graphic_label(const std::string& text, const Label_class&,
                          const Render_position& position) override {
        graphics[++last_id] = {text, position};
        return last_id;
    }
    // An id that is unknown or already removed erases nothing and fails the test, so the engine
    // has to remove each graphic exactly once.
    void remove_graphic_label(int id) override { EXPECT_EQ(graphics.erase(id), 1u); }
    // Like the other setters that keep a value, it looks the graphic up with at(), which throws
    // for an id that is gone. A call for a removed label therefore cannot pass unnoticed.
    void set_graphic_label_position(int id, Point_2D anchor) override {
        graphics.at(id).position.feature_anchor = anchor;
    }
    void set_graphic_label_offset(int id, Point_2D offset) override {
        graphics.at(id).position.offset = offset;
    }
    // The text may change in place only while the letters are not positioned one by one, since old
    // letter positions would not match a new text.
    void set_graphic_label_text(int id, const std::string& text) override {
        EXPECT_FALSE(graphics.at(id).position.uses_exact_positioning());
        graphics.at(id).text = text;
    }
    // Angles are dropped, as opacity is below, because no test here reads them.
    void set_graphic_label_angle(int, double) override {}
    void set_graphic_label_graphemes(int id, const std::vector<Grapheme_position>& at) override {
        graphics.at(id).position.grapheme_positions = at;
    }
    // Each call that hides counts, even for a graphic that is hidden already. That lets a test
    // notice a name that goes and comes back within a single update, which the final state would
    // not show.
    void set_graphic_label_visibility(int id, bool on) override {
        graphics.at(id).visible = on;
        times_hidden += on ? 0 : 1;
    }
    void set_graphic_label_opacity(int, double) override {}
    void set_graphic_label_minscale(int id, double scale) override {
        graphics.at(id).position.minscale = scale;
    }

    std::map<int, Graphic> graphics;
    int last_id = 0;
    int times_hidden = 0;
};

// This source delivers its rows whose boxes meet the view.
struct Row_source final : Label_data_source<two_dimensions> {
    // One vertex makes a point here, and the same list serves for lines and for areas. Nothing in
    // the row says which of them is meant, so the vertices have to suit the class that labels the
    // source.
    struct Row {
        std::string text;
        Vertices points;
        bool has_ink = true;
        Vertices second_part{};
        double width = 4; // of the symbol, in pixels
    };

    // Collects the ids that match, and get_next_feature then looks each row up when its turn
    // comes. Rows must therefore not be erased between the two calls. A second query before
    // end_query fails the test.
    void set_query(const Label_class&, const Extent& extent, const std::vector<Feature_id>& ids,
                   const std::shared_ptr<Feature_recognizer>& recognizer) override {
        EXPECT_FALSE(std::exchange(is_open, true));
        found.clear();
        // The walk goes backwards because get_next_feature takes ids from the end. With rows 1, 2
        // and 3, found holds 3, 2, 1, and the engine receives 1 first.
        for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
            const Feature_id id{get_data_source_id(), row->first};
            Envelope_2D box;
            // The box spans both parts, so a row is also delivered when the view lies between its
            // parts and shows neither.
            box.set_from_points(row->second.points);
            for (const Point_2D point : row->second.second_part)
                box.merge(point);
            // An empty list of ids asks for everything in the view, and otherwise only the listed
            // rows count. Features that the recognizer knows are left out, so a reload after a pan
            // delivers just what is new. A locked source finds nothing.
            if ((ids.empty() || std::ranges::count(ids, id)) &&
                box.is_intersecting(static_cast<const Box_view&>(extent).box) && !is_locked &&
                !recognizer->is_feature_known(id))
                found.push_back(id);
        }
    }

    // The hook runs before the check for the end, so it is also called when nothing was found.
    // Tests cancel or throw from there, in the middle of an open query.
    bool get_next_feature(Feature_data_2D_& record) override {
        if (on_next)
            on_next();
        if (found.empty())
            return false;
        const Row& row = rows.at(found.back().object_id);
        record.clear();
        record.set_id(found.back());
        record.set_text(row.text);
        record.set_width_pixel(row.width);
        record.set_has_ink(row.has_ink);
        found.pop_back();
        // The second part goes in ahead of the main one, so the result that is returned is that of
        // adding the main part.
        if (!row.second_part.empty())
            record.add_geometry(row.second_part);
        return record.add_geometry(row.points);
    }

    void end_query() override { is_open = false; }
    // Tells an empty answer of a locked source from one that means the rows are gone.
    bool was_cut_short() const override { return is_locked; }

    bool is_locked = false;
    std::map<std::int64_t, Row> rows;
    std::vector<Feature_id> found;
    bool is_open = false;
    std::function<void()> on_next;
};

class Label_engine_test : public testing::Test {
protected:
    void add_class(const std::shared_ptr<Label_class>& label_class) {
        engine.schedule_add_label_class(label_class, source_id);
    }

    // Runs the update in either case, but schedules the view only if the engine asks for a reload.
    // Tests that need a new placement therefore change the unit a little, say from 1 to 1.01,
    // instead of showing the same view again.
    void show(Envelope_2D box, double unit = 1, double degrees = 0) {
        const auto view = std::make_shared<Box_view>(box, unit, degrees);
        if (engine.does_need_to_reload(view))
            engine.schedule_reload_extent(view);
        engine.update_labels();
    }

    // An empty text deletes the row.
    void edit(std::int64_t id, const std::string& text, const Vertices& points = {}) {
        if (text.empty())
            source->rows.erase(id);
        else
            source->rows[id] = {text, points};
        // A deletion is reported in the same way as a change, and the engine learns of it by not
        // finding the row. Nothing is updated yet, so several edits can be gathered into one
        // update.
        engine.schedule_update_features({{source_id, id}}, source_id);
    }

    // The text and the x of the anchor of each label that shows.
    std::set<std::string> shown() {
        // Reading brings the labels up to date first, so a call also has effects. The x is cut
        // towards zero, so -97.5 gives -97. Being a set, the result is sorted as text, which puts
        // Main@400 before Main@50, and two labels with equal text and x count once.
        engine.update_labels();
        std::set<std::string> labels;
        for (const auto& [id, graphic] : layer.graphics)
            if (graphic.visible)
                labels.insert(graphic.text + '@' +
                              std::to_string(int(graphic.position.feature_anchor.x)));
        return labels;
    }

    // From the anchor to the middle of the text.
    Point_2D offset_of(const std::string& text) const {
        // Unlike shown, it does not run an update, so it has to follow a call that does. If
        // several labels share the text, the one with the smallest id answers.
        for (const auto& [id, graphic] : layer.graphics)
            if (graphic.visible && graphic.text == text)
                return graphic.position.offset;
        ADD_FAILURE() << text << " does not show";
        return {};
    }

    static constexpr Envelope_2D whole_view{-500, -500, 500, 500};

    // The order of these members matters. The engine is built on the layer, and the source's id
    // comes from handing the source to the engine, so both must exist before it. Destruction runs
    // the other way, and the layer outlives the engine.
    Recording_layer layer;
    Label_engine engine{layer};
    const std::shared_ptr<Row_source> source = std::make_shared<Row_source>();
    const int source_id = engine.schedule_add_data_source(Label_engine::Source_ptr(source));
};

// The names are 50, 60 and 40 wide and centred on their points. The first covers -25 to 25 and the
// second 10 to 70, so they exclude each other; the urgent one covers -60 to -20 and meets the
// first alone.
TEST_F(Label_engine_test, a_place_goes_by_priority_then_to_who_has_it_and_is_given_on) {
    const auto plain = block_class(point_above_center);
    add_class(plain);
    source->rows = {{2, {"first", {{0, 0}}}}};
    show(whole_view);
    // The row with the smaller id comes later here and still gets no place, because the label that
    // is there already keeps it.
    edit(1, "second", {{40, 0}});
    show(whole_view, 1.1);
    EXPECT_THAT(shown(), ElementsAre("first@0"));

    // Priority 1 pushes the first name out, and the place it leaves is enough for the second one,
    // which had been waiting.
    const auto urgent = block_class(point_above_center);
    urgent->set_label_priority(1);
    engine.schedule_add_feature({-1, 1}, {-40, 0}, 0, engine.schedule_add_label_class(urgent),
                                "help");
    show(whole_view, 1.2);
    EXPECT_THAT(shown(), ElementsAre("help@-40", "second@40"));

    // The urgent name makes room again, but by now the second one stands in the way of the first.
    // Only its deletion brings the first back.
    engine.schedule_set_feature_location({-1, 1}, {-300, 0});
    EXPECT_THAT(shown(), ElementsAre("help@-300", "second@40"));
    edit(1, "");
    EXPECT_THAT(shown(), ElementsAre("first@0", "help@-300"));

    edit(3, "third", {{1, 8}}); // its symbol lies under the first label, which has room elsewhere
    EXPECT_THAT(shown(), ElementsAre("first@0", "help@-300", "third@1"));
    engine.schedule_remove_data_source(source_id);
    engine.schedule_remove_feature({-1, 1});
    engine.update_labels();
    EXPECT_THAT(layer.graphics, IsEmpty());
}

// While the source is locked, neither the deletion nor the zoom can be answered, and both names
// have to remain. The deleted one goes with the first reading that succeeds.
TEST_F(Label_engine_test, labels_stay_while_their_source_cannot_be_read) {
    add_class(block_class(point_above_center));
    source->rows = {{1, {"oak", {{0, 0}}}}, {2, {"elm", {{200, 0}}}}};
    show(whole_view);
    source->is_locked = true;
    edit(2, "");
    show(whole_view, 2);
    EXPECT_THAT(shown(), ElementsAre("elm@200", "oak@0"));
    source->is_locked = false;
    // No new view is given, so it is the present one that is read again.
    engine.schedule_reload_extent(nullptr);
    EXPECT_THAT(shown(), ElementsAre("oak@0"));
}

TEST_F(Label_engine_test, names_keep_off_symbols_that_have_no_label) {
    const auto street = block_class(line_center_along);
    const auto shop = block_class(point_above_center);
    // At a scale of 1000 the shops have no names, but their symbols are drawn and remain
    // obstacles.
    shop->set_scale_range(0, 500); // closer than the view
    add_class(street);
    const auto shops = std::make_shared<Row_source>();
    const int shops_id = engine.schedule_add_data_source(Label_engine::Source_ptr(shops));
    engine.schedule_add_label_class(shop, shops_id);
    // Both names are 40 long. A symbol 4 wide at the middle of the short street leaves 28 on
    // either side, which is too little, whereas the long one has 198.
    source->rows = {{1, {"Main", {{0, 0}, {400, 0}}}}, {2, {"Side", {{0, 200}, {60, 200}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Main@200", "Side@30"));

    // The long street has room beside the symbol, and the short one has none.
    shops->rows = {{1, {"", {{200, 0}}}}, {2, {"Bakery", {{30, 200}}}}};
    engine.schedule_update_features({{shops_id, 1}, {shops_id, 2}}, shops_id);
    const auto beside = shown();
    ASSERT_THAT(beside, testing::SizeIs(1));
    EXPECT_TRUE(beside.begin()->starts_with("Main@") && !beside.contains("Main@200"));

    shops->rows.clear();
    engine.schedule_update_features({{shops_id, 1}, {shops_id, 2}}, shops_id);
    EXPECT_EQ(shown().size(), 2u);
}

// Cross runs up and down through the origin, where Main would have its middle, and reaches up to
// 25. Lane lies at 15 with only 4 pixels to spare along its line, so it has no place until Cross
// is gone.
TEST_F(Label_engine_test, a_name_finds_free_room_on_its_street_and_keeps_it_through_small_zooms) {
    add_class(block_class(line_center_along));
    source->rows = {{1, {"Cross", {{0, -100}, {0, 100}}}},
                    {2, {"Main", {{-200, 0}, {200, 0}}}},
                    {3, {"Lane", {{-22, 15}, {22, 15}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Cross@0", "Main@50"));
    edit(1, "");
    // Main could return to its middle now, but stays at 50 so that a small zoom moves no name.
    // Only the step to 2.2 sets it free.
    show(whole_view, 1.1);
    EXPECT_THAT(shown(), ElementsAre("Lane@0", "Main@50"));
    show(whole_view, 2.2);
    EXPECT_TRUE(shown().contains("Main@0"));

    // Only the street's end is in view.
    show({120, -500, 1120, 500}, 1);
    EXPECT_THAT(shown(), ElementsAre("Main@160"));
}

TEST_F(Label_engine_test, a_line_round_the_world_is_named_wherever_the_view_is) {
    add_class(block_class(line_center_along));
    source->rows = {{1, {"Equator", {{-2e7, 0}, {2e7, 0}}}}};
    // The middle of the line is at 0, outside all three views, so the name has to be sought on the
    // stretch that can be seen.
    for (const double west : {-2e7, 1234.0, 1.9e7}) {
        show({west, -200, west + 400, 200});
        ASSERT_THAT(shown(), testing::SizeIs(1)) << west;
        const double x = layer.graphics.begin()->second.position.feature_anchor.x;
        EXPECT_TRUE(x > west && x < west + 400) << west;
    }

    // Of this one the view shows either end.
    source->rows = {{2, {"Bow", {{1000, 50}, {1300, 50}, {2e7, 3e7}, {1300, -50}, {1000, -50}}}}};
    show({1000, -200, 1400, 200});
    EXPECT_TRUE(std::ranges::any_of(shown(), [](auto& text) { return text.starts_with("Bow@1"); }));
}

TEST_F(Label_engine_test, a_name_that_has_to_move_along_its_line_prefers_a_stretch_without_a_jog) {
    add_class(block_class(line_center_along));
    const auto shops = std::make_shared<Row_source>();
    const int shops_id = engine.schedule_add_data_source(Label_engine::Source_ptr(shops));
    engine.schedule_add_label_class(block_class(point_above_center), shops_id);
    // The level stretch from -160 to 100 has its middle at -30. Half of the whole length of 506
    // would lie at -153, right beside the jog.
    source->rows = {{1, {"Main", {{-400, 0}, {-160, 0}, {-160, 6}, {100, 6}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Main@-30"));

    // The nearest free place to the line's middle has the jog.
    shops->rows = {{1, {"", {{-30, 6}}}}, {2, {"", {{-110, 6}}}}};
    engine.schedule_update_features({{shops_id, 1}, {shops_id, 2}}, shops_id);
    ASSERT_THAT(shown(), testing::SizeIs(1));
    // A letter on the jog would be turned, so demanding exactly (1, 0) of each proves that the
    // whole name lies on a level stretch.
    for (const auto& [id, graphic] : layer.graphics)
        for (const auto& letter : graphic.position.grapheme_positions)
            EXPECT_EQ(letter.direction, (Point_2D{1, 0}));
}

TEST_F(Label_engine_test, a_short_part_of_a_line_bears_its_name_only_if_no_other_part_does) {
    add_class(block_class(line_center_along));
    const Vertices short_part{{-300, 0}, {-290, 0}};
    // The names are 40 long. Main has one part of 100 and one of 10 and is named on the long one
    // alone, Side has two of 100 and is named on both, and Lane, whose parts are both too short,
    // still gets one name.
    source->rows = {{1, {"Main", {{0, 0}, {100, 0}}, true, short_part}},
                    {2, {"Side", {{0, 100}, {100, 100}}, true, {{200, 100}, {300, 100}}}},
                    {3, {"Lane", {{-300, 200}, {-290, 200}}, true, {{200, 200}, {210, 200}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Lane@205", "Main@50", "Side@250", "Side@50"));

    // Only the short part is in view, and then the rest as well.
    source->rows = {{4, {"Road", {{0, 0}, {100, 0}}, true, short_part}}};
    show({-900, -500, -100, 500}, 3);
    EXPECT_TRUE(shown().contains("Road@-295"));
    // The view at 3.1 brings in the long part, and the return to 1 is then a large zoom, after
    // which the name must have left the short part.
    show(whole_view, 3.1);
    show(whole_view);
    EXPECT_TRUE(shown().contains("Road@50") && !shown().contains("Road@-295"));
}

// There it would seem to name the street across.
TEST_F(Label_engine_test, a_name_prefers_a_long_stretch_to_a_short_piece_between_two_corners) {
    add_class(block_class(line_center_along));
    // The piece between the corners is 100 long, enough for a name of 40, and holds the middle of
    // the whole line. The name must still go to one of the level stretches, and read from left to
    // right even on the one that is drawn leftwards.
    source->rows = {{1, {"Main", {{900, -50}, {0, -50}, {0, 50}, {900, 50}}}}};
    show({-100, -200, 200, 200});
    ASSERT_THAT(shown(), testing::SizeIs(1));
    for (const auto& letter : layer.graphics.begin()->second.position.grapheme_positions)
        EXPECT_NEAR(letter.direction.x, 1, 1e-9);
}

TEST_F(Label_engine_test, a_name_goes_round_a_narrow_bend_if_it_costs_no_other_its_place) {
    // Steps of 5 degrees make 72 sides, and the last vertex falls on the first one again, which
    // closes the ring.
    const auto ring_at = [](double x, double radius) {
        Vertices ring;
        for (int i = 0; i <= 72; ++i)
            ring.push_back(
                Point_2D{std::cos(i * std::numbers::pi / 36), std::sin(i * std::numbers::pi / 36)} *
                    radius +
                Point_2D{x, 0});
        return ring;
    };
    add_class(block_class(line_center_along));
    // Lake Walk is 90 long on a ring of about 283, whose top the name of Bank occupies. Tiny Walk
    // is as long, but its ring measures only 75. Corner Way would need all 100 of its line, with a
    // right angle in the middle. So two names are left.
    source->rows = {{1, {"Lake Walk", ring_at(0, 45)}},
                    {2, {"Tiny Walk", ring_at(200, 12)}},
                    {3, {"Bank", {{-20, 50}, {20, 50}}}},
                    {4, {"Corner Way", {{-300, 0}, {-250, 0}, {-250, 50}}}}};
    for (const double unit : {1.0, 0.9}) {
        show(whole_view, unit);
        const auto labels = shown();
        ASSERT_THAT(labels, testing::SizeIs(2)) << unit;
        EXPECT_TRUE(labels.contains("Bank@0"));
        // A letter that points clearly to the left would stand on its head, so the name may not
        // run over the part of the ring where that happens.
        for (const auto& [id, graphic] : layer.graphics)
            for (const auto& letter : graphic.position.grapheme_positions)
                EXPECT_GT(letter.direction.x, -0.2);
    }
}

TEST_F(Label_engine_test, a_centred_name_rises_above_a_symbol_if_that_draws_anything) {
    // An area 180 wide around x, and twice half_height high.
    const auto ring = [](double x, double half_height) {
        return Vertices{{x - 90, -half_height},
                        {x - 90, half_height},
                        {x + 90, half_height},
                        {x + 90, -half_height}};
    };
    const auto towns = std::make_shared<Row_source>();
    const auto pins = std::make_shared<Row_source>();
    add_class(block_class(polygon_always_horizontal));
    engine.schedule_add_label_class(
        block_class(point_center_center),
        engine.schedule_add_data_source(Label_engine::Source_ptr(towns)));
    // The pins get no class at all. They enter as bare symbols, one on the middle of each of the
    // three features.
    const int pins_id = engine.schedule_add_data_source(Label_engine::Source_ptr(pins));
    source->rows = {{1, {"park", ring(-200, 50)}}, {2, {"yard", ring(200, 8)}}};
    towns->rows = {{1, {"town", {{0, 0}}}}};
    const auto rises = [&] {
        engine.update_labels();
        std::map<std::string, double> result;
        for (const auto& [id, graphic] : layer.graphics)
            if (graphic.visible)
                result[graphic.text] = graphic.position.offset.y;
        return result;
    };

    // The last turn repeats the first one to show that names also come down again once the symbols
    // draw nothing.
    for (const bool has_ink : {false, true, false}) {
        // A name that has risen by 10 reaches from 5 to 15 above the middle. The park ends at 50
        // and has room for that, but the yard ends at 8.
        for (const int i : {0, 1, 2})
            pins->rows[i] = {"", {{200.0 * i - 200, 0}}, has_ink};
        engine.schedule_update_features({{pins_id, 0}, {pins_id, 1}, {pins_id, 2}}, pins_id);
        show(whole_view);
        if (has_ink) // the yard is too low, but has room beside the symbol
            EXPECT_THAT(rises(), ElementsAre(std::pair("park", 10), std::pair("town", 10),
                                             std::pair("yard", 0)));
        else
            EXPECT_THAT(rises(), ElementsAre(std::pair("park", 0), std::pair("town", 0),
                                             std::pair("yard", 0)));
    }
}

TEST_F(Label_engine_test, the_name_of_an_area_finds_free_room_there_and_keeps_it_as_the_map_moves) {
    const auto islands = std::make_shared<Row_source>();
    const int islands_id = engine.schedule_add_data_source(Label_engine::Source_ptr(islands));
    add_class(block_class(polygon_always_horizontal));
    engine.schedule_add_label_class(block_class(point_center_right), islands_id);
    // Both areas are 12 high for letters of 10. The lake is 200 wide, and the pond, with 44 for a
    // name of 40, has no room to shift it.
    source->rows = {{1, {"Lake", {{-100, -6}, {-100, 6}, {100, 6}, {100, -6}}}},
                    {2, {"Pond", {{-22, 194}, {-22, 206}, {22, 206}, {22, 194}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Lake@0", "Pond@0"));

    islands->rows = {{1, {"Rock", {{-20, 0}}}}, {2, {"Reed", {{-20, 200}}}}};
    engine.schedule_update_features({{islands_id, 1}, {islands_id, 2}}, islands_id);
    const auto beside = shown();
    ASSERT_EQ(beside.size(), 4u);
    // The anchor stays at the middle of the pond while the offset moves the name, so the x that is
    // compared here is still 0.
    EXPECT_TRUE(beside.contains("Pond@0")) << "which now stands beside it";
    // Lake sorts first among the four. At 40 its name covers 20 to 60, clear of the rock's, and at
    // 80 it ends at the shore at 100; the same holds in the west.
    const int place = std::stoi(beside.begin()->substr(std::string("Lake@").size()));
    EXPECT_TRUE((place >= 40 && place <= 80) || (place >= -80 && place <= -40)) << place;
    show(whole_view, 0.95);
    EXPECT_EQ(shown(), beside);
    // The view now begins 30 left of the name's middle, and the name reaches 19 to that side, so
    // it is still wholly visible and has no reason to move.
    show({place - 30.0, -500, place + 970.0, 500}, 0.95);
    EXPECT_TRUE(shown().contains("Lake@" + std::to_string(place)));

    // With the rocks gone both names return to the middle, the pond's included.
    islands->rows.clear();
    engine.schedule_update_features({{islands_id, 1}, {islands_id, 2}}, islands_id);
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Lake@0", "Pond@0"));
}

TEST_F(Label_engine_test, a_name_that_its_part_of_an_area_has_no_room_for_stands_in_the_main_one) {
    const auto box = [](double left, double right) {
        return Vertices{{left, -50}, {left, 50}, {right, 50}, {right, -50}};
    };
    add_class(block_class(polygon_always_horizontal));
    // Each of the first two has a main part of 300 and a strip of 5 that lies inside or beyond the
    // other. Twin's parts are 50 and 90 wide, and the name goes to the wider one, whose corners
    // run in the opposite direction.
    source->rows = {{1, {"East", box(0, 300), true, box(-100, -95)}},
                    {2, {"West", box(-300, 0), true, box(100, 105)}},
                    {3, {"Twin", box(310, 360), true, box(460, 370)}}}; // the other way round
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("East@150", "Twin@415", "West@-150"));
    show({-480, -500, -60, 500});
    EXPECT_THAT(shown(), ElementsAre("East@-97", "West@-150")) << "nothing else of it is in view";
    // East's main part shows from 0 to 20 only, too little for 40 pixels. Its strip is in view as
    // well, but no longer bears the name, since the main part can be seen.
    show({-490, -500, 20, 500});
    EXPECT_THAT(shown(), ElementsAre("West@-150")) << "what is in view of the main part is small";

    // Only the upper ends of two pieces of a lake are in view.
    source->rows = {{1, {"Lake", {{0, -900}, {0, 50}, {50, 50}, {50, -900}}}},
                    {2, {"Lake", {{50, -900}, {50, 50}, {100, 50}, {100, -900}}}}};
    // The rows were replaced as a whole, so the engine must be told to read the source again. Both
    // pieces bear the same name and touch at x 50, and one label is enough for them.
    engine.schedule_update_all_features(source_id);
    show({-100, 0, 200, 200});
    EXPECT_EQ(shown().size(), 1u);
}

TEST_F(Label_engine_test, an_island_state_has_its_name_where_an_island_has_room_for_it) {
    const auto island = [](double x, double half) {
        return Vertices{{x - half, -half}, {x - half, half}, {x + half, half}, {x + half, -half}};
    };
    add_class(block_class(polygon_always_horizontal));
    // The main island reaches from 475 to 505 and the view ends at 500. The smaller one, 16 wide,
    // is wholly in view and takes the name until the map is panned.
    source->rows = {{1, {"Fiji", island(490, 15), true, island(300, 8)}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Fiji@300")) << "the main island lies at the edge of the view";
    show({-300, -500, 700, 500}, 1.01);
    EXPECT_THAT(shown(), ElementsAre("Fiji@490"));

    // The new land covers 200 to 400 and so surrounds the smaller island.
    edit(2, "Land", island(300, 100));
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Land@300")) << "there it would name the land around";
}

TEST_F(Label_engine_test, parts_of_an_area_that_lie_close_together_are_named_once) {
    const auto box = [](double left, double right) {
        return Vertices{{left, -50}, {left, 50}, {right, 50}, {right, -50}};
    };
    add_class(block_class(polygon_always_horizontal));
    // Italy's parts lie 100 apart and Chile's 220, which is what tells one name from two.
    source->rows = {{1, {"Italy", box(-400, -200), true, box(-100, 0)}},
                    {2, {"Chile", box(100, 200), true, box(420, 490)}}};
    show({-500, -500, 0, 500});
    EXPECT_THAT(shown(), ElementsAre("Italy@-300"));
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Chile@150", "Chile@455", "Italy@-300"));
    // Only the part of Italy from -100 to 0 is left in view, and the name goes there.
    show({-150, -500, 850, 500});
    EXPECT_THAT(shown(), ElementsAre("Chile@150", "Chile@455", "Italy@-50"));
}

// Each land is smaller than its capital's symbol.
TEST_F(Label_engine_test, a_small_land_under_a_symbol_has_its_name_beside_that) {
    const auto square = [](Point_2D middle, double half) {
        return Vertices{{middle.x - half, middle.y - half},
                        {middle.x - half, middle.y + half},
                        {middle.x + half, middle.y + half},
                        {middle.x + half, middle.y - half}};
    };
    const auto capitals = std::make_shared<Row_source>();
    const int capitals_id = engine.schedule_add_data_source(Label_engine::Source_ptr(capitals));
    add_class(block_class(polygon_always_horizontal));
    engine.schedule_add_label_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"),
                                    capitals_id);
    // The squares are 6 wide and the capitals' symbols 10, so nothing of these lands shows.
    // Enclave lies in the middle of Land, while Cape begins at 350, just where Land ends.
    source->rows = {{1, {"Isle", square({-300, 0}, 3)}},
                    {2, {"Enclave", square({200, 0}, 3)}},
                    {3, {"Land", square({200, 0}, 150)}},
                    {4, {"Cape", square({353, 100}, 3)}}}; // it has the land in the west
    capitals->rows = {{1, {"Port", {{-300, 0}}, true, {}, 10}},
                      {2, {"City", {{200, 0}}, true, {}, 10}},
                      {3, {"Fort", {{353, 100}}, true, {}, 10}}};
    show(whole_view);
    // Of the seven features all but Enclave are named, as any place beside it would still lie in
    // the land around it.
    EXPECT_EQ(shown().size(), 6u);
    EXPECT_FALSE(shown().contains("Enclave@200")) << "it would seem to name the land";
    for (const char* name : {"Port", "City", "Fort"})
        EXPECT_GT(offset_of(name).x, 0) << name << " keeps its place above on the right";
    for (const char* name : {"Isle", "Cape"})
        EXPECT_GT(std::abs(offset_of(name).x) + std::abs(offset_of(name).y), 8) << name;
    // To the left of its point the name would lie over Land.
    EXPECT_GE(offset_of("Cape").x, 0);
}

TEST_F(Label_engine_test, a_land_and_one_within_it_are_both_named_where_readers_look_for_it) {
    const auto box = [](double left, double right, double half_height) {
        return Vertices{
            {left, -half_height}, {left, half_height}, {right, half_height}, {right, -half_height}};
    };
    add_class(block_class(polygon_always_horizontal));
    // The long name is 120 wide and would cover -60 to 60 if centred. The short one, 70 wide over
    // an area of 20, covers 35 to 105. The long one has to shift, and only the west has room for
    // that.
    source->rows = {{1, {"South Africa", box(-150, 150, 12)}}, {2, {"Lesotho", box(60, 80, 10)}}};
    show(whole_view);
    EXPECT_EQ(shown().size(), 2u);
    EXPECT_EQ(offset_of("Lesotho"), Point_2D{}) << "the other name moves to the west";

    // The name of the land is too long for the view, and that of the strip must not seem to be it.
    source->rows = {
        {3,
         {std::string(101, 'S'),
          {{-60, -30}, {-60, -2}, {0, -2}, {0, 2}, {-60, 2}, {-60, 30}, {60, 30}, {60, -30}}}},
        {4, {"Gambia", box(-60, 0, 2)}}};
    engine.schedule_update_all_features(source_id);
    EXPECT_THAT(shown(), ElementsAre("Gambia@-30"));
    // The anchor is at -30 and the name is 60 wide. An offset below -60 puts its middle left of
    // -90 and its right end left of -60, outside the land around the strip.
    EXPECT_LT(offset_of("Gambia").x, -60);
}

// It is 40 pixels long, and goes over the borders in the east and in the west.
TEST_F(Label_engine_test, the_name_of_an_area_lies_over_neighbours_only_if_it_seems_to_name_none) {
    add_class(block_class(polygon_always_horizontal));
    // At 10 pixels a letter it is 1010 wide and fits nowhere in a view of 1000, so a neighbour
    // that bears it counts as one without a name.
    const std::string too_long(101, 'N');
    const auto shows_name = [&](double width, bool others_have_names) {
        const double left = -width / 2;
        const double right = width / 2;
        source->rows = {{1, {"Land", {{left, -90}, {left, 90}, {right, 90}, {right, -90}}}},
                        {2,
                         {others_have_names ? "East" : too_long,
                          {{right, -490}, {right, 490}, {490, 490}, {490, -490}}}},
                        {3,
                         {others_have_names ? "West" : too_long,
                          {{-490, -490}, {-490, 490}, {left, 490}, {left, -490}}}}};
        engine.schedule_update_all_features(source_id);
        // A slightly different unit for each width makes it a new view, so the name is placed
        // afresh and not kept from the case before.
        show(whole_view, 1 + width / 1000);
        return shown().contains("Land@0");
    };
    // Of the 40 pixels, 15 lie over the land and 12.5 over each neighbour. With a width of 10 it
    // is 10 against 15, and the name would seem to belong to a neighbour unless those have names
    // of their own.
    EXPECT_TRUE(shows_name(15, false));
    EXPECT_FALSE(shows_name(10, false)) << "more of it lies in each of the others";
    EXPECT_TRUE(shows_name(10, true));
    EXPECT_FALSE(shows_name(1, true)) << "nobody would see the land below it";
}

// There is other land on all sides but in the north, and in the north-west.
TEST_F(Label_engine_test, the_name_of_an_area_begins_at_its_middle_if_there_is_no_other_room) {
    add_class(block_class(polygon_always_horizontal));
    // The isle is 16 wide, and the land around it leaves the north free, but only from x 3 on.
    source->rows = {{1, {"Isle", {{0, 0}, {0, 4}, {16, 4}, {16, 0}}}},
                    {2,
                     {std::string(101, 'N'),
                      {{-490, -490},
                       {-490, 490},
                       {3, 490},
                       {3, 8},
                       {-1, 8},
                       {-1, -1},
                       {17, -1},
                       {17, 1},
                       {490, 1},
                       {490, -490}}}}};
    show(whole_view);
    ASSERT_EQ(shown().size(), 1u);
    // Half of the name's 40 pixels. The name therefore starts above the middle of the isle, at x
    // 8, and runs east to 48.
    EXPECT_EQ(offset_of("Isle").x, 20);
}

// It slants from the south-west to the north-east, and has a neighbour in the west.
TEST_F(Label_engine_test, the_name_beside_a_slanting_area_stands_near_its_middle) {
    add_class(block_class(polygon_always_horizontal));
    // The strip is 2 wide, so no name fits inside, and the neighbour shares its whole western
    // border. A name beside the strip's bounding box would stand 120 from the middle; one that
    // follows the slant can come much closer.
    source->rows = {{1, {"Land", {{-100, -100}, {98, 98}, {100, 98}, {-98, -100}}}},
                    {2, {std::string(101, 'N'), {{-100, -100}, {-490, 98}, {98, 98}}}}};
    show(whole_view);
    ASSERT_EQ(shown().size(), 1u);
    EXPECT_LT(offset_of("Land").norm(0), 50);
}

// The town's name is placed first, and fills the area.
TEST_F(Label_engine_test, an_area_has_its_name_beside_it_only_if_no_other_can_move_aside) {
    const auto towns = std::make_shared<Row_source>();
    const int towns_id = engine.schedule_add_data_source(Label_engine::Source_ptr(towns));
    add_class(block_class(polygon_always_horizontal));
    source->rows = {{1, {"Land", {{-30, -6}, {-30, 6}, {30, 6}, {30, -6}}}}};
    towns->rows = {{1, {"Port", {{-30, -9}}}}};
    // With a given position the town's name cannot yield and Land goes beside its area. Without
    // one the town's name takes another side and Land stays in the middle.
    for (const bool is_given : {true, false}) {
        const auto label_class = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
        if (is_given)
            label_class->set_placement_position(point_above_right);
        const int id = engine.schedule_add_label_class(label_class, towns_id);
        show(whole_view);
        EXPECT_THAT(shown(), ElementsAre("Land@0", "Port@-30"));
        EXPECT_EQ(offset_of("Land") != Point_2D{}, is_given);
        // The count starts over here because the placement before may well have hidden something.
        // A pan and a full reading of both sources must then hide nothing, not even for a moment.
        layer.times_hidden = 0;
        show({-400, -500, 600, 500});
        engine.schedule_update_all_features(source_id);
        engine.schedule_update_all_features(towns_id);
        EXPECT_EQ(shown().size(), 2u);
        EXPECT_EQ(layer.times_hidden, 0) << "no name flickers while others are placed";
        engine.schedule_remove_label_class(id);
    }
}

// On its other sides the edge of the view would cut it, and the land has another around it.
TEST_F(Label_engine_test,
       towns_without_another_side_lose_their_names_to_large_letters_or_their_land) {
    const auto towns = std::make_shared<Row_source>();
    const int towns_id = engine.schedule_add_data_source(Label_engine::Source_ptr(towns));
    const auto lands = block_class(polygon_always_horizontal);
    add_class(lands);
    source->rows = {{1, {"Land", {{-30, -6}, {-30, 6}, {30, 6}, {30, -6}}}},
                    {2, {"Realm", {{-2e3, -2e3}, {-2e3, 2e3}, {2e3, 2e3}, {2e3, -2e3}}}}};
    towns->rows = {{1, {"Port", {{-30, -9}}}}};
    engine.schedule_add_label_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"),
                                    towns_id);
    // The town is 2 from the left edge and 1 from the lower one, so any side but the upper right
    // would be cut.
    show({-32, -10, 968, 990});
    EXPECT_TRUE(shown().contains("Port@-30") && !shown().contains("Land@0"));
    // Letters of 15 are clearly larger than the town's, which makes the town's name give way
    // although it has no other side.
    lands->set_label_symbol(std::make_shared<Block_symbol>(Block_symbol::Alignment::center, 15));
    engine.schedule_update_label_class(lands->get_id(), lands);
    EXPECT_TRUE(!shown().contains("Port@-30") && shown().contains("Land@0"));

    // Towns fill the land and all around it.
    lands->set_label_symbol(std::make_shared<Block_symbol>());
    engine.schedule_update_label_class(lands->get_id(), lands);
    source->rows[1] = {"Land", {{-50, -30}, {-50, 30}, {50, 30}, {50, -30}}};
    // Ten columns 48 apart and twenty rows 12 apart leave almost no gap between names of 40 by 10.
    // The row number relies on i / 10 being an integer division.
    for (int i = 0; i < 200; ++i)
        towns->rows[i] = {"Town", {{i % 10 * 48.0 - 240, i / 10 * 12.0 - 120}}};
    engine.schedule_update_all_features(source_id);
    engine.schedule_update_all_features(towns_id);
    show(whole_view);
    EXPECT_EQ(std::ranges::count_if(shown(), [](auto& text) { return text[0] == 'L'; }), 1);

    // A narrow one that towns fill, and whose name has to stick out of it.
    towns->rows.clear();
    source->rows = {{1, {"Land", {{-18, -40}, {-18, 40}, {18, 40}, {18, -40}}}}};
    // The land is 36 wide and its name 40, so 2 pixels stick out on either side. The ports stand 2
    // from the left edge of the view, and their names can only run across the land.
    for (int i = 0; i < 9; ++i)
        towns->rows[i] = {"Port", {{-30, 12.0 * i - 55}}};
    engine.schedule_update_all_features(source_id);
    engine.schedule_update_all_features(towns_id);
    show({-32, -500, 968, 500});
    EXPECT_TRUE(shown().contains("Land@0"));
}

TEST_F(Label_engine_test, names_of_areas_that_have_room_among_cities_cost_none_its_own) {
    const auto lands = block_class(polygon_always_horizontal);
    // Twenty-five squares of 200 fill the view without gaps, so no city lies outside a land.
    for (int id = 0; id < 25; ++id) {
        const Point_2D corner{id % 5 * 200.0 - 500, id / 5 * 200.0 - 500};
        source->rows[id] = {"A land",
                            {corner, corner + Point_2D{0, 200}, corner + Point_2D{200, 200},
                             corner + Point_2D{200, 0}}};
    }
    const auto cities = std::make_shared<Row_source>();
    const int cities_id = engine.schedule_add_data_source(Label_engine::Source_ptr(cities));
    engine.schedule_add_label_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"),
                                    cities_id);
    // The seed keeps runs alike, but the standard leaves the distribution's arithmetic to the
    // library, so places may differ between platforms. The checks compare counts with each other
    // and not with fixed numbers for that reason.
    std::mt19937 random(1);
    std::uniform_real_distribution place(-490.0, 490.0);
    for (int round = 0; round < 10; ++round) {
        for (int id = 0; id < 400; ++id)
            cities->rows[id] = {"City" + std::to_string(id), {{place(random), place(random)}}};
        const auto count_cities = [&] {
            engine.schedule_update_all_features(cities_id);
            // The detour over a much coarser view makes all names give up their places, so that
            // both counts start from nothing and can be compared.
            show(whole_view, 10 + round);
            show(whole_view, 1);
            return std::ranges::count_if(shown(), [](auto& text) { return text[0] == 'C'; });
        };
        const auto alone = count_cities();
        // The count without lands comes first and is the measure. The lands are removed again at
        // the end of the round, or the next measure would include them.
        add_class(lands);
        EXPECT_EQ(count_cities(), alone) << round;
        EXPECT_GT(int(shown().size()), alone) << round;
        engine.schedule_remove_label_class(lands->get_id());
    }
}

TEST_F(Label_engine_test, a_long_river_has_its_name_if_others_come_closer_or_move_aside) {
    const auto river = block_class(line_center_along);
    // The name then asks for 10 pixels of free space around it, more than the towns leave.
    river->set_num_label_buffer_pixels(10);
    add_class(river);
    source->rows = {{1, {"Long", {{-100, 0}, {100, 0}}}}};
    const auto towns = std::make_shared<Row_source>();
    const int towns_id = engine.schedule_add_data_source(Label_engine::Source_ptr(towns));
    engine.schedule_add_label_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"),
                                    towns_id);
    // From -10 the towns' names lie on the river and have to move aside. From 5 they lie just
    // above it, and it is enough that the river's name comes closer to them.
    for (const double y : {-10.0, 5.0}) { // whose names lie above them
        for (int i = 0; i < 5; ++i)
            towns->rows[i] = {"Town", {{60.0 * i - 140, y}}};
        engine.schedule_update_all_features(towns_id);
        show(whole_view, 1 + y / 1000);
        EXPECT_EQ(shown().size(), 6u) << y;
    }

    edit(1, "");
    show(whole_view, 1);
    // Names that hold their places do not yield while the view moves, so the river's name has to
    // wait although the towns' could go elsewhere.
    engine.schedule_set_view_moving(true);
    show({-490, -500, 510, 500}, 1);
    edit(1, "Long", {{-100, 0}, {100, 0}});
    EXPECT_EQ(shown().size(), 5u) << "while it moves, names stay";
    engine.schedule_set_view_moving(false);
    EXPECT_EQ(shown().size(), 6u);
}

TEST_F(Label_engine_test, a_large_city_has_its_name_among_the_symbols_of_its_suburbs) {
    add_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"));
    for (const char* suburb : {"Suburb", ""}) {
        for (int i = 0; i < 8; ++i) {
            // Eight suburbs surround the city on an ellipse of 16 by 13, so a name of 40 cannot
            // avoid their symbols on any side.
            const double angle = i * std::numbers::pi / 4;
            source->rows[i] = {suburb, {{16 * std::cos(angle), 13 * std::sin(angle)}}};
        }
        // All letters are of one size, so the width of the symbol decides. At 4 the city equals
        // its suburbs and may not cover them; at 8 it comes before them.
        for (const double width : {4, 8}) {
            source->rows[9] = {"City", {{0, 0}}, true, {}, width};
            engine.schedule_update_all_features(source_id);
            EXPECT_EQ(shown().contains("City@0"), width > 4) << suburb;
            // The result must be the same after an edit in a standing view and after a fresh
            // placement in a new one.
            show(whole_view, 1 + width / 100);
            EXPECT_EQ(shown().contains("City@0"), width > 4) << suburb;
        }
    }
}

TEST_F(Label_engine_test, the_name_of_an_area_does_not_rest_in_a_corner_of_what_can_be_seen) {
    add_class(block_class(polygon_always_horizontal));
    source->rows = {{1, {"Steppe", {{-900, -400}, {-900, 400}, {900, 400}, {900, -400}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Steppe@0"));
    // The middle of what is visible is now at 200, but the name is still well within the view and
    // stays.
    show({-300, -500, 700, 500});
    EXPECT_THAT(shown(), ElementsAre("Steppe@0")) << "a small pan moves no name";
    engine.schedule_set_view_moving(true);
    // Only -50 to 900 of the steppe can be seen, with the name near the left edge. Once the view
    // rests it goes to the middle of that, 425.
    show({-50, -500, 950, 500});
    EXPECT_THAT(shown(), ElementsAre("Steppe@0")) << "nor does any while the view moves";
    engine.schedule_set_view_moving(false);
    EXPECT_THAT(shown(), ElementsAre("Steppe@425"));
}

// As fingers do it. The labels' own limits hide them between two passes.
TEST_F(Label_engine_test, no_name_goes_and_comes_back_while_the_view_zooms_or_turns) {
    const auto lands = std::make_shared<Row_source>();
    const int lands_id = engine.schedule_add_data_source(Label_engine::Source_ptr(lands));
    engine.schedule_add_label_class(block_class(polygon_always_horizontal), lands_id);
    add_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"));
    std::mt19937 random(1);
    std::uniform_real_distribution place(-480.0, 480.0);
    for (int id = 0; id < 100; ++id) {
        // Each land has its corner on a town, so the two names compete for the same spot.
        const Point_2D corner{place(random), place(random)};
        source->rows[id] = {"town" + std::to_string(id), {corner}};
        lands->rows[id] = {"land" + std::to_string(id),
                           {corner, corner + Point_2D{0, 60}, corner + Point_2D{60, 0}}};
    }
    const auto names_at = [&](double unit, double degrees) {
        show(whole_view, unit, degrees);
        std::set<std::string> names;
        for (const auto& [id, graphic] : layer.graphics) {
            const double limit = graphic.position.minscale;
            // A limit of 0 means none. Otherwise the label shows only up to that scale, which is
            // what a screen would do between two passes.
            if (graphic.visible && (limit == 0 || limit >= 1000 * unit))
                names.insert(graphic.text);
        }
        return names;
    };
    // The first run zooms out from 1 to about 2.65, the second zooms in from 3 to about 1.13, and
    // the third turns by 80 degrees in steps of 4.
    for (const auto& [step, turn] : {std::pair(1.05, 0), {1 / 1.05, 0}, {1, 4}}) {
        double unit = step < 1 ? 3 : 1;
        double degrees = 0;
        std::set<std::string> last = names_at(unit, degrees);
        std::set<std::string> gone;
        engine.schedule_set_view_moving(true);
        for (int i = 0; i < 20; ++i) {
            unit *= step;
            degrees += turn;
            const std::set<std::string> now = names_at(unit, degrees);
            // A name may go or come, but one that has gone must not return within the same
            // movement, as it would flicker. The set of those gone is kept for the whole movement,
            // not just for one step.
            for (const std::string& text : last)
                if (!now.contains(text))
                    gone.insert(text);
            for (const std::string& text : now)
                EXPECT_FALSE(gone.contains(text)) << text << " at " << unit << ", " << degrees;
            last = now;
        }
        engine.schedule_set_view_moving(false);
        // Checked for zooming out alone: names that the movement had kept away find places again
        // when the view rests.
        EXPECT_TRUE(step <= 1 || names_at(unit, degrees).size() > last.size())
            << "some come back now";
    }
}

// The large area needs the place of the small one, which is the first to come in half of the runs.
TEST_F(Label_engine_test, names_do_not_depend_on_which_features_came_first) {
    const auto towns = std::make_shared<Row_source>();
    const int towns_id = engine.schedule_add_data_source(Label_engine::Source_ptr(towns));
    add_class(block_class(polygon_always_horizontal));
    engine.schedule_add_label_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"),
                                    towns_id);
    std::mt19937 random(3);
    std::uniform_real_distribution place(-450.0, 450.0);
    std::uniform_real_distribution size(5.0, 60.0);
    std::map<std::int64_t, Row_source::Row> areas, points;
    for (int id = 0; id < 150; ++id) {
        // Braces evaluate their contents from left to right, so the width is drawn before the
        // height on any compiler.
        const Envelope_2D box = Envelope_2D::from_corners({0, 0}, {size(random), size(random)});
        const Point_2D at{place(random), place(random)};
        areas[id] = {"area" + std::to_string(id),
                     {at,
                      {at.x, at.y + box.ymax},
                      at + Point_2D{box.xmax, box.ymax},
                      {at.x + box.xmax, at.y}}};
    }
    for (int id = 0; id < 25; ++id)
        points[id] = {"town" + std::to_string(id), {{id % 5 * 180.0 - 400, id / 5 * 180.0 - 400}}};

    std::set<std::string> expected;
    for (int round = 0; round < 20; ++round) {
        source->rows.clear();
        towns->rows.clear();
        engine.schedule_update_all_features(source_id);
        engine.schedule_update_all_features(towns_id);
        show(whole_view, 10.0 + round); // a great zoom, in which no name keeps its place
        std::vector<std::pair<Row_source*, std::int64_t>> arrivals;
        for (const auto& [id, row] : areas)
            arrivals.emplace_back(source.get(), id);
        for (const auto& [id, row] : points)
            arrivals.emplace_back(towns.get(), id);
        // The order of arrival differs between rounds, while the features themselves stay the
        // same.
        std::ranges::shuffle(arrivals, random);
        show(whole_view, 1);
        for (const auto& [from, id] : arrivals) {
            from->rows[id] = (from == source.get() ? areas : points).at(id);
            engine.schedule_update_features({{from->get_data_source_id(), id}},
                                            from->get_data_source_id());
            // The first round places everything in one update and sets the measure. In later ones
            // an update comes after about one arrival in twenty, so names settle before their
            // rivals are there and must give way afterwards.
            if (round > 0 && random() % 20 == 0)
                engine.update_labels();
        }
        // The condition includes the round, so the body runs in odd rounds only.
        for (int id = 0; round % 2 && id < 25; ++id) { // sources hand some of them out again
            engine.update_labels();
            engine.schedule_update_features({{towns_id, id}}, towns_id);
        }
        const std::set<std::string> labels = shown();
        if (round == 0)
            expected = labels;
        ASSERT_EQ(labels, expected) << round;
    }
    // Guards against a comparison that holds merely because few or no names were placed.
    EXPECT_GT(expected.size(), 40u);
}

TEST_F(Label_engine_test, a_label_makes_room_for_one_of_an_upper_layer) {
    const auto own = std::make_shared<Row_source>();
    const int own_id = engine.schedule_add_data_source(Label_engine::Source_ptr(own));
    add_class(block_class(point_above_center));
    engine.schedule_add_label_class(block_class(point_above_center), own_id);
    // The source named last lies on top. The note covers 10 to 50 and the shop -20 to 20, so they
    // exclude each other, and turning the order round turns the outcome round.
    engine.schedule_set_data_source_order({source_id, own_id});
    source->rows = {{1, {"shop", {{0, 0}}}}, {2, {"bank", {{300, 0}}}}};
    show(whole_view);
    own->rows = {{1, {"note", {{30, 0}}}}};
    engine.schedule_update_features({{own_id, 1}}, own_id);
    EXPECT_THAT(shown(), ElementsAre("bank@300", "note@30"));
    engine.schedule_set_data_source_order({own_id, source_id});
    show(whole_view, 1.1);
    EXPECT_THAT(shown(), ElementsAre("bank@300", "shop@0"));
}

TEST_F(Label_engine_test, a_label_that_a_symbol_keeps_off_goes_where_it_costs_no_other_its_place) {
    const auto notes = std::make_shared<Row_source>();
    const int notes_id = engine.schedule_add_data_source(Label_engine::Source_ptr(notes));
    add_class(block_class(point_above_center));
    engine.schedule_add_label_class(block_class(point_center_right), notes_id);
    engine.schedule_set_data_source_order({source_id, notes_id});
    source->rows = {{1, {"shop", {{30, 0}}}}};
    // The note's name would run to the right over the shop's symbol at 30. Although the note's
    // layer is the upper one, it has to find a place that leaves the shop its name.
    notes->rows = {{1, {"note", {{0, 0}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("note@0", "shop@30"));

    // With the shop gone, nothing keeps the note from the side its class asks for, and a new view
    // brings it back there.
    source->rows = {};
    engine.schedule_update_features({{source_id, 1}}, source_id);
    show(whole_view, 1.1);
    for (const auto& [id, graphic] : layer.graphics)
        EXPECT_GT(graphic.position.offset.x, 0) << "beside its point, where it belongs";
}

TEST_F(Label_engine_test, a_street_whose_name_makes_room_has_it_where_its_pieces_meet) {
    const auto notes = std::make_shared<Row_source>();
    const auto trees = std::make_shared<Row_source>();
    const int notes_id = engine.schedule_add_data_source(Label_engine::Source_ptr(notes));
    engine.schedule_add_data_source(Label_engine::Source_ptr(trees));
    add_class(block_class(line_center_along));
    engine.schedule_add_label_class(block_class(point_center_right), notes_id);
    engine.schedule_set_data_source_order({source_id, notes_id});
    // The two pieces form a street from 0 to 90. At first the name lies in the middle of the
    // longer piece, at 30, and covers 10 to 50.
    source->rows = {{1, {"Main", {{0, 0}, {60, 0}}}}, {2, {"Main", {{60, 0}, {90, 0}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Main@30"));

    // The trees leave the note only the place below its point, on the name.
    notes->rows = {{1, {"no", {{12, 10}}}}};
    const Vertices places{{25, 13}, {12, 20}, {0, 13}, {-6, 3}, {28, 7.5}};
    for (const Point_2D place : places)
        trees->rows[std::int64_t(trees->rows.size())] = {"", {place}};
    show(whole_view, 1.01);
    // At 45 the name covers about 25 to 65 and so crosses the joint at 60. If it were confined to
    // one piece, it could not get clear of the note.
    EXPECT_THAT(shown(), ElementsAre("Main@45", "no@12"));
}

TEST_F(Label_engine_test, the_class_and_the_engine_decide_how_hard_a_label_tries) {
    using enum Label_class::Label_deconfliction_type;
    const auto label_class = block_class(point_above_right);
    label_class->set_deconfliction_type(deconfliction_with_alternatives);
    add_class(label_class);
    // Both names would go above their points on the right and overlap there. With alternatives
    // allowed the second one, whose graphic has the id 2, turns to the left.
    source->rows = {{1, {"same", {{0, 0}}}}, {2, {"same", {{-12, -3}}}}};
    show(whole_view);
    EXPECT_EQ(shown().size(), 2u);
    EXPECT_LT(layer.graphics.at(2).position.offset.x, 0);

    // Centred on points 12 apart, names of 40 must overlap. Since symbols are no obstacle for this
    // class, it is the other name alone that keeps one of them out.
    label_class->set_placement_position(point_center_center);
    label_class->set_overlap_point_features(Overlap::allow);
    engine.schedule_update_label_class(label_class->get_id(), label_class);
    EXPECT_EQ(shown().size(), 1u);
    // The setting of the engine limits that of the class, so conflicts are no longer resolved and
    // both show. Removing duplicates is independent of it and leaves one of the two again.
    engine.schedule_set_deconfliction_type(deconfliction_none);
    EXPECT_EQ(shown().size(), 2u);
    label_class->set_remove_duplicates(Label_class::Remove_duplicates::remove_all_duplicates);
    engine.schedule_update_label_class(label_class->get_id(), label_class);
    EXPECT_EQ(shown().size(), 1u);
}

TEST_F(Label_engine_test, a_label_leaves_its_place_to_another_if_its_class_names_none) {
    source->rows = {{1, {"first", {{0, 0}}}}, {2, {"second", {{-20, -3}}, true, {{-25, -3}}}}};
    for (const bool is_given : {true, false}) {
        const auto label_class = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
        // The value does not change. What differs between the two runs is merely that a position
        // has been set, which binds the label to it.
        if (is_given)
            label_class->set_placement_position(label_class->get_placement_position());
        label_class->set_overlap_point_features(Overlap::allow);
        const int id = engine.schedule_add_label_class(label_class, source_id);
        show(whole_view);
        EXPECT_EQ(shown().size(), is_given ? 1u : 2u);
        engine.schedule_remove_label_class(id);
    }
}

TEST_F(Label_engine_test, a_name_that_may_choose_goes_to_the_nearest_free_side_of_its_point) {
    add_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"));
    const auto fixed = std::make_shared<Row_source>();
    const int fixed_id = engine.schedule_add_data_source(Label_engine::Source_ptr(fixed));
    engine.schedule_add_label_class(block_class(point_center_center), fixed_id);
    engine.schedule_set_data_source_order({source_id, fixed_id});
    source->rows = {{1, {"hill", {{0, 0}}}}};
    const auto offset = [&] {
        engine.update_labels();
        for (const auto& [id, graphic] : layer.graphics)
            if (graphic.visible && graphic.text == "hill")
                return graphic.position.offset;
        return Point_2D{};
    };
    show(whole_view);
    const Point_2D own = offset();
    // The block covers 15 to 65 across and 13 to 23 in height and so reaches into the place above
    // on the right. It has no symbol that could be in the way besides its name.
    fixed->rows = {{1, {"block", {{40, 18}}, false}}};
    engine.schedule_update_features({{fixed_id, 1}}, fixed_id);
    show(whole_view, 1.01);
    EXPECT_GT(offset().x, 0);
    EXPECT_LT(offset().y, own.y) << "on the right, and not above";
}

TEST_F(Label_engine_test, a_name_that_may_choose_leaves_its_neighbour_room) {
    const auto towns = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
    towns->set_stacking(Label_class::Stacking::no_stacking);
    add_class(towns);
    // The names are 90, 50 and 60 wide, in one line each, as stacking is off. Harar's on the right
    // would run from -10 past Jijiga's point at 20, so the three fit only if they take different
    // sides.
    source->rows = {
        {1, {"Dire Dawa", {{-20, 0}}}}, {2, {"Harar", {{-10, -13}}}}, {3, {"Jijiga", {{20, -11}}}}};
    show(whole_view);
    EXPECT_EQ(shown().size(), 3u);
}

TEST_F(Label_engine_test, a_name_that_may_choose_keeps_within_a_view_that_rests) {
    for (const bool is_given : {true, false}) {
        const auto label_class = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
        if (is_given)
            label_class->set_placement_position(point_above_right);
        const int id = engine.schedule_add_label_class(label_class, source_id);
        source->rows = {{1, {"mountain", {{0, 0}}}}};
        // Yields 0 when nothing shows, and the last checks rely on that: neither a hidden given
        // name nor a point out of view counts as moved to the left.
        const auto offset = [&] {
            engine.update_labels();
            for (const auto& [graphic_id, graphic] : layer.graphics)
                if (graphic.visible)
                    return graphic.position.offset.x;
            return 0.0;
        };
        show({-500, -500, 500, 500});
        const double own = offset();
        EXPECT_GT(own, 0);

        engine.schedule_set_view_moving(true);
        // The name is 80 long and the view ends 60 right of the point. It would be cut there, but
        // stays as long as the view moves.
        show({-940, -500, 60, 500});
        EXPECT_EQ(offset(), own) << "while it moves, the name stays";
        engine.schedule_set_view_moving(false);
        EXPECT_EQ(offset() < own, !is_given);
        show({-980, -500, 20, 500}, 1.01);
        EXPECT_EQ(offset() < 0, !is_given) << "a given place is out of view";
        show({-1020, -500, -20, 500}, 1.02);
        EXPECT_EQ(offset(), 0) << "its point is out of view";
        engine.schedule_remove_label_class(id);
    }
}

TEST_F(Label_engine_test, a_name_comes_closer_to_another_before_the_edge_of_the_view_cuts_it) {
    add_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"));
    const auto countries = std::make_shared<Row_source>();
    const int countries_id = engine.schedule_add_data_source(Label_engine::Source_ptr(countries));
    engine.schedule_add_label_class(block_class(point_center_center), countries_id);
    source->rows = {{1, {"town", {{0, 0}}}}};
    // The republic's name is 80 wide and reaches up to -11, so it blocks the places below the town
    // but not those beside it.
    countries->rows = {{1, {"republic", {{0, -16}}, false}}};
    const auto rise = [&] {
        engine.update_labels();
        for (const auto& [id, graphic] : layer.graphics)
            if (graphic.visible && graphic.text == "town")
                return graphic.position.offset.y;
        // Every comparison with it is false, so the check below also fails if the town has no name
        // at all.
        return Geometry::quiet_nan;
    };
    show({-500, -500, 500, 500});
    const double own = rise();
    // Only 8 are left above the point for letters of 10. Beside it the name comes near the
    // republic's, which is still better than being cut.
    show({-500, -992, 500, 8}, 1.01);
    EXPECT_LT(rise(), own) << "beside its point, and not above";
    EXPECT_EQ(shown().size(), 2u);
}

TEST_F(Label_engine_test, a_name_above_its_point_moves_a_little_into_the_view) {
    add_class(Label_class::create(std::make_shared<Block_symbol>(), "[Name]"));
    for (const double degrees : {0, 180}) {
        // After half a turn the right of the map is on the left of the screen, so the same
        // situation arises with the signs changed.
        const double side = degrees == 0 ? -1 : 1;
        source->rows = {{1, {"Capital", {{side * 470, 0}}}}};
        // Adding 10 gives the keys 2, 10 and 18, which are apart from the capital's 1.
        for (const int y : {-8, 0, 8}) // symbols without names, on its right
            source->rows[y + 10] = {"", {{side * 415, double(y)}}};
        engine.schedule_update_all_features(source_id);
        show(whole_view, 1 + degrees / 1e6, degrees);
        ASSERT_EQ(layer.graphics.size(), 1u);
        // The name is 70 wide and its point 30 from the edge, so 5 would be cut if it were
        // centred. A shift of 6 brings it in with one pixel to spare, to the right on the screen
        // in both cases.
        EXPECT_NEAR(layer.graphics.begin()->second.position.offset.x, 6, 0.1) << degrees;
    }
}

TEST_F(Label_engine_test, a_name_that_would_be_left_out_comes_closer_or_has_another_move_aside) {
    const auto make_towns = [] {
        const auto towns = Label_class::create(std::make_shared<Block_symbol>(), "[Name]");
        towns->set_stacking(Label_class::Stacking::no_stacking);
        return towns;
    };
    const auto fixed = std::make_shared<Row_source>();
    const int fixed_id = engine.schedule_add_data_source(Label_engine::Source_ptr(fixed));
    engine.schedule_add_label_class(block_class(point_center_center), fixed_id);
    // These two names close off the left and the lower side of Mid, and being fixed they cannot
    // yield.
    fixed->rows = {{1, {"aa", {{-16, 6}}, false}}, {2, {"und", {{0, -8}}, false}}};
    const auto towns = std::make_shared<Row_source>();
    const int towns_id = engine.schedule_add_data_source(Label_engine::Source_ptr(towns));
    engine.schedule_add_label_class(make_towns(), towns_id);
    towns->rows = {{1, {"Mid", {{0, 0}}}}};

    // The neighbour's name stands 7 pixels from the only free place, and then on that.
    for (const double x : {37.0, 25.0}) {
        // At 37 the neighbour merely stands close, and all four names show whatever its class
        // says. At 25 it has to move aside, which it does only without a given position and at
        // automatic priority; otherwise Mid is left out and three remain.
        for (const auto& [level, is_given, count] :
             {std::tuple{Label_class::Priority_level::priority_automatic, false, 4u},
              {Label_class::Priority_level::priority_automatic, true, x > 30 ? 4u : 3u},
              {Label_class::Priority_level::priority_high, false, x > 30 ? 4u : 3u}}) {
            const auto neighbour = make_towns();
            if (is_given)
                neighbour->set_placement_position(point_above_right);
            neighbour->set_label_priority_level(level);
            const int id = engine.schedule_add_label_class(neighbour, source_id);
            source->rows = {{1, {"East", {{x, -6}}}}};
            show(whole_view);
            EXPECT_EQ(shown().size(), count) << x << ' ' << is_given << ' ' << int(level);
            engine.schedule_remove_label_class(id);
            // The removal has to take effect before the next class is added, or names of the old
            // one could still hold their places.
            engine.update_labels();
        }
    }
}

TEST_F(Label_engine_test, features_are_read_again_once_the_world_wraps_around) {
    add_class(block_class(point_center_center));
    source->rows = {{1, {"atoll", {{490, 0}}, true, {{-490, 0}}}}}; // in two pieces
    show(whole_view);
    EXPECT_EQ(shown().size(), 2u);
    // The row changes without being reported, so the single label below proves that the new view
    // made the engine read the source again.
    source->rows = {{1, {"atoll", {{490, 0}}}}};
    const auto view = std::make_shared<Box_view>(whole_view);
    view->wrap_width = 1000;
    engine.schedule_reload_extent(view);
    EXPECT_THAT(shown(), ElementsAre("atoll@490"));
}

TEST_F(Label_engine_test, a_street_of_pieces_is_named_once_and_its_name_stays_put_in_a_pan) {
    add_class(block_class(line_center_along));
    // The three pieces form one street from 0 to 600, although the second is drawn backwards, from
    // 200 to 100.
    source->rows = {{1, {"Main", {{0, 0}, {100, 0}}}},
                    {2, {"Main", {{200, 0}, {100, 0}}}},
                    {3, {"Main", {{200, 0}, {600, 0}}}},
                    {4, {"Side", {{0, 0}, {0, 100}}}}};
    show({-50, -200, 90, 200});
    EXPECT_THAT(shown(), ElementsAre("Main@50", "Side@0"));
    // The pan reveals the rest of the street, and the name stays at 50. The zoom then moves it to
    // the middle of the longest piece, 400.
    show({-50, -200, 900, 200});
    EXPECT_THAT(shown(), ElementsAre("Main@50", "Side@0"));
    show({-50, -200, 900, 200}, 1.1);
    EXPECT_THAT(shown(), ElementsAre("Main@400", "Side@0"));

    // The renamed piece cuts the street in two, and each remnant gets its name. When it returns,
    // the name that was there longer on the long piece remains and the other one goes.
    edit(2, "Gap", {{200, 0}, {100, 0}});
    EXPECT_THAT(shown(), ElementsAre("Gap@150", "Main@400", "Main@50", "Side@0"));
    edit(2, "Main", {{200, 0}, {100, 0}});
    edit(4, "Lane", {{0, 0}, {0, 100}});
    EXPECT_THAT(shown(), ElementsAre("Lane@0", "Main@400"));

    show({-50, -200, 900, 200}, 1.1, 180);
    // In a view that is turned by 180 degrees, text that reads from left to right points to the
    // left on the map.
    for (const auto& [id, graphic] : layer.graphics)
        EXPECT_TRUE(!graphic.visible || graphic.position.grapheme_positions[0].direction.x <= 0);
}

TEST_F(Label_engine_test, a_name_that_fits_on_no_piece_of_its_street_lies_over_several) {
    add_class(block_class(line_center_along));
    // Each piece has a bend, and half the length of the name.
    Vertices arc{{0, 0}};
    // Eight headings from -63 to 63 degrees, each followed for 25, make a smooth arc of 200 with
    // nine vertices. Every piece below takes two of its sides and so shares an end with the next.
    for (int degrees = -63; degrees <= 63; degrees += 18) {
        const double heading = degrees * std::numbers::pi / 180;
        arc.push_back(arc.back() + Point_2D{std::cos(heading), std::sin(heading)} * 25.0);
    }
    for (int i = 0; i < 4; ++i)
        source->rows[i] = {"Long Name", {arc[2 * i], arc[2 * i + 1], arc[2 * i + 2]}};
    show(whole_view);
    const auto labels = shown();
    EXPECT_EQ(labels.size(), 1u);
    // Neither a small zoom nor a pan may move the name, although it hangs on several features at
    // once.
    show(whole_view, 0.9);
    EXPECT_EQ(shown(), labels);
    show({-400, -500, 600, 500}, 0.9);
    EXPECT_EQ(shown(), labels);
    // At 4 the name needs 360, more than the whole arc has.
    show(whole_view, 4);
    EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(Label_engine_test, no_name_stands_beside_itself_where_its_street_has_an_arm_or_two_sides) {
    add_class(block_class(line_center_along));
    // The arm leaves the street at 0, in the middle. It is only 50 long, so a second name there
    // would stand close to the first and is left out.
    source->rows = {{1, {"Main", {{-100, 0}, {0, 0}, {100, 0}}}}, {2, {"Main", {{0, 0}, {0, 50}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Main@-50"));
    edit(2, "Side", {{0, 0}, {0, 50}});
    EXPECT_EQ(shown().size(), 2u);
    edit(2, "Main", {{0, 0}, {0, 300}}); // with room farther away
    EXPECT_EQ(shown().size(), 2u);

    edit(1, "Main", {{0, 0}, {140, 0}});
    edit(2, "Main", {{0, 8}, {140, 8}});
    EXPECT_EQ(shown().size(), 1u);
    edit(2, "Lane", {{0, 8}, {140, 8}});
    EXPECT_EQ(shown().size(), 2u);
}

TEST_F(Label_engine_test, a_street_with_a_jog_at_a_crossing_is_named_once_on_its_longer_part) {
    add_class(block_class(line_center_along));
    // The ends of the first two pieces differ by 4 and 5, too little to make two streets of them.
    // The middle of the longest piece, from 4 to 400, is 202.
    source->rows = {{1, {"Main", {{-200, 0}, {0, 0}}}},
                    {2, {"Main", {{4, 5}, {400, 5}}}},
                    {3, {"Main", {{404, 0}, {500, 0}}}}};
    show(whole_view);
    EXPECT_THAT(shown(), ElementsAre("Main@202"));
    // Without the middle piece the others are 404 apart and count as two streets, with a name at
    // the middle of each.
    edit(2, "Gap", {{4, 5}, {400, 5}});
    EXPECT_THAT(shown(), ElementsAre("Gap@202", "Main@-100", "Main@452"));
    edit(2, "Main", {{4, 5}, {400, 5}});
    EXPECT_THAT(shown(), ElementsAre("Main@202"));
}

TEST_F(Label_engine_test, each_run_of_like_pieces_has_one_label_through_random_edits) {
    add_class(block_class(line_center_along));
    show({-100, -100, 4000, 100});
    std::mt19937 random(9);
    std::string pieces(30, ' '); // each is the name of a piece, or a gap
    for (int round = 0; round < 500; ++round) {
        for (int edits = 1 + random() % 3; edits > 0; --edits) {
            const int at = random() % pieces.size();
            // Four of the six letters are an a, so long runs arise often, and a gap or a b cuts
            // them now and then.
            pieces[at] = " aaaab"[random() % 6];
            // The height depends on the number of the joint alone, so two neighbouring pieces meet
            // in exactly the same point whichever was edited first.
            edit(at, pieces[at] == ' ' ? "" : pieces.substr(at, 1),
                 {{100.0 * at, at % 4 * 5.0}, {100.0 * (at + 1), (at + 1) % 4 * 5.0}});
        }
        std::string runs = pieces;
        // Repeats must be folded before the gaps are removed. From "aa ab" this makes "a ab" and
        // then "aab", three labels; the other way round the first two runs would melt into one.
        runs.erase(std::unique(runs.begin(), runs.end()), runs.end());
        std::erase(runs, ' ');
        ASSERT_EQ(shown().size(), runs.size()) << round << ": " << pieces;
    }
}

TEST_F(Label_engine_test, what_changes_while_labels_are_hidden_shows_afterwards) {
    const auto label_class = block_class(point_center_right);
    const int id = label_class->get_id();
    // Five ways to hide the same label. The scale ranges work by leaving out the view's 1000, with
    // a limit of 500 at one end or of 5000 at the other, and zeros lift them.
    const std::function<void(bool)> switches[] = {
        [&](bool on) { engine.schedule_set_all_label_visibility(on); },
        [&](bool on) { engine.schedule_set_data_source_visibility(source_id, on); },
        [&](bool on) { engine.schedule_set_label_class_scale_range(id, 0, on ? 0 : 500); },
        [&](bool on) { engine.schedule_set_data_source_scale_range(source_id, on ? 0 : 5000, 0); },
        [&](bool on) {
            label_class->set_visibility(on);
            engine.schedule_update_label_class(id, label_class);
        }};
    add_class(label_class);
    show(whole_view);
    std::string text = "a";
    edit(1, text, {{7, 0}});
    for (const auto& turn : switches) {
        turn(false);
        EXPECT_THAT(shown(), IsEmpty());
        // The text grows while nothing shows, so a label that came back with its old text would be
        // noticed at once.
        edit(1, text += 'a', {{7, 0}});
        EXPECT_THAT(shown(), IsEmpty());
        turn(true);
        EXPECT_THAT(shown(), ElementsAre(text + "@7"));
    }
    source->rows[1].text = "unreported";
    // The row was changed behind the engine's back, and only reading the whole source again can
    // find it.
    engine.schedule_update_all_features(source_id);
    EXPECT_THAT(shown(), ElementsAre("unreported@7"));
}

TEST_F(Label_engine_test, work_that_is_cancelled_or_fails_is_not_lost) {
    add_class(block_class(line_center_along));
    for (int i = 0; i < 3; ++i)
        source->rows[i] = {"Way" + std::to_string(i), {{0, 50.0 * i}, {100, 50.0 * i}}};
    // Cancels as soon as the first feature is asked for. The query must be closed all the same,
    // and the work stay pending.
    source->on_next = [&] { engine.cancel_update_labels(); };
    show(whole_view);
    EXPECT_THAT(layer.graphics, IsEmpty());
    EXPECT_TRUE(engine.has_pending_events() && !source->is_open);

    source->on_next = nullptr;
    const int dots = engine.schedule_add_label_class(block_class(point_center_right));
    engine.schedule_add_feature({-1, 1}, {-200, 0}, 0, dots, "dot");
    // Cancels while a text is being laid out. The label in hand is still finished, so exactly one
    // shows, and the next update places the others.
    Block_symbol::on_layout = [&] { engine.cancel_update_labels(); };
    engine.update_labels();
    EXPECT_EQ(layer.graphics.size(), 1u);
    // The hook is shared by all block symbols and refers to this fixture, so it has to be cleared
    // before the test ends.
    Block_symbol::on_layout = nullptr;
    EXPECT_EQ(shown().size(), 4u);

    source->on_next = [&] { engine.cancel_update_labels(); };
    edit(1, "New way", {{0, 50}, {100, 50}});
    // A reading that was cancelled must not cost the labels it was to replace. The old name shows
    // until the new one has been read.
    EXPECT_EQ(shown().size(), 4u);
    source->on_next = nullptr;
    EXPECT_TRUE(shown().contains("New way@50"));

    // An error in one source must not stop the change to the feature that was added by hand.
    source->on_next = [] { throw std::runtime_error("expected by the test"); };
    edit(0, "");
    engine.schedule_set_feature_text({-1, 1}, "spot");
    EXPECT_TRUE(shown().contains("spot@-200"));
}

TEST_F(Label_engine_test, a_text_without_end_ends) {
    add_class(block_class(point_center_right));
    // At this unit a thousand letters take up 10 on the map, so the text is cut for its length and
    // not for want of room.
    show(whole_view, 0.001);
    edit(1, std::string(5000, 'a'), {{0, 0}});
    EXPECT_THAT(shown(), ElementsAre(std::string(1000, 'a') + "…@0"));
}

TEST_F(Label_engine_test, a_label_goes_at_the_scale_at_which_it_would_meet_one_that_was_there) {
    add_class(block_class(point_center_center));
    source->rows = {{1, {"four", {{-400, 0}}}},
                    {2, {"four", {{400, 0}}}},
                    {3, {"four", {{400, 20}}}},
                    {4, {std::string(40, 'n'), {{0, -30}}}}};
    show(whole_view);
    EXPECT_EQ(layer.graphics.at(1).position.minscale, 0);
    // Two centred names of 40 pixels that lie 800 apart touch when a pixel stands for 20, which is
    // the scale 20000. The label that was there first has no limit.
    EXPECT_NEAR(layer.graphics.at(2).position.minscale, 1000 * 800. / 40, 1e-6);
    EXPECT_NEAR(layer.graphics.at(3).position.minscale, 1000 * 20. / 10, 1e-6);
    // The long name is 30 below the first two and 50 below the third. Heights of 10 meet at a unit
    // of 3 with the nearer ones, where the widths have long overlapped, so that sets the limit.
    EXPECT_NEAR(layer.graphics.at(4).position.minscale, 1000 * 30. / 10, 1e-6);
}

// The boxes are worked out here from what the layer was told, and compared pair by pair.
TEST_F(Label_engine_test, no_labels_overlap_and_none_is_missing_through_random_pans_and_edits) {
    const auto label_class = block_class(point_center_center);
    label_class->set_overlap_point_features(Overlap::allow);
    add_class(label_class);
    std::mt19937 random(5);
    const auto anywhere = [&] {
        std::uniform_real_distribution place(-700.0, 700.0);
        return Point_2D{place(random), place(random)};
    };
    const auto box_at = [](Point_2D centre, const std::string& text, double unit) {
        // Half of 10 pixels for each letter to either side, and half of a line's height.
        return Envelope_2D::from_corners(centre, centre)
            .get_inflated(5 * unit * text.size(), 5 * unit);
    };
    for (int id = 0; id < 1500; ++id)
        source->rows[id] = {std::to_string(id), {anywhere()}};

    for (int round = 0; round < 40; ++round) {
        // An integer division, so the unit is 1 for ten rounds, then 2, 3 and 4. Rounds with equal
        // units test pans, and the steps between them zooms.
        const double unit = 1 + round / 10;
        Envelope_2D view;
        // The centre stays within 175 of the origin, so the view ends by 625 while points reach
        // 700. Some points thus lie outside in all rounds.
        view.set_coords(anywhere() / 4, 900, 700);
        show(view, unit);
        // The row may have been deleted in an earlier round, which tests a report on a feature
        // that nobody knows. The next edit can bring a deleted one back.
        edit(random() % 1500, "", {});
        edit(random() % 1500, "moved", {anywhere()});
        engine.update_labels();

        std::vector<Envelope_2D> boxes;
        const auto is_covered = [&](const Envelope_2D& box) {
            return std::ranges::any_of(boxes,
                                       [&](auto other) { return box.is_intersecting(other); });
        };
        for (const auto& [id, graphic] : layer.graphics) {
            const Envelope_2D box = box_at(graphic.position.feature_anchor, graphic.text, unit);
            // Each box is compared with those collected before it, so every pair of visible labels
            // is checked once.
            ASSERT_FALSE(graphic.visible && is_covered(box)) << round;
            if (graphic.visible)
                boxes.push_back(box);
        }
        // A point in the view must have its own label or one that blocks it. The row's own box is
        // among those collected if it shows, so a single test covers both cases, and a place that
        // was left empty fails it.
        for (const auto& [id, row] : source->rows)
            ASSERT_TRUE(!view.contains(row.points[0]) ||
                        is_covered(box_at(row.points[0], row.text, unit)))
                << round;
    }
}

} // namespace
} // namespace Vorl_runtimecore::Labeling

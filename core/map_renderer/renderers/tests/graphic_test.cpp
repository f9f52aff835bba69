/*
 * Checks how a graphic reads attributes from JSON, derives its time from them and keeps its
 * drawing sequences up to date. The first two tests work on attributes alone. The last one takes a
 * single graphic through building, hiding, moving and rebuilding, so its steps depend on the state
 * that earlier ones leave.
 */
#include "core/geometry/model/point.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "core/map_renderer/sequences/graphic_buffer.h"
#include "core/map_renderer/sequences/multi_sequence.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/simple_symbols.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

TEST(Graphic, reads_attributes_by_their_own_kind_or_by_field_types) {
    const char* json = R"({"o":{"i":9},"i":70000,"d":2.5,"s":"t","n":null,"a":[1],"b":true,)"
                       R"("l":4000000000,"g":"{0000000A-0000-0000-0000-000000000000}"})";
    const auto graphic = Graphic_2D::create();
    graphic->from_JSON(json, {});
    // Without field types the nested object "o" and the array "a" are dropped, and the rest comes
    // out sorted by name.
    EXPECT_EQ(graphic->to_JSON(),
              R"({"b":true,"d":2.5,"g":"{0000000A-0000-0000-0000-000000000000}",)"
              R"("i":70000,"l":4000000000,"n":null,"s":"t"})");

    using enum Attribute_type;
    // Field types change the result: 70000 as int16 wraps to 70000 - 65536 = 4464, "t" as boolean
    // is true, the array becomes an empty text, and the GUID loses its braces and capitals. The
    // type 11 makes "b" disappear.
    graphic->from_JSON(json, {{"i", int16},
                              {"d", date},
                              {"s", boolean},
                              {"a", other},
                              {"l", uint32},
                              {"g", guid},
                              {"b", Attribute_type(11)}});
    EXPECT_EQ(graphic->to_JSON(), R"({"a":"","d":2.5,"g":"0000000a-0000-0000-0000-000000000000",)"
                                  R"("i":4464,"l":4000000000,"n":null,"s":true})");
    EXPECT_EQ(graphic->get_attribute("d").type(), date);

    graphic->from_JSON(R"({"b":1,"c":2,"b":3,"a":4,"b":null,"c":5})", {});
    EXPECT_EQ(graphic->to_JSON(), R"({"a":4,"b":null,"c":5})") << "the last of a name counts";
}

TEST(Graphic, has_the_time_of_those_attributes_that_are_numbers) {
    const auto graphic = Graphic_2D::create();
    graphic->set_attributes({{"from", 10},
                             {"to", Values::Variant::Date_wrapper{20}},
                             {"bad", "N/A"},
                             {"unknown", Values::Variant::Null{}}});
    // The offset 5 shifts both ends, from 10 and 20 to 15 and 25. Below, "bad" is no number, so
    // the end 20 serves as the start too.
    EXPECT_EQ(graphic->graphic_time("from", "to", 5), (Values::Time_extent{15, 25}));
    EXPECT_EQ(graphic->graphic_time("bad", "to", 0), (Values::Time_extent{20, 20}));
    EXPECT_TRUE(graphic->graphic_time("", "missing", 5).is_unbounded());
    // A null attribute differs from a missing one: the time it gives is not unbounded.
    EXPECT_FALSE(graphic->graphic_time("unknown", "unknown", 0).is_unbounded());
    // 12 to 13 lies within 10 to 20, while 21 to 30 begins after the end.
    EXPECT_TRUE(graphic->update_for_time_extent_({12, 13}, "from", "to", 0));
    EXPECT_FALSE(graphic->update_for_time_extent_({21, 30}, "from", "to", 0));
}

TEST(Graphic_2D, keeps_its_sequences_in_step_and_leaves_a_shared_geometry_alone) {
    const auto pipeline = Vector_pipeline::create();
    const auto buffer = Graphic_buffer::create(pipeline, HAL::Buffer_type::indices_32, {});
    const auto factory =
        Sequence_factory::create(buffer, -1, 1, Sequence_factory_mode::all_sequences);
    const auto point = std::make_shared<Geometry::Point>(1, 2);
    const auto graphic = Graphic_2D::create(Simple_marker_symbol::create(), point);
    const auto build = [&] {
        graphic->create_or_update_sequences_(*factory, graphic->symbol(), 0, {});
    };
    graphic->set_visible(false);
    build();
    // Holding the pointer lets the test look at this sequence again after the rebuild has replaced
    // it. It was put into the buffer although the graphic was hidden.
    const Sequence_ptr first = graphic->sequences()->sequences().at(0);
    EXPECT_TRUE(first->is_in_buffer());
    EXPECT_FALSE(first->visible());

    graphic->set_visible(true);
    graphic->set_draw_index(7);
    // The setters reach the existing sequence without another build.
    EXPECT_TRUE(first->visible());
    EXPECT_EQ(first->z_order().layer_z, 7);
    graphic->set_attribute("t", 5);
    graphic->update_for_time_extent_({6, 7}, "t", "", 0);
    // The time 5 lies before the extent 6 to 7.
    EXPECT_FALSE(first->visible());

    EXPECT_TRUE(graphic->transform_({.angle = 190, .scale = 0, .target = {5, 5}, .flags = 7}, {}));
    EXPECT_TRUE(graphic->is_near({5, 5}, 0));
    // 190 degrees are kept as 190 - 360 = -170. The caller's point still has x = 1, so the move
    // went to a geometry of the graphic's own.
    EXPECT_EQ(graphic->orientation_angle(), -170);
    EXPECT_EQ(point->get_x(), 1);
    EXPECT_FALSE(graphic->has_collapsed_sequences_());
    graphic->scale_(1, {});
    EXPECT_TRUE(graphic->has_collapsed_sequences_());

    build();
    EXPECT_FALSE(graphic->has_collapsed_sequences_());
    EXPECT_FALSE(first->is_in_buffer());
    EXPECT_FALSE(std::static_pointer_cast<Graphic_2D>(graphic->clone())->sequences());
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer

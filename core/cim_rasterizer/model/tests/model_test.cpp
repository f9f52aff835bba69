/*
 * Checks the symbol model through its public calls: deep cloning along with the names of a group's
 * children, the exceptions for bad indexes and mismatched targets, and the border colour that a
 * marker takes from its strokes. Each test builds its own objects, so they share no state and can
 * run in any order.
 */
#include "core/cim_rasterizer/model/symbol.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Cim_rasterizer {
namespace {

constexpr Color_RGBA red{255, 0, 0, 255};

std::shared_ptr<Symbol> line_symbol_of(Color_RGBA color) {
    return Symbol::create(std::make_shared<Stroke_layer>(
        std::make_shared<Stroke>(2, color, Cap_type::butt, Join_type::round)));
}

TEST(Symbol_model, a_clone_shares_nothing_and_names_the_children_of_groups) {
    const auto layer = std::make_shared<Marker_layer>(std::make_shared<Simple_marker>());
    layer->placement_ = std::make_shared<Marker_placement>(Property_set_type::on_point);
    layer->placement_->set_as_symbol(0, line_symbol_of(red));
    const auto group = std::make_shared<Group_layer>();
    group->add_layer(layer);
    group->identifier_ = "L1";
    const auto symbol = Symbol::create(group);
    // An index past the end appends, so null lands in place 1, behind the group, and its copy is
    // expected there.
    symbol->insert_layer(7, nullptr);

    const auto copy = symbol->clone();
    const auto& copied =
        dynamic_cast<Marker_layer&>(*dynamic_cast<Group_layer&>(*copy->get_layer(0)).get_layer(0));
    EXPECT_EQ(copy->get_layer(1), nullptr);
    // Copying the group hands "L1" on to the children of the copy, while the source's marker keeps
    // the name it had.
    EXPECT_EQ(copied.marker_->identifier_, "L1.0");
    EXPECT_EQ(layer->marker_->identifier_, "");
    ASSERT_TRUE(copied.placement_->get_as_symbol(0));
    EXPECT_NE(copied.placement_->get_as_symbol(0), layer->placement_->get_as_symbol(0));
}

TEST(Symbol_model, bad_indexes_and_targets_throw) {
    Stroke_layer stroke;
    Gradient_pattern gradient;
    EXPECT_THROW(Symbol().get_layer(0), std::out_of_range);
    EXPECT_THROW(stroke.remove_effect(0), std::out_of_range);
    EXPECT_THROW(Fill_layer().copy_to(stroke), std::invalid_argument);
    EXPECT_THROW(Hatch_pattern().copy_to(gradient), std::invalid_argument);
}

TEST(Symbol_model, a_border_colour_follows_its_stroke_and_must_be_the_only_one) {
    const auto symbol = line_symbol_of(red);
    Vector_marker marker;
    marker.add_graphic(nullptr, symbol);
    Color_RGBA color;
    EXPECT_TRUE(marker.get_border_color(color) && color == red);
    dynamic_cast<Stroke_layer&>(*symbol->get_layer(0)).stroke_->set_color(opaque_white);
    EXPECT_TRUE(marker.get_border_color(color) && color == opaque_white);
    // By now the first stroke is white and this one is red.
    marker.add_graphic(nullptr, line_symbol_of(red));
    EXPECT_FALSE(marker.get_border_color(color));
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rasterizer

/*
 * Checks the order in which the generators offer places for a label, how the positions fall into
 * kinds, and when two render positions count as equal. Positions are compared as numbers, so a
 * change to the order of the enum shows up here.
 */
#include "core/labeling/model/position_generators.h"
#include "core/labeling/model/render_position.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Labeling {
namespace {

// Takes a temporary, since a generator is used up by one pass.
std::vector<int> candidates_of(Alternative_positions_generator&& generator) {
    std::vector<int> positions;
    do
        positions.push_back(static_cast<int>(generator.current()));
    while (generator.next());
    return positions;
}

TEST(Position_generators, ListEachAlternativeInOrder) {
    using enum Label_position;
    // The start is 7, so the first candidate is (7 + 1) % 8 = 0, and the pass ends before it comes
    // back to 7.
    EXPECT_EQ(candidates_of(Offset_point_positions_generator(point_below_right)),
              (std::vector{0, 1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(candidates_of(Offset_point_positions_generator(point_above_center)),
              (std::vector{3, 4, 5, 6, 7, 0, 1}));
    // The array needs a name because the generator only refers to it.
    const Label_position sides[] = {line_below_along, line_above_along};
    EXPECT_EQ(candidates_of(Positions_array_based_generator(sides)), (std::vector{17, 12}));

    Positions_along_line_generator along(line_center_along);
    std::vector<double> sixteenths;
    do
        sixteenths.push_back(along.get_offset() * 16);
    while (along.next());
    // Count 3 gives 8 - 1 = 7 and count 4 gives 8 + 2 = 10. Sixteenths are exact in binary, so the
    // doubles can be compared directly.
    EXPECT_EQ(sixteenths,
              (std::vector<double>{8, 8, 9, 7, 10, 6, 11, 5, 12, 4, 13, 3, 14, 2, 15, 1}));
}

TEST(Label_position, IsSortedIntoKinds) {
    std::string kinds; // from -1 to 27; capitals are fixed or along the line
    for (int value = -1; value <= 27; ++value) {
        const auto position = static_cast<Label_position>(value);
        // A line gets '?' first, which the next two lines replace with its side.
        char kind = "-p?g"[static_cast<int>(get_feature_type(position))];
        kind = is_above_line(position) ? 'a' : is_below_line(position) ? 'b' : kind;
        kind = is_centered(position) ? 'c' : kind;
        kinds += is_fixed_position(position) || is_along_line(position) ? kind - 'a' + 'A' : kind;
    }
    EXPECT_EQ(kinds, "-pppppppppPPaAaaabBbbbcCcccg-");
}

TEST(Render_position, TurnsClockwiseAndDiffersOnlyWhenTheGraphicMoves) {
    Render_position position;
    // The baseline points straight up, a quarter turn counter-clockwise, hence the minus.
    position.label_orientation = {0, 2};
    EXPECT_DOUBLE_EQ(position.get_angle_deg(), -90);

    Render_position other = position;
    other.opacity = 0.5;
    other.minscale = 1000;
    other.grapheme_positions.emplace_back();
    EXPECT_TRUE(other == position);
    other.offset.x = 1;
    EXPECT_FALSE(other == position);
}

} // namespace
} // namespace Vorl_runtimecore::Labeling

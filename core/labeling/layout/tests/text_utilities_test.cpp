/*
 * Checks how text is split into characters and rows, with input where code units, characters and
 * rows differ in number.
 */
#include "core/labeling/layout/text_utilities.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Labeling {
namespace {

using testing::ElementsAre;

TEST(Text_utilities, marks_join_the_character_before_them) {
    EXPECT_THAT(calc_grapheme_ids(std::string("e\u0301x")), ElementsAre(0, 0, 0, 1));
    // Marks with nothing before them open the first character themselves.
    EXPECT_THAT(calc_grapheme_ids(u"\u0301\u0300x"), ElementsAre(0, 0, 1));
    EXPECT_THAT(calc_grapheme_ids(u"\U0001F600\u0300x"), ElementsAre(0, 0, 0, 1));
    EXPECT_THAT(calc_grapheme_ids(std::string("a\xE2")), ElementsAre(0, 1)); // cut short
}

TEST(Text_utilities, rows_are_counted_and_measured) {
    // "\r\n" is one break, and the break at the end opens a third, empty row.
    EXPECT_EQ(calc_text_shape("ab\r\nc\u00E4\n"), (Text_shape{2, 3}));
    EXPECT_EQ(calc_text_shape(""), (Text_shape{0, 1}));

    Grapheme_metrics graphemes;
    graphemes.metrics = {{{}, 1}, {{}, 2}, {{}, 4}};
    // Equal ends mean an empty row: 1 + 2, nothing, 4.
    graphemes.row_ends = {2, 2, 3};
    EXPECT_THAT(calc_row_widths(graphemes), ElementsAre(3, 0, 4));
}

} // namespace
} // namespace Vorl_runtimecore::Labeling

/*
 * Checks the data provider and the search against the small dictionary, and the reading of control
 * points from text. The fixture writes and opens a fresh database for each test, so one test's
 * filters and keywords do not reach another. The expected lists rest on the rows, tags and ids
 * that write_small_dictionary makes; a change there has to be matched here.
 */
#include "core/cim_rule_engine/control_points.h"
#include "core/cim_rule_engine/dictionary_search.h"
#include "core/cim_rule_engine/tests/small_dictionary.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Cim_rule_engine {
namespace {

struct Small_dictionary : testing::Test {
    Small_dictionary() {
        Testing::write_small_dictionary(folder.path(), "dict");
        provider->set_database_source(folder.file("dict.dat"));
    }

    // Declared first and so destroyed last: the provider and the search, which use a file in it,
    // go before it.
    Testing::Temporary_folder folder;
    Dictionary_data_provider_ptr provider = std::make_shared<Dictionary_data_provider>();
    Dictionary_search search{provider};
};

TEST_F(Small_dictionary, opens_only_databases) {
    EXPECT_EQ(provider->database_file_name(), "dict");
    EXPECT_EQ(provider->database_version(), "7");
    EXPECT_EQ(provider->get_symbol_fields().size(), 8u);
    EXPECT_FALSE(provider->set_database_source(folder.file("missing.dat")));
    EXPECT_FALSE(provider->set_database_source(folder.write("text.dat", std::string(2000, 'x'))));
    // A failed opening leaves nothing open, not even the dictionary from before.
    EXPECT_EQ(search.search(""), Texts());
}

TEST_F(Small_dictionary, reads_null_as_empty_and_not_as_the_row_before) {
    // Row 3 comes first and row 1, whose name is null, after it, so a value left over from the
    // previous row would show.
    EXPECT_EQ(provider->get_symbol_names("WHERE ID IN (1, 3) ORDER BY ID DESC"),
              (Texts{"Unknown", ""}));
}

TEST_F(Small_dictionary, values_of_a_filter_widen_and_all_else_narrows) {
    search.add_filter("CATEGORY", "Others' acts");
    search.add_filter("CATEGORY", "Units");
    search.add_filter("CATEGORY", "none such");
    search.add_filter("NAME", "Radio");
    // Radio is in neither category: a NAME filter that narrowed would leave nothing here, and one
    // that widened would add Radio.
    EXPECT_EQ(search.search(""), (Texts{"Unknown", "Infantry F", "Infantry H", "100% arson"}));
    EXPECT_EQ(search.available_keywords(0, 2), (Texts{"ground", "foot"}));
    search.add_keyword("FOOT");
    EXPECT_EQ(search.search("y h"), Texts{"Infantry H"});
    search.add_filter("CLASS", "Line Symbol");
    EXPECT_EQ(search.search(""), Texts());
    EXPECT_EQ(search.available_keywords(0, 2), Texts());
}

TEST_F(Small_dictionary, no_character_is_a_wildcard) {
    EXPECT_EQ(search.search("%"), Texts{"100% arson"});
    EXPECT_EQ(search.search("' OR ''='"), Texts());
    // Taken as a wildcard, the underscore would also find Damaged item by its tag fire-arm.
    search.add_keyword("fire_arm");
    EXPECT_EQ(search.search(""), Texts{"100% arson"});
}

TEST_F(Small_dictionary, pages_follow_the_criteria) {
    Texts page;
    search.add_keyword("ground");
    EXPECT_TRUE(search.search("", 0, 2, page));
    // Three items have the tag, so the second page holds the last one and nothing follows.
    EXPECT_FALSE(search.search("", 2, 2, page));
    EXPECT_EQ(page, Texts{"Infantry H"});
    search.remove_keyword("ground");
    EXPECT_TRUE(search.search("", 2, 2, page));
    EXPECT_THROW(search.search("", -1, 2, page), std::out_of_range);
    EXPECT_EQ(search.all_available_keywords(),
              (Texts{"air", "area", "fire-arm", "fire_arm", "foe", "foot", "ground", "line"}));
}

TEST(Control_points, are_read_leniently_but_must_be_finite) {
    using Points = std::vector<Geometry::Point_2D>;
    // Runs of separators count as one, a lone last number is dropped, unreadable text is 0, and
    // one number that is not finite voids the whole list.
    const std::pair<const char*, Points> cases[] = {{"1;2.5, 3;4", {{1, 2.5}, {3, 4}}},
                                                    {",,1,,2;;3", {{1, 2}}},
                                                    {"x,2m", {{0, 2}}},
                                                    {";", {}},
                                                    {"1,2;nan,4", {}},
                                                    {"1,1e999", {}}};
    for (const auto& [text, points] : cases)
        EXPECT_EQ(control_points_string_to_points(text), points) << text;
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rule_engine

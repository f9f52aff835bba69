/*
 * Tests the basic values that the locator code works with: variants, wide text, locator files,
 * plain files and address candidates. The tests share no state, and those that need a file write
 * it to a temporary folder of their own. Much of the input sits at an edge, such as numbers that
 * are too large, a lone quote or a read past the end.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/geocoder.h"
#include "core/geocoding/base/input_stream.h"
#include "core/geocoding/base/locator_file.h"
#include "core/geocoding/base/property_set.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geometry/model/point.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

TEST(Variant, converts_between_kinds) {
    // Text is true by its spelling and a number by being above zero, so the text "-1" is true
    // while the number -3 is not.
    for (const Variant& yes : {Variant("TRUE"), Variant("1"), Variant("-1"), Variant(0.5)})
        EXPECT_TRUE(yes.to_bool());
    for (const Variant& no : {Variant("yes"), Variant(""), Variant(-3), Variant()})
        EXPECT_FALSE(no.to_bool());

    // Fractions are cut off toward zero, and text is read up to its first character that is no
    // digit. Text of 4294967297, which is 2^32 + 1, keeps its low 32 bits and gives 1, whereas the
    // number 1e300 stops at the largest integer.
    const std::pair<Variant, int> integers[] = {{Variant(-2.7), -2},
                                                {Variant(L"\u2003 42abc"), 42},
                                                {Variant("4294967297"), 1},
                                                {Variant(1e300), INT32_MAX},
                                                {Variant(true), 1}};
    for (auto [value, expected] : integers) {
        value.change_type(Variant::Variant_type::integer);
        EXPECT_TRUE(value == Variant(expected)) << expected;
    }
    EXPECT_EQ(Variant("34.05 N").to_double(), 34.05);
    EXPECT_EQ(Variant(1.5).to_wstring(), L"1.500000");
    // Variants of different kinds are unequal even when their numbers agree.
    EXPECT_FALSE(Variant(1) == Variant(1.0));

    EXPECT_EQ(Variant("feet").to_unit_type(), Unit_type::feet);
    EXPECT_EQ(Variant("Decimeters").to_unit_type(), Unit_type::decimeters);
    // Unit names are compared whole, so a leading blank that a number would be forgiven gives no
    // unit here.
    EXPECT_EQ(Variant(" Feet").to_unit_type(), Unit_type::none);

    Variant seven(7);
    seven.change_type(Variant::Variant_type::array);
    EXPECT_TRUE(seven.items() == std::vector<Variant>(1, Variant(7)));
    // An array has no truth value, even with a single item that has one.
    EXPECT_THROW(seven.to_bool(), std::runtime_error);
    EXPECT_THROW(Variant("abc").to_int(), std::invalid_argument);
    // Text with a number that is too large and text with no number at all throw different
    // exceptions.
    EXPECT_THROW(Variant("-99999999999999999999").to_int(), std::out_of_range);
    EXPECT_THROW(Variant("1e999").to_double(), std::out_of_range);
}

TEST(Wide_text, knows_letters_beyond_ascii) {
    EXPECT_TRUE(equals_ignoring_case(L"café", L"CAFÉ"));
    EXPECT_FALSE(equals_ignoring_case(L"cafe", L"CAFÉ"));
    // The first character lies beyond 16 bits and takes two UTF-16 units, which must be joined
    // into one character.
    EXPECT_EQ(to_utf8(from_utf16(u"𠮷野")), "𠮷野");
}

TEST(Locator_file, reads_keys_and_values) {
    const Testing::Temporary_folder folder;
    // The input mixes both line ends and holds a comment after blanks, a ";" inside a value, a key
    // without "=", a lone quote and an empty key.
    const auto properties = read_locator_file(
        folder.write("a.loc", "  ; comment\r\n\r\nCL.Locator = first ; a=b\r\nMin Score=\" 80 "
                              "\"\n#flag\ncl.locator=\"\n=x"));
    // Comparing the maps checks the exact spelling of keys too, and that "CL.Locator" stays ahead
    // of its later twin.
    const Locator_property_map expected{{"CL.Locator", "first ; a=b"},
                                        {"cl.locator", "\""},
                                        {"Min Score", "80"},
                                        {"#flag", ""},
                                        {"", "x"}};
    EXPECT_EQ(properties, expected);
    EXPECT_EQ(*find_property(properties, "CL.LOCATOR"), "first ; a=b");
    EXPECT_EQ(find_property(properties, "MinScore"), nullptr);
    EXPECT_THROW(read_locator_file(folder.file("none.loc")), Common::File_not_found_exception);
}

TEST(Plain_file, tells_of_a_short_read) {
    const Testing::Temporary_folder folder;
    Plain_file file;
    file.initialize(folder.write("ten", "0123456789"));
    char buffer[16];
    EXPECT_EQ(file.read(buffer, 16), 10);
    EXPECT_TRUE(file.is_eof());
    file.set_position(8);
    EXPECT_EQ(file.read_number<char>(), '8');
    try {
        // One byte is left after the "8", and the number needs two.
        file.read_number<std::uint16_t>();
        ADD_FAILURE();
    } catch (const Geocode_exception& error) {
        // A copy of the exception must keep both the code and the message.
        const Geocode_exception copy = error;
        EXPECT_EQ(copy.code(), 4001);
        EXPECT_STREQ(copy.what(), "Geocode exception");
    }
}

TEST(Address_candidate, a_copy_has_its_own_location) {
    Address_candidate first, second;
    first.location = std::make_shared<Geometry::Point>(1, 2);
    second = first;
    EXPECT_NE(second.location, first.location);
    EXPECT_TRUE(second.location->equals(*first.location));
    // Assigning a candidate without a location must also clear the one held before.
    second = Address_candidate();
    EXPECT_EQ(second.location, nullptr);
}

} // namespace Vorl_runtimecore::Geocoding

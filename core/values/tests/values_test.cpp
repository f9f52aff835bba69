/*
 * Pins down how a Variant turns into text, numbers and truth values, and how a Property_set treats
 * names that differ only in letter case. A table runs one value of each kind through the four
 * conversions, and single checks after it cover texts at the edge of being a number.
 */
#include "core/common/exception.h"
#include "core/values/property_set.h"

#include <gmock/gmock.h>

#include <cmath>

namespace Vorl_runtimecore::Values {

TEST(Variant, converts_every_kind) {
    // The bytes 0 to 14 show that small values keep their leading zero in the text, and 255 that
    // the digits are lower-case.
    const boost::uuids::uuid guid{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 255}};
    // The columns are not derived from each other. The integer 1 << 32 gives the int 0, since only
    // its low 32 bits are kept, but it is true, since truth is decided on the double. The text "
    // 3e2x" gives 300 but is false, since it isn't "true".
    const struct {
        Variant value;
        unsigned type;
        const char* text;
        int number;
        bool truth;
    } cases[] = {
        {{}, 14, "", 0, false},
        {Variant::Null{}, 15, "", 0, false},
        {Variant::Unknown{}, 13, "", 0, false},
        {" 3e2x", 0, " 3e2x", 300, false},
        {"", 0, "", 0, false},
        {std::int16_t{-5}, 1, "-5", -5, true},
        {std::uint16_t{65535}, 2, "65535", 65535, true},
        {0, 3, "0", 0, false},
        {0xFFFFFFFFu, 4, "4294967295", -1, true},
        {-7.9, 5, "-7.900000", -7, true},
        {1e10, 5, "10000000000.000000", 2147483647, true},
        {std::int64_t{1} << 32, 6, "4294967296", 0, true},
        {~std::uint64_t{0}, 7, "18446744073709551615", -1, true},
        {true, 8, "true", 1, true},
        {0.1f, 9, "0.100000", 0, true},
        {Variant::Date_wrapper{1000}, 10, "1000.000000", 1000, true},
        {guid, 12, "00010203-0405-0607-0809-0a0b0c0d0eff", 0, false},
    };
    for (const auto& [value, type, text, number, truth] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(static_cast<unsigned>(value.type()), type);
        EXPECT_EQ(value.value_as_string(), text);
        EXPECT_EQ(value.value_as_number<int>(), number);
        EXPECT_EQ(value.value_as_bool(), truth);
    }
    EXPECT_TRUE(Variant("TRUE").value_as_bool());
    EXPECT_TRUE(std::isnan(Variant("").value_as_number<double>()));
    EXPECT_TRUE(std::isinf(Variant("-Infinity").value_as_number<double>()));
    // A zero that is spelled as one is a proper result. In the two range checks below, the digit 1
    // before the exponent shows that the value was lost.
    EXPECT_EQ(Variant("0.0e12").value_as_number<double>(), 0);
    EXPECT_THROW(Variant("abc").value_as_number<double>(), std::invalid_argument);
    EXPECT_THROW(Variant("1e999").value_as_number<double>(), std::out_of_range);
    EXPECT_THROW(Variant("1e-999").value_as_number<double>(), std::out_of_range);
    EXPECT_THROW(Variant(1).value_as_const_string_ref(), Common::Conversion_failed_exception);
    // What follows the number is harmless as long as a letter comes before any further digit, as
    // in "12 m2".
    for (const char* text : {" 12 ", "12 cm", "12 m2", "12°"})
        EXPECT_EQ(Variant(text).number_if_any(), 12) << text;
    for (const char* text : {"12,5", "1.012,5", "12:30", "12 000 m", "12° 30'", ""})
        EXPECT_EQ(Variant(text).number_if_any(), std::nullopt) << text;
}

TEST(Property_set, ignores_letter_case_and_keeps_the_last) {
    Property_set set;
    // "NAME" replaces "Name", so five settings leave four entries, and the take below leaves
    // three.
    for (const char* name : {"c", "Name", "b", "NAME", "A"})
        set.set_property(name, name);
    EXPECT_THAT(set.names(), testing::ElementsAre("A", "b", "c", "NAME"));
    EXPECT_EQ(set.name("name"), "NAME");
    EXPECT_EQ(set.take("nAmE").value_as_string(), "NAME");
    EXPECT_EQ(set.take("name").type(), Variant::Type::empty);
    EXPECT_EQ(set.count(), 3);
}

} // namespace Vorl_runtimecore::Values

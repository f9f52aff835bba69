/*
 * Pins down conversions, name lookup, timing and bit operations of the renderer's value types.
 * Most expectations are literal tables or sequences; the bit set instead runs random edits beside
 * a plain vector of bools and compares the two after each edit. The tests share no state, so their
 * order does not matter, but the timing test depends on real sleeps.
 */
#include "core/common/exception.h"
#include "core/map_renderer/values/bit_set.h"
#include "core/map_renderer/values/duration_tester.h"
#include "core/map_renderer/values/property_set.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {

TEST(Variant, converts_every_kind) {
    const boost::uuids::uuid guid{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 255}};
    // Integers reach int by their low 32 bits, so 2^32 gives 0 and 0xFFFFFFFF gives -1, whereas
    // the double 1e10 stops at 2147483647. Truth comes from the value itself and not from that
    // int: 0.1f is true although it truncates to 0.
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
    // A zero with an exponent is a valid zero, unlike 1e-999 below, which is not zero but too
    // small for a double and so throws.
    EXPECT_EQ(Variant("0.0e12").value_as_number<double>(), 0);
    EXPECT_THROW(Variant("abc").value_as_number<double>(), std::invalid_argument);
    EXPECT_THROW(Variant("1e999").value_as_number<double>(), std::out_of_range);
    EXPECT_THROW(Variant("1e-999").value_as_number<double>(), std::out_of_range);
    // The integer holds no string that a reference could point to, so this throws where
    // `value_as_string` would convert.
    EXPECT_THROW(Variant(1).value_as_const_string_ref(), Common::Conversion_failed_exception);
}

TEST(Property_set, ignores_letter_case_and_keeps_the_last) {
    Property_set set;
    for (const char* name : {"c", "Name", "b", "NAME", "A"})
        set.set_property(name, name);
    // Order ignores case too: by character code, "NAME" would come before "b". The later spelling
    // has replaced "Name", which leaves four entries.
    EXPECT_THAT(set.names(), testing::ElementsAre("A", "b", "c", "NAME"));
    EXPECT_EQ(set.name("name"), "NAME");
    EXPECT_EQ(set.take("nAmE").value_as_string(), "NAME");
    EXPECT_EQ(set.take("name").type(), Variant::Type::empty);
    EXPECT_EQ(set.count(), 3);
}

TEST(Duration_tester, fires_after_an_unbroken_interval) {
    const auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
    Duration_tester tester;
    EXPECT_FALSE(tester.test(true) || tester.test(true));
    // The interval is in seconds, just under the 5 ms of each wait. Setting it starts the timing
    // afresh, so the first true afterwards only begins the interval.
    tester.set_interval(0.004);
    wait();
    EXPECT_FALSE(tester.test(true));
    wait();
    EXPECT_TRUE(tester.test(true));
    wait();
    // The false breaks the run; the true after it starts a new one and cannot fire yet.
    EXPECT_FALSE(tester.test(false) || tester.test(true));
}

TEST(Bit_set, behaves_like_a_vector_of_bits) {
    // A fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 400; ++round) {
        Bit_set set(below(100));
        std::vector<bool> model(set.get_size());
        for (int edit = 0; edit < 12; ++edit) {
            const int size = set.get_size();
            const bool whole = below(3) == 0;
            // Otherwise both ends run from -2 to size + 1, so ranges may stick out on either side
            // or be reversed, which makes them empty. The whole range overshoots by one at each
            // end.
            const int first = whole ? -1 : below(size + 4) - 2;
            const int last = whole ? size : below(size + 4) - 2;
            const bool value = below(2);
            Bit_set other(size);
            other.set_range(first, last);
            const auto combine = [&](auto operation) {
                for (int i = 0; i < size; ++i)
                    model[i] = operation(model[i], i >= first && i <= last);
            };
            switch (below(7)) {
            case 0:
                set.clear_range(first, last);
                combine([](bool a, bool b) { return a && !b; });
                break;
            case 1:
                set.and_(other);
                combine(std::logical_and<bool>{});
                break;
            case 2:
                set.or_(other);
                combine(std::logical_or<bool>{});
                break;
            case 3:
                set.xor_(other);
                combine(std::not_equal_to<bool>{});
                break;
            case 4:
                set.not_();
                model.flip();
                break;
            case 5:
                // Growth must bring in clear bits, even where an earlier shrink cut off set ones.
                model.resize(below(100));
                set.set_size(static_cast<int>(model.size()));
                break;
            default:
                model.resize(size + below(40), value);
                set.extend(static_cast<int>(model.size()) - size, value);
            }

            Bit_set rebuilt(static_cast<int>(model.size()));
            int before = -1;
            for (int i = 0; i < std::ssize(model); ++i) {
                ASSERT_EQ(set.is_set(i), model[i]);
                // Both searches exclude their starting index, and -1 stands for none as well as
                // for a start before bit 0.
                ASSERT_EQ(set.get_prev_set(i), before);
                if (model[i]) {
                    ASSERT_EQ(set.get_next_set(before), i);
                    rebuilt.set(before = i);
                }
                // `rebuilt` holds just the bits up to i, so `count(i)` must include bit i.
                ASSERT_EQ(set.count(i), rebuilt.count());
            }
            ASSERT_EQ(set.get_next_set(before), -1);
            // `rebuilt` was never shrunk or inverted, so leftovers past the end of `set` would
            // show here.
            ASSERT_TRUE(set.equals(rebuilt));
        }
    }
}

TEST(Bit_set, does_not_trust_what_a_file_says) {
    const std::uint32_t words[] = {0b101, 0xFFFFFFFF};
    // Bits 0 and 2 of the first word and bits 32 to 34 of the second make 5; the rest of the
    // second word lies past the size.
    EXPECT_EQ(Bit_set(words, 35, 35).count(), 5);
    EXPECT_TRUE(Bit_set({}, 35, 35).is_set(34));
    // 65 bits need three words, and there are two.
    EXPECT_THROW(Bit_set(words, 65, 0), Common::Invalid_argument_exception);
    EXPECT_THROW(Bit_set({}, 35, 7), Common::Invalid_argument_exception);
}

} // namespace Vorl_runtimecore::Map_renderer

#include "core/common/support.h"

#include "core/common/exception.h"

#include <boost/lexical_cast/bad_lexical_cast.hpp>
#include <gtest/gtest.h>

#include <optional>

namespace Vorl_runtimecore::Common {
namespace {

static_assert(highest_bit(0) == -1 && highest_bit(5) == 2 && highest_bit(-1) == 31);

TEST(Graphics_API, cannot_be_set_once_it_was_read) {
    EXPECT_EQ(get_graphics_API(), Graphics_API::opengl);
    EXPECT_THROW(set_graphics_API(Graphics_API::opengl), Internal_error_exception);
}

template <class Number>
std::optional<Number> converted_number(const std::any& value) {
    try {
        return convert_to<Number>(value);
    } catch (const boost::bad_lexical_cast&) {
        return std::nullopt;
    }
}

TEST(Convert_to, converts_exactly_or_refuses) {
    constexpr auto refused = std::nullopt;
    // The texts of 0.1 are those of printf's %.9g and %.17g.
    const std::tuple<std::any, std::optional<int>, std::optional<double>, std::string> cases[] = {
        {short{-3}, -3, -3, "-3"},
        {static_cast<unsigned short>(65535), 65535, 65535, "65535"},
        {true, 1, 1, "1"},
        {2147483647, 2147483647, 2147483647, "2147483647"},
        {2147483648u, refused, 2147483648.0, "2147483648"},
        {-2147483648l, -2147483647 - 1, -2147483648.0, "-2147483648"},
        {-2147483649l, refused, -2147483649.0, "-2147483649"},
        {~0ul, refused, 0x1p64, "18446744073709551615"},
        {4326.0, 4326, 4326, "4326"},
        {0.1, refused, 0.1, "0.10000000000000001"},
        {0.1f, refused, 0.1f, "0.100000001"},
        {0x1p31f, refused, 0x1p31, "2.14748365e+09"},
        {std::string("+42"), 42, 42, "+42"},
        {"-1.5e3", refused, -1500, "-1.5e3"},
        {"4294967297", refused, 4294967297.0, "4294967297"},
        {"1e999", refused, refused, "1e999"},
        {" 1", refused, refused, " 1"},
        {"1,5", refused, refused, "1,5"},
        {"+-1", refused, refused, "+-1"},
        {static_cast<const char*>(nullptr), refused, refused, ""}};
    for (const auto& [value, integer, real, text] : cases) {
        EXPECT_EQ(converted_number<int>(value), integer) << text;
        EXPECT_EQ(converted_number<double>(value), real) << text;
        EXPECT_EQ(convert_to<std::string>(value), text);
    }
    EXPECT_EQ(converted_number<int>(std::numeric_limits<double>::quiet_NaN()), refused);
    EXPECT_THROW(convert_to<int>('c'), Conversion_failed_exception);
    EXPECT_THROW(convert_to<std::string>(std::any()), Conversion_failed_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Common

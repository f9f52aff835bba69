/*
 * Checks base64 in two steps: known pairs must convert both ways, and then texts with gaps, stray
 * characters or missing padding must still decode. The decoder reports no errors, so damaged input
 * shows up only as a shorter result.
 */
#include "core/common/base64.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Base64, encodes_and_decodes_known_texts) {
    // RFC 4648, section 10; the last two from coreutils' base64.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"foob", "Zm9vYg=="},
        {"fooba", "Zm9vYmE="},
        {"foobar", "Zm9vYmFy"},
        {{"A\0", 2}, "QQA="},
        {{"\xFB\xFF\xBF\0\0\0\xFF", 7}, "+/+/AAAA/w=="}};
    // Pairs with zero bytes carry an explicit length, since a plain literal would end at the first
    // zero.
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(base64_encode(bytes.data(), bytes.size()), text);
        EXPECT_EQ(base64_decode(text), bytes);
    }
}

TEST(Base64, decoding_skips_what_is_not_data) {
    // Four characters give three bytes. In "YWJjZ" the fifth leaves six bits, too few for a byte,
    // so they are dropped. A backslash also takes the next character with it, even 'n' or '=',
    // while a bare '=' ends the data.
    const std::pair<std::string_view, std::string_view> cases[] = {{"YQ", "a"},
                                                                   {"YWI", "ab"},
                                                                   {"YWJjZ", "abc"},
                                                                   {"YW J\njYWJj", "abcabc"},
                                                                   {"YW\\nJj", "abc"},
                                                                   {"YW\\=Jj\\", "abc"},
                                                                   {"Y\xC1\xFFWJj", "abc"},
                                                                   {"YQ==YWJj", "a"}};
    for (const auto& [text, bytes] : cases)
        EXPECT_EQ(base64_decode(text), bytes) << text;
}

} // namespace
} // namespace Vorl_runtimecore::Common
